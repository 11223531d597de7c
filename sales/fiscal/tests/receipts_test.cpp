#include <fstream>
#include <sstream>

#include "data/tables/configfiscal.h"
#include "data/tables/poremitir.h"
#include "runtime/host/folders.h"
#include "sales/core/tests/shop.h"
#include "sales/fiscal/receipt.h"

namespace {

class Receipts : public Shop {
  public:
    Receipts() {
        clean();
        qv::createTable(qv::connectionOf(ConfigFiscal::description()), ConfigFiscal::description());
        qv::createTable(*station, PorEmitir::description());
        ConfigFiscal cfi;
        cfi.codigo = "1";
        cfi.modeloimpfiscal = 255;
        qv::insert(cfi);
        ProCliML pro;
        pro.tipreg = 1;
        pro.codigo = "C1";
        qv::get(pro);
        pro.pormaxdesglo = 50;
        qv::update(pro);
        add(product("P1", 10, 50));
        add(product("P2", 20, 50, 8));
    }
    ~Receipts() { clean(); }

    static void clean() {
        for (const char* name : {"KelbAdds.ini", "Recibo.ini", "ImpresoraSimulada.dat", "ImpresoraSimulada.txt"})
            std::filesystem::remove(host::programFolder() / name);
    }
    static void fault(const std::string& name) {
        std::ofstream(host::programFolder() / "KelbAdds.ini") << "Espera=30\nFalla=" << name << '\n';
    }
    static std::string paper() {
        std::ostringstream text;
        text << std::ifstream(host::programFolder() / "ImpresoraSimulada.txt").rdbuf();
        return text.str();
    }
    static std::string sell(const char* discount = "") {
        Draft draft(SaleKind::invoice, rules());
        welcome(draft);
        draft.put(typed(draft, "P1", 3, "10%"));
        draft.put(typed(draft, "P2", 1));
        Payment payment(draft);
        payment.montodes = discount;
        EXPECT_EQ(payment.discountTyped(), "");
        draft.cpd.montopag = 60;
        EXPECT_EQ(payment.paidTyped(), "");
        return saveSale(draft).control;
    }
    static Issued issue(const std::string& control) {
        Caller caller;
        return issueReceipt(control, caller);
    }
    static std::int32_t storedNumber(const std::string& control) {
        CpdocuML cpd;
        cpd.control = control;
        return qv::get(cpd) ? cpd.com_fiscal : -1;
    }
};

}  // namespace

TEST_P(Receipts, TotalOfTheReceiptIsThatOfTheDocument) {
    for (const char* discount : {"0", "4.70", "10%"}) {
        const std::string control = sell(discount);
        const Issued receipt = issue(control);
        ASSERT_TRUE(receipt) << receipt.refused;
        EXPECT_EQ(storedNumber(control), receipt.number);
        CpdocuML cpd;
        cpd.control = control;
        ASSERT_TRUE(qv::get(cpd));
        EXPECT_NE(paper().find(cpd.montotot.text() + "\nFACTURA " + std::to_string(receipt.number)), std::string::npos)
            << cpd.montotot.text() << "\n"
            << paper();
    }
}

TEST_P(Receipts, AfterAnyFaultThereIsExactlyOne) {
    int number = 0;
    for (const char* name : {"apagada", "sin papel", "se detiene", "muda", "pierde respuesta", "disparates"}) {
        SCOPED_TRACE(name);
        const std::string control = sell();
        fault(name);
        EXPECT_FALSE(issue(control));
        EXPECT_EQ(storedNumber(control), 0);
        fault("");
        EXPECT_EQ(issue(control).number, ++number);
        EXPECT_EQ(issue(control).number, number);
        EXPECT_EQ(storedNumber(control), number);
    }
    fault("pierde respuesta");
    const std::string lost = sell(), next = sell();
    EXPECT_FALSE(issue(lost));
    fault("");
    EXPECT_EQ(issue(next).number, number + 2);  // the lost one is found on the way
    EXPECT_EQ(storedNumber(lost), number + 1);
}

ON_BOTH_DATABASES(Receipts);
