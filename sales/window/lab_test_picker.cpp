/*
 * Lets the user tick tests in a list that ten tabs narrow to one group at a time, prices the
 * ticks, and hands their codes to a callback on closing. The tabs share tab_, and a change there
 * runs narrow(), which swaps the list's filters but leaves the ticks alone. Ticks are record ids
 * in ticks_, which the list marks, the caption counts and addUp() prices through testOf() and its
 * cache. The closing hook is set in run(), because the callback is known only there, and it has to
 * be in place before the window starts.
 */
#include "sales/window/lab_test_picker.h"

#include <array>
#include <cstdint>
#include <map>

#include "data/company/session.h"
#include "runtime/store/records.h"
#include "runtime/windows/list_editing.h"
#include "sales/core/lab_tests.h"

using namespace ui;

namespace shop::sales::window {

namespace {

// Member pointers turn a tab number into a field of the station's record: tab 3 reads index 2,
// grupoinv3. Nothing checks the range, so callers keep to tabs 1 to 10.
constexpr std::array groups{&Dct::grupoinv1, &Dct::grupoinv2, &Dct::grupoinv3, &Dct::grupoinv4, &Dct::grupoinv5,
                            &Dct::grupoinv6, &Dct::grupoinv7, &Dct::grupoinv8, &Dct::grupoinv9, &Dct::grupoinv10};

/** Tabs are numbered from 1 on. */
std::string groupOf(int tab) {
    return std::string(qv::clip(((*dct).*groups[static_cast<std::size_t>(tab - 1)]).str()));
}

/** Alt+0 reaches the tenth. */
std::string captionOf(int tab) {
    const std::string number = std::to_string(tab), group = groupOf(tab);
    // With no group name, tab 3 reads "&3) Grupo 3". Tab 10 puts the mark before its zero, since
    // Alt+1 already belongs to the first tab.
    return (tab == 10 ? "1&0" : "&" + number) + ") " + (group.empty() ? "Grupo " + number : withoutMnemonic(group));
}

class LabTestPicker {
  public:
    explicit LabTestPicker(const Draft& draft);
    void run(const std::function<bool(std::vector<std::string>)>& take);

  private:
    struct Test {
        std::string code;
        Money price;
    };

    void addTabs(int first, int last);
    void addList();
    void narrow();
    const Test& testOf(std::int64_t row);
    void addUp();

