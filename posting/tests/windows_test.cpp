/*
 * Plays a scripted user against the posting windows: the parameters, the lists of accounts, and
 * the options that start a run. In each test play() opens a window and hands the script a User,
 * whose keys must follow the order of the fields. The script checks messages and focus on the way.
 * Afterwards the test reads the database or the voucher file again, to see what was really stored.
 */
#include "data/tables/servidores.h"
#include "data/tables/vendedores.h"
#include "posting/tests/fixture.h"
#include "posting/windows/account_lists.h"
#include "posting/windows/accounting_product.h"
#include "posting/windows/parameters_window.h"
#include "posting/windows/posting_window.h"
#include "runtime/testing/scripted_user.h"

using namespace ui;

namespace shop::posting {

namespace {

/** While it lives, the accounting product knows the account "1" alone and finds every file wrong. */
struct StrictProduct : AccountingProduct {
    // The windows reach this object through a registered pointer, so the variable must outlive
    // every play() that relies on it. The destructor takes the pointer back.
    StrictProduct() { useAccountingProduct(this); }
    ~StrictProduct() override { useAccountingProduct(nullptr); }
    bool acceptsFolder(Folder, const std::string&) override { return true; }
    std::optional<Account> checkAccount(const std::string& code) override {
        return code == "1" ? std::optional(Account{code, true}) : std::nullopt;
    }
    std::optional<Account> searchAccount() override { return std::nullopt; }
    std::string transfer(const std::string&, const std::string&) override { return wrongData; }
};

// Expects an open message. It is answered even when the text is wrong, so the script does not get
// stuck behind it.
void told(User& u, const std::string& part, const char* answer = "Aceptar") {
    EXPECT_NE(u.message().find(part), std::string::npos) << u.message() << " lacks " << part;
    u.answer(answer);
}

void addAccount(const char* code, bool takesThirdParty) {
    Cuentas cue;
    cue.cuentacon = cue.nombre = code;
    cue.ter = takesThirdParty;
    qv::insert(cue);
}

// Reads the row afresh, so that a test sees what was stored and not what a window held.
ProCliML supplier() {
    ProCliML pro;
    pro.codigo = "S1";
    qv::get(pro);
    return pro;
}

void askForPurchases(User& u) {
    u.type("01/03/2026\n31/03/2026\n");
    u.click("Compras");
    u.press(key::Alt + 'A');
}

}  // namespace

class Windows : public OldShop {};

TEST_P(Windows, ParametersCheckTheFoldersAndLeaveTheCounters) {
    ParameML par = company();
    // Starts without folders, so that the window has to ask for them.
    par.rutacontab = par.rutadatoscontab = "";
    qv::update(par);
    addAccount("2.4.01", false);
    const std::string folder = host::fromPath(books.folder.path);
    play([] { EXPECT_TRUE(PARAMETROSCONSOLIDAR()); },
         [&](User& u) {
             u.type("Andina\n\n");
             told(u, "No ha indicado la ruta de los programas");
             u.type(folder + "/nada\n");
             told(u, "La Ubicación de los programas de Contabilidad, es errónea");
             u.type(folder + "\n" + folder);
             // The folder chooser is opened and left without a choice, which must keep the typed
             // folder.
             u.press(key::F2);
             EXPECT_EQ(u.title(), "Seleccione un Directorio");
             u.click("Salir");
             EXPECT_EQ(u.value("Ruta de los datos de contabilidad:"), folder);
             u.type("\n \n1.1.03\n");
             u.screen(1024, 768);
             u.shot("posting-parameters.png");
             u.press(key::Alt + 'V');
             EXPECT_EQ(u.focus(), "Cuenta de impuestos a las ventas:");
             // 2.4.01 is the only account in the list, so Enter picks it for the tax on sales.
             u.press(key::F2);
             u.press(key::Enter);
             u.press(key::Alt + 'I');
             u.shot("posting-parameters-defaults.png");
             u.screen(1366, 768);
             // Changes a counter while the window is open, as another station might. Accepting
             // must store the window's own fields and leave the 77 in place.
             connection->execute("UPDATE " + std::string(par.table().stored) + " SET NROINIFAC=77");
             u.press(key::Alt + 'A');
         });
    // Opened again with valid folders stored, the window must still check a folder that is typed
    // anew.
    play([] { EXPECT_TRUE(PARAMETROSCONSOLIDAR()); },
         [&](User& u) {
             u.type("Andina\n" + folder + "/nada\n");
             told(u, "La Ubicación de los programas de Contabilidad, es errónea");
             u.type(folder + "\n");
             u.press(key::Alt + 'A');
         });
    par = company();
    EXPECT_EQ(par.rutacontab + " " + par.rutadatoscontab.str(), folder + " " + folder);
    EXPECT_EQ(par.ctacxcgen + " " + par.ctavenimp.str(), "1.1.03 2.4.01");
    EXPECT_EQ(par.nroinifac, 77);
}

TEST_P(Windows, TheThirdPartyIsLockedOnlyForAnAccountThatTakesNone) {
    addAccount("SIN", false);
    addAccount("CON", true);
    play(Proveedores_Consolida, [&](User& u) {
        u.shot("posting-list.png");
        u.press(key::Enter);
        // SIN appears again after CON to show that the third party is locked anew. NUEVA is not
        // among the accounts, and its third party stays open.
        for (const auto& [account, next] : {std::pair("SIN", "Aceptar"),
                                            {"CON", "Cuenta Tercero:"},
                                            {"SIN", "Aceptar"},
                                            {"NUEVA", "Cuenta Tercero:"}}) {
            while (u.focus() != "Cuenta Contable:") u.press(key::BackTab);
            u.type(account + std::string("\n"));
            EXPECT_EQ(u.focus(), next) << account;
        }
        u.shot("posting-form.png");
        // The form must not write back the whole row it read, or this amount would be lost.
        connection->execute("UPDATE CFPROCLI SET MONTODEB=500");
        u.type("T7\n\n");
        u.click("Salir");
    });
    EXPECT_EQ(supplier().cuentacon + " " + supplier().cuentater.str(), "NUEVA T7");
    EXPECT_TRUE(supplier().montodeb != 0);
}

// The refused account sends the focus back to its field and keeps the form open; Esc then leaves
// without storing.
TEST_P(Windows, ARejectedAccountIsNotStored) {
    const StrictProduct strict;
    play(Proveedores_Consolida, [&](User& u) {
        u.press(key::Enter);
        u.type("2\n\n");
        u.press(key::Alt + 'A');
        EXPECT_EQ(u.focus(), "Cuenta Contable:");
        u.press(key::Esc);
        EXPECT_EQ(u.title(), "Cuentas contables y terceros - Proveedores");
        u.click("Salir");
    });
    EXPECT_EQ(supplier().cuentacon.str(), "2.1.S1");
}

TEST_P(Windows, EachListEditsItsOwnRows) {
    // The party whose code is all dots must not be listed, which leaves C1 as the only customer.
    for (const char* code : {"..........", "C1"}) {
        ProCliML pro;
        pro.tipreg = 1;
        pro.codigo = pro.nombre = code;
        qv::insert(pro);
    }
    Vendedores ven;
    ven.prime();
    ven.codven = ven.nombre = "V1";
    qv::insert(ven);
    Servidores svd;
    svd.prime();
    svd.codser = svd.nombre = "M1";
    qv::insert(svd);
    const std::pair<void (*)(), std::string> lists[] = {{Clientes_Consolida, "C1"},
                                                        {Vendedores_Consolida, "V1"},
                                                        {Servidores_Consolida, "M1"},
                                                        {Servicios_Consolida, "V"},
                                                        {Categoria1consolidar_Brw, "D1"}};
    for (const auto& list : lists)
        play(list.first, [&](User& u) {
            // Each list shows one row because the others belong elsewhere: S1 is a supplier, and P
            // is no service.
            EXPECT_EQ(u.rows(), 1);
            u.press(key::Enter);
            u.type("4.1.99");
            u.press(key::Alt + 'A');
            // Looks at the list after the form has closed, so the row must already show the new
            // account.
            EXPECT_TRUE(u.row().starts_with(list.second + "\t") && u.row().find("4.1.99") != std::string::npos)
                << u.row() << u.message();
            u.click("Salir");
        });
}

TEST_P(Windows, PostingRefusesWhatIsIncompleteAndTellsItsFigures) {
    purchase("1", 1234567);
    play([] { EXPECT_TRUE(OPCIONESCONSOLIDAR_NEW()); },
         [&](User& u) {
             u.type("\n");
             told(u, "No ha indicado la fecha desde.");
             u.type("31/02/2026\n");
             told(u, "Esa fecha no existe.");
             // Selects the date that was refused, so that typing replaces it.
             u.press(key::Ctrl + 'A');
             u.type("01/03/2026\n01/02/2026\n");
             u.press(key::Alt + 'A');
             told(u, "no puede ser anterior");
             u.type("31/03/2026\n");
             u.press(key::Alt + 'A');
             // Banks are the group chosen at first, and they need a bank. Once purchases are
             // chosen the field is gone and the run can start.
             told(u, "Indique un banco");
             u.shot("posting-options.png");
             u.type("NINGUNO\n");
             EXPECT_EQ(u.title(), "Bancos de uso interno");
             u.click("Salir");
             u.click("Compras");
             EXPECT_FALSE(u.shows("Banco:"));
             u.press(key::Alt + 'A');
             u.shot("posting-outcome.png");
             told(u, "Débitos: 1,234,567.00");
         });
    // The goods, the withheld tax of zero and the payable.
    EXPECT_EQ(books.read(books.file()).entries.size(), 3u);
}

// Follows one unbalanced document through each question: replacing the file, delivering despite
// problems, and replacing a file that has changed meanwhile.
TEST_P(Windows, NothingIsReplacedOrDeliveredWrongWithoutAsking) {
    add(document("FAC", "9", 1500000));
    ASSERT_TRUE(host::replaceFile(books.file(), "former"));
    const StrictProduct strict;
    play(OPCIONESCONSOLIDAR_NEW, [&](User& u) {
        askForPurchases(u);
        EXPECT_TRUE(u.message().starts_with("Ya existe el archivo Contab32026.Txt"));
        // Enter takes the answer that leaves the file as it is.
        u.press(key::Enter);
        // The first round backs out of the list of problems with Enter, and the second delivers
        // from it. Both must find the former file untouched.
        for (const bool delivered : {false, true}) {
            EXPECT_EQ(host::readFile(books.file()), "former");
            u.press(key::Alt + 'A');
            u.answer("Sí");
            EXPECT_EQ(u.row(), "FAC\t9\tDescuadra por 1,500,000.00.");
            u.shot("posting-problems.png");
            // Replaces the file after the user has agreed to overwrite it, so the window has to
            // ask once more before delivering.
            if (delivered) std::ignore = host::replaceFile(books.file(), "of another station");
            u.press(delivered ? key::Alt + 'S' : key::Enter);
        }
        told(u, "Ya existe el archivo Contab32026.Txt", "Sí");
        told(u, "Datos del Archivo de Consolidación errados.");
    });
    // The accounting product turned the file down, but the delivered file stays, with its two
    // entries.
    EXPECT_EQ(books.read(books.file()).entries.size(), 2u);
}

TEST_P(Windows, EachGroupIsPostedWithTheKeyboardAlone) {
    bankMovement("B1", "M1", "");
    // One document for each group that posts them, all with a total of zero, so that no list of
    // problems interrupts the keys.
    const std::pair<const char*, int> documents[] = {{"FAC", 0}, {"FAC", 1}, {"N/D", 1}, {"N/C", 0}, {"CAR", 1}};
    for (const auto& [kind, side] : documents) {
        CpdocuML cpd = document(kind, kind + std::to_string(side), 0);
        cpd.tipreg = static_cast<std::uint8_t>(side);
        qv::insert(cpd);
    }
    books.setUp(false, true);
    int group = 0;
    for (const char* type : {"06", "02", "01", "01", "02", "05"}) {
        play(OPCIONESCONSOLIDAR_NEW, [&](User& u) {
            u.type("01/03/2026\n31/03/2026\n");
            // The groups stand in the order of Group, so each round goes one step further to the
            // right.
            for (int i = 0; i < group; ++i) u.press(key::Right);
            // Only banks have fields for the bank, which take more keys.
            u.type(group ? "\n\n" : "\n \n\n");
            EXPECT_TRUE(u.message().starts_with("Se ha generado")) << u.message();
            u.press(key::Enter);
        });
        EXPECT_TRUE(books.read(books.file()).headers.at(0).ends_with(type)) << group;
        // All groups write to the same file for the month, and a leftover would bring up the
        // question about replacing it.
        std::filesystem::remove(books.file());
        ++group;
    }
}

// The folder is checked before a voucher begins, so the counter is still 0 at the end.
TEST_P(Windows, AMissingFolderSpendsNoNumber) {
    purchase("1", 10);
    for (const std::string folder : {"", "nada"}) {
        PostingRequest request = books.march(Group::purchases);
        request.dataFolder = folder;
        play([&] { EXPECT_FALSE(PROCESOCONSOLIDAR_NEW(request)); }, [](User& u) { told(u, "Parámetros generales"); });
    }
    // Without a posted file there is nothing to hand over, and the call reports that.
    play([&] { EXPECT_FALSE(PASARCONSOLIDAR_SRC(books.march(Group::sales))); },
         [](User& u) { told(u, "Archivo no Existe."); });
    EXPECT_EQ(company().preauto, 0);
}

ON_BOTH_DATABASES(Windows);

}  // namespace shop::posting
