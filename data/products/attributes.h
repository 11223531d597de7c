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
/** What a product of its category gets from this definition, with the default as value. */
void applyDefault(const Atributos& atr, const std::string& product, AtributosxProducto& pca);

/** Stores a definition and the values of all products of its category as one: throws qv::DbError. */
void addAttribute(Atributos& atr);
/** Another kind or table resets the values; another default replaces those that were never changed. */
void changeAttribute(Atributos& atr);

/** The definitions of a category. */
void Atributos_Brw();
bool UpdateAtributos(ui::Request request, Atributos& atr);
/** The value of one product. `store`: otherwise it stays in the record, as while a new product is written. */
bool UpdateAtributosxProducto(ui::Request request, AtributosxProducto& pca, bool store = true);

/** Searches by attributes: the code of the product that was chosen, or empty. `_inv`: products only, no services. */
std::string AdvSearch();  // a pattern for each attribute
std::string AdvSearch_inv();
std::string AsiSearch();  // one pattern for one attribute
std::string AsiSearch_inv();
std::string AllAtrSearch();  // for all of them, products only

}  // namespace shop
