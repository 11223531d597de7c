/*
 * Brings back one can of paint from a stored customer invoice through the return window, and
 * throws unless the total is right and the document was saved.
 */
#include <stdexcept>

#include "data/documents/kinds.h"
#include "data/tables/cpdocuml.h"
#include "mainprog/frame.h"
#include "runtime/store/view.h"
#include "runtime/testing/scripted_user.h"
#include "tests/tour/tour.h"

using namespace ui;
using namespace shop;

void returnTour(Album& album) {
    CpdocuML invoice;
    qv::View invoices(invoice, CpdocuML::keycpd12);
    if (!invoices.only(invoice.tipreg, docSide::customer).only(invoice.tiptran, docKind::invoice).next())
        throw std::runtime_error("No hay una factura que devolver.");
    play(mainprog::Main_Velmondo, [&](User& u) {
        u.press(key::Ctrl + key::F5);
        u.type(invoice.numref + "\nMD\n\n1\n");  // the invoice, the reason, the warehouse, one can of paint
        u.shot(album.next("devolucion"));
        u.press(key::Esc);
        // One can at 28 plus 7% tax is 28 * 1.07 = 29.96; another price, rate or discount in the
        // first sale changes this.
        if (u.value("Total devolución:") != "29.96") throw std::runtime_error("La devolución no da lo que se pagó.");
        u.type("20\t");
        u.shot(album.next("devolucion-total"));
        u.type("0\n");  // no copies of the advance's receipt
        // A saved return leaves the window without lines, so lines that remain mean that it was
        // not taken.
        if (u.rows() != 0) throw std::runtime_error("No se guardó la devolución. " + u.message());
        u.press(key::Esc);
        u.press(key::F10);
    });
}
