/*
 * Runs the windows in which the user picks a datum, a condition, an order or an opening question,
 * and puts those choices into words. Condition and order are kept as text: they are split into
 * clauses or sortings, edited in Rows, and joined to text again when the window is accepted.
 * chooseDatum serves the other windows as their picker, directly or through Rows. editCondition
 * and editOrder write only to the caller's string, while chooseQuestion gathers its answers first
 * and then changes the draft in one step.
 */
#include "runtime/print/designer/dialogs.h"

#include <algorithm>
#include <array>

#include "runtime/print/designer/condition_clauses.h"
#include "runtime/windows/window_options.h"

namespace print {
namespace {

using namespace ui;

constexpr std::size_t mostRows = 8;

// A name that the draft does not know stands for itself, so a row with an old or foreign field
// still has a caption.
std::string captionOf(const Draft& draft, const std::string& name) {
    const Datum* const datum = draft.datum(name);
    return datum ? datum->title : name;
}

/** Whether a datum is a field of the rows. Everything else that a report knows is the same for all rows. */
bool ofRows(const Draft& draft, const Datum& datum) {
    // The datum is found by its address, so it must be a reference into the draft's own catalogue;
    // a copy would belong to no table. When the catalogue does not begin with a main table, the
    // data of all its tables count as fields of the rows.
    return std::ranges::any_of(draft.catalogue(), [&](const DataTable& table) {
        const bool rows = table.kind <= DataTable::joined || draft.catalogue().front().kind != DataTable::main;
        return rows && &datum >= table.data.data() && &datum < table.data.data() + table.data.size();
    });
}

/** A few rows of controls that each begin with a datum. The caller adds the controls between it and the cross. */
template <class Row>
class Rows {
  public:
    // Takes no more than mostRows. A caller whose list may be longer folds it first, as fewClauses
    // does. The controls made by show keep `this`, so the object must stay in place for as long as
    // its window runs.
    Rows(const Draft& draft, std::vector<Row> some) : draft_(draft), count_(std::min(some.size(), mostRows)) {
        std::copy_n(some.begin(), count_, rows_.begin());
    }
    std::function<bool()> shown = [] { return true; };

    void show(Window& w, const char* add, const std::function<Control&(Row&, std::function<bool()>)>& middle) {
        // The controls of all eight rows are made at once, and count_ decides which are seen.
        // Adding or removing a row therefore only moves data and creates no control.
        for (std::size_t i = 0; i < mostRows; ++i) {
            const auto there = [this, i] { return shown() && i < count_; };
            w.button("", [this, i] { choose(rows_[i]); })
                .size(230)
                .captionFrom(
                    [this, i] { return rows_[i].field.empty() ? "Fórmula" : captionOf(draft_, rows_[i].field); })
                .showIf(there);
            // Remembers the row's control from `middle`, so that append can put the cursor into
            // it.
            last_[i] = &middle(rows_[i], there);
            w.button("", [this, i] { remove(i); }).icon("x").tone(Tone::muted).tip("Quitar").beside().showIf(there);
        }
        w.button(add, [this, &w] { append(w); }).icon("plus").showIf([this] { return shown() && count_ < mostRows; });
    }
    void append(Window& w) {
        // The slot behind the last row is emptied first, since remove leaves old values there. If
        // the user leaves the choice, count_ stays as it was and the slot remains hidden.
        if (!choose(rows_[count_] = {})) return;
        ++count_;
        w.refresh();
        // The focus comes after the count and the refresh, because the control belongs to a row
        // that was hidden until then.
        w.focus(*last_[count_ - 1]);
    }
    std::vector<Row> all() const { return {rows_.begin(), rows_.begin() + static_cast<std::ptrdiff_t>(count_)}; }
    void set(const std::vector<Row>& some) {
        std::copy_n(some.begin(), count_ = std::min(some.size(), mostRows), rows_.begin());
    }
    // Limits the data offered for a row. Left empty, it lets the user choose from all that have a
    // variable.
    std::function<bool(const Datum&)> fits;

  private:
    bool choose(Row& row) const {
        const Datum* const datum = chooseDatum(draft_, "Elegir dato", fits);
        // Only the field is replaced, so the sign and value of a row survive when its datum is
        // changed.
        if (datum) row.field = datum->name;
        return datum != nullptr;
    }
    void remove(std::size_t row) {
        // Closes the gap. Removing row 0 of three sets count_ to 2 and copies row 1 to 0 and row 2
        // to 1; slot 2 keeps its old content unseen. Lowering the count first also keeps row + 1
        // inside the array.
        for (--count_; row < count_; ++row) rows_[row] = rows_[row + 1];
    }

