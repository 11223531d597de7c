/*
 * Shows one customer for adding, changing or viewing, and asks before a deletion. CustomerUse
 * decides which groups of controls a window gets and whether they stand on one page or on tabs.
 * The constructor sets the defaults and builds the controls on the caller's record; follow then
 * keeps composed and optional fields current. On accepting, check refuses what is missing, store
 * writes the customer with the additional rows that waited in memory, and run sends the notices.
 * Deletion has its own small form, and newCustomer puts the caller's record back when the user
 * gives up.
 */
#include <algorithm>
#include <vector>

#include "data/company/session.h"
#include "data/company/station.h"
#include "data/customers/additional.h"
#include "data/customers/codes.h"
#include "data/customers/customers.h"
#include "data/customers/notices.h"
#include "data/customers/rules.h"
#include "data/lookups/clinic_pickers.h"
#include "data/lookups/lookups.h"
#include "data/lookups/photo.h"
#include "data/tables/entidadgeo1.h"
#include "data/tables/entidadgeo2.h"
#include "data/tables/entidadgeo3.h"
#include "data/tables/serbaremosa.h"
#include "data/tables/tiposcomercio.h"
#include "data/tables/vendedores.h"
#include "data/tables/zonas.h"
#include "data/users/permissions.h"
#include "runtime/store/records.h"
#include "runtime/windows/browse.h"
#include "runtime/windows/field_rules.h"
#include "runtime/windows/screen_size.h"

using namespace ui;

namespace shop {

namespace {

constexpr const char *noCode = "No ha indicado el código", *noPhone = "Indique el número telefónico";
constexpr const char* partialDiscountTip = "% de descuento parcial máximo otorgado al cliente";
constexpr const char* globalDiscountTip = "% de descuento global máximo otorgado al cliente";

/** A caption that the company chooses. */
std::string named(const qv::TextField& name, const char* otherwise) {
    const std::string own(qv::clip(name.str()));
    // An own caption gets its colon when it lacks one: "Provincia" becomes "Provincia:". An empty
    // one gives way to the usual caption.
    return own.empty() ? otherwise : own.ends_with(':') ? own : own + ':';
}

/** The one form of customers; CustomerUse says what a window of it has. */
class CustomerForm {
  public:
    CustomerForm(Request request, ProCliML& pro, const CustomerUse& use, const KnownBuyer& known);
    bool run();

  private:
    void addTwoPages();
    void addOnePage();
    void addQuickSide();

    // Groups of controls
    void addCode();
    void addNames();
    void addAddress();
    void addRegions();
    void addPhones();
    void addSeller();
    void addTaxIds();
    void addTypes();
    void addWithholdings();
    void addTerms();
    void addTaxesAndTerms();
    void addAlternateAddress();
    void addPeople();
    void addNotices();
    void addPhoto();

    bool has(CustomerUse::Field field) const { return use_.has(field); }
    // Both pickers of a pair must accept the same record, as the callers pass ven_ or zon_ to
    // whichever is chosen.
    auto sellerPicker() const { return use_.pickers == CustomerUse::usualPickers ? SelectVendedor : SeleccVendedores; }
    auto zonePicker() const { return use_.pickers == CustomerUse::usualPickers ? Zonas_Brw : Zonas_CxC_Brw; }
    void follow();
    bool inParts() const;
    // A question mark in front of the name marks an occasional customer, whose address, phone and
    // tax identifier may stay empty.
    bool occasional() const { return pro_.nombre.str().starts_with('?'); }
    // For this and lacksName, true means that the user was told and the step must stop. On the way
    // back both answer false, so nobody is held in a field.
    bool lacksCode();
    bool lacksName();
    void check();
    bool checkRegions();
    bool store();
    void settle();

