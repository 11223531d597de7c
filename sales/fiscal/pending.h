#pragma once
#include <string>
#include <vector>

#include "data/money.h"
#include "data/tables/poremitir.h"
#include "sales/core/sale_settings.h"

namespace shop::sales {

/**
 * What this station still has to issue. A document is marked before it is saved and unmarked once it is issued, so that
 * neither a fault nor a pulled plug lets a sale slip through. All of these throw DbError.
 */
namespace pending {

/** Marks a document as still to be issued. `points` is the VAT percentage that an electronic payment saved. */
void mark(const std::string& control, std::uint8_t points);
void unmark(const std::string& control);
PorEmitir markOf(const std::string& control);  // one is made when there is none
std::vector<PorEmitir> marks();

struct Document {
    std::string control;
    qv::Text<30> number;
    qv::Date date;
    qv::Text<100> customer;
    Money total;
    qv::Text<200> reason;
};
/** Lists the marked documents of a kind, oldest first. Marks of discarded or held documents are removed. */
std::vector<Document> documents(SaleKind kind);

}  // namespace pending

}  // namespace shop::sales
