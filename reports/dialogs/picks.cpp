/*
 * Offers the lists from which a report takes a code, both as windows that a print format opens by
 * name and as the list behind an entry of another window. One static table describes each list:
 * its rows, its columns, its answer and what else it writes to the run. addPickList and codeField
 * look the list up there, make a row of its table and call its open function, which builds the
 * browse and passes it to show. The choice comes back in that same row object, from which the
 * caller reads the answer.
 */
#include <algorithm>

#include "data/company/session.h"
#include "data/products/stock.h"
#include "data/tables/almacen.h"
#include "data/tables/bancos.h"
#include "data/tables/beneficiarios.h"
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
#include "data/tables/serbaremosa.h"
#include "data/tables/serespecialidad.h"
#include "data/tables/servidores.h"
#include "data/tables/tipostar.h"
#include "data/tables/tiptran.h"
#include "data/tables/vendedores.h"
#include "data/tables/zonas.h"
#include "reports/dialogs/dialogs.h"
#include "runtime/store/records.h"
#include "runtime/windows/browse.h"

namespace shop::reports {

namespace {

constexpr const char* wholeKind = "text 100";

// left: closed without a choice; all: Esc in a list that offers all; chosen: the row holds the
// answer. Only left counts as cancelled.
enum class Picked { left, all, chosen };

// The entries in pickList fill these fields by position, so a field inserted in the middle would
// shift the values after it. table and open are not given there; over sets them.
struct PickList {
    const char* name;     // by which formats call it
    const char* caption;  // in the designer
    const char* heading;  // "=NOMCAT2": as the company calls it
    const char* answer;   // the field whose value the format gets
    int width;            // of that value
    struct Column {
        const char *heading, *field;
    };
    std::vector<Column> columns;
    const char* search = "";                         // the field that its search looks through; empty: it has none
    const char* condition = "";                      // which rows
    enum { plain, offersAll, region } kind = plain;  // offersAll: Esc means all of them
    void (*narrow)(ui::Browse&, ReportRun&, qv::Record&) = nullptr;  // what the run has to say about its rows
    void (*then)(ReportRun&, const qv::Record* chosen) = nullptr;    // what else it leaves; null: nothing was chosen
    const char* whole = "";  // the variable that gets the whole answer, where `width` is too short for it
    const qv::Table* table = nullptr;
    Picked (*open)(const PickList&, ReportRun&, qv::Record&) = nullptr;
};

std::string companyWord(std::string_view name) { return std::string(qv::clip(dct->field(name).read().text)); }

/** The one window of all pick lists. */
Picked show(ui::Browse& w, const PickList& list, ReportRun& run, qv::Record& row) {
    for (const PickList::Column& column : list.columns) w.rows.column(column.heading, row.field(column.field));
    if (*list.search) w.search(row.field(list.search));
    w.rows.where("lista", list.condition);
    // Runs after the list's own columns and condition are in place, and can add tabs, a further
    // filter or a title.
    if (list.narrow) list.narrow(w, run, row);
    bool all = false;
    if (list.kind == PickList::offersAll) {
        w.text("[Esc] para seleccionar todos.").tone(ui::Tone::muted);
        // The result of w.run() alone cannot tell this way out from leaving the list, so the flag
        // does.
        w.rows.on(ui::key::Esc, [&] { all = true, w.close(); });
    }
    const Picked picked = w.run() ? Picked::chosen : all ? Picked::all : Picked::left;
    // Called on each way out. Without a chosen row it gets null, so leaving the list writes the
    // same values as taking all.
    if (list.then) list.then(run, picked == Picked::chosen ? &row : nullptr);
    return picked;
}

// Completes a table entry with the two things that depend on its row type: the table's description
// and the function that opens a browse of that type. The cast to Row needs a row made by this
// list's own table. The lambda captures nothing, so it converts to a plain function pointer and
// gets its list as an argument.
template <class Row>
PickList over(PickList list) {
    list.table = &Row::description();
    list.open = [](const PickList& own, ReportRun& run, qv::Record& row) {
        // The heading is resolved at each opening, because the list table is built only once:
        // "=NOMCAT2" shows the text in dct's field NOMCAT2.
        ui::Browse w(*own.heading == '=' ? companyWord(own.heading + 1) : own.heading, ui::Request::Select,
                     static_cast<Row&>(row), {}, static_cast<bool (*)(ui::Request, Row&)>(nullptr), own.name);
        return show(w, own, run, row);
    };
    return list;
}

// ---- which rows

/** Limits the first tab to the category that was chosen before, if any. */
void ofCategory(ui::Browse& w, ReportRun& run, std::string rows) {
    // With category "A1" chosen, the services tab gets INV:TIPINV = 1 and INV:CODIGO = the
    // constant for A1. An empty variable leaves only the first condition.
    if (const qv::Value code = run.shared("GLO:CODCAT1D", "text 19").read(); !code.empty())
        rows += " and INV:CODIGO = " + print::constantOf(code.text);
    w.order("&1) Su Selección", InventML::keyinv04, "&Buscar:", rows);
}

void services(ui::Browse& w, ReportRun& run, qv::Record&) { ofCategory(w, run, "INV:TIPINV = 1"); }

void products(ui::Browse& w, ReportRun& run, qv::Record&) {
    // Only this tab follows the chosen category; the two added after it ignore it.
    ofCategory(w, run, "INV:TIPINV = 0");
    w.order("&2) Por Referencia", InventML::keyinv05, "&Buscar:", "INV:TIPINV = 0 and INV:CODREF <> ''");
    w.order("&3) Servicios", InventML::keyinv04, "&Buscar:", "INV:TIPINV = 1");
}

void kindsOfDocument(ui::Browse& w, ReportRun&, qv::Record&) {
    w.order("&1) Primarios", TipTran::keytip01, "&Buscar:", "TIP:TIPDOC = 1");
    w.order("&2) Secundarios", TipTran::keytip01, "&Buscar:", "TIP:TIPDOC = 2");
}

void cashiers(ui::Browse& w, ReportRun&, qv::Record&) {
    w.order("&1) Por Código", SecUsuML::keysec01);
    w.order("&2) Por Nombre", SecUsuML::keysec02);
}

void byCodeOrDescription(ui::Browse& w, ReportRun&, qv::Record&) {
    w.order("&1) Por Código", InventML::keyinv01, "&Buscar código:");
    w.order("&2) Por Descripción", InventML::keyinv02, "&Buscar descripción:");
}

void ofSide(ui::Browse& w, ReportRun& run, qv::Record& row) {
    // GLO:TIPREG must be set before the list opens. It selects the side of the table: 0 for
    // suppliers and 1 for clients, as in the conditions of those two lists.
    w.rows.only(row.field("TIPREG"), run.shared("GLO:TIPREG", "byte").read());
}

/** Limits the list to the regions inside the one that was chosen before, if any. */
template <int level>
void ofParent(ui::Browse& w, ReportRun& run, qv::Record& row) {
    const std::string above = std::to_string(level - 1);
    w.title(companyWord("NOMDETDIR" + std::to_string(level)) + " de " + companyWord("NOMDETDIR" + above));
    // Relies on the list one level up having written its variable. While REGION1 is empty, the
    // list of level 2 is not narrowed.
    if (qv::Value parent = run.shared("REGION" + above, "text 40").read(); !parent.empty())
        w.rows.only(row.field("NOMBREEGEO" + above), std::move(parent));
}

// ---- what they leave

/** Sets the range of sellers or users to the chosen one, or to all of them. */
void sellerRange(ReportRun& run, const qv::Record* chosen) {
    // Reads the first column of the primary key instead of a named field, so one function serves
    // sellers and users, whose code fields have different names. Choosing "07" gives the range 07
    // to 07; no choice gives empty to the row of Zs.
    const std::string code = chosen ? chosen->field(chosen->table().primary()->parts.front().column).read().text : "";
    run.shared("GLO:CODVENDES", "text 15").write(code);
    run.shared("GLO:CODVENHAS", "text 15").write(chosen ? code : "ZZZZZZZZZZZ");
}

/** 1 stands for all warehouses, 2 to 6 for "01" to "05". */
void warehouseChoice(ReportRun& run, const qv::Record* chosen) {
    InventML any;
    const qv::Value code = chosen ? chosen->field("CODIGO").read() : qv::Value("");
    // stockIn serves only as a test of the code here, so a blank product is enough. "03" is
    // written as 3 + 1 = 4.
    run.shared("GLO:SELECCIONDEPOSITO", "byte").write(stockIn(any, code.text) ? code.asNumber() + 1 : qv::Number(1));
}

void speciality(ReportRun& run, const qv::Record* chosen) {
    run.set("Especialidad", chosen ? chosen->field("ESPECIALIDAD_ME").read() : qv::Value(""));
}

void party(ReportRun& run, const qv::Record* chosen) {
    constexpr const char* names[][2] = {{"CodProveedor", "CODIGO"},
                                        {"NombrePro", "NOMBRE"},
                                        {"Direccion1", "DIRECC1"},
                                        {"Direccion2", "DIRECC2"},
                                        {"Telefono", "NUMTEL"},
                                        {"RIF", "RIF"},
                                        {"NIT", "NIT"}};
    // Each variable is written even without a choice, so no detail of an earlier party stays
    // behind.
    for (const auto& [name, field] : names) run.set(name, chosen ? chosen->field(field).read() : qv::Value(""));
}

template <int level>
void region(ReportRun& run, const qv::Record* chosen) {
    const std::string own = std::to_string(level);
    // ofParent reads this variable for the level below, so regions must be asked from level 1 on.
    // Leaving the list empties the variable, which lifts that limit.
    run.shared("REGION" + own, "text 40").write(chosen ? chosen->field("NOMBREEGEO" + own).read() : qv::Value(""));
}

// Finds a list by its exact name, or returns null. The table is static, built at the first call
// and then kept, so callbacks and Code objects may hold pointers and references to its entries.
const PickList* pickList(std::string_view name) {
    constexpr const char *available = "Registros Disponibles", *andSoOn = "Registros Disponibles...";
    constexpr auto plain = PickList::plain, all = PickList::offersAll, place = PickList::region;
    using Columns = std::vector<PickList::Column>;
    // Column sets that several lists share. Their order matters: codeField shows the last column
    // as the name beside the code.
    static const Columns named{{"Código", "CODIGO"}, {"Descripción", "NOMBRE"}},
        classifiers{{"Clasificador de documento", "OPERACIONES"}},
        described{{"Código", "CODPRO"}, {"Descripción", "DESCRIP1"}},
        goods{{"Producto", "CODPRO"}, {"Referencia", "CODREF"}, {"Descripción", "DESCRIP1"}};
    // clang-format off
    static const PickList lists[] = {
        over<Vendedores>({"SelecVENDEDOR", "Seleccionar vendedor", andSoOn, "CODVEN", 15,
                          {{"Código", "CODVEN"}, {"Descripción", "NOMBRE"}}, "NOMBRE", "", all, nullptr, sellerRange}),
        over<SecUsuML>({"SelecUSUARIOS", "Seleccionar usuario (Cajero)", andSoOn, "CODUSER", 15,
                        {{"Usuario", "CODUSER"}}, "", "", all, nullptr, sellerRange}),
        over<Almacen>({"SelecDepa", "Seleccionar depósito", andSoOn, "CODIGO", 40, named, "NOMBRE"}),
        over<ProCliML>({"SeleccionarCLIENTES", "Seleccionar cliente", andSoOn, "CODIGO", 25, named, "NOMBRE",
                        "PRO:TIPREG = 1 and PRO:CODIGO <> '..........'"}),
        over<ProCliML>({"SeleccionarPROVEEDORES", "Seleccionar proveedor", available, "CODIGO", 25, named, "NOMBRE",
                        "PRO:TIPREG = 0 and PRO:CODIGO <> '..........'"}),
        over<ProCliML>({"SeleccProveedore", "Selecciona Proveedor", andSoOn, "CODIGO", 25, named, "NOMBRE",
                        "PRO:CODIGO <> '..........'", plain, ofSide, party}),
        over<DepartML>({"SeleCat1", "Seleccionar categoría 1", "=NOMCAT1", "CODIGO", 15, named, "NOMBRE"}),
        over<Grupos>({"SeleCat2", "Seleccionar categoría 2", "=NOMCAT2", "GRUPOINV", 19,
                      {{"Nombre", "GRUPOINV"}}, "GRUPOINV"}),
        over<Lineas>({"SeleCat3", "Seleccionar categoría 3", "=NOMCAT3", "LINEAINV", 19,
                      {{"Nombre", "LINEAINV"}}, "LINEAINV"}),
        over<CentrosCostos>({"SelecCentroCosto", "Seleccionar Centro de Costo", available, "CENTROCOSTO", 60,
                             {{"Nombre Centro Costo", "CENTROCOSTO"}}, "CENTROCOSTO"}),
        over<Operaciones>({"SelClasificador", "Seleccionar Clasificador", available, "OPERACIONES", 2, classifiers,
                           "", "", all, nullptr, nullptr, "Clasificador"}),
        over<Operaciones>({"Selecc_Operacion", "Seleccionar operación", "Clasificadores disponibles...",
                           "OPERACIONES", 30, classifiers}),
        over<InventML>({"SelecInventarioDep", "Seleccionar producto",
                        "Selección de Productos o Servicios Disponibles...", "CODPRO", 15, goods, "DESCRIP1", "",
                        plain, products}),
        over<InventML>({"SelecServiciosDep", "Seleccionar servicio", "Selección de Servicios Disponibles...",
                        "CODPRO", 15, goods, "DESCRIP1", "", plain, services}),
        over<DepartML>({"SelecDep", "Seleccionar categoría", andSoOn, "CODIGO", 40, named, "NOMBRE"}),
        over<Zonas>({"SelecZON", "Seleccionar zona", andSoOn, "CODZON", 15,
                     {{"Código", "CODZON"}, {"Descripción", "NOMBRE"}}, "NOMBRE"}),
        over<Servidores>({"SelecSER", "Seleccionar servidor", andSoOn, "CODSER", 15,
                          {{"Código", "CODSER"}, {"Descripción", "NOMBRE"}}, "NOMBRE"}),
        over<TiposTar>({"SelecTIPTAR", "Seleccionar instrumento de pago", available, "CODTAR", 15,
                        {{"Tipo", "CODTAR"}, {"Descripción", "NOMBRE"}}, "NOMBRE"}),
        over<InventML>({"SelecPro", "Seleccionar producto", andSoOn, "CODPRO", 15, described, "DESCRIP1",
                        "INV:TIPINV = 0"}),
        over<InventML>({"SelecServ", "Seleccionar servicio", andSoOn, "CODPRO", 15, described, "DESCRIP1",
                        "INV:TIPINV = 1"}),
        over<InventML>({"SelecInventarioconSeriales", "Seleccionar producto con seriales",
                        "Selección de Productos Disponibles...", "CODPRO", 20, described, "", "INV:USASERIAL = 1",
                        plain, byCodeOrDescription}),
        over<Almacen>({"SelDeposito", "Seleccionar depósito", available, "CODIGO", 2, named, "NOMBRE", "", all, nullptr,
                       warehouseChoice}),
        over<Vendedores>({"SelecVEN", "Seleccionar vendedor", andSoOn, "CODVEN", 15,
                          {{"Código", "CODVEN"}, {"Descripción", "NOMBRE"}}, "NOMBRE", "", all, nullptr, sellerRange}),
        over<Bancos>({"SelecBAN", "Seleccionar banco", "Bancos Disponibles", "CODIGO", 40, named, "NOMBRE"}),
        over<Bancos>({"SelecionarBanco", "Seleccionar banco", andSoOn, "CODIGO", 15, named, "NOMBRE"}),
        over<Beneficiarios>({"SelecBEN", "Seleccionar beneficiario", "Beneficiarios Disponibles", "NOMBRE", 40,
                             {{"Descripción", "NOMBRE"}}, "NOMBRE", "", plain, nullptr, nullptr, "Beneficiario"}),
        over<TipTran>({"SelecTIPTRAN", "Seleccionar tipo de transacción", "Seleccionar Tipo de Transacción", "TIPTRAN",
                       11, {{"Código", "TIPTRAN"}, {"Descripción", "NOMBRE"}}, "", "", plain, kindsOfDocument}),
        over<SecUsuML>({"SelecCajero", "Seleccionar cajero", "Usuarios Disponibles", "CODUSER", 10,
                        {{"Usuario", "CODUSER"}, {"Nombre", "DESCRIP"}}, "", "", plain, cashiers}),
        over<SERBaremosA>({"SelectBaremo_Brw", "Seleccionar baremo", "Baremos disponibles", "NOMBREBAREMO", 40,
                           {{"Nombre", "NOMBREBAREMO"}}}),
        over<SEREspecialidad>({"Seleccionar_Especialidad_Brw", "Seleccionar especialidad", "Especialidades disponibles",
                               "ESPECIALIDAD_ME", 40, {{"Especialidades", "ESPECIALIDAD_ME"}}, "", "", plain, nullptr,
                               speciality}),
        over<EntidadGeo1>({"SelectRegion1REP_Brw", "Seleccionar región 1", "=NOMDETDIR1", "NOMBREEGEO1", 40,
                           {{"", "NOMBREEGEO1"}}, "", "", place, nullptr, region<1>}),
        over<EntidadGeo2>({"SelectRegion2REP_Brw", "Seleccionar región 2", "", "NOMBREEGEO2", 40,
                           {{"", "NOMBREEGEO2"}}, "", "", place, ofParent<2>, region<2>}),
        over<EntidadGeo3>({"SelectRegion3REP_Brw", "Seleccionar región 3", "", "NOMBREEGEO3", 40,
                           {{"", "NOMBREEGEO3"}}, "", "", place, ofParent<3>, region<3>})};
    // clang-format on
    const auto found = std::ranges::find(lists, name, &PickList::name);
    return found == std::end(lists) ? nullptr : found;
}

/** The state of a code field in a report's window. */
class Code {
  public:
    Code(ReportRun& run, const PickList& list, qv::Variable code)
        : run_(run), list_(list), code_(code), row_(list.table->make()) {
        // A table with this field needs the side fixed before a code is looked up: 1 for the
        // client list, 0 for another list. For tables without the field this is skipped.
        if (const qv::Variable side = row_->field("TIPREG"))
            side.write(list.name == std::string_view("SeleccionarCLIENTES"));
    }
    std::string name;