    const Draft& draft_;
    InventML inv_;
    std::int32_t tab_ = 1;
    std::vector<std::int64_t> ticks_;
    // testOf() hands out references into this map. They stay valid while more rows are added,
    // because a std::map does not move its entries.
    std::map<std::int64_t, Test> known_;  // every row that was ever ticked
    Money sum_;
    Window w_{"Pruebas laboratorio", "SeleccionarExamenes"};
    List* rows_ = nullptr;
};

LabTestPicker::LabTestPicker(const Draft& draft) : draft_(draft) {
    addTabs(1, 5);  // ten names do not fit into one row
    addTabs(6, 10);
    addList();
    w_.band();
    w_.column(2);
    w_.text("").tone(Tone::muted).size(300).wide().captionFrom([this] {
        const auto& tariff = draft_.pro.nombrebaremo;
        return "Un clic o [Espacio] marca una prueba. Marcadas: " + std::to_string(ticks_.size()) +
               (tariff.empty() ? "" : "  ·  Precio según baremo: " + tariff.str());
    });
    w_.column(1);
    w_.group();
    w_.total("Van:", sum_, "n-17.2");
    w_.cancel("&Cerrar").main().tip("Cerrar la ventana actual");
    w_.computed([this] { addUp(); });
    w_.focus(*rows_);
}

void LabTestPicker::addTabs(int first, int last) {
    std::vector<Choice> choices;
    for (int tab = first; tab <= last; ++tab) choices.push_back({captionOf(tab), tab});
    // Both rows of tabs are bound to tab_, so together they hold a single choice.
    w_.option("", tab_, std::move(choices)).accepted([this] {
        narrow();
        rows_->restart();
        if (w_.key() != key::Left && w_.key() != key::Right) w_.focus(*rows_);  // the arrows go on choosing
    });
}

void LabTestPicker::addList() {
    rows_ = &w_.list(inv_, InventML::keyinv08).rows(10).marks(ticks_).empty("No hay pruebas en este grupo");
    rows_->column("Código", inv_.codpro, "s15").width(8);
    keepWidth(rows_->column("Descripción", inv_.descrip1, "s60").width(34), 24);
    rows_->column("Precio 1", inv_.precio1, "n-17.2").width(8);
    rows_->column("Precio 2", inv_.precio2, "n-17.2").width(8);
    rows_->column("Precio 3", inv_.precio3, "n-17.2").width(8);
    rows_->column("Departamento", inv_.codigo, "s15").width(11);
    rows_->column("Grupo", inv_.grupoinv, "s19").width(10);
    rows_->view().need({inv_.codpro, inv_.descrip1, inv_.precio1, inv_.precio2, inv_.precio3, inv_.codigo,
                        inv_.grupoinv, inv_.lineainv});
    // The department is set once here; narrow() does not touch this filter when it changes the
    // others.
    rows_->only(inv_.codigo, std::string(qv::clip(dct->departamento.str())));
    rows_->accepted([this] {
        // std::erase tells how many ids it removed. Zero means that the row was not ticked, so it
        // is added; otherwise the same action has just unticked it.
        if (rows_->any() && !std::erase(ticks_, inv_.rid)) ticks_.push_back(inv_.rid);
    });
    clickMarks(*rows_);
    narrow();
}

/** The first tab also lists products, the others only services. */
void LabTestPicker::narrow() {
    qv::View& view = rows_->view();
    // The filters of the former tab are lifted first. Otherwise the one on tipinv that tabs 2 to
    // 10 set would still hold after a return to tab 1.
    view.any(inv_.grupoinv).any(inv_.tipinv).only(inv_.grupoinv, groupOf(tab_));
    if (tab_ > 1) view.only(inv_.tipinv, 1);
}

/** A row is ticked while it is highlighted, so the database is seldom asked. */
const LabTestPicker::Test& LabTestPicker::testOf(std::int64_t row) {
    if (const auto found = known_.find(row); found != known_.end()) return found->second;
    // Works on a copy, because inv_ is the record the list shows its rows from. The highlighted
    // row is already in it and needs no reading.
    InventML inv = inv_;
    if (inv.rid != row) {
        inv.rid = row;
        // A row that cannot be read becomes an empty record. Its empty code makes run() leave it
        // out.
        if (!qv::reread(inv)) inv.clear();
    }
    return known_[row] = {inv.codpro, labTestPrice(draft_, inv)};
}

void LabTestPicker::addUp() {
    // Adds up from zero each time, so a tick that was taken away needs no subtraction.
    sum_ = 0;
    for (const std::int64_t row : ticks_) sum_ += testOf(row).price;
}

void LabTestPicker::run(const std::function<bool(std::vector<std::string>)>& take) {
    w_.closing([this, &take] {
        std::vector<std::string> codes;
        for (const std::int64_t row : ticks_)
            if (const Test& test = testOf(row); !test.code.empty()) codes.push_back(test.code);
        // With nothing to hand over the window closes without calling `take`. The codes may be
        // moved away, as the next attempt to close builds them again from the ticks.
        if (codes.empty() || take(std::move(codes))) return true;
        w_.focus(*rows_);
        return false;
    });
    w_.run();
}

}  // namespace

void SeleccionarExamenes(const Draft& draft, const std::function<bool(std::vector<std::string>)>& take) {
    LabTestPicker(draft).run(take);
}

}  // namespace shop::sales::window
