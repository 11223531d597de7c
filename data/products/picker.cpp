#include "data/products/picker.h"

#include "data/company/session.h"
#include "data/products/alternatives.h"
#include "data/products/details.h"
#include "data/products/information.h"
#include "data/products/prices.h"
#include "data/products/search.h"
#include "data/tables/departml.h"
#include "runtime/store/records.h"

using namespace ui;

namespace {

enum class By { code, name, reference };
enum class Box { jumps, filters };               // what the text above the list does
enum class Tabs { one, kinds, orders };          // also services and products alone; also by description and reference
enum class Replacement { none, waits, closes };  // what a chosen replacement does to the list

/** What tells the lists apart. */
struct Member {
    const char* name;
    By by;
    Box box = Box::jumps;
    Tabs tabs = Tabs::one;
    bool panel = false;
    Replacement replacement = Replacement::none;
    int most = 0;             // found inside the name, so many at a time
    bool information = true;  // and prices in the second currency
    bool patterns = false;    // a search by patterns besides
    bool onlyProducts = false;
    bool eachWarehouse = false;  // its stock, in place of the sum; the field that is searched comes first
};
constexpr Member members[] = {
    {"SeleccInventarioEstandar", By::code, Box::filters, Tabs::kinds, true, Replacement::waits},
    {"SeleccInventarioEstandarNOMBRE", By::name, Box::jumps, Tabs::kinds, true, Replacement::waits},
    {"SeleccInventarioEstandarREFERENCIA", By::reference, Box::jumps, Tabs::kinds, true, Replacement::waits},
    {"SeleccInventarioAliasEstandar", By::code, Box::jumps, Tabs::kinds, true},
    {"SeleccInventarioEstandar_RAPIDA", By::code, Box::filters, Tabs::one, false, Replacement::closes},
    {"SeleccInventarioEstandarNOMBRE_RAPIDA", By::name, Box::jumps, Tabs::one, false, Replacement::waits},
    {"SeleccInventarioEstandarREFERENCIA_RAPIDA", By::reference, Box::jumps, Tabs::one, false, Replacement::waits},
    {"SeleccInventarioAliasEstandar_RAPIDA", By::code, Box::jumps, Tabs::kinds},
    {"SeleccInventarioEstandarNOMBRE_ASTERISCO", By::name, Box::jumps, Tabs::kinds, true, Replacement::closes, 14},
    {"SeleccInventarioEstandarNOMBRE_ASTERISCO_RAPIDA", By::name, Box::jumps, Tabs::kinds, false, Replacement::closes,
     24},
    {.name = "SeleccInventario_REM_EQU",
     .by = By::code,
     .tabs = Tabs::orders,
     .panel = true,
     .information = false,
     .patterns = true},
    {.name = "SeleccInventario_REM_EQU_RAPIDA",
     .by = By::code,
     .tabs = Tabs::orders,
     .information = false,
     .patterns = true},
    {.name = "SeleccInventarioAliasEstandarINV",
     .by = By::code,
     .tabs = Tabs::kinds,
     .panel = true,
     .information = false,
     .patterns = true},
    {.name = "SeleccInventarioAliasEstandarINV_RAPIDA",
     .by = By::code,
     .tabs = Tabs::kinds,
     .information = false,
     .patterns = true},
    {.name = "SeleccInventarioCARDES_NOMBRE_RAPIDA",
     .by = By::name,
     .information = false,
     .onlyProducts = true,
     .eachWarehouse = true},
    {.name = "SeleccInventarioCARDESEstandar_RAPIDA",
     .by = By::code,
     .information = false,
     .onlyProducts = true,
     .eachWarehouse = true},
    {.name = "SeleccInventarioCARDESEstandar_REFERENCIA_RAPIDA",
     .by = By::reference,
     .information = false,
     .eachWarehouse = true},
};

qv::Variable fieldOf(InventML& inv, By by) {
    if (by == By::name) return inv.descrip1;
    return by == By::reference ? qv::Variable(inv.codref) : qv::Variable(inv.codpro);
}

qv::KeyNo orderOf(By by) {
    return by == By::name ? InventML::keyinv02 : by == By::reference ? InventML::keyinv05 : InventML::keyinv01;
}

class ProductList {
  public:
    ProductList(const Member& member, InventML& inv);
    /** The code of the product that was chosen, which is in the record then; empty: none. */
    std::string run();

  private:
    void top();
    void list();
    void table();
    void inside();
    void columns(List& rows);
    void panel();
    void commands();
    void arrange();
    void filter();
    void find();
    void compute();
    void choose();
    void replace();
    void equal();
    bool kinds() const { return member_.tabs == Tabs::kinds && tab_ > 1; }

