/*
 * Runs sendElectronic against a simulated service and a station file, on both databases, to pin
 * down which number a document gets and that it arrives once. A test sets the service's mood, the
 * numbers it knows and the station's range, sends stored sales, and then compares the questions
 * asked, the documents that arrived, the stored header and the last number in the file. Statements
 * within a test depend on their order, because numbers used by one send decide those of the next.
 */
#include "sales/fiscal/electronic.h"

#include "addons/kelbadds.h"
#include "addons/tests/standin.h"
#include "sales/fiscal/issued_document.h"
#include "tests/support/till.h"

namespace shop::sales {

namespace {

class Electronic : public FiscalTill {
  protected:
    // The members are constructed before this body runs, so the service already has its address.
    Electronic() { useService(service.url); }

    Issued send(const std::string& control) { return sendElectronic(control, caller); }
    // Reads the file anew at each call and so sees what the last send wrote. A key that is not
    // there gives an empty text.
    static std::string lastUsed(const char* key = "UltCorrelativo", const char* section = "Factura Electronica") {
        return host::Ini(file("Quorvis.ini")).get(section, key);
    }
    // Looks into the latest document that arrived; at least one must have.
    std::string sent(const char* element) const { return elementOf(service.documents().back(), element); }

    StandIn service;
    Caller caller;
};
ON_BOTH_DATABASES(Electronic);

}  // namespace

// The amounts follow from two lines, 27.00 at 16% and 20.00 at 8%. The discount of 4.70 is a tenth
// of 47.00 and lowers both bases, to 24.30 and 18.00. Their taxes are 3.89 (from 3.888) and 1.44,
// together 5.33, and 42.30 + 5.33 = 47.63.
TEST_P(Electronic, AnInvoiceIsSentWithItsAmountsAndRemembered) {
    // The characters with a meaning in XML must arrive escaped, while the bar becomes a blank and
    // the quotes stay as they are.
    changeCustomer([](ProCliML& pro) { pro.nombre = "Pérez & \"Hijos\" | <SA>", pro.dircorreo = "ana@example.com"; });
    const std::string control = sell("4.70");
    // The rates expected below are still those of the sale, so a document must not pick up rates
    // set after it was stored.
    setting("IVAA", "19", "Sistemas");  // changed since
    EXPECT_EQ(send(control).number, 10);
    EXPECT_EQ(service.questions(), "FE10 ") << "nothing was used yet";
    const CpdocuML cpd = headerOf(control);
    const std::pair<const char*, std::string> expected[] = {
        {"Nombre", "Pérez &amp; \"Hijos\"   &lt;SA&gt;"},
        {"Correo", "ana@example.com"},
        {"Impuestos",
         "<Impuesto><Codigo>01</Codigo><Base>24.30</Base><Tasa>16.00</Tasa><Monto>3.89</Monto></Impuesto>"
         "<Impuesto><Codigo>01</Codigo><Base>18.00</Base><Tasa>8.00</Tasa><Monto>1.44</Monto></Impuesto>"},
        {"Item",
         "<Signo>1</Signo><Codigo>P1</Codigo><Descripcion>Producto P1</Descripcion><Exento>0</Exento><Cantidad>3"
         "</Cantidad><Precio>10.00</Precio><Neto>9.00</Neto><Impuesto>3.89</Impuesto><Tasa>16.00</Tasa><Descuento>-3.00"
         "</Descuento><Comentarios>Comentarios</Comentarios><Unidad>" +
             clipped(stored("P1").unidad) + "</Unidad>"},
        {"FechaE", "2026-03-10 " + moment(cpd.fecemis, cpd.hora).substr(11)},
        {"DesdeRgo", "10"},
        {"CancelE", "47.63"},
        {"Descont1", "4.7"},
        {"TotalTAX", "5.33"},
        {"TotalItems", "42.3"},
        {"totalGravable", "42.3"},
        {"DesctoParcial", "3"},
        {"TotalFactura", "47.63"},
        {"NroFacturaDev", ""}};
    for (const auto& [element, value] : expected) EXPECT_EQ(sent(element), value) << element;
    EXPECT_EQ(cpd.montotot.text(), "47.63");
    EXPECT_EQ(cpd.com_fiscal, 10);
    const FECorrel fec = electronicRecord(control);
    EXPECT_EQ(fec.precon + " " + fec.uuid + " " + fec.fechoraemis, "FE10 id-FE10 2026-01-02 03:04:05");
    EXPECT_EQ(lastUsed(), "10");
    // Sending it again gives the stored number back and no second document arrives.
    EXPECT_EQ(send(control).number, 10);
    EXPECT_EQ(service.documents().size(), 1u);
}

TEST_P(Electronic, TheSearchForTheNumberAlwaysEnds) {
    // The range runs from 10 to 20. The search starts at the last number used, or at 10 if that
    // lies below the range, and goes up while the service knows the number. With 10 and 11 known
    // it asks for 10, 11 and 12 and takes 12. A last number that the service does not know, 14, is
    // not reused: 15 is taken, with a note. With 18 to 25 known it stops after 20, the end of the
    // range.
    const struct {
        const char* name;
        int used, knownFrom, knownTo;
        StandIn::Mood mood;
        const char* questions;
        int number;  // 0: nothing is sent
        std::size_t notes;
    } cases[] = {
        {"further on", 10, 10, 11, StandIn::fine, "10 11 12 ", 12, 0},
        {"unknown last one", 14, 0, 0, StandIn::fine, "14 15 ", 15, 1},
        {"a new range", 3, 0, 0, StandIn::fine, "10 ", 10, 0},
        {"a lost station file", 0, 10, 11, StandIn::fine, "10 11 12 ", 12, 0},
        {"all used", 18, 18, 25, StandIn::fine, "18 19 20 ", 0, 0},
        {"nonsense", 10, 10, 11, StandIn::nonsense, "", 0, 0},
        {"no answer", 10, 10, 11, StandIn::losesAnswer, "10 ", 0, 0},
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(one.name);
        StandIn own;
        own.statusMood = one.mood;
        // Where both bounds are 0 the service merely knows "0", which lies outside the range and
        // is not asked for.
        for (int number = one.knownFrom; number <= one.knownTo; ++number) own.know(std::to_string(number));
        setting("Url", own.url), setting("Prefijo", ""), setting("UltCorrelativo", std::to_string(one.used));
        const Issued issued = send(sell());
        EXPECT_EQ(own.questions(), one.questions);
        EXPECT_EQ(issued.number, one.number) << issued.refused;
        EXPECT_EQ(issued.notes.size(), one.notes);
        EXPECT_EQ(own.documents().size(), issued ? 1u : 0u);
        // The last number in the file moves on only with success; a failed search leaves it as it
        // was.
        EXPECT_EQ(lastUsed(), std::to_string(issued ? one.number : one.used));
    }
}

// The first three sales try 10, 11 and 12. The first arrives without an answer, the second does
// not arrive, the third is refused. So 10 and 11 stay reserved for their documents, and 12 is free
// for the fourth.
TEST_P(Electronic, ANumberInDoubtIsNoOtherDocumentsAndARefusedOneIsFree) {
    const std::string taken = sell(), notTaken = sell(), refused = sell(), next = sell();
    for (const auto& [control, mood] : {std::pair(taken, StandIn::losesAnswer), std::pair(notTaken, StandIn::hangsUp),
                                        std::pair(refused, StandIn::refuses)}) {
        service.mood = mood;
        EXPECT_FALSE(send(control));
        EXPECT_EQ(headerOf(control).com_fiscal, 0);
    }
    service.mood = StandIn::fine;
    EXPECT_EQ(send(next).number, 12);
    EXPECT_EQ(unsentDocuments().size(), 3u);
    EXPECT_EQ(send(notTaken).number, 11);
    // Settling 11 late must not turn the last number back from 12.
    EXPECT_EQ(lastUsed(), "12");

    // With another prefix and range, the first sale still comes to its old number 10, and the file
    // keeps its 0 because 10 is not from this range. The refused sale holds no number any more and
    // takes 500.
    setting("Prefijo", "OTRA"), setting("Desde", "500"), setting("Hasta", "600"), setting("UltCorrelativo", "0");
    EXPECT_EQ(send(taken).number, 10) << "another station finds it";
    EXPECT_EQ(electronicRecord(taken).uuid, "id-FE10");
    EXPECT_EQ(lastUsed(), "0");
    EXPECT_EQ(send(refused).number, 500);
    EXPECT_EQ(service.documents().size(), 4u);
}

TEST_P(Electronic, ATryThatArrivesDuringItsRepeatCounts) {
    struct Overtaken : Caller {
        StandIn* service;
        std::string call(Function function, const std::string& request) override {
            const std::string answer = Caller::call(function, request);
            // The answer was fetched before this, so the first question of the repeat still hears
            // that FE10 is unknown although the earlier try arrives right after it.
            service->know("FE10");
            return answer;
        }
    } overtaken;
    overtaken.service = &service;
    const std::string control = sell();
    service.mood = StandIn::hangsUp;
    EXPECT_FALSE(send(control));
    service.mood = StandIn::fine;
    EXPECT_EQ(sendElectronic(control, overtaken).number, 10);
    // Nothing was added by the repeat: its 10 comes from recognising the earlier try.
    EXPECT_TRUE(service.documents().empty());
}

TEST_P(Electronic, AFirstNumberThatAnotherStationSettledIsNotGivenAgain) {
    const std::string first = sell(), second = sell();
    service.mood = StandIn::losesAnswer;
    EXPECT_FALSE(send(first));
    service.mood = StandIn::fine;
    // The changed range makes this station settle 10 without noting it as its own last number,
    // which sets up the case below.
    setting("Desde", "500"), setting("Hasta", "600");
    EXPECT_EQ(send(first).number, 10);

    setting("Desde", "10"), setting("Hasta", "20");  // this station never learnt of it
    const Issued issued = send(second);
    EXPECT_EQ(issued.number, 11) << issued.refused;
    EXPECT_EQ(service.documents().size(), 2u);
}

TEST_P(Electronic, AnInvoiceThatAnotherStationSendsAtTheSameMomentArrivesOnce) {
    // Doubles the invoice request alone; other calls go through once. The second request thus
    // meets a number that has just been taken by the same invoice.
    struct Overtaken : Caller {
        std::string call(Function function, const std::string& request) override {
            if (function == _feFacturaElectronica)
                Caller::call(function, request);  // the other's, whose answer is lost
            return Caller::call(function, request);
        }
    } overtaken;
    // Takes number 10 with the ordinary caller, so the doubled invoice has to get 11.
    ASSERT_TRUE(send(sell()));
    const std::string control = sell();
    EXPECT_EQ(sendElectronic(control, overtaken).number, 11);
    EXPECT_EQ(send(control).number, 11);
    EXPECT_EQ(service.documents().size(), 2u);
}

TEST_P(Electronic, ACreditNoteInTestModeUsesItsOwnNumbersAndAddress) {
    constexpr auto demo = "Factura Electronica demo";
    setting("ModoPrueba", "1");
    useService(service.url, demo);
    setting("email", "pruebas@example.com", demo), setting("Prefijo_NC", "NC", demo);
    setting("Desde_NC", "1", demo), setting("Hasta_NC", "9", demo), setting("UltCorrelativo_NC", "4", demo);
    // The last number used, 4, is known to the service, so the note gets 5.
    service.know("NC4");
    Draft draft(SaleKind::returned, rules());
    welcome(draft);
    draft.put(typed(draft, "P1", 1));
    // The record must exist before the send, as the reference to the returned invoice and the
    // reason in the document are taken from it.
    FECorrel fec;
    fec.control = saveSale(draft).control;
    fec.tipofac = "B", fec.precon = "FE10", fec.uuid = "id-FE10", fec.motivonc = "2";
    qv::insert(fec);
    EXPECT_EQ(send(fec.control).number, 5);
    EXPECT_EQ(sent("TipoFac") + sent("Signo") + " " + sent("NroFacturaDev") + " " + sent("UUIDNroFacturaDev") + " " +
                  sent("TipoDevol") + " " + sent("Correo"),
              "B-1 FE10 id-FE10 2 pruebas@example.com");
    EXPECT_EQ(lastUsed("UltCorrelativo_NC", demo), "5");
    // The section for normal operation stays untouched by test mode.
    EXPECT_EQ(lastUsed("UltCorrelativo_NC"), "");
    EXPECT_EQ(headerOf(fec.control).com_fiscal, 5);
}

}  // namespace shop::sales
