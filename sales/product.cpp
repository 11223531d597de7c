/*
 * Finds the product meant by a typed or scanned text. The whole text is tried first as a code or
 * reference; if that fails, the part in which scales print the product is tried, and the measure
 * comes from another part of the same text.
 */
#include "sales/product.h"

#include <algorithm>

#include "data/company/company.h"
#include "runtime/store/records.h"

namespace {

bool read(InventML& inv, const std::string& text, bool byReference) {
    // Cleared first, so that a failed search leaves no data of an earlier one.
    inv.clear();
    if (qv::clip(text).empty()) return false;
    if (!byReference) {
        inv.codpro = text;
        return qv::get(inv);
    }
    inv.codref = text;
    return qv::first(inv, InventML::keyinv05, 1);
}

/** Positions count from 1; what lies outside is empty. */
std::string part(const std::string& code, int from, int length) {
    if (from < 1 || length < 1 || from > static_cast<int>(code.size())) return {};
    return code.substr(static_cast<std::size_t>(from) - 1, static_cast<std::size_t>(length));
}

/** The measure in a scale's code; 0 when it is no quantity, which then has to be typed. */
qv::Decimal<3, 17> measured(const InventML& inv, const std::string& code, const ParameML& par) {
    if (!par.pos_inicial_medida || !par.largo_medida) return 1;
    if (inv.tipomedida != "Cantidad") return 0;
    // With digits "01500" and 3 decimals this gives "01.500", a quantity of 1.5. With 4 decimals
    // it becomes "0.1500", and the last digit is cut because quantities hold three.
    std::string digits = part(code, par.pos_inicial_medida, par.largo_medida);
    const int decimals = std::min<int>(inv.can_decimales_medida, static_cast<int>(digits.size()));
    digits.insert(digits.size() - static_cast<std::size_t>(decimals), ".");
    if (decimals == 4) digits.pop_back();
    return qv::Number::of(digits);
}

}  // namespace

std::string scannedCode(std::string typed, bool plus) {
    static constexpr std::string_view mark = "¿";
    std::ranges::replace(typed, '-', '/');
    // Must follow the line above, or these new hyphens would become slashes too: "A'B-C" gives
    // "A-B/C".
    std::ranges::replace(typed, '\'', '-');
    for (std::size_t at; plus && (at = typed.find(mark)) != std::string::npos;) typed.replace(at, mark.size(), "+");
    return typed;
}

std::optional<TypedProduct> productTyped(const std::string& typed, bool byReference, bool scales) {
    TypedProduct found;
    const ParameML par = company();
    if (!read(found.inv, typed, byReference)) {
        scales = scales && par.leer_can_pre_en == (byReference ? "Referencia" : "Codigo") && par.pos_inicial_codref;
        if (!scales || !read(found.inv, part(typed, par.pos_inicial_codref, par.largo_codref), byReference) ||
            !found.inv.leer_can_pre)
            return std::nullopt;
    }
    if (found.inv.leer_can_pre) found.quantity = measured(found.inv, typed, par);
    return found;
}
