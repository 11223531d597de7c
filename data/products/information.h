#pragma once
#include <string>

#include "runtime/values/date.h"

namespace shop {

/** Everything about one product or service, to look at: prices, stock, attributes, last purchase and sale. */
void ConsultaInfoProducto(const std::string& product);
/** Shows the product's document lines between two days, by kind of movement. */
void InfoConsultaMovProHisFechas(const std::string& product, qv::Date from, qv::Date to);
/** Shows the purchase lines on which the product was bought. */
void Ver_compras(const std::string& product);
/** Shows the product's figures by month, and two years side by side. */
void InfoEstadisticaProducto(const std::string& product, int year);
/** Shows the components of a kit on a document. `line` is the stamp of the kit's line. */
void VerComponentes(const std::string& document, const std::string& line, const std::string& kit, bool invoice);

}  // namespace shop
