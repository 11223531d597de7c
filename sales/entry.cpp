/*
 * Decides how one line of a sales document is typed, checked and stored. The checks on quantity,
 * price, discount and warranty return the focus to their field when they fail, and the after...()
 * steps choose the next field. store() runs all checks once more in that order, since later
 * amounts build on earlier ones, then completes the line and puts it into the draft. settled_,
 * priceBefore_ and withoutWarranty_ remember what was already answered, so that this second pass
 * does not ask again.
 */
#include "sales/entry.h"

#include "data/company/goods.h"
#include "data/company/session.h"
#include "data/products/details.h"
#include "data/products/fields.h"
#include "data/products/prices.h"
#include "data/visor/visor.h"
#include "runtime/store/records.h"
#include "runtime/values/fits.h"
#include "sales/core/copy.h"
#include "sales/line_form.h"
#include "sales/side.h"

using namespace ui;
using qv::Number;

namespace {

constexpr auto tooLarge = "El importe del renglón es demasiado grande.";

// applyDiscount() compares the field with this same text to see whether the discount was touched,
// so both must be spelt alike.
std::string discountText(const DetMovML& det) { return det.pordes ? "%" + Number(det.pordes).plain() : "0.00"; }

}  // namespace

// What is open

bool LineForm::onwards() const { return !w_.accepting() && (w_.key() == key::Enter || w_.key() == key::Tab); }

// Components of a kit are excepted here; priceOpen() closes their price on delivery notes by its
// own condition.
bool LineForm::withoutPrice() const {
    return draft_.kind == SaleKind::deliveryNote && draft_.rules.notesWithoutPrice && !part();
}

// Such goods were handled with their note, so stock, serials and components are not asked for
// again.
bool LineForm::delivered() const {
    return draft_.kind == SaleKind::invoice && det_.origen == static_cast<int>(Source::deliveryNote);
}

// A line with this mark keeps its quantity unless it is a component. quantityAllowed() then skips
// its checks too.
bool LineForm::quantityOpen() const { return !viewing() && (part() || !det_.nrosnedet.str().starts_with("N/E")); }

// The first test closes the price whatever else holds. After it one reason is enough to open it:
// the document sets no price level, the product is free, or the kind of line permits it, with or
// without the right allpvp.
bool LineForm::priceOpen() const {
    const bool unpriced = part() && (draft_.kind == SaleKind::deliveryNote || draft_.kind == SaleKind::order);
    if (viewing() || unpriced || withoutPrice()) return false;
    return !draft_.precio || isFree(inv_) || kind_.price == LineKind::always ||
           (kind_.price == LineKind::withRight && dct->allpvp);
}

bool LineForm::discountOpen() const { return dct->actdesctopar && !withoutPrice() && !part() && !viewing(); }

// The product

/** The line as the form got it. */
void LineForm::startOver() {
    line_ = before_;
    inv_.clear();
    inv_.codpro = det_.codpro;
    // The code is put back after a failed read, because quantityStands() takes an empty one to
    // mean that no product was chosen.
    if (!adding() && !qv::get(inv_)) inv_.codpro = det_.codpro;
    if (finder_) finder_->show(det_.codpro);
    if (part()) listPrice();
    priceBefore_ = det_.precosuni;
    discount_ = discountText(det_);
    // Stock, serials and components count as unanswered again.
    settled_.reset();
    withoutWarranty_ = needsCashier_ = false;
    follow();
}

void LineForm::take(const TypedProduct& found) {
    inv_ = found.inv;
    det_.codpro = inv_.codpro;
    det_.cantidad = found.quantity;
    needsCashier_ = isFree(inv_);
    // Code and quantity must be in the line before it is priced.
    listPrice();
    follow();
    if (isFree(inv_)) return w_.focus(finder_->name);
    w_.focus(phone() ? *withLine_ : *quantity_);
}

// The document's level goes before that of the kind: with precio 3 and a kind level of 1 the
// answer is 3, with precio 0 it is 1.
int LineForm::priceLevel() const {
    if (part() && inv_.tipinv) return 1;  // a service within a kit
    return draft_.precio ? draft_.precio : kind_.level;
}

void LineForm::listPrice() {
    const bool listed = priceLine(det_, inv_, priceLevel(), draft_.rules);
    if (listed && !inv_.pvpporescala) tariffPrice();  // that of a scale comes with the quantity
    if (withoutPrice()) det_.precosuni = 0;
    // Taken last, so that priceStands() can tell a price typed by the user from the one offered
    // here.
    priceBefore_ = det_.precosuni;
}

