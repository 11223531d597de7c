/*
 * Runs a report or form from a request: it loads the format, finds the type that the format
 * belongs to, sets zoom and printer, and then decides what data to show. A request that brings
 * documents or values runs as it is. One that brings nothing prints real data for lists and for
 * formats that ask for their documents, and otherwise becomes a marked sample made from the newest
 * stored record. Where none is stored, an example shop supplies it and has to last until the run
 * has ended. The menu entry does the same in the background and tells the user when nothing was
 * found.
 */
#include <algorithm>
#include <utility>

#include "data/documents/kinds.h"
#include "data/tables/conbanco.h"
#include "reports/documents.h"
#include "reports/example.h"
#include "reports/report_run.h"
#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/print/texts.h"
#include "runtime/store/view.h"
#include "runtime/windows/window.h"

namespace shop::reports {

namespace {

constexpr int usualZoom = 130;

/** What a format shows when it is handed nothing, as the line of its type tells: "kind=DEVxFAC side=0", "kind=FAC party". */
struct Sample {
    // The type proposes kind and side, and a "type" line with a kind in the format overrides them.
    // Only a format without such a kind can gather, and then only if it has a "start" setting.
    Sample(const ReportType& type, const print::Format& format) : kind(type.sample), side(type.sampleSide) {
        const auto head = std::ranges::find(format.settings, "type", &print::Named::name);
        const bool named = head != format.settings.end() && head->has("kind");
        gathers = !named && !format.setting("start").empty();
        if (!named) return;
        kind = head->get("kind");
        party = head->has("party");
        // "any" gives -1, "0" gives 0 and other text gives 1. A line without a side keeps the one
        // of the type.
        if (head->has("side")) side = head->get("side") == "any" ? -1 : head->get("side") != "0";
    }
    std::string kind;      // none: the format prints what its filter finds
    int side;              // -1: any
    bool party = false;    // the account of that document's customer or supplier
    bool gathers = false;  // a window of the format chooses the documents of a run
};

// Loads the final row in the view's order into its record; with no rows the record stays as it
// was.
bool last(qv::View& view) {
    const qv::View::Page page = view.page({}, qv::View::before, 1);
    if (!page.empty()) view.load(page, 0);
    return !page.empty();
}

/** Puts the newest stored document into the request. False: none is stored. */
bool newest(const ReportType& type, const Sample& sample, PrintRequest& request) {
    // The request is changed only once a record is found, so after false it can be used for
    // another try.
    if (type.name == "Formatos_ChequePago") {
        Conbanco con;
        qv::View lines(con);
        if (!last(lines)) return false;
        request.documents = {con.control.str()};
        return true;
    }
    CpdocuML cpd;
    qv::View documents(cpd, CpdocuML::keycpd09);
    documents.only(cpd.tiptran, sample.kind);
    if (sample.side >= 0) documents.only(cpd.tipreg, sample.side);
    // The format prints a cheque, so an invoice without a cheque amount would be no use as its
    // sample.
    if (type.name == "Formatos_ChequeFactura") documents.where("cheque", "CPD:MONTOCHE <> 0");
    if (!last(documents)) return false;
    // An account is handed over by side and code alone, with no document in the request.
    if (sample.party)
        request.values = {{"TipReg", cpd.tipreg}, {"Codigo", cpd.codigo}};
    else
        handOver(cpd, request);
    return true;
}

print::Outcome runType(const ReportType& type, PrintRequest request, bool gathers = false) {
    // For a format that gathers, the document is taken out of the request and becomes a filter on
    // the sample instead, so the run starts as if nothing had been chosen. This must happen before
    // the request is moved away.
    const std::vector<std::string> shown = gathers ? std::exchange(request.documents, {}) : std::vector<std::string>();
    ReportRun run(type, std::move(request));
    run.report.sampleWhere(type.among(shown));
    return run.report.run();
}

// Works on a copy of the request and asks for one row at most, so the caller can still run its
// own.
bool hasRows(const ReportType& type, const PrintRequest& request) {
    return ReportRun(type, request).report.sample(1)->rows() > 0;
}

/** A type that prints one stored row, whose key the caller tells in a variable. */
struct KeyedType {
    std::string_view type;
    const char *table, *field, *variable;
    const char* newestFirst;
};

// Null means that the type is not printed by a key, and runAlone goes on with its other cases.
const KeyedType* keyedType(std::string_view name) {
    static constexpr KeyedType all[] = {
        {"Formatos_Informe", "SERHistorias", "NROHISTORIA", "Nrohistoria", "-NROHISTORIA"},
        {"Formato_Recipes", "SERHRecipes", "CONTROLCHIS", "CONTROLRECIPE", "-FECHAHISTORIA,-CONTROLCHIS"}};
    const auto found = std::ranges::find(all, name, &KeyedType::type);
    return found == std::end(all) ? nullptr : found;
}

print::Outcome runNewest(const ReportType& type, const KeyedType& keyed, PrintRequest request) {
    // Called a second time once the example exists, to find the row that it supplies.
    const auto handOverNewest = [&] {
        const auto record = qv::findTable(keyed.table)->make();
        if (!qv::View(*record).order(keyed.newestFirst).next()) return false;
        request.values = {{keyed.variable, record->field(keyed.field).read()}};
        return true;
    };
    request.mark = "MUESTRA";
    // A sample is never sent straight to the printer: designing stays designing, and other actions
    // become a preview.
    if (request.action != print::Request::design) request.action = print::Request::preview;
    // Declared outside the condition so that the example still exists while runType works.
    std::optional<ExampleShop> example;
    if (!handOverNewest()) {
        example.emplace(docKind::invoice, docSide::customer);
        handOverNewest();
    }
    return runType(type, std::move(request));
}

/**
 * Runs a format that was handed no document. Only a list, or a format that asks for its documents, then prints real
 * data.
 */
print::Outcome runAlone(const ReportType& type, const print::Format& format, PrintRequest request) {
    if (const KeyedType* const keyed = keyedType(type.name)) return runNewest(type, *keyed, std::move(request));
    const Sample sample(type, format);
    const bool designs = request.action == print::Request::design;
    const bool schedule = type.name == "Formatos_Pagos_Cobros";  // its rows are stored nowhere
    // A list runs on real data, but in the designer only if it has a row to show. A format with a
    // kind does so only if it gathers and is not being designed. The rest goes on to the sample
    // below.
    if (sample.kind.empty() ? !schedule && (!designs || hasRows(type, request)) : sample.gathers && !designs)
        return runType(type, std::move(request));

    request.mark = "MUESTRA";
    if (!designs) request.action = print::Request::preview;
    std::optional<ExampleShop> example;
    // An empty kind gets this far for the schedule, or for a list without rows in the designer.
    // There is no document to look for then, and the example is built around an invoice.
    if (sample.kind.empty() || !newest(type, sample, request)) {
        example.emplace(sample.kind.empty() ? docKind::invoice : sample.kind, sample.side);
        if (!sample.kind.empty()) newest(type, sample, request);
    }
    return runType(type, std::move(request), sample.gathers);
}

}  // namespace

print::Outcome runReport(std::string_view name, PrintRequest request) {
    if (!request.format)
        request.format = std::make_shared<print::Format>(print::Format::load(host::toPath(request.file)));
    // Keeps the format alive after the request is moved; the name may also point into it.
    const std::shared_ptr<const print::Format> format = request.format;
    if (name.empty()) name = format->type();
    const ReportType* const type = reportType(name);
    if (!type) throw print::Trouble("Esta versión del programa no tiene reportes de tipo «" + std::string(name) + "».");
    // Written back to the shared settings, so later reports start with this zoom as well.
    if (!glo->defaultzoom) glo->defaultzoom = usualZoom;
    request.zoom = type->fit ? 0 : glo->defaultzoom;
    request.asksToLook = type->asks;
    request.choiceName = type->choiceName;
    choosePrinter(request);
    // Any one of these four means that the caller has said what to print.
    if (request.documents.empty() && request.paid.empty() && request.schedule.empty() && request.values.empty())
        return runAlone(*type, *format, std::move(request));
    return runType(*type, std::move(request));
}

void tellEmpty(const std::string& title) {
    ui::message(title + "||" + print::NLS("NoRecordsFound", "Message"), ui::Icon::info,
                print::NLS("NoRecordsFound", "Caption"));
}

void PROCESOS(int place, const std::string& file) {
    const ReportType* const type = reportType(place);
    if (!type || !type->inMenu) return;
    // The file name is copied because the work can outlast this call.
    qv::runInBackground([type, file] {
        PrintRequest request;
        request.file = formatFile(file);
        // Loaded here and not left to runReport, because the title is needed afterwards. For the
        // same reason the request is passed as a copy.
        request.format = std::make_shared<print::Format>(print::Format::load(host::toPath(request.file)));
        if (runReport(type->name, request) == print::Outcome::empty) tellEmpty(std::string(request.format->title()));
    });
}

}  // namespace shop::reports
