/*
 * Builds the sale window: fields, line list, product panel, sums and commands, for the given kinds
 * of document and window. The constructor adds the parts in the order of the layout, then
 * registers follow(), which keeps the totals and the product panel current. Fields in the keyboard
 * order go through stop(), which enters them in fields_ and ties them to isOpen(). Controls are
 * bound to members such as cpd_, row_ and totals_, so new values are written into these in place.
 * Permissions and the window's kind mostly decide at building time what exists, while conditions
 * that change during a sale show or hide it later.
 */
#include <algorithm>

#include "data/company/company.h"
#include "data/documents/kinds.h"
#include "data/documents/questions.h"
#include "data/lookups/lookups.h"
#include "data/products/fields.h"
#include "data/tables/secusuml.h"
#include "data/users/permissions.h"
#include "runtime/store/records.h"
#include "runtime/windows/browse.h"
#include "runtime/windows/list_editing.h"
#include "runtime/windows/scanner.h"
#include "runtime/windows/screen_size.h"
#include "sales/selling/line_dialogs.h"
#include "sales/window/sale_window.h"

using namespace ui;

namespace shop::sales::window {

namespace {

constexpr int codeWidth = 120;  // leaves room for the names on the smallest screen

/** What the window and its number are called, by kind. */
struct Texts {
    const char *title, *number;
};
// A kind without a case of its own gets the texts of an invoice.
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

bool SeleccOrdenReparacion(Request request, VehODCH& order) {
    Browse w("Órdenes de reparación", request, order, VehODCH::keyvehsh03);
    w.rows.column("Siniestro", order.nrosiniestro);
    w.rows.column("Orden", order.nroodc, "s20");
    w.rows.column("Fecha", order.fecha_odc);
    w.rows.column("Placa", order.placa);
    w.locator();
    return w.run();
}

}  // namespace

// draft_ and w_ read kind_, not the parameter that was moved from, so the class has to declare
// kind_ before both of them.
SaleWindow::SaleWindow(SaleKind document, SaleWindowKind kind)
    : kind_(std::move(kind)), draft_(document, SaleRules::now(kind_.variant)), w_(textsOf(document).title, kind_.name) {
    w_.full();
    w_.commandsRight();
    w_.arrowsMove();
    addsScans(
        w_, [this](const std::string& scan) { return isProductsBarcode(scan); },
        [this](const std::string& scan) { scannedEarly(scan); });
    w_.column(3);
    w_.group();
    addCustomerField();
    addTypedCustomerFields();
    addSellerFields();
    addClaimField();
    w_.column(2);
    addNumberFields();
    if (draft_.rules.payer) addPatientFields();
    w_.band();
    addLineList();
    w_.band();
    addProductPanel();
    w_.band();
    addSums();
    addCommands();
    addKeys();
    w_.computed([this] { follow(); });
    w_.opened([this] { opened(); });
    w_.closing([this] { return mayLeave(); });
}

/** The window's title, with the cashier's name where registers are kept, and the tax regime. */
std::string SaleWindow::title() const {
    std::string title = textsOf(draft_.kind).title;
    SecUsuML sec;
    sec.coduser = glo->coduser;
    if (dct->usacaja && qv::get(sec)) title += ". Cajero : ---" + sec.descrip + "---";
    // Zero adds no regime to the title; 1 takes the first name and any other value the second.
    if (!cpd_.tiporegimen) return title;
    const ParameML par = company();
    return title + "  ·  " + (cpd_.tiporegimen == 1 ? par.nomregimen1 : par.nomregimen2).str();
}

void SaleWindow::follow() {
    // Assigned in place, because addSums() binds its cells to the members of totals_ and keeps
    // pointers into totals_.vat.
    totals_ = draft_.totals();
    sum_ = totals_.total();
    items_ = totals_.lines;
    // Spares reading the product while the panel is hidden or the highlighted line still has the
    // same product. Moving from a line of P1 to another of P1 reads nothing; moving to P2 does.
    if (!info_ || inv_.codpro == row_.codpro) return;
    inv_.codpro = row_.codpro;
    qv::getOrClear(inv_);
    panel_.follow();
}

void SaleWindow::addCustomerField() {
    Control& code = stop(customer, w_.entry(kind_.customer, cpd_.codigo).size(codeWidth).required());
    code.lookup(draft_.pro, [this] { return pickCustomer(); }, draft_.pro.codigo, cpd_.nombre);
    // A code alone does not tell a customer: the record is sought by tipreg and code together, as
    // isProductsBarcode() does too.
    code.within(draft_.pro.tipreg, docSide::customer);
    code.on(key::Insert, [this] { addCustomer(CustomerSource::insert, false); });
    code.on(key::Ctrl + key::Insert, [this] { addCustomer(CustomerSource::insert, true); });
    code.tip(std::string(kind_.customerTip) +
             "|[Insertar] para agregar un nuevo cliente,|ventana express o completa, según "
             "configuración.|[Ctrl+Insertar] para agregar un nuevo cliente|ventana completa.|[F2] para buscar");
}

// These fields are open only while asksData_ holds, and the tax number also needs glo->idfiscal.
// The second line of the address and the telephones may stay empty; mayPass() stops at the other
// three.
void SaleWindow::addTypedCustomerFields() {
    stop(name, w_.entry("Nombre:", cpd_.nombre).wide().required());
    stop(taxId, w_.entry(glo->idfiscal.str() + ":", cpd_.rif).size(250).required());
    stop(address, w_.entry("Dirección:", cpd_.direccion).wide().required());
    stop(moreAddress, w_.entry("", cpd_.direccion2).wide());
    stop(phones, w_.entry("Teléfonos:", cpd_.telefcliev).size(250));
}

void SaleWindow::addSellerFields() {
    stop(seller, w_.entry(kind_.seller, cpd_.codven).size(codeWidth).lookup(ven_, SelectVendedor));
    // Open only until the first line is in, since isOpen() wants rows_ to be empty for it.
    stop(warehouse, w_.entry(kind_.warehouse, cpd_.codalent).size(codeWidth).lookup(alm_, SelectDepostio))
        .tip("Almacén o depósito que entrega los productos.");
}

/** Where insurers order repairs, a claim brings the parts of its order. */
void SaleWindow::addClaimField() {
    // Without a single repair order there is no field. isOpen() then finds nothing in fields_ for
    // the claim, and the keyboard order passes over it.
    if (VehODCH any; !kind_.claims || !qv::first(any, VehODCH::keyvehsh03)) return;
    stop(claim, w_.entry("Nro. Siniestro:", cpd_.nrosiniestro).size(codeWidth))
        .lookup(claim_, SeleccOrdenReparacion, claim_.nrosiniestro, claim_.placa);
}

void SaleWindow::addNumberFields() {
    w_.group();
    // The plain number is shown only if sale_.after has not added one of its own.
    if (!sale_.after.addNumber(w_, number_)) w_.text(textsOf(draft_.kind).number, number_, "n06");
    w_.text("Fecha:", cpd_.fecemis).beside().size(0, 32);
    sale_.after.addPending(w_);
    stop(price,
         w_.option("Precio:", draft_.precio, {{"Libre", 0}, {priceName(1), 1}, {priceName(2), 2}, {priceName(3), 3}}))
        .tip("Indique el tipo de precio");
}

void SaleWindow::addPatientFields() {
    const auto folded = [this] { return lineFormOpen_; };
    patient_.emplace(w_, draft_, [this] { goTo(lines); }, [this] { backToWork(); }, folded);
}

void SaleWindow::addLineList() {
    Control& search = w_.entry("B&uscar:", sought_).size(320).tip("Código o descripción de un renglón");
    search.showIf([this] { return !rows_.empty() && stage_ != Stage::typingLine; });
    // Leaving the search empties it. A text left in sought_ would go to scanned() at the next
    // Enter on the list, and could begin a new line instead of changing the highlighted one.
    for (const int key : {key::Enter, key::Down, key::Esc})
        search.on(key, [this] {
            sought_.clear();
            backToWork();
        });
    list_ = &w_.list(row_, rows_).rows(3).locate(sought_).empty("Escanee un producto, o «Agregar» pone el primero");
    keepWidth(sortsForNow(*list_).column("Código", row_.codpro).width(barCode), barCode);
    list_->column("Descripción", row_.descrip1);
    list_->column("Cantidad", row_.cantidad, dct->maskcant).width(8);
    list_->column("Precio", row_.precosuni, "n-23.2").width(10);
    if (kind_.discountPercent) list_->column("%", row_.pordes, "n6.2").width(5);
    list_->column(kind_.discountPercent ? "Descuento" : "Desc/Recarg.", row_.montodescuento, "n-17.2").width(8);
    list_->column(kind_.discountPercent ? "Total" : "Subtotal", row_.total, "n-23.2").width(11);
    list_->row([this](Style& style) { markLine(row_, style); });
    stop(lines, *list_).accepted([this] {
        // Enter serves two purposes: a sought text that means a product begins a new line, and
        // otherwise the highlighted line is opened for a change.
        if (!scanned(sought_, false)) sale_.changeLine();
    });
    onScan(*list_, [this](const std::string& text, bool fast) { return scanned(text, fast); });
    list_->on(key::Esc, [this] { escape(false); });
    list_->on(key::Shift + key::Esc, [this] { escape(true); });
    list_->on(key::Insert, [this] { add(); });
    list_->on(key::Delete, [this] { sale_.removeLine(); });
    list_->menu("", [this](int) { sale_.lineMenu([this] { add(); }); });
}

/** Adds the panel that F10 shows, with prices and stock of the highlighted line's product. */
void SaleWindow::addProductPanel() {
    if (!hasProductPanel()) return;
    panel_.showIf(info_);
    // The caption is worked out anew from inv_, so it follows the highlighted line. An "&" in a
    // product's description would otherwise be taken for a mnemonic.
    w_.text("").tone(Tone::muted).size(300).wide().showIf([this] { return info_; }).captionFrom([this] {
        return withoutMnemonic(inv_.codpro + "  ·  " + inv_.descrip1 + "  ·  " + panel_.summary());
    });
    w_.band();
    panel_.addPrices(dct->verpreciosconiva, true);
    w_.column();
    panel_.addWarehouses();
}

/**
 * Adds the sums in columns that have room for hundreds of millions. The last cells are taxes 2 and 3, which come and go
 * with the rules of each sale.
 */
void SaleWindow::addSums() {
    const SaleRules& rules = draft_.rules;
    struct Cell {
        std::string caption;
        qv::Variable amount;
        const Totals::Vat* vat = nullptr;  // whose percentage follows, since goods that come back may bring their own
    };
    std::vector<Cell> cells{
        {"Monto productos:", totals_.goods}, {"Monto servicio:", totals_.services}, {"Descuento:", totals_.discounts}};
    // Only rates that are not zero when the window is built get a cell. With two such rates there
    // are 3 + 2 + 1 = 6 fixed cells, the surcharge being the last.
    for (int i = 0; i < 3; ++i)
        if (rules.iva[i] != 0) cells.push_back({rules.vatName.str(), totals_.vat[i].tax, &totals_.vat[i]});
    cells.push_back({"Recarga:", totals_.surcharges});
    const std::size_t all = cells.size() + static_cast<std::size_t>(rules.furtherTaxes());
    // A narrow screen gets two columns and as many rows as they need: 9 cells make (9 + 1) / 2 = 5
    // rows. Elsewhere there are three rows, and the columns grow in number instead.
    const std::size_t rows = isScreenNarrow() ? std::max<std::size_t>(3, (all + 1) / 2) : 3;
    const auto shown = [this] { return !info_; };
    w_.column(2);
    w_.group();
    for (std::size_t row = 0; row < rows; ++row) {
        // The cells run down the columns, but the controls are added row by row. With 6 cells in 3
        // rows, the first row takes cells 0 and 3, the second 1 and 4, the third 2 and 5.
        for (std::size_t i = row; i < cells.size(); i += rows) {
            const auto& [caption, amount, vat] = cells[i];
            Control& cell = w_.text(caption, amount).size(72).showIf(shown);
            // The caption is copied because `cells` ends with this method. The pointer leads into
            // totals_, a member, so the percentage shown is the current one.
            if (vat)
                cell.captionFrom(
                    [caption = caption, vat = vat] { return caption + "(" + qv::Number(vat->rate).plain() + "%):"; });
            if (i > row) cell.beside();
        }
        // The further taxes go on where the fixed cells end. After 7 cells in 3 rows, place 0
        // falls in row 7 % 3 = 1 and place 1 in row 2.
        for (int place : {0, 1})
            if ((cells.size() + static_cast<std::size_t>(place)) % rows == row) addFurtherTax(place);
        // An empty cell keeps the last column in its place.
        w_.text("").size(72).beside().showIf([this, row, rows, fixed = cells.size()] {
            // Counts the cells in an unfinished last column; 0 means that it is full and needs no
            // filler. With 7 fixed cells, one further tax and 3 rows it is 8 % 3 = 2, so only row
            // 2 shows an empty cell.
            const std::size_t last = (fixed + static_cast<std::size_t>(draft_.rules.furtherTaxes())) % rows;
            return !info_ && last && row >= last;
        });
    }
    w_.column(1);
    w_.group();
    w_.text("Total items:", items_).showIf(shown);
    w_.total("Total:", sum_).showIf(shown);
}

// Each place gets a control for either tax, and furtherTax() picks the one that shows. The taxes
// can thus come, go or change places during a sale without building the window again.
void SaleWindow::addFurtherTax(int place) {
    for (int tax : {2, 3})
        w_.text("", tax == 2 ? totals_.tax2 : totals_.tax3)
            .size(72)
            .beside()
            .captionFrom([tax] { return (tax == 2 ? dct->idimpuesto2 : dct->idimpuesto3) + ":"; })
            .showIf([this, place, tax] { return !info_ && draft_.rules.furtherTax(place) == tax; });
}

void SaleWindow::addCommands() {
    // Kept because enterList() posts this command to offer the first line; editLine() does the
    // same with total_.
    add_ = &w_.command("&Agregar", [this] { add(); }).icon("plus").tip("[Insertar]");
    if (may::changeLines()) w_.command("&Modificar", [this] { sale_.changeLine(); }).icon("pencil").tip("[Enter]");
    if (may::removeLines()) w_.command("&Borrar", [this] { sale_.removeLine(); }).icon("trash-2").tip("[Supr]");
    if (sale_.mayHold())
        w_.command("&Guardar", [this] { sale_.hold(); }).icon("pause").tip("Permite crear una factura en espera.");
    sale_.after.addCommands(w_, [this] { backToWork(); });
    if (draft_.rules.loading == SaleRules::Loading::labTests)
        w_.command("P&lantilla", [this] { addTests(); }).icon("check").tip("Llama la plantilla pre diseñada");
    if (importsAny())
        w_.command(kind_.import, [this] { import(); }).icon("copy").tip("Copia los renglones de otro documento");
    w_.command("&Ver", [this] { view(); }).icon("eye");
    Control& enquiry = w_.command("C&onsulta PVP", [this] {
        backToWork();
        enquire();
    });
    enquiry.icon("tag").tip("[F12]");
    if (kind_.automaticService && (!draft_.rules.service.empty() || !draft_.rules.serviceFormula.empty()))
        w_.command("Se&rvicio Aut.", [this] { addService(); }).icon("wrench").tip("Agrega servicio automático");
    // For users who may change the customer. It is off once there are lines, when going back to
    // the customer would begin a new document.
    if (user_.customer && dct->creacliente)
        w_.command("&Nuevo cliente", [this] { addCustomer(CustomerSource::add, false); })
            .icon("user-plus")
            .tip("Permite agregar un cliente.")
            .enableIf([this] { return rows_.empty(); });
    total_ = &w_.command("&Totalizar", [this] {
        // The answer is not needed here: without lines, total() goes back to the customer or to
        // the work by itself.
        ensureLines(!rows_.empty());
        total(false);
    });
    total_->icon("receipt-text").main().tip("Presione para Totalizar|ó Presione tecla [Esc]");
    w_.cancel("&Salir").icon("log-out");
}

}  // namespace shop::sales::window
