#pragma once
#include "posting/rules/voucher_rules.h"
#include "runtime/windows/window.h"

namespace shop::posting {

/**
 * An entry for an account, with its search button and F2. While `par` has both accounting folders, the accounting product
 * checks what is typed, and a rejected account keeps the focus. `changed` is called after each new account that is
 * accepted. Its argument tells whether the account may have a third party: it may, unless the product says otherwise.
 */
ui::Control& accountEntry(ui::Window& w, ui::Label caption, Account& account, const ParameML& par,
                          ui::Hook<void(bool allowsThirdParty)> changed = {});

}  // namespace shop::posting
