/*
 * Checks what happens to a sale document when its lines are carried into another one: prices,
 * discounts, taxes, serials, kits, commissions, patient, vehicle and stock. The usual path is to
 * add products and customers, fill a Draft, save or hold it, read its header back from the
 * database, and hand that header to copyDocument with the kind of source it is. The second draft
 * is then inspected or saved, and stored rows are compared with sums worked out by hand. Rights
 * and the database connection are shared state reached through dct and stores.business, so a test
 * that changes them puts them back. Where a source is altered between copying and saving, that
 * order is the point of the test.
 */
#include <tuple>

#include "data/company/session.h"
#include "data/documents/kinds.h"
#include "data/documents/line_store.h"
#include "data/products/codes.h"
#include "data/products/serial_ledger.h"
#include "data/tables/cajam.h"
#include "data/tables/clientesampliada.h"
#include "data/tables/detseriales.h"
#include "data/tables/hcmdiagnosticos.h"
#include "data/tables/hispro.h"
#include "data/tables/hisresumen.h"
#include "data/tables/propro.h"
#include "data/tables/serbaremosc.h"
#include "data/tables/seriales.h"
#include "data/tables/servidores.h"
#include "sales/core/copy.h"
#include "sales/core/goods_return.h"
#include "sales/core/line_checks.h"
#include "sales/core/return_effects.h"
#include "sales/core/sale_start.h"
#include "sales/core/vat.h"
#include "tests/support/flaky.h"
#include "tests/support/interrupted.h"
#include "tests/support/shop.h"

using qv::Number;

