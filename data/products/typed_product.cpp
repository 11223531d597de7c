/*
 * Turns typed or scanned text into a product and a quantity. productTyped first looks the whole
 * text up with read; if that fails, or the product found is marked leer_can_pre, it cuts article
 * and measure out of the text at the positions the company has set. ordered is separate and sums
 * document lines.
 */
#include "data/products/typed_product.h"

#include <algorithm>

#include "data/company/company.h"
#include "data/company/session.h"
#include "data/tables/detmovml.h"
#include "runtime/store/records.h"
#include "runtime/store/view.h"

namespace shop {

namespace {

bool read(InventML& inv, const std::string& text, bool byReference) {
    inv.clear();
    const qv::Variable field = byReference ? qv::Variable(inv.codref) : qv::Variable(inv.codpro);
    field.write(text);
    if (field.empty() || qv::clip(field.read().text) != qv::clip(text)) return false;  // cut, it would be another's
    return byReference ? qv::first(inv, InventML::keyinv05, 1) : qv::get(inv);
}

/** A part of a code, whose positions count from 1. What lies outside the code is empty. */
std::string part(const std::string& code, int from, int length) {
    // A length that runs past the end is cut: from "12345", position 4 and length 10 give "45".
    if (from < 1 || length < 1 || from > static_cast<int>(code.size())) return {};
    return code.substr(static_cast<std::size_t>(from) - 1, static_cast<std::size_t>(length));
}

/** The measure in a scale's code; 0 when it is no quantity, which then has to be typed. */
qv::Decimal<3, 17> measured(const InventML& inv, const std::string& code, const ParameML& par) {
    // Without a configured position the code holds no measure, and it stands for one piece.
    if (!par.pos_inicial_medida || !par.largo_medida) return 1;
    if (inv.tipomedida != "Cantidad") return 0;
    std::string digits = part(code, par.pos_inicial_medida, par.largo_medida);
    const int decimals = std::min<int>(inv.can_decimales_medida, static_cast<int>(digits.size()));
    // The code carries no decimal point, so it is put in by count: "01250" with 3 decimals becomes
    // "01.250". The cap above keeps the position from falling before the first digit.
    digits.insert(digits.size() - static_cast<std::size_t>(decimals), ".");
    // The result has three places, so a fourth is cut off and not rounded: "1.2345" becomes
    // "1.234".
    if (decimals == 4) digits.pop_back();
    return qv::Number::of(digits);
}

}  // namespace

std::string scannedCode(std::string typed, bool plus) {
    static constexpr std::string_view mark = "¿";
    // The order matters: with the apostrophes replaced first, the new hyphens would turn into
    // slashes as well. "A'1-2" becomes "A-1/2".
    std::ranges::replace(typed, '-', '/');
    std::ranges::replace(typed, '\'', '-');
    for (std::size_t at; plus && (at = typed.find(mark)) != std::string::npos;) typed.replace(at, mark.size(), "+");
    return typed;
}

std::optional<TypedProduct> productOf(const std::string& code) {
    TypedProduct found;
    return read(found.inv, code, false) ? std::optional(found) : std::nullopt;
}

std::optional<TypedProduct> productTyped(const std::string& typed, bool byReference, bool scales) {
    TypedProduct found;
    const bool known = read(found.inv, typed, byReference);
    // A product known by its whole code keeps the quantity 1, unless it is marked leer_can_pre;
    // then the measure is still read below.
    if (!scales || (known && !found.inv.leer_can_pre)) return known ? std::optional(found) : std::nullopt;
    const ParameML par = company();
    if (!known) {
        const bool reads = par.leer_can_pre_en == (byReference ? "Referencia" : "Codigo");
        const std::string article = part(typed, par.pos_inicial_codref, par.largo_codref);
        // The article found in the code must itself be marked leer_can_pre, otherwise the text
        // counts as unknown.
        if (!reads || !read(found.inv, article, byReference) || !found.inv.leer_can_pre) return std::nullopt;
    }
    found.quantity = measured(found.inv, typed, par);
    return found;
}

qv::Number ordered(const InventML& inv, const char* tiptran) {
    DetMovML det;
    qv::View lines(det, DetMovML::keydet04);
    // Summed afresh from the lines at each call, so `inv` needs nothing but its codpro.
    lines.only(det.tiptran, qv::Value(tiptran)).only(det.codpro, qv::Value(inv.codpro.str()));
    return lines.sums({"DET:CANTIDAD"}).front();
}

}  // namespace shop
