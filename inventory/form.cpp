/*
 * Edits a product or a service in one form, whose groups of fields are switched on by a constant
 * for each of the two. The fields are bound to the caller's row, and the prices object is told of
 * each cost, price or tax that is typed so that the related figures follow. Reaching the save
 * button tidies and checks the row; pressing it adds or changes the row together with its
 * belongings. A copy of the row as it was at the start goes along with a change, so that a change
 * by another station can be merged instead of lost.
 */
#include "inventory/form.h"

#include <algorithm>
#include <array>

#include "data/company/goods.h"
#include "data/company/session.h"
#include "data/company/texts.h"
#include "data/lookups/lookups.h"
#include "data/lookups/photo.h"
#include "data/products/codes.h"
#include "data/products/details.h"
#include "data/tables/departml.h"
#include "data/tables/detmovml.h"
#include "data/tables/grupos.h"
#include "data/tables/inventim.h"
#include "data/tables/lineas.h"
#include "inventory/attached.h"
#include "inventory/goods.h"
#include "runtime/store/records.h"
#include "runtime/values/picture.h"
#include "runtime/windows/browse.h"

using namespace ui;

namespace {

/** What tells the forms apart: each group of fields is there or not. */
struct Kind {
    // The flags start as false, so a kind names only the groups it has.
    const char *name, *title, *one;  // "producto" in messages
    const char* taken;               // part of "Agregando producto Error: "
    bool service = false;            // one cost, as an amount or a percent; categories are only chosen
    bool packing = false;            // unit, maker, active mark
    bool photo = false;
    bool made = false;  // kit, serials, imported
    bool scales = false;
    bool commission = false;  // of the seller, by price
    bool weighing = false;
    bool stock = false;     // a page of warehouses
    bool attached = false;  // pages of attributes, replacements, equivalents
};
constexpr Kind products{.name = "Updateproductos",
                        .title = "Productos",
                        .one = "producto",
                        .taken = "El producto ya existe en el inventario. ",
                        .packing = true,
                        .photo = true,
                        .made = true,
                        .scales = true,
                        .commission = true,
                        .weighing = true,
                        .stock = true,
                        .attached = true};
constexpr Kind services{.name = "UpdateServicios",
                        .title = "Servicios",
                        .one = "servicio",
                        .taken = "El código indicado ya existe en servicios. ",
                        .service = true};

std::string orElse(const std::string& name, const char* missing) { return name.empty() ? missing : name; }

class GoodsForm {
  public:
    GoodsForm(const Kind& kind, Request request, InventML& inv);
    bool run();

  private:
    void begin();
    void ownCategories();
    void general();
    void picture();
    void identity();
    void categories();
    void texts();
    void nature();
    void imported();
    void costs();
    void serviceCost();
    void priceRows();
    void scales();
    void commission();
    void weighing();
    void warehouses();
    void taxes();
    void provider();
    void commands();

    bool demands(bool missing, Control& field, const std::string& words);
    bool categoriesMissing();
    void codeTyped();
    void nameTyped();
    void kitTicked();
    void withTaxTyped(int scale, Control& field);
    void tidy();
    void check();
    bool rateKnown();
    bool save();
    void merge();
    void parts();
    void updateKitOf();
    // Category "9999" carries no prices: their rows are hidden, and tidy() clears them before the
    // row is stored.
    bool hasPrices() const { return !(inv_.codigo == "9999"); }
    bool isKit() const { return inv_.procompuesto; }

    // Held by reference, so the kind must outlive the form, as the two constants do.
    const Kind& kind_;
    const Request request_;
    const bool adding_;
    InventML& inv_;
    Form w_;
    const std::array<qv::Number, 3> rates_ = vatRates();
    const bool itself_;  // gets its code by itself
    InventML shown_;     // as it was when the user began
    Belongings with_;
    DepartML dep_;
    Grupos gru_;
    Lineas lin_;
    std::unique_ptr<Prices> prices_;
    std::unique_ptr<Warehouses> warehouses_;
    std::unique_ptr<AttachedPages> pages_;
    qv::Decimal<3, 17> total_;
    // The code a new row is expected to get, for display only. It is kept apart from inv_.codpro,
    // so showing it does not fill in the row's code.
    qv::Text<15> coming_;

