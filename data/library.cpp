/*
 * Registers the lookups and offers the calculators at the start; the end calls only
 * offerCalculators, with false.
 */
#include "data/library.h"

#include "data/lookups/lookups.h"
#include "data/programs/programs.h"

using namespace shop;

void VLMGLOBAL_INIT() {
    registerLookups();
    offerCalculators();
}

void VLMGLOBAL_KILL() { offerCalculators(false); }