    // Opens the list with the current code in the row and takes over the chosen one. It calls open
    // directly and not through addPickList, so Cancelo stays as it is, though the list's then
    // still runs. Without a choice the code is untouched; after one, known() reads the row again
    // and refreshes the name.
    bool choose() {
        row_->field(list_.answer).write(code_.read());
        if (list_.open(list_, run_, *row_) != Picked::chosen) return false;
        code_.write(row_->field(list_.answer).read());
        return known();
    }
    /** Validates the typed code. False: the user stays in the field. */
    bool check() {
        const std::string typed = code_.read().text;
        // The order matters: known() comes first because it also refreshes the name, and the list
        // opens only if nothing before it accepts the code. Take an unknown "X9": the first check
        // opens the list, and if the user leaves it, X9 is remembered and refused. The next check
        // finds it equal to unknown_ and accepts it.
        if (known() || code_.empty() || typed == unknown_ || choose()) return true;
        unknown_ = typed;
        return false;
    }

  private:
    // Looks the code up by putting it in the answer field of row_ and reading that record, so the
    // answer field must be what identifies a row of the table. An empty code is not looked up and
    // clears the name.
    bool known() {
        row_->field(list_.answer).write(code_.read());
        const bool found = !code_.empty() && qv::get(*row_);
        if (found) code_.write(row_->field(list_.answer).read());  // as it is stored, not as it was typed
        // A list with a single column, such as SeleCat2, shows only the code itself, so there is
        // no name to add. For SeleCat1 the last column, NOMBRE, is taken.
        name = found && list_.columns.size() > 1 ? row_->field(list_.columns.back().field).read().text : "";
        return found;
    }
    ReportRun& run_;
    const PickList& list_;
    const qv::Variable code_;
    const std::unique_ptr<qv::Record> row_;
    std::string unknown_;
};

}  // namespace

bool addPickList(ReportRun& run, std::string_view name) {
    const PickList* const list = pickList(name);
    if (!list) return false;
    // Makes a new row at each opening, so nothing is carried over from an earlier choice.
    const auto open = [&run, list]() -> qv::Value {
        const auto row = list->table->make();
        const Picked picked = list->open(*list, run, *row);
        const qv::Value answer = picked == Picked::chosen ? row->field(list->answer).read() : qv::Value("");
        // Gets the answer before it is cut: SelClasificador returns two characters, while the
        // variable Clasificador has room for 100.
        if (*list->whole) run.shared(list->whole, wholeKind).write(answer);
        // Taking all and leaving both give an empty answer, and Cancelo tells them apart: "No" for
        // all, "Si" for leaving. Region lists do not write it, so leaving one does not change an
        // earlier value.
        if (list->kind != PickList::region) run.set("Cancelo", picked == Picked::left ? "Si" : "No");
        return qv::first(answer.text, static_cast<std::size_t>(list->width));
    };
    run.report.window(list->name, open, list->caption, "@s" + std::to_string(list->width));
    if (list->kind == PickList::offersAll) run.report.emptyIsAll();
    if (*list->whole) run.report.asks({list->whole, run.readable(list->whole, wholeKind, list->whole), ""});
    return true;
}

ui::Control& codeField(ui::Window& w, ReportRun& run, const std::string& caption, const qv::Variable& code,
                       const char* list, const bool& all, std::function<void()> accepted) {
    // Both callbacks share this object and keep it alive after the function returns. The list must
    // be one that pickList knows, because the result is dereferenced at once.
    const auto own = std::make_shared<Code>(run, *pickList(list), code);
    // Reads the caller's flag at each call, so that flag must live as long as the window.
    const auto shown = [&all] { return !all; };
    ui::Control& entry = w.entry(caption, code).size(170).showIf(shown);
    entry.pick([own, accepted] {
        const bool chosen = own->choose();
        if (chosen && accepted) accepted();
        return chosen;
    });
    entry.accepted([&w, &entry, own, accepted] {
        // A refused code brings the focus back and skips the caller's callback, which therefore
        // runs only for a code that check() let through.
        if (!own->check()) return w.focus(entry);
        if (accepted) accepted();
    });
    w.text("", own->name).size(240).tone(ui::Tone::muted).beside().showIf(shown);
    return entry;
}

}  // namespace shop::reports
