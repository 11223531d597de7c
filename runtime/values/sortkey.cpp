/*
 * Turns texts into byte strings whose plain comparison gives the Spanish database order. One
 * table, built from the lists below, holds up to three letter weights and an accent mark for a
 * character. sortKey writes the letters first and the marks behind a separator, so accents decide
 * only between texts with the same letters. compareTexts walks ASCII with the same table and
 * builds keys from the first place that needs them. plainLetter reads the table backwards, from
 * weight to letter.
 */
#include "runtime/values/sortkey.h"

#include <algorithm>
#include <array>

#include "runtime/values/text.h"

namespace qv {
namespace {

// The order of utf8mb4_uca1400_spanish_as_ci, for what is written in our part of the world. Capitals count as small.
constexpr std::u32string_view order =
    U"\t\n\v\f\r _-‐‒–—―,;:!¡?¿.·'‘’‚‛‹›\"“”„‟«»()[]{}§¶@*/\\&#%‰†‡•′`´^¯¨¸°©®+±÷×<=>¬|¦~−⁄¤¢$£¥₡₦€₱₲"
    U"0123456789abcdefghiıjklmnñŋopqĸrstŧuvwxyzþµ";

constexpr std::u32string_view equals[] = {U"\u00A0 ", U"\u202F ", U"\u2011‐", U"¹1", U"²2", U"³3", U"ªa", U"ºo"};

/** Letters that differ by an accent only, each followed by its plain one. The accents are in their order. */
constexpr std::u32string_view accents[] = {
    U"áaéeíióoúuýyćcĺlńnŕrśsźz",
    U"àaèeìiòoùu",
    U"ăaĕeğgĭiŏoŭu",
    U"âaêeîiôoûuĉcĝgĥhĵjŝsŵwŷy",
    U"čcďděeľlňnřršsťtžz",
    U"åaůu",
    U"äaëeïiöoüuÿy",
    U"őoűu",
    U"ãaõoĩiũu",
    U"ċcėeġgİiżz",
    U"øo",
    U"çcģgķkļlņnŗrşsţt",
    U"ąaęeįiųu",
    U"āaēeīiōoūu",
    U"đdħhłl",
    U"ðdŀl",
    U"ſs",
};

/** Signs that are ordered as several letters; after the first one a "~" marks those that differ from the letters. */
constexpr std::u32string_view several[] = {U"¼1⁄4", U"½1⁄2", U"¾3⁄4", U"ßs~s", U"æa~e", U"œo~e",
                                           U"ĳij",  U"…...", U"″′′",  U"№no",  U"™tm"};

// Letter weights start at 2, so the separator sorts below them and "áb" stays before "aba". The
// unknown mark has to stay above the weight of the last letter in the order.
constexpr unsigned char separator = 1, plain = 2, joined = 18, unknown = 0xFE;
// The highest character in the lists is the minus sign U+2212, so the table ends right after it.
// Listing a later one needs a larger table.
constexpr char32_t latin = 0x180, known = 0x2213;

struct Weight {
    unsigned char first = 0, accent = 0, second = 0, third = 0;
};

struct Weights : std::array<Weight, known> {
    Weights() : array{} {
        // The loops must keep their sequence, because the later ones copy weights that the earlier
        // ones have set.
        for (std::size_t i = 0; i < order.size(); ++i) (*this)[order[i]].first = static_cast<unsigned char>(i + plain);
        for (const auto pair : equals) (*this)[pair[0]] = (*this)[pair[1]];
        unsigned char accent = plain;
        for (const auto letters : accents) {
            // The row gives the mark: á gets 3 from the first row, ä gets 9 from the seventh.
            ++accent;
            for (std::size_t i = 0; i < letters.size(); i += 2)
                (*this)[letters[i]] = {(*this)[letters[i + 1]].first, accent, 0, 0};
        }
        for (const auto sign : several) {
            const bool differs = sign[2] == U'~';
            const auto rest = sign.substr(differs ? 3 : 2);
            (*this)[sign[0]] = {(*this)[sign[1]].first, differs ? joined : static_cast<unsigned char>(0),
                                (*this)[rest[0]].first,
                                rest.size() > 1 ? (*this)[rest[1]].first : static_cast<unsigned char>(0)};
        }
        for (char32_t c = 0; c < latin; ++c)
            if (lower(c) != c) (*this)[c] = (*this)[lower(c)];
    }
};

// Filled while the program starts, so initialisers of globals in other files may still find it all
// zero.
const Weights weights;

}  // namespace

std::string sortKey(std::string_view utf8) {
    std::string letters, marks;
    std::size_t lettersEnd = 0, marksEnd = 0;  // without trailing blanks and unaccented letters
    const unsigned char blank = weights[' '].first;
    const auto letter = [&](unsigned char weight) {
        if (!weight) return;
        letters += static_cast<char>(weight);
        marks += static_cast<char>(plain);
        if (weight != blank) lettersEnd = letters.size();
    };
    while (!utf8.empty()) {
        const char32_t c = takeCharacter(utf8);
        const Weight weight = c < known ? weights[c] : Weight();
        // A character below latin without a weight falls through and leaves nothing in the key.
        // Higher ones are written with their code, high byte first, and so sort by number after
        // the listed ones.
        if (!weight.first && c >= latin) {
            letters += {static_cast<char>(unknown), static_cast<char>(c >> 16), static_cast<char>(c >> 8),
                        static_cast<char>(c)};
            marks += static_cast<char>(plain);
            lettersEnd = letters.size();
            continue;
        }
        letter(weight.first);
        // The accent follows the plain mark of its letter: coté gives 2 2 2 2 3 and côte 2 2 3, so
        // coté comes first.
        if (weight.accent) {
            marks += static_cast<char>(weight.accent);
            marksEnd = marks.size();
        }
        letter(weight.second);
        letter(weight.third);
    }
    letters.resize(lettersEnd);
    if (marksEnd) {
        letters += static_cast<char>(separator);
        letters.append(marks, 0, marksEnd);
    }
    return letters;
}

char32_t plainLetter(char32_t letter) {
    const Weight weight = letter < known ? weights[letter] : Weight();
    // A sign worth several letters has no single plain one: ß stays ß, while É becomes e.
    return weight.first && !weight.second ? order[weight.first - plain] : lower(letter);
}

std::string withoutAccents(std::string_view utf8) {
    std::string result;
    while (!utf8.empty()) {
        const std::string_view rest = utf8;
        const char32_t letter = plainLetter(takeCharacter(utf8));
        if (letter < 0x80)
            result += static_cast<char>(letter);
        else
            result += rest.substr(0, rest.size() - utf8.size());
    }
    return result;
}

int compareTexts(std::string_view a, std::string_view b) {
    a = clip(a);
    b = clip(b);
    const std::size_t shared = std::min(a.size(), b.size());
    std::size_t i = 0;
    for (; i < shared; ++i) {
        if (a[i] == b[i]) continue;
        const auto x = static_cast<unsigned char>(a[i]), y = static_cast<unsigned char>(b[i]);
        const int left = x < 0x80 ? weights[x].first : 0, right = y < 0x80 ? weights[y].first : 0;
        if (!left || !right) {  // beyond plain letters: by the keys of what is left
            while (i > 0 && (static_cast<unsigned char>(a[i]) & 0xC0) == 0x80) --i;
            // The texts may differ in the middle of a character, as á and é do in their second
            // byte, hence the step back to its first. What lies before has equal weights and
            // accents on both sides and cannot change the result.
            return sortKey(a.substr(i)).compare(sortKey(b.substr(i)));
        }
        if (left != right) return left - right;
    }
    return static_cast<int>(a.size() > shared) - static_cast<int>(b.size() > shared);
}

}  // namespace qv
