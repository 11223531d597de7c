#pragma once
#include "runtime/windows/browse.h"

/**
 * The photo of a person in a form: shown, taken with the camera's program, or chosen among the files. A new one is named
 * by `kind` (C customer, V seller, S service provider) and the code; without a code `missing` is said.
 */
void photo(ui::Form& w, qv::Variable file, char kind, ui::Control& code, ui::Label missing);
