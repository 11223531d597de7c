#pragma once
#include <vector>

#include "data/tables/conbanco.h"
#include "data/tables/movbanco.h"
#include "runtime/verdict.h"

struct Bancos;

namespace shop {

/** What a movement of a bank account does to the books. The windows stand in banks.h. */

/** Whether another program keeps balances for this account. We never write them. */
bool hasBalances(const Bancos& ban);

/** Refuses a user who may not take money from the cash registers to a bank. */
qv::Verdict checkMayDeposit();

/** Deposits and credit notes raise the balance: their amount is a debit of the account, that of the others a credit. */
bool raisesBalance(const Movbanco& mov);

/** Builds the accounting lines that a movement always has: the account's own, and two for the bank-debit tax. */
std::vector<Conbanco> ownLines(const Movbanco& mov, const Bancos& ban);

/** Answers the debits minus the credits of these lines. */
qv::Number differenceOf(const std::vector<Conbanco>& lines);

/** Adds or changes the movement and its lines, numbered from 1, in place of those it had: all of it or nothing. */
void storeMovement(bool added, Movbanco& mov, const std::vector<Conbanco>& lines, const std::vector<Conbanco>& before);
std::vector<Conbanco> linesOf(const Movbanco& mov);

}  // namespace shop
