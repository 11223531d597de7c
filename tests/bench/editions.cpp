/*
 * Times the windows of the clinic and gym editions, and the adding and saving of a clinic's sale,
 * on SQLite and then on MariaDB. The business tables are in the database under test, while station
 * and work data stay in an SQLite one. The filling must come first: it makes the products, tests,
 * patients and medicines, and sets the session's values that the windows and the sale work with.
 * Windows are opened and closed by a scripted user; the sale's lines are added and saved without a
 * window.
 */
#include <malloc.h>

#include <algorithm>

#include "data/company/first_rows.h"
#include "data/company/session.h"
#include "data/lookups/clinic_pickers.h"
#include "data/lookups/lookups.h"
#include "data/products/fields.h"
#include "data/products/picker.h"
#include "data/tables/secusuml.h"
#include "data/tables/serbmedicamentos.h"
#include "data/tables/servidores.h"
#include "inventory/windows/product_form.h"
#include "inventory/windows/product_lists.h"
#include "inventory/windows/provider_lists.h"
#include "inventory/windows/vademecum.h"
#include "runtime/session.h"
#include "runtime/store/records.h"
#include "runtime/store/schema.h"
#include "runtime/testing/scripted_user.h"
#include "sales/core/customer.h"
#include "sales/core/lab_tests.h"
#include "sales/core/payment.h"
#include "sales/core/saving.h"
#include "sales/window/lab_test_picker.h"
#include "sales/window/sale_procedures.h"
#include "tests/bench/bench.h"
#include "tests/bench/goods.h"
#include "tests/bench/many_rows.h"
#include "tests/support/mariadb.h"

using namespace ui;
using namespace shop;
using namespace shop::inventory;
using namespace shop::sales;

namespace {

// Starting at 1000 keeps four digits for numbers up to 8,999, so the codes sort as the numbers do:
// 7 gives LAB1007, 12 gives LAB1012.
std::string testCode(int number) { return "LAB" + std::to_string(1000 + number); }

void fillClinic(qv::Connection& business, qv::Connection& station) {
    // Work tables are left out here; only business and station tables are created, each on its own
    // connection.
    for (const qv::Table* table : qv::allTables())
        if (table->place == qv::Place::business || table->place == qv::Place::station)
            qv::createTable(table->place == qv::Place::business ? business : station, *table);
    bench::fillProducts(business);
    firstRows();
    qv::inTransaction([] {
        // The tests have department D0 and take turns between groups A and B. The session gets the
        // same three values below, so each group has 500 tests to show.
        bench::addRows<InventML>(1000, [](InventML& inv, int i) {
            inv.codpro = inv.descrip1 = testCode(i), inv.codigo = "D0", inv.grupoinv = i % 2 ? "A" : "B";
            inv.tipinv = 1, inv.precio1 = inv.precio3 = 10;
        });
        bench::addRows<ProCliML>(100'000, [](ProCliML& pro, int i) {
            pro.tipreg = 1, pro.codigo = pro.rif = "H" + std::to_string(i),
            pro.nombre = "Paciente " + std::to_string(i);
        });
        // The indications alone come to 50,000 × 300 bytes, 15 MB. A vademecum window that held
        // them all would go beyond its target of 10 MB.
        bench::addRows<SERBMedicamentos>(50'000, [](SERBMedicamentos& serbm, int i) {
            serbm.medicamento = "Medicamento " + std::to_string(i), serbm.indicaciones = std::string(300, 'x');
        });
    });
    SecUsuML sec;
    sec.prime();
    // The stored user and the session's user get the same code in one assignment, so that they
    // match.
    sec.coduser = sec.descrip = glo->coduser = "CLINICA", sec.zommrptdefault = 100, sec.serfactura = true;
    qv::insert(sec);
    dct->accclientes = dct->accfac = dct->facfacturacion = true;
    dct->actcliente = true, dct->valvendedor = "01", dct->valdeposito = "01", dct->valprecio = 1;
    dct->fechaproceso = qv::Date::today(), dct->maskcant = "@n-12.2";
    dct->departamento = "D0", dct->grupoinv1 = "A", dct->grupoinv2 = "B";
}

/** Until the window is painted. `more` plays in it once. */
void opening(const std::string& name, const char* target, const std::function<void()>& window,
             const std::function<void(User&)>& more = {}) {
    // Starts above any real time, so the first run always replaces it; the figure is the shortest
    // of three.
    double best = 1e300;
    for (int i = 0; i < 3; ++i) {
        const auto start = std::chrono::steady_clock::now();
        play([&] { window(); },
             [&](User& u) {
                 u.shot("");
                 best = std::min(
                     best, std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - start).count());
                 // Only in the last run and after its time is taken, so that what it does is in no
                 // opening time.
                 if (more && i == 2) more(u);
                 // Asked before the click, because the window may be gone after it. A window that
                 // shows this label wants a yes before it closes.
                 const bool asks = u.shows("Pagador:");
                 // The windows close by different buttons; the first of these that is shown is
                 // taken, and Salir is the last resort.
                 u.click(u.shows("Cancelar") ? "Cancelar" : u.shows("Cerrar") ? "Cerrar" : "Salir");
                 if (asks) u.answer("Sí");
             });
    }
    bench::figure(name, best, "ms", target);
}

// One run, since the same key pressed again would find the window already turned.
double painted(User& u, int key) {
    return bench::milliseconds([&] { u.press(key), u.shot(""); }, 1);
}

