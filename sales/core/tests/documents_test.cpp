/*
 * Saves, holds and copies sales documents and then reads the database back to see what each step
 * did to stock, reservations, debts, serials and source documents. The fixture's save() makes a
 * document of one line, and copyAndSave() makes one from a stored document with another quantity.
 * Where two tills compete, two drafts are filled from the same source or serial before either is
 * saved, so the conflict shows up at the second save. Products are made with a price and a stock,
 * and the totals expected include 16 % tax.
 */
#include "data/products/serial_ledger.h"
#include "data/tables/cajam.h"
#include "data/tables/detseriales.h"
#include "data/tables/hisprocli.h"
#include "data/tables/propro.h"
#include "data/tables/seriales.h"
#include "sales/core/copy.h"
#include "sales/core/line_checks.h"
#include "tests/support/shop.h"

using qv::Number;

namespace shop::sales {

namespace {

class Documents : public Shop {
  protected:
    // An unknown control gives a cleared record, so an empty control in the result shows that the
    // document was deleted.
    static CpdocuML header(const std::string& control) {
        CpdocuML cpd;
        cpd.control = control;
        qv::getOrClear(cpd);
        return cpd;
    }
    // Returns the rows of kits and of their parts alike.
    static std::vector<DetMovML> linesOf(const std::string& control) {
        DetMovML det;
        det.control = control;
        return rowsOf(det, DetMovML::keydet01, 1);
    }
    // Reads the customer anew at each call, so a test sees the figures as the last save left them.
    static ProCliML customer() {
        ProCliML pro;
        pro.tipreg = 1;
        pro.codigo = "C1";
        qv::getOrClear(pro);
        return pro;
    }
    /** A document of one line, paid in cash where it is paid. */
    static SavedSale save(SaleKind kind, const std::string& code, int quantity, SaleRules settled = rules()) {
        Draft draft(kind, settled);
        welcome(draft);
        draft.put(typed(draft, code, quantity));
        Payment payment(draft);
        return saveSale(draft);
    }
    /** Copies the document into a new one and saves that. */
    static SavedSale copyAndSave(const std::string& control, Source source, SaleKind kind, int quantity,
                                 SaleAnswers answers = {}) {
        Draft draft(kind, rules());
        copyDocument(draft, header(control), source, false);
        Line line = draft.lines().at(0);
        line.det.cantidad = quantity;
        // The copied total belongs to the old quantity and has to be worked out again before the
        // line goes back into the draft.
        totalLine(line.det);
        completeLine(line, stored(line.det.codpro.str()), "", draft.rules);
        draft.put(line);
        Payment payment(draft);
        return saveSale(draft, answers);
    }
};

}  // namespace

// Two units at 10.00 make 23.20 with tax for each kind. From a stock of 10, the invoice and the
// delivery note leave 8, the return leaves 12, and the quote and the order leave 10; only the
// order reserves the 2.
TEST_P(Documents, EachKindMovesWhatItsRuleSays) {
    const struct {
        SaleKind kind;
        const char *tiptran, *number, *stock, *reserved, *description;
        int documents;
        bool figures;
    } cases[] = {
        {SaleKind::invoice, "FAC", "000100", "8.000", "0.000", "Factura 000100", 2, true},
        {SaleKind::deliveryNote, "N/E", "000001", "8.000", "0.000", "N/E o remisión 000001", 1, false},
        {SaleKind::quote, "PRE", "000001", "10.000", "0.000", "Cotizaciones 000001", 1, false},
        {SaleKind::order, "PEDxCLI", "000001", "10.000", "2.000", "Pedido cliente 000001", 1, false},
        {SaleKind::returned, "DEVxFAC", "000001", "12.000", "0.000", "Devolución Factura 000001", 1, true},
    };
    for (const auto& c : cases) {
        // Each kind gets a product of its own, named after its tiptran, so that the stock figures
        // of one case do not run into the next.
        add(product(c.tiptran, 10, 10));
        const SavedSale sale = save(c.kind, c.tiptran, 2);
        ASSERT_TRUE(sale) << c.tiptran << sale.refused;
        const CpdocuML cpd = header(sale.control);
        EXPECT_EQ(cpd.tiptran, c.tiptran);
        EXPECT_EQ(cpd.numref, c.number);
        EXPECT_EQ(cpd.descrip1, c.description);
        EXPECT_EQ(cpd.montotot.text(), "23.20");
        EXPECT_EQ(stored(c.tiptran).existencia.text(), c.stock) << c.tiptran;
        EXPECT_EQ(stored(c.tiptran).canreservada.text(), c.reserved) << c.tiptran;
        EXPECT_EQ(documentsOf(sale.control).size(), static_cast<std::size_t>(c.documents)) << c.tiptran;
        const std::vector<DetMovML> lines = linesOf(sale.control);
        ASSERT_EQ(lines.size(), 1u);
        EXPECT_EQ(lines[0].tiptran, c.tiptran);
        EXPECT_EQ(lines[0].fecemiss, "20260310");
        // The return has "01" in codalrec and nothing in codalent; with the other four kinds it is
        // the other way round.
        EXPECT_FALSE(lines[0].procesado);
        EXPECT_EQ(lines[0].codalrec.str() + "/" + lines[0].codalent.str(),
                  c.kind == SaleKind::returned ? "01/" : "/01");
    }
    EXPECT_EQ(customer().montodeb.text(), "23.20");  // the invoice alone
    CajaM cam;
    cam.codcaja = "CAJA1";
    std::string register_;
    for (const CajaM& row : rowsOf(cam, CajaM::keycajm03, 1)) register_ += row.montocobrado.text() + " ";
    // The invoice brings 23.20 into the register and the return takes it out. Either order of the
    // two rows is accepted.
    EXPECT_TRUE(register_ == "23.20 -23.20 " || register_ == "-23.20 23.20 ") << register_;
    HisProCLi month;
    month.anioh = 2026;
    month.mesh = 3;
    month.tipreg = 1;
    month.codigo = "C1";
    ASSERT_TRUE(qv::get(month));
    EXPECT_EQ(month.contado.text(), "0.00");  // sold and given back
}

// One K consists of two A and one B, and B is sold by serial. The kit has no stock itself.
TEST_P(Documents, AKitIsSoldAsItsParts) {
    add(product("A", 3, 10));
    InventML b = product("B", 4, 10);
    b.usaserial = true;
    add(std::move(b));
    InventML whole = product("K", 20, 0);
    whole.procompuesto = true;
    add(std::move(whole));
    for (const auto& [part, quantity] : {std::pair("A", 2), std::pair("B", 1)}) {
        ProPro rpp;
        rpp.codpro = "K";
        rpp.codpropro = part;
        rpp.cantidad = quantity;
        qv::insert(rpp);
    }
    Seriales ser;
    ser.codigo = "01";
    ser.codpro = "B";
    ser.serial = "S-1";
    qv::insert(ser);

    Draft draft(SaleKind::invoice, rules());
    welcome(draft);
    Line line = typed(draft, "K", 1);
    ASSERT_EQ(line.parts.size(), 2u);
    draft.put(line);
    // The unit of B has no serial yet, which the kit's own line must pass on to the totals and the
    // save must refuse.
    EXPECT_EQ(draft.totals().missingSerials, 1);
    EXPECT_EQ(saveSale(draft).refused, serialsMissing);

    line.parts[1].serials = {"S-1"};
    line.parts[1].det.tipodet = plain;
    // Putting the same line again replaces it: only three rows are stored in the end.
    draft.put(line);
    // The price of the kit counts, 20.00 plus tax, not the 10.00 that its parts would add up to.
    EXPECT_EQ(draft.totals().total().text(), "23.20");
    Payment payment(draft);
    // The draft that was refused is used again, so a refusal has to leave it fit to be saved.
    const SavedSale sale = saveSale(draft);
    ASSERT_TRUE(sale) << sale.refused;
    EXPECT_TRUE(sale.notes.empty());
    // The kit and its two parts.
    EXPECT_EQ(linesOf(sale.control).size(), 3u);
    // A goes from 10 to 8 and B from 10 to 9, while K stays at 0 because only the parts leave the
    // stock.
    EXPECT_EQ(stored("A").existencia.text() + " " + stored("B").existencia.text() + " " + stored("K").existencia.text(),
              "8.000 9.000 0.000");
    // A sold serial moves: it is gone from the serials on hand and is found under the invoice with
    // that invoice's number.
    EXPECT_FALSE(qv::get(ser));
    DetSeriales des;
    des.control = sale.control;
    des.codpro = "B";
    des.serial = "S-1";
    ASSERT_TRUE(qv::get(des));
    EXPECT_EQ(des.numref, "000100");
}

TEST_P(Documents, DeletingAKitTakesItsPartsAlong) {
    add(product("A", 3, 10));
    InventML whole = product("K", 20, 0);
    whole.procompuesto = true;
    add(std::move(whole));
    ProPro rpp;
    rpp.codpro = "K";
    rpp.codpropro = "A";
    rpp.cantidad = 2;
    qv::insert(rpp);
    Draft draft(SaleKind::quote, rules());
    welcome(draft);
    Line line = typed(draft, "K", 1);
    // Gives the line a text row, so that the test can see it go as well.
    line.amp.desapliada = "con garantía";
    draft.put(line);
    const std::string control = draft.control();
    // The rows are there although nothing was saved: put() writes to the database at once, and
    // remove() has to delete there too.
    EXPECT_EQ(linesOf(control).size(), 2u);
    draft.remove(line.det.fechora.str());
    EXPECT_TRUE(linesOf(control).empty());
    Ampliada amp;
    amp.control = control;
    EXPECT_FALSE(qv::first(amp, Ampliada::keyamp01, 1));
}

TEST_P(Documents, OrdersAreConsumedAsTheCashierDecides) {
    add(product("P", 10, 50));
    const SavedSale order = save(SaleKind::order, "P", 10);
    ASSERT_TRUE(order) << order.refused;
    // No answer was given about orders, so the save stops with a question instead of deciding by
    // itself.
    const SavedSale asked = copyAndSave(order.control, Source::order, SaleKind::invoice, 4);
    EXPECT_FALSE(asked);
    EXPECT_EQ(asked.ask, SavedSale::aboutOrders);
    ASSERT_TRUE(copyAndSave(order.control, Source::order, SaleKind::invoice, 4, {SaleAnswers::Consume::keep}));
    // With "keep" the invoice is saved and the order still asks for all 10.
    EXPECT_EQ(linesOf(order.control)[0].cantidad.text(), "10.000");

    const SaleAnswers consume{SaleAnswers::Consume::consume};
    const SavedSale part = copyAndSave(order.control, Source::order, SaleKind::invoice, 4, consume);
    ASSERT_TRUE(part) << part.refused;
    // 10 ordered less 4 invoiced leaves 6, and the reservation falls along with it.
    EXPECT_EQ(linesOf(order.control)[0].cantidad.text(), "6.000");
    EXPECT_EQ(stored("P").canreservada.text(), "6.000");
    // The saved line no longer points to the order line it was copied from.
    EXPECT_TRUE(linesOf(part.control)[0].fhimportar.empty());
    // Invoices 8 where only 6 are left. The order is used up and deleted, and the reservation ends
    // at 0, not at -2.
    ASSERT_TRUE(copyAndSave(order.control, Source::order, SaleKind::invoice, 8, consume));
    EXPECT_TRUE(header(order.control).control.empty());
    EXPECT_EQ(stored("P").canreservada.text(), "0.000");
}

TEST_P(Documents, ADeliveryNoteStaysAndClosesWhenAllIsInvoiced) {
    add(product("P", 10, 50));
    const SavedSale note = save(SaleKind::deliveryNote, "P", 10);
    ASSERT_TRUE(note) << note.refused;
    // The delivery note itself takes the goods out, 50 less 10. The invoice made from it must not
    // take them again, so 40 is expected once more below.
    EXPECT_EQ(stored("P").existencia.text(), "40.000");
    const SavedSale part = copyAndSave(note.control, Source::deliveryNote, SaleKind::invoice, 4);
    ASSERT_TRUE(part) << part.refused << part.question;
    EXPECT_EQ(stored("P").existencia.text(), "40.000");
    // The note keeps its line and counts the 4 invoiced; it is not closed while 6 remain.
    EXPECT_EQ(linesOf(note.control)[0].cantidadfac.text(), "4.000");
    EXPECT_FALSE(header(note.control).devuelta);

    Draft aside(SaleKind::invoice, rules());
    copyDocument(aside, header(note.control), Source::deliveryNote, false);
    // An invoice copied from a delivery note cannot be put on hold.
    EXPECT_NE(holdSale(aside).refused, "");

    // Two tills take what is left; the second one hears of it.
    Draft first(SaleKind::invoice, rules()), second(SaleKind::invoice, rules());
    for (Draft* draft : {&first, &second}) {
        copyDocument(*draft, header(note.control), Source::deliveryNote, true);
        // A copy brings what is still to be invoiced, 10 less 4. Both tills see 6, since copying
        // takes nothing from the note.
        EXPECT_EQ(draft->lines().at(0).det.cantidad.text(), "6.000");
        Payment payment(*draft);
    }
    ASSERT_TRUE(saveSale(first));
    // 4 and 6 make up the whole 10, which closes the note.
    EXPECT_TRUE(header(note.control).devuelta);
    const SavedSale late = saveSale(second);
    EXPECT_FALSE(late);
    EXPECT_EQ(late.ask, SavedSale::aboutUsedUp);
    EXPECT_NE(late.question.find("N/E=000001"), std::string::npos);
    // The refused save leaves the line in the draft, so the cashier can still insist.
    EXPECT_EQ(second.lines().size(), 1u);
    SaleAnswers anyway;
    anyway.usedUp = true;
    EXPECT_TRUE(saveSale(second, anyway));
}

TEST_P(Documents, AHeldInvoiceIsTakenUpOnce) {
    add(product("P", 10, 50));
    Draft draft(SaleKind::invoice, rules());
    welcome(draft);
    draft.put(typed(draft, "P", 5));
    draft.obs.obs1 = "Pasa el lunes";
    const SavedSale held = holdSale(draft);
    ASSERT_TRUE(held) << held.refused;
    EXPECT_EQ(held.number, "000008");
    EXPECT_EQ(header(held.control).tiptran, "FACxESP");
    // Holding an invoice moves no stock and adds no debt; that waits for the sale.
    EXPECT_EQ(stored("P").existencia.text(), "50.000");
    EXPECT_EQ(customer().montodeb.text(), "0.00");

    Draft first(SaleKind::invoice, rules()), second(SaleKind::invoice, rules());
    for (Draft* again : {&first, &second}) {
        // Both drafts are filled while the held invoice exists. Customer and remarks have to come
        // along with the lines.
        copyDocument(*again, header(held.control), Source::held, false);
        EXPECT_EQ(again->cpd.codigo, "C1");
        EXPECT_EQ(again->obs.obs1, "Pasa el lunes");
        Payment payment(*again);
    }
    const SavedSale sale = saveSale(first);
    ASSERT_TRUE(sale) << sale.refused;
    // Five at 10.00 make 50.00, and 58.00 with tax.
    EXPECT_EQ(header(sale.control).montotot.text(), "58.00");
    // The first sale deletes the held invoice, which is why the second till is asked.
    EXPECT_TRUE(header(held.control).control.empty());
    EXPECT_EQ(saveSale(second).ask, SavedSale::aboutUsedUp);
}

TEST_P(Documents, TwoTillsSellASerialOnlyWhenTheCashierInsists) {
    InventML phone = product("TEL", 100, 2);
    phone.usaserial = true;
    add(std::move(phone));
    ASSERT_TRUE(putIntoStock({{"TEL", "01", "S1"}}).empty());
    Draft first(SaleKind::invoice, rules()), second(SaleKind::invoice, rules());
    for (Draft* draft : {&first, &second}) {
        welcome(*draft);
        Line line = typed(*draft, "TEL", 1);
        // A serial in a draft is not yet taken: both drafts can name S1, and only saving decides
        // who gets it.
        line.serials = {"S1"};
        draft->put(line);
        Payment payment(*draft);
    }
    ASSERT_TRUE(saveSale(first));
    const SavedSale late = saveSale(second);
    EXPECT_EQ(late.ask, SavedSale::aboutUsedUp);
    EXPECT_EQ(late.question, "La factura 000100 ya vendió el serial S1.|¿Desea guardar éste de todas formas?");
    // 2 less the one sold. The second save, which was stopped, must not have changed the stock.
    EXPECT_EQ(stored("TEL").existencia.text(), "1.000");
    SaleAnswers anyway;
    anyway.usedUp = true;
    // The sale goes through when the cashier insists, but leaves a note about it.
    EXPECT_EQ(saveSale(second, anyway).notes.size(), 1u);
}

// One K needs two B, each with a serial. The note is invoiced first, and then the invoice is
// copied, to compare a source that still has the goods at hand with one whose serials are sold.
TEST_P(Documents, CopiesBringPartsTextsAndSerialsThatAreOnHand) {
    InventML part = product("B", 4, 10);
    part.usaserial = true;
    add(std::move(part));
    InventML whole = product("K", 20, 0);
    whole.procompuesto = true;
    add(std::move(whole));
    ProPro rpp;
    rpp.codpro = "K";
    rpp.codpropro = "B";
    rpp.cantidad = 2;
    qv::insert(rpp);
    for (const char* serial : {"S1", "S2"}) {
        Seriales ser;
        ser.codigo = "01";
        ser.codpro = "B";
        ser.serial = serial;
        qv::insert(ser);
    }
    Draft draft(SaleKind::deliveryNote, rules());
    welcome(draft);
    Line line = typed(draft, "K", 1);
    line.parts[0].serials = {"S1", "S2"};
    line.parts[0].det.tipodet = plain;
    line.amp.desapliada = "de regalo";
    draft.put(line);
    Payment(draft).reset();
    const SavedSale note = saveSale(draft);
    ASSERT_TRUE(note) << note.refused;
    EXPECT_EQ(stored("B").existencia.text(), "8.000");

    Draft invoice(SaleKind::invoice, rules());
    copyDocument(invoice, header(note.control), Source::deliveryNote, true);
    ASSERT_EQ(invoice.lines().size(), 1u);
    EXPECT_EQ(invoice.lines()[0].amp.desapliada, "de regalo");
    // The serials went out with the note, yet its copy must bring both, so that none is missing on
    // the invoice.
    EXPECT_EQ(invoice.lines()[0].parts.at(0).serials.size(), 2u);
    EXPECT_EQ(invoice.totals().missingSerials, 0);
    Payment payment(invoice);
    const SavedSale sale = saveSale(invoice);
    ASSERT_TRUE(sale) << sale.refused << sale.question;
    EXPECT_TRUE(sale.notes.empty());
    // Still 8, as after the note: the goods left the stock only once.
    EXPECT_EQ(stored("B").existencia.text(), "8.000");
    EXPECT_TRUE(header(note.control).devuelta);

    // Copied from the invoice the serials are gone, and the invoice stays whole.
    Draft again(SaleKind::invoice, rules());
    const Copied copied = copyDocument(again, header(sale.control), Source::invoice, false);
    EXPECT_EQ(copied.messages.size(), 2u);
    // Both serials of the part are lacking, but the count is 1: it goes by lines, not by units.
    EXPECT_EQ(again.totals().missingSerials, 1);
    // Without this link the save has no source line to consume.
    EXPECT_TRUE(again.lines()[0].parts.at(0).det.fhimportar.empty());
}

// The price rises from 10 to 15 after two units were quoted, so a copy costs 20.00 at the quoted
// price and 30.00 at today's, before tax.
TEST_P(Documents, CopiesTakeTodaysPricesWhenWished) {
    add(product("P", 10, 50));
    const SavedSale quote = save(SaleKind::quote, "P", 2);
    InventML inv = stored("P");
    inv.precio1 = 15;
    qv::update(inv);
    for (const bool todays : {false, true}) {
        Draft draft(SaleKind::invoice, rules());
        copyDocument(draft, header(quote.control), Source::quote, todays);
        EXPECT_EQ(draft.totals().gross.text(), todays ? "30.00" : "20.00");
        // The new draft records the kind and number of its source.
        EXPECT_EQ(draft.nrosne, "PRE=000001");
        draft.discard();
    }
    // Neither copy was saved, so the quote keeps its line.
    EXPECT_EQ(linesOf(quote.control).size(), 1u);
}

ON_BOTH_DATABASES(Documents);

}  // namespace shop::sales
