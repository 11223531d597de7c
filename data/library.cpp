#include "data/library.h"

#include "data/lookups/lookups.h"

void VLMGLOBAL_INIT() { registerLookups(); }
void VLMGLOBAL_KILL() {}
