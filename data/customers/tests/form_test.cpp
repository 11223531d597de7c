/*
 * Plays a user at the customer windows and then looks at what was stored, on both kinds of
 * database; the last tests check the rules without a window. In a play, the first function opens
 * the window and the second acts as the user, which also lets it change the store behind an open
 * form as another station would. Settings come from the shared glo and dct, so the fixture sets
 * the common ones first and a test changes them before the window that should notice. The stored
 * records, not the form's own, decide most outcomes.
 */
#include "data/company/company.h"
#include "data/customers/additional.h"
#include "data/customers/codes.h"
#include "data/customers/customers.h"
#include "data/customers/notices.h"
#include "data/customers/rules.h"
#include "data/customers/tests/fixture.h"
#include "data/lookups/lookups.h"
#include "data/tables/clientesampliada.h"
#include "data/tables/cpdocuml.h"
#include "data/tables/entidadgeo1.h"
#include "data/tables/entidadgeo2.h"
#include "data/tables/entidadgeo3.h"
#include "data/tables/procliml.h"
#include "data/tables/tiposcomercio.h"
#include "data/tables/vendedores.h"
#include "data/tables/zonas.h"
#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/testing/fingers.h"
#include "runtime/testing/scripted_user.h"
#include "tests/support/flaky.h"

using namespace ui;

namespace shop {

namespace {

class CustomersOn : public CustomerTables {
  protected:
    // Sets up what the forms depend on: the captions taken from glo, the signed-in user ANA with
    // the right to change codes, and one seller, one zone and a few regions to choose from.
    CustomersOn() {
        glo->idfiscal = "RIF", glo->idfiscal2 = "NIT", glo->idimpuesto = "IVA";
        glo->titprecio1 = "Mayor", glo->titprecio2 = "Detal", glo->titprecio3 = "Empleado";
        glo->coduser = "ANA";
        dct->actcredito = true, dct->valdiasvenc = 30;
        add(newCompany());
        SecUsuML sec;
        sec.prime();
        sec.coduser = "ANA", sec.modifcodigos = true, sec.zommrptdefault = 100;
        qv::insert(sec);
        Vendedores ven;
        ven.codven = "01", ven.nombre = "Carmen Ortega";
        qv::insert(ven);
        Zonas zon;
        zon.codzon = "01", zon.nombre = "Unica";
        qv::insert(zon);
        EntidadGeo1 eng1;
        EntidadGeo2 eng2;
        EntidadGeo3 eng3;
        // Region rows name their parent, so the "no region" entry exists at all three levels. A
        // customer without regions then still refers to rows that are there.
        eng2.nombreegeo1 = eng3.nombreegeo2 = noRegion;
        for (const char* country : {noRegion, "Colombia", "Panamá"}) eng1.nombreegeo1 = country, qv::insert(eng1);
        eng2.nombreegeo2 = eng3.nombreegeo3 = noRegion;
        qv::insert(eng2), qv::insert(eng3);
        eng2.nombreegeo1 = "Panamá", eng2.nombreegeo2 = "Chiriquí";
        qv::insert(eng2);
    }

