/*
 * Narrows a product list by a pattern on one chosen field. The constructor builds the option and
 * the entry, narrows() ties them to a list, and apply() turns the text into a filter on it. Since
 * key handlers and apply() use rows_, narrows() has to be called before the user can reach the
 * controls. An empty told_ means that no filter is active, which lift() relies on.
 */
#include "data/products/search.h"

#include <algorithm>

using namespace ui;

namespace shop {

namespace {

struct Searched {
    const char *letter, *caption, *name, *field;
    bool often;
};
// The letter is the value that by_ holds. Rows not marked often are offered only when all fields
// are wanted.
constexpr Searched searched[] = {{"C", "Có&digo", "Código", "CODPRO", true},
                                 {"N", "Descri&pción", "Descripción", "DESCRIP1", true},
                                 {"D", "Departamen&to", "Departamento", "CODIGO", false},
                                 {"R", "Re&ferencia", "Referencia", "CODREF", true},
                                 {"P", "Cod. Proveedor", "Proveedor", "CODIGOPROV", false}};

/** Completes a search pattern. With `begins`, a plain text finds what begins with it. */
std::string patternOf(std::string text, bool begins) {
    // A text of spaces only becomes empty here and then \"*\", which finds everything. With
    // begins, \"caf\" becomes \"caf*\"; without it, \"caf\" must match as it stands.
    text.erase(0, text.find_first_not_of(' '));
    if (text.empty() || (begins && text.back() != '*')) text += '*';
    return text == "**" ? "*" : text;
}

}  // namespace

ProductSearch::ProductSearch(Window& w, InventML& inv, Fields which, Shown shown)
    : window_(w), inv_(inv), fields_(which), shown_(shown), open_(shown != Shown::onRequest) {
    std::vector<Choice> choices;
    for (const Searched& one : searched)
        if (which == all || one.often) choices.push_back({one.caption, one.letter});
    auto& told = w.text("", told_).beside().size(220).tone(Tone::accent).tip("F2 busca de nuevo");
    // While the fields are hidden, this line shows which filter still applies.
    told.showIf([this] { return !open_ && !told_.empty(); });
    choice_ = &w.option(shown == Shown::always ? "Filtrar:" : "Buscar y ordenar por", by_, choices);
    field_ = &w.entry(shown == Shown::always ? "" : "Valor:", text_).wide();
    if (shown == Shown::always)
        field_->beside();
    else
        choice_->size(460).wide();  // beside a panel its choices may take two rows
    field_->tip("Indique el valor a buscar.|«*» son cualesquiera letras, «?» es una.");
    for (Control* control : {choice_, field_}) control->showIf([this] { return open_; });

    const auto toList = [this] { window_.focus(*rows_); };
    const auto toField = [this] { window_.focus(*field_); };
    choice_->on(key::Enter, toField).on(key::Down, toField).on(key::Esc, toList).on(key::Up, toList);
    field_->on(key::Esc, toList).on(key::Up, [this] { window_.focus(*choice_); });
    const auto search = [this, toList] {
        apply();
        toList();
    };
    field_->on(key::Enter, search).on(key::Tab, search);
    field_->accepted([this] { apply(); });
}

void ProductSearch::narrows(List& rows, Hook<void()> reached) {
    rows_ = &rows;
    reached_ = std::move(reached);
    // Bound once under this name. The filter in apply() refers to it, so pattern_ must live as
    // long as the list's view.
    rows.view().name("GLO:CAMPOINFO", pattern_);
    rows.on(key::F2, [this] { open(); });
    rows.selected([this] {
        // Moving to a row hides the fields again, unless they are shown permanently.
        open_ = shown_ == Shown::always;
        if (reached_) reached_();
    });
}

void ProductSearch::open() {
    if (shown_ != Shown::always) {
        text_.clear();
        by_ = "C";
    }
    open_ = true;
    // The fields are hidden while open_ is false, so the window is refreshed before one of them
    // gets the focus.
    window_.refresh();
    window_.focus(*choice_);
}

void ProductSearch::apply() {
    // by_ must hold a letter from the table, for the result is dereferenced at once.
    const Searched& by = *std::ranges::find_if(searched, [this](const Searched& one) { return by_ == one.letter; });
    const std::string field = std::string(inv_.prefix()) + ":" + by.field;
    pattern_ = patternOf(std::string(qv::clip(text_.str())), fields_ == all);
    told_ = pattern_ == "*" ? "" : std::string(by.name) + ": " + pattern_;
    if (shown_ == Shown::always) rows_->view().order(told_.empty() ? "" : "+" + field);
    rows_->where("9DOS", told_.empty() ? "" : "MATCH(" + field + ",glo:campoinfo,17)");
}

bool ProductSearch::lift() {
    if (told_.empty()) return false;
    text_.clear();
    // The emptied text gives the pattern \"*\", which clears told_ and the filter; the chosen
    // field stays.
    apply();
    return true;
}

}  // namespace shop
