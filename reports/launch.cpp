/*
 * Prepares one run of a report by turning the type's compact text descriptions into variables,
 * records and links for the print engine. The constructor does the setting up, and its order
 * matters: variables first, then tables, then the values of the asked documents, then functions
 * and row work. Printing calls back through report.begin and report.each, which go through the row
 * work in the order it was added. What one run leaves for later ones lies in kept, behind a lock.
 */
#include "reports/launch.h"

#include <algorithm>
#include <charconv>
#include <map>
#include <mutex>

#include "data/company/session.h"
#include "data/tables/parameml.h"
#include "reports/functions.h"
#include "runtime/store/records.h"
#include "runtime/store/view.h"
#include "runtime/values/sortkey.h"

namespace {

/** What stands before the next separator; the rest stays in `text`. */
std::string_view nextOf(std::string_view& text, char separator) {
    // A missing separator gives npos, cut down to the length, so the last word is the whole rest;
    // the step over the separator below is held to the end in the same way.
    const std::size_t end = std::min(text.find(separator), text.size());
    const std::string_view word = text.substr(0, end);
    text.remove_prefix(std::min(end + 1, text.size()));
    return word;
}

// Reads leading digits only: "12x" gives 12, while empty text or a number too large for int gives
// 0.
int number(std::string_view text) {
    int value = 0;
    std::from_chars(text.data(), text.data() + text.size(), value);
    return value;
}

/** "dec 17.2" as a place of that kind. */
qv::Variable placeOf(std::string_view kind, std::string& text, void* numbers) {
    // The order of the two calls counts, as both eat from kind: "dec 17.2" gives "dec", then "17",
    // and leaves "2" for the last number.
    const std::string_view word = nextOf(kind, ' '), digits = nextOf(kind, '.');
    if (word == "text") return {qv::Kind::text, number(digits), 0, &text};
    const qv::Kind plain = word == "date"   ? qv::Kind::date
                           : word == "byte" ? qv::Kind::byte
                           : word == "real" ? qv::Kind::real
                           : word == "time" ? qv::Kind::time
                                            : qv::Kind::decimal;
    return {plain, number(digits), number(kind), numbers};
}

/** What runs left for those after them, by the name of the shared variable. */
struct Kept {
    std::mutex lock;
    std::map<std::string, qv::Value> values;
} kept;

/** The row of a table that belongs to the one at hand; an empty field names none. */
class Companion final : public RowWork {
  public:
    // The table that the link starts from has to be added earlier, since the answer of recordOf is
    // used without a test. "AB:Campo" splits into prefix AB and field Campo.
    Companion(Launch& run, qv::Record& record, const print::Report::Link& link)
        : view_(record),
          from_(run.recordOf(link.from.substr(0, link.from.find(':')))
                    ->field(link.from.substr(link.from.find(':') + 1))) {
        view_.only(record.field(link.field), from_);
    }
    void row() override {
        if (from_.empty()) return;
        view_.restart();
        view_.next();
    }

  private:
    qv::View view_;
    const qv::Variable from_;
};

// Splits "A=X:B,C=X:D" into two links, A from X:B and C from X:D; empty text gives none.
std::vector<print::Report::Link> linksOf(std::string_view all) {
    std::vector<print::Report::Link> links;
    while (!all.empty()) {
        std::string_view link = nextOf(all, ',');
        const std::string field(nextOf(link, '='));
        links.push_back({field, std::string(link)});
    }
    return links;
}

/** Told by the stored document alone, so that a reprint says the same. */
std::string termsOf(const CpdocuML& document) {
    const std::string_view kind = document.tiptran.str();
    // FACx and DEV are settled first, whatever tipofactura holds. For other kinds montosal decides
    // only when tipofactura is empty: 150 gives CREDITO, 0 gives CONTADO.
    if (kind.starts_with("FACx")) return "ESPERA";
    if (kind.starts_with("DEV")) return "";
    if (!document.tipofactura.empty()) return document.tipofactura.str();
    return document.montosal ? "CREDITO" : "CONTADO";
}

}  // namespace

Launch::Launch(const RowOf& theRow, PrintRequest asked)
    : row(theRow), request(std::move(asked)), report(theRow.type, request) {
    values(row.values);
    values("Cancelo FechaDesde FechaHasta");  // any report can be made to ask for dates
    for (const TableOf& told : row.tables) table(told);
    documents();
    // The blanks at both ends let " SFec " match as a whole word even when it is first or last in
    // the list.
    const std::string own = std::string(" ") + row.functions + " ";
    for (std::string_view functions = row.functions; !functions.empty();) addFunction(*this, nextOf(functions, ' '));
    if (own.find(" SFec ") == own.npos) addFunction(*this, "SFec");
    // Comes once the records and variables exist, so the work can look them up, and before
    // hooks(), which tests whether any work was added.
    if (row.work) row.work(*this);
    hooks();
}

// ---- variables

