/*
 * Checks the JSON writer and reader on a small record with a text, a decimal and a byte field. A
 * helper fills the records, which are written with and without pictures and read back; texts that
 * are not JSON must be refused.
 */
#include "runtime/json/json.h"

#include <gtest/gtest.h>

#include <cstddef>

#include "runtime/values/picture.h"

#pragma GCC diagnostic ignored "-Winvalid-offsetof"

using namespace qv;

namespace {

struct Line : Record {
    Text<20> nombre;
    Decimal<2, 9> cant;
    std::uint8_t activo = 0;
    Line();
};
constexpr Column columns[] = {{"NOMBRE", Kind::text, 20, 0, offsetof(Line, nombre)},
                              {"CANT", Kind::decimal, 9, 2, offsetof(Line, cant)},
                              {"ACTIVO", Kind::byte, 0, 0, offsetof(Line, activo)}};
// The records' constructor refers to this table, so constinit demands that it is ready before code
// runs at start-up.
constinit const Table lineTable = {"Line", "LIN", "", Place::none, columns, {}, {}, nullptr};
Line::Line() : Record(lineTable) {}

Line line(const char* name, double count, int active = 0) {
    Line line;
    line.nombre = name;
    line.field("CANT").write(count);
    line.activo = static_cast<std::uint8_t>(active);
    return line;
}

}  // namespace

TEST(Json, ObjectsArraysAndRecords) {
    EXPECT_EQ(JsonObject().add("Cliente", "ANA").add("Total", 15).add("Activo", true).text(),
              R"({"Cliente": "ANA", "Total": 15, "Activo": true})");
    EXPECT_EQ(JsonText::quoted("a\"b\\c\r\n\x01"), R"("a\"b\\c\r\n\u0001")");
    EXPECT_EQ(JsonText::of(std::vector<std::int32_t>{1, 2, 3}), "[1, 2, 3]");
    EXPECT_EQ(JsonText::of(std::vector<bool>{}), "[]");
    EXPECT_EQ(JsonText::of(std::vector<std::string>{"a ", "b"}), R"(["a ", "b"])");

    JsonText json;
    // The blanks at the end of a text are dropped, and without a picture a decimal stays a bare
    // number.
    EXPECT_EQ(json.of(line("ANA  ", 2.9)), R"({"NOMBRE": "ANA", "CANT": 2.9, "ACTIVO": 0})");
    // The letter case of a name does not matter here. With a picture the number becomes a quoted
    // text, 1234.5 giving "1,234.50".
    json.format("activo", "@BOOL").format("Cant", "n9.2");
    EXPECT_EQ(
        json.of(std::vector{line("A", 1234.5, 1), line("B", 0)}),
        R"([{"NOMBRE": "A", "CANT": "1,234.50", "ACTIVO": true},{"NOMBRE": "B", "CANT": "0.00", "ACTIVO": false}])");
    EXPECT_EQ(json.of(std::vector<Line>{}), "[]");
}

TEST(Json, IsReadBackAsItWasWritten) {
    const std::string strange = "Ñandú \"3\\4\"\n|" + std::string(3, '{');
    JsonText json;
    json.format("ACTIVO", "@BOOL").format("CANT", "n9.2");
    std::vector<Line> rows;
    // Reading uses the same pictures as writing, so "1,234.50" and true turn back into a number
    // and a 1.
    ASSERT_TRUE(json.read(json.of(std::vector{line(strange.c_str(), 1234.5, 1), line("B", 0)}), rows));
    ASSERT_EQ(rows.size(), 2);
    EXPECT_EQ(rows[0].nombre, strange);
    EXPECT_EQ(show(rows[0].field("CANT")), "1,234.50");
    EXPECT_EQ(rows[0].activo, 1);

    Line one = line("antes", 7);
    EXPECT_TRUE(
        JsonText().read(R"( {"otro": {"a": [1, "}"]}, "nombre": "\u00d1u \ud83d\ude00", "ACTIVO": TRUE} )", one));
    EXPECT_EQ(one.nombre, "Ñu 😀");
    EXPECT_EQ(one.activo, 1);
    EXPECT_EQ(show(one.field("CANT")), "7.00") << "a field that is not there stays";
}

TEST(Json, NonsenseIsNone) {
    Json json;
    for (const std::string text :
         {"", "{", "[1,]", "{\"a\"}", "{\"a\": 1} x", "\"\\u12\"", "\"\\ud800x\"", "1.2.3", "-", "hola"})
        EXPECT_FALSE(Json::parse(text, json)) << text;
    // Deep nesting must end in a refusal, not in an exhausted stack.
    EXPECT_FALSE(Json::parse(std::string(200'000, '['), json));
}
