/*
 * Stores products and services together with what hangs on them: kit parts, attributes,
 * replacements, equivalents, dosage, serials and foreign prices. A form keeps each set twice, as
 * it was read and as it is now, and the code here writes only the difference, so that work done
 * meanwhile at other stations survives. addGoods and changeGoods check the rights first, then
 * write the main record and after it the attached rows within one transaction, which storeOrKeep
 * may repeat. Typed stock travels as a difference, not as a total. mergeGoods prepares a record
 * for a second attempt after a conflict.
 */
#include "inventory/rules/product_store.h"

#include <algorithm>
#include <array>
#include <functional>
#include <optional>
#include <set>
#include <tuple>

#include "data/company/numbers.h"
#include "data/company/session.h"
#include "data/notify/notify.h"
#include "data/products/attributes.h"
#include "data/products/fields.h"
#include "data/products/serial_ledger.h"
#include "data/products/stock.h"
#include "data/tables/atributos.h"
#include "data/tables/departml.h"
#include "data/tables/grupos.h"
#include "data/tables/inventmlin.h"
#include "runtime/store/records.h"
#include "runtime/store/rows.h"
#include "runtime/store/view.h"
#include "runtime/values/picture.h"

namespace shop::inventory {

namespace {

// The members that same() compares for the right to change costs. checkRights compares costopor
// separately.
constexpr std::array costFields{&InventML::costoact, &InventML::costopro, &InventML::costoant, &InventML::costoext,
                                &InventML::cambioext};

// Leaves by an exception, so that a refusal in the middle of a transaction's work abandons that
// work as well.
[[noreturn]] void refuse(const std::string& why) { throw qv::DbError(qv::Fail::refused, why); }

// Fills both lists of an attached set with the product's rows, so that it counts as untouched
// until the user edits it.
template <class Row>
void read(Attached<Row>& attached, const std::string& product) {
    attached = {};
    Row row;
    // The view fills this one row again at each step, which is why the loop stores copies of it.
    qv::View all(row);
    all.only(row.codpro, std::string(product));
    while (all.next()) attached.rows.push_back(row);
    attached.given = attached.rows;
}

std::vector<Atributos> definitionsOf(const std::string& category) {
    std::vector<Atributos> found;
    Atributos atr;
    qv::View all(atr, Atributos::keycam02);
    all.only(atr.codigo, std::string(category));
    while (all.next()) found.push_back(atr);
    return found;
}

// Compares the values as text, so one test serves columns of every type.
bool differs(const qv::Record& a, const qv::Record& b, int column) {
    return a.field(column).read().asText() != b.field(column).read().asText();
}

/** Stores this user's changes to the rows under the product's final code. On a clash with another station, his win. */
template <class Row>
void store(const Attached<Row>& attached, const std::string& product) {
    // A row that was read but is no longer in the list was deleted by the user. If it cannot be
    // read again, another station has removed it already and nothing is left to do. Defaults from
    // addAttributes have no rid, so they are passed over here.
    for (Row row : attached.given)
        if (row.rid && !std::ranges::count(attached.rows, row.rid, &Row::rid) && qv::reread(row)) qv::remove(row);
    for (Row row : attached.rows) {
        // This has to be found out before the final code goes into the row, because a new code
        // would make it differ from the one given.
        const bool untouched =
            std::ranges::any_of(attached.given, [&](const Row& given) { return sameRow(given, row); });
        // An untouched row without a rid goes on: it is an attribute's default, which still has to
        // be inserted.
        if (untouched && row.rid) continue;
        row.codpro = product;
        Row stored = row;
        const bool exists = (row.rid && qv::reread(stored)) || qv::get(stored);  // by its identity, or else its key
        // A row that the user changed comes back even if another station deleted it. An untouched
        // default whose key is stored by now meets neither branch, so the other station's value
        // stays.
        if (!exists) {
            qv::insert(row);
        } else if (!untouched) {
            qv::copyFields(row, stored);
            qv::update(stored);
        }
    }
}

/** An empty text removes the row. */
void store(const Dosage& dosage, const std::string& product) {
    // ProductDetails::load does not read the dosage. For a form that leaves it alone both texts
    // are empty, and without this return the stored row would be removed below.
    if (dosage.untouched()) return;
    InventMLIN row;
    row.codpro = product;
    row.indicaciones = dosage.text;
    if (!dosage.text.empty())
        qv::replace(std::array<const qv::Record*, 1>{&row}, {"INDICACIONES"});
    else if (qv::get(row))
        qv::remove(row);
}

// Stores everything attached except the serials and the foreign prices. Those have functions of
// their own, because they need the product's record too.
void store(const ProductDetails& with, const std::string& product) {
    store(with.dosage, product);
    store(with.parts, product);
    store(with.attributes, product);
    store(with.replacements, product);
    store(with.equivalents, product);
}

/** The serials of one list that the other one lacks. */
SerialsAt missingFrom(const std::vector<std::string>& other, const std::vector<std::string>& list,
                      const std::string& product, const std::string& warehouse) {
    // Only the other list goes into the set, so the result keeps the order of the list that is
    // searched.
    const std::set<std::string> known(other.begin(), other.end());
    SerialsAt missing;
    for (const std::string& serial : list)
        if (!known.contains(serial)) missing.push_back({product, warehouse, serial});
    return missing;
}

/**
 * Writes the serials that this user added or removed. Where he changed a list, the stock becomes the number of serials
 * there, so that a sale made meanwhile is neither undone nor counted twice. The product has to be locked.
 */
void storeSerials(const ProductDetails& with, InventML& inv) {
    for (const auto& [warehouse, list] : with.serials) {
        // With A and B given and B and C there now, A is removed and C is added.
        const SerialsAt removed = missingFrom(list.now, list.given, inv.codpro, warehouse);
        const SerialsAt added = missingFrom(list.given, list.now, inv.codpro, warehouse);
        // A list that was merely opened, or put in another order, changes neither serials nor
        // stock.
        if (removed.empty() && added.empty()) continue;
        // checkRights sees only the stock fields of the record, so a changed list needs its own
        // test.
        if (!dct->modifexis) refuse("No tiene permiso para modificar existencias.");
        std::ignore = takeFromStock(removed);  // what another station did as well is done all the same
        std::ignore = putIntoStock(added);
        const qv::Variable stock = stockIn(inv, warehouse);
        // Counted after both changes, so it includes what other stations did to the serials. If
        // the field says 5 and 4 serials are on hand, the stock is adjusted by -1.
        const qv::Number count(static_cast<int>(countOnHand(inv.codpro, warehouse)));
        if (const qv::Number by = count - stock.read().asNumber()) qv::adjust(inv, {{stock, by}});
    }
}

/** Makes tills and storekeepers wait until this transaction ends. */
void lockProduct(const InventML& inv) {
    // The row is read into a record of its own, so that inv keeps what the user typed.
    InventML locked;
    qv::rows::read(qv::connectionOf(inv.table()), locked, inv.rid, true);
}

/** Drops the attribute values of a product's former category, also those that other stations added meanwhile. */
void moveAttributes(ProductDetails& with, const InventML& inv) {
    // Reads the rows afresh, because the form knows only those that existed when it was opened.
    // Dropping takes them out of the current list but not out of the given one, and that is how
    // store() knows which to remove. The form's own set is then treated alike and gets the new
    // category's defaults, which the caller stores.
    ProductDetails stored;
    read(stored.attributes, inv.codpro);
    stored.dropAttributesBesides(inv.codigo);
    store(stored.attributes, inv.codpro);
    with.dropAttributesBesides(inv.codigo);
    with.addAttributes(inv.codpro, inv.codigo);
}

/** Stores an imported product's prices in foreign currency. Those that this user left alone are not written. */
void storeReferences(const InventML& inv, const Prices& prices, const InventIm& given) {
    // Only a product marked as imported has these prices.
    if (!inv.tippro) return;
    InventIm imp;
    imp.codpro = inv.codpro;
    imp.precio1 = prices.reference[0];
    imp.precio2 = prices.reference[1];
    imp.precio3 = prices.reference[2];
    // Without a stored row there is nothing to compare with, so the prices are written even if
    // they are all zero.
    if (given.rid && imp.precio1 == given.precio1 && imp.precio2 == given.precio2 && imp.precio3 == given.precio3)
        return;
    qv::replace(std::array<const qv::Record*, 1>{&imp}, {"PRECIO1", "PRECIO2", "PRECIO3"});
}

// Takes a list of member pointers, such as stockFields or costFields, and stops at the first one
// whose units differ.
bool same(const InventML& a, const InventML& b, const auto& members) {
    return std::ranges::all_of(members, [&](auto member) { return (a.*member).units == (b.*member).units; });
}

/** Checks the user's rights again when saving, in case a locked field was changed some other way. */
void checkRights(const InventML& inv, const InventML& shown) {
    // A new kit is excused because its costs come from its components, not from the user. For any
    // other new product, addGoods passes an empty record as shown, so every stock or cost that is
    // not zero counts as a change.
    const bool ofItsParts = inv.procompuesto && !shown.rid;  // the costs of a new kit
    if (!dct->modifexis && !same(inv, shown, stockFields)) refuse("No tiene permiso para modificar existencias.");
    if (!dct->modifcostos && !ofItsParts && (!same(inv, shown, costFields) || inv.costopor != shown.costopor))
        refuse("No tiene permiso para modificar costos.");
    if (!dct->modifprecios && hasPrices(shown) && !same(inv, shown, priceFields))
        refuse("No tiene permiso para modificar precios.");
}

std::string numbered(const std::string& category, const qv::Number& number) {
    return std::string(qv::clip(category)) + qv::show(number, "n04");
}

/** Draws the category's next product code. Other stations wait here until this transaction has ended. */
std::string drawCode(const std::string& category) {
    // Has to run inside the transaction that stores the product, so that a failure takes the
    // counter back too. A counter at 41 is raised to 42, and 42 goes into the code, as comingCode
    // foretold with its contador + 1. The length is tested after the raise, and a refusal undoes
    // it.
    DepartML dep;
    dep.codigo = category;
    if (!qv::get(dep)) refuse("No existe el código de " + dct->nomcat1 + " " + category + ".");
    qv::adjust(dep, {{dep.contador, 1}});
    const std::string code = numbered(category, dep.contador);
    if (qv::length(code) > 15) refuse("El código " + code + " admite 15 caracteres como máximo.");
    return code;
}

/** The sole department and group, as far as a new product names them and the shop lacks them. */
class MissingCategories {
  public:
    // Only looks up what is lacking. Nothing is written before add(), which belongs inside the
    // transaction. The department's name is the same text as its code.
    explicit MissingCategories(const InventML& inv) {
        dep_.codigo = dep_.nombre = gru_.grupoinv = soleCategory;
        department_ = inv.codigo == soleCategory && !qv::get(dep_);
        group_ = inv.grupoinv == soleCategory && !qv::get(gru_);
    }
    /** Another station may add them at the same moment; its counter stays. */
    void add() const {
        if (department_) qv::replace(std::array<const qv::Record*, 1>{&dep_}, {"NOMBRE"});
        if (group_) qv::replace(std::array<const qv::Record*, 1>{&gru_}, {"GRUPOINV"});
    }

