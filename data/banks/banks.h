#pragma once
#include <functional>
#include <vector>

#include "runtime/windows/window.h"

struct Bancos;
struct Movbanco;
struct Conbanco;

namespace shop {

/** Bank accounts of the company: the list that maintains them, their form, and the lists that payments choose from. */
bool Bancos_Brw(ui::Request request, Bancos& ban);
bool Bancos_Frm(ui::Request request, Bancos& ban);

/** Lists the movements of the bank account that the record names. */
bool MovimientosBanco_Brw(ui::Request request, Movbanco& mov);
/**
 * One movement with its accounting lines. `payment`: it is the cheque of a payment, which the caller has filled in; only
 * dates, concept and lines are left to the user.
 */
bool MovBancoPagos(ui::Request request, Movbanco& mov, bool payment = false);

/** Stores a new movement with its lines and whatever belongs to it, in one transaction, or throws qv::DbError. */
using StoreBankMovement = std::function<void(Movbanco& mov, const std::vector<Conbanco>& lines)>;
/** A new deposit of money from the cash registers, which proposes their total as its amount. True: it is stored. */
bool MovBancoDepositos(const qv::Number& total, const StoreBankMovement& store);

/**
 * The form of one accounting line, which the caller stores. A new line proposes the amount that balances the entry. With
 * another account it gets the name of that as its description, unless one was typed; `proposed` is one that nobody typed.
 */
bool Act_Cuentas1(ui::Request request, Conbanco& con, const qv::Number& difference, const std::string& proposed = "");

/** Pickers of bank accounts. A window that uses both needs a record for each, as in Bancos other("ABAN1"). */
bool SeleccBanco(ui::Request request, Bancos& ban);
inline constexpr auto SeleccBancoInstru1 = &SeleccBanco;
inline constexpr auto SeleccBancoInstru2 = &SeleccBanco;
bool SeleccBancoInterno(ui::Request request, Bancos& ban);  // those of internal use

}  // namespace shop
