#include <algorithm>
#include <vector>

#include "data/company/session.h"
#include "data/customers/additional.h"
#include "data/customers/codes.h"
#include "data/customers/customers.h"
#include "data/customers/notices.h"
#include "data/customers/rules.h"
#include "data/lookups/lookups.h"
#include "data/lookups/photo.h"
#include "data/tables/entidadgeo1.h"
#include "data/tables/entidadgeo2.h"
#include "data/tables/entidadgeo3.h"
#include "data/tables/tiposcomercio.h"
#include "data/tables/vendedores.h"
#include "data/tables/zonas.h"
#include "runtime/store/records.h"
#include "runtime/windows/browse.h"

using namespace ui;

namespace {

/** The one form of customers; CustomerUse says what a window of it has. */
class CustomerForm {
  public:
    CustomerForm(Request request, ProCliML& pro, const CustomerUse& use, const char* name)
        : request_(request), pro_(pro), use_(use), w_("Datos cliente", request, pro, name) {
        w_.titles("Incluyendo cliente", "Modificando cliente");
        if (adding_) beginCustomer(pro, use);
        before_ = pro;
        proposed_ = pro.codigo;
        use.fields == CustomerUse::all ? everything() : whatDocumentsNeed();
        follow();
    }
    bool run();

  private:
    void everything();
    void whatDocumentsNeed();

    // Groups of controls
    void code();
    void names();
    void address();
    void regions();
    void phones();
    void seller();
    void fiscal();
    void credit();
    void contact();
    void notices();

    void follow();
    void codeTyped();
    bool natural() const { return tipc_.tipodescrip || (glo->impelectronica == 1 && glo->modoprueba == 1); }
    bool nameless();
    void check();
    void checkRegions();
    bool store();

