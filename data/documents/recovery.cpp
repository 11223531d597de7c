#include "data/documents/recovery.h"

#include <algorithm>
#include <sstream>

#include "data/documents/line_store.h"
#include "data/tables/ventasabiertas.h"
#include "runtime/host/folders.h"
#include "runtime/host/system.h"
#include "runtime/store/records.h"

namespace shop {

namespace recovery {
namespace {

constexpr std::string_view serialMark = "+";  // "+stamp serial"
constexpr std::size_t room = 8000;            // of a note

/** When this program began: its number alone may be given again after a restart of the machine. */
const std::string& beginning() {
    static const std::string moment =
        std::to_string(qv::Date::today().day) + " " + std::to_string(qv::Time::now().clock);
    return moment;
}

std::string oneLine(std::string text) {
    std::ranges::replace(text, '\n', ' ');
    return text;
}

std::string packed(CpdocuML& header, const Values& values, const std::vector<Line>& lines) {
    std::string text;
    const qv::Table& table = header.table();
    for (int i = 0; i < static_cast<int>(table.columns.size()); ++i)
        if (const qv::Variable field = header.field(i); !field.empty())
            text += std::string(table.columns[static_cast<std::size_t>(i)].name) + "=" +
                    oneLine(field.read().asText()) + "\n";
    for (const auto& [name, value] : values) text += "*" + name + "=" + oneLine(value) + "\n";
    for (const Line* line : lineStore::all(lines))
        for (const std::string& serial : line->serials)
            text += std::string(serialMark) + std::string(qv::clip(line->det.fechora.str())) + " " + serial + "\n";
    if (text.size() > room) text.resize(text.rfind('\n', room - 1) + 1);  // the others are asked for again
    return text;
}

bool runs(const VentasAbiertas& vab) {
    const std::vector<host::Process> others = host::processes();
    const std::string own = host::executable().filename().string();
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

/** The lines of a note. */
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

}  // namespace

void write(const std::string& control, CpdocuML& header, const Values& values, const std::vector<Line>& lines) {
    quietly([&] {
        VentasAbiertas vab;
        vab.control = control;
        const bool known = qv::get(vab);
        vab.tiptran = header.tiptran;
        vab.proceso = host::ownProcess();
        vab.inicio = beginning();
        vab.datos = packed(header, values, lines);
        known ? qv::update(vab) : qv::insert(vab);
    });
}

void remove(const std::string& control) {
    quietly([&] {
        VentasAbiertas vab;
        vab.control = control;
        if (qv::get(vab)) qv::remove(vab);
    });
}

std::vector<Unfinished> unfinished(std::string_view tiptran) {
    std::vector<Unfinished> found;
    quietly([&] {
        VentasAbiertas vab;
        for (bool more = qv::first(vab, {}); more; more = qv::next(vab, {})) {
            const bool ours = vab.proceso == host::ownProcess() && vab.inicio == beginning();
            if (vab.tiptran == tiptran && !ours && !runs(vab)) found.push_back({vab.control.str(), partyOf(vab)});
        }
    });
    return found;
}

Values readHeader(const std::string& control, CpdocuML& header) {
    Values values;
    for (const std::string& line : unpacked(control)) {
        const std::size_t sign = line.find('=');
        if (line.starts_with(serialMark) || sign == std::string::npos) continue;
        const std::string name = line.substr(0, sign), value = line.substr(sign + 1);
        if (name.starts_with('*')) values[name.substr(1)] = value;
        if (const qv::Variable field = header.field(name)) field.write(qv::Value(value));
    }
    return values;
}

void readSerials(const std::string& control, std::vector<Line>& lines) {
    for (const std::string& line : unpacked(control)) {
        const std::size_t blank = line.find(' ');
        if (!line.starts_with(serialMark) || blank == std::string::npos) continue;
        const std::string stamp = line.substr(1, blank - 1);
        for (Line& whole : lines) {
            if (whole.det.fechora == stamp) whole.serials.push_back(line.substr(blank + 1));
            for (Line& part : whole.parts)
                if (part.det.fechora == stamp) part.serials.push_back(line.substr(blank + 1));
        }
    }
}

}  // namespace recovery

}  // namespace shop
