/*
 * Registers the shop at the notification service and moves users between two lists, those of the
 * application and those who get notifications. The entries edit the caller's `par_` in place.
 * Registering stores the new ID, host and port and may open a session; sessionAddress_ remembers
 * which service it belongs to. Once the company is stored, followSwitch compares that address with
 * the record and keeps or renews the session.
 */
#include "mainprog/configuration/notifications_page.h"

#include "data/company/company_editing.h"
#include "data/notify/notify.h"
#include "data/notify/session.h"
#include "mainprog/notifications/recipients.h"
#include "runtime/store/records.h"
#include "runtime/windows/browse.h"

using namespace ui;

namespace shop::mainprog {

NotificationsPage::NotificationsPage(SettingsWindow& w, ParameML& par)
    : w_(w), par_(par), sessionAddress_(serviceAddress()) {
    w.tab("&Velto Vigral");
    addRegistration();
    w.band();
    addLists();
}

// Host, port and ID in one text, such as "host 8080 12", to tell whether a session still fits the
// record. User and password take no part in it.
std::string NotificationsPage::serviceAddress() const {
    return par_.hostnotify + " " + std::to_string(par_.puertonotify) + " " + std::to_string(par_.idveltovigral);
}

void NotificationsPage::addRegistration() {
    constexpr int width = 250;
    const auto active = [this] { return par_.activarveltovigral; };
    w_.group("Envío de correos de alertas de transacciones");
    w_.check("¿Activar Velto Vigral?", par_.activarveltovigral);
    w_.entry("Host:", par_.hostnotify).size(width).showIf(active);
    w_.number("Puerto:", par_.puertonotify, "n_5", 65535).beside().showIf(active);
    w_.entry("Usuario empresa:", par_.usuario_sms_emp).size(width).showIf(active);
    w_.entry("Contraseña empresa:", par_.clave_sms_emp).size(width).password().beside().showIf(active);
    w_.number("ID app:", par_.idveltovigral, "n_10b").showIf(active);
    w_.text("").beside().showIf(active).captionFrom([] {
        return std::string("ID sesión: ") + (notifications::hasSession() ? "hay una abierta" : "no hay ninguna");
    });
    w_.button("&Registrar aplicación", [this] { registerApplication(); }).showIf(active);
    w_.button("Limpiar",
              [this] {
                  par_.idveltovigral = 0;
                  notifications::endSession();
              })
        .tip("Olvida el registro y cierra la sesión")
        .beside()
        .showIf(active);
}

void NotificationsPage::addLists() {
    constexpr int rows = 5, nameLetters = 20;
    w_.column(4);
    w_.text("Usuarios de la aplicación:");
    users_ = &w_.list(sec_, SecUsuML::keysec02);
    users_->column("Usuario", sec_.coduser).column("Descripción", sec_.descrip).width(nameLetters).rows(rows);
    // The names pair the lists: "Pase1" goes from users to recipients and adds, "Pase2" comes back
    // and removes.
    users_->locate(typedUser_).drag("Pase1").drop("Pase2", [this] { removeHighlightedRecipient(); });
    users_->accepted([this] { addHighlightedUser(); });

    w_.column(1);
    w_.text("").size(1, 60);
    w_.button("Incl&uir →", [this] { addHighlightedUser(); }).enableIf([this] { return users_->any(); });
    w_.button("← &Quitar", [this] { removeHighlightedRecipient(); }).enableIf([this] { return recipients_->any(); });

    w_.column(4);
    w_.text("Destinatarios de notificaciones:");
    recipients_ = &w_.list(secn_, SecUsuNotify::keysecn02);
    recipients_->column("Usuario", secn_.coduser).column("Descripción", secn_.descrip).width(nameLetters).rows(rows);
    recipients_->locate(typedRecipient_).empty("Incluya un usuario").drag("Pase2").drop("Pase1", [this] {
        addHighlightedUser();
    });
    // Makes the handler of one button. It outlives addLists, so it captures `this` and the request
    // by value and nothing local.
    const auto form = [this](Request request) {
        return [this, request] {
            edit(*recipients_, secn_, request,
                 [this](Request wanted) { return Update_USU_NotiFy(wanted, secn_, par_); });
        };
    };
    Control& add = w_.button("A&gregar", form(Request::Insert));
    Control& change = w_.button("Modificar", form(Request::Change)).beside();
    Control& remove = w_.button("Borrar", form(Request::Delete)).beside();
    maintain(*recipients_, add, change, remove);
}

void NotificationsPage::registerApplication() {
    if (par_.hostnotify.empty() || !par_.puertonotify) {
        message("No indicó la información del host.", Icon::error, "Mensaje de error");
        return w_.focus(par_.hostnotify);
    }
    if (const int status = notifications::registerApp(par_))
        return tellServiceError("Ocurrió un error al intentar registrar la aplicación.", status);
    // The fields are named one by one, so other edits in the window still wait for its own save.
    saveCompanyFields(par_, {par_.idveltovigral, par_.hostnotify, par_.puertonotify});
    notifications::endSession();  // one that was open belongs to the former number
    if (ask("Proceso culminado con exito, ¿Desea iniciar sesión de Velto Vigral?", false, "Mensaje de confirmación"))
        beginSession();
}

void NotificationsPage::beginSession() {
    // Zero means success. After a failure no session is left open and sessionAddress_ keeps its
    // former value.
    if (const int status = notifications::initSession(par_)) {
        notifications::endSession();
        return tellServiceError("Error en inicio de sesión.", status);
    }
    sessionAddress_ = serviceAddress();
}

void NotificationsPage::followSwitch() {
    const bool wanted = par_.activarveltovigral && par_.idveltovigral;
    // An open session stays when the address is the same. With the port changed from 80 to 8080
    // the texts differ, so the old session is ended before openNotifications gets the record.
    if (wanted && notifications::hasSession() && sessionAddress_ == serviceAddress()) return;
    notifications::endSession();
    openNotifications(par_);
    sessionAddress_ = serviceAddress();
}

void NotificationsPage::addHighlightedUser() {
    // Dropping or accepting a row gets here without the button's check, so an empty list is tested
    // again. When the row cannot be read any more, the list is reloaded and nobody is added.
    if (!users_->any() || !qv::reread(sec_)) return users_->reload();
    secn_ = addRecipient(sec_);
    recipients_->show();
}

void NotificationsPage::removeHighlightedRecipient() {
    if (recipients_->any() && qv::reread(secn_)) removeRecipient(secn_, par_);
    // Reloaded even when nothing was removed, so a recipient who is gone meanwhile disappears from
    // the list.
    recipients_->reload();
}

}  // namespace shop::mainprog
