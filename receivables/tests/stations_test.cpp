/*
 * Checks that a saving is done once and completely, or not at all, when stations compete, a
 * program dies or the line fails. race() runs several works at the same moment on connections of
 * their own, finishesBefore() lets a child program die at a chosen statement, and Flaky stands
 * between the stores and the connection. Afterwards the tests compare rows, counters and totals
 * with what one whole saving gives. Several steps exchange stores.business, which must point to a
 * living connection again before anything else is read.
 */
#include <atomic>
#include <thread>

#include "data/company/company.h"
#include "receivables/tests/office.h"
#include "tests/support/flaky.h"
#include "tests/support/interrupted.h"

namespace shop::receivables {
namespace {

class Stations : public Office {
  protected:
    /** Each piece of work on a connection of its own, all at once. Answers how many of them succeeded. */
    int race(const std::vector<std::function<bool()>>& works) {
        std::atomic<int> succeeded = 0, ready = 0;
        std::vector<std::thread> all;
        for (const auto& work : works)
            all.emplace_back([&] {
                const auto connection = database.open();
                qv::Stores own;
                own.business = connection.get();
                qv::useStores(&own);
                // The starting line: with two works, the first one waits here until `ready` is 2.
                // Otherwise it could be finished before the second has even opened its connection,
                // and nothing would be raced.
                for (++ready; ready < std::ssize(works);) std::this_thread::yield();
                succeeded += work();
                // `own` is a local of this thread, so the pointer to it has to be taken back
                // before it goes.
                qv::useStores(nullptr);
            });
        // The threads use locals of this method by reference, so all must end before it returns,
        // and before the count is final.
        for (std::thread& each : all) each.join();
        return succeeded;
    }
    /** Saves in a program of its own, which is killed when it comes to that statement. */
    bool finishesBefore(int statement, const std::function<Saved()>& save) {
        connection.reset();  // an open file must not be inherited
        tests::Child station([&] {
            const auto own = database.open();
            tests::Interrupted dies(*own, statement, [] { tests::killSelf(); });
            stores.business = &dies;
            saved(save());
        });
        const bool finished = station.finishes();
        connection = database.open();
        // Both places held a pointer to the connection that was closed above, and both need the
        // new one.
        session.stores.business = stores.business = connection.get();
        return finished;
    }
    static Receipt withEverything(const std::string& sold) {
        Receipt receipt = inCash({marked(sold, 10)});
        // 2 of advance, 1 of income tax and 1 of VAT, with the 6 in cash below, make the 10 that
        // are marked.
        receipt.deductions = {2, 1, 10, 10, "SERV", {1, 10, 75, true, {}}, {}};
        receipt.split.montoefe = 6;
        return receipt;
    }
};
ON_BOTH_DATABASES(Stations);

TEST_P(Stations, OfTwoWhoCollectTheSameInvoiceOneIsTold) {
    for (int round = 0; round < 5; ++round) {
        // Made once for both, so that both come with the same idea of the balance.
        const Receipt receipt = inCash({marked(invoice(1), 116)});
        const auto collect = [&] {
            const Saved result = trySaving(receipt);
            // Exactly one of the two must hold: it was saved, or it was told that the document has
            // changed. A refusal for another reason fails and shows its text.
            EXPECT_NE(static_cast<bool>(result), result.outdated) << result.refused;
            return static_cast<bool>(result);
        };
        EXPECT_EQ(race({collect, collect}), 1);
    }
    // Five rounds lead from 10 to 15, so whoever is refused uses up no number.
    EXPECT_EQ(company().nroinirec, 15);
    EXPECT_EQ(registerRows().size(), 5u);
    expectAccount("0.00");
}

TEST_P(Stations, AnAdvanceGoesToTheTillOrToTheReceipt) {
    const std::string sold = invoice(10);
    // Each round brings one advance of 116 and two who want all of it: a receipt for the old
    // invoice and a new sale. If the sale wins it owes nothing, and if the receipt wins the old
    // invoice shrinks, so the account always equals what is left of that invoice.
    for (int round = 0; round < 5; ++round) {
        saved(trySaving(advanceOf(116)));
        Receipt receipt = inCash({marked(sold, 116)});
        receipt.split.montoefe = 0;
        receipt.deductions.advance = 116;
        EXPECT_EQ(race({[&] { return static_cast<bool>(trySaving(receipt)); },
                        [] { return static_cast<bool>(sellOnCredit(1, 116)); }}),
                  1);
    }
    expectAccount(document(sold).montosal.text());
}

TEST_P(Stations, AProgramKilledBeforeAnyStatementLeavesNothing) {
    const std::string sold = invoice(1);
    EnteredDocument debit(EnteredDocument::debitNote);
    debit.begin(customer());
    debit.description = "Intereses";
    debit.amount = 7;
    CreditNote credit;
    credit.customer = customer();
    credit.documents = {marked(sold, 3)};
    credit.terms = terms();
    const sales::Financing plan{"Cuotas", today, 30, "V1", planOfBills(40, 2, today, 30)};
    SaveAttempt attempt;
    // The operations build on each other, so their order matters. From 116 owed, the receipt takes
    // 10 (and 2 of the 50 in advances), the debit note adds 7, the credit note takes 3, and the
    // bills add 40. The last one exchanges 30 of the invoice for bills of 40, which makes 160.
    const struct {
        std::function<Saved()> save;
        const char *balance, *advances;  // afterwards
    } operations[] = {
        {[] { return trySaving(advanceOf(50)); }, "116.00", "50.00"},
        {[&] { return trySaving(withEverything(sold)); }, "106.00", "48.00"},
        {[&] { return saveEntered(debit, attempt); }, "113.00", "48.00"},
        {[&] { return saveCreditNote(credit, attempt); }, "110.00", "48.00"},
        {[&] { return issueBills("C1", plan, attempt); }, "150.00", "48.00"},
        {[&] { return financeDocuments("C1", {marked(sold, 30)}, plan, attempt); }, "160.00", "48.00"},
    };
    for (const auto& operation : operations) {
        const Lines before = rows();
        int statement = 1;
        // Dies at statement 1, then 2, and so on, until the saving ends before it gets to that
        // number. After each death the rows must be as before.
        for (; !finishesBefore(statement, operation.save); ++statement)
            ASSERT_EQ(rows(), before) << operation.balance << " " << statement;
        // At least four deaths must have happened, or the loop would have proved little.
        EXPECT_GT(statement, 4);
        expectAccount(operation.balance, operation.advances);
    }
    // Only the 6 in cash and the advance reached the register, and they still have the first
    // numbers of their series.
    EXPECT_EQ(registerRows(), (Lines{"CxC 10 0 6.00", "N/CxP/A 20 0 50.00"}));
}

TEST_P(Stations, AFailedStepIsNamedAndALostAnswerSavesOnce) {
    const std::string sold = invoice(1);
    saved(trySaving(advanceOf(50)));
    const Receipt receipt = withEverything(sold);
    tests::Flaky line(*stores.business);
    stores.business = &line;
    SaveAttempt attempt;
    const char* const told[] = {"Creando el pago . Error: ", "Creando el pago por anticipo", "Creando la retención",
                                "retención sobre IVA"};
    for (int row = 0; row < 4; ++row) {
        // Lets `row` inserts through and fails the next, so each of the four rows of this receipt
        // fails once, and the message must name that one.
        line.failing = "INSERT INTO \"DCHEADER\"";
        line.passes = row;
        EXPECT_TRUE(has(saveReceipt(receipt, attempt).refused, told[row]));
    }
    line.failing.clear();
    expectAccount("116.00", "50.00");

    // The commit is done but its answer is lost, so the first call reports a failure. The second,
    // with the same attempt, finds what was saved and says so by `earlier`; the counter goes from
    // 10 to 11 only once.
    line.cutAfterCommit = true;
    line.commitsBeforeCut = 1;  // the one that draws the keys
    EXPECT_FALSE(saveReceipt(receipt, attempt));
    line.down = false;
    EXPECT_TRUE(saveReceipt(receipt, attempt).earlier);
    EXPECT_EQ(company().nroinirec, 11);
    expectAccount("106.00", "48.00");
    // `line` is a local, so the stores must not go on pointing to it.
    stores.business = business;
}

}  // namespace
}  // namespace shop::receivables
