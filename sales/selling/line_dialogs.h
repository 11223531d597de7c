#pragma once
#include "data/products/product_finder.h"
#include "data/tables/inventml.h"
#include "runtime/windows/window.h"
#include "sales/core/draft.h"

struct Servidores;
struct Vendedores;

namespace shop::sales {

/** What a line form asks beside product, quantity and price. All work on the line they are given. */

/** Its serial numbers, typed, picked from stock or as a run. False: they are not as many as the quantity. */
bool VendeSeriales(const Draft& draft, Line& line, const EntryHabits& habits);
/** One of the product's list prices. The highlighted one holds, however the window is left. */
void Precios(DetMovML& det, const InventML& inv);
/** Ten lines of text; new ones begin with the description. */
void DescripcionAmpliada(Line& line);
/** The same of a line that is in the document. False: nothing changed. */
bool VerAmpliada(Line& line);
/** The same, only to read. */
void showDescription(const Line& line);
/** Stock in all warehouses; whoever may can sell the line from another one. */
void Existencia(DetMovML& det, const InventML& inv);
/** The parts of a kit: what they lack is completed here. False: something is still missing. */
bool Componentes_Brw(Draft& draft, Line& kit);

/** Who served a service, with his commission. */
void askServer(Line& line, const InventML& inv);
/** Who served a service, or sold the line where sellers are chosen per line, with the commission. */
void askWhoServed(const Draft& draft, Line& line, const InventML& inv, bool newLine);
bool SeleccionarServidor(ui::Request request, Servidores& svd);
bool SeleccVendedoresDet(ui::Request request, Vendedores& ven);

/** In a list of lines: the icon of a kit, and of what still lacks serials or a price. */
void markLine(const DetMovML& det, ui::Style& style);

}  // namespace shop::sales
