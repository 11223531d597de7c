/*
 * Runs the list windows for the rows of Servidores, with a search entry, a choice of orders and
 * commands to add, change and delete. The public functions give a ProviderListKind to a
 * ProviderList, whose constructor builds the whole window, and then call run. Columns, commands
 * and forms work on one shared record. A change of order and a newly chosen speciality both end in
 * reorder, which sets up the view from order_ and speciality_ and restarts the list.
 */
#include "inventory/windows/provider_lists.h"

#include "data/lookups/lookups.h"
#include "data/tables/serespecialidad.h"
#include "data/tables/servidores.h"
#include "inventory/windows/vademecum.h"
#include "runtime/windows/browse.h"
#include "runtime/windows/list_editing.h"
#include "runtime/windows/list_orders.h"

using namespace ui;

namespace shop::inventory {

namespace {

struct ProviderListKind {
    const char *name, *title;
    bool (*form)(Request, Servidores&);
    bool specialists = false;  // with their speciality and their medicines
};

// The handlers capture this, so the object must stay where it is until run returns.
class ProviderList {
  public:
    explicit ProviderList(const ProviderListKind& kind);
    void run() { w_.run(); }

  private:
    // These are the values stored in order_ and match the digits in the captions: 1, 2 and 3.
    // Without specialists only 1 and 3 are offered.
    enum Order { byName = 1, ofSpeciality, byCode };

    Control& addOrders();
    void addColumns();
    void addCommands();
    void reorder();
    void chooseSpeciality();

    const ProviderListKind kind_;
    Servidores svd_;
    SEREspecialidad speciality_;
    std::int32_t order_ = byName;
    qv::Text<60> sought_;
    // Declared after the record and the search text that its controls use, so it is destroyed
    // before them.
    Window w_;
    List* rows_ = nullptr;
};

// The orders and the locator are built while rows_ is still null. Their handlers reach the list
// through this when they run, so rows_ must be set before the window runs.
ProviderList::ProviderList(const ProviderListKind& kind) : kind_(kind), w_(kind.title, kind.name) {
    Control& orders = addOrders();
    Control& locator = w_.entry("B&uscar:", sought_, "s40").wide();
    for (const int leave : {key::Enter, key::Down}) locator.on(leave, [this] { w_.focus(*rows_); });
    rows_ = &w_.list(svd_, Servidores::keysvd02).rows(13).locate(sought_).empty("No hay servidores");
    orderedBy(*rows_, orders);
    addColumns();
    addCommands();
    w_.focus(*rows_);
}

Control& ProviderList::addOrders() {
    std::vector<Choice> tabs{{"&1) Por Nombre", int{byName}}, {"&3) Por código / Doc.Fiscal", int{byCode}}};
    // Inserting at position 1 puts the speciality between name and code, so the tabs read 1, 2, 3.
    if (kind_.specialists) tabs.insert(tabs.begin() + 1, {"&2) Por Especialidad", int{ofSpeciality}});
    Control& orders = w_.option("Orden:", order_, std::move(tabs)).accepted([this] {
        reorder();
        if (w_.key() != key::Left && w_.key() != key::Right) w_.focus(*rows_);  // the arrows go on choosing
    });
    Control& chosen = w_.text("").tone(Tone::accent).beside().wide().showIf([this] { return order_ == ofSpeciality; });
    // The caption comes from a function because another speciality can be chosen while the window
    // is open.
    chosen.captionFrom([this] {
        const std::string& name = speciality_.especialidad_me;
        return name.empty() ? "Sin especialidad. «Buscar especialidad» elige una." : withoutMnemonic(name);
    });
    return orders;
}

/** The first three columns keep their width; the others are scrolled to. */
void ProviderList::addColumns() {
    keepWidth(rows_->column("Nombre", svd_.nombre, "s40"), 28);
    keepWidth(rows_->column("Código/Doc.Fiscal", svd_.codser, "s15"), 15);
    if (kind_.specialists) keepWidth(rows_->column("Especialidad", svd_.especialidad_me, "s40"), 20);
    // The fields are looked up by their names as text, so the compiler does not notice a misspelt
    // one.
    const struct {
        const char *heading, *field;
        int width;
    } further[] = {{"DIRECC 1", "DIRECC1", 20},
                   {"DIRECC 2", "DIRECC2", 20},
                   {"NUMTEL", "NUMTEL", 14},
                   {"NUMFAX", "NUMFAX", 14},
                   {"DIRCORREO", "DIRCORREO", 22},
                   {"PORCOMISION", "PORCOMISION", 13},
                   {"MONTOCOMISION", "MONTOCOMISION", 15},
                   {"CLASE", "CLASE", 10},
                   {"REPRESEN", "REPRESEN", 20},
                   {"LOAFECTARET", "LOAFECTARET", 13}};
    for (const auto& column : further)
        keepWidth(rows_->column(column.heading, svd_.field(column.field)).width(column.width), column.width);
}

void ProviderList::addCommands() {
    // Makes the handler for one request. The request is captured by value, because the handler
    // runs long after this call has returned.
    const auto editing = [this](Request request) {
        return [this, request] {
            edit(*rows_, svd_, request, [this](Request wanted) { return kind_.form(wanted, svd_); });
        };
    };
    auto& add = w_.command("&Agregar", editing(Request::Insert)).icon("plus");
    auto& change = w_.command("&Modificar", editing(Request::Change)).icon("pencil");
    auto& remove = w_.command("&Borrar", editing(Request::Delete)).icon("trash-2");
    maintain(*rows_, add, change, remove);
    if (kind_.specialists) {
        w_.command("Buscar &especialidad", [this] { chooseSpeciality(); }).icon("search");
        auto& medicines = w_.command("&Vademecum especialista", [this] {
            Vademecum_Medico_Brw(svd_);
            w_.focus(*rows_);
        });
        medicines.tip("Medicamentos personal del médico").enableIf([this] { return rows_->any(); });
    }
    w_.cancel("&Salir");
}

void ProviderList::reorder() {
    sought_.clear();
    qv::View& view = rows_->view();
    // The condition on the speciality is lifted first, so going from order 2 back to 1 or 3 lists
    // all rows again. Only order 2 then sets it anew, with its own key.
    view.any(svd_.especialidad_me).order(order_ == byCode ? Servidores::keysvd01 : Servidores::keysvd02);
    // While no speciality has been chosen the value is empty, and the list shows the rows without
    // one, as the caption says.
    if (order_ == ofSpeciality)
        view.only(svd_.especialidad_me, std::string(speciality_.especialidad_me)).order(Servidores::keysvd03);
    rows_->restart();
}

void ProviderList::chooseSpeciality() {
    // The order is set here in code, so reorder is called directly. A choice made under order 1
    // switches to 2; leaving without a choice keeps the order and the rows.
    if (Seleccionar_Espec_Brw(Request::Select, speciality_)) {
        order_ = ofSpeciality;
        reorder();
    }
    w_.focus(*rows_);
}

}  // namespace

void Servidores_Medicos_Brw() {
    // The temporary object lives until the end of the whole statement, and so through run.
    ProviderList({.name = "Servidores_Medicos_Brw",
                  .title = "Servidores especialistas",
                  .form = Servidores_Medicos_Frm,
                  .specialists = true})
        .run();
}

void Servidores_GYM_Brw() {
    ProviderList({.name = "Servidores_GYM_Brw", .title = "Servidores instructores", .form = Servidores_GYM_Frm}).run();
}

}  // namespace shop::inventory
