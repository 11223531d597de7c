/*
 * Lets the cashier give a sale to another buyer. The window starts from the configured or present
 * customer, and each accepted code passes through taken, which clears the typed data and shows the
 * entries for name, tax id and address when the customer is an occasional one. A customer can also
 * be added on the way. Until confirm runs, only the members of the window change; it then replaces
 * the customer in the draft and writes the typed data over it.
 */
#include "sales/core/customer.h"

#include "data/company/session.h"
#include "data/customers/codes.h"
#include "data/customers/customers.h"
#include "data/customers/uses.h"
#include "data/documents/kinds.h"
#include "data/lookups/lookups.h"
#include "data/products/typed_product.h"
#include "runtime/store/records.h"
#include "runtime/windows/home.h"
#include "runtime/windows/window_options.h"
#include "sales/totals/shared_fields.h"

using namespace ui;

namespace shop::sales {

namespace {

/** The window that changes the buyer. It works on a copy, and the sale changes only when he is confirmed. */
class CustomerChange {
  public:
    CustomerChange(Draft& draft, const ProCliML& proposed);
    bool run();

  private:
    void addBuyer();
    void taken(bool greeted = true);
    void add();
    bool confirm();
    // taken can empty the code while pro_ still holds the customer found last, so an empty code
    // must not count as occasional.
    bool occasional() const { return !code_.empty() && isOccasional(pro_); }

    Draft& draft_;
    ProCliML pro_;
    qv::Text<25> code_;
    CpdocuML typed_;  // name, tax id and address of an occasional customer
    Window w_{"Cambiar cliente", "ClientePOS_Form"};
    Control *codeField_ = nullptr, *name_ = nullptr;
};

CustomerChange::CustomerChange(Draft& draft, const ProCliML& proposed)
    : draft_(draft), pro_(proposed), code_(proposed.codigo) {
    w_.arrowsMove();
    w_.group();
    codeField_ = &w_.entry("&Cliente:", code_).tip("Código del cliente.|[F2] para buscar");
    codeField_->lookup(pro_, SelecClientes)
        .within(pro_.tipreg, docSide::customer)
        .needed("No indicó el código del cliente.");
    codeField_->accepted([this] {
        // Skipped while the window is accepting: taken would clear the name and address just
        // typed, right before confirm needs them.
        if (!w_.accepting()) taken();
    });
    addBuyer();
    w_.save("&Grabar", [this] { return confirm(); });
    if (dct->creacliente)
        leadsAside(w_.command("&Agregar", [this] { add(); }).icon("plus").tip("Permite agregar un cliente."));
    w_.cancel("&Salir");
    w_.opened([this] { taken(); });
}

bool CustomerChange::run() {
    // The keyboard is shown for this window and afterwards put back to the state it had, whether
    // or not the customer was changed.
    const bool before = keyboardShown();
    showKeyboard();
    const bool changed = w_.run();
    showKeyboard(before);
    return changed;
}

void CustomerChange::addBuyer() {
    const auto asked = [this] { return occasional(); };
    name_ = &w_.entry("Nombre:", typed_.nombre).showIf(asked).needed("No se permite el nombre del cliente en blanco.");
    name_->tip("Indique el nombre del cliente eventual");
    // The tax id is captioned with the company's own name for it, and not asked for where there is
    // none.
    if (!glo->idfiscal.empty())
        w_.entry(glo->idfiscal.str() + ":", typed_.rif)
            .showIf(asked)
            .tip("Indique el identificador fiscal")
            .needed("No se ha indicado el identificador fiscal.");
    w_.entry("Dirección:", typed_.direccion).showIf(asked).tip("Indique la dirección del cliente eventual");
}

void CustomerChange::taken(bool greeted) {
    if (code_ == reservedCustomer) code_.clear();
    if (code_.empty()) return w_.focus(*codeField_);
    if (greeted && isBirthday(pro_.fechanac))
        message("El cliente seleccionado está de cumpleaños..", Icon::info, "Felicitaciones");
    // What was typed belonged to the buyer before. The refresh must come before the focus, because
    // the name is shown only for an occasional customer.
    typed_.clear();
    w_.refresh();
    if (occasional()) w_.focus(*name_);
}

/** What was typed for the buyer is not typed again. */
void CustomerChange::add() {
    ProCliML added;
    const KnownBuyer typed{typed_.nombre, typed_.rif, typed_.direccion};
    if (!customerForm(Request::Insert, added, customerUses::pointOfSale, typed)) return w_.focus(*codeField_);
    pro_ = added;
    code_ = added.codigo;
    // Goes the same way as a chosen code but without the birthday greeting. It clears typed_,
    // whose contents were already handed to the form.
    taken(false);
    if (!occasional()) w_.focus(*codeField_);
}

/** Gives the sale to the new customer. Seller and price level stay, since the lines are priced already. */
bool CustomerChange::confirm() {
    if (occasional() && typed_.nombre.empty()) return taken(false), false;  // the database was away when he was entered
    CpdocuML& cpd = draft_.cpd;
    // Taken aside before replaceCustomer, which gets the whole draft, and put back after it.
    const qv::Text<15> seller = cpd.codven;
    const std::uint8_t level = draft_.precio;
    const Greeting greeting = replaceCustomer(draft_, pro_, CustomerSource::add);
    if (!greeting.lostTerms.empty()) message(greeting.lostTerms);
    cpd.codven = seller;
    draft_.precio = level;
    // Written last, so that the typed data stand over what the replacement left in the document.
    // NIT has no entry here and is written empty.
    if (occasional())
        for (const char* name : {"NOMBRE", "RIF", "NIT", "DIRECCION"}) cpd.field(name).write(typed_.field(name).read());
    return true;
}

}  // namespace

bool ClientePOS_Form(Draft& draft) {
    ProCliML proposed;
    proposed.tipreg = docSide::customer;
    // A customer set in the configuration goes before the one already in the sale. If the code is
    // not found, the window does not open and the draft stays untouched.
    proposed.codigo = dct->valcliente.empty() ? draft.cpd.codigo : dct->valcliente;
    if (qv::get(proposed)) return CustomerChange(draft, proposed).run();
    message("El cliente asignado por el módulo de configuración del usuario.|No existe.");
    return false;
}

}  // namespace shop::sales
