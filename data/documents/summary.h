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
    Money gross, discounts, net, total, costs;
    Money profit;  // the net amount less the costs, before credit notes
    Money notes;   // the net amount of the customers' credit notes, which are discounts given later
    Money vat, tax2, tax3;
    /**
     * The parts of the net amount that were paid at the sale and that are owed now. On the day of the sale they are all of
     * it. What is collected, credited or returned later is in neither.
     */
    Money cash, credit;
    std::int32_t invoices = 0, returns = 0;

    Money taxes() const { return vat + tax2 + tax3; }
    /** The profit that credit notes leave. */
    Money earned() const { return profit - notes; }
    /** What was collected, credited or returned after the sale. */
    Money settledApart() const { return net - cash - credit; }
};
/** Adds up the sales (side 1) or purchases (side 0) between two days, both included. */
Summary summaryOf(std::uint8_t side, qv::Date from, qv::Date to);
/** The same for each day that has documents. */
std::map<qv::Date, Summary> dailySummaries(std::uint8_t side, qv::Date from, qv::Date to);

/** The windows that show a day or a month; the arrow keys go to the next one. */
void ResumenDiario(const Context& context);
void ResumenMes(const Context& context);

}  // namespace shop
