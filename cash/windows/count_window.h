#pragma once
#include <string>
#include <string_view>

#include "data/cash/register_tables.h"
#include "data/money.h"

/** The three uses of the window in which notes and coins are counted. */
namespace shop::cash {

/** Counts what the signed-in user's register holds when it has just been opened. Leaving cancels the opening. */
bool ContenidoAperturaCierreCaja();
/** Shows the count of an opening or a closing. */
void ContenidoAperturaCierreCaja(const RegisterEvent& event);

/**
 * Counts the cash that a document brought in (the description "Entrada de efectivo en caja.") or took out (any other).
 * False: nothing was stored. No window opens while the signed-in user's register is closed. `number` is the document's,
 * where the user does not have it before him.
 */
bool MovimientosCaja(std::string_view description, const std::string& tiptran, const std::string& control,
                     const Money& amount, const std::string& number = {});

}  // namespace shop::cash
