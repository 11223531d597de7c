#pragma once
#include <string>

struct Observaciones;

namespace shop {

/**
 * Ten lines about a document. They are asked for before it is saved, and stored with it:
 *
 *     if (glo->observacion && !askObservations(draft.obs)) return;  // back to the totals
 *     qv::inTransaction([&] { … storeObservations(cpd.control.str(), draft.obs); });
 *
 * `named`: with the company's own captions. False, and `obs` stays: the user left.
 */
bool askObservations(Observaciones& obs, bool named = true);
/** Stores a document's observations. When all lines are empty, the stored ones are kept. */
void storeObservations(const std::string& control, const Observaciones& obs);

}  // namespace shop