    const Member& member_;
    InventML& inv_;
    Window w_;
    std::vector<InventML> found_;  // inside the name
    InventML next_;
    std::unique_ptr<qv::View> matches_, view_;
    std::string wanted_;
    DepartML dep_;
    std::unique_ptr<ProductSearch> search_;
    std::unique_ptr<Warehouses> warehouses_;

    std::int32_t tab_ = 1;
    qv::Text<60> typed_;
    std::string filter_;  // in force
    std::string description_;
    qv::Decimal<3, 17> stock_;
    Prices::Amount rate_, withTax_[3];
    bool more_ = true;  // matches inside the names
    std::string answer_, replacement_;
    std::int64_t replaced_ = 0;  // the row that the replacement was chosen for
    Control* box_ = nullptr;
    List* rows_ = nullptr;
    Control* select_ = nullptr;
};

ProductList::ProductList(const Member& member, InventML& inv)
    : member_(member),
      inv_(inv),
      w_(member.information || member.tabs == Tabs::orders ? "Productos y servicios disponibles"
                                                           : "Productos y servicios",
         member.name) {
    if (member.panel) w_.column(5), warehouses_ = std::make_unique<Warehouses>();
    top();
    list();
    if (member.panel) panel();
    commands();
    w_.computed([this] { compute(); });
}

void ProductList::top() {
    static const std::vector<Choice> kinds{
        {"&1) Su Selección", 1}, {"&2) Solo Servicios", 2}, {"&3) Solo Productos", 3}};
    static const std::vector<Choice> orders{
        {"&1) Por código", 1}, {"&2) Por descripcion", 2}, {"&3) Por referencia", 3}};
    if (member_.tabs != Tabs::one)
        w_.option("", tab_, member_.tabs == Tabs::kinds ? kinds : orders).accepted([this] { arrange(); });
    if (member_.patterns)
        search_ = std::make_unique<ProductSearch>(
            w_, inv_, member_.tabs == Tabs::orders ? ProductSearch::all : ProductSearch::three);
    box_ = &w_.entry("&Buscar:", typed_).wide().tip("Indique el código del producto a buscar.");
    box_->showIf([this] { return !member_.most && !(search_ && search_->isOpen()); });
}

void ProductList::list() {
    if (member_.most)
        inside();
    else
        table();
    if (member_.panel) view_->join(dep_, {{dep_.codigo, inv_.codigo}});
    if (member_.onlyProducts) view_->only(inv_.tipinv, 0);
    rows_ = &w_.list(*view_).rows(13);
    columns(*rows_);
    rows_->accepted([this] { w_.post(*select_); });
    if (search_) search_->narrows(*rows_);
    if (member_.most) return;
    rows_->typesInto(*box_);
    if (member_.box == Box::jumps) rows_->locate(typed_);
    const auto leave = [this] {
        if (member_.box == Box::filters) filter();
        w_.focus(*rows_);
    };
    box_->on(key::Enter, leave).on(key::Tab, leave).on(key::Down, leave);
}

void ProductList::columns(List& rows) {
    rows.row([this](Style&) { stock_ = totalStock(inv_); });
    const auto name = [&] { rows.column("Descripción", inv_.descrip1, "s60"); };
    const auto reference = [&] { rows.column("Referencia", inv_.codref, "s25").width(14); };
    const By first = member_.eachWarehouse ? member_.by : By::code;
    if (first == By::name) name();
    if (first == By::reference) reference();
    rows.column("Código", inv_.codpro, "s15");
    if (first != By::name) name();
    if (first != By::reference) reference();
    if (!member_.eachWarehouse) {
        rows.column("Existencias", stock_, dct->maskcant);
        rows.orderBy("+INV:EXISTENCIA,+INV:EXISTENCIA2,+INV:EXISTENCIA3,+INV:EXISTENCIA4,+INV:EXISTENCIA5");
        return;
    }
    qv::Variable stocks[] = {inv_.existencia, inv_.existencia2, inv_.existencia3, inv_.existencia4, inv_.existencia5};
    for (int i = 0; i < 5; ++i) rows.column("Existencia 0" + std::to_string(i + 1), stocks[i], dct->maskcant);
}

/** The products whose name holds the text, a few at a time. */
void ProductList::inside() {
    wanted_ = inv_.descrip1;
    matches_ = std::make_unique<qv::View>(next_, InventML::keyinv01);
    matches_->name("BUSCADO", wanted_).where("buscado", holds("DESCRIP1", wanted_));
    view_ = std::make_unique<qv::View>(inv_, found_);
    view_->sort({{inv_.descrip1}});
    find();
}

/** Only what is shown, so that a page of the list is small. */
void ProductList::table() {
    view_ = std::make_unique<qv::View>(inv_, orderOf(member_.by));
    view_->name("BUSCADO", filter_);
    std::vector<qv::Variable> fields{inv_.codpro,      inv_.descrip1,   inv_.codref,      inv_.codigo,
                                     inv_.tipinv,      inv_.existencia, inv_.existencia2, inv_.existencia3,
                                     inv_.existencia4, inv_.existencia5};
    if (member_.panel)
        fields.insert(fields.end(),
                      {inv_.descrip2, inv_.descrip3, inv_.grupoinv, inv_.lineainv, inv_.costoact, inv_.precio1,
                       inv_.precio2, inv_.precio3, inv_.exento, inv_.imppor, inv_.ubicacion1, inv_.ubicacion2,
                       inv_.ubicacion3, inv_.ubicacion4, inv_.ubicacion5, inv_.canreservada, inv_.foto, dep_.nombre});
    view_->need(fields);
}

/** Beside the list: all that helps to choose. It was read with the page. */
void ProductList::panel() {
    const auto caption = [](const std::string& text) { return text.empty() ? text : text + ":"; };
    w_.column(4);
    w_.image(inv_.foto).size(0, 90);
    w_.group();
    w_.text("Descripción:", description_).wide();
    w_.text(caption(dct->nomcat1), dep_.nombre, "s40");
    w_.text(caption(dct->nomcat2), inv_.grupoinv);
    w_.text(caption(dct->nomcat3), inv_.lineainv).beside();
    w_.group("Precios");
    qv::Variable prices[] = {inv_.precio1, inv_.precio2, inv_.precio3};
    const std::string titles[] = {glo->titprecio1, glo->titprecio2, glo->titprecio3};
    for (int i = 0; i < 3; ++i) {
        w_.text(caption(titles[i]), prices[i], "n-15.2");
        w_.text("Con " + glo->idimpuesto + ":", withTax_[i], "n14.2").beside();
    }
    w_.text(caption(glo->idimpuesto), rate_, "n6.2");
    if (dct->vercostoinfovent) w_.text("Costo:", inv_.costoact, "n-15.2").beside();
    w_.group("Existencias");
    qv::Variable stocks[] = {inv_.existencia, inv_.existencia2, inv_.existencia3, inv_.existencia4, inv_.existencia5};
    qv::Variable places[] = {inv_.ubicacion1, inv_.ubicacion2, inv_.ubicacion3, inv_.ubicacion4, inv_.ubicacion5};
    for (int i = 0; i < 5; ++i) {
        const std::string& name = warehouses_->names[i];
        const auto used = [stock = stocks[i], known = name != "Desconocido"] { return known || !stock.empty(); };
        w_.text("0" + std::to_string(i + 1) + " " + name, stocks[i], dct->maskcant).showIf(used);
        w_.text("", places[i]).beside().showIf(used);
    }
    w_.text("Total Existencias:", stock_, dct->maskcant);
    w_.text("Cant. Comprometida:", inv_.canreservada, dct->maskcant).beside();
}

void ProductList::commands() {
    const auto some = [this] { return rows_->any(); };
    if (member_.panel) {
        auto& photo = w_.command("&Foto", [this] { MuestraFoto(inv_.foto); });
        photo.tip("Expande la foto del producto").icon("image").enableIf([this] { return !inv_.foto.empty(); });
        w_.on(key::F10, [this, &photo] { w_.post(photo); });
    }
    if (member_.replacement != Replacement::none) {
        w_.command("&Reemplazos", [this] { replace(); })
            .tip("Muestra ventana con los reemplazos del producto")
            .enableIf(some);
        w_.command("E&quivalencias", [this] { equal(); }).enableIf(some).selected([this] { replacement_.clear(); });
    }
    if (member_.information && glo->estadiseninfoprod) {
        auto& about = w_.command("&Información", [this] { ConsultaInfoProducto(inv_.codpro); });
        about.tip("Ver información del producto seleccionado").icon("info").enableIf(some);
        w_.on(key::F3, [this, &about] { w_.post(about); });
    }
    if (member_.information && dct->reconversion)
        w_.command(dct->nombremoneda, [this] {
              InventML inv = inv_;
              if (qv::reread(inv)) Muestra_Precios_BC(inv);
          }).enableIf(some);
    if (search_)
        w_.command("B&uscar y Ordenar", [this] {
              search_->open();
          }).tip("Permite buscar y ordenar la lista de productos.");
    if (member_.most)
        w_.command("&Buscar mas...", [this] { find(), rows_->restart(), w_.focus(*rows_); }).enableIf([this] {
            return more_;
        });
    select_ = &w_.command("S&eleccionar", [this] { choose(); }).icon("check").main().enableIf(some);
    w_.cancel("&Salir");
}

/** The next matches by code. */
void ProductList::find() {
    for (int i = 0; i < member_.most && (more_ = matches_->next()); ++i) found_.push_back(next_);
}

void ProductList::arrange() {
    view_->any(inv_.tipinv);
    if (kinds()) view_->only(inv_.tipinv, tab_ == 2 ? 1 : 0);
    if (member_.most)
        kinds() ? view_->sort({{inv_.codigo}, {inv_.codpro}}) : view_->sort({{inv_.descrip1}});
    else
        view_->order(kinds() ? InventML::keyinv04 : orderOf(member_.tabs == Tabs::orders ? By(tab_ - 1) : member_.by));
    if (member_.box == Box::filters)
        filter();
    else
        typed_.clear();
    rows_->restart();
    w_.focus(*rows_);
}

/** "*" before the text looks into the descriptions. "%" and "_" stand for other letters. */
void ProductList::filter() {
    const std::string text(qv::clip(typed_.str()));
    const bool inside = text.starts_with('*');
    filter_ = text.substr(inside);
    const std::string condition = filter_.empty() ? "" : holds(inside ? "DESCRIP1" : "CODPRO", filter_);
    for (char& c : filter_) c = c == '%' ? '*' : c == '_' ? '?' : c;
    rows_->where("buscado", condition);
}

void ProductList::compute() {
    if (!rows_->any()) inv_.clear(), dep_.clear();
    if (replaced_ != inv_.rid) replacement_.clear();
    stock_ = totalStock(inv_);
    if (!member_.panel) return;
    description_ = inv_.descrip1;
    for (const auto* line : {&inv_.descrip2, &inv_.descrip3})
        if (!line->empty()) description_ += " " + line->str();
    rate_ = taxOf(inv_);
    for (int i = 0; i < 3; ++i) withTax_[i] = priceWithTax(inv_, i + 1);
}

void ProductList::choose() {
    if (!replacement_.empty()) return w_.close(true);
    if (qv::reread(inv_)) {
        answer_ = inv_.codpro;
        return w_.close(true);
    }
    message("Otra estación borró este producto.", Icon::warning, "Mensaje de Advertencia");
    rows_->reload();
}

void ProductList::replace() {
    replacement_ = Reemplazos_Brw(inv_.codpro);
    replaced_ = inv_.rid;
    if (!replacement_.empty() && member_.replacement == Replacement::closes) return w_.close(true);
    w_.focus(*rows_);
}

void ProductList::equal() {
    answer_ = Equivalencias_Brw(inv_.codpro);
    if (!answer_.empty()) return w_.close(true);
    w_.focus(*rows_);
}

std::string ProductList::run() {
    if (!member_.most && !fieldOf(inv_, member_.by).empty()) rows_->show();
    w_.focus(*rows_);
    w_.run();
    if (!replacement_.empty()) answer_ = replacement_;
    return answer_;
}

/** False: there is no category yet, so no product either. */
bool mayOpen(const Member& member) {
    DepartML dep;
    if (member.tabs != Tabs::orders || !member.panel || qv::first(dep, DepartML::keydep01)) return true;
    message("No posee departamentos definidos, No se pueden crear productos.", Icon::warning, "Mensaje de Advertencia");
    return false;
}

/** The record tells where to begin, and holds the whole chosen product afterwards. */
bool pick(ProductPicker picker, Request request, InventML& inv) {
    const Member& member = members[static_cast<std::size_t>(picker)];
    const InventML before = inv;
    std::string code;
    if (mayOpen(member)) code = ProductList(member, inv).run();
    inv.clear();
    inv.codpro = code;
    if (!code.empty() && request == Request::Select && qv::get(inv)) return true;
    inv = before;
    return false;
}

}  // namespace

std::string pickProduct(ProductPicker picker, const std::string& typed) {
    InventML inv;
    const std::string text(qv::clip(typed));
    if (text != "*") fieldOf(inv, members[static_cast<std::size_t>(picker)].by).write(text);
    return pick(picker, Request::Select, inv) ? inv.codpro.str() : "";
}

std::string findProduct(FindBy by, const std::string& typed, bool stock) {
    const bool fast = dct->rap_ventas || (stock && dct->rap_compras);
    const std::string text(qv::clip(typed));
    const bool inside = text.size() > 2 && text.front() == '*' && text.back() == '*';
    if (by == FindBy::name && inside)
        return pickProduct(fast ? ProductPicker::fastInsideName : ProductPicker::insideName,
                           text.substr(1, text.size() - 2));
    if (by == FindBy::name) return pickProduct(fast ? ProductPicker::fastName : ProductPicker::name, typed);
    if (by == FindBy::reference)
        return pickProduct(fast ? ProductPicker::fastReference : ProductPicker::reference, typed);
    return pickProduct(fast ? ProductPicker::fastCode : ProductPicker::code, typed);
}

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
#undef EXPORTED