Launch::Own& Launch::own(std::string name, std::string_view source, std::string_view kind) {
    // The variable points into text or number of this element; own_ is a deque, so adding more
    // leaves those addresses valid.
    Own& own = own_.emplace_back();
    own.name = std::move(name), own.source = source;
    own.variable = placeOf(kind, own.text, own.number);
    if (source.empty()) return own;
    const std::lock_guard guard(kept.lock);
    if (const auto left = kept.values.find(own.source); left != kept.values.end())
        own.variable.write(left->second);
    else if (const qv::Variable shared = sharedVariable(source))
        own.variable.write(shared.read());
    return own;
}

// A name with a star stands for a numbered series. "Nota*2Bs" has times 2 and rest "Bs", so it
// offers Nota1Bs and Nota2Bs, with 1 and 2 behind the caption. The description is looked up under
// the whole pattern, star included, and has to exist.
void Launch::values(std::string_view names) {
    while (!names.empty()) {
        const std::string_view name = nextOf(names, ' ');
        const ValueOf& told = *valueOf(name);
        const std::size_t star = name.find('*');
        if (star == name.npos) {
            offer(std::string(name), told, told.caption);
            continue;
        }
        const int times = number(name.substr(star + 1));
        const std::size_t rest = std::min(name.find_first_not_of("0123456789", star + 1), name.size());
        for (int i = 1; i <= times; ++i) {
            const std::string one = std::to_string(i);
            offer(std::string(name.substr(0, star)) + one + std::string(name.substr(rest)), told, told.caption + one);
        }
    }
}

void Launch::offer(const std::string& name, const ValueOf& told, const std::string& caption) {
    if (value(name)) return;
    Own& own = this->own(name, told.source, told.kind);
    own.field = told.field;
    if (name == "Cancelo") own.text = "No";
    // A value from the caller replaces the kept or shared one, and clearing field keeps take()
    // from writing the document's value over it.
    for (const auto& [given, value] : request.values)
        if (qv::sameText(given, name)) own.variable.write(value), own.field = {};
    report.variable(name, own.variable, caption, told.picture);
}

qv::Variable Launch::value(std::string_view name) const {
    const auto found = std::ranges::find_if(own_, [&](const Own& own) { return qv::sameText(own.name, name); });
    return found == own_.end() ? qv::Variable() : found->variable;
}

void Launch::set(std::string_view name, const qv::Value& value) const {
    if (const qv::Variable variable = this->value(name)) variable.write(value);
}

qv::Variable Launch::shared(std::string_view source, std::string_view kind) {
    const auto known = std::ranges::find_if(
        own_, [&](const Own& own) { return own.source == source || qv::sameText(own.name, source); });
    return known != own_.end() ? known->variable : own(std::string(source), source, kind).variable;
}

void Launch::keep(std::string_view source) {
    // Read before the lock is taken: shared() may call own(), which locks the same mutex, and one
    // thread can't lock it twice.
    const qv::Value now = shared(source, "text 0").read();
    const std::lock_guard guard(kept.lock);
    kept.values[std::string(source)] = now;
}

void Launch::take(const CpdocuML& document) const {
    for (const Own& own : own_)
        if (!own.field.empty()) own.variable.write(document.field(own.field).read());
    set("TipoDocumento", termsOf(document));
}

// ---- rows

void Launch::table(const TableOf& told) {
    if (std::string_view(told.table) == "CpdocuML")  // it appears under several prefixes
        records_.push_back(std::make_unique<CpdocuML>(told.prefix));
    else
        records_.push_back(qv::findTable(told.table)->make());
    qv::Record& record = *records_.back();
    const std::vector<print::Report::Link> links = linksOf(told.links);
    // The first table gives the main rows. Rows handed over by the caller replace a reading of the
    // table, and the casts rely on a matching record in first place.
    if (records_.size() == 1) {
        if (!request.schedule.empty())
            report.rows(static_cast<TEMPVENCIDOS&>(record), request.schedule, told.caption);
        else if (!request.paid.empty())
            report.rows(static_cast<CpdocuML&>(record), request.paid, told.caption);
        else
            report.rows(record, told.caption);
    } else if (told.companion) {
        report.other(record, told.caption);
        if (!links.empty()) add<Companion>(record, links.front());
    } else if (links.empty()) {
        report.one(record, told.caption);
    } else {
        report.join(record, told.caption, links);
    }
}

qv::Record* Launch::recordOf(std::string_view prefix) {
    const auto found = std::ranges::find_if(records_, [&](const auto& record) { return record->prefix() == prefix; });
    return found == records_.end() ? nullptr : found->get();
}

void Launch::documents() {
    if (request.of) take(*request.of);
    if (request.documents.empty()) return;
    report.where(row.among(request.documents));
    if (request.of) return;
    set("Control", request.documents.front());  // of a bank movement, it is no document's
    CpdocuML first;
    // Without a document in hand, the first of the list is read by its control; when it isn't
    // found, the variables stay as they are.
    first.control = request.documents.front();
    if (qv::get(first)) take(first);
}

void Launch::hooks() {
    report.begin = [this] {
        std::string_view company = record<ParameML>("PAR").nombre.str();
        company.remove_prefix(std::min(company.find_first_not_of(' '), company.size()));
        set("GLO:NOMSER", company);
        for (const auto& work : work_) work->begin();
    };
    if (work_.empty()) return;  // then only the columns of the format are read
    report.each = [this] {
        for (const auto& work : work_) work->row();
    };
}
