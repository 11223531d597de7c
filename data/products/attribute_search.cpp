/*
 * Finds products by the values of their attributes and answers the code of the chosen one, or an
 * empty text. There are two windows. The advanced one takes a pattern for each attribute, builds
 * one SQL statement from them and shows its result from memory. The assisted one applies a single
 * pattern to one attribute or to all and lets the list filter the stored values directly. Both
 * take their attributes from searchedAttributes() and share the button that makes the choice.
 */
#include <algorithm>

#include "data/company/session.h"
#include "data/products/attributes.h"
#include "data/products/fields.h"
#include "data/tables/atributos.h"
#include "data/tables/atributosxproducto.h"
#include "data/tables/departml.h"
#include "data/tables/inventml.h"
#include "runtime/store/condition.h"
#include "runtime/store/records.h"
#include "runtime/store/view.h"
#include "runtime/values/expression.h"
#include "runtime/windows/list_editing.h"

using namespace ui;

namespace shop {

namespace {

constexpr const char* wildcards =
    "Indique la expresión a Buscar.|«*» cualquier número de caracteres, «?» uno cualquiera:|"
    "* todos, AB* comienza con AB, *CON termina en CON, *INS* contiene INS";
constexpr const char* legend =
    "LEYENDA:  [*] : Para indicar cualquier número de caracteres (Todos)     [?] : Para indicar UN caracter cualquiera";

/** The button that answers the highlighted product, as Enter does: its code, or none when it is gone by now. */
Control& addSelectCommand(Window& w, List& rows, const qv::Text<15>& product, std::string& chosen) {
    auto& select = w.command("S&eleccionar", [&] {
        chosen = productCoded(product).codpro;
        w.close(true);
    });
    rows.accepted([&] { w.post(select); });
    return select.icon("check").main().enableIf([&] { return rows.any(); });
}

// An attribute together with the pattern typed for it. The pattern "*" sets no condition.
struct Criterion {
    qv::Text<15> category;
    qv::Text<100> categoryName;
    std::int32_t id = 0;
    qv::Text<40> label;
    qv::Text<1> kind;
    qv::Text<200> pattern = "*";
};

/** The attributes that serve to search, by category and label. */
std::vector<Criterion> searchedAttributes() {
    std::vector<Criterion> all;
    Atributos atr;
    DepartML dep;
    qv::View definitions(atr, Atributos::keycam04);
    definitions.join(dep, {{dep.codigo, atr.codigo}}).only(atr.busquedas, 1);
    // An attribute whose category has no record shows the category's code in place of the name.
    // The pattern is not given here and so keeps its "*".
    while (definitions.next())
        all.push_back({atr.codigo, dep.rid ? dep.nombre.str() : atr.codigo.str(), atr.id, atr.etiqueta, atr.tipo});
    return all;
}

struct Found {
    qv::Text<15> product;
    qv::Text<60> name;
};

/** The search with a pattern for each attribute. Products without a value for an attribute pass. */
class AdvancedSearch {
  public:
    // On this first call shown_ is still empty, so narrow() has no patterns to keep and simply
    // fills it.
    explicit AdvancedSearch(bool onlyProducts) : onlyProducts_(onlyProducts), all_(searchedAttributes()) { narrow(); }
    std::string run(const char* name);

  private:
    void narrow();
    void keepPatterns();
    void search();

