#pragma once
#include <string>

#include "runtime/values/date.h"

/**
 * The open month: the one after the company's last monthly closing. Documents may only have dates in it. Moving the
 * closing date in the company window is all that opens another one.
 */
namespace shop {

struct Period {
    qv::Date from, to;  // both are empty while the company has no closing date; every date is in such a period

    bool contains(qv::Date date) const;
    std::string text() const;  // "del 01/03/2026 al 31/03/2026"
};
Period periodAfter(qv::Date closing);
qv::Date endOfMonth(qv::Date date);

/** Reads the closing date anew, which another station may have moved, and brings the session's copies up to date. */
Period openPeriod();
/** Whether a document may have this date. It reads the closing date anew. */
bool isInOpenPeriod(qv::Date date);

/**
 * The last line of a message about the period, with the "|" before it: how to get a processing date that lies in the
 * period. It is empty when the processing date does. It goes by the period as it was last read.
 */
std::string periodAdvice();

/** For a window that enters documents, when it opens: tells the period and that advice if no document could be saved. */
void warnIfOutsidePeriod();

}  // namespace shop
