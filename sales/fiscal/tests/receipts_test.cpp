/*
 * Issues fiscal receipts and compares three things that must agree: the request sent to the
 * printer, the text it printed and what the database keeps of the document. A test builds a sale
 * or a return as a draft, saves it, and passes its control to issueReceipt with a Listener, which
 * records the request and plays the cashier. Faults, printer changes and a dead till are staged by
 * writing the settings and counter files that the next call reads. Numbers and files carry over
 * from one step to the next inside a test, so the order of its statements is part of what it
 * checks.
 */
#include <random>
#include <regex>

#include "addons/request/request.h"
#include "sales/core/copy.h"
#include "sales/core/payment.h"
#include "sales/fiscal/issued_document.h"
#include "sales/fiscal/pending.h"
#include "sales/fiscal/receipt.h"
#include "tests/support/till.h"
#include "tests/system/system.h"

namespace shop::sales {

namespace {

/** Keeps what the printer was asked last. */
struct Listener : Caller {
    // Records the request before passing it on, so that it can still be looked at when the call
    // fails or its answer is lost. Each call overwrites the one before: look at a request before
    // anything else uses the printer.
    std::string call(Function function, const std::string& request) override {
        last = host::toUtf8(request);
        return Caller::call(function, request);
    }
    // Returns what the test has put in cameOut. Left unset, it stands for a cashier who does not
    // know, and the receipt in question has to stay open. The question is kept until a test clears
    // it, which is how a test shows that nothing was asked.
    std::optional<bool> askCashier(const std::string& question) override {
        asked = question;
        return cameOut;
    }
    std::string line(std::size_t at) const { return fiscal::split(last, '\r').at(at); }
    std::string last, asked;
    std::optional<bool> cameOut;  // what the cashier knows of a receipt of the printer before
};

// One printer serves the whole test, so a second receipt would show anything left over from the
// first.
class Receipts : public FiscalTill {
  protected:
    Issued issue(const std::string& control) {
        return issueReceipt(control, switchesOf(SaleVariant::invoices), printer);
    }
    Listener printer;
};
ON_BOTH_DATABASES(Receipts);

}  // namespace

TEST_P(Receipts, TotalOfTheReceiptIsThatOfTheDocument) {
    // No discount, an amount and a percentage: each has to be spread over the lines so that the
    // printer arrives at the stored total.
    for (const char* discount : {"0", "4.70", "10%"}) {
        const std::string control = sell(discount);
        // Without this the total of an earlier round could satisfy the search below.
        std::filesystem::remove(file("ImpresoraSimulada.txt"));
        const Issued receipt = issue(control);
        ASSERT_TRUE(receipt) << receipt.refused;
        const CpdocuML cpd = headerOf(control);
        EXPECT_EQ(cpd.com_fiscal, receipt.number);
        EXPECT_EQ(cpd.modeloimp, "255");
        EXPECT_TRUE(std::regex_search(paper(), std::regex("\nTOTAL +" + cpd.montotot.text() + "\n"))) << paper();
    }
}

// The rates sent to the printer are 16, 8 and 31, so 12 has no place among them. The line then
// counts with its bare price: 100 + 10 x 1.16 = 111.60.
TEST_P(Receipts, ALineAtAnUnknownRateIsPrintedWithoutTax) {
    add(product("ODD", 100, 5, 12));
    Draft draft(SaleKind::invoice, rules());
    welcome(draft);
    draft.put({typed(draft, "ODD", 1), typed(draft, "P1", 1)});
    const Issued receipt = issue(payAndSave(draft, 200));
    ASSERT_TRUE(receipt) << receipt.refused;
    EXPECT_TRUE(std::regex_search(paper(), std::regex("\nTOTAL +111.60\n"))) << paper();
}

// A comma makes 7,00 unreadable as a number. Taking it for 0 would sell without tax unnoticed, so
// reading the rules must throw, and the message must name both the setting and its file. Once the
// setting is emptied the rules can be read again.
TEST_P(Receipts, NothingIsSoldAtARateThatIsNoNumber) {
    setting("IVAB", "7,00", "Sistemas");
    try {
        SaleRules::now();
        // Reached only if nothing was thrown. An exception of another type is not caught here and
        // fails the test too.
        ADD_FAILURE() << "it counted as 0";
    } catch (const qv::DbError& error) {
        EXPECT_TRUE(has(error.what(), "IVAB=7,00"));
        EXPECT_TRUE(has(error.what(), "Quorvis.ini"));
    }
    setting("IVAB", "", "Sistemas");
    EXPECT_NO_THROW(SaleRules::now());
}

TEST_P(Receipts, OddPricesQuantitiesAndDiscountsAddUpAlikeInThePrinter) {
    // A fixed seed makes a rerun of the same build go through the same sales, so a failure can be
    // repeated.
    std::mt19937 any(8);
    // Gives 1 to most, divided by parts, and so never 0: upTo(99999, 100) lies between 0.01 and
    // 999.99, upTo(9999, 1000) between 0.001 and 9.999.
    const auto upTo = [&](unsigned most, int parts) { return qv::Number(1 + static_cast<int>(any() % most)) / parts; };
    constexpr int rates[] = {16, 8, 31, 0}, products = 12;
    // The rates go round, so each of the four gets three of the twelve products.
    for (int i = 0; i < products; ++i) add(product("R" + std::to_string(i), upTo(99999, 100), 0, rates[i % 4]));
    for (int sale = 0; sale < 20; ++sale) {
        Draft draft(SaleKind::invoice, rules());
        welcome(draft);
        // One to five lines. The same product may be drawn twice in a sale, with another quantity
        // and discount.
        for (unsigned lines = 1 + any() % 5; lines--;) {
            const std::string code = "R" + std::to_string(any() % products);
            // The line discount is between 0.01% and 30%. The text behind c_str() is a temporary
            // that lives until put() has returned.
            draft.put(typed(draft, code, upTo(9999, 1000), (upTo(3000, 100).plain() + "%").c_str()));
        }
        // 99999 covers the dearest sale that can be drawn: five lines of 9.999 x 999.99 at 31%
        // come to less than 65,500. The discount on the whole document goes up to 50%, on top of
        // those of the lines.
        const std::string control = payAndSave(draft, 99999, (upTo(5000, 100).plain() + "%").c_str());
        std::filesystem::remove(file("ImpresoraSimulada.txt"));
        ASSERT_TRUE(issue(control));
        // Stops at the first sale that differs, with the whole receipt in the message, as later
        // sales would only bury it.
        ASSERT_TRUE(std::regex_search(paper(), std::regex("\nTOTAL +" + headerOf(control).montotot.text() + "\n")))
            << headerOf(control).montotot.text() << " is not the total of\n"
            << paper();
    }
}

// Checks the request field by field. Two units of one product with different serials must stay two
// items, and text typed by people must not break the arrangement.
TEST_P(Receipts, TheRequestTellsEachLineByItself) {
    changeCustomer([](ProCliML& pro) { pro.nombre = "?Contado", pro.numtel = "555"; });
    InventML phone = product("T1", 100, 5);
    // The bar separates fields, so inside a description it has to become a space: the item below
    // reads 5, a space and the quote.
    phone.usaserial = true, phone.descrip2 = "5|\"", phone.unidad = "UND";
    add(std::move(phone));
    Draft draft(SaleKind::invoice, rules());
    welcome(draft);
    // The bar and the carriage return are separators of the request, and each becomes a space,
    // hence the three spaces after O'Neil. The Ñ survives, while the last character comes out as a
    // question mark.
    draft.cpd.nombre = "O'Neil |\r\"Ñu\" 漢", draft.cpd.rif = "V-9", draft.cpd.direccion = "Aquí", draft.cpd.odc = "77";
    draft.obs.obs2 = "frágil";
    for (const char* serial : {"S1", "S2"}) {
        Line line = typed(draft, "T1", 1, "10%");
        line.serials = {serial};
        draft.put(line);
    }
    // The mark is set before the sale is saved, and its 3 points must reach the request as the
    // note on the lower VAT.
    pending::mark(draft.control(), 3);
    ASSERT_TRUE(issue(payAndSave(draft, 300)));
    EXPECT_EQ(printer.line(1), "0|16.00\t 8.00\t31.00\t0.0|8.2|10.2|5.3");
    // The amounts are 2 x 90 x 1.16 = 208.80 and what is left of the 300 paid, 91.20. The 3 points
    // appear in the note but do not change the total.
    EXPECT_EQ(
        printer.line(2),
        "1|000100|O'Neil   \"Ñu\" ?|V-9|Aquí||1|555|0|0|0|0|208.8|0|0|0|0|91.2|0|0|0|1|0|CAJ: CAJA1\x02*SE APLICO "
        "REBAJA DE 3% AL IVA*\x02*SEGUN DECRETO 3.085/G.O.41.239*|\x02"
        "frágil\x02\x02\x02|ODC: 77|||0||0|1|0|");
    // The price appears before and after the line's discount, 100 and 90, and the discount itself
    // as -10.
    EXPECT_EQ(printer.line(3), "1|T1|Producto T1 5 \"|0|1|100|90|16|16|-10|\x02\x02\x02\x02|UND||1|S1|");
    EXPECT_TRUE(printer.line(4).ends_with("|1|S2|"));

    // A plain sale on the same printer: the note, the remark and the order number of the first
    // must be gone, while the separators of the empty parts remain.
    changeCustomer([](ProCliML& pro) { pro.nombre = "Ana"; });
    ASSERT_TRUE(issue(sell()));
    EXPECT_TRUE(has(printer.line(2), "|CAJ: CAJA1\x02\x02|\x02\x02\x02\x02|")) << "nothing of the document before";
}

// Compares whole requests, since in these arrangements a field is known by its position alone and
// a missing bar would shift all that follow.
TEST_P(Receipts, TheOlderArrangementsByteForByte) {
    changeCustomer([](ProCliML& pro) { pro.nombre = "?Contado", pro.numtel = "555"; });
    InventML phone = product("T1", 100, 5);
    phone.usaserial = true;
    phone.descrip2 = "5|G";
    phone.descrip3 = "azul";
    phone.unidad = "UND";
    add(std::move(phone));
    // Saves and issues the same three items for a given kind and window. An invoice totals 21.60 +
    // 20.88 + 116 = 158.48, which leaves 41.52 of the 200 paid. A return is saved without a
    // payment.
    const auto requestOf = [&](SaleKind kind, SaleVariant till, const char* serial) {
        Draft draft(kind, rules());
        welcome(draft);
        draft.cpd.nombre = "Eva|Ruiz\r";
        draft.cpd.rif = "V-9";
        draft.cpd.direccion = "Aquí";
        draft.cpd.odc = "77";
        draft.obs.obs2 = "frágil";
        draft.put({typed(draft, "P2", 1), typed(draft, "P1", 2, "10%")});
        Line withSerial = typed(draft, "T1", 1);
        withSerial.serials = {serial};
        withSerial.amp.desapliada = "caja";
        draft.put(withSerial);
        const std::string control = kind == SaleKind::invoice ? payAndSave(draft, 200) : saveSale(draft).control;
        EXPECT_TRUE(issueReceipt(control, switchesOf(till), printer));
        // Makes the separator inside fields readable in the expected texts. It changes the kept
        // request itself, so later calls of line() see the tilde as well.
        std::ranges::replace(printer.last, '\x02', '~');
        return printer.last;
    };
    const std::string line0 = "0|0|0|0|0|0|| |255|\r";
    EXPECT_EQ(requestOf(SaleKind::invoice, SaleVariant::newPrinterPos, "S1"),
              line0 +
                  "16.00| 8.00|31.00|0|0\r"
                  "1|000100|Eva Ruiz |V-9|Aquí||1|555|0|0|0|0|158.48|0|0|0|0|41.52|0|0|1|1|0|CAJ: CAJA1|~frágil~~~|"
                  "ODC: 77|||||0|1|0||\r"
                  "1|P2|Producto P2|0|1|20|20|8|0|~~~~|||0\r"
                  "1|P1|Producto P1|0|2|10|9|16|-1|~~~~|||0\r"
                  "1|T1|Producto T15 Gazul|0|1|100|100|16|0|caja~~~~|UND||1|S1|\r");
    // The second sale has the next document number. Here the discounted item carries just the
    // final price, 9, and the discount as 1, where the arrangement above sends 10, 9 and -1. The
    // descriptions are joined without spaces in both.
    EXPECT_EQ(requestOf(SaleKind::invoice, SaleVariant::earlierPos, "S2"),
              line0 +
                  "16.00| 8.00|31.00|0|1\r"
                  "1|000101|Eva Ruiz |V-9|Aquí||1||0|0|158.48|0|0|0|0|41.52|0|0|0|0|Caj: CAJA1||ODC: 77||||\r"
                  "1|P2|Producto P2|0|1|20|8|0|||0\r"
                  "1|P1|Producto P1|0|2|9|16|1|||0\r"
                  "1|T1|Producto T15 Gazul|0|1|100|16|0||UND|1|S2|\r");

    // The record is read by its key before one field is changed, so that the update does not write
    // blanks over the rest.
    ConfigFiscal cfi;
    cfi.codigo = "1";
    ASSERT_TRUE(qv::get(cfi));
    cfi.doslineasdescrip = true;
    qv::update(cfi);
    // What tells the four arrangements of a return apart. In the first the item starts with 1
    // although the document line starts with -1, and its description ends before azul. In
    // newPrintingPos alone the parts of the description are separated by spaces.
    const struct {
        SaleVariant till;
        const char *flags, *item;
    } returns[] = {{SaleVariant::earlierPosCompact, "|0|0|0|Caj: ", "1|T1|Producto T15 G|"},
                   {SaleVariant::newPrinterPosCompact, "|0|0|0|CAJ: ", "-1|T1|Producto T15 Gazul|"},
                   {SaleVariant::newPrintingPos, "|1|1|0|CAJ: ", "-1|T1|Producto T1 5 G azul|"},
                   {SaleVariant::newPrintingPosCompact, "|1|1|0|CAJ: ", "-1|T1|Producto T15 Gazul|"}};
    for (const auto& one : returns) {
        // The receipt is issued inside this argument: without the trace there would be no new
        // request for the checks below. The position in the table gives each return a serial of
        // its own, R0 to R3.
        SCOPED_TRACE(requestOf(SaleKind::returned, one.till, ("R" + std::to_string(&one - returns)).c_str()));
        EXPECT_TRUE(printer.line(2).starts_with("-1|"));
        EXPECT_TRUE(has(printer.line(2), one.flags));
        EXPECT_TRUE(has(printer.line(2), "|ODC: 77||||"));
        EXPECT_TRUE(printer.line(5).starts_with(one.item));
    }
}

TEST_P(Receipts, AWaitingReceiptTellsItsLowerVatInEveryArrangement) {
    for (const SaleVariant till : {SaleVariant::earlierPos, SaleVariant::newPrinterPos}) {
        const std::string control = sell("4.70");
        pending::mark(control, 3);
        std::filesystem::remove(file("ImpresoraSimulada.txt"));
        ASSERT_TRUE(issueReceipt(control, switchesOf(till), printer));
        // The search starts at the colon because one arrangement writes Caj and the other CAJ.
        EXPECT_TRUE(has(printer.line(2), ": CAJA1\x02*SE APLICO REBAJA DE 3% AL IVA*\x02*SEGUN DECRETO"));
        // Without a discount the same sale comes to 52.92. The note on the lower VAT leaves the
        // total of 47.63 alone.
        EXPECT_TRUE(std::regex_search(paper(), std::regex("\nTOTAL +47.63\n"))) << paper();
    }
}

TEST_P(Receipts, TheTillsLeaveTheDateOfAReturnedInvoiceEmpty) {
    // The first pair gives the list its element type, so plain braces do for the others.
    for (const auto& [window, date] :
         {std::pair(SaleVariant::invoices, "0"), {SaleVariant::pos, ""}, {SaleVariant::posCompact, ""}}) {
        ASSERT_TRUE(issueReceipt(sell(), switchesOf(window), printer));
        // Counted from 0, field 28 is where a return names the day of the invoice that it takes
        // back. These are sales, so there is none to name: one window writes 0, the tills nothing.
        EXPECT_EQ(fiscal::split(printer.line(2), '|').at(28), date);
    }
}

// Invoices and returns are counted apart: after invoice receipt 1 the first return is number 1
// again.
TEST_P(Receipts, AReturnHasItsOwnNumbers) {
    ASSERT_TRUE(issue(sell()));
    Draft draft(SaleKind::returned, rules());
    welcome(draft);
    draft.put(typed(draft, "P1", 1));
    const std::string control = saveSale(draft).control;
    EXPECT_EQ(issueReceipt(control, switchesOf(SaleVariant::otherKinds), printer).number, 1);
    EXPECT_EQ(printer.line(1), "0|16.00\t 8.00\t31.00\t0");
    EXPECT_TRUE(printer.line(2).starts_with("-1|") && printer.line(3).starts_with("-1|P1|"));
    EXPECT_TRUE(has(printer.line(2), "|1|1|0|CAJ: ")) << "with the products' codes";
    EXPECT_TRUE(has(paper(), "DEVOLUCION 1"));
}

// Mixes goods copied from an invoice, without tax, with goods typed at 16%, and then takes 20 off
// the whole. The discount has to be shared out between both rates just as the printer does it.
TEST_P(Receipts, AReturnOfCopiedAndOtherGoodsHasTheTotalOfItsReceipt) {
    add(product("FREE", 200, 50, 0));
    Draft sale(SaleKind::invoice, rules()), back(SaleKind::returned, rules());
    welcome(sale);
    sale.put(typed(sale, "FREE", 1));
    const std::string sold = payAndSave(sale, 200);
    welcome(back);
    back.put(typed(back, "P1", 2));
    copyDocument(back, headerOf(sold), Source::invoice, false);
    Payment payment(back);
    payment.montodes = "20";
    // An empty text means that the discount was accepted. Otherwise the totals would agree without
    // having tested it.
    EXPECT_EQ(payment.discountTyped().why(), "");
    const std::string control = saveSale(back).control;
    ASSERT_TRUE(issueReceipt(control, switchesOf(SaleVariant::otherKinds), printer));
    EXPECT_TRUE(std::regex_search(paper(), std::regex("\nTOTAL +" + headerOf(control).montotot.text() + "\n")))
        << paper();
}

TEST_P(Receipts, AReturnOfAnInvoiceNamesItsReceipt) {
    const std::string invoice = sell();
    ASSERT_TRUE(issue(invoice));
    Draft draft(SaleKind::returned, rules());
    welcome(draft);
    draft.put(typed(draft, "P1", 1));
    CpdocuML cpd = headerOf(saveSale(draft).control);
    // The link to the invoice is set on the stored header, and the request must follow it to the
    // receipt number, the printer's serial and the day of that invoice.
    cpd.controldev = invoice;
    qv::update(cpd);
    ASSERT_TRUE(issueReceipt(cpd.control, switchesOf(SaleVariant::returns), printer));
    EXPECT_TRUE(has(printer.line(2), "|ODC: |1|SIM0000001|" + std::to_string(rules().date.day) + "|"));
}

// The first receipt is printed but its answer gets lost, the second is never printed. Each later
// issue must first settle what is in doubt, or a sale would get two receipts or the number of
// another.
TEST_P(Receipts, ALostAnswerIsFoundBeforeAnythingElseIsPrinted) {
    const std::string lost = sell(), stopped = sell(), next = sell();
    fault("pierde respuesta");
    EXPECT_FALSE(issue(lost));
    fault("se detiene");
    EXPECT_FALSE(issue(stopped));
    // Issuing the second sale failed, but on the way it found that receipt 1 belongs to the first.
    EXPECT_EQ(headerOf(lost).com_fiscal, 1);
    fault("");
    // Number 2 was expected for the stopped sale but never printed, so the next sale gets it and
    // the stopped one moves on to 3.
    EXPECT_EQ(issue(next).number, 2);
    EXPECT_EQ(issue(stopped).number, 3) << "not the number that it had waited for";
    // Asking again returns the number already given instead of printing a second receipt.
    EXPECT_EQ(issue(stopped).number, 3);
    EXPECT_EQ(issue(lost).number, 1);
    EXPECT_TRUE(pending::marks().empty());
}

TEST_P(Receipts, WhetherAPrinterThatWasReplacedHadPrintedIsAskedOfTheCashier) {
    // Puts another printer in place: its serial, the number of its last invoice and the fault that
    // it shall have. Each stream is a temporary that closes at the end of its statement, so the
    // next call finds the files complete.
    const auto connect = [](const std::string& serial, int last, const std::string& fault = "") {
        std::ofstream(file("KelbAdds.ini")) << "Espera=30\nDemora=1\nFalla=" << fault << "\nSerie=" << serial << '\n';
        std::ofstream(file("ImpresoraSimulada.dat")) << "FACTURA=" << last << '\n';
    };
    const std::string printed = sell(), lost = sell(), refused = sell();
    // The old printer stands at 7, so the receipt with the lost answer is number 8. The spare
    // cannot tell whether it came out.
    connect("OLD", 7, "pierde respuesta");
    EXPECT_FALSE(issue(printed));
    connect("SPARE", 500);
    EXPECT_EQ(issue(sell()).number, 501) << "the till sells on";
    EXPECT_TRUE(has(printer.asked, "el recibo de la factura 000100, con el número 00000008"));
    printer.asked = "";
    EXPECT_EQ(issue(sell()).number, 502);
    EXPECT_EQ(printer.asked, "") << "it was asked once";
    // The open question holds up this one sale but not the others.
    EXPECT_TRUE(has(issue(printed).refused, "Falta saber"));
    // Once the cashier confirms it, the sale gets number 8 and the old printer's serial, although
    // the spare is connected.
    printer.cameOut = true;
    EXPECT_EQ(issue(printed).number, 8);
    EXPECT_EQ(headerOf(printed).serialimp, "OLD");

    connect("SPARE", 502, "pierde respuesta");
    EXPECT_FALSE(issue(lost));
    connect("OLD", 8);
    // The cashier denies it, so the receipt is printed anew, on the printer connected now: 8 + 1 =
    // 9.
    printer.cameOut = false;
    EXPECT_EQ(issue(lost).number, 9);
    EXPECT_EQ(headerOf(lost).serialimp, "OLD");

    // A printer without paper says so. It is certain that nothing came out, and the spare may
    // print at once.
    connect("OLD", 9, "sin papel");
    EXPECT_FALSE(issue(refused));
    connect("SPARE", 600);
    printer.asked = "";
    EXPECT_EQ(issue(refused).number, 601);
    EXPECT_EQ(printer.asked, "") << "after a clear refusal there is no doubt";
}

// SHARED is set from the start but is used last, when neither the station nor the printer names a
// serial.
TEST_P(Receipts, TheSerialIsThatOfTheStationElseOfThePrinterElseTheSharedOne) {
    ConfigFiscal cfi;
    cfi.codigo = "1";
    ASSERT_TRUE(qv::get(cfi));
    cfi.serialimp = "SHARED";
    qv::update(cfi);
    const auto serial = [&] {
        const std::string control = sell();
        EXPECT_TRUE(issue(control));
        return headerOf(control).serialimp.str();
    };
    EXPECT_EQ(serial(), "SIM0000001");
    setting("SerialFiscal", "TILL 2", "Sistemas");
    EXPECT_EQ(serial(), "TILL 2");
    setting("SerialFiscal", "", "Sistemas");
    std::ofstream(file("KelbAdds.ini")) << "Serie=\n";
    EXPECT_EQ(serial(), "SHARED");
}

TEST_P(Receipts, TwoTillsWithOneSpoolFolderNeverTakeEachOthersReceiptForTheirOwn) {
    ConfigFiscal cfi;
    cfi.codigo = "1";
    ASSERT_TRUE(qv::get(cfi));
    cfi.modeloimpfiscal = 40, cfi.serialimp = "S1";
    qv::update(cfi);
    const tests::Folder queue;
    std::ofstream(file("KelbAdds.ini")) << "Carpeta=" << host::fromPath(queue.path) << '\n';
    EXPECT_EQ(issue(sell()).number, 1);
    /** What lies on the disk after this till died while it issued a receipt that it expected to get this number. */
    const auto die = [&](const std::string& control, int expected, int lastOwn, int lastOfAll) {
        PorEmitir pem = pending::markOf(control);
        pem.numero = expected, pem.equipo = pem.serial = "S1";
        qv::update(pem);
        std::ofstream(file("KelbAdds.dat")) << "Carpeta.S1=" << lastOwn << '\n';
        std::ofstream(queue.path / "KelbAdds.numeros") << "S1=" << lastOfAll << '\n';
    };
    const std::string waiting = sell(), out = sell();
    // This till's last number, 1, is below the expected 2, so nothing was handed over. The receipt
    // is issued now, after the shared 5, as 6.
    die(waiting, 2, 1, 5);
    EXPECT_EQ(issue(waiting).number, 6) << "the other till has printed since, this one has not";
    // This till's last number, 9, is past the expected 7, so the receipt did go out, as 9. Issuing
    // it again would give 13.
    die(out, 7, 9, 12);
    EXPECT_EQ(issue(out).number, 9) << "it was handed over, after two of the other till";
}

// Three marks are set: for a sale put on hold, for a control that no document has, and for a
// finished sale. Only the last may be left, and its number 000100 shows that the held sale used
// none up.
TEST_P(Receipts, MarksOfWhatWasNeverSoldGo) {
    Draft held(SaleKind::invoice, rules());
    welcome(held);
    held.put(typed(held, "P1", 1));
    pending::mark(held.control(), 0);
    ASSERT_TRUE(holdSale(held));
    pending::mark("never saved", 0);
    pending::mark(sell(), 0);
    EXPECT_TRUE(pending::documents(SaleKind::returned).empty());
    ASSERT_EQ(pending::marks().size(), 1u);
    EXPECT_EQ(pending::documents(SaleKind::invoice).at(0).number, "000100");
}

TEST_P(Receipts, TheMarkOfASaleThatIsBeingPaidOutlivesAnotherWindowsLook) {
    Draft draft(SaleKind::invoice, rules());
    welcome(draft);
    draft.put(typed(draft, "P1", 1));
    pending::mark(draft.control(), 3);
    // The sale is not stored yet, so it is not listed. Looking must not remove its mark either, or
    // the 3 points would be lost before the payment is finished.
    EXPECT_TRUE(pending::documents(SaleKind::invoice).empty());
    const std::string control = payAndSave(draft, 20);
    EXPECT_EQ(pending::documents(SaleKind::invoice).size(), 1u);
    EXPECT_EQ(pending::markOf(control).puntos, 3);
}

// The product becomes exempt between the sale and its receipt. The total must still include its
// tax, so the rates have to come from the stored sale and not from the product.
TEST_P(Receipts, ALateReceiptHasTheTaxesOfItsSale) {
    const std::string control = sell();
    InventML since = stored("P1");
    since.exento = true;
    qv::update(since);
    ASSERT_TRUE(issue(control));
    EXPECT_TRUE(std::regex_search(paper(), std::regex("\nTOTAL +52.92\n"))) << paper();
}

TEST_P(Receipts, TheCopyAddsUpAndCutsNoAmount) {
    InventML dear = product("P3", 123456, 5, 0);
    // The name is too long for the 40 columns of the paper. It is cut to 25 characters, which
    // leaves room for the exempt sign and the ten characters of the whole amount.
    dear.descrip1 = "Máquina de coser industrial doble aguja", dear.exento = true;
    add(std::move(dear));
    Draft draft(SaleKind::invoice, rules());
    welcome(draft);
    for (const char* code : {"P1", "P2", "P3"}) draft.put(typed(draft, code, 1));
    const std::string control = payAndSave(draft, 200000, "50%");
    ASSERT_TRUE(issue(control));
    // Takes away the receipt itself, so that the paper starts with the copy.
    std::filesystem::remove(file("ImpresoraSimulada.txt"));
    ASSERT_TRUE(printCopy(control, printer));
    EXPECT_TRUE(paper().starts_with(
        "Cliente: Ana Pérez\nRif.: J-1\nDir.: Calle 1\nTelf.: \nCajero: CAJA1\nFecha: 10/03/2026\n"));
    // Half of everything goes off: 61,728 exempt, 5 + 0.80 at 16% and 10 + 0.80 at 8%, together
    // 61,744.60.
    EXPECT_TRUE(has(paper(),
                    "Factura: 00000001\n"
                    "Producto P1                        10.00\n"
                    "Producto P2                        20.00\n"
                    "Máquina de coser industri (E) 123,456.00\n"
                    "----------------------------------------\n"
                    "Subtotal:                     123,486.00\n"
                    "Descuento:                    -61,743.00\n"
                    "----------------------------------------\n"
                    "Exento (E)                     61,728.00\n"
                    "BI:                                 5.00\n"
                    "IVA                                 0.80\n"
                    "BI 8%:                             10.00\n"
                    "IVA 8%                              0.80\n"
                    "----------------------------------------\n"
                    "TOTAL:                         61,744.60\n"));
    EXPECT_EQ(checkPrinter(false, printer).number, 1) << "a copy is no receipt";
}

}  // namespace shop::sales
