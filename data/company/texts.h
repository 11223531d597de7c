#pragma once
#include <exception>
#include <string>

#include "runtime/values/date.h"

namespace shop {

/** The texts that the program shares: errors by their number, months, days, standard buttons. */
namespace texts {

const char* error(int number);  // "El registro no se encuentra"
/** Why an operation failed, for users: "Agregando zona" gives "Agregando zona. Error: Acceso denegado". It is logged too. */
std::string failure(const std::string& operation, const std::exception& why);
std::string reason(const std::exception& why);  // its second half alone, for ui::showError

const char* month(int month);       // "Enero", from 1
const char* shortMonth(int month);  // "Ene"
const char* upperMonth(int month);  // "ENERO"
const char* weekday(int day);       // 0 is Sunday, as in the status bars
std::string day(qv::Date date);     // "05 Ene 2025"

enum class Button { ok, yes, no, abort, retry, ignore, cancel, help };
const char* button(Button button);

}  // namespace texts

}  // namespace shop
