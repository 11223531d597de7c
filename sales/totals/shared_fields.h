#pragma once
#include <functional>

#include "sales/totals/windows.h"

namespace shop::sales {

/** What the windows of this folder have in common. */
namespace paying {

constexpr auto money = "n23.2";
constexpr int amountWidth = 150;

/** Sets what Up, Shift+Tab and Esc do in this control. Its `accepted` is not called for them. */
void onBack(ui::Control& control, const std::function<void()>& handler);

/** Adds a percentage beside its amount. It is blank while it is 0. */
ui::Control& percentBeside(ui::Window& w, qv::Variable percent);
/** The entry of the global discount, which is open for those who may give one. */
ui::Control& discountEntry(ui::Window& w, Draft& draft, Payment& payment);

/** Whether the customer may owe what this payment leaves open. If not, it says so. */
bool ensureCustomerCredit(const Draft& draft, const Payment& payment);

/**
 * How often a document is printed at most: any number of times by who may reprint it, else as often as the station does by
 * itself.
 */
std::uint8_t mostCopies(bool mayReprint);
/** Refuses more copies than that in their entry. */
void limitCopies(ui::Window& w, ui::Control& entry, std::uint8_t& copies, bool mayReprint);

/** Asks whose the products are that were scanned during the payment. True: this customer's, and the window closes. */
bool goesOnSelling(ui::Window& w);

/** Whether the date lies in the open month. If not, it says so, naming `what`, and resets it to the processing date. */
bool inPeriod(qv::Date& issued, const char* what = "de la transacción");

/** These show the total and the change on the customer's pole display. */
void showTotal(const CpdocuML& cpd);
void showChange(const CpdocuML& cpd);

}  // namespace paying

}  // namespace shop::sales
