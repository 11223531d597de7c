#include "data/company/tax_rates.h"

#include "data/tables/parameml.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/store/records.h"

namespace shop {

std::array<qv::Number, 3> vatRates() {
    host::Ini station(host::programFolder() / "Quorvis.ini");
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

}  // namespace shop
