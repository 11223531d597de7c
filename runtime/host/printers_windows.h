#pragma once
#include <windows.h>

#include "runtime/host/printers.h"

namespace host {

/**
 * Opens the printer's drawing surface with the job's paper, or answers null for an unknown printer. DeleteDC frees it.
 */
HDC printerSurface(const PrintJob& job, bool landscape);

/** The refusal of a job, with the system's words for the call that has just failed. */
std::string lastRefusal(const PrintJob& job);

}  // namespace host
