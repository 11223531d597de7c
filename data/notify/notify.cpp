/*
 * Passes notifications to a background queue and runs the service's other operations while the
 * user waits. notify and notifyAbove build a message from the event's wording and queue it,
 * whereas the functions in notifications ask the service directly and return its status. Both ways
 * depend on the token in dct, which openNotifications or initSession prepares. registerApp must
 * come first, since a session needs the installation number it stores in the record.
 */
#include "data/notify/notify.h"

#include "data/company/session.h"
#include "data/notify/events.h"
#include "data/notify/service.h"
#include "data/notify/waiting.h"
#include "data/tables/secusudnotify.h"
#include "runtime/store/records.h"
#include "runtime/values/picture.h"

namespace shop {

namespace {

constexpr const char* media = "1|2|3";
constexpr const char* application = "12";  // this suite, among those that use the service

NotifyServer serverOf(const ParameML& par) { return {par.hostnotify.str(), par.puertonotify, par.idveltovigral}; }

// A token of "0" counts as well, so notifications are already queued while the session is still
// being opened.
bool inUse() { return dct->activarveltovigral && !dct->tokenveltovigral.empty(); }

// The values are a copy, so the three added here do not reach the caller's list, which notifyAbove
// uses again for the next user.
qv::JsonObject messageOf(Event event, EventValues values) {
    const EventText& text = textOf(event);
    values.insert(values.end(), {{"user", glo->coduser},
                                 {"date", qv::show(qv::Date::today(), "d06")},
                                 {"time", qv::show(qv::Time::now(), "t03")}});
    return qv::JsonObject()
        .add("event", text.number)
        .add("media", media)
        .add("title", filled(text.title, values))
        .add("text", filled(text.text, values));
}

int ask(const NotifyServer& server, const char* operation, const qv::JsonObject& request, qv::Json& answer) {
    return whileWaiting("", [&] { return server.ask(operation, request, answer); });
}

// Takes server and token from dct rather than from a parameter record, so a session has to be
// prepared before.
int ask(const char* operation, qv::JsonObject request, qv::Json& answer) {
    request.add("token", dct->tokenveltovigral.str());
    return ask({dct->hostnotify.str(), dct->puertonotify}, operation, request, answer);
}

/** An answer that reports success but lacks what was asked for counts as nonsense. */
int statusOf(bool whole) { return whole ? 0 : NotifyServer::nonsense; }

}  // namespace

void notify(Event event, const EventValues& values) {
    if (inUse()) NotifyQueue::get().add("sendNotifyToSubscribers", messageOf(event, values));
}

void notifyAbove(Event event, const qv::Number& amount, const EventValues& values) {
    if (!inUse()) return;
    const EventText& text = textOf(event);
    SecUsuDNotify secd;
    secd.tipomodulo = text.module;
    secd.nrosuscripcion = text.number;
    // With module and number, this is the third of the key fields by which the loop selects
    // subscriptions.
    secd.por_mas_menos = 1;
    for (bool more = qv::first(secd, SecUsuDNotify::keysecd02, 3); more;
         more = qv::next(secd, SecUsuDNotify::keysecd02, 3)) {
        SecUsuNotify secn;
        secn.coduser = secd.coduser;
        // The amount must be greater than the maximum: with 500 as maximum, 500 is passed over and
        // 500.01 is sent. Users without a registration number are left out, because the service
        // addresses them by it.
        if (!(amount > qv::Number(secd.montoavalidar)) || !qv::get(secn) || !secn.nroregistro) continue;
        // A fresh copy for each user, as each has a maximum of his own.
        EventValues all = values;
        all.emplace_back("amount", amount.plain());
        all.emplace_back("maximum", qv::Number(secd.montoavalidar).plain());
        NotifyQueue::get().add("sendNotifyToUser", messageOf(event, all).add("user", secn.nroregistro));
    }
}

void openNotifications(const ParameML& par) {
    if (!par.activarveltovigral || !par.idveltovigral) return;
    dct->tokenveltovigral = "0";  // until the service has given one
    NotifyQueue::get().open(serverOf(par));
}

std::string notificationTrouble() {
    // The queue gets its token in the background; this call carries it over to dct, where it
    // replaces the "0" from openNotifications.
    if (const std::string token = NotifyQueue::get().token(); !token.empty()) dct->tokenveltovigral = token;
    return NotifyQueue::get().trouble();
}

void closeNotifications() { NotifyQueue::get().close(); }

namespace notifications {

int registerApp(ParameML& par) {
    qv::Json answer;
    // Cleared first, so that after a failure the record holds no old number and openNotifications
    // does nothing with it.
    par.idveltovigral = 0;
    const int status = ask(serverOf(par), "registerApp",
                           qv::JsonObject()
                               .add("taxId", par.numfiscal.str())
                               .add("taxId2", par.numfiscal2.str())
                               .add("company", par.nombre.str())
                               .add("application", application)
                               .add("account", par.usuario_sms_emp.str())
                               .add("password", par.clave_sms_emp.str()),
                           answer);
    if (status) return status;
    par.idveltovigral = answer["installation"].asNumber();
    // A status of 0 without a positive number becomes nonsense, so callers can rely on 0 meaning
    // that the number is there.
    return statusOf(par.idveltovigral > 0);
}

int initSession(const ParameML& par) {
    qv::Json answer;
    const int status =
        ask(serverOf(par), "initSession", qv::JsonObject().add("installation", par.idveltovigral), answer);
    const std::string token = status ? "" : answer["token"].asText();
    // Failure also leaves "0" rather than an empty token, but the queue is opened only with a real
    // one.
    dct->tokenveltovigral = token.empty() ? "0" : token;
    if (!token.empty()) NotifyQueue::get().open(serverOf(par));
    return status ? status : statusOf(!token.empty());
}

int addUser(SecUsuNotify& secn, const std::string& profile) {
    qv::Json answer;
    const int status = ask("addUser",
                           qv::JsonObject()
                               .add("code", secn.coduser.str())
                               .add("password", secn.clave.str())
                               .add("mail", secn.correousu.str())
                               .add("phone", secn.telefonousu.str())
                               .add("profile", profile),
                           answer);
    if (status) return status;
    // Reached only when the service reports success; after a failure the record keeps its former
    // number.
    secn.nroregistro = answer["user"].asNumber();
    return statusOf(secn.nroregistro > 0);
}

int changeProfileUser(const SecUsuNotify& secn, const std::string& profile) {
    qv::Json answer;
    return ask("changeProfileUser", qv::JsonObject().add("user", secn.nroregistro).add("profile", profile), answer);
}

int delUser(const SecUsuNotify& secn) {
    qv::Json answer;
    return ask("delUser", qv::JsonObject().add("user", secn.nroregistro), answer);
}

std::string profileOf(const SecUsuNotify& secn) {
    std::string profile;
    SecUsuDNotify secd;
    secd.coduser = secn.coduser;
    for (bool more = qv::first(secd, SecUsuDNotify::keysecd01, 1); more;
         more = qv::next(secd, SecUsuDNotify::keysecd01, 1))
        profile += (profile.empty() ? "" : "|") + std::to_string(secd.nrosuscripcion);
    return profile;
}

}  // namespace notifications

}  // namespace shop
