/*
 * Shows the list of customers and, from it, moves one of them to another code. The list and its
 * command share the one record that the caller hands in, so a changed code is visible to the
 * caller as well. The command checks the right, asks for the code, asks for confirmation, and then
 * lets changeCustomerCode do the work.
 */
#include "data/company/session.h"
#include "data/customers/additional.h"
#include "data/customers/codes.h"
#include "data/customers/customers.h"
#include "data/documents/kinds.h"
#include "data/lookups/lookups.h"
#include "data/tables/procliml.h"
#include "data/users/store.h"
#include "runtime/store/long_work.h"
#include "runtime/windows/browse.h"

using namespace ui;

namespace shop {

namespace {

/** Asks for a customer's new code. It is empty when the user gave up. */
std::string PideNuevoCli(ProCliML& pro) {
    // Holds more than the 25 characters of a code, so that an overlong entry reaches
    // checkCustomerCode and is refused with a message.
    qv::Text<29> code;
    Window w("Indique nuevo código de cliente");
    w.text("Cliente:", pro.nombre);
    auto& entry = w.entry("Nuevo código:", code);
    w.ok("&Aceptar")
        .selected([&] {
            if (code.empty()) w.refuse(entry, "No ha indicado el nuevo código");
        })
        .accepted([&] { w.passes({checkCustomerCode(pro.codigo.str(), code.str()), code}); });
    w.cancel("&Salir");
    return w.run() ? std::string(qv::clip(code.str())) : std::string();
}

/** Reads the right to change codes anew, since it may have been taken away after the sign-in. */
bool mayChangeCodes() {
    SecUsuML sec;
    return findUser(glo->coduser.str(), sec) && sec.modifcodigos;
}

void changeCode(ProCliML& pro) {
    if (!mayChangeCodes()) return message("Ud. no está autorizado para cambiar códigos.");
    const std::string code = PideNuevoCli(pro), before(qv::clip(pro.codigo.str()));
    if (code.empty() || !ask("¿Está seguro de cambiar el código de cliente " + before + " por " + code + "?")) return;
    const Wait wait("Un momento por favor, este proceso puede demorar...");
    const qv::LongWork longWork;
    changeCustomerCode(before, code);
    // Comes last on purpose: when changeCustomerCode throws, the record still names the code that
    // is stored.
    pro.codigo = code;
}

}  // namespace

bool Clientes_Brw(Request request, ProCliML& pro) {
    loadAdditionalSettings();
    Browse w("Clientes", request, pro, ProCliML::keypro01, Clientes_Frm);
    w.rows.column("Código", pro.codigo).only(pro.tipreg, docSide::customer);
    w.rows.column("Nombre", pro.nombre, "s60");
    w.order("&1) Por código", ProCliML::keypro01);
    w.order("&2) Por nombre", ProCliML::keypro02);
    listParties(w, pro);
    w.consults();
    w.deleteButton.caption("&Eliminar");
    // The right is read here to hide the command and again in changeCode, because it can be
    // withdrawn while the list stays open. The rows are shown anew even if the user gave up.
    w.command("Cambia código", [&] { changeCode(pro), w.rows.show(), w.focus(w.rows); })
        .icon("replace")
        .tip("Permite cambiar código de cliente")
        .enableIf([&] { return w.rows.any(); })
        .hidden(!mayChangeCodes() || request == Request::View);
    w.column();
    w.image(pro.foto).size(180, 180);
    return w.run();
}

}  // namespace shop
