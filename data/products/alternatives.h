#pragma once
#include <string>

#include "runtime/windows/window.h"

struct ProdEquivalencias;
struct ProdReemplazos;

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
/** From the product form: the product is fixed. `store`: otherwise the row stays in the record, as of a new product. */
bool Update_Equivalencias_INV(ui::Request request, ProdEquivalencias& pre, bool store = true);
bool Update_Reemplazo_INV(ui::Request request, ProdReemplazos& prr, bool store = true);
