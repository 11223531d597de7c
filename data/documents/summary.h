#pragma once
#include <cstdint>
#include <map>

#include "data/menu/registry.h"
#include "data/money.h"
#include "runtime/values/date.h"
#include "runtime/values/decimal.h"

namespace shop {

/** What invoices less their returns add up to. */
struct Summary {
    Money gross, discounts, net, tax, total, costs, profit;
    Money cash, credit;  // without their part of the tax
    std::int32_t invoices = 0, returns = 0;
};
/** Adds up the sales (side 1) or purchases (side 0) between two days, both included. */
Summary summaryOf(std::uint8_t side, qv::Date from, qv::Date to);
/** The same for each day that has documents. */
std::map<qv::Date, Summary> dailySummaries(std::uint8_t side, qv::Date from, qv::Date to);

/** The windows that show a day or a month; the arrow keys go to the next one. */
void ResumenDiario(const Context& context);
void ResumenMes(const Context& context);

}  // namespace shop
