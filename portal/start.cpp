#include "data/company/company.h"
#include "data/company/first_rows.h"
#include "data/company/station.h"
#include "data/lookups/opening.h"
#include "data/tables/open.h"
#include "data/tables/qfmenrpt.h"
#include "data/users/login.h"
#include "portal/credentials.h"
#include "portal/launch.h"
#include "portal/portal.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/session.h"
#include "runtime/store/records.h"
#include "runtime/values/picture.h"
#include "runtime/windows/window.h"

namespace {

/** Without these a further station of the shop would sell without tax and have no reports. */
void completeStation() {
    host::Ini file(host::programFolder() / "Quorvis.ini");
    const auto missing = [&](const char* key) { return file.get("Sistemas", key, "\t") == "\t"; };
    bool changed = false;
    if (missing("IVAA")) {
        file.set("Sistemas", "IVAA", qv::show(qv::Value(company().imppor), "n_7.2"));
        changed = true;
    }
    if (missing("CanTMenu")) {
        int folders = 0;
        QfMenRpt rpt;
        for (bool more = qv::first(rpt, QfMenRpt::keyrpt01); more; more = qv::next(rpt, QfMenRpt::keyrpt01))
            folders = std::max(folders, static_cast<int>(rpt.nivelmenurpt));
        if (folders) file.set("Sistemas", "CanTMenu", folders), changed = true;
    }
    if (changed) file.save();
}

}  // namespace

bool prepareStation() {
    if (!credentialsKnown()) {
        if (!Credentials_MySQL()) return false;
    } else if (const Opened opened = openShop(qv::Session::current(), stationData(), openingOnScreen()); !opened) {
        ui::message(opened.message, ui::Icon::error);
        return false;
    }
    loadStation();
    firstRows();
    completeStation();
    loadCompany();
    return true;
}

bool signIn(Portal& portal) {
    SignIn how;
    how.portal = true;
    how.database = [] { Credentials_MySQL(); };
    if (outsideProgramHere()) how.password = &portal.password;
    return Login(portal.sec, how);
}
