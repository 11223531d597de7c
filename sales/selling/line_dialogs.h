#pragma once
#include "data/products/product_finder.h"
#include "data/tables/inventml.h"
#include "runtime/windows/window.h"
#include "sales/core/draft.h"

struct Servidores;
struct Vendedores;

namespace shop::sales {

/** The dialogs of a line form besides product, quantity and price. All work on the line they are given. */

/** Lets the user type, pick or generate a line's serial numbers. False: they are not as many as the quantity. */
bool VendeSeriales(const Draft& draft, Line& line, const EntryHabits& habits);
/**
 * Lets the user choose one of the product's list prices. Who moves to another one takes it, however the window is left. False:
 * he only looked.
 */
bool Precios(DetMovML& det, const InventML& inv);
/** Edits a line's extended description of ten lines. A new one begins with the line's description. */
void DescripcionAmpliada(Line& line);
/** Edits the extended description of a line that is in the document. False: nothing changed. */
bool VerAmpliada(Line& line);
/** The same, only to read. */
void showDescription(const Line& line);
/** Shows the stock in all warehouses. A user with the right can move the line to another one. */
void Existencia(DetMovML& det, const InventML& inv);
/** Lists a kit's components, so that their serials and prices can be completed. False: something is still missing. */
bool Componentes_Brw(Draft& draft, Line& kit);

/** Asks who performed a service, and works out his commission. */
void askServer(Line& line, const InventML& inv);
/** Asks who performed a service, or who sold the line if sellers are chosen per line, and works out the commission. */
void askWhoServed(const Draft& draft, Line& line, const InventML& inv, bool newLine);
bool SeleccionarServidor(ui::Request request, Servidores& svd);
bool SeleccVendedoresDet(ui::Request request, Vendedores& ven);

/** Gives a list's row the icon of a kit, or of a line that still lacks serials or a price. */
void markLine(const DetMovML& det, ui::Style& style);

}  // namespace shop::sales
