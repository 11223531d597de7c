/*
 * Lets the user pick a print format, or the printer, copies and paper for one kind of document.
 * chooseFormat only returns a name for the caller to store, while choosePrinter writes to the
 * station's settings in `dct`, through the member pointers in `kind`. Copies and paper are kept
 * there as text, so they are turned into numbers for editing and back.
 */
#include "mainprog/configuration/print_choosers.h"

#include <algorithm>

#include "data/company/format_files.h"
#include "reports/administrator.h"
#include "runtime/host/files.h"
#include "runtime/print/preview/printer_choices.h"
#include "runtime/windows/field_rules.h"

using namespace ui;

namespace shop::mainprog {

namespace {

struct Paper {
    const char* name;
    int number;  // as the station stores it
};
constexpr Paper papers[] = {{"Letter", 1}, {"Legal", 5}, {"A3", 8}, {"A4", 9}, {"A5", 11}};

// 9 gives "A4"; a number that is not in the table, such as 13, gives "Papel 13".
std::string paperName(int number) {
    const auto found = std::ranges::find(papers, number, &Paper::number);
    return found == std::end(papers) ? "Papel " + std::to_string(number) : found->name;
}

std::vector<Choice> paperChoices(int present) {
    std::vector<Choice> choices{{"El que tenga la impresora", 0}};
    for (const Paper& paper : papers) choices.push_back({paper.name, paper.number});
    // A stored size that the table lacks joins the choices, so the window can show it and
    // accepting leaves it as it was.
    if (present && !std::ranges::count(papers, present, &Paper::number))
        choices.push_back({paperName(present), present});
    return choices;
}

std::int32_t numberIn(PrintedKind::Text setting) {
    return static_cast<std::int32_t>(qv::Number::of(qv::clip(((*dct).*setting).str())).whole());
}

struct FormatRow {
    qv::Text<80> title, name;
    qv::Text<12> origin;
    std::string file;
};

std::vector<FormatRow> formatRows() {
    std::vector<reports::FormatFile> files = reports::formatFiles();
    // Stable, so the shop's formats and the shipped ones each keep the order of formatFiles.
    std::ranges::stable_partition(files, &reports::FormatFile::own);
    std::vector<FormatRow> rows;
    for (const reports::FormatFile& file : files)
        rows.push_back({file.title, file.name, file.own ? "La empresa" : "El programa", host::fromPath(file.file)});
    return rows;
}

}  // namespace

std::string chooseFormat() {
    FormatRow row;
    std::vector<FormatRow> rows = formatRows();
    std::string chosen, typed;
    Window w("Elegir formato");
    Control& locator = w.entry("&Buscar:", typed, "s40");
    List& list = w.list(row, rows);
    list.column("Formato", row.title).width(40);
    list.column("Archivo", row.name).width(30);
    list.column("Viene de", row.origin);
    list.rows(11).locate(typed);
    locator.on(key::Enter, [&] { w.focus(list); }).on(key::Down, [&] { w.focus(list); });
    w.command("&Otro archivo", [&] {
         std::string file = host::fromPath(shopFormats());
         if (!chooseFile(file, "Elegir formato")) return;
         chosen = file;
         w.close(true);
     }).icon("folder-open");
    Control& take = w.save("&Elegir", [&] { chosen = row.file; }).enableIf([&] { return list.any(); });
    w.cancel("&Cancelar");
    // Accepting a row goes through "Elegir", whose handler copies the row's file into `chosen`.
    list.accepted([&] { w.post(take); });
    w.focus(list);
    return w.run() ? storedFormatName(chosen) : "";
}

bool choosePrinter(const PrintedKind& kind) {
    Dct& station = *dct;
    // The window edits copies of the settings, which are written back only after it was accepted.
    // A stored number of copies below 1 starts as 1, so that it passes the check below.
    std::string printer(qv::clip((station.*kind.printer).str()));
    std::int32_t copies = std::max(numberIn(kind.copies), 1), paper = numberIn(kind.paper);
    const auto chosen = [&] { return !printer.empty(); };

    Window w("Impresora del documento");
    w.drop("&Impresora:", printer, print::printerChoices("Ninguna: la usual de la estación", printer)).size(320);
    validate(w.entry("C&opias:", copies, "n_2").enableIf(chosen),
             [&] { return copies >= 1 && copies <= 99 ? qv::Verdict() : "Indique de 1 a 99 copias."; });
    w.drop("&Papel:", paper, paperChoices(paper)).enableIf(chosen);
    w.ok();
    w.cancel("&Cancelar");
    if (!w.run()) return false;

    station.*kind.printer = printer;
    station.*kind.copies = std::to_string(copies);
    station.*kind.paper = std::to_string(paper);
    // Must come last: without a printer, copies "1" and paper "0" may just have been written, and
    // followPrinter empties both.
    followPrinter(kind);
    return true;
}

void followPrinter(const PrintedKind& kind) {
    Dct& station = *dct;
    station.*kind.port = station.*kind.printer;
    if ((station.*kind.printer).empty()) station.*kind.copies = station.*kind.paper = "";
}

std::string copiesAndPaper(const PrintedKind& kind) {
    const int copies = numberIn(kind.copies), paper = numberIn(kind.paper);
    // One copy and paper 0 go unmentioned: 1 and 9 give "A4", 3 and 0 give "3 copias".
    std::string text = copies > 1 ? std::to_string(copies) + " copias" : "";
    if (paper) text += (text.empty() ? "" : " · ") + paperName(paper);
    return text;
}

}  // namespace shop::mainprog
