/*
 * Accepts or refuses the text a user typed for a picture and a place, and words the refusal.
 * readTyped runs three tests in turn: the picture's syntax, what the place can hold, surplus
 * decimals. whyRefused expects the same text, picture and place after a false answer, and finds
 * the cause by reading a number once more.
 */
#include "runtime/values/typed_value.h"

#include <algorithm>

#include "runtime/values/fits.h"

namespace qv {
namespace {

// A grave accent in the picture's text stands for a decimal comma; without it the decimals follow
// a point.
bool hasDecimalComma(const Picture& picture) { return picture.text().find('`') != std::string::npos; }

int decimalsHeld(const Picture& picture, const Variable& place) {
    return place.kind == Kind::decimal ? std::min<int>(picture.places(), place.places) : picture.places();
}

// Two tests, since each misses something. Counting digits refuses "18.500" for two decimals,
// although its value 18.5 would survive rounding. Rounding refuses 1.25 for a place of one decimal
// under a picture of two, yet lets "1.50" through.
bool hasTooManyDecimals(std::string_view typed, const Number& number, const Picture& picture, const Variable& place) {
    // Without a separator find gives npos; capped to the size, it makes substr return an empty
    // tail instead of throwing.
    const std::size_t point = std::min(typed.find(hasDecimalComma(picture) ? ',' : '.'), typed.size());
    const auto decimals = std::ranges::count_if(typed.substr(point), [](char c) { return c >= '0' && c <= '9'; });
    return decimals > picture.places() || number != number.rounded(decimalsHeld(picture, place));
}

}  // namespace

bool readTyped(std::string_view typed, const Picture& picture, const Variable& place, Value& value) {
    if (!picture.read(typed, value) || !fits(place, value)) return false;
    return !picture.number() || !hasTooManyDecimals(typed, value.asNumber(), picture, place);
}

namespace {

std::string whyNoNumber(std::string_view typed, const Picture& picture, const Variable& place) {
    const bool comma = hasDecimalComma(picture);
    const std::string quoted = "«" + std::string(typed) + "»";
    // Same separator and decimals as the field but far wider, as in "n60.`2". If the text passes
    // here, its size was refused and not its form.
    const Picture unlimited(std::string("n60.") + (comma ? "`" : "") + std::to_string(picture.places()));
    if (Value value; unlimited.read(typed, value) && !hasTooManyDecimals(typed, value.asNumber(), picture, place))
        return "El número " + quoted + " está fuera de lo que admite este campo.";

    const std::string refusal = quoted + " no se puede leer en este campo.|";
    const int decimals = decimalsHeld(picture, place);
    if (!decimals) return refusal + "Escriba un número entero, sin puntos ni comas.";
    const std::string example = std::string("19900") + (comma ? ',' : '.') + (decimals == 1 ? "5" : "50");
    return refusal + "Escriba los miles sin separar y, tras " + (comma ? "la coma" : "el punto") + ", hasta " +
           std::to_string(decimals) + (decimals == 1 ? " decimal" : " decimales") + ": 18500 o " + example;
}

}  // namespace

std::string whyRefused(std::string_view typed, const Picture& picture, const Variable& place) {
    // The example goes through the field's own picture, so the user sees exactly the order and
    // separators expected.
    if (picture.date()) return "Esa fecha no existe.|Escríbala así: " + picture.show(Date(2026, 2, 28)) + ".";
    if (picture.time()) return "Esa hora no existe.|Escríbala así: " + picture.show(Time(14, 30)) + ".";
    return whyNoNumber(typed, picture, place);
}

}  // namespace qv
