#include "data/tables/servidores.h"
#include "data/lookups/lookups.h"
#include "data/lookups/photo.h"
#include "data/tables/detmovml.h"
#include "data/tables/serespecialidad.h"
#include "runtime/store/records.h"

using namespace ui;

namespace shop {

bool Seleccionar_Espec_Brw(Request request, SEREspecialidad& sesp) {
    Browse w("Especialidades", request, sesp, SEREspecialidad::keysesp01);
    w.rows.column("Especialidades", sesp.especialidad_me);
    return w.run();
}

static constexpr const char* inUse = "El servidor seleccionado posee movimientos, no puede ser eliminado.";

static bool onDocuments(const Servidores& svd) {
    DetMovML det;
    det.codser = svd.codser;
    return qv::first(det, DetMovML::keydet06, 1);
}

bool Servidores_Frm(Request request, Servidores& svd, bool clinic) {
    SEREspecialidad sesp;
    Form w("Servidores", request, svd);
    w.column(3);
    w.group("Datos generales");
    auto& code = w.entry("Código:", svd.codser).needed("No se permite código del servidor en blanco.");
    w.entry("Nombre:", svd.nombre).needed("No se permite nombre del servidor en blanco.");
    w.entry("Representante:", svd.represen);
    w.entry("Dirección:", svd.direcc1).needed("No ha indicado la dirección.");
    w.entry("", svd.direcc2);
    w.entry("Teléfonos:", svd.numtel).needed("No ha indicado el número de teléfono.");
    w.entry("Fax:", svd.numfax);
    w.entry("e-mail:", svd.dircorreo);
    w.entry("Clase:", svd.clase);
    w.group("Comisión");
    auto& percent = w.entry("Comisión %:", svd.porcomision, "n6.2");
    auto& amount = w.entry("Monto comisión:", svd.montocomision, "n12.2").beside();
    w.check("¿Se afecta por la retención por pago de tarjeta?", svd.loafectaret);
    w.column(2);
    w.group("Especialidad");
    w.entry("Especialidad:", svd.especialidad_me).required(clinic).lookup(sesp, Seleccionar_Espec_Brw);
    w.entry("Registro colegiado:", svd.regcolegio);
    w.entry("Certificado:", svd.certificado);
    w.memo("Horario de atención:", svd.horario_me, 3);
    photo(w, svd.foto, code, {'S', "Indique el código del servidor."});

    percent.accepted([&] {
        if (svd.porcomision && !w.accepting()) svd.montocomision = {};
    });
    amount.accepted([&] {
        if (svd.montocomision && !w.accepting()) svd.porcomision = {};
    });
    w.save("&Aceptar", {}).selected([&] {
        if (!svd.porcomision || !svd.montocomision) return;
        message("No se permite porcentaje y monto de comisión juntos. Seleccione uno solamente.");
        w.focus(percent);
    });
    w.taken("Este código ya existe", true);
    w.keeps([&] { return onDocuments(svd) ? inUse : ""; }).inUse(inUse);
    w.asks("¿Desea Ud. eliminar a " + svd.nombre + "?");
    w.stays();
    return w.run();
}

bool Servidores_Brw(Request request, Servidores& svd) {
    Browse w(
        "Servidores", request, svd, {}, +[](Request wanted, Servidores& row) { return Servidores_Frm(wanted, row); });
    w.rows.column("Código", svd.codser);
    w.rows.column("Descripción", svd.nombre, "s40");
    w.order("&1) Por código", Servidores::keysvd01);
    w.order("&2) Por descripción", Servidores::keysvd02);
    w.column();
    w.image(svd.foto).size(180, 180);
    return w.run();
}

}  // namespace shop
