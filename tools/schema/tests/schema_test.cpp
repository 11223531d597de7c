/*
 * Runs short table texts through reading and checking and compares the faults, or the made
 * registration source, with what is expected. The texts are kept in the tests themselves, so no
 * files are needed. Fault messages are compared whole, including file name and line number, so a
 * changed wording has to be changed here too.
 */
#include <gtest/gtest.h>

#include "tools/schema/text.h"

namespace {

constexpr const char* zonas = R"(table Zonas ZON CFZONA
CODZON text 4 "Código"
NOMBRE text 60
key KEYZON01 CODZON primary
)";

/** The faults of a table `Uno`, beside one of zones. */
std::string faults(const std::string& lines) {
    schema::Schema all;
    schema::read(all, "zonas.txt", zonas);
    // The table's own line comes first, so the given lines count from 2 in the expected faults.
    schema::read(all, "uno.txt", "table Uno UNO TUNO\n" + lines);
    schema::check(all);
    std::string text;
    for (const std::string& fault : all.faults) text += (text.empty() ? "" : "\n") + fault;
    return text;
}

}  // namespace

TEST(SchemaText, FaultsAreToldWithFileAndLine) {
    // The first case is a correct text and expects no fault, with quotes inside a comment and a
    // descending key part. The others break one rule each, and a second fault would add a line and
    // fail the comparison.
    const struct {
        const char *lines, *fault;
    } cases[] = {
        {"A text 5\nB dec 17.2 \"Monto\" = 1.50  # note \"quoted\"\nkey K -A,B unique", ""},
        {"A text", "uno.txt:2: the line ends too early"},
        {"A word 3",
         "uno.txt:2: unknown type \"word\", not one of text, memo, dec, flag, byte, short, long, real, date, time"},
        {"A byte \"Uno", "uno.txt:2: a text without its closing quote"},
        {"A byte oops", "uno.txt:2: unknown word \"oops\""},
        {"A byte\na long", "uno.txt:3: a: told twice"},
        {"alias Zonas Z1", "uno.txt:2: Zonas is already used by zonas.txt"},
        {"alias Dos ZON", "uno.txt:2: ZON is already used by zonas.txt"},
        {"A byte = 7 in 1, 2 \"Dos\"", "uno.txt:2: A: its default \"7\" is not in the list"},
        {"A long = 81 2..80", "uno.txt:2: A: its default \"81\" is not in 2..80"},
        {"A text 3 = \"ñandú\"", "uno.txt:2: A: default \"ñandú\" is longer than the field"},
        {"A text 4 in Zona", "uno.txt:2: A: unknown table Zona"},
        {"A text 4 in Zonas", "uno.txt:2: A: say which field of Zonas"},
        {"A text 4 in Zonas.CODIGO", "uno.txt:2: A: unknown field Zonas.CODIGO"},
        {"A text 4 in Zonas.NOMBRE", "uno.txt:2: A: Zonas has no key that begins with NOMBRE"},
        {"A byte\nkey K B", "uno.txt:3: K: unknown field B"},
        {"A byte\nkey K A primary\nkey L A primary", "uno.txt:4: L: a second primary key"},
        {"like Dos", "uno.txt:2: unknown table Dos"},
        {"like Zonas without CLASE", "uno.txt:2: unknown field Zonas.CLASE"},
        {"A text 4\nrule Dos A delete=restrict", "uno.txt:3: rule Dos: unknown table"},
        {"A text 4\nrule Zonas A=CODZON change=clear", "uno.txt:3: \"clear\": a rule says cascade or restrict"},
        {"A text 4\nrule Zonas A=NOMBRE change=cascade", "uno.txt:3: rule Zonas: no key of Zonas serves it"},
    };
    for (const auto& each : cases) EXPECT_EQ(faults(each.lines), each.fault) << each.lines;
}

TEST(SchemaText, ARowMustFitIntoMariadb) {
    std::string lines;
    for (int i = 0; i < 60; ++i) lines += "T" + std::to_string(i) + " text 39\n";
    EXPECT_EQ(faults(lines), "uno.txt:1: its row is too wide for MariaDB");
}

TEST(SchemaText, TheFingerprintChangesWithWhatIsStored) {
    const auto made = [](const std::string& lines) {
        schema::Schema all;
        schema::read(all, "uno.txt", "table Uno UNO TUNO\n" + lines);
        schema::check(all);
        // The last source is register.cpp, which holds the fingerprint; sources must keep it at
        // the end.
        return schema::sources(all).back().text;
    };
    const std::string before = made("A text 4 \"Uno\"");
    // Caption, list of values and note may change without a new fingerprint.
    EXPECT_EQ(made("A text 4 \"Otro\" in \"a\", \"b\"  # note"), before);
    // Against the same start, these change the width, the type, the fields, the keys and the
    // default.
    for (const char* lines : {"A text 5", "A memo 4", "A text 4\nB byte", "A text 4\nkey K A", "A text 4 = \"x\""})
        EXPECT_NE(made(lines), before) << lines;
}
