/*
 * Lets users keep extra fields on customers, under titles that the company chooses. The settings
 * live in glo, which loadAdditionalSettings refreshes from the company's parameters; the form and
 * the lists take their titles from there. A stored customer's rows are edited in a browse on the
 * table, while those of a new one stay in a vector for the caller to store. Both ways end in the
 * same form, fields.
 */
#include "data/customers/additional.h"

#include "data/company/company.h"
#include "data/company/numbers.h"
#include "data/company/session.h"
#include "data/customers/customers.h"
#include "data/documents/kinds.h"
#include "data/users/permissions.h"
#include "runtime/store/records.h"
#include "runtime/values/text.h"
#include "runtime/windows/browse.h"

using namespace ui;

namespace shop {

namespace {

std::string listTitle() { return additionalName() + " disponibles..."; }

/** The form of one row of additional fields. With `waits` the row is only kept in the record. */
bool fields(Request request, ClientesAmpliada& cad, const std::string& customer, bool waits) {
    const std::string name = additionalName();
    Form w(name, request, cad, "Upd_CampoAdicional");
    w.titles("Agregando " + qv::lower(name), "Modificando " + qv::lower(name), listTitle());
    // The identifier is drawn when the form opens, also for a row that waits in memory, so whoever
    // stores the rows later need not assign one.
    if (request == Request::Insert) cad.idtablaadicional = GETNUMCONTROL() + "A";
    w.text("Cliente:", cad.codigo);
    if (!customer.empty()) w.text(customer).beside();
    const Glo& glo = *shop::glo;
    // Titles refer to glo and fields to cad, so the form edits the record directly. The first text
    // field has no switch and is shown whatever the settings say.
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
    for (const auto& f : all)
        if (f.shown) w.entry(f.title, f.field, f.field.kind == qv::Kind::decimal ? "n-17.2" : "");
    w.asks("¿Desea borrar " + (cad.string01.empty() ? "este registro" : cad.string01.str()) + "?");
    if (waits) w.waits();
    return w.run();
}

void columns(List& rows, ClientesAmpliada& cad) {
    rows.column(glo->nomcampotext1, cad.string01).width(24);
    rows.column(glo->nomcampotext2, cad.string02).width(24);
    rows.column(glo->nomcampotext3, cad.string03).width(24);
    rows.column("CODIGO", cad.codigo).width(16);
}

std::string nameOf(const ClientesAmpliada& cad) {
    // A supplier can have the same code, so the side is part of the key. Without a row the name is
    // empty and the form leaves it out.
    ProCliML pro;
    pro.tipreg = docSide::customer;
    pro.codigo = cad.codigo;
    return qv::get(pro) ? pro.nombre.str() : "";
}

}  // namespace

std::string additionalName() {
    return glo->nombretablaadic.empty() ? "Campos adicionales" : glo->nombretablaadic.str();
}

void loadAdditionalSettings() {
    const ParameML par = company();
    // Copies the settings whose source starts with one of the prefixes; the part after the colon
    // names the field of the parameters. A column from "PAR:USACAMPOSADD" is read from
    // USACAMPOSADD. A column without a source counts as empty text and is passed over.
    for (const qv::Column& column : Glo::description().columns)
        for (const char* own : {"PAR:USACAMPOSADD", "PAR:NOMBRETABLAADIC", "PAR:NOMCAMP", "PAR:VERCAMP"})
            if (const std::string_view from = column.from ? column.from : ""; from.starts_with(own))
                glo->field(column.name).write(par.field(from.substr(from.find(':') + 1)).read());
}

bool Upd_CampoAdicional(Request request, ClientesAmpliada& cad) { return fields(request, cad, nameOf(cad), false); }

bool Brw_SelecCampoAdd(Request request, ClientesAmpliada& cad) {
    // Copied first, because cad is also the record that the list works with; the filter below
    // needs the code it came with.
    const std::string customer = cad.codigo.str();
    Browse w(listTitle(), request, cad, ClientesAmpliada::keycad02, Upd_CampoAdicional);
    if (request == Request::Select) {
        w.rows.view().sort({{cad.string01}});  // at which the list opens
        if (!may::maintainFiles() && !dct->creacliente) w.insertButton.hidden();
    }
    columns(w.rows, cad);
    w.rows.only(cad.codigo, customer);
    w.consults();
    w.deleteButton.caption("&Eliminar");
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
    Window w(listTitle(), "Brw_SelecCampoAdd");
    List& rows = w.list(cad, waiting);
    columns(rows, cad);
    const auto edit = [&](Request request) {
        // The ui:: is needed, as the local edit hides that function. The name comes from pro,
        // because nameOf would find no row for a customer that isn't stored yet.
        ui::edit(w, rows, cad, waiting, request, [&](Request wanted) {
            cad.codigo = pro.codigo;
            return fields(wanted, cad, pro.nombre.str(), true);
        });
    };
    auto& add = w.command("&Agregar", [&] { edit(Request::Insert); }).icon("plus");
    auto& change = w.command("&Modificar", [&] { edit(Request::Change); }).icon("pencil");
    auto& remove = w.command("&Eliminar", [&] { edit(Request::Delete); }).icon("trash-2");
    maintain(rows, add, change, remove);
    rows.rows(8).on(key::BackTab, [&] { w.close(); });
    w.cancel("&Cerrar");
    w.run();
}

}  // namespace shop
