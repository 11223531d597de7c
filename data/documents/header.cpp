/*
 * Sets a header's dates, formats and looks up document numbers, and checks an issue date against
 * the open period. The lookup goes through `spellingsOf`, so a number typed without its zeros also
 * finds the padded one.
 */
#include "data/documents/header.h"

#include <algorithm>
#include <cstdio>

#include "data/company/period.h"
#include "runtime/store/view.h"

namespace shop {

// Date and text column are set together; writing one alone would make them disagree.
void setIssueDate(CpdocuML& header, qv::Date date) {
    header.fecemis = date;
    header.fecemiss = yyyymmdd(date);
}

void setDueDate(CpdocuML& header, qv::Date date) {
    header.fecvenc = date;
    header.fecvencs = yyyymmdd(date);
}

std::string yyyymmdd(qv::Date date) {
    if (date.empty()) return {};
    char text[16];
    std::snprintf(text, sizeof text, "%04d%02d%02d", date.year(), date.month(), date.dayOfMonth());
    return text;
}

std::string sixDigits(int number) {
    char text[16];
    // Six is the least width: 1234567 keeps its seven digits.
    std::snprintf(text, sizeof text, "%06d", number);
    return text;
}

std::vector<std::string> spellingsOf(std::string_view number) {
    constexpr std::size_t usual = 6;
    const bool digits = std::ranges::all_of(number, [](char c) { return c >= '0' && c <= '9'; });
    // `all_of` is true for an empty text, hence the test of its own. "123456" and "A21" stand just
    // for themselves.
    if (number.empty() || number.size() >= usual || !digits) return {std::string(number)};
    return {std::string(usual - number.size(), '0').append(number), std::string(number)};
}

std::vector<CpdocuML> documentsNumbered(std::uint8_t side, const std::vector<std::string>& kinds,
                                        std::string_view number) {
    std::vector<CpdocuML> found;
    for (const std::string& spelling : spellingsOf(number))
        for (const std::string& kind : kinds) {
            CpdocuML cpd;
            qv::View rows(cpd, CpdocuML::keycpd12);
            rows.only(cpd.tipreg, qv::Value(side)).only(cpd.tiptran, kind).only(cpd.numref, spelling);
            // `tipodoc` is not among the fields that narrow the view, so it is tested row by row.
            while (rows.next())
                if (!cpd.tipodoc) found.push_back(cpd);
        }
    return found;
}

qv::Verdict checkIssueDate(qv::Date date, const std::string& what) {
    const Period period = openPeriod();
    if (period.contains(date)) return {};
    return "Fecha de emisión o expedición " + what + " no está dentro del periodo.|El periodo actual es " +
           period.text() + periodAdvice();
}

}  // namespace shop
