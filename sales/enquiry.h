#pragma once
#include "sales/finder.h"

/** Prices and stock of one product after the other, while a customer asks. `returns`: the document is a return. */
void ConsultaPRECIOS_Frm(EntryHabits& habits, bool returns = false);
