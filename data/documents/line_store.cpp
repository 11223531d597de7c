/*
 * Moves document lines between memory and the tables of detail rows, extended descriptions and
 * serials. Rows that belong to one line share CONTROL and FECHORA, by which the writers find them
 * and read() joins them again. The writers take flat lists of pointers, as all() makes them from
 * nested lines, so a kit's component is written like any other line. Only addOne opens a
 * transaction here; a caller whose other calls must succeed or fail together has to open one
 * around them.
 */
#include "data/documents/line_store.h"

#include <algorithm>
#include <map>

#include "data/tables/detseriales.h"
#include "data/tables/serbaremosc.h"
#include "runtime/store/among.h"
#include "runtime/store/records.h"
#include "runtime/store/rows.h"
#include "runtime/store/sql.h"
#include "runtime/store/unread_writes.h"

namespace shop {

namespace lineStore {
namespace {

bool described(const Ampliada& amp) {
    for (int i = 0; i < static_cast<int>(amp.table().columns.size()); ++i) {
        const qv::Variable field = amp.field(i);
        // The key fields are recognised by their address and skipped, because a row that has
        // nothing but its keys holds no text.
        if (field.data != &amp.control && field.data != &amp.fechora && !field.empty()) return true;
    }
    return false;
}

/** The condition that SQLite needs before it uses the partial index of the primary key. Servers would only lose time. */
std::string indexed(const qv::Table& table, qv::Dialect dialect) {
    return dialect == qv::Dialect::sqlite ? " AND " + qv::sql::present(table, *table.primary(), dialect) : "";
}

/** The SQL "CONTROL=?" that finds all lines of a document. */
std::string byDocument(const qv::Table& table, qv::Dialect dialect) {
    const int control = table.column("CONTROL");
    return qv::sql::ordered(table, control, dialect) + "=" + qv::sql::place(table, control, dialect) +
           indexed(table, dialect);
}

/** The SQL " WHERE CONTROL=? AND FECHORA=?" that finds one line. */
std::string byStamp(const qv::Table& table, qv::Dialect dialect) {
    const int control = table.column("CONTROL"), fechora = table.column("FECHORA");
    return " WHERE " + qv::sql::ordered(table, control, dialect) + "=" + qv::sql::place(table, control, dialect) +
           " AND " + qv::sql::ordered(table, fechora, dialect) + "=" + qv::sql::place(table, fechora, dialect) +
           indexed(table, dialect);
}

void removeFrom(const qv::Table& table, std::span<const Line* const> lines) {
    if (lines.empty()) return;
    qv::Connection& connection = qv::connectionOf(table);
    // The keys are taken from the detail row whatever table is being cleared, since a line's
    // description may have no keys filled in. Three lines give six values, two for each run of the
    // statement.
    const qv::Table& detail = DetMovML::description();
    qv::sql::Values values;
    for (const Line* line : lines) {
        values.add(line->det, detail.column("CONTROL"));
        values.add(line->det, detail.column("FECHORA"));
    }
    connection.runMany("DELETE FROM " + qv::sql::name(table) + byStamp(table, connection.dialect()), 2, values);
}

void addDescriptions(std::span<const Line* const> lines) {
    std::vector<Ampliada> texts;
    for (const Line* line : lines) {
        if (!described(line->amp)) continue;
        Ampliada& amp = texts.emplace_back(line->amp);
        // The text takes the keys of the line that it is stored with, whatever keys it carried
        // before, or read() would not find its owner.
        amp.control = line->det.control;
        amp.fechora = line->det.fechora;
    }
    // Pointers are collected only after texts has stopped growing, since emplace_back may move its
    // elements.
    std::vector<const qv::Record*> records;
    for (const Ampliada& amp : texts) records.push_back(&amp);
    qv::insert(records);
}

/** The rows that belong to a document, in the order of this column. */
template <class Row>
std::vector<Row> ofDocument(std::string_view control, const char* order, bool locked = false) {
    const qv::Table& table = Row::description();
    qv::Connection& connection = qv::connectionOf(table);
    const qv::Dialect dialect = connection.dialect();
    qv::sql::Values values;
    values.add(table.columns[static_cast<std::size_t>(table.column("CONTROL"))], control);
    // Only MariaDB is sent FOR UPDATE; for any other dialect `locked` does not change the
    // statement.
    const std::string sql = qv::rows::selection(table, dialect) + " WHERE " + byDocument(table, dialect) +
                            " ORDER BY " + qv::sql::ordered(table, table.column(order), dialect) +
                            (locked && dialect == qv::Dialect::mariadb ? " FOR UPDATE" : "");
    std::vector<Row> found;
    Row row;
    qv::rows::readEach(connection, sql, values, row, {}, [&] { found.push_back(row); });
    return found;
}

/** Writes these columns of each line. `alike`: they are all lines of one document, and have the same values there. */
void write(std::span<const Line* const> lines, std::vector<int> columns, bool alike) {
    const qv::Table& table = DetMovML::description();
    qv::Connection& connection = qv::connectionOf(table);
    const qv::Dialect dialect = connection.dialect();
    std::string sql;
    int number = 0;
    for (const int column : columns) {
        sql += number++ ? "," : " SET ";
        sql += qv::sql::assignment(table, column, dialect, number);
    }
    // The keys come last because their places in WHERE follow those in SET. For columns 4 and 7,
    // each line supplies 4, 7, CONTROL and FECHORA; when alike, a single set of 4, 7 and CONTROL
    // serves the whole document.
    columns.push_back(table.column("CONTROL"));
    if (!alike) columns.push_back(table.column("FECHORA"));
    qv::sql::Values values;
    // Taking the first line needs a list that is not empty. Both callers ensure it: rewrite
    // returns early, and rewriteAll finds no changed column in an empty list.
    for (const Line* line : alike ? lines.first(1) : lines)
        for (const int column : columns) values.add(line->det, column);
    const std::string where = alike ? " WHERE " + byDocument(table, dialect) : byStamp(table, dialect);
    const std::int64_t found =
        connection.runMany("UPDATE " + qv::sql::name(table) + sql + where, columns.size(), values);
    // Five lines with four rows found are refused. When alike, the condition covers the whole
    // document, so a row that is not among the lines is refused as well.
    if (found != static_cast<std::int64_t>(lines.size()))
        throw qv::DbError(qv::Fail::refused, "Faltan renglones de este documento en la base de datos.", table.name);
}

std::vector<std::string> codesOf(std::span<const Line* const> lines) {
    std::vector<std::string> codes;
    for (const Line* line : lines) codes.push_back(line->det.codpro.str());
    return codes;
}

/** What was found by product, whose code the database compares without letter case, under the codes of these lines. */
template <class Found>
std::map<std::string, Found> asWritten(const std::map<std::string, Found>& byCode, std::span<const Line* const> lines) {
    // Lines that spell a product AB1 and ab1 get an entry each from the one found. A code without
    // a match gets no entry, so callers must allow for its absence.
    std::map<std::string, Found> found;
    for (const Line* line : lines)
        if (const auto one = byCode.find(qv::upper(qv::clip(line->det.codpro.str()))); one != byCode.end())
            found[line->det.codpro.str()] = one->second;
    return found;
}

}  // namespace

// Each kit is followed by its components: a kit of two parts and then a plain line give four
// pointers. They point into the given lines and hold only until those vectors change.
std::vector<const Line*> all(std::span<const Line> lines) {
    std::vector<const Line*> flat;
    for (const Line& line : lines) {
        flat.push_back(&line);
        for (const Line& part : line.parts) flat.push_back(&part);
    }
    return flat;
}

void add(std::span<const Line* const> lines) {
    std::vector<const qv::Record*> records;
    for (const Line* line : lines) records.push_back(&line->det);
    qv::insert(records);
    addDescriptions(lines);
}

void addOne(const Line& line) {
    try {
        if (!described(line.amp)) return qv::insertUnread(line.det);
    } catch (const qv::DbError& error) {
        using enum qv::Fail;
        // After these failures it is open whether the row is stored, so the transaction below
        // deletes before it inserts and is right in both cases. Any other error goes to the
        // caller. A line with a description skips the short way and comes straight to the
        // transaction.
        if (error.kind != lost && error.kind != duplicate && error.kind != deadlock) throw;
    }
    const Line* const one[] = {&line};
    qv::inTransaction(qv::connectionOf(line.det.table()), [&] {
        remove(one);  // an attempt whose answer got lost may have stored it
        add(one);
    });
}

void rewrite(std::span<const Line* const> lines) {
    if (lines.empty()) return;
    const qv::Table& table = DetMovML::description();
    std::vector<int> columns;
    for (int i = 0; i < static_cast<int>(table.columns.size()); ++i)
        if (i != table.column("CONTROL") && i != table.column("FECHORA")) columns.push_back(i);
    write(lines, columns, false);
}

void rewriteAll(std::span<const Line* const> lines, std::span<const Line* const> stored) {
    const auto sameStamp = [](const Line* a, const Line* b) { return a->det.fechora == b->det.fechora; };
    // The comparison below pairs lines by position, so it makes sense only if both lists have the
    // same stamps in the same order. Otherwise every field is written.
    if (!std::ranges::equal(lines, stored, sameStamp)) return rewrite(lines);
    std::vector<int> changed;
    bool alike = true;
    for (int i = 0; i < static_cast<int>(DetMovML::description().columns.size()); ++i) {
        const auto same = [i](const Line* a, const Line* b) { return qv::rows::sameField(a->det, b->det, i); };
        if (std::ranges::equal(lines, stored, same)) continue;
        changed.push_back(i);
        // One changed column that varies between the lines is enough to end alike. If 40 lines all
        // get the same new value in one column, a single UPDATE does it; if a second changed
        // column differs among them, each line is updated with both columns.
        alike = alike && std::ranges::all_of(lines, [&](const Line* line) { return same(line, lines.front()); });
    }
    if (changed.empty()) return rewrite(lines);  // which also tells whether they are still there
    write(lines, changed, alike);
}

void remove(std::span<const Line* const> lines) {
    removeFrom(Ampliada::description(), lines);
    removeFrom(DetMovML::description(), lines);
}

void removeStored(std::span<const Line* const> lines) {
    removeFrom(DetSeriales::description(), lines);
    remove(lines);
}

void describe(std::span<const Line* const> lines) {
    // Deleting first spares finding out which lines had a text. Until the new ones are in, the old
    // ones are gone, so the caller's transaction must hold both steps.
    removeFrom(Ampliada::description(), lines);
    addDescriptions(lines);
}

std::map<std::string, InventML> products(std::span<const Line* const> lines) {
    // Keys are in upper case for asWritten. Should two products differ only in case, emplace keeps
    // the first.
    std::map<std::string, InventML> byCode;
    for (const InventML& inv : qv::among<InventML>(InventML::keyinv01, codesOf(lines)))
        byCode.emplace(qv::upper(inv.codpro.str()), inv);
    return asWritten(byCode, lines);
}

std::map<std::string, Money> tariffPrices(std::string_view tariff, std::span<const Line* const> lines) {
    std::map<std::string, Money> byCode;
    // The search by code brings rows of every price list, and the name picks the right one here,
    // without letter case. A product that the list lacks has no entry, which is not the same as a
    // price of zero.
    for (const SERBaremosC& barc : qv::among<SERBaremosC>(SERBaremosC::keybarc03, codesOf(lines)))
        if (qv::upper(barc.nombrebaremo.str()) == qv::upper(qv::clip(tariff)))
            byCode[qv::upper(barc.codpro.str())] = barc.precio1;
    return asWritten(byCode, lines);
}

std::vector<DetMovML> stampedWith(std::span<const std::string> stamps) {
    return qv::among<DetMovML>(DetMovML::keydet05, stamps);
}

std::vector<Line> read(std::string_view control) {
    std::vector<Line> lines, parts;
    for (const DetMovML& row : ofDocument<DetMovML>(control, "FECHORA"))
        (row.componente ? parts : lines).emplace_back().det = row;
    // These pointers lead into lines and parts, so neither vector may grow from here on.
    std::map<std::string, Line*> byStampOf;
    for (std::vector<Line>* const some : {&lines, &parts})
        for (Line& line : *some) byStampOf[std::string(qv::clip(line.det.fechora.str()))] = &line;
    // Gives null for a stamp without a row, and a text or serial with such a stamp is passed over.
    const auto owner = [&](const qv::TextField& stamp) -> Line* {
        const auto found = byStampOf.find(std::string(qv::clip(stamp.str())));
        return found == byStampOf.end() ? nullptr : found->second;
    };
    for (const Ampliada& text : ofDocument<Ampliada>(control, "FECHORA"))
        if (Line* line = owner(text.fechora)) line->amp = text;
    for (const DetSeriales& serial : serials(control))
        if (Line* line = owner(serial.fechora)) line->serials.push_back(serial.serial.str());
    // Components are copied into their kits last, when they have their texts and serials, or the
    // copies would lack them. A part stamped 101 whose fhprodbase is 100 goes into the line
    // stamped 100.
    for (const Line& part : parts)
        if (Line* kit = owner(part.det.fhprodbase)) kit->parts.push_back(part);
    return lines;
}

std::vector<DetSeriales> serials(std::string_view control) { return ofDocument<DetSeriales>(control, "SERIAL"); }

std::vector<DetMovML> lockLines(std::string_view control) { return ofDocument<DetMovML>(control, "FECHORA", true); }

std::vector<DetSeriales> lockSerials(std::string_view control) {
    return ofDocument<DetSeriales>(control, "SERIAL", true);
}

}  // namespace lineStore

}  // namespace shop
