/*
 * Checks how records are found and walked through by key: order, matching of letters, start points
 * and ties. The walks join the codes they meet into one text, so a row left out, repeated or
 * misplaced shows at once. A search takes its values from the record's fields, and a hit fills the
 * same record.
 */
#include "runtime/store/among.h"
#include "runtime/store/tests/fixture.h"

using namespace qv;

namespace {

class Keys : public OnEachDatabase {
  protected:
    using Move = bool (*)(Record&, KeyNo, int);

    // Takes the start record by value, so one record can begin several walks. The number in
    // `fixed` tells how many leading key parts must stay equal; with 0 the walk may pass through
    // the whole key.
    std::string walk(Articulo from, KeyNo key, int fixed, Move start, Move on) {
        std::string codes;
        for (bool found = start(from, key, fixed); found; found = on(from, key, fixed)) {
            codes += from.codigo.str();
            from.tipo = 99;  // what the loop does with the fields does not matter
        }
        return codes;
    }
};
ON_EACH_DATABASE(Keys);

}  // namespace

TEST_P(Keys, OrderTextsAsSpanishDoes) {
    const char* const names[] = {"nube", "Ñandú", "zapato", "NADA", "ñame", "árbol", "Arbol", "arco"};
    for (const char* name : names) {
        Articulo art = articulo(name, name);
        insert(art);
    }
    std::string all;
    Articulo art;
    for (bool found = first(art, Articulo::porNombre); found; found = next(art, Articulo::porNombre))
        all += art.nombre.str() + " ";
    // An accent decides only between equal letters: Arbol, árbol, then arco. Ñ is a letter of its
    // own after N, except where the server mixes them.
    EXPECT_EQ(all, mixesEnye() ? "Arbol árbol arco NADA ñame Ñandú nube zapato "
                               : "Arbol árbol arco NADA nube ñame Ñandú zapato ");
}

TEST_P(Keys, FindLetterCaseFreeButAccentsCount) {
    Articulo art = articulo("Caña1");
    insert(art);
    Articulo found;
    // Neither case nor the blank at the end hinders the match.
    found.codigo = "CAÑA1 ";
    EXPECT_TRUE(get(found, Articulo::porCodigo));
    EXPECT_EQ(found.codigo, "Caña1");
    found.codigo = "cana1";
    found.veces = 7;
    EXPECT_FALSE(get(found, Articulo::porCodigo));
    // A failed get leaves the other fields alone, whereas getOrClear empties them.
    EXPECT_EQ(found.veces, 7);
    EXPECT_FALSE(getOrClear(found, Articulo::porCodigo));
    EXPECT_EQ(found.veces, 0);
    EXPECT_EQ(found.rid, 0);
}

TEST_P(Keys, FindTheRowsOfManyValuesAtOnce) {
    std::vector<std::string> wanted;
    for (int i = 0; i < 600; ++i) wanted.push_back("x" + std::to_string(i));
    for (const char* code : {"X7", "x599", "y1"}) {
        Articulo art = articulo(code, code, 0, 3);
        insert(art);
    }
    std::vector<Articulo> found = among<Articulo>(Articulo::porCodigo, wanted);
    // x7 finds X7, and x599 shows that the last of the 600 values is searched too.
    ASSERT_EQ(found.size(), 2u);
    found[0].veces = 4;
    update(found[0]);
    EXPECT_TRUE(among<Articulo>(Articulo::porCodigo, {}).empty());
    // The first eight values end with x7. Only the code is read, so the name stays empty and the
    // joined text is not "X7X7".
    found = among<Articulo>(Articulo::porCodigo, std::span(wanted).first(8), {"CODIGO"});
    ASSERT_EQ(found.size(), 1u);
    EXPECT_EQ(found[0].codigo.str() + found[0].nombre.str(), "X7");
}

TEST_P(Keys, LeadThroughTheRowsBothWays) {
    // In the order of the third key: kind, times descending, name.
    const struct {
        const char* code;
        int kind, times;
    } rows[] = {{"e", 1, 5}, {"a", 0, 9}, {"d", 1, 7}, {"b", 0, 9}, {"c", 0, 2}, {"f", 2, 0}};
    for (const auto& row : rows) {
        Articulo art = articulo(row.code, row.code, row.kind, row.times);
        insert(art);
    }
    // Start points for TIPO and VECES. No row has 6 times: as times descend, a walk from there
    // begins at e with 5.
    const Articulo kind1 = articulo("", "", 1, 7), nothing = articulo("", "", 0, 99), gap = articulo("", "", 1, 6);
    EXPECT_EQ(walk(nothing, Articulo::porTipo, 0, first, next), "abcdef");
    EXPECT_EQ(walk(nothing, Articulo::porTipo, 1, first, next), "abc");
    EXPECT_EQ(walk(kind1, Articulo::porTipo, 1, first, next), "de");
    EXPECT_EQ(walk(gap, Articulo::porTipo, 0, first, next), "ef");
    EXPECT_EQ(walk(kind1, Articulo::porTipo, 2, first, next), "d");
    // Unlike first, last ignores the parts that are not fixed: it starts at e although the record
    // says 7 times.
    EXPECT_EQ(walk(kind1, Articulo::porTipo, 1, last, previous), "ed");
    EXPECT_EQ(walk(kind1, Articulo::porTipo, 0, last, previous), "fedcba");
}

TEST_P(Keys, PassEveryRowOfAPlainKeyOnce) {
    for (int i = 0; i < 20; ++i) {
        Articulo art = articulo(std::string(1, static_cast<char>('a' + i)).c_str(), i % 2 ? "uno" : "dos");
        insert(art);
    }
    // Ten rows share each name, so the key alone cannot tell where to go on. The ties still need a
    // firm order, which backwards is exactly reversed.
    EXPECT_EQ(walk(articulo(""), Articulo::porNombre, 0, first, next), "acegikmoqsbdfhjlnprt");
    EXPECT_EQ(walk(articulo("", "UNO"), Articulo::porNombre, 1, last, previous), "trpnljhfdb");
}

TEST_P(Keys, LeaveEmptyRowsOut) {
    for (const char* code : {"1", "2", "3"}) {
        Articulo art = articulo(code);
        if (*code == '3') art.serial = "S3";
        insert(art);  // several without a serial, though it is unique
    }
    EXPECT_EQ(walk(articulo(""), Articulo::porSerial, 0, first, next), "3");
    Articulo none;
    // Two rows have an empty serial, but an empty value finds none of them.
    EXPECT_FALSE(get(none, Articulo::porSerial));

    Articulo twin = articulo("4");
    twin.serial = "s3";
    std::string text;
    // s3 collides with S3, and the message quotes the value as the new row has it.
    EXPECT_EQ(failureOf([&] { insert(twin); }, &text), Fail::duplicate);
    EXPECT_EQ(text, "Ya existe un registro con Serial «s3».");
}
