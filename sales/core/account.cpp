#include "sales/core/account.h"

#include <algorithm>

#include "data/documents/kinds.h"
#include "runtime/store/records.h"
#include "runtime/store/rows.h"

using qv::Number;

namespace shop::sales {

namespace {

/** Lowers the customer's balance of advances and the notes it is made of, oldest number first. */
void useAdvances(ProCliML pro, Number left) {
    qv::adjust(pro, {{pro.anticipos, -left}});
    if (pro.anticipos < 0)
        throw qv::DbError(qv::Fail::refused,
                          "Otra estación utilizó los anticipos del cliente. Distribuya el pago de nuevo.");
    CpdocuML found;
    found.tipreg = docSide::customer;
    found.codigo = pro.codigo;
    found.tiptran = docKind::customerAdvance;
    for (bool more = qv::first(found, CpdocuML::keycpd03, 3); more && left;
         more = qv::next(found, CpdocuML::keycpd03, 3)) {
        CpdocuML note;
        if (!qv::rows::read(qv::connectionOf(note.table()), note, found.rid, true) || note.montosal <= 0) continue;
        const Number used = std::min<Number>(note.montosal, left);
        left = left - used;
        note.montosal -= used;
        note.montotot = note.montosal;
        qv::update(note);
    }
}

}  // namespace

void settleAccount(const ProCliML& customer, const CpdocuML& invoice, const Financing& financing) {
    if (invoice.montopa) useAdvances(customer, invoice.montopa);
    Number owed = invoice.montotot;
    if (invoice.montogiros)
        for (const TEMPGIROS& bill : financing.bills) owed = owed + bill.montobru;
    const Number credited = invoice.montopagf + invoice.montoretimp;
    ProCliML pro = customer;
    pro.fecha1 = pro.fecha2 = invoice.fecemis;
    pro.fecha1s = pro.fecha2s = invoice.fecemiss;
    qv::Adjustment change{&pro, {{pro.montodeb, owed}, {pro.montocre, credited}}, {pro.fecha2, pro.fecha2s}};
    if (credited) change.set.insert(change.set.end(), {pro.fecha1, pro.fecha1s});
    qv::adjust({std::move(change)});
}

}  // namespace shop::sales
