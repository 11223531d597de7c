#pragma once
#include "runtime/print/designer/edited_format.h"

/** The designer's windows for which rows a report has, in which order, and what it asks first. */
namespace print {

/** One of the data that `fits`, found by caption or by value; null: the user left. */
const Datum* chooseDatum(const Draft& draft, const std::string& title,
                         const std::function<bool(const Datum&)>& fits = {});

/** As rows of field, comparison and value; the formula is one click away. False: left as it was. */
bool editCondition(const Draft& draft, const std::string& title, std::string& condition);
bool editOrder(const Draft& draft, std::string& order);
/** A window of the report that opens before it is printed, with the condition that goes with it. */
void chooseQuestion(Draft& draft);

/** The same in a few words. */
std::string conditionInWords(const Draft& draft, std::string_view condition);
std::string orderInWords(const Draft& draft);
std::string questionInWords(const Draft& draft);

}  // namespace print
