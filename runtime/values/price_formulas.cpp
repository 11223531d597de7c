/*
 * Splits the lines of price formulas into target and expression, and works out conditions and
 * trial messages on top of Expression. SI and MENSAJE share a helper that turns a faulty
 * expression into an empty text, so SI takes an empty condition for an error. The scrambler stands
 * apart and needs neither names nor expressions.
 */
#include "runtime/values/price_formulas.h"

#include <algorithm>
#include <cstdint>

#include "runtime/windows/window.h"

namespace qv {
namespace {

constexpr std::size_t longest = 255;

std::string_view trimmed(std::string_view text) {
    // For a text of blanks alone the search gives npos, which substr would reject; min makes it an
    // empty rest.
    return clip(text.substr(std::min(text.find_first_not_of(' '), text.size())));
}

/** Evaluates a text as an expression. The result is empty when that is not possible. */
std::string evaluated(std::string_view text, Names& names) {
    const Expression expression(first(clip(text), longest), names);
    return expression.error().empty() ? expression.value(names).asText() : "";
}

bool assignable(std::string_view name) {
    if (name == "V01" || name == "REF" || name == "T10") return true;
    return name.size() == 3 && name.starts_with("T0") && name[2] >= '1' && name[2] <= '9';
}

}  // namespace

Assignment GETTOKENS(std::string_view line) {
    const std::string_view text = trimmed(first(line, longest));
    const std::size_t end = std::min(text.find_first_of(" ="), text.size());
    // Blanks before the sign go here: "T01   = COSTO*2" becomes "T01= COSTO*2", so the sign of a
    // valid assignment stands at index 3.
    const std::string joined = std::string(text.substr(0, end)) + std::string(trimmed(text.substr(end)));
    if (joined.size() < 4 || joined[3] != '=' || !assignable(joined.substr(0, 3))) return {"", joined};
    return {joined.substr(0, 3), std::string(trimmed(joined.substr(4)))};
}

std::string SI(std::string_view condition, std::string_view yes, std::string_view no, Names& names) {
    const std::string holds = evaluated(condition, names);
    if (holds.empty()) {
        ui::message("Ha ocurrido un error en función SI. Expresión ilegal", ui::Icon::error, "Mensaje de Error");
        return "";
    }
    // Exactly 1 chooses yes; a condition worth 2 chooses no.
    const std::string_view value = clip(Number::of(holds) == 1 ? yes : no);
    if (!value.starts_with('[')) return evaluated(value, names);
    return value.size() < 2 ? "" : std::string(value.substr(1, value.size() - 2));
}

std::string MENSAJE(std::string_view expression, Names& names) {
    ui::message("Valor de " + std::string(clip(expression)) + " : " + evaluated(expression, names), ui::Icon::warning,
                "Mensaje para depurar Fórmula");
    return "1";
}

std::string FCRIPT(std::string_view text, int key) {
    constexpr std::uint32_t seed = 0x5A17C3E9;
    const int index = key > 64 ? 32 : std::max(key, 1);
    const std::uint32_t word = seed * static_cast<std::uint32_t>(65 - index);
    std::string out(clip(text).substr(0, 256));
    // Padding to groups of four also puts back up to three blanks that clip took off a scrambled
    // text, so the second pass meets the same bytes in the same places.
    out.resize((out.size() + 3) / 4 * 4, ' ');
    for (std::size_t i = 0; i < out.size(); ++i)
        out[i] = static_cast<char>(static_cast<std::uint8_t>(out[i]) ^ (word >> i % 4 * 8 & 0xFF));
    out.resize(std::min(out.find('\0'), out.size()));
    return std::string(clip(out));
}

}  // namespace qv
