/*
 * Builds the entry for one account and the state behind it. Typed text goes through check() and
 * the search button through search(); both pass an accepted answer to take(), which stores the
 * code, remembers it as checked and calls the hook.
 */
#include "posting/windows/account_entry.h"

#include <memory>
#include <utility>

#include "posting/windows/accounting_product.h"

namespace shop::posting {

namespace {

struct AccountField {
    Account& account;
    const ParameML& par;
    ui::Hook<void(bool)> changed;
    Account checked = account;  // the product is not asked again about this one

    bool hasProduct() const { return !par.rutacontab.empty() && !par.rutadatoscontab.empty(); }

    void take(const AccountingProduct::Account& answer) {
        checked = account = answer.code;
        if (changed) changed(answer.takesThirdParty.value_or(true));
    }

    bool check() {
        if (account == checked) return true;
        // Without both folders, or for an emptied account, this answer stands: the code as typed,
        // third party unknown, which take() reports as allowed.
        std::optional answer = AccountingProduct::Account{account.str(), std::nullopt};
        if (hasProduct() && !account.empty()) answer = accountingProduct().checkAccount(account);
        if (answer) take(*answer);
        return answer.has_value();
    }

    bool search() {
        if (!hasProduct()) return false;
        const auto chosen = accountingProduct().searchAccount();
        if (chosen) take(*chosen);
        return chosen.has_value();
    }
};

}  // namespace

ui::Control& accountEntry(ui::Window& w, ui::Label caption, Account& account, const ParameML& par,
                          ui::Hook<void(bool)> changed) {
    // Both callbacks share this state after the function returns. It holds references, so
    // `account` and `par` must outlive the window.
    const auto field = std::make_shared<AccountField>(AccountField{account, par, std::move(changed)});
    ui::Control& entry = w.entry(caption, account, "s22").touched();
    entry.pick([field] { return field->search(); });
    return entry.accepted([field, &w, &entry] {
        if (!field->check() && !w.back()) w.focus(entry);
    });
}

}  // namespace shop::posting