    const Draft& draft_;
    // An array and not a vector: the controls hold references to its elements, which must never
    // move.
    std::array<Row, mostRows> rows_;
    std::array<Control*, mostRows> last_{};
    std::size_t count_;
};

/** Splits a condition into no more clauses than the window shows. The last one takes the rest as a formula. */
std::vector<Clause> fewClauses(const Draft& draft, const std::string& condition) {
    std::vector<Clause> all = clausesOf(draft, condition);
    if (all.size() <= mostRows) return all;
    // Ten clauses keep 0 to 6 as they are, and 7 to 9 are joined into the eighth row. The joining
    // comes before the resize, which would lose the last two.
    const std::string rest = conditionOf(draft, {all.begin() + mostRows - 1, all.end()});
    all.resize(mostRows);
    // An empty field marks a clause whose value is a formula of its own.
    all.back() = {{}, "=", rest};
    return all;
}

// A window is a datum that is called with empty parentheses, which is what zero arguments means
// here. The pointers lead into the draft's catalogue.
std::vector<const Datum*> windowsOf(const Draft& draft) {
    std::vector<const Datum*> windows;
    for (const DataTable& table : draft.catalogue())
        for (const Datum& datum : table.data)
            if (datum.arguments == 0) windows.push_back(&datum);
    return windows;
}

bool readsAnswer(const Clause& clause, const Datum& window) {
    // The parenthesis keeps a window's name from matching a longer name that merely begins with
    // it.
    std::vector<std::string> names{window.name + "("};
    for (const Answer& answer : window.answers) names.insert(names.end(), {answer.from, answer.to});
    // An answer without an upper end has an empty name in `to`. It is skipped, since an empty text
    // is found in every value and each clause would seem to read the answer.
    return std::ranges::any_of(
        names, [&](const std::string& name) { return !name.empty() && clause.value.find(name) != clause.value.npos; });
}

/** The answers of these windows that limited the rows until now, and do so no longer. */
std::vector<std::string> unusedAnswers(const std::vector<const Datum*>& windows, std::string_view before,
                                       std::string_view after) {
    std::vector<std::string> unused;
    for (const Datum* window : windows)
        for (const Answer& answer : window->answers)
            for (const std::string& name : {answer.from, answer.to})
                if (!name.empty() && before.find(name) != before.npos && after.find(name) == after.npos)
                    unused.push_back(name);
    return unused;
}

/** Removes the texts that tell of these answers, such as "Códigos de C-10 a C-11": they would say what does not hold. */
void removeTextsWith(Format& format, const std::vector<std::string>& answers) {
    for (Band& band : format.bands)
        std::erase_if(band.objects, [&](const Object& object) {
            return std::ranges::any_of(
                answers, [&](const std::string& name) { return object.text.find(name) != object.text.npos; });
        });
}

/** Lets the user choose the datum that an answer limits. Null: none; false in `goesOn`: he left. */
const Datum* limitedBy(const Draft& draft, const Answer& answer, const Datum& window, bool& goesOn) {
    // An answer with a `from` must name a datum of the draft, which clausesFor checks before it
    // calls. Without one the window's own text result is meant.
    const qv::Kind kind = answer.from.empty() ? qv::Kind::text : draft.datum(answer.from)->variable.kind;
    const auto fits = [&](const Datum& datum) {
        const bool isAnswer = std::ranges::any_of(
            window.answers, [&](const Answer& one) { return datum.name == one.from || datum.name == one.to; });
        // The answers themselves are data too. They are left out, or a condition could compare an
        // answer with itself.
        return ofRows(draft, datum) && !isAnswer && datum.variable.kind == kind;
    };
    const char* const question =
        answer.to.empty() ? "¿Qué dato debe ser igual a la respuesta?" : "¿Qué dato debe estar en ese rango?";
    // Skipping is offered only when the window has several answers, so that some may go unused.
    // The title then names the answer in question.
    Choosing choosing{.none = window.answers.size() > 1};
    const std::string title = choosing.none ? answer.caption + ": " + question : question;
    const Datum* const datum = chooseDatum(draft, title, fits, &choosing);
    // chooseDatum gives null both for none and for leaving; tookNone tells them apart.
    goesOn = datum || choosing.tookNone;
    return datum;
}

/** Makes the clauses that limit the rows to a window's answers, where an empty one is no limit. False: the user left. */
bool clausesFor(const Draft& draft, const Datum& window, std::vector<Clause>& clauses) {
    bool goesOn = true;
    // A window without answers can still be compared by what it returns. The clause has no field
    // and carries the whole comparison as its formula, so the filter itself calls the window.
    if (window.answers.empty() && window.picture.starts_with("@s")) {
        if (const Datum* const field = limitedBy(draft, {}, window, goesOn))
            clauses.push_back({{}, "=", field->name + " = " + window.name + "()"});
        return goesOn;
    }
    for (const Answer& answer : window.answers) {
        const Datum* const first = draft.datum(answer.from);
        const Datum* const field = first ? limitedBy(draft, answer, window, goesOn) : nullptr;
        // Tested before the field, because both leaving and skipping give null. Clauses added for
        // earlier answers stay in the list, so a caller that gets false must throw it away.
        if (!goesOn) return false;
        if (!field) continue;
        std::ranges::move(clausesOf(draft, conditionFor(answer, first->variable.isText(), field->name)),
                          std::back_inserter(clauses));
    }
    return true;
}

}  // namespace

const Datum* chooseDatum(const Draft& draft, const std::string& title, const std::function<bool(const Datum&)>& fits,
                         Choosing* choosing) {
    struct Row {
        std::string caption, value, table;
        const Datum* datum = nullptr;
    } row;
    // `all` keeps every candidate, `rows` those that match the search, and `row` is the one the
    // list's columns are bound to.
    std::vector<Row> all, rows;
    for (const DataTable& table : draft.catalogue())
        for (const Datum& datum : table.data)
            if (datum.variable && (!fits || fits(datum)))
                all.push_back({datum.caption, draft.shown(datum), table.caption, &datum});
    // With nothing to choose and none allowed, the answer is none without opening a window, so a
    // series of questions goes on to the next.
    if (all.empty() && choosing && choosing->none) {
        choosing->tookNone = true;
        return nullptr;
    }
    if (all.empty()) {
        message("Este reporte no tiene ningún dato de esa clase.", Icon::info);
        return nullptr;
    }
    rows = all;

    std::string sought, listed;
    Window w(title, "DatoFormato");
    auto& search = w.entry("&Buscar:", sought).wide().tip("Un dato o su valor");
    auto& list = w.list(row, rows);
    list.column("Dato", row.caption).width(36);
    list.column("Ejemplo", row.value).width(22);
    list.column("Tabla", row.table).width(26);
    list.rows(11).typesInto(search);
    auto& ok = w.ok("&Elegir").enableIf([&] { return list.any(); });
    if (choosing && choosing->none) w.button("&Ninguno", [&] { choosing->tookNone = true, w.close(); });
    w.cancel();
    w.computed([&] {
        // The list is rebuilt only when the search text differs from the one it was built for.
        // Both begin empty, which fits the full list.
        if (typedIn(search) == listed) return;
        listed = typedIn(search);
        // Both sides go through plainName, so that the typed text and the captions are compared in
        // the same form.
        const auto holds = [wanted = plainName(listed)](const std::string& text) {
            return plainName(text).find(wanted) != text.npos;
        };
        rows.clear();
        std::ranges::copy_if(all, std::back_inserter(rows),
                             [&](const Row& one) { return holds(one.caption) || holds(one.value); });
        list.restart();
    });
    list.accepted([&] { w.post(ok); });
    search.on(key::Enter, [&] { w.post(ok); }).on(key::Down, [&] { w.focus(list); });
    // An empty list has no current row, and `row` could still hold one from an earlier search,
    // hence the second test.
    return w.run() && list.any() ? row.datum : nullptr;
}

bool editCondition(const Draft& draft, const std::string& title, std::string& condition) {
    std::string formula = condition;
    // Says which of the two forms is current: the rows or the text in `formula`. The other one may
    // be out of date until the view is switched.
    bool asFormula = onlyFormula(condition);
    Rows<Clause> rows(draft, fewClauses(draft, condition));
    rows.shown = [&] { return !asFormula; };
    std::vector<Choice> signs;
    for (const Comparison& comparison : comparisons()) signs.push_back({comparison.words, comparison.sign});

    Window w(title, "CondicionFormato");
    w.text("Deben cumplirse todas. Como valor sirve también otro dato: {FechaDesde}").tone(Tone::muted);
    w.group();
    rows.show(w, "Agregar &condición", [&](Clause& clause, std::function<bool()> there) -> Control& {
        w.drop("", clause.sign, signs).size(150).beside().showIf([&clause, there] {
            return there() && !clause.field.empty();
        });
        w.text("").size(150).beside().showIf([&clause, there] {  // or a formula pushes the values of the others aside
            return there() && clause.field.empty();
        });
        return w.entry("", clause.value).size(260).wide().beside().showIf(there);
    });
    w.memo("", formula, 4).showIf([&] { return asFormula; });
    w.check("Ver como &fórmula", asFormula).accepted([&] {
        // The control has already flipped the flag, so this restores the view being left, and its
        // content is carried over to the other. Leaving the rows ends with true. Leaving the
        // formula ends with false, unless onlyFormula holds for it, and then the formula view
        // stays.
        asFormula = !asFormula;  // as it was, should a value be refused
        if (!asFormula)
            formula = conditionOf(draft, rows.all());
        else
            rows.set(fewClauses(draft, formula));
        asFormula = !asFormula || onlyFormula(formula);
    });
    w.save("&Aceptar", [&] {
        if (!asFormula) formula = conditionOf(draft, rows.all());
        // The memo accepts several lines, but a condition is kept as one.
        std::ranges::replace(formula, '\n', ' ');
        if (const std::string wrong = onlyFormula(formula) ? "" : draft.checkCondition(formula).why(); !wrong.empty())
            throw Trouble(wrong);
        // Assigned last, so that a refused or cancelled edit leaves the caller's condition
        // untouched.
        condition = formula;
    });
    w.cancel();
    return w.run();
}

bool editOrder(const Draft& draft, std::string& order) {
    Rows<Sorting> rows(draft, sortingsOf(order));
    // A datum with the same value in all rows could not put them in order.
    rows.fits = [&](const Datum& datum) { return ofRows(draft, datum); };
    Window w("Ordenar por", "OrdenFormato");
    w.text("Primero por el de arriba; entre iguales, por el siguiente.").tone(Tone::muted);
    w.group();
    rows.show(w, "Agregar &dato", [&](Sorting& sorting, std::function<bool()> there) -> Control& {
        return w.option("", sorting.down, {{"De menor a mayor", 0}, {"De mayor a menor", 1}}).beside().showIf(there);
    });
    w.ok();
    w.cancel();
    if (!w.run()) return false;
    order = orderOf(rows.all());
    return true;
}

void chooseQuestion(Draft& draft) {
    const std::vector<const Datum*> windows = windowsOf(draft);
    std::string items;
    for (const Datum* window : windows) items += window->caption + "|";
    // The menu gives 0 when it is left. With three windows, 2 means windows[1], and a number above
    // 3 is the entry that asks nothing.
    const auto chosen = static_cast<std::size_t>(menu(items + (items.empty() ? "" : "-|") + "&No preguntar nada"));
    if (!chosen) return;
    const Datum* const window = chosen > windows.size() ? nullptr : windows[chosen - 1];
    const std::string_view filter = draft.format().setting("filter");
    std::vector<Clause> clauses = clausesOf(draft, filter);
    // Clauses that read any window's answers go first, even those of the window now chosen again,
    // so a new question replaces the old one instead of adding to it.
    for (const Datum* before : windows)
        std::erase_if(clauses, [&](const Clause& clause) { return readsAnswer(clause, *before); });
    // Leaving here changes nothing, since the draft is first touched below. A filter that is only
    // a formula is kept whole, and no data are asked for.
    if (window && !onlyFormula(filter) && !clausesFor(draft, *window, clauses)) return;
    const std::string condition = onlyFormula(filter) ? std::string(filter) : conditionOf(draft, clauses);
    const bool inFilter = window && condition.find(window->name + "(") != condition.npos;  // each place asks once
    // Worked out before the change, because `filter` is a view of a setting that the change
    // overwrites.
    const std::vector<std::string> unused = unusedAnswers(windows, filter, condition);
    draft.change([&](Format& format) {
        removeTextsWith(format, unused);
        format.set("start", window && !inFilter ? window->name + "()" : "");
        format.set("cancel", window && draft.datum("Cancelo") ? "Cancelo = 'Si'" : "");
        format.set("filter", condition);
    });
}

std::string conditionInWords(const Draft& draft, std::string_view condition) {
    std::string words;
    for (const Clause& clause : clausesOf(draft, condition)) {
        // A sign without words of its own is shown as it is.
        const auto comparison = std::ranges::find(comparisons(), clause.sign, &Comparison::sign);
        const std::string how = comparison == comparisons().end() ? clause.sign : comparison->words;
        words += (words.empty() ? "" : " y ") +
                 (clause.field.empty() ? "" : captionOf(draft, clause.field) + " " + how + " ") +
                 (clause.value.ends_with("()}") ? "lo que se elija" : clause.value);
    }
    return words;
}

std::string orderInWords(const Draft& draft) {
    std::string words;
    for (const Sorting& one : sortingsOf(draft.format().setting("order")))
        words += (words.empty() ? "" : ", ") + captionOf(draft, one.field) + (one.down ? " (al revés)" : "");
    return words;
}

std::string questionInWords(const Draft& draft) {
    // chooseQuestion leaves the window's call in either the start setting or the filter, so both
    // are searched. The first match in catalogue order is the answer.
    const std::string asked =
        std::string(draft.format().setting("start")) + std::string(draft.format().setting("filter"));
    for (const Datum* window : windowsOf(draft))
        if (asked.find(window->name + "(") != asked.npos) return window->caption;
    return {};
}

}  // namespace print
