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
            folders += rpt.nomrptcorto.empty();
        if (folders) file.set("Sistemas", "CanTMenu", folders), changed = true;
    }
    if (changed) file.save();
}

void prepareShop() {
    loadStation();
    firstRows();
    completeStation();
    loadCompany();
}

/** False: given up. */
bool openData() {
    loadStation();
    if (!credentialsKnown()) return Credentials_MySQL();
    const Opened opened = openShop(qv::Session::current(), stationData(), openingOnScreen());
    return opened || (ui::ask(opened.message + "|¿Desea revisar los datos de conexión?", false, "Mensaje de Error") &&
                      mayChangeCredentials() && Credentials_MySQL());
}

}  // namespace

bool prepareStation() {
    if (!openData()) return false;
    prepareShop();
    return true;
}

bool signIn(Portal& portal) {
    SignIn how;
    how.portal = true;
    how.database = [] {
        if (mayChangeCredentials() && Credentials_MySQL()) prepareShop();
    };
    if (outsideProgramHere()) how.password = &portal.password;
    return Login(portal.sec, how);
}
