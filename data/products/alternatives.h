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

/** Shows those of a product, to keep them and to choose one: its code, or empty. */
std::string Equivalencias_Brw(const std::string& product);
std::string Reemplazos_Brw(const std::string& product);

/** One of them. In the list of a product the form can move it to another one. */
bool Update_Equivalencias(ui::Request request, ProdEquivalencias& pre);
bool Update_Reemplazos(ui::Request request, ProdReemplazos& prr);
/** From the form of a product, which is fixed then. The row stays in the record: it is stored with the product. */
bool Update_Equivalencias_INV(ui::Request request, ProdEquivalencias& pre, const InventML& product);
bool Update_Reemplazo_INV(ui::Request request, ProdReemplazos& prr, const InventML& product);

}  // namespace shop
