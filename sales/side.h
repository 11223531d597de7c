#pragma once
#include "data/tables/inventml.h"
#include "sales/core/draft.h"

/** What a line form asks beside product, quantity and price. All work on the line they are given. */

/** Its serial numbers, typed, picked from stock or as a run. False: they are not as many as the quantity. */
bool VendeSeriales(const Draft& draft, Line& line);
/** One of the product's list prices. */
void Precios(DetMovML& det, const InventML& inv);
/** Ten lines of text; new ones begin with the description. */
void DescripcionAmpliada(Line& line);
/** Stock in all warehouses; whoever may can sell the line from another one. */
void Existencia(DetMovML& det, const InventML& inv);
/** Who served a service, or sold the line where sellers are chosen per line, with the commission. */
void askWhoServed(const Draft& draft, Line& line, const InventML& inv);
/** The parts of a kit: what they lack is completed here. False: something is still missing. */
bool Componentes_Brw(const Draft& draft, Line& kit);
