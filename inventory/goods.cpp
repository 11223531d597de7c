/*
 * Stores products and services together with the rows attached to them, and merges or copies them.
 * The caller hands over the typed record and, for a change, the record as it was shown; the
 * differences between the two decide which rights are needed and how far stocks move. The writing
 * runs in one transaction through storeOrKeep, so the product, its reference prices and its
 * attached rows stand or fall together. When the stored row has changed meanwhile, mergeGoods
 * brings both records up to date for another changeGoods.
 */
#include "inventory/goods.h"

#include <algorithm>
#include <array>
#include <functional>
#include <optional>

#include "data/company/numbers.h"
#include "data/company/session.h"
#include "data/notify/notify.h"
#include "data/products/attributes.h"
#include "data/tables/atributos.h"
#include "data/tables/departml.h"
#include "data/tables/inventim.h"
#include "runtime/store/records.h"
#include "runtime/store/view.h"
#include "runtime/values/picture.h"

namespace {

using Quantity = qv::Decimal<3, 17>;
// Stocks are handled through this one list: the test of rights, the move by difference, the merge
// and the zeroing in a copy all loop over it.
constexpr Quantity InventML::*stocks[] = {&InventML::existencia, &InventML::existencia2, &InventML::existencia3,
                                          &InventML::existencia4, &InventML::existencia5};
constexpr Prices::Amount InventML::*costs[] = {&InventML::costoact, &InventML::costopro, &InventML::costoant,
                                               &InventML::costoext, &InventML::cambioext};
constexpr Prices::Amount InventML::*prices[] = {&InventML::precio1, &InventML::precio2, &InventML::precio3};

[[noreturn]] void refuse(const std::string& why) { throw qv::DbError(qv::Fail::refused, why); }

template <class Row>
void read(Attached<Row>& of, qv::Text<15> Row::*owner, const std::string& product) {
    // Emptying first also forgets the rows waiting to be deleted, so a second load neither doubles
    // rows nor deletes any.
    of = {};
    Row row;
    qv::View all(row);
    all.only(row.*owner, std::string(product));
    while (all.next()) of.rows.push_back(row);
}

/** The rows as they are now, under the product's final code. */
template <class Row>
void store(Attached<Row>& of, qv::Text<15> Row::*owner, const std::string& product) {
    for (const Row& row : of.gone) {
        Row stored = row;
        // A row that can't be read again is already gone and is passed over.
        if (qv::reread(stored)) qv::remove(stored);
    }
    for (const Row& row : of.rows) {
        // Only a copy gets the final code and goes to the store. After a failed transaction the
        // rows in memory are as before, and a rid of 0 still means insert.
        Row stored = row;
        stored.*owner = product;
        row.rid ? qv::update(stored) : qv::insert(stored);
    }
}

void store(Belongings& with, const InventML& inv) {
    const std::string code = inv.codpro;
    store(with.parts, &ProPro::codpro, code);
    store(with.attributes, &AtributosxProducto::codpro, code);
    store(with.replacements, &ProdReemplazos::codpro, code);
    store(with.equivalents, &ProdEquivalencias::codpro, code);
}

/** Of imported products, in the foreign currency. */
void storeReferences(const InventML& inv, const Prices& of) {
    if (!inv.tippro) return;
    InventIm imp;
    imp.codpro = inv.codpro;
    imp.precio1 = of.reference[0], imp.precio2 = of.reference[1], imp.precio3 = of.reference[2];
    qv::replace(std::array<const qv::Record*, 1>{&imp}, {"PRECIO1", "PRECIO2", "PRECIO3"});
}

template <class Member, std::size_t N>
bool same(const InventML& a, const InventML& b, Member InventML::*const (&members)[N]) {
    for (const auto member : members)
        if ((a.*member).units != (b.*member).units) return false;
    return true;
}

/** The form closes its fields; whatever way round them there is ends here. Costs and prices of a kit are its parts'. */
void checkRights(const InventML& inv, const InventML& shown) {
    // A kit's stocks are tested like those of others; the return below skips only its costs and
    // prices.
    if (!dct->modifexis && !same(inv, shown, stocks)) refuse("No tiene permiso para modificar existencias.");
    if (inv.procompuesto) return;
    if (!dct->modifcostos && !same(inv, shown, costs)) refuse("No tiene permiso para modificar costos.");
    // Prices that move along with a cost need no right of their own. Without modifprecios, price
    // 15 to 18 alone is refused, but passes if a cost went from 10 to 12, which the line above has
    // already allowed. Category 9999 is exempt.
    if (!dct->modifprecios && same(inv, shown, costs) && !same(inv, shown, prices) && inv.codigo != "9999")
        refuse("No tiene permiso para modificar precios.");
}

std::string numbered(const std::string& category, const qv::Number& number) {
    return std::string(qv::clip(category)) + qv::show(number, "n04");
}

/** The category's next number. Other stations wait here until this product is stored, or get the number instead. */
std::string drawCode(const std::string& category) {
    DepartML dep;
    dep.codigo = category;
    if (!qv::get(dep)) refuse("No existe el código de " + dct->nomcat1 + " " + category + ".");
    // Has to run inside the caller's transaction. With the counter at 41 the code gets 42;
    // comingCode shows the same 42 by adding 1 itself.
    qv::adjust(dep, {{dep.contador, 1}});
    const std::string code = numbered(category, dep.contador);
    // The attached rows hold the code in a Text of 15. Refusing here throws within the
    // transaction, so the counter's step is undone too.
    if (qv::length(code) > 15) refuse("El código " + code + " admite 15 caracteres como máximo.");
    return code;
}

/** What was typed stays in the record when it could not be stored. */
void storeOrKeep(InventML& inv, const std::function<void()>& work) {
    const InventML typed = inv;
    try {
        // Each run of the work starts from the typed record, not from fields an earlier run has
        // changed.
        qv::inTransaction([&] { inv = typed, work(); });
    } catch (...) {
        inv = typed;
        throw;
    }
}

/** Whoever subscribed to it hears of other prices, margins and costs. */
void tellChanges(const InventML& inv, const InventML& before) {
    constexpr struct {
        const char* field;
        Event product;
        std::optional<Event> service;
    } watched[] = {{"PRECIO1", Event::productPrice1, Event::servicePrice1},
                   {"PRECIO2", Event::productPrice2, Event::servicePrice2},
                   {"PRECIO3", Event::productPrice3, Event::servicePrice3},
                   {"UTILPRECIO1", Event::productMargin1, Event::serviceMargin1},
                   {"UTILPRECIO2", Event::productMargin2, Event::serviceMargin2},
                   {"UTILPRECIO3", Event::productMargin3, Event::serviceMargin3},
                   {"COSTOACT", Event::productCost, {}},
                   {"COSTOPRO", Event::productAverageCost, Event::serviceCost},
                   {"COSTOANT", Event::productCostBefore, {}}};
    for (const auto& [field, product, service] : watched) {
        const qv::Number now = inv.field(field).read().asNumber(), old = before.field(field).read().asNumber();
        // A service is passed over where the table has no service event: a new COSTOACT is told
        // for a product, but not for a service.
        if (now == old || (inv.tipinv && !service)) continue;
        notify(inv.tipinv ? *service : product,
               {{"code", inv.codpro}, {"name", inv.descrip1}, {"old", old.plain()}, {"new", now.plain()}});
    }
}

}  // namespace

