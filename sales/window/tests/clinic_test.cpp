/*
 * Drives the clinic's sale window by keyboard and checks the stored documents, stock and printed
 * text. The fixture stores the user's rights, a patient, a specialist and four tests, and sends
 * print output to memory; invoice() then opens the window with a script, which ends in leave().
 * Settings and records must be changed before the window that is to see them opens. Some tests go
 * past the window and fill a Draft directly, to compare or refuse lines without any keys.
 */
#include "data/documents/kinds.h"
#include "data/documents/line_store.h"
#include "data/tables/propro.h"
#include "data/tables/secusuml.h"
#include "data/tables/serbaremosc.h"
#include "data/tables/servidores.h"
#include "data/tables/ventasabiertas.h"
#include "runtime/print/report.h"
#include "sales/core/lab_tests.h"
#include "sales/window/sale_procedures.h"
#include "tests/support/till.h"

using namespace ui;

namespace shop::sales::window {

namespace {

// Successive print jobs are appended to one string, so a test can look for text from any of them,
// and an empty string shows that no job delivered text.
struct Papers final : print::Output {
    void end(const std::shared_ptr<const print::Pages>& pages, const print::Request&) override {
        all += pages->lines(0);
    }
    std::string all;
};

/** C1 pays, H1 is a patient and M1 a specialist. T1 and T2 are tests of the first group, T3 of the second. */
class Clinic : public Till {
  protected:
    Clinic() {
        SecUsuML sec;
        sec.prime();
        sec.coduser = sec.descrip = "CAJA1", sec.zommrptdefault = 100, sec.serfactura = sec.serpresup = true;
        qv::insert(sec);
        // The apostrophe and the bar are deliberate: the first test expects this name back
        // unchanged from both the database and the paper.
        party(docSide::customer, "H1", "Inés O'Hara | Ruiz");
        party(docSide::supplier, "M1", "Proveedor");
        Servidores svd;
        svd.codser = "M1", svd.nombre = "Dra. Vega";
        qv::insert(svd);
        // The last argument becomes tipinv. On the second tab the first test finds one row, so T4,
        // with 0 there, is not listed beside T3, while T1 of the first group is listed in spite of
        // its 0.
        test("T1", 10, "SANGRE", 0), test("T2", 20, "SANGRE", 1), test("T3", 40, "ORINA", 1), test("T4", 5, "ORINA", 0);
        // These must equal what test() writes into codigo and grupoinv, or the tabs of the
        // laboratory window would have no products to match.
        dct->departamento = "LAB", dct->grupoinv1 = "SANGRE", dct->grupoinv2 = "ORINA";
        dct->actespera = dct->actdesctoglobal = true, dct->facpre = dct->facesp = dct->facput = false;
        print::Output::usual = papers;
    }
    // Output::usual outlives the fixture, so it is reset here; otherwise later prints would still
    // go to this test's papers.
    ~Clinic() override { print::Output::usual = nullptr; }

    static void party(int side, const char* code, const char* name) {
        ProCliML pro;
        pro.prime();
        pro.tipreg = static_cast<std::uint8_t>(side), pro.codigo = code, pro.nombre = name, pro.direcc1 = "Calle 9";
        qv::insert(pro);
    }
    static void test(const char* code, int price, const char* group, std::uint8_t service) {
        InventML inv = product(code, price, 50);
        inv.codigo = "LAB", inv.grupoinv = group, inv.tipinv = service, inv.marca = 1, inv.imppor2 = 2;
        qv::insert(inv);
    }
    // Sets a flag on a product that is already stored, keeping its other fields; it can switch a
    // flag on but not off.
    static void change(const char* code, bool InventML::* flag) {
        InventML inv = stored(code);
        inv.*flag = true;
        qv::update(inv);
    }
    // The arguments are the movimiento and tipsalida of a document kind, in the order in which the
    // test of other kinds takes them from kindOf(). Here they are those of an invoice.
    static void invoice(Hook<void(User&)> script) {
        play([] { FacturacionconCONSULTORIOS_Form(1, 0); }, std::move(script));
    }
    // An open line form has to be left with Up before Salir can be clicked, and the window then
    // asks for confirmation.
    static void leave(User& u) {
        if (u.title() == "Agregando detalle") u.press(key::Up);
        u.click("Salir"), u.answer("Sí");
    }
    static SaleRules clinicRules() { return SaleRules::now(SaleVariant::clinic); }

