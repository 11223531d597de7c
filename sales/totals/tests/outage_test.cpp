/*
 * Plays one sale in the full payment window while the MariaDB server is killed three times: before
 * the amount, before the bank code and before the save. After each kill the script reads the
 * refusal, starts the server and goes on from the field that kept the focus. The test opens the
 * connection only once, so the sale has to recover without its help.
 */
#include "sales/totals/tests/paying.h"

using namespace ui;

namespace shop::sales {

/** Wherever the server is missed there is one message; when it is back the sale goes on where it was. */
TEST(Outage, GoesOnAfterTheDatabaseWentAway) {
    tests::MariaDb server;
    const tests::Database database(server.settings());
    const std::unique_ptr<qv::Connection> connection = database.open();
    qv::Stores stores;
    stores.business = connection.get();
    Till::session.stores = stores;
    qv::useStores(&stores);
    Shop::createTables(*connection, qv::Place::business);
    Shop::fill();
    Shop::add(Shop::product("P", 100, 50));
    Bancos ban;
    ban.codigo = "B1", ban.nombre = "Banco Uno";
    qv::insert(ban);
    Draft draft(SaleKind::invoice, Shop::rules());
    Shop::welcome(draft);
    draft.put(Shop::typed(draft, "P", 2));

    const std::string lost =
        "El servidor «127.0.0.1» (puerto " + server.settings().port +
        ") no responde. Revise que esté encendido, la red y «server» en la configuración de la estación.";
    SaleEnd end;
    play([&] { end = TotalFac(draft); },
         [&](User& u) {
             server.kill();
             u.type("\n");
             EXPECT_EQ(refusalAndFocus(u), lost + " > Monto a pagar: 232.00");
             server.start();
             // Of the 232.00 to pay, 32 goes in cash, which leaves the 200.00 that the header must
             // show as cheque.
             u.type("\n32\n\n778\n\n");
             server.kill();
             u.type("B1\n");
             EXPECT_EQ(refusalAndFocus(u), lost + " > Banco: B1");
             server.start();
             u.type("\n");
             u.click("Aceptar");
             u.type("OC-1");
             server.kill();
             u.click("Aceptar");
             EXPECT_EQ(refusalAndFocus(u), "Creando factura. Error: " + lost + " > Aceptar");
             server.start();
             u.type("\n");
         });
    CpdocuML cpd;
    cpd.control = end.sale.control;
    EXPECT_TRUE(qv::get(cpd));
    EXPECT_EQ(cpd.numref + " " + cpd.montoche.text() + " " + cpd.codbanco.str() + " " + cpd.odc.str(),
              "000100 200.00 B1 OC-1");
    // Fifty less the two sold: the save that failed must not have taken stock as well.
    EXPECT_EQ(Shop::stored("P").existencia.text(), "48.000");
    // Both lead to the local stores and connection, so they are cleared before those are
    // destroyed.
    Till::session.stores = {};
    qv::useStores(nullptr);
}

}  // namespace shop::sales
