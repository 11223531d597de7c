#pragma once
#include <cstdint>

namespace shop::sales::window {

/**
 * The window in which goods come back on a stored invoice or delivery note, one return after the other. `tipreg` is 1 for
 * customers and 0 for suppliers; `compraventa` is 0 for invoices and 1 for delivery notes.
 */
void DevolucionCompras_Form(std::uint8_t tipreg, std::uint8_t compraventa);
/** The same for the delivery notes of customers. */
void DevolucionCompraVentas_Form();

}  // namespace shop::sales::window
