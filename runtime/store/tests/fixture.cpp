/*
 * Describes four linked tables as constant data and sets up the database that the store tests
 * share. Columns map stored names to field offsets, while keys and rules refer to those columns by
 * position. Each record's constructor binds it to its table, and each table holds a function that
 * makes such a record. The list of tables is registered at program start and used again by the
 * fixture to create them in each test's database.
 */
#include "runtime/store/tests/fixture.h"

#include <cstddef>

#include "tests/support/server_kind.h"

#pragma GCC diagnostic ignored "-Winvalid-offsetof"

using namespace qv;

namespace {

// Lets code that holds only a table description create the matching record through its base type.
template <class T>
std::unique_ptr<Record> make() {
    return std::make_unique<T>();
}

// The records derive from Record, so offsetof on them draws the warning that is switched off
// above.
#define AT(field) offsetof(Articulo, field)
constexpr Choice tipos[] = {{"0", "Producto"}, {"1", "Servicio"}, {"2", "Conjunto"}};
constexpr Check tipoCheck = {0, 0, tipos}, ordenCheck = {-400, 400}, articuloCheck = {0, 0, {}, "Articulo", "CODIGO"};
// The order matters: key parts and links count these columns from 0, so a column put in the middle
// shifts them all. SERIAL is 4, TIPO 6 and VECES 8. The texts "1" and "1.50" are defaults, on
// which other tests rely.
constexpr Column articuloColumns[] = {
    {"CODIGO", Kind::text, 10, 0, AT(codigo), 0, "Código"},
    {"NOMBRE", Kind::text, 50, 0, AT(nombre), 0, "Nombre"},
    {"NOTA", Kind::memo, 4000, 0, AT(nota), 0, "Nota"},
    {"BARRA", Kind::text, 8, 0, AT(barra), Column::padded, "Barra"},
    {"SERIAL", Kind::text, 12, 0, AT(serial), 0, "Serial"},
    {"ACTIVO", Kind::flag, 0, 0, AT(activo), 0, "Activo", "", "", "1"},
    {"TIPO", Kind::byte, 0, 0, AT(tipo), 0, "Tipo", "", "", nullptr, &tipoCheck},
    {"ORDEN", Kind::shortInt, 0, 0, AT(orden), 0, "Orden", "", "", nullptr, &ordenCheck},
    {"VECES", Kind::longInt, 0, 0, AT(veces), 0, "Veces"},
    {"FACTOR", Kind::real, 0, 0, AT(factor), 0, "Factor"},
    {"PRECIO", Kind::decimal, 17, 2, AT(precio), 0, "Precio", "", "", "1.50"},
    {"EXACTO", Kind::decimal, 23, 5, AT(exacto), 0, "Exacto"},
    {"PUNTOS", Kind::decimal, 17, 0, AT(puntos), 0, "Puntos"},
    {"DESDE", Kind::date, 0, 0, AT(desde), Column::ours, "Desde"},
    {"HORA", Kind::time, 0, 0, AT(hora), 0, "Hora"},
};
#undef AT
// The mark on column 8 makes VECES descend within a TIPO. The part for column 0 also serves the
// other tables, where that column may be NUMERO.
constexpr KeyPart codigoPart[] = {{0}}, nombrePart[] = {{1}}, tipoParts[] = {{6}, {8, true}, {1}}, serialPart[] = {{4}},
                  codigoNombre[] = {{0}, {1}};
// The positions must agree with the KeyNo constants of the record: porSerial{3} is the fourth
// entry. The first flag makes a key unique, yet several articles may have an empty serial.
constexpr Key articuloKeys[] = {
    {"KEYART01", codigoPart, true, true, false, "Por Código"},
    {"KEYART02", nombrePart, false, false, false, "Por Nombre"},
    {"KEYART03", tipoParts, false, false, true, "Por Tipo"},
    {"KEYART04", serialPart, true, false, false, "Por Serial"},
    {"KEYART05", codigoNombre, false, false, false, "Por Código y Nombre"},
};
constexpr Rule::Link porCodigo[] = {{0, "CODIGO"}};
// The first action is for a changed code, the second for a removed row. A reservation follows a
// new code but blocks removal, and only while the article's own TIPO is 1; the TIPO of the
// reservation does not count.
constexpr Rule articuloRules[] = {
    {"Movimiento", porCodigo, Rule::cascade, Rule::cascade},
    {"Reserva", porCodigo, Rule::cascade, Rule::restrict, "TIPO=1"},
};
// Initialized at compile time, so it is complete before the registration below runs.
constinit const Table articuloTable = {"Articulo",      "ART",        "PRARTICULO",  Place::business,
                                       articuloColumns, articuloKeys, articuloRules, make<Articulo>};

#define AT(field) offsetof(Movimiento, field)
constexpr Column movimientoColumns[] = {
    {"NUMERO", Kind::longInt, 0, 0, AT(numero), Column::counted, "Número"},
    {"CODIGO", Kind::text, 10, 0, AT(codigo), 0, "Código", "", "", nullptr, &articuloCheck},
    {"CANTIDAD", Kind::decimal, 17, 3, AT(cantidad), 0, "Cantidad"},
    {"REGISTRO", Kind::text, 19, 0, AT(registro), Column::now, "Registro"},
};
#undef AT
constexpr KeyPart secondPart[] = {{1}}, bothParts[] = {{1}, {0}};
constexpr Key movimientoKeys[] = {
    {"KEYMOV01", codigoPart, true, true, false, "Por Número"},
    {"KEYMOV02", secondPart, false, false, false, "Por Código"},
    {"KEYMOV03", bothParts, true, false, false, "Por Código y Número"},
};
constexpr Rule::Link porNumero[] = {{0, "NUMERO"}}, suCodigo[] = {{0, "NUMERO"}, {1, "CODIGO"}};
// Two rules for one table, each with one action. Removing movement 5 removes the details with
// NUMERO 5; changing its code from A to Z changes those with NUMERO 5 and CODIGO A.
constexpr Rule movimientoRules[] = {
    {"Detalle", porNumero, Rule::none, Rule::cascade},
    {"Detalle", suCodigo, Rule::cascade, Rule::none},
};
constinit const Table movimientoTable = {"Movimiento",      "MVT",          "PRMOVIMIENTO",  Place::business,
                                         movimientoColumns, movimientoKeys, movimientoRules, make<Movimiento>};

#define AT(field) offsetof(Reserva, field)
constexpr Column reservaColumns[] = {
    {"CODIGO", Kind::text, 10, 0, AT(codigo), 0, "Código"},
    {"TIPO", Kind::byte, 0, 0, AT(tipo), 0, "Tipo"},
};
#undef AT
constexpr Key reservaKeys[] = {{"KEYRSV01", codigoPart, false, false, false, "Por Código"}};
constinit const Table reservaTable = {"Reserva",      "RSV",       "PRRESERVA", Place::business,
                                      reservaColumns, reservaKeys, {},          make<Reserva>};

#define AT(field) offsetof(Detalle, field)
constexpr Column detalleColumns[] = {
    {"NUMERO", Kind::longInt, 0, 0, AT(numero), 0, "Número"},
    {"CODIGO", Kind::text, 10, 0, AT(codigo), 0, "Código"},
    {"TEXTO", Kind::text, 20, 0, AT(texto), 0, "Texto"},
};
constexpr Key detalleKeys[] = {{"KEYDTL01", codigoPart, false, false, false, "Por Número"}};
constinit const Table detalleTable = {"Detalle",      "DTL",       "PRDETALLE", Place::business,
                                      detalleColumns, detalleKeys, {},          make<Detalle>};

const Table* const all[] = {&articuloTable, &movimientoTable, &reservaTable, &detalleTable};
// The comma expression is there for its effect: the tables are registered while the program's
// static data is initialized, before any test runs.
[[maybe_unused]] const bool added = (addTables(all), true);

}  // namespace

Articulo::Articulo() : Record(articuloTable) {}
Movimiento::Movimiento() : Record(movimientoTable) {}
Reserva::Reserva() : Record(reservaTable) {}
Detalle::Detalle() : Record(detalleTable) {}

// The database and its connection are members declared in that order, so both are ready here. The
// tables start empty for each test.
OnEachDatabase::OnEachDatabase() {
    mine.business = connection.get();
    useStores(&mine);
    for (const Table* table : all) createTable(*connection, *table);
}

// The dialect is the same for both servers, so the kind of server has to be asked too.
bool OnEachDatabase::mixesEnye() const { return GetParam() == Dialect::mariadb && tests::onMysql(); }

// The defaults are set first, so that they cannot overwrite the arguments. The record is not
// inserted yet.
Articulo articulo(const char* codigo, const char* nombre, int tipo, int veces) {
    Articulo art;
    art.prime();
    art.codigo = codigo;
    art.nombre = nombre;
    art.tipo = static_cast<std::uint8_t>(tipo);
    art.veces = veces;
    return art;
}
