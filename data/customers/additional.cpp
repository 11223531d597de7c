#include "data/customers/additional.h"

#include "data/company/numbers.h"
#include "data/company/session.h"
#include "data/customers/customers.h"
#include "runtime/store/records.h"
#include "runtime/values/text.h"
#include "runtime/windows/browse.h"

using namespace ui;

namespace {

std::string setName() { return glo->nombretablaadic.empty() ? "Campos adicionales" : glo->nombretablaadic.str(); }

/** One row; a waiting one is only kept in the record. */
bool fields(Request request, ClientesAmpliada& cad, const std::string& customer, bool waits) {
    Form w(setName(), request, cad, "Upd_CampoAdicional");
    w.titles("Agregando " + qv::lower(setName()), "Modificando " + qv::lower(setName()), setName() + " disponibles...");
    if (request == Request::Insert) cad.idtablaadicional = GETNUMCONTROL() + "A";
    w.text("Cliente:", cad.codigo);
    if (!customer.empty()) w.text(customer);
    const Glo& glo = *::glo;
    const struct {
        const qv::TextField& title;
        qv::Variable field;
        bool shown;
    } all[] = {
        {glo.nomcampotext1, cad.string01, true},
        {glo.nomcampotext2, cad.string02, glo.vercampoadtxt2 != 0},
        {glo.nomcampotext3, cad.string03, glo.vercampoadtxt3 != 0},
        {glo.nomcampotext4, cad.string04, glo.vercampoadtxt4 != 0},
        {glo.nomcampotext5, cad.string05, glo.vercampoadtxt5 != 0},
        {glo.nomcampotext6, cad.string06, glo.vercampoadtxt6 != 0},
        {glo.nomcampofec1, cad.fecha01, glo.vercampoadfec1 != 0},
        {glo.nomcampofec2, cad.fecha02, glo.vercampoadfec2 != 0},
        {glo.nomcamponum1, cad.numero01, glo.vercampoadnum1 != 0},
        {glo.nomcamponum2, cad.numero02, glo.vercampoadnum2 != 0},
    };
    for (const auto& f : all) w.entry(f.title, f.field).hidden(!f.shown);
    const auto kept = [] { return true; };
    if (waits) w.save("&Aceptar", kept).tip("Acepta datos y cierra ventana"), w.deletes(kept);
    return w.run();
}

void columns(List& rows, ClientesAmpliada& cad) {
    rows.column(glo->nomcampotext1, cad.string01).width(24);
    rows.column(glo->nomcampotext2, cad.string02).width(24);
    rows.column(glo->nomcampotext3, cad.string03).width(24);
    rows.column("CODIGO", cad.codigo).width(16);
}

std::string nameOf(const ClientesAmpliada& cad) {
    ProCliML pro;
    pro.tipreg = 1;
    pro.codigo = cad.codigo;
    return qv::get(pro) ? pro.nombre.str() : "";
}

}  // namespace

bool Upd_CampoAdicional(Request request, ClientesAmpliada& cad) { return fields(request, cad, nameOf(cad), false); }

bool Brw_SelecCampoAdd(Request request, ClientesAmpliada& cad) {
    const std::string customer = cad.codigo.str();
    Browse w(setName() + " disponibles...", request, cad, ClientesAmpliada::keycad02, Upd_CampoAdicional);
    columns(w.rows, cad);
    w.rows.only(cad.codigo, customer);
    w.consults();
    w.exitButton.caption("&Cerrar");
    return w.run();
}

void additionalFields(Request request, const ProCliML& pro) {
    ClientesAmpliada cad;
    cad.codigo = pro.codigo;
    Brw_SelecCampoAdd(request == Request::View ? Request::View : Request::Change, cad);
}

void additionalFields(const ProCliML& pro, std::vector<ClientesAmpliada>& waiting) {
    ClientesAmpliada cad;
    Window w(setName() + " disponibles...", "Brw_SelecCampoAdd");
    List& rows = w.list(cad, waiting);
    columns(rows, cad);
    const auto edit = [&](Request request) {
        const int at = rows.row();
        w.focus(rows);
        if (request == Request::Insert) cad.clear(), cad.codigo = pro.codigo;
        if (!fields(request, cad, pro.nombre.str(), true)) return rows.reload();
        if (request == Request::Insert)
            waiting.push_back(cad);
        else if (request == Request::Change)
            waiting[static_cast<std::size_t>(at)] = cad;
        else
            waiting.erase(waiting.begin() + at);
        rows.reload();
    };
    auto& add = w.command("&Agregar", [&] { edit(Request::Insert); }).icon("plus");
    auto& change = w.command("&Modificar", [&] { edit(Request::Change); }).icon("pencil");
    auto& remove = w.command("&Eliminar", [&] { edit(Request::Delete); }).icon("trash-2");
    maintain(rows, add, change, remove);
    w.cancel("&Cerrar");
    w.run();
}