    const bool onlyProducts_;
    qv::Text<100> category_ = "*";
    // all_ keeps every attribute with its pattern, and shown_ holds the copies that the list on
    // screen edits. keepPatterns() carries the typed patterns from the second to the first.
    std::vector<Criterion> all_, shown_;
    std::vector<Found> products_;
};

/** Shows the attributes of one category: that of the first attribute, by label, whose category's name matches. */
void AdvancedSearch::narrow() {
    // This has to come before shown_ is overwritten, or the patterns just typed would be lost.
    keepPatterns();
    shown_ = all_;
    if (category_ == "*") return;
    const Criterion* first = nullptr;
    // If the pattern fits several categories, the attribute with the smallest label decides. With
    // "Peso" in one and "Color" in another, the category of "Color" is shown; of two equal labels
    // the earlier one stays.
    for (const Criterion& c : all_)
        if (qv::matches(c.categoryName.str(), category_.str(), qv::Accents::ignored) &&
            (!first || c.label < first->label))
            first = &c;
    // When no category matches, `first` is null and the list becomes empty.
    std::erase_if(shown_, [&](const Criterion& c) { return !first || c.category != first->category; });
}

/** Remembers the patterns that were typed for the attributes on show. */
void AdvancedSearch::keepPatterns() {
    for (const Criterion& typed : shown_)
        for (Criterion& one : all_)
            if (one.id == typed.id) one.pattern = typed.pattern;
}

void AdvancedSearch::search() {
    const Wait wait("Un momento por favor. Validando información");
    keepPatterns();
    qv::Connection& connection = qv::connectionOf(InventML::description());
    // The same column serves for the comparison with the subqueries and for the order, so both
    // sides of NOT IN are always of one kind.
    const std::string code = connection.dialect() == qv::Dialect::sqlite ? "\"CODPRO_K\"" : "\"CODPRO\"";
    // The condition that is always true lets each of the following ones begin with AND.
    std::string sql = "SELECT \"CODPRO\",\"DESCRIP1\" FROM \"IVPROSER\" WHERE 1=1";
    std::vector<std::string> patterns;
    // Puts the comparison into the statement and its value into `patterns`. The values are handed
    // over as a list in the order of these calls, so the calls must follow the order in which the
    // comparisons stand in the SQL.
    const auto matches = [&](const char* column, const std::string& pattern) {
        qv::SqlMatch match = qv::matchWithoutAccents(column, qv::clip(pattern), connection.dialect());
        patterns.push_back(std::move(match.value));
        return match.text;
    };
    if (onlyProducts_) sql += " AND \"TIPINV\"=0";
    // Products without a category pass too, whatever name was typed.
    if (dct->cat1 && !(category_ == "*"))
        sql += " AND (\"CODIGO\"='' OR \"CODIGO\" IN (SELECT \"CODIGO\" FROM \"IVNIVEL1\" WHERE " +
               matches("\"NOMBRE\"", category_) + "))";
    for (const Criterion& c : shown_) {
        if (c.pattern == "*" || c.pattern.empty()) continue;
        // Numbers are compared without their thousands separators, so the pattern 1250 finds a
        // value stored as "1,250".
        const char* value = c.kind == "N" ? "REPLACE(\"VALOR\",',','')" : "\"VALOR\"";
        // The double negation is what lets products without a value pass. The subquery collects
        // those that have a value which does not match, and these are excluded. With the pattern
        // AB*, a product with "ABC" stays, one with "XY" goes, and one with no value is not in the
        // subquery and stays.
        sql += " AND " + code + " NOT IN (SELECT " + code + " FROM \"IVATRPRO\" WHERE \"ID\"=" + std::to_string(c.id) +
               " AND NOT " + matches(value, c.pattern) + ")";
    }
    const std::vector<qv::Variable> places(patterns.begin(), patterns.end());
    qv::Statement& matching = connection.prepared(sql + " ORDER BY " + code);
    matching.run(places);
    products_.clear();
    for (Found found; matching.next({found.product, found.name});) products_.push_back(found);
}

std::string AdvancedSearch::run(const char* name) {
    // criterion and found hold the current row of the two lists; the columns are bound to their
    // fields.
    Criterion criterion;
    Found found;
    std::string chosen;
    Window w("Búsqueda Avanzada de Campos Adicionales...", name);
    auto& category = w.entry(dct->nomcat1 + ":", category_, "s40").tip(wildcards).hidden(dct->nomcat1.empty());
    List& criteria = w.list(criterion, shown_);
    criteria.column("Atributos", criterion.label);
    criteria.column("Argumento de búsqueda", criterion.pattern, "s40").inPlace();
    criteria.column(categoryCaption(1), criterion.categoryName, "s20").column("ID", criterion.id, "n06b");
    criteria.rows(6).empty("No hay atributos para buscar");
    cellKeys(criteria, {.enter = CellKey::stores, .tab = CellKey::stores});
    w.text("[TAB] para salir de las listas.").tone(Tone::muted);
    List& products = w.list(found, products_);
    products.column("Producto", found.product);
    products.column("Descripción", found.name);
    products.rows(8).empty("Pulse «Buscar» para ver los productos");
    category.accepted([&] {
        // An emptied category means the same as "*": the attributes of all categories.
        if (category_.empty()) category_ = "*";
        narrow();
        // narrow() has replaced the contents of shown_, so the list must start again from them.
        criteria.restart();
    });
    auto& change = w.command("&Modificar", [&] { typeIntoRow(criteria); });
    change.icon("pencil").enableIf([&] { return criteria.any(); });
    criteria.accepted([&] { w.post(change); });
    auto& all = w.command("&Todos", [&] {
        // Both copies are reset. With shown_ alone, the attributes out of sight would keep their
        // patterns; with all_ alone, keepPatterns() would bring the old ones back.
        for (auto* list : {&all_, &shown_})
            for (Criterion& c : *list) c.pattern = "*";
        criteria.restart();
    });
    all.icon("asterisk").tip("Púlselo si desea limpiar los valores de la lista (*)");
    auto& search = w.command("&Buscar", [&] {
        // `this->` is needed, because the button declared here has the same name as the method.
        this->search();
        // Until the first search the empty list invites to press the button; from now on it says
        // that nothing was found.
        products.empty("No se encontró ningún producto").restart();
        w.focus(products.any() ? products : criteria);
    });
    search.icon("search").tip("Púlselo para ver los integrantes que cumplen|con las condiciones estipuladas");
    addSelectCommand(w, products, found.product, chosen).tip("Selecciona el integrante");
    products.on(key::Esc, [&] { w.focus(criteria); });
    // Esc goes back one step at a time, from the products to the criteria and then to the
    // category. Where there is no category entry to go to, it closes the window.
    criteria.on(key::Esc, [&] {
        if (dct->nomcat1.empty())
            w.close();
        else
            w.focus(category);
    });
    w.cancel("&Salir").tip("Púlselo para salir");
    w.run();
    return chosen;
}

/** The same as choices, by label alone, each with its category. */
std::vector<Choice> choicesOfAttributes() {
    std::vector<Choice> attributes;
    for (const Criterion& c : searchedAttributes()) attributes.push_back({c.label + " · " + c.categoryName, c.id});
    // Compared in capitals, so that the case of a label does not affect its place. Equal texts
    // keep the order in which they were read.
    std::ranges::stable_sort(attributes, {}, [](const Choice& c) { return qv::upper(c.text.text); });
    return attributes;
}

/**
 * The search with one pattern, for one attribute or for all. The attribute is told by its row, since two may share a
 * label.
 */
std::string assisted(const char* name, bool all, bool onlyProducts) {
    AtributosxProducto pca;
    Atributos atr;
    InventML inv;
    std::string pattern = "*", chosen;
    const std::vector<Choice> attributes = choicesOfAttributes();
    // Starts with the first attribute of the sorted choices, or with 0 when there are none to
    // search by.
    std::int32_t id = attributes.empty() ? 0 : static_cast<std::int32_t>(attributes[0].value.asNumber().whole());
    Window w(all ? "Búsqueda Asistida en todos los Atributos de Productos..."
                 : "Búsqueda Asistida de Atributos de Productos...",
             name);
    auto& attribute =
        w.drop("&Atributo.:", id, attributes).tip("Seleccione una constante del grupo presentado").hidden(all);
    auto& value = w.entry("&Valor:", pattern, "s40").wide().tip(wildcards);
    w.text(legend).tone(Tone::muted);
    List& rows = w.list(pca, all ? AtributosxProducto::keypca01 : AtributosxProducto::keypca02);
    // The pattern gets the name PATRON so that the filter expression below can refer to it.
    rows.view().join(atr, {{atr.id, pca.id}}).join(inv, {{inv.codpro, pca.codpro}}).name("PATRON", pattern);
    rows.view().need({pca.codpro, pca.valor, atr.etiqueta, inv.descrip1});
    // The drop list writes into the same `id`, so another choice takes effect when the list
    // restarts.
    if (!all) rows.view().only(pca.id, id);
    rows.rows(12).empty("No se encontró ningún producto");
    // A value counts only while its attribute belongs to the product's present category. One that
    // remains from a former category is not shown.
    rows.view().where("valor", "MATCH(PCA:VALOR,PATRON,17)").where("categoria", "INV:CODIGO=ATR:CODIGO");
    if (onlyProducts) rows.view().where("tipo", "INV:TIPINV=0");
    rows.column("Producto", pca.codpro);
    rows.column("Descripción", inv.descrip1, "s40");
    if (all) rows.column("Atributo", atr.etiqueta, "s40").width(20);
    rows.column("Valor", pca.valor, "s40");
    const auto show = [&] {
        if (pattern.empty()) pattern = "*";
        rows.restart();
        // With nothing found, the focus returns to the pattern to be typed anew. The cast gives
        // both branches of the conditional a common type.
        w.focus(rows.any() ? static_cast<Control&>(rows) : value);
    };
    // Another attribute starts with "*" again, so that its values are all shown first and not
    // filtered by a pattern meant for the previous one.
    attribute.accepted([&] {
        pattern = "*";
        rows.restart();
    });
    value.on(key::Enter, show).on(key::Tab, show);
    rows.on(key::Esc, [&] { w.focus(value); });
    w.text("Pulse [TAB] para salir de la lista.").tone(Tone::muted);
    addSelectCommand(w, rows, pca.codpro, chosen).tip("Pulse aquí para seleccionar el registro del integrante");
    w.cancel("&Salir").tip("Pulse para salir de la ventana");
    w.run();
    return chosen;
}

}  // namespace

// AdvSearch_inv, AsiSearch_inv and AllAtrSearch admit only products whose TIPINV is 0; the other
// two admit all.
std::string AdvSearch() { return AdvancedSearch(false).run("AdvSearch"); }
std::string AdvSearch_inv() { return AdvancedSearch(true).run("AdvSearch_inv"); }
std::string AsiSearch() { return assisted("AsiSearch", false, false); }
std::string AsiSearch_inv() { return assisted("AsiSearch_inv", false, true); }
std::string AllAtrSearch() { return assisted("AllAtrSearch", true, true); }

}  // namespace shop
