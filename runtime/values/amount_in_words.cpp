#include "runtime/values/amount_in_words.h"

#include <array>

namespace qv {
namespace {

constexpr const char* units[] = {"",        "Un",     "Dos",       "Tres",       "Cuatro",    "Cinco",     "Seis",
                                 "Siete",   "Ocho",   "Nueve",     "Diez",       "Once",      "Doce",      "Trece",
                                 "Catorce", "Quince", "Dieciseis", "Diecisiete", "Dieciocho", "Diecinueve"};
constexpr const char* tens[] = {"",          "",        "Veinte",  "Treinta", "Cuarenta",
                                "Cincuenta", "Sesenta", "Setenta", "Ochenta", "Noventa"};
constexpr const char* hundreds[] = {"",           "Ciento",      "Doscientos",  "Trescientos", "Cuatrocientos",
                                    "Quinientos", "Seiscientos", "Setecientos", "Ochocientos", "Novecientos"};

struct Scale {
    const char *one, *many;
};
constexpr Scale scales[] = {{"", ""}, {"Millon", "Millones"}, {"Billon", "Billones"}, {"Trillon", "Trillones"}};

void add(std::string& text, const std::string& word) {
    if (!text.empty() && !word.empty()) text += ' ';
    text += word;
}

/** Adds the words for a number up to 999. */
void addGroup(std::string& text, int number) {
    const int rest = number % 100;
    add(text, number == 100 ? "Cien" : hundreds[number / 100]);
    if (rest < 20) return add(text, units[rest]);
    add(text, tens[rest / 10]);
    if (rest % 10) add(text, std::string("y ") + units[rest % 10]);
}

}  // namespace

std::string amountInWords(const Number& amount) {
    const Wide cents = abs(amount).rounded(2).units;
    if (!cents) return {};
    std::string text;
    Wide divisor = 1;
    for (std::size_t i = 1; i < std::size(scales); ++i) divisor *= 1'000'000;
    Wide rest = cents / 100;
    for (std::size_t i = std::size(scales); i-- > 0; divisor /= 1'000'000) {
        const int part = static_cast<int>(rest / divisor % 1'000'000);
        if (part >= 1000) {
            addGroup(text, part / 1000);
            add(text, "Mil");
        }
        addGroup(text, part % 1000);
        if (part) add(text, part == 1 ? scales[i].one : scales[i].many);
        if (!i && part % 10 == 1 && part % 100 != 11) text += 'o';  // only the last word is "Uno"
    }
    add(text, text.empty() ? "" : "con");
    const int last = static_cast<int>(cents % 100);
    add(text, std::string(last < 10 ? "0" : "") + std::to_string(last) + "/100");
    return text;
}

}  // namespace qv
