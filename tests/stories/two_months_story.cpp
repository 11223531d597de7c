// The first two months of a shop, by keyboard and mouse in the windows of the main program.
#include <string>

#include "data/company/company.h"
#include "data/company/numbers.h"
#include "data/menu/registry.h"
#include "data/tables/configfiscal.h"
#include "data/users/passwords.h"
#include "data/users/store.h"
#include "mainprog/frame.h"
#include "runtime/testing/scripted_user.h"
#include "tests/stories/new_shop.h"
#include "tests/stories/shop_sums/shop_sums.h"
#include "tests/support/returns.h"

using qv::Number;
using shop::reports::DateRange;
using tests::agree;
using ui::User;
namespace key = ui::key;

namespace {

const auto* const program = testing::AddGlobalTestEnvironment(new tests::MainProgram("two_months"));

constexpr auto mainWindow = "Menu Velmondo", cashCount = "Entrada/Salida de efectivo";

void open(User& u, std::initializer_list<const char*> items) {
    for (const char* item : items) u.click(item);
}

void enter(User& u, const char* caption, const std::string& text) {
    u.click(caption);
    u.press(key::Ctrl + 'A');
    u.type(text + "\t");
}

/** A document's number, as lists show it. */
std::string numbered(int document) {
    const std::string digits = std::to_string(document);
    return std::string(6 - digits.size(), '0') + digits;
}

/** In coins of one, and the rest in cents. */
void count(User& u, const Number& amount) {
    const std::int64_t cents = (amount * 100).whole();
    for (const auto& [coin, pieces] : {std::pair(0, cents / 100), {1, cents % 100}}) {
        if (!pieces) continue;
        u.press(key::Insert);
        u.press(key::Home);
        for (int i = 0; i < coin; ++i) u.press(key::Down);
        u.type("\n" + std::to_string(pieces) + "\n\n");
    }
}

/** Accepts all that is proposed, and counts the cash that comes and goes, until this window waits again. */
void finish(User& u, const std::string& window) {
    for (int step = 0; step < 40; ++step) {
        const std::string title = u.title();
        if (title == window) return;
        if (title == cashCount) {
            std::string amount = u.value(u.shows("Efectivo facturado") ? "Efectivo facturado" : "Cambio facturado");
            std::erase(amount, ',');
            count(u, Number::of(amount));
            u.press(key::Enter);
        } else if (u.message().starts_with("Desea imprimir"))
            u.answer("No");
        else if (u.message().starts_with("¿Desea Ud. eliminar (Consumir)"))
            u.answer("Sí");  // the order is done
        else if (title == "Observaciones" || title == "Emisión giros o letras de cambio")
            u.click("Aceptar");
        else if (u.focus() == "Descripción:")
            u.type("Abono\n");
        else
            u.press(key::Enter);
    }
    ADD_FAILURE() << "no way back to " << window;
}

void leave(User& u) {
    for (int step = 0; step < 9 && u.title() != mainWindow; ++step)
        if (u.message().empty())
            u.press(key::Esc);
        else
            u.answer("Sí");
}

/** Takes all papers. */
struct Printer final : print::Output {
    void end(const std::shared_ptr<const print::Pages>&, const print::Request&) override {}
};

/** The owner works in the office, and Marta at the till. */
class TwoMonths : public testing::TestWithParam<qv::Dialect> {
  protected:
    TwoMonths() { print::Output::usual = std::make_shared<Printer>(); }
    ~TwoMonths() override { print::Output::usual = nullptr; }

    void setUpCompanyAndTill(qv::Date day);
    void addPeople() const;
    void openMonth(qv::Date day);
    void chargeAndTransfer(qv::Date day);
    void sellAtTheTill(qv::Date day);
    void takeAdvance(qv::Date day);
    void sellInTheOffice(qv::Date day);
    void takeBack(qv::Date day);
    void collect(qv::Date day);
    void deliverAnOrder(qv::Date day);
    void closeAndDeposit(qv::Date day);
    void expectSums(DateRange days, const std::string& fiscalPaper, std::int32_t lastEvent);

    const std::string owner = shop::firstUser().code, marta = "MARTA";

