/*
 * Shows, checks and stores one product or service in a form whose groups of fields are chosen by a
 * constant Kind. The constructor loads the row, builds the pages and hooks up the callbacks; run()
 * then hands control to the window. Callbacks write straight into the caller's row, while Prices
 * and TypedValues keep costs, margins and prices consistent. Selecting the OK button tidies and
 * checks the row, and save() then stores it. The row as first shown is kept beside it, to tell
 * what was edited and to merge with changes from other stations.
 */
#include "inventory/windows/product_form.h"

#include <algorithm>
#include <array>
#include <optional>
#include <tuple>
#include <utility>

#include "data/company/session.h"
#include "data/company/tax_rates.h"
#include "data/company/texts.h"
#include "data/lookups/lookups.h"
#include "data/lookups/photo.h"
#include "data/products/codes.h"
#include "data/products/details.h"
#include "data/products/fields.h"
#include "data/products/stock.h"
#include "data/tables/departml.h"
#include "data/tables/detmovml.h"
#include "data/tables/grupos.h"
#include "data/tables/lineas.h"
#include "data/users/permissions.h"
#include "inventory/rules/product_store.h"
#include "inventory/rules/typed_values.h"
#include "inventory/windows/attached_pages.h"
#include "inventory/windows/price_row.h"
#include "inventory/windows/stock_serials.h"
#include "runtime/store/records.h"
#include "runtime/values/picture.h"
#include "runtime/windows/browse.h"
#include "runtime/windows/pages.h"
#include "runtime/windows/screen_size.h"
#include "runtime/windows/window_options.h"

using namespace ui;

namespace shop::inventory {

namespace {

enum class Categories { chosen, kept, hidden };  // kept: they can be added and changed on the way
// `amountOrPercent` is the pair of entries for a service; `three` stands for the current, average
// and previous cost.
enum class Costs { none, amountOrPercent, three };
// `firstWarehouse` merely displays one stock figure on the general page. `page` adds a page with
// five warehouses and the limits, and the taxes and the provider move there too.
enum class Stock { none, firstWarehouse, page };

/** What tells the forms apart: each group of fields is there or not. A form leaves what it does not show as it is. */
struct Kind {
    const char *name, *title;
    bool service = false;  // what its rows are
    Categories categories = Categories::chosen;
    bool dosage = false;
    bool packing = false;  // unit and pack
    bool maker = false;    // and the active mark
    bool made = false;     // kit, serials, imported
    Costs costs = Costs::none;
    bool threePrices = false;  // with their margins; otherwise price 1 alone
    bool scales = false;
    bool commission = false;  // of the seller, by price
    bool weighing = false;
    bool photo = false;
    Stock stock = Stock::none;
    // Needed when `stock` is `page`, because addWarehouses passes it to the window as the caption
    // of that page.
    const char* stockPage = nullptr;
    bool threeTaxes = false;
    const char* provider = nullptr;  // the caption of its box
    bool checksCommission = false;   // two kinds for the provider are refused; otherwise the later one holds
    bool attached = false;           // pages of attributes, replacements, equivalents

    std::string one() const { return service ? "servicio" : "producto"; }
};
// Groups that a constant does not name stay at the defaults in Kind, which mostly means that they
// are absent. A new group therefore has to be switched on here for the forms that should show it.
constexpr Kind products{.name = "Updateproductos",
                        .title = "Productos",
                        .categories = Categories::kept,
                        .packing = true,
                        .maker = true,
                        .made = true,
                        .costs = Costs::three,
                        .threePrices = true,
                        .scales = true,
                        .commission = true,
                        .weighing = true,
                        .photo = true,
                        .stock = Stock::page,
                        .stockPage = "&2) Existencias-Impuestos-Servidor",
                        .threeTaxes = true,
                        .provider = "¿Usa servidor?",
                        .checksCommission = true,
                        .attached = true};
constexpr Kind clinicProducts{.name = "Updateproductos_Medico",
                              .title = "Productos",
                              .categories = Categories::kept,
                              .dosage = true,
                              .packing = true,
                              .made = true,
                              .costs = Costs::three,
                              .threePrices = true,
                              .scales = true,
                              .commission = true,
                              .photo = true,
                              .stock = Stock::page,
                              .stockPage = "&2) Existencias-Impuestos",
                              .threeTaxes = true};
// Without costs and without `threePrices` this form offers price 1 alone, and
// letHiddenPricesFollow settles what the other two become.
constexpr Kind gymProducts{.name = "Updateproductos_GYM",
                           .title = "Productos",
                           .categories = Categories::hidden,
                           .photo = true,
                           .stock = Stock::firstWarehouse};
constexpr Kind services{.name = "UpdateServicios",
                        .title = "Servicios",
                        .service = true,
                        .costs = Costs::amountOrPercent,
                        .threePrices = true,
                        .threeTaxes = true,
                        .provider = "¿Usa servidor?"};
constexpr Kind gymServices{.name = "UpdateServicios_GYM",
                           .title = "Servicios",
                           .service = true,
                           .categories = Categories::hidden,
                           .provider = "¿Usa servidor / instructor?"};

constexpr const char* rateTip = "Indique el porcentaje de impuesto a aplicar";

std::string stockTip(int warehouse) {
    return "Indique la existencia del Producto|en el depósito o almacén " + std::to_string(warehouse);
}

// One form for one row, used for a single run(). Its callbacks capture `this` and references to
// members, so the object must stay in place while the window is open. `prices_` and `typed_` are
// created in loadRow, before any entry is bound to them, and are not replaced afterwards.
class GoodsForm {
  public:
    GoodsForm(const Kind& kind, Request request, InventML& inv);
    bool run();

  private:
    // The order matters: lacksBefore compares steps with < and >, so a new step has to stand where
    // the user meets it.
    enum class Step { level2, level3, code, name, details, saving };  // how far the user has come

    // What is shown, in its order
    void loadRow();
    std::vector<qv::Variable> pricedFields();
    void takeOwnCategories();
    void addGeneralPage();
    void addPhoto();
    void addIdentity();
    void addCategories();
    void addTexts();
    void addKind();
    void addImported();
    void addCosts();
    void addServiceCost();
    void addPriceRows();
    void addOnePrice();
    void addFirstWarehouse();
    void addScales();
    void addCommission();
    void addWeighing();
    void addWarehouses();
    void addTaxes();
    void addProvider();
    void addCommands();
    void addKeys();
    Control& detail(Control& field);

    // What the user does
    bool edited() const;
    void previewCode();
    bool lacksBefore(Step step);
    bool limitsWrong();
    void codeTyped();
    void nameReached();
    void nameTyped();
    void kindTicked();
    void editSerials(int warehouse);
    std::function<void()> followedByPrices(std::function<void()> work);
    void acceptCost(Control& field, const std::function<void()>& work, qv::Variable kind = {});
    void editParts();
    void followParts();
    void exemptTicked();
    void taxTyped();

