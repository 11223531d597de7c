#include "data/cash/register_movements.h"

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

}  // namespace

void addToRegister(CajaM& cam) {
    if (!cam.tipocobro) {
        cam.numchetar.clear();
        cam.codbanco.clear();
        cam.codtar.clear();
        cam.otraplaza = false;
    }
    cam.hora = qv::Time::now();
    qv::inTransaction(qv::connectionOf(cam.table()), [&] {
        makeRegister(cam);
        qv::insert(cam);
    });
}

}  // namespace shop