  private:
    DepartML dep_;
    Grupos gru_;
    bool department_, group_;
};

/** Runs the storing in a transaction. After a failure the record still holds what was typed. */
void storeOrKeep(InventML& inv, const std::function<void()>& work) {
    const InventML typed = inv;
    try {
        qv::inTransaction([&] {
            inv = typed;  // the work is repeated after a deadlock
            work();
        });
    } catch (...) {
        // By now the work may have put a drawn code or another station's values into the record,
        // though nothing was stored.
        inv = typed;
        throw;
    }
}

/** Notifies the subscribers of changed prices, margins and costs. */
void tellChanges(const InventML& inv, const InventML& before) {
    // An entry without a service event is not reported for services. Their cost is followed in
    // COSTOPRO alone.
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
        // The second test also protects the line below, which takes the service event without
        // asking whether there is one.
        if (now == old || (inv.tipinv && !service)) continue;
        notify(inv.tipinv ? *service : product,
               {{"code", inv.codpro}, {"name", inv.descrip1}, {"old", old.plain()}, {"new", now.plain()}});
    }
}

}  // namespace

// Both records have to be of the same table, since the columns are counted in the first one only.
// The rid counts too, so a new row never equals a stored one with the same contents.
bool sameRow(const qv::Record& a, const qv::Record& b) {
    for (int i = 0; i < static_cast<int>(a.table().columns.size()); ++i)
        if (differs(a, b, i)) return false;
    return a.rid == b.rid;
}

