#include "data/company/period.h"

#include "data/company/session.h"

namespace shop {

bool isInOpenPeriod(qv::Date date) {
    const qv::Date from = glo->fecprodes, to = glo->fecprohas;
    return date && (!from || !to || (date >= from && date <= to));
}

}  // namespace shop
