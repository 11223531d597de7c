#pragma once
#include <string>

#include "data/tables/parameml.h"
#include "runtime/complaint.h"

/** What the company window does to the record before it is shown and before it is stored. */
namespace shop::mainprog {

/** Fills empty captions and impossible lengths, and empties what belongs to a feature that is switched off. */
void fillCompanyDefaults(ParameML& par);

qv::Verdict checkClosingDate(qv::Date closing);

/** The first reason for which the record cannot be stored. */
qv::Complaint checkCompany(ParameML& par);

/** Whether the user has edited a counter of documents. He has to confirm such a change. */
bool mainCountersEdited(ParameML& par);

/** Empties the values of what is switched off, and moves the closing date to the end of its month. */
void normaliseCompany(ParameML& par);

/** "01" for 1: numbered fields and their captions have two digits. */
std::string twoDigits(int number);

constexpr int observationLines = 10;

}  // namespace shop::mainprog
