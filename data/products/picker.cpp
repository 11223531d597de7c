/*
 * Opens the windows in which a user picks a product or service, and answers the chosen code or
 * fills the caller's record. findProduct() settles on a kind of picker, pickProduct() and the
 * exported functions hand a record to pick(), and pick() runs one ProductList set up by a row of
 * the members table. The caller's record doubles as the buffer of the current row, so pick() keeps
 * a copy and puts it back when nothing was chosen. The rows come from a view over the whole table
 * or, for searches inside names, from a vector filled in portions. At the end pick() reads the
 * product again by its code.
 */
#include "data/products/picker.h"

#include <map>

#include "data/company/session.h"
#include "data/money.h"
#include "data/products/alternatives.h"
#include "data/products/details.h"
#include "data/products/fields.h"
#include "data/products/information.h"
#include "data/products/list.h"
#include "data/products/prices.h"
#include "data/products/search.h"
#include "data/tables/departml.h"
#include "data/users/permissions.h"
#include "runtime/store/records.h"
#include "runtime/windows/list_editing.h"
#include "runtime/windows/list_orders.h"
#include "runtime/windows/screen_size.h"
#include "runtime/windows/touch.h"

using namespace ui;

namespace shop {

namespace {

// The order counts: applyOrder() turns tab 1, 2 or 3 into By(tab_ - 1), which has to agree with
// the captions by code, description and reference in addSearch().
enum class By { code, name, reference };
enum class Box { jumps, filters };               // what the text above the list does
enum class Tabs { one, kinds, orders };          // also services and products alone; also by description and reference
enum class Patterns { none, hidden, shown };     // a search by patterns besides
// With `waits` the window stays open until the row is accepted, and moving to another row drops
// the replacement. `none` leaves out the commands for replacements and equivalents alike.
enum class Replacement { none, waits, closes };  // what a chosen replacement does to the list

/** The differences between the product pickers. */
struct Member {
    const char* name;  // after "SeleccInventario"
    By by;
    Box box;
    Tabs tabs;
    bool panel;
    Replacement replacement;
    bool information;  // and prices in the second currency
    // Zero lists the whole table through listAll(). Another number leads to listMatches(), is the
    // size of each portion, and locks the search box.
    int most = 0;      // found inside the name, so many at a time
    Patterns patterns = Patterns::none;
    bool eachWarehouse = false;  // its stock, in place of the sum; the field that is searched comes first
    bool onlyProducts = false;
    int warehouses = 5;  // how many of them have a column of their own
};
// clang-format off
constexpr Member members[] = {
    // name                              by             box           tabs          panel  replacement          information
    {"Estandar",                         By::code,      Box::filters, Tabs::kinds,  true,  Replacement::waits,  true},
    {"EstandarNOMBRE",                   By::name,      Box::jumps,   Tabs::kinds,  true,  Replacement::waits,  true},
    {"EstandarREFERENCIA",               By::reference, Box::jumps,   Tabs::kinds,  true,  Replacement::waits,  true},
    {"AliasEstandar",                    By::code,      Box::jumps,   Tabs::kinds,  true,  Replacement::none,   true},
    {"Estandar_RAPIDA",                  By::code,      Box::filters, Tabs::one,    false, Replacement::closes, true},
    {"EstandarNOMBRE_RAPIDA",            By::name,      Box::jumps,   Tabs::one,    false, Replacement::waits,  true},
    {"EstandarREFERENCIA_RAPIDA",        By::reference, Box::jumps,   Tabs::one,    false, Replacement::waits,  true},
    {"AliasEstandar_RAPIDA",             By::code,      Box::jumps,   Tabs::kinds,  false, Replacement::none,   true},
    {"EstandarNOMBRE_ASTERISCO",         By::name,      Box::jumps,   Tabs::kinds,  true,  Replacement::closes, true,  14},
    {"EstandarNOMBRE_ASTERISCO_RAPIDA",  By::name,      Box::jumps,   Tabs::kinds,  false, Replacement::closes, true,  24},
    {"_REM_EQU",                         By::code,      Box::jumps,   Tabs::orders, true,  Replacement::none,   false, 0, Patterns::hidden},
    {"_REM_EQU_RAPIDA",                  By::code,      Box::jumps,   Tabs::orders, false, Replacement::none,   false, 0, Patterns::hidden},
    {"AliasEstandarINV",                 By::code,      Box::jumps,   Tabs::kinds,  true,  Replacement::none,   false, 0, Patterns::shown},
    {"AliasEstandarINV_RAPIDA",          By::code,      Box::jumps,   Tabs::kinds,  false, Replacement::none,   false, 0, Patterns::shown},
    {"CARDES_NOMBRE_RAPIDA",             By::name,      Box::jumps,   Tabs::one,    false, Replacement::none,   false, 0, Patterns::none, true, true},
    {"CARDESEstandar_RAPIDA",            By::code,      Box::jumps,   Tabs::one,    false, Replacement::none,   false, 0, Patterns::none, true, true},
    {"CARDESEstandar_REFERENCIA_RAPIDA", By::reference, Box::jumps,   Tabs::one,    false, Replacement::none,   false, 0, Patterns::none, true},
    {"CARDES_GYM_Brw",                   By::name,      Box::jumps,   Tabs::one,    false, Replacement::none,   false, 0, Patterns::none, true, true, 1},
};
// clang-format on

/** The condition for rows whose field contains the view's variable BUSCADO. "*" and "?" in it are literal. */
std::string holds(const std::string& field, const std::string& text) {
    // Between asterisks the text works as a pattern, so one with asterisks or question marks of
    // its own goes to INSTRING instead, as plain text. The expression names BUSCADO and does not
    // contain the text, so a quote in it cannot break the syntax.
    const bool plain = text.find_first_of("*?") == std::string::npos;
    return plain ? "MATCH(INV:" + field + ",'*'&BUSCADO&'*',17)" : "INSTRING(BUSCADO,INV:" + field + ")>0";
}

/** A text as a caption shows it: no letter of it is one for Alt. */
std::string literal(const std::string& text) {
    std::string caption;
    // "A&B" becomes "A&&B", which is drawn with one ampersand. Left single, it would make B the
    // letter for Alt.
    for (const char c : text) caption += c == '&' ? "&&" : std::string(1, c);
    return caption;
}

/** Says which of the two fields was searched, and how to search the other. */
std::string nothingFound(const std::string& text, bool inDescriptions) {
    // Without a text the list can still be empty, for instance when a tab leaves no rows, and then
    // there is no other field to suggest.
    if (text.empty()) return "No se encontró ningún producto";
    if (inDescriptions)
        return "Ninguna descripción contiene «" + text + "».\nPara buscar en los códigos, quite el asterisco.";
    return "Ningún código contiene «" + text + "».\nPara buscar en las descripciones, escriba *" + text;
}

// The result refers to the field inside inv: pickProduct() writes the typed text through it, and
// run() asks it whether there is a place to begin at.
qv::Variable fieldOf(InventML& inv, By by) {
    if (by == By::name) return inv.descrip1;
    return by == By::reference ? qv::Variable(inv.codref) : qv::Variable(inv.codpro);
}

qv::KeyNo orderOf(By by) {
    return by == By::name ? InventML::keyinv02 : by == By::reference ? InventML::keyinv05 : InventML::keyinv01;
}

const char* titleOf(const Member& member) {
    if (&member == &members[static_cast<std::size_t>(ProductPicker::name)]) return "Productos y servicios disponibles";
    return member.information || member.tabs == Tabs::orders ? "Productos y servicios disponibles"
                                                             : "Productos y servicios";
}

// One window for one run(). The functions given to the window and its controls capture `this`, so
// the object must not move while the window lives; pick() creates it and runs it in one
// expression.
class ProductList {
  public:
    ProductList(const Member& member, Request request, InventML& inv);
    /** Runs the picker and answers the chosen product's code, or an empty one. The record then holds the product. */
    std::string run();

