#pragma once
#include "runtime/print/designer/edited_format.h"

/** The designer's windows for which rows a report has, in which order, and what it asks first. */
namespace print {

/** Whether the user may choose no datum at all, and whether he did. */
struct Choosing {
    bool none = false, tookNone = false;
};
/** Lets the user search the data that `fits` by caption or value. Answers null when he leaves, or chooses none. */
const Datum* chooseDatum(const Draft& draft, const std::string& title,
                         const std::function<bool(const Datum&)>& fits = {}, Choosing* choosing = nullptr);

/** Edits a condition as rows of field, comparison and value, or as a formula. False: it was left unchanged. */
bool editCondition(const Draft& draft, const std::string& title, std::string& condition);
bool editOrder(const Draft& draft, std::string& order);
/** Lets the user choose a window that opens before the report is printed, and adds its condition. */
void chooseQuestion(Draft& draft);

/** These describe a condition and an order in a few plain words. */
std::string conditionInWords(const Draft& draft, std::string_view condition);
std::string orderInWords(const Draft& draft);
std::string questionInWords(const Draft& draft);

}  // namespace print
