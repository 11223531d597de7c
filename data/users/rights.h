#pragma once
#include <functional>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "data/tables/secusuml.h"
#include "runtime/values/expression.h"

namespace shop {

/**
 * What a user may do. Each right is a field of SecUsuML; rights.txt says where the user form shows it, when it shows, and
 * what clears it. Windows ask the copies in the session: `if (dct->modifprecios) …`.
 */
struct Right {
    int column = -1;  // of SecUsuML
    std::string caption, tip, picture;
    std::string picker;                                        // of a code field: cliente, vendedor, nivel1 …
    std::vector<std::pair<std::string, std::string>> choices;  // value and text
    std::string opens;                                         // shown only while this procedure is registered
    std::string when;                                          // shown while this holds
};
struct RightsCard {
    std::string title;
    bool beside = false;  // begins a new column
    std::vector<Right> rights;
};
struct RightsPage {
    std::string tab, opens, when;
    std::vector<RightsCard> cards;
};
const std::vector<RightsPage>& rightsPages();

/** Evaluates the conditions of rights.txt for the user in a record, which must outlive it. */
class RightsRules {
  public:
    explicit RightsRules(SecUsuML& sec);
    /** Makes a function that tells whether the condition holds at that moment. */
    std::function<bool()> when(const std::string& condition);
    /** Clears what the other rights no longer allow; `changed`: the column just ticked, -1 = as when the form opens. */
    void settle(int changed = -1);

  private:
    SecUsuML& sec_;
    qv::Names names_;
};

/**
 * Makes this the signed-in user: what he may do is in the session from then on. At a sign-in, and when his own rights
 * were changed.
 */
void CargarPermisosUsuario(const SecUsuML& sec);

}  // namespace shop
