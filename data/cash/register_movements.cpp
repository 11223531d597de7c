/*
 * Inserts movements of a cash register in one transaction with the CajaH row they belong to, if
 * that is missing. Both forms of addToRegister complete the movements first and insert them after
 * makeRegister has run.
 */
#include "data/cash/register_movements.h"

#include <vector>
#include "data/tables/cajah.h"
#include "runtime/store/records.h"

namespace shop {

namespace {

void makeRegister(const CajaM& cam) {
    CajaH cah;
    cah.codcaja = cam.codcaja;
    if (qv::get(cah)) return;
    try {
        qv::insert(cah);
    } catch (const qv::DbError& error) {
        if (error.kind != qv::Fail::duplicate) throw;  // another station was faster
    }
}

void complete(CajaM& cam) {
    // Cash has no instrument, so whatever the caller left in these fields is emptied.
    if (!cam.tipocobro) {
        cam.numchetar.clear();
        cam.codbanco.clear();
        cam.codtar.clear();
        cam.otraplaza = false;
    }
    cam.hora = qv::Time::now();
}

}  // namespace

void addToRegister(std::span<CajaM> movements, bool registerExists) {
    if (movements.empty()) return;
    std::vector<const qv::Record*> rows;
    for (CajaM& cam : movements) {
        complete(cam);
        rows.push_back(&cam);
    }
    qv::inTransaction(qv::connectionOf(CajaM::description()), [&] {
        // The first movement stands for all of them, so they must share one codcaja.
        if (!registerExists) makeRegister(movements.front());
        qv::insert(rows);
    });
}

void addToRegister(CajaM& cam) {
    complete(cam);
    qv::inTransaction(qv::connectionOf(cam.table()), [&] {
        makeRegister(cam);
        qv::insert(cam);
    });
}

}  // namespace shop
