#include "data/documents/header.h"

#include <cstdio>

#include "data/company/period.h"

namespace shop {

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
    std::snprintf(text, sizeof text, "%06d", number);
    return text;
}

qv::Verdict checkIssueDate(qv::Date date, const std::string& what) {
    const Period period = openPeriod();
    if (period.contains(date)) return {};
    return "Fecha de emisión o expedición " + what + " no está dentro del periodo.|El periodo actual es " +
           period.text() + periodAdvice();
}

}  // namespace shop
