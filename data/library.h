#pragma once

/**
 * A library of the suite with procedures for the menu has a file library.cpp with its start and end, which the main
 * program calls: VLMVENTAS_INIT() and VLMVENTAS_KILL() of VLMVENTAS. A start registers the procedures that menu and keys
 * can run (data/menu/registry.h), and does nothing more.
 */
void VLMGLOBAL_INIT();
void VLMGLOBAL_KILL();