  private:
    void addSearch();
    void addList();
    void listAll();
    void listMatches();
    void addColumns(List& rows);
    void addPanel();
    void addStockPanel();
    Control& addEnquiry(Label caption, Hook<void()> show);
    void addCommands();
    void applyOrder();
    void tabChosen();
    void applyFilter();
    void findMore();
    void compute();
    void choose();
    void chooseReplacement();
    void chooseEquivalent();
    // Tab 1 shows both kinds, tab 2 services and tab 3 products. Under Tabs::orders the same
    // numbers mean orders, hence the first test.
    bool ofOneKind() const { return member_.tabs == Tabs::kinds && tab_ > 1; }

    const Member& member_;
    // Initialised from member_, which therefore has to be declared before it. On a small screen
    // member_.panel still decides which data is read and computed, while panel_ decides only where
    // it is shown.
    const bool panel_ = member_.panel && !isScreenSmall();  // else the list itself shows prices and stock
    InventML& inv_;
    Window w_;
    // The source of view_ in the pickers that search inside names. Declared before view_, it is
    // destroyed after it.
    std::vector<InventML> found_;  // inside the name
    // The buffer of matches_, apart from inv_, so that reading further matches leaves the current
    // row alone.
    InventML next_;
    std::unique_ptr<qv::View> matches_, view_;
    std::string wanted_;
    qv::Text<15> lastFound_;                          // the code after which the search goes on
    std::map<std::string, std::string> departments_;  // of those found, by their codes
    DepartML dep_;
    std::unique_ptr<ProductSearch> search_;

