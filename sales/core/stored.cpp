/*
 * Stores and reads the lines of a document: a detail row for each line and each part of a kit,
 * with a text row and serial rows beside it, tied together by the document's control and the
 * line's time stamp. The writing functions take a flat list of pointers, such as all() makes from
 * nested lines, and return at once or write no rows when it is empty. add() and rewrite() touch
 * the detail rows only, so texts need a separate describe(). read() goes the other way and puts
 * parts, texts and serials back under their lines.
 */
#include "sales/core/stored.h"

#include <algorithm>
#include <map>

#include "data/tables/detseriales.h"
#include "runtime/store/records.h"
#include "runtime/store/sql.h"

namespace stored {
namespace {

// Compares addresses, because a field's data points into the record itself: the two key columns
// are skipped, and one other filled column is enough. A text row with nothing but its key is
// thereby never written by describe().
bool described(const Ampliada& amp) {
    for (int i = 0; i < static_cast<int>(amp.table().columns.size()); ++i) {
        const qv::Variable field = amp.field(i);
        if (field.data != &amp.control && field.data != &amp.fechora && !field.empty()) return true;
    }
    return false;
}

/** " WHERE CONTROL=? AND FECHORA=?", and its values for each line. */
std::string byStamp(const qv::Table& table, qv::Dialect dialect) {
    const int control = table.column("CONTROL"), fechora = table.column("FECHORA");
    return " WHERE " + qv::sql::ordered(table, control, dialect) + "=" + qv::sql::place(table, control, dialect) +
           " AND " + qv::sql::ordered(table, fechora, dialect) + "=" + qv::sql::place(table, fechora, dialect);
}

void removeFrom(const qv::Table& table, std::span<const Line* const> lines) {
    if (lines.empty()) return;
    qv::Connection& connection = qv::connectionOf(table);
    const qv::Table& detail = DetMovML::description();
    qv::sql::Values values;
    // The key values come from the detail row even when the table is the one of texts; their order
    // must be that of the placeholders in byStamp().
    for (const Line* line : lines) {
        values.add(line->det, detail.column("CONTROL"));
        values.add(line->det, detail.column("FECHORA"));
    }
    // The 2 is the number of values per line: three lines bind six.
    connection.runMany("DELETE FROM " + qv::sql::name(table) + byStamp(table, connection.dialect()), 2, values);
}

template <class Row>
std::vector<Row> walk(Row from, qv::KeyNo key) {
    // `from` holds the search key and is then overwritten by each row found, which is why it is
    // taken by value.
    std::vector<Row> found;
    for (bool more = qv::first(from, key, 1); more; more = qv::next(from, key, 1)) found.push_back(from);
    return found;
}

}  // namespace

// Each kit is followed directly by its parts, so a kit of two parts gives three pointers. They
// point into the caller's vectors and are valid only while those neither change nor go away.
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
}

void rewrite(std::span<const Line* const> lines) {
    if (lines.empty()) return;
    const qv::Table& table = DetMovML::description();
    qv::Connection& connection = qv::connectionOf(table);
    const int control = table.column("CONTROL"), fechora = table.column("FECHORA");
    std::vector<int> columns;
    std::string sql;
    for (int i = 0; i < static_cast<int>(table.columns.size()); ++i) {
        // The key identifies the row and is bound by the WHERE part instead.
        if (i == control || i == fechora) continue;
        columns.push_back(i);
        // The size after push_back numbers the placeholders from 1.
        sql += (sql.empty() ? " SET " : ",") +
               qv::sql::assignment(table, i, connection.dialect(), static_cast<int>(columns.size()));
    }
    // The key comes last, since byStamp() is appended after the assignments.
    columns.insert(columns.end(), {control, fechora});
    qv::sql::Values values;
    for (const Line* line : lines)
        for (const int column : columns) values.add(line->det, column);
    const std::int64_t found = connection.runMany(
        "UPDATE " + qv::sql::name(table) + sql + byStamp(table, connection.dialect()), columns.size(), values);
    // Two rows found for three lines means that one was deleted meanwhile; the exception keeps
    // that from passing as a full update.
    if (found != static_cast<std::int64_t>(lines.size()))
        throw qv::DbError(qv::Fail::gone, "Faltan renglones de este documento en la base de datos.", table.name);
}

void remove(std::span<const Line* const> lines) {
    removeFrom(Ampliada::description(), lines);
    removeFrom(DetMovML::description(), lines);
}

void describe(std::span<const Line* const> lines) {
    // Deleting first lets a text that was emptied disappear, and keeps the insert from meeting an
    // old row with the same key.
    removeFrom(Ampliada::description(), lines);
    std::vector<Ampliada> texts;
    for (const Line* line : lines) {
        if (!described(line->amp)) continue;
        // Works on a copy, which gets the key of its detail row whatever key the text carried
        // before.
        Ampliada& amp = texts.emplace_back(line->amp);
        amp.control = line->det.control;
        amp.fechora = line->det.fechora;
    }
    // Pointers are taken only now, because a growing vector moves its elements.
    std::vector<const qv::Record*> records;
    for (const Ampliada& amp : texts) records.push_back(&amp);
    qv::insert(records);
}

std::vector<Line> read(std::string_view control) {
    DetMovML det;
    det.control = control;
    Ampliada amp;
    amp.control = control;
    DetSeriales des;
    des.control = control;

    std::vector<Line> lines, parts;
    for (DetMovML& row : walk(det, DetMovML::keydet01)) (row.componente ? parts : lines).emplace_back().det = row;
    std::map<std::string, Line*> byStampOf;
    // Both vectors are complete here, so the pointers in the map stay good. Parts are included
    // because they have texts and serials too.
    for (std::vector<Line>* const some : {&lines, &parts})
        for (Line& line : *some) byStampOf[std::string(qv::clip(line.det.fechora.str()))] = &line;
    const auto owner = [&](const qv::TextField& stamp) -> Line* {
        const auto found = byStampOf.find(std::string(qv::clip(stamp.str())));
        return found == byStampOf.end() ? nullptr : found->second;
    };
    for (const Ampliada& text : walk(amp, Ampliada::keyamp01))
        if (Line* line = owner(text.fechora)) line->amp = text;
    for (const DetSeriales& serial : walk(des, DetSeriales::keydes03))
        if (Line* line = owner(serial.fechora)) line->serials.push_back(serial.serial.str());
    // This must come last: push_back copies the part, and a text or serial found later would miss
    // the copy in the kit. A part whose kit is not found is dropped.
    for (const Line& part : parts)
        if (Line* kit = owner(part.det.fhprodbase)) kit->parts.push_back(part);
    return lines;
}

}  // namespace stored
