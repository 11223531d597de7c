#pragma once
#include <algorithm>
#include <map>
#include <string>
#include <vector>

#include "data/products/prices.h"
#include "data/tables/atributosxproducto.h"
#include "data/tables/inventim.h"
#include "data/tables/prodequivalencias.h"
#include "data/tables/prodreemplazos.h"
#include "data/tables/propro.h"
#include "runtime/store/lost_answer.h"

namespace shop::inventory {

bool sameRow(const qv::Record& a, const qv::Record& b);  // in every field
/** The components of a kit with their quantities, in whatever order they were added. */
std::string listOf(const std::vector<ProPro>& parts);

/** Rows that belong to a product. They stay with its form until it is saved. */
template <class Row>
struct Attached {
    std::vector<Row> rows;
    std::vector<Row> given;  // as the user got them: only what he changed is written, and others keep their changes

    bool untouched() const { return std::ranges::equal(rows, given, sameRow); }
};

/** The serials of a product in one warehouse, which stay with its form until it is saved. */
struct WarehouseSerials {
    std::vector<std::string> now, given;  // only the difference is written

    bool untouched() const { return now == given; }
};

/** How a medicine is taken. It is written only when the user changed it. */
struct Dosage {
    qv::Text<255> text;
    std::string given;

    void load(const std::string& product);
    bool untouched() const { return text == given; }
};

/** The department and the group of products whose form shows no categories. They are added with the first one. */
inline constexpr char soleCategory[] = "UNICO";

/** All that is stored with a product or service, in one transaction. */
struct ProductDetails {
    Attached<ProPro> parts;  // of a kit
    Attached<AtributosxProducto> attributes;
    Attached<ProdReemplazos> replacements;
    Attached<ProdEquivalencias> equivalents;
    std::map<std::string, WarehouseSerials> serials;  // of the warehouses whose list was opened
    InventIm references;                              // the prices in a foreign currency, as they were read
    Dosage dosage;                                    // read only by a form that shows it

    void load(const std::string& product);
    bool untouched() const;
    /** The list of a warehouse. That of a stored product is read when it is first asked for. */
    std::vector<std::string>& serialsIn(const InventML& inv, const std::string& warehouse, bool stored);
    /** Adds the category's attributes, with their defaults, where the product has no value for them yet. */
    void addAttributes(const std::string& product, const std::string& category);
    /** Drops the values of attributes that belong to other categories. */
    void dropAttributesBesides(const std::string& category);
};

/** Whether a new product or service is numbered automatically: products by their category, services by the company. */
bool codesItself(const InventML& inv);
/** Previews the automatic code. Another station may take it first. */
std::string comingCode(const InventML& inv);

/**
 * Stores a new product or service, which has its final code afterwards, or the changes to one: `shown` is what it was
 * when the user began. Stock that others moved meanwhile is kept, and only the difference he typed is added. What he may
 * not change is refused. Throws qv::DbError, and nothing is stored then.
 */
void addGoods(InventML& inv, const Prices& prices, const ProductDetails& with);
void changeGoods(InventML& inv, const InventML& shown, const Prices& prices, const ProductDetails& with);

/**
 * Another station stored the product while it was edited: its values come in, except where this user typed others, and
 * what he typed over a stock stays a difference. After a lost answer that difference may be in the stock already, so a
 * stock that has moved stays as it is. False: the product is gone.
 */
bool mergeGoods(InventML& inv, InventML& shown, bool answerLost = false);

/**
 * Stores an inactive copy without stock, movements, components or attributes, and answers its code. An empty code is
 * numbered.
 */
std::string copyGoods(const InventML& from, const std::string& code, qv::LostAnswer& earlier);

}  // namespace shop::inventory