template <class Row>
std::function<void()> withRow(bool (*window)(Request, Row&), Request request) {
    // Copies the window's function and the request, so the result can be called after withRow has
    // returned. Each call starts with a new row, and nothing carries over from one run to the
    // next.
    return [=] {
        Row row;
        window(request, row);
    };
}

void measureWindows(const std::string& on) {
    // Makes the step that presses Alt+2 in an open window and gives its time a name. The inner
    // function keeps copies, as it runs later.
    const auto turning = [&](const char* what) {
        return [=](User& u) { bench::figure(what + on, painted(u, key::Alt + '2'), "ms", "30"); };
    };
    opening("clinic's window opened" + on, "50", [] { window::FacturacionconCONSULTORIOS_Form(1, 0); });
    opening("clinic's product form opened" + on, "50", withRow(Updateproductos_Medico, Request::Insert));
    opening("gym's product form opened" + on, "50", withRow(Updateproductos_GYM, Request::Insert));
    opening("gym's service form opened" + on, "50", withRow(UpdateServicios_GYM, Request::Insert));
    opening("specialist's form opened" + on, "50", withRow(Servidores_Medicos_Frm, Request::Insert));
    opening("clinic's products opened" + on, "30", [] { Inventario_Medico_Brw(); }, turning("  turned to codes"));
    opening("gym's products opened" + on, "30", [] { Inventario_GYM_Brw(); });
    opening("gym's services opened" + on, "30", withRow(Servicios_GYM_Brw, Request::Change));
    opening("gym's picker opened" + on, "30", withRow(SeleccInventarioCARDES_GYM_Brw, Request::Select));
    opening("specialists opened" + on, "30", Servidores_Medicos_Brw);
    opening("patients opened" + on, "30", withRow(Selecct_Paciente_Alias_SER, Request::Select),
            turning("  turned to tax ids"));
    const Draft draft(SaleKind::invoice, SaleRules::now(SaleVariant::clinic));
    // The function passed in accepts whatever is ticked, so no line is added to the draft and only
    // the picker is timed.
    opening(
        "tests opened" + on, "30", [&] { window::SeleccionarExamenes(draft, [](const auto&) { return true; }); },
        [&](User& u) {
            turning("  turned to another group")(u);
            bench::figure("  a tick" + on, bench::milliseconds([&] { u.press(key::Space), u.shot(""); }), "ms", "10");
        });
    // Bytes of the heap in use, not resident memory. The second reading comes in the third
    // opening, so whatever the first two left behind counts as well.
    const double before = static_cast<double>(mallinfo2().uordblks);
    opening(
        "vademecum opened" + on, "30", [] { Vademecum_Medico_Brw(Servidores()); },
        [&](User& u) {
            bench::figure("  memory while it is open" + on, (static_cast<double>(mallinfo2().uordblks) - before) / 1e6,
                          "MB", "10");
            turning("  turned to laboratories")(u);
        });
}

void measureLines(const std::string& on) {
    Draft draft(SaleKind::invoice, SaleRules::now(SaleVariant::clinic));
    // Begins the sale anew for customer H1 and patient H2, adds the first tests by code and
    // answers the time of the adding alone. Reading the customer is not counted.
    const auto tick = [&](int count) {
        draft.begin();
        draft.pro.tipreg = 1, draft.pro.codigo = "H1";
        qv::get(draft.pro);
        takeCustomer(draft, CustomerSource::code);
        draft.cpd.codalent = "01", draft.cpd.cedpaciente = "H2";
        std::vector<std::string> codes;
        for (int i = 0; i < count; ++i) codes.push_back(testCode(i));
        return bench::milliseconds(
            [&] {
                // A refusal ends the measure, or a sale without its lines would pass for a fast
                // one.
                if (const qv::Verdict added = addLabTests(draft, codes, {}); added.refused())
                    throw qv::Error(added.why());
            },
            1);
    };
    bench::figure("50 ticked tests become lines" + on, std::min({tick(50), tick(50), tick(50)}), "ms", "30");
    const auto save = [&] {
        // Only readies a sale of 20 lines; its time is dropped. A fresh draft for each call makes
        // the three savings three invoices.
        tick(20);
        const Payment payment(draft);
        return bench::milliseconds(
            [&] {
                if (const SavedSale sale = saveSale(draft); !sale) throw qv::Error(sale.refused);
            },
            1);
    };
    bench::figure("invoice of 20 lines saved" + on, std::min({save(), save(), save()}), "ms", "15");
}

void measure(qv::Dialect dialect) {
    const std::string on = dialect == qv::Dialect::sqlite ? ", SQLite" : ", MariaDB";
    const tests::Database shared(dialect), own(qv::Dialect::sqlite);
    const auto business = shared.open(), station = own.open();
    qv::Stores& stores = qv::Session::current().stores;
    stores.business = business.get();
    stores.station = stores.work = station.get();
    // Primed before the filling, which then puts its own values over these.
    glo->prime(), dct->prime();
    fillClinic(*business, *station);
    measureWindows(on);
    measureLines(on);
    // Emptied while the connections are still open, as the session holds plain pointers to them.
    stores = {};
}

const bench::Part part("editions", [] {
    measure(qv::Dialect::sqlite);
    measure(qv::Dialect::mariadb);
});

}  // namespace
