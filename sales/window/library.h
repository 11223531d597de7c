#pragma once

/** The main program calls these once, to start and end the library. Starting registers its procedures for the menu. */
void VLMVENTAS_INIT();
void VLMVENTAS_KILL();
