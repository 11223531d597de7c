#pragma once
#include <functional>

#include "sales/fiscal/addon_calls.h"
#include "sales/fiscal/windows.h"

namespace shop::sales {

/**
 * Does the work with a caller that asks the add-ons on a worker, behind a notice that stays alive. What the work throws is
 * its refusal. Its notes are told once the notice is gone.
 */
Issued waitFor(const std::function<Issued(Caller&)>& work, std::string_view detail = "");

/** Issues a stored document by the station's way, and keeps its mark up to date. A refusal is the caller's to tell. */
Issued issue(const std::string& control, Issuing way, const SaleSwitches& window = {});

}  // namespace shop::sales
