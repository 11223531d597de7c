/*
 * Adds and removes recipients in the table and words the errors of the notification service.
 * Removal first settles the matter with the service, and the row is deleted only if that step
 * returns true.
 */
#include "mainprog/notifications/recipients.h"

#include "data/notify/notify.h"
#include "data/notify/session.h"
#include "runtime/store/records.h"

using namespace ui;

namespace shop::mainprog {

namespace {

/** False: the recipient has to stay. */
bool removeFromService(const SecUsuNotify& secn, const ParameML& par) {
    // Ends the two messages after which removal goes on: in both cases there is no registration at
    // the service to delete.
    const std::string onlyHere = ", solo se eliminará el registro de la tabla de destinatarios";
    if (!par.idveltovigral) {
        message("Velto Vigral no registrado" + onlyHere, Icon::error);
        return true;
    }
    // Comes before the check of nroregistro, so without a session even an unregistered recipient
    // stays.
    if (!notifications::hasSession()) {
        message("Velto Vigral sin inicio de sesión, no se puede proceder a eliminar el destinatario", Icon::error);
        return false;
    }
    if (!secn.nroregistro) {
        message("Destinatario no registrado en Velto Vigral" + onlyHere, Icon::error);
        return true;
    }
    const int status = notifications::delUser(secn);
    // Status zero needs no question. Otherwise the user decides, and declining keeps the row.
    return !status ||
           ask("Ocurrió un error al intentar eliminar el usuario en servicio de notificaciones. Error: " +
                   std::to_string(status) +
                   "|¿Desea eliminarlo aquí de todos modos? El servicio podría seguir enviándole notificaciones.",
               false, "Mensaje de error");
}

}  // namespace

SecUsuNotify addRecipient(const SecUsuML& user) {
    SecUsuNotify secn;
    secn.coduser = user.coduser;
    // An existing recipient is returned as stored; his name is not overwritten from the user
    // record.
    if (qv::get(secn)) return secn;
    secn.descrip = user.descrip;
    qv::insert(secn);
    return secn;
}

bool removeRecipient(SecUsuNotify& secn, const ParameML& par) {
    if (!removeFromService(secn, par)) return false;
    qv::remove(secn);
    return true;
}

void tellServiceError(const std::string& what, int status, const std::string& more) {
    message(what + " Error: " + std::to_string(status) + more, Icon::error, "Mensaje de error");
}

}  // namespace shop::mainprog
