#pragma once
#include <array>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "data/money.h"
#include "data/tables/cajam.h"
#include "data/tables/conbanco.h"
#include "data/tables/movbanco.h"
#include "runtime/verdict.h"

/**
 * A movement of a register is in exactly one state: pending, set aside for the next deposit (MARCADEP), or deposited
 * (DEPOSITADO). Every change names the state that it expects, so that it never undoes what another station did meanwhile.
 * Each function that writes is one transaction, and throws qv::DbError when it fails.
 */
namespace shop::cash {

/** How a movement was paid. The stored codes above `other`, such as coupons, count as `other` too. */
enum class PaymentKind : std::uint8_t { cash, cheque, card, deposit, other };
PaymentKind paymentKindOf(const CajaM& cam);
const char* nameOf(PaymentKind kind);

// These two move one movement into the next deposit and out of it again. If another station has changed its state
// meanwhile, they do nothing.
void setAside(const CajaM& cam);
void takeBack(const CajaM& cam);
// The same for all movements of one register that were paid in one way.
void setAllAside(std::string_view registerCode, PaymentKind kind);
void takeAllBack(std::string_view registerCode, PaymentKind kind);

/** The sums of a register's pending movements, in the order of PaymentKind. */
using KindTotals = std::array<Money, 5>;
KindTotals pendingTotals(std::string_view registerCode);
/** The sum of what is set aside in all registers. */
Money depositTotal();

/** What was set aside at one moment, in all registers. */
struct DepositList {
    struct Row {
        std::int64_t rid;
        Money amount;
        std::uint8_t tipocobro;
    };
    std::vector<Row> rows;
    Money total;
};
DepositList readDepositList();
/**
 * Stores the bank movement with its lines and marks exactly these rows as deposited with it. It is refused as a whole
 * when one of them is no longer set aside as it was read. It may be repeated when the answer of the database was lost.
 */
void storeDeposit(const DepositList& list, Movbanco& mov, const std::vector<Conbanco>& lines);

/** The document kind of cash that is taken out by hand. Its amount is stored negative. */
inline constexpr char withdrawal[] = "MOV-";

qv::Verdict checkRegisterChosen(std::string_view registerCode);
qv::Verdict checkMayDeleteMovements();
/** Refuses a movement that is set aside or deposited. */
qv::Verdict checkPending(const CajaM& cam);

/** Adds a movement that was typed, under the control key that it brings. It may be repeated after a lost answer. */
void addMovement(CajaM& cam);
/** These two are refused unless the movement is still pending. */
void changeMovement(CajaM& cam);
void deleteMovement(CajaM& cam);

/** The name of the user who owns a register, or the words that say there is none. */
std::string cashierName(std::string_view registerCode);
inline constexpr const char* noSuchCashier = "***No existe como usuario***";

}  // namespace shop::cash
