/*
 * Takes a date range and a group of documents, writes their vouchers to a file, delivers it to the
 * accounting folder and asks the accounting product to take it in. PostingWindow fills a
 * PostingRequest and calls PROCESOCONSOLIDAR_NEW, then PASARCONSOLIDAR_SRC if there was a
 * delivery. The first checks the folder and asks about a file already there before it starts a
 * PostingRun; deliver() is its last step, so a cancel or a refusal before it leaves the delivered
 * file alone.
 */
#include "posting/windows/posting_window.h"

#include <chrono>
#include <string>
#include <utility>
#include <vector>

#include "data/banks/banks.h"
#include "data/company/company.h"
#include "data/company/date_range.h"
#include "data/tables/bancos.h"
#include "posting/windows/accounting_product.h"
#include "runtime/host/files.h"
#include "runtime/store/long_work.h"
#include "runtime/values/picture.h"

using namespace ui;

namespace shop::posting {

namespace {

bool ensureFolderGiven(const PostingRequest& request) {
    if (!qv::clip(request.dataFolder).empty()) return true;
    message(
        "No se ha indicado la ruta de los datos de contabilidad|"
        "Indíquela en Contabilizar > Parámetros generales de consolidación.",
        Icon::error);
    return false;
}

/** Call it before the run, so that no voucher number is used up for a file that cannot be delivered. */
bool ensureFolderAccepts(const PostingRequest& request) {
    if (!accountingProduct().acceptsFolder(AccountingProduct::Folder::data, request.dataFolder)) {
        message("La carpeta de los datos de contabilidad no existe o no se puede escribir en ella:|" +
                    request.dataFolder + "|Revísela en Contabilizar > Parámetros generales de consolidación.",
                Icon::error);
        return false;
    }
    return true;
}

/** What tells a file from another one that takes its place. */
using FileState = std::pair<std::filesystem::file_time_type, std::uintmax_t>;

// An absent file gives no state, so there is nothing to ask about. The size is kept beside the
// time because a new file with the same time stamp can still differ in size.
std::optional<FileState> stateOf(const std::filesystem::path& file) {
    std::error_code error;
    const FileState state{std::filesystem::last_write_time(file, error), std::filesystem::file_size(file, error)};
    return error ? std::nullopt : std::optional(state);
}

// The name is made from the start date and not from the group, so posting purchases and then sales
// of one month leads to the same file.
bool askToReplace(const PostingRequest& request) {
    return ask("Ya existe el archivo " + voucherFileName(request.from) +
               " en la carpeta de contabilidad.|Todos los tipos de un mes llevan ese nombre: si contabilidad aún no "
               "lo ha tomado, se perderá.|¿Desea reemplazarlo?");
}

bool writeWhileWaiting(PostingRun& run) {
    using Clock = std::chrono::steady_clock;
    constexpr auto working = "Un momento por favor generando el comprobante...";
    constexpr std::chrono::milliseconds readable(200);
    const qv::LongWork longWork;
    Wait wait(working);
    wait.cancellable();
    // Starts at the clock's epoch, normally far enough back for the first call to show its text at
    // once.
    Clock::time_point told;
    return run.write([&](const Pass& pass, const std::string& number, int percent) {
        // Limits how often the text changes, so that it can be read. With calls at 0, 50 and 250
        // ms, it changes at 0 and 250. The progress below is still reported at each call, and its
        // answer lets write() stop.
        if (Clock::now() - told > readable) {
            wait.say(working, pass.progress, pass.numberLabel + number);
            told = Clock::now();
        }
        return wait.progress(percent, 100);
    });
}

std::string counted(std::int64_t number) { return qv::show(number, "n15"); }

// Shows the doubtful documents and returns true only if the user chooses to deliver. `problems`
// and `row` are locals that the list uses, so they are declared before the window.
bool askToDeliverAnyway(const PostingRun& run) {
    std::vector<Problem> problems = run.problems();
    Problem row;
    Window w("Documentos por revisar");
    w.text("Documentos con asientos dudosos: " + counted(run.problemCount())).icon("info");
    List& list = w.list(row, problems);
    list.column("Tipo", row.kind).width(10);
    list.column("Número", row.number).width(12);
    list.column("Motivo", row.reason).width(64);
    w.text("¿Desea entregar el archivo a contabilidad de todos modos?");
    w.command("&Sí", [&] { w.close(true); });
    // The focus starts on No, so that a hasty Enter does not deliver.
    w.focus(w.cancel("&No").main());
    return w.run();
}

void tellOutcome(const Delivery& delivery) {
    // The totals inform and stop nothing, since the file is already delivered. Debits of 500
    // against credits of 499 turn the icon into a warning even if no line lacks an account.
    const VoucherTotals& totals = delivery.totals;
    message(
        "Se ha generado el archivo " + host::fromPath(delivery.file) + "|Comprobantes: " + counted(totals.vouchers) +
            "|Líneas: " + counted(totals.lines) + "|Débitos: " + qv::show(qv::Number(totals.debits), "n23.2") +
            "|Créditos: " + qv::show(qv::Number(totals.credits), "n23.2") +
            "|Líneas sin cuenta: " + counted(totals.withoutAccount),
        totals.withoutAccount || totals.debits != totals.credits ? Icon::warning : Icon::done, "Mensaje al usuario");
}

class PostingWindow {
  public:
    PostingWindow() {
        addDates();
        addGroup();
        w_.save("&Aceptar", [this] { return ensureComplete() && post(); });
        w_.cancel("&Cancelar");
    }
    bool run() { return w_.run(); }

