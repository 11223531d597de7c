#include "sales/selling/line_entry.h"

#include <algorithm>

#include "data/company/session.h"
#include "data/devices/pole_display.h"
#include "data/documents/leaving.h"
#include "data/documents/questions.h"
#include "data/products/details.h"
#include "data/products/prices.h"
#include "data/products/stock.h"
#include "data/users/permissions.h"
#include "runtime/store/records.h"
#include "sales/core/copy.h"
#include "sales/core/line_checks.h"
#include "sales/core/loading.h"
#include "sales/selling/line_dialogs.h"
#include "sales/selling/line_form.h"

using namespace ui;
using qv::Number;

namespace shop::sales {

namespace {

std::string discountText(const LineTerms& terms) { return terms.pordes ? "%" + Number(terms.pordes).plain() : "0.00"; }

}  // namespace

// What is open

bool LineForm::onwards() const { return !w_.accepting() && (w_.key() == key::Enter || w_.key() == key::Tab); }

bool LineForm::withoutPrice() const {
    return draft_.kind == SaleKind::deliveryNote && draft_.rules.notesWithoutPrice && !part();
}

bool LineForm::delivered() const { return isDelivered(draft_.kind, det_); }

bool LineForm::quantityOpen() const { return !viewing() && (part() || !det_.nrosnedet.str().starts_with("N/E")); }

bool LineForm::priceOpen() const {
    const bool unpriced = part() && (draft_.kind == SaleKind::deliveryNote || draft_.kind == SaleKind::order);
    if (viewing() || onlyQuantity() || unpriced || withoutPrice()) return false;
    return !draft_.precio || isOpenProduct(inv_) || kind_.price == LineKind::always ||
           (kind_.price == LineKind::withRight && may::changeToAnyPrice());
}

bool LineForm::discountOpen() const {
    return dct->actdesctopar && !withoutPrice() && !part() && !viewing() && !comesBackAsSold(det_);
}

// The product

/** Resets the line to how the form got it. */
void LineForm::startOver() {
    line_ = before_;
    inv_.clear();
    inv_.codpro = det_.codpro;
    if (!adding() && !qv::get(inv_)) inv_.codpro = det_.codpro;
    if (finder_) finder_->show(det_.codpro);
    if (part()) applyListPrice();
    priceBefore_ = det_.precosuni;
    discount_ = discountText(LineTerms(det_));
    settled_.reset();
    priced_.reset();
    typedForOther_ = false;
    if (!adding()) priced_ = Number(det_.cantidad);
    withoutWarranty_ = needsCashier_ = priceAccepted_ = failed_ = false;
    foundBy_ = FoundBy::code;
    follow();
}

bool LineForm::giveUpLine() {
    const bool agreed = mayDropSerials(before_, line_);
    if (agreed)
        startOver();
    else
        w_.focus(*quantity_);
    return agreed;
}

/** A product that cannot be priced or stored is not taken by halves. */
void LineForm::takeProduct(const TypedProduct& found) try {
    inv_ = found.inv;
    det_.codpro = inv_.codpro;
    if (addsAtOnce(found) && addAtOnce(found)) return;
    det_.cantidad = foundBy_ == FoundBy::button ? qv::Number() : qv::Number(found.quantity);
    needsCashier_ = isOpenProduct(inv_);
    applyListPrice();
    follow();
    taken_ = {det_.cantidad, det_.total};
    if (isOpenProduct(inv_)) return w_.focus(finder_->name);
    w_.focus(phone() ? *withLine_ : *quantity_);
} catch (...) {
    startOver();
    throw;
}

int LineForm::priceLevel() const {
    if (part() && inv_.tipinv) return 1;  // a service within a kit
    return draft_.precio ? draft_.precio : kind_.level;
}

void LineForm::applyListPrice() {
    const auto price = part() ? priceLine : priceByQuantity;
    const bool listed = price(det_, inv_, priceLevel(), draft_.rules);
    if (listed && !inv_.pvpporescala) applyTariffPrice();  // that of a scale comes with the quantity
    if (withoutPrice()) det_.precosuni = 0;
    priceBefore_ = det_.precosuni;
}

void LineForm::applyTariffPrice() {
    if (!kind_.tariffs || !clinic() || tariffLine(det_, draft_.pro.nombrebaremo.str())) return;
    message("Error leyendo precio del producto o servicio : " + det_.codpro.str() + " en el baremo: " +
                draft_.pro.nombrebaremo.str() + "|Error: El registro no existe|Se asignara el precio de lista",
            Icon::error);
}

/** Shows a refusal, and keeps the focus in the field with this value. */
bool LineForm::refused(Control& field, const std::string& why, const Number& value) {
    message(why);
    field.variable().write(value);
    w_.focus(field);
    return false;
}

/** A phone sold with a line needs a contract and a number. */
bool LineForm::ensurePhoneFields() {
    if (!phone()) return true;
    if (!det_.conlinea) {
        det_.numcontrato.clear();
        det_.numtelefono.clear();
        return true;
    }
    if (det_.numcontrato.empty())
        w_.refuse(*contract_, "No ha indicado el número de contrato.");
    else if (det_.numtelefono.empty())
        w_.refuse(*number_, "No ha indicado el número del teléfono.");
    return !det_.numcontrato.empty() && !det_.numtelefono.empty();
}

// The quantity

/** Validates the quantity with its price scale, stock, serials and components. Each quantity is asked about once. */
bool LineForm::ensureQuantity() {
    if (inv_.codpro.empty()) {
        w_.focus(finder_->code);
        return false;
    }
    if (settled_ == Number(det_.cantidad)) return true;
    if (withoutPrice()) det_.precosuni = 0;  // also of a line that was copied with one
    const bool leftOut = part() && !det_.cantidad;
    if (leftOut)
        line_.serials.clear();
    else if (!ensureQuantityAllowed() || !ensureGoods())
        return false;
    settled_ = Number(det_.cantidad);
    return true;
}

/** Validates a kit's components, or any other product's stock and serials. */
bool LineForm::ensureGoods() {
    const bool priceless = draft_.kind == SaleKind::deliveryNote || (part() && draft_.kind == SaleKind::order);
    if (!det_.precosuni && !isOpenProduct(inv_) && !priceless && quantityOpen()) message(withoutPriceWarning);
    if (inv_.procompuesto && !part()) return onlyQuantity() || ensureComponents();
    return ensureStock(false) && ensureSerials();
}

bool LineForm::ensureQuantityAllowed() {
    if (!quantityOpen()) return true;
    const auto [verdict, fallback] =
        checkQuantity(det_, inv_, {documentTotal_, before_.det.cantidad, part(), phone() && det_.conlinea});
    if (verdict.refused()) return refused(*quantity_, verdict.why(), fallback);
    return ensureScalePrice();
}

/** What was agreed for a copied line with the quantity of its source, until other terms are typed; else what was stored. */
LineTerms LineForm::termsBefore() const {
    const bool agreed = line_.agreed && line_.agreed->cantidad == det_.cantidad && !withoutPrice();
    return agreed ? *line_.agreed : LineTerms(before_.det);
}

/** Whoever types a price or a discount means that one, whatever was agreed for another quantity. */
void LineForm::termsTyped() {
    line_.agreed.reset();
    typedForOther_ = det_.cantidad != before_.det.cantidad;
}

/** A scale gives its price when the quantity changes. A stored line that gets its quantity back has its own price again. */
bool LineForm::ensureScalePrice() {
    const Number quantity = det_.cantidad;
    const LineTerms before = termsBefore();
    if (line_.agreed && quantity == before.cantidad) discount_ = discountText(before);
    const bool scaled = inv_.pvpporescala && !inv_.procompuesto && !part() && !withoutPrice() && !comesBackAsSold(det_);
    const bool stored = !adding() && quantity == before.cantidad;
    if (!scaled) return true;
    if (!stored && !scaleLevel(inv_, quantity)) return refused(*quantity_, "Cantidad no posee escala de precio.");
    if (priced_ == quantity) return true;
    if (stored) {
        det_.precosuni = before.precosuni;
        det_.precio = before.precio;
        typedForOther_ = false;
    } else {
        scaleLine(det_, inv_);
        applyTariffPrice();
    }
    priceBefore_ = det_.precosuni;
    priced_ = quantity;
    return true;
}

/**
 * Validates the stock. With `asked` the warehouses are shown in any case. Moving the line to another one drops its
 * serials.
 */
bool LineForm::ensureStock(bool asked) {
    if (!takesStock(draft_.kind, det_, inv_)) return true;
    if ((asked || dct->actexistencias) && (!det_.origen || part())) {
        const std::string warehouse = det_.codalent;
        const bool belowLeast = dct->maxmin && inv_.eximinima && det_.cantidad > totalStock(inv_);
        if (belowLeast && !asked && !part()) MinMax(inv_, det_.cantidad, 1);
        if (asked || exceedsStock(det_.cantidad, inv_, draft_.cpd.codalent.str())) Existencia(det_, inv_);
        if (det_.codalent != warehouse) {
            line_.serials.clear();
            line_.parts.clear();
            settled_.reset();
        }
    }
    const qv::Verdict verdict = checkStock(draft_.kind, det_, inv_, SellerLimits::now(draft_.rules));
    return verdict.ok() || refused(*quantity_, verdict.why(), kind_.afterShortage);
}

/** Asks for the serials. Enter on the quantity shows them also when they are complete, so that one can be corrected. */
bool LineForm::ensureSerials() {
    if (!movesGoods() || !inv_.usaserial || delivered()) return true;
    if (hasItsSerials(line_) && !onwards()) return true;
    if (VendeSeriales(draft_, line_, habits_)) return true;
    w_.focus(*quantity_);
    return false;
}

bool LineForm::ensureComponents() {
    if (delivered()) return true;
    {
        const Wait wait("Un Momento por Favor...", "Preparando componentes de producto.");
        draft_.buildParts(line_, det_.cantidad, kind_.partTax);
    }
    if (Componentes_Brw(draft_, line_)) return true;
    w_.focus(*quantity_);
    return false;
}

// Price, discount, warranty

bool LineForm::ensurePrice() {
    if (!priceOpen()) return true;
    if (det_.precosuni < 0) return refused(*price_, "El precio no puede ser negativo.");
    if (const qv::Verdict size = checkAmountFits(det_, documentTotal_); size.refused())
        return refused(*price_, size.why());
    const bool isTaxed = !inv_.exento || hasTax(inv_);  // one exempt from VAT can bear another tax
    const bool asks = kind_.taxQuestion == LineKind::all || (kind_.taxQuestion == LineKind::taxed && isTaxed);
    if (asks && dct->actpvpiva && !draft_.precio && det_.precosuni != priceBefore_ &&
        ask("El precio indicado, posee " + glo->idimpuesto.str() + " incluido?", true))
        det_.precosuni = withoutTaxes(inv_, det_.precosuni);
    if (!ensurePriceFloors()) return false;
    priceBefore_ = det_.precosuni;
    return true;
}

bool LineForm::ensurePriceFloors() {
    if (kind_.floors == LineKind::unset || (kind_.floors == LineKind::outsideClinic && clinic())) return true;
    if (comesBackAsSold(det_)) return true;  // nobody sells here
    const qv::Verdict verdict = checkPriceFloors(det_.precosuni, inv_, SellerLimits::now(draft_.rules));
    return verdict.ok() || refused(*price_, verdict.why());
}

/**
 * Works out the line with the discount that was typed. One that the stored line was granted stays while the quantity does,
 * whoever opens it. Only its rounded percentage is stored, so while the price stays, too, its amount is kept to the cent.
 */
qv::Verdict LineForm::applyDiscount() {
    if (comesBackAsSold(det_)) {
        totalAsSold(det_);
        return {};
    }
    const LineTerms was = termsBefore();
    const bool granted = det_.cantidad == was.cantidad && !typedForOther_ && discount_ == discountText(was) &&
                         !withoutPrice() && !part();
    qv::Verdict verdict;
    if (onlyQuantity()) {
        det_.pordes = granted || !draft_.precio || dct->actdesctopar ? Number(was.pordes) : Number();
        totalLine(det_);
    } else {
        const Number allowed = draft_.pro.pormaxdespar;
        verdict = discountLine(det_, granted || discountOpen() ? discount_.str() : "0",
                               granted ? std::max(allowed, Number(was.pordes)) : allowed);
    }
    if (verdict.ok() && granted && det_.precosuni == was.precosuni) {
        det_.total += det_.montodescuento - was.montodescuento;
        det_.montodescuento = was.montodescuento;
    }
    return verdict;
}

bool LineForm::ensureDiscount() {
    const qv::Verdict verdict = applyDiscount();
    if (verdict.ok()) return true;
    w_.refuse(*discountField_, verdict.why());
    discount_ = "0.00";
    return false;
}

bool LineForm::ensureWarranty() {
    if (!asksWarranty() || det_.mesvenc > 0 || withoutWarranty_) return true;
    det_.mesvenc = 0;
    det_.fechavence = {};
    withoutWarranty_ = ask("No indicó el vencimiento, está seguro de continuar?");
    if (!withoutWarranty_) w_.focus(*warranty_);
    return withoutWarranty_;
}

/** Lowering a quantity removes goods from the sale, which takes the approval that removing a line takes. */
bool LineForm::ensureMayLower() {
    const bool lowers = onlyQuantity() && det_.cantidad < before_.det.cantidad;
    return !lowers || may::changeLines() || may::removeLines() || Clave();
}

// Going on

void LineForm::afterQuantity() {
    if (inv_.procompuesto && !part() && kind_.storesKits) return afterDiscount();
    if (priceOpen()) return w_.focus(*price_);
    if (discountOpen() && kind_.stopsAtDiscount) return w_.focus(*discountField_);
    afterDiscount();
}

void LineForm::afterPrice() {
    if (discountOpen() && !asksWarranty()) return w_.focus(*discountField_);
    afterDiscount();
}

void LineForm::afterDiscount() {
    if (asksWarranty()) return w_.focus(*warranty_);
    w_.focus(*ok_);
    w_.post(*ok_);
}

/** Validates and stores the line; there is no other way to store it. False: the form stays open with what was typed. */
bool LineForm::store() try {
    needsCashier_ = true;
    const LineEnd end = std::exchange(afterStoring_, LineEnd::stored);
    if (!ensurePhoneFields() || !ensureQuantity() || !ensurePrice() || !ensureDiscount() || !ensureWarranty() ||
        !ensureMayLower())
        return false;
    completeLine(line_, inv_, draft_.pro.tipocli.str(), draft_.rules);
    det_.tipodet = inv_.procompuesto ? kit : plain;
    if (delivered()) det_.tipodet = fromNote;
    if (!part()) {
        if (!onlyQuantity() || draft_.kind != SaleKind::deliveryNote) askWhoServed(draft_, line_, inv_, adding());
        draft_.put(line_);
    }
    showLine();
    stored_ = true;
    end_ = end;
    return true;
} catch (const qv::DbError& error) {
    const std::string doing = adding() ? "Agregando movimiento de detalle 1" : "Modificando movimiento";
    const bool storable = adding() && error.kind != qv::Fail::refused;  // refused: the document takes no further line
    showError(error, doing + ". Error :" + error.what() + (storable ? staysOpen : ""));
    failed_ = true;
    w_.focus(*ok_);  // on the quantity, Enter would ask for serials and components again
    return false;
}

void LineForm::showLine() const { showCustomer(det_.total, qv::first(det_.descrip1.str(), kind_.shown)); }

static LineEnd runForm(const LineKind& kind, Request request, Draft& draft, Line line, EntryHabits& habits) {
    if (draft.cpd.codigo.empty() || (request != Request::Insert && line.det.codpro.empty())) return LineEnd::left;
    if (request != Request::Delete) return LineForm(kind, request, draft, std::move(line), habits).run();
    draft.remove(line.det.fechora.str());
    return LineEnd::stored;
}

LineEnd MovimientoINFO_Frm(Request request, Draft& draft, Line line, EntryHabits& habits) {
    return runForm(forms::usual, request, draft, std::move(line), habits);
}

LineEnd MovimientoINFO_TELEFONO_Frm(Request request, Draft& draft, Line line, EntryHabits& habits) {
    return runForm(forms::telephone, request, draft, std::move(line), habits);
}

LineEnd MovimientoINFO_POS_Frm(Request request, Draft& draft, Line line, EntryHabits& habits) {
    return runForm(forms::pointOfSale, request, draft, std::move(line), habits);
}

LineEnd MovimientoINFO_POS_Frm_PRECIO(Draft& draft, Line line, EntryHabits& habits) {
    return runForm(forms::quantity, Request::Change, draft, std::move(line), habits);
}

bool MovimientoComponente_Frm(Draft& draft, Line& part) {
    EntryHabits none;
    LineForm form(forms::component, Request::Change, draft, part, none);
    if (form.run() != LineEnd::stored) return false;
    part = form.line();
    return true;
}

}  // namespace shop::sales
