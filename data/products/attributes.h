#pragma once
#include <cstdint>
#include <string>

#include "runtime/windows/window.h"

struct Atributos;
struct AtributosxProducto;

namespace shop {

/**
 * Attributes: fields that a shop defines for the products of a category, as "Color" or "Talla". Kinds: N number, A text,
 * F date, T a value of an additional table.
 */

/** The text that products show for a value: what was typed, or the code of a table's value. */
std::string attributeText(const std::string& kind, const std::string& value, const std::string& table = {});
/** Fills a product's attribute row from its definition, with the default as its value. */
void applyDefault(const Atributos& atr, const std::string& product, AtributosxProducto& pca);

/** Stores an attribute's definition and a value for each product of its category, in one transaction. */
void addAttribute(Atributos& atr);
/**
 * Stores a changed definition. Another kind or table resets all values; another default replaces the untouched ones.
 */
void changeAttribute(Atributos& atr);

/** Lists the attributes that a category defines. */
void Atributos_Brw();
bool UpdateAtributos(ui::Request request, Atributos& atr);
/** The form of one product's attribute value. Without `store` it only changes the record, as for a new product. */
bool UpdateAtributosxProducto(ui::Request request, AtributosxProducto& pca, bool store = true);

/**
 * These search by attributes and answer the chosen product's code, or an empty one. Those with `_inv` omit services.
 */
std::string AdvSearch();  // a pattern for each attribute
std::string AdvSearch_inv();
std::string AsiSearch();  // one pattern for one attribute
std::string AsiSearch_inv();
std::string AllAtrSearch();  // for all of them, products only

}  // namespace shop
