#pragma once
#include <string>

#include "runtime/values/date.h"

namespace shop {

/** Everything about one product or service, to look at: prices, stock, attributes, last purchase and sale. */
void ConsultaInfoProducto(const std::string& product);
/** Its document lines between two days, by kind of movement. */
void InfoConsultaMovProHisFechas(const std::string& product, qv::Date from, qv::Date to);
/** The lines of purchase invoices on which it was bought. */
void Ver_compras(const std::string& product);
/** Its figures by month, and two years side by side. */
void InfoEstadisticaProducto(const std::string& product, int year);
/** The lines of a document that are parts of one of its kits, told by the line's own key. */
void VerComponentes(const std::string& document, const std::string& line, const std::string& kit, bool invoice);

}  // namespace shop
