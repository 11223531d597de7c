#pragma once

/** Puts the procedures of reports and print formats into the menu; from then on reports ask and show in windows. */
void VLMREPORTES_INIT();
void VLMREPORTES_KILL();
