// What each box of a user's rights allows, tried by somebody who has all of them but that one.
#include <algorithm>
#include <functional>
#include <set>

#include "cash/rules/movements.h"
#include "data/banks/banks.h"
#include "data/banks/movements.h"
#include "data/customers/customers.h"
#include "data/documents/questions.h"
#include "data/library.h"
#include "data/lookups/lookups.h"
#include "data/menu/menu.h"
#include "data/products/picker.h"
#include "data/tables/departml.h"
#include "data/tables/movbanco.h"
#include "data/tables/zonas.h"
#include "data/users/rights.h"
#include "inventory/rules/product_store.h"
#include "inventory/windows/product_lists.h"
#include "receivables/tests/office.h"
#include "receivables/windows/procedures.h"
#include "receivables/windows/shared_fields.h"
#include "reports/rows/day_closing.h"
#include "runtime/windows/list_rights.h"
#include "sales/core/line_checks.h"
#include "sales/core/sale_start.h"
#include "sales/selling/after_sale.h"
#include "sales/selling/document_imports.h"
#include "sales/selling/line_entry.h"
#include "sales/window/sale_procedures.h"

using namespace ui;

namespace shop::receivables {

namespace {

/** A box of the user form, what it allows, and a try to do that. It answers whether it was done. A box may have several. */
struct Action {
    // `box` is the name of a column of the user table, through which signIn ticks it. `name` just
    // tells a failing try from another try of the same box.
    const char *box, *name;
    // Runs twice, first for a user who has the right and then for one who lacks it. It must give a
    // true answer both times, whatever the first run left stored.
    std::function<bool()> done;
};
// Declared ahead because signIn and opens walk through the table, while the table itself is built
// from the helpers defined in between.
const std::vector<Action>& actions();

/** They choose how the program works for a user, and forbid him nothing. */
const std::set<std::string> habits{
    "FACTIPPOS",        "ACTPOS800600",      "INDICARVENDEDOR",  "ACTPRECIO",
    "ACTPVPIVA",        "ACTEXISTENCIAS",    "VERPRECIOSCONIVA", "PRECIONE",
    "RAP_VENTAS",       "CANAUTOMAT",        "ADVEXISTENCIAS",   "MUESTRARESUMEN",
    "MAXMIN",           "VENPORDET",         "OBSERVACIONFAC",   "CARGACLIRAP",
    "USALECTORACODIGO", "ESTADISENINFOPROD", "CLIRAPPERCREDIT",  "ADVERTIRVENTAFACVENCIDAS",
    "RAP_COMPRAS",      "ACTIVARTELEFONOS",  "ACTUALIZACAJA",    "ACC_TOTALCORTO_FAC",
};
/** These take something away when they are ticked. */
const std::set<std::string> prohibitions{"SOLOFAC", "FACPRE",  "FACPED", "FACESP", "FACNE",
                                         "FACFAC",  "FACINFO", "FACPUT", "FACDEL", "FACADD"};
/** With them the sale window begins at another field, so only their own try has them. */
const std::set<std::string> choices{"ACTVENDEDOR", "ACTDEPOSITO"};

// The same two values are stored by signIn and typed in the password windows by approves, so they
// have to stay in step.
constexpr auto cashier = "CAJA1", password = "CLAVE";

/** Signs in somebody with all rights of the table, but for one. */
void signIn(const std::string& box, bool has) {
    SecUsuML sec;
    sec.prime();
    for (const Action& action : actions()) {
        // The box on trial follows `has`. The other boxes are granted, except those that move the
        // first field of the sale window.
        const bool given = action.box == box ? has : !choices.contains(action.box);
        // A prohibition is granted by leaving it unticked, so the comparison turns it round. For
        // signIn("FACPRE", false) `given` is false and the box is a prohibition, which writes 1:
        // ticked, and so forbidden. For signIn("ACCCXC", false) it writes 0.
        sec.field(action.box).write(given != prohibitions.contains(action.box) ? 1 : 0);
    }
    sec.coduser = cashier, sec.clave = password, sec.zommrptdefault = 75;
    sec.valcliente = "C1", sec.valvendedor = sec.valcobrador = "V1", sec.valdeposito = "01", sec.valprecio = 1;
    // A habit, and so not written by the loop above, which goes through the boxes that have an
    // action. It is set by hand.
    sec.actualizacaja = true;
    // Signing in happens twice for each action with the same user code. The row of the last time
    // has to go before the new one can be inserted.
    SecUsuML before;
    before.coduser = cashier;
    if (qv::get(before)) qv::remove(before);
    qv::insert(sec);
    // Inserting stores the row, which is what a password window can look up. This call gives the
    // same rights to the session that is running.
    CargarPermisosUsuario(sec);
}

/** Plays a try, which need not close what it opened: all of it is closed unasked, and what was typed is forgotten. */
bool tryOut(const std::function<void()>& program, const std::function<bool(User&)>& script) {
    // Stays false if the script never runs or is thrown out of halfway. Once the script has
    // answered, its answer is kept even if play throws afterwards over a window left open.
    bool done = false;
    try {
        play([&] { program(); }, [&](User& u) { done = script(u); });
    } catch (const std::exception&) {}  // a window was left open, or there was none
    // A sale that was abandoned may have left rows here. They are deleted after each try, so that
    // the next one does not begin with an unfinished sale.
    const qv::Table& unfinished = *qv::findTable("VENTASABIERTAS");
    qv::connectionOf(unfinished).execute("DELETE FROM " + std::string(unfinished.stored));
    return done;
}
// Wraps a program and its script for the table. Both are copied, since the result is called long
// after the arguments are gone.
std::function<bool()> tells(std::function<void()> program, std::function<bool(User&)> script) {
    return [=] { return tryOut(program, script); };
}
// Goes by the wording of the refusal. No message at all also counts as not refused, so a try has
// to reach the point where the program would object.
bool notRefused(User& u) { return !u.message().starts_with("Ud. no"); }

// The roads to a window: the menu and its keys, and any other window

void addRowsOf(const std::vector<MenuRow>& rows, const std::string& procedure, const Context& context,
               std::vector<MenuRow>& found) {
    // Searches the rows below a row whether or not that row matched. Of the context just the
    // register type and the movement are compared, so entries that differ in other fields are
    // found together.
    for (const MenuRow& row : rows) {
        const bool same = row.context.tipreg == context.tipreg && row.context.movimiento == context.movimiento;
        if (row.procedure == procedure && same) found.push_back(row);
        addRowsOf(row.rows, procedure, context, found);
    }
}

// Puts a stub in place of the window, which notes that it was reached, and takes each road to it.
// The answer is true if one road got through, so without the right they must all refuse.
std::function<bool()> opens(const char* procedure, Context context = {}) {
    return [=] {
        bool ran = false;
        registerProcedure(procedure, [&] { ran = true; });
        // The menu is built for a user who may do everything, not for the one signed in. Entries
        // that would be hidden from him are found too, and running them shows whether they refuse
        // by themselves.
        SecUsuML everything;
        for (const Action& action : actions()) everything.field(action.box).write(!prohibitions.contains(action.box));
        const Menu menu = menuOf(everything, {}, {});
        std::vector<MenuRow> rows;
        for (const auto* all : {&menu.bar, &menu.tiles, &menu.keys}) addRowsOf(*all, procedure, context, rows);
        tryOut(
            [&] {
                // First the way another window would call the procedure, then each entry found in
                // the bar, the tiles and the keys.
                runProcedure(procedure, context);
                for (const MenuRow& row : rows) runMenuRow(row);
            },
            [](User& u) {
                while (!u.message().empty()) u.answer("Aceptar");
                // Several roads may refuse one after the other, each with a message that waits for
                // an answer.
                return true;
            });
        // The stub refers to the local `ran`, so it must be gone before this function returns.
        removeProcedure(procedure);
        return ran;
    };
}

// The members of the context are written as 8-bit values, so the arguments must lie between 0 and
// 255. document(3, 0, 0) means movement 3 with a register type of 0 in place of the usual 1.
Context document(int movimiento, int tipsalida = 0, int tipreg = 1, int compraventa = 0) {
    Context context;
    context.movimiento = static_cast<std::uint8_t>(movimiento);
    context.tipsalida = static_cast<std::uint8_t>(tipsalida);
    context.tipreg = static_cast<std::uint8_t>(tipreg);
    context.compraventa = static_cast<std::uint8_t>(compraventa);
    return context;
}

// Documents, at each till and in the clinic

/** `onSource`: the returns that begin with a stored document; else all the other windows. */
std::function<bool()> writes(SaleKind kind, bool onSource = false) {
    return [=] {
        // Goes through the variants by number up to the clinic. One added after it would not be
        // tried until this limit moves.
        for (int variant = 0; variant <= static_cast<int>(SaleVariant::clinic); ++variant) {
            // Chooses one side: with `onSource` just the returns variant is tried, without it the
            // other variants are.
            if ((static_cast<SaleVariant>(variant) == SaleVariant::returns) != onSource) continue;
            Draft draft(kind, SaleRules::now(static_cast<SaleVariant>(variant)));
            // The draft is empty, so the save may be refused for other reasons too. What counts is
            // whether the refusal is the one about rights, compared word for word below.
            const std::string refused = (kind == SaleKind::held ? holdSale(draft) : saveSale(draft)).refused;
            // Beginning a new document is a second road. For a held sale it proves nothing, so
            // there the refusal alone decides.
            bool begins = kind != SaleKind::held;
            try {
                newDocument(draft, SaleStart(UserChoices::now()));
            } catch (const qv::DbError&) { begins = false; }
            // One road that is open in one variant is enough. Without the right, beginning and
            // saving must both be refused in each variant tried.
            if (begins || refused != "Ud. no está autorizado para emitir este documento.") return true;
        }
        return false;
    };
}

// In the sale window, in the form of a line and in the totals

/** A sale of two pieces to C1, with the keys in its list. */
std::function<bool()> inSale(std::function<bool(User&)> script) {
    return tells([] { sales::window::FacturacionconINFO_EIP(); },
                 [=](User& u) {
                     u.type("C1\n\nP\n2\n\n\n");  // past the price level, then past price and discount
                     // Moves from the empty entry to the line just written, so that Enter or
                     // Delete in a script acts on it.
                     u.press(key::Up);
                     return script(u);
                 });
}
// Goes by the beginning of the title of the window that the key opens. If the key is refused, the
// title belongs to something else.
std::function<bool()> byKey(int key, const char* title) {
    return inSale([=](User& u) {
        u.press(key);
        return u.title().starts_with(title);
    });
}

/** Whether a window of another library opens beside a sale. */
std::function<bool()> besideSale(const char* procedure, std::function<void(User&)> call) {
    // The answer is whether the stub was reached, not what the script returned. Hence the result
    // of the inner try is dropped, and the stub is removed while `opened` still exists.
    return [=] {
        bool opened = false;
        registerProcedure(procedure, [&] { opened = true; });
        inSale([=](User& u) {
            call(u);
            return true;
        })();
        removeProcedure(procedure);
        return opened;
    };
}

/** An invoice for C1 that is being written. */
struct Sale : Draft {
    // Without pieces the sale has its customer but no line, which suits the tries that type the
    // line themselves. The customer comes first, as a line is typed into a sale that already has
    // one.
    explicit Sale(int pieces = 0) : Draft(SaleKind::invoice, SaleRules::now()) {
        Office::welcome(*this);
        if (pieces) put(Office::typed(*this, "P", pieces));
    }
};

/** The form of a new line, in which the product is typed already. */
std::function<bool()> inLine(std::function<bool(User&)> script, int level = 0) {
    return [=] {
        Sale draft;
        // Has to be set before the form opens. Level 1 serves the try that must reach the price
        // field, the others use 0.
        draft.precio = static_cast<std::uint8_t>(level);
        EntryHabits habits;
        return tryOut([&] { MovimientoINFO_Frm(Request::Insert, draft, draft.newLine(), habits); },
                      [&](User& u) {
                          u.type("P\n");
                          return script(u);
                      });
    };
}
// Stricter than notRefused: a message that merely begins by addressing the user counts as a
// refusal, whatever follows.
bool answersKey(User& u, int key) {
    u.press(key);
    return !u.message().starts_with("Ud.");
}

// The sale has two pieces, so there is an amount to pay and to discount.
std::function<bool()> inTotals(std::function<bool(User&)> script) {
    return [=] {
        Sale draft(2);
        return tryOut([&] { TotalFac(draft); }, script);
    };
}

// Having the right shows in a window that opens to choose from. Without it no window comes up and
// the title stays empty.
std::function<bool()> copies(Source source) {
    return [=] {
        const Sale draft;
        return tryOut([&] { std::ignore = chooseImport(source, draft); }, [](User& u) { return !u.title().empty(); });
    };
}

// The limits are read when the try runs, not when the table is built. They therefore belong to the
// user who has just been signed in.
std::function<bool()> sellsAt(int price) {
    return [=] { return checkPriceFloors(price, Office::stored("P"), SellerLimits::now(SaleRules::now())).ok(); };
}

// Files

std::function<bool()> changes(Money InventML::* field) {
    // Raises one field by 1 and saves, with the row as it was read beside the changed one. A
    // single difference means that a refusal can concern just that field. The row is read again on
    // each run, since a run that succeeds changes it.
    return [=] {
        const InventML shown = Office::stored("P");
        InventML inv = shown;
        inv.*field += 1;
        try {
            inventory::changeGoods(inv, shown, Prices(inv), {});
            return true;
        } catch (const qv::DbError&) { return false; }
    };
}

// Money

std::function<bool()> saves(std::function<Saved(SaveAttempt&)> saving) {
    return [=] {
        SaveAttempt attempt;
        const Saved saved = saving(attempt);
        // Fails on a refusal for any other reason. Otherwise a document that is wrong in itself
        // would look like a right that is lacking, and the second half of the test would pass
        // without proving anything.
        EXPECT_TRUE(saved || saved.refused == notAuthorised) << saved.refused;
        return static_cast<bool>(saved);
    };
}

std::function<bool()> enters(EnteredDocument::Kind kind) {
    return saves([=](SaveAttempt& attempt) {
        // One counter for the documents of both kinds, with and without the right: A-1, A-2 and so
        // on. A repeated number could be refused as a duplicate, and that has nothing to do with
        // rights.
        static int number = 0;
        EnteredDocument document(kind);
        document.begin(Office::customer());
        document.number = "A-" + std::to_string(++number);
        document.description = "Flete";
        document.amount = 10;
        // Does what leaving the amount field does in the window, so the document is complete
        // before it is saved.
        std::ignore = document.amountTyped();
        return saveEntered(document, attempt);
    });
}

// Opens the form on an empty movement. Opening it is enough, since the refusal is expected as a
// message at that point.
std::function<bool()> editsBank(Request request) {
    return tells(
        [=] {
            Movbanco mov;
            MovBancoPagos(request, mov);
        },
        notRefused);
}

// The password window is answered with the user who was signed in last, so the right on trial is
// that of the person who approves. If he is turned down, `approved` keeps its false.
std::function<bool()> approves(bool (*asks)(std::string*)) {
    return [=] {
        bool approved = false;
        tryOut([&] { approved = asks(nullptr); },
               [](User& u) {
                   u.type(std::string(cashier) + "\n" + password + "\n");
                   return true;
               });
        return approved;
    };
}

// The movement chooses the document, as in the table below: 1 an invoice, 2 a quote, 3 a return.
std::function<bool()> inClinic(int movimiento) {
    return tells([=] { sales::window::FacturacionconCONSULTORIOS_Form(static_cast<std::uint8_t>(movimiento), 0); },
                 notRefused);
}

// Built at the first call and then kept. The helpers return functions and do not ask for the table
// while it is being built. One that called actions() before its function ran would enter this
// initialisation a second time.
const std::vector<Action>& actions() {
    static const std::vector<Action> all{
        {"ACCCLIENTES", "customers", opens("CLIENTES_BRW")},
        {"ACCPROVEEDORES", "suppliers", opens("DEVOLUCIONCOMPRAS_FORM", document(3, 0, 0))},
        {"ACCCXC", "receivables", opens("CUENTASPORCOBRAR")},
        {"ACCBANCOS", "banks", opens("BANCOS_BRW")},
        {"ACCPRODUCTOS", "products", opens("INVENTARIO_BRW")},
        {"SOLOFAC", "anything but invoices", opens("ZONAS_BRW")},
        {"ACCGAVETA", "opening the drawer, for others too", approves(Clave)},
        {"ACCFAC", "the sales documents", opens("REIMPRIMEFACTURA_BRW")},
        {"ACCCOM", "the purchase documents", opens("DEVOLUCIONCOMPRAS_FORM", document(3, 0, 0))},
        {"ACCAJU", "the stock documents", opens("CARGOS_BRW")},
        {"ACCECIE", "closing and batch changes", opens("ReporteX")},
        {"ACCREPORTES", "reports", opens("PROCESOS")},
        {"ACCCONSULTAS", "enquiries", opens("RESUMENDIARIO")},
        {"ACCCONSOLIDAR", "posting", opens("OPCIONESCONSOLIDAR_NEW")},
        {"ACCARC", "the common files", opens("ZONAS_BRW")},
        {"ACCARC", "deleting a row of a list that a form opened to choose from",
         tells(
             [] {
                 Zonas zon;
                 Zonas_Brw(Request::Select, zon);
             },
             [](User& u) {
                 // With the right the program asks before it deletes, so having a message is the
                 // success here, the opposite of notRefused.
                 u.press(key::Delete);
                 return !u.message().empty();
             })},
        {"MODIFPRECIOS", "changing a price", changes(&InventML::precio1)},
        {"MODIFCOSTOS", "changing a cost", changes(&InventML::costopro)},
        {"MODIFEXIS", "changing the stock",
         [] {
             // Adds one piece to the stock in the way that changes() adds one to a price or a
             // cost.
             const InventML shown = Office::stored("P");
             InventML inv = shown;
             inv.existencia += 1;
             try {
                 inventory::changeGoods(inv, shown, Prices(inv), {});
                 return true;
             } catch (const qv::DbError&) { return false; }
         }},
        {"MODIFCODIGOS", "changing a code",
         tells(
             [] {
                 ProCliML pro;
                 Clientes_Brw(Request::Change, pro);
             },
             [](User& u) { return u.shows("Cambia código"); })},
        {"PRODEL", "deleting a product",
         tells([] { inventory::Inventario_Brw(); },
               [](User& u) {
                   // Stops at the question and leaves it unanswered, so the product is still there
                   // for the tries that follow.
                   u.press(key::Delete);
                   return u.message().starts_with("Este proceso elimina");
               })},
        {"ACCECON", "the configuration", opens("TIPOS_OPERACIONES")},
        {"ACCEUSU", "users and their rights", opens("Usuarios")},
        {"ACCEFOR", "the print formats", opens("ADMINISTRADOR_FORMATOS")},
        {"TRANINVCAR", "charges", opens("CARGOS_BRW")},
        {"TRANINVDES", "discharges", opens("DESCARGOS_BRW")},
        {"TRANINVCAMBIOPVP", "the list of prices", opens("PRECIOS_BRW")},
        {"TRANINVIMPCARDES", "printing stock documents again", opens("REIMPRIMEMOVINV_BRW")},
        {"FACFACTURACION", "an invoice", writes(SaleKind::invoice)},
        {"FACPRESUPUESTO", "a quote", writes(SaleKind::quote)},
        {"FACPEDIDOSCLIENTE", "a customer's order", writes(SaleKind::order)},
        {"FACNECLI", "a delivery note", writes(SaleKind::deliveryNote)},
        {"FACREIMPFAC", "printing invoices again", opens("REIMPRIMEFACTURA_BRW")},
        {"FACREIMPNE", "printing quotes again", opens("REIMPRESIONNEPRE")},
        {"ACTDEVVENTAS", "a return", writes(SaleKind::returned, true)},
        {"DEVVENSINFAC", "a return without its invoice", writes(SaleKind::returned)},
        {"ACC_DEV_NE_VEN", "the return of a delivery note", writes(SaleKind::noteReturned, true)},
        {"ACTCLIENTE", "choosing the customer",
         tells([] { sales::window::FacturacionconINFO_EIP(); }, [](User& u) { return u.enabled("Cliente:"); })},
        {"ACTVENDEDOR", "choosing the seller",
         tells([] { sales::window::FacturacionconINFO_EIP(); }, [](User& u) { return u.enabled("Vendedor:"); })},
        {"ACTDEPOSITO", "choosing the warehouse",
         tells([] { sales::window::FacturacionconINFO_EIP(); }, [](User& u) { return u.enabled("Almacén:"); })},
        {"CAMBIARDEPOSITO", "another warehouse for a line", inLine([](User& u) { return answersKey(u, key::F6); })},
        {"ACTCREDITO", "selling on credit", inTotals([](User& u) {
             // Paying 1 leaves the rest on credit. This refusal may be worded without the full
             // stop after "Ud", so both spellings are looked for.
             u.click("Monto a pagar:");
             u.type("1\n");
             return notRefused(u) && !u.message().starts_with("Ud no");
         })},
        {"GIRFAC", "bills of exchange for a sale", inTotals([](User& u) {
             // The right shows as an extra question in the window, not as a message, so its text
             // is looked for.
             u.click("Monto a pagar:");
             u.type("\n1\n");
             return u.shows("¿Cancelar con financiamiento?");
         })},
        {"MODIFFEC", "another processing date", opens("CambioFecha")},
        {"ACTESPERA", "holding an invoice", writes(SaleKind::held)},
        {"REIMPRIMEULT", "printing the last document again",
         tells(
             [] {
                 Sale draft;
                 sales::AfterSale(draft).reprint();
             },
             notRefused)},
        {"CAMBIARPRECIO", "another price of the list", inLine([](User& u) { return answersKey(u, key::F5); })},
        {"ALLPVP", "any price",
         inLine(
             [](User& u) {
                 // The keys go to the price field just for somebody who may type any price, so
                 // where the focus ends up gives the answer.
                 u.type("1\n");
                 return u.focus() == "Precio:";
             },
             1)},
        {"VENTAMENOS", "selling below cost", sellsAt(40)},
        {"VENTAMENOSPVP", "selling below the lowest price", sellsAt(70)},
        {"ACTDESCTOPAR", "a discount on a line", inLine([](User& u) {
             // The value is read back, because a field that takes no typing would drop the
             // discount without a message.
             u.click("Descuento:");
             u.type("10%");
             return u.value("Descuento:") == "10%";
         })},
        {"ACTDESCTOGLOBAL", "a discount on the whole",
         inTotals([](User& u) { return u.enabled("Descuento global:"); })},
        {"DSCTOIVA", "the lower VAT", [] { return SaleRules::now().reducedVat; }},
        {"ACTAMPLIAR", "a longer description", inLine([](User& u) { return answersKey(u, key::F4); })},
        {"ACTFACEXI", "selling more than there is",
         [] {
             Sale draft;
             // Far more pieces than the product has. The line is built without the window, and
             // checkStock alone is asked.
             const Line line = Office::typed(draft, "P", 200000);
             return checkStock(draft.kind, line.det, Office::stored("P"), SellerLimits::now(draft.rules)).ok();
         }},
        {"VERESTA", "the summaries beside a sale", besideSale("RESUMENDIARIO", [](User& u) { u.press(key::F7); })},
        {"FACPRE", "copying a quote", copies(Source::quote)},
        {"FACPED", "copying an order", copies(Source::order)},
        {"FACESP", "taking up a held invoice", copies(Source::held)},
        {"FACNE", "copying a delivery note", copies(Source::deliveryNote)},
        {"FACFAC", "copying an invoice", copies(Source::invoice)},
        {"FACINFO", "product details", inSale([](User& u) {
             u.press(key::F10);
             return u.shows("Total Existencias:");
         })},
        {"FACINFO", "product details from the search",
         tells(
             [] {
                 // The flag comes from a habit, which signIn does not tick. It is set here so that
                 // the answer depends on the right alone.
                 glo->estadiseninfoprod = true;
                 findProduct(FindBy::code, "P");
             },
             [](User& u) {
                 u.press(key::F3);
                 return u.title() == "Consultando Producto";
             })},
        {"FACPUT", "changing a line", byKey(key::Enter, "Modificando")},
        {"FACDEL", "removing a line", inSale([](User& u) {
             // The question may or may not come, so it is answered if it is there. The sale has
             // one line, and an empty list means that it was removed.
             u.press(key::Delete);
             if (!u.message().empty()) u.answer("Sí");
             return u.rows() == 0;
         })},
        {"FACADD", "a customer's balances", byKey(key::F9, "Saldo")},
        {"VERCOSTOINFOVENT", "costs beside a line", inLine([](User& u) { return u.shows("Costo prom.:"); })},
        {"CREACLIENTE", "adding a customer",
         tells([] { sales::window::FacturacionconINFO_EIP(); },
               [](User& u) {
                   // No customer has this code, and the form to add one opens just for who may do
                   // so. It is left unfinished, so the code is still unknown the next time.
                   u.type("NUEVO\n");
                   return u.title() == "Incluyendo cliente";
               })},
        {"PERMITEFACCONVENCIDAS", "selling to who owes, for others too", approves(ClaveFac)},
        {"ACTDEVCOMPRAS", "the return of a purchase", writes(SaleKind::purchaseReturned, true)},
        {"ACC_DEV_NE_COM", "the return of a supplier's note", writes(SaleKind::supplierNoteReturned, true)},
        {"ACCBAN", "the bank's book", opens("BANCOS_BRW")},
        {"AGREGARBAN", "adding a bank movement", editsBank(Request::Insert)},
        {"MODIFICARBAN", "changing a bank movement", editsBank(Request::Change)},
        {"ELIMINARBAN", "deleting a bank movement", editsBank(Request::Delete)},
        {"VERCIERREDIARIO", "the openings of registers", opens("APERTURASCIERRESCAJA")},
        {"CAMBIAFECCIERRED", "closing another day",
         [] { return reports::checkClosingDay(dct->fechaproceso - 1).ok(); }},
        {"ACCCAJA", "registers", opens("MOVIMIENTOCAJA_BRW")},
        {"ELIMINACAJA", "deleting register movements", [] { return cash::checkMayDeleteMovements().ok(); }},
        {"GENERADEP", "a deposit", [] { return checkMayDeposit().ok(); }},
        {"ACTMOVCAJA", "correcting register movements", opens("MANTENIMIENTOCAJA_BRW")},
        {"ACTMOVCAJAFAC", "register movements beside a sale",
         besideSale("MANTENIMIENTOCAJAFACTURA_BRW",
                    [](User& u) {
                        u.click("Ver");
                        u.click("Caja");
                    })},
        {"ACTFACCXC", "an invoice written elsewhere", enters(EnteredDocument::invoice)},
        {"ACTNDCXC", "a debit note", enters(EnteredDocument::debitNote)},
        {"ACTNCCXC", "a credit note", saves([](SaveAttempt& attempt) {
             // Each run writes an invoice of its own and credits 10 of it, so the first run leaves
             // nothing settled that the second would need.
             CreditNote note;
             note.customer = Office::customer();
             note.documents = {Office::marked(Office::invoice(1), 10)};
             note.terms = Office::terms();
             return saveCreditNote(note, attempt);
         })},
        {"ACTNCCXC", "a sale that is paid with more than the tax its customer withholds",
         [] {
             Sale draft(2);
             Payment payment(draft);
             // The withheld tax is made to cover the whole payment, goods included, and the cash
             // is zero. That is more than the tax of the sale, the case in which the right to
             // credit notes is asked for.
             draft.cpd.montoret = draft.cpd.montopag;
             draft.cpd.montoefe = 0;
             return static_cast<bool>(saveSale(draft));
         }},
        {"ACTPAGCXC", "a receipt", saves([](SaveAttempt& attempt) {
             return saveReceipt(Office::inCash({Office::marked(Office::invoice(1), 10)}), attempt);
         })},
        {"ACTGIRCXC", "bills of exchange", saves([](SaveAttempt& attempt) {
             return issueBills("C1", {"Cuotas", Office::today, 30, "V1", planOfBills(10, 1, Office::today + 30, 30)},
                               attempt);
         })},
        {"ACTIMPCXC", "printing receipts again",
         tells([] { reprintLast(lastReceipt, "¿?"); }, [](User& u) { return u.message() == "¿?"; })},
        {"MODIFICAVCTOCXC", "moving a due date", [] { return checkDueDateChange({}).why() != notAuthorised; }},
        {"MODIFDESCXC", "changing a description",
         tells(
             [] {
                 CpdocuML cpd;
                 CambiaDescripcionCxC_FRM(Request::Change, cpd);
             },
             notRefused)},
        {"ACC_SMS", "text messages", opens("SMS_CLIENTES_CXC")},
        {"SERFACTURA", "an invoice in the clinic", inClinic(1)},
        {"SERPRESUP", "a quote in the clinic", inClinic(2)},
        {"SERDEVFAC", "a return in the clinic", inClinic(3)},
    };
    return all;
}

// Gives the tries the office's customer and product, the windows of the libraries and a company in
// which the optional features are on. Whatever it registers is taken away again at the end.
class Boxes : public Office {
  protected:
    Boxes() {
        VLMGLOBAL_INIT();
        createTheOthers();
        DepartML dep;
        dep.codigo = "01", dep.nombre = "Herramientas";
        add(std::move(dep));
        Zonas zon;
        zon.codzon = "01", zon.nombre = "Norte";
        add(std::move(zon));
        // Text messages and the lower VAT also depend on the company. With these switches off,
        // even the user who has the right could fail his try.
        setCompany([](ParameML& par) { par.act_msn = par.activarivareducido = true; });
    }
    ~Boxes() override {  // the other stories do without the library's windows and rules
        for (const std::string& name : procedureNames())
            if (std::ranges::find(before_, name) == before_.end()) removeProcedure(name);
        setListRights({});
    }

