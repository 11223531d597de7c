#pragma once
#include <string>

#include "runtime/windows/window.h"

struct InventML;

namespace shop {

/**
 * Finding a product or service. A line form asks with findProduct(), which chooses the list that fits:
 *
 *     if (std::string code = findProduct(FindBy::code, typed); !code.empty()) …    // F2, or a code that is unknown
 *
 * The answer is one code: of the row that was chosen, or of its replacement or equivalent. Empty: none was.
 */
enum class FindBy { code, reference, name };
/**
 * A name between asterisks ("*tornillo*") is searched inside the names. `stock`: for transfers, kits and replacements,
 * where the right to buy with fast lists counts too.
 */
std::string findProduct(FindBy by, const std::string& typed = {}, bool stock = false);

/** The product pickers. The table of their differences is in picker.cpp. */
enum class ProductPicker {
    code,
    name,
    reference,
    alias,
    fastCode,
    fastName,
    fastReference,
    fastAlias,
    insideName,
    fastInsideName,
    replacement,
    fastReplacement,
    component,
    fastComponent,
    stockName,
    stockCode,
    stockReference,
    gymStock,
};
std::string pickProduct(ProductPicker picker, const std::string& typed = {});

/**
 * The same by the system's own names, for code fields: lookup(inv, SeleccInventarioEstandar). They begin at what the
 * record holds and leave the chosen product in it, whole.
 */
bool SeleccInventarioEstandar(ui::Request request, InventML& inv);
bool SeleccInventarioEstandarNOMBRE(ui::Request request, InventML& inv);
bool SeleccInventarioEstandarREFERENCIA(ui::Request request, InventML& inv);
bool SeleccInventarioAliasEstandar(ui::Request request, InventML& inv);
bool SeleccInventarioEstandar_RAPIDA(ui::Request request, InventML& inv);
bool SeleccInventarioEstandarNOMBRE_RAPIDA(ui::Request request, InventML& inv);
bool SeleccInventarioEstandarREFERENCIA_RAPIDA(ui::Request request, InventML& inv);
bool SeleccInventarioAliasEstandar_RAPIDA(ui::Request request, InventML& inv);
bool SeleccInventarioEstandarNOMBRE_ASTERISCO(ui::Request request, InventML& inv);
bool SeleccInventarioEstandarNOMBRE_ASTERISCO_RAPIDA(ui::Request request, InventML& inv);
bool SeleccInventario_REM_EQU(ui::Request request, InventML& inv);
bool SeleccInventario_REM_EQU_RAPIDA(ui::Request request, InventML& inv);
bool SeleccInventarioAliasEstandarINV(ui::Request request, InventML& inv);
bool SeleccInventarioAliasEstandarINV_RAPIDA(ui::Request request, InventML& inv);
bool SeleccInventarioCARDES_NOMBRE_RAPIDA(ui::Request request, InventML& inv);
bool SeleccInventarioCARDESEstandar_RAPIDA(ui::Request request, InventML& inv);
bool SeleccInventarioCARDESEstandar_REFERENCIA_RAPIDA(ui::Request request, InventML& inv);
bool SeleccInventarioCARDES_GYM_Brw(ui::Request request, InventML& inv);

}  // namespace shop