void LineForm::tariffPrice() {
    // When the tariff has no entry for the product, the list price set before stays and the user
    // is only told.
    if (!kind_.tariffs || !clinic() || tariffLine(det_, draft_.pro.nombrebaremo.str())) return;
    message("Error leyendo precio del producto o servicio : " + det_.codpro.str() + " en el baremo: " +
                draft_.pro.nombrebaremo.str() + "|Error: El registro no existe|Se asignara el precio de lista",
            Icon::error);
}

/** Tells why, and stays in the field with this value. */
bool LineForm::refused(Control& field, const std::string& why, const Number& value) {
    message(why);
    field.variable().write(value);
    w_.focus(field);
    return false;
}

/** With its taxes and beside the other lines. */
bool LineForm::amountFits() { return qv::fits(documentTotal_, det_.cantidad * det_.precosuni * 2 + documentTotal_); }

/** The two words are spelt as each field spells them. */
bool LineForm::phoneGiven(const char* contract, const char* number) {
    if (!phone()) return true;
    // Without a line there is nothing to identify, so values left from an earlier choice are wiped
    // instead of stored.
    if (!det_.conlinea) {
        det_.numcontrato.clear();
        det_.numtelefono.clear();
        return true;
    }
    // Only the first missing value is reported, and the focus goes to its field.
    if (det_.numcontrato.empty())
        w_.refuse(*contract_, std::string("No ha indicado el ") + contract + " de contrato.");
    else if (det_.numtelefono.empty())
        w_.refuse(*number_, std::string("No ha indicado el numero del ") + number + ".");
    return !det_.numcontrato.empty() && !det_.numtelefono.empty();
}

// The quantity

/** With all that depends on it: price scale, stock, serials, components. Asked once for each quantity. */
bool LineForm::quantityStands() {
    if (inv_.codpro.empty()) {
        w_.focus(finder_->code);
        return false;
    }
    // store() comes through here again. With 2 already settled, 2 passes at once, while 3 is
    // checked anew.
    if (settled_ == Number(det_.cantidad)) return true;
    if (withoutPrice()) det_.precosuni = 0;  // also of a line that was copied with one
    // A component with quantity 0 is left out of the kit: it needs no stock, and its serials are
    // released.
    const bool leftOut = part() && !det_.cantidad;
    if (leftOut)
        line_.serials.clear();
    else if (!quantityAllowed() || !goodsGiven())
        return false;
    // Set only after everything passed, so a refused or abandoned quantity is examined again at
    // the next try.
    settled_ = Number(det_.cantidad);
    return true;
}

/** The components of a kit; of all else its stock and serials. */
bool LineForm::goodsGiven() {
    // A kit has no stock or serials of its own to check here; Componentes_Brw() deals with its
    // components.
    if (inv_.procompuesto && !part()) return partsComplete();
    const bool priceless = draft_.kind == SaleKind::deliveryNote || (part() && draft_.kind == SaleKind::order);
    // This only warns. The line can go on without a price.
    if (!det_.precosuni && !isFree(inv_) && !priceless && quantityOpen())
        message("Advertencia : Este producto no posee precio.");
    return stockStands(false) && serialsGiven();
}

bool LineForm::quantityAllowed() {
    // Writes a replacement into the field along with the message: zero, unless a case below passes
    // a better value.
    const auto no = [this](const char* why, const Number& left = {}) { return refused(*quantity_, why, left); };
    if (!quantityOpen()) return true;
    if (!det_.cantidad) return no("Cantidad no puede se cero (0).");
    if (det_.cantidad < 0) return no("La cantidad no puede ser negativa.");
    if (!amountFits()) return no(tooLarge);
    if (phone() && det_.conlinea && det_.cantidad != 1)
        return no("La cantidad valida para venta con linea es de uno (1).", 1);
    if (inv_.procompuesto && !part() && det_.cantidad != 1) return no("La cantidad para productos compuestos es 1 .");
    // With 5 on the line when the form opened, 3 is accepted, while 7 is refused and 5 is put
    // back.
    if (det_.tipodet == fromNote && det_.cantidad > before_.det.cantidad)
        return no(
            "Este producto fué tomado de una nota de entega.|La cantidad modificada no puede ser mayor a la cantidad "
            "entregada.",
            before_.det.cantidad);
    if (!inv_.pvpporescala || inv_.procompuesto || part() || withoutPrice()) return true;
    // The price of a scale is known only now. A tariff may still replace it, and priceBefore_
    // follows, so that priceStands() does not mistake the new price for a typed one.
    if (!scaleLine(det_, inv_)) return no("Cantidad no posee escala de precio.");
    tariffPrice();
    priceBefore_ = det_.precosuni;
    return true;
}

bool LineForm::shortIn(const qv::TextField& warehouse) {
    // A warehouse without a stock field never counts as short. With 3 in stock, 3 passes and 4 is
    // short.
    const qv::Variable stock = stockIn(inv_, warehouse.str());
    return stock && det_.cantidad > stock.read().number;
}

