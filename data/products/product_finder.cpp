/*
 * Turns what is typed, scanned, recalled by a key or picked in a list into a product for a
 * window's current line. A code entry runs through seek(), which looks the text up and falls back
 * to search(); the routes that find a product meet in take(), where refusals are decided before
 * anything is shown or handed to the callback. The difference between typed_ and shown_ marks text
 * that still waits to be looked up, while scans_ and scanned_ remember whether a scanner sent it.
 * The free functions tell barcodes from other input and manage the scans that wait in EntryHabits.
 */
#include "data/products/product_finder.h"

#include <algorithm>
#include <cctype>

#include "data/company/session.h"
#include "data/products/attributes.h"
#include "data/products/stock.h"
#include "runtime/store/records.h"
#include "runtime/values/sortkey.h"
#include "runtime/values/text.h"
#include "runtime/windows/field_rules.h"
#include "runtime/windows/scanner.h"
#include "runtime/windows/window_options.h"

using namespace ui;

namespace shop {

namespace {

// Scans are put right only where the company's setting and the window's rules both ask for it, and
// never while references are being read.
std::string asMeant(const std::string& scan, const FinderRules& rules, const EntryHabits& habits) {
    const bool garbled = glo->usalectoracodigo && !habits.byReference && rules.scanner != FinderRules::asRead;
    return garbled ? scannedCode(scan, rules.scanner == FinderRules::alsoPlus) : scan;
}

/** Whether a product's name begins like this. Accents do not matter to a hurried hand. */
bool beginsName(const std::string& typed) {
    static constexpr const char* lastLetter = "\uFFFF";  // in the order of names
    InventML inv;
    inv.descrip1 = typed;
    // The first name from the typed text onwards has to sort before that text followed by the
    // highest character. For \"caf\" a name such as \"Café molido\" lies in that span, while
    // \"Cal\" lies beyond it.
    return qv::first(inv, InventML::keyinv02) && qv::compareTexts(inv.descrip1.str(), typed + lastLetter) < 0;
}

}  // namespace

std::optional<TypedProduct> productScanned(const std::string& scan, const FinderRules& rules,
                                           const EntryHabits& habits) {
    return productTyped(asMeant(scan, rules, habits), habits.byReference, rules.weighed);
}

// Eight digits are a barcode when scanned but an amount when typed, where twelve are needed.
// Letters count only in a scan. An empty text passes as figures but fails on its length.
bool looksLikeBarcode(std::string_view typed, bool fast) {
    constexpr std::size_t ean8 = 8, upc = 12;
    const bool figures = typed.find_first_not_of("0123456789") == std::string::npos;
    if (figures) return typed.size() >= (fast ? ean8 : upc);
    return fast && std::ranges::any_of(typed, [](unsigned char c) { return std::isalpha(c); });
}

bool meansProduct(std::string_view text, bool fast, const std::function<bool()>& isProduct, std::string_view code,
                  std::string_view name) {
    if (fast) return !text.empty() && (looksLikeBarcode(text, fast) || isProduct());
    const std::string sought = qv::upper(qv::clip(text)), found = qv::upper(code);
    // One return serves two cases: an empty text gives false, a barcode gives true.
    if (sought.empty() || looksLikeBarcode(sought, false)) return !sought.empty();
    if (sought == found) return false;
    const bool partOfLine = found.find(sought) != found.npos || qv::upper(name).find(sought) != std::string::npos;
    // On a line named \"Cable\", typing \"cab\" adds a product only if that is itself a product's
    // code. A text found in neither code nor name is taken as meant for a product without asking.
    return !partOfLine || isProduct();
}

bool isProductsBarcode(const std::string& scan, const FinderRules& rules, const EntryHabits& habits) {
    // The form is tested first, so that other scans cost no lookup.
    return looksLikeBarcode(scan, true) && productScanned(scan, rules, habits);
}

void keepForLines(EntryHabits& habits, const std::string& scan, const std::string& missing) {
    habits.scans.push_back(scan);
    beep();
    // Only the scan that starts the queue brings the message; later ones just beep.
    if (habits.scans.size() == 1 && !missing.empty()) message(missing + addedLater);
}

void addScanned(EntryHabits& habits, std::string scan, const std::function<void()>& add) {
    // Queued before add() runs, which is expected to remove it once its line exists. The handler
    // below tells from the end of the queue how far add() got. The parameter is a copy, so changes
    // to the queue do not affect it.
    habits.scans.push_back(scan);
    try {
        add();
    } catch (const std::exception& error) {
        if (habits.scans.empty() || habits.scans.back() != scan) return showError(error);  // its line is there already
        // Still queued means that no line took it, so it is dropped and the caller gets the error.
        // Older scans keep their places.
        habits.scans.pop_back();
        throw;
    }
}

void tellQuantityComesFirst() {
    message("Indique primero la cantidad y presione Enter.|Después se leen los seriales.");
}

// The entry binds to typed_, so code and name must stay declared after it in the class: members
// are initialized in order of declaration.
ProductFinder::ProductFinder(Window& w, const FinderRules& rules, EntryHabits& habits, qv::Variable description,
                             Taken taken)
    : w_(w),
      rules_(rules),
      habits_(habits),
      taken_(std::move(taken)),
      code(w.entry("", typed_).size(180).touched()),
      name(w.entry("&Descripción:", description).size(300).wide()) {
    code.captionFrom([this] { return std::string(habits_.byReference ? "&Referencia:" : rules_.caption); });
    code.tip(
        "Indique el código del producto o referencia|[CtrlTab] Para cambiar entre búsqueda por código o "
        "referencia.|[F2] Buscar|[AltF2] para búsqueda asistida|[CtrlF2] para búsqueda avanzada.");
    if (rules_.tip) code.tip(rules_.tip);
    code.pick([this] {
        search(byCode(), {});
        return false;  // the product is taken already
    });
    code.accepted([this] {
        scans_ = endsScan();
        // Accepting the product that is already shown does nothing, so Enter can pass through the
        // field without taking it again.
        if (!isTyped()) return;
        // find() handles a failure itself and reports the lost scan; for typed text the exception
        // goes on to the caller.
        if (scans_)
            find(typed_.str());
        else
            seek(typed_);
    });
    name.accepted([this, description] {
        if (w_.accepting() || freeName_ || description.empty()) return;
        const std::string typed(qv::clip(description.read().text));
        // Stays alive while search() runs. It gets the typed text only when no product's name
        // begins with it.
        const UnknownCode refusal(beginsName(typed) ? "*" : typed);
        search(FindBy::name, typed);
    });
    keys();
    keepScans(w, [this](const std::string& scan) { return isProductsBarcode(scan, rules_, habits_); });
}

void ProductFinder::keys() {
    onClick(code, [this] {
        // A click takes a finished code but leaves an unknown one alone, without opening a list.
        if (typed_ != shown_ && productOf(typed_)) takeKnown(typed_);
    });
    if (rules_.references)
        code.on(key::Ctrl + key::Tab, [this] {
            habits_.byReference = !habits_.byReference;
            // Text typed as a code must not be looked up as a reference, or the other way round.
            typed_.clear();
        });
    if (rules_.saleKeys) saleKeys();
}

void ProductFinder::saleKeys() {
    const auto byAttributes = [this](std::string (*chosen)()) {
        const std::string product = chosen();
        // When nothing was chosen, the code already in the field is taken instead.
        takeKnown(product.empty() ? typed_.str() : product);
    };
    code.on(key::Ctrl + key::F2, [byAttributes] { byAttributes(AdvSearch); });
    code.on(key::Alt + key::F2, [byAttributes] { byAttributes(AsiSearch); });
    code.on(key::Ctrl + 'V', [this] {
        typed_ = habits_.lastCode.str();
        if (rules_.takesRecalledCode) takeKnown(typed_);
    });
    // Key and field share the number: 3 gives F1 + 2, which is F3, and reads AF3.
    for (int number = 3; number <= 12; ++number)
        code.on(key::F1 + number - 1,
                [this, number] { takeKnown(dct->field("AF" + std::to_string(number)).read().asText()); });
}

void ProductFinder::show(const std::string& product, bool freeName) {
    // Both are set together, so isTyped() is false until the user changes the field.
    typed_ = shown_ = product;
    freeName_ = freeName;
}

void ProductFinder::find(std::string scan) {
    scans_ = true;
    try {
        seek(scan);
    } catch (const std::exception& error) {
        typed_ = shown_;
        w_.focus(code);
        tellLost(scan, error);
    }
}

void ProductFinder::seek(const std::string& typed) {
    const std::string meant = asMeant(typed, rules_, habits_);
    // Gets the raw text, because productScanned() applies asMeant() itself; passing meant would
    // correct it twice.
    const std::optional<TypedProduct> found = productScanned(typed, rules_, habits_);
    typed_ = meant;
    if (found) return take(*found, byCode());
    beep();  // whoever scans does not look at the screen
    const std::string unknown = habits_.byReference ? "Referencia" : "Código";
    if (rules_.asksFirst && !ask(unknown + " de producto no existe.|Desea buscarlo.", false, "Mensaje al usuario"))
        return findNothing(byCode());
    const UnknownCode refusal(rules_.asksFirst ? "*" : meant);
    search(byCode(), meant);
}

bool ProductFinder::takeTyped() {
    if (!isTyped()) return true;
    // Asked before seek(), which may open a list for an unknown code. A product picked there still
    // returns false, and so does a known one that take() refuses, because typed_ then still
    // differs from shown_.
    const bool known = productScanned(typed_, rules_, habits_).has_value();
    scans_ = false;
    seek(typed_);
    return known && !isTyped();
}

void ProductFinder::tellIfScanned() const {
    if (scanned_)
        message("«" + withoutMnemonic(qv::clip(name.variable().read().text)) +
                "» se leyó y no se agregó.|Para agregarlo, léalo otra vez.");
}

bool ProductFinder::giveUpTyped() {
    if (!isTyped()) return false;
    // The field returns to the product shown before, and is empty only if there was none.
    typed_ = shown_;
    w_.focus(code);
    return true;
}

void ProductFinder::search(FindBy by, const std::string& text) {
    const std::string chosen = rules_.pick ? rules_.pick(by, text) : findProduct(by, text);
    if (const auto found = productOf(chosen)) return take(*found, by);
    findNothing(by);
}

void ProductFinder::findNothing(FindBy by) {
    // The scan ends here, so a product picked later does not count as scanned.
    scans_ = false;
    if (rules_.asksFirst) typed_.clear();
    name.variable().clear();
    w_.focus(by == FindBy::name ? name : code);
}

/** A code that is no product stays in the field. */
void ProductFinder::takeKnown(const std::string& product) {
    if (const auto found = productOf(product)) return take(*found, FindBy::code);
    typed_ = product;
    w_.focus(code);
}

void ProductFinder::take(const TypedProduct& found, FindBy by) {
    // With refusedByName a kit is still accepted by code or reference.
    if (found.inv.procompuesto &&
        (rules_.kits == FinderRules::refused || (rules_.kits == FinderRules::refusedByName && by == FindBy::name))) {
        name.variable().clear();
        return w_.refuse(code,
                         "Kit o producto compuesto no puede ser utilizado para devoluciones.|Debe darle entrada a cada "
                         "una de sus partes.");
    }
    if (const qv::Verdict verdict = rules_.check ? rules_.check(found.inv, by) : qv::Verdict(); verdict.refused()) {
        name.variable().clear();
        return w_.refuse(code, verdict.why());
    }
    // The mark passes from the search to the product and is reset for the next one.
    scanned_ = std::exchange(scans_, false);
    show(found.inv.codpro, rules_.typesOpenNames && isOpenProduct(found.inv));
    habits_.lastCode = found.inv.codpro;
    name.variable().write(found.inv.descrip1.str());
    // Called last, when the fields and lastCode already hold the product.
    taken_(found);
}

}  // namespace shop
