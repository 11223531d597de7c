/*
 * Shows the sales book as a preview in the program's windows and writes it as a spreadsheet file.
 * Customers are classified first, because the book is read straight afterwards. That reading also
 * steers the clicks: it must have rows, and its message about what it left out decides whether a
 * warning has to be answered on the way to the preview.
 */
#include <stdexcept>

#include "data/company/session.h"
#include "data/company/tax_rates.h"
#include "data/menu/registry.h"
#include "data/tables/procliml.h"
#include "mainprog/frame.h"
#include "reports/books/sales_book.h"
#include "reports/books/spreadsheets.h"
#include "runtime/store/records.h"
#include "runtime/store/view.h"
#include "runtime/testing/scripted_user.h"
#include "tests/tour/tour.h"

using namespace ui;
using namespace shop;
using namespace shop::reports;

namespace {

/** The book goes by the kind that a customer has today. */
void classifyCustomers() {
    ProCliML pro;
    qv::View customers(pro);
    // `pro` is the record that the view fills at each step, so the update writes the customer just
    // read.
    for (customers.only(pro.tipreg, 1); customers.next();) {
        pro.tipocli = pro.rif.empty() ? "Consumidor Final" : "Contribuyente";
        qv::update(pro);
    }
}

void previewSalesBook(User& u, Album& album, bool leavesOut) {
    u.click("Reportes");
    u.click("Ventas - CxC - Libros");
    u.click("Libro de ventas");
    u.other("Libro de ventas");
    u.click("Aceptar");  // of the output window, which proposes the preview
    u.other("Fechas del libro de ventas");
    u.shot(album.next("libro-fechas"));
    u.click("Aceptar");
    // The warning is expected just when the book has left something out; otherwise the preview
    // follows directly.
    if (leavesOut) {
        u.other("Mensaje de Advertencia");
        u.answer("Aceptar");
    }
    u.other("Libro de ventas");
    u.shot(album.next("libro-ventas"));
    u.press(key::Esc);
    u.other("Menu Velmondo");
}

}  // namespace

void showTaxBooks(Album& album) {
    classifyCustomers();
    const DateRange period{glo->fecprodes, glo->fecprohas};
    const SalesBook book = readSalesBook(period, vatRates()).value();
    if (book.rows.empty()) throw std::runtime_error("El libro de ventas está vacío. " + book.leftOutMessage());
    play(mainprog::Main_Velmondo, [&](User& u) {
        previewSalesBook(u, album, !book.leftOutMessage().empty());
        u.press(key::F10);
    });
    play([] { runAllowed("Excel_Libro_Ventas_Win"); },
         [&](User& u) {
             u.shot(album.next("hoja-fechas"));
             u.click("Cancelar");  // "Aceptar" would start the spreadsheet program of this desktop
         });
    // The file is written without the window that was cancelled above, so the export is tried all
    // the same.
    if (!writeSpreadsheet(Spreadsheet::salesBook, period, spreadsheetFolder()))
        throw std::runtime_error("No se escribió la hoja de cálculo.");
}
