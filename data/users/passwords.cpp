/*
 * Decides whether a typed password or secret answer is right, when a password has run out, and in
 * what form both are stored. A record may still hold plain text or already a hash: the checks take
 * the plain field if it is filled and the hash otherwise. Setting a password or answer, and
 * hidePlainTexts, move records to the hash. The first user's starting password is the exception
 * and remains plain.
 */
#include "data/users/passwords.h"

#include <sodium.h>
#include <algorithm>
#include <stdexcept>

#include "data/company/station_file.h"
#include "runtime/error.h"
#include "runtime/values/date.h"

namespace shop {

namespace {

/** The first user's code, password, question and answer, which every installation shares: they protect nothing. */
constexpr const char* wellKnown = "KOVA";

bool hasSharedQuestion(const SecUsuML& sec) { return sec.accpre == wellKnown && sec.accres == wellKnown; }

std::string_view trim(std::string_view text) {
    // For a text of blanks only, find_first_not_of answers npos; the minimum then removes the
    // whole text and no more.
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    return qv::clip(text);
}

void startSodium() {
    if (sodium_init() < 0) throw qv::Error("Las claves no se pueden comprobar en este equipo.");
}

// Each call draws a new salt, so two hashes of one password differ. Compare them through
// hashMatches, not with each other.
std::string hashOf(std::string_view secret) {
    startSodium();
    char hash[crypto_pwhash_STRBYTES];
    if (crypto_pwhash_str(hash, secret.data(), secret.size(), crypto_pwhash_OPSLIMIT_INTERACTIVE,
                          crypto_pwhash_MEMLIMIT_INTERACTIVE))
        throw qv::Error("No hay memoria suficiente para guardar la clave.");
    return hash;
}

bool hashMatches(const std::string& hash, std::string_view secret) {
    startSodium();
    return !hash.empty() && crypto_pwhash_str_verify(hash.c_str(), secret.data(), secret.size()) == 0;
}

/** Stores a password as a hash. The first user's starting password is no secret and stays as it is. */
void keepPassword(SecUsuML& sec, const std::string& password) {
    // hasFirstPassword reads `clave`, so the plain text must be in place before the question is
    // asked. Afterwards just one of the two fields is filled, unless the password is empty.
    sec.clave = password;
    sec.clavehash.clear();
    if (hasFirstPassword(sec)) return;
    sec.clavehash = hashOf(password);
    sec.clave.clear();
}

void forgetQuestion(SecUsuML& sec) {
    sec.accpre.clear();
    sec.accres.clear();
    sec.accreshash.clear();
}

}  // namespace

// Makes " abc " and "ABC" the same password. Hashes are made from this form, so changing it would
// invalidate those already stored.
std::string passwordText(std::string_view typed) { return qv::upper(trim(typed)); }

bool hasPassword(const SecUsuML& sec) { return !sec.clave.empty() || !sec.clavehash.empty(); }

bool passwordIs(const SecUsuML& sec, std::string_view typed) {
    const std::string password = passwordText(typed);
    if (password.empty()) return false;
    return sec.clave.empty() ? hashMatches(sec.clavehash, password) : passwordText(sec.clave.str()) == password;
}

void setPassword(SecUsuML& sec, std::string_view password) {
    keepPassword(sec, passwordText(password));
    sec.claveanterior.clear();
    sec.contadorvence = 0;
    sec.fecclave = sec.vence ? qv::Date::today() : qv::Date();
}

bool hasQuestion(const SecUsuML& sec) {
    if (sec.accpre.empty()) return false;
    return sec.accres.empty() ? !sec.accreshash.empty() : !hasSharedQuestion(sec);
}

bool answerIs(const SecUsuML& sec, std::string_view typed) {
    // Unlike a password, an answer keeps its capitals: only the blanks around it are ignored.
    const std::string answer(trim(typed));
    if (answer.empty() || !hasQuestion(sec)) return false;
    return sec.accres.empty() ? hashMatches(sec.accreshash, answer) : trim(sec.accres.str()) == answer;
}

void setAnswer(SecUsuML& sec, std::string_view answer) {
    sec.accres.clear();
    sec.accreshash = hashOf(trim(answer));
}

void forgetSharedQuestion(SecUsuML& sec) {
    if (hasSharedQuestion(sec)) forgetQuestion(sec);
}

bool hidePlainTexts(SecUsuML& sec) {
    const bool plain = !sec.clave.empty() || !sec.claveanterior.empty() || !sec.accres.empty();
    if (!sec.clave.empty()) keepPassword(sec, passwordText(sec.clave.str()));
    // Must be asked before `accres` is emptied, since a plain answer is part of what makes a
    // question usable.
    if (!hasQuestion(sec))
        forgetQuestion(sec);
    else if (!sec.accres.empty())
        sec.accreshash = hashOf(trim(sec.accres.str()));
    sec.claveanterior.clear();
    sec.accres.clear();
    return plain;
}

bool hasFirstPassword(const SecUsuML& sec) {
    const FirstUser first = firstUser();
    return passwordText(first.code) == passwordText(sec.coduser.str()) && !sec.clave.empty() &&
           passwordText(first.password) == passwordText(sec.clave.str());
}

Expiry expiryOf(const SecUsuML& sec) {
    constexpr int postponements = 5;
    if (!sec.vence) return Expiry::valid;
    // Stands before the date: after five postponements the password must be changed.
    if (sec.contadorvence >= postponements) return Expiry::mustChange;
    const int days = std::max<int>(1, sec.diasvence);  // a password is good at least on the day it was made
    // With 30 days, a password made on day 100 is valid through day 129 and expired from day 130.
    return qv::Date::today().day < sec.fecclave.day + days ? Expiry::valid : Expiry::expired;
}

FirstUser firstUser() {
    return {stationSetting("PrimerUsuario", wellKnown), stationSetting("PrimeraClave", wellKnown)};
}

bool mayTellPassword(const SecUsuML& sec) {
    return sec.clavehash == neverSignedIn && stationSetting("PrimeraClave").empty() && hasFirstPassword(sec);
}

}  // namespace shop