// The set sorts the entries, which makes two lists comparable as text: 2 of B and 1 of A give
// "A=1|B=2|" in either order.
std::string listOf(const std::vector<ProPro>& parts) {
    std::set<std::string> each;
    for (const ProPro& part : parts) each.insert(part.codpropro + "=" + qv::Number(part.cantidad).plain());
    std::string all;
    for (const std::string& part : each) all += part + "|";
    return all;
}

// Both texts start out equal, so the dosage is untouched until the user edits it. A product
// without a row gets an empty one.
void Dosage::load(const std::string& product) {
    InventMLIN row;
    row.codpro = product;
    qv::getOrClear(row);
    text = given = row.indicaciones.str();
}

// Leaves out the serials, which serialsIn reads warehouse by warehouse, and the dosage, which its
// form loads itself.
void ProductDetails::load(const std::string& product) {
    read(parts, product);
    read(attributes, product);
    read(replacements, product);
    read(equivalents, product);
    references.codpro = product;
    qv::getOrClear(references);
}

// The foreign prices are not asked about here. The form keeps them in Prices, and storeReferences
// compares them with the ones read.
bool ProductDetails::untouched() const {
    return parts.untouched() && attributes.untouched() && replacements.untouched() && equivalents.untouched() &&
           dosage.untouched() && std::ranges::all_of(serials, [](const auto& list) { return list.second.untouched(); });
}