    std::int32_t tab_ = 1;
    qv::Text<60> typed_;
    std::string filter_;  // in force
    // Shared by the row being drawn and by the current row's total: the row hook in addColumns()
    // and compute() both overwrite it, so its value does not last.
    qv::Decimal<3, 17> stock_;
    Money rate_, withTax_[3];
    bool more_ = true;  // matches inside the names
    std::string answer_, replacement_, waiting_;
    std::int64_t replaced_ = 0;  // the row that the replacement was chosen for
    Control *tabs_ = nullptr, *box_ = nullptr;
    List* rows_ = nullptr;
    Control* select_ = nullptr;
};

ProductList::ProductList(const Member& member, Request request, InventML& inv)
    : member_(member), inv_(inv), w_(titleOf(member), ("SeleccInventario" + std::string(member.name)).c_str()) {
    if (panel_) w_.column(5);
    // The order of these steps counts: addList() uses box_, tabs_ and search_, the later steps use
    // rows_, and select_ is null until addCommands() has run.
    addSearch();
    addList();
    if (panel_) addPanel();
    addCommands();
    select_->enableIf([this, request] { return request == Request::Select && rows_->any(); });
    w_.computed([this] { compute(); });
}

void ProductList::addSearch() {
    static const std::vector<Choice> kinds{
        {"&1) Su Selección", 1}, {"&2) Solo Servicios", 2}, {"&3) Solo Productos", 3}};
    static const std::vector<Choice> orders{
        {"&1) Por código", 1}, {"&2) Por descripción", 2}, {"&3) Por referencia", 3}};
    // Tests search_ when it is called, not here, because search_ is created only at the end of
    // this method.
    const auto uncovered = [this] { return !search_ || !search_->covers(); };
    if (member_.tabs != Tabs::one)
        tabs_ = &w_.option("", tab_, member_.tabs == Tabs::kinds ? kinds : orders).showIf(uncovered).accepted([this] {
            tabChosen();
        });
    box_ = &w_.entry("&Buscar:", typed_).wide().showIf(uncovered).tip("Indique el código del producto a buscar.");
    if (member_.most) {
        // findProduct() took the asterisks off, and the bare name now lies in the record. They are
        // put back for display: "tornillo" appears as "*tornillo*".
        typed_ = "*" + inv_.descrip1 + "*";
        box_->locked();
    }
    if (member_.patterns == Patterns::hidden) search_ = std::make_unique<ProductSearch>(w_, inv_, ProductSearch::all);
    if (member_.patterns == Patterns::shown)
        search_ = std::make_unique<ProductSearch>(w_, inv_, ProductSearch::three, ProductSearch::Shown::always);
}

void ProductList::addList() {
    if (member_.most)
        listMatches();
    else
        listAll();
    // listMatches() joins the departments to its own view, so only the view over the whole table
    // is joined here.
    if (member_.panel && !member_.most) view_->join(dep_, {{dep_.codigo, inv_.codigo}});
    // The pickers with this restriction have no tabs, so the any() in tabChosen() cannot lift it.
    if (member_.onlyProducts) view_->only(inv_.tipinv, 0);
    rows_ = &w_.list(*view_).rows(13);
    if (member_.tabs == Tabs::orders) orderedBy(*rows_, *tabs_);
    rows_->empty("No se encontró ningún producto");
    addColumns(*rows_);
    w_.text("Reemplazo elegido:", waiting_).tone(Tone::accent).showIf([this] { return !replacement_.empty(); });
    // select_ is still null at this point. The function reads it only when a row is accepted,
    // after addCommands() has set it.
    rows_->accepted([this] { w_.post(*select_); });
    if (search_) search_->narrows(*rows_);
    // The box is locked for matches inside names, so typing, jumping and leaving the box are not
    // wired for them.
    if (member_.most) return;
    rows_->typesInto(*box_);
    if (member_.box == Box::jumps) rows_->locate(typed_);
    // The filter is applied on leaving the box, not at each letter. A picker that jumps only needs
    // the focus moved.
    const auto leave = [this] {
        if (member_.box == Box::filters) applyFilter();
        w_.focus(*rows_);
    };
    box_->on(key::Enter, leave).on(key::Tab, leave).on(key::Down, leave);
}

void ProductList::addColumns(List& rows) {
    rows.row([this](Style&) { stock_ = totalStock(inv_); });
    const auto name = [&] { keepWidth(rows.column("Descripción", inv_.descrip1, "s60"), 26); };
    const auto reference = [&]() -> List& { return rows.column("Referencia", inv_.codref, "s25").width(12); };
    const auto stock = [&] { rows.column("Existencias", stock_, dct->maskcant).orderBy(byTotalStock); };
    // The searched field leads only when each warehouse has a column: by reference the order is
    // Referencia, Código, Descripción, then the stock. The other lists begin with Código.
    const By first = member_.eachWarehouse ? member_.by : By::code;
    if (first == By::name) name();
    if (first == By::reference) reference();
    keepWidth(rows.column("Código", inv_.codpro, "s15"), barCode);
    if (first != By::name) name();
    // A picker with a panel, on a screen too small for it: prices and total stock become columns
    // and the reference goes last. Returning here keeps the reference from being added a second
    // time below.
    if (member_.panel && !panel_) {
        for (int i = 0; i < 3; ++i) rows.column(priceName(i + 1), inv_.*priceFields[i], "n-15.2").width(7);
        stock();
        beyondEdge(reference());
        return;
    }
    if (first != By::reference) reference();
    if (panel_) return;
    if (!member_.eachWarehouse) return stock();
    for (int i = 0; i < member_.warehouses; ++i)
        rows.column("Existencia 0" + std::to_string(i + 1), inv_.*stockFields[i], dct->maskcant).width(9);
}

/** Lists the products whose name contains the text, a few at a time. */
void ProductList::listMatches() {
    // Copied because inv_ takes on the values of the rows shown, while BUSCADO has to keep the
    // first text for every later portion.
    wanted_ = inv_.descrip1;
    matches_ = std::make_unique<qv::View>(next_, InventML::keyinv01);
    matches_->name("BUSCADO", wanted_).where("buscado", holds("DESCRIP1", wanted_));
    matches_->name("ULTIMO", lastFound_).searchAtMost(member_.most);
    if (member_.panel) matches_->join(dep_, {{dep_.codigo, next_.codigo}});
    view_ = std::make_unique<qv::View>(inv_, found_);
    view_->sort({{inv_.descrip1}});
    findMore();
}

/** Lists the whole table, reading only the shown columns so that a page is small. */
void ProductList::listAll() {
    // When only products are listed, the picker by name has a key of its own, and those by code
    // and by reference share the other.
    const qv::KeyNo ofProducts = member_.by == By::name ? InventML::keyinv15 : InventML::keyinv16;
    view_ = std::make_unique<qv::View>(inv_, member_.onlyProducts ? ofProducts : orderOf(member_.by));
    view_->name("BUSCADO", filter_);
    // Whatever column, panel value or command uses a further field needs it added here, because
    // the page is read with these fields only.
    std::vector<qv::Variable> fields{inv_.codpro,      inv_.descrip1,   inv_.codref,      inv_.codigo,
                                     inv_.tipinv,      inv_.existencia, inv_.existencia2, inv_.existencia3,
                                     inv_.existencia4, inv_.existencia5};
    // Asks member_.panel and not panel_, since a small screen shows the prices too and compute()
    // works out the taxes there as well.
    if (member_.panel)
        fields.insert(fields.end(),
                      {inv_.descrip2,   inv_.descrip3,   inv_.grupoinv,     inv_.lineainv,   inv_.costoact,
                       inv_.precio1,    inv_.precio2,    inv_.precio3,      inv_.exento,     inv_.imppor,
                       inv_.imppor2,    inv_.imppor3,    inv_.ubicacion1,   inv_.ubicacion2, inv_.ubicacion3,
                       inv_.ubicacion4, inv_.ubicacion5, inv_.canreservada, inv_.foto,       dep_.nombre});
    view_->need(fields);
}

/** Adds the panel beside the list with what helps to choose. Its values were read with the page. */
void ProductList::addPanel() {
    const auto folds = [](Control& control) -> Control& { return foldsBelow(control, besideKeyboard); };
    w_.column(3);
    w_.group("Información de Producto o Servicio");
    folds(w_.text("")).size(120, 64).wide().captionFrom([this] { return literal(wholeName(inv_)); });
    folds(w_.image(inv_.foto)).size(76, 64).beside();
    folds(w_.text(categoryCaption(1) + ":", dep_.nombre, "s40"));
    folds(w_.text(categoryCaption(2) + ":", inv_.grupoinv)).size(90);
    folds(w_.text(categoryCaption(3) + ":", inv_.lineainv)).size(90).beside();
    w_.group();
    for (int i = 0; i < 3; ++i) {
        w_.text(priceName(i + 1) + ":", inv_.*priceFields[i], "n-15.2").size(84);
        // The control is bound to the variable; compute() fills it for each current row, and rate_
        // likewise.
        w_.text("Con " + glo->idimpuesto + ":", withTax_[i], "n-15.2").size(84).beside();
    }
    w_.text(glo->idimpuesto + ":", rate_, "n6.2");
    if (dct->vercostoinfovent) w_.text("Costo:", inv_.costoact, "n-15.2").size(84).beside();
    addStockPanel();
}

void ProductList::addStockPanel() {
    const Warehouses warehouses;
    w_.group();
    for (int i = 0; i < 5; ++i) {
        // The caption, placeFields and stockFields run in parallel: index i is the same warehouse
        // in all three.
        w_.text(literal(warehouses.caption(i)), inv_.*placeFields[i]).size(70).tone(Tone::muted).tip("Ubicación");
        w_.text("", inv_.*stockFields[i], dct->maskcant).size(70).beside();
    }
    w_.text("Cant. Comprometida:", inv_.canreservada, dct->maskcant).size(70);
    w_.text("Total Existencias:", stock_, dct->maskcant).size(70).tone(Tone::accent).beside();
}

/** Adds a command that only shows something. Afterwards Enter chooses the row as before. */
Control& ProductList::addEnquiry(Label caption, Hook<void()> show) {
    return w_.command(caption, [this, show = std::move(show)] {
        show();
        w_.focus(*rows_);
    });
}

void ProductList::addCommands() {
    const auto some = [this] { return rows_->any(); };
    if (member_.panel) {
        auto& photo = addEnquiry("&Foto", [this] { MuestraFoto(inv_.foto); });
        photo.tip("Expande la foto del producto|[F10]").icon("image").enableIf([this] { return !inv_.foto.empty(); });
        // The captured reference names the control itself, not a local variable, so it still holds
        // after this method has returned.
        w_.on(key::F10, [this, &photo] { w_.post(photo); });
    }
    if (member_.replacement != Replacement::none) {
        w_.command("&Reemplazos", [this] { chooseReplacement(); })
            .tip("Muestra ventana con los reemplazos del producto")
            .enableIf(some);
        // run() puts replacement_ before answer_. It is emptied when this command is selected, or
        // an earlier replacement would win over the equivalent.
        w_.command("E&quivalencias", [this] { chooseEquivalent(); }).enableIf(some).selected([this] {
            replacement_.clear();
        });
    }
    if (member_.information && glo->estadiseninfoprod && may::seeProductDetails()) {
        auto& about = addEnquiry("&Información", [this] { ConsultaInfoProducto(inv_.codpro); });
        about.tip("Ver información del producto seleccionado|[F3]").icon("info").enableIf(some);
        w_.on(key::F3, [this, &about] { w_.post(about); });
    }
    if (member_.information && dct->reconversion)
        addEnquiry(dct->nombremoneda, [this] { Muestra_Precios_BC(productCoded(inv_.codpro)); }).enableIf(some);
    if (member_.patterns == Patterns::hidden) {
        auto& search = w_.command("B&uscar y Ordenar", [this] { search_->open(); });
        search.icon("search").tip("Permite buscar y ordenar la lista de productos.|[F2]");
    }
    if (member_.most) {
        auto& more = w_.command("&Buscar mas...", [this] {
            findMore();
            rows_->restart();
            w_.focus(*rows_);
        });
        more.enableIf([this] { return more_; });
    }
    select_ = &w_.command("S&eleccionar", [this] { choose(); }).icon("check").main();
    w_.cancel("&Salir");
}

/** Reads the next matches, in the order of their codes. */
void ProductList::findMore() {
    // The first portion has no lower bound. Later ones begin after the last code read, which works
    // because matches_ runs in the order of the codes; sorting it by name would skip or repeat
    // products.
    matches_->where("siguientes", found_.empty() ? "" : "INV:CODPRO>ULTIMO");
    matches_->restart();
    const qv::View::Page page = matches_->page({}, qv::View::after, member_.most);
    for (std::size_t row = 0; row < page.size(); ++row) {
        matches_->load(page, row);
        found_.push_back(next_);
        // dep_ holds this name only until the next match is loaded, and the view that is shown has
        // no join, so compute() takes the name from this map.
        departments_[next_.codigo.str()] = dep_.nombre.str();
        lastFound_ = next_.codpro;
    }
    // A portion that is not full is the last. With 20 matches, 14 at a time, the first 14 keep the
    // command enabled and the next 6 disable it. With exactly 14, one more press adds nothing and
    // then disables it.
    more_ = static_cast<int>(page.size()) == member_.most;
}

void ProductList::applyOrder() {
    // Found rows are sorted in memory, while the whole table is read by one of its keys.
    if (member_.most && ofOneKind())
        view_->sort({{inv_.codigo}, {inv_.codpro}});
    else if (member_.most)
        view_->sort({{inv_.descrip1}});
    else if (ofOneKind())
        view_->order(InventML::keyinv04);
    else
        view_->order(orderOf(member_.tabs == Tabs::orders ? By(tab_ - 1) : member_.by));
}

void ProductList::tabChosen() {
    // Lifted first, so that tab 1 ends up with both kinds listed.
    view_->any(inv_.tipinv);
    if (ofOneKind()) view_->only(inv_.tipinv, tab_ == 2 ? 1 : 0);
    applyOrder();
    // A filter holds across tabs, and text typed but not yet applied takes effect here too. Text
    // for jumping is cleared instead, except in the locked box, where it tells what was searched.
    if (member_.box == Box::filters)
        applyFilter();
    else if (!member_.most)
        typed_.clear();
    rows_->restart();
    if (w_.key() != key::Left && w_.key() != key::Right) w_.focus(*rows_);  // the arrows go on choosing
}

/** Applies the typed filter. "*text" and "*text*" search inside the descriptions; "%" and "_" are wildcards. */
void ProductList::applyFilter() {
    const std::string text(qv::clip(typed_.str()));
    const bool inside = text.starts_with('*');
    // `inside` counts as 1 or 0, so just the leading asterisk goes. "*tor%3*" becomes "tor%3" and
    // searches descriptions; "10*" has no leading one, keeps its asterisk and searches codes for
    // it literally. "*" and "**" leave nothing and lift the filter.
    filter_ = text.substr(inside);
    if (inside && filter_.ends_with('*')) filter_.pop_back();
    rows_->empty(nothingFound(filter_, inside));
    // The condition and the message come before the loop below changes filter_. For "tor%3"
    // holds() chooses MATCH, and BUSCADO then becomes "tor*3"; asked afterwards, it would see that
    // asterisk and choose INSTRING.
    const std::string condition = filter_.empty() ? "" : holds(inside ? "DESCRIP1" : "CODPRO", filter_);
    if (filter_.find_first_of("*?") == std::string::npos)
        for (char& c : filter_) c = c == '%' ? '*' : c == '_' ? '?' : c;
    rows_->where("buscado", condition);
}

void ProductList::compute() {
    // Without rows the record would keep an earlier product, so it is emptied and the panel shows
    // none.
    if (!rows_->any()) {
        inv_.clear();
        dep_.clear();
    }
    // A waiting replacement belongs to the row it was chosen for, so it is dropped on moving to
    // another.
    if (replaced_ != inv_.rid) replacement_.clear();
    stock_ = totalStock(inv_);
    if (!member_.panel) return;
    if (member_.most) dep_.nombre = departments_[inv_.codigo.str()];
    rate_ = taxOf(inv_);
    for (int i = 0; i < 3; ++i) withTax_[i] = priceWithTax(inv_, i + 1);
}

void ProductList::choose() {
    if (!replacement_.empty()) return w_.close(true);
    // The row may be out of date and hold only some columns. Reading it again completes it and
    // shows whether it still exists; if not, the window stays open with the list reloaded.
    if (qv::reread(inv_)) {
        answer_ = inv_.codpro;
        return w_.close(true);
    }
    message("Otra estación borró este producto.", Icon::warning, "Mensaje de Advertencia");
    rows_->reload();
}

void ProductList::chooseReplacement() {
    replacement_ = Reemplazos_Brw(inv_.codpro);
    // Noted along with the replacement, so that compute() does not take it for one of another row
    // and drop it.
    replaced_ = inv_.rid;
    // Also built when none was chosen, but then hidden, since the text is shown only while
    // replacement_ has a value.
    waiting_ = replacement_ + "  " + productCoded(replacement_).descrip1;
    if (!replacement_.empty() && member_.replacement == Replacement::closes) return w_.close(true);
    w_.focus(*rows_);
}

void ProductList::chooseEquivalent() {
    answer_ = Equivalencias_Brw(inv_.codpro);
    if (!answer_.empty()) return w_.close(true);
    w_.focus(*rows_);
}

std::string ProductList::run() {
    // The searched field holds a value to begin at. Matches inside names need none, as they were
    // already read for that text.
    if (!member_.most && !fieldOf(inv_, member_.by).empty()) rows_->show();
    w_.focus(*rows_);
    w_.run();
    if (!replacement_.empty()) answer_ = replacement_;
    return answer_;
}

/** Opens a picker at the record's product. Afterwards the record holds the whole chosen product. */
bool pick(ProductPicker picker, Request request, InventML& inv) {
    // The enumerator is the index, so the rows of the table must stand in the order of
    // ProductPicker in the header. A picker added in only one of them would shift those that
    // follow.
    const Member& member = members[static_cast<std::size_t>(picker)];
    const InventML before = inv;
    std::string code;
    // Without a category this picker does not open: the code stays empty and the caller's record
    // comes back as it was.
    const bool needsCategory = picker == ProductPicker::replacement;
    if (!needsCategory || anyCategory()) code = ProductList(member, request, inv).run();
    inv.clear();
    inv.codpro = code;
    // The code decides, not what the list left in the record, because a replacement or equivalent
    // is another product than the current row. A code that cannot be read counts as no choice.
    if (!code.empty() && qv::get(inv)) return true;
    inv = before;
    return false;
}

}  // namespace

std::string pickProduct(ProductPicker picker, const std::string& typed) {
    InventML inv;
    const std::string text(qv::clip(typed));
    // A lone asterisk asks for the list from its beginning, so it is not written and the record
    // stays blank.
    if (text != "*") fieldOf(inv, members[static_cast<std::size_t>(picker)].by).write(text);
    return pick(picker, Request::Select, inv) ? inv.codpro.str() : "";
}

std::string findProduct(FindBy by, const std::string& typed, bool stock) {
    const bool fast = dct->rap_ventas || (stock && dct->rap_compras);
    const std::string text(qv::clip(typed));
    // More than two characters, so that something stands between the asterisks: "*a*" searches for
    // "a" inside names, while "**" goes to the ordinary picker by name.
    const bool inside = text.size() > 2 && text.front() == '*' && text.back() == '*';
    if (by == FindBy::name && inside)
        return pickProduct(fast ? ProductPicker::fastInsideName : ProductPicker::insideName,
                           text.substr(1, text.size() - 2));
    if (by == FindBy::name) return pickProduct(fast ? ProductPicker::fastName : ProductPicker::name, typed);
    if (by == FindBy::reference)
        return pickProduct(fast ? ProductPicker::fastReference : ProductPicker::reference, typed);
    return pickProduct(fast ? ProductPicker::fastCode : ProductPicker::code, typed);
}

// Each use defines one of the functions declared in the header. The caller's record goes in as it
// is, so the list begins at what it holds, where pickProduct() starts from a blank one.
#define EXPORTED(name, picker) \
    bool name(Request request, InventML& inv) { return pick(ProductPicker::picker, request, inv); }
EXPORTED(SeleccInventarioEstandar, code)
EXPORTED(SeleccInventarioEstandarNOMBRE, name)
EXPORTED(SeleccInventarioEstandarREFERENCIA, reference)
EXPORTED(SeleccInventarioAliasEstandar, alias)
EXPORTED(SeleccInventarioEstandar_RAPIDA, fastCode)
EXPORTED(SeleccInventarioEstandarNOMBRE_RAPIDA, fastName)
EXPORTED(SeleccInventarioEstandarREFERENCIA_RAPIDA, fastReference)
EXPORTED(SeleccInventarioAliasEstandar_RAPIDA, fastAlias)
EXPORTED(SeleccInventarioEstandarNOMBRE_ASTERISCO, insideName)
EXPORTED(SeleccInventarioEstandarNOMBRE_ASTERISCO_RAPIDA, fastInsideName)
EXPORTED(SeleccInventario_REM_EQU, replacement)
EXPORTED(SeleccInventario_REM_EQU_RAPIDA, fastReplacement)
EXPORTED(SeleccInventarioAliasEstandarINV, component)
EXPORTED(SeleccInventarioAliasEstandarINV_RAPIDA, fastComponent)
EXPORTED(SeleccInventarioCARDES_NOMBRE_RAPIDA, stockName)
EXPORTED(SeleccInventarioCARDESEstandar_RAPIDA, stockCode)
EXPORTED(SeleccInventarioCARDESEstandar_REFERENCIA_RAPIDA, stockReference)
EXPORTED(SeleccInventarioCARDES_GYM_Brw, gymStock)
#undef EXPORTED

}  // namespace shop
