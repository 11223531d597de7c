#include <regex>

#include "addons/tests/standin.h"
#include "data/tables/propro.h"
#include "reports/reports.h"
#include "runtime/values/picture.h"
#include "sales/fiscal/electronic.h"
#include "sales/fiscal/receipt.h"
#include "sales/fiscal/tests/till.h"

using qv::Number;

namespace {

// Keeps the text of the first page instead of printing it.
struct Sheet : print::Output {
    void end(const std::shared_ptr<const print::Pages>& pages, const print::Request&) override {
        text = pages->lines(0);
    }
    std::string text;
};

class Agreement : public FiscalTill {
  protected:
    Agreement() {
        createTheOthers();
        add(product("LOOSE", Number::of("0.99"), 500));
        add(product("LUXURY", Number::of("1234.57"), 500, 31));
        InventML bread = product("BREAD", Number::of("2.35"), 500), kit = product("KIT", 25, 500);
        // Bread is exempt from tax, and the kit is made of two P2 per unit by the record added
        // below.
        bread.exento = kit.procompuesto = true;
        add(std::move(bread)), add(std::move(kit));
        ProPro part;
        part.codpro = "KIT", part.codpropro = "P2", part.cantidad = 2;
        add(std::move(part));
        useService(service.url);
    }

    static std::string printed(const std::string& control) {
        // Shared with the request, so the text can still be read here after the report has run.
        const auto sheet = std::make_shared<Sheet>();
        PrintRequest request;
        request.settled = true, request.output = sheet;
        request.documents = {control}, request.file = formatFile({}, "Factura");
        runReport({}, request);
        return sheet->text;
    }
    static std::string receiptTotal(const std::string& control) {
        Caller caller;
        // Removed before issuing, so that the total found cannot come from the receipt of an
        // earlier case.
        std::filesystem::remove(file("ImpresoraSimulada.txt"));
        EXPECT_EQ(issueReceipt(control, {}, caller).refused, "");
        const std::string text = paper();
        std::smatch total;
        // Without a TOTAL line the whole receipt is returned, so that the failed comparison shows
        // what was printed.
        return std::regex_search(text, total, std::regex("\nTOTAL +(.*)\n")) ? total.str(1) : text;
    }

    StandIn service;
};
ON_BOTH_DATABASES(Agreement);

}  // namespace

TEST_P(Agreement, OneTotalOnScreenHeaderLinesPaperReceiptAndElectronicInvoice) {
    struct Item {
        const char *code, *quantity, *discount;
    };
    const struct {
        std::vector<Item> items;
        const char *discount, *total;
    } cases[] = {
        {{{"P1", "3", "10%"}, {"P2", "1", "0"}}, "4.70", "47.63"},
        {{{"P1", "3", "1"}, {"P1", "7", "0.05"}}, "0", "114.78"},  // discounts that no unit shares evenly
        {{{"LOOSE", "1.5", "0.10"}}, "0", "1.61"},                 // half a cent
        {{{"BREAD", "0.333", "0"}, {"LUXURY", "1", "0"}, {"P2", "2", "0"}}, "7%", "1544.99"},
        {{{"KIT", "2", "0"}, {"BREAD", "3", "50%"}}, "0.01", "61.51"},  // its parts are not counted
    };
    for (const auto& [items, discount, total] : cases) {
        SCOPED_TRACE(total);
        Draft draft(SaleKind::invoice, rules());
        welcome(draft);
        for (const Item& item : items) draft.put(typed(draft, item.code, Number::of(item.quantity), item.discount));
        Payment payment(draft);
        payment.montodes = discount;
        // Applies the discount as well as checking it, so it has to come before the total is read
        // and the sale is saved.
        ASSERT_EQ(payment.discountTyped(), "");
        EXPECT_EQ(draft.cpd.montotot.text(), total) << "in the totals window";
        const std::string control = saveSale(draft).control;

        const Sold sold(control);
        Totals::Amount lines;
        // Tax is added line by line, so the rounded amounts of the lines must themselves add up to
        // the header's total.
        for (const Line& line : sold.lines) lines += line.det.total + line.det.montoimp;
        EXPECT_EQ(sold.cpd.montotot.text(), total);
        EXPECT_EQ(lines.text(), total);
        EXPECT_TRUE(has(printed(control), qv::show(Number::of(total), "n17.2")));
        EXPECT_EQ(receiptTotal(control), total);

        Caller caller;
        ASSERT_EQ(sendElectronic(control, caller).refused, "");
        // Compared as numbers, so the way the service's document writes its decimals does not
        // matter.
        const auto sent = [&](const char* name) { return Number::of(elementOf(service.documents().back(), name)); };
        EXPECT_EQ(sent("TotalFactura"), Number::of(total));
        EXPECT_EQ(sent("TotalItems") + sent("TotalTAX"), Number::of(total));
    }
}
