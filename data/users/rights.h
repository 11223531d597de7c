#pragma once
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "data/tables/secusuml.h"
#include "runtime/values/expression.h"

/**
 * What a user may do. Each right is a field of SecUsuML; rights.txt says under which heading the user form shows it, when
 * it shows, and what clears it. Windows ask the copies in the session: `if (dct->modifprecios) …`.
 */
struct Right {
    enum Kind { box, entry, options } kind = box;
    int column = -1;  // of SecUsuML
    std::string caption, tip;
    std::string picture;
    std::string picker;  // of a code field: cliente, vendedor, deposito, nivel1 …
    std::vector<std::pair<std::string, std::string>> choices;  // value and text
    std::string when;                                          // shown while this holds
    bool group = false;                                        // begins a card, with `caption` as its title; no field
};
struct RightsPage {
    std::string tab, when;
    std::vector<Right> rights;
};
const std::vector<RightsPage>& rightsPages();

/** Clears what the other rights no longer allow. `changed`: the box just ticked; -1 = as when the form opens. */
void settleRights(SecUsuML& sec, int changed = -1);

/**
 * Makes this the signed-in user: what he may do is in the session from then on. At a sign-in, and when his own rights
 * change.
 */
void CargarPermisosUsuario(const SecUsuML& sec);
