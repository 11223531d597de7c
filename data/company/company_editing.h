#pragma once
#include <initializer_list>

#include "data/company/company.h"

namespace shop {

/**
 * Stores what a window changed in the company record, and loads the session's copies again:
 *
 *     ParameML par = company();
 *     w.entry("Moneda:", par.moneda);
 *     w.save("&Aceptar", [&] { return saveCompany(par); });
 *
 * Only the columns that were edited are written, so the counters that other tills raise meanwhile stay as they are.
 * `other` is a second row that was read and edited in the same way; both go in one transaction.
 *
 * False: nothing was stored, and the user has been told why. A field that another station changed too holds that
 * station's value afterwards; all other edits are still in the records.
 */
[[nodiscard]] bool saveCompany(ParameML& par, qv::Record* other = nullptr);

/** Stores these fields of a record that is being edited at once; its other edits go on waiting. Throws when that fails. */
void saveCompanyFields(ParameML& par, std::initializer_list<qv::Variable> fields);

/** Gives a company without logo the file LogoEmpre.gif, which each station seeks in its folder of formats. */
void proposeLogo(ParameML& par);

/** Whether a field differs from its row as it was read. */
bool isEdited(qv::Record& row, qv::Variable field);

}  // namespace shop
