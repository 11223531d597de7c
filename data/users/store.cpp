/*
 * Checks, finds, stores and copies users, and keeps the rows by which the payroll and accounting
 * programs know them in step. storeUser looks for a reason against the change and writes in the
 * same transaction, so a refusal leaves nothing behind. copyUser goes through storeUser too, while
 * notePassword only brings secrets and outside rows up to date after a right password.
 */
#include "data/users/store.h"

#include "data/company/session.h"
#include "data/tables/cajah.h"
#include "data/tables/vwnomsec.h"
#include "data/tables/zqconusu.h"
#include "data/users/passwords.h"
#include "runtime/store/rows.h"

namespace shop {

namespace {

constexpr std::size_t leastLetters = 4, payrollLetters = 8;

bool payrollHere() { return !glo->rutadatosnomina.empty(); }
bool accountingHere() { return !dct->rutadatoscontab.empty(); }

std::string payrollCode(const SecUsuML& sec) {
    // "cajera_norte" becomes "CAJERA_N". Whoever reads or writes a payroll row must go through
    // this, or he looks for a different key.
    return std::string(qv::first(qv::upper(qv::clip(sec.coduser.str())), payrollLetters));
}

/** Whether another user's code begins like this one, so that the payroll program cannot tell them apart. */
bool sharesPayrollCode(const SecUsuML& sec) {
    // A shorter code is not cut, so no other code can become the same. "VENDEDOR1" and
    // "VENDEDOR2", though, both give "VENDEDOR".
    if (!payrollHere() || qv::length(qv::clip(sec.coduser.str())) < payrollLetters) return false;
    SecUsuML other;
    other.coduser = payrollCode(sec);
    // The walk starts at the cut code and ends at the first row that is cut differently. It relies
    // on the key keeping such codes side by side.
    for (bool more = qv::first(other, SecUsuML::keysec01); more && payrollCode(other) == payrollCode(sec);
         more = qv::next(other, SecUsuML::keysec01))
        if (other.rid != sec.rid) return true;
    return false;
}

/**
 * Whether another user can sign in and maintain users. His row is locked, so two cannot take the right from each
 * other.
 */
bool anotherKeepsUsers(const SecUsuML& sec) {
    const auto keeps = [&](const SecUsuML& other) {
        return other.rid != sec.rid && other.acceusu && hasPassword(other);
    };
    qv::Connection& connection = qv::connectionOf(sec.table());
    SecUsuML other;
    for (bool more = qv::first(other, SecUsuML::keysec01); more; more = qv::next(other, SecUsuML::keysec01))
        if (keeps(other) && qv::rows::read(connection, other, other.rid, true) && keeps(other)) return true;
    return false;
}

template <class Row>
void writeRow(Row& row, bool stored) {
    if (stored)
        qv::update(row);
    else
        qv::insert(row);
}

void writePayroll(const SecUsuML& sec, std::string_view password) {
    VwNomSec sec1;
    sec1.coduser = payrollCode(sec);
    const bool stored = qv::get(sec1);
    if (!stored && password.empty()) return;  // a row without password would let anybody in
    if (!stored) {
        sec1.prime();
        // The key is set again so that the new row has it, whatever prime() puts into the fields.
        sec1.coduser = payrollCode(sec);
    }
    sec1.descrip = qv::upper(sec.descrip.str());
    if (!password.empty()) sec1.clave = passwordText(password);
    sec1.acceusu = sec.acceusu;
    writeRow(sec1, stored);
}

void writeAccounting(const SecUsuML& sec, std::string_view password) {
    ZQCONUSU pwd;
    pwd.codusu = qv::upper(sec.coduser.str());
    const bool stored = qv::get(pwd);
    if (!stored && password.empty()) return;
    if (!stored) {
        pwd.prime();
        pwd.codusu = qv::upper(sec.coduser.str());
        // Only a new row gets its level here: 9 for a user who maintains users, 8 for the others.
        // An existing row keeps the one it has.
        pwd.nivelusu = sec.acceusu ? 9 : 8;
    }
    pwd.nomusu = qv::upper(sec.descrip.str());
    if (!password.empty()) pwd.claveusu = passwordText(password);
    writeRow(pwd, stored);
}

void writeOutsideRows(const SecUsuML& sec, std::string_view password) {
    // Two users with the same cut code would overwrite one payroll row in turn, so it is left
    // alone. Accounting has the whole code and needs no such test.
    if (payrollHere() && !sharesPayrollCode(sec)) writePayroll(sec, password);
    if (accountingHere()) writeAccounting(sec, password);
}

/** Removes a deleted user's logins for the outside programs. */
void removeOutsideRows(const SecUsuML& sec) {
    VwNomSec sec1;
    sec1.coduser = payrollCode(sec);
    if (qv::get(sec1)) qv::remove(sec1);
    ZQCONUSU pwd;
    pwd.codusu = qv::upper(sec.coduser.str());
    if (qv::get(pwd)) qv::remove(pwd);
}

void fillEmptyFields(SecUsuML& sec) {
    if (sec.publicopriv.empty()) sec.publicopriv = "Basico";
    if (!sec.tipodecita) sec.tipodecita = 1;
    if (!sec.zommrptdefault) sec.zommrptdefault = 75;
}

/** Whether this change takes away the user's right to maintain users. */
bool givesUpUsers(ui::Request request, const SecUsuML& sec) {
    SecUsuML stored;
    stored.rid = sec.rid;
    // A new user has nothing to give up. For the others the stored row decides, since the record
    // in hand may already have the box taken away.
    return request != ui::Request::Insert && qv::reread(stored) && stored.acceusu &&
           (request == ui::Request::Delete || !sec.acceusu);
}

std::string reasonAgainst(ui::Request request, const SecUsuML& sec) {
    if (request == ui::Request::Insert && sharesPayrollCode(sec))
        return "Otro usuario tiene los mismos primeros 8 caracteres, y la nómina no podría distinguirlos.";
    // The search for another user locks rows, so it runs only when the right is really being lost.
    if (givesUpUsers(request, sec) && !anotherKeepsUsers(sec))
        return "Nadie más puede mantener los usuarios: este acceso no se puede retirar.";
    return {};
}

}  // namespace

qv::Verdict checkUserCode(std::string_view code) {
    const std::size_t letters = qv::length(qv::clip(code));
    if (!letters) return "No ha indicado el Usuario";
    return letters < leastLetters ? "El usuario debe contener mínimo (4) caracteres." : "";
}

qv::Verdict checkNewPassword(std::string_view password) {
    // Counts what is left of the password after its outer blanks are dropped: " abc " has three
    // letters and is refused.
    return qv::length(passwordText(password)) < leastLetters ? "La clave debe contener mínimo (4) caracteres." : "";
}

bool findUser(std::string_view code, SecUsuML& sec) {
    // The record is emptied even when nobody is found, so the caller must not count on its old
    // contents.
    sec.clear();
    sec.coduser = code;
    return !sec.coduser.empty() && qv::get(sec);
}

qv::Verdict storeUser(ui::Request request, SecUsuML& sec, std::string_view password) {
    std::string reason;
    qv::inTransaction([&] {
        // Checked inside the transaction, so that the lock on the other user's row lasts until
        // this change is written.
        reason = reasonAgainst(request, sec);
        if (!reason.empty()) return;
        if (request == ui::Request::Delete) {
            removeOutsideRows(sec);
            qv::remove(sec);
        } else {
            fillEmptyFields(sec);
            writeRow(sec, request != ui::Request::Insert);
            writeOutsideRows(sec, password);
        }
    });
    return reason;
}

void notePassword(SecUsuML& sec, std::string_view password) {
    try {
        if (hidePlainTexts(sec)) qv::update(sec);
        if (payrollHere() || accountingHere()) qv::inTransaction([&] { writeOutsideRows(sec, password); });
    } catch (const qv::DbError& error) {
        if (error.kind == qv::Fail::lost) throw;  // anything else can wait for the next sign-in
    }
}

qv::Verdict copyUser(const SecUsuML& from, std::string_view code) {
    SecUsuML copy;
    if (const qv::Verdict verdict = checkUserCode(code); verdict.refused()) return verdict;
    if (findUser(code, copy)) return "El usuario " + copy.coduser.str() + " ya existe.";
    qv::copyFields(from, copy);
    // The fields of his own are set after the copying, which would overwrite them.
    copy.coduser = code;
    copy.descrip = "Copia de " + from.descrip.str();
    copy.accnomulk = false;
    // These stay with the original user. With CLAVE copied, his plain password would open the copy
    // too.
    for (const char* own :
         {"CLAVE", "CLAVEHASH", "CLAVEANTERIOR", "ACCPRE", "ACCRES", "ACCRESHASH", "USUARIO_SMS", "CLAVE_SMS"})
        copy.field(own).write("");
    qv::Verdict verdict;
    // Encloses the transaction of storeUser, so that user and register are stored together. A
    // register that already has this code is kept.
    qv::inTransaction([&] {
        verdict = storeUser(ui::Request::Insert, copy);
        if (verdict.refused()) return;
        CajaH cah;
        cah.codcaja = copy.coduser;
        if (copy.actualizacaja && !qv::get(cah)) qv::insert(cah);
    });
    return verdict;
}

}  // namespace shop
