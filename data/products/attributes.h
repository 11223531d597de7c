#pragma once
#include <string>

struct Atributos;
struct AtributosxProducto;

/**
 * Attributes: fields that a shop defines for the products of a category, as "Color" or "Talla". Kinds: N number, A text,
 * F date, T a value of an additional table.
 */

/** The text that products show for a value: what was typed, or the code of a table's value. */
std::string attributeText(const std::string& kind, const std::string& value, const std::string& table = {});

/** What a product of its category gets from this definition, with the default as value. */
void applyDefault(const Atributos& atr, const std::string& product, AtributosxProducto& pca);
