/*
 * Sets up and carries one run of a report, from its type and the caller's request to the hooks
 * that work on the rows. The constructor offers variables, adds tables and opens work tables, then
 * applies conditions and documents and lets functions and hooks join. Each start of printing goes
 * through begin(), which empties the work tables, lets the hooks fill them and gathers the fields
 * they read; then each row goes through the hooks in order. Runs pass values on through kept,
 * under a lock, and the destructor gives up hooks before work tables.
 */
#include "reports/report_run.h"

#include <algorithm>
#include <charconv>
#include <map>
#include <mutex>

#include "data/company/format_files.h"
#include "data/company/session.h"
#include "data/tables/parameml.h"
#include "data/tables/servidores.h"
#include "reports/functions.h"
#include "reports/row_hooks.h"
#include "runtime/host/files.h"
#include "runtime/store/records.h"
#include "runtime/store/sql.h"
#include "runtime/store/view.h"
#include "runtime/values/sortkey.h"

namespace shop::reports {

namespace {

constexpr const char *firstDay = "GLO:FECHADESDE", *lastDay = "GLO:FECHAHASTA";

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

/** Makes a variable of a kind such as "dec 17.2". */
qv::Variable placeOf(std::string_view kind, std::string& text, void* numbers) {
    // "dec 17.2" is eaten in steps: "dec", then "17", and what remains in kind, "2", is read at
    // the end. A word not listed below makes a decimal.
    const std::string_view word = nextOf(kind, ' '), digits = nextOf(kind, '.');
    if (word == "text") return {qv::Kind::text, number(digits), 0, &text};
    const qv::Kind plain = word == "date"   ? qv::Kind::date
                           : word == "byte" ? qv::Kind::byte
                           : word == "long" ? qv::Kind::longInt
                           : word == "real" ? qv::Kind::real
                           : word == "time" ? qv::Kind::time
                                            : qv::Kind::decimal;
    return {plain, number(digits), number(kind), numbers};
}

/** The values that runs have left for later ones, by the name of their shared variable. */
struct Kept {
    std::mutex lock;
    std::map<std::string, qv::Value> values;
} kept;

/** Reads the row of another table that belongs to the current one. Empty linking fields find none. */
class Companion final : public RowHook {
  public:
    Companion(ReportRun& run, qv::Record& record, const std::vector<print::Report::Link>& links) : view_(record) {
        for (const print::Report::Link& link : links) {
            std::string_view field = link.from;
            const qv::Record* const other = run.recordOf(nextOf(field, ':'));
            // A link can start from a field, "AB:Campo", or from a variable of the run. When no
            // record has the prefix, the whole text is looked up as a variable's name, so a linked
            // table has to be added before this one.
            const qv::Variable from = other ? other->field(field) : run.value(link.from);
            view_.only(record.field(link.field), from);
            from_.push_back(from);
        }
        // Tells begin() which fields this hook needs, so that they join the list that the report
        // reads.
        reads = from_;
    }
    void row() override {
        // One filled linking field is enough to search; only when all are empty is the record left
        // alone.
        if (std::ranges::all_of(from_, &qv::Variable::empty)) return;
        view_.restart();
        view_.next();
    }

  private:
    qv::View view_;
    std::vector<qv::Variable> from_;
};

class Filling final : public RowHook {
  public:
    // An empty list of fields says that it reads none. Left unset, it would make begin() give up
    // the list for the whole report.
    Filling(ReportRun&, std::function<void()> fill) : fill_(std::move(fill)) { reads.emplace(); }
    void begin() override { fill_(); }

