/*
 * Maintains service providers through one form that takes three shapes, each described by a
 * constant table of captions and switches. The public forms just pass their table to the shared
 * builder, which adds the groups of fields, the rules for saving and those for deleting.
 * Specialists are stored in a transaction that also creates their seller and supplier when these
 * are missing. The list of providers opens the general form and shows the photo of the current
 * row.
 */
#include "data/tables/servidores.h"
#include "data/documents/kinds.h"
#include "data/lookups/lookups.h"
#include "data/lookups/photo.h"
#include "data/tables/detmovml.h"
#include "data/tables/procliml.h"
#include "data/tables/serespecialidad.h"
#include "data/tables/vendedores.h"
#include "runtime/store/records.h"

using namespace ui;

namespace shop {

bool Seleccionar_Espec_Brw(Request request, SEREspecialidad& sesp) {
    Browse w("Especialidades", request, sesp, SEREspecialidad::keysesp01);
    w.rows.column("Especialidades", sesp.especialidad_me).empty("No hay especialidades registradas");
    return w.run();
}

namespace {

/** What tells the forms of service providers apart. */
struct ProviderKind {
    // The switches are read while the form is built and when it is saved. Those that a table does
    // not name keep the defaults given here, so a new switch needs a default that suits the
    // existing tables.
    const char *name, *title;
    struct Captions {
        const char *code, *percent, *amount, *certificate;
    } captions;
    const char* firstSpeciality = "";
    bool knownSpeciality = true;  // it is looked up; otherwise it is any text
    bool practice = true;         // fax, class, registration, certificate and hours
    bool business = false;        // representative, withholding and photo; address and phones are required
    bool user = false;
    bool oneCommission = false;  // of percent and amount, the later one holds
    bool staysOpen = false;      // for the next new provider
    bool sellsAndSupplies = false;
};
// Shared by specialists and instructors. The latter never show the certificate, since their table
// turns practice off.
constexpr ProviderKind::Captions editionCaptions{
    "Cód/Doc.Fiscal:", "% Comisión:", "Monto comisión (fijo):", "Certificado:"};
constexpr ProviderKind providers{.name = "Servidores_Frm",
                                 .title = "Servidores",
                                 .captions = {"Código:", "Comisión %:", "Monto comisión:", "Certificado:"},
                                 .business = true,
                                 .oneCommission = true,
                                 .staysOpen = true};
constexpr ProviderKind specialists{.name = "Servidores_Medicos_Frm",
                                   .title = "Servidores especialistas",
                                   .captions = editionCaptions,
                                   .firstSpeciality = "SELECCIONE",
                                   .user = true,
                                   .sellsAndSupplies = true};
// The speciality is free text here, so no list of specialities needs to exist.
constexpr ProviderKind instructors{.name = "Servidores_GYM_Frm",
                                   .title = "Servidores",
                                   .captions = editionCaptions,
                                   .firstSpeciality = "SELECCIONE",
                                   .knownSpeciality = false,
                                   .practice = false};

// Said both by the check before deleting and by the refusal for rows in use, so the user reads the
// same words either way.
constexpr const char* inUse = "El servidor seleccionado posee movimientos, no puede ser eliminado.";

// One line of a document with this code is enough, so nothing is counted. The search uses a record
// of its own and leaves the form's untouched.
bool onDocuments(const Servidores& svd) {
    DetMovML det;
    det.codser = svd.codser;
    return qv::first(det, DetMovML::keydet06, 1);
}

// The seller gets the provider's own code, which is what links the two. One that already exists is
// left as it is, so later changes of the provider's name or phone do not reach it.
void addSellerIfMissing(const Servidores& svd) {
    Vendedores ven;
    ven.codven = svd.codser;
    if (qv::get(ven)) return;
    // The seller takes 40 characters of the name at most.
    ven.nombre = qv::first(svd.nombre.str(), 40);
    ven.direcc1 = svd.direcc1;
    ven.direcc2 = svd.direcc2;
    ven.numtel = svd.numtel;
    ven.numfax = svd.numfax;
    ven.dircorreo = svd.dircorreo;
    qv::insert(ven);
}

// Works as for the seller, but customers and suppliers share a table: the kind must be set before
// the search, or a customer with the same code could be taken for the supplier.
void addSupplierIfMissing(const Servidores& svd) {
    ProCliML pro;
    pro.tipreg = docSide::supplier;
    pro.codigo = svd.codser;
    if (qv::get(pro)) return;
    pro.nombre = svd.nombre;
    pro.direcc1 = svd.direcc1;
    pro.direcc2 = svd.direcc2;
    pro.numtel = svd.numtel;
    // The code doubles as fiscal number, as the caption "Cód/Doc.Fiscal:" tells the user.
    pro.rif = svd.codser;
    pro.tipopro = "Nacional";
    // A supplier made here has no region yet, so all three levels get the reserved name.
    pro.nombreegeo1 = pro.nombreegeo2 = pro.nombreegeo3 = noRegion;
    qv::insert(pro);
}

/** Stores the specialist with his seller and his supplier, or throws and leaves the record as it was typed. */
void storeSpecialist(Request request, Servidores& svd) {
    // The work is done on a copy, because storing may change the record. It is filled inside the
    // transaction, so each run of the block starts from what was typed.
    Servidores stored;
    qv::inTransaction([&] {
        stored = svd;
        if (request == Request::Insert)
            qv::insert(stored);
        else
            qv::update(stored);
        // Runs after a change as well as after an insertion: a specialist whose seller or supplier
        // is gone gets a new one the next time he is saved.
        addSellerIfMissing(stored);
        addSupplierIfMissing(stored);
    });
    // Reached only when the transaction has not thrown, so svd never shows a row that was rolled
    // back.
    svd = stored;
}

/** Answers the field of the code. */
Control& addGeneralFields(Form& w, const ProviderKind& kind, Servidores& svd) {
    w.group("Datos generales");
    auto& code = w.entry(kind.captions.code, svd.codser).needed("No se permite código del servidor en blanco.");
    code.tip("Código");
    auto& name = w.entry("Nombre:", svd.nombre).tip("Indique el Nombre");
    name.needed("No se permite nombre del servidor en blanco.");
    if (kind.business) w.entry("Representante:", svd.represen);
    auto& address = w.entry("Dirección:", svd.direcc1).tip("Indique la primera línea de la dirección");
    w.entry("", svd.direcc2).tip("Indique la segunda línea de la dirección");
    auto& phones = w.entry("Teléfonos:", svd.numtel).tip("Ingrese los números telefónicos");
    // The fields exist in all three forms; only the general one insists on them.
    if (kind.business) {
        address.needed("No ha indicado la dirección.");
        phones.needed("No ha indicado el número de teléfono.");
    }
    if (kind.practice) w.entry("Fax:", svd.numfax).tip("Número de Fax");
    w.entry("e-mail:", svd.dircorreo).tip("Dirección de Correo electrónico");
    if (kind.practice) w.entry("Clase:", svd.clase).tip("Clase");
    return code;
}

void addCommissionFields(Form& w, const ProviderKind& kind, Servidores& svd) {
    w.group("Comisión");
    auto& percent = w.entry(kind.captions.percent, svd.porcomision, "n6.2").tip("Porcentaje de Comisión");
    auto& amount = w.entry(kind.captions.amount, svd.montocomision, "n12.2").beside().tip("Monto Comisión");
    if (kind.business) w.check("¿Se afecta por la retención por pago de tarjeta?", svd.loafectaret);
    if (!kind.oneCommission) return;
    // A percentage typed over a fixed amount clears it: with 50 as amount, typing 10 here leaves
    // 10 % and 0. Typing 0 clears nothing. While the whole form is being accepted neither field
    // clears the other, so that the check on saving can still see both.
    percent.accepted([&] {
        if (svd.porcomision && !w.accepting()) svd.montocomision = {};
    });
    amount.accepted([&] {
        if (svd.montocomision && !w.accepting()) svd.porcomision = {};
    });
}

// The record sesp comes from the caller because the lookup uses it while the form runs, after this
// function has returned.
void addSpecialityFields(Form& w, const ProviderKind& kind, Servidores& svd, SEREspecialidad& sesp) {
    if (kind.practice) w.column(2);
    w.group("Especialidad");
    auto& speciality = w.entry("Especialidad:", svd.especialidad_me).tip("Especialidad");
    if (kind.knownSpeciality) speciality.lookup(sesp, Seleccionar_Espec_Brw);
    // The form of instructors ends with the speciality.
    if (!kind.practice) return;
    w.entry("Registro colegiado:", svd.regcolegio).tip("Registro colegio");
    w.entry(kind.captions.certificate, svd.certificado).tip("Certificado");
    w.memo("Horario de atención:", svd.horario_me, 3).tip("Horarios del médico");
    if (!kind.user) return;
    w.group();
    w.entry("Usuario para acceso a 'consulta':", svd.coduser);
}

/** Where no speciality can be chosen, none is asked for. */
bool asksSpeciality(const ProviderKind& kind) {
    SEREspecialidad any;
    // Free text needs no table, so it is not read then. Otherwise one row of any speciality is
    // enough.
    return !kind.knownSpeciality || qv::first(any, {});
}

// Builds the form and runs it. The groups must be added in this order, as it is the order in which
// the user meets them, and the photo needs the code field that the first group answers.
bool providerForm(const ProviderKind& kind, Request request, Servidores& svd) {
    SEREspecialidad sesp;
    Form w(kind.title, request, svd, kind.name);
    // A speciality that the caller has already put in the record is kept.
    if (request == Request::Insert && svd.especialidad_me.empty() && asksSpeciality(kind))
        svd.especialidad_me = kind.firstSpeciality;
    w.column(3);
    auto& code = addGeneralFields(w, kind, svd);
    addCommissionFields(w, kind, svd);
    addSpecialityFields(w, kind, svd, sesp);
    if (kind.business) addPhotoField(w, svd.foto, code, {'S', "Indique el código del servidor."});

    // Stays empty for the general form and for instructors; only specialists need more than their
    // own row stored.
    Hook<bool()> store;
    if (kind.sellsAndSupplies) store = [&] { storeSpecialist(request, svd); };
    // Catches the pair that the fields did not clear, such as a row stored earlier with 10 % and
    // an amount of 50. The message leads to the percentage. With either of them at 0 the form
    // passes.
    w.save("&Aceptar", std::move(store)).selected([&] {
        if (kind.oneCommission && svd.porcomision && svd.montocomision)
            w.passes(
                {"No se permite porcentaje y monto de comisión juntos. Seleccione uno solamente.", svd.porcomision});
    });
    w.taken("Este código ya existe", true);
    // The first asks the documents by itself, the second words the refusal when other rows refer
    // to this one.
    w.keeps([&] { return onDocuments(svd) ? inUse : ""; }).inUse(inUse);
    w.asks("¿Desea Ud. eliminar a " + svd.nombre + "?");
    if (kind.staysOpen) w.stays();
    return w.run();
}

}  // namespace

// The table is fixed here so that the function has the shape that lists and lookups expect of a
// form, as in Servidores_Brw.
bool Servidores_Frm(Request request, Servidores& svd) { return providerForm(providers, request, svd); }
bool Servidores_Medicos_Frm(Request request, Servidores& svd) { return providerForm(specialists, request, svd); }
bool Servidores_GYM_Frm(Request request, Servidores& svd) { return providerForm(instructors, request, svd); }

bool Servidores_Brw(Request request, Servidores& svd) {
    // No key is given here because the two orders below bring their own.
    Browse w("Servidores", request, svd, {}, Servidores_Frm);
    w.rows.column("Código", svd.codser);
    w.rows.column("Descripción", svd.nombre, "s40");
    w.order("&1) Por código", Servidores::keysvd01);
    w.order("&2) Por descripción", Servidores::keysvd02);
    w.column();
    w.image(svd.foto).size(180, 180);
    return w.run();
}

}  // namespace shop
