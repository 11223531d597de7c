/*
 * Shows a customer's balances in two lists: the ages at the left, the documents of the highlighted
 * age at the right. The balances are worked out once, for today; moving between ages only filters
 * them in memory. The handler refers to locals of Saldos(), which outlive it because run() returns
 * only when the window is closed.
 */
#include "sales/balances.h"

#include "runtime/windows/window.h"
#include "sales/core/customer.h"

using namespace ui;

namespace {

struct Age {
    qv::Text<30> name;
    qv::Decimal<2, 17> balance;
    std::int32_t from = 0, to = 0;  // Balances::Document::age
};

std::vector<Age> agesOf(const Balances& all) {
    // "Vencido" spans ages 1 to 5 and the rows after it one age each, so a document of age 2
    // appears under both "Vencido" and "A 60 días".
    std::vector<Age> ages{{"Por vencer", all.byAge[0], 0, 0}, {"Vencido", all.overdue, 1, 5}};
    const char* const names[] = {"A 30 días", "A 60 días", "A 90 días", "A 120 días", "Más de 120 días"};
    for (int i = 1; i <= 5; ++i) ages.push_back({names[i - 1], all.byAge[i], i, i});
    return ages;
}

}  // namespace

void Saldos(const ProCliML& pro) {
    const Balances all = balancesOf(pro.codigo.str(), qv::Date::today());
    std::vector<Age> ages = agesOf(all);
    std::vector<Balances::Document> documents;
    Age age;
    Balances::Document document;
    Window w("Saldos del Cliente");
    w.column(2);
    List& left = w.list(age, ages);
    left.column("", age.name);
    left.column("Saldo", age.balance, "n-17.2");
    left.rows(7);
    w.column(3);
    List& right = w.list(document, documents);
    right.column("Número", document.number).width(12);
    right.column("Emisión", document.issued);
    right.column("Vencimiento", document.due);
    right.column("Saldo", document.balance, "n-17.2");
    right.empty("Sin documentos de esta antigüedad");
    left.moved([&] {
        documents.clear();
        // `age` holds the row highlighted at the left, and both its bounds are included.
        for (const Balances::Document& each : all.documents)
            if (each.age >= age.from && each.age <= age.to) documents.push_back(each);
        right.reload();
    });
    w.cancel("&Salir").main();
    w.run();
}