    // Saving
    void tidy();
    void check();
    bool scalesWrong();
    bool rateWrong();
    bool commissionWrong();
    void clearCommission();
    void warn() const;
    void letHiddenPricesFollow();
    InventML rowBefore() const;
    bool store();
    bool save();
    bool catchUp();
    void merge();
    void updateKitOf();
    bool isKit() const { return inv_.procompuesto; }
    // With neither, the form is a single page and no tabs are made.
    bool paged() const { return kind_.stock == Stock::page || kind_.attached; }
    /** Where the way back ends in a new row. */
    Control& firstField() const;

    // A reference is enough because the Kind constants last as long as the program.
    const Kind& kind_;
    const Request request_;
    const bool adding_;
    const bool photoOnStockPage_ =
        kind_.stock == Stock::page && isScreenNarrow();  // the first page has no room for a third column
    // The caller's own row. What is typed lands here at once, also before anything is stored.
    InventML& inv_;
    Form w_;
    const std::array<qv::Number, 3> rates_ = vatRates();
    std::optional<qv::Number> rateBefore_;  // the one that it had when it was marked as exempt
    bool autoCoded_ = false;                // gets its code by itself
    // Set when the database fails with `lost`. The next store() of an existing row then calls
    // catchUp first, since the earlier attempt may have gone through.
    bool answerLost_ = false;               // of the last saving
    std::optional<InventML> beforeParts_;   // the kit before its components changed; its prices have yet to follow them
    std::string pricedParts_;               // the components that costs and prices follow now
    // Empty means that nothing is set aside.
    std::vector<qv::Number> typedStock_;    // of a new product that is marked as a kit or with serials
    InventML shown_;                        // as it was when the user began
    ProductDetails with_;
    DepartML dep_;
    Grupos gru_;
    Lineas lin_;
    std::unique_ptr<Prices> prices_;
    std::unique_ptr<TypedValues> typed_;
    std::unique_ptr<AttachedPages> pages_;
    qv::Decimal<3, 17> total_;
    std::string automatic_ = "Asignación Automática del Código";

