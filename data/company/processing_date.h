#pragma once
#include "runtime/values/date.h"

/**
 * The processing date, `dct->fechaproceso`, is the date of new documents. It is today's until a user chooses another one.
 * A program that stays on overnight goes on with yesterday's date until a window offers the new day.
 */
namespace shop {

/** For the start of a program and each sign-in. */
void takeTodaysDate(qv::Date today = qv::Date::today());
/** The user has chosen this date himself. It stays until he chooses another one or somebody signs in. */
void chooseProcessingDate(qv::Date date);
/** Whether it is the processing date, or today's where that only waits to be offered as the new one. */
bool isProcessingDate(qv::Date date);
/**
 * For windows that enter documents, before each document. When the day has turned, it asks once whether to take today's
 * date; a user who may not change dates is told that he gets it. True: the processing date is another one now.
 */
bool offerNewDay();

}  // namespace shop
