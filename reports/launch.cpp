#include "reports/launch.h"

#include <algorithm>
#include <charconv>

#include "data/company/session.h"
#include "reports/functions.h"
#include "runtime/host/files.h"
#include "runtime/store/records.h"
#include "runtime/store/view.h"
#include "runtime/values/sortkey.h"

namespace {

/** What stands before the next separator; the rest stays in `text`. */
std::string_view nextOf(std::string_view& text, char separator) {
    const std::size_t end = std::min(text.find(separator), text.size());
    const std::string_view word = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    return word;
}

int number(std::string_view text) {
    int value = 0;
    std::from_chars(text.data(), text.data() + text.size(), value);
    return value;
}

/** "dec 17.2" as a place of that kind. */
qv::Variable placeOf(std::string_view kind, std::string& text, void* numbers) {
    const std::string_view word = nextOf(kind, ' '), digits = nextOf(kind, '.');
    if (word == "text") return {qv::Kind::text, number(digits), 0, &text};
    const qv::Kind plain = word == "date"   ? qv::Kind::date
                           : word == "byte" ? qv::Kind::byte
                           : word == "real" ? qv::Kind::real
                           : word == "time" ? qv::Kind::time
                                            : qv::Kind::decimal;
    return {plain, number(digits), number(kind), numbers};
}

}  // namespace

std::string inQuotes(std::string_view text) {
    std::string all = "'";
    for (const char c : text) all += c == '\'' ? std::string("''") : std::string(1, c);
    return all + "'";
}

Launch::Launch(const RowOf& theRow, PrintRequest asked)
    : row(theRow), request(std::move(asked)), report(theRow.type, request) {
    values();
    tables();
    documents();
    std::string_view functions = row.functions;
    while (!functions.empty()) addFunction(*this, nextOf(functions, ' '));
    if (row.work) row.work(*this);
}

void Launch::values() {
    std::string_view names = row.values;
    while (!names.empty()) {
        const std::string_view name = nextOf(names, ' ');
        const ValueOf& told = *valueOf(name);
        const std::size_t star = name.find('*');
        if (star == name.npos) {
            add(std::string(name), told, told.caption);
            continue;
        }
        const int times = number(name.substr(star + 1));
        const std::size_t rest = std::min(name.find_first_not_of("0123456789", star + 1), name.size());
        for (int i = 1; i <= times; ++i) {
            const std::string one = std::to_string(i);
            add(std::string(name.substr(0, star)) + one + std::string(name.substr(rest)), told, told.caption + one);
        }
    }
    for (const auto& [name, value] : request.values) set(name, value);
    for (Own& own : own_)
        own.given = std::ranges::any_of(request.values, [&](auto& one) { return qv::sameText(one.first, own.name); });
}

void Launch::add(std::string name, const ValueOf& told, const std::string& caption) {
    Own& own = own_.emplace_back();
    own.name = std::move(name), own.told = &told;
    own.variable = placeOf(told.kind, own.text, own.number);
    if (*told.source)
        if (const qv::Variable shared = sharedVariable(told.source)) own.variable.write(shared.read());
    if (own.name == "Cancelo") own.text = "No";
    report.variable(own.name, own.variable, caption, told.picture);
}

void Launch::tables() {
    for (const TableOf& told : row.tables) {
        if (std::string_view(told.table) == "CpdocuML")  // it appears under several prefixes
            records_.push_back(std::make_unique<CpdocuML>(told.prefix));
        else
            records_.push_back(qv::findTable(told.table)->make());
        qv::Record& record = *records_.back();
        if (&told == row.tables.data()) {
            if (request.schedule.empty())
                report.rows(record, told.caption);
            else
                report.rows(static_cast<TEMPVENCIDOS&>(record), request.schedule, told.caption);
        } else if (!*told.links) {
            report.one(record, told.caption);
        } else {
            std::vector<print::Report::Link> links;
            for (std::string_view all = told.links; !all.empty();) {
                std::string_view link = nextOf(all, ',');
                const std::string field(nextOf(link, '='));
                links.push_back({field, std::string(link)});
            }
            report.join(record, told.caption, links);
        }
    }
}

/** Without a document, as when the designer opens a format: the newest one of the kind that its head names. */
void Launch::newest() {
    const print::Format format = request.format         ? *request.format
                                 : request.file.empty() ? print::Format()
                                                        : print::Format::load(host::toPath(request.file));
    const auto type = std::ranges::find(format.settings, "type", &print::Named::name);
    if (type == format.settings.end() || !type->has("kind")) return;
    CpdocuML cpd;
    qv::View newest(cpd, CpdocuML::keycpd09);
    newest.only(cpd.tiptran, std::string(type->get("kind"))).only(cpd.tipreg, type->get("side") == "0" ? 0 : 1);
    const auto page = newest.page({}, qv::View::before, 1);
    if (page.empty()) return;
    newest.load(page, 0);
    request.documents = {cpd.control.str()};
    set("Muestra", "MUESTRA");
}

void Launch::documents() {
    if (request.documents.empty()) newest();
    if (request.documents.empty()) return;
    const std::string field = std::string(row.tables.front().prefix) + ":CONTROL = ";
    std::string condition;
    for (const std::string& control : request.documents)
        condition += (condition.empty() ? "" : " or ") + field + inQuotes(control);
    report.where(condition);
    if (request.of) return take(*request.of);
    CpdocuML first;
    first.control = request.documents.front();
    if (qv::get(first)) take(first);
}

qv::Record& Launch::recordOf(std::string_view prefix) {
    return **std::ranges::find_if(records_, [&](const auto& record) { return record->prefix() == prefix; });
}

qv::Variable Launch::value(std::string_view name) const {
    const auto found = std::ranges::find_if(own_, [&](const Own& own) { return qv::sameText(own.name, name); });
    return found == own_.end() ? qv::Variable() : found->variable;
}

void Launch::set(std::string_view name, const qv::Value& value) const {
    if (const qv::Variable variable = this->value(name)) variable.write(value);
}

qv::Variable Launch::shared(std::string_view source, std::string_view kind) {
    const auto known = std::ranges::find_if(own_, [&](const Own& own) {
        return qv::sameText(own.name, source) || (own.told && qv::sameText(own.told->source, source));
    });
    if (known != own_.end()) return known->variable;
    Own& own = own_.emplace_back();
    own.name = source;
    return own.variable = placeOf(kind, own.text, own.number);
}

void Launch::take(const CpdocuML& document) const {
    for (const Own& own : own_)
        if (own.told && *own.told->field && !own.given) own.variable.write(document.field(own.told->field).read());
    const std::string_view kind = document.tiptran.str();
    const std::string_view stored = qv::clip(document.tipofactura.str());
    set("TipoDocumento", kind.starts_with("FACx")  ? "ESPERA"
                         : kind.starts_with("DEV") ? ""
                         : !stored.empty()         ? std::string(stored).c_str()
                         : document.montosal       ? "CREDITO"
                                                   : "CONTADO");
}
