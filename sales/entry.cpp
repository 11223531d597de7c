#include "sales/entry.h"

#include "data/company/goods.h"
#include "data/company/session.h"
#include "data/products/attributes.h"
#include "data/products/details.h"
#include "data/products/picker.h"
#include "data/products/prices.h"
#include "data/visor/visor.h"
#include "runtime/store/records.h"
#include "sales/product.h"
#include "sales/side.h"
#include "sales/totals/windows.h"

using namespace ui;
using qv::Number;

namespace {

constexpr auto warning = "Mensaje de Advertencia";

/** Where the two forms of a line differ. */
struct LineKind {
    const char *name, *adding, *changing;
    bool phone;         // asks for contract and number of a telephone line, and is stricter with prices
    std::size_t shown;  // characters on the customer's display
};
constexpr LineKind usual{"MovimientoINFO_Frm", "Agregando detalle", "Modificando detalle", false, 40};
constexpr LineKind telephone{"MovimientoINFO_TELEFONO_Frm", "Agregando detalle...", "Modificando detalle...", true, 20};

/**
 * Product, quantity, price, discount. Enter goes on to what the user may change, and after the last of them the line is
 * stored; "Aceptar" goes the same way at once.
 */
class LineForm {
  public:
    LineForm(const LineKind& kind, Request request, Draft& draft, Line line, EntryHabits& habits);
    LineEnd run() {
        w_.run();
        return end_;
    }

  private:
    void productFields();
    void productKeys();
    void phoneFields();
    bool phoneGiven();
    void amountFields();
    void leaveBy(int key, LineEnd end);
    void openForChange();

    void search(FindBy by);
    void codeTyped();
    void nameTyped();
    void take(const std::string& code);
    void take(const TypedProduct& found);

    bool quantityStands();
    bool priceStands();
    bool discountStands();
    bool priceByQuantity();
    bool inStock();
    bool shortOf();
    void showStock();
    bool serialsGiven();
    void sideKeys(Control& field);
    void warrantyFields();
    void warrantyTyped();
    bool aboveCost();
    void taxIncluded();
    void afterQuantity();
    void afterPrice();
    void store();
    bool refused(Control& field, qv::Variable value, const std::string& why);

    /** With the keyboard; a click goes where it points. */
    bool onwards() const { return w_.key() == key::Enter || w_.key() == key::Tab || w_.key() == key::Down; }
    bool invoiced() const { return draft_.kind == SaleKind::invoice || draft_.kind == SaleKind::deliveryNote; }
    bool warranted() const { return inv_.garantia && (invoiced() || draft_.kind == SaleKind::returned); }
    bool withoutPrice() const { return draft_.kind == SaleKind::deliveryNote && draft_.rules.notesWithoutPrice; }
    bool free() const { return inv_.descrip1.str().starts_with('?'); }
    bool priceOpen() const { return !withoutPrice() && (!draft_.precio || (dct->allpvp && !kind_.phone) || free()); }
    bool discountOpen() const { return !withoutPrice() && dct->actdesctopar; }

