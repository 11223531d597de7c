#pragma once
#include <functional>
#include <string>
#include <vector>

#include "data/tables/movbanco.h"
#include "posting/rules/voucher_rules.h"

/**
 * Reads what is to be posted, some hundred documents with each question to the database. Nothing is locked. A document
 * is saved in one transaction, and its lines are read after its header, so it comes whole or not at all.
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

/** By date. False: the reader ended it. */
bool readDocuments(const PostingRequest& request, const Pass& pass, const Reader<StoredDocument>& reader);
bool readBankMovements(const PostingRequest& request, const Reader<BankMovement>& reader);

}  // namespace shop::posting
