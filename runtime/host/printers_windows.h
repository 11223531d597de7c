#pragma once
#include <windows.h>

#include "runtime/host/printers.h"

namespace host {

/** What pages are drawn on, with the job's paper; null: there is no such printer. DeleteDC gives it back. */
HDC printerSurface(const PrintJob& job, bool landscape);

/** The refusal of a job, with the system's words for the call that has just failed. */
std::string lastRefusal(const PrintJob& job);

}  // namespace host