// Later calls give the same list with the user's edits in it. The reference stays good while other
// warehouses are added, since a map does not move its elements. Opening a list also makes
// changeGoods lock the product and ignore that warehouse's typed stock.
std::vector<std::string>& ProductDetails::serialsIn(const InventML& inv, const std::string& warehouse, bool stored) {
    if (!serials.contains(warehouse)) {
        const auto given = stored ? serialsOnHand(inv.codpro, warehouse) : std::vector<std::string>();
        serials[warehouse] = {given, given};
    }
    return serials[warehouse].now;
}

void ProductDetails::addAttributes(const std::string& product, const std::string& category) {
    for (const Atributos& atr : definitionsOf(category)) {
        if (std::ranges::count(attributes.rows, atr.id, &AtributosxProducto::id)) continue;
        applyDefault(atr, product, attributes.rows.emplace_back());
        // The default goes into the given list as well, so that it does not count as an edit by
        // the user. store() inserts it all the same, because it has no rid.
        attributes.given.push_back(attributes.rows.back());
    }
}

void ProductDetails::dropAttributesBesides(const std::string& category) {
    if (attributes.rows.empty()) return;
    const std::vector<Atributos> own = definitionsOf(category);
    // The given list keeps these rows, which makes store() delete them from the database.
    std::erase_if(attributes.rows, [&](const auto& pca) { return !std::ranges::count(own, pca.id, &Atributos::id); });
}

bool codesItself(const InventML& inv) { return inv.tipinv ? dct->nroautoser : glo->codproau; }

std::string comingCode(const InventML& inv) {
    if (inv.tipinv) return qv::show(qv::Number(comingNumber(&ParameML::contadorser)), "n06");
    DepartML dep;
    dep.codigo = inv.codigo;
    // The sole category may not exist before the first product is saved, so it gets a preview even
    // then. Any other unknown category gives an empty text.
    return qv::get(dep) || inv.codigo == soleCategory ? numbered(inv.codigo, dep.contador + 1) : "";
}

void addGoods(InventML& inv, const Prices& prices, const ProductDetails& typed) {
    checkRights(inv, InventML());
    // A copy, because attributes of other categories and the parts of something that is no kit are
    // not to be stored, while the caller's details stay as they are.
    ProductDetails with = typed;
    with.dropAttributesBesides(inv.codigo);
    if (!inv.procompuesto) with.parts = {};
    std::string code = inv.codpro;
    // A service's number is taken once, before the transaction, so repeated work uses the same
    // one. A product's code is drawn inside the transaction instead and may be drawn again.
    if (codesItself(inv) && inv.tipinv) code = qv::show(qv::Number(nextNumber(&ParameML::contadorser)), "n06");
    const MissingCategories missing(inv);
    storeOrKeep(inv, [&] {
        // Has to come before drawCode, which refuses a category whose department does not exist.
        missing.add();
        inv.codpro = codesItself(inv) && !inv.tipinv ? drawCode(inv.codigo) : code;
        // The product's row comes first, as storeSerials adjusts the stock in it.
        qv::insert(inv);
        storeReferences(inv, prices, with.references);
        store(with, inv.codpro);
        if (inv.usaserial) storeSerials(with, inv);
    });
}

