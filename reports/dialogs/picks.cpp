#include <algorithm>

#include "data/company/session.h"
#include "data/tables/almacen.h"
#include "data/tables/centroscostos.h"
#include "data/tables/departml.h"
#include "data/tables/entidadgeo1.h"
#include "data/tables/entidadgeo2.h"
#include "data/tables/entidadgeo3.h"
#include "data/tables/grupos.h"
#include "data/tables/inventml.h"
#include "data/tables/lineas.h"
#include "data/tables/operaciones.h"
#include "data/tables/procliml.h"
#include "data/tables/secusuml.h"
#include "data/tables/vendedores.h"
#include "reports/dialogs/dialogs.h"
#include "runtime/store/records.h"
#include "runtime/windows/browse.h"
#include "runtime/windows/window.h"

namespace {

std::string heading(const PickList& list) {
    if (!list.heading.starts_with('=')) return list.heading;
    return std::string(qv::clip(dct->field(list.heading.substr(1)).read().text));
}

template <class Row>
constexpr bool (*noForm)(ui::Request, Row&) = nullptr;

/** The window of all lists. Regions show the children of the one chosen before, if there is one. */
template <class Row>
bool open(const PickList& list, Launch& run, qv::Record& record) {
    Row& row = static_cast<Row&>(record);
    ui::Browse w(heading(list), ui::Request::Select, row, {}, noForm<Row>, list.name);
    for (const PickList::Column& column : list.columns) w.rows.column(column.heading, row.field(column.field));
    if (*list.search) w.search(row.field(list.search));
    w.rows.where("lista", list.condition);
    if (*list.parent)
        if (const qv::Value parent = run.shared(list.parent, "text 40").read(); !parent.empty())
            w.rows.only(row.field(0), parent);
    return w.run();
}

/** Products and services stand on tabs of their own; the first one keeps to the categories chosen before. */
bool openProducts(const PickList& list, Launch& run, qv::Record& record) {
    InventML& inv = static_cast<InventML&>(record);
    const bool services = std::string_view(list.name) == "SelecServiciosDep";
    std::string range = services ? "INV:TIPINV = 1" : "INV:TIPINV = 0";
    for (const auto& [name, compares] : {std::pair{"GLO:CODCAT1D", " >= "}, {"GLO:CODCAT1H", " <= "}})
        if (const qv::Value code = run.shared(name, "text 19").read(); !code.empty())
            range += std::string(" and INV:CODIGO") + compares + inQuotes(code.text);
    ui::Browse w(heading(list), ui::Request::Select, inv, {}, noForm<InventML>, list.name);
    w.rows.column("Producto", inv.codpro);
    w.rows.column("Referencia", inv.codref);
    w.rows.column("Descripción", inv.descrip1);
    w.order("&1) Su Selección", InventML::keyinv04, "&Buscar:", range);
    if (!services) {
        w.order("&2) Por Referencia", InventML::keyinv05, "&Buscar:", "INV:TIPINV = 0 and INV:CODREF <> ''");
        w.order("&3) Servicios", InventML::keyinv04, "&Buscar:", "INV:TIPINV = 1");
    }
    w.search(inv.descrip1);
    return w.run();
}

/** A range of sellers: the chosen one, or all of them. */
void sellerRange(Launch& run, const qv::Record* chosen) {
    const std::string code =
        chosen ? chosen->field(chosen->table().name == std::string("SecUsuML") ? "CODUSER" : "CODVEN").read().text : "";
    run.shared("GLO:CODVENDES", "text 15").write(code);
    run.shared("GLO:CODVENHAS", "text 15").write(chosen ? code : "ZZZZZZZZZZZ");
}

void classifier(Launch& run, const qv::Record* chosen) {
    if (chosen) run.shared("Clasificador", "text 30").write(chosen->field("OPERACIONES").read());
}

void party(Launch& run, const qv::Record* chosen) {
    constexpr const char* names[][2] = {{"CodProveedor", "CODIGO"},
                                        {"NombrePro", "NOMBRE"},
                                        {"Direccion1", "DIRECC1"},
                                        {"Direccion2", "DIRECC2"},
                                        {"Telefono", "NUMTEL"},
                                        {"RIF", "RIF"},
                                        {"NIT", "NIT"}};
    for (const auto& [name, field] : names) run.set(name, chosen ? chosen->field(field).read() : qv::Value(""));
}

template <int level>
void region(Launch& run, const qv::Record* chosen) {
    const std::string name = "REGION" + std::to_string(level);
    if (chosen) run.shared(name, "text 40").write(chosen->field("NOMBREEGEO" + std::to_string(level)).read());
}

bool openParty(const PickList& list, Launch& run, qv::Record& record) {
    PickList side = list;
    const std::string condition = "PRO:TIPREG = " + run.shared("GLO:TIPREG", "byte").read().number.plain();
    side.condition = condition.c_str();
    return open<ProCliML>(side, run, record);
}

constexpr const char* available = "Registros disponibles";

const std::vector<PickList>& all() {
    static const std::vector<PickList> lists{{"SelecVENDEDOR",
                                              "Seleccionar vendedor",
                                              "@s15",
                                              available,
                                              {{"Código", "CODVEN"}, {"Descripción", "NOMBRE"}},
                                              "NOMBRE",
                                              "CODVEN",
                                              "",
                                              open<Vendedores>,
                                              Vendedores::description,
                                              "",
                                              sellerRange},
                                             {"SelecUSUARIOS",
                                              "Seleccionar usuario (Cajero)",
                                              "@s15",
                                              available,
                                              {{"Usuario", "CODUSER"}},
                                              "",
                                              "CODUSER",
                                              "",
                                              open<SecUsuML>,
                                              SecUsuML::description,
                                              "",
                                              sellerRange},
                                             {"SelecDepa",
                                              "Seleccionar depósito",
                                              "@s40",
                                              available,
                                              {{"Código", "CODIGO"}, {"Descripción", "NOMBRE"}},
                                              "NOMBRE",
                                              "CODIGO",
                                              "",
                                              open<Almacen>,
                                              Almacen::description},
                                             {"SeleccionarCLIENTES",
                                              "Seleccionar cliente",
                                              "@s25",
                                              available,
                                              {{"Código", "CODIGO"}, {"Descripción", "NOMBRE"}},
                                              "NOMBRE",
                                              "CODIGO",
                                              "PRO:TIPREG = 1 and PRO:CODIGO <> '..........'",
                                              open<ProCliML>,
                                              ProCliML::description},
                                             {"SeleccionarPROVEEDORES",
                                              "Seleccionar proveedor",
                                              "@s25",
                                              available,
                                              {{"Código", "CODIGO"}, {"Descripción", "NOMBRE"}},
                                              "NOMBRE",
                                              "CODIGO",
                                              "PRO:TIPREG = 0 and PRO:CODIGO <> '..........'",
                                              open<ProCliML>,
                                              ProCliML::description},
                                             {"SeleccProveedore",
                                              "Selecciona Proveedor",
                                              "@s15",
                                              available,
                                              {{"Código", "CODIGO"}, {"Descripción", "NOMBRE"}},
                                              "NOMBRE",
                                              "CODIGO",
                                              "",
                                              openParty,
                                              ProCliML::description,
                                              "",
                                              party},
                                             {"SeleCat1",
                                              "Seleccionar categoría 1",
                                              "@s15",
                                              "=NOMCAT1",
                                              {{"Código", "CODIGO"}, {"Nombre", "NOMBRE"}},
                                              "NOMBRE",
                                              "CODIGO",
                                              "",
                                              open<DepartML>,
                                              DepartML::description},
                                             {"SeleCat2",
                                              "Seleccionar categoría 2",
                                              "@s19",
                                              "=NOMCAT2",
                                              {{"Nombre", "GRUPOINV"}},
                                              "GRUPOINV",
                                              "GRUPOINV",
                                              "",
                                              open<Grupos>,
                                              Grupos::description},
                                             {"SeleCat3",
                                              "Seleccionar categoría 3",
                                              "@s19",
                                              "=NOMCAT3",
                                              {{"Nombre", "LINEAINV"}},
                                              "LINEAINV",
                                              "LINEAINV",
                                              "",
                                              open<Lineas>,
                                              Lineas::description},
                                             {"SelecCentroCosto",
                                              "Seleccionar Centro de Costo",
                                              "@s60",
                                              available,
                                              {{"Nombre Centro Costo", "CENTROCOSTO"}},
                                              "CENTROCOSTO",
                                              "CENTROCOSTO",
                                              "",
                                              open<CentrosCostos>,
                                              CentrosCostos::description},
                                             {"SelClasificador",
                                              "Seleccionar Clasificador",
                                              "@s2",
                                              available,
                                              {{"Clasificador de documento", "OPERACIONES"}},
                                              "",
                                              "OPERACIONES",
                                              "",
                                              open<Operaciones>,
                                              Operaciones::description,
                                              "",
                                              classifier},
                                             {"Selecc_Operacion",
                                              "Seleccionar operación",
                                              "@s30",
                                              "Clasificadores disponibles",
                                              {{"Clasificador de documento", "OPERACIONES"}},
                                              "",
                                              "OPERACIONES",
                                              "",
                                              open<Operaciones>,
                                              Operaciones::description},
                                             {"SelecInventarioDep",
                                              "Seleccionar producto",
                                              "@s15",
                                              "Selección de productos o servicios",
                                              {},
                                              "",
                                              "CODPRO",
                                              "",
                                              openProducts,
                                              InventML::description},
                                             {"SelecServiciosDep",
                                              "Seleccionar servicio",
                                              "@s15",
                                              "Selección de servicios",
                                              {},
                                              "",
                                              "CODPRO",
                                              "",
                                              openProducts,
                                              InventML::description},
                                             {"SelectRegion1REP_Brw",
                                              "Seleccionar región 1",
                                              "@s40",
                                              "=NOMDETDIR1",
                                              {{"", "NOMBREEGEO1"}},
                                              "",
                                              "NOMBREEGEO1",
                                              "",
                                              open<EntidadGeo1>,
                                              EntidadGeo1::description,
                                              "",
                                              region<1>},
                                             {"SelectRegion2REP_Brw",
                                              "Seleccionar región 2",
                                              "@s40",
                                              "=NOMDETDIR2",
                                              {{"", "NOMBREEGEO2"}},
                                              "",
                                              "NOMBREEGEO2",
                                              "",
                                              open<EntidadGeo2>,
                                              EntidadGeo2::description,
                                              "REGION1",
                                              region<2>},
                                             {"SelectRegion3REP_Brw",
                                              "Seleccionar región 3",
                                              "@s40",
                                              "=NOMDETDIR3",
                                              {{"", "NOMBREEGEO3"}},
                                              "",
                                              "NOMBREEGEO3",
                                              "",
                                              open<EntidadGeo3>,
                                              EntidadGeo3::description,
                                              "REGION2",
                                              region<3>}};
    return lists;
}

}  // namespace

const PickList* pickList(std::string_view name) {
    const auto found = std::ranges::find(all(), name, &PickList::name);
    return found == all().end() ? nullptr : &*found;
}

bool pick(const PickList& list, Launch& run, qv::Record& row) {
    const bool chosen = list.open(list, run, row);
    if (list.then) list.then(run, chosen ? &row : nullptr);
    return chosen;
}

ui::Control& codeField(ui::Window& w, Launch& run, const char* caption, const qv::Variable& code, const char* name) {
    const PickList& list = *pickList(name);
    const auto row = std::shared_ptr<qv::Record>(list.table().make());
    if (row->field("TIPREG")) row->field("TIPREG").write(list.name == std::string_view("SeleccionarCLIENTES"));
    const auto choose = [&run, &list, row, code] {
        row->field(list.answer).write(code.read());
        const bool chosen = list.open(list, run, *row);
        if (chosen) code.write(row->field(list.answer).read());
        return chosen;
    };
    ui::Control& entry = w.entry(caption, code, "s19");
    entry.pick(choose).accepted([&w, &entry, &list, row, code, choose] {
        row->field(list.answer).write(code.read());
        if (!code.empty() && !qv::get(*row) && !choose()) w.focus(entry);
    });
    return entry;
}
