#pragma once
#include <memory>
#include <optional>

#include "receivables/windows/shared_fields.h"

namespace shop::receivables {

/** One page of the account window. Its constructor adds its controls and commands. */
class AccountPage {
  public:
    virtual ~AccountPage() = default;
    /** The page was opened: it starts afresh and takes the focus. */
    virtual void enter() = 0;
    /** Empties the page, since the window has no customer any more. */
    virtual void clear() {}
    /** Works out the values that depend on others, before the screen is refreshed. */
    virtual void compute() {}
};

/** The customer's header and the pages below it. Pages for which the user has no right do not exist. */
class AccountWindow {
  public:
    explicit AccountWindow(ui::Request request);
    void run() { w.run(); }

    ui::Window w{"Cuentas por cobrar", "CuentasPorCobrar"};
    const bool viewOnly;  // nothing that writes is offered
    ProCliML customer;
    bool hasCustomer() const { return customer.rid != 0; }

    /** A command of the page that is being described. It shows while that page is open and `also` holds. */
    ui::Control& command(const std::string& caption, const std::function<void()>& pressed,
                         const std::function<bool()>& also = {});
    /** Makes a command the filled button while the page that is being described is open. */
    ui::Control& asMain(ui::Control& command) { return *(pages_.back().main = &command); }
    void showMovements() { open(0); }
    /** Back to the customer's code, which empties the window. */
    void askCustomer();
    /** Reads the customer's row again. False: it is gone, the user was told so, and is asked for another customer. */
    [[nodiscard]] bool rereadCustomer();
    /** The number that a counter would give next. Nothing: the counter is full, the user was told so, the window closes. */
    std::optional<int> comingNumberOrClose(std::int32_t ParameML::* counter);

  private:
    struct Page {
        std::unique_ptr<AccountPage> content;
        bool needsCredit = false;
        ui::Control* main = nullptr;
    };
    void addHeader();
    void addPages();
    void open(std::size_t page);
    void forgetCustomer();
    void codeTyped();
    void pickCustomer();
    void addCustomer();
    void load(const ProCliML& pro);

    qv::Text<25> code_;
    std::vector<Page> pages_;
    std::size_t open_ = 0;
    ui::Control *codeField_ = nullptr, *tabs_ = nullptr;
};

std::unique_ptr<AccountPage> movementsPage(AccountWindow& account);
std::unique_ptr<AccountPage> invoicePage(AccountWindow& account);
std::unique_ptr<AccountPage> debitNotePage(AccountWindow& account);
std::unique_ptr<AccountPage> paymentPage(AccountWindow& account);
std::unique_ptr<AccountPage> creditNotePage(AccountWindow& account);
std::unique_ptr<AccountPage> billsPage(AccountWindow& account);

}  // namespace shop::receivables
