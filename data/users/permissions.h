#pragma once
#include "data/company/session.h"

namespace shop {

/**
 * What the signed-in user may do, where a box of his rights does not say it alone. Whoever does such a thing asks here,
 * however he was called.
 */
namespace may {

// Prohibitions: the box takes something away
inline bool changeLines() { return !dct->facput; }
inline bool removeLines() { return !dct->facdel; }
inline bool seeProductDetails() { return !dct->facinfo; }
inline bool seeCustomerBalances() { return !dct->facadd; }
inline bool copyQuotes() { return !dct->facpre; }
inline bool copyOrders() { return !dct->facped; }
inline bool copyHeldInvoices() { return !dct->facesp; }
inline bool copyDeliveryNotes() { return !dct->facne; }
inline bool copyInvoices() { return !dct->facfac; }

// Boxes that hold only with the one above them, which hides them when it is taken away
inline bool changeToAnyPrice() { return dct->cambiarprecio && dct->allpvp; }
inline bool deleteRegisterMovements() { return dct->acccaja && dct->eliminacaja; }
inline bool makeDeposits() { return dct->acccaja && dct->generadep; }
inline bool maintainRegisterMovements() { return dct->acccaja && dct->actmovcaja; }
inline bool moveMoneyWhileSelling() { return dct->acccaja && dct->actmovcajafac; }

/** The common files: customers, products, sellers … */
inline bool maintainFiles() { return dct->accarc && !dct->solofac; }
/** Products and what can stand for them. The menu offers their list to the same users. */
inline bool maintainProducts() { return maintainFiles() && dct->accproductos; }
/** The company's parameters and lists, which the menu has under "Configuración". */
inline bool configure() { return maintainFiles() && dct->accecon; }

/** The rate at which a new customer withholds income tax. That part of his sales is settled without money. */
inline bool setIncomeTaxRate() { return maintainFiles() || dct->actnccxc; }

/** Costs, margins, and what a purchase was paid with. Who may change costs sees them. */
inline bool seeCosts() { return dct->vercostoinfovent || dct->modifcostos; }

}  // namespace may

}  // namespace shop
