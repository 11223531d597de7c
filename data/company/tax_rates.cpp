/*
 * Rates A, B and C are kept as text in the station's file and become numbers only when they are
 * read. vatRates fills an empty IVAA from the company's record and saves it, so usualVatRate,
 * which calls it, can write the file too. checkVatRates judges the texts themselves and changes
 * nothing.
 */
#include "data/company/tax_rates.h"

#include <algorithm>

#include "data/company/session.h"
#include "data/company/station_file.h"
#include "data/tables/parameml.h"
#include "runtime/host/files.h"
#include "runtime/store/records.h"

namespace shop {

std::array<qv::Number, 3> vatRates(host::Ini station) {
    // The rate is set in this copy before the save, so the return below finds it there whether or
    // not the file could be written.
    if (station.get("Sistemas", "IVAA").empty()) {
        ParameML par;
        par.control = 1;
        if (qv::get(par) && par.imppor) {
            station.set("Sistemas", "IVAA", par.imppor.text());
            station.saveOrLog();
        }
    }
    const auto rate = [&](const char* key) { return qv::Number::of(station.get("Sistemas", key)); };
    return {rate("IVAA"), rate("IVAB"), rate("IVAC")};
}

qv::Number usualVatRate() {
    const std::array<qv::Number, 3> rates = vatRates();
    const qv::Number usual = glo->imppor;
    // With rates 7, 10 and 15 a default of 10 stays, while 12 becomes 7.
    return !usual || std::ranges::find(rates, usual) != rates.end() ? usual : rates[0];
}

qv::Verdict checkVatRates(const host::Ini& station) {
    for (const std::string key : {"IVAA", "IVAB", "IVAC"}) {
        const std::string text = station.get("Sistemas", key);
        // A missing rate passes; "-7" is a number but fails on its sign.
        if (qv::Number rate; text.empty() || (qv::Number::read(text, rate) && rate >= 0)) continue;
        return "La tasa de impuesto " + key + "=" + text + " no es válida en el archivo|" +
               host::fromPath(stationFilePath()) +
               "|Escríbala solo con cifras y punto decimal, como 7.00. Hasta entonces no se puede vender.";
    }
    return {};
}

}  // namespace shop
