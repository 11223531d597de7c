/*
 * Builds the window in which a sale is written and connects its fields, list and keys to the work
 * behind them. The constructor calls one builder per part of the screen, and the order of those
 * calls is the order of the layout. Fields are given the variables of the header, the current row
 * and the totals, so the builders decide what is shown and when, while the callbacks do the work.
 * Whether a part is built at all is settled once, here; conditions given to showIf and enableIf
 * are functions over state that changes later.
 */
#include "data/company/company.h"
#include "data/documents/questions.h"
#include "data/lookups/lookups.h"
#include "data/menu/registry.h"
#include "runtime/store/records.h"
#include "runtime/windows/browse.h"
#include "sales/after.h"
#include "sales/document.h"
#include "sales/enquiry.h"

using namespace ui;

namespace {

/** What the window is called by kind: "OPERACION: …", the prompt of the number. */
struct Texts {
    // Both point to string literals, so a Texts can be returned by value and kept.
    const char *title, *number;
};
// A kind without a case of its own, the invoice included, takes the invoice's texts from the
// default.
Texts textsOf(SaleKind kind) {
    switch (kind) {
        case SaleKind::deliveryNote:
            return {"Emitir Notas de Entrega a Clientes", "N/E Número:"};
        case SaleKind::quote:
            return {"Emitir Cotización", "Cotización Número:"};
        case SaleKind::returned:
            return {"Devolución de Factura", "Dev.Factura Número:"};
        case SaleKind::order:
            return {"Recibir pedidos de clientes", "Recepcion Pedido:"};
        default:
            return {"Facturación", "Factura Número:"};
    }
}

// `number` counts the rates from 0. With vatName "IVA" and a rate of 16 the caption reads
// "IVA(16%):".
std::string vatCaption(const SaleRules& rules, int number) {
    return rules.vatName.str() + "(" + qv::Number(rules.iva[number]).plain() + "%):";
}

}  // namespace

// lineList() has to run before productPanel(), which registers a callback on list_.
SaleWindow::SaleWindow(SaleKind kind, const char* name) : draft_(kind), w_(textsOf(kind).title, name) {
    w_.full();
    w_.commandsRight();
    w_.arrowsMove();
    w_.column(3);
    customerFields();
    claimField();
    typedCustomerFields();
    w_.column(2);
    numberFields();
    w_.band();
    lineList();
    w_.band();
    productPanel();
    w_.band();
    sums();
    commands();
    keys();
    // sum_ and items_ are derived from totals_, so it is refreshed first. The fields made in
    // sums() show these members, not the draft itself.
    w_.computed([this] {
        totals_ = draft_.totals();
        sum_ = totals_.total();
        items_ = totals_.lines;
    });
    w_.opened([this] { opened(); });
    w_.closing([this] { return mayLeave(); });
}

/** With the cashier's name where registers are kept, and the tax regime of an invoice. */
std::string SaleWindow::title() const {
    std::string title = textsOf(draft_.kind).title;
    SecUsuML sec;
    sec.coduser = glo->coduser;
    // Without registers, or when the user's record is not found, the title simply goes on without
    // a cashier.
    if (dct->usacaja && qv::get(sec)) title += ". Cajero : ---" + sec.descrip + "---";
    // Regime 0 adds nothing, 1 adds nomregimen1, and whatever else is set adds nomregimen2.
    if (!cpd_.tiporegimen) return title;
    const ParameML par = company();
    return title + "  " + (cpd_.tiporegimen == 1 ? par.nomregimen1 : par.nomregimen2).str();
}

void SaleWindow::customerFields() {
    w_.group();
    code_ = &w_.entry("&Cliente:", cpd_.codigo).size(140).required().enable(user_.customer);
    code_->lookup(
        draft_.pro, [this] { return pickCustomer(); }, draft_.pro.codigo, draft_.pro.nombre);
    // Accepting an empty code takes no customer, so the header stays as it is.
    code_->within(draft_.pro.tipreg, 1).selected([this] { nextDocument(); }).accepted([this] {
        if (!cpd_.codigo.empty()) customerTaken(takeCustomer(draft_, Road::code, user_));
    });
    code_->on(key::Insert, [this] { addCustomer(false); });
    code_->on(key::Ctrl + key::Insert, [this] { addCustomer(true); });
    code_->tip(
        "Código del cliente.|[Insertar] para agregar un nuevo cliente,|ventana express o completa, según "
        "configuración.|[Ctrl+Insertar] para agregar un nuevo cliente|ventana completa.|[F2] para buscar");
    seller_ = &w_.entry("Vendedor:", cpd_.codven).size(100).lookup(ven_, SelectVendedor).enable(user_.seller);
    // Clearing started_ lets enterList() offer a first line again when the list is next entered;
    // without it the exchange there would return at once.
    seller_->selected([this] { started_ = false, headerComplete(); });
    warehouse_ = &w_.entry("Almacén:", cpd_.codalent).lookup(alm_, SelectDepostio).beside();
    // Locked as soon as the list holds a line, so that the header's warehouse does not change
    // under lines already written.
    warehouse_->enableIf([this] { return user_.warehouse && rows_.empty(); });
    const auto toList = [this] { w_.focus(*list_); };
    for (const int key : {key::Enter, key::Tab, key::Down}) warehouse_->on(key, toList);
}

