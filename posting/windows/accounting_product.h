#pragma once
#include <cstdint>
#include <optional>
#include <string>

namespace shop::posting {

/** The accounting program that takes the vouchers. It is a product of its own, outside this system. */
class AccountingProduct {
  public:
    virtual ~AccountingProduct() = default;

    enum class Folder : std::uint8_t { programs, data };
    virtual bool acceptsFolder(Folder kind, const std::string& folder) = 0;

    struct Account {
        std::string code;
        std::optional<bool> takesThirdParty;  // empty when the product does not know
    };
    /** Returns the account as the product names it, or nothing if the product rejects it. */
    virtual std::optional<Account> checkAccount(const std::string& code) = 0;
    /** Lets the user choose an account. Returns nothing if he chose none. */
    virtual std::optional<Account> searchAccount() = 0;

    /** Asks it to take in a voucher file. Any answer but these two means success. */
    virtual std::string transfer(const std::string& folder, const std::string& file) = 0;
    static constexpr auto wrongData = "0", missingFile = "?2?";
};

/** The one that ships accepts any folder that exists and any account, and searches in the shop's own accounts. */
AccountingProduct& accountingProduct();
/** Puts another one in its place; null brings back the one that ships. */
void useAccountingProduct(AccountingProduct* product);

}  // namespace shop::posting
