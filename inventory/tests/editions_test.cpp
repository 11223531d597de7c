/*
 * Drives the product, service and provider windows of the clinic and gym editions as a user would,
 * and then compares what the tables hold. Each suite runs on both databases. Its fixture creates
 * the tables or goods, play() opens a window and lets a scripted user type and click in it, and
 * the small helpers below turn rows into text for comparison. Two tests do without windows and
 * store products directly, to see what interruptions and simultaneous stations leave behind.
 */
#include <thread>

#include "data/lookups/lookups.h"
#include "data/tables/entidadgeo1.h"
#include "data/tables/entidadgeo2.h"
#include "data/tables/entidadgeo3.h"
#include "data/tables/inventmlin.h"
#include "data/tables/procliml.h"
#include "data/tables/serbfarmacologico.h"
#include "data/tables/serblaboratorios.h"
#include "data/tables/serbmedicamentos.h"
#include "data/tables/serbprincipioact.h"
#include "data/tables/serespecialidad.h"
#include "data/tables/sermmedicamentos.h"
#include "data/tables/servidores.h"
#include "data/tables/vendedores.h"
#include "inventory/rules/product_store.h"
#include "inventory/tests/fixture.h"
#include "inventory/windows/product_form.h"
#include "inventory/windows/provider_lists.h"
#include "tests/support/interrupted.h"

using namespace ui;