  private:
    std::function<void()> fill_;
};

/** The designer begins a run several times: once for its paper, and again for each preview. */
void empty(const qv::Table& workTable) {
    qv::connectionOf(workTable).execute("DELETE FROM " + qv::sql::name(workTable));
}

/** These variables exist in every report, so that any of them can ask for dates. */
const ValueOf usualValues[] = {{"Cancelo", "text 2", "Cancelo Reporte Si ó No", "", "", ""},
                               {"FechaDesde", "date", "Fecha Desde", "@d06b", "GLO:FECHADESDE", ""},
                               {"FechaHasta", "date", "Fecha Hasta", "@d06b", "GLO:FECHAHASTA", ""}};

/** A document's terms of payment. They come from the stored row alone, so that a reprint says the same. */
std::string termsOf(const CpdocuML& document) {
    const std::string_view kind = document.tiptran.str();
    // FACx and DEV settle it whatever tipofactura holds, and montosal counts only when tipofactura
    // is empty: 150 gives CREDITO and 0 gives CONTADO.
    if (kind.starts_with("FACx")) return "ESPERA";
    if (kind.starts_with("DEV")) return "";
    if (!document.tipofactura.empty()) return document.tipofactura.str();
    return document.montosal ? "CREDITO" : "CONTADO";
}

/** A shop keeps its logo beside its own formats, and the formats that ship show it too. */
PrintRequest withPictures(PrintRequest request) {
    if (request.pictures.empty()) request.pictures = host::fromPath(shopFormats());
    return request;
}

}  // namespace

ReportRun::ReportRun(const ReportType& theType, PrintRequest asked)
    : type(theType), request(withPictures(std::move(asked))), report(theType.name, request) {
    // The type's own variables go first, as offer() passes over a name it already knows; a type
    // can so have its own Cancelo.
    for (const ValueOf& variable : type.values) offer(variable);
    for (const ValueOf& variable : usualValues) offer(variable);
    // Tests whether a side is given, not its value, so 0 is written as well. Keeping it lets later
    // runs begin with the same side.
    if (type.side) {
        shared("GLO:TIPREG", "byte").write(*type.side);
        keep("GLO:TIPREG");
    }
    for (const TableOf& table : type.tables) addTable(table);
    for (const qv::Table* scratch : type.scratch) openWorkTable(*scratch);
    for (const std::string& condition : type.conditions) report.where(condition);
    documents();
    addFunctions(*this);
    addRowHooks(*this);
    report.begin = [this] { begin(); };
    report.takesSql = type.sql;
}

/** Each work table gives the session back as it found it, so the last one goes first. */
ReportRun::~ReportRun() {
    // Hooks go first, since they can hold views on records of the work tables. The loop is needed
    // because a vector promises no order for destroying its elements.
    hooks_.clear();
    while (!workTables_.empty()) workTables_.pop_back();
}

// ---- variables

ReportRun::Own& ReportRun::own(std::string name, std::string_view source, std::string_view kind) {
    Own& own = own_.emplace_back();
    own.name = std::move(name);
    own.source = source;
    // The variable points into this element's own text or number, so elements of own_ must stay at
    // their address as more are added.
    own.variable = placeOf(kind, own.text, own.number);
    if (source.empty()) return own;
    const std::lock_guard guard(kept.lock);
    if (const auto left = kept.values.find(own.source); left != kept.values.end())
        own.variable.write(left->second);
    else if (const qv::Variable shared = sharedVariable(source))
        own.variable.write(shared.read());
    return own;
}

void ReportRun::offer(const ValueOf& variable) {
    if (value(variable.name)) return;
    // Looked up before own() adds the new element, which has the same source and would otherwise
    // be able to find itself.
    const auto first = std::ranges::find(own_, variable.source, &Own::source);
    const qv::Variable same = variable.source.empty() || first == own_.end() ? qv::Variable() : first->variable;
    Own& own = this->own(variable.name, variable.source, variable.kind);
    if (same) own.variable = same;  // two names with one source are one variable
    own.field = variable.field;
    if (variable.name == "Cancelo") own.text = "No";
    // The caller's value wins over kept and shared ones. Clearing field keeps take() from
    // overwriting it, and a given first or last day marks the run as dated, so dates() leaves it
    // alone.
    for (const auto& [given, value] : request.values) {
        if (!qv::sameText(given, variable.name)) continue;
        own.variable.write(value);
        own.field = {};
        dated |= variable.source == firstDay || variable.source == lastDay;
    }
    report.variable(variable.name, own.variable, variable.caption, variable.picture);
}

qv::Variable ReportRun::value(std::string_view name) const {
    const auto found = std::ranges::find_if(own_, [&](const Own& own) { return qv::sameText(own.name, name); });
    return found == own_.end() ? qv::Variable() : found->variable;
}

void ReportRun::set(std::string_view name, const qv::Value& value) const {
    if (const qv::Variable variable = this->value(name)) variable.write(value);
}

qv::Variable ReportRun::shared(std::string_view source, std::string_view kind) {
    const std::string_view bare = source.substr(source.find(':') + 1);
    // The third test lets "GLO:X" find a variable named plain X, but only one without a source, as
    // one tied to another source is a different variable.
    const auto known = std::ranges::find_if(own_, [&](const Own& own) {
        return own.source == source || qv::sameText(own.name, source) ||
               (own.source.empty() && qv::sameText(own.name, bare));
    });
    return known != own_.end() ? known->variable : own(std::string(source), source, kind).variable;
}

// Variables that shared() made are named by their source and were not told to the report, so they
// are passed over. After shared("GLO:TIPREG", "byte"), a call for that source offers TIPREG, and
// offer() makes both names one variable.
std::string ReportRun::readable(std::string_view source, std::string_view kind, const std::string& caption) {
    const auto isOffered = [&](const Own& own) { return own.source == source && own.name != source; };
    if (const auto known = std::ranges::find_if(own_, isOffered); known != own_.end()) return known->name;
    const std::string name(source.substr(source.find(':') + 1));
    offer({name, std::string(kind), caption, "", std::string(source), ""});
    return name;
}

void ReportRun::keep(std::string_view source) {
    // Read before locking, since shared() may reach own(), which takes the same lock, and one
    // thread can't take it twice.
    const qv::Value now = shared(source, "text 0").read();
    const std::lock_guard guard(kept.lock);
    kept.values[std::string(source)] = now;
}

DateRange ReportRun::dates() {
    // Until the run is dated, each call writes the session's days over the variables.
    if (!dated) setDates({glo->fecprodes, glo->fecprohas});
    const auto day = [this](const char* name) {
        return qv::Date(static_cast<std::int32_t>(shared(name, "date").read().number.whole()));
    };
    // An empty last day becomes the end of 2999, so the range stays open; an empty first day stays
    // as it is.
    return {day(firstDay), day(lastDay) ? day(lastDay) : qv::Date(2999, 12, 31)};
}

void ReportRun::setDates(DateRange days) {
    shared(firstDay, "date").write(days.from);
    shared(lastDay, "date").write(days.to);
}

void ReportRun::take(const CpdocuML& document) const {
    for (const Own& own : own_)
        if (!own.field.empty()) own.variable.write(document.field(own.field).read());
    set("TipoDocumento", termsOf(document));
}

// ---- rows

void ReportRun::addTable(const TableOf& table) {
    if (table.description == &CpdocuML::description())  // it appears under several prefixes
        records_.push_back(std::make_unique<CpdocuML>(table.prefix.c_str()));
    else if (table.description == &Servidores::description())  // of a line, and the specialist of its document
        records_.push_back(std::make_unique<Servidores>(table.prefix.c_str()));
    else
        records_.push_back(table.description->make());
    qv::Record& record = *records_.back();
    switch (table.use) {
        case TableOf::work:
            openWorkTable(*table.description);
            if (records_.size() == 1)
                rows(record, table.caption);
            else
                report.other(record, table.caption);
            break;
        case TableOf::rows:
            rows(record, table.caption);
            break;
        case TableOf::join:
            report.join(record, table.caption, table.links);
            break;
        case TableOf::beside:
            report.other(record, table.caption);
            if (!table.links.empty()) add<Companion>(record, table.links);
            break;
        case TableOf::one:
            report.one(record, table.caption);
    }
    report.listed(record, table.listed);
}

// Each table gets a WorkTables of its own, so that the destructor can release them singly in
// reverse order.
void ReportRun::openWorkTable(const qv::Table& table) {
    workTables_.emplace_back(std::initializer_list<std::reference_wrapper<const qv::Table>>{table});
}

/** Takes the rows that the caller handed over, or else those of the table. */
void ReportRun::rows(qv::Record& main, const std::string& caption) {
    // Handed-over rows come before the table's own, and the casts need a main table of the
    // matching type. Otherwise type.key picks the order: the distance from the first key is its
    // number, so the third key gives 2. With an unknown key no order is passed on.
    if (!request.schedule.empty())
        report.rows(static_cast<TEMPVENCIDOS&>(main), request.schedule, caption);
    else if (!request.paid.empty())
        report.rows(static_cast<CpdocuML&>(main), request.paid, caption);
    else if (const qv::Key* const key = main.table().key(type.key))
        report.rows(main, caption, {static_cast<short>(key - main.table().keys.data())});
    else
        report.rows(main, caption);
}

qv::Record* ReportRun::recordOf(std::string_view prefix) {
    const auto found = std::ranges::find_if(records_, [&](const auto& record) { return record->prefix() == prefix; });
    return found == records_.end() ? nullptr : found->get();
}

void ReportRun::documents() {
    if (request.of) take(*request.of);
    if (request.documents.empty()) return;
    report.where(type.among(request.documents));
    if (request.of) return;
    set("Control", request.documents.front());  // of a bank movement, it is no document's
    CpdocuML first;
    // Read by its control; a document that isn't found leaves the variables as they were.
    first.control = request.documents.front();
    if (qv::get(first)) take(first);
}

void ReportRun::begin() {
    std::string_view company = record<ParameML>("PAR").nombre.str();
    company.remove_prefix(std::min(company.find_first_not_of(' '), company.size()));
    set("GLO:NOMSER", company);
    // Emptying comes before the hooks begin, as a Filling writes its rows then; a second begin
    // would otherwise add to the rows of the first.
    for (const qv::Table* table : type.scratch) empty(*table);
    for (const TableOf& table : type.tables)
        if (table.use == TableOf::work) empty(*table.description);
    // Starts afresh from needed_, since an earlier begin may have extended or reset the list.
    report.reads = needed_;
    for (const auto& hook : hooks_) {
        // Runs before reads is looked at, so a hook can still settle its fields there. One hook
        // with reads unset drops the list for this whole round, since nothing tells what it reads.
        hook->begin();
        if (!hook->reads) report.reads.reset();
        if (report.reads) report.reads->insert(report.reads->end(), hook->reads->begin(), hook->reads->end());
    }
}

void ReportRun::fill(std::function<void()> filling) { add<Filling>(std::move(filling)); }

void ReportRun::need(const RowHook::Fields& fields) { needed_.insert(needed_.end(), fields.begin(), fields.end()); }

void ReportRun::addHook(std::unique_ptr<RowHook> hook) {
    hooks_.push_back(std::move(hook));
    // Set only once there is a hook; each further one sets the same loop again, which runs them in
    // the order added.
    report.each = [this] {
        for (const auto& one : hooks_) one->row();
    };
}

}  // namespace shop::reports
