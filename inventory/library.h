#pragma once

/** The main program calls these once, to start and end the library. Starting registers its procedures for the menu. */
void VLMINVENTARIO_INIT();
void VLMINVENTARIO_KILL();
