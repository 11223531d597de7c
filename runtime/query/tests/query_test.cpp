/*
 * Checks what queries find, how their lines stay joined, how they are saved and how the windows
 * edit them. The fixture offers three columns over three people, and found applies the query to a
 * view and answers the initials of the rows that fit. The tests for saving use a settings file in
 * the temporary folder, removed before and after. The window tests run editQuery while a scripted
 * user clicks and types.
 */
#include "runtime/query/query.h"

#include <gtest/gtest.h>

#include <filesystem>

#include "runtime/host/ini.h"
#include "runtime/testing/scripted_user.h"

using namespace qv;

namespace {

struct Person {
    Text<20> name;
    std::int32_t age = 0;
    Date since;
};

struct Queries : testing::Test {
    Queries() {
        // The columns take their kind from the members of person, which also serves as the row
        // buffer of the view in found.
        query.column("Nombre", "NOMBRE", person.name)
            .column("Edad", "EDAD", person.age)
            .column("Desde", "DESDE", person.since, "d06");
    }
    /** The names of the people that fit. */
    std::string found() {
        View view(person, people);
        view.name("NOMBRE", person.name).name("EDAD", person.age).name("DESDE", person.since);
        std::string names;
        // An incomplete query gives an empty text as well, the same as one that fits nobody.
        if (query.apply(view))
            while (view.next()) names += person.name.str().substr(0, 1);
        return names;
    }
    std::string found(const char* column, const char* comparison, const char* value) {
        // Replaces all lines by a single one that ends the query, so the calls do not affect each
        // other.
        query.lines = {{column, comparison, value, "DONE"}};
        return found();
    }
    // Each row covers an edge: an apostrophe in a name, an age of 5 as the lower end of a range,
    // and a person without a date.
    std::vector<Person> people = {{"Ana", 20, Date(2024, 1, 31)}, {"Bo'hara", 5, Date(2023, 5, 1)}, {"Carla", 31, {}}};
    Person person;
    Query query;
};

}  // namespace

TEST_F(Queries, CompareWithBoundValues) {
    EXPECT_EQ(found("Nombre", "Equal", "bo'hara"), "B");
    // Case is ignored, and both Bo'hara and Carla contain "ar".
    EXPECT_EQ(found("nombre", "Contains", "AR"), "BC");
    EXPECT_EQ(found("Nombre", "Not Begins With", "a"), "BC");
    EXPECT_EQ(found("Nombre", "IN", "ana, (Carla)"), "AC");
    // Both ends belong to the range: 5 lets Bo'hara in and 20 lets Ana in.
    EXPECT_EQ(found("Edad", "Between", "5 and 20"), "AB");
    EXPECT_EQ(found("Edad", "Not Greater Than", "20"), "AB");
    EXPECT_EQ(found("Edad", "Not IN", "5 31"), "A");
    EXPECT_EQ(found("Desde", "Equal", "31/01/2024"), "A");
    EXPECT_EQ(found("Desde", "Is Null", ""), "C");
    // The quote and the OR are part of the bound name that is looked for, and nobody is called
    // that.
    EXPECT_EQ(found("Nombre", "Equal", "' OR 1=1"), "") << "a value is a value";
    // One number is no range, so the line becomes 1=1 and everybody fits.
    EXPECT_EQ(found("Edad", "Between", "15"), "ABC") << "no range asks for nothing";
    EXPECT_FALSE(query.understands({"Desde", "Equal", "ayer", "DONE"})) << "it would count as no date";
}

TEST_F(Queries, LinesStayOneQuestion) {
    // Reads as: called Ana, or older than 3 and younger than 10. The bracket brings in Bo'hara,
    // who is 5, and leaves out Carla, who is 31.
    query.lines = {{"Nombre", "Equal", "Ana", "OR (..."},
                   {"Edad", "Greater Than", "3", "AND"},
                   {"Edad", "Less Than", "10", "...) DONE"}};
    EXPECT_EQ(found(), "AB");
    // The erased line ended the query and closed the bracket; the line before it has to take over
    // both.
    query.erase(2);
    EXPECT_EQ(query.lines.back().connection, "...) DONE");
    EXPECT_TRUE(query.add("Nombre[+]", "Carla"));
    EXPECT_EQ(query.lines[1].connection, "...) AND");
    EXPECT_EQ(query.lines[2].connection, "DONE");
    EXPECT_FALSE(query.add("Nadie", "x"));
    // Ending the first of three lines drops the two behind it.
    query.change(0, {"Nombre", "Equal", "Ana", "DONE"});
    EXPECT_EQ(query.lines.size(), 1);
    query.lines[0].connection = "AND";
    EXPECT_EQ(found(), "") << "not complete";
}