/** Where insurers order repairs, a claim brings the parts of its order. */
void SaleWindow::claimField() {
    VehODCH any;
    // One order on file is enough to get the field; with none it is left out for as long as this
    // window lives.
    if (!qv::first(any, VehODCH::keyvehsh03)) return;
    w_.entry("Nro. Siniestro:", cpd_.nrosiniestro)
        .lookup(
            claim_,
            [this] {
                // The choice is left in claim_, the same record from which the lookup is given its
                // claim number and plate.
                Browse w("Órdenes de reparación", Request::Select, claim_, VehODCH::keyvehsh03);
                w.rows.column("Siniestro", claim_.nrosiniestro);
                w.rows.column("Orden", claim_.nroodc, "s20");
                w.rows.column("Fecha", claim_.fecha_odc);
                w.rows.column("Placa", claim_.placa);
                return w.run();
            },
            claim_.nrosiniestro, claim_.placa);
}

// These fields are always built, and asksData_ decides whether they are seen.
void SaleWindow::typedCustomerFields() {
    const auto shown = [this] { return asksData_; };
    name_ = &w_.entry("Nombre:", cpd_.nombre).showIf(shown);
    taxId_ = &w_.entry(glo->idfiscal.str() + ":", cpd_.rif).showIf(shown);
    address_ = &w_.entry("Dirección:", cpd_.direccion).showIf(shown);
    w_.entry("", cpd_.direccion2).showIf(shown);
    w_.entry("Teléfonos:", cpd_.telefcliev).showIf(shown);
}

void SaleWindow::numberFields() {
    w_.group();
    // The kind's own number is shown only when after_ has not put another one in its place.
    if (!after_.showNumber(w_, number_)) w_.text(textsOf(draft_.kind).number, number_, "n06");
    w_.text("Fecha:", cpd_.fecemis).beside();
    after_.showPending(w_);
    // The values are the price levels, with 0 for a free price. A customer with a level of his own
    // keeps the choice locked, even for users who may change levels.
    w_.option("Precio:", draft_.precio,
              {{"Libre", 0}, {glo->titprecio1, 1}, {glo->titprecio2, 2}, {glo->titprecio3, 3}})
        .enableIf([this] { return user_.level && !draft_.pro.precio; });
}

// rows_ is a copy of the draft's lines, rebuilt by linesChanged() after each change. Editing does
// not write to it: current() finds the draft's line through row_.fechora.
void SaleWindow::lineList() {
    list_ = &w_.list(row_, rows_);
    list_->column("Código", row_.codpro);
    list_->column("Descripción", row_.descrip1);
    list_->column("Cantidad", row_.cantidad, dct->maskcant);
    list_->column("Precio", row_.precosuni, "n-17.2");
    list_->column("Descuento", row_.montodescuento, "n-17.2");
    list_->column("Subtotal", row_.total, "n-17.2");
    list_->empty("Sin renglones");
    list_->selected([this] { enterList(); }).accepted([this] { change(); });
    // Esc asks for the user's usual totals window, Shift+Esc for the other one. With
    // dct->acc_totalcorto_fac set, an invoice gets Totalfaccorto on Esc and TotalFac on Shift+Esc;
    // other kinds get TotalFac on both.
    list_->on(key::Esc, [this] { total(false); });
    list_->on(key::Shift + key::Esc, [this] { total(true); });
    list_->on(key::Insert, [this] { add(); });
    list_->on(key::Delete, [this] { remove(); });
    list_->on(key::F10, [this] {
        // With dct->facinfo set this stays false, which matches productPanel() building no panel
        // then.
        info_ = !info_ && !dct->facinfo;
        readProduct();
    });
    list_->on(key::F11, [this] {
        if (invoice()) copyFrom(Source::invoice);
    });
    // Highlights lines that still lack serials or a price. For kinds that hand goods over,
    // readyForTotals() refuses to go on while something is missing.
    list_->row([this](Style& row) {
        if (row_.tipodet == withoutSerials || row_.tipodet == withoutPrice) row.colour = Tone::warning;
    });
    list_->menu(
        "&Agregar|&Modificar|&Borrar|Ver Seriales|Ver Componentes|Ver Ampliada|Ver Foto|Info Producto",
        [this](int item) {
            // The order must match the menu text above. Items count from 1: "Ver Seriales" is item
            // 4 and calls work[3], showSerials.
            static constexpr void (SaleWindow::*work[])() = {
                &SaleWindow::add,       &SaleWindow::change,   &SaleWindow::remove,    &SaleWindow::showSerials,
                &SaleWindow::showParts, &SaleWindow::describe, &SaleWindow::showPhoto, &SaleWindow::productInformation};
            (this->*work[item - 1])();
        });
}