/** `asked`: the user wants to see the warehouses, whatever they hold. Serials belong to theirs, and go with a move. */
bool LineForm::stockStands(bool asked) {
    // Nothing leaves a warehouse in these cases, so no stock is looked at, even when the user
    // asked.
    if (!delivers() || delivered() || inv_.tipinv || isFree(inv_)) return true;
    if (dct->actexistencias && (!det_.origen || part())) {
        const std::string warehouse = det_.codalent;
        const bool belowLeast = dct->maxmin && inv_.eximinima && det_.cantidad > totalStock(inv_);
        if (belowLeast && !asked && !part()) MinMax(inv_, det_.cantidad, 1);
        // Opened on request or when the document's warehouse cannot cover the quantity. It may
        // change det_.codalent, which is why the old value was kept above.
        if (asked || shortIn(draft_.cpd.codalent)) Existencia(det_, inv_);
        if (det_.codalent != warehouse) {
            line_.serials.clear();
            line_.parts.clear();
            settled_.reset();
        }
    }
    // Measured in the line's own warehouse, thus after a possible move. With actfacexi set, a
    // shortage does not stop the sale.
    if (dct->actfacexi || (inv_.procompuesto && !part()) || !shortIn(det_.codalent)) return true;
    return refused(*quantity_, "No se permite salida a los productos sin disponibilidad.", kind_.afterShortage);
}

/** Enter on the quantity shows them also when they are complete, so that one can be corrected. */
bool LineForm::serialsGiven() {
    if (!movesGoods() || !inv_.usaserial || delivered()) return true;
    if (hasItsSerials(line_) && !onwards()) return true;
    // Without its serials the line cannot go on, so leaving that window leads back to the
    // quantity.
    if (VendeSeriales(draft_, line_, habits_)) return true;
    w_.focus(*quantity_);
    return false;
}

bool LineForm::partsComplete() {
    if (delivered()) return true;
    {
        // The inner braces end this notice before the window of components opens.
        const Wait wait("Un Momento por Favor...", "Preparando componentes de producto.");
        draft_.buildParts(line_, det_.cantidad, kind_.partTax);
    }
    if (Componentes_Brw(draft_, line_)) return true;
    w_.focus(*quantity_);
    return false;
}

// Price, discount, warranty

bool LineForm::priceStands() {
    if (!priceOpen()) return true;
    if (det_.precosuni < 0) return refused(*price_, "El precio no puede ser negativo.");
    if (!amountFits()) return refused(*price_, tooLarge);
    // Whether the tax question fits this kind of line: for all products, or just for those that
    // are not exempt.
    const bool asks = kind_.taxQuestion == LineKind::all || (kind_.taxQuestion == LineKind::taxed && !inv_.exento);
    // Asked only for a price that differs from the one offered. With a rate of 16, a typed 116
    // that includes tax becomes 116 / 1.16 = 100.
    if (asks && dct->actpvpiva && !draft_.precio && det_.precosuni != priceBefore_ &&
        ask("El precio indicado, posee " + glo->idimpuesto.str() + " incluido?", true))
        det_.precosuni = det_.precosuni / (1 + inv_.imppor / 100);
    // The floors are compared after the tax was taken out, since that lowers the price.
    if (!aboveFloors()) return false;
    // Makes the accepted price the known one, so that store() does not ask about the tax and
    // divide a second time.
    priceBefore_ = det_.precosuni;
    return true;
}

bool LineForm::aboveFloors() {
    if (kind_.floors == LineKind::unset || (kind_.floors == LineKind::outsideClinic && clinic())) return true;
    const std::string no = "Ud. no está autorizado a vender por debajo del ";
    // The cost is the first floor, lifted by ventamenos. The second is the price level in
    // pvpmenor, and a value outside 1 to 3 means there is none. If level 2 stands at 80, then
    // 79.99 is refused and 80 passes.
    if (!dct->ventamenos && det_.precosuni < inv_.costopro) return refused(*price_, no + "costo.");
    const int level = dct->pvpmenor;
    if (dct->ventamenospvp || level < 1 || level > 3 || det_.precosuni >= priceOf(inv_, level)) return true;
    return refused(*price_, no + "precio " + std::to_string(level) + " " + priceName(level));
}