  private:
    void addDates();
    void addGroup();
    bool ofBanks() const { return static_cast<Group>(group_) == Group::banks; }
    bool ensureComplete();
    bool post();

    // Starts with the session's dates; post() fills in the group and the data folder.
    PostingRequest request_{glo->fechadesde, glo->fechahasta};
    // A plain number because the option control binds to it. The numbers in the option list must
    // match the values of Group, to which it is cast.
    std::uint8_t group_ = 0;
    Bancos ban_;
    Control* bank_ = nullptr;
    Window w_{"Genera txt y pasa a  contabilidad velto ", "OpcionesConsolidar_New"};
};

void PostingWindow::addDates() {
    dateEntry(w_, "Fecha desde:", request_.from)
        .tip("Indique la fecha desde la cual se desea|consolidar.")
        .needed("No ha indicado la fecha desde.");
    dateEntry(w_, "Fecha hasta:", request_.to)
        .tip("Indique la fecha hasta la cual se desea|consolidar.")
        .needed("No ha indicado la fecha hasta.");
}

void PostingWindow::addGroup() {
    w_.option("Tipo *", group_,
              {{"Bancos", 0}, {"Compras", 1}, {"Ventas", 2}, {"CxC", 3}, {"CxP", 4}, {"Cargos-Descargos", 5}})
        .accepted([this] {
            // Going on while the whole window is being accepted would wipe the bank the user has
            // just chosen. On a real change of group, the bank choices are reset.
            if (w_.accepting()) return;
            request_.allBanks = false;
            request_.bank.clear();
        });
    w_.check("¿Todos los bancos?", request_.allBanks).showIf([this] { return ofBanks(); }).accepted([this] {
        // All banks and a single bank exclude each other, so ticking the box drops a bank chosen
        // before.
        if (request_.allBanks) request_.bank.clear();
    });
    bank_ = &w_.entry("Banco:", request_.bank).lookup(ban_, SeleccBancoInterno);
    bank_->showIf([this] { return ofBanks() && !request_.allBanks; });
}

bool PostingWindow::ensureComplete() {
    // Picks the date to return to if the range is refused: the start date if it is empty,
    // otherwise the end date. From 10 March to 1 March, the user is sent to the end date.
    qv::Date& wrong = request_.from ? request_.to : request_.from;
    if (!w_.passes({checkDateRange(request_.from, request_.to), wrong})) return false;
    // The bank matters for the banks group alone; the other groups pass with it empty.
    if (ofBanks() && !request_.allBanks && request_.bank.empty()) {
        w_.refuse(*bank_, "Indique un banco o marque «¿Todos los bancos?».");
        return false;
    }
    return true;
}

bool PostingWindow::post() {
    // The dates are stored before the run, so they are kept for the session even if it is
    // cancelled or fails.
    glo->fechadesde = request_.from;
    glo->fechahasta = request_.to;
    request_.group = static_cast<Group>(group_);
    // Read again at each attempt, so a folder corrected in the parameters counts without reopening
    // this window.
    request_.dataFolder = company().rutadatoscontab;
    const std::optional<Delivery> delivery = PROCESOCONSOLIDAR_NEW(request_);
    // A failed transfer shows its own message and skips the totals, but the result stays true
    // because the file was delivered.
    if (delivery && PASARCONSOLIDAR_SRC(request_)) tellOutcome(*delivery);
    return delivery.has_value();
}

}  // namespace

bool OPCIONESCONSOLIDAR_NEW() { return PostingWindow().run(); }

std::optional<Delivery> PROCESOCONSOLIDAR_NEW(const PostingRequest& request) {
    if (!ensureFolderGiven(request) || !ensureFolderAccepts(request)) return std::nullopt;
    // Noted before the run for comparison afterwards, as writing and reviewing may take long.
    const std::optional<FileState> former = stateOf(deliveredFile(request));
    if (former && !askToReplace(request)) return std::nullopt;
    try {
        PostingRun run(request);
        if (!writeWhileWaiting(run)) {
            message("El proceso fue cancelado. No se entregó ningún archivo.", Icon::info);
            return std::nullopt;
        }
        if (run.problemCount() && !askToDeliverAnyway(run)) return std::nullopt;
        // Asks again only about a file the user has not yet agreed to replace. Unchanged since the
        // first look, it needs no second question; new or altered, it does; gone, there is nothing
        // to lose.
        const std::optional<FileState> now = stateOf(deliveredFile(request));
        if (now && now != former && !askToReplace(request)) return std::nullopt;  // another station was faster
        const Wait wait("Un momento por favor generando el comprobante...");
        // Braces evaluate from left to right, so deliver() has finished before the totals are
        // read.
        return Delivery{run.deliver(), run.totals()};
    } catch (const qv::Error& error) {
        showError(error);
        return std::nullopt;
    }
}

bool PASARCONSOLIDAR_SRC(const PostingRequest& request) {
    if (!ensureFolderGiven(request)) return false;
    std::string answer;
    {
        // The inner block ends the wait window before a message is shown.
        const Wait wait("Un Momento por favor actualizando sistema de contabilidad....");
        answer = accountingProduct().transfer(request.dataFolder, voucherFileName(request.from));
    }
    if (answer == AccountingProduct::wrongData)
        message("Datos del Archivo de Consolidación errados. El proceso se cancelará.", Icon::error);
    else if (answer == AccountingProduct::missingFile)
        message("Archivo no Existe. El proceso se cancelará.", Icon::error);
    else
        return true;
    return false;
}

}  // namespace shop::posting
