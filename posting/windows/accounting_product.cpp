/*
 * Supplies the accounting product that the windows talk to: a built-in one, unless
 * useAccountingProduct has set another. The built-in one answers from the file system and the
 * table of accounts.
 */
#include "posting/windows/accounting_product.h"

#include <filesystem>

#include "data/lookups/lookups.h"
#include "data/tables/cuentas.h"
#include "runtime/host/folders.h"
#include "runtime/host/system.h"
#include "runtime/store/records.h"

namespace shop::posting {

namespace {

class ShippedProduct final : public AccountingProduct {
  public:
    bool acceptsFolder(Folder kind, const std::string& folder) override {
        const std::filesystem::path path = host::find(qv::clip(folder));
        std::error_code error;
        // The programs folder need only exist; the data folder must also be writable, as the
        // voucher file goes there.
        return std::filesystem::is_directory(path, error) && (kind == Folder::programs || host::writable(path));
    }

    std::optional<Account> checkAccount(const std::string& code) override {
        Cuentas cue;
        cue.cuentacon = code;
        // An unknown code is not rejected. It comes back with the third party left open.
        if (!qv::get(cue)) return Account{code, std::nullopt};
        return Account{code, cue.ter};
    }

    std::optional<Account> searchAccount() override {
        Cuentas cue;
        if (!SelectCuentas(ui::Request::Select, cue)) return std::nullopt;
        return Account{cue.cuentacon, cue.ter};
    }

    std::string transfer(const std::string& folder, const std::string& file) override {
        std::error_code error;
        return std::filesystem::is_regular_file(host::find(qv::clip(folder)) / file, error) ? "1" : missingFile;
    }
};

// Not owned: whoever sets it keeps it alive until it is replaced or reset.
AccountingProduct* replacement = nullptr;

}  // namespace

AccountingProduct& accountingProduct() {
    static ShippedProduct shipped;
    return replacement ? *replacement : shipped;
}

void useAccountingProduct(AccountingProduct* product) { replacement = product; }

}  // namespace shop::posting
