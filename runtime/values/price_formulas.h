#pragma once
#include <string>
#include <string_view>

#include "runtime/values/expression.h"

/** What formulas of price lists may call beside the usual functions, and a scrambler for short texts. */
namespace qv {

/** "T01 = COSTO*1.3" assigns to one of V01, REF and T01 to T10; any other line has no target. */
struct Assignment {
    std::string target, expression;
};
Assignment GETTOKENS(std::string_view line);

/** Chooses a value by a condition. "[text]" is taken as it stands; anything else is evaluated. */
std::string SI(std::string_view condition, std::string_view yes, std::string_view no, Names& names);
/** Shows the value of an expression while a formula is tried out. */
std::string MENSAJE(std::string_view expression, Names& names);

/** Scrambles a text of up to 256 bytes; the same key, 1 to 64, restores it. It keeps no secret. */
std::string FCRIPT(std::string_view text, int key = 1);

}  // namespace qv