    const LineKind& kind_;
    const Request request_;
    Draft& draft_;
    Line line_;
    DetMovML& det_ = line_.det;
    EntryHabits& habits_;
    InventML inv_;
    qv::Text<100> discount_ = "0.00";
    qv::Decimal<2, 17> priceBefore_;
    qv::Decimal<3, 17> delivered_;  // of a line from a delivery note: no more can be sold
    LineEnd end_ = LineEnd::left;
    Window w_;
    Control *code_ = nullptr, *name_ = nullptr, *quantity_ = nullptr, *price_ = nullptr, *discountField_ = nullptr,
            *warranty_ = nullptr, *phone_ = nullptr, *contract_ = nullptr, *number_ = nullptr;
};

LineForm::LineForm(const LineKind& kind, Request request, Draft& draft, Line line, EntryHabits& habits)
    : kind_(kind),
      request_(request),
      draft_(draft),
      line_(std::move(line)),
      habits_(habits),
      w_(request == Request::Insert ? kind.adding : kind.changing, kind.name) {
    w_.group();
    productFields();
    if (kind_.phone) phoneFields();
    amountFields();
    w_.total("Total:", det_.total, "n-17.2");
    w_.command("&Aceptar",
               [this] {
                   if (quantityStands() && priceStands() && discountStands()) store();
               })
        .icon("check")
        .main();
    w_.cancel("&Salir");
    w_.computed([this] { totalLine(det_); });
    if (request_ == Request::Change) openForChange();
}

void LineForm::openForChange() {
    inv_.codpro = det_.codpro;
    qv::getOrClear(inv_);
    delivered_ = det_.cantidad;
    priceBefore_ = det_.precosuni;
    if (det_.pordes) discount_ = "%" + det_.pordes.text();
}

void LineForm::leaveBy(int key, LineEnd end) {
    for (Control* field : {code_, name_})
        field->on(key, [this, end] {
            end_ = end;
            w_.close();
        });
}

void LineForm::productFields() {
    const auto adding = [this] { return request_ == Request::Insert; };
    code_ = &w_.entry("Producto:", det_.codpro).enableIf(adding);
    code_->tip(
        "Indique el código del producto o referencia|[CtrlTab] Para cambiar entre busqueda por codigo o "
        "referencia.|[F2] Buscar|[AltF2] para búsqueda asistida|[CtrlF2] para búsqueda avanzada.|[Esc] para totalizar");
    code_->captionFrom([this] { return std::string(habits_.byReference ? "Referencia:" : "Producto:"); });
    code_->accepted([this] { codeTyped(); });
    w_.button("", [this] { search(habits_.byReference ? FindBy::reference : FindBy::code); })
        .icon("search")
        .beside()
        .enableIf(adding);
    name_ = &w_.entry("Descripción:", det_.descrip1).size(380);
    name_->enableIf([this] { return free() || inv_.codpro.empty(); }).accepted([this] { nameTyped(); });
    productKeys();
}

void LineForm::productKeys() {
    leaveBy(key::Up, LineEnd::left);
    leaveBy(key::Down, LineEnd::left);
    leaveBy(key::Esc, LineEnd::totals);
    leaveBy(key::Shift + key::Esc, LineEnd::otherTotals);
    code_->on(key::F2, [this] { search(habits_.byReference ? FindBy::reference : FindBy::code); });
    const auto byAttributes = [this](std::string (*chosen)()) {
        if (const std::string code = chosen(); !code.empty()) take(code);
    };
    code_->on(key::Ctrl + key::F2, [byAttributes] { byAttributes(AdvSearch); });
    code_->on(key::Alt + key::F2, [byAttributes] { byAttributes(AsiSearch); });
    code_->on(key::Ctrl + 'V', [this] { det_.codpro = habits_.lastCode; });
    code_->on(key::Ctrl + key::Tab, [this] {
        habits_.byReference = !habits_.byReference;
        det_.codpro.clear();
    });
    for (int number = 3; number <= 12; ++number)
        code_->on(key::F1 + number - 1,
                  [this, number] { take(dct->field("AF" + std::to_string(number)).read().asText()); });
}

void LineForm::phoneFields() {
    const auto caption = [](const qv::TextField& own, const char* otherwise) {
        return own.empty() ? std::string(otherwise) : own.str();
    };
    phone_ = &w_.check(caption(dct->nombrecamposino, "Campo ?"), det_.conlinea);
    phone_->tip("Se vende con linea y contrato 0 No, 1 Si");
    const auto with = [this] { return det_.conlinea; };
    contract_ = &w_.entry(caption(dct->nombrecampo1, "Campo 1"), det_.numcontrato).showIf(with);
    number_ = &w_.entry(caption(dct->nombrecampo2, "Campo 2"), det_.numtelefono).showIf(with);
}

bool LineForm::phoneGiven() {
    if (!det_.conlinea) return det_.numcontrato.clear(), det_.numtelefono.clear(), true;
    Control* const missing = det_.numcontrato.empty() ? contract_ : det_.numtelefono.empty() ? number_ : nullptr;
    if (missing) {
        message(
            missing == contract_ ? "No ha indicado el numero de contrato." : "No ha indicado el numero del teléfono.",
            Icon::warning, warning);
        return w_.focus(*missing), false;
    }
    if (det_.cantidad == 1) return true;
    message("La cantidad valida para venta con linea es de uno (1).", Icon::warning, warning);
    det_.cantidad = 1;
    return w_.focus(*quantity_), false;
}

void LineForm::amountFields() {
    quantity_ = &w_.entry("Cantidad:", det_.cantidad, dct->maskcant).touched();
    quantity_->enableIf([this] { return !det_.nrosnedet.str().starts_with("N/E"); });
    quantity_->accepted([this] {
        if (quantityStands() && onwards()) afterQuantity();
    });
    price_ = &w_.entry("Precio:", det_.precosuni, "n17.2").touched();
    price_->enableIf([this] { return priceOpen(); }).accepted([this] {
        if (priceStands() && onwards()) afterPrice();
    });
    discountField_ = &w_.entry("Descuento:", discount_, "s14").touched();
    discountField_->tip("1000, para indicar un monto de descuento de 1000.|%10 o 10%, para un 10% de descuento.");
    discountField_->enableIf([this] { return discountOpen(); }).accepted([this] {
        if (discountStands() && onwards()) store();
    });
    for (const int key : {key::Up, key::Esc, key::BackTab}) {
        quantity_->on(key, [this] { w_.close(); });
        price_->on(key, [this] { w_.focus(*quantity_); });
        discountField_->on(key, [this] { w_.focus(priceOpen() ? *price_ : *quantity_); });
    }
    quantity_->on(key::Down, [this] { w_.close(); });
    sideKeys(*quantity_);
    sideKeys(*price_);
    warrantyFields();
}

/** F4 text, F5 price, F6 warehouse, for those who may. */
void LineForm::sideKeys(Control& field) {
    const auto allowed = [](bool right, const char* what) {
        if (!right) message(std::string("Ud. no esta autorizado para ") + what, Icon::warning, warning);
        return right;
    };
    field.on(key::F4, [this, allowed] {
        if (allowed(dct->actampliar, "usar la descripción ampliada")) DescripcionAmpliada(line_);
    });
    field.on(key::F5, [this, allowed] {
        if (allowed(dct->cambiarprecio, "cambiar precio")) Precios(det_, inv_);
    });
    field.on(key::F6, [this, allowed] {
        if (allowed(dct->cambiardeposito, "cambiar depósito") && invoiced()) showStock();
    });
}

void LineForm::warrantyFields() {
    const auto given = [this] { return warranted(); };
    warranty_ = &w_.entry("Días garantía:", det_.mesvenc, "n5").touched().showIf(given);
    warranty_->accepted([this] { warrantyTyped(); });
    w_.text("Fec. vcto. garantía:", det_.fechavence).beside().showIf(given);
    for (const int key : {key::Up, key::Esc, key::BackTab}) warranty_->on(key, [this] { w_.focus(*quantity_); });
}

void LineForm::warrantyTyped() {
    det_.fechavence = det_.mesvenc ? qv::Date::today() + det_.mesvenc : qv::Date();
    if (!onwards()) return;
    if (!det_.mesvenc && !ask("No indicó el vencimiento, está seguro de continuar?", false, "Mensaje de Confirmación"))
        return w_.focus(*warranty_);
    if (discountStands()) store();
}

// The product

void LineForm::search(FindBy by) {
    const std::string code = findProduct(by, by == FindBy::name ? det_.descrip1.str() : det_.codpro.str());
    if (!code.empty()) return take(code);
    det_.descrip1.clear();
    w_.focus(by == FindBy::name ? *name_ : *code_);
}

void LineForm::codeTyped() {
    if (det_.codpro.empty()) return;
    if (glo->usalectoracodigo && !habits_.byReference) det_.codpro = scannedCode(det_.codpro, kind_.phone);
    if (const auto found = productTyped(det_.codpro, habits_.byReference, !kind_.phone)) return take(*found);
    search(habits_.byReference ? FindBy::reference : FindBy::code);
}

void LineForm::nameTyped() {
    if (free()) return;
    if (det_.descrip1.empty()) return w_.focus(*name_);
    search(FindBy::name);
}

void LineForm::take(const std::string& code) {
    if (const auto found = productTyped(code, false)) return take(*found);
    det_.codpro = code;
    w_.focus(*code_);
}

void LineForm::take(const TypedProduct& found) {
    if (found.inv.procompuesto && draft_.kind == SaleKind::returned)
        return w_.refuse(*code_,
                         "Kit o producto compuesto no puede ser utilizado para devoluciones.|Debe darle entrada a cada "
                         "una de sus partes.");
    inv_ = found.inv;
    det_.codpro = habits_.lastCode = inv_.codpro;
    det_.descrip1 = inv_.descrip1;
    det_.cantidad = found.quantity;
    priceLine(det_, inv_, draft_.precio, draft_.rules);
    if (withoutPrice()) det_.precosuni = 0;
    priceBefore_ = det_.precosuni;
    w_.refresh();
    w_.focus(free() ? *name_ : phone_ ? *phone_ : *quantity_);
}

// What may be sold, and at which price

/** Tells why, and leaves the field with nothing in it. */
bool LineForm::refused(Control& field, qv::Variable value, const std::string& why) {
    message(why, Icon::warning, warning);
    value.clear();
    w_.focus(field);
    return false;
}

bool LineForm::quantityStands() {
    const auto no = [this](const std::string& why) { return refused(*quantity_, det_.cantidad, why); };
    if (inv_.codpro.empty()) return w_.focus(*code_), false;
    if (det_.cantidad <= 0) return no("Cantidad no puede se cero (0).");
    if (kind_.phone && !phoneGiven()) return false;
    if (inv_.procompuesto && det_.cantidad != 1) return no("La cantidad para productos compuestos es 1 .");
    if (request_ == Request::Change && det_.tipodet == fromNote && det_.cantidad > delivered_) {
        no("Este producto fué tomado de una nota de entega.|La cantidad modificada no puede ser mayor a la cantidad "
           "entregada.");
        det_.cantidad = delivered_;
        return false;
    }
    if (!priceByQuantity()) return no("Cantidad no posee escala de precio.");
    if (shortOf()) showStock();
    if (!inStock()) return no("No se permite salida a los productos sin disponibilidad.");
    return serialsGiven();
}

bool LineForm::priceByQuantity() {
    if (inv_.pvpporescala && !withoutPrice()) {
        if (!scaleLine(det_, inv_)) return false;
        priceBefore_ = det_.precosuni;
    }
    return true;
}

/** The line's warehouse has less than the quantity. */
bool LineForm::shortOf() {
    if (!invoiced() || inv_.tipinv == 1 || free()) return false;
    const qv::Variable stock = stockIn(inv_, det_.codalent.str());
    return stock && det_.cantidad > stock.read().number;
}

bool LineForm::inStock() { return dct->actfacexi || !shortOf(); }

/** Serials belong to a warehouse: they go when the line moves to another one. */
void LineForm::showStock() {
    if (!dct->actexistencias || det_.origen) return;
    if (dct->maxmin && inv_.eximinima && det_.cantidad > totalStock(inv_)) MinMax(inv_, det_.cantidad, 1);
    const std::string before = det_.codalent;
    Existencia(det_, inv_);
    if (!(det_.codalent == before) && det_.tipodet != fromNote) line_.serials.clear();
}

bool LineForm::serialsGiven() {
    const bool needed = (invoiced() || draft_.kind == SaleKind::returned) && inv_.usaserial && det_.tipodet != fromNote;
    if (!needed || Number(static_cast<int>(line_.serials.size())) == det_.cantidad) return true;
    if (VendeSeriales(draft_, line_)) return true;
    w_.focus(*quantity_);
    return false;
}

bool LineForm::priceStands() {
    if (!priceOpen()) return true;
    taxIncluded();
    if (det_.precosuni < 0) return refused(*price_, det_.precosuni, "El precio no puede ser negativo.");
    return aboveCost();
}

void LineForm::taxIncluded() {
    const bool asks =
        dct->actpvpiva && !draft_.precio && det_.precosuni != priceBefore_ && (!inv_.exento || kind_.phone);
    if (asks &&
        ask("El precio indicado, posee " + glo->idimpuesto.str() + " incluido?", true, "Mensaje de Confirmación"))
        det_.precosuni = det_.precosuni / (1 + inv_.imppor / 100);
    priceBefore_ = det_.precosuni;
}

bool LineForm::aboveCost() {
    const std::string no = "Ud. no está autorizado a vender por debajo del ";
    if (!dct->ventamenos && det_.precosuni < inv_.costopro) return refused(*price_, det_.precosuni, no + "costo.");
    const int level = dct->pvpmenor;
    if (dct->ventamenospvp || level < 1 || level > 3 || det_.precosuni >= priceOf(inv_, level)) return true;
    const std::string number = std::to_string(level);
    return refused(*price_, det_.precosuni,
                   no + "precio " + number + " " + glo->field("TITPRECIO" + number).read().asText());
}

bool LineForm::discountStands() {
    const std::string why = discountLine(det_, discountOpen() ? discount_.str() : "0", draft_.pro.pormaxdespar);
    if (why.empty()) return true;
    refused(*discountField_, discount_, why);
    discount_ = "0.00";
    return false;
}

// Going on

void LineForm::afterQuantity() {
    if (!det_.precosuni && !free() && draft_.kind != SaleKind::deliveryNote)
        message("Advertencia : Este producto no posee precio.", Icon::warning, warning);
    if (priceOpen())
        w_.focus(*price_);
    else
        afterPrice();
}

void LineForm::afterPrice() {
    if (warranted())
        w_.focus(*warranty_);
    else if (discountOpen())
        w_.focus(*discountField_);
    else if (discountStands())
        store();
}

void LineForm::store() {
    if (inv_.procompuesto) {
        const auto taxes = draft_.rules.partTax;
        if (kind_.phone) draft_.rules.partTax = SaleRules::PartTax::none;
        draft_.buildParts(line_, det_.cantidad);
        draft_.rules.partTax = taxes;
        if (!Componentes_Brw(draft_, line_)) return w_.focus(*quantity_);
    }
    completeLine(line_, inv_, draft_.pro.tipocli.str(), draft_.rules);
    askWhoServed(draft_, line_, inv_);
    if (request_ == Request::Insert)
        det_.tipodet = inv_.procompuesto ? kit : plain;
    else if (det_.tipodet == LineState::withoutPrice)
        det_.tipodet = plain;
    draft_.put(line_);
    showCustomer(det_.total, qv::first(det_.descrip1.str(), kind_.shown));
    end_ = LineEnd::stored;
    w_.close(true);
}

}  // namespace

LineEnd MovimientoINFO_Frm(Request request, Draft& draft, Line line, EntryHabits& habits) {
    return LineForm(usual, request, draft, std::move(line), habits).run();
}

LineEnd MovimientoINFO_TELEFONO_Frm(Request request, Draft& draft, Line line, EntryHabits& habits) {
    return LineForm(telephone, request, draft, std::move(line), habits).run();
}
