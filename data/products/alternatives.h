#pragma once
#include <string>

#include "runtime/windows/window.h"

struct InventML;
struct ProdEquivalencias;
struct ProdReemplazos;

namespace shop {

/**
 * What can stand for a product: its equivalents and its replacements. Both are one list and one form; their words and
 * tables stand in alternatives.cpp.
 */

/**
 * Lists a product's equivalents to choose one. Who maintains the products maintains them here, too. Answers the chosen
 * code, or an empty one.
 */
std::string Equivalencias_Brw(const std::string& product);
std::string Reemplazos_Brw(const std::string& product);

/** The form of one equivalent. Opened from a product's list, it can move the row to another product. */
bool Update_Equivalencias(ui::Request request, ProdEquivalencias& pre);
bool Update_Reemplazos(ui::Request request, ProdReemplazos& prr);
/**
 * The form of one equivalent inside the product form. The row is only changed in memory, and stored with the product.
 */
bool Update_Equivalencias_INV(ui::Request request, ProdEquivalencias& pre, const InventML& product);
bool Update_Reemplazo_INV(ui::Request request, ProdReemplazos& prr, const InventML& product);

}  // namespace shop
