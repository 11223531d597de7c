#pragma once

/** Start and end of the library: its procedures come into the menu. Called once each by the main program. */
void VLMVENTAS_INIT();
void VLMVENTAS_KILL();
