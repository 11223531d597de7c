#pragma once
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "data/documents/last_document.h"
#include "data/tables/parameml.h"
#include "receivables/rules/account.h"
#include "sales/core/account.h"

namespace shop::receivables {

/**
 * Belongs to one document from the first try to save it until it is saved. All tries give its first row the same key, so
 * a try whose answer was lost can never be stored a second time.
 */
struct SaveAttempt {
    std::string control;
    bool unanswered = false;
};

struct [[nodiscard]] Saved {
    CpdocuML first;                    // the first row that was written; it has no key when nothing was saved
    std::optional<CpdocuML> unstored;  // the header of a receipt that left no row with its number
    std::string refused;               // why nothing was saved, in a sentence for the clerk
    bool outdated = false;             // another station has changed a balance that the operation rests on
    bool earlier = false;              // an earlier try had stored it before the connection broke

    explicit operator bool() const { return !first.control.empty(); }
    static Saved refusal(std::string why);
};

/** Writes the rows of an operation, inside its transaction. */
class RowWriter {
  public:
    ProCliML customer;
    std::vector<CpdocuML> documents;  // those that are settled, as they were before, in the order of Operation::settled

    /** The next number of the counter, in six digits. */
    std::string drawNumber(std::int32_t ParameML::* counter);
    std::string takeKey();
    /** Adds a row and returns the key that it got. `failure` begins the message if the row cannot be written. */
    std::string add(CpdocuML row, const std::string& failure);
    /** Enters the money of this header into the cash register. */
    void collect(const CpdocuML& money, const std::string& number, const char* kind, const std::string& paidDocuments);
    void flush();

  private:
    friend class Saving;
    void writeFigures();
    std::span<const std::string> keys_;
    std::function<void()> figures_;  // of the month, until they are written
    std::vector<CpdocuML> waiting_;
    std::optional<CpdocuML> first_;
    std::string step_;
};

/** One change of a customer's account. */
struct Operation {
    std::string customer;
    bool allowed = false;      // the user has the right
    bool needsCredit = false;  // the customer must be allowed credit
    sales::AccountChange change = {};
    std::vector<OpenItem> settled = {};  // each by its CPD:MONTOPAG
    qv::Date paidOn = {};                // becomes their date of the last payment
    qv::Number paid = {};                // for the statistics of `date`
    qv::Date date = {};
    int keys = 0;  // as many as rows and register movements can need
    LastDocument last = noLastDocument;
    std::string failure;  // begins the message of an error that belongs to no row
    std::function<void(RowWriter&)> write;
};

/**
 * Stores all of an operation or nothing, in one transaction. It takes the customer, the settled documents, the advance
 * notes, the statistics and the counters in the order in which a sale takes them, so that neither blocks the other.
 */
Saved save(Operation operation, SaveAttempt& attempt);

}  // namespace shop::receivables