    const Request request_;
    // Set from request_, so it has to be declared after it: members are initialised in the order
    // of declaration.
    const bool adding_ = request_ == Request::Insert;
    const bool narrow_ = isScreenNarrow();  // what stands in the second column gets a page of its own then
    ProCliML& pro_;
    // The record as it was when the window opened, for the notices about a change.
    ProCliML before_;
    const CustomerUse& use_;
    qv::Text<25> proposed_;  // as tax identifier
    // The lookups fill this record and those below; this one also decides whether the name is
    // typed in parts.
    TiposComercio tipc_;
    Vendedores ven_;
    Zonas zon_;
    EntidadGeo1 eng1_;
    EntidadGeo2 eng2_;
    EntidadGeo3 eng3_;
    SERBaremosA bara_;
    // Additional rows of a new customer; store writes them once his own row is there.
    std::vector<ClientesAmpliada> waiting_;
    // Declared after the records that its controls refer to, so it is destroyed before them.
    Form w_;
    // Null until the group with the control has been added. firstName_ stays null on one page,
    // where inParts is false and lacksName doesn't touch it.
    Control *code_ = nullptr, *name_ = nullptr, *firstName_ = nullptr, *address_ = nullptr, *phones_ = nullptr;
    Control *seller_ = nullptr, *zone_ = nullptr, *rif_ = nullptr;
};

CustomerForm::CustomerForm(Request request, ProCliML& pro, const CustomerUse& use, const KnownBuyer& known)
    : request_(request), pro_(pro), use_(use), w_(use.title, request, pro, use.name) {
    w_.titles(use.title, "Modificando cliente");
    if (adding_) {
        beginCustomer(pro, use);
        // The known values go in after beginCustomer, so its defaults can't replace them. A
        // missing name or address empties the field, but a missing tax identifier keeps what is
        // there.
        pro.nombre = known.name;
        pro.direcc1 = known.address;
        if (!known.taxId.empty()) pro.rif = known.taxId;
    }
    before_ = pro;
    proposed_ = pro.codigo;
    if (has(CustomerUse::twoPages))
        addTwoPages();
    else
        addOnePage();
    // Comes last, because its rule uses address_, phones_ and rif_, which are null until the pages
    // are built.
    follow();
}

void CustomerForm::addTwoPages() {
    readElectronicSettings();  // they decide how the name is typed
    w_.tab("&1) Datos generales");
    w_.column();
    w_.group("Identificación");
    addCode();
    w_.entry("Tipo comercio:", pro_.tipocomercio).beside().upper().lookup(tipc_, TiposComercio_Brw);
    addNames();
    addAddress();
    addRegions();
    addPhones();
    addSeller();
    // A narrow screen gets no second column: the tax identifiers stay below the seller, and the
    // rest moves to the third tab further down.
    if (!narrow_) {
        w_.column();
        w_.group("Datos fiscales");
    }
    addTaxIds();
    if (!narrow_) addTaxesAndTerms();
    w_.tab("&2) Datos adicionales");
    w_.column(3);
    addPeople();
    addNotices();
    w_.column(1);
    addPhoto();
    if (narrow_) {
        w_.tab("&3) Datos fiscales y crédito");
        w_.group("Datos fiscales");
        addTaxesAndTerms();
    }
    w_.tab("");
}

void CustomerForm::addTaxesAndTerms() {
    // Despite its name, serfuma holds the type of identification; check passes it to checkIdLength
    // with the tax identifier.
    w_.option("Tipo identificación:", pro_.serfuma,
              {{"Física", 1}, {"Jurídica", 2}, {"DIMEX", 3}, {"NITE", 4}, {"Pasaporte", 9}});
    addTypes();
    addWithholdings();
    addTerms();
}

void CustomerForm::addOnePage() {
    w_.column();
    w_.group("Identificación");
    addCode();
    Control& birth = w_.entry("F.Nacimiento:", pro_.fechanac).tip("Fecha de Nacimiento");
    if (has(CustomerUse::business)) birth.beside();
    if (has(CustomerUse::tariff)) w_.entry("Aplica Baremo:", pro_.nombrebaremo).lookup(bara_, Seleccionar_Baremos_EX);
    addNames();
    // Entering this field asks for code and name first; || stops at the first refusal, so one
    // complaint is shown.
    if (has(CustomerUse::business))
        w_.entry("Representante:", pro_.represen).selected([this] { lacksCode() || lacksName(); });
    addAddress();
    if (has(CustomerUse::terms)) addAlternateAddress();
    addPhones();
    // The quick forms end here; they get seller, tax identifiers and photo from addQuickSide
    // instead.
    if (!has(CustomerUse::business)) return addQuickSide();
    addSeller();
    addTaxIds();
    w_.column();
    w_.group("Datos fiscales");
    if (has(CustomerUse::terms)) addTypes();
    addWithholdings();
    if (has(CustomerUse::terms)) addTerms();
    addPhoto();
}

/** The quick forms are wide and low, so that they fit above the keyboard of a small touch screen. */
void CustomerForm::addQuickSide() {
    w_.column();
    w_.group("Datos comerciales");
    addSeller();
    addTaxIds();
    if (has(CustomerUse::ownDiscounts)) {
        w_.entry("% máximo dscto. parcial:", pro_.pormaxdespar).hidden(!dct->pormaxdespar).tip(partialDiscountTip);
        w_.entry("% máximo dscto. global:", pro_.pormaxdesglo).hidden(!dct->pormaxdesglo).tip(globalDiscountTip);
    }
    w_.band();
    addPhoto();
}

/** The code is also the tax identifier until the user types another one. */
void CustomerForm::addCode() {
    code_ = &w_.entry(use_.code, pro_.codigo).required().tip("Código").accepted([this] {
        if (pro_.codigo == reservedCustomer) return w_.refuse(*code_, "Este código es erróneo");
        // With code A1 copied to the tax identifier, a change to B2 changes both, while another
        // identifier typed by the user stays. An empty one is filled too, except while the form is
        // being accepted. proposed_ is updated last, since the comparison needs the earlier code.
        if (pro_.rif == proposed_ || (pro_.rif.empty() && !w_.accepting())) pro_.rif = pro_.codigo;
        proposed_ = pro_.codigo;
    });
    w_.taken("Este código ya existe", true);
}

void CustomerForm::addNames() {
    const auto coded = [this] { lacksCode(); };
    const auto parts = [this] { return inParts(); };
    // While the name is typed in parts this field is disabled and follow composes its value.
    name_ = &w_.entry("Nombre:", pro_.nombre).required().enableIf([this] { return !inParts(); }).selected(coded);
    name_->tip("Indique el Nombre del cliente");
    if (!has(CustomerUse::twoPages)) return;
    firstName_ = &w_.entry("1er. nombre:", pro_.nombre1).showIf(parts).selected(coded);
    w_.entry("2do. nombre:", pro_.nombre2).beside().showIf(parts);
    w_.entry("1er. apellido:", pro_.apellido1).showIf(parts);
    w_.entry("2do. apellido:", pro_.apellido2).beside().showIf(parts);
}

void CustomerForm::addAddress() {
    address_ = &w_.entry("Dirección:", pro_.direcc1).required().tip("Indique la primera línea de la dirección");
    w_.entry("", pro_.direcc2).tip("Indique la segunda línea de la dirección");
}

void CustomerForm::addRegions() {
    w_.entry(named(dct->nomdetdir1, "País:"), pro_.nombreegeo1).lookup(eng1_, SelectRegion1_Brw);
    // This list and the next are limited to the region chosen one level above, so the choices go
    // from the top down.
    w_.entry(named(dct->nomdetdir2, "Estado:"), pro_.nombreegeo2)
        .beside()
        .lookup(eng2_, SelectRegion2_Brw)
        .within(eng2_.nombreegeo1, pro_.nombreegeo1);
    w_.entry(named(dct->nomdetdir3, "Ciudad:"), pro_.nombreegeo3)
        .lookup(eng3_, SelectRegion3_Brw)
        .within(eng3_.nombreegeo2, pro_.nombreegeo2);
    w_.entry("Código postal:", pro_.codigopostal).beside();
}

void CustomerForm::addPhones() {
    phones_ = &w_.entry("Teléfonos:", pro_.numtel).required().tip("Ingrese los números telefónicos");
    if (!has(CustomerUse::business)) return;
    w_.entry("Fax:", pro_.numfax).beside().selected([this] {
        // An occasional customer may have no phone, and someone moving back isn't stopped.
        if (pro_.numtel.empty() && !occasional() && !w_.back()) w_.refuse(*phones_, noPhone);
    });
    w_.entry("e-mail:", pro_.dircorreo);
}

/** Adds seller and zone. Passing one of them without a value opens its list. */
void CustomerForm::addSeller() {
    seller_ = &w_.entry("Vendedor:", pro_.codven).required().lookup(ven_, sellerPicker());
    zone_ = &w_.entry("Zona:", pro_.codzon).required().lookup(zon_, zonePicker()).selected([this] {
        // Runs on entering the zone: with no seller yet, the list of sellers opens, and giving it
        // up returns to the seller. A missing zone is asked for the same way when the tax
        // identifier is entered.
        if (!pro_.codven.empty() || w_.back()) return;
        const UnknownCode noneTyped;
        if (!sellerPicker()(Request::Select, ven_)) return w_.focus(*seller_);
        pro_.codven = ven_.codven;
    });
    if (narrow_ && has(CustomerUse::twoPages)) zone_->beside();
    seller_->tip("Indique el vendedor asignado al cliente.");
    zone_->tip("Indique la zona asignada al cliente.");
}

void CustomerForm::addTaxIds() {
    rif_ = &w_.entry(named(glo->idfiscal, "Id. fiscal:"), pro_.rif).required().selected([this] {
        if (!pro_.codzon.empty() || w_.back()) return;
        const UnknownCode noneTyped;
        if (!zonePicker()(Request::Select, zon_)) return w_.focus(*zone_);
        pro_.codzon = zon_.codzon;
    });
    Control& second = w_.entry(named(glo->idfiscal2, "Id. fiscal 2:"), pro_.nit);
    if (has(CustomerUse::business)) second.beside();
    for (Control* id : {rif_, &second}) id->tip("Indique el número del identificador fiscal.");
}

void CustomerForm::addTypes() {
    std::vector<Choice> types;
    for (const char* type : {"Contribuyente", "Consumidor Final", "Exportacion", "Exento"})
        types.push_back({type, type});
    // A stored type outside the four becomes a fifth choice, so that the form can show it and
    // doesn't force another. An empty type adds none.
    if (std::ranges::none_of(types, [&](const Choice& c) { return pro_.tipocli == c.value.text; }) &&
        !pro_.tipocli.empty())
        types.push_back({pro_.tipocli, pro_.tipocli});  // stored by another program
    w_.option("Tipo cliente:", pro_.tipocli, types);
}

void CustomerForm::addWithholdings() {
    const bool rates = has(CustomerUse::twoPages);
    w_.check("Contribuyente especial", pro_.conespecial);
    if (rates)
        w_.entry("Retiene " + glo->idimpuesto + " %:", pro_.porretimp).beside().showIf([this] {
            return pro_.conespecial;
        });
    w_.check("Retención ISLR", pro_.calcimpuesto).tip("¿Se calcula retención impuesto ISLR?");
    if (!rates) return;
    Control& rate = w_.entry("% Retención ISLR:", pro_.porret).beside().locked(adding_ && !may::setIncomeTaxRate());
    rate.showIf([this] { return pro_.calcimpuesto; });
}

void CustomerForm::addTerms() {
    const auto allowed = [this] { return pro_.percredito; };
    // Here may hides the namespace of that name. Without it the check box is disabled, and limit
    // and days are locked.
    const bool may = dct->actcredito, all = has(CustomerUse::twoPages);
    w_.group("Crédito y precios");
    w_.check("¿Permite crédito?", pro_.percredito).enable(may);
    w_.entry("Límite:", pro_.limitecre).showIf(allowed).locked(!may).tip("Con 0, el crédito no tiene límite");
    w_.entry("Días:", pro_.diascre, "n3").beside().showIf(allowed).locked(!may);
    if (all) w_.entry("Tolerancia:", pro_.diasbloqueo, "n3").beside().showIf(allowed);
    w_.entry("% Dcto. parcial:", pro_.pormaxdespar).tip(partialDiscountTip);
    w_.entry("% global:", pro_.pormaxdesglo).beside().tip(globalDiscountTip);
    w_.entry("Clase:", pro_.clase).beside();
    if (all) w_.check("Aplicar descuento global por defecto en facturación", pro_.aplicadstofac);
    // The choice is open unless the window ties prices to a right; then dct->actprecio decides.
    w_.option("Tipo precio:", pro_.precio,
              {{"Libre", 0}, {glo->titprecio1, 1}, {glo->titprecio2, 2}, {glo->titprecio3, 3}})
        .enable(use_.price != CustomerUse::byRight || dct->actprecio);
}

void CustomerForm::addAlternateAddress() {
    w_.entry("Dirección alterna:", pro_.direccalterna1);
    w_.entry("", pro_.direccalterna2);
}

void CustomerForm::addPeople() {
    w_.group("Personas");
    w_.entry("F.Nacimiento cliente:", pro_.fechanac);
    w_.entry("Nombre contacto:", pro_.represen).selected([this] { lacksCode() || lacksName(); });
    w_.entry("Teléfono contacto:", pro_.numtelcontacto);
    w_.entry("F.Nacimiento contacto:", pro_.fecnaccontacto).beside();
    w_.entry("Nombre gerente:", pro_.nombregerente);
    w_.entry("Teléfono gerente:", pro_.numtelgerente);
    w_.entry("F.Nacimiento gerente:", pro_.fecnacgerente).beside();
}

void CustomerForm::addNotices() {
    w_.group("Avisos y entregas");
    addAlternateAddress();
    w_.entry("Mensaje de alerta:", pro_.mensafacturar).tip("Se muestra al comprar o vender; vacío, no hay aviso");
    // What follows is for text messages and is left out when this setting is off.
    if (!dct->act_msn) return;
    std::vector<Choice> prefixes{{"414", "414"}, {"424", "424"}, {"212", "212"}};
    // Takes 234 to 296 without 236 and 254, and from 250 on without the round tens: 240 stays, 250
    // and 260 don't.
    for (int prefix = 234; prefix <= 296; ++prefix)
        if (prefix != 236 && prefix != 254 && (prefix < 250 || prefix % 10))
            prefixes.push_back({std::to_string(prefix), std::to_string(prefix)});
    w_.drop("Prefijo telf.(SMS):", pro_.prefijo_movil, prefixes);
    w_.entry("Número telf.(SMS):", pro_.numero_movil).beside();
}

void CustomerForm::addPhoto() {
    // Dereferences code_ at once, so addCode must have run before.
    addPhotoField(w_, pro_.foto, *code_,
                  {'C', "Indique el código del cliente.", "Buscar foto cliente", "Seleccione la foto del cliente",
                   !has(CustomerUse::business) || (has(CustomerUse::terms) && !has(CustomerUse::twoPages))});
}

/** The name is typed in parts for some types of commerce, and for all while electronic invoices are being tried. */
bool CustomerForm::inParts() const {
    return has(CustomerUse::twoPages) && (tipc_.tipodescrip || (glo->impelectronica == 1 && glo->modoprueba == 1));
}

/**
 * Clears the names of regions that are not chosen, and composes the name from its parts. What each document asks of an
 * occasional customer's buyer is not needed here.
 */
void CustomerForm::follow() {
    if (pro_.prefijo_movil.empty()) pro_.prefijo_movil = "414";
    w_.computed([this] {
        for (qv::Text<40>* region : {&pro_.nombreegeo1, &pro_.nombreegeo2, &pro_.nombreegeo3})
            if (*region == noRegion) region->clear();
        // Parts that are all empty leave the name alone, so a customer stored with a whole name
        // doesn't lose it.
        if (const std::string name = nameOfParts(pro_); inParts() && !name.empty()) pro_.nombre = name;
        // Set again on each computation, as typing a question mark in front of the name lifts the
        // requirement.
        for (Control* field : {address_, phones_, rif_}) field->required(!occasional());
    });
}

/** Tells of the first region that lies elsewhere, and leaves it there: the one above it may be the wrong one. */
bool CustomerForm::checkRegions() {
    const auto belongs = [this](qv::Record& row, qv::Text<40>& region, const qv::TextField& parent) {
        // Parent and region are fields 0 and 1 of both records passed here, so one search serves
        // for either. A region left empty passes.
        row.field(0).write(qv::Value(parent));
        row.field(1).write(qv::Value(region));
        if (region.empty() || qv::get(row)) return true;
        return w_.passes({"«" + region + "» no pertenece a «" + std::string(qv::clip(parent.str())) + "».", region});
    };
    // The top region has nothing above it and isn't checked.
    return belongs(eng2_, pro_.nombreegeo2, pro_.nombreegeo1) && belongs(eng3_, pro_.nombreegeo3, pro_.nombreegeo2);
}

bool CustomerForm::lacksCode() {
    if (!pro_.codigo.empty() || w_.back()) return false;
    w_.refuse(*code_, noCode);
    return true;
}

/** Refuses a missing name. One that is typed in parts is missing while all of them are empty. */
bool CustomerForm::lacksName() {
    if (!(inParts() ? nameOfParts(pro_).empty() : pro_.nombre.empty()) || w_.back()) return false;
    w_.refuse(inParts() ? *firstName_ : *name_, "No ha indicado el nombre");
    return true;
}

/** Checks the required fields, in the order that users know. */
void CustomerForm::check() {
    const bool all = has(CustomerUse::twoPages);
    const auto missing = [this](Control* field, const char* complaint) {
        const bool ofBuyer = field == address_ || field == phones_ || field == rif_;
        if (!field->variable().empty() || (ofBuyer && occasional())) return false;
        w_.refuse(*field, complaint);
        return true;
    };
    // The chain stops at the first field that was refused, so one complaint appears. One-page
    // forms test the name right after the code and end with !all; the two-page form goes on to the
    // identifier's length and the regions, and tests the name last.
    if (missing(code_, noCode) || (!all && lacksName()) || missing(address_, "Indique la dirección del cliente") ||
        missing(seller_, "Indique el vendedor asignado al cliente") ||
        missing(zone_, "Indique la zona asignada al cliente.") || missing(rif_, "Indique el RIF del cliente") ||
        missing(phones_, noPhone) || !all)
        return;
    if (!w_.passes({checkIdLength(pro_.serfuma, pro_.rif.str()), pro_.rif})) return;
    if (checkRegions()) lacksName();
}

bool CustomerForm::store() {
    if (!w_.passes(checkTermsGranted(pro_, adding_))) return false;
    // Customer and additional rows are stored together or not at all.
    qv::inTransaction([this] {
        if (!adding_) return qv::update(pro_);
        qv::insert(pro_);
        for (ClientesAmpliada& row : waiting_) {
            // Set again, because the user may have changed the code after typing the row.
            row.codigo = pro_.codigo;
            qv::insert(row);
        }
    });
    return true;
}

void CustomerForm::settle() {
    settleCustomer(pro_, adding_);
    // A name typed whole leaves no parts behind; otherwise follow would replace it with them once
    // the name is typed in parts again.
    if (has(CustomerUse::twoPages) && !inParts())
        pro_.nombre1.clear(), pro_.nombre2.clear(), pro_.apellido1.clear(), pro_.apellido2.clear();
}

bool CustomerForm::run() {
    const auto own = [this] {
        // A new customer has no row yet, so his additional rows wait in waiting_. For a stored one
        // they are edited in the table itself, whether or not this form is saved.
        if (adding_)
            additionalFields(pro_, waiting_);
        else
            additionalFields(request_, pro_);
    };
    if (has(CustomerUse::additional) && glo->usacamposadd) w_.command(additionalName(), own).icon("list");
    w_.save(
          "&Aceptar", [this] { return store(); }, [this] { settle(); })
        .selected([this] {
            if (request_ != Request::View) check();
        })
        .accepted([this] {
            if (request_ != Request::View)
                fillEmptyRegions(pro_);  // also for the comparison with another station's row
        });
    w_.cancel("&Salir");
    if (!w_.run()) return false;
    if (request_ == Request::View) return true;
    // Leaves the code of the customer just saved in the shared session.
    glo->codigo = pro_.codigo;
    if (!use_.notifies) return true;
    // A null record in place of the earlier one tells customerNotices that the customer is new.
    for (const auto& [event, values] : customerNotices(pro_, adding_ ? nullptr : &before_)) notify(event, values);
    return true;
}

bool removeCustomer(ProCliML& pro) {
    Form w("Datos cliente", Request::Delete, pro, "Clientes_Frm");
    // An early test for the window; deleteCustomer tests again in its transaction, as a document
    // can be added meanwhile.
    w.keeps([&pro] { return customerKept(pro.codigo.str()) ? customerInUse : ""; });
    w.asks("¿Desea Ud. eliminar a " + pro.nombre + "?");
    w.deletes([&pro] { deleteCustomer(pro.codigo.str()); }).inUse(customerInUse);
    return w.run();
}

}  // namespace

bool customerForm(Request request, ProCliML& pro, const CustomerUse& use, const KnownBuyer& known) {
    const bool shows = use.requests != CustomerUse::adds;
    // With adds the window takes Insert alone, with maintains it takes every request; any other
    // value allows Insert and View.
    if (use.requests != CustomerUse::maintains && request != Request::Insert && !(request == Request::View && shows)) {
        message(shows ? "Esta ventana solo agrega y consulta clientes." : "Esta ventana solo agrega clientes.");
        return false;
    }
    return request == Request::Delete ? removeCustomer(pro) : CustomerForm(request, pro, use, known).run();
}

bool Clientes_Frm(Request request, ProCliML& pro) { return customerForm(request, pro, customerUses::full); }
bool ClientesEXPRESS_Frm(Request request, ProCliML& pro) { return customerForm(request, pro, customerUses::express); }

bool newCustomer(ProCliML& pro, const std::string& code) {
    // The form edits the caller's record directly, so a copy is needed to undo it, including the
    // proposed code.
    const ProCliML before = pro;
    pro.codigo = code;
    if (dct->cargaclirap ? ClientesEXPRESS_Frm(Request::Insert, pro) : Clientes_Frm(Request::Insert, pro)) return true;
    pro = before;
    return false;
}

}  // namespace shop