    // These stay null where the form lacks the field: `level1_` and `level2_` without categories,
    // `least_` without a stock page, `percent_` without a provider. firstField and limitsWrong
    // rely on that.
    Control *level1_ = nullptr, *level2_ = nullptr, *code_ = nullptr, *name_ = nullptr;
    Control *least_ = nullptr, *percent_ = nullptr, *price1_ = nullptr;
    std::vector<Control*> serialButtons_;
};

// The order of the steps counts. The row is marked as product or service before codesItself looks
// at it, and `autoCoded_` must be known before loadRow previews a code. loadRow also creates
// `prices_` and `typed_`, which the entries need, and addKeys comes last because it hooks keys to
// `code_` and `name_`.
GoodsForm::GoodsForm(const Kind& kind, Request request, InventML& inv)
    : kind_(kind),
      request_(request),
      adding_(request == Request::Insert),
      inv_(inv),
      w_(kind.title, request, inv, kind.name) {
    inv.tipinv = kind.service;
    autoCoded_ = codesItself(inv);
    const std::string one = kind.one();
    w_.titles("Incluyendo " + one, "Modificando " + one, "Consultando " + one);
    loadRow();
    addGeneralPage();
    if (kind.stock == Stock::page) addWarehouses();
    if (kind.attached) pages_ = std::make_unique<AttachedPages>(w_, request, inv_, with_);
    if (paged()) w_.tab("");
    addCommands();
    addKeys();
}

/**
 * Fills a new product with the company's and the user's defaults, or loads a stored one's prices with tax and details.
 */
void GoodsForm::loadRow() {
    if (adding_) {
        inv_.imppor = usualVatRate();
        inv_.imppor2 = qv::Number(dct->imppor2);
        inv_.imppor3 = qv::Number(dct->imppor3);
        inv_.unidad = "UND";
        inv_.cantempaque = 1;
        // Forms that hide the categories still need them in the row, so both levels get the sole
        // one. Categories set for the user may replace it in the next step.
        if (kind_.categories == Categories::hidden) inv_.codigo = inv_.grupoinv = soleCategory;
        takeOwnCategories();
        // Comes after the categories, since comingCode works from the row as filled so far.
        previewCode();
    } else {
        with_.load(inv_.codpro);
        // The stored prices already follow the stored components, so followParts recalculates
        // nothing until this list differs.
        pricedParts_ = listOf(with_.parts.rows);
        if (kind_.dosage) with_.dosage.load(inv_.codpro);
    }
    // These corrections come before `shown_` is copied. Made later, they would count as edits, and
    // the form would ask about changes that the user never made.
    if (kind_.weighing && !inv_.leer_can_pre) inv_.can_decimales_medida = 0;
    if (kind_.made && isKit()) inv_.usaserial = inv_.garantia = false;
    prices_ = std::make_unique<Prices>(inv_);
    shown_ = inv_;
    if (inv_.tippro) {
        prices_->reference[0] = with_.references.precio1;
        prices_->reference[1] = with_.references.precio2;
        prices_->reference[2] = with_.references.precio3;
    }
    // Has to come after `prices_` exists, because pricedFields refers to its fields.
    typed_ = std::make_unique<TypedValues>(pricedFields());
}

/** Costs, prices and margins, and all on which these depend but for the tax, which is not taken back. */
std::vector<qv::Variable> GoodsForm::pricedFields() {
    // The variables point at the fields themselves instead of holding copies, so the row and
    // `prices_` must not be replaced by other objects. `pricedParts_` is among them so that the
    // record of the components goes along with the costs and prices that came from them.
    std::vector<qv::Variable> all{inv_.costoact, inv_.costopro,  inv_.costoant, inv_.costopor,
                                  inv_.costoext, inv_.cambioext, inv_.tippro,   pricedParts_};
    // Adds six variables for each price: the price, its margin, its reference, the amount and
    // price remembered from typing with tax, and the price with tax.
    for (std::size_t i = 0; i < priceFields.size(); ++i)
        all.insert(all.end(), {inv_.*priceFields[i], inv_.*marginFields[i], prices_->reference[i],
                               prices_->typedWithTax[i].amount, prices_->typedWithTax[i].price, prices_->withTax[i]});
    return all;
}

// Puts the category codes that are set for the user into the new row. Each code is first looked up
// in its own table: with "05" at the first level, `codigo` becomes "05" only if that department
// exists. Otherwise a message appears and the field keeps what it had. An empty setting is
// skipped.
void GoodsForm::takeOwnCategories() {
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

// Adds the groups in the order in which the user meets them. Identity comes first because the
// photo needs `code_`.
void GoodsForm::addGeneralPage() {
    if (paged()) w_.tab("&1) Datos Generales");
    w_.dense();
    w_.column(15);
    addIdentity();
    if (kind_.made) addKind();
    w_.column(kind_.threePrices ? 19 : 11);
    if (kind_.costs == Costs::three) addCosts();
    if (kind_.costs == Costs::amountOrPercent) addServiceCost();
    if (kind_.threePrices)
        addPriceRows();
    else
        addOnePrice();
    if (kind_.scales || kind_.commission || kind_.weighing) w_.group("Al vender");
    if (kind_.scales) addScales();
    if (kind_.commission) addCommission();
    if (kind_.weighing) addWeighing();
    if (kind_.stock != Stock::page) {  // there is no second page for them
        addTaxes();
        if (kind_.provider) addProvider();
    }
    if (kind_.stock == Stock::firstWarehouse) addFirstWarehouse();
    if (kind_.photo && !photoOnStockPage_) {
        w_.column(7);
        addPhoto();
    }
}

void GoodsForm::addPhoto() {
    addPhotoField(
        w_, inv_.foto, *code_,
        {'I', "Indique el código del producto.", "Buscar imagen", "Seleccione Imagen del Producto", photoOnStockPage_});
    auto& larger = w_.button("Ampliar imagen", [this] { MuestraFoto(inv_.foto); });
    larger.icon("zoom-in").tip("Expandir Imagen del Producto|[F10]").enableIf([this] { return !inv_.foto.empty(); });
    // The key needs its own test for an empty photo, because enableIf governs just the button.
    w_.on(key::F10, [this] {
        if (!inv_.foto.empty()) MuestraFoto(inv_.foto);
    });
}

Control& GoodsForm::firstField() const {
    // The way back in a new row ends at the first category if there is one. Without categories it
    // ends at the code, or at the description when the code is assigned automatically and its
    // entry is locked.
    if (level1_) return *level1_;
    return autoCoded_ ? *name_ : *code_;
}

void GoodsForm::addKeys() {
    asksWhenEdited(w_, [this] { return edited(); });
    const auto goBack = [this](const Control& from, Control& to) {
        // An existing row has no way back to walk, so these keys close the form from the code as
        // well as from the description. In a new row they close it from the first field alone.
        if (!adding_ || &from == &firstField())
            w_.close();
        else
            w_.focus(to);
    };
    for (const int back : {key::Esc, key::Up, key::BackTab}) {
        code_->on(back, [this, goBack] { goBack(*code_, *code_); });
        // With an automatic code the description leads past the locked entry to the first
        // category. If the form has no categories, the description is itself the first field and
        // the key closes the form.
        name_->on(back, [this, goBack] { goBack(*name_, autoCoded_ ? firstField() : *code_); });
    }
}

// A viewed row never counts as edited. Otherwise a difference in the row or in the details, such
// as components or serials, is enough.
bool GoodsForm::edited() const { return request_ != Request::View && !(sameRow(inv_, shown_) && with_.untouched()); }

// Identity

void GoodsForm::addIdentity() {
    w_.group();
    if (kind_.categories != Categories::hidden) addCategories();
    code_ = &w_.entry("Código:", inv_.codpro, "s15");
    // Locked only in a new row. An existing one of the same kind has its code already and takes
    // the other branch.
    if (autoCoded_ && adding_) {
        code_->locked();
        w_.text("", automatic_).tone(Tone::muted);
    } else {
        code_->required();
    }
    code_->tip("Indique el código del " + kind_.one());
    code_->selected([this] { lacksBefore(Step::code); }).accepted([this] { codeTyped(); });
    addTexts();
}

void GoodsForm::addCategories() {
    const bool keeps = kind_.categories == Categories::kept;
    level1_ = &w_.entry(categoryCaption(1) + ":", inv_.codigo).required();
    level2_ = &w_.entry(categoryCaption(2) + ":", inv_.grupoinv).required();
    // The requirement is switched off while OK accepts the entries and comes back when the user
    // passes the field again.
    level2_->accepted([this] { level2_->required(!w_.accepting()); });  // asked for on the way, not when saving
    auto& level3 = w_.entry(categoryCaption(3) + ":", inv_.lineainv);
    level1_->tip("Indique el código de " + categoryCaption(1) + ".");
    level2_->tip("Indique el código de " + categoryCaption(2) + ".");
    level3.tip("Indique el código de " + categoryCaption(3) + ".");
    level1_->lookup(dep_, keeps ? SelDepartUpd : SelecDepartamentos);
    level2_->lookup(gru_, keeps ? GruposUpd_Brw : SelecGrupos);
    level3.lookup(lin_, keeps ? LineasUpd_Brw : SelecLineas);
    // The deeper categories belong to the first level, so a newly typed one clears them, and the
    // code may change with it. Without whenTyped, OK would run this again and wipe those
    // categories at every saving.
    level1_->accepted(whenTyped(w_, [this] {
        inv_.codcat2 = inv_.codcat3 = inv_.codcat4 = inv_.codcat5 = "";
        previewCode();
    }));
    level2_->selected([this] { lacksBefore(Step::level2); });
    level3.selected([this] { lacksBefore(Step::level3); });
}

void GoodsForm::previewCode() {
    // Leaves a typed code and the code of a stored row alone. It runs at loading, after the first
    // level is typed and on reaching the description, so the code shown keeps up with the row.
    if (adding_ && autoCoded_) inv_.codpro = comingCode(inv_);
}

/**
 * Tells the first thing that is missing before this step, and goes there. The way back is free. The second level is asked
 * for on the way, but a row is stored without it.
 */
bool GoodsForm::lacksBefore(Step step) {
    // True means that something is missing and the user was sent to it. Going back and viewing are
    // not held up.
    if (w_.back() || request_ == Request::View) return false;
    const bool categories = kind_.categories != Categories::hidden;
    // Asked for at the third level, the code and the description, but not at `details` or
    // `saving`. With level 1 filled and level 2 empty, reaching the description is refused, while
    // saving gets past this test.
    const bool needsLevel2 = categories && step >= Step::level3 && step <= Step::name;
    const std::string ofIt = " del " + kind_.one() + ".";
    std::string noLevel1 = "No ha indicado el código de " + categoryCaption(1);
    if (step == Step::name) noLevel1 = "No ha indicado la categoría " + categoryCaption(1);
    if (step == Step::saving) noLevel1 = "No ha indicado el departamento" + ofIt;
    // The tests stand in the order of the fields, so the user is sent to the earliest gap. The
    // code is tested from `name` on, unless it is automatic, and the description in the steps
    // after `name`.
    return !w_.passes(qv::firstFailed({
        {categories && inv_.codigo.empty(), noLevel1, inv_.codigo},
        {needsLevel2 && inv_.grupoinv.empty(), "No ha indicado el código de " + categoryCaption(2), inv_.grupoinv},
        {step >= Step::name && !autoCoded_ && inv_.codpro.empty(), "No ha indicado el código" + ofIt, inv_.codpro},
        {step > Step::name && inv_.descrip1.empty(), "No se ha indicado la descripción" + ofIt, inv_.descrip1},
    }));
}

/** A field that is of no use until the row has its category, code and description. */
Control& GoodsForm::detail(Control& field) {
    return field.selected([this] { lacksBefore(Step::details); });
}

void GoodsForm::addTexts() {
    name_ = &w_.entry("Descripción 1:", inv_.descrip1).required();
    name_->selected([this] { nameReached(); });
    name_->accepted([this] { nameTyped(); });
    auto& second = detail(w_.entry("Descripción 2:", inv_.descrip2));
    auto& third = detail(w_.entry("Descripción 3:", inv_.descrip3));
    auto& reference = detail(w_.entry("Referencia:", inv_.codref)).tip("Indique el código Referencia");
    name_->tip("Ingrese la descripción 1 del " + kind_.one());
    second.tip("Ingrese la descripción 2 del " + kind_.one());
    third.tip("Ingrese la descripción 3 del " + kind_.one());
    // Enter skips description 3 while description 2 is empty: the focus then goes straight to the
    // reference.
    second.on(key::Enter, [&] { w_.focus(inv_.descrip2.empty() ? reference : third); });
    if (kind_.dosage) w_.memo("Dosificación:", with_.dosage.text, 2);
    if (kind_.maker) w_.entry("Código fabricante:", inv_.codfabricante);
    // What follows are the unit and the pack, so a form without packing ends here.
    if (!kind_.packing) return;
    detail(w_.entry("Unidad Empaque:", inv_.unidad));
    w_.entry("Cantidad:", inv_.cantempaque, "n-11.2").beside().size(76);
}

void GoodsForm::codeTyped() {
    if (w_.accepting() || !adding_ || inv_.codpro.empty()) return;
    // Products and services share one set of codes, so a match of either kind is refused. A row
    // without a `rid` means that nothing was found.
    if (const InventML other = productCoded(inv_.codpro); other.rid)
        w_.refuse(*code_, other.tipinv ? "El código indicado ya existe en servicios. "
                                       : "El producto ya existe en el inventario. ");
}

// Runs when the user gets to the description. The code is worked out or looked up once more here,
// because time has passed since it was first shown or typed.
void GoodsForm::nameReached() {
    if (lacksBefore(Step::name) || !adding_) return;
    if (autoCoded_) return previewCode();
    const InventML other = productCoded(inv_.codpro);  // that another station stored since the code was typed
    const bool taken = other.rid && other.codigo == inv_.codigo;
    // The complaint leads back to the first field, from where both the category and the code can
    // be changed.
    if (taken) w_.passes({"El producto ya existe para el departamento", firstField().variable()});
}

// Warns of another row with the same description, which is allowed. The search uses the index on
// descriptions with one key field.
void GoodsForm::nameTyped() {
    if (w_.accepting() || inv_.descrip1.empty()) return;
    InventML other;
    other.descrip1 = inv_.descrip1;
    bool found = qv::first(other, InventML::keyinv02, 1);
    // When an existing row is changed, the search may meet that row itself first. One step further
    // is enough, as it cannot appear twice.
    if (found && other.rid == inv_.rid) found = qv::next(other, InventML::keyinv02, 1);
    if (found)
        message("Ya existe una descripción igual en el inventario.|Identificada con el código : " + other.codpro);
}

// What kind of product it is

void GoodsForm::addKind() {
    // Captures the flag by reference, so the boxes react to later ticks: ticking serials hides the
    // kit box and the other way round. The flag has to be a field that lives as long as the form,
    // not a local copy.
    const auto no = [](const bool& flag) { return [&flag] { return !flag; }; };
    if (kind_.maker) w_.check("¿Activo?", inv_.activo);
    auto& serials = w_.check("¿Producto con seriales?", inv_.usaserial).showIf(no(inv_.procompuesto));
    w_.check("¿Seriales con garantía?", inv_.garantia).showIf([this] { return inv_.usaserial; });
    auto& kit = w_.check("¿Kit o producto compuesto?", inv_.procompuesto).showIf(no(inv_.usaserial));
    kit.tip("Producto Compuesto o Kit");
    // Both marks can be set only in a new product.
    for (Control* box : {&serials, &kit}) box->enable(adding_).accepted([this] { kindTicked(); });
}

/**
 * Follows the boxes for kits and serials. Such a product's stock cannot be typed, so a typed one goes until neither box is
 * ticked.
 */
void GoodsForm::kindTicked() {
    // There is no return after the complaint. The rest must still run, so that stock set aside for
    // the refused kit comes back.
    if (isKit() && isOpenProduct(inv_)) {
        inv_.procompuesto = false;
        w_.passes({"Un kit o producto compuesto no puede ser generico.", inv_.descrip1});
    }
    // Costs that came from the components are dropped with them. The noted typing goes too,
    // because it builds on those costs, and the prices are then held as they stand. hold gets a
    // copy of the row because `prices_` itself works on `inv_`.
    if (!isKit() && !dct->modifcostos && !with_.parts.rows.empty()) {  // they were its parts', and he cannot clear them
        inv_.costoact = inv_.costopro = inv_.costoant = 0;
        with_.parts = {};
        pricedParts_.clear();
        typed_->beginAnew();
        prices_->hold(InventML(inv_));
    }
    if (!inv_.usaserial) inv_.garantia = false;
    // Without this return the code below would clear the serials that were entered and set their
    // count aside as if it had been typed.
    if (inv_.usaserial && !with_.serials.empty()) return;  // its stock is their count
    const bool marked = isKit() || inv_.usaserial;
    // Stocks of 5, 0, 3, 0 and 0 move to `typedStock_` and leave zeros in the row. Ticking again
    // finds the list filled and does not overwrite it with those zeros. Once neither mark is left,
    // the five values return and the list is emptied for the next time.
    if (marked && typedStock_.empty()) {
        for (const auto stock : stockFields) typedStock_.push_back(std::exchange(inv_.*stock, 0));
    } else if (!marked && !typedStock_.empty()) {
        for (std::size_t i = 0; i < stockFields.size(); ++i) inv_.*stockFields[i] = typedStock_[i];
        typedStock_.clear();
    }
    with_.serials.clear();
}

/** The serials wait in the form until it is saved, and the stock field shows their count. */
void GoodsForm::editSerials(int warehouse) {
    // Warehouses count from 0 here and from "01" in the code, so 0 becomes "01" and 4 becomes
    // "05".
    const std::string code = "0" + std::to_string(warehouse + 1);
    std::vector<std::string>& serials = with_.serialsIn(inv_, code, !adding_);
    editProductSerials(request_, inv_, code, serials);
    // The count replaces the stock field after editing. Viewing must not touch it, or looking at
    // the serials could change the row.
    if (request_ != Request::View) inv_.*stockFields[warehouse] = static_cast<int>(serials.size());
}

// Costs and prices

/** Prices follow the costs for a user who may change them; for others the margins do. */
std::function<void()> GoodsForm::followedByPrices(std::function<void()> work) {
    return [this, work = std::move(work)] {
        // An empty `work` is allowed and means that nothing follows from the field, as for the
        // previous cost.
        if (!work) return;
        work();
        // `work` may have moved the prices, so those first shown are put back afterwards. If the
        // cost goes from 100 to 120 and the price was 150, it stays 150 and the margin gives way.
        if (!dct->modifprecios) prices_->hold(shown_);
    };
}

// Common handling of cost entries: a negative amount is refused, and OK does not repeat the work.
// `kind` is passed just by the import fields, whose cost depends on the origin of the product.
void GoodsForm::acceptCost(Control& field, const std::function<void()>& work, qv::Variable kind) {
    acceptAmount(w_, field, whenTyped(w_, [this, &field, kind, follow = followedByPrices(work)] {
                     const qv::Variable cost = field.variable();
                     if (kind_.service)
                         typed_->serviceCostTyped(cost, follow, cost.data == &inv_.costopro);
                     else
                         typed_->costTyped(cost, follow, kind);
                 }));
}

void GoodsForm::editParts() {
    // Without the right to change costs the components of a stored kit can be looked at but not
    // edited, since they determine its costs.
    const bool changes = adding_ || (request_ == Request::Change && dct->modifcostos);
    const std::string before = listOf(with_.parts.rows);
    ProPro_Brw(changes ? request_ : Request::View, inv_, with_.parts);
    // Comparing the lists means that merely opening the window recalculates nothing. The copy is
    // taken before followParts changes any price.
    if (listOf(with_.parts.rows) != before) beforeParts_ = inv_;
    // Called also when nothing changed this time, because an earlier change may still be waiting.
    followParts();
    w_.focus(*price1_);
}

/**
 * Costs and prices follow the components. If the database is away just then, they do so before the kit is stored, but for
 * a price that was typed meanwhile.
 */
void GoodsForm::followParts() {
    if (!beforeParts_ || !isKit()) return;
    const std::string parts = listOf(with_.parts.rows);
    // If this throws, `beforeParts_` is still set, and save() tries again through the same method.
    KitSums sums = kitSums(with_.parts.rows);
    // A price that differs from the copy was typed after the components changed, and it wins over
    // the sum. With 100 in the copy, 120 in the row and 110 from the components, 120 stays.
    for (std::size_t i = 0; i < priceFields.size(); ++i)
        if (const auto price = inv_.*priceFields[i]; price != (*beforeParts_).*priceFields[i]) sums.precio[i] = price;
    // exchange returns the old list, so prices move only if the components differ from those they
    // follow already. Components that were changed and then changed back leave the prices alone.
    if (std::exchange(pricedParts_, parts) != parts)
        typed_->partsChanged(pricedParts_, followedByPrices([this, sums] { prices_->take(sums); }));
    beforeParts_.reset();
}

void GoodsForm::addImported() {
    const auto foreign = [this] { return inv_.tippro && may::seeCosts(); };
    w_.option("Tipo:", inv_.tippro, {{"Nacional", 0}, {"Importado", 1}}).accepted(whenTyped(w_, [this] {
        // The choice is noted with no work of its own: switching between national and imported
        // recalculates nothing by itself.
        typed_->note(inv_.tippro, [] {});
    }));
    auto& factor = w_.entry("Factor cambio:", inv_.cambioext, "n-15.2");
    auto& cost = w_.entry("Último costo:", inv_.costoext, "n-15.2").beside();
    factor.tip("Indique el factor de Cambio Moneda Extranjera");
    cost.tip("Ingrese el último costo del producto en moneda|extranjera");
    for (Control* field : {&factor, &cost}) {
        field->size(amountWidth).showIf(foreign).enableIf([this] { return dct->modifcostos && !isKit(); });
        acceptCost(*field, [this] { prices_->importTyped(); }, inv_.tippro);
    }
}

void GoodsForm::addCosts() {
    const auto mayChange = [this] { return dct->modifcostos && !isKit(); };
    // Without the right to see costs the group gets no heading, but it is still opened for the
    // choice of origin that addImported puts there.
    if (may::seeCosts())
        w_.group("Costos");
    else if (kind_.made)
        w_.group();
    if (kind_.made) addImported();
    // The entries are not created at all for such a user, so nothing in the form can reveal the
    // costs.
    if (!may::seeCosts()) return;
    auto& current = detail(w_.entry("Costo Actual:", inv_.costoact, "n-15.2"));
    auto& average = w_.entry("Costo Promedio:", inv_.costopro, "n-15.2").enable(!adding_);
    auto& previous = w_.entry("Costo Anterior:", inv_.costoant, "n-15.2").beside();
    current.tip("Ingrese el costo actual del producto");
    previous.tip("Ingrese el costo anterior del producto");
    for (Control* field : {&current, &average, &previous}) field->size(amountWidth).enableIf(mayChange);
    acceptCost(current, [this] { prices_->currentCostTyped(adding_); });
    // The previous cost is noted and checked like the others, but no price depends on it.
    acceptCost(previous, {});
    acceptCost(average, [this] { prices_->averageCostTyped(adding_); });
}

void GoodsForm::addServiceCost() {
    if (!may::seeCosts()) return;
    w_.group("Costo");
    auto& amount = w_.entry("Costo en monto:", inv_.costopro, "n-16.2").enable(dct->modifcostos);
    auto& percent = w_.entry("Costo en %:", inv_.costopor, "n-6.2").enable(dct->modifcostos).beside();
    acceptCost(amount, [this] { prices_->serviceCostTyped(adding_); });
    acceptCost(percent, [this] { prices_->servicePercentTyped(adding_); });
}

void GoodsForm::addPriceRows() {
    w_.group("Precios");
    for (int n = 1; n <= 3; ++n) {
        const auto fields = priceRow(w_, inv_, *prices_, *typed_, n, priceName(n) + ":", "Utilidad %:");
        // Rights and visibility are set here for the whole row of entries, as priceRow knows only
        // about hiding the margin.
        for (Control* field : fields)
            detail(*field).enable(dct->modifprecios).showIf([this] { return hasPrices(inv_); });
        // editParts returns the focus to this field after the components were edited.
        if (n == 1) price1_ = fields[0];
    }
    if (!kind_.made) return;
    w_.group("Precio Referencial");
    for (int i = 0; i < 3; ++i) {
        auto& price = w_.text(priceName(i + 1) + ":", prices_->reference[i], "n-15.2").beside().size(70);
        price.showIf([this] { return inv_.tippro && hasPrices(inv_); });
    }
}

/** Without a rate the price with tax only repeats the price, so that it can never make the price 0. */
void GoodsForm::addOnePrice() {
    w_.group("Precio");
    price1_ = &priceEntry(w_, inv_, *prices_, *typed_, 1, "Precio (1):");
    Control& withTax = priceWithTaxEntry(w_, *prices_, *typed_, 1, "Precio con " + glo->idimpuesto + ":");
    for (Control* field : {price1_, &withTax})
        detail(*field).enable(dct->modifprecios).showIf([this] { return hasPrices(inv_); });
    withTax.enableIf([this] { return hasTax(inv_); });
    // Covers the time when the entry is disabled: it then shows the price itself. With a price of
    // 100 and no rate, the price with tax is 100 as well.
    w_.computed([this] {
        if (!hasTax(inv_)) prices_->withTax[0] = inv_.precio1;
    });
}

void GoodsForm::addScales() {
    w_.check("¿Precios por escala?", inv_.pvpporescala);
    // Hidden ranges keep their numbers while the form is open, so a box unticked by mistake loses
    // nothing. tidy clears them on the way to saving.
    const auto used = [this] { return inv_.pvpporescala; };
    for (int i = 0; i < 3; ++i) {
        const std::string ofPrice = " dentro de la escala|para el precio " + std::to_string(i + 1);
        auto& from = w_.entry(priceName(i + 1) + " desde:", inv_.*fromFields[i], "n6").showIf(used);
        auto& to = w_.entry("hasta:", inv_.*toFields[i], "n6").beside().showIf(used);
        from.tip("Indique la cantidad desde" + ofPrice);
        to.tip("Indique la cantidad hasta" + ofPrice);
    }
}

void GoodsForm::addCommission() {
    const auto used = [this] { return inv_.activarcomxmonto && hasPrices(inv_); };
    auto& box = w_.check("¿Activar comisiones de venta por producto?", inv_.activarcomxmonto);
    box.showIf([this] { return hasPrices(inv_); });
    // The same three fields hold money or percentages, and this choice tells which.
    w_.option("Comisión:", inv_.escomisporcent, {{"Monto", 0}, {"Porcentaje", 1}}).showIf(used);
    for (int i = 0; i < 3; ++i)
        w_.entry("Sobre " + priceName(i + 1) + ":", inv_.*commissionFields[i], "n-11.2")
            .tip("Monto de Comisión por PVP " + std::to_string(i + 1))
            .showIf(used);
}

void GoodsForm::addWeighing() {
    w_.check("¿Leer cantidad o precio en código de barras?", inv_.leer_can_pre);
    w_.option("Cantidad decimales de la medida:", inv_.can_decimales_medida, {{"0", 0}, {"2", 2}, {"3", 3}, {"4", 4}})
        .showIf([this] { return inv_.leer_can_pre; });
}

// Stock, taxes, service provider

void GoodsForm::addFirstWarehouse() {
    // Shown as text, not as an entry: the stock cannot be typed in this form.
    w_.group();
    w_.text("Existencia:", inv_.existencia, dct->maskcant).tip(stockTip(1));
}

void GoodsForm::addWarehouses() {
    const Warehouses warehouses;
    const std::string picture = dct->maskcant;
    w_.tab(kind_.stockPage);
    w_.column(7);
    w_.group("Existencias");
    for (int i = 0; i < 5; ++i) {
        auto& stock = w_.entry(warehouses.caption(i) + ":", inv_.*stockFields[i], picture);
        if (i == 0) detail(stock);
        stock.tip(stockTip(i + 1));
        // Stock can be typed only where nothing else determines it. Serials give their own count,
        // and a kit is made of its components.
        stock.enableIf([this] { return dct->modifexis && !inv_.usaserial && !isKit(); });
        w_.text("", inv_.unidad).beside().size(36).tone(Tone::muted);
        w_.entry("Ubicación:", inv_.*placeFields[i]).beside().enableIf([this] { return !isKit(); });
        // `i` is captured by value, so each button keeps its own warehouse after the loop has
        // ended.
        auto& serials = w_.button("Seriales", [this, i] { editSerials(i); }).beside().enable(dct->modifexis);
        serialButtons_.push_back(&serials);
        serials.showIf([this] { return inv_.usaserial; });
        serials.tip("Mantenimiento de Seriales en Almacén " + std::to_string(i + 1));
    }
    w_.text("Total Existencias:", total_, picture).tone(Tone::accent);
    w_.computed([this] { total_ = totalStock(inv_); });
    w_.opened([this] {  // a form that is only viewed closes its buttons, but these just show the serials then
        for (Control* button : serialButtons_) button->locked(false).enable(dct->modifexis);
    });
    w_.group("Límites");
    least_ = &w_.entry("Existencia mínima:", inv_.eximinima, picture).tip("Indique la existencia Mínima del Producto");
    w_.entry("Existencia máxima:", inv_.eximaxima, picture).tip("Indique la existencia Máxima del Producto").beside();
    w_.column(4);
    // Comes after the limits, because on reaching the taxes limitsWrong checks them through
    // `least_`.
    addTaxes();
    if (kind_.provider) addProvider();
    if (kind_.photo && photoOnStockPage_) addPhoto();
}

// Equal limits pass. A maximum of 0 is taken literally: a minimum of 10 with a maximum of 0 is
// refused. Without a stock page there is nothing to check.
bool GoodsForm::limitsWrong() {
    if (!least_ || inv_.eximinima <= inv_.eximaxima) return false;
    return !w_.passes({"La cantidad mínima no puede ser mayor a la cantidad máxima.", inv_.eximinima});
}

/** The choices of a tax rate: none, and each of these rates once. */
std::vector<Choice> rateChoices(std::initializer_list<qv::Number> rates) {
    std::vector<Choice> all{{"0.00", 0}};
    for (const qv::Number& rate : rates)
        if (std::ranges::none_of(all, [&](const Choice& known) { return known.value.number == rate; }))
            all.push_back({qv::show(rate, "n6.2"), rate});
    return all;
}

void GoodsForm::addTaxes() {
    w_.group("Impuestos");
    auto& exempt = w_.check("Exento ?", inv_.exento);
    // The row's own rate is offered beside the configured ones, so a stored rate that is no longer
    // configured can still be displayed. rateWrong refuses it when the user goes to save.
    auto& rate =
        w_.drop(glo->idimpuesto + ":", inv_.imppor, rateChoices({rates_[0], rates_[1], rates_[2], inv_.imppor}));
    rate.showIf([this] { return !inv_.exento; }).tip(rateTip);
    exempt.tip("Marque para indicar que el " + kind_.one() + " es|exento de impuesto.");
    // The taxes follow the limits on the stock page, so this is where a wrong pair is noticed. One
    // complaint at a time: the missing fields are looked for only if the limits are right.
    const auto reached = [this] {
        if (!limitsWrong()) lacksBefore(Step::details);
    };
    exempt.selected(reached).accepted([this] { exemptTicked(); });
    rate.selected(reached).accepted(whenTyped(w_, [this] { taxTyped(); }));
    if (!kind_.threeTaxes) return;
    const auto addRate = [this](const qv::TextField& name, auto& own, const qv::Number& usual) {
        auto& further = w_.drop(name + ":", own, rateChoices({usual, own})).tip(rateTip);
        further.accepted(whenTyped(w_, [this] { taxTyped(); }));
    };
    if (dct->actimp2) addRate(dct->idimpuesto2, inv_.imppor2, dct->imppor2);
    if (dct->actimp3) addRate(dct->idimpuesto3, inv_.imppor3, dct->imppor3);
}

/** Whoever takes the mark away gets the rate from before, or the usual one for a product that was stored as exempt. */
void GoodsForm::exemptTicked() {
    // The old rate has to be remembered here, because tidy sets it to 0 in an exempt row. A rate
    // of 8 thus comes back as 8 when the mark is removed, even after an attempt to save.
    if (inv_.exento)
        rateBefore_ = inv_.imppor;
    else
        inv_.imppor = rateBefore_ ? *rateBefore_ : usualVatRate();
    taxTyped();
}

void GoodsForm::taxTyped() {
    // Noted without a field, since the rate is not among those that `typed_` looks after. The
    // noted work drops the complaint from `prices_`; the direct call below is the one that shows
    // it.
    typed_->note({}, [this] { std::ignore = prices_->taxTyped(); });
    passes(prices_->taxTyped());
}

void GoodsForm::addProvider() {
    w_.group("Servidor");
    const auto used = [this] { return inv_.usaservidor; };
    w_.check(kind_.provider, inv_.usaservidor);
    percent_ = &w_.entry("% comisión:", inv_.porcomision, "n6.2").showIf(used).tip("Porcentaje de Comisión");
    auto& amount = w_.entry("Monto comisión:", inv_.montocomision, "n-16.2").showIf(used).tip("Monto Comisión");
    // This form lets both values stand and leaves the decision to commissionWrong. In the others
    // the later one wins: a percentage of 10 followed by an amount of 50 leaves the percentage at
    // 0.
    if (kind_.checksCommission) return;
    percent_->accepted([this] {
        if (inv_.porcomision) inv_.montocomision = 0;
    });
    amount.accepted([this] {
        if (inv_.montocomision) inv_.porcomision = 0;
    });
}

void GoodsForm::clearCommission() {
    inv_.porcomision = 0;
    inv_.montocomision = 0;
}

// Saving

void GoodsForm::addCommands() {
    auto& components = w_.command("C&omponentes", [this] { editParts(); }).icon("package");
    components.tip("Muestra ventana para el mantenimiento de|componentes de un Kit o producto compuesto.|[F6]");
    components.showIf([this] { return isKit(); }).enableIf([this] { return isKit(); });
    w_.on(key::F6, [this, &components] {
        // The field under the cursor is accepted first, so that its value counts before the
        // components open. If it is refused, the window does not open.
        if (acceptField(w_)) w_.post(components);
    });
    if (dct->reconversion) w_.command(dct->nombremoneda, [this] { Muestra_Precios_BC(inv_); });
    // The checks hang on selecting the button and send the user back to the wrong field; save()
    // does the storing.
    w_.save("&Aceptar", [this] { return save(); }).selected([this] { check(); });
    w_.cancel("&Cancelar");
    // A text returned here is the reason why the row cannot be deleted, and an empty one lets the
    // deletion go on. One movement with this code is enough.
    w_.keeps([this] {
        DetMovML det;
        det.codpro = inv_.codpro;
        return qv::first(det, DetMovML::keydet02, 1) ? "Hay documentos con este código, no puede ser eliminado." : "";
    });
    w_.deletes([this] { deleteProduct(inv_.codpro); });
}

/** Clears the values of groups that are switched off. */
void GoodsForm::tidy() {
    if (kind_.commission && !inv_.activarcomxmonto) inv_.montocom1 = inv_.montocom2 = inv_.montocom3 = 0;
    if (kind_.weighing && !inv_.leer_can_pre) inv_.can_decimales_medida = 0;
    if (kind_.weighing) inv_.tipomedida = "Cantidad";
    if (kind_.provider && !inv_.usaservidor) clearCommission();
    if (kind_.scales && !inv_.pvpporescala)
        inv_.descala1 = inv_.hescala1 = inv_.descala2 = inv_.hescala2 = inv_.descala3 = inv_.hescala3 = 0;
    if (inv_.exento) inv_.imppor = 0;
    // A form that does not show the further taxes leaves those of a stored row alone. In a new row
    // they come from the defaults in loadRow, so they are cleared here if the tax is not in use.
    if (!kind_.threeTaxes && !adding_) return;
    if (!dct->actimp2) inv_.imppor2 = 0;
    if (!dct->actimp3) inv_.imppor3 = 0;
}

void GoodsForm::check() {
    if (request_ == Request::View) return;
    // Tidying comes first so that leftovers in switched-off groups cause no complaint: unused
    // ranges become 0 to 0, which scalesWrong accepts.
    tidy();
    // Stops at the first complaint, as each one moves the user to its own field.
    if (lacksBefore(Step::saving) || scalesWrong() || rateWrong() || commissionWrong()) return;
    limitsWrong();
}

bool GoodsForm::scalesWrong() {
    for (int i = 0; i < 3 && kind_.scales; ++i) {
        // A range of 10 to 5 is wrong, while 5 to 5 and an unused 0 to 0 pass. Both ends of a
        // wrong range are set to 0, and further ranges wait for the next attempt.
        if (inv_.*toFields[i] >= inv_.*fromFields[i]) continue;
        inv_.*fromFields[i] = inv_.*toFields[i] = 0;
        return !w_.passes({"Error en definición de escala " + std::to_string(i + 1), inv_.*fromFields[i]});
    }
    return false;
}

bool GoodsForm::commissionWrong() {
    // One of the two values is fine, and so is neither. If both are filled, both are cleared,
    // because the form cannot tell which one was meant.
    if (!kind_.checksCommission || !inv_.porcomision || !inv_.montocomision) return false;
    clearCommission();
    message("% y monto de comisión de servidor, erroneo, debe indicar % o monto", Icon::error);
    w_.focus(*percent_);
    return true;
}

bool GoodsForm::rateWrong() {
    const auto known = [this](const qv::Number& rate) { return rate == inv_.imppor; };
    // A rate of 0 is always accepted, although it need not be among the configured ones.
    if (!inv_.imppor || std::ranges::any_of(rates_, known)) return false;
    const std::string name = glo->idimpuesto;
    std::string words = "El % de impuesto indicado no corresponde a los configurados.";
    for (int i = 0; i < 3; ++i)
        words += "|" + name + " " + "ABC"[i] + ":" + rates_[static_cast<std::size_t>(i)].plain();
    // The usual rate takes the place of the unknown one, and the prices are worked out anew before
    // the complaint, so the form is consistent when the user returns to it.
    inv_.imppor = usualVatRate();
    taxTyped();
    return !w_.passes({words, inv_.imppor});
}

/** Warns of doubtful stock. The product is stored all the same. */
void GoodsForm::warn() const {
    if (std::ranges::any_of(stockFields, [this](auto stock) { return inv_.*stock < 0; }))
        message("Este producto posee existencias en negativo.");
    if (totalStock(inv_) && !(inv_.costoact && inv_.costoant && inv_.costopro))
        message("Este producto posee existencias y alguno de los costos esta en cero (0).");
}

/**
 * Where only price 1 is offered, it holds for every customer, whatever his level. A level that has a price of its own
 * keeps it.
 */
void GoodsForm::letHiddenPricesFollow() {
    if (kind_.threePrices) return;
    for (std::size_t i = 1; i < priceFields.size(); ++i) {
        const auto own = shown_.*priceFields[i];
        // Compares with the prices as first shown, so that a second attempt to save reaches the
        // same result. With 100, 100 and 80 shown and 120 typed, the row gets 120, 120 and 80. A
        // level at 0 follows as well.
        const bool follows = !own || own == shown_.precio1;
        inv_.*priceFields[i] = follows ? inv_.precio1 : own;
        inv_.*marginFields[i] = follows ? inv_.utilprecio1 : shown_.*marginFields[i];
    }
}

/** The row before the change. Subscribers are told of the price that was typed, not of those that follow it. */
InventML GoodsForm::rowBefore() const {
    InventML before = shown_;
    // The hidden prices get their new values in the row before too, so no difference is left to
    // report. This relies on letHiddenPricesFollow having run, as it has in save().
    for (std::size_t i = 1; i < priceFields.size() && !kind_.threePrices; ++i) {
        before.*priceFields[i] = inv_.*priceFields[i];
        before.*marginFields[i] = inv_.*marginFields[i];
    }
    return before;
}

/** After a lost answer this finds out first what was stored. False: the user has to look at it. */
bool GoodsForm::store() {
    if (answerLost_ && !adding_ && !catchUp()) return false;
    answerLost_ = false;
    if (adding_)
        addGoods(inv_, *prices_, with_);
    else
        changeGoods(inv_, rowBefore(), *prices_, with_);
    return true;
}

// Stores the row and returns true when the form may close; false keeps it open for the user.
// Failures it cannot settle are thrown on.
bool GoodsForm::save() {
    // Outside the try block: if the components cannot be read now, nothing is stored and the
    // change stays pending for the next attempt.
    followParts();
    if (kind_.stock != Stock::none) warn();
    letHiddenPricesFollow();
    if (!hasPrices(inv_)) prices_->clear();
    try {
        if (!store()) return false;
    } catch (const qv::DbError& error) {
        // Once set, the mark survives other failures, until store() or catchUp clears it.
        answerLost_ |= error.kind == qv::Fail::lost;
        // Another station was faster. The form takes in its changes and stays open, so that the
        // user sees the result before pressing OK again.
        if (!adding_ && error.kind == qv::Fail::changed) {
            merge();
            return false;
        }
        if (!dct->modifprecios && !hasPrices(inv_)) prices_->hold(shown_);  // he could not type them again
        if (!adding_ || error.kind == qv::Fail::lost) throw;  // the form finds out whether a new product was stored
        // What remains is a new row that was refused for another reason. The user goes back to the
        // code, or to the description if the code is locked.
        showError(error, "Agregando " + kind_.one() + " Error: " + texts::reason(error));
        w_.focus(autoCoded_ ? *name_ : *code_);
        return false;
    }
    return true;
}

/** Takes in what is stored now. False: sales have moved the stock meanwhile. */
bool GoodsForm::catchUp() {
    // Both copies are needed because the merge below works on `inv_` and `shown_` themselves.
    const InventML typed = inv_, before = shown_;
    if (!mergeGoods(inv_, shown_, true)) throw qv::DbError(qv::Fail::gone, "Otra estación borró este registro.");
    // Cleared before the stocks are compared, so the next OK stores what the window shows instead
    // of asking again.
    answerLost_ = false;
    typed_->beginAnew();
    // A stock is clear if the user left it alone or if the merged row agrees with what was typed.
    // With 10 shown, 8 typed and 8 after the merge there is no doubt; with 5 after the merge the
    // user has to look.
    const auto isClear = [&](auto stock) { return typed.*stock == before.*stock || typed.*stock == inv_.*stock; };
    if (std::ranges::all_of(stockFields, isClear)) return true;
    message(
        "La conexión se perdió al guardar, y las existencias cambiaron mientras tanto.|Revíselas: «Aceptar» guarda las "
        "que están en la ventana.");
    return false;
}

void GoodsForm::merge() {
    // If the row is gone there is nothing to merge with, and prices and notes stay as they are.
    if (!mergeGoods(inv_, shown_)) return message("Otra estación borró este registro.");
    // The notes describe steps from the old values, so they are dropped now that the row has new
    // ones.
    typed_->beginAnew();
    prices_->hold(InventML(inv_));  // costs and prices may come from different hands now
    passes(prices_->taxTyped());    // and so may the rate
    message(
        "Otra estación modificó este registro mientras tanto.|Lo que usted escribió se conserva, y «Aceptar» lo "
        "guarda.");
}

/** Offers to update the kit that this product is a component of with its new prices. */
void GoodsForm::updateKitOf() {
    // A kit is not looked up as a component itself, so the offer stops at one level.
    const std::string kit = isKit() ? "" : kitOf(inv_.codpro);
    if (kit.empty() ||
        !ask("Este producto es componente del " + kit + "|Desea Ud. actualizar los precios y costos del compuesto."))
        return;
    try {
        updateKit(kit);
    } catch (const qv::DbError& error) {
        // The failure is shown and goes no further, so it does not alter what run() returns about
        // the product itself.
        showError(error, "Se detectó un error leyendo compuesto " + kit + "|Error: " + texts::reason(error));
    }
}

bool GoodsForm::run() {
    const bool stored = w_.run();
    // Leaves the code of a new product in the shared session, which matters most when it was
    // assigned automatically.
    if (stored && adding_) glo->codprodet = inv_.codpro;
    // Asked only of users who may change both prices and costs, since the kit's would change as
    // well.
    if (request_ == Request::Change && !kind_.service && dct->modifprecios && dct->modifcostos) updateKitOf();
    return stored;
}

}  // namespace

// Each entry point differs just in its Kind. The form is a temporary that lives until run()
// returns, and `inv` holds the edited row afterwards.
bool Updateproductos(Request request, InventML& inv) { return GoodsForm(products, request, inv).run(); }
bool Updateproductos_Medico(Request request, InventML& inv) { return GoodsForm(clinicProducts, request, inv).run(); }
bool Updateproductos_GYM(Request request, InventML& inv) { return GoodsForm(gymProducts, request, inv).run(); }
bool UpdateServicios_GYM(Request request, InventML& inv) { return GoodsForm(gymServices, request, inv).run(); }
bool UpdateServicios(Request request, InventML& inv) { return GoodsForm(services, request, inv).run(); }

}  // namespace shop::inventory