    // The controls belong to w_; these pointers let later checks move the focus to them. least_
    // stays null when there is no page of warehouses.
    Control *level1_ = nullptr, *level2_ = nullptr, *code_ = nullptr, *name_ = nullptr, *rate_ = nullptr;
    Control *least_ = nullptr, *percent_ = nullptr, *save_ = nullptr, *price1_ = nullptr;
    Control* from_[3] = {};
};

// tipinv is set inside the initializer of itself_, because codesItself() gets the row and must
// find there whether it is a service. In the body, begin() has to come first: the price fields
// bind to prices_, which it creates. general() then sets controls that later groups and checks
// use.
GoodsForm::GoodsForm(const Kind& kind, Request request, InventML& inv)
    : kind_(kind),
      request_(request),
      adding_(request == Request::Insert),
      inv_(inv),
      w_(kind.title, request, inv, kind.name),
      itself_([&] { return inv.tipinv = kind.service, codesItself(inv); }()) {
    const std::string one = kind.one;
    w_.titles("Incluyendo " + one, "Modificando " + one, "Consultando " + one);
    begin();
    general();
    if (kind.stock) warehouses();
    if (kind.attached) pages_ = std::make_unique<AttachedPages>(w_, request, inv_, with_);
    if (kind.stock || kind.attached) w_.tab("");
    commands();
}

/** A new row has the company's and the user's own values; a stored one its prices with tax and what belongs to it. */
void GoodsForm::begin() {
    if (adding_) {
        inv_.imppor = qv::Number(glo->imppor);
        inv_.imppor2 = qv::Number(dct->imppor2), inv_.imppor3 = qv::Number(dct->imppor3);
        inv_.unidad = "UND", inv_.cantempaque = 1;
        ownCategories();
    } else {
        with_.load(inv_.codpro);
    }
    // Done before the copy below is taken, so that this correction does not look like something
    // the user changed.
    if (!inv_.leer_can_pre) inv_.can_decimales_medida = 0;
    // The copy already holds the default values and own categories of a new row, and nothing typed
    // yet.
    shown_ = inv_;
    prices_ = std::make_unique<Prices>(inv_);
    InventIm imp;
    imp.codpro = inv_.codpro;
    // Reference prices exist only for a stored, imported product that has a row of its own in
    // InventIm; otherwise they keep their initial values.
    if (adding_ || !inv_.tippro || !qv::get(imp)) return;
    prices_->reference[0] = imp.precio1, prices_->reference[1] = imp.precio2, prices_->reference[2] = imp.precio3;
}

void GoodsForm::ownCategories() {
    // The code is first written into the category's own record and looked up there. Only one that
    // exists reaches the product; for an unknown one the user gets a message and the level stays
    // as it was. An empty default skips the level.
    const auto take = [](qv::Record& row, qv::Variable code, const std::string& own, qv::Variable field,
                         const std::string& level) {
        if (own.empty()) return;
        code.write(own);
        if (qv::get(row)) return field.write(own);
        message("El (la) " + level + " indicado(a) en el usuario no existe. Error: " + texts::error(35), Icon::error);
    };
    take(dep_, dep_.codigo, dct->valnivel1, inv_.codigo, dct->nomcat1);
    take(gru_, gru_.grupoinv, dct->valnivel2, inv_.grupoinv, dct->nomcat2);
    take(lin_, lin_.lineainv, dct->valnivel3, inv_.lineainv, dct->nomcat3);
}

void GoodsForm::general() {
    if (kind_.stock || kind_.attached) w_.tab("&1) Datos Generales");
    w_.column(3);
    identity();
    w_.column(5);
    kind_.service ? serviceCost() : costs();
    priceRows();
    if (kind_.scales || kind_.commission || kind_.weighing) w_.group("Al vender");
    if (kind_.scales) scales();
    if (kind_.commission) commission();
    if (kind_.weighing) weighing();
    // With a warehouses page these two groups are built there instead. Either way they are built
    // once, and rate_ and percent_ are set before check() can need them.
    if (!kind_.stock) taxes(), provider();
    if (kind_.photo || kind_.made) w_.column();
    if (kind_.photo) picture();
    if (kind_.made) nature();
}

void GoodsForm::picture() {
    // Uses code_, so identity() has to run before this.
    photo(w_, inv_.foto, *code_, {'I', "Indique el código del producto."});
    auto& larger = w_.button("Ampliar imagen", [this] { MuestraFoto(inv_.foto); });
    larger.tip("Supr quita la foto").enableIf([this] { return !inv_.foto.empty(); });
    larger.on(key::Delete, [this] { inv_.foto.clear(); });
    // The key does not go through the button's own enabling rule, so the condition is repeated
    // here.
    w_.on(key::F10, [this, &larger] {
        if (!inv_.foto.empty()) w_.post(larger);
    });
}

// Identity

void GoodsForm::identity() {
    w_.group("Identificación");
    categories();
    // When codes are assigned automatically, a new row shows the locked preview in coming_; in the
    // other cases the field is the row's real code and may not be empty.
    code_ = &w_.entry("Código:", itself_ && adding_ ? qv::Variable(coming_) : qv::Variable(inv_.codpro), "s15");
    if (itself_ && adding_)
        code_->locked(), w_.text("Asignación Automática del Código").tone(Tone::muted);
    else
        code_->needed("No ha indicado el código del " + std::string(kind_.one) + ".");
    // Entering the code first makes sure that the second level is filled in, and sends the user
    // back to it if not.
    code_->selected([this] { categoriesMissing(); }).accepted([this] { codeTyped(); });
    texts();
}

void GoodsForm::categories() {
    const std::string one = orElse(dct->nomcat1, "Categoría 1"), two = orElse(dct->nomcat2, "Categoría 2");
    level1_ = &w_.entry(one + ":", inv_.codigo);
    level1_->lookup(dep_, kind_.service ? SelecDepartamentos : SelDepartUpd)
        .needed("No ha indicado el código de " + one);
    // Choosing the first level by hand empties the deeper codes codcat2 to codcat5. While the form
    // is being accepted they stay, since passing through the field again is not a new choice.
    level1_->accepted([this] {
        if (!w_.accepting()) inv_.codcat2 = inv_.codcat3 = inv_.codcat4 = inv_.codcat5 = "";
    });
    level2_ = &w_.entry(two + ":", inv_.grupoinv);
    level2_->lookup(gru_, kind_.service ? SelecGrupos : GruposUpd_Brw);
    auto& level3 = w_.entry(orElse(dct->nomcat3, "Categoría 3") + ":", inv_.lineainv);
    level3.lookup(lin_, kind_.service ? SelecLineas : LineasUpd_Brw).selected([this] { categoriesMissing(); });
}

/** The second level is asked for on the way, but a row is stored without it. */
bool GoodsForm::categoriesMissing() {
    // Nothing is demanded on the way back, or the user could not get past this point to an earlier
    // field.
    if (w_.back()) return false;
    return demands(inv_.grupoinv.empty(), *level2_,
                   "No ha indicado el código de " + orElse(dct->nomcat2, "Categoría 2"));
}

// Returns `missing` unchanged, so that a caller can show the message, move the focus and stop in a
// single expression.
bool GoodsForm::demands(bool missing, Control& field, const std::string& words) {
    if (missing) message(words), w_.focus(field);
    return missing;
}

void GoodsForm::texts() {
    name_ = &w_.entry("Descripción 1:", inv_.descrip1);
    name_->needed("No se ha indicado la descripción del " + std::string(kind_.one) + ".");
    // The preview is worked out on entering the description, when the categories above have been
    // passed, because comingCode() gets the row with them. It is worked out again at each entry,
    // so a category changed in between is taken into account.
    name_->selected([this] {
        if (!categoriesMissing() && adding_ && itself_) coming_ = comingCode(inv_);
    });
    name_->accepted([this] { nameTyped(); });
    w_.entry("Descripción 2:", inv_.descrip2);
    w_.entry("Descripción 3:", inv_.descrip3);
    w_.entry("Referencia:", inv_.codref);
    if (!kind_.packing) return;
    w_.entry("Código fabricante:", inv_.codfabricante);
    w_.entry("Unidad Empaque:", inv_.unidad);
    w_.entry("Cantidad:", inv_.cantempaque, "n-11.2").beside();
}

void GoodsForm::codeTyped() {
    // A separate record does the lookup, so that a row found does not overwrite what the user is
    // typing.
    InventML other;
    other.codpro = inv_.codpro;
    if (w_.accepting() || !adding_ || inv_.codpro.empty() || !qv::get(other)) return;
    // Products and services share one table and one set of codes. The words depend on the row
    // found: a new product whose code belongs to a service is told that the code exists in
    // services.
    w_.refuse(*code_, other.tipinv ? services.taken : products.taken);
}

void GoodsForm::nameTyped() {
    if (w_.accepting() || inv_.descrip1.empty()) return;
    InventML other;
    other.descrip1 = inv_.descrip1;
    // When changing a row, the first match may be the row itself, so the next one is tried. If
    // rows 7 and 12 have the same description and 7 is open, the search passes 7 and reports the
    // code of 12. It is only a notice; an equal description is not refused.
    bool found = qv::first(other, InventML::keyinv02, 1);
    if (found && other.rid == inv_.rid) found = qv::next(other, InventML::keyinv02, 1);
    if (found)
        message("Ya existe una descripción igual en el inventario.|Identificada con el código : " + other.codpro);
}

// What kind of product it is

void GoodsForm::nature() {
    w_.group("Características");
    // The returned function keeps a reference to the flag, so it sees later ticks. The flags
    // passed are fields of the row, which outlives the window.
    const auto no = [](const bool& flag) { return [&flag] { return !flag; }; };
    w_.check("¿Activo?", inv_.activo);
    // Serials and kit exclude each other: ticking one hides the other. Both can be chosen only
    // while adding, so a stored product keeps its nature.
    w_.check("¿Producto con seriales?", inv_.usaserial).enable(adding_).showIf(no(inv_.procompuesto));
    w_.check("¿Kit o producto compuesto?", inv_.procompuesto)
        .enable(adding_)
        .showIf(no(inv_.usaserial))
        .accepted([this] { kitTicked(); });
    w_.check("¿Seriales con garantia?", inv_.garantia).showIf([this] { return inv_.usaserial; });
    auto& components =
        w_.button("Co&mponentes", [this] { parts(); }).icon("package").showIf([this] { return isKit(); });
    w_.on(key::F6, [this, &components] {
        if (isKit()) w_.post(components);
    });
}

void GoodsForm::kitTicked() {
    if (w_.accepting() || !isKit()) return;
    inv_.usaserial = inv_.garantia = false;
    // A description that starts with '?' marks a generic product, which cannot be a kit. "?VARIOS"
    // therefore loses the tick again, and the focus goes to the description.
    if (!inv_.descrip1.str().starts_with('?')) return;
    inv_.procompuesto = false;
    message("Un kit o producto compuesto no puede ser generico.");
    w_.focus(*name_);
}

void GoodsForm::parts() {
    // The list of components works on with_.parts, and its result goes to prices_. The focus then
    // moves to the first price, since the cost fields of a kit are closed.
    prices_->take(ProPro_Brw(request_, inv_, with_.parts));
    w_.focus(*price1_);
}

void GoodsForm::imported() {
    const auto foreign = [this] { return inv_.tippro != 0; };
    // One handler serves the type, the exchange factor and the last cost, because a change of any
    // of them affects the same calculation.
    const auto typed = [this] {
        if (!w_.accepting()) prices_->importTyped();
    };
    w_.option("Tipo:", inv_.tippro, {{"Nacional", 0}, {"Importado", 1}}).accepted(typed);
    w_.entry("Factor cambio:", inv_.cambioext, "n-15.2").enable(dct->modifcostos).showIf(foreign).accepted(typed);
    w_.entry("Último costo:", inv_.costoext, "n-15.2")
        .enable(dct->modifcostos)
        .showIf(foreign)
        .beside()
        .accepted(typed);
    // These are texts, not entries: begin() fills them for a stored product and the user cannot
    // type them. Only the first has a caption; the other two stand beside it.
    for (int i = 0; i < 3; ++i) {
        auto& price = w_.text(i ? "" : "Precio Referencial:", prices_->reference[i], "n-15.2").showIf(foreign);
        if (i) price.beside();
    }
}

// Costs and prices

void GoodsForm::costs() {
    // A function rather than a fixed value, because a new product can become a kit while the form
    // is open, and its cost fields must then close.
    const auto mayChange = [this] { return dct->modifcostos && !isKit(); };
    w_.group("Costos");
    if (kind_.made) imported();
    w_.entry("Costo Actual:", inv_.costoact, "n-15.2").enableIf(mayChange).accepted([this] {
        if (!w_.accepting()) prices_->currentCostTyped(adding_);
    });
    // The average cost cannot be typed for a new product. mayChange is captured by copy, since the
    // handler outlives this method.
    w_.entry("Costo Promedio:", inv_.costopro, "n-15.2")
        .enableIf([=, this] { return mayChange() && !adding_; })
        .accepted([this] {
            if (!w_.accepting()) prices_->averageCostTyped(adding_);
        });
    w_.entry("Costo Anterior:", inv_.costoant, "n-15.2").enableIf(mayChange).beside();
}

void GoodsForm::serviceCost() {
    w_.group("Costo");
    // The cost of a service is given as an amount here or as a percent in the next field; each has
    // its own calculation in prices_.
    w_.entry("Costo en monto:", inv_.costopro, "n-16.2").enable(dct->modifcostos).accepted([this] {
        if (!w_.accepting()) prices_->serviceCostTyped(adding_);
    });
    w_.entry("Costo en %:", inv_.costopor, "n-6.2").enable(dct->modifcostos).beside().accepted([this] {
        if (!w_.accepting()) prices_->servicePercentTyped(adding_);
    });
}

void GoodsForm::priceRows() {
    w_.group("Precios");
    const std::string titles[] = {glo->titprecio1, glo->titprecio2, glo->titprecio3};
    qv::Variable amounts[] = {inv_.precio1, inv_.precio2, inv_.precio3};
    qv::Variable margins[] = {inv_.utilprecio1, inv_.utilprecio2, inv_.utilprecio3};
    const auto shown = [this] { return hasPrices(); };
    // Each row holds three views of one price: the amount, the margin and the price with tax.
    // Whichever is typed is reported to prices_ under its number. The arrays count from 0 but
    // prices_ from 1, so the handlers capture n by value.
    for (int i = 0; i < 3; ++i) {
        const int n = i + 1;
        auto& price = w_.entry(orElse(titles[i], "Precio") + ":", amounts[i], "n-15.2").touched();
        auto& margin = w_.entry("Utilidad %:", margins[i], "n-8.2").beside();
        auto& withTax = w_.entry("Con " + glo->idimpuesto + ":", prices_->withTax[i], "n-15.2").beside();
        price.accepted([this, n] {
            if (!w_.accepting()) prices_->priceTyped(n);
        });
        margin.accepted([this, n, &margin] {
            // A margin that prices_ does not accept keeps the focus, so that it can be typed
            // again.
            if (!w_.accepting() && !prices_->marginTyped(n)) w_.focus(margin);
        });
        withTax.accepted([this, n, &withTax] { withTaxTyped(n, withTax); });
        // The right to change prices is fixed while the form is open, but the rows come and go
        // with the category.
        for (Control* field : {&price, &margin, &withTax}) field->enable(dct->modifprecios).showIf(shown);
        if (!i) price1_ = &price;
    }
}

void GoodsForm::withTaxTyped(int scale, Control& field) {
    if (w_.accepting()) return;
    // An empty text means that the price was accepted; otherwise it is the reason, shown before
    // the focus returns to the field.
    const std::string why = prices_->withTaxTyped(scale);
    if (!why.empty()) message(why), w_.focus(field);
}

void GoodsForm::scales() {
    w_.check("¿Precios por escala?", inv_.pvpporescala);
    const std::string titles[] = {glo->titprecio1, glo->titprecio2, glo->titprecio3};
    qv::Variable from[] = {inv_.descala1, inv_.descala2, inv_.descala3};
    qv::Variable to[] = {inv_.hescala1, inv_.hescala2, inv_.hescala3};
    const auto used = [this] { return inv_.pvpporescala; };
    for (int i = 0; i < 3; ++i) {
        // The lower bound is remembered, so that check() can lead the user to the scale that is
        // wrong.
        from_[i] = &w_.entry(titles[i] + " desde:", from[i], "n6").showIf(used);
        w_.entry("hasta:", to[i], "n6").beside().showIf(used);
    }
}

void GoodsForm::commission() {
    const auto used = [this] { return inv_.activarcomxmonto; };
    w_.check("¿Activar comisiones de venta por producto?", inv_.activarcomxmonto);
    // The choice decides how the three figures below are read: 0 as an amount, 1 as a percent.
    w_.option("", inv_.escomisporcent, {{"Monto", 0}, {"Porcentaje", 1}}).showIf(used);
    const std::string titles[] = {glo->titprecio1, glo->titprecio2, glo->titprecio3};
    qv::Variable amounts[] = {inv_.montocom1, inv_.montocom2, inv_.montocom3};
    for (int i = 0; i < 3; ++i) {
        auto& amount = w_.entry(titles[i] + ":", amounts[i], "n-11.2").showIf(used);
        if (i) amount.beside();
    }
}

void GoodsForm::weighing() {
    w_.check("¿Leer cantidad o precio en codigo de barras?", inv_.leer_can_pre);
    w_.option("Cantidad decimales de la medida:", inv_.can_decimales_medida, {{"0", 0}, {"2", 2}, {"3", 3}, {"4", 4}})
        .showIf([this] { return inv_.leer_can_pre; });
}

// Stock, taxes, service provider

void GoodsForm::warehouses() {
    warehouses_ = std::make_unique<Warehouses>();
    w_.tab("&2) Existencias-Impuestos-Servidor");
    w_.column(6);
    w_.group("Existencias");
    const std::string picture = dct->maskcant;
    qv::Variable stocks[] = {inv_.existencia, inv_.existencia2, inv_.existencia3, inv_.existencia4, inv_.existencia5};
    qv::Variable places[] = {inv_.ubicacion1, inv_.ubicacion2, inv_.ubicacion3, inv_.ubicacion4, inv_.ubicacion5};
    for (int i = 0; i < 5; ++i) {
        // Stock is typed here only with the right to do so, and not for products with serials or
        // for kits. The serial and kit ticks can change while the form is open, hence a function.
        w_.entry("0" + std::to_string(i + 1) + " " + warehouses_->names[i] + ":", stocks[i], picture).enableIf([this] {
            return dct->modifexis && !inv_.usaserial && !isKit();
        });
        w_.entry("Ubicación:", places[i]).beside().enableIf([this] { return !isKit(); });
    }
    w_.text("Total Existencias:", total_, picture);
    // The total is not a field of the row; it is derived from it by the same totalStock() that
    // save() uses.
    w_.computed([this] { total_ = totalStock(inv_); });
    w_.group("Límites");
    least_ = &w_.entry("Existencia mínima:", inv_.eximinima, picture);
    w_.entry("Existencia máxima:", inv_.eximaxima, picture).beside();
    w_.column(5);
    taxes();
    provider();
}

void GoodsForm::taxes() {
    w_.group("Impuestos");
    // Unlike the price fields, the tax fields report to prices_ even while the form is being
    // accepted.
    w_.check("Exento ?", inv_.exento).accepted([this] { prices_->taxTyped(); });
    // Zero is offered once, at the top, and rates that are zero are left out. Rates of 16, 8 and 0
    // give the choices 0.00, 16.00 and 8.00.
    const auto choices = [](std::initializer_list<qv::Number> rates) {
        std::vector<Choice> all{{"0.00", 0}};
        for (const qv::Number& rate : rates)
            if (rate) all.push_back({qv::show(rate, "n6.2"), rate});
        return all;
    };
    rate_ = &w_.drop(glo->idimpuesto + ":", inv_.imppor, choices({rates_[0], rates_[1], rates_[2]}));
    rate_->showIf([this] { return !inv_.exento; }).accepted([this] { prices_->taxTyped(); });
    if (dct->actimp2) w_.drop(dct->idimpuesto2 + ":", inv_.imppor2, choices({dct->imppor2}));
    if (dct->actimp3) w_.drop(dct->idimpuesto3 + ":", inv_.imppor3, choices({dct->imppor3}));
}

void GoodsForm::provider() {
    w_.group("Servidor");
    const auto used = [this] { return inv_.usaservidor; };
    w_.check("¿Usa servidor?", inv_.usaservidor).accepted([this] {
        if (!inv_.usaservidor) inv_.porcomision = 0, inv_.montocomision = 0;
    });
    percent_ = &w_.entry("% comisión:", inv_.porcomision, "n6.2").showIf(used);
    auto& amount = w_.entry("Monto comisión:", inv_.montocomision, "n-16.2").beside().showIf(used);
    // For a service, typing a percent or an amount clears the other at once. For a product both
    // may stand until check(), which then clears the two and asks again.
    if (!kind_.service) return;
    percent_->accepted([this] {
        if (inv_.porcomision) inv_.montocomision = 0;
    });
    amount.accepted([this] {
        if (inv_.montocomision) inv_.porcomision = 0;
    });
}

// Saving

void GoodsForm::commands() {
    if (dct->reconversion) w_.command(dct->nombremoneda, [this] { Muestra_Precios_BC(inv_); });
    save_ = &w_.save("&Aceptar", [this] { return save(); });
    // The check runs when the button is reached, so its messages and moves of the focus come
    // before save() is called.
    save_->selected([this] { check(); });
    w_.cancel("&Cancelar");
    // One document line with this code is enough to keep the product. An empty answer allows the
    // deletion.
    w_.keeps([this] {
        DetMovML det;
        det.codpro = inv_.codpro;
        return qv::first(det, DetMovML::keydet02, 1) ? "Hay documentos con este código, no puede ser eliminado." : "";
    });
    // The comma makes the answer true whatever deleteProduct() returns; only an exception reports
    // a failure.
    w_.deletes([this] { return deleteProduct(inv_.codpro), true; });
}

/** Values of groups that are switched off go. */
void GoodsForm::tidy() {
    if (!inv_.activarcomxmonto) inv_.montocom1 = inv_.montocom2 = inv_.montocom3 = 0;
    if (!inv_.leer_can_pre) inv_.tipomedida = "Cantidad", inv_.can_decimales_medida = 0;
    if (!inv_.pvpporescala)
        inv_.descala1 = inv_.hescala1 = inv_.descala2 = inv_.hescala2 = inv_.descala3 = inv_.hescala3 = 0;
    if (inv_.exento) inv_.imppor = 0;
    if (!dct->actimp2) inv_.imppor2 = 0;
    if (!dct->actimp3) inv_.imppor3 = 0;
    if (!hasPrices()) prices_->clear();
}

void GoodsForm::check() {
    if (request_ == Request::View) return;
    // Comes first, so that leftovers of groups switched off do not fail the checks. Scales that
    // are off become 0 to 0, which passes.
    tidy();
    std::int16_t* const bounds[][2] = {
        {&inv_.descala1, &inv_.hescala1}, {&inv_.descala2, &inv_.hescala2}, {&inv_.descala3, &inv_.hescala3}};
    for (int i = 0; i < 3; ++i) {
        // Equal bounds are accepted. A scale from 10 to 5 is emptied to 0 and 0, named by its
        // number and given the focus; later scales are then not looked at until the next attempt.
        if (*bounds[i][1] >= *bounds[i][0]) continue;
        *bounds[i][0] = *bounds[i][1] = 0;
        return message("Error en definición de escala " + std::to_string(i + 1)), w_.focus(*from_[i]);
    }
    // rateKnown() has already told the user and moved the focus, so nothing more is checked.
    if (!rateKnown()) return;
    if (!kind_.service && inv_.usaservidor && inv_.porcomision && inv_.montocomision) {
        inv_.porcomision = 0, inv_.montocomision = 0;
        message("% y monto de comisión de servidor, erroneo, debe indicar % o monto", Icon::error);
        return w_.focus(*percent_);
    }
    // Only products have these limits. A minimum of 10 with a maximum of 5 is reported, while
    // equal values pass.
    if (least_)
        demands(inv_.eximinima > inv_.eximaxima, *least_,
                "La cantidad minima no puede ser mayor a la cantidad maxima.");
}

bool GoodsForm::rateKnown() {
    const auto known = [this](const qv::Number& rate) { return rate == inv_.imppor; };
    // Zero is accepted without being among the configured rates, so an exempt product, whose rate
    // tidy() has set to 0, passes.
    if (!inv_.imppor || std::ranges::any_of(rates_, known)) return true;
    const std::string name = glo->idimpuesto;
    std::string words = "El % de impuesto indicado no corresponde a los configurados.";
    for (int i = 0; i < 3; ++i)
        words += "|" + name + " " + "ABC"[i] + ":" + rates_[static_cast<std::size_t>(i)].plain();
    // The unknown rate is dropped before the user chooses again, and prices_ has to be told, or
    // the prices with tax would still follow the old one.
    inv_.imppor = 0;
    prices_->taxTyped();
    message(words);
    w_.focus(*rate_);
    return false;
}

bool GoodsForm::save() {
    if (kind_.stock) {
        const qv::Number stocks[] = {inv_.existencia, inv_.existencia2, inv_.existencia3, inv_.existencia4,
                                     inv_.existencia5};
        // This and the next message only warn; the row is stored all the same. The second one
        // appears when the total stock is not zero and at least one of the three costs is.
        if (std::ranges::any_of(stocks, [](const qv::Number& stock) { return stock < 0; }))
            message("Este producto posee existencias en negativo.");
        if (totalStock(inv_) && !(inv_.costoact && inv_.costoant && inv_.costopro))
            message("Este producto posee existencias y alguno de los costos esta en cero (0).");
    }
    try {
        adding_ ? addGoods(inv_, *prices_, with_) : changeGoods(inv_, shown_, *prices_, with_);
    } catch (const qv::DbError& error) {
        // If another station changed the row, its values are merged and false is returned, so that
        // the user can look at the result and accept again. Other failures of a change are passed
        // on to the caller, while those of an addition are explained here.
        if (!adding_ && error.kind == qv::Fail::changed) return merge(), false;
        if (!adding_) throw;
        message("Agregando " + std::string(kind_.one) + " Error: " + texts::reason(error), Icon::error);
        // An automatic code is locked, so the focus goes to the description instead.
        w_.focus(itself_ ? *name_ : *code_);
        return false;
    }
    if (adding_) glo->codprodet = inv_.codpro;
    return true;
}

void GoodsForm::merge() {
    // False means that the row no longer exists, so there is nothing to merge with.
    if (!mergeGoods(inv_, shown_)) return message("Otra estación borró este registro.");
    // The prices with tax live in prices_ and not in the row, so they must be brought up to date
    // after the merge.
    prices_->showWithTax();
    message(
        "Otra estación modificó este registro mientras tanto.|Lo que usted escribió se conserva, y «Aceptar» lo "
        "guarda.");
}

/** The kit that this product is a part of can follow its new prices. */
void GoodsForm::updateKitOf() {
    // A kit is not asked about kits of its own; the empty text ends the method before any
    // question.
    const std::string kit = isKit() ? "" : kitOf(inv_.codpro);
    if (kit.empty() ||
        !ask("Este producto es componente del " + kit + "|Desea Ud. actualizar los precios y costos del compuesto."))
        return;
    // The product's own form is already closed by now, so a failure in the kit is only reported
    // and does not change the result of run().
    try {
        updateKit(kit);
    } catch (const qv::DbError& error) {
        message("De detectó un error leyendo compuesto " + kit + "|Error: " + texts::reason(error), Icon::error);
    }
}

bool GoodsForm::run() {
    const bool stored = w_.run();
    // Asked after the window has closed, and only when changing a product; new products and
    // services are left out.
    if (request_ == Request::Change && kind_.made) updateKitOf();
    return stored;
}

}  // namespace

bool Updateproductos(Request request, InventML& inv) { return GoodsForm(products, request, inv).run(); }
bool UpdateServicios(Request request, InventML& inv) { return GoodsForm(services, request, inv).run(); }
