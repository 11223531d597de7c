/*
 * Takes a report from what its type declares to finished pages. The chained methods of Report fill
 * a Run with tables, conditions, variables, functions and windows; run() and pages() then go
 * through Run::make(). That takes the format, compiles its expressions, opens its windows, builds
 * the view with joins and filter, and sends the rows through a Pass into Pages. Rows stands
 * between the view and the Pass: it reads, counts, repeats and skips rows, and ends early when the
 * user cancels.
 */
#include "runtime/print/report.h"

#include <algorithm>
#include <deque>
#include <utility>

#include "runtime/host/files.h"
#include "runtime/print/cancellable_read.h"
#include "runtime/print/completeness.h"
#include "runtime/print/pass.h"
#include "runtime/print/run.h"
#include "runtime/print/texts.h"
#include "runtime/store/connection.h"
#include "runtime/store/records.h"
#include "runtime/values/code.h"
#include "runtime/values/sortkey.h"

namespace print {

// Serves each request that brings no output of its own; it may be null, so its users check.
std::shared_ptr<Output> Output::usual;

namespace {

std::string pictureOf(const qv::Column& column, const qv::Variable& field) {
    return *column.picture ? column.picture : field.picture();
}

bool isSecret(const qv::Table& table, int column) {
    return column >= 0 && table.columns[static_cast<std::size_t>(column)].flags & qv::Column::secret;
}

/** The fields of a record, those named first, and none that is secret. */
std::vector<Datum> fieldsOf(const qv::Record& record, const std::vector<std::string>& first) {
    const qv::Table& table = record.table();
    std::vector<int> order;
    for (const std::string& name : first) {
        order.push_back(table.column(name));
        if (order.back() < 0) throw Trouble("No existe el campo " + name + " en la tabla " + table.name + ".");
    }
    // The other columns follow in the table's order: with C named first, a table of A, B and C
    // gives C, A, B. Secret ones are taken out only afterwards, so that naming one does not show
    // it.
    for (int i = 0; i < static_cast<int>(table.columns.size()); ++i)
        if (std::ranges::find(order, i) == order.end()) order.push_back(i);

    std::erase_if(order, [&](int column) { return isSecret(table, column); });

    std::vector<Datum> data;
    for (const int i : order) {
        const qv::Column& column = table.columns[static_cast<std::size_t>(i)];
        const std::string caption = *column.caption ? column.caption : column.name;
        data.push_back({std::string(record.prefix()) + ":" + column.name, caption,
                        *column.title ? column.title : caption, pictureOf(column, record.field(i)), record.field(i),
                        -1});
    }
    return data;
}

/** Adds a pale watermark behind everything. It is the last band, so that the format's objects keep their numbers. */
void addMark(Format& format, const std::string& words) {
    // A sheet without a height is a roll, which has no middle, so there the mark stands half a
    // width down. A width of 20000 between the margins gives a mark 5000 high, with letters of
    // size 76.
    const Sheet sheet = sheetOf(format);
    const int width = sheet.width - sheet.left - sheet.right, height = width / 4;
    Band& band = format.bands.emplace_back();
    band.kind = "background";
    Object& text = band.objects.emplace_back();
    text.kind = "text";
    text.text = words;
    text.box = {0, sheet.height ? (sheet.height - sheet.top - sheet.bottom - height) / 2 : width / 2, width, height};
    text.set("size", std::to_string(std::max(1, width / 260)));
    text.set("color", "#F3D9D6");
    for (const char* word : {"bold", "center", "middle"}) text.flag(word);
}

}  // namespace

// Names are compared by the part of their sort key that precedes the first \1; what differs only
// behind it counts as the same name. A key without \1 is taken whole.
std::string plainName(std::string_view name) {
    const std::string key = qv::sortKey(qv::clip(name));
    return key.substr(0, key.find('\1'));
}

// Control characters and those with a meaning in paths become blanks. The cast keeps bytes from
// 0x80 up, as in accented UTF-8 letters, from passing for control characters. Dots and blanks in
// front go too, so "..\Ventas" becomes "Ventas", and a title of dots alone becomes "Reporte".
std::string fileName(std::string title) {
    for (char& c : title)
        if (static_cast<unsigned char>(c) < ' ' || std::string_view("/\\:*?\"<>|{}=").find(c) != std::string_view::npos)
            c = ' ';
    title = qv::clip(title);
    title.erase(0, title.find_first_not_of(". "));
    return title.empty() ? "Reporte" : title;
}

std::string constantOf(std::string_view text) {
    std::string all = "'";
    for (const char c : text) all += c == '\'' ? std::string("''") : std::string(1, c);
    return all + "'";
}

// ---- names

qv::Variable Report::Run::field(std::string_view name) const {
    // Expects a name whose prefix is in capitals already, as only the record's own prefix is
    // converted here. A secret column is passed over as if it did not exist, which keeps it out of
    // all that looks up names through here.
    const std::size_t colon = name.find(':');
    if (colon == name.npos) return {};
    for (const Told& told : tables) {
        if (qv::upper(told.record->prefix()) != name.substr(0, colon)) continue;
        const int column = told.record->table().column(name.substr(colon + 1));
        if (column >= 0 && !isSecret(told.record->table(), column)) return told.record->field(column);
    }
    return {};
}

qv::Variable Report::Run::named(std::string_view name) const {
    if (const qv::Variable found = field(name)) return found;
    for (const Datum& datum : variables)
        if (plainName(datum.name) == plainName(name)) return datum.variable;
    return {};
}

std::string Report::Run::picture(const std::string& name) const {
    for (const Datum& datum : variables)
        if (plainName(datum.name) == plainName(name)) return datum.picture;
    // The field found does not tell its table, so the record that holds its data is searched for,
    // to get at the column's picture.
    const qv::Variable found = field(name);
    for (const Told& table : tables)
        if (const int column = found ? table.record->columnOf(found.data) : -1; column >= 0)
            return pictureOf(table.record->table().columns[static_cast<std::size_t>(column)], found);
    return {};
}

// Makes the report's names known to the language. A function without open is an ordinary one with
// arguments; the others are windows, which for a sample answer with their sample value and open
// nothing. The lambdas refer to this run and to the elements of functions, so none may be added
// while the language is in use.
void Report::Run::tell(Language& language, bool sample) const {
    for (const Datum& datum : variables) language.names.add(datum.name, datum.variable);
    for (const Function& function : functions) {
        std::vector<std::string> names = function.aliases;
        names.push_back(function.datum.name);
        for (const std::string& name : names)
            if (!function.open)
                language.names.function(name, function.datum.arguments, function.work);
            else if (sample)
                language.window(name, [&function] { return function.sample; }, function.emptyIsAll);
            else
                language.window(name, function.open, function.emptyIsAll);
    }
    // Columns are not added one by one: named() finds them when they are asked for.
    language.names.more = [this](std::string_view name) { return named(name); };
    language.names.suggestions = [this] {
        std::vector<std::string> all;
        for (const Told& table : tables)
            for (const qv::Column& column : table.record->table().columns)
                if (!(column.flags & qv::Column::secret))
                    all.push_back(std::string(table.record->prefix()) + ":" + column.name);
        return all;
    };
    language.picture = [this](const std::string& name) { return picture(name); };
}

// ---- rows

std::unique_ptr<qv::View> Report::Run::view() const {
    auto view = open();
    for (const Told& table : tables) {
        if (table.kind != DataTable::joined) continue;
        std::vector<qv::View::Link> links;
        for (const Link& link : table.links) {
            // A link from digits alone, or from an empty text, is a constant; anything else names
            // a field or variable. The variable refers to the string kept in constants, which must
            // stay in its place while the view is in use.
            const bool constant = link.from.find_first_not_of("0123456789") == std::string::npos;
            const qv::Variable own = table.record->field(link.field);
            const qv::Variable from =
                constant ? qv::Variable(constants.emplace_back(link.from)) : named(qv::upper(link.from));
            if (!own || !from)
                throw Trouble("No existe el campo " + (own ? link.from : link.field) + " para unir tablas.");
            links.push_back({own, from});
        }
        view->join(*table.record, links);
    }
    // Each condition has a key of its own, "report 0", "report 1" and so on, apart from the
    // "format" that apply() uses.
    for (std::size_t i = 0; i < conditions.size(); ++i) view->where("report " + std::to_string(i), conditions[i]);
    return view;
}

// Loads the first row of each table that has just one for the whole report, or clears the record
// if there is none, so that nothing from an earlier use is printed.
void Report::Run::readOnes() const {
    for (const Told& table : tables) {
        if (!table.one) continue;
        qv::View rows(*table.record);
        if (const auto page = rows.page({}, qv::View::after, 1); !page.empty())
            rows.load(page, 0);
        else
            table.record->clear();
    }
}

// Rows come from the report's own function if it has one, otherwise from the view: one at a time,
// or in pages when waits is set and the user may cancel during a read.
bool Rows::readRow() {
    if (run_.next) return run_.next();
    if (!waits) return view_->next();
    if (at_ == page_.size() && !readPage()) return false;
    view_->load(page_, at_++);
    return true;
}

/** Reads further rows, while the user can cancel the wait for them. False: there are none. */
bool Rows::readPage() {
    if (last_) return false;
    const int count = read_ ? 1000 : 100;  // the first page shows soon
    // The position is taken before page_ is overwritten. Without a page yet, reading starts at the
    // beginning.
    const qv::Position from = page_.empty() ? qv::Position() : page_.place(page_.size() - 1);
    const auto read = [&] { page_ = view_->page(from, qv::View::after, count); };
    stopped_ =
        !readCancellably(qv::connectionOf(run_.tables.front().record->table()), read, [&] { return waits(read_); });
    at_ = 0;
    // A page that is not full is the last: 640 rows of 1000 asked for spare a further query, while
    // exactly 1000 lead to one more, which may come back empty.
    last_ = page_.size() < static_cast<std::size_t>(count);
    return !stopped_ && !page_.empty();
}

// Moves to the next row to print. A row with three copies is returned once after reading and twice
// more through again_, with the records left as they are. Zero copies skip the row, but it still
// counts for heard, so a long run of skipped rows can be cancelled too.
bool Rows::next() {
    if (again_ > 0) {
        --again_;
        return true;
    }
    while (!stopped_) {
        if (!readRow()) return false;
        ++read_;
        if (heard && read_ % 100 == 0 && !heard(read_)) stopped_ = true;
        // Cleared before each() fills them, so that a row for which it finds nothing does not show
        // the data of the row before.
        for (const Report::Run::Told& table : run_.tables)
            if (table.kind == DataTable::other && !table.one) table.record->clear();
        if (run_.report.each) run_.report.each();
        const int times = run_.report.copies ? run_.report.copies() : 1;
        if (times <= 0 || stopped_) continue;
        again_ = times - 1;
        return true;
    }
    return false;
}

// ---- the run

Format Report::Run::format() const {
    Format format = request.format ? *request.format : Format::load(host::toPath(request.file));
    // Types are compared only where both the format and the report name one. What adjust() changes
    // afterwards is this run's copy, not the request's format.
    if (plainName(format.type()) != plainName(type) && !format.type().empty() && !type.empty())
        throw Trouble("El formato «" + (request.file.empty() ? std::string(format.title()) : request.file) + "» " +
                      NLS("ReportManager", "ReportTypeWarning1") + " «" + std::string(format.type()) + "», " +
                      NLS("ReportManager", "ReportTypeWarning2") + " «" + type + "».");
    if (report.adjust) report.adjust(format);
    return format;
}

namespace {

bool isSql(std::string_view filter) { return qv::upper(filter.substr(0, 3)) == "SQL"; }

/** Builds SQL from an expression such as 'CODIGO = ''' & desde & ''''. What a user typed stays a value in it. */
void joinSql(const qv::Expression& part, const qv::Source& source, std::string& sql) {
    // Walks the joined parts from left to right, an order that matters, since the quotes already
    // written decide how the next text goes in. Constants of the format and values that are not
    // text are added as they are.
    const auto& code = *part.code();
    const qv::Node& node = code.at(part.root());
    if (node.op == qv::Op::join) {
        for (int i = 0; i < node.count; ++i) joinSql(part.part(code.argumentAt(node, i)), source, sql);
        return;
    }
    const qv::Value value = part.value(source);
    if (node.op == qv::Op::constant || !value.isText) {
        sql += value.asText();
        return;
    }
    const std::string constant = constantOf(value.text);
    // An odd number of quotes so far means that a constant is open, so the value goes in without
    // quotes of its own. With A'1 for desde, the example above gives CODIGO = ' and then A''1 and
    // the closing quote. After 'CODIGO = ' alone the count is even, and 'A''1' goes in whole.
    // Doubled quotes leave the count's parity unchanged.
    sql += std::ranges::count(sql, '\'') % 2 ? constant.substr(1, constant.size() - 2) : constant;
}

}  // namespace

qv::Expression Report::Run::compiled(Language& language, const char* what, std::string_view text) {
    qv::Expression expression = language.compile(text);
    if (!expression.error().empty()) throw Trouble(std::string(what) + ": " + expression.error());
    return expression;
}

/** Reads the format's filter. One that begins with "=" is computed, and one with "SQL" goes to the database. */
Report::Run::Filter Report::Run::filterOf(const Format& format, Language& language) const {
    constexpr const char* what = "El filtro del formato";
    Filter filter{std::string(qv::clip(format.setting("filter"))), {}, false};
    filter.sql = isSql(filter.text);
    if (filter.sql && !report.takesSql)
        throw Trouble("Los formatos de tipo «" + type +
                      "» no admiten un filtro que empiece por SQL. Corríjalo en el diseñador, en «Mostrar solo».");
    // Takes off "SQL" and the blanks behind it; what is left may still begin with "=" and be
    // computed. With nothing behind it, the text becomes empty.
    if (filter.sql) filter.text.erase(0, std::min(filter.text.find_first_not_of(' ', 3), filter.text.size()));
    if (filter.text.starts_with('=')) {
        filter.made = compiled(language, what, std::string_view(filter.text).substr(1));
    } else if (!filter.sql && !filter.text.empty()) {
        const qv::Expression asWritten(filter.text, language.names);  // compile() would open its windows a second time
        if (!asWritten.error().empty()) throw Trouble(std::string(what) + ": " + asWritten.error());
        filter.text = language.withAll(language.prepared(filter.text));
    }
    return filter;
}

void Report::Run::apply(const Filter& filter, const Language& language, qv::View& view) const {
    std::string text = filter.text;
    // Runs after the windows, since a computed filter takes its value from their answers. The
    // names go to the view before the condition that mentions them.
    if (filter.sql && !filter.made.empty())
        joinSql(filter.made, language.names, text = {});
    else if (!filter.made.empty())
        text = filter.made.value(language.names).asText();
    view.names(language.names);
    if (filter.sql)
        view.sql("format", text);
    else
        view.where("format", text);
}

/** Opens the format's windows, first those of its `start`. False: the run ends here. */
bool Report::Run::askAll(Language& language, const qv::Expression& start, std::size_t questions,
                         const qv::Expression& cancel) {
    const auto goesOn = [&] { return !stopped && (cancel.empty() || !cancel.holds(language.names)); };
    stopped = false;
    // After each window but the last of start, the cancel condition is checked before the next one
    // opens. The last check waits until start has been evaluated, so that the condition sees what
    // start sets. With three windows, two are checked in this loop and the third below.
    for (std::size_t asked = 1; asked < questions; ++asked)
        if (language.openWindow(asked) && !goesOn()) return false;
    language.openWindow(questions);
    start.value(language.names);
    if (questions && !goesOn()) return false;
    // Now come the windows that the rest of the format mentions. For these the condition is
    // checked once, at the end, though stop() ends the loop at once.
    while (!stopped && language.openWindow(language.windows())) {}
    return goesOn();
}

// The order of the steps counts. The output is asked before anything is compiled, and single
// records are read before the windows open, so that expressions there can use them. All is
// compiled before the first window, so a faulty format is refused before the user has answered
// anything.
Outcome Report::Run::make(const std::shared_ptr<Pages>& pages, Output* output) {
    Format format = this->format();
    if (!request.file.empty() && printsNothing(format))
        throw Trouble("El formato «" + host::fromPath(host::toPath(request.file).filename()) +
                      "» está incompleto: no tiene nada que imprimir.");
    if (output && !output->ask(format, request)) return Outcome::cancelled;
    if (!request.mark.empty()) addMark(format, request.mark);
    // The request has been through ask(), so its output is looked up again. The one passed in
    // stays alive, as run() holds it.
    if (output && request.output) output = request.output.get();
    readOnes();

    Language language;
    Progress progress;
    tell(language, false);
    progress.tell(language.names);
    const qv::Expression start = compiled(language, "Lo que el formato pregunta al comenzar", format.setting("start"));
    // Counted before anything else is compiled, so these are the windows of start alone.
    const std::size_t questions = language.windows();
    const qv::Expression cancel = compiled(language, "La condición que cancela el reporte", format.setting("cancel"));
    Plan plan = planOf(format, language);
    if (!plan.faults.empty()) throw Trouble(plan.faults.front().text);
    plan.folder = host::toPath(request.file).parent_path();
    plan.pictures = host::toPath(request.pictures);
    const Filter filter = filterOf(format, language);

    if (!askAll(language, start, questions, cancel)) return Outcome::cancelled;
    // Set before begin(), so that the report can ask uses() there and leave out work for what the
    // format does not mention.
    mentioned.emplace(language.names.used().begin(), language.names.used().end());
    if (report.begin) report.begin();
    if (stopped) return Outcome::cancelled;

    std::unique_ptr<qv::View> rows;
    if (!next) {
        rows = view();
        apply(filter, language, *rows);
        if (const std::string order(format.setting("order")); !order.empty()) rows->order(order);
        // Reading is limited to some columns only if the report has named those it reads itself,
        // or has no each() and copies(): these could read columns of which the format's
        // expressions know nothing.
        if (report.reads || (!report.each && !report.copies)) rows->need(used(language));
    }
    pages->title = format.title();
    pages->name = qv::clip(pages->title + " " + request.name);
    pages->columns = request.columns;
    pages->roll = !plan.sheet.height;
    try {
        return print(plan, language, progress, rows.get(), pages, output, filter.sql);
    } catch (const qv::DbError& wrong) {
        // Only an error that the format's SQL may have caused is put into words about the filter;
        // a lost connection, say, goes on unchanged if it has another kind.
        if (!filter.sql || wrong.detail.empty() || (wrong.kind != qv::Fail::missing && wrong.kind != qv::Fail::other))
            throw;
        throw Trouble("La base de datos no entiende el filtro del formato, «" + filter.text +
                      "». Corríjalo en el diseñador, en «Mostrar solo».");
    }
}

/** The columns that the format reads. */
std::vector<qv::Variable> Report::Run::used(const Language& language) const {
    // Adds the columns of the main and joined tables that expressions mention. Tables of the kind
    // other are left out, as the view does not read them.
    std::vector<qv::Variable> fields = report.reads.value_or(std::vector<qv::Variable>());
    for (const qv::Variable& variable : language.names.used())
        for (const Told& table : tables)
            if (table.kind != DataTable::other && table.record->columnOf(variable.data) >= 0)
                fields.push_back(variable);
    // A format of constants alone still needs its rows, so at least one column is asked for.
    if (fields.empty()) fields.push_back(tables.front().record->field(0));
    return fields;
}

Outcome Report::Run::print(const Plan& plan, const Language& language, Progress& progress, qv::View* view,
                           const std::shared_ptr<Pages>& pages, Output* output, bool mayNeverEnd) {
    Rows rows(*this, view, language);
    Output* const listener = output ? output : mayNeverEnd ? Output::usual.get() : nullptr;  // the designer has no own
    bool begun = false;
    const auto begin = [&] {
        if (!begun && output) output->begin(pages, request);
        begun = true;
    };
    // Pages are shown as soon as one is there, while further rows are read. A text stays in laid
    // until the pass is over, so its output begins only at the end.
    rows.heard = [&](std::int64_t read) {
        if (pages->size()) begin();
        return !output || output->goOn(read);
    };
    if (mayNeverEnd) rows.waits = [&](std::int64_t read) { return !listener || listener->goOn(read); };
    const auto text = request.columns ? textLayout(plan, request.columns) : nullptr;
    const auto paper = text ? nullptr : paperLayout(plan, *pages);
    Pages laid;  // of a text, until the widest values are known
    try {
        Pass pass(plan, language.names, progress, text ? *text : *paper, text ? laid : *pages);
        const bool any = pass.run(rows);
        for (std::size_t page = 0; page < laid.size(); ++page) pages->add(text->placed(laid[page]));
        if (laid.complete()) pages->finish();
        // A listener gets broken() wherever end() will not follow: after a cancel, for a report
        // without rows, and when it is only the usual output lent for cancelling. Pages may have
        // been shown before a cancel.
        if (listener && (rows.stopped() || !any || !output)) listener->broken();
        if (rows.stopped() || !any) return rows.stopped() ? Outcome::cancelled : Outcome::empty;
    } catch (...) {
        if (listener) listener->broken();
        throw;
    }
    begin();
    if (output) output->end(pages, request);
    return Outcome::done;
}

// ---- what a type of report tells

Report::Report(std::string type, Request request) : run_(std::make_unique<Run>(*this)) {
    // The run keeps a reference to this report, which must therefore stay where it was built.
    run_->type = std::move(type);
    run_->request = std::move(request);
}

Report::~Report() = default;

Report& Report::rows(qv::Record& main, std::string caption, qv::KeyNo order) {
    return rowsFrom(main, [&main, order] { return std::make_unique<qv::View>(main, order); }, std::move(caption));
}

Report& Report::rowsFrom(qv::Record& main, std::function<std::unique_ptr<qv::View>()> open, std::string caption) {
    run_->open = std::move(open);
    // The main table goes to the front even if others were declared earlier, since used() and
    // readPage() take the first table for it. Records are kept by address and must outlive the
    // report.
    run_->tables.insert(run_->tables.begin(), {&main, std::move(caption), DataTable::main, {}, false});
    return *this;
}

Report& Report::rows(std::function<bool()> next) {
    run_->next = std::move(next);
    return *this;
}

// Field names are not checked here; view() refuses a wrong one when the report runs.
Report& Report::join(qv::Record& record, std::string caption, const std::vector<Link>& links) {
    run_->tables.push_back({&record, std::move(caption), DataTable::joined, links, false});
    return *this;
}

Report& Report::where(const std::string& condition) {
    run_->conditions.push_back(condition);
    return *this;
}

Report& Report::sampleWhere(std::string condition) {
    run_->sampleCondition = std::move(condition);
    return *this;
}

// For a table with one row for the whole report, such as settings. It is read before the windows
// open and not cleared between rows.
Report& Report::one(qv::Record& record, std::string caption) {
    run_->tables.push_back({&record, std::move(caption), DataTable::other, {}, true});
    return *this;
}

// For a record that the report fills by itself in each(). Rows clears it before every row.
Report& Report::other(qv::Record& record, std::string caption) {
    run_->tables.push_back({&record, std::move(caption), DataTable::other, {}, false});
    return *this;
}

// The record must have been declared before, by rows(), join(), one() or other(), as the search
// takes for granted that it is there.
Report& Report::listed(const qv::Record& record, std::vector<std::string> fields) {
    std::ranges::find(run_->tables, &record, &Run::Told::record)->listed = std::move(fields);
    return *this;
}

Report& Report::variable(std::string name, qv::Variable variable, std::string caption, std::string picture) {
    name = qv::clip(name);
    if (picture.empty()) picture = variable.picture();
    run_->variables.push_back({std::move(name), caption, caption, std::move(picture), variable, -1});
    return *this;
}

Report& Report::function(std::string name, int arguments, qv::Names::Function function, std::string caption,
                         std::string picture) {
    run_->functions.push_back(
        {{std::move(name), caption, caption, std::move(picture), {}, arguments}, std::move(function), {}, {}});
    return *this;
}

// Stored among the functions; that open is set is what makes it a window for tell().
Report& Report::window(std::string name, std::function<qv::Value()> open, std::string caption, std::string picture,
                       qv::Value sample) {
    run_->functions.push_back(
        {{std::move(name), caption, caption, std::move(picture), {}, 0}, {}, std::move(open), std::move(sample)});
    return *this;
}

// This and the three methods below change the function or window declared last, so they must
// follow function() or window() directly.
Report& Report::asks(Answer answer) {
    run_->functions.back().datum.answers.push_back(std::move(answer));
    return *this;
}

Report& Report::emptyIsAll() {
    run_->functions.back().emptyIsAll = true;
    return *this;
}

Report& Report::alias(std::string name) {
    run_->functions.back().aliases.push_back(std::move(name));
    return *this;
}

Report& Report::caption(const std::string& text) {
    Datum& function = run_->functions.back().datum;
    function.caption = function.title = text;
    return *this;
}

// Meant for the windows and begin(), after which the flag is checked. Each run clears it before
// its first window, so an earlier call has no effect.
void Report::stop() { run_->stopped = true; }

// Until a run has opened its windows nothing is known yet, and the answer is true for everything.
// Variables are the same if they share the address of their data.
bool Report::uses(const qv::Variable& variable) const {
    return !run_->mentioned || std::ranges::count(*run_->mentioned, variable.data, &qv::Variable::data) > 0;
}

const std::string& Report::type() const { return run_->type; }

// The local pointer keeps the output alive for the whole run, even if ask() puts another into the
// request. A request to design makes no pages at all.
Outcome Report::run() {
    const std::shared_ptr<Output> output = run_->request.output ? run_->request.output : Output::usual;
    if (run_->request.action == Request::design) {
        if (output) output->design(*this, run_->request);
        return Outcome::done;
    }
    return run_->make(std::make_shared<Pages>(), output.get());
}

// Makes the pages without an output: nothing is asked or shown beyond the format's own windows.
// Null unless the outcome is done; why tells a cancelled run from an empty one.
std::shared_ptr<const Pages> Report::pages(Outcome* why) {
    const auto pages = std::make_shared<Pages>();
    const std::vector<std::string> told = run_->conditions;  // what a window adds holds for one run
    const Outcome outcome = run_->make(pages, nullptr);
    run_->conditions = told;
    if (why) *why = outcome;
    return outcome == Outcome::done ? pages : nullptr;
}

std::vector<DataTable> Report::catalogue() const {
    std::vector<DataTable> all;
    for (const Run::Told& told : run_->tables) {
        DataTable& table = all.emplace_back(DataTable{told.caption, told.kind, {}, {}});
        // The first link alone decides under which table this one is shown.
        if (!told.links.empty()) table.under = run_->captionOf(told.links.front().from);
        table.data = fieldsOf(*told.record, told.listed);
        if (!told.listed.empty()) table.listed = told.listed.size();
    }
    all.push_back({"Variables", DataTable::variables, {}, run_->variables});
    DataTable& functions = all.emplace_back(DataTable{"Funciones", DataTable::functions, {}, {}});
    for (const Run::Function& function : run_->functions) functions.data.push_back(function.datum);
    return all;
}

// Compares what stands before the colon, in capitals: "fac:cliente" finds the table with the
// prefix FAC. Empty if there is none, as for a link from a constant.
std::string Report::Run::captionOf(const std::string& name) const {
    const std::string prefix = qv::upper(name.substr(0, name.find(':')));
    for (const Told& table : tables)
        if (qv::upper(table.record->prefix()) == prefix) return table.caption;
    return {};
}

}  // namespace print
