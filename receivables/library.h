#pragma once

/** Start and end of the library: its procedures come into the menu. Called once each by the main program. */
void VLMCXC_INIT();
void VLMCXC_KILL();
