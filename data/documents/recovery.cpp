/*
 * Keeps a note of each document in progress in the station's own tables: one VentasAbiertas row
 * with the header packed as text, and SerialesAbiertos rows with the serials. The control key ties
 * them together, and a line's stamp ties serials to their line. Writing marks the note with this
 * program's process number and start, by which unfinished() later tells abandoned notes from those
 * in use. readHeader() and readSerials() then unpack one. Database errors are logged and go no
 * further, so a caller gets an empty or partial result instead of an exception.
 */
#include "data/documents/recovery.h"

#include <algorithm>
#include <sstream>

#include "data/documents/last_document.h"
#include "data/tables/serialesabiertos.h"
#include "data/tables/ventasabiertas.h"
#include "runtime/host/folders.h"
#include "runtime/host/system.h"
#include "runtime/store/records.h"
#include "runtime/store/sql.h"
#include "runtime/store/unread_writes.h"
#include "runtime/store/view.h"

namespace shop {

namespace recovery {
namespace {

constexpr std::size_t room = 8000;  // for a header

/** When this program began: its number alone may be given again after a restart of the machine. */
const std::string& beginning() {
    // Static, so that the moment is taken at the first call and stays the same for the whole run:
    // unfinished() compares it with the notes.
    static const std::string moment =
        std::to_string(qv::Date::today().day) + " " + std::to_string(qv::Time::now().clock);
    return moment;
}

// A line break inside a value would end its entry early, and readHeader() would take the rest for
// another entry or drop it.
std::string oneLine(std::string text) {
    std::ranges::replace(text, '\n', ' ');
    return text;
}

std::string packed(CpdocuML& header, const Values& values) {
    std::string text;
    const qv::Table& table = header.table();
    for (int i = 0; i < static_cast<int>(table.columns.size()); ++i)
        if (const qv::Variable field = header.field(i); !field.empty())
            text += std::string(table.columns[static_cast<std::size_t>(i)].name) + "=" +
                    oneLine(field.read().asText()) + "\n";
    for (const auto& [name, value] : values) text += "*" + name + "=" + oneLine(value) + "\n";
    // Cuts after the last line break within the room, so that no entry is left half: with that
    // break at index 7990, 7991 characters stay. The values come last and are lost first.
    if (text.size() > room) text.resize(text.rfind('\n', room - 1) + 1);
    return text;
}

bool runs(const VentasAbiertas& vab) {
    const std::vector<host::Process> others = host::processes();
    const std::string own = host::executable().filename().string();
    // The number alone could belong to another program by now, so the file name has to match too.
    return std::ranges::any_of(others, [&](const host::Process& p) { return p.id == vab.proceso && p.program == own; });
}

/** Trouble with the station's own notes stops no sale. */
template <class Work>
void quietly(const Work& work) {
    if (!qv::stores().station) return;
    try {
        work();
    } catch (const qv::DbError& error) { qv::logError("Documento abierto", error); }
}

/** Splits a document's note into its lines. */
std::vector<std::string> unpacked(const std::string& control) {
    VentasAbiertas vab;
    vab.control = control;
    quietly([&] { qv::getOrClear(vab); });
    std::vector<std::string> all;
    std::istringstream text(vab.datos);
    for (std::string line; std::getline(text, line);) all.push_back(line);
    return all;
}

std::string partyOf(const VentasAbiertas& vab) {
    for (const std::string& line : unpacked(vab.control.str()))
        if (line.starts_with("NOMBRE=")) return line.substr(7);
    return {};
}

/** Deletes the noted serials of one line, or without a stamp those of the whole document. */
void removeSerials(const std::string& control, std::string_view stamp = {}) {
    const qv::Table& table = SerialesAbiertos::description();
    qv::Connection& connection = qv::connectionOf(table);
    const qv::Dialect dialect = connection.dialect();
    std::string sql =
        "DELETE FROM " + qv::sql::name(table) + " WHERE " + qv::sql::present(table, *table.primary(), dialect);
    qv::sql::Values values;
    const auto only = [&](const char* name, std::string_view value) {
        const int column = table.column(name);
        sql += " AND " + qv::sql::ordered(table, column, dialect) + "=" + qv::sql::place(table, column, dialect);
        values.add(table.columns[static_cast<std::size_t>(column)], value);
    };
    only("CONTROL", control);
    if (!stamp.empty()) only("FECHORA", stamp);
    connection.prepared(sql).run(values);
}

void addSerials(const std::string& control, const Line& line) {
    // Sized at once, because `records` keeps pointers into it that growing would break.
    std::vector<SerialesAbiertos> rows(line.serials.size());
    std::vector<const qv::Record*> records;
    for (SerialesAbiertos& sra : rows) {
        sra.control = control;
        sra.fechora = line.det.fechora;
        // records.size() is the index before the push and the place counted from 1 after it: the
        // first row takes serials[0] and gets ORDEN 1.
        sra.serial = line.serials[records.size()];
        records.push_back(&sra);
        sra.orden = static_cast<std::int32_t>(records.size());
    }
    qv::insert(records);
}

}  // namespace

void writeSerials(const std::string& control, std::span<const Line* const> before, std::span<const Line* const> now) {
    const auto hasSerials = [](const Line* line) { return !line->serials.empty(); };
    if (std::ranges::none_of(before, hasSerials) && std::ranges::none_of(now, hasSerials)) return;
    quietly([&] {
        qv::inTransaction(qv::connectionOf(SerialesAbiertos::description()), [&] {
            // Deletes first: a changed line has the same stamp in `before` and `now`, and its new
            // serials would go as well. The serials of a line's parts are written only if the
            // parts are passed as lines themselves.
            for (const Line* line : before) removeSerials(control, line->det.fechora.str());
            for (const Line* line : now) addSerials(control, *line);
        });
    });
}

void writeHeader(const std::string& control, CpdocuML& header, const Values& values) {
    quietly([&] {
        VentasAbiertas vab;
        vab.control = control;
        const bool known = qv::get(vab);
        vab.tiptran = header.tiptran;
        // Writing makes the note this program's own, also one taken up after a crash, so
        // unfinished() passes over it while this run lasts.
        vab.proceso = host::ownProcess();
        vab.inicio = beginning();
        vab.datos = packed(header, values);
        if (known)
            qv::update(vab);
        else
            qv::insert(vab);
    });
}

void remove(const std::string& control, std::uint8_t last) {
    quietly([&] {
        qv::Connection& station = qv::connectionOf(VentasAbiertas::description());
        VentasAbiertas vab;
        vab.control = control;
        const bool noted = qv::get(vab);
        const auto take = [&] {
            rememberLastDocument(last, control);
            removeSerials(control);
            if (noted) qv::remove(vab);
        };
        // A note that a power cut brings back is taken away again when the unfinished documents are looked for.
        noted ? qv::inTransactionUnsynced(station, take) : qv::inTransaction(station, take);
    });
}

std::vector<Unfinished> unfinished(std::string_view tiptran) {
    std::vector<Unfinished> found;
    quietly([&] {
        VentasAbiertas vab;
        for (bool more = qv::first(vab, {}); more; more = qv::next(vab, {})) {
            // Notes of this very run belong to documents still open in it.
            const bool ours = vab.proceso == host::ownProcess() && vab.inicio == beginning();
            if (vab.tiptran == tiptran && !ours && !runs(vab)) found.push_back({vab.control.str(), partyOf(vab)});
        }
    });
    return found;
}

Values readHeader(const std::string& control, CpdocuML& header) {
    Values values;
    for (const std::string& line : unpacked(control)) {
        // Splits at the first sign, so a value may contain more of them: "*A=b=c" gives A the
        // value "b=c". Empty fields were not noted, so the header keeps what it had there.
        const std::size_t sign = line.find('=');
        if (sign == std::string::npos) continue;
        const std::string name = line.substr(0, sign), value = line.substr(sign + 1);
        if (name.starts_with('*')) values[name.substr(1)] = value;
        if (const qv::Variable field = header.field(name)) field.write(qv::Value(value));
    }
    return values;
}

void readSerials(const std::string& control, std::vector<Line>& lines) {
    std::map<std::string, std::vector<std::string>> byStamp;
    quietly([&] {
        SerialesAbiertos sra;
        qv::View all(sra);
        all.only(sra.control, qv::Value(control));
        while (all.next()) byStamp[std::string(qv::clip(sra.fechora.str()))].push_back(sra.serial);
    });
    const auto fill = [&](Line& line) {
        // Takes the list out of the map. A stamp without noted serials gives an empty one, which
        // replaces what the line had.
        line.serials = std::move(byStamp[std::string(qv::clip(line.det.fechora.str()))]);
    };
    for (Line& line : lines) {
        fill(line);
        for (Line& part : line.parts) fill(part);
    }
}

}  // namespace recovery

}  // namespace shop
