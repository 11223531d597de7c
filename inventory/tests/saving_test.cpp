/*
 * Tests the storing of products without any window, through addGoods, changeGoods, mergeGoods and
 * changeProductCode. A change starts with a row as it was shown and a copy that is edited, and
 * changeGoods gets both, so that it can tell what this user changed from what others stored
 * meanwhile. When both changed the same field it throws, and mergeGoods brings the two together
 * for another attempt. Several tests run such edits at the same time in threads with connections
 * of their own.
 */
#include <atomic>
#include <mutex>
#include <thread>

#include "data/notify/notify.h"
#include "data/tables/atributos.h"
#include "data/tables/inventim.h"
#include "data/tables/seriales.h"
#include "inventory/rules/product_store.h"
#include "inventory/tests/fixture.h"
#include "runtime/store/view.h"
#include "tests/system/service.h"

namespace shop::inventory {

namespace {

struct SavingGoodsOn : GoodsOn {};
ON_BOTH_DATABASES(SavingGoodsOn);

// Returns the message of a DbError, or an empty string when the work went through. Other
// exceptions pass on to the caller.
std::string refusal(const std::function<void()>& work) {
    try {
        work();
    } catch (const qv::DbError& error) { return error.what(); }
    return {};
}

/** Works on a connection of its own. */
std::thread station(const tests::Database& database, std::function<void()> work) {
    // The work is copied but the database is only referred to, so it has to outlive the thread.
    // The caller must join the thread. An exception other than DbError would leave the thread
    // function and end the whole program.
    return std::thread([&database, work] {
        const auto own = database.open();
        qv::Stores mine;
        mine.business = own.get();
        qv::useStores(&mine);
        EXPECT_EQ(refusal(work), "");
        // Detaches the stores while they and the connection still exist, as both end with this
        // function.
        qv::useStores(nullptr);
    });
}

}  // namespace

TEST_P(SavingGoodsOn, NumbersNewOnesByCategoryOrCompany) {
    glo->codproau = dct->nroautoser = true;
    InventML inv = goods("", "Clavo"), service = goods("", "Instalación");
    service.tipinv = 1;
    ProductDetails none;
    // Asking for the coming code does not use it up: addGoods gives the same two codes right
    // after.
    EXPECT_EQ(comingCode(inv) + " " + comingCode(service), "FER0042 000042");
    addGoods(inv, Prices(inv), none);
    addGoods(service, Prices(service), none);
    EXPECT_EQ(inv.codpro + " " + service.codpro, "FER0042 000042");
    // Takes the next code by hand, so that the automatic number runs into an existing product and
    // addGoods must fail.
    add(goods("FER0043", "Ya existe"));
    InventML next = goods("", "Otro");
    EXPECT_NE(refusal([&] { addGoods(next, Prices(next), none); }), "");
    EXPECT_EQ(comingCode(next), "FER0043") << "a refused product gives its number back";
}

TEST_P(SavingGoodsOn, GetACodeEachFromStationsAtOnce) {
    glo->codproau = true;
    std::vector<std::thread> stations;
    for (int number = 0; number < 3; ++number)
        stations.push_back(station(database, [number] {
            for (int i = 0; i < 10; ++i) {
                InventML inv = goods("", "Clavo");
                // The references run from 0 to 29 without repeating. The part and the serial get
                // the same text, so a row that landed on the product of another station would
                // show.
                inv.procompuesto = inv.usaserial = true, inv.codref = std::to_string(number * 10 + i);
                ProductDetails with;
                with.parts.rows.emplace_back().codpropro = inv.codref;
                with.serials["01"].now = {inv.codref.str()};
                addGoods(inv, Prices(inv), with);
            }
        }));
    for (std::thread& one : stations) one.join();
    // Thirty codes without a gap, starting at 42, end at 71.
    EXPECT_EQ(read("FER0042").codpro + read("FER0071").codpro, "FER0042FER0071");
    InventML inv;
    ProPro rpp;
    Seriales ser;
    qv::View all(inv);
    // A product comes back once for each pair of its part and its serial. With one of each for 30
    // products, the count is 30, and a lost or doubled row would change it.
    all.join(rpp, {{rpp.codpro, inv.codpro}}).join(ser, {{ser.codpro, inv.codpro}});
    EXPECT_EQ(all.count(), 30);
    while (all.next())
        EXPECT_EQ(rpp.codpropro + " " + ser.serial, inv.codref + " " + inv.codref) << "each with its own";
}

TEST_P(SavingGoodsOn, KeepStockThatOthersMove) {
    add(goods("A", "Tornillo"));
    InventML shown = read("A"), mine = shown, theirs = shown;
    // Moves the stock by a difference, as a sale does, while the other editor still holds the old
    // row.
    qv::adjust(theirs, {{theirs.existencia, -3}});
    theirs.ubicacion1 = "A-4";
    qv::update(theirs);
    mine.existencia = 20, mine.precio1 = 35;
    ProductDetails none;
    // The stock typed was 20, and 3 pieces left meanwhile, so 17 is stored. Writing the 20 as it
    // stands would undo the sale. The new place of the product survives too, since this editor did
    // not touch it.
    changeGoods(mine, shown, Prices(mine), none);
    const InventML now = read("A");
    EXPECT_EQ(now.existencia.text() + " " + now.precio1.text() + " " + now.ubicacion1, "17.000 35.00 A-4");
}

TEST_P(SavingGoodsOn, BringTwoEditorsTogether) {
    add(goods("A", "Tornillo"));
    InventML shown = read("A"), mine = shown, theirs = shown;
    theirs.precio1 = 30, theirs.codref = "R-1", theirs.existencia = 7;
    qv::update(theirs);
    // Both editors changed the first price, one to 30 and the other to 35, and this makes the save
    // fail. The differing stock alone would not.
    mine.precio1 = 35, mine.existencia = 3;
    ProductDetails none;
    EXPECT_THROW(changeGoods(mine, shown, Prices(mine), none), qv::DbError);
    EXPECT_EQ(mine.existencia.text(), "3.000") << "what was typed stays";
    // Also brings shown up to date, without which the next save would be refused again. The stock
    // becomes 7 plus the 3 added here, the price typed here wins, and the reference of the other
    // editor is taken over.
    ASSERT_TRUE(mergeGoods(mine, shown));
    changeGoods(mine, shown, Prices(mine), none);
    const InventML now = read("A");
    EXPECT_EQ(now.existencia.text() + " " + now.precio1.text() + " " + now.codref, "10.000 35.00 R-1");
}

TEST_P(SavingGoodsOn, LoseNothingOfTwoEditorsAndASellerAtOnce) {
    constexpr int edits = 30;
    add(goods("A", "Tornillo"));
    // The seller goes on while editing is above zero, and the editors wait for sold to change.
    // Both are shared by three threads and therefore atomic.
    std::atomic<int> editing = 2, sold = 0;
    // Each counts one more in the stock, raises a price of his own, and signs the reference, which both write.
    const auto editor = [&](std::string name, qv::Decimal<2, 17> InventML::* price) {
        // The name and the price are copied, because they are parameters of a function that has
        // returned by the time the thread uses them.
        return station(database, [&, name, price] {
            const auto edit = [&](int number) {
                InventML shown = read("A"), inv = shown;
                // Waits for a sale after the row was read, so that the edit is based on a row that
                // is already out of date.
                for (const int before = sold; sold == before;) std::this_thread::yield();  // a sale while he types
                inv.existencia += 1;
                inv.*price += 1;
                inv.codref = name + std::to_string(number);
                const auto save = [&] { changeGoods(inv, shown, Prices(inv), {}); };
                // Each refusal is followed by a merge and another attempt. The limit of 100 keeps
                // a save that can never succeed from looping forever; the sums at the end would
                // then be wrong.
                for (int tries = 0; tries < 100 && !refusal(save).empty(); ++tries) mergeGoods(inv, shown);
            };
            for (int number = 1; number <= edits; ++number) EXPECT_NO_THROW(edit(number));
            // Comes after the last edit. If the count fell sooner, the seller could stop while an
            // editor still waits for a sale.
            --editing;
        });
    };
    const auto sell = [] {
        InventML inv = read("A");
        qv::adjust(inv, {{inv.existencia, -1}});
    };
    std::thread all[] = {editor("ana", &InventML::precio1), editor("luis", &InventML::precio2), station(database, [&] {
                             for (; editing; ++sold) {
                                 EXPECT_NO_THROW(sell());
                                 std::this_thread::sleep_for(std::chrono::milliseconds(2));
                             }
                         })};
    for (std::thread& one : all) one.join();
    const InventML now = read("A");
    // The stock began at zero, and 2 times 30 pieces were added. Any save that overwrote a sale or
    // the other editor would break this sum.
    EXPECT_EQ(qv::Number(now.existencia), qv::Number(2 * edits - sold));
    // Each price began at 20 and was raised 30 times by its own editor.
    EXPECT_EQ(now.precio1.text() + " " + now.precio2.text(), "50.00 50.00");
    EXPECT_TRUE(now.codref == "ana30" || now.codref == "luis30") << now.codref.str();
}

TEST_P(SavingGoodsOn, KeepWhatEachOfTwoEditorsDidToPartsAndAttributes) {
    const auto part = [](const char* code, int quantity) {
        ProPro rpp;
        rpp.codpropro = code, rpp.cantidad = quantity;
        return rpp;
    };
    for (const int id : {1, 2}) {
        Atributos atr;
        atr.codigo = "FER", atr.id = id, atr.etiqueta = std::to_string(id), atr.tipo = "A", atr.valdefecto1 = "Gris";
        qv::insert(atr);
    }
    InventML kit = goods("K", "Juego");
    kit.procompuesto = true;
    ProductDetails mine, theirs;
    mine.parts.rows = {part("A", 1), part("B", 1), part("C", 1), part("D", 1)};
    addGoods(kit, Prices(kit), mine);
    // Keeps the row as it was read under the code K, so both saves start from the same old state,
    // even after the code has changed.
    const auto save = [shown = read("K")](const ProductDetails& with) {
        InventML inv = shown;
        changeGoods(inv, shown, Prices(inv), with);
    };
    for (ProductDetails* with : {&mine, &theirs}) with->load("K"), with->addAttributes("K", "FER");
    theirs.parts.rows[0].cantidad = 2, theirs.parts.rows[1].cantidad = 2;
    // Drops C and D and adds E, after the amounts of A and B were raised to 2.
    theirs.parts.rows.resize(2), theirs.parts.rows.push_back(part("E", 2));
    theirs.attributes.rows[0].valor = theirs.attributes.rows[1].valor = "Azul";
    save(theirs);
    // The second editor still knows the product as K, and the save has to find it under its new
    // code.
    changeProductCode("K", "NUEVO");
    mine.parts.rows[1].cantidad = 3, mine.parts.rows[2].cantidad = 3, mine.parts.rows.push_back(part("E", 3));
    mine.attributes.rows[1].valor = "Rojo";
    save(mine);

    mine.load("NUEVO");
    std::string all;
    for (const ProPro& rpp : mine.parts.rows) all += rpp.codpropro + qv::Number(rpp.cantidad).plain() + " ";
    for (const AtributosxProducto& pca : mine.attributes.rows) all += pca.valor + " ";
    // A keeps the 2 of the first editor and B gets the 3 of the second. C returns because the
    // second editor changed it, while D, which he left alone, stays deleted. Both added E, which
    // is there once with the later amount. The attributes are joined in the same way, one value
    // from each editor.
    EXPECT_EQ(all, "A2 B3 C3 E3 Azul Rojo ");
}

TEST_P(SavingGoodsOn, RefuseWhatTheUserMayNotChange) {
    add(goods("A", "Tornillo"));
    const InventML shown = read("A");
    ProductDetails none;
    // Starts from the same shown row for each edit, so a refusal can come only from the field just
    // changed.
    const auto change = [&](const std::function<void(InventML&)>& edit) {
        InventML inv = shown;
        edit(inv);
        return refusal([&] { changeGoods(inv, shown, Prices(inv), none); });
    };
    dct->modifprecios = dct->modifcostos = dct->modifexis = false;
    EXPECT_EQ(change([](InventML& inv) { inv.precio2 = 1; }), "No tiene permiso para modificar precios.");
    EXPECT_EQ(change([](InventML& inv) { inv.cambioext = 1; }), "No tiene permiso para modificar costos.");
    EXPECT_EQ(change([](InventML& inv) { inv.existencia5 = 1; }), "No tiene permiso para modificar existencias.");
    // The description needs none of the three rights, so the save goes through although all of
    // them are withdrawn.
    EXPECT_EQ(change([](InventML& inv) { inv.descrip1 = "Tuerca"; }), "");
    EXPECT_EQ(read("A").descrip1, "Tuerca");
}

TEST_P(SavingGoodsOn, StoreWhatBelongsToThemAsOne) {
    add(goods("A", "Tornillo")), add(goods("B", "Tuerca", 5));
    Atributos atr;
    atr.codigo = "FER", atr.id = 7, atr.etiqueta = "Color", atr.tipo = "A", atr.valdefecto1 = "Gris";
    add(std::move(atr));
    InventML kit = goods("", "Juego");
    kit.codpro = "K", kit.procompuesto = true, kit.tippro = 1, kit.costoext = 2;
    ProductDetails with;
    for (const char* part : {"A", "B"}) {
        ProPro rpp;
        rpp.codpropro = part, rpp.cantidad = 2;
        with.parts.rows.push_back(rpp);
    }
    with.addAttributes("", "FER");
    Prices prices(kit);
    // The costs of the parts are taken first, and the first price is then treated as typed, so
    // that its margin is worked out on the new cost.
    prices.take(kitSums(with.parts.rows));
    prices.priceTyped(1);
    addGoods(kit, prices, with);
    // Two of A at 10 and two of B at 5 cost 30. The price of 60 is twice that.
    EXPECT_EQ(read("K").costopro.text() + " " + read("K").precio1.text(), "30.00 60.00");
    InventIm imp;
    imp.codpro = "K";
    ASSERT_TRUE(qv::get(imp));
    // The cost of 2 in costoext gets the same margin as the 60 on 30, half of the price, which
    // gives 4.
    EXPECT_EQ(imp.precio1.text(), "4.00");

    ProductDetails now;
    now.load("K");
    ASSERT_EQ(now.parts.rows.size(), 2U);
    ASSERT_EQ(now.attributes.rows.size(), 1U);
    now.parts.rows.erase(now.parts.rows.begin());
    const InventML shown = read("K");
    InventML changed = shown;
    // The attribute was defined for FER, so moving the product to another category has to remove
    // it.
    changed.codigo = "OTRA";
    EXPECT_NO_THROW(changeGoods(changed, shown, Prices(changed), now));
    now.load("K");
    EXPECT_EQ(now.parts.rows.size(), 1U);
    EXPECT_EQ(now.attributes.rows.size(), 0U) << "those of the old category went with it";
}

TEST_P(SavingGoodsOn, TellSubscribersOnlyOfWhatWasStored) {
    // The service may answer on another thread, so the list of messages is locked both here and
    // where the test polls it.
    std::mutex lock;
    std::vector<std::string> told;
    const tests::Service service([&](const std::string& request) {
        const std::lock_guard guard(lock);
        if (const std::size_t at = request.find("Se modific"); at != request.npos)
            told.push_back(request.substr(at, request.find(". Usuario") - at));
        return tests::httpAnswer(R"({"status": 0, "token": "T"})");
    });
    ParameML par;
    par.activarveltovigral = dct->activarveltovigral = true;
    par.idveltovigral = 7, par.hostnotify = "http://127.0.0.1", par.puertonotify = service.port();
    openNotifications(par);
    add(goods("A", "Tornillo"));
    const InventML shown = read("A");
    InventML first = shown, late = shown;
    // Two fields change in the first save, so two messages are due. The late one touches the same
    // price from the same old row and is refused.
    first.precio3 = 21, first.costoant = 9, late.precio3 = 22;
    changeGoods(first, shown, Prices(first), {});
    EXPECT_THROW(changeGoods(late, shown, Prices(late), {}), qv::DbError);
    const auto both = [&] {
        const std::lock_guard guard(lock);
        return told.size() >= 2;
    };
    // Messages arrive some time after the save. This waits up to 1000 times 10 milliseconds, or 10
    // seconds, and then goes on, so that a missing message fails the comparison instead of hanging
    // the test.
    for (int i = 0; i < 1000 && !both(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(10));
    closeNotifications();
    // The whole list is compared, so a message about the refused price of 22 would fail the test
    // as well.
    EXPECT_EQ(
        told,
        (std::vector<std::string>{
            "Se modificó el precio de producto con el código A, nombre Tornillo, precio anterior 20nuevo precio 21",
            "Se modificó el costo anterior de producto con el código A, nombre Tornillo, costo anterior antes 10nuevo "
            "costo anterior 9"}));
}

}  // namespace shop::inventory