    void signIn(qv::Date day, const std::string& user) {
        tests::setClock(day);
        shop_.signIn(day, user);
    }
    static void run(const char* procedure, const ui::Hook<void(User&)>& script) {
        ui::play([&] { shop::runProcedure(procedure); }, [&](User& u) { script(u); });
    }
    void work(qv::Date day, const std::string& user, const ui::Hook<void(User&)>& script) {
        signIn(day, user);
        ui::play(shop::mainprog::Main_Velmondo, [&](User& u) {
            script(u);
            u.press(key::F10);
        });
    }
    /** "M1T3" is the third television that came in the first month. */
    std::string serial(int number) const { return "M" + std::to_string(month_) + "T" + std::to_string(number); }

    tests::NewShop shop_{GetParam(), "pais=507\nEstacion=01\n"};
    int month_ = 0;
    int firstInvoice_ = 0;  // of the month
};
ON_BOTH_DATABASES(TwoMonths);

void TwoMonths::setUpCompanyAndTill(qv::Date day) {
    signIn(day, owner);
    run("UpdateParameML", [](User& u) {
        u.type("Ferretería El Tornillo\nCalle 5\n\n555-1234\nR.U.C.\n155-702-1189\n");
        u.press(key::Alt + 'I');
        enter(u, "Nombre impuesto principal:", "IVA");
        enter(u, "IVA-A (Normal):", "16");
        enter(u, "IVA-B (Reducido):", "8");
        enter(u, "IVA-C (Reducido):", "31");
        u.click("Aceptar");
        if (GetParam() == qv::Dialect::mariadb) u.answer("Aceptar");  // when other stations take the changes
    });
    ConfigFiscal cfi;
    cfi.codigo = "1";
    ASSERT_TRUE(qv::get(cfi));
    cfi.modeloimpfiscal = 255;  // the simulated printer, which no window offers
    qv::update(cfi);
    Till::fault("");
    run("UpdateParaEstacion", [](User& u) {
        u.press(key::Alt + 'F');
        u.click("¿ Impresora fiscal en ésta estación ?:");
        u.click("Aceptar");
    });
    run("UpdateParaEstacion_POS", [](User& u) {
        u.click("¿Control de flujo de efectivo?");
        u.click("Aceptar");
    });
    run("DENOMINACION", [](User& u) {
        for (const char* coin : {"Balboa\n1\n", "Centavo\n0.01\n"}) {
            u.press(key::Insert);
            u.type(coin);
            u.click("Aceptar");
        }
        u.press(key::Esc);
    });
    run("PARAMETROSCONSOLIDAR", [](User& u) {
        u.type("\n.\n.\n \nCXC\n");
        u.press(key::Alt + 'V');
        u.type("IVA\nFISCO\nDESCUENTOS\nDEVOLUCIONES\nCAJA\nRETENIDO\n");
        u.press(key::Alt + 'I');
        u.type("VENTAS CONTADO\nVENTAS CREDITO\nCOSTO\nINVENTARIO\nSERVICIOS CONTADO\nSERVICIOS CREDITO\n");
        u.press(key::Alt + 'A');
    });
}

void TwoMonths::addPeople() const {
    SecUsuML sec;
    ASSERT_TRUE(shop::findUser(owner, sec));
    sec.girfac = true;
    sec.valcobrador = "V1";
    qv::update(sec);
    ASSERT_EQ(shop::copyUser(sec, marta).why(), "");
    ASSERT_TRUE(shop::findUser(marta, sec));
    sec.factippos = sec.canautomat = sec.acc_totalcorto_fac = true;
    sec.actcliente = sec.actvendedor = sec.actdeposito = false;
    sec.valcliente = "ANA", sec.valvendedor = "V1", sec.valdeposito = "01";
    qv::update(sec);
}

/** The month after the last closing is the open one. */
void TwoMonths::openMonth(qv::Date day) {
    signIn(day, owner);
    const qv::Date closing = day - 1;
    run("UpdateParameML", [&](User& u) {
        u.press(key::Alt + 'F');
        u.type("0" + std::to_string(closing.month()) + std::to_string(closing.year()) + "\n");
        u.click("Aceptar");
    });
    EXPECT_EQ(shop::company().feccierre, closing);
}

void TwoMonths::chargeAndTransfer(qv::Date day) {
    work(day, owner, [&](User& u) {
        open(u, {"Movimientos", "Inventario", "Cargos de inventario"});
        std::string window = u.title();
        u.type("\n1\n\nRosa Díaz\nCompra\n\nCABLE\n200\nPINTURA\n100\nLICOR\n20\nSEMILLA\n50\nTV\n4\n");
        u.press(key::F3);
        u.type(serial(1) + "\n4\n\n\n");
        u.press(key::Esc);
        finish(u, window);
        leave(u);
        open(u, {"Movimientos", "Inventario", "Traslados o traspasos entre almacenes"});
        window = u.title();
        u.type("1\n2\nRosa Díaz\nSurtido\n\nCABLE\n40\nTV\n1\n" + serial(4) + "\n\n");
        u.press(key::Esc);
        finish(u, window);
        leave(u);
    });
}

/** Marta opens her register and sells for cash: twice at the till, and once in the sale window. */
void TwoMonths::sellAtTheTill(qv::Date day) {
    work(day, marta, [](User& u) {
        open(u, {"Datos generales", "Abrir caja"});
        count(u, Number::of("50.20"));
        u.press(key::Alt + 'A');
        u.press(key::F5);
        const std::string till = u.title();
        for (const char* code : {"CABLE", "CABLE", "CABLE", "PINTURA", "PINTURA"}) u.burst(std::string(code) + "\n");
        u.press(key::Esc);
        finish(u, till);
        for (const char* code : {"KIT", "KIT", "SEMILLA", "SEMILLA", "SEMILLA"}) u.burst(std::string(code) + "\n");
        u.press(key::Esc);
        u.type("\n200\n");
        finish(u, till);
        leave(u);
        u.click("Facturación");
        const std::string lines = u.title();
        u.type("CABLE\n4\n\n");
        u.press(key::Up);
        u.press(key::Esc);
        finish(u, lines);
        leave(u);
    });
}

void TwoMonths::takeAdvance(qv::Date day) {
    work(day, owner, [](User& u) {
        u.press(key::F6);
        u.type("OBRAS\n");
        const std::string account = u.title();
        u.press(key::Alt + 'N');
        u.press(key::Esc);
        u.answer("Sí");
        u.type("100\n");
        finish(u, account);
        u.click("Salir");
    });
}

void TwoMonths::sellInTheOffice(qv::Date day) {
    work(day, owner, [&](User& u) {
        u.press(key::F5);
        const std::string window = u.title();
        // On credit, at three rates, with a tenth off the first line and a twentieth off all
        u.type("OBRAS\n\n01\nCABLE\n10\n10%\nPINTURA\n5\n\nLICOR\n1\n\n");
        u.press(key::Up);
        u.press(key::Esc);
        enter(u, "Descuento global:", "5%");
        enter(u, "Monto a pagar:", "0");
        finish(u, window);
        // 232.00, of which the advance pays 40 and two bills 60 each
        u.type("OBRAS\n\n01\nTV\n2\n\n" + serial(1) + "\n" + serial(2) + "\n\n\n\n");
        u.press(key::Up);
        u.press(key::Esc);
        u.type("\n\n");
        u.answer("Sí");
        u.type("40\n72\n0\n0\n0\n0\n \n\n2\n\n\n30\n\nV1\n\n\n\n");
        finish(u, window);
        // By card, and without VAT
        u.type("EMBAJADA\n\n01\nCABLE\n4\n\n");
        u.press(key::Up);
        u.press(key::Esc);
        u.type("\n\n0\n0\n\n4111\n01\n");
        finish(u, window);
        leave(u);
    });
}

/** Two cash sales are paid back in part, a debt is lowered, and what bills still owe for becomes an advance. */
void TwoMonths::takeBack(qv::Date day) {
    work(day, owner, [&](User& u) {
        u.press(key::Ctrl + key::F5);
        const std::string window = u.title();
        for (const auto& [invoice, pieces] : {std::pair(0, std::string("1\n")),  // of the cable
                                              {1, "1\n"},                        // of the kits
                                              {3, "0\n2\n"},                     // of the paint
                                              {4, "1\n" + serial(2) + "\n"}}) {
            u.type(std::to_string(firstInvoice_ + invoice) + "\nMD\n\n" + pieces);
            u.press(key::Esc);
            finish(u, window);
        }
        leave(u);
    });
}

/** 200 of the invoice, 30 of them from the advance, and then a bill. */
void TwoMonths::collect(qv::Date day) {
    constexpr int documents = 2;  // the list of those that can be paid
    work(day, owner, [&](User& u) {
        u.press(key::F6);
        u.type("OBRAS\n");
        const std::string account = u.title();
        u.press(key::Alt + 'P');
        u.row("Factura " + numbered(firstInvoice_ + 3), documents);
        u.type("\n200\n\n");
        u.press(key::Esc);
        u.answer("Sí");
        u.type("30\n");
        finish(u, account);
        u.press(key::Esc);
        u.press(key::Alt + 'P');
        u.row("1/2", documents);
        u.type("\n60\n\n");
        u.press(key::Esc);
        u.answer("No");
        finish(u, account);
        u.click("Salir");
    });
}

/**
 * An order leaves in two deliveries, and some of it comes back. The rest is invoiced as one, and then a part of it credited
 * and a part returned.
 */
void TwoMonths::deliverAnOrder(qv::Date day) {
    constexpr int documents = 3;  // the list of those that a credit note can lower
    const auto copy = [](User& u, int key, const std::string& number) {
        u.press(key);
        u.row(number);
        u.press(key::Enter);
        u.answer("Sí");
        u.answer("No");  // the prices stay
    };
    const auto saveOnCredit = [](User& u, const std::string& window) {
        u.press(key::Esc);
        enter(u, "Monto a pagar:", "0");
        finish(u, window);
    };
    const std::string order = numbered(month_), invoice = numbered(firstInvoice_ + 6);
    const std::string deliveries[] = {numbered(2 * month_ - 1), numbered(2 * month_)};
    work(day, owner, [&](User& u) {
        open(u, {"Movimientos", "Ventas", "Recibir pedidos de clientes"});
        std::string window = u.title();
        u.type("OBRAS\n\n01\nCABLE\n12\n\nPINTURA\n6\n\n");
        u.press(key::Up);
        u.press(key::Esc);
        finish(u, window);
        leave(u);
        open(u, {"Movimientos", "Ventas", "Emitir notas de entrega a clientes"});
        window = u.title();
        u.type("OBRAS\n");
        copy(u, key::F4, order);
        u.row("CABLE");
        u.type("\n5\n\n");
        saveOnCredit(u, window);
        u.type("OBRAS\n");
        copy(u, key::F4, order);
        saveOnCredit(u, window);
        leave(u);
        open(u, {"Movimientos", "Ventas", "Devolución Notas de Entrega de Clientes"});
        window = u.title();
        u.type(deliveries[0] + "\nMD\n\n0\n2\n");
        u.press(key::Esc);
        finish(u, window);
        leave(u);
        u.press(key::F5);
        window = u.title();
        u.type("OBRAS\n");
        for (const std::string& delivery : deliveries) copy(u, key::F6, delivery);
        saveOnCredit(u, window);
        leave(u);
        u.press(key::F6);
        u.type("OBRAS\n");
        const std::string account = u.title();
        u.press(key::Alt + 'N');
        u.row("Factura " + invoice, documents);
        u.type("\n13.27\n\n");
        u.press(key::Esc);
        finish(u, account);
        u.click("Salir");
        u.press(key::Ctrl + key::F5);
        window = u.title();
        u.type(invoice + "\nMD\n\n0\n0\n7\n");
        u.press(key::Esc);
        finish(u, window);
        leave(u);
    });
}

/** All cash of both registers goes to the bank. */
void TwoMonths::closeAndDeposit(qv::Date day) {
    work(day, marta, [](User& u) {
        u.press(key::F5);
        u.press(key::Alt + 'Q');
        u.answer("Sí");
    });
    work(day, owner, [&](User& u) {
        open(u, {"Movimientos", "Bancos - Caja", "Movimiento caja (Depositos)"});
        for (const std::string& cashier : {owner, marta}) {
            u.press(key::F2);
            u.row(cashier);
            u.press(key::Enter);
            u.press(key::Alt + 'A');
        }
        u.press(key::Alt + 'G');
        u.answer("Sí");
        u.type("\n\nB1\nDP-" + std::to_string(month_) + "\nVentas\n\n");
        u.press(key::Insert);
        u.type("CAJA\n");
        u.press(key::Alt + 'A');
        u.press(key::Esc);
        u.press(key::Enter);
        u.press(key::Esc);
    });
}

/**
 * Both months have the same sales. Each line has its own VAT, in whole cents:
 *
 *     invoice                                              net      VAT
 *     3 CABLE, 2 PINTURA, scanned one by one             49.97     4.79   3 of 0.53 and 2 of 1.60
 *     2 KIT, 3 SEMILLA                                   83.31     9.60
 *     4 CABLE                                            13.32     2.13
 *     29.97 + 99.95 + 250.45, less 5 %                  361.35    85.92   on 28.47, 94.95 and 237.93
 *     2 TV                                              200.00    32.00
 *     4 CABLE for the embassy                            13.32     0.00
 *     back: 1 CABLE, 1 KIT, 2 PINTURA less 5 %, 1 TV   -171.31   -24.37   3.86, 34.80, 41.02 and 116.00 with VAT
 *     5 CABLE, 4 PINTURA and 7 CABLE, delivered before  119.92    12.79   a credit note forgives a tenth, 13.27
 *     back: 7 CABLE                                     -20.98    -3.36   for nine tenths of their price
 */
void TwoMonths::expectSums(DateRange days, const std::string& fiscalPaper, std::int32_t lastEvent) {
    const DateRange sinceOpening{days.from.addMonths(1 - month_), days.to};
    const Number atTheTill = Number::of("163.12");  // 54.76 + 92.91 + 15.45, the change taken off
    // 100 in advance, 72 + 170 + 60 from the builders, 3.86 + 34.80 paid back
    const Number cashInTheOffice = Number::of("363.34"), byCard = Number::of("13.32");
    EXPECT_TRUE(
        agree(tests::salesOf(days, fiscalPaper), {{"net", Number::of("648.90")}, {"VAT", Number::of("119.50")}}));
    EXPECT_TRUE(agree(tests::notesAndSalesOf(days)));
    EXPECT_TRUE(agree(tests::moneyOf(days), {{marta, atTheTill}, {owner, cashInTheOffice + byCard}}));
    EXPECT_TRUE(agree(tests::cashOfInvoices(days, lastEvent), {{marta, atTheTill}}));
    // 447.27 - 41.02 - 200 of an invoice, a bill of 60, and 132.71 - 13.27 - 24.34 of what was delivered;
    // 100 - 40 - 30 + 116 are left of the advances
    EXPECT_TRUE(agree(tests::debts(), {{"OBRAS", Number::of("361.35") * month_}}));
    EXPECT_TRUE(agree(tests::advances(), {{"OBRAS", Number(146) * month_}}));
    tests::Amounts deposited;
    for (int month = 1; month <= month_; ++month)
        deposited["DP-" + std::to_string(month)] = atTheTill + cashInTheOffice;
    EXPECT_TRUE(agree(tests::deposits(sinceOpening), deposited));
    // 200 - 3 - 4 - 4 - 10 - 4 + 1 + 2 - 12 + 7, with those in the kits; 100 - 2 - 2 - 5 + 1 + 2 - 6 + 2
    tests::Amounts stock{{"CABLE", 173}, {"PINTURA", 90}, {"LICOR", 19}, {"SEMILLA", 47}, {"TV", 3}};
    for (auto& [code, pieces] : stock) pieces = pieces * month_;
    EXPECT_TRUE(agree(tests::stockSince(sinceOpening), stock));
}

}  // namespace

TEST_P(TwoMonths, AllSumsAgreeWithEachOtherAndWithThoseWorkedOutByHand) {
    const qv::Date opening(2026, 3, 1);
    setUpCompanyAndTill(opening);
    tests::addGoodsAndCustomers();
    addPeople();
    for (const qv::Date first : {opening, opening.addMonths(1)}) {
        const DateRange days{first, first.addMonths(1) - 1};
        const std::size_t printed = Till::paper().size();
        const std::int32_t lastEvent = tests::lastRegisterEvent();
        ++month_;
        openMonth(first);
        firstInvoice_ = shop::comingNumber(&ParameML::nroinifac);
        chargeAndTransfer(first + 1);
        sellAtTheTill(first + 2);
        takeAdvance(first + 7);
        sellInTheOffice(first + 9);
        takeBack(first + 14);
        collect(first + 19);
        deliverAnOrder(first + 22);
        closeAndDeposit(days.to);
        expectSums(days, Till::paper().substr(printed), lastEvent);
    }
}
