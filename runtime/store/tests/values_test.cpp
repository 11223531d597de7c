/*
 * Stores one article with very large and one with very small or negative values on each database,
 * finds each again by its code and compares it field by field as text.
 */
#include <limits>

#include "runtime/store/tests/fixture.h"

using namespace qv;

namespace {

class StoredValues : public OnEachDatabase {};
ON_EACH_DATABASE(StoredValues);

std::string times(const char* text, int count) {
    std::string all;
    while (count--) all += text;
    return all;
}

Articulo filled(bool largest) {
    Articulo art;
    // Lengths count in characters, not bytes: ten Ñ take 20 bytes in UTF-8, and the fifty emoji
    // below take 200.
    art.codigo = largest ? times("Ñ", 10) : std::string("a");
    art.nombre = times(largest ? "😀" : "é", 50);
    art.nota = times("línea\n", 666);
    art.barra = largest ? "12345678" : "12";
    art.activo = true;
    art.tipo = largest ? 2 : 0;
    art.orden = largest ? 400 : -400;
    art.veces = largest ? std::numeric_limits<std::int32_t>::max() : std::numeric_limits<std::int32_t>::min();
    art.factor = largest ? 1.0 / 3 : -1e-300;
    art.precio = Number::of(largest ? "999999999999999.99" : "-999999999999999.99");
    // Without its point the larger one is 9223372036854775807, the largest signed 64-bit integer,
    // so one more unit would overflow.
    art.exacto = Number::of(largest ? "92233720368547.75807" : "-0.00001");
    art.puntos = Number::of(largest ? "99999999999999999" : "-99999999999999999");
    art.desde = Date(2999, 12, 31);
    art.hora = Time(23, 59, 59, 99);
    return art;
}

}  // namespace

TEST_P(StoredValues, OfEveryKindComeBackEqual) {
    for (const bool largest : {true, false}) {
        Articulo written = filled(largest), read;
        insert(written);
        read.codigo = written.codigo;
        ASSERT_TRUE(get(read, Articulo::porCodigo));
        EXPECT_EQ(read.rid, written.rid);
        for (int i = 0; i < static_cast<int>(read.table().columns.size()); ++i)
            EXPECT_EQ(clip(read.field(i).read().asText()), clip(written.field(i).read().asText())) << i;
    }
}
