/*
 * Plays one long session against a newly created shop: a seller is entered, then a customer whose
 * type of commerce and zone are added from within the customer's own form, and then that customer
 * is found, changed and refused deletion. Twice, between keystrokes, a second connection writes to
 * the same database, so a save meets data that was not there when the form opened. The steps build
 * on one another: seller V7 has to exist before the customer names it, and the later checks read
 * what the earlier saves left.
 */
#include "data/company/company.h"
#include "data/company/first_rows.h"
#include "data/customers/codes.h"
#include "data/customers/customers.h"
#include "data/lookups/lookups.h"
#include "data/tables/cpdocuml.h"
#include "data/tables/procliml.h"
#include "data/tables/vendedores.h"
#include "data/tables/zonas.h"
#include "runtime/testing/scripted_user.h"
#include "tests/support/empty_shop.h"

using namespace ui;

namespace shop {

namespace {

class NewShop : public tests::OnBoth {
  protected:
    NewShop() {
        createAll();
        firstRows();
        loadCompany();
    }

    /** Through a connection of its own, while this station's windows stay open. */
    void atOtherStation(const std::function<void()>& work) {
        // This object lives only for the call, so the previous stores must be put back before
        // returning; the windows' next reads and writes then use their own connection again.
        qv::Stores stores;
        stores.business = other.get();
        qv::Stores* mine = qv::useStores(&stores);
        work();
        qv::useStores(mine);
    }

    // Opened before the constructor body runs, hence before createAll().
    std::unique_ptr<qv::Connection> other = database.open();
};
ON_BOTH_DATABASES(NewShop);

}  // namespace

TEST_P(NewShop, GetsItsFirstCustomerWhileAnotherStationWorks) {
    Vendedores ven;
    ProCliML pro;
    play([&] { Vendedores_New_Brw(Request::Change, ven); },
         [](User& u) {
             u.press(key::Insert);
             u.type("V7\tCarmen Ortega");
             u.press(key::Alt + 'A');
             u.press(key::Esc);
         });
    play([&] { Clientes_Brw(Request::Change, pro); },
         [&](User& u) {
             u.press(key::Insert);
             u.type("C1\tABASTO\t");
             u.press(key::Insert);  // into the types of commerce, which do not know it
             u.type("ABASTO\n");
             u.press(key::Alt + 'A');
             u.press(key::Enter);
             u.type("Iván Quintero\tCalle 13\t\t\t\t\t\t555\t\t\tV7\t");
             u.press(key::F2);
             u.press(key::Insert);
             u.type("12\tLos Santos");
             // Code 12 is taken after the user typed it but before the save, so the save is
             // refused; typing 13 in the same form then lets it through.
             atOtherStation([] {
                 Zonas zon;
                 zon.codzon = "12", zon.nombre = "Herrera";
                 qv::insert(zon);
             });
             u.press(key::Alt + 'A');
             EXPECT_NE(u.message().find("Ya existe"), std::string::npos) << u.message();
             u.answer("Aceptar");
             u.type("13");
             u.press(key::Alt + 'A');
             u.press(key::Enter);
             u.press(key::Alt + 'A');
             EXPECT_EQ(u.row(), "C1\tIván Quintero");

             u.press(key::Home);
             u.press(key::F2);
             u.type("*quint\n\n");
             EXPECT_EQ(u.value("Tipo comercio:") + " " + u.value("Vendedor:") + " " + u.value("Zona:"), "ABASTO V7 13");
             u.type("\tIván Quintero García");
             // The user has changed only the name, while this changes name and phone. The first
             // save shows the other station's name; the second keeps the user's name but leaves
             // 777, not the 555 typed at first.
             atOtherStation([] {
                 ProCliML same;
                 same.tipreg = 1, same.codigo = "C1";
                 qv::get(same);
                 same.nombre = "Iván Quintero G.", same.numtel = "777";
                 qv::update(same);
                 // Carries the customer's key, 1 and C1, which is what makes the later Delete
                 // answer customerInUse.
                 CpdocuML cpd;
                 cpd.control = "1", cpd.tipreg = 1, cpd.codigo = "C1", cpd.tiptran = "FAC";
                 qv::insert(cpd);
             });
             u.press(key::Alt + 'A');
             EXPECT_NE(u.message().find("Iván Quintero G."), std::string::npos) << u.message();
             u.answer("Aceptar");
             u.press(key::Alt + 'A');

             u.click("Consulta");
             EXPECT_EQ(u.value("Nombre:") + " " + u.value("Teléfonos:"), "Iván Quintero García 777");
             u.press(key::Enter);
             u.press(key::Delete);
             EXPECT_EQ(u.message(), customerInUse);
             u.answer("Aceptar");
             u.press(key::Esc);
         });
}

}  // namespace shop