    const Request request_;
    const bool adding_ = request_ == Request::Insert;
    ProCliML& pro_;
    ProCliML before_;
    const CustomerUse& use_;
    qv::Text<25> proposed_;  // as tax identifier
    TiposComercio tipc_;
    Vendedores ven_;
    Zonas zon_;
    EntidadGeo1 eng1_;
    EntidadGeo2 eng2_;
    EntidadGeo3 eng3_;
    std::vector<ClientesAmpliada> waiting_;
    Form w_;
    Control *code_ = nullptr, *name_ = nullptr, *firstName_ = nullptr, *address_ = nullptr, *phones_ = nullptr;
    Control *seller_ = nullptr, *zone_ = nullptr, *rif_ = nullptr, *state_ = nullptr, *city_ = nullptr;
};

void CustomerForm::everything() {
    w_.tab("&1) Datos generales");
    w_.column();
    w_.group("Identificación");
    code();
    w_.entry("Tipo comercio:", pro_.tipocomercio).beside().upper().lookup(tipc_, TiposComercio_Brw);
    names();
    address();
    regions();
    phones();
    w_.entry("Fax:", pro_.numfax).beside().selected([this] {
        if (pro_.numtel.empty() && !w_.back()) w_.refuse(*phones_, "Indique el numero telefonico");
    });
    w_.entry("e-mail:", pro_.dircorreo);
    seller();
    w_.column();
    w_.group("Datos fiscales");
    fiscal();
    w_.group("Crédito y precios");
    credit();
    w_.tab("&2) Datos adicionales");
    w_.column(2);
    contact();
    notices();
    w_.column(1);
    photo(w_, pro_.foto, 'C', *code_, "Indique el código del cliente.");
    w_.tab("");
}

void CustomerForm::whatDocumentsNeed() {
    w_.column(2);
    w_.group();
    code();
    w_.entry("F.Nacimiento:", pro_.fechanac).beside();
    names();
    address();
    phones();
    seller();
    rif_ = &w_.entry(glo->idfiscal + ":", pro_.rif).required();
    w_.entry(glo->idfiscal2 + ":", pro_.nit).beside();
    w_.entry("% máximo dscto. parcial:", pro_.pormaxdespar).hidden(!dct->pormaxdespar);
    w_.entry("% máximo dscto. global:", pro_.pormaxdesglo).hidden(!dct->pormaxdesglo);
    w_.column(1);
    photo(w_, pro_.foto, 'C', *code_, "Indique el código del cliente.");
}

void CustomerForm::code() {
    code_ = &w_.entry("Código:", pro_.codigo).required().locked(!adding_).accepted([this] { codeTyped(); });
}

void CustomerForm::codeTyped() {
    if (w_.accepting() || !adding_ || pro_.codigo.empty()) return;
    ProCliML other;
    other.tipreg = 1;
    other.codigo = pro_.codigo;
    if (pro_.codigo == reservedCustomer) return w_.refuse(*code_, "Este código es erróneo");
    if (qv::get(other)) return w_.refuse(*code_, "Este código ya existe");
    if (pro_.rif.empty() || pro_.rif == proposed_) pro_.rif = pro_.codigo;
    proposed_ = pro_.codigo;
}

void CustomerForm::names() {
    const auto coded = [this] {
        if (pro_.codigo.empty() && !w_.back()) w_.refuse(*code_, "No ha indicado el código");
    };
    const auto parts = [this] { return natural(); };
    name_ = &w_.entry("Nombre:", pro_.nombre).required().enableIf([this] { return !natural(); }).selected(coded);
    if (use_.fields != CustomerUse::all) return;
    firstName_ = &w_.entry("1er. nombre:", pro_.nombre1).showIf(parts).selected(coded);
    w_.entry("2do. nombre:", pro_.nombre2).beside().showIf(parts);
    w_.entry("1er. apellido:", pro_.apellido1).showIf(parts);
    w_.entry("2do. apellido:", pro_.apellido2).beside().showIf(parts);
}

void CustomerForm::address() {
    address_ = &w_.entry("Dirección:", pro_.direcc1).required().tip("Indique la primera linea de la dirección");
    w_.entry("", pro_.direcc2).tip("Indique la segunda linea de la dirección");
}

void CustomerForm::regions() {
    const auto named = [](const qv::TextField& name, const char* otherwise) {
        return name.empty() ? std::string(otherwise) : name.str();
    };
    w_.entry(named(dct->nomdetdir1, "País:"), pro_.nombreegeo1).lookup(eng1_, SelectRegion1_Brw);
    state_ = &w_.entry(named(dct->nomdetdir2, "Estado:"), pro_.nombreegeo2)
                  .beside()
                  .lookup(eng2_, SelectRegion2_Brw)
                  .within(eng2_.nombreegeo1, pro_.nombreegeo1);
    city_ = &w_.entry(named(dct->nomdetdir3, "Ciudad:"), pro_.nombreegeo3)
                 .lookup(eng3_, SelectRegion3_Brw)
                 .within(eng3_.nombreegeo2, pro_.nombreegeo2);
    w_.entry("Código postal:", pro_.codigopostal).beside();
}

void CustomerForm::phones() { phones_ = &w_.entry("Teléfonos:", pro_.numtel).required(); }

/** Seller and zone. Who passes one of them without a choice gets its list. */
void CustomerForm::seller() {
    seller_ = &w_.entry("Vendedor:", pro_.codven).required().lookup(ven_, SelectVendedor);
    zone_ = &w_.entry("Zona:", pro_.codzon).required().lookup(zon_, Zonas_Brw).selected([this] {
        if (!pro_.codven.empty() || w_.back()) return;
        if (!SelectVendedor(Request::Select, ven_)) return w_.focus(*seller_);
        pro_.codven = ven_.codven;
    });
}

void CustomerForm::fiscal() {
    rif_ = &w_.entry(glo->idfiscal + ":", pro_.rif).required().selected([this] {
        if (!pro_.codzon.empty() || w_.back()) return;
        if (!Zonas_Brw(Request::Select, zon_)) return w_.focus(*zone_);
        pro_.codzon = zon_.codzon;
    });
    w_.entry(glo->idfiscal2 + ":", pro_.nit).beside();
    w_.option("Tipo identificación:", pro_.serfuma,
              {{"Física", 1}, {"Jurídica", 2}, {"DIMEX", 3}, {"NITE", 4}, {"Pasaporte", 9}});
    std::vector<Choice> types;
    for (const char* type : {"Contribuyente", "Consumidor Final", "Exportacion", "Exento"})
        types.push_back({type, type});
    if (std::ranges::none_of(types, [&](const Choice& c) { return pro_.tipocli == c.value.text; }) &&
        !pro_.tipocli.empty())
        types.push_back({pro_.tipocli, pro_.tipocli});  // stored by another program
    w_.option("Tipo cliente:", pro_.tipocli, types);
    w_.check("Contribuyente especial", pro_.conespecial);
    w_.entry("Retiene " + glo->idimpuesto + " %:", pro_.porretimp).beside().showIf([this] { return pro_.conespecial; });
    w_.check("Retención ISLR", pro_.calcimpuesto);
    w_.entry("% Retención ISLR:", pro_.porret).beside().showIf([this] { return pro_.calcimpuesto; });
}

void CustomerForm::credit() {
    const auto allowed = [this] { return pro_.percredito; };
    const bool may = dct->actcredito;
    w_.check("¿Permite crédito?", pro_.percredito).enable(may);
    w_.entry("Límite:", pro_.limitecre).showIf(allowed).locked(!may);
    w_.entry("Días:", pro_.diascre, "n3").beside().showIf(allowed).locked(!may);
    w_.entry("Tolerancia:", pro_.diasbloqueo, "n3").beside().showIf(allowed);
    w_.entry("% Dcto. parcial:", pro_.pormaxdespar);
    w_.entry("% global:", pro_.pormaxdesglo).beside();
    w_.entry("Clase:", pro_.clase).beside();
    w_.check("Aplicar descuento global por defecto en facturación", pro_.aplicadstofac);
    w_.option("Tipo precio:", pro_.precio,
              {{"Libre", 0}, {glo->titprecio1, 1}, {glo->titprecio2, 2}, {glo->titprecio3, 3}});
}

void CustomerForm::contact() {
    w_.group("Personas");
    w_.entry("F.Nacimiento cliente:", pro_.fechanac);
    w_.entry("Nombre contacto:", pro_.represen).selected([this] {
        if (w_.back()) return;
        if (pro_.codigo.empty()) return w_.refuse(*code_, "No ha indicado el código");
        nameless();
    });
    w_.entry("Teléfono contacto:", pro_.numtelcontacto);
    w_.entry("F.Nacimiento contacto:", pro_.fecnaccontacto);
    w_.entry("Nombre gerente:", pro_.nombregerente);
    w_.entry("Teléfono gerente:", pro_.numtelgerente);
    w_.entry("F.Nacimiento gerente:", pro_.fecnacgerente);
}

void CustomerForm::notices() {
    w_.group("Avisos y entregas");
    w_.entry("Dirección alterna:", pro_.direccalterna1);
    w_.entry("", pro_.direccalterna2);
    w_.entry("Mensaje de alerta:", pro_.mensafacturar).tip("Se muestra al comprar o vender; vacío, no hay aviso");
    if (!dct->act_msn) return;
    std::vector<Choice> prefixes{{"414", "414"}, {"424", "424"}, {"212", "212"}};
    for (int prefix = 234; prefix <= 296; ++prefix)
        if (prefix != 236 && prefix != 254 && (prefix < 250 || prefix % 10))
            prefixes.push_back({std::to_string(prefix), std::to_string(prefix)});
    w_.drop("Prefijo telf.(SMS):", pro_.prefijo_movil, prefixes);
    w_.entry("Número telf.(SMS):", pro_.numero_movil).beside();
}

/** Regions that are not chosen show nothing, and a name that has parts is made of them. */
void CustomerForm::follow() {
    if (pro_.prefijo_movil.empty()) pro_.prefijo_movil = "414";
    w_.computed([this] {
        for (qv::Text<40>* region : {&pro_.nombreegeo1, &pro_.nombreegeo2, &pro_.nombreegeo3})
            if (*region == noRegion) region->clear();
        if (const std::string name = nameOfParts(pro_); firstName_ && natural() && !name.empty()) pro_.nombre = name;
    });
}

void CustomerForm::checkRegions() {
    const auto misplaced = [this](qv::Record& row, const qv::TextField& region, const qv::TextField& parent,
                                  Control& field) {
        row.field(0).write(qv::Value(parent));
        row.field(1).write(qv::Value(region));
        if (region.empty() || qv::get(row)) return;
        w_.refuse(field, "«" + region + "» no pertenece a «" + std::string(qv::clip(parent.str())) + "».");
    };
    misplaced(eng2_, pro_.nombreegeo2, pro_.nombreegeo1, *state_);
    misplaced(eng3_, pro_.nombreegeo3, pro_.nombreegeo2, *city_);
}

/** A name that is made of parts is missing while all of them are empty, whatever it was before. */
bool CustomerForm::nameless() {
    const bool parts = firstName_ && natural();
    if (parts ? !nameOfParts(pro_).empty() : !pro_.nombre.empty()) return false;
    w_.refuse(parts ? *firstName_ : *name_, "No ha indicado el nombre");
    return true;
}

/** What is marked as required, in the order in which users know it. */
void CustomerForm::check() {
    const bool all = use_.fields == CustomerUse::all;
    const auto missing = [this](Control* field, const char* complaint) {
        if (!field->variable().empty()) return false;
        w_.refuse(*field, complaint);
        return true;
    };
    if (missing(code_, "No ha indicado el código") || (!all && nameless()) ||
        missing(address_, "Indique la dirección del cliente") ||
        missing(seller_, "Indique el vendedor asignado al cliente") ||
        missing(zone_, "Indique la zona asignada al cliente.") || missing(rif_, "Indique el RIF del cliente") ||
        missing(phones_, "Indique el numero telefonico") || !all)
        return;
    if (const std::string problem = idProblem(pro_.serfuma, pro_.rif.str()); !problem.empty())
        w_.refuse(*rif_, problem);
    checkRegions();
    nameless();
}

bool CustomerForm::store() {
    if (firstName_ && !natural())
        pro_.nombre1.clear(), pro_.nombre2.clear(), pro_.apellido1.clear(), pro_.apellido2.clear();
    qv::inTransaction([this] {
        if (!adding_) return qv::update(pro_);
        qv::insert(pro_);
        for (ClientesAmpliada& row : waiting_) {
            row.codigo = pro_.codigo;
            qv::insert(row);
        }
    });
    glo->codigo = pro_.codigo;
    for (const auto& [event, values] : customerNotices(pro_, adding_ ? nullptr : &before_)) notify(event, values);
    return true;
}

bool CustomerForm::run() {
    const std::string own = glo->nombretablaadic.empty() ? "Campos adicionales" : glo->nombretablaadic.str();
    w_.command(own, [this] { adding_ ? additionalFields(pro_, waiting_) : additionalFields(request_, pro_); })
        .icon("list")
        .hidden(!glo->usacamposadd);
    w_.save("&Aceptar", [this] { return store(); })
        .selected([this] {
            if (request_ != Request::View) check();
        })
        .accepted([this] {
            if (request_ != Request::View) settleCustomer(pro_, adding_);
        });
    w_.cancel("&Salir");
    return w_.run();
}

bool removeCustomer(ProCliML& pro) {
    Form w("Datos cliente", Request::Delete, pro, "Clientes_Frm");
    w.deletes([&pro] { return deleteCustomer(pro.codigo.str()), true; });
    return w.run();
}

}  // namespace

bool Clientes_Frm(Request request, ProCliML& pro) {
    if (request == Request::Delete) return removeCustomer(pro);
    return CustomerForm(request, pro, fullCustomer, "Clientes_Frm").run();
}

bool ClientesEXPRESS_Frm(Request request, ProCliML& pro) {
    if (request == Request::Change || request == Request::Delete) {
        message("Esta ventana solo agrega y consulta clientes.");
        return false;
    }
    return CustomerForm(request, pro, expressCustomer, "ClientesEXPRESS_Frm").run();
}

bool newCustomer(ProCliML& pro, const std::string& code) {
    const ProCliML before = pro;
    pro.codigo = code;
    if (dct->cargaclirap ? ClientesEXPRESS_Frm(Request::Insert, pro) : Clientes_Frm(Request::Insert, pro)) return true;
    pro = before;
    return false;
}
