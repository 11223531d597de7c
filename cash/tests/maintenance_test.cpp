/*
 * Plays scripted key presses against two cash windows and checks what they list, store, print and
 * refuse. Most tests first place movements in a register with collect, let run play the script,
 * and then read the rows back from the database. MANTENIMIENTOCAJA_BRW starts without a register,
 * so its scripts choose one with showRegister, while MANTENIMIENTOCAJAFACTURA_BRW starts on the
 * signed-in cashier. Every script ends by closing its window with Esc.
 */
#include "cash/tests/fixture.h"
#include "data/tables/cajah.h"
#include "runtime/print/report.h"
#include "runtime/values/picture.h"

using namespace ui;

namespace shop::cash {

namespace {

/** While it lives, it keeps the text of what would come out of the printer. */
struct Printer {
    struct Sheet final : print::Output {
        void end(const std::shared_ptr<const print::Pages>& pages, const print::Request&) override {
            text = pages->lines(0);
        }
        std::string text;
    };
    // The sheet exists before this body runs, because member initializers come first. The
    // destructor sets the output to null and does not put back an earlier one, so only one Printer
    // should live at a time.
    Printer() { print::Output::usual = sheet; }
    ~Printer() { print::Output::usual = nullptr; }
    std::shared_ptr<Sheet> sheet = std::make_shared<Sheet>();
};

class MaintenanceOn : public CashShop {
  protected:
    static void showRegister(User& u, const std::string& code) {
        u.type(code);
        u.press(key::F2);
    }
    // Takes the amount as the cashier types it. The line breaks move from field to field, so the
    // text depends on their order: amount, description, kind.
    static void enterWithdrawal(User& u, const std::string& amount) {
        u.press(key::Insert);
        EXPECT_EQ(u.value("Tipo de movimiento"), "INI");
        u.type("\n" + amount + "\nRetiro para el banco\nMM");  // the second kind that begins with M
        u.shot("cash/movement.png");
        u.press(key::Alt + 'A');
    }
    // Selects the old content first, so that the new text replaces it. Callers end the text with a
    // line break to leave the field, which makes the window react.
    static void retype(User& u, const char* field, const std::string& text) {
        u.click(field);
        u.press(key::Ctrl + 'A');
        u.type(text);
    }
    const std::string today = qv::Picture("d06").show(qv::Date::today());
};
ON_BOTH_DATABASES(MaintenanceOn);

}  // namespace

TEST_P(MaintenanceOn, TheListFollowsRegisterAndDates) {
    collect("M1", 6, 1'234'567.5);
    collect("M2", 0, 5, oddUser);
    CajaM old = collect("M3", 0, -7);
    old.fecemis = qv::Date(2020, 1, 2);
    qv::update(old);
    run("MANTENIMIENTOCAJA_BRW", [&](User& u) {
        u.press(key::Alt + 'A');
        told(u, "No ha seleccionado la caja");
        showRegister(u, "ANA");
        EXPECT_TRUE(u.shows("Ana Quintero"));
        EXPECT_EQ(u.lines(), Lines{"FAC\tM1\t" + today + "\t\t1,234,567.50\tOtros"});
        retype(u, "Fecha desde:", "02/01/2020\n");
        EXPECT_EQ(u.lines().at(0), "FAC\tM3\t02/01/2020\t\t(7.00)\tEfectivo");
        u.screen(1024, 768);
        u.shot("cash/maintenance.png");
        // This code holds both kinds of quotation mark and two hyphens. Finding just M2 shows that
        // it reaches the query as a value and not as part of the statement.
        retype(u, "Cajero:", std::string(oddUser) + "\n");
        EXPECT_EQ(u.rows(), 1);
        retype(u, "Cajero:", "NADIE\n");
        EXPECT_TRUE(u.shows("***No existe como usuario***"));
        EXPECT_FALSE(u.shows("Imprimir"));
        u.press(key::Esc);
    });
}

TEST_P(MaintenanceOn, AWithdrawalLowersTheRegisterAndIsShownPositive) {
    run("MANTENIMIENTOCAJA_BRW", [&](User& u) {
        showRegister(u, "ANA");
        enterWithdrawal(u, "50");
        EXPECT_EQ(u.lines(), Lines{"MOV-\t\t" + today + "\tRetiro para el banco\t(50.00)\tEfectivo"});
        u.press(key::Enter);
        // The row holds -50.00, but the form shows the amount without its sign. Saving puts the
        // sign back, so the 60 typed next is stored as -60.00.
        EXPECT_EQ(u.value("Monto:"), "50.00");
        EXPECT_FALSE(u.enabled("Tipo de movimiento"));
        u.type("\n60");
        u.press(key::Alt + 'A');
        EXPECT_EQ(all<CajaM>().at(0).montocobrado.text(), "-60.00");
        EXPECT_EQ(all<CajaH>().size(), 1U);
        u.press(key::Delete);
        told(u, "¿Desea borrar el movimiento MOV- de -60.00?", "Sí");
        u.press(key::Esc);
    });
    EXPECT_EQ(states(), "");
}

TEST_P(MaintenanceOn, AChangeKeepsKindsThatTheFormDoesNotOffer) {
    CajaM cam = collect("M1", 6, 10);
    cam.tiptran = "CxC";
    qv::update(cam);
    run("MANTENIMIENTOCAJA_BRW", [](User& u) {
        showRegister(u, "ANA");
        u.type("\n\n12\n");
        retype(u, "Cód. banco:", "NINGUNO\n");
        u.press(key::Down), u.press(key::Enter);  // in the picker, which chooses no row for an unknown code
        u.press(key::Alt + 'A');
        u.press(key::Esc);
    });
    qv::reread(cam);
    EXPECT_EQ(cam.tiptran + " " + std::to_string(cam.tipocobro) + " " + cam.montocobrado.text() + " " + cam.codbanco,
              "CxC 6 12.00 B1");
}

TEST_P(MaintenanceOn, AMovementThatIsNotPendingIsOnlyViewed) {
    const CajaM cam = collect("M1", 0, 10);
    run("MANTENIMIENTOCAJA_BRW", [&](User& u) {
        showRegister(u, "ANA");
        u.type("\n\n99");
        // elsewhere waits for the other station, so the movement is set aside after 99 was typed
        // but before it is saved. The stored 10.00 must survive.
        elsewhere([&] { setAside(cam); });
        u.press(key::Alt + 'A');
        told(u, "Otra estación borró este movimiento o lo pasó a un depósito. No se cambió nada.");
        u.click("Salir");
        // Delete comes first because Enter, after its message, leaves the form open for viewing.
        // The amount is read from that form, and the next Esc closes it.
        for (const int key : {key::Delete, key::Enter}) {
            u.press(key);
            told(u, "Este movimiento está apartado para un depósito: solo se puede consultar.");
        }
        EXPECT_EQ(u.value("Monto:"), "10.00");
        u.press(key::Esc);
        takeBack(cam);
        dct->eliminacaja = false;
        u.press(key::Delete);
        told(u, "Ud. no está autorizado para borrar movimientos de caja.");
        u.press(key::Esc);
    });
    EXPECT_EQ(all<CajaM>().at(0).montocobrado.text(), "10.00");
}

TEST_P(MaintenanceOn, TheCashiersReportAddsUpToHerList) {
    create({"ProCliML"});
    collect("M1", 0, 100);
    collect("M2", 4, 20);
    collect("M3", 6, 3);
    collect("AJENO", 0, 5000, oddUser);
    CajaM later = collect("FUTURO", 0, 7000);
    later.fecemis = qv::Date::today() + 1;
    qv::update(later);
    const Printer printer;
    run("MANTENIMIENTOCAJAFACTURA_BRW", [](User& u) {
        enterWithdrawal(u, "30");
        u.click("Fecha hasta:");
        u.press(key::Ctrl + 'A');
        u.press(key::Delete);
        u.press(key::Alt + 'I');
        u.answer("Sí");
        // The four rows are M1, M2, M3 and the withdrawal. AJENO is in another register and FUTURO
        // is dated tomorrow, which must stay out even with the upper date emptied.
        EXPECT_EQ(u.rows(), 4);
        u.press(key::Esc);
    });
    const std::string& paper = printer.sheet->text;
    // Cash gives 100 - 30 = 70.00, the other kinds 20 + 3 = 23.00, and both together 93.00.
    for (const char* sum : {"70.00", "23.00", "93.00"}) EXPECT_NE(paper.find(sum), std::string::npos) << paper;
}

TEST_P(MaintenanceOn, ACashierOnlyAddsToHerOwnRegister) {
    collect("M1", 0, 5, oddUser);
    run("MANTENIMIENTOCAJAFACTURA_BRW", [](User& u) {
        EXPECT_EQ(u.value("Cajero:"), "ANA");
        // A typed minus sign is not turned around: -30 is stored as -30.00, just as an unsigned 50
        // becomes -50.00.
        enterWithdrawal(u, "-30");
        EXPECT_EQ(u.rows(), 1);
        for (const int key : {key::Enter, key::Delete}) {
            u.press(key);
            EXPECT_TRUE(u.message().starts_with("Desde esta ventana no se puede")) << u.message();
            u.answer("Aceptar");
        }
        u.shot("cash/own-register.png");
        u.press(key::Alt + 'I');
        told(u, "Desea imprimir el reporte de movimiento de caja de hoy ?", "No");
        u.press(key::Esc);
    });
    EXPECT_EQ(all<CajaM>().at(0).codcaja + all<CajaM>().at(0).montocobrado.text(), "ANA-30.00");
}

}  // namespace shop::cash
