/*
 * Holds the wording of the notifications and fills in their placeholders. textOf turns an event
 * into its row of a constant table, and the caller passes the row's title and text to filled,
 * together with the values to put in. The two sides are tied only by the names in braces: a value
 * reaches the reader when the text spells its name exactly as the caller does. Neither function
 * keeps any state between calls.
 */
#include "data/notify/events.h"

namespace shop {

namespace {

// The rows stand in the order of the Event enumeration, because textOf uses the enumerator as an
// index: creditLimit has the value 2 and is the third row. A new event needs its row at the same
// position as its enumerator. The number is not unique: sixteen events about products and services
// share 10, so it cannot lead back to one event. The module is set only for the two events about
// an exceeded maximum, where notifyAbove searches the users' subscriptions with it. Each text ends
// with {user}, {date} and {time}, which messageOf supplies.
constexpr EventText all[] = {
    {Event::customerWithCredit, 1, "Notificación de ingreso de cliente con crédito",
     "Se ingresó un cliente con el código {code}, nombre {name}, al cual se le permite facturas a crédito hasta un "
     "límite de {limit}. Usuario: {user} Fecha: {date} Hora: {time}"},
    {Event::customerWithFreeCredit, 1, "Notificación de ingreso de cliente con crédito",
     "Se ingresó un cliente con el código {code}, nombre {name}, al cual se le permite facturas a crédito sin "
     "validación de límite. Usuario: {user} Fecha: {date} Hora: {time}"},
    {Event::creditLimit, 2, "Notificación de modificación de límite de crédito cliente",
     "Se modificó el límite de crédito a un cliente con el código {code}, nombre {name}, límite anterior {old}nuevo "
     "límite {new}. Usuario: {user} Fecha: {date} Hora: {time}"},
    {Event::creditWithoutLimit, 2, "Notificación de modificación de límite de crédito cliente",
     "Se modificó el límite de crédito a un cliente con el código {code}, nombre {name}, límite anterior {old}nuevo "
     "límite sin validación. Usuario: {user} Fecha: {date} Hora: {time}"},
    {Event::lineDiscount, 3, "Notificación de modificación de dscto. parcial cliente",
     "Se modificó el % de descuento parcial de cliente, con el código {code}, nombre {name}, % anterior {old}nuevo % "
     "de descuento parcial {new}. Usuario: {user} Fecha: {date} Hora: {time}"},
    {Event::globalDiscount, 4, "Notificación de modificación de dscto. global cliente",
     "Se modificó el % de descuento global de cliente, con el código {code}, nombre {name}, % anterior {old}nuevo % de "
     "descuento global {new}. Usuario: {user} Fecha: {date} Hora: {time}"},
    {Event::priceType, 5, "Notificación de modificación del tipo de precio al cliente",
     "Se modificó tipo de precio otorgado al cliente, con el código {code}, nombre {name}, precio anterior {old}precio "
     "nuevo {new}. Usuario: {user} Fecha: {date} Hora: {time}"},
    {Event::customerWithDiscounts, 6, "Notificación de ingreso de cliente con descuentos",
     "Se ingresó un cliente con el código {code}, nombre {name}, al cual le fueron otorgados descuentos. Descuento "
     "parcial por {linediscount}%. Descuento global por {globaldiscount}%. Usuario: {user} Fecha: {date} Hora: {time}"},
    {Event::productPrice1, 10, "Notificación de modificación de precio en inventario",
     "Se modificó el precio de producto con el código {code}, nombre {name}, precio anterior {old}nuevo precio {new}. "
     "Usuario: {user} Fecha: {date} Hora: {time}"},
    {Event::productPrice2, 10, "Notificación de modificación de precio en inventario",
     "Se modificó el precio de producto con el código {code}, nombre {name}, precio anterior {old}nuevo precio {new}. "
     "Usuario: {user} Fecha: {date} Hora: {time}"},
    {Event::productPrice3, 10, "Notificación de modificación de precio en inventario",
     "Se modificó el precio de producto con el código {code}, nombre {name}, precio anterior {old}nuevo precio {new}. "
     "Usuario: {user} Fecha: {date} Hora: {time}"},
    {Event::productMargin1, 10, "Notificación de modificación de utilidad en inventario",
     "Se modificó la utilidad 1 de producto con el código {code}, nombre {name}, utilidad anterior % {old}nueva "
     "utilidad % {new}. Usuario: {user} Fecha: {date} Hora: {time}"},
    {Event::productMargin2, 10, "Notificación de modificación de utilidad en inventario",
     "Se modificó la utilidad 2 de producto con el código {code}, nombre {name}, utilidad anterior % {old}nueva "
     "utilidad % {new}. Usuario: {user} Fecha: {date} Hora: {time}"},
    {Event::productMargin3, 10, "Notificación de modificación de utilidad en inventario",
     "Se modificó la utilidad 3 de producto con el código {code}, nombre {name}, utilidad anterior % {old}nueva "
     "utilidad % {new}. Usuario: {user} Fecha: {date} Hora: {time}"},
    {Event::productCost, 10, "Notificación de modificación de costo actual en inventario",
     "Se modificó el costo actual de producto con el código {code}, nombre {name}, costo actual anterior {old}nuevo "
     "costo actual {new}. Usuario: {user} Fecha: {date} Hora: {time}"},
    {Event::productAverageCost, 10, "Notificación de modificación de costo promedio en inventario",
     "Se modificó el costo promedio de producto con el código {code}, nombre {name}, costo promedio anterior "
     "{old}nuevo costo promedio {new}. Usuario: {user} Fecha: {date} Hora: {time}"},
    {Event::productCostBefore, 10, "Notificación de modificación de costo anterior en inventario",
     "Se modificó el costo anterior de producto con el código {code}, nombre {name}, costo anterior antes {old}nuevo "
     "costo anterior {new}. Usuario: {user} Fecha: {date} Hora: {time}"},
    {Event::servicePrice1, 10, "Notificación de modificación de precio en servicios",
     "Se modificó el precio de servicio con el código {code}, nombre {name}, precio anterior {old}nuevo precio {new}. "
     "Usuario: {user} Fecha: {date} Hora: {time}"},
    {Event::servicePrice2, 10, "Notificación de modificación de precio en servicios",
     "Se modificó el precio de servicio con el código {code}, nombre {name}, precio anterior {old}nuevo precio {new}. "
     "Usuario: {user} Fecha: {date} Hora: {time}"},
    {Event::servicePrice3, 10, "Notificación de modificación de precio en servicios",
     "Se modificó el precio de servicio con el código {code}, nombre {name}, precio anterior {old}nuevo precio {new}. "
     "Usuario: {user} Fecha: {date} Hora: {time}"},
    {Event::serviceMargin1, 10, "Notificación de modificación de utilidad en servicios",
     "Se modificó la utilidad 1 de servicio con el código {code}, nombre {name}, utilidad anterior % {old}nueva "
     "utilidad % {new}. Usuario: {user} Fecha: {date} Hora: {time}"},
    {Event::serviceMargin2, 10, "Notificación de modificación de utilidad en servicios",
     "Se modificó la utilidad 2 de servicio con el código {code}, nombre {name}, utilidad anterior % {old}nueva "
     "utilidad % {new}. Usuario: {user} Fecha: {date} Hora: {time}"},
    {Event::serviceMargin3, 10, "Notificación de modificación de utilidad en servicios",
     "Se modificó la utilidad 3 de servicio con el código {code}, nombre {name}, utilidad anterior % {old}nueva "
     "utilidad % {new}. Usuario: {user} Fecha: {date} Hora: {time}"},
    {Event::serviceCost, 10, "Notificación de modificación de costo en servicios",
     "Se modificó el costo de servicio con el código {code}, nombre {name}, costo promedio anterior {old}nuevo costo "
     "promedio {new}. Usuario: {user} Fecha: {date} Hora: {time}"},
    {Event::saleAboveMaximum, 60, "Notificación de monto sobre el máximo en venta",
     "Se procesó venta número {document}, cliente código {code} por un monto que supera lo permitido, monto de la "
     "venta {amount}, monto máximo {maximum}. Usuario: {user} Fecha: {date} Hora: {time}",
     "VENTAS"},
    {Event::dailySummary, 65, "Notificación de resumen diario del {day}",
     "Neto: {net}Impuesto: {tax}Total: {total}Costos: {costs}Utilidad: {profit}Contado: {cash}Crédito: "
     "{credit}Usuario: {user} Fecha: {date} Hora: {time}"},
    {Event::monthlySummary, 66, "Notificación de resumen mensual al {day}",
     "Neto: {net}Impuesto: {tax}Total: {total}Costos: {costs}Utilidad: {profit}Contado: {cash}Crédito: "
     "{credit}Usuario: {user} Fecha: {date} Hora: {time}"},
    {Event::dueDate, 71, "Notificación de cambio fecha de vencimiento",
     "Se cambió la fecha de vencimiento de la factura {document}, código cliente {code} nueva fecha de vencimiento, "
     "{day}. Usuario: {user} Fecha: {date} Hora: {time}"},
    {Event::chequeAboveMaximum, 90, "Notificación de monto sobre el máximo en cheque",
     "Se emitió un cheque número {document}, a nombre de beneficiario {payee} por un monto que supera lo permitido, "
     "monto del cheque {amount}, monto máximo {maximum}. Usuario: {user} Fecha: {date} Hora: {time}",
     "BANCOS"},
    {Event::payee, 91, "Notificación de cambio de beneficiario",
     "Se cambió el beneficiario en pago con cheque número {document}, beneficiario original {old} nuevo beneficiario, "
     "{new}, banco {bank}, monto {amount}. Usuario: {user} Fecha: {date} Hora: {time}"},
    {Event::purchaseReturned, 53, "Notificación de devolución de compra",
     "Se procesó la devolución número {document} de la factura de compra {source}, proveedor código {code}, nombre "
     "{name}, "
     "por un monto de {amount}, motivo {reason}. Usuario: {user} Fecha: {date} Hora: {time}"},
    {Event::supplierNoteReturned, 54, "Notificación de devolución de nota de entrega a proveedor",
     "Se procesó la devolución número {document} de la nota de entrega {source}, proveedor código {code}, nombre "
     "{name}, "
     "por un monto de {amount}, motivo {reason}. Usuario: {user} Fecha: {date} Hora: {time}"},
    {Event::invoiceReturned, 63, "Notificación de devolución de venta",
     "Se procesó la devolución número {document} de la factura {source}, cliente código {code}, nombre {name}, "
     "por un monto de {amount}, motivo {reason}. Usuario: {user} Fecha: {date} Hora: {time}"},
    {Event::deliveryNoteReturned, 64, "Notificación de devolución de nota de entrega de cliente",
     "Se procesó la devolución número {document} de la nota de entrega {source}, cliente código {code}, nombre {name}, "
     "por un monto de {amount}, motivo {reason}. Usuario: {user} Fecha: {date} Hora: {time}"},
};

}  // namespace

// Takes the row by position alone and does not look at its event field, so a row in the wrong
// place would send another event's wording without an error. The argument must be an enumerator
// that has a row. The reference points into a constant table that lives as long as the program, so
// a caller may keep it, as notifyAbove does throughout its loop.
const EventText& textOf(Event event) { return all[static_cast<int>(event)]; }

// Copies the text piece by piece and puts values in place of the names in braces. For "Neto:
// {net}Impuesto: {tax}" with net = 100.00 and tax = 12.00, the first round finds the braces at 6
// and 10, adds "Neto: " and "100.00" and goes on at 11; the second adds "Impuesto: " and "12.00";
// the third finds no brace and returns "Neto: 100.00Impuesto: 12.00". Nothing is put between a
// value and the words after it, so a separator has to be in the text or in the value.
std::string filled(const std::string& text, const EventValues& values) {
    std::string result;
    for (std::size_t from = 0;;) {
        // When no opening brace is left, the second search starts at npos and gives npos too.
        const std::size_t open = text.find('{', from), close = text.find('}', open);
        // Without an opening brace the length is larger than what remains, and substr cuts it to
        // the rest of the text. After a closing brace at the very end, from equals the size of the
        // text, for which substr gives an empty string rather than throwing.
        result += text.substr(from, open - from);
        // The piece before the brace has been added by now. An opening brace without a closing one
        // ends the result there: the brace and what follows it are left out.
        if (open == std::string::npos || close == std::string::npos) return result;
        // The loop does not stop at a match, so a name that occurs twice among the values is
        // written twice, one value after the other. As messageOf appends user, date and time
        // itself, callers should not pass these. A name without a value adds nothing, and its
        // placeholder disappears. Case counts: {Name} does not take the value of "name".
        for (const auto& [name, value] : values)
            if (text.compare(open + 1, close - open - 1, name) == 0) result += value;
        // The search goes on in the original text and not in the result, so braces inside a value
        // appear as they are and are not replaced in turn.
        from = close + 1;
    }
}

}  // namespace shop
