#pragma once
#include <cstdint>
#include <functional>

#include "data/money.h"
#include "data/tables/vendedores.h"
#include "runtime/windows/window.h"
#include "sales/core/draft.h"

namespace shop::sales {

/** What differs between the places where bills of exchange are planned. */
struct BillsUse {
    const char* countCaption;
    const char* issuedCaption;
    const char* adjusted;     // is said when the bills were changed to another sum
    bool typedAmount;         // the amount is typed and the collector follows it; otherwise charges are added to it
    bool issuedInPeriod;      // the date of issue must lie in the open month
    bool firstDueAfterIssue;  // a first due date before the issue is refused
    struct Form {
        const char *name, *title, *accept, *leave;
        bool checksDateAtAmount;
    } form;  // of one bill
};

/**
 * The entries that make a plan of bills, and the list in which each bill can then be changed. They fit into a window of
 * their own as well as on a page of another one, which adds the commands and stores the plan.
 */
class BillFields {
  public:
    BillFields(ui::Window& window, const BillsUse& use) : w_(window), use_(use) {}

    Financing proposed;  // what the plan begins with. Its bills may be made already, with the charges below
    Money financed;      // to which the charges are added
    Financing plan;
    Money handling, interest;

    std::function<void()> leave;           // the way back from the first field
    std::function<void()> countAccepted;   // runs when another number of bills was typed
    std::function<void()> amountAccepted;  // runs before a typed amount is split into bills

    void addTerms();
    void addList();
    /** The command "&Modificar", and the button to which the list leads. */
    ui::Control& addChangeCommand();
    void setAcceptButton(ui::Control& accept) { accept_ = &accept; }

    void startAgain();
    /** Tells what is missing or wrong and goes there. Afterwards the amount is the sum of the bills. */
    [[nodiscard]] bool ensureComplete();

    const Money& total() const { return total_; }
    ui::Control& firstField() const { return *number_; }
    ui::Control& amountField() const { return *global_; }
    ui::Control& collectorField() const { return *collector_; }

  private:
    void addCollector();
    void addCharges();
    void addAmount();
    void amountTyped();
    bool ensureIssuedInPeriod();
    bool ensureFirstDue();
    void followIssue();
    enum class DueDates : std::uint8_t { stay, anew };
    void termsChanged(DueDates dates);
    void makePlan(DueDates dates);
    void changeBill();
    void adjustTotal();
    void addUp();

    ui::Window& w_;
    const BillsUse& use_;
    Vendedores ven_;
    TEMPGIROS bill_;
    std::uint8_t count_ = 0;
    qv::Date first_;
    qv::Date firstFrom_;  // the date of issue from which the first due date was worked out; empty: it was typed
    Money total_, sum_;
    Money planned_;                  // the total for which the bills were made
    std::vector<TEMPGIROS> agreed_;  // as the user left them; their amounts return with their total
    ui::Control *number_ = nullptr, *issued_ = nullptr, *days_ = nullptr, *due_ = nullptr, *global_ = nullptr,
                *collector_ = nullptr, *accept_ = nullptr;
    ui::List* rows_ = nullptr;
};

/** Fills a window with nothing but the plan, and runs it. "&Aceptar" closes it when `finish` returns true. */
bool planBills(ui::Window& window, BillFields& bills, const std::function<bool()>& finish);

}  // namespace shop::sales
