#pragma once
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

#include "runtime/error.h"
#include "runtime/values/date.h"
#include "runtime/values/decimal.h"

/**
 * Writes a spreadsheet as an .xlsx file, from top to bottom and in little memory:
 *
 *     Sheet sheet(folder, "Colores");
 *     sheet.heading("Colores", 12);
 *     sheet.headers({{"Nombre", 40}, {"Recargo"}});
 *     sheet.row({{"Rojo"}, {qv::Number(5), "##0.00"}});
 *     host::open(host::fromPath(*sheet.save()));
 *
 * No file of that name exists before save() has succeeded, and none is ever replaced.
 */
namespace sheets {

/** Why a sheet could not be written, in words for the user. */
struct Trouble : qv::Error {
    using Error::Error;
    std::string kindName() const override { return "sheet"; }
};

/** A text always stays a text: it keeps its leading zeros, and "=" begins no formula. An empty one leaves no cell. */
using Value = std::variant<std::string, qv::Number, qv::Date>;

struct Cell {
    Value value = {};
    const char* format = "";  // of a number or a date, as spreadsheet programs write it: "#,##0.00"
    bool wraps = false;       // a long text goes on in further lines of its cell
};

struct Header {
    std::string text;
    int width = 0;  // in characters; 0 makes the column as wide as its cells need
};

class Sheet {
  public:
    static constexpr int mostRows = 1'048'576;

    /** The file will be `name` and ".xlsx". The folder is made when it is missing. Every call may throw Trouble. */
    Sheet(const std::filesystem::path& folder, std::string name);
    ~Sheet();

    /** A bold line in the first column, with its size in points. */
    void heading(const std::string& text, int size);
    void skip(int rows);
    /** Each header is two rows high, coloured, centred and wrapped. */
    void headers(const std::vector<Header>& headers);
    void row(const std::vector<Cell>& cells);

    /**
     * Ends the sheet and returns its file, whose name gets a number when it is taken. Packing a long sheet takes some
     * seconds, during which `goesOn` is asked again and again; when it returns false, there is no file.
     */
    [[nodiscard]] std::optional<std::filesystem::path> save(const std::function<bool()>& goesOn = {});

  private:
    class Writer;
    const std::unique_ptr<Writer> writer_;
};

/** A column of a list whose rows are all alike. */
template <class Row>
struct Column {
    std::string header;
    std::function<Value(const Row&)> value;
    const char* format = "";
    int width = 0;
};

template <class Row>
std::vector<Header> headersOf(const std::vector<Column<Row>>& columns) {
    std::vector<Header> headers;
    for (const Column<Row>& column : columns) headers.push_back({column.header, column.width});
    return headers;
}

template <class Row>
std::vector<Cell> cellsOf(const std::vector<Column<Row>>& columns, const Row& row) {
    std::vector<Cell> cells;
    cells.reserve(columns.size());
    for (const Column<Row>& column : columns)
        cells.push_back({column.value ? column.value(row) : Value(), column.format});
    return cells;
}

}  // namespace sheets
