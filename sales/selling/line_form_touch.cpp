// The line forms of the tills: laid out for fingers, and low enough to stand above the keyboard on a small screen.
#include "data/company/session.h"
#include "data/products/stock.h"
#include "runtime/windows/field_rules.h"
#include "runtime/windows/home.h"
#include "runtime/windows/touch.h"
#include "runtime/windows/window_options.h"
#include "sales/core/loading.h"
#include "sales/selling/line_form.h"

using namespace ui;

namespace shop::sales {

void LineForm::layOutTillForm() {
    w_.column(5);
    w_.group();
    addProductFields();
    addAmountFields();
    addWarrantyFields();
    w_.text("").captionFrom([this] { return heading(); }).tone(Tone::muted).size(300, 21).wide();
    w_.column(2);
    w_.group();
    w_.total("Monto:", amount_, "n-18.2");
    w_.text("Descuento:", det_.montodescuento, "n-15.2").size(80);
    w_.text("Documento:", documentTotal_, "n-17.2").size(80);
    w_.band();
    addFunctionKeyTiles();
    addTillTiles();

    Control& code = finder_->code;
    code.tip(
        "Indique el código del producto o referencia|[CtrlTab] Para cambiar entre búsqueda por código o "
        "referencia.|[F2] Buscar");
    for (const int key : {key::Alt + key::F2, key::Ctrl + key::F2}) code.on(key, [] {});
    finder_->name.selected([this] { foundBy_ = FoundBy::name; });
}

/** Adds a button for each programmed key. It only fills in the product's code, which the cashier then accepts. */
void LineForm::addFunctionKeyTiles() {
    if (!adding()) return;
    strip(w_);
    for (int number = 3; number <= 12; ++number) {
        const std::string code = dct->field("AF" + std::to_string(number)).read().asText();
        Control& tile = actionTile(w_, "F" + std::to_string(number), "", [this, code] {
            finder_->code.variable().write(code);
            w_.focus(finder_->code);
        });
        tile.enableIf([this] { return inv_.codpro.empty() && foundBy_ != FoundBy::name; });
    }
}

void LineForm::addTillTiles() {
    strip(w_);
    actionTile(w_, "Teclado", "keyboard", [] { showKeyboard(!keyboardShown()); });
    if (!adding()) return;
    actionTile(w_, "&Buscar", "search", [this] { searchProduct(); });
    actionTile(w_, "Ctr Tab", "arrow-left-right", [this] {
        if (!giveUpLine()) return;
        habits_.byReference = !habits_.byReference;
        w_.focus(finder_->code);
    }).tip("Cambia entre búsqueda por código y por referencia");
    actionTile(w_, "Total Contado", "banknote", [this] { storeAndLeave(LineEnd::shortTotals); });
    actionTile(w_, "Total Crédito", "credit-card", [this] { storeAndLeave(LineEnd::fullTotals); });
}

void LineForm::searchProduct() {
    if (!giveUpLine()) return;
    foundBy_ = FoundBy::button;
    const UnknownCode noneTyped;
    finder_->pick();
    foundBy_ = FoundBy::code;
}

void LineForm::layOutQuantityForm() {
    w_.column();
    w_.group();
    w_.text("Producto:", det_.codpro);
    w_.text("", det_.descrip1).size(280);
    addQuantityField();
    w_.group();
    w_.text("Precio:", det_.precosuni, "n-17.2").wide();
    w_.text("Dscto:", det_.montodescuento, "n-17.2").wide();
    w_.text(glo->idimpuesto + ":", det_.montoimp, "n-17.2").wide();
    w_.total("Total:", det_.total, "n-17.2");
    w_.column();
    payingKeypad(w_).size(300);
}

/**
 * Whether a product is stored without another key press. A scale's label without a quantity needs one to be typed, and so does
 * the price of an open product that has none.
 */
bool LineForm::addsAtOnce(const TypedProduct& found) const {
    if (!kind_.automatic || !dct->canautomat || foundBy_ != FoundBy::code || !found.quantity) return false;
    return !isOpenProduct(found.inv) || priceOfOne(draft_, found.inv, LoadRules()) != 0;
}

/** False: the line was refused, and the form goes on with its product. */
bool LineForm::addAtOnce(const TypedProduct& found) {
    Loaded loaded = loadProduct(draft_, found.inv, found.quantity, LoadRules(), SellerLimits::now(draft_.rules));
    if (!passes(loaded.verdict)) return false;
    draft_.put(loaded.line);
    line_ = std::move(loaded.line);
    showLine();
    stored_ = true;
    if (!loaded.warning.empty()) {
        beep();  // whoever scans does not look at the screen
        message(loaded.warning);
    }
    leave(LineEnd::stored);
    return true;
}

}  // namespace shop::sales
