/*
 * Shows three windows that only inform: the customer's balance by age, the credit limit against a
 * transaction, and the outcome of a sale. In the first, two lists work together: moving in the
 * list of ages refills the list of documents behind the chosen age. The other two calculate or
 * receive their amounts before the window is built and just display them.
 */
#include "data/company/session.h"
#include "data/money.h"
#include "runtime/store/records.h"
#include "runtime/windows/window_options.h"
#include "sales/core/customer.h"
#include "sales/totals/shared_fields.h"

using namespace ui;

namespace shop::sales {

using paying::money;

namespace {

// One row of the age list. A document belongs to it when its age lies between from and to, both
// included, so a single row can stand for several ages.
struct Age {
    qv::Text<30> name;
    Money balance;
    std::int32_t from = 0, to = 0;  // Balances::Document::age
};

// Seven rows, as many as the list shows. "Vencido" covers ages 1 to 5 and each of these also has
// its own row, so an overdue document is found under two rows and the balances must not be added
// down the column.
std::vector<Age> agesOf(const Balances& all) {
    std::vector<Age> ages{{"Por vencer", all.byAge[0], 0, 0}, {"Vencido", all.overdue, 1, 5}};
    const char* const names[] = {"A 30 días", "A 60 días", "A 90 días", "A 120 días", "Más de 120 días"};
    for (int i = 1; i <= 5; ++i) ages.push_back({names[i - 1], all.byAge[i], i, i});
    return ages;
}

}  // namespace

void Saldos(const ProCliML& pro) {
    const Balances all = balancesOf(pro.codigo.str(), dct->fechaproceso);
    std::vector<Age> ages = agesOf(all);
    std::vector<Balances::Document> documents;
    qv::Text<100> name = pro.nombre;
    Age age;
    Balances::Document document;
    Window w("Saldos del Cliente");
    w.text("Cliente:", name);
    w.band();
    w.column(2);
    List& left = w.list(age, ages);
    left.column("Antigüedad", age.name).width(16);
    left.column("Saldo", age.balance, "n-17.2");
    // Only "Vencido" spans more than one age, so it stands out as the sum of the rows below it.
    left.rows(7).row([&](Style& row) { row.bold = age.from != age.to; });
    w.column(3);
    List& right = w.list(document, documents);
    right.column("Número", document.number).width(12);
    right.column("Emisión", document.issued);
    right.column("Vencimiento", document.due);
    right.column("Saldo", document.balance, "n-17.2");
    right.empty("Sin documentos de esta antigüedad");
    // The right list is bound to this very vector, so it is refilled in place and then reloaded; a
    // new vector would not be seen.
    left.moved([&] {
        documents.clear();
        for (const Balances::Document& each : all.documents)
            if (each.age >= age.from && each.age <= age.to) documents.push_back(each);
        right.reload();
    });
    w.cancel("&Salir").main();
    w.run();
}

void Limite(ProCliML pro, Money transaction) {
    qv::reread(pro);
    // With debits of 900, credits of 300 and no advances the balance before is 600; a transaction
    // of 500 makes 1100, which exceeds a limit of 1000 by 100.
    Money before = pro.montodeb - pro.montocre + pro.anticipos, all = before + transaction, over = all - pro.limitecre;
    Window w("Información cliente");
    w.group(pro.nombre);
    w.text("Saldo anterior:", before, money);
    w.text("Esta transacción:", transaction, money);
    w.text("Saldo total:", all, money);
    w.text("Límite de crédito:", pro.limitecre, money);
    w.total("Sobregiro:", over, money).tone(Tone::danger);
    w.cancel("&Salir").main();
    w.run();
}

void MuestraResumen(SavedSale sale) {
    constexpr int glance = 500;  // milliseconds
    Window w("Resumen");
    if (sale.change > 0) noEnterAtFirst(w, glance);  // the cashier has to see what he gives back
    w.group("Factura " + sale.number);
    w.total("Total:", sale.total, money).size(240);
    w.total("Pagado:", sale.paid, money);
    w.total("Cambio:", sale.change, money).tone(Tone::good);
    w.cancel("&Aceptar").main();
    w.run();
}

}  // namespace shop::sales
