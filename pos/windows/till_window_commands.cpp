/*
 * Fills the till's toolbar and tools page with commands and carries out those that take several
 * steps. Apart from the keys of addKeys(), a command passes through add(), which ties one guarded
 * action to the button, to its own key and to the letter marked in its caption. Simple actions
 * hand over to sale_, while a change of customer, a copy and the closing of the register are put
 * together here. Changing the customer and copying first call ensureHeader(), because the present
 * sale may not have begun yet.
 */
#include <algorithm>
#include <cctype>

#include "data/cash/register_events.h"
#include "data/company/session.h"
#include "data/customers/customers.h"
#include "data/documents/kinds.h"
#include "data/lookups/lookups.h"
#include "data/menu/registry.h"
#include "data/users/permissions.h"
#include "pos/windows/till_window.h"
#include "pos/windows/windows.h"
#include "runtime/store/records.h"
#include "runtime/windows/touch.h"
#include "sales/selling/price_enquiry.h"
#include "sales/selling/product_browser.h"

using namespace ui;
using namespace shop::sales;

namespace shop::pos {

namespace {

// Freezes the answer: the condition is worked out once, when the button is added. What changes
// with the sale needs a lambda of its own, as sale_.mayChangeLine() has.
std::function<bool()> when(bool offered) {
    return [offered] { return offered; };
}
const auto always = [] { return true; };

/** The key that a caption marks with "&", together with Alt. 0: it marks none. */
int letterKeyOf(const std::string& caption) {
    const std::size_t mark = caption.find('&');
    // The first "&" decides. Doubled, it marks no letter, so "A&&B" gives 0.
    if (mark == std::string::npos || caption[mark + 1] == '&') return 0;
    // The cast keeps toupper() within its range for bytes above 127. "Cambi&o cantidad" gives
    // Alt+O.
    return key::Alt + std::toupper(static_cast<unsigned char>(caption[mark + 1]));
}

}  // namespace

/** Adds the command's button to the open page. Its keys work whichever page is open. */
Control& TillWindow::add(Command command) {
    // The command is copied, since the parameter ends with this call while the button and the keys
    // go on using it.
    const auto run = [this, command] {
        // Asked at each press, because a key arrives here even while showIf() hides the button.
        if (!command.offered()) return;
        // The focus moves first, so that a command which puts it elsewhere has the last word.
        backToWork();
        command.run();
    };
    // A key of 0 is skipped: "&Agregar" answers to Insert and Alt+A, "Más" to F10 alone.
    for (const int key : {command.key, letterKeyOf(command.caption)})
        if (key) w_.on(key, run);
    return actionTile(w_, command.caption, command.icon, run).tip(command.tip).showIf(command.offered);
}

/** Adds the buttons below the lines. On a small screen they are hidden while the keyboard shows; their keys still work. */
void TillWindow::addToolbar() {
    const auto tool = [this](Command command) -> Control& {
        return foldsBelow(add(std::move(command)), besideKeyboard);
    };
    strip(w_);
    tool({"&Agregar", "plus", "[Insertar]", key::Insert, always, [this] { addLines(); }});
    tool({"&Modificar", "pencil", "", 0, [this] { return sale_.mayChangeLine(); }, [this] { sale_.changeLine(); }});
    tool({"Cambi&o cantidad", "hash", "", 0, when(till_.changes), [this] { changeQuantity(); }});
    tool({"&Borrar", "trash-2", "", 0, [this] { return sale_.mayRemoveLine(); }, [this] { sale_.removeLine(); }});
    tool({"Más", "ellipsis", "Seriales, componentes, foto y autorización del renglón|[F10]", key::F10, always,
          [this] { sale_.lineMenu([this] { addLines(); }); }});
    tool({"Cambio c&liente", "user", "", 0, when(till_.changes), [this] { changeCustomer(); }});
    tool({"&Guardar", "pause", "Permite crear una factura en espera.|[Ctrl+G]", key::Ctrl + 'G', when(sale_.mayHold()),
          [this] {
              // A code typed without Enter still belongs to this sale, so it is added first. If
              // loadTyped() returns false, nothing is put on hold.
              if (loadTyped()) sale_.hold();
          }});
    // addImport() calls add() itself, so the folding that tool() gives is applied here by hand.
    foldsBelow(addImport(Source::held, captionOf("F. &Espera\tF5", "F.&Espera\tF5"), "clock", key::F5), besideKeyboard);
    tool({"Consulta &PVP", "tag", "[F12]", key::F12, always,
          [this] { ConsultaPRECIOS_Frm(sale_.habits, draft_.kind == SaleKind::returned); }});
    tool({"&Salir", "log-out", "", 0, always, [this] { leave(); }});
    tool({"Total c&rédito", "credit-card", "", 0, when(till_.changes),
          [this] { total(till_.totals.creditButton, true); }});
    tool({"&Totalizar", "receipt-text", "Presione para Totalizar|ó Presione tecla [Esc]", 0, always,
          [this] { total(till_.totals.totalButton); }})
        .main();
}

void TillWindow::addImportTools() {
    addImport(Source::quote, captionOf("&Cotización\tF3", "&Cotiz.\tF3"), "file-text", key::F3);
    addImport(Source::order, "Pe&didos\tF4", "clipboard-list", key::F4);
    if (till_.notesAndProducts) addImport(Source::deliveryNote, "&Nota entrega", "truck", 0);
    addImport(Source::invoice, "&Facturas\tF11", "copy", key::F11);
}

void TillWindow::addEnquiryTools() {
    addEnquiry("RESUMENDIARIO", captionOf("Res. Diario\tF7", "R.diario\tF7"), "chart-column",
               "Muestra Resumen de Ventas Diarias", key::F7);
    addEnquiry("RESUMENMES", captionOf("Res.mes\tF8", "R.mes\tF8"), "calendar", "Muestra resumen de Ventas Mensual",
               key::F8);
    add({"Saldo cliente\tF9", "wallet", "Permite ver los saldos según vencimiento|del cliente.", key::F9,
         may::seeCustomerBalances, [this] { sale_.showBalances(); }});
    // The record is local to the handler, so whatever is picked there does not reach the sale.
    add({"Clientes\tAlt+K", "users", "", key::Alt + 'K', always, [] {
             ProCliML pro;
             Clientes_Brw(Request::View, pro);
         }});
    add({"In&ventario", "package", "Ver inventario", 0, when(till_.notesAndProducts), Inventario_Fac_Brw_POS});
    // The currency's name is data, and a "&" in it must not become a letter key in add().
    add({withoutMnemonic(qv::clip(dct->nombremoneda.str())) + "\tAlt+W", "coins", "Montos en otra moneda",
         key::Alt + 'W', when(dct->reconversion), [this] { Muestra_Factura_BC_POS(draft_.totals()); }});
    addEnquiry("CUENTASPORCOBRAR", captionOf("N/C\tAlt+X", "Ab.-Anti.\tAlt+X"), "hand-coins",
               "Permite realizar Anticipos y/o abonos de CxC", key::Alt + 'X');
}

void TillWindow::addStationTools() {
    AfterSale& after = sale_.after;
    add({"&Imprimir", "printer", "Imprimir el último documento emitido.", 0,
         [this, &after] { return mayReprint() || after.hasPending(); },
         [this, &after] {
             // Reprinting comes first. Waiting documents are issued from here only while
             // mayReprint() is false.
             if (mayReprint())
                 after.reprint();
             else
                 after.issueWaiting();
         }});
    add({"Sincroni&zar", "refresh-cw", "Verifica las facturas electrónicas y envía las que faltan.", 0,
         when(after.synchronises()), [&after] { after.sendPending(); }});
    addEnquiry("MANTENIMIENTOCAJAFACTURA_BRW", "Ca&ja", "banknote", "Permite acceso a movimiento de caja", 0);
    add({"Cerrar caja\tAlt+Q", "lock", "", key::Alt + 'Q', when(draft_.rules.openRegister && draft_.rules.followsCash),
         [this] { closeRegister(); }});
}

// These keys have no button, so they go past add() and its test of what is offered.
void TillWindow::addKeys() {
    w_.on(key::Esc, [this] { escape(till_.totals.escape); });
    w_.on(key::Shift + key::Esc, [this] { escape(till_.totals.shiftEscape); });
    w_.on(key::Alt + 'U', [this] { sale_.approveRemoval(); });
    if (glo->gaveta) w_.on(key::Alt + 'G', [this] { sale_.askForDrawer(); });  // else it is the letter of "&Guardar"
}

Control& TillWindow::addImport(Source source, const char* caption, const char* icon, int key) {
    return add({caption, icon, importOf(source).tip, key,
                [this, source] { return importOf(source).offeredFor(draft_.kind); },
                [this, source] { copyFrom(source); }});
}

/** Adds a command that opens a window of another library. The user's right is read again when he opens it. */
void TillWindow::addEnquiry(const char* procedure, const char* caption, const char* icon, const char* tip, int key) {
    // The handler keeps procedure as a pointer, so only text that outlives the window may be
    // passed, such as the literals used here.
    add({caption, icon, tip, key, when(sale_.mayOpen(procedure)), [this, procedure] {
             if (sale_.mayOpen(procedure)) runAllowed(procedure);
         }});
}

void TillWindow::changeQuantity() {
    const Line* line = currentLine();
    // The list is rebuilt only if the change was stored, and stays at the same row.
    if (line && MovimientoINFO_POS_Frm_PRECIO(draft_, *line, sale_.habits) == LineEnd::stored) showLines(currentRow());
}

/** Whom the user has fixed is taken as at the beginning of a sale. */
Greeting TillWindow::take(const ProCliML& pro) {
    const bool fixed = pro.codigo == user_.valcliente;
    Greeting greeting = replaceCustomer(draft_, pro, fixed ? CustomerSource::fixed : CustomerSource::search, user_);
    // The same rule as in begin(), so a customer chosen later is treated like the one a sale
    // starts with.
    if (greeting.askData && !till_.keepsTaxId) draft_.cpd.rif.clear();
    return greeting;
}

/** The lines take the new customer's taxes and keep their prices, but for old ones that he may not have. */
void TillWindow::changeCustomer() {
    ProCliML pro;
    pro.tipreg = docSide::customer;
    // Each test stops those after it: if no sale can begin, nobody is chosen or the record cannot
    // be read, the customer stays as he was.
    if (!ensureHeader() || !SelecClientes(Request::Select, pro) || !qv::get(pro)) return;
    if (isOccasional(pro) && pro.codigo != user_.valcliente)
        return message(
            "Cliente seleccionado es de formato eventual.|Para escribir el nombre de quien compra, pulse "
            "«Totalizar» y «Cambio cliente».",
            Icon::warning, "Mensaje de Error");
    if (draft_.lines().empty() && !draft_.nrosne.empty()) begin();  // a copy that was taken back was another customer's
    // Comes after the possible begin(), so that the choice goes into the sale that is now open.
    const Greeting greeting = take(pro);
    draft_.noteHeader();
    // The rows hold copies of the lines' amounts, so they must be built again once the taxes have
    // changed.
    showLines(currentRow());
    if (!greeting.lostTerms.empty()) message(greeting.lostTerms);
}

/**
 * The source brings its customer only into an empty sale, and only for a user whose prices follow the customer. That of a
 * held invoice was chosen for this very sale, so he stays when its products are exchanged.
 */
void TillWindow::copyFrom(Source source) {
    // Room for a single line is asked for, since how many a copy brings is known only after the
    // choice.
    if (!ensureHeader() || !sale_.ensureRoom(1)) return;
    const std::optional<ChosenImport> chosen = chooseImport(source, draft_);
    if (!chosen) return;
    // Worked out before the copy, whose lines would hide that the sale had been empty.
    const bool bringsCustomer = user_.level && draft_.lines().empty();
    sale_.copy(*chosen, source, bringsCustomer);
    if (source == Source::held && bringsCustomer && !draft_.lines().empty()) {
        // Without customerBefore, emptied() returns at once, so this customer stays even when the
        // last line is removed.
        draft_.customerBefore.reset();
        draft_.noteHeader();
    }
    // If the copy left the sale without lines, ensureHeader() also puts back the customer from
    // before.
    if (ensureHeader()) sale_.ensureRoom(0);  // only tells; the totals will refuse
}

bool TillWindow::mayReprint() const {
    if (draft_.kind == SaleKind::order) return false;
    // With glo->impfiscal set the till's own setting decides, otherwise the one in dct.
    return glo->impfiscal ? till_.reprintsAtFiscalStation : dct->reimprimeult != 0;
}

void TillWindow::closeRegister() {
    if (!sale_.confirmDiscard() || !ask("¿Está seguro que desea cerrar la caja?.")) return;
    runProcedure("MOVIMIENTOSCAJAPENDIENTES");
    // If this returns false, the till stays open.
    if (AperturarCerrarCaja(glo->coduser.str(), "CIE")) closeUnasked();
}

void TillWindow::leave() {
    // The question is put here. closeUnasked() then sets closing_, which keeps mayLeave() from
    // asking a second time.
    if (sale_.confirmLeave(false)) closeUnasked();
}

}  // namespace shop::pos
