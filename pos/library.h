#pragma once

/** Start and end of the library: its procedures come into the menu. Called once each by the main program. */
void VLMVENTASPOS_INIT();
void VLMVENTASPOS_KILL();
