#pragma once
#include "data/company/session.h"

namespace shop {

/** The rights of the selling windows. The user's record stores them inverted, as prohibitions. */
namespace may {

inline bool changeLines() { return !dct->facput; }
inline bool removeLines() { return !dct->facdel; }
inline bool seeProductDetails() { return !dct->facinfo; }
inline bool seeCustomerBalances() { return !dct->facadd; }
inline bool copyQuotes() { return !dct->facpre; }
inline bool copyOrders() { return !dct->facped; }
inline bool copyHeldInvoices() { return !dct->facesp; }
inline bool copyDeliveryNotes() { return !dct->facne; }
inline bool copyInvoices() { return !dct->facfac; }

}  // namespace may

}  // namespace shop