namespace shop::inventory {

namespace {

// Walks the columns that the table itself declares, so a column added later is compared without a
// change here. Two rows are equal only if the texts of all their fields are.
std::string contentOf(const qv::Record& row) {
    std::string text;
    for (const qv::Column& column : row.table().columns)
        text += std::string(column.name) + "=" + row.field(column.name).read().asText() + "\n";
    return text;
}

/** One field of every row of a table. */
template <class Row>
std::string column(const char* field) {
    std::string text;
    Row row;
    // An empty table gives an empty text, which the tests use to show that nothing was stored. The
    // comma depends on the text so far, so empty values at the start leave no trace: "" and "b"
    // give "b".
    for (qv::View all(row); all.next();) text += (text.empty() ? "" : ",") + row.field(field).read().asText();
    return text;
}

// Writes the values as text, whatever the type of the field; fields that are not named keep what a
// new row has.
template <class Row>
void addRow(std::initializer_list<std::pair<const char*, const char*>> fields) {
    Row row;
    for (const auto& [name, value] : fields) row.field(name).write(value);
    qv::insert(row);
}

// Adds nothing to its base, but gives these tests a suite name of their own.
struct EditionForms : GoodsOn {};
ON_BOTH_DATABASES(EditionForms);

struct EditionSaving : tests::OnBoth {
    EditionSaving() {
        create({"DepartML", "Grupos", "InventML", "InventMLIN"});
        // Lets the product get its code automatically, as addMedicine() sets none.
        glo->codproau = true;
    }
    // Stores a product with its dosage and no window. It takes no arguments and touches no member
    // of the fixture, so it can be handed over as a function and be run by several threads at
    // once.
    static void addMedicine() {
        InventML inv;
        inv.prime();
        // The categories are named but not created here. The tables start empty, so saving has to
        // add them too.
        inv.codigo = inv.grupoinv = soleCategory, inv.descrip1 = "Jarabe";
        ProductDetails with;
        with.dosage.text = "5 ml";
        addGoods(inv, Prices(inv), with);
    }
};
ON_BOTH_DATABASES(EditionSaving);

struct Providers : tests::OnBoth {
    Providers() {
        create({"DetMovML", "EntidadGeo1", "EntidadGeo2", "EntidadGeo3", "ProCliML", "SERBFarmacologico",
                "SERBLaboratorios", "SERBMedicamentos", "SERBPrincipioAct", "SEREspecialidad", "SERMMedicamentos",
                "Servidores", "Vendedores"});
        // One specialty, so that the list from which the user picks has a row to choose.
        addRow<SEREspecialidad>({{"ESPECIALIDAD_ME", "Pediatría"}});
    }
    // Kept out of the constructor because one test first needs the regions to be missing. The
    // lower levels repeat the names of the levels above them.
    static void addRegions() {
        addRow<EntidadGeo1>({{"NOMBREEGEO1", noRegion}});
        addRow<EntidadGeo2>({{"NOMBREEGEO1", noRegion}, {"NOMBREEGEO2", noRegion}});
        addRow<EntidadGeo3>({{"NOMBREEGEO1", noRegion}, {"NOMBREEGEO2", noRegion}, {"NOMBREEGEO3", noRegion}});
    }
};
ON_BOTH_DATABASES(Providers);

}  // namespace

TEST_P(EditionForms, LeaveWhatTheyDoNotShow) {
    // Each form gets a product of its own, whose code also names the screenshot.
    const struct {
        bool (*form)(Request, InventML&);
        const char* code;
    } forms[] = {{Updateproductos_Medico, "M"}, {Updateproductos_GYM, "G"}, {UpdateServicios_GYM, "S"}};
    dct->actimp2 = dct->actimp3 = true;
    for (const auto& [form, code] : forms) {
        InventML inv = goods(code, std::string("Completo ") + code);
        // These fields get values unlike those of an empty product, so that a form which clears or
        // recalculates one of them is found out. The comparison yields 1 for the service form and
        // 0 for the other two.
        inv.tipinv = form == UpdateServicios_GYM, inv.exento = inv.activo = true, inv.codfabricante = "F-1";
        inv.leer_can_pre = true, inv.can_decimales_medida = 3, inv.usaserial = inv.garantia = true;
        inv.pvpporescala = true, inv.descala1 = 1, inv.hescala1 = 9, inv.activarcomxmonto = true, inv.montocom2 = 4;
        inv.usaservidor = true, inv.porcomision = 15, inv.imppor2 = 3, inv.precio2 = 25, inv.utilprecio2 = 60;
        inv.tippro = 1, inv.costoext = 2, inv.cambioext = 5;
        add(std::move(inv));
        // Rows in the two side tables belong to the product as well and must survive the change.
        addRow<InventMLIN>({{"CODPRO", code}, {"INDICACIONES", "Cada 8 horas"}});
        addRow<InventIm>({{"CODPRO", code}, {"PRECIO2", "7"}});
        // Read back before the comparison text is made, so that both texts come from the database
        // and rounding on the way in cannot count as a difference.
        inv = read(code);
        const std::string before = contentOf(inv);
        play([&] { EXPECT_TRUE(form(Request::Change, inv)); },
             [&](User& u) {
                 if (form != Updateproductos_Medico) { EXPECT_EQ(u.value("Precio con ITBMS:"), "20.60"); }
                 // The product was stored as active, and here the form is shown to have no field
                 // for it, so the comparison below covers a value the user never sees.
                 EXPECT_FALSE(u.shows("¿Activo?"));
                 u.shot(std::string("editions/form-") + code + ".png");
                 // Nothing is typed: accepting an untouched form must write back what was there.
                 u.click("Aceptar");
             });
        EXPECT_EQ(contentOf(read(code)), before);
    }
    // One row for each of the three forms, neither doubled nor removed by the saving.
    EXPECT_EQ(column<InventMLIN>("INDICACIONES"), "Cada 8 horas,Cada 8 horas,Cada 8 horas");
    EXPECT_EQ(column<InventIm>("PRECIO2"), "7,7,7");
}

TEST_P(EditionForms, TheClinicKeepsProductsWithTheirDosage) {
    // This service is the only product at first, so the empty list below proves that the clinic's
    // window filters it out.
    InventML service = goods("S1", "Consulta");
    service.tipinv = 1;
    add(std::move(service));
    play([] { Inventario_Medico_Brw(); },
         [](User& u) {
             EXPECT_EQ(u.rows(), 0) << "services are not listed";
             EXPECT_TRUE(u.shows("Copiar") && !u.shows("Información"));
             u.click("Agregar");
             // The tabs move from field to field, and two in a row pass over one.
             u.type("FER\tTORNILLERÍA\t\tAMX\tAmoxicilina\t");
             u.click("Dosificación:"), u.type("Una cada 8 horas");
             // Takes the picture on a small screen and then returns to the larger one for the
             // steps that follow.
             u.screen(1024, 768), u.shot("editions/medicine-1024.png"), u.screen(1366, 768);
             u.click("Aceptar");
             EXPECT_EQ(column<InventMLIN>("INDICACIONES"), "Una cada 8 horas");
             u.shot("editions/medicines.png");
             u.click("Modificar");
             EXPECT_EQ(u.value("Dosificación:"), "Una cada 8 horas");
             // Selects the whole text and deletes it, to see that an emptied dosage removes its
             // row instead of storing an empty one.
             u.click("Dosificación:"), u.press(key::Ctrl + 'A'), u.press(key::Delete);
             u.click("Aceptar");
             u.click("Salir");
         });
    // The search has no condition, so any row left in the table would be found.
    InventMLIN row;
    EXPECT_FALSE(qv::first(row, {})) << "an empty text leaves no row";
}

TEST_P(EditionForms, TheGymCodesItsFirstProductAndServiceAndRespectsRights) {
    // Switches on automatic codes for products and for services.
    glo->codproau = dct->nroautoser = true;
    play([] { Inventario_GYM_Brw(); },
         [](User& u) {
             EXPECT_FALSE(u.shows("Copiar"));
             u.click("Agregar");
             // The code is the category UNICO followed by a four-digit count, here the first.
             EXPECT_EQ(u.value("Código:"), "UNICO0001");
             type(u, "Descripción 1:", "Toalla"), type(u, "Precio (1):", "12");
             u.click("Aceptar");
             EXPECT_EQ(u.rows(), 1);
             u.click("Salir");
         });
    // Price and category are joined for a single comparison: "12.00" and "UNICO".
    EXPECT_EQ(read("UNICO0001").precio1.text() + read("UNICO0001").grupoinv, "12.00UNICO");
    InventML inv;
    // Takes away the rights to change prices and to delete, which the next window must show by a
    // disabled price and a missing button.
    dct->modifprecios = dct->prodel = false;
    play([&] { Servicios_GYM_Brw(Request::Change, inv); },
         [](User& u) {
             u.click("Agregar");
             // Services are numbered differently from products: six digits with no category in
             // front.
             EXPECT_EQ(u.value("Código:"), "000042");
             EXPECT_FALSE(u.enabled("Precio (1):"));
             type(u, "Descripción 1:", "Yoga");
             u.click("¿Usa servidor / instructor?");
             // A percentage of 10 and then an amount of 3. The amount takes the place of the
             // percentage, hence "0.00 3.00" at the end.
             type(u, "% comisión:", "10\t3");
             // Switching the option off and on again must not lose the commission just typed.
             u.click("¿Usa servidor / instructor?"), u.click("¿Usa servidor / instructor?");  // by mistake
             u.click("Aceptar");
             EXPECT_FALSE(u.shows("Borrar"));
             u.click("Salir");
         });
    EXPECT_EQ(read("000042").porcomision.text() + " " + read("000042").montocomision.text(), "0.00 3.00");
}

TEST_P(EditionForms, TheGymsOnePriceHoldsAtEveryLevel) {
    // Reads the product anew on each call, so the prices compared are the stored ones.
    const auto prices = [](const char* code) {
        const InventML inv = read(code);
        return inv.precio1.text() + " " + inv.precio2.text() + " " + inv.precio3.text();
    };
    // Changes only the first price through the form; what happens to the other two is up to the
    // form.
    const auto change = [](const char* code, const char* price) {
        InventML inv = read(code);
        play([&] { EXPECT_TRUE(UpdateServicios_GYM(Request::Change, inv)); },
             [&](User& u) { type(u, "Precio (1):", price), u.click("Aceptar"); });
    };
    InventML inv;
    play([&] { EXPECT_TRUE(UpdateServicios_GYM(Request::Insert, inv)); },
         [](User& u) {
             u.type("MES\tMensualidad\t"), type(u, "Precio (1):", "30");
             u.click("Aceptar");
         });
    // Only the first price was typed, and the other levels took it over.
    EXPECT_EQ(prices("MES"), "30.00 30.00 30.00");
    change("MES", "35");
    EXPECT_EQ(prices("MES"), "35.00 35.00 35.00");
    inv = read("MES");
    // Written past the form, to give level 2 a price that differs from the first.
    inv.precio2 = 20;
    qv::update(inv);
    change("MES", "40");
    // Going from 35 to 40, level 3 follows because it still equalled the old price, while level 2
    // keeps its 20.
    EXPECT_EQ(prices("MES"), "40.00 20.00 40.00") << "members of level 2 keep a price of their own";
    inv = read("MES");
    // Levels without a price, as in a product that was stored by other means.
    inv.precio2 = inv.precio3 = 0;
    qv::update(inv);
    // Only the description is changed, so the levels must be filled from the first price even when
    // that price is not touched.
    play([&] { EXPECT_TRUE(UpdateServicios_GYM(Request::Change, inv)); },
         [](User& u) { type(u, "Descripción 1:", "Mes"), u.click("Aceptar"); });
    EXPECT_EQ(prices("MES"), "40.00 40.00 40.00") << "it was stored before the levels followed";
}

TEST_P(EditionSaving, ProductDosageAndFirstCategoriesAreStoredTogetherOrNotAtAll) {
    // The function is handed over so that the helper can run it with interruptions.
    tests::expectAllOrNothing(*this, addMedicine);
    // Exactly one dosage row and one group. A remainder of a failed attempt would show as a second
    // value after a comma.
    EXPECT_EQ(column<InventMLIN>("CODPRO") + column<Grupos>("GRUPOINV"), "UNICO0001UNICO");
}

TEST_P(EditionSaving, StationsThatAddTheVeryFirstProductsGetACodeEach) {
    std::vector<std::thread> stations;
    for (int i = 0; i < 4; ++i)
        stations.emplace_back([this] {
            // Each thread opens a connection of its own, as separate stations would, instead of
            // sharing that of the fixture.
            const auto own = database.open();
            qv::Stores mine;
            mine.business = own.get();
            qv::useStores(&mine);
            // An exception that left the thread's function would end the whole program, so it is
            // caught here and reported as a failed expectation.
            EXPECT_NO_THROW(addMedicine());
            // The stores are local to this function, so they are withdrawn before they cease to
            // exist.
            qv::useStores(nullptr);
        });
    // All stations must be done before the table is read, and a thread that is not joined would
    // end the program when destroyed.
    for (std::thread& station : stations) station.join();
    // Whichever station comes first, the four codes follow each other without a gap or a
    // repetition.
    EXPECT_EQ(column<InventML>("CODPRO"), "UNICO0001,UNICO0002,UNICO0003,UNICO0004");
}

TEST_P(Providers, ASpecialistIsStoredWithSellerAndSupplierOrNotAtAll) {
    play(Servidores_Medicos_Brw, [](User& u) {
        u.click("Agregar");
        // The name holds an apostrophe and a bar on purpose: both have to reach the tables
        // unchanged.
        u.type("8-1\tDra. O'Hara | Vega\t");
        u.click("% Comisión:"), u.type("10\t5\t");
        u.click("Aceptar");
        // No specialty was chosen, so accepting leads to the list first. Without that window the
        // remaining steps make no sense, hence an assertion that stops them.
        ASSERT_EQ(u.title(), "Especialidades");
        u.press(key::Enter);
        u.shot("editions/specialist.png");
        // Choosing the specialty may already have continued the saving. The button is pressed only
        // if no message has come up yet.
        if (u.message().empty()) u.click("Aceptar");
        EXPECT_NE(u.message(), "") << "the supplier's region does not exist";
        u.answer("Aceptar");
        // The supplier failed for want of its region, and neither the specialist nor the seller
        // may remain from that attempt.
        EXPECT_EQ(column<Servidores>("CODSER") + column<Vendedores>("CODVEN"), "");
        addRegions();
        // The form is still open with its data, so the same entry succeeds once the regions exist.
        u.click("Aceptar");
        // A second specialist without a specialty, who must be missing from the search by
        // specialty and present in the list by name.
        addRow<Servidores>({{"CODSER", "9"}, {"NOMBRE", "Abel"}});
        u.click("Buscar especialidad"), u.press(key::Enter);
        EXPECT_EQ(u.rows(), 1);
        u.shot("editions/specialists.png");
        u.click("Modificar");
        u.click("Nombre:"), u.type("Otra\t"), u.click("Aceptar");
        u.click("1) Por Nombre");
        EXPECT_EQ(u.rows(), 2);
        u.click("Salir");
    });
    // The zeros belong to the second specialist, who was added without a commission.
    EXPECT_EQ(column<Servidores>("PORCOMISION") + " " + column<Servidores>("MONTOCOMISION"), "10,0 5,0");
    // Three columns in a row: the seller's name, then "8-1" as RIF and "0" as TIPREG. The name is
    // still the first one, so renaming the specialist has not touched the seller.
    EXPECT_EQ(column<Vendedores>("NOMBRE") + column<ProCliML>("RIF") + column<ProCliML>("TIPREG"),
              "Dra. O'Hara | Vega8-10");
}

TEST_P(Providers, TheEditionsLeaveWhatTheyDoNotShow) {
    addRegions();
    // Fills fields beyond the name, so that a form which drops one of them on saving changes the
    // comparison text.
    addRow<Servidores>({{"CODSER", "1"},
                        {"NOMBRE", "Ana"},
                        {"REPRESEN", "Luis"},
                        {"LOAFECTARET", "1"},
                        {"FOTO", "a.png"},
                        {"NUMFAX", "7"},
                        {"HORARIO_ME", "8 a 12"},
                        {"ESPECIALIDAD_ME", "Pediatría"},
                        {"CODUSER", "ANA"}});
    Servidores svd;
    ASSERT_TRUE(qv::first(svd, {}));
    const std::string before = contentOf(svd);
    // Both forms change the same row in turn, so the second starts from what the first has stored.
    for (const auto form : {Servidores_GYM_Frm, Servidores_Medicos_Frm}) {
        // In the second round this shows that the gym's form has added no seller.
        EXPECT_EQ(column<Vendedores>("CODVEN"), "") << "an instructor is no seller";
        play([&] { EXPECT_TRUE(form(Request::Change, svd)); }, [](User& u) { u.click("Aceptar"); });
        ASSERT_TRUE(qv::reread(svd));
        EXPECT_EQ(contentOf(svd), before);
    }
}

TEST_P(Providers, TheDraggedMedicineIsCopiedAndRemoved) {
    addRow<Servidores>({{"CODSER", "1"}, {"NOMBRE", "Dra. Ana Vega"}});
    // The same medicine from two laboratories. The dosage repeats the laboratory's name, so that
    // the copies can be told apart.
    for (const char* laboratory : {"Alfa", "Beta"}) {
        addRow<SERBLaboratorios>({{"NOM_LAB", laboratory}});
        addRow<SERBMedicamentos>({{"MEDICAMENTO", "Aspirina"}, {"NOM_LAB", laboratory}, {"DOSIFICACION", laboratory}});
    }
    play(Servidores_Medicos_Brw, [](User& u) {
        u.click("Vademecum especialista");
        // Copies the first medicine, moves down and copies the second.
        u.press(key::Enter), u.press(key::Down), u.press(key::Enter);
        EXPECT_EQ(column<SERMMedicamentos>("DOSIFICACION"), "Alfa,Beta");
        // Dragging from the second list back to the first removes the specialist's copy.
        u.drag("Beta", 2, 1);
        EXPECT_EQ(column<SERMMedicamentos>("NOM_LAB"), "Alfa");
        u.click("2) Laboratorio");
        // Ordered by laboratory, the list stays empty until one is chosen.
        EXPECT_EQ(u.rows(), 0);
        u.click("Seleccionar Laboratorio"), u.row("Beta"), u.click("Seleccionar");
        EXPECT_EQ(u.rows(), 1);
        // The other direction copies: with Beta selected, its row is the one that returns.
        u.drag("Aspirina", 1, 2);
        EXPECT_EQ(column<SERMMedicamentos>("NOM_LAB"), "Alfa,Beta");
        u.shot("editions/vademecum.png");
        u.click("Agregar");
        EXPECT_EQ(u.value("Principio activo:"), "") << "there is no list of ingredients";
        u.click("Medicamento:"), u.type("Jarabe");
        u.shot("editions/medicine-form.png");
        u.click("Aceptar");
        u.press(key::Enter);  // a laboratory
        // Choosing the laboratory may already have finished the form, so it is accepted only if it
        // is still open.
        if (u.shows("Indicación:")) u.click("Aceptar");
        u.click("Cerrar"), u.click("Salir");
    });
    EXPECT_EQ(column<SERMMedicamentos>("MEDICAMENTO"), "Aspirina,Aspirina,Jarabe");
    // The medicine typed by hand belongs to the same specialist as the two that were copied.
    EXPECT_EQ(column<SERMMedicamentos>("CODSER"), "1,1,1");
}

}  // namespace shop::inventory