void changeGoods(InventML& inv, const InventML& shown, const Prices& prices, const ProductDetails& typed) {
    checkRights(inv, shown);
    // Keeps what this user typed, because the reread below fills inv with what is stored.
    const InventML mine = inv;
    storeOrKeep(inv, [&] {
        // Comes before all writing, so that no serial is sold between the counting and the
        // adjusting in storeSerials.
        if (!typed.serials.empty()) lockProduct(inv);
        // A writable copy of shown, from which the stock fields can be reached by warehouse.
        InventML before = shown;
        for (const auto& [warehouse, list] : typed.serials)  // these show a count, which is no typed difference
            stockIn(inv, warehouse).write(stockIn(before, warehouse).read());
        std::vector<qv::Delta> moved;
        for (const auto stock : stockFields) {
            // Shown 10 and typed 12 gives a difference of 2. The field then returns to 10, so the
            // update carries no typed total, and the 2 is added to whatever is stored: if others
            // have sold 3 meanwhile, 7 becomes 9.
            if (const qv::Number by = inv.*stock - shown.*stock) moved.push_back({inv.*stock, by});
            inv.*stock = shown.*stock;
        }
        qv::update(inv);
        if (!moved.empty()) qv::adjust({{&inv, moved}});
        // Another station may have given it another code meanwhile.
        if (!qv::reread(inv)) throw qv::DbError(qv::Fail::gone, "Otra estación borró este registro.");
        // A price that was typed with its tax was worked out at the rate that the user saw.
        if (taxRates(inv) != taxRates(mine) && !same(mine, shown, priceFields))
            throw qv::DbError(qv::Fail::changed, "Otra estación cambió el impuesto de este producto.");
        // Copied within the work, because moveAttributes changes it and a repetition has to start
        // from what was typed.
        ProductDetails with = typed;
        if (mine.codigo != shown.codigo && !inv.tipinv) moveAttributes(with, inv);
        storeReferences(inv, prices, with.references);
        store(with, inv.codpro);
        storeSerials(with, inv);
    });
    // Told only after the transaction has succeeded. Comparing mine with shown reports this user's
    // changes and not those that the reread brought in from others.
    tellChanges(mine, shown);
}

// Merges three versions: shown is where the user began, typed is what he made of it and now is
// what is stored.
bool mergeGoods(InventML& inv, InventML& shown, bool answerLost) {
    const InventML typed = inv;
    if (!qv::reread(inv)) {
        inv = typed;
        return false;
    }
    const InventML now = inv;
    // A column that he left alone keeps the stored value. Stocks pass through here too, but the
    // next loop sets them again.
    for (int i = 0; i < static_cast<int>(inv.table().columns.size()); ++i)
        if (differs(typed, shown, i)) inv.field(i).write(typed.field(i).read());
    for (const auto stock : stockFields) {
        const bool perhapsAdded = answerLost && now.*stock != shown.*stock;
        // Shown 10, typed 12 and now 7 gives 9, so changeGoods will again find a difference of 2
        // from the new shown. After a lost answer, a stock that now reads 12 stays 12, which
        // leaves no difference to add twice.
        inv.*stock = perhapsAdded ? qv::Number(now.*stock) : now.*stock + typed.*stock - shown.*stock;
    }
    // Comes last, since both loops still need the old values.
    shown = now;
    return true;
}

std::string copyGoods(const InventML& from, const std::string& code, qv::LostAnswer& earlier) {
    InventML copy = from;
    // If the earlier attempt did get through, its copy is read and its code returned, instead of a
    // second copy being made.
    if (earlier.arrived() && earlier.read(copy)) return copy.codpro;
    // The copy is a new row, so it must not keep the identity of the one it came from.
    copy.rid = 0;
    for (const auto stock : stockFields) copy.*stock = 0;
    copy.existenciaant = copy.canpedida = copy.canodc = copy.canreservada = copy.cancom = copy.canven = 0;
    copy.feccom = copy.fecven = {};
    copy.movmes = copy.activo = false;
    try {
        qv::inTransaction([&] {
            copy.codpro = code.empty() ? drawCode(copy.codigo) : code;
            qv::insert(copy);
        });
    } catch (const qv::DbError& error) {
        // Remembers the failure, so that a repeated call with the same object can find out whether
        // the copy was stored after all.
        earlier.note(error);
        throw;
    }
    return copy.codpro;
}

}  // namespace shop::inventory
