#pragma once

/** Whose installation this is and which version runs; goes away by itself. */
void Splashit();
