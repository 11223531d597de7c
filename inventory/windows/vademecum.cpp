/*
 * Shows the general list of medicines beside the list of one specialist, and copies rows from the
 * first into the second. The option of tabs and its buttons set tab_ and chosen_, and narrow()
 * turns these into the filter and order of the general list. Enter or dragging to the right copies
 * a medicine, dragging it back removes it, and the commands edit the specialist's row through
 * Vademecum_M_Form. The row buffers general_ and own_ follow the highlighted rows, so the handlers
 * work on copies of them when they reread the store.
 */
#include "inventory/windows/vademecum.h"

#include <array>

#include "data/company/texts.h"
#include "data/lookups/clinic_pickers.h"
#include "data/tables/serbfarmacologico.h"
#include "data/tables/serblaboratorios.h"
#include "data/tables/serbmedicamentos.h"
#include "data/tables/serbprincipioact.h"
#include "data/tables/sermmedicamentos.h"
#include "data/tables/servidores.h"
#include "runtime/store/lost_answer.h"
#include "runtime/store/records.h"
#include "runtime/windows/browse.h"

using namespace ui;

namespace shop::inventory {

namespace {

/** Lets the user choose a row of a list of names; `name` stays when he chooses none. */
template <class Row, bool (*picker)(Request, Row&)>
void chooseName(const char* field, std::string& name) {
    // The picker receives a row that already carries the present name, and the result is read back
    // from the same field, so one template serves all three tables.
    Row row;
    row.field(field).write(name);
    if (picker(Request::Select, row)) name = row.field(field).read().asText();
}

/** A tab of the general list. All but the first keep the medicines that have one value in a field. */
struct Tab {
    const char* caption;
    // The key both orders the list and belongs to the tab's field, so a new tab needs a key that
    // fits the column it filters.
    qv::KeyNo key;
    const char *field = nullptr, *button = nullptr;
    void (*choose)(const char* field, std::string& name) = nullptr;
};
constexpr std::array<Tab, 4> tabs{{
    {"&1) Medicamento", SERBMedicamentos::keyserbm01},
    {"&2) Laboratorio", SERBMedicamentos::keyserbm02, "NOM_LAB", "Seleccionar &Laboratorio",
     chooseName<SERBLaboratorios, SelectSERBLaboratorios_M>},
    {"&3) Principio activo", SERBMedicamentos::keyserbm03, "PRINCIPIOACTIVO", "Seleccionar &Principio Act.",
     chooseName<SERBPrincipioAct, SelectSERBPrincipioAct_M>},
    {"&4) Farmacológico", SERBMedicamentos::keyserbm04, "FARMACOLOGICO", "Seleccionar &Farmacológico",
     chooseName<SERBFarmacologico, SelectSERBFarmacologico_M>},
}};

// Holds one window with both lists and the state of the tabs. The lists and labels are bound to
// its members, so the object has to live as long as the window runs.
class Vademecum {
  public:
    explicit Vademecum(const Servidores& specialist);
    void run() { w_.run(); }

  private:
    void addNarrowings();
    void addGeneralList();
    void addOwnList();
    void addCommands();
    void narrow();
    void copyHighlighted();
    void removeHighlighted();

