/*
 * Edits one notification recipient beside the list of events he is subscribed to, picked from a
 * catalogue filtered by module. The constructor builds the whole window, and its handlers work on
 * the same records that the fields and lists are bound to. storedCode_ links the two halves: it
 * stays empty until the recipient is in the table, and subscribing stores him first. Registering
 * him at the external service and sending his profile are separate commands. They go through the
 * same checks of service, session and profile before the call.
 */
#include "data/notify/notify.h"
#include "data/notify/session.h"
#include "mainprog/notifications/recipients.h"
#include "runtime/store/records.h"
#include "runtime/windows/browse.h"

using namespace ui;

namespace shop::mainprog {

namespace {

// The handlers given to the window capture this, so the object must stay where it was built until
// run() returns.
class RecipientForm {
  public:
    RecipientForm(Request request, SecUsuNotify& secn, const ParameML& par);
    bool run() { return w_.run(); }

  private:
    void addRecipientFields();
    void addCatalogue();
    void addSubscriptions();
    bool store();
    void subscribe();
    void unsubscribe();
    void registerUser();
    void sendProfile();
    bool ensureService(const char* noSession) const;
    void refuseOnList(const char* why);

    const bool editable_;
    SecUsuNotify& secn_;
    const ParameML& par_;
    qv::Text<10> storedCode_;  // whose subscriptions are listed; empty until a new recipient is stored
    // Starts on a value that the module option offers, so that the catalogue and the option agree
    // when the window opens.
    qv::Text<20> module_ = "TABLAS";
    // The catalogue row that subscribe() copies from.
    SecUsuBNotify secb_;
    // The subscription row that the edit, delete and unsubscribe actions work on.
    SecUsuDNotify secd_;
    // Declared after the records and texts its controls are bound to: members are destroyed in
    // reverse order, so the window goes before them.
    Form w_;
    Control *code_ = nullptr, *ok_ = nullptr;
    List *catalogue_ = nullptr, *subscriptions_ = nullptr;
};

RecipientForm::RecipientForm(Request request, SecUsuNotify& secn, const ParameML& par)
    : editable_(request != Request::View),
      secn_(secn),
      par_(par),
      w_("Notificaciones", request, secn, "Update_USU_NotiFy") {
    // A recipient with a rid is in the table already, so his subscriptions are listed and his code
    // is locked from the start.
    if (secn.rid) storedCode_ = secn.coduser;
    w_.titles("Agregando destinatario", "Modificando destinatario").taken("Ese usuario ya es destinatario.");
    w_.deletes([this] { return removeRecipient(secn_, par_); });
    addRecipientFields();
    w_.band();
    addCatalogue();
    w_.column(2);
    w_.text("").size(1, 72);
    // The handlers of both buttons read the list pointers when they run, not here. That is why
    // they may name subscriptions_, which addSubscriptions() sets only afterwards.
    w_.button("&Suscribir →", [this] { subscribe(); }).enableIf([this] { return catalogue_->any(); });
    w_.button("← &Quitar", [this] { unsubscribe(); }).enableIf([this] { return subscriptions_->any(); });
    addSubscriptions();

    w_.command("&Registrar Usuario", [this] { registerUser(); }).enable(editable_);
    w_.command("Actuali&zar notificaciones", [this] { sendProfile(); }).enable(editable_);
    // Kept because sendProfile() presses this button itself after a success.
    ok_ = &w_.save("&Aceptar", [this] { return store(); });
}

void RecipientForm::addRecipientFields() {
    constexpr int width = 250;
    w_.group("Datos generales");
    // The code can be typed only until the recipient is stored. Subscriptions carry the code of
    // their owner, so a later change would leave them under the old one.
    code_ = &w_.entry("&Usuario:", secn_.coduser).required().enableIf([this] { return storedCode_.empty(); });
    w_.entry("Nombre:", secn_.descrip).size(width).beside();
    w_.entry("C&lave:", secn_.clave).password().tip("Su clave en el servicio, no la de este programa").beside();
    w_.entry("Nro. registro Usuario:", secn_.nroregistro, "n_10b");
    w_.entry("email:", secn_.correousu).size(width).beside();
    w_.entry("Número telefónico:", secn_.telefonousu).size(170).tip("Ejemplo.: +58(414)1234567").beside();
    w_.group();
    w_.text("Medio usado para la notificación:");
    w_.check("SMS", secn_.media_sms).beside();
    w_.check("email", secn_.media_email).beside();
    w_.check("Push", secn_.media_iphone).beside();
}

void RecipientForm::addCatalogue() {
    w_.column(8);
    // Choosing another module changes module_, by which the catalogue is filtered, so the list has
    // to start again.
    w_.option("Disponibles:", module_,
              {{"Mant.Tablas", "TABLAS"},
               {"Compras", "COMPRAS"},
               {"Ventas", "VENTAS"},
               {"CxC", "CXC"},
               {"CxP", "CXP"},
               {"Bancos", "BANCOS"}})
        .accepted([this] { catalogue_->restart(); });
    catalogue_ = &w_.list(secb_, SecUsuBNotify::keysecb01);
    catalogue_->only(secb_.tipomodulo, module_).rows(6).empty("Este módulo no tiene eventos");
    catalogue_->column("Nro", secb_.nrosuscripcion, "n3").column("Evento", secb_.eventosuscripcion).width(36);
    // The two names pair the lists: rows dragged from here as Uno are taken by the other list, and
    // its rows, named Dos, are unsubscribed when dropped here. When only viewing, none of this is
    // connected.
    if (editable_) catalogue_->drag("Uno").drop("Dos", [this] { unsubscribe(); }).accepted([this] { subscribe(); });
    w_.button("&Ver evento", [this] { Update_base_Notify(secb_); }).icon("eye").enableIf([this] {
        return catalogue_->any();
    });
    w_.button("Imprimir eventos", Imp_Notificaciones_Base).icon("printer").tip("Imprimir notificaciones base").beside();
}

void RecipientForm::addSubscriptions() {
    w_.column(8);
    w_.text("Del usuario:").size(0, 32);
    subscriptions_ = &w_.list(secd_, SecUsuDNotify::keysecd01);
    // Filters by the stored code and not by the field, so typing a code does not bring up the
    // subscriptions of somebody else.
    subscriptions_->only(secd_.coduser, storedCode_).rows(6).empty("Todavía no recibe ningún evento");
    subscriptions_->column("Nro", secd_.nrosuscripcion, "n3").column("Tipo", secd_.tipomodulo, "s10");
    subscriptions_->column("Evento", secd_.eventosuscripcion).width(30);
    // Makes one handler per request. The inner lambda copies request, since the parameter is gone
    // by the time the button is pressed.
    const auto form = [this](Request request) {
        return [this, request] {
            edit(*subscriptions_, secd_, request,
                 [this](Request wanted) { return Update_Detalle_DNotify(wanted, secd_); });
        };
    };
    const auto any = [this] { return subscriptions_->any(); };
    Control& change = w_.button("&Modificar", form(Request::Change)).icon("pencil").enableIf(any);
    Control& remove = w_.button("&Borrar", form(Request::Delete)).icon("trash-2").enableIf(any).beside();
    w_.button("&Imprimir", [this] { Imp_Notificaciones_Usuario(storedCode_); })
        .icon("printer")
        .tip("Imprimir notificaciones a las cuales está|suscrito el usuario")
        .enableIf(any)
        .beside();
    // The buttons above exist in each mode; dragging and the keys below are left out when only
    // viewing.
    if (!editable_) return;
    subscriptions_->drag("Dos").drop("Uno", [this] { subscribe(); });
    // Accepting a row and the Delete key post the buttons, so mouse and keyboard share one path.
    subscriptions_->accepted([this, &change] { w_.post(change); }).on(key::Delete, [this, &remove] {
        w_.post(remove);
    });
}

// Used by the save button, by subscribe() for a new recipient and by registerUser(). An empty code
// is refused before anything is written; otherwise rid decides between update and insert.
bool RecipientForm::store() {
    if (secn_.coduser.empty()) {
        w_.refuse(*code_, "Indique primero el usuario.");
        return false;
    }
    if (secn_.rid)
        qv::update(secn_);
    else
        qv::insert(secn_);
    // From here on the code field is locked and the subscriptions are listed under this code.
    storedCode_ = secn_.coduser;
    return true;
}

/** A new recipient is stored before his first subscription, so that none is left without its owner. */
void RecipientForm::subscribe() {
    // The catalogue is checked first, so that an empty one does not cause a new recipient to be
    // stored. If storing is refused, nothing is subscribed.
    if (!catalogue_->any() || (storedCode_.empty() && !store())) return;
    SecUsuDNotify secd;
    secd.coduser = storedCode_;
    secd.tipomodulo = secb_.tipomodulo;
    secd.nrosuscripcion = secb_.nrosuscripcion;
    // Subscribing twice to an event keeps the existing row with its own condition and amount. Only
    // when none is found is the event's text copied and a row inserted.
    if (!qv::get(secd)) {
        secd.eventosuscripcion = secb_.eventosuscripcion;
        qv::insert(secd);
    }
    subscriptions_->restart();
    // Set after restart() and before show(), so that the list is shown with this subscription as
    // its current record.
    secd_ = secd;
    subscriptions_->show();
}

void RecipientForm::unsubscribe() {
    // The row is read again first, as it may have been deleted elsewhere since it was listed. The
    // list is reloaded in either case, so a vanished row disappears too.
    if (subscriptions_->any() && qv::reread(secd_)) qv::remove(secd_);
    subscriptions_->reload();
}

// Tells only the first obstacle: with the service switched off and no session, the user reads just
// that it is not activated. True means that none was found.
bool RecipientForm::ensureService(const char* noSession) const {
    const char* missing = nullptr;
    if (!par_.activarveltovigral)
        missing = "Velto Vigral no activado";
    else if (!par_.idveltovigral)
        missing = "Velto Vigral no registrado";
    else if (!notifications::hasSession())
        missing = noSession;
    if (missing) message(missing, Icon::error);
    return !missing;
}

void RecipientForm::refuseOnList(const char* why) {
    message(why, Icon::warning, "Mensaje de advertencia");
    w_.focus(*subscriptions_);
}

/** The numbers of his events for the service. Without any, the user is told that `action` cannot be done. */
std::string ensureProfile(const SecUsuNotify& secn, const std::string& action) {
    // A recipient without a rid is not stored and so has no subscriptions; his profile is empty
    // without asking for it.
    const std::string profile = secn.rid ? notifications::profileOf(secn) : "";
    if (profile.empty())
        message("El usuario no posee suscripciones a ningún tipo de notificación.|No se puede " + action, Icon::warning,
                "Mensaje al Usuario");
    return profile;
}

void RecipientForm::registerUser() {
    // A number other than zero means that the service knows him already; sendProfile() demands the
    // opposite.
    if (secn_.nroregistro) return refuseOnList("El usuario seleccionado ya se encuentra registrado.");
    if (!ensureService("Velto Vigral sin inicio de sesión")) return;
    const std::string profile = ensureProfile(secn_, "registrar");
    if (profile.empty()) return;
    // Zero is success. Any other status is told to the user and ends here, before store().
    if (const int status = notifications::addUser(secn_, profile))
        return tellServiceError("Ocurrió un error al intentar registrar a usuario.", status);
    store();
}

void RecipientForm::sendProfile() {
    if (!secn_.nroregistro) return refuseOnList("El usuario seleccionado no se encuentra registrado.");
    if (!ensureService("Velto Vigral sin inicio de sesión")) return;
    const std::string profile = ensureProfile(secn_, "actualizar");
    if (profile.empty()) return;
    if (const int status = notifications::changeProfileUser(secn_, profile))
        return tellServiceError("Ocurrió un error al intentar actualizar el profile del usuario en Velto Vigral.",
                                status,
                                "|No se registraron en el servidor de notificaciones las modificaciones efectuadas.|"
                                "Corrija el error e inténtelo de nuevo. ");
    message("Proceso de actualización de profile del usuario, culminado con exito.", Icon::warning,
            "Mensaje de advertencia");
    // Accepts the form as if the user had pressed the button, so the fields are stored too. After
    // an error the window stays open for another try.
    w_.post(*ok_);
}

}  // namespace

bool Update_USU_NotiFy(Request request, SecUsuNotify& secn, const ParameML& par) {
    return RecipientForm(request, secn, par).run();
}

}  // namespace shop::mainprog
