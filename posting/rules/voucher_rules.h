#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "data/money.h"
#include "data/tables/conbanco.h"
#include "data/tables/cpdocuml.h"
#include "data/tables/parameml.h"
#include "data/tables/procliml.h"

/** Which voucher lines a stored document makes. Nothing here reads the database or writes a file. */
namespace shop::posting {

using Account = qv::Text<22>;

/** What the user chooses to post, in the order in which it is offered. */
enum class Group : std::uint8_t { banks, purchases, sales, receivables, payables, stock };

struct VoucherLine {
    std::string account, text, thirdParty;
    Money amount;                 // a debit is positive, a credit negative
    std::int64_t costCentre = 0;  // up to 9999
};

/** The accounts that a service or a category has for its lines. */
struct ItemAccounts {
    Account cashSales, creditSales, purchases;
};

struct DocumentLine {
    qv::Text<60> description;
    Money total, discount, globalDiscount;
    qv::Decimal<3, 17> quantity;
    Money averageCost;
    Money cost;
    std::uint8_t tipinv = 0;
    bool component = false;
    bool kit = false;          // it costs what its components do
    bool openProduct = false;  // no warehouse has it
    bool productFound = false;
    ItemAccounts own, category;
};

struct StoredDocument {
    CpdocuML cpd;
    ProCliML party;  // the customer or supplier; empty if he has been deleted
    std::vector<DocumentLine> lines;
};

struct LineRule;

/** One step of a run: it makes one voucher from all documents of one kind between two dates. */
struct Pass {
    Group group;
    const char* kind;  // null: bank movements
    int side;
    int voucherType;
    const char* description;
    const char* progress;
    const char* numberLabel;  // stands before the number of the document that is being posted
    std::span<const LineRule> rules;

    bool readsLines() const;
};

/** The passes that post a group, in the order of their vouchers. */
std::vector<Pass> passesOf(Group group);

/** False for an invoice that was typed without lines, and for a note that only mirrors another document. */
bool isPosted(const Pass& pass, const CpdocuML& cpd);
/** Whether the pass needs the account of a customer or supplier who has been deleted. */
bool lacksParty(const Pass& pass, const StoredDocument& document, const ParameML& par);

std::vector<VoucherLine> voucherLines(const Pass& pass, const StoredDocument& document, const ParameML& par);
VoucherLine voucherLine(const Conbanco& con);

}  // namespace shop::posting
