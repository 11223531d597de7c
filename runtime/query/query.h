#pragma once
#include <deque>
#include <string>
#include <string_view>
#include <vector>

#include "runtime/store/view.h"
#include "runtime/values/picture.h"

namespace host {
class Ini;
}

namespace qv {

/** "Nombre" "Begins With" "Ana" "AND": one line of a question that a user puts together. */
struct QueryLine {
    Text<25> column, comparison;
    Text<128> value;  // several values and ranges in one text: "1, 5"
    Text<25> connection = "DONE";
};

/** The user's own choice of rows: lines that become one condition of a view, with their values bound. */
class Query {
  public:
    /** Offers a field to the user under a heading, with the picture in which its values are typed. */
    Query& column(std::string_view heading, std::string_view field, Variable like, std::string_view picture = "");
    std::vector<std::string> columns() const;
    static const std::vector<std::string>& comparisons();
    static const std::vector<std::string>& connections();

    std::vector<QueryLine> lines;
    std::string name;  // under which it was saved or loaded last

    bool understands(const QueryLine& line) const;  // its column and comparison are known, its values are values
    bool complete() const;                          // the last line ends it
    /** Sets the view's condition, without the lines that cannot be understood. False: some were left out. */
    bool apply(View& view, const std::string& slot = "consulta");

    /** Adds a line to the query, and joins it to the line that was last. */
    void add(QueryLine line);
    void change(std::size_t at, QueryLine line);
    void erase(std::size_t at);
    void end();  // the last line ends it, whatever was to follow
    /** Adds a line from a list's column and a value in it. */
    bool add(std::string_view column, std::string_view value);

  private:
    struct Column {
        std::string name, field;
        Kind kind;
        Picture picture;
    };
    const Column* find(const TextField& name) const;
    std::string condition(const QueryLine& line, View& view);
    std::string bind(const Column& column, std::string_view typed, View& view, bool asText = false);

    std::vector<Column> columns_;
    std::deque<std::string> texts_;  // bound; a view keeps pointing to them
    std::deque<Decimal<4, 18>> numbers_;
};

/** Lines kept by name in a settings file, for a program and one of its windows. */
class SavedQueries {
  public:
    SavedQueries(host::Ini& file, std::string_view program, std::string_view window);
    std::vector<std::string> names() const;
    bool load(const std::string& name, Query& query) const;
    bool save(const std::string& name, const Query& query);  // false: it is not complete, or the file cannot be written
    bool erase(const std::string& name);

  private:
    std::string section(const std::string& name) const { return prefix_ + name; }
    host::Ini& file_;
    std::string prefix_, index_;
};

/** Lets the user edit, save and load a query. True: it is to be applied. */
bool editQuery(Query& query, SavedQueries* saved = nullptr);

}  // namespace qv
