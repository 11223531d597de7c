/*
 * Prepares the session once a database is open and supplies the texts of the top bar and the
 * status line. prepareShop fills gaps in the station's settings from company and menu data, which
 * is why the first rows are made before that step. The results are kept in the shared session
 * objects `glo` and `dct`, which showTopBar reads.
 */
#include "data/programs/start.h"

#include <algorithm>

#include "data/company/company.h"
#include "data/company/first_rows.h"
#include "data/company/processing_date.h"
#include "data/company/station.h"
#include "data/company/station_file.h"
#include "data/company/texts.h"
#include "data/menu/menu.h"
#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/store/records.h"
#include "runtime/values/picture.h"
#include "runtime/windows/window.h"

namespace shop {

namespace {

int reportFolders() {
    const std::vector<QfMenRpt> rows = reportMenuRows();
    // Rows with an empty nomrptcorto are the ones counted as folders.
    return static_cast<int>(std::ranges::count_if(rows, [](const QfMenRpt& rpt) { return rpt.nomrptcorto.empty(); }));
}

/** Without these a further station of the shop would sell without tax, print no invoice and have no reports. */
void completeStation() {
    host::Ini file = stationFile();
    // The tab is a default that tells a missing key from one that is there but empty; an empty one
    // is left alone.
    const auto missing = [&](const char* key) { return file.get("Sistemas", key, "\t") == "\t"; };
    const bool tax = missing("IVAA");
    // 0 also when the menu has no folders, and then nothing is written for this key.
    const int folders = missing("CanTMenu") ? reportFolders() : 0;
    const bool copies = missing("Copias");
    if (!tax && !folders && !copies) return;
    if (copies) file.set("Sistemas", "Copias", 1);
    if (tax) file.set("Sistemas", "IVAA", qv::show(qv::Value(company().imppor), "n_7.2"));
    if (folders) file.set("Sistemas", "CanTMenu", folders);
    // Loaded again so that the session takes over what was just written.
    if (file.save()) return loadStation();
    // If the file can't be written, the copies can at least be set for this session. When nothing
    // else was missing, the user is not bothered.
    if (copies) glo->copias = 1;
    if (!tax && !folders) return;
    ui::message(std::string("A esta estación le falta ") + (tax ? "la tasa de impuesto" : "el menú de reportes") +
                ", y no se pudo escribir Quorvis.ini en|" + host::fromPath(host::programFolder()) +
                "|Revise los permisos de la carpeta.");
}

}  // namespace

void prepareShop() {
    // completeStation needs the station loaded before it and the rows that firstRows adds, since
    // it reads the company's tax rate and the report menu.
    takeTodaysDate();
    loadStation();
    firstRows();
    completeStation();
    loadCompany();
}

void showTopBar(std::string_view company) {
    std::vector<ui::Fact> facts;
    if (!dct->estacion.empty()) facts.push_back("Estación " + dct->estacion);
    facts.push_back("Usuario " + glo->coduser);
    const bool today = dct->fechaproceso == qv::Date::today();
    facts.push_back({qv::show(dct->fechaproceso, "d06"), today ? ui::Tone::normal : ui::Tone::warning});
    ui::topBar(company, std::move(facts));
}

std::string statusClock() {
    // Read once, so weekday and day agree even when midnight passes in between.
    const qv::Date today = qv::Date::today();
    return std::string(texts::weekday(today.weekday())) + ", " + texts::day(today) + "   " +
           qv::show(qv::Time::now(), "t03");
}

}  // namespace shop
