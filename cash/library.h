#pragma once

/** The main program calls these once, to start and end the library. Starting registers its procedures for the menu. */
void VLMCAJA_INIT();
void VLMCAJA_KILL();