/** Answers why it is refused. One that was given as an amount stays to the cent while the line does: its rate is rounded. */
std::string LineForm::applyDiscount() {
    const DetMovML& was = before_.det;
    // A closed field counts as no discount, whatever text it still shows.
    std::string why = discountLine(det_, discountOpen() ? discount_.str() : "0", draft_.pro.pormaxdespar);
    const bool same =
        discount_ == discountText(was) && det_.cantidad == was.cantidad && det_.precosuni == was.precosuni;
    // Say 10.00 was given on 300 and its rate was rounded to 3.33: recomputing yields 9.99. The
    // total is lowered by the missing 0.01 and the discount is 10.00 again.
    if (why.empty() && discountOpen() && same) {
        det_.total += det_.montodescuento - was.montodescuento;
        det_.montodescuento = was.montodescuento;
    }
    return why;
}

bool LineForm::discountStands() {
    const std::string why = applyDiscount();
    if (why.empty()) return true;
    w_.refuse(*discountField_, why);
    discount_ = "0.00";
    return false;
}

bool LineForm::warrantyStands() {
    // A confirmed answer is kept in withoutWarranty_, so the question is not repeated when store()
    // checks again.
    if (!warranted() || det_.mesvenc > 0 || withoutWarranty_) return true;
    det_.mesvenc = 0;
    det_.fechavence = {};
    withoutWarranty_ = ask("No indicó el vencimiento, está seguro de continuar?");
    if (!withoutWarranty_) w_.focus(*warranty_);
    return withoutWarranty_;
}

// Going on

void LineForm::afterQuantity() {
    // A kit passes over price and discount. For the rest, the first open field is next.
    if (inv_.procompuesto && !part()) return afterDiscount();
    if (priceOpen()) return w_.focus(*price_);
    discountOpen() ? w_.focus(*discountField_) : afterDiscount();
}

// A warranted product goes from the price to its warranty and not to the discount.
void LineForm::afterPrice() { discountOpen() && !warranted() ? w_.focus(*discountField_) : afterDiscount(); }

void LineForm::afterDiscount() {
    if (warranted()) return w_.focus(*warranty_);
    w_.focus(*ok_);
    // Posting OK after focusing it lets Enter carry the user from the last field to storing.
    w_.post(*ok_);
}

/** The one way to store. False: the form stays open with what was typed. */
bool LineForm::store() {
    needsCashier_ = true;
    // Stops at the first check that fails; that check has already told why and placed the focus.
    if (!phoneGiven("numero", "teléfono") || !quantityStands() || !priceStands() || !discountStands() ||
        !warrantyStands())
        return false;
    completeLine(line_, inv_, draft_.pro.tipocli.str(), draft_.rules, isCopied(det_));
    det_.tipodet = inv_.procompuesto ? kit : plain;
    // Set after the line above, because quantityAllowed() recognises lines from a note by this
    // type when they are changed later.
    if (delivered()) det_.tipodet = fromNote;
    // A component is not put into the draft by itself. MovimientoComponente_Frm() hands it back to
    // its kit.
    if (!part() && !written()) return false;
    showCustomer(det_.total, qv::first(det_.descrip1.str(), kind_.shown));
    end_ = LineEnd::stored;
    return true;
}

bool LineForm::written() {
    askWhoServed(draft_, line_, inv_, adding());
    // A database error is told and turned into false, so store() leaves the form open with the
    // typed line.
    try {
        draft_.put(line_);
        return true;
    } catch (const qv::DbError& error) {
        const std::string doing = adding() ? "Agregando movimiento de detalle 1" : "Modificando movimiento";
        message(doing + ". Error :" + error.what(), Icon::error);
        return false;
    }
}

static LineEnd runForm(const LineKind& kind, Request request, Draft& draft, Line line, EntryHabits& habits) {
    // A line needs a customer, and except for a new one also a product; otherwise no form opens
    // and nothing changes.
    if (draft.cpd.codigo.empty() || (request != Request::Insert && line.det.codpro.empty())) return LineEnd::left;
    if (request != Request::Delete) return LineForm(kind, request, draft, std::move(line), habits).run();
    // Deleting needs no form. The line is found by its fechora.
    draft.remove(line.det.fechora.str());
    return LineEnd::stored;
}

LineEnd MovimientoINFO_Frm(Request request, Draft& draft, Line line, EntryHabits& habits) {
    return runForm(forms::usual, request, draft, std::move(line), habits);
}

LineEnd MovimientoINFO_TELEFONO_Frm(Request request, Draft& draft, Line line, EntryHabits& habits) {
    return runForm(forms::telephone, request, draft, std::move(line), habits);
}

bool MovimientoComponente_Frm(Draft& draft, Line& part) {
    // Habits from a component are thrown away, so they do not affect the lines entered afterwards.
    EntryHabits none;
    LineForm form(forms::component, Request::Change, draft, part, none);
    // The caller's component is replaced only after storing, so leaving the form keeps it as it
    // was.
    if (form.run() != LineEnd::stored) return false;
    part = form.line();
    return true;
}