namespace shop::sales {

namespace {

// Fixture with the steps the tests share. The helpers that return a value use EXPECT and not
// ASSERT, because the fatal form can return only from a void function; a failed helper therefore
// reports and carries on.
class Copies : public Shop {
  protected:
    // Assigns through a reference to the SaleSwitches base, so only that part of the rules is
    // replaced by the counter's switches. Whatever SaleRules declares itself, such as rates and
    // limits set by rules(), stays as it was.
    static SaleRules at(SaleVariant counter) {
        SaleRules settled = rules();
        static_cast<SaleSwitches&>(settled) = switchesOf(counter);
        return settled;
    }
    // For sales that must go through without a question: the discount is entered as if typed, the
    // draft is saved, and any refusal, question or note fails the test. A test that expects one of
    // these calls saveSale itself. The header returned is read back from the database, so later
    // checks see stored figures and not those of the draft.
    static CpdocuML save(Draft& draft, const char* discount = "0") {
        Payment payment(draft, true);
        payment.montodes = discount;
        EXPECT_EQ(payment.discountTyped().why(), "");
        const SavedSale sale = saveSale(draft);
        EXPECT_TRUE(sale) << sale.refused << sale.question;
        EXPECT_EQ(sale.notes, std::vector<std::string>());
        return headerOf(sale.control);
    }
    // Gives an empty header when no row has this control number. Tests use that to prove that a
    // source has been deleted, by checking that control is empty.
    static CpdocuML headerOf(const std::string& control) {
        CpdocuML cpd;
        cpd.control = control;
        qv::getOrClear(cpd);
        return cpd;
    }
    /** NAILS are cheaper from 10 pieces on, and a VISIT costs 45.00 in the list SEGUROS. */
    void addScaledAndInsured() {
        qv::createTable(*stores.business, SERBaremosC::description());
        InventML nails = product("NAILS", 20, 500), visit = product("VISIT", 60, 0);
        nails.pvpporescala = true;
        // Pieces 1 to 9 go at the first price and 10 to 99 at the second. A quantity of 100 lies
        // outside both ranges, which a later test uses.
        nails.descala1 = 1, nails.hescala1 = 9, nails.descala2 = 10, nails.hescala2 = 99;
        visit.tipinv = 1;
        add(std::move(nails));
        add(std::move(visit));
        SERBaremosC barc;
        barc.nombrebaremo = "SEGUROS", barc.codpro = "VISIT", barc.precio1 = 45;
        qv::insert(barc);
    }
    // Stands for a user who changes the quantity of the first line of a copy. The line is a
    // working copy, so nothing reaches the draft until put; totals come before taxes because
    // taxLine works from the line's total.
    static void keep(Draft& draft, int quantity) {
        Line line = draft.lines().at(0);
        line.det.cantidad = quantity;
        // The minimum keeps resize from growing the list, which would add empty serials. Two
        // serials and a quantity of 1 leave one; a line without serials stays without.
        line.serials.resize(std::min<std::size_t>(line.serials.size(), static_cast<std::size_t>(quantity)));
        totalLine(line.det);
        taxLine(line.det);
        // Components have quantities of their own and would otherwise still belong to the old
        // number of kits. With two A in each K, keeping 2 kits must give 4 A.
        if (!line.parts.empty()) draft.buildParts(line, quantity);
        draft.put(line);
    }
    // Only fills the record. The caller stores it with add or insert, or uses it as a key for
    // qv::get to load the stored row.
    static ProCliML customer(const std::string& code, const char* kind) {
        ProCliML pro;
        pro.tipreg = docSide::customer, pro.codigo = code, pro.nombre = code, pro.tipocli = kind;
        return pro;
    }
    // K has no stock of its own and consists of two A, so selling kits shows in the stock and the
    // cost of A. A is sold at 3.00 and costs 1.50.
    static void addKit() {
        add(product("A", 3, 100));
        InventML whole = product("K", 20, 0);
        whole.procompuesto = true;
        add(std::move(whole));
        ProPro rpp;
        rpp.codpro = "K", rpp.codpropro = "A", rpp.cantidad = 2;
        add(std::move(rpp));
    }
    /** Two phones of 100.00, sold with their serials. */
    static CpdocuML sellPhones(const char* discount) {
        // The invoice comes to 232.00 without a discount: 200.00 and 16 % tax. With 10% it is
        // 180.00 and 28.80, or 208.80.
        InventML phone = product("TEL", 100, 2);
        phone.usaserial = true;
        add(std::move(phone));
        Draft sale(SaleKind::invoice, rules());
        welcome(sale);
        Line line = typed(sale, "TEL", 2);
        line.serials = {"S1", "S2"};
        // The serials are put on hand in warehouse 01 before the sale is saved, so that the sale
        // has something to take out.
        for (const std::string& serial : line.serials) {
            Seriales ser;
            ser.codigo = "01", ser.codpro = "TEL", ser.serial = serial;
            add(std::move(ser));
        }
        sale.put(line);
        return save(sale, discount);
    }
};
// TEST_P bodies run only for a suite that has been instantiated.
ON_BOTH_DATABASES(Copies);

}  // namespace

// The return is copied while the invoice is still open, and the goods are marked as returned
// afterwards. Saving must therefore look at the stored source again and not rely on what was true
// when it was copied.
TEST_P(Copies, GoodsThatCameBackWithTheirInvoiceMeanwhileAreNotPaidOutAgainUnseen) {
    add(product("P1", 10, 5));
    Draft sale(SaleKind::invoice, rules()), copied(SaleKind::returned, rules());
    welcome(sale);
    sale.put(typed(sale, "P1", 1));
    const CpdocuML invoice = save(sale);
    copyDocument(copied, invoice, Source::invoice, false);
    // The row is changed directly in the database, behind the back of the copied draft. One piece
    // was sold and one is now returned, so nothing is left.
    DetMovML sold = lineStore::read(invoice.control.str()).at(0).det;
    sold.cantidaddev = 1;  // another station returned it
    qv::update(sold);
    const SavedSale asked = saveSale(copied);
    EXPECT_EQ(asked.ask, SavedSale::aboutUsedUp);
    EXPECT_EQ(asked.question,
              "El producto P1 del documento de origen FAC=000100 ya se devolvió.|¿Desea guardar éste de todas formas?");
    // The question is no refusal: the same draft is saved once the answer comes along with it.
    SaleAnswers anyway;
    anyway.usedUp = true;
    EXPECT_TRUE(saveSale(copied, anyway));
}

// Follows two serials through sale, return, delivery and a new invoice. Which of them a copy
// brings depends on where they are at that moment and on the kind of document that receives them.
TEST_P(Copies, SoldSerialsComeBackButAreNotDeliveredAgain) {
    const CpdocuML invoice = sellPhones("0");
    Draft note(SaleKind::deliveryNote, rules()), back(SaleKind::returned, rules());
    copyDocument(note, invoice, Source::invoice, false);
    // Lines are counted here, not pieces: the single line lacks both serials and gives 1. They are
    // sold, so a delivery note cannot hand them out, while the return below may bring them.
    EXPECT_EQ(note.totals().missingSerials, 1);
    copyDocument(back, invoice, Source::invoice, false);
    // A return made by copying is not tied to the invoice it was copied from. That is why the
    // quantity returned on the invoice's own line is still zero afterwards.
    EXPECT_EQ(save(back).coddev, "SINFACTURA");
    EXPECT_EQ(lineStore::read(invoice.control.str()).at(0).det.cantidaddev.text(), "0.000") << "it was only copied";

    // The note is started afresh and copied again because the saved return has put both phones
    // back on hand. Now their serials can be delivered.
    note.begin();
    copyDocument(note, invoice, Source::invoice, false);
    Draft again(SaleKind::invoice, rules());
    const CpdocuML delivered = save(note);
    copyDocument(again, delivered, Source::deliveryNote, false);
    EXPECT_EQ(again.lines().at(0).serials.size(), 2u) << "their first invoice is older than the note";

    again.begin();
    // S2 goes back into stock without any document that names the note. The next copy has to find
    // this out from the serial itself and brings S1 alone.
    EXPECT_TRUE(putIntoStock({{"TEL", "02", "S2"}}).empty());
    copyDocument(again, delivered, Source::deliveryNote, false);
    EXPECT_EQ(again.lines().at(0).serials, std::vector<std::string>{"S1"})
        << "the customer no longer has the other one";
}

// Five kits leave in one delivery note and are invoiced in two steps, 2 and then 3. Quantities
// left over must be counted for the components as well as for the kit.
TEST_P(Copies, KitsOfADeliveryNoteAreInvoicedLittleByLittle) {
    addKit();
    Draft draft(SaleKind::deliveryNote, rules());
    welcome(draft);
    draft.put(typed(draft, "K", 5));
    const CpdocuML note = save(draft);
    Draft some(SaleKind::invoice, rules()), rest(SaleKind::invoice, rules());
    copyDocument(some, note, Source::deliveryNote, false);
    keep(some, 2);
    // Two kits are four A at a cost of 1.50 each, hence 6.00.
    EXPECT_EQ(save(some).montocos.text(), "6.00") << "four components";
    copyDocument(rest, note, Source::deliveryNote, false);
    // Three of the five kits are left, so the component line asks for 6.
    EXPECT_EQ(rest.lines().at(0).parts.at(0).det.cantidad.text(), "6.000");
    save(rest);
    EXPECT_TRUE(headerOf(note.control).devuelta);
    // The note took 10 A from 100. Neither invoice may take them out a second time.
    EXPECT_EQ(stored("A").existencia.text(), "90.000");

    // The rules of the returns window accept no kits, so a document that has nothing else brings
    // no lines at all.
    Draft back(SaleKind::returned, at(SaleVariant::returns));
    EXPECT_EQ(copyDocument(back, note, Source::invoice, false).lines, 0) << "kits are refused there";
}

// A quote of two lines is split: the first goes into a held sale, the second stays behind, and
// both are joined again in one invoice. Each step must take from the source just what it carries
// away.
TEST_P(Copies, HoldingTakesOnlyItsPartOfAQuoteAndKeepsTheAmounts) {
    add(product("P", 333, 50));
    add(product("FREE", 0, 50));
    SaleRules deleting = rules();
    // With this setting a quote loses the lines that are taken from it, and its header goes with
    // the last one.
    deleting.quotes = 1;
    Draft draft(SaleKind::quote, rules()), sale(SaleKind::invoice, deleting);
    welcome(draft);
    // The discount has to travel as an amount. Worked out again from the rounded percentage,
    // 333.00 less 9.99 would be 323.01 and not the 323.00 expected below.
    draft.put(typed(draft, "P", 1, "10"));  // 3.00 % of it would be 9.99
    Line free = typed(draft, "FREE", 1);
    free.det.tipodet = withoutPrice;
    draft.put(free);
    const CpdocuML quote = save(draft);

    copyDocument(sale, quote, Source::quote, false);
    EXPECT_EQ(sale.totals().gross.text(), "323.00");
    EXPECT_EQ(sale.totals().missingPrices, 1);
    // The line without a price is dropped before holding, so the held sale takes one line and the
    // quote must keep the other.
    sale.remove(sale.lines().at(1).det.fechora.str());
    const SavedSale held = holdSale(sale);
    EXPECT_EQ(lineStore::read(quote.control.str()).size(), 1u);

    copyDocument(sale, headerOf(held.control), Source::held, false);
    EXPECT_EQ(sale.cpd.nombre, sale.pro.nombre) << "the windows show it";
    // This copy comes after that of the held sale and adds to it, so the remaining line of the
    // quote stands at index 1.
    copyDocument(sale, quote, Source::quote, true);
    Line given = sale.lines().at(1);
    // The line stops waiting for a price and is sold at zero; the gross sum stays that of the
    // first line.
    given.det.tipodet = plain;
    sale.put(given);
    EXPECT_EQ(save(sale).montobru.text(), "323.00");
    // All lines of both sources are now sold, and neither header may be left over.
    EXPECT_TRUE(headerOf(quote.control).control.empty() && headerOf(held.control).control.empty());
}

// The customer is renamed after the source was written. The copy must show the name from the
// customer's record, not the one stored in the source, whichever kind of source it is.
TEST_P(Copies, ACopyGoesByTheCustomersPresentName) {
    add(product("P", 10, 50));
    for (const auto& [document, kind] : {std::pair(SaleKind::quote, Source::quote),
                                         {SaleKind::order, Source::order},
                                         {SaleKind::invoice, Source::held},
                                         {SaleKind::deliveryNote, Source::deliveryNote}}) {
        Draft source(document, rules()), sale(SaleKind::invoice, rules());
        welcome(source);
        source.put(typed(source, "P", 1));
        const std::string control = kind == Source::held ? holdSale(source).control : save(source).control.str();
        ProCliML customer;
        customer.tipreg = docSide::customer;
        customer.codigo = headerOf(control).codigo;
        ASSERT_TRUE(qv::get(customer));
        // The number of the kind makes the name different in each round, so a name left from the
        // round before cannot pass the check.
        customer.nombre = "Ana " + std::to_string(static_cast<int>(kind));
        qv::update(customer);
        copyDocument(sale, headerOf(control), kind, false);
        EXPECT_EQ(sale.cpd.nombre, customer.nombre);
    }
}

// A delivery note can mix priced lines with lines at zero. The invoice keeps the prices that the
// note had and looks up the others, and a product that has none must be reported, not sold for
// nothing.
TEST_P(Copies, ANoteWithAndWithoutPricesIsInvoicedWhole) {
    add(product("QUOTED", 10, 50));
    add(product("TYPED", 20, 50));
    add(product("FREE", 0, 50));
    Draft quote(SaleKind::quote, rules()), note(SaleKind::deliveryNote, rules()), sale(SaleKind::invoice, rules());
    // The switches are set on the rules held by this draft, so quote and sale keep the usual ones.
    note.rules.notesWithoutPrice = true;
    note.rules.quotes = 2;
    welcome(quote);
    quote.put(typed(quote, "QUOTED", 5));
    copyDocument(note, save(quote), Source::quote, false);
    for (const char* code : {"TYPED", "FREE"}) {
        Line line = typed(note, code, 4);
        // The price is removed after the line was built, so total and tax have to be worked out
        // again before it is put back.
        line.det.precosuni = 0;
        totalLine(line.det);
        taxLine(line.det);
        note.put(line);
    }
    const CpdocuML delivered = save(note);
    // Only the quoted goods count: 5 at 10.00 and 16 % tax make 58.00.
    EXPECT_EQ(delivered.montotot.text(), "58.00");
    copyDocument(sale, delivered, Source::deliveryNote, false);
    EXPECT_EQ(sale.totals().missingPrices, 1) << "a product without a price waits for one";
    sale.remove(sale.lines().at(2).det.fechora.str());
    // 50.00 for the quoted goods and 4 at 20.00 make 130.00; with 16 % tax that is 150.80.
    EXPECT_EQ(save(sale).montotot.text(), "150.80");
}

// With the fourth argument of copyDocument true, prices are looked up again. The price that
// applies still depends on the quantity of each line and, at the clinic counter, on the customer's
// list.
TEST_P(Copies, TodaysPricesFollowQuantityAndTariff) {
    addScaledAndInsured();
    ProCliML insurer;
    insurer.tipreg = docSide::customer, insurer.codigo = "C1";
    ASSERT_TRUE(qv::get(insurer));
    insurer.nombrebaremo = "SEGUROS";
    qv::update(insurer);

    Draft quote(SaleKind::quote, rules());
    welcome(quote);
    Line many = typed(quote, "NAILS", 20);
    // 20 pieces lie between 10 and 99, so the line gets the second price.
    ASSERT_TRUE(scaleLine(many.det, stored("NAILS")));
    totalLine(many.det);
    quote.put(many);
    quote.put(typed(quote, "NAILS", 100));  // above the scale: at its price level
    quote.put(typed(quote, "VISIT", 1));
    const CpdocuML source = save(quote);
    // Prices go up after the quote is saved. The copy must then give 25.00 for 20 nails and 30.00
    // for 100, each from the price level that its quantity calls for.
    InventML dearer = stored("NAILS");
    dearer.precio1 = 30, dearer.precio2 = 25;
    qv::update(dearer);
    for (const auto& [variant, visitToday] :
         {std::pair(SaleVariant::invoices, "60.00"), {SaleVariant::clinic, "45.00"}}) {
        Draft sale(SaleKind::invoice, at(variant));
        copyDocument(sale, source, Source::quote, true);
        EXPECT_EQ(sale.lines().at(0).det.precosuni.text(), "25.00");
        EXPECT_EQ(sale.lines().at(1).det.precosuni.text(), "30.00");
        EXPECT_EQ(sale.lines().at(2).det.precosuni.text(), visitToday);
        sale.discard();
    }
}

// A patient named in the source replaces the one already typed, and a source without a patient
// leaves the typed one alone. An invoice used as a pattern does neither.
TEST_P(Copies, ThePatientGoesAlongFromDocumentToDocument) {
    add(product("P", 10, 50));
    // Held sales are written by holdSale and the other kinds by save, but both ways end in a
    // header read from the database.
    const auto write = [](SaleKind kind, const char* patient) {
        Draft clinic(kind, at(SaleVariant::clinic));
        welcome(clinic);
        clinic.cpd.nompaciente = patient;
        clinic.put(typed(clinic, "P", 1));
        return kind == SaleKind::held ? headerOf(holdSale(clinic).control) : save(clinic);
    };
    // A patient is typed before the copy, so the result tells which of the two names has won.
    const auto patientOf = [](const CpdocuML& source, Source kind, SaleVariant variant) {
        Draft sale(SaleKind::invoice, at(variant));
        welcome(sale);
        sale.cpd.nompaciente = "Eva Ruiz";
        copyDocument(sale, source, kind, false, variant == SaleVariant::clinic);
        const std::string patient = sale.cpd.nompaciente;
        sale.discard();
        return patient;
    };
    const std::pair<SaleKind, Source> sources[] = {{SaleKind::held, Source::held},
                                                   {SaleKind::quote, Source::quote},
                                                   {SaleKind::order, Source::order},
                                                   {SaleKind::deliveryNote, Source::deliveryNote}};
    for (const SaleVariant variant : {SaleVariant::clinic, SaleVariant::pos})  // also where nobody sees him
        for (const auto& [written, source] : sources) {
            EXPECT_EQ(patientOf(write(written, "Ana Gil"), source, variant), "Ana Gil") << kindOf(written).title;
            EXPECT_EQ(patientOf(write(written, ""), source, variant), "Eva Ruiz") << "he was typed";
        }
    Draft chosenPayer(SaleKind::invoice, at(SaleVariant::clinic));
    welcome(chosenPayer);
    copyDocument(chosenPayer, write(SaleKind::quote, "Ana Gil"), Source::quote, false, false);
    EXPECT_EQ(chosenPayer.cpd.nompaciente, "Ana Gil") << "only the payer was typed";
    chosenPayer.discard();
    // Copying an invoice sells the same goods again, perhaps for somebody else, and so keeps the
    // typed patient. A return opened through GoodsReturn is about that very invoice and takes its
    // patient.
    const CpdocuML invoice = write(SaleKind::invoice, "Ana Gil");
    EXPECT_EQ(patientOf(invoice, Source::invoice, SaleVariant::invoices), "Eva Ruiz") << "it is only a pattern";
    Draft back(SaleKind::returned, at(SaleVariant::returns));
    EXPECT_TRUE(GoodsReturn(back).open(invoice).ok());
    EXPECT_EQ(back.cpd.nompaciente, "Ana Gil");
}

// Two tills copy the same source before either of them saves. The first leaves a remainder that
// has to be totalled again, and the second must be asked before it sells what is no longer there.
TEST_P(Copies, WhatATillLeavesOfASourceIsAddedUpAndNotSoldTwice) {
    add(product("P", 10, 50));
    add(product("R", 5, 50, 8));
    const SaleAnswers consume{.orders = SaleAnswers::Consume::consume};
    for (const Source kind : {Source::held, Source::order}) {
        Draft source(kind == Source::held ? SaleKind::invoice : SaleKind::order, rules());
        welcome(source);
        // Five at 10.00 less 10% come to 45.00, or 9.00 for each piece. R carries the other tax
        // rate, so that its tax can be seen to disappear from the header.
        source.put(typed(source, "P", 5, "10%"));
        source.put(typed(source, "R", 1));
        const std::string control = (kind == Source::held ? holdSale(source) : saveSale(source)).control;
        Draft first(SaleKind::invoice, rules()), second(SaleKind::invoice, rules());
        for (Draft* till : {&first, &second}) copyDocument(*till, headerOf(control), kind, false);
        keep(first, 4);
        second.remove(second.lines().at(1).det.fechora.str());
        // Paying comes after the quantities were changed, since the sum due follows from the
        // lines.
        for (Draft* till : {&first, &second}) Payment(*till).payAll();
        ASSERT_TRUE(saveSale(first, consume));
        const DetMovML left = lineStore::read(control).at(0).det;
        // Four of the five are sold. The piece left is worth 9.00, and 16 % of it is 1.44.
        EXPECT_EQ(left.cantidad.text() + " " + left.total.text() + " " + left.montoimp.text(), "1.000 9.00 1.44");
        const CpdocuML header = headerOf(control);
        // R was sold whole, so its tax amount falls to 0.00 and the header adds up to 9.00 and
        // 1.44.
        EXPECT_EQ(header.montosub.text() + " " + header.montoimpr.text() + " " + header.montotot.text(),
                  "9.00 0.00 10.44");
        // This draft still holds five pieces from its earlier copy, but the source has one left.
        EXPECT_EQ(saveSale(second, consume).ask, SavedSale::aboutUsedUp);

        second.begin();
        copyDocument(second, header, kind, false);
        // Three are more than the one that remains, yet no question comes: this draft was copied
        // from the source as it now stands.
        keep(second, 3);
        Payment(second).payAll();
        EXPECT_TRUE(saveSale(second, consume)) << "the customer may take more than he had asked for";
    }
}

// Both tills copy the whole order before one of them sells it. The second is asked, and may still
// go ahead.
TEST_P(Copies, AnOrderThatAnotherTillHasSoldIsAskedAbout) {
    add(product("P", 10, 50));
    Draft order(SaleKind::order, rules()), first(SaleKind::invoice, rules()), second(SaleKind::invoice, rules());
    welcome(order);
    order.put(typed(order, "P", 5));
    const CpdocuML ordered = save(order);
    for (Draft* till : {&first, &second}) {
        copyDocument(*till, ordered, Source::order, false);
        Payment(*till).payAll();
    }
    ASSERT_TRUE(saveSale(first, {.orders = SaleAnswers::Consume::consume}));
    EXPECT_EQ(saveSale(second).ask, SavedSale::aboutUsedUp);
    EXPECT_TRUE(saveSale(second, {.usedUp = true}));
    // The order had reserved five. They are released once, by the first sale; releasing them again
    // would leave a figure below zero.
    EXPECT_EQ(stored("P").canreservada, 0);
}

// Both pieces of P are recorded as returned on the note's own line. The copy leaves that line out
// and brings R alone.
TEST_P(Copies, GoodsThatCameBackAreNotInvoicedWithTheirNote) {
    add(product("P", 10, 50));
    add(product("R", 5, 50));
    Draft draft(SaleKind::deliveryNote, rules()), sale(SaleKind::invoice, rules());
    welcome(draft);
    draft.put({typed(draft, "P", 2), typed(draft, "R", 2)});
    const CpdocuML note = save(draft);
    Line line = lineStore::read(note.control.str()).at(0);
    line.det.cantidaddev = 2;
    line.det.devuelta = true;
    qv::update(line.det);
    EXPECT_EQ(copyDocument(sale, note, Source::deliveryNote, false).lines, 1);
}

// Serials that were sold from one warehouse can come back into another, and the cash of the month
// counts what was really given back.
TEST_P(Copies, AReturnGoesToTheWarehouseShownWithSerialsAndCountsWhatWasPaidOut) {
    const CpdocuML invoice = sellPhones("0");
    Draft back(SaleKind::returned, rules());
    welcome(back);
    // The warehouse is chosen before the copy, as at the window, and the copied line has to follow
    // it.
    back.cpd.codalent = "02";
    copyDocument(back, invoice, Source::invoice, false);
    Payment payment(back);
    back.cpd.montopag = 300;
    std::ignore = payment.paidTyped();
    // 300 is typed but the goods are worth 232.00, and that is the amount recorded as paid.
    EXPECT_EQ(headerOf(saveSale(back).control).montopagf.text(), "232.00");
    // Nothing is back in the first warehouse and both phones are in the second.
    EXPECT_EQ(stored("TEL").existencia.text() + " " + stored("TEL").existencia2.text(), "0.000 2.000");
    HisResumen month;
    ASSERT_TRUE(qv::first(month, {}));
    // The sale brought 232.00 and the return paid the same sum out.
    EXPECT_EQ(month.contado.text(), "0.00");

    // The same invoice is copied again. Its line comes without serials because the customer no
    // longer has them, and both the check and the saving refuse it.
    back.begin();
    copyDocument(back, invoice, Source::invoice, false);
    EXPECT_TRUE(checkLinesComplete(back).refused()) << "its serials are back already";
    EXPECT_EQ(saveSale(back).refused, serialsMissing);
}

// The part of a return that is not paid out becomes an advance for the customer. The loop repeats
// this with tax withheld and with a connection that breaks after the commit.
TEST_P(Copies, AReturnWithoutInvoiceLeavesAnAdvanceOfWhatItDoesNotPayOut) {
    add(product("P", 100, 50));
    Draft back(SaleKind::returned, rules());
    welcome(back);
    back.put(typed(back, "P", 1));
    Payment payment(back);
    // The return is worth 116.00, so paying 16.00 leaves an advance of 100.00.
    back.cpd.montopag = 16;
    std::ignore = payment.paidTyped();
    ASSERT_TRUE(saveSale(back));
    ProCliML customer;
    customer.tipreg = docSide::customer, customer.codigo = "C1";
    ASSERT_TRUE(qv::get(customer));
    EXPECT_EQ(customer.anticipos.text(), "100.00");
    CpdocuML note;
    note.tipreg = docSide::customer, note.codigo = "C1", note.tiptran = docKind::customerAdvance;
    // Finds the note by the first three fields of the index, which are the ones filled in above.
    ASSERT_TRUE(qv::first(note, CpdocuML::keycpd03, 3));
    EXPECT_EQ(note.montosal.text() + " " + note.descrip1, "100.00 Devolución Factura 000001");

    // 75 % of the tax of 16.00 is withheld, that is 12.00. From here on a return of P is worth
    // 104.00 to the customer.
    customer.conespecial = true, customer.porretimp = 75;
    qv::update(customer);
    // Paying 4 adds 100.00 to the first advance, paying 104 adds nothing, and paying 0 adds
    // 104.00: hence 200.00, 200.00 and 304.00.
    for (const auto& [paid, cut, advances] :
         {std::tuple(4, true, "200.00"), {104, false, "200.00"}, {0, false, "304.00"}}) {
        Draft next(SaleKind::returned, rules());
        welcome(next);
        next.put(typed(next, "P", 1));
        Payment withheld(next);
        next.cpd.montopag = paid;
        std::ignore = withheld.paidTyped();
        tests::Flaky line(*stores.business);
        // The control number is asked for before the cut is armed, so that the cut meets the
        // saving itself.
        std::ignore = next.control();
        line.cutAfterCommit = cut;
        if (cut) stores.business = &line;
        SavedSale sale = saveSale(next);
        EXPECT_EQ(sale.unanswered, cut);
        line.down = false;
        // The first attempt was committed, but its answer was lost. Saving the same draft again
        // must recognise this; booking it twice would bring the advances to 300.00.
        if (cut) sale = saveSale(next);
        ASSERT_TRUE(sale) << sale.refused;
        // The connection object ends with this round of the loop, so the shared pointer has to go
        // back to the real database first.
        stores.business = business;
        ASSERT_TRUE(qv::get(customer));
        EXPECT_EQ(customer.anticipos.text(), advances);
        // A paper for the customer exists only when something remains owing; at 104 nothing does.
        EXPECT_EQ(papersOfReturn(headerOf(sale.control)).size(), paid < 104 ? 1u : 0u) << paid;
    }
}

// The global discount of an invoice belongs to that sale. A new sale drops it and says so, whereas
// a return has to deduct it, or more would be paid back than was received.
TEST_P(Copies, AGlobalDiscountIsNotSoldAgainButPaidBackWithoutIt) {
    const CpdocuML invoice = sellPhones("10%");
    Draft again(SaleKind::invoice, rules()), back(SaleKind::returned, rules());
    const Copied copied = copyDocument(again, invoice, Source::invoice, false);
    // 200.00 and 16 % tax without the discount, against 180.00 and 16 % tax on the invoice.
    EXPECT_EQ(again.totals().total().text() + " " + invoice.montotot.text(), "232.00 208.80");
    ASSERT_EQ(copied.messages.size(), 1u);
    EXPECT_TRUE(copied.messages[0].starts_with("El documento de origen tenía un descuento global de 20.00,"));
    EXPECT_EQ(copyDocument(back, invoice, Source::invoice, false).messages, std::vector<std::string>());
    EXPECT_EQ(save(back).montotot.text(), "208.80");
}

// A copy gets its taxes from the customer it is for. It starts with the source's exempt customer
// and is then given to one who pays both rates, and the lines must follow each time.
TEST_P(Copies, ACustomerPaysTheTaxesThatHePaysOnTypedLines) {
    add(customer("EX", "Exento"));
    InventML taxed = product("P", 100, 50);
    taxed.imppor2 = 10;
    add(std::move(taxed));
    SaleRules second = rules();
    second.tax2 = true;
    const std::pair<SaleKind, Source> sources[] = {{SaleKind::invoice, Source::invoice},
                                                   {SaleKind::deliveryNote, Source::deliveryNote},
                                                   {SaleKind::quote, Source::quote},
                                                   {SaleKind::order, Source::order},
                                                   {SaleKind::held, Source::held}};
    for (const auto& [kind, source] : sources) {
        Draft first(kind == SaleKind::held ? SaleKind::invoice : kind, second), copy(SaleKind::invoice, second);
        welcome(first, "EX");
        first.put(typed(first, "P", 1));
        Payment payment(first);
        const SavedSale sale = kind == SaleKind::held ? holdSale(first) : saveSale(first);
        // No customer has been chosen in the copy, so it takes the one of the source.
        copyDocument(copy, headerOf(sale.control), source, false);
        EXPECT_EQ(copy.totals().total().text(), "100.00") << kindOf(kind).tiptran;
        welcome(copy);
        // 16.00 and 10.00 on 100.00.
        EXPECT_EQ(copy.totals().total().text(), "126.00") << "he pays both taxes";
    }
}

// A return is worked out from what was paid, not from today's product, rates or customer. The
// price, the tax rate and the person bringing the goods all change after the sale.
TEST_P(Copies, WhatWasPaidForGoodsComesBackWhateverHasChangedSince) {
    add(customer("EX", "Exento"));
    add(product("P", 100, 50, 12));
    add(product("Q", 100, 50));
    SaleRules then = rules();
    then.iva[0] = 12;
    Draft sale(SaleKind::invoice, then);
    welcome(sale);
    sale.put(typed(sale, "P", 3, "100"));
    const CpdocuML invoice = save(sale, "10%");
    ASSERT_EQ(invoice.montotot.text(), "201.60");  // 300, less 100, less 20, and 12 %
    InventML now = stored("P");
    now.imppor = 16, now.precio1 = 200;
    qv::update(now);

    Draft back(SaleKind::returned, rules());
    copyDocument(back, invoice, Source::invoice, false);
    EXPECT_EQ(back.totals().total().text(), "201.60");
    welcome(back, "EX");
    EXPECT_EQ(back.totals().total().text(), "201.60") << "whoever brings it";
    // Going down to one piece, up to three and down to two shows that each sum comes from the
    // figures sold and not from the previous step. One piece is 60.00 net and 7.20 tax.
    for (const auto& [quantity, total] : {std::pair(1, "67.20"), {3, "201.60"}, {2, "134.40"}}) {
        Line line = back.lines().at(0);
        line.det.cantidad = quantity;
        totalAsSold(line.det);
        // Gets today's product and an exempt customer on purpose; neither may touch the line's
        // sold price and tax.
        completeLine(line, stored("P"), "Exento", back.rules);
        back.put(line);
        EXPECT_EQ(back.totals().total().text(), total);
    }
    welcome(back);
    back.put(typed(back, "Q", 1));
    EXPECT_EQ(back.totals().unknownRate, "");
    const CpdocuML saved = save(back);
    // Two pieces of P at the old rate make 134.40 and one Q at today's rate makes 116.00. The
    // header keeps the two rates apart: 16 % of 100.00 and 12 % of 120.00.
    EXPECT_EQ(saved.montotot.text(), "250.40") << "today's rate stands beside the old one";
    EXPECT_EQ(
        saved.porimp.text() + " " + saved.montoimp.text() + " " + saved.porimpr.text() + " " + saved.montoimpr.text(),
        "16.00 16.00 12.00 14.40");
}

// Discounts on the lines of an invoice are cut down to what the receiving customer may have.
// Whether the clerk may give discounts matters only for another buyer, and a return is never cut.
TEST_P(Copies, AnInvoiceBringsNoMoreDiscountThanItsBuyerMayHave) {
    add(product("P", 100, 50));
    const struct {
        const char *buyer, *other;
        int most;
    } buyers[] = {{"A", "B", 20}, {"B", "A", 30}};
    for (const auto& each : buyers) {
        ProCliML pro = customer(each.buyer, "Contribuyente");
        pro.pormaxdespar = each.most;
        add(std::move(pro));
    }
    Draft sale(SaleKind::invoice, rules());
    welcome(sale, "A");
    // The lines cost 50.00 and 90.00, so 60.00 of discount could be carried over.
    sale.put({typed(sale, "P", 1, "50%"), typed(sale, "P", 1, "10%")});
    const CpdocuML invoice = save(sale);
    const struct {
        const char* buyer;
        bool mayGive;
        SaleKind kind;
        const char *gross, *told;
    } cases[] = {
        {"A", false, SaleKind::invoice, "170.00",
         "30.00 no se copian.|El descuento máximo otorgado al cliente es de 20%."},
        {"B", true, SaleKind::quote, "160.00",
         "20.00 no se copian.|El descuento máximo otorgado al cliente es de 30%."},
        {"B", false, SaleKind::invoice, "200.00", "60.00 no se copian.|Ud. no está autorizado para dar descuentos."},
        {"C1", true, SaleKind::invoice, "200.00",
         "60.00 no se copian.|El descuento máximo otorgado al cliente es de 0%."},
        {"B", false, SaleKind::returned, "140.00", ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.buyer + std::string(kindOf(c.kind).tiptran));
        SaleRules clerk = rules();
        clerk.discountsLines = c.mayGive;
        Draft draft(c.kind, clerk);
        welcome(draft, c.buyer);
        const Copied copied = copyDocument(draft, invoice, Source::invoice, false);
        EXPECT_EQ(draft.totals().gross.text(), c.gross);
        const std::string told = copied.messages.empty() ? "" : copied.messages[0];
        EXPECT_TRUE(*c.told ? told.ends_with(c.told) : told.empty()) << told;
    }

    Draft changed(SaleKind::invoice, rules()), quote(SaleKind::quote, rules()), sold(SaleKind::invoice, rules());
    copyDocument(changed, invoice, Source::invoice, false);
    changed.put(typed(changed, "P", 1, "5%"));
    changed.pro = customer("B", "Contribuyente");
    ASSERT_TRUE(qv::get(changed.pro));
    // The copied discounts were those of A's invoice and go when B is taken, but the 5% typed in
    // this draft stays: 100.00, 100.00 and 95.00.
    EXPECT_NE(takeCustomer(changed, CustomerSource::search, UserChoices()).lostTerms, "");
    EXPECT_EQ(changed.totals().gross.text(), "295.00") << "what was typed stays";
    welcome(quote, "A");
    quote.put(typed(quote, "P", 1, "50%"));
    // A's limit of 20% would allow 80.00 at the lowest, but a quote is taken as agreed and keeps
    // its 50%.
    copyDocument(sold, save(quote), Source::quote, false);
    EXPECT_EQ(sold.totals().gross.text(), "50.00") << "somebody has granted it";
}

// Changing the customer touches discounts, taxes and header together. Each statement it sends is
// made to fail in turn, and after a failure the draft must still belong wholly to the former
// customer.
TEST_P(Copies, AnotherBuyerIsTakenWhollyOrNotAtAll) {
    add(product("P", 100, 50));
    ProCliML usual = customer("A", "Contribuyente"), exempt = customer("EX", "Exento");
    usual.pormaxdespar = 20;
    add(std::move(usual));
    // Inserted without moving it, because the record is used again in the loop.
    qv::insert(exempt);
    Draft sale(SaleKind::invoice, rules()), copy(SaleKind::invoice, rules());
    welcome(sale, "A");
    sale.put(typed(sale, "P", 1, "20%"));
    const CpdocuML invoice = save(sale);
    welcome(copy, "A");
    copyDocument(copy, invoice, Source::invoice, false);
    // Runs with the first statement failing, then the second and so on, until a round ends in
    // which nothing was interrupted. That last round is the successful change.
    for (int statement = 1, failed = true; failed; ++statement) {
        tests::Interrupted line(*business, statement, tests::failStatement);
        stores.business = &line;
        try {
            replaceCustomer(copy, exempt, CustomerSource::search, UserChoices());
        } catch (const qv::DbError&) {}
        stores.business = business;
        failed = line.happened();
        // A pays 80.00 and 16 % tax, or 92.80. EX has neither tax nor discount and pays 100.00. A
        // mixture of the two would give another sum.
        EXPECT_EQ(copy.cpd.codigo + " " + copy.totals().total().text(), failed ? "A 92.80" : "EX 100.00") << statement;
    }
}

// An old invoice must not be a way round the limits on prices. Each copied price is kept if this
// clerk could give it to this customer, and otherwise replaced by the customer's normal price.
TEST_P(Copies, AnInvoiceBringsNoPriceThatThisClerkMayNotGive) {
    add(product("P", 5, 50));  // 4.50 and 4.00 at the other levels; it cost 2.50
    for (const auto& [code, level] : {std::pair("SHOP", 3), {"HOME", 1}, {"?", 1}}) {
        ProCliML pro = customer(code, "Contribuyente");
        pro.precio = static_cast<std::uint8_t>(level);
        add(std::move(pro));
    }
    const auto sell = [](const char* buyer) {
        Draft sale(SaleKind::invoice, rules());
        welcome(sale, buyer);
        std::vector<Line> lines;
        // 1 lies below the cost, 3 lies between the cost and the lowest level and is no level at
        // all, and 4 is the price of level 3. Each of them meets a different right.
        for (const int price : {1, 3, 4}) {
            Line& line = lines.emplace_back(typed(sale, "P", 1));
            line.det.precosuni = price;
            totalLine(line.det);
            taxLine(line.det);
        }
        sale.put(std::move(lines));
        return save(sale);
    };
    const auto pricesIn = [](const Draft& draft) {
        std::string prices;
        for (const Line& line : draft.lines()) prices += line.det.precosuni.text() + " ";
        return prices;
    };
    enum Right : std::uint8_t { customersLevel = 1, otherLevels = 2, anyPrice = 4, belowCost = 8, belowLowest = 16 };
    // Writes the rights into the shared dct, where they hold for drafts that already exist too.
    // The tests below rely on this when they change rights between two steps.
    const auto allow = [](int rights) {
        dct->actprecio = rights & customersLevel;
        dct->valprecio = 1;
        dct->cambiarprecio = rights & (otherLevels | anyPrice);
        dct->allpvp = rights & anyPrice;
        dct->ventamenos = rights & belowCost;
        dct->ventamenospvp = rights & belowLowest;
    };
    const CpdocuML invoice = sell("SHOP"), ofAnybody = sell("?");
    const struct {
        const char *buyer, *prices;
        int rights;
    } cases[] = {
        {"SHOP", "4.00 3.00 4.00 ", customersLevel},
        {"SHOP", "1.00 3.00 4.00 ", customersLevel | belowCost},
        {"SHOP", "5.00 5.00 5.00 ", 0},  // the clerk sells to everybody at price 1
        {"HOME", "5.00 5.00 5.00 ", customersLevel | belowCost},
        {"HOME", "5.00 5.00 4.00 ", customersLevel | otherLevels},
        {"HOME", "5.00 5.00 4.00 ", customersLevel | anyPrice},
        {"HOME", "5.00 3.00 4.00 ", customersLevel | anyPrice | belowLowest},
        {"HOME", "1.00 3.00 4.00 ", customersLevel | anyPrice | belowLowest | belowCost},
        {"C1", "5.00 3.00 4.00 ", customersLevel | belowLowest},  // his prices are free
    };
    SaleRules clerk = rules();
    // Makes 4.00 the lowest price that may be given without the right to go below it.
    clerk.lowestLevel = 3;
    for (const auto& c : cases) {
        allow(c.rights);
        for (const SaleKind kind : {SaleKind::invoice, SaleKind::deliveryNote, SaleKind::quote, SaleKind::order}) {
            SCOPED_TRACE(std::to_string(&c - cases) + kindOf(kind).tiptran);
            // Two ways to the same end: copy has its customer before the invoice is copied, while
            // changed copies it for SHOP and is given the customer later.
            Draft copy(kind, clerk), changed(kind, clerk);
            for (Draft* draft : {&copy, &changed}) {
                draft->pro = customer(draft == &copy ? c.buyer : "SHOP", "");
                ASSERT_TRUE(qv::get(draft->pro));
                takeCustomer(*draft, CustomerSource::code);
            }
            const std::vector<std::string> told = copyDocument(copy, invoice, Source::invoice, false).messages;
            EXPECT_EQ(pricesIn(copy), c.prices);
            // 1.00 is the price hardest to keep, so if it is still there nothing was replaced and
            // there is nothing to tell.
            EXPECT_EQ(told.empty(), pricesIn(copy).starts_with("1.00"));
            if (c.buyer == std::string("SHOP")) continue;
            // With these rights SHOP keeps 1.00, 3.00 and 4.00, so changed starts with the
            // invoice's prices untouched. The rights under test are restored before the customer
            // changes.
            allow(customersLevel | belowCost);
            copyDocument(changed, invoice, Source::invoice, false);
            allow(c.rights);
            changed.pro = copy.pro;
            takeCustomer(changed, CustomerSource::search);
            EXPECT_EQ(changed.totals().total(), copy.totals().total()) << "he was chosen afterwards";
        }
    }
    allow(customersLevel);
    // The code of an occasional customer does not show that it is the same person, so the prices
    // of the earlier sale give no claim here.
    Draft anybody(SaleKind::invoice, clerk), back(SaleKind::returned, clerk), quote(SaleKind::quote, clerk);
    copyDocument(anybody, ofAnybody, Source::invoice, false);
    EXPECT_EQ(pricesIn(anybody), "5.00 5.00 5.00 ") << "somebody else comes by that name";
    copyDocument(back, invoice, Source::invoice, false);
    EXPECT_EQ(pricesIn(back), "1.00 3.00 4.00 ");
    allow(customersLevel | belowCost);
    copyDocument(quote, invoice, Source::invoice, false);
    // The low prices are written into a quote by a clerk who may give them. Afterwards they pass
    // whole, even with fewer rights and for another customer.
    const CpdocuML granted = save(quote);
    allow(customersLevel);
    anybody.begin();
    welcome(anybody, "HOME");
    copyDocument(anybody, granted, Source::quote, false);
    EXPECT_EQ(pricesIn(anybody), "1.00 3.00 4.00 ");
    // dct outlives the drafts of this test, so the rights are taken off again.
    allow(0);
}

// The price allowed for a line depends on its own quantity and, at the clinic, on the list of
// whoever pays. Choosing the payer before or after the copy must give the same sum.
TEST_P(Copies, APriceIsLimitedToThatOfItsQuantityOrOfThePayersList) {
    addScaledAndInsured();
    ProCliML insurer = customer("INS", "Contribuyente");
    insurer.nombrebaremo = "SEGUROS", insurer.precio = 1;
    add(std::move(insurer));
    Draft sale(SaleKind::invoice, rules());
    welcome(sale);
    std::vector<Line> lines{typed(sale, "NAILS", 20), typed(sale, "NAILS", 5), typed(sale, "VISIT", 1)};
    for (Line& line : lines) {
        // 18.00 is right for 20 nails but too low for 5, which cost 20.00 each; 45.00 is the
        // visit's price in the list only.
        line.det.precosuni = line.det.codpro == "VISIT" ? 45 : 18;
        totalLine(line.det);
        taxLine(line.det);
    }
    sale.put(std::move(lines));
    const CpdocuML invoice = save(sale);
    // 360.00 for 20 nails, 100.00 for 5 and 60.00 for the visit make 520.00. With the list the
    // visit stays at 45.00, which gives 505.00.
    for (const auto& [variant, gross] : {std::pair(SaleVariant::invoices, "520.00"), {SaleVariant::clinic, "505.00"}})
        for (const bool later : {false, true}) {
            Draft copy(SaleKind::invoice, at(variant));
            welcome(copy, later ? "C1" : "INS");
            copyDocument(copy, invoice, Source::invoice, false);
            if (later) welcome(copy, "INS");
            EXPECT_EQ(copy.totals().gross.text(), gross) << later;
        }
}

// The invoice is rewritten so that the discount stands in its header alone and its lines carry
// none. A return still has to deduct it, in proportion to what comes back.
TEST_P(Copies, AnOldInvoiceKeepsItsGlobalDiscountInItsHeader) {
    add(product("P", 20, 50));
    Draft sale(SaleKind::invoice, rules()), back(SaleKind::returned, rules()), again(SaleKind::invoice, rules());
    welcome(sale);
    sale.put({typed(sale, "P", 3), typed(sale, "P", 2)});
    const CpdocuML invoice = save(sale, "10");
    for (const Line& line : lineStore::read(invoice.control.str())) {
        DetMovML old = line.det;
        // Undoes the sharing out: the lines go from 54.00 and 36.00 back to 60.00 and 40.00, and
        // their tax is taken from those sums.
        old.total += old.montodescuentoglo;
        old.montodescuentoglo = 0, old.pordesglo = 0;
        taxLine(old);
        qv::update(old);
    }
    copyDocument(back, invoice, Source::invoice, false);
    EXPECT_EQ(back.totals().total().text(), "104.40");
    // With one piece of the first line the goods are worth 60.00. A tenth is deducted, not the
    // full 10.00, so 54.00 and its tax make 62.64.
    for (const auto& [quantity, total] : {std::pair(1, "62.64"), {3, "104.40"}}) {
        Line line = back.lines().at(0);
        line.det.cantidad = quantity;
        totalAsSold(line.det);
        taxLine(line.det);
        back.put(line);
        EXPECT_EQ(back.totals().total().text(), total);
    }
    copyDocument(again, invoice, Source::invoice, false);
    EXPECT_EQ(again.totals().total().text(), "116.00");
}

// The customer's usual discount applies to goods typed into the return. Copied goods already have
// their share deducted and must not be reduced again.
TEST_P(Copies, TheUsualDiscountIsOfferedOnGoodsThatWereNotCopied) {
    add(product("P", 200, 50));
    add(product("Q", 100, 50));
    ProCliML usual = customer("U", "Contribuyente");
    usual.aplicadstofac = true, usual.pormaxdesglo = 10;
    add(std::move(usual));
    Draft sale(SaleKind::invoice, rules()), back(SaleKind::returned, rules());
    welcome(sale, "U");
    sale.put(typed(sale, "Q", 1));
    const CpdocuML invoice = save(sale, "10%");
    // A new Payment is made for each call, so the offer is worked out from the lines as they are
    // at that moment.
    const auto offered = [&] {
        Payment payment(back);
        payment.offerDiscount();
        const std::string shown = payment.montodes;
        EXPECT_EQ(payment.discountTyped().why(), "");
        return shown + " " + back.cpd.montotot.text();
    };
    welcome(back, "U");
    back.put(typed(back, "P", 1));
    EXPECT_EQ(offered(), "10% 208.80");
    copyDocument(back, invoice, Source::invoice, false);
    // 10% of the typed P is 20.00, shown as an amount because it no longer applies to the whole. P
    // makes 208.80 and the copied Q 104.40.
    EXPECT_EQ(offered(), "20.00 313.20");
    back.remove(back.lines().at(0).det.fechora.str());
    // Without P no goods are left to offer a discount on, and Q stays at what was paid for it.
    EXPECT_EQ(offered(), "0.00 104.40");
}

// A discount on a return falls first on goods that were not copied from the invoice. The exempt
// product and the taxed one make it visible in the total which of them was reduced.
TEST_P(Copies, ADiscountLeavesGoodsThatComeBackAsTheyWereSold) {
    InventML exempt = product("E", 200, 50, 0);
    exempt.exento = true;
    add(std::move(exempt));
    add(product("P", 200, 50));
    Draft sale(SaleKind::invoice, rules()), back(SaleKind::returned, rules());
    welcome(sale);
    sale.put(typed(sale, "E", 1));
    welcome(back);
    back.put(typed(back, "P", 1));
    copyDocument(back, save(sale), Source::invoice, false);
    EXPECT_EQ(totalsOf(back.lines(), back.rules, 20).total().text(), "408.80");   // 200.00 and 208.80
    // 300 is more than the 200.00 of P, so it is spread over both lines. Each keeps 50.00, and P
    // adds 8.00 of tax.
    EXPECT_EQ(totalsOf(back.lines(), back.rules, 300).total().text(), "108.00");  // more than the others are worth
}

// One line sells from warehouse 01, but S2 is in 02. Agreeing to used-up goods does not help
// against this refusal, and nothing may have been booked for S1 either.
TEST_P(Copies, AMovedSerialIsNotSoldFromItsOldWarehouse) {
    InventML phone = product("TEL", 100, 2);
    phone.usaserial = true;
    add(std::move(phone));
    ASSERT_TRUE(putIntoStock({{"TEL", "01", "S1"}, {"TEL", "02", "S2"}}).empty());
    for (const SaleKind kind : {SaleKind::invoice, SaleKind::deliveryNote}) {
        Draft draft(kind, rules());
        welcome(draft);
        Line line = typed(draft, "TEL", 2);
        line.serials = {"S1", "S2"};
        draft.put(line);
        Payment payment(draft);
        SaleAnswers anyway;
        anyway.usedUp = true;
        EXPECT_EQ(saveSale(draft, anyway).refused,
                  "El serial S2 del producto TEL está ahora en el almacén 02, no en el 01.|Modifique ese renglón, y "
                  "totalice de nuevo.");
        EXPECT_EQ(stored("TEL").existencia.text(), "2.000");
        EXPECT_TRUE(isOnHand("TEL", "01", "S1"));
    }
}

// What a return does not pay out would become an advance, and an occasional customer cannot be
// found again to receive one. The whole 23.20 has to be paid, although the record allows credit.
TEST_P(Copies, NobodyOwesAnythingToAnOccasionalCustomer) {
    ProCliML anybody = customer("EV", "Consumidor Final");
    anybody.nombre = "?Eventual", anybody.percredito = true;
    add(std::move(anybody));
    add(product("P", 20, 50));
    Draft back(SaleKind::returned, rules());
    welcome(back, "EV");
    back.put(typed(back, "P", 1));
    Payment payment(back);
    back.cpd.montopag = 0;
    std::ignore = payment.paidTyped();
    EXPECT_EQ(saveSale(back).refused, "A un cliente eventual no le quedan anticipos: reembolse 23.20.");
    // The refused draft can still be used: once everything is paid, the same one is saved.
    payment.payAll();
    EXPECT_TRUE(saveSale(back));
}

// Holding a sale is no way to hand a discount to another customer. It passes on only if the user
// who wrote the held sale had the right to give it; the user named in the rules is the one looked
// up.
TEST_P(Copies, AHeldSalePassesOnNoDiscountThatNobodyHasGranted) {
    add(product("P", 100, 50));
    for (const char* code : {"A", "B"}) {
        ProCliML pro = customer(code, "Contribuyente");
        pro.pormaxdespar = 50;
        add(std::move(pro));
    }
    for (const bool granted : {true, false}) {
        SecUsuML writer;
        writer.prime();
        writer.coduser = granted ? "JEFE" : "CAJA";
        writer.actdesctopar = granted;
        writer.zommrptdefault = 75;
        add(std::move(writer));
        SaleRules clerk = rules();
        clerk.user = granted ? "JEFE" : "CAJA";
        Draft first(SaleKind::invoice, clerk), other(SaleKind::invoice, clerk), same(SaleKind::invoice, clerk);
        welcome(first, "A");
        first.put(typed(first, "P", 1, "50%"));
        Payment payment(first);
        const CpdocuML held = headerOf(holdSale(first).control);
        welcome(other, "B");
        // The held sale is not used up by copying, because none of these drafts is saved, so it
        // can serve twice.
        copyDocument(other, held, Source::held, false);
        EXPECT_EQ(other.totals().gross.text(), granted ? "50.00" : "100.00");
        copyDocument(same, held, Source::held, false);
        EXPECT_EQ(same.totals().gross.text(), "50.00") << "last month's invoice may be repeated for its customer";
        // The customer changes after the copy, and the result must match that of the draft in
        // which B was chosen first.
        welcome(same, "B");
        EXPECT_EQ(same.totals().gross.text(), granted ? "50.00" : "100.00");
    }
}

// Seller and server belong to the line and travel with it through holding, invoicing and return.
// Their amounts are not fixed: they follow the price that the line ends up with.
TEST_P(Copies, CommissionsStayWithWhoEarnedThemAndFollowThePrice) {
    add(product("P", 100, 50));
    Vendedores ven;
    ven.codven = "V2", ven.nombre = "Eva", ven.porvenp1 = 10;
    qv::insert(ven);
    Servidores svd;
    svd.codser = "S1", svd.porcomision = 20;
    qv::insert(svd);
    SaleRules perLine = rules();
    perLine.sellerPerLine = true;
    Draft draft(SaleKind::invoice, perLine), back(SaleKind::returned, perLine);
    welcome(draft);
    Line sold = typed(draft, "P", 1), served = typed(draft, "P", 1);
    sellLine(sold.det, stored("P"), ven);
    serveLine(served.det, stored("P"), svd);
    draft.put({sold, served});
    Payment payment(draft, true);
    // Typed so that the held sale has a global discount, which the copy below must drop and
    // mention.
    payment.montodes = "5";
    std::ignore = payment.discountTyped();
    const CpdocuML held = headerOf(holdSale(draft).control);

    InventML dearer = stored("P");
    dearer.precio1 = 200;
    qv::update(dearer);
    draft.begin();
    EXPECT_EQ(copyDocument(draft, held, Source::held, true).messages,
              std::vector<std::string>{"El documento de origen tenía un descuento global de 5.00, que no se "
                                       "copia.|Indíquelo de nuevo al totalizar."});
    const CpdocuML invoice = save(draft);
    const std::vector<Line> lines = lineStore::read(invoice.control.str());
    // The price has doubled to 200.00 before the copy with today's prices, so 10 % gives the
    // seller 20.00 and 20 % gives the server 40.00.
    EXPECT_EQ(lines.at(0).det.codven + " " + lines[0].det.comisven.text(), "V2 20.00");
    EXPECT_EQ(lines.at(1).det.montocomision.text(), "40.00");

    copyDocument(back, invoice, Source::invoice, false);
    const DetMovML returned = lineStore::read(save(back).control.str()).at(0).det;
    // A return takes the commission back from the same seller, hence the negative amounts.
    EXPECT_EQ(returned.codven + " " + returned.comisven.text() + " " + returned.montocomision.text(),
              "V2 -20.00 -20.00");
}

// The order reserves three A: two through the kit and one on its own line. Deleting K must remove
// the kit's rows from the order and release their two A, leaving the separate line.
TEST_P(Copies, ADeletedKitTakesItsComponentsOffTheOrder) {
    createTheOthers();
    for (const qv::Table* table : qv::allTables())
        if (table->place == qv::Place::invoices) qv::createTable(*business, *table);
    addKit();
    Draft order(SaleKind::order, rules());
    welcome(order);
    order.put({typed(order, "K", 1), typed(order, "A", 1)});
    DetMovML det;
    det.control = save(order).control;
    ASSERT_EQ(stored("A").canreservada, 3);
    deleteProduct("K");
    EXPECT_EQ(stored("A").canreservada, 1);
    EXPECT_EQ(rowsOf(det, DetMovML::keydet01, 1).size(), 1u);
}

// The first sale of a month writes down the stock that a product had before it. P opens with 50
// although 3 are sold; X can be sold without stock and opens with 0, not with a figure made up
// from the sale.
TEST_P(Copies, AnOpenProductOpensItsMonthWithoutStock) {
    InventML open = product("X", 10, 0);
    open.descrip1 = "?Modificable";
    add(std::move(open));
    add(product("P", 10, 50));
    Draft draft(SaleKind::invoice, rules());
    welcome(draft);
    draft.put({typed(draft, "P", 3), typed(draft, "X", 3)});
    save(draft);
    std::string opening;
    for (const HisPro& month : rowsOf(HisPro(), {}, 0))
        opening += month.codpro + " " + month.caninvinicial.text() + " ";
    EXPECT_EQ(opening, "P 50.000 X 0.000 ");
}

// The draft is never saved. Another one resumes it by its control number and must find the source
// there, so the link has to be stored at the time of copying.
TEST_P(Copies, AProgramThatDiesRightAfterCopyingStillKnowsTheSource) {
    add(product("P", 100, 50));
    Draft quote(SaleKind::quote, rules()), died(SaleKind::invoice, rules()), next(SaleKind::invoice, rules());
    welcome(quote);
    quote.cpd.nompaciente = "Inés";
    quote.put(typed(quote, "P", 1));
    copyDocument(died, save(quote), Source::quote, false);
    next.resume(died.control());
    EXPECT_EQ(next.nrosne + " " + next.cpd.numpre.str(), "PRE=000001 000001");
    next.remove(next.lines().at(0).det.fechora.str());
    // Once the last line of the source is gone, its number and its patient have to go as well, or
    // the sale would claim a quote it does not use.
    next.forgetSourceWithoutLines();
    EXPECT_EQ(next.cpd.numpre + next.cpd.nompaciente, "") << "nothing of it is sold";
}

// A held sale remembers a vehicle of its customer. A copy brings it along, unless another vehicle
// was named first, the customer changes, or the copied lines are all taken out again.
TEST_P(Copies, BringTheVehicleOfTheirCustomerAndOfNobodyElse) {
    qv::createTable(*stores.business, ClientesAmpliada::description());
    for (const char* id : {"V", "W"}) {
        ClientesAmpliada cad;
        cad.idtablaadicional = id, cad.codigo = "C1", cad.string01 = id;
        add(std::move(cad));
    }
    add(customer("C2", "Contribuyente"));
    add(product("P", 100, 50));
    const struct {
        bool typedFirst;    // the customer, before the copy
        const char* named;  // a vehicle, before it
        const char* after;  // another one
        bool takenBack;     // the copy: he buys something else
        // Row by row: V comes with or without the customer typed first, W is kept because it was
        // named before, C2 gets none of C1's vehicles, and in the last row the vehicle leaves with
        // the copied lines although C1 stays.
        const char* stored;
    } cases[] = {{false, "", "", false, "V"},
                 {true, "", "", false, "V"},
                 {true, "W", "", false, "W"},
                 {true, "", "C2", false, ""},
                 {true, "", "", true, ""}};
    for (const auto& c : cases) {
        Draft held(SaleKind::invoice, rules()), sale(SaleKind::invoice, rules());
        welcome(held);
        held.cpd.idtablaadicional = "V";
        held.put(typed(held, "P", 1));
        const Payment asProposed(held);
        const CpdocuML source = headerOf(holdSale(held).control);
        if (c.typedFirst) welcome(sale);
        sale.cpd.idtablaadicional = c.named;
        copyDocument(sale, source, Source::held, false);
        if (*c.after) {
            sale.cpd.codigo = c.after;
            replaceCustomer(sale, customer(c.after, "Contribuyente"), CustomerSource::code);
        }
        if (c.takenBack) {
            sale.remove(sale.lines().at(0).det.fechora.str());
            sale.forgetSourceWithoutLines();
            sale.put(typed(sale, "P", 1));
        }
        EXPECT_EQ(save(sale).idtablaadicional, c.stored) << c.typedFirst << c.named << c.after << c.takenBack;
    }
}

// The state of the register is looked at twice, when a document is started and again when it is
// saved, because it can be closed in between.
TEST_P(Copies, ThePointOfSaleNeedsAnOpenRegisterAndCountsItsCash) {
    qv::createTable(*stores.business, HCMDiagnosticos::description());
    const auto happens = [](const char* operation) {
        HCMDiagnosticos event;
        event.coduser = "CAJA1", event.operacion = operation;
        add(std::move(event));
    };
    add(product("P", 100, 50));
    SaleRules till = at(SaleVariant::pos);
    till.followsCash = true;
    Draft draft(SaleKind::invoice, till);
    // No event has been recorded yet, so there is no open register and the document cannot be
    // started.
    EXPECT_THROW(newDocument(draft, SaleStart(UserChoices())), qv::DbError);
    happens("APE");
    newDocument(draft, SaleStart(UserChoices()));
    welcome(draft);
    draft.put(typed(draft, "P", 1));
    Payment payment(draft);
    draft.cpd.montopag = 120;
    std::ignore = payment.paidTyped();
    happens("CIE");
    EXPECT_EQ(saveSale(draft).refused, "No se ha realizado la apertura de caja con este usuario.");
    happens("APE");
    std::string flow;
    for (const CashFlow& cash : saveSale(draft).cashFlow) flow += cash.description + cash.amount.text() + " ";
    // 120.00 comes in for a sale of 116.00 and 4.00 goes out as change, as two separate movements.
    EXPECT_EQ(flow, "Entrada de efectivo en caja.120.00 Salida de efectivo en caja.4.00 ");
}

// The percentage typed here is the part that the patient pays, not a discount. 20.00 is reported
// as that share, and the payer is invoiced for 80.00 and 16 % tax, or 92.80.
TEST_P(Copies, APayerIsInvoicedWithoutThePatientsShare) {
    add(product("P", 100, 50));
    Draft draft(SaleKind::invoice, at(SaleVariant::clinic));
    welcome(draft);
    draft.put(typed(draft, "P", 1));
    draft.cpd.tiporegimen = 2;
    Payment payment(draft);
    payment.montodes = "20%";
    EXPECT_EQ(payment.discountTyped().why(), "") << "it is no discount that the payer would have to be granted";
    const SavedSale sale = saveSale(draft);
    EXPECT_EQ(sale.number + " " + sale.total.text() + " " + sale.patientShare.text(), "000100 92.80 20.00");
}

// Every case has the same line and the same limits, so what decides is the counter's switches, the
// kind of document and whether the short window is used.
TEST_P(Copies, EachWindowOffersTheLowerVatWhereItsSwitchSays) {
    add(product("P", 100, 50));
    const struct {
        SaleVariant counter;
        SaleKind kind;
        bool shortWindow, offered;
    } cases[] = {{SaleVariant::otherKinds, SaleKind::quote, false, true},
                 {SaleVariant::pos, SaleKind::invoice, false, false},
                 {SaleVariant::pos, SaleKind::invoice, true, true},
                 {SaleVariant::pos, SaleKind::order, false, true},
                 {SaleVariant::posCompact, SaleKind::order, false, false},
                 {SaleVariant::earlierPos, SaleKind::invoice, true, false}};
    for (const auto& c : cases) {
        Draft draft(c.kind, at(c.counter));
        // Set after the counter's rules were applied. The reduction is thus allowed in general in
        // each case, and a refusal can only come from the window.
        draft.rules.reducedVat = true;
        draft.rules.reducedUpTo[0] = 100;
        draft.put(typed(draft, "P", 1));
        EXPECT_EQ(ReducedVat(draft, c.shortWindow).offered(), c.offered) << &c - cases;
    }
}

}  // namespace shop::sales