    std::shared_ptr<Papers> papers = std::make_shared<Papers>();
};
ON_BOTH_DATABASES(Clinic);

}  // namespace

TEST_P(Clinic, AnInvoiceIsWrittenHeldTakenUpAndSavedByKeyboard) {
    createTheOthers();
    Vendedores ven;
    ASSERT_TRUE(qv::first(ven, {}));
    ven.nombreformatofac = "FacturaClinica.rpt";
    qv::update(ven);
    glo->copias = 1, dct->facxregimen = true, dct->acc_totalcorto_fac = false;
    invoice([](User& u) {
        EXPECT_EQ(u.focus(), "Pagador:");
        // The payer's code leads on to the lines, so Up is needed to come back to the header for
        // the patient and the specialist.
        u.type("C1\n"), u.press(key::Up);
        u.press(key::Alt + 'H'), u.type("H1\n\n\n");
        EXPECT_EQ(u.focus(), "Cédula:");
        u.press(key::F6);
        u.type("\n\nM1\nAP-77\n12\n");
        u.press(key::Alt + 'L');
        ASSERT_EQ(u.title(), "Pruebas laboratorio");
        EXPECT_EQ(u.rows(), 2);
        // Ticks T2 for 20, then T3 on the second tab for 40, then T1 for 10. Coming back to the
        // first tab puts the cursor on its first row, or the last Space would untick T2; the sum
        // is 70.
        u.press(key::Down), u.press(key::Space), u.press(key::Alt + '2');
        EXPECT_EQ(u.rows(), 1) << "only the first tab lists products";
        u.press(key::Space), u.press(key::Alt + '1'), u.press(key::Space);
        EXPECT_EQ(u.value("Van:"), "70.00");
        u.press(key::Esc), u.answer("Sí");
        EXPECT_EQ(u.rows(), 3);
        // Holding the document empties the header. F5 then brings it back, and the four values
        // expected below join to H1, H1, M1 and 012, the number typed as 12.
        u.press(key::Alt + 'G');
        while (!u.message().empty()) u.press(key::Enter);
        EXPECT_EQ(u.value("Historia:"), "");
        u.press(key::F5), u.press(key::Enter), u.answer("Sí");
        EXPECT_EQ(u.value("Historia:") + u.value("Cédula:") + u.value("Especialista:") + u.value("Intermediario:"),
                  "H1H1M1012");
        u.press(key::Esc);
        EXPECT_EQ(u.focus(), "Monto paciente:");
        u.type("20\n");
        // Enter walks through the remaining fields until a message appears; the bound of 20 makes
        // a window that never speaks fail the test instead of hanging it.
        for (int i = 0; i < 20 && u.message().empty(); ++i) u.type("\n");
        if (u.message().starts_with("¿")) u.answer("Sí");
        told(u, "Recuerda generar la factura a cargo del paciente por un monto de 20.00");
        leave(u);
    });
    ASSERT_EQ(invoices().size(), 1u);
    const CpdocuML cpd = invoices()[0];
    // The patient's 20 is taken off before the tax of 16 percent: (70 - 20) * 1.16 = 58.00. The
    // document is in the patient's name although C1 pays.
    EXPECT_EQ(cpd.nomtit + " " + cpd.nroclave + " " + cpd.montotot.text(), "Inés O'Hara | Ruiz AP-77 58.00");
    for (const char* text : {"Inés O'Hara | Ruiz", "Dra. Vega", "AP-77", "A cargo del paciente", "58.00"})
        EXPECT_TRUE(has(papers->all, text));
    // test() stored marca as 1 for both, so a sum of 2 means that ticking rows left no trace in
    // the products.
    EXPECT_EQ(stored("T1").marca + stored("T4").marca, 2) << "label quantities are untouched";
    EXPECT_EQ(stored("T1").existencia, 49);
}

TEST_P(Clinic, AHeldInvoiceBringsItsNamesToWhoIsTiedToTheOccasionalPayer) {
    createTheOthers();
    party(docSide::customer, "C9", "?Contado");
    // With C9 as the default payer the window starts at the name instead of the payer's code.
    dct->actcliente = false, dct->valcliente = "C9";
    invoice([](User& u) {
        EXPECT_EQ(u.focus(), "Nombre:");
        u.type("Ana Ortega\n"), u.press(key::Alt + 'H'), u.type("H1\n");
        u.press(key::Alt + 'E'), u.type("M1\n");
        u.press(key::Alt + 'A');
        // Where the window asks for more about the payer, the missing data are typed and the step
        // to the lines is tried again.
        if (!u.message().empty()) u.answer("Aceptar"), u.type("J-1\nCalle 9\n"), u.press(key::Alt + 'A');
        u.type("T1\n\n\n\n"), u.press(key::Up);
        u.press(key::Alt + 'G');
        while (!u.message().empty()) u.press(key::Enter);
        EXPECT_EQ(u.value("Historia:"), "");
        u.press(key::F5), u.press(key::Enter), u.answer("Sí");
        EXPECT_EQ(u.message(), "");
        EXPECT_EQ(u.value("Historia:") + u.value("Especialista:"), "H1M1");
        EXPECT_EQ(u.rows(), 1);
        leave(u);
    });
}

TEST_P(Clinic, AnUnknownPayerIsAddedOnlyByWhoMayAndTelephonesHaveTheirForm) {
    createTheOthers();
    // Without this right an unknown code opens the list of customers; with it, and
    // activartelefonos, the second half expects a form that already holds the typed code.
    dct->creacliente = false;
    invoice([](User& u) {
        u.type("NUEVO\n");
        EXPECT_EQ(u.title(), "Clientes disponibles");
        u.press(key::Esc);
        leave(u);
    });
    dct->creacliente = dct->activartelefonos = true;
    invoice([](User& u) {
        u.type("NUEVO\n");
        EXPECT_EQ(u.title() + u.value("Historia/ID.Fiscal:"), "Datos pacienteNUEVO");
        u.press(key::Esc);
        if (!u.message().empty()) u.answer("Sí");
        u.type("C1\n");
        EXPECT_EQ(u.title(), "Agregando detalle...");
        // leave() compares the title without the dots, so it would not step out of this form by
        // itself.
        u.press(key::Up);
        leave(u);
    });
}

TEST_P(Clinic, ItsInvoiceAndReceiptAgreeWithThoseOfTheSale) {
    connectFiscalPrinter();
    changeCustomer([](ProCliML& pro) { pro.pormaxdesglo = 50; });
    glo->impfiscal = 1, dct->acc_totalcorto_fac = false;
    // One script serves both windows, so a difference in the amounts can't come from the keys. T1
    // and T3 make 50, and the 10 typed after the lines is taken off before tax: 40 * 1.16 = 46.40.
    const auto sell = [](User& u) {
        u.type("C1\n");
        for (const char* code : {"T1", "T3"}) {
            u.type(std::string(code) + "\n");
            for (int i = 0; i < 4 && !u.value("Producto:").empty(); ++i) u.type("\n");
        }
        u.press(key::Esc);
        u.type("10\n");
        for (int i = 0; i < 20 && !u.shows("Consulta PVP"); ++i) u.type("\n");
        EXPECT_TRUE(has(paper(), "46.40"));
        // Removed after the first sale so that its total can't satisfy the check of the second.
        std::filesystem::remove(file("ImpresoraSimulada.txt"));
        leave(u);
    };
    play(FacturacionconINFO_EIP, sell);
    invoice(sell);
    const std::vector<CpdocuML> both = invoices();
    ASSERT_EQ(both.size(), 2u);
    const auto sold = lineStore::read(both[0].control.str()), served = lineStore::read(both[1].control.str());
    const auto expectSameAmounts = [](const qv::Record& a, const qv::Record& b) {
        for (const qv::Column& column : a.table().columns) {
            // Only decimal columns are compared, since two documents differ rightly in such things
            // as their control number.
            if (column.kind != qv::Kind::decimal) continue;
            EXPECT_EQ(a.field(column.name).read().asText(), b.field(column.name).read().asText()) << column.name;
        }
    };
    expectSameAmounts(both[0], both[1]);
    for (std::size_t i = 0; i < 2; ++i) expectSameAmounts(sold.at(i).det, served.at(i).det);
    EXPECT_EQ(stored("T1").existencia, 48);
}

TEST_P(Clinic, ThePatientChangesOnlyWithHisNumber) {
    invoice([](User& u) {
        u.type("C1\n"), u.press(key::Up);
        u.press(key::Alt + 'H'), u.type("M1\n");
        ASSERT_EQ(u.title(), "Pacientes") << "a supplier is no patient";
        EXPECT_EQ(u.rows(), 2);
        u.shot("clinic/patients.png");
        u.press(key::Esc);
        // Joining focus and value checks both at once: the cursor is back in the field, and the
        // refused code is gone from it.
        EXPECT_EQ(u.focus() + u.value("Historia:"), "Historia:");
        u.press(key::F4), u.type("\nA mano\n\n\n\n");
        u.press(key::F4);
        told(u, "El facturador no se encuentra en el archivo de especialistas.");
        u.type("X\n");
        ASSERT_EQ(u.title(), "Especialistas");
        u.press(key::Enter);
        // Confirming the number without typing a new one must not fetch the name again, so the one
        // written by hand stays.
        u.press(key::Alt + 'H'), u.type("\n");
        EXPECT_EQ(u.value("Historia:") + " " + u.value("Especialista:"), "J-1 M1");
        EXPECT_EQ(u.value("Nombre:"), "A mano");
        leave(u);
    });
}

TEST_P(Clinic, ATestWaitsForItsSpecialistAndAnInvoiceIsSavedWithoutFormat) {
    change("T1", &InventML::usaservidor);
    glo->copias = 1;
    invoice([](User& u) {
        u.type("C1\n"), u.press(key::Up);
        u.click("Plantilla"), u.press(key::Space), u.click("Cerrar"), u.answer("Sí");
        // Leaving the lines is refused while T1 lacks its specialist; the loop below reopens that
        // line and presses Enter until the form for him comes up.
        u.press(key::Esc);
        told(u, "Existen servicios a los cuales no se les ha asignado el médico (servidor).|Modifique el renglón T1, " +
                    stored("T1").descrip1.str());
        u.press(key::Enter);
        for (int i = 0; i < 6 && u.title() != "Datos de servidor"; ++i) u.type("\n");
        u.type("M1\n\n");
        u.press(key::Esc);
        for (int i = 0; i < 8 && u.message().empty(); ++i) u.type("\n");
        EXPECT_TRUE(u.message().starts_with("El facturador no posee formato de factura asignada.|")) << u.message();
        u.answer("Aceptar");
        leave(u);
    });
    // The complaint about the format stops the printing and not the saving: one invoice is stored
    // and the papers stay empty.
    EXPECT_EQ(invoices().size(), 1u);
    EXPECT_EQ(papers->all, "");
}

TEST_P(Clinic, ThePatientOfACopyThatWasTakenBackGivesWayWhoeverPays) {
    party(docSide::customer, "H2", "Pedro Ruiz");
    // The quotes are saved in this order, and the copies below ask for them as 1, 2 and 3; the
    // third has no patient.
    for (const char* patient : {"H1", "H2", ""}) {
        Draft quote(SaleKind::quote, clinicRules());
        welcome(quote);
        quote.cpd.cedpaciente = quote.cpd.nompaciente = quote.cpd.cedtit = patient;
        quote.put(typed(quote, "T1", 1));
        const Payment payment(quote);
        ASSERT_TRUE(saveSale(quote));
    }
    dct->facdel = false;
    // Quote 1 is copied first and its line deleted, then quote next is copied. A patient who came
    // with the first copy is replaced, by H2 from quote 2 or by nobody from quote 3. One typed by
    // hand, as in the last case, survives the copy of quote 3.
    const struct {
        const char* payer;
        bool typed;
        const char *next, *patient;
    } cases[] = {{"", false, "2", "H2H2"},
                 {"C1\n", false, "2", "H2H2"},
                 {"", false, "3", ""},
                 {"C1\n", false, "3", ""},
                 {"C1\n", true, "3", "H2H2"}};
    for (const auto& c : cases)
        invoice([&](User& u) {
            const auto copy = [&](const std::string& number) {
                u.press(key::F3), u.type(number + "\n");
                u.answer("Sí"), u.answer("No");
            };
            u.type(c.payer);
            if (*c.payer) u.press(key::Up);
            copy("1");
            EXPECT_EQ(u.value("Historia:") + u.value("Cédula:"), "H1H1");
            u.press(key::Delete), u.answer("Sí");
            if (c.typed) u.press(key::Alt + 'H'), u.type("H2\n\n\n"), u.press(key::F6);
            copy(c.next);
            EXPECT_EQ(u.value("Historia:") + u.value("Cédula:"), c.patient) << c.payer << c.next;
            leave(u);
        });
}

TEST_P(Clinic, NeitherACorrectedPayerNorARefusalLosesWhatWasTyped) {
    dct->canmaxitem = 1;
    invoice([](User& u) {
        u.type("C1\n"), u.press(key::Up);
        u.press(key::Alt + 'H'), u.type("H1\n");
        u.press(key::Alt + 'P');
        EXPECT_EQ(u.value("Pagador:") + "/" + u.value("Historia:"), "C1/H1");
        u.type("C1\n"), u.press(key::Up);
        u.click("Plantilla"), u.press(key::Space), u.press(key::Down), u.press(key::Space);
        u.press(key::Esc), u.answer("Sí"), u.answer("Aceptar");
        ASSERT_EQ(u.title(), "Pruebas laboratorio") << "two lines are over the limit";
        // The refused choice keeps its ticks and the cursor on the second row, so one Space brings
        // it down to the single line that canmaxitem allows.
        u.press(key::Space), u.press(key::Esc), u.answer("Sí");
        EXPECT_EQ(u.rows(), 1);
        // With a line entered, going back to the payer asks first and annuls the document; the
        // earlier Alt+P, without lines, kept the patient.
        u.press(key::Alt + 'P'), u.answer("Sí");
        EXPECT_EQ(u.value("Historia:"), "") << "an annulled document takes its patient along";
        leave(u);
    });
}

TEST_P(Clinic, TickedTestsFollowTheRuleOfTypedLines) {
    setCompany([](ParameML& par) { par.actimp2 = true; });
    for (const char* payer : {"Contribuyente", "Exento"}) {
        Draft draft(SaleKind::invoice, clinicRules());
        welcome(draft);
        draft.pro.tipocli = payer, draft.precio = 0;
        ASSERT_EQ(addLabTests(draft, {"T3", "T2"}, {}).why(), "");
        // The ticked tests went in under precio 0 and the typed line is made under 3, and the
        // amounts must still agree.
        draft.precio = 3;
        const DetMovML ticked = draft.lines().at(0).det, usual = typed(draft, "T2", 1).det;
        for (const char* field : {"CODPRO", "TOTAL", "MONTOIMP", "MONTOIMP2", "MONTOCOS", "TIPTRAN"})
            EXPECT_EQ(ticked.field(field).read().asText(), usual.field(field).read().asText()) << payer << " " << field;
        draft.discard();
    }
}

TEST_P(Clinic, TickedTestsEnterTogetherOrNotAtAll) {
    change("T4", &InventML::procompuesto), change("T1", &InventML::usaserial);
    ProPro rpp;
    rpp.codpro = "T4", rpp.codpropro = "T2", rpp.cantidad = 2;
    qv::insert(rpp);
    Draft back(SaleKind::returned, clinicRules()), draft(SaleKind::invoice, clinicRules());
    welcome(back), welcome(draft);
    // Each refused call names T2, or T1, beside the code or limit that stops it. The check for
    // empty drafts thus proves that no acceptable test stayed behind.
    EXPECT_TRUE(addLabTests(back, {"T2", "T4"}, {}).refused()) << "a kit is not returned";
    EXPECT_TRUE(addLabTests(draft, {"T1", "T2"}, {.mostLines = 1}).refused());
    EXPECT_TRUE(addLabTests(draft, {"T2", "ZZ"}, {}).refused());
    EXPECT_TRUE(back.lines().empty() && draft.lines().empty());
    ASSERT_TRUE(addLabTests(draft, {"T1", "T4"}, {}).ok() && addLabTests(back, {"T1"}, {}).ok());
    // T4 is the second line, and its part is T2 with the 2 per kit stored in ProPro.
    EXPECT_EQ(draft.lines().at(1).parts.at(0).det.cantidad, 2);
    EXPECT_TRUE(checkLinesComplete(draft).refused() && checkLinesComplete(back).refused()) << "serials are missing";
}

TEST_P(Clinic, OnlyItsOwnWindowOffersADocumentAgainAndNeedsItsRight) {
    Draft left(SaleKind::invoice, clinicRules());
    welcome(left);
    left.cpd.cedpaciente = "H1";
    left.put(typed(left, "T1", 1));
    VentasAbiertas vab;
    ASSERT_TRUE(qv::first(vab, {}));
    // The draft is never saved, so its row among the open sales remains. With proceso at 0 the
    // clinic window offers it again, while the usual sale window must open without a word.
    vab.proceso = 0;
    qv::update(vab);
    play(FacturacionconINFO_EIP, [](User& u) {
        EXPECT_EQ(u.message(), "");
        leave(u);
    });
    invoice([](User& u) {
        u.answer("Continuar");
        EXPECT_EQ(u.value("Historia:"), "H1");
        leave(u);
    });
    play([] { FacturacionconCONSULTORIOS_Form(3, 0); },
         [](User& u) { told(u, "Ud. no esta autorizado para emitir este documento en la clínica."); });
}

TEST_P(Clinic, OtherKindsAreWrittenInTheSameWindow) {
    SecUsuML sec;
    ASSERT_TRUE(qv::first(sec, {}));
    // The fixture grants serfactura and serpresup alone; a return needs this right as well.
    sec.serdevfac = true;
    qv::update(sec);
    for (const SaleKind kind : {SaleKind::quote, SaleKind::order, SaleKind::deliveryNote, SaleKind::returned}) {
        play([&] { FacturacionconCONSULTORIOS_Form(kindOf(kind).movimiento, kindOf(kind).tipsalida); },
             [&](User& u) {
                 EXPECT_EQ(u.shows("Importar"), kind != SaleKind::returned);
                 u.type("C1\n"), u.press(key::Up);
                 u.press(key::Alt + 'H'), u.type("H1\n");
                 u.click("Plantilla"), u.press(key::Space), u.click("Cerrar"), u.answer("Sí");
                 u.press(key::Esc);
                 // The 2 is typed without Enter, because the first turn of the loop below confirms
                 // it.
                 if (u.focus() == "Monto paciente:") u.type("2");
                 for (int i = 0; i < 20 && !u.shows("Pagador:"); ++i) {
                     EXPECT_FALSE(u.message().starts_with("Recuerda"))
                         << "only an invoice leaves the patient another one";
                     u.type("\n");
                 }
                 leave(u);
             });
        CpdocuML cpd;
        // The kinds differ in tiptran, so each turn finds exactly the document it has just saved
        // for C1.
        cpd.tipreg = 1, cpd.codigo = "C1", cpd.tiptran = kindOf(kind).tiptran;
        const auto saved = rowsOf(cpd, CpdocuML::keycpd03, 3);
        ASSERT_EQ(saved.size(), 1u) << kindOf(kind).title;
        EXPECT_EQ(saved[0].cedpaciente, "H1");
    }
}

TEST_P(Clinic, TickedTestsCostWhatThePayersTariffSays) {
    createTheOthers();
    SERBaremosC barc;
    // The tariff gives T1 for 4 instead of 10, and T2 keeps its 20: together 24, and 24 * 1.16 =
    // 27.84 with tax.
    barc.nombrebaremo = "SEGURO", barc.codpro = "T1", barc.precio1 = 4;
    qv::insert(barc);
    changeCustomer([](ProCliML& pro) { pro.nombrebaremo = "SEGURO"; });
    invoice([](User& u) {
        u.type("C1\n"), u.press(key::Up);
        u.click("Plantilla"), u.press(key::Space), u.press(key::Down), u.press(key::Space);
        EXPECT_EQ(u.value("Van:"), "24.00") << "T2 is not in the tariff";
        u.shot("clinic/tests-by-tariff.png");
        u.press(key::Esc), u.answer("Sí");
        EXPECT_EQ(u.value("Total:"), "27.84");
        leave(u);
    });
}

}  // namespace shop::sales::window