  private:
    // Filled after the Office base is built and before the constructor's body runs, so it lists
    // the procedures from before VLMGLOBAL_INIT. Taken later, it would contain the new ones, and
    // the destructor would leave them registered.
    const std::vector<std::string> before_ = procedureNames();
};
// Runs on SQLite alone, unlike stories that are played on both databases.
INSTANTIATE_TEST_SUITE_P(, Boxes, testing::Values(qv::Dialect::sqlite));

}  // namespace

/** A new box is a promise to the owner. It needs an action that asks for it, or a place among the habits. */
TEST(Rights, EachBoxOfTheUserFormNamesItsAction) {
    // Begins with what the tables above name, and loses a name for each box found in the form.
    // What is left at the end is named here but has no place in the form.
    std::set<std::string> named = habits, shown;
    for (const Action& action : actions()) named.insert(action.box);
    for (const RightsPage& page : rightsPages())
        for (const RightsCard& card : page.cards)
            for (const Right& right : card.rights) {
                const qv::Column& column = SecUsuML::description().columns[static_cast<std::size_t>(right.column)];
                const bool opensNothing = !page.opens.empty() || !right.opens.empty();  // and it is not shown
                // Leaves out columns that are not flags, rights with a list of choices and those
                // that open something, as none of them is a plain box.
                if (column.kind != qv::Kind::flag || !right.choices.empty() || opensNothing) continue;
                const bool again = !shown.insert(column.name).second;  // a box may stand on two pages
                // The order of the test counts. A box seen before has already been erased, and
                // erasing it again would give 0 and a false failure, so `again` is asked first.
                EXPECT_TRUE(again || named.erase(column.name)) << column.name << " " << right.caption;
            }
    EXPECT_EQ(named, std::set<std::string>()) << "no longer in the user form";
}

// The first half proves that the try works at all. Without it, a try that is broken and always
// answers false would pass as a right that is respected. A failure does not stop the loop, so one
// run reports the faults of the whole table.
TEST_P(Boxes, WithoutItNobodyDoesWhatABoxAllows) {
    for (const Action& action : actions()) {
        SCOPED_TRACE(std::string(action.box) + ": " + action.name);
        signIn(action.box, true);
        EXPECT_TRUE(action.done()) << "by who has the right";
        // Signs in again with the one difference, so a change in the answer can be put down to
        // this box.
        signIn(action.box, false);
        EXPECT_FALSE(action.done()) << "by who has all others";
    }
}

}  // namespace shop::receivables