void Belongings::load(const std::string& product) {
    read(parts, &ProPro::codpro, product);
    read(attributes, &AtributosxProducto::codpro, product);
    read(replacements, &ProdReemplazos::codpro, product);
    read(equivalents, &ProdEquivalencias::codpro, product);
}

void Belongings::addAttributes(const std::string& product, const std::string& category) {
    Atributos atr;
    qv::View all(atr, Atributos::keycam02);
    all.only(atr.codigo, std::string(category));
    while (all.next()) {
        const auto has = [&](const AtributosxProducto& pca) { return pca.id == atr.id; };
        // An attribute the product already has keeps its value; only missing ones get the default.
        // Nothing is stored yet.
        if (std::ranges::any_of(attributes.rows, has)) continue;
        AtributosxProducto pca;
        applyDefault(atr, product, pca);
        attributes.rows.push_back(pca);
    }
}

// Quantity times figure, added up over the parts: 2 of a part costing 3 and 1 of a part costing 5
// make 11. A part whose product isn't found adds nothing.
KitSums sumsOf(const std::vector<ProPro>& parts) {
    KitSums sums;
    for (const ProPro& part : parts) {
        InventML inv;
        inv.codpro = part.codpropro;
        if (!qv::get(inv)) continue;
        sums.costopro += inv.costopro * part.cantidad;
        sums.costoact += inv.costoact * part.cantidad;
        sums.costoant += inv.costoant * part.cantidad;
        for (int i = 0; i < 3; ++i) sums.precio[i] += inv.*prices[i] * part.cantidad;
    }
    return sums;
}

