#include "data/products/search.h"

using namespace ui;

namespace {

constexpr const char* fields[][3] = {{"C", "Có&digo", "CODPRO"},
                                     {"N", "Descri&pción", "DESCRIP1"},
                                     {"D", "Departamen&to", "CODIGO"},
                                     {"R", "Re&ferencia", "CODREF"},
                                     {"P", "Cod. Pro&veedor", "CODIGOPROV"}};

}  // namespace

ProductSearch::ProductSearch(Window& w, InventML& inv, Fields which, bool shown)
    : window_(w), inv_(inv), fields_(which), always_(shown), open_(shown) {
    std::vector<Choice> choices;
    for (const auto& [letter, caption, field] : fields)
        if (which == all || (*letter != 'D' && *letter != 'P')) choices.push_back({caption, letter});
    const auto visible = [this] { return open_; };
    choice_ = &w.option("Buscar por:", by_, choices).showIf(visible);
    field_ = &w.entry("Valor:", text_).wide().showIf(visible);
    field_->tip("Indique el valor a buscar: «*» son cualesquiera letras, «?» es una.");
    choice_->on(key::Enter, [this] { window_.focus(*field_); });
    choice_->on(key::Esc, [this] { close(); });
    field_->on(key::Enter, [this] { apply(); }).on(key::Tab, [this] { apply(); }).on(key::Esc, [this] { close(); });
    field_->on(key::Up, [this] { window_.focus(*choice_); });
}

void ProductSearch::narrows(List& rows) {
    rows_ = &rows;
    rows.view().name("GLO:CAMPOINFO", pattern_);
    rows.on(key::F2, [this] { open(); });
}

void ProductSearch::open() {
    open_ = true;
    window_.refresh();
    window_.focus(*field_);
}

void ProductSearch::close() {
    open_ = always_;
    window_.focus(*rows_);
}

void ProductSearch::apply() {
    std::string pattern(qv::clip(text_.str()));
    pattern.erase(0, std::min(pattern.find_first_not_of(' '), pattern.size()));
    if (pattern.empty() || (fields_ == all && pattern.back() != '*')) pattern += '*';
    if (pattern == "**") pattern = "*";
    pattern_ = pattern;
    for (const auto& [letter, caption, field] : fields)
        if (by_ == letter)
            rows_->where("9DOS", pattern == "*"
                                     ? ""
                                     : "MATCH(" + std::string(inv_.prefix()) + ":" + field + ",glo:campoinfo,17)");
    close();
}

std::string holds(const char* field, const std::string& text) {
    const std::string name = std::string("INV:") + field;
    const bool plain = text.find_first_of("*?") == std::string::npos;
    return plain ? "MATCH(" + name + ",'*'&BUSCADO&'*',17)" : "INSTRING(BUSCADO," + name + ")>0";
}
