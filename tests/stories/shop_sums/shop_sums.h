#pragma once
#include <gtest/gtest.h>

#include <cstdint>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "reports/report_run.h"
#include "runtime/values/decimal.h"

/**
 * What a shop sold, is owed, took, deposited and has in stock, as each part of the program tells it. In a sound shop all
 * parts agree to the cent:
 *
 *     EXPECT_TRUE(agree(salesOf(march)));
 *     EXPECT_TRUE(agree(debts(), {{"C1", 116}}));  // and with what was worked out by hand
 *
 * Windows are opened and lists printed for it, so the shop needs all its tables, and a user with all rights is signed in.
 */
namespace tests {

/** An amount for each thing that a sum tells apart, such as a customer. What is missing is 0. */
using Amounts = std::map<std::string, qv::Number>;

struct Source {
    std::string name;
    Amounts amounts;
    bool partial = false;  // what it does not name is unknown to it, and not 0
};

struct Sum {
    std::string name;
    std::vector<Source> sources;
};

/** Names each source that differs from what most of them tell. */
testing::AssertionResult agree(const Sum& sum);
/** Names each source that differs from what was worked out by hand. */
testing::AssertionResult agree(const Sum& sum, const Amounts& byHand);

/**
 * "net" and "VAT" of the sales less their returns. `fiscalPaper` is what the simulated printer wrote in these days; a shop
 * without one has none to compare. The days lie in one month. Every customer needs a kind, whoever is not in the sales book
 * bought without VAT, and the company has different accounts for sales, discounts and VAT.
 *
 * The receipt of a return can differ from its document by a cent of VAT, when part of a line comes back or only some lines
 * of an invoice with a global discount: the printer works out the VAT anew, and the document takes its share of the sale's.
 */
Sum salesOf(shop::reports::DateRange days, const std::optional<std::string>& fiscalPaper = {});

/**
 * Base and VAT of each rate that the documents in the tax book charged, less what they gave back, and the VAT that their
 * customers withheld: in the four printed books and the spreadsheet.
 */
Sum taxBooks(shop::reports::DateRange days);

/**
 * "total" and "VAT" of all that raises or lowers the sales, credit and debit notes too, "VAT of notes" alone, and the
 * "VAT withheld".
 */
Sum notesAndSalesOf(shop::reports::DateRange days);

/** What was sold without VAT, after all discounts. */
Sum exemptSales(shop::reports::DateRange days);
/** The second tax of the sales less their returns. */
Sum secondTax(shop::reports::DateRange days);
/** The parts of the net sales that were paid at once and that are owed today. */
Sum paidAndOwed(shop::reports::DateRange days);
/** What the goods have cost that were sold and not returned. The company has permanent inventory. */
Sum costOfGoods(shop::reports::DateRange days);

/**
 * The same, as the closings of the days list it: those of all stations, and those of these stations one by one. No closing
 * lists an invoice that was entered by hand, and every one that is printed has a number of its own.
 */
Sum closingsOf(shop::reports::DateRange days, const std::vector<std::string>& stations);

/** What each customer owes today, without his advances. */
Sum debts();
/** The advances of each customer that are not used yet. */
Sum advances();

/** The money that each cashier took, less what he paid out. */
Sum moneyOf(shop::reports::DateRange days);

/**
 * The cash that each cashier took for invoices, of those who count theirs. All registers are closed, and `afterEvent` is
 * their last opening or closing before these days.
 */
Sum cashOfInvoices(shop::reports::DateRange days, std::int32_t afterEvent = 0);
std::int32_t lastRegisterEvent();

/** Each deposit by its reference. The days must be whole months, and hold every deposit of the shop. */
Sum deposits(shop::reports::DateRange days);

/** The pieces of each product in all warehouses. All stock came by documents of these days. */
Sum stockSince(shop::reports::DateRange days);

}  // namespace tests
