// A month that the real saving routines have stored: its reports agree with each other and with the windows.
#include <tuple>

#include "data/documents/summary.h"
#include "data/tables/propro.h"
#include "reports/reports.h"
#include "runtime/testing/scripted_user.h"
#include "runtime/values/picture.h"
#include "sales/core/copy.h"
#include "tests/support/shop.h"
#include "tests/support/stock_room.h"

namespace shop::sales {

namespace {

struct Paper final : print::Output {
    void end(const std::shared_ptr<const print::Pages>& pages, const print::Request&) override {
        for (std::size_t page = 0; page < pages->size(); ++page) text += pages->lines(page) + "\n";
    }
    std::string text;
};

class ReportedMonth : public Shop {
  protected:
    using Goods = std::vector<std::tuple<const char*, int, const char*>>;  // code, quantity, discount

    ReportedMonth() {
        createTheOthers();
        glo->fecprodes = qv::Date(2026, 3, 1), glo->fecprohas = qv::Date(2026, 3, 31), glo->coduser = "CAJA1";
        add(product("A", qv::Number::of("3.33"), 100));
        add(product("B", qv::Number::of("19.99"), 100, 8));
        add(product("C", qv::Number::of("250.45"), 100, 31));
        InventML whole = product("K", 30, 0);
        whole.procompuesto = true;
        add(std::move(whole));
        for (const char* part : {"A", "B"}) {
            ProPro rpp;
            rpp.codpro = "K", rpp.codpropro = part, rpp.cantidad = 2;
            qv::insert(rpp);
        }
    }

    /** `paid` below 0: all of it. */
    static std::string save(SaleKind kind, const Goods& goods, int paid = -1, const char* discount = "0") {
        Draft draft(kind, rules());
        welcome(draft);
        for (const auto& [code, quantity, off] : goods) draft.put(typed(draft, code, quantity, off));
        Payment payment(draft);
        payment.montodes = discount;
        std::ignore = payment.discountTyped();
        if (paid >= 0) {
            draft.cpd.montopag = paid;
            std::ignore = payment.paidTyped();
        }
        const SavedSale sale = saveSale(draft);
        EXPECT_EQ(sale.refused, "");
        return sale.control;
    }

    /** The cells after the label, in the last line of a shipped list that begins with it. */
    static std::vector<std::string> line(const char* format, const std::string& label, int windows = 1) {
        reports::PrintRequest request;
        const auto paper = std::make_shared<Paper>();
        request.file = reports::formatFile({}, format), request.output = paper;
        request.values = {{"FechaDesde", glo->fecprodes}, {"FechaHasta", glo->fecprohas}};
        ui::play([&] { reports::runReport({}, request); },
                 [&](ui::User& u) {
                     if (windows > 0) u.click("Aceptar");
                     if (windows > 1) u.press(ui::key::Esc);  // all sellers
                 });
        std::vector<std::string> cells;
        std::size_t at = paper->text.rfind("\n" + label + "\t");
        EXPECT_NE(at, std::string::npos) << paper->text;
        if (at == std::string::npos) return {"", "", "", "", "", "", "", ""};
        for (at += label.size() + 1; paper->text[at] == '\t';) {
            const std::size_t end = paper->text.find_first_of("\t\n", ++at);
            cells.push_back(paper->text.substr(at, end - at));
            at = end;
        }
        return cells;
    }

    static std::vector<std::string> amounts(std::initializer_list<qv::Number> numbers) {
        std::vector<std::string> all;
        for (const qv::Number& number : numbers) all.push_back(qv::show(number, "n-21.2"));
        return all;
    }
};
ON_BOTH_DATABASES(ReportedMonth);

}  // namespace

TEST_P(ReportedMonth, AllReportsAgreeToTheCent) {
    save(SaleKind::invoice, {{"A", 7, "0"}, {"B", 3, "10%"}, {"C", 1, "0"}});
    save(SaleKind::invoice, {{"K", 2, "0"}, {"C", 2, "5%"}, {"A", 1, "0"}}, 100, "7%");
    save(SaleKind::returned, {{"B", 1, "0"}, {"K", 1, "0"}});
    CpdocuML note;
    note.control = save(SaleKind::deliveryNote, {{"A", 5, "0"}});
    ASSERT_TRUE(qv::get(note));
    save(SaleKind::deliveryNote, {{"A", 2, "0"}});
    Draft invoiced(SaleKind::invoice, rules());
    copyDocument(invoiced, note, Source::deliveryNote, false);
    Payment(invoiced).payAll();
    ASSERT_EQ(saveSale(invoiced).refused, "");
    tests::stockRoom::signInStorekeeper();
    tests::stockRoom::record(inventory::stockKind::charge(), "01", {{"A", 20}});
    tests::stockRoom::record(inventory::stockKind::discharge(), "01", {{"A", 3}});
    Draft held(SaleKind::invoice, rules());
    welcome(held);
    held.put(typed(held, "A", 11));
    ASSERT_EQ(holdSale(held).refused, "");
    Draft beingTyped(SaleKind::invoice, rules());
    welcome(beingTyped);
    beingTyped.put(typed(beingTyped, "A", 13));

    const Summary month = summaryOf(docSide::customer, glo->fecprodes, glo->fecprohas);
    ASSERT_EQ(month.invoices, 3);
    EXPECT_EQ(qv::Number(month.total), month.net + month.tax) << "the tax of all three rates";
    const std::string all = "Total general";
    EXPECT_EQ(line("VentasPorDia", all), amounts({month.net, month.tax, month.total}));
    EXPECT_EQ(line("VentasPorVendedor", all), amounts({month.net, month.tax, month.total}));
    EXPECT_EQ(line("VentasPorProducto", all), amounts({month.net, month.costs, month.profit}));
    EXPECT_EQ(line("ResumenOperaciones", all),
              amounts({month.cash, month.credit, month.net, month.costs, month.profit, month.tax, 0, month.tax}));

    ProCliML customer;
    customer.tipreg = docSide::customer, customer.codigo = "C1";
    ASSERT_TRUE(qv::get(customer));
    const std::string owed = amounts({customer.montodeb - customer.montocre}).front();
    EXPECT_NE(owed, "0.00");
    EXPECT_EQ(line("EstadosCuentaClientes", "Saldo cliente:").back(), owed);
    EXPECT_EQ(line("SaldosClientes", all).back(), owed);
    EXPECT_EQ(line("AntiguedadSaldos", all).back(), owed);

    EXPECT_EQ(line("ComisionesProducto", all, 2).back(), line("ComisionesVendedor", all, 2).front());
    const std::vector<std::string> card = line("Kardex", "Total A");  // in, out, balance
    EXPECT_EQ(qv::Number::of(card.back()), qv::Number(stored("A").existencia));
    EXPECT_EQ(100 + qv::Number::of(card[0]) - qv::Number::of(card[1]), qv::Number(stored("A").existencia));
    EXPECT_EQ(qv::Number::of(line("Existencias", "A")[1]), qv::Number(stored("A").existencia));
    EXPECT_EQ(line("CierreCaja", all, 0), line("MovimientosCaja", all));
    EXPECT_EQ(line("CierreCaja", all, 0).back(), line("CierreDiario", all).back());
}

}  // namespace shop::sales
