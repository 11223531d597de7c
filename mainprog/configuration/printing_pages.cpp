#include "mainprog/configuration/printing_pages.h"

#include <algorithm>
#include <chrono>
#include <filesystem>
#include <utility>

#include "data/company/format_files.h"
#include "mainprog/configuration/print_choosers.h"
#include "runtime/host/files.h"
#include "runtime/host/printers.h"
#include "runtime/windows/field_rules.h"

using namespace ui;

namespace shop::mainprog {

namespace {

constexpr int formatWidth = 250, printerWidth = 220;

/** The names of the tax regimes that the company has, whose invoices all print with the second format. */
std::string regimeNames() {
    std::string names;
    for (const auto& name : {dct->nomregimen1, dct->nomregimen2})
        if (!name.empty()) names += (names.empty() ? "" : ",\n") + withoutMnemonic(qv::clip(name.str()));
    return names;
}

std::string captionOf(const PrintedKind& kind) {
    if (kind.format == &Dct::factura2 && !regimeNames().empty()) return regimeNames() + ":";
    if (kind.format == &Dct::formatoretimp)
        return kind.label + (" " + withoutMnemonic(qv::clip(glo->idimpuesto.str())) + ":");
    return kind.label;
}

bool isOffered(const PrintedKind& kind) {
    if (kind.format == &Dct::factura2) return dct->facxregimen;
    return kind.format != &Dct::nefac || dct->usane;
}

std::vector<const PrintedKind*> kindsOn(PrintedKind::Tab tab) {
    std::vector<const PrintedKind*> kinds;
    for (const PrintedKind& kind : printedKinds())
        if (kind.place.tab == tab) kinds.push_back(&kind);
    std::ranges::sort(kinds, {}, [](const PrintedKind* kind) { return kind->place.row; });
    return kinds;
}

using PrinterList = std::shared_future<std::vector<std::string>>;

bool hasCome(const PrinterList& list) { return list.wait_for(std::chrono::seconds(0)) == std::future_status::ready; }

/**
 * Asks the system for its printers in the background. The last owner of a future waits for it, so one copy is kept here:
 * the window then closes at once, however slow the printing system is.
 */
PrinterList askForPrinters() {
    static PrinterList latest;
    if (!latest.valid() || hasCome(latest)) latest = std::async(std::launch::async, host::printers);
    return latest;
}

}  // namespace

PrintingPages::PrintingPages(SettingsWindow& w) : w_(w), systemPrinters_(askForPrinters()) {
    if (!dct->facxregimen) dct->factura2 = dct->impfactura2 = "";
    w.timer(500, [] {});  // shows the missing printers once the system has answered, also while no key is pressed
    addPage(PrintedKind::sales, "&Ventas", "Formatos de Venta");
    w.group();
    w.number("Cantidad de copias:", glo->copias, "n02", 99);
    w.check("¿Usa nota entrega con factura?", dct->usane).beside();
    addPage(PrintedKind::purchases, "C&ompras", "Formatos de Compra");
    addPage(PrintedKind::inventory, "&Inventario", "Formatos Inventario");
    addPage(PrintedKind::accounts, "Venta C&xC- Compras CxP", "Formatos");
    addPage(PrintedKind::banks, "&Bancos y Caja", "Impresoras:");
    w.group("Caja");
    addFormat("Reporte de cierre diario:", dct->rptcierrediario);
}

void PrintingPages::addPage(PrintedKind::Tab tab, const char* caption, const char* title) {
    w_.tab(caption);
    w_.group(title);
    w_.note(
        tab == PrintedKind::banks
            ? "Sin impresora se usa la usual de la estación. F2 la elige."
            : "Sin formato se usa el que viene con el programa; sin impresora, la usual de la estación. F2 los elige.");
    for (const PrintedKind* kind : kindsOn(tab)) addKind(*kind);
}

void PrintingPages::addKind(const PrintedKind& kind) {
    const auto offered = [&kind] { return isOffered(kind); };
    const bool hasFormat = kind.formatKey != nullptr;
    if (hasFormat) addFormat(captionOf(kind), (*dct).*kind.format).showIf(offered);

    const std::string caption = kind.printerLabel ? kind.printerLabel : hasFormat ? "Impresora:" : kind.label;
    Control& printer = w_.entry(caption, (*dct).*kind.printer).size(printerWidth).showIf(offered);
    if (hasFormat) printer.beside();
    printer.tip("F2 elige impresora, copias y papel").pick([&kind] { return choosePrinter(kind); });
    printer.accepted([this, &kind] {
        if (!w_.accepting()) followPrinter(kind);
    });

    // What stands at the end of a row takes its room from the fields of all rows, so it is there only with something to say.
    const auto missing = [this, &kind] { return isMissing(kind); };
    const auto detail = [&kind] { return ((*dct).*kind.printer).empty() ? "" : copiesAndPaper(kind); };
    w_.text("No disponible").beside().tone(Tone::warning).showIf([=] { return offered() && missing(); });
    w_.text("").beside().tone(Tone::muted).captionFrom(detail).showIf([=] {
        return offered() && !missing() && !detail().empty();
    });
}

Control& PrintingPages::addFormat(Label caption, qv::Variable setting) {
    Format& format = formats_.emplace_back(Format{setting, setting.read().asText()});
    Control& entry =
        w_.entry(caption, format.typed).size(formatWidth).tip("Vacío: el formato que viene con el programa");
    entry.pick([&format] {
        const std::string chosen = chooseFormat();
        if (!chosen.empty()) format.typed = chosen;
        return !chosen.empty();
    });
    return validate(entry, [&format]() -> qv::Verdict {
        const std::string typed(qv::clip(format.typed));
        if (std::cmp_less_equal(qv::length(typed), format.setting.width)) return checkNewFormat(format, typed);
        return "La ruta del formato tiene más de " + std::to_string(format.setting.width) +
               " caracteres.|Copie el archivo a la carpeta de formatos de la empresa e indique solo su nombre.";
    });
}

/** A format that is already set may stay, as its folder can be out of reach now. */
qv::Verdict PrintingPages::checkNewFormat(const Format& format, const std::string& typed) {
    std::error_code ignored;
    if (typed.empty() || typed == qv::clip(format.setting.read().asText())) return {};
    if (std::filesystem::exists(host::toPath(formatFile(typed)), ignored)) return {};
    return "No se encuentra el formato de impresión «" + typed + "».|F2 muestra los que hay.";
}

bool PrintingPages::isMissing(const PrintedKind& kind) {
    const std::string_view printer = qv::clip(((*dct).*kind.printer).str());
    if (printer.empty() || !hasCome(systemPrinters_)) return false;
    return !std::ranges::count(systemPrinters_.get(), printer);
}

void PrintingPages::takeFormats() const {
    for (const Format& format : formats_) format.setting.write(format.typed);
}

}  // namespace shop::mainprog