    const Servidores specialist_;
    SERBMedicamentos general_;
    SERMMedicamentos own_;
    std::int32_t tab_ = 0;
    // Each tab keeps its own value, so going to another tab and back finds the earlier choice
    // again; the entry of the first tab is not used.
    std::array<std::string, tabs.size()> chosen_;  // the value of each tab
    qv::Text<60> sought_;
    Window w_{"Vademecum", "Vademecum_Medico_Brw"};
    List *generalRows_ = nullptr, *ownRows_ = nullptr;
};

Vademecum::Vademecum(const Servidores& specialist) : specialist_(specialist) {
    w_.full();
    addNarrowings();
    w_.band();
    w_.column(1);
    addGeneralList();
    w_.column(1);
    addOwnList();
    addCommands();
    w_.focus(*generalRows_);
}

void Vademecum::addNarrowings() {
    std::vector<Choice> choices;
    for (const Tab& tab : tabs) choices.push_back({tab.caption, static_cast<int>(choices.size())});
    // tab_ already holds the new index when this runs. Focus stays on the option after Left or
    // Right, since moving it to the list would end the choice at the first arrow press.
    w_.option("", tab_, std::move(choices)).accepted([this] {
        narrow();
        if (w_.key() != key::Left && w_.key() != key::Right) w_.focus(*generalRows_);  // the arrows go on choosing
    });
    // Starts at 1 because the first tab has no field, button or chooser; calling its null choose
    // pointer would crash. All the buttons are created now, and showIf leaves just the one of the
    // open tab visible.
    for (std::size_t i = 1; i < tabs.size(); ++i) {
        const auto open = [this, i] { return tab_ == static_cast<int>(i); };
        Control& choose = w_.button(tabs[i].button, [this, i] {
            tabs[i].choose(tabs[i].field, chosen_[i]);
            narrow();
            w_.focus(*generalRows_);
        });
        choose.icon("search").showIf(open);
        w_.text("", chosen_[i]).tone(Tone::accent).beside().wide().showIf(open);
    }
}

void Vademecum::addGeneralList() {
    w_.group("Vademecum general");
    Control& locator = w_.entry("L&ocalizar:", sought_).size(160).wide();
    for (const int leave : {key::Enter, key::Down}) locator.on(leave, [this] { w_.focus(*generalRows_); });
    generalRows_ = &w_.list(general_, tabs[0].key).rows(6).locate(sought_).empty("No hay medicamentos");
    generalRows_->column("Medicamento", general_.medicamento, "s120").width(36);
    // The list has a single column, but the label below shows the laboratory and narrow() filters
    // by the other fields, so the view is told to bring them too.
    generalRows_->view().need(
        {general_.medicamento, general_.nom_lab, general_.principioactivo, general_.farmacologico});
    // The two drag names pair the lists: Pase1 goes from here to the specialist's list and copies,
    // Pase2 comes back from there and removes. Both ends of a pair must keep the same name.
    generalRows_->drag("Pase1").drop("Pase2", [this] { removeHighlighted(); });
    generalRows_->accepted([this] { copyHighlighted(); });
    w_.text("Laboratorio:", general_.nom_lab).size(160).wide();
}

void Vademecum::addOwnList() {
    w_.group("Vademecum del especialista");
    w_.text("").size(160, 32).wide().tone(Tone::accent).caption(withoutMnemonic(specialist_.nombre.str()));
    // Restricts the list to the rows of this specialist; copyHighlighted() and the form set the
    // same code, which is what makes new rows appear here.
    ownRows_ = &w_.list(own_, SERMMedicamentos::keysermm00).only(own_.codser, std::string(specialist_.codser));
    ownRows_->rows(6).empty("Arrastre aquí un medicamento, o presione Enter sobre él");
    ownRows_->column("Medicamento", own_.medicamento, "s60").width(22);
    ownRows_->column("Laboratorio", own_.nom_lab, "s60").width(14);
    ownRows_->column("Codigo", own_.codser, "s15").width(10);
    ownRows_->drag("Pase2").drop("Pase1", [this] { copyHighlighted(); });
    w_.text("Laboratorio:", own_.nom_lab).size(160).wide();
}

void Vademecum::addCommands() {
    // Makes one handler per request. The request is captured by value because the handler runs
    // long after this function has returned.
    const auto editing = [this](Request request) {
        return [this, request] {
            edit(*ownRows_, own_, request,
                 [this](Request wanted) { return Vademecum_M_Form(wanted, own_, specialist_); });
        };
    };
    auto& add = w_.command("&Agregar", editing(Request::Insert)).icon("plus");
    auto& change = w_.command("&Modificar", editing(Request::Change)).icon("pencil");
    auto& remove = w_.command("&Borrar", editing(Request::Delete)).icon("trash-2");
    maintain(*ownRows_, add, change, remove);
    w_.cancel("&Cerrar");
}

void Vademecum::narrow() {
    const auto open = static_cast<std::size_t>(tab_);
    qv::View& view = generalRows_->view();
    // Lifts the filters of all tabs before setting the open one. Otherwise going from a laboratory
    // to an active ingredient would keep both conditions and show only medicines that meet the
    // two.
    for (const Tab& tab : tabs)
        if (tab.field) view.any(general_.field(tab.field));
    if (tabs[open].field) view.only(general_.field(tabs[open].field), std::string(chosen_[open]));
    view.order(tabs[open].key);
    // The text was typed to find a place in the previous order and rows, so it is dropped before
    // the list restarts.
    sought_.clear();
    generalRows_->restart();
}

/** The copy is the specialist's own: later changes of the general list do not reach it. */
void Vademecum::copyHighlighted() {
    if (!generalRows_->any()) return;
    // Rereads into a copy, because the highlighted row may be stale and may lack fields that the
    // list did not load, such as INDICACIONES.
    SERBMedicamentos source = general_;
    if (!qv::reread(source)) {
        message("Otra estación borró este registro.");
        return generalRows_->reload();
    }
    SERMMedicamentos copy;
    copy.codser = specialist_.codser;
    // These names must exist with the same meaning in both tables, since the values are passed by
    // field name.
    for (const char* name :
         {"NOM_LAB", "PRINCIPIOACTIVO", "FARMACOLOGICO", "MEDICAMENTO", "INDICACIONES", "DOSIFICACION"})
        copy.field(name).write(source.field(name).read());
    // The key joins specialist and source row, so a repeated attempt at the same copy finds the
    // note left by the failed one. If that insert did arrive and can be read back, its row is
    // used; in the other cases a new one is inserted. This avoids a second copy after a lost
    // answer.
    qv::LostAnswer& earlier = qv::lostAnswerOf("medicine " + copy.codser + " " + std::to_string(source.rid));
    try {
        if (!earlier.arrived() || !earlier.read(copy)) qv::insert(copy);
    } catch (const qv::DbError& error) {
        earlier.note(error);
        return showError(error, "Agregando medicamento. Error: " + texts::reason(error));
    }
    // The list shows own_, so the buffer takes the new row before show() is called.
    own_ = copy;
    ownRows_->show();
}

void Vademecum::removeHighlighted() {
    if (!ownRows_->any()) return;
    try {
        // A row that another station has already deleted is passed over without a message; the
        // reload below makes it disappear from the list.
        if (SERMMedicamentos row = own_; qv::reread(row)) qv::remove(row);
    } catch (const qv::DbError& error) { showError(error, "Borrando medicamento. Error: " + texts::reason(error)); }
    ownRows_->reload();
}

/** A name that can be chosen from no list begins empty, so that the medicine can be stored without it. */
template <class Row>
void clearWithoutList(qv::TextField& name) {
    // Only looks whether the table has a first row; as soon as one exists, the name keeps what it
    // had.
    if (Row any; !qv::first(any, {})) name.clear();
}

}  // namespace

void Vademecum_Medico_Brw(const Servidores& specialist) { Vademecum(specialist).run(); }

bool Vademecum_M_Form(Request request, SERMMedicamentos& sermm, const Servidores& specialist) {
    SERBLaboratorios laboratory;
    SERBPrincipioAct ingredient;
    SERBFarmacologico group;
    Form w("Vademecum", request, sermm);
    // Applies to new medicines alone; a change or deletion must keep the stored specialist and
    // names.
    if (request == Request::Insert) {
        sermm.codser = specialist.codser;
        clearWithoutList<SERBLaboratorios>(sermm.nom_lab);
        clearWithoutList<SERBPrincipioAct>(sermm.principioactivo);
        clearWithoutList<SERBFarmacologico>(sermm.farmacologico);
    }
    w.group(withoutMnemonic(specialist.nombre.str()));
    w.entry("Laboratorio:", sermm.nom_lab).size(380).lookup(laboratory, SelectSERBLaboratorios_M);
    w.entry("Principio activo:", sermm.principioactivo).size(380).lookup(ingredient, SelectSERBPrincipioAct_M);
    w.entry("Farmacologico:", sermm.farmacologico).size(380).lookup(group, SelectSERBFarmacologico_M);
    w.entry("Medicamento:", sermm.medicamento).size(380).wide();
    w.memo("Indicación:", sermm.indicaciones);
    w.memo("Dosificación:", sermm.dosificacion);
    w.asks("¿Desea borrar " + sermm.medicamento + "?");
    return w.run();
}

}  // namespace shop::inventory