    // Stores a customer the way the form does, by beginCustomer, the entries and settleCustomer,
    // but without a window. The credit he gets therefore depends on the dct settings at the moment
    // of the call.
    static ProCliML customer(const std::string& code, const std::string& name = "Iván Quintero") {
        ProCliML pro;
        beginCustomer(pro, customerUses::full);
        pro.codigo = pro.rif = code;
        pro.nombre = name, pro.direcc1 = "Calle 13", pro.numtel = "507-112", pro.codven = "01", pro.codzon = "01";
        settleCustomer(pro, true);
        qv::insert(pro);
        return pro;
    }
    // Stores a bare document that names the customer, which is enough to keep him from being
    // deleted.
    static CpdocuML sell(const std::string& code) {
        CpdocuML cpd;
        cpd.control = code, cpd.tipreg = 1, cpd.codigo = code, cpd.tiptran = "FAC";
        qv::insert(cpd);
        return cpd;
    }
    /** What every window of a customer demands beside the code. */
    static void complete(User& u, const std::string& name = "Luis Mora") {
        for (const auto& [field, text] : {std::pair<const char*, std::string>("Nombre:", name),
                                          {"Dirección:", "Centro"},
                                          {"Teléfonos:", "555"},
                                          {"Vendedor:", "01"},
                                          {"Zona:", "01"}}) {
            // Selecting everything first makes the text replace what the form proposed instead of
            // joining it.
            u.click(field);
            u.press(key::Ctrl + 'A');
            u.type(text);
        }
    }
    // Reads the customer back from the store, so a test sees what was written and not what the
    // form left in its record.
    static ProCliML stored(const std::string& code) {
        ProCliML pro;
        pro.tipreg = 1;
        pro.codigo = code;
        EXPECT_TRUE(qv::get(pro)) << code;
        return pro;
    }
};
ON_BOTH_DATABASES(CustomersOn);

}  // namespace

TEST_P(CustomersOn, FitASmallScreen) {
    ProCliML pro;
    pro.codigo = "C-100";
    play(
        [&] {
            // Holds the form back: the user sets the small screen while this message stands, and
            // answers it to let the form open at that size.
            message("The form is laid out for the screen that it opens on.");
            Clientes_Frm(Request::Insert, pro);
        },
        [](User& u) {
            u.screen(1024, 768);
            u.answer("Aceptar");
            EXPECT_FALSE(scrolls(u));
            u.click("3) Datos fiscales y crédito");
            EXPECT_TRUE(u.shows("¿Permite crédito?"));
            EXPECT_FALSE(scrolls(u));
            u.screen(1366, 768);
            u.click("Salir");
        });
}

TEST_P(CustomersOn, AreEnteredWithWhatTheyMiss) {
    customer("OLD");
    ProCliML pro;
    pro.codigo = "C-100";
    play([&] { EXPECT_TRUE(Clientes_Frm(Request::Insert, pro)); },
         [](User& u) {
             EXPECT_EQ(u.value("Código:"), "C-100");
             EXPECT_EQ(u.value("RIF:"), "C-100");
             // The first code exists in capitals, so the comparison must ignore case; the second
             // is the reserved one of dots. Both leave the focus on the code to be corrected.
             for (const auto& [code, why] :
                  {std::pair("old\t", "Este código ya existe"), {"..........\t", "Este código es erróneo"}}) {
                 u.type(code);
                 EXPECT_EQ(u.message(), why);
                 u.answer("Aceptar");
                 EXPECT_EQ(u.focus(), "Código:");
             }
             u.click("Nombre:");
             EXPECT_EQ(u.message(), "No ha indicado el código");
             u.answer("Aceptar");
             // The tab after the unknown type of business is what opens the list. The new type is
             // added there, chosen with Enter, and the entry goes on.
             u.type("C-7\tMINI MARKET\t");
             EXPECT_EQ(u.title(), "Tipo comercio") << "an unknown one opens the list, which takes it in";
             u.press(key::Insert);
             u.type("MINI MARKET\n");
             u.click("Aceptar");
             u.press(key::Enter);
             EXPECT_EQ(u.value("RIF:"), "C-7") << "follows the code until another is typed";
             u.click("Aceptar");
             EXPECT_EQ(u.message(), "Indique la dirección del cliente");
             u.answer("Aceptar");
             EXPECT_EQ(u.focus(), "Dirección:");
             // Quotes and a percent sign must reach the store unchanged, as the check after the
             // play shows.
             u.type("Calle \"O'Higgins\" 100%");
             u.click("Aceptar");
             EXPECT_EQ(u.message(), "Indique el vendedor asignado al cliente");
             u.answer("Aceptar");
             u.type("01\t01\t");
             u.click("Aceptar");
             EXPECT_EQ(u.message(), "Indique el número telefónico");
             u.answer("Aceptar");
             u.type("507-1");
             u.shot("customers/new.png");
             u.click("Aceptar");
             EXPECT_EQ(u.message(), "No ha indicado el nombre");
             u.answer("Aceptar");
             EXPECT_EQ(u.focus(), "Nombre:");
             // The company's 30 days were proposed when the form opened. The question mark makes
             // settleCustomer take the credit away, and limit and days with it.
             u.type("?Ana");
             u.click("Aceptar");
         });
    pro = stored("C-7");
    EXPECT_EQ(pro.direcc1, "Calle \"O'Higgins\" 100%");
    EXPECT_EQ(pro.nombreegeo1.str(), noRegion);
    EXPECT_EQ(pro.tipocli, "Contribuyente");
    EXPECT_FALSE(pro.percredito) << "nobody is known by a name that begins with ?";
    EXPECT_EQ(pro.diascre, 0);
}

TEST_P(CustomersOn, OfWhomEachDocumentTellsTheBuyerNeedNoAddressOfTheirOwn) {
    ProCliML pro = customer("01", "?Eventual");
    // Address, telephone and tax identifier are emptied directly in the store, so the form opens
    // on a customer who lacks what it demands of others. It must accept him because his name
    // begins with a question mark.
    pro.direcc1.clear(), pro.numtel.clear(), pro.rif.clear();
    qv::update(pro);
    play([&] { EXPECT_TRUE(Clientes_Frm(Request::Change, pro)); },
         [](User& u) {
             u.click("Consumidor Final");
             u.click("Aceptar");
         });
    pro = stored("01");
    EXPECT_EQ(pro.tipocli, "Consumidor Final");
    EXPECT_TRUE(pro.direcc1.empty() && pro.numtel.empty() && pro.rif.empty());
}

TEST_P(CustomersOn, LeadToTheTermThatNobodyCanHaveAlsoOnAnotherPage) {
    ProCliML pro = customer("C1");
    // With these two off, settleCustomer would set limit, days and withholding to 0, and the wrong
    // values would have no meaning.
    pro.percredito = pro.conespecial = true;
    qv::update(pro);
    play([&] { EXPECT_FALSE(Clientes_Frm(Request::Change, pro)); },
         [](User& u) {
             const std::string withheld = "Retiene " + glo->idimpuesto + " %:";
             const struct {
                 const char *field, *wrong, *why, *right;
             } cases[] = {
                 {"Límite:", "-5", "El límite de crédito no puede ser negativo.", "0"},
                 {"Días:", "-5", "Los días de crédito no pueden ser negativos.", "30"},
                 {"% global:", "101", "El descuento máximo de un cliente debe estar entre 0 y 100 %.", "0"},
                 {withheld.c_str(), "175", "El porcentaje de retención debe estar entre 0 y 100 %.", "75"},
             };
             for (const auto& c : cases) {
                 u.click(c.field);
                 u.type(std::string(c.wrong) + "\t");
                 // Leaves for another page before accepting, so the form has to come back to the
                 // right page by itself to put the focus on the field at fault.
                 u.click("2) Datos adicionales");
                 u.click("Aceptar");
                 EXPECT_EQ(u.message(), c.why);
                 u.answer("Aceptar");
                 EXPECT_EQ(u.focus(), c.field);
                 // Corrects the value before the next case; otherwise the earlier complaint would
                 // be met again. The final Salir stores nothing, which is why the form returns
                 // false.
                 u.type(std::string(c.right) + "\t");
             }
             u.click("Salir");
         });
}

TEST_P(CustomersOn, KeepWhatOthersBookedMeanwhile) {
    ProCliML pro = customer("C1");
    play([&] { EXPECT_TRUE(Clientes_Frm(Request::Change, pro)); },
         [&](User& u) {
             ProCliML sale = stored("C1");
             // Another station books 250 while the form is open. The form read the old amount, so
             // writing back its whole record would lose the booking.
             qv::adjust(sale, {{sale.montodeb, 250}});
             u.click("Nombre:");
             u.type("Eva Solís");
             u.click("Aceptar");
         });
    pro = stored("C1");
    EXPECT_EQ(pro.nombre, "Eva Solís");
    EXPECT_EQ(pro.montodeb, qv::Number(250));
}

TEST_P(CustomersOn, KeepWhatWasTypedWhenAnotherStationTookTheCode) {
    ProCliML pro;
    play([&] { EXPECT_TRUE(ClientesEXPRESS_Frm(Request::Insert, pro)); },
         [&](User& u) {
             u.type("C1\t\tEva Solís\tCentro\t\t555\t01\t01\t");
             // The code was free when it was typed and is taken before Aceptar, so the refusal
             // comes on storing. The form must stay open with its entries, and a second code is
             // enough to finish.
             customer("C1");
             u.click("Aceptar");
             EXPECT_EQ(u.message(), "Este código ya existe");
             u.answer("Aceptar");
             EXPECT_EQ(u.value("Nombre:"), "Eva Solís");
             u.click("Código:");
             u.press(key::Ctrl + 'A');
             u.type("C2\t");
             u.click("Aceptar");
         });
    EXPECT_EQ(stored("C2").nombre, "Eva Solís");
    // The express form left C2 in the record, and the full form now shows it for viewing. Alt+A
    // accepts, so the form returns true although nothing changed.
    play([&] { EXPECT_TRUE(Clientes_Frm(Request::View, pro)); },
         [](User& u) {
             EXPECT_EQ(u.title(), "Ver registro");
             u.click("2) Datos adicionales");
             EXPECT_TRUE(u.shows("Nombre contacto:"));
             u.shot("customers/view.png");
             u.press(key::Alt + 'A');
         });
}

TEST_P(CustomersOn, HaveRegionsThatBelongTogether) {
    ProCliML pro = customer("C1");
    play([&] { EXPECT_TRUE(Clientes_Frm(Request::Change, pro)); },
         [](User& u) {
             u.click("País:");
             u.type("Panamá\t");
             u.click("Aceptar");
         });
    EXPECT_EQ(stored("C1").nombreegeo1, "Panamá") << "a country alone is enough";
    play([&] { EXPECT_TRUE(Clientes_Frm(Request::Change, pro)); },
         [](User& u) {
             // Chiriquí is chosen while Panamá is still the country, so it fits at first. Changing
             // the country to Colombia afterwards makes it the region to refuse.
             u.click("Estado:");
             u.type("Chiriquí\t");
             u.click("País:");
             u.type("Colombia\t");
             u.click("Aceptar");
             EXPECT_EQ(u.message(), "«Chiriquí» no pertenece a «Colombia».");
             u.answer("Aceptar");
             EXPECT_EQ(u.focus(), "Estado:");
             // An emptied state is allowed; fillEmptyRegions turns it into the stored "no region"
             // entry.
             u.press(key::Delete);
             u.click("Aceptar");
         });
    pro = stored("C1");
    EXPECT_EQ(pro.nombreegeo1, "Colombia");
    EXPECT_EQ(pro.nombreegeo2.str(), noRegion);
}

TEST_P(CustomersOn, HearOfOneMisplacedRegionAtATimeAndKeepTheOthers) {
    const auto addCity = [](const char* country, const char* state, const char* city) {
        EntidadGeo2 eng2;
        eng2.nombreegeo1 = country, eng2.nombreegeo2 = state;
        // Chiriquí already comes from the fixture and Antioquia does not, hence the look before
        // inserting.
        if (!qv::get(eng2)) qv::insert(eng2);
        EntidadGeo3 eng3;
        eng3.nombreegeo2 = state, eng3.nombreegeo3 = city;
        qv::insert(eng3);
    };
    addCity("Panamá", "Chiriquí", "David"), addCity("Colombia", "Antioquia", "Medellín");
    const auto refused = [](User& u, const char* why, const char* field) {
        u.click("Aceptar");
        EXPECT_EQ(u.message(), why);
        u.answer("Aceptar");
        // Adds message and focus in one comparison: it holds when no further message stands and
        // the focus is on the expected field.
        EXPECT_EQ(u.message() + u.focus(), field);
    };
    ProCliML pro = customer("C1");
    // The same mismatch is mended from either end. In the first round the country goes back to
    // Panamá, and state and city must still be there to fit it. In the second Colombia stays, so
    // the state and then the city are refused and replaced, one after the other.
    for (const bool countryWasRight : {false, true}) {
        play([&] { EXPECT_TRUE(Clientes_Frm(Request::Change, pro)); },
             [&](User& u) {
                 u.click("País:"), u.type("Panamá\tChiriquí\tDavid\t");
                 u.click("País:"), u.type("Colombia\t");
                 refused(u, "«Chiriquí» no pertenece a «Colombia».", "Estado:");
                 if (countryWasRight) {
                     u.type("Antioquia\t");
                     refused(u, "«David» no pertenece a «Antioquia».", "Ciudad:");
                     u.type("Medellín\t");
                 } else {
                     u.click("País:"), u.type("Panamá\t");
                 }
                 u.click("Aceptar");
             });
        pro = stored("C1");
        EXPECT_EQ(pro.nombreegeo1 + " " + pro.nombreegeo2 + " " + pro.nombreegeo3,
                  countryWasRight ? "Colombia Antioquia Medellín" : "Panamá Chiriquí David");
    }
}

/** What is stored without credit or withholding is 0, but only once it is stored. */
TEST_P(CustomersOn, KeepTheirTermsWhileAceptarIsRefused) {
    // Puts a connection that can fail between the forms and the real one by exchanging the
    // session's pointer. It is a reference, so the last line of the test must put the real
    // connection back.
    qv::Connection*& business = qv::Session::current().stores.business;
    tests::Flaky line(*business);
    business = &line;
    enum Reason { discount, connection, otherStation };
    for (const Reason reason : {discount, connection, otherStation}) {
        // Each reason gets its own customer, C0 to C2, so no round starts from what an earlier one
        // left.
        const std::string code = "C" + std::to_string(reason);
        SCOPED_TRACE(code);
        ProCliML pro = customer(code);
        pro.percredito = pro.conespecial = pro.calcimpuesto = true;
        pro.limitecre = 500, pro.diascre = 30, pro.porretimp = 75, pro.porret = 3;
        qv::update(pro);
        play([&] { EXPECT_TRUE(Clientes_Frm(Request::Change, pro)); },
             [&](User& u) {
                 // Turns over the three switches of credit, special taxpayer and income tax. The
                 // first call switches them off and the second on again, after a refused Aceptar.
                 // If settling had already cleared the form's own record, the terms would come
                 // back as 0.
                 const auto tick = [&u] {
                     for (const char* box : {"¿Permite crédito?", "Contribuyente especial", "Retención ISLR"})
                         u.click(box);
                 };
                 tick();
                 // Only the first reason fails by its value: 150 is above 100. The 10 of the
                 // others is valid, so they are refused for the lost connection or for the other
                 // station's change.
                 u.click("% global:"), u.type(reason == discount ? "150\t" : "10\t");
                 line.down = reason == connection;
                 if (reason == otherStation) {
                     // Changes the same discount as the user, which makes the form refuse, and
                     // also the country, which he does not touch. His discount of 15 must win in
                     // the end while the country of the other station stays.
                     ProCliML theirs = stored(code);
                     theirs.pormaxdesglo = 5, theirs.nombreegeo1 = "Panamá";
                     qv::update(theirs);
                 }
                 u.click("Aceptar");
                 EXPECT_NE(u.message(), "");
                 u.answer("Aceptar");
                 line.down = false;
                 tick();
                 u.click("% global:"), u.type("15\t");
                 u.click("Aceptar");
             });
        pro = stored(code);
        // Limit, days, both withholdings and the discount in one text: the first four must be as
        // before the refusal, and the last is what was typed after it.
        EXPECT_EQ(qv::Number(pro.limitecre).plain() + " " + std::to_string(pro.diascre) + " " +
                      qv::Number(pro.porretimp).plain() + " " + qv::Number(pro.porret).plain() + " " +
                      qv::Number(pro.pormaxdesglo).plain(),
                  "500 30 75 3 15");
        EXPECT_EQ(pro.nombreegeo1, reason == otherStation ? "Panamá" : noRegion);
        play([&] { EXPECT_TRUE(Clientes_Frm(Request::Change, pro)); },
             [&](User& u) {
                 u.click("¿Permite crédito?");
                 // The record is written, but the connection goes before the answer arrives, so
                 // the user is told of a failure. Accepting again must end well rather than take
                 // his own stored change for another station's.
                 line.cutAfterCommit = true;
                 u.click("Aceptar"), u.answer("Aceptar");
                 line.down = false;
                 u.click("Aceptar");  // it is stored, and only the answer was lost
             });
        EXPECT_EQ(stored(code).limitecre, 0);
    }
    business = &line.real;
}

TEST_P(CustomersOn, HaveNamesMadeOfTheirParts) {
    TiposComercio tipc;
    // The flag makes customers of this type carry their name in parts, so the form locks the full
    // name and asks for the first one instead.
    tipc.tipocomercio = "PERSONA", tipc.tipodescrip = true;
    qv::insert(tipc);
    ProCliML pro = customer("C1");
    pro.tipocomercio = "PERSONA";
    qv::update(pro);
    play([&] { EXPECT_TRUE(Clientes_Frm(Request::Change, pro)); },
         [](User& u) {
             EXPECT_FALSE(u.enabled("Nombre:"));
             u.click("Aceptar");
             EXPECT_EQ(u.message(), "No ha indicado el nombre");
             u.answer("Aceptar");
             EXPECT_EQ(u.focus(), "1er. nombre:");
             // The second tab skips the middle name, and the joined name therefore keeps a blank
             // before the comma.
             u.type("Ana\t\tPerez\tDiaz\t");
             EXPECT_EQ(u.value("Nombre:"), "Ana ,Perez Diaz");
             u.shot("customers/parts.png");
             u.click("Aceptar");
         });
    EXPECT_EQ(stored("C1").nombre, "Ana ,Perez Diaz");

    const std::filesystem::path station = host::programFolder() / "Quorvis.ini";
    // Customer C2 has no type of business; this station file alone makes his form ask for the
    // parts. It lies in the program's folder, outside the database, and is removed before the next
    // check so that later tests do not find it.
    host::replaceFile(station, "[Factura Electronica]\nActiva=1\nModoPrueba=1\n");
    pro = customer("C2");
    play([&] { EXPECT_TRUE(Clientes_Frm(Request::Change, pro)); },
         [](User& u) {
             u.type("\tEva\tMaría\tSolís\tRey");
             u.click("Aceptar");
         });
    std::filesystem::remove(station);
    EXPECT_EQ(stored("C2").nombre, "Eva María,Solís Rey") << "of any type, while electronic invoices are tried";
}

TEST_P(CustomersOn, GetCreditOnlyFromThoseWhoMayGiveIt) {
    ProCliML pro = customer("C1");
    pro.limitecre = 500;
    qv::update(pro);
    // Taken away only after the customer was stored, so the form meets a limit that its user may
    // see but not change. settleCustomer must leave the 500 alone.
    dct->actcredito = false;
    play([&] { EXPECT_TRUE(Clientes_Frm(Request::Change, pro)); },
         [](User& u) {
             EXPECT_FALSE(u.enabled("¿Permite crédito?"));
             EXPECT_EQ(u.value("Límite:"), "500.00");
             u.click("Aceptar");
         });
    EXPECT_EQ(stored("C1").limitecre, qv::Number(500));
}

TEST_P(CustomersOn, BeginWithAKindThatReportsKnow) {
    // The first kind is stored misspelt and must be put right; the second is empty and must be
    // replaced by the general one.
    for (const auto& [ofUser, expected] :
         {std::pair("Regimen Especias", "Regimen Especial"), {"", "Consumidor Final"}}) {
        glo->cliraptipoclien = ofUser;
        ProCliML pro;
        beginCustomer(pro, customerUses::express);
        EXPECT_EQ(pro.tipocli, expected);
    }
}

TEST_P(CustomersOn, BeginAsEachOfTheirWindowsWants) {
    create({"SERBaremosA"});
    // Every source gets a value of its own, so the expected text tells where a default came from:
    // a limit of 900 or zone Z9 from the user's quick settings, price 2 from pvpcargaclirap, price
    // 3 from valprecio.
    glo->clirappercred = true, glo->clirapmtocred = 900, glo->clirapdiascred = 15, glo->clirapcodzona = "Z9";
    glo->cliraptipoclien = "Exento", glo->usacamposadd = true;
    dct->pvpcargaclirap = 2, dct->valprecio = 3, dct->actprecio = false, dct->pormaxdespar = 5;
    const std::vector<std::string> optional{"Tipo comercio:",           "Fax:",           "¿Permite crédito?",
                                            "% máximo dscto. parcial:", "Aplica Baremo:", "Campos adicionales"};
    // One row for each window. In the first text each x stands for a caption of the list above, so
    // "-x----" shows just the fax. In the second, "0 30 Contribuyente 3 0 01 " means no limit, the
    // company's 30 days, price 3, no discount, seller 01 and an empty zone.
    const struct {
        const CustomerUse& use;
        const char *shows, *start;  // of the optional controls; limit, days, type, price, discount, seller, zone
        bool viewed;
    } windows[] = {
        {customerUses::full, "xxx--x", "0 30 Contribuyente 0 0  ", true},
        {customerUses::express, "---x-x", "900 15 Exento 2 5 01 Z9", true},
        {customerUses::pointOfSale, "---x-x", "900 15 Exento 2 5 01 Z9", false},
        {customerUses::receivables, "-xx---", "0 30 Contribuyente 3 0 01 ", false},
        {customerUses::receivablesShort, "-x----", "0 0 Consumidor Final 2 0 01 00", false},
        {customerUses::patient, "---xxx", "900 15 Exento 2 5 01 Z9", true},
    };
    for (const auto& window : windows) {
        SCOPED_TRACE(window.use.name);
        ProCliML pro;
        dct->actcredito = false;
        // Begun once without the right to grant credit, when limit and days must stay 0 whatever
        // the window. The right is given back before the form opens.
        beginCustomer(pro, window.use);
        EXPECT_FALSE(pro.percredito || pro.limitecre || pro.diascre) << "without the right, no credit";

        dct->actcredito = true;
        // The window's name serves as code, so each window stores a customer of its own.
        pro.codigo = window.use.name;
        play([&] { EXPECT_TRUE(customerForm(Request::Insert, pro, window.use)); },
             [&](User& u) {
                 std::string shows;
                 for (const std::string& caption : optional) shows += u.shows(caption) ? 'x' : '-';
                 EXPECT_EQ(shows, window.shows);
                 // Reads the record while the form is open and before anything is typed, so these
                 // are the defaults and not the user's entries.
                 EXPECT_EQ(qv::Number(pro.limitecre).plain() + " " + std::to_string(pro.diascre) + " " + pro.tipocli +
                               " " + std::to_string(pro.precio) + " " + qv::Number(pro.pormaxdespar).plain() + " " +
                               pro.codven + " " + pro.codzon,
                           window.start);
                 complete(u);
                 u.shot(std::string("customers/") + window.use.name + ".png");
                 u.click("Aceptar");
             });
        EXPECT_TRUE(stored(window.use.name).percredito);
        play([&] { customerForm(Request::View, pro, window.use); },
             [&](User& u) {
                 // A window that cannot be opened for viewing answers with a message instead. Esc
                 // closes either one.
                 EXPECT_EQ(u.message().empty(), window.viewed);
                 u.press(key::Esc);
             });
    }
}

TEST_P(CustomersOn, MayHaveAnyCharactersInCodeAndName) {
    customer("A1", "Ana");
    // Covers quotes and a backslash, the wildcards of a LIKE, characters of four bytes in UTF-8,
    // leading blanks, and a code of the full 25 characters.
    for (const std::string code : {"O'B\"r\\", "100%_", "😀𝒜", "  en blanco", "1234567890123456789012345"}) {
        SCOPED_TRACE(code);
        ProCliML pro;
        play([&] { Clientes_Brw(Request::Change, pro); },
             [&](User& u) {
                 u.press(key::Insert);
                 // The full-length code gets one character too many, the others two trailing
                 // blanks. The row must show the code without either.
                 u.type(code + (code.size() == 25 ? "6" : "  "));
                 complete(u, "N" + code);
                 u.click("Aceptar");
                 EXPECT_EQ(u.row(), code + "\tN" + code);
                 u.press(key::F2);
                 // Searches by the name just given. A single row must remain, so a percent sign or
                 // underscore in it may not act as a wildcard.
                 u.type("N" + code + "\n");
                 EXPECT_EQ(u.rows(), 1);
                 u.press(key::Esc);
             });
        // The document makes the customer one to keep. After renaming him to B1 and back it must
        // still do so, while A1, who has no documents, must not be mistaken for him.
        sell(code);
        changeCustomerCode(code, "B1");
        changeCustomerCode("B1", code);
        EXPECT_TRUE(customerKept(code));
        EXPECT_FALSE(customerKept("A1"));
    }
}

TEST_P(CustomersOn, AreAddedQuicklyDuringASale) {
    dct->cargaclirap = true, dct->pvpcargaclirap = 2, dct->pormaxdespar = 5;
    glo->cliraptipoclien = "Consumidor Final", glo->clirapcodzona = "01";
    ProCliML pro;
    // The record still holds another customer. Giving up must leave it as it was, and a new
    // customer must not inherit its fax number.
    pro.codigo = "BEFORE", pro.numfax = "of another customer";
    play([&] { EXPECT_FALSE(newCustomer(pro, "J-123")); }, [](User& u) { u.click("Salir"); });
    EXPECT_EQ(pro.codigo, "BEFORE");
    play([&] { EXPECT_TRUE(newCustomer(pro, "J-123")); },
         [](User& u) {
             EXPECT_FALSE(u.shows("% máximo dscto. global:")) << "this user has none to give";
             EXPECT_EQ(u.value("% máximo dscto. parcial:"), "5.00");
             u.shot("customers/express.png");
             u.click("Aceptar");
             EXPECT_EQ(u.message(), "No ha indicado el nombre");
             u.answer("Aceptar");
             complete(u);
             u.click("Aceptar");
         });
    // Read back from the store: the identifier given to newCustomer has become both code and tax
    // identifier, and price and kind come from the settings above.
    pro = stored("J-123");
    EXPECT_EQ(pro.rif, "J-123");
    EXPECT_EQ(pro.numfax, "");
    EXPECT_EQ(pro.precio, 2);
    EXPECT_EQ(pro.tipocli, "Consumidor Final");
    EXPECT_EQ(pro.codven, "01");
}

TEST_P(CustomersOn, HaveFieldsOfTheCompanysOwn) {
    ParameML par = company();
    par.usacamposadd = true, par.nombretablaadic = "Vehículos", par.nomcamptex01 = "Placa", par.nomcamptex02 = "Color";
    // Switches the second field off although it has a caption, so "Color" must not appear in the
    // window.
    par.vercamptextadd02 = 0;
    qv::update(par);
    // The settings are read anew because the company's record was changed after the fixture stored
    // it.
    loadAdditionalSettings();
    const auto add = [](User& u, const char* plate) {
        u.press(key::Insert);
        EXPECT_EQ(u.title(), "Agregando vehículos");
        EXPECT_FALSE(u.shows("Color"));
        u.type(plate);
        u.click("Aceptar");
    };
    ProCliML pro = customer("C0"), given;
    play([&] { EXPECT_FALSE(Clientes_Frm(Request::Insert, given)); },
         [&](User& u) {
             u.click("Vehículos");
             // This row is entered for a customer who is then given up, so nothing of it may
             // remain in the store.
             add(u, "LOST");
             u.click("Cerrar");
             u.click("Salir");
         });
    given = pro;
    // Starts from a copy of a stored customer. Another code and a rid of 0 make it a record that
    // is not yet stored.
    given.codigo = "C1", given.rid = 0;
    play([&] { EXPECT_TRUE(ClientesEXPRESS_Frm(Request::Insert, given)); },
         [&](User& u) {
             u.click("Vehículos");
             add(u, "AB-1");
             add(u, "AB-2");
             add(u, "AB-3");
             EXPECT_EQ(u.rows(), 3);
             u.press(key::Delete);
             u.answer("Sí");
             u.click("Cerrar");
             u.click("Código:");
             // The code changes after the rows were entered under C1, and they have to follow to
             // C2.
             u.type("C2\t");
             complete(u);
             u.click("Aceptar");
         });
    ClientesAmpliada cad;
    // Three rows were added and one deleted, which leaves 2; the row of the customer who was given
    // up would make it 3.
    EXPECT_EQ(qv::View(cad).count(), 2) << "nothing of a customer who was given up";
    cad.codigo = "C2";
    ASSERT_TRUE(qv::first(cad, ClientesAmpliada::keycad02, 1));
    const std::string id = cad.idtablaadicional.str();
    EXPECT_EQ(id.back(), 'A');
    play([&] { EXPECT_TRUE(Clientes_Frm(Request::Change, given)); },
         [](User& u) {
             u.click("Vehículos");
             EXPECT_EQ(u.rows(), 2);
             u.press(key::Enter);
             u.type("ZZ-9");
             u.click("Aceptar");
             u.click("Cerrar");
             u.click("Aceptar");
         });
    ASSERT_TRUE(qv::reread(cad));
    EXPECT_EQ(cad.idtablaadicional, id) << "a changed row keeps its identifier";
    EXPECT_EQ(cad.codigo, "C2");
}

TEST_P(CustomersOn, AreListedFoundDeletedAndRenamed) {
    // Five records are stored, but the one with the code of dots is not a customer to choose from,
    // so the list shows 4.
    customer("..........", "Empresa");
    customer("C1", "Ana Pérez"), customer("C2", "Bruno Díaz"), customer("C3", "Carla Perdomo"),
        customer("C4", "Dora Ríos");
    CpdocuML cpd = sell("C1");
    ProCliML pro;
    play([&] { Clientes_Brw(Request::Change, pro); },
         [](User& u) {
             EXPECT_EQ(u.rows(), 4);
             u.press(key::Delete);
             EXPECT_EQ(u.message(), customerInUse) << "before anything is asked";
             u.answer("Aceptar");
             u.row("C2");
             u.press(key::Delete);
             EXPECT_EQ(u.message(), "¿Desea Ud. eliminar a Bruno Díaz?");
             // The check made before the question cannot see this sale, so the deletion has to
             // look again once the user has agreed.
             sell("C2");
             u.answer("Sí");
             EXPECT_EQ(u.message(), customerInUse) << "another station sold to him while the question stood";
             u.answer("Aceptar");
             u.row("C4");
             u.press(key::Delete);
             u.answer("Sí");
             EXPECT_EQ(u.rows(), 3);
             u.press(key::F2);
             u.type("*per*\n");
             EXPECT_EQ(u.rows(), 2) << "Pérez and Perdomo";
             u.shot("customers/list.png");
             u.press(key::F2);
             // The asterisk alone finds everyone again, so the row of C1 can be chosen even though
             // the last search left others.
             u.type("*\n");
             u.row("C1");
             u.click("Cambia código");
             for (const auto& [code, why] :
                  {std::pair("C3", "El código indicado ya existe, inténtelo con otro."),
                   {"12345678901234567890123456", "El código admite 25 caracteres como máximo."}}) {
                 // The second code has 26 characters and still fits the entry of 29, which lets
                 // the check refuse it by message. The window stays open after each refusal for
                 // the next try.
                 u.type(code);
                 u.click("Aceptar");
                 EXPECT_EQ(u.message(), why);
                 u.answer("Aceptar");
             }
             u.type("D1");
             u.click("Aceptar");
             u.answer("Sí");
             EXPECT_EQ(u.row().substr(0, 2), "D1");
             u.press(key::Esc);
         });
    // The document was stored under C1. Reading it by its own key shows that it followed the
    // customer to D1.
    ASSERT_TRUE(qv::get(cpd));
    EXPECT_EQ(cpd.codigo, "D1");

    SecUsuML sec;
    sec.coduser = "ANA";
    ASSERT_TRUE(qv::get(sec));
    // The right is taken away in the store while ANA stays signed in. The command must be gone at
    // the next opening, since the list reads the right anew.
    sec.modifcodigos = false;
    qv::update(sec);
    play([&] { Clientes_Brw(Request::Change, pro); },
         [](User& u) {
             EXPECT_FALSE(u.shows("Cambia código"));
             u.press(key::Esc);
         });
}

TEST(CustomerRules, LimitTaxIdentifiersWhereTheCountryDoes) {
    const struct {
        int kind;
        std::size_t fits;
    } cases[] = {{1, 9}, {2, 10}, {3, 11}, {4, 10}, {9, 25}};
    // Each kind is tried at its longest length and with one character more. Kind 9 is not in the
    // table of limits, so even 26 characters pass; under the other country code, so does the
    // longer text of every kind.
    for (const auto& c : cases) {
        dct->paislicencia = "502";
        EXPECT_EQ(checkIdLength(static_cast<std::uint8_t>(c.kind), std::string(c.fits, '1')).why(), "") << c.kind;
        EXPECT_EQ(checkIdLength(static_cast<std::uint8_t>(c.kind), std::string(c.fits + 1, '1')).ok(), c.kind == 9);
        dct->paislicencia = "507";
        EXPECT_EQ(checkIdLength(static_cast<std::uint8_t>(c.kind), std::string(c.fits + 1, '1')).why(), "") << c.kind;
    }
    // The country is shared by all tests, so it is emptied again.
    dct->paislicencia = "";
}

TEST(CustomerRules, WhoOnlyAddsCustomersGivesAtMostHisOwnDiscounts) {
    const auto granted = [](int line, int global, bool adding = true, int limit = 0) {
        ProCliML pro;
        pro.pormaxdespar = line, pro.pormaxdesglo = global, pro.limitecre = limit;
        return checkTermsGranted(pro, adding).ok();
    };
    // Without these two rights the user adds customers but does not maintain them, so his own
    // maximums of 5 and 0 count.
    dct->accarc = dct->solofac = false;
    dct->pormaxdespar = 5, dct->pormaxdesglo = 0;
    // The maximums must hold whether or not the user also has the quick form.
    for (const bool quickForm : {true, false}) {
        dct->cargaclirap = quickForm;
        EXPECT_TRUE(granted(5, 0));
        EXPECT_FALSE(granted(90, 0));
        EXPECT_FALSE(granted(5, 1)) << "0 is a maximum too";
    }
    EXPECT_TRUE(granted(90, 90, false)) << "of a stored customer";
    dct->accarc = true;
    EXPECT_TRUE(granted(90, 90)) << "by who maintains them";
    // What nobody can have is refused even to the user who maintains customers, and for stored
    // customers as well as new ones.
    for (const bool adding : {true, false}) {
        EXPECT_FALSE(granted(101, 0, adding));
        EXPECT_FALSE(granted(0, -1, adding));
        EXPECT_FALSE(granted(0, 0, adding, -1));
    }
    dct->prime();
}

/** It would settle each sale to that customer without money. */
TEST(CustomerRules, WhoOnlyAddsCustomersGivesNoRateOfIncomeTax) {
    ProCliML pro;
    pro.calcimpuesto = true, pro.porret = 100;
    dct->accarc = dct->solofac = dct->actnccxc = false;
    EXPECT_TRUE(checkTermsGranted(pro, true).refused());
    EXPECT_TRUE(checkTermsGranted(pro, false).ok()) << "of a stored customer";
    // Either of the two rights is enough by itself. Each is taken away again before the next is
    // tried.
    for (bool Dct::* right : {&Dct::accarc, &Dct::actnccxc}) {
        (*dct).*right = true;
        EXPECT_TRUE(checkTermsGranted(pro, true).ok());
        (*dct).*right = false;
    }
    dct->prime();
}

TEST(CustomerRules, TellSubscribersOfCreditAndDiscounts) {
    const auto events = [](const ProCliML& pro, const ProCliML* before) {
        std::vector<Event> all;
        for (const auto& notice : customerNotices(pro, before)) all.push_back(notice.first);
        return all;
    };
    // Grows one record step by step: nothing to tell, then credit without a limit, then a limit
    // together with a discount.
    ProCliML pro;
    EXPECT_EQ(events(pro, nullptr), std::vector<Event>());
    pro.percredito = true;
    EXPECT_EQ(events(pro, nullptr), std::vector{Event::customerWithFreeCredit});
    pro.limitecre = 500, pro.pormaxdesglo = 3;
    EXPECT_EQ(events(pro, nullptr), (std::vector{Event::customerWithCredit, Event::customerWithDiscounts}));

    // A copy from before the change. Compared with an equal record, it gives no event at all.
    const ProCliML before = pro;
    EXPECT_EQ(events(pro, &before), std::vector<Event>());
    // Changes four terms at once. The events must come in the order in which customerNotices
    // compares them, and a limit that falls to 0 counts as credit without limit.
    pro.limitecre = 0, pro.pormaxdespar = 5, pro.pormaxdesglo = 0, pro.precio = 2;
    EXPECT_EQ(events(pro, &before),
              (std::vector{Event::creditWithoutLimit, Event::lineDiscount, Event::globalDiscount, Event::priceType}));
    // The first event is that of the limit. Code and name stand before its own values, so index 2
    // is the old limit.
    EXPECT_EQ(customerNotices(pro, &before)[0].second[2].second, "500") << "plain, without grouping";
}

}  // namespace shop
