#pragma once
#include <string>

#include "data/tables/parameml.h"
#include "data/tables/secusubnotify.h"
#include "data/tables/secusudnotify.h"
#include "data/tables/secusuml.h"
#include "data/tables/secusunotify.h"
#include "runtime/windows/window.h"

/**
 * The users who are told of events, and the events that each has subscribed to. `par` is the company record as the calling
 * window has it: it tells whether the service is switched on and the shop is registered there.
 */
namespace shop::mainprog {

/** The recipient for a user, added if he is none yet. His password at the service starts empty. */
SecUsuNotify addRecipient(const SecUsuML& user);

/**
 * Removes a recipient with his subscriptions, from the service first. Everything that hinders it is told. False: he is
 * still there.
 */
bool removeRecipient(SecUsuNotify& secn, const ParameML& par);

/** Shows "What. Error: 7". */
void tellServiceError(const std::string& what, int status, const std::string& more = "");

/** One recipient with his subscriptions. */
bool Update_USU_NotiFy(ui::Request request, SecUsuNotify& secn, const ParameML& par);
/** Shows one event of the catalogue, which nobody can change. */
void Update_base_Notify(SecUsuBNotify& secb);
/** The condition of one subscription. Subscriptions are added in the recipient's form, not here. */
bool Update_Detalle_DNotify(ui::Request request, SecUsuDNotify& secd);

/** The printed lists: the subscriptions of one recipient, and the catalogue. */
void Imp_Notificaciones_Usuario(const std::string& user);
void Imp_Notificaciones_Base();

}  // namespace shop::mainprog
