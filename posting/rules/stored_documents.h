#pragma once
#include <functional>
#include <string>
#include <vector>

#include "data/tables/movbanco.h"
#include "posting/rules/voucher_rules.h"

/**
 * Reads the documents to be posted, some hundred with each query. Nothing is locked. A document is saved in one
 * transaction, and its lines are read after its header, so it is read whole or not at all.
 */
namespace shop::posting {

struct PostingRequest {
    qv::Date from, to;
    Group group = Group::banks;
    bool allBanks = false;
    qv::Text<20> bank = {};
    std::string dataFolder = {};  // of the accounting program
};

struct BankMovement {
    Movbanco mov;
    std::vector<VoucherLine> lines;
};

/** Takes one row, with the percentage of the rows that came before it. False ends the reading. */
template <class Row>
using Reader = std::function<bool(const Row&, int percent)>;

// These two hand over one row after the other, and return false if the reader ended that. Documents are sorted by date.
bool readDocuments(const PostingRequest& request, const Pass& pass, const Reader<StoredDocument>& reader);
bool readBankMovements(const PostingRequest& request, const Reader<BankMovement>& reader);

}  // namespace shop::posting