bool codesItself(const InventML& inv) { return inv.tipinv ? dct->nroautoser : glo->codproau; }

// Only a preview, as no counter moves: another station may take the number first. Empty when the
// category isn't found.
std::string comingCode(const InventML& inv) {
    if (inv.tipinv) return qv::show(qv::Number(comingNumber(&ParameML::contadorser)), "n06");
    DepartML dep;
    dep.codigo = inv.codigo;
    return qv::get(dep) ? numbered(inv.codigo, dep.contador + 1) : "";
}

void addGoods(InventML& inv, const Prices& of, Belongings& with) {
    InventML none;
    // Compared with an empty record, so any stock other than zero needs the right to change
    // stocks.
    checkRights(inv, none);
    std::string code = inv.codpro;
    // A service's number is taken before the transaction, a product's inside it. The code is set
    // within the work because storeOrKeep puts the typed record back first.
    if (codesItself(inv) && inv.tipinv) code = qv::show(qv::Number(nextNumber(&ParameML::contadorser)), "n06");
    storeOrKeep(inv, [&] {
        inv.codpro = codesItself(inv) && !inv.tipinv ? drawCode(inv.codigo) : code;
        qv::insert(inv);
        storeReferences(inv, of);
        store(with, inv);
    });
}

void changeGoods(InventML& inv, const InventML& shown, const Prices& of, Belongings& with) {
    checkRights(inv, shown);
    // Another category brings other attributes. Stored rows are noted for deletion, those without
    // a rid are just dropped, and the new category's defaults take their place.
    if (!(inv.codigo == shown.codigo)) {
        for (const auto& row : with.attributes.rows)
            if (row.rid) with.attributes.gone.push_back(row);
        with.attributes.rows.clear();
        with.addAttributes(inv.codpro, inv.codigo);
    }
    const InventML typed = inv;
    storeOrKeep(inv, [&] {
        // Stocks go back to the shown figures so that the update carries no change of them; adjust
        // then gets the difference. Shown 10 and typed 12 make a move of 2, not a new total of 12.
        for (const auto stock : stocks) inv.*stock = shown.*stock;
        qv::update(inv);
        std::vector<qv::Delta> moved;
        for (const auto stock : stocks)
            if (const qv::Number by = typed.*stock - shown.*stock) moved.push_back({inv.*stock, by});
        if (!moved.empty()) qv::adjust({{&inv, moved}});
        storeReferences(inv, of);
        store(with, inv);
    });
    // Reached only after the transaction succeeded, since storeOrKeep throws otherwise.
    tellChanges(inv, shown);
}

bool mergeGoods(InventML& inv, InventML& shown) {
    const InventML typed = inv;
    if (!qv::reread(inv)) return inv = typed, false;
    const InventML now = inv;
    for (int i = 0; i < static_cast<int>(inv.table().columns.size()); ++i) {
        const qv::Value mine = typed.field(i).read();
        // A field the user changed wins; one left as shown takes the value now stored.
        if (mine.asText() != shown.field(i).read().asText()) inv.field(i).write(mine);
    }
    // Overrides what the loop wrote for stocks. Shown 10, typed 12 and now 7 give 9; with shown
    // set to the stored record below, changeGoods again finds a difference of 2.
    for (const auto stock : stocks) inv.*stock = now.*stock + typed.*stock - shown.*stock;
    shown = now;
    return true;
}

std::string copyGoods(const InventML& from, const std::string& code) {
    InventML copy = from;
    copy.rid = 0;
    // Stocks and the fields cleared below start from nothing; the other fields, prices and costs
    // among them, are the source's. Attached rows are not copied.
    for (const auto stock : stocks) copy.*stock = 0;
    copy.existenciaant = copy.canpedida = copy.canodc = copy.canreservada = copy.cancom = copy.canven = 0;
    copy.feccom = copy.fecven = {};
    copy.movmes = copy.activo = false;
    qv::inTransaction([&] {
        copy.codpro = code.empty() ? drawCode(copy.codigo) : code;
        qv::insert(copy);
    });
    return copy.codpro;
}
