#include "data/programs/start.h"
#include "data/company/station.h"
#include "data/database/open.h"
#include "data/database/opening_dialogs.h"
#include "data/users/login.h"
#include "data/users/passwords.h"
#include "data/users/portal_sign_in.h"
#include "data/users/store.h"
#include "portal/credentials.h"
#include "portal/launch.h"
#include "portal/portal.h"
#include "runtime/session.h"
#include "runtime/windows/window.h"

namespace shop::portal {

namespace {

/** Opens the shop's database, asking for its settings where needed. False: the user gave up. */
bool openData() {
    loadStation();
    if (!credentialsKnown()) return Credentials_MySQL();
    const Opened opened = openShop(qv::Session::current(), stationData(), openingOnScreen());
    return opened || (wantsToMend(opened.message) && Credentials_MySQL());
}

/** The hint that tells a new owner how to sign in. Once the shop is in use there is none. */
std::string firstHint() {
    const FirstUser first = firstUser();
    SecUsuML sec;
    if (!findUser(first.code, sec) || !mayTellPassword(sec)) return {};
    return "Para empezar: usuario " + first.code + ", clave " + first.password;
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
    how.hint = firstHint();
    how.database = [&how] {
        if (!mayChangeCredentials() || !Credentials_MySQL()) return false;
        prepareShop();
        how.hint = firstHint();
        return true;
    };
    portal.password.clear();
    if (outsideProgramHere()) how.password = &portal.password;
    if (!Login(portal.sec, how)) return false;
    portal.mark = markPortalSignIn();
    return true;
}

}  // namespace shop::portal