/** F10: prices and stock of the highlighted line's product. */
void SaleWindow::productPanel() {
    // Leaving here also skips the moved callback below, so moving through the list does not read
    // products for a panel that is not there.
    if (dct->facinfo) return;
    const auto shown = [this] { return info_; };
    const qv::TextField* const levels[] = {&glo->titprecio1, &glo->titprecio2, &glo->titprecio3};
    const qv::Variable prices[] = {inv_.precio1, inv_.precio2, inv_.precio3};
    const qv::Variable stock[] = {inv_.existencia, inv_.existencia2, inv_.existencia3, inv_.existencia4,
                                  inv_.existencia5};
    w_.column(2);
    w_.group();
    w_.text("Descripción:", inv_.descrip1).showIf(shown);
    w_.text("Referencia:", inv_.codref).showIf(shown);
    w_.text("Existencia Total:", stock_, dct->maskcant).beside().showIf(shown);
    w_.column(1);
    w_.group();
    for (int i = 0; i < 3; ++i) {
        w_.text(levels[i]->str() + ":", prices[i], "n17.2").showIf(shown);
        if (dct->verpreciosconiva)
            w_.text("Con " + glo->idimpuesto.str() + ":", taxed_[i], "n17.2").beside().showIf(shown);
    }
    w_.column(1);
    w_.group();
    for (int i = 0; i < 5; ++i)
        w_.text("Existencias 0" + std::to_string(i + 1) + ":", stock[i], dct->maskcant).showIf([this, some = stock[i]] {
            // Each condition keeps its own copy of the variable, because the array ends with this
            // function. A warehouse without stock takes no place even while the panel is open.
            return info_ && !some.empty();
        });
    list_->moved([this] { readProduct(); });
}

void SaleWindow::sums() {
    w_.column(2);
    w_.group();
    const SaleRules& rules = draft_.rules;
    const struct {
        const char* caption;
        qv::Variable amount;
    } rows[] = {
        {"Monto productos:", totals_.goods}, {"Monto servicio:", totals_.services}, {"Descuento:", totals_.discounts}};
    // Amounts and rates share a row for layout only: the tax beside the goods is that of rate 0,
    // not the tax on goods.
    for (int i = 0; i < 3; ++i) {
        w_.text(rows[i].caption, rows[i].amount);
        // Whether the rate is in use is taken by value when the window is built; a rate of 0 hides
        // its field.
        w_.text(vatCaption(rules, i), totals_.vat[i].tax).beside().showIf([any = rules.iva[i] != 0] { return any; });
    }
    if (rules.tax2) w_.text(dct->idimpuesto2.str() + ":", totals_.tax2);
    if (rules.tax3) w_.text(dct->idimpuesto3.str() + ":", totals_.tax3).beside();
    w_.column(1);
    w_.group();
    w_.text("Total items:", items_);
    w_.total("Total:", sum_);
}

void SaleWindow::commands() {
    // Kept in a member because enterList() posts this command to offer the first line.
    add_ = &w_.command("&Agregar", [this] { add(); }).icon("plus");
    // Hiding the button is not enough, since the list and its menu lead to the same methods;
    // change() and remove() therefore test these settings again.
    if (!dct->facput) w_.command("&Modificar", [this] { change(); }).icon("pencil");
    if (!dct->facdel) w_.command("&Borrar", [this] { remove(); }).icon("trash-2");
    if (invoice() && dct->actespera)
        w_.command("&Guardar", [this] { hold(); }).icon("pause").tip("Permite crear una factura en espera.");
    after_.addCommands(w_);
    w_.command("Im&portar", [this] { import(); }).icon("copy").tip("Copia los renglones de otro documento");
    w_.command("&Ver", [this] { view(); }).icon("eye");
    w_.command("Consulta PVP", [] { ConsultaPRECIOS_Frm(); }).icon("tag");
    if (!draft_.rules.service.empty()) w_.command("Servicio Aut.", [this] { addService(); }).icon("wrench");
    w_.command("&Totalizar", [this] { total(false); })
        .icon("receipt-text")
        .main()
        .tip("Presione para Totalizar|ó Presione tecla [Esc]");
    w_.cancel("&Salir").icon("log-out");
}

/** The same as buttons and menus, in any field. */
void SaleWindow::keys() {
    const struct {
        int key;
        Source source;
    } copies[] = {
        {key::F3, Source::quote}, {key::F4, Source::order}, {key::F5, Source::held}, {key::F6, Source::deliveryNote}};
    // The source is captured by value, as `copy` refers to a local array that is gone when the key
    // is pressed.
    for (const auto& copy : copies) w_.on(copy.key, [this, source = copy.source] { copyFrom(source); });
    const auto summary = [](const char* procedure) {
        if (dct->veresta) runProcedure(procedure);
    };
    w_.on(key::F7, [summary] { summary("RESUMENDIARIO"); });
    w_.on(key::F8, [summary] { summary("RESUMENMES"); });
    w_.on(key::F9, [this] { balances(); });
    w_.on(key::F12, [] { ConsultaPRECIOS_Frm(); });
    w_.on(key::Alt + 'G', [] {
        // Clave() is asked second, so that a station without a drawer asks for nothing.
        if (glo->gaveta && Clave()) openDrawer();
    });
}