TEST_F(Queries, AreKeptByName) {
    const std::filesystem::path path = std::filesystem::temp_directory_path() / "consultas-prueba.ini";
    std::filesystem::remove(path);
    {
        host::Ini file(path);
        SavedQueries saved(file, "App", "Win");
        // One value starts with a bracket and the other holds a comma, the two cases that need
        // wrapping in the file.
        query.lines = {{"Nombre", "Equal", "[A] b", "AND"}, {"Edad", "Between", "1,5", "DONE"}};
        EXPECT_TRUE(saved.save("Q1", query));
        EXPECT_EQ(file.get("App_Win_Q1", "ENTRY_2"), "Edad,Between,[1,5],DONE");
    }
    // A second object on the same path shows that the lines come from the disk and not from the
    // memory of the first.
    host::Ini file(path);
    SavedQueries saved(file, "App", "Win");
    Query other = query;
    other.lines.clear();
    ASSERT_TRUE(saved.load("Q1", other));
    EXPECT_EQ(other.lines[0].value, "[A] b");
    EXPECT_EQ(other.lines[1].value, "1,5");
    EXPECT_TRUE(saved.erase("Q1"));
    EXPECT_TRUE(saved.names().empty());
    EXPECT_TRUE(saved.save("Q2", query));
    // The erased Q1 keeps its blank first entry, so Q2 gets the second.
    EXPECT_EQ(file.get("App_Win_QUERIES", "ENTRY_2"), "Q2");
    std::filesystem::remove(path);
}

TEST_F(Queries, ArePutTogetherInAWindow) {
    ui::play([&] { EXPECT_TRUE(editQuery(query)); },
             [](ui::User& u) {
                 u.click("Agregar");
                 // The letters pick Edad and Greater Than in the drop lists. The connection is
                 // left at DONE, so this one line completes the query.
                 u.type("E\tG\t");
                 u.type("18");
                 u.shot("query-line.png");
                 u.click("Aceptar");
                 EXPECT_EQ(u.rows(), 1);
                 u.shot("query.png");
                 u.click("Usar");
             });
    // Older than 18 are Ana with 20 and Carla with 31.
    EXPECT_EQ(found(), "AC");
}

TEST_F(Queries, AreSavedAgainUnderTheirName) {
    const std::filesystem::path path = std::filesystem::temp_directory_path() / "consultas-ventana.ini";
    std::filesystem::remove(path);
    host::Ini file(path);
    SavedQueries saved(file, "App", "Win");
    // Ends with AND on purpose, so the first attempt to save is refused.
    query.lines = {{"Nombre", "Equal", "Ana", "AND"}};
    ui::play([&] { editQuery(query, &saved); },
             [](ui::User& u) {
                 u.click("Guardar");
                 EXPECT_EQ(u.message(), "Query is not terminated by 'DONE' or '...) DONE'");
                 u.answer("Aceptar");
                 u.click("Agregar"), u.click("Cancelar");  // which ends it
                 u.click("Guardar");
                 u.type("Q1\n\n");
                 // The query took the name Q1 when it was saved, so this time no window asks for
                 // one.
                 u.click("Guardar");
                 EXPECT_EQ(u.title(), "Consulta") << "it has its name";
                 u.click("Guardar como");
                 u.type("q1\n\n");
                 EXPECT_EQ(u.message(), "This Query name already exists!");
                 u.answer("Aceptar"), u.click("Cancel");
                 // Empties the list, so the row seen after Select can only come from the saved
                 // query.
                 u.click("Borrar");
                 u.click("Abrir"), u.click("Select");
                 EXPECT_EQ(u.row(), "Nombre\tEqual\tAna\tDONE");
                 u.click("Usar");
             });
    // Saving again went over Q1, and "q1" was refused, so there is still one name.
    EXPECT_EQ(saved.names().size(), 1);
    std::filesystem::remove(path);
}
