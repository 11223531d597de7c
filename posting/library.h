#pragma once

/** Start and end of the library: its procedures come into the menu. Called once each by the main program. */
void VLMCONTABILIZAR_INIT();
void VLMCONTABILIZAR_KILL();
