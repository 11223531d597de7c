/*
 * Holds what distinguishes the tills as one constant table, and the small rules that go with it.
 * The window gets its row through tillKinds() or tillOf(), and asks isShort() which totals a key
 * opens. The two checks return an empty verdict when the till may open, otherwise the message for
 * the user.
 */
#include "pos/rules/till_kinds.h"

#include <algorithm>

#include "data/company/session.h"

namespace shop::pos {

namespace {

using enum TotalsWindow;
using Columns = TillKind::Columns;
using sales::SaleVariant;
constexpr bool yes = true, no = false;

// clang-format off
//                                Esc       Shift+Esc Totalizar crédito   editor: Esc Shift+Esc Contado   Crédito
constexpr TotalsKeys byKey       {shortOne, full,     shortOne, full,     usual,      full,     shortOne, full};
// For a user with the short window by right, only the buttons open the full one here; for others
// Esc does too.
constexpr TotalsKeys byUser      {usual,    shortOne, full,     full,     usual,      full,     shortOne, full};
constexpr TotalsKeys alwaysShort {shortOne, shortOne, shortOne, shortOne, shortOne,   shortOne, shortOne, shortOne};

// The values are matched to the fields of TillKind by position alone, so a new field needs its
// value at the same place in every row. Swapped booleans would still compile. The order of rows
// counts as well: the main pair comes first, and each wide till stands before its compact one.
constexpr TillKind table[] = {
//   quick buttons  Alt   quick  changes notes,   short     shows                               keeps   asks before  reprints at     focus back
//   count  texts   keys  entry          products captions  customer fiscal counts description  tax id  removing     fiscal station  after a page
    {"FacturacionconPOS_Form", SaleVariant::pos, "Quorvis POS", Columns::main, byKey,
     25,    yes,    yes,  yes,   yes,    yes,     no,       yes,     yes,   yes,   no,          no,     yes,         yes,            no},
    {"FacturacionconPOS800x600_Form", SaleVariant::posCompact, "", Columns::list, byUser,
     20,    no,     no,   no,    no,     no,      yes,      no,      no,    no,    yes,         yes,    no,          no,             no},
    {"FacturacionconPOS_Form_ANTES_cambio_fiscal", SaleVariant::earlierPos, "", Columns::net, byKey,
     25,    yes,    yes,  yes,   yes,    no,      no,       yes,     no,    no,    no,          no,     no,          yes,            yes},
    {"FacturacionconPOS800x600_Form_ANTES_cambio_fiscal", SaleVariant::earlierPosCompact, "", Columns::list, alwaysShort,
     20,    no,     no,   no,    no,     no,      yes,      no,      no,    no,    yes,         yes,    no,          no,             yes},
    {"FacturacionconPOS_Form_NEW_IMPRESORAFISCAL", SaleVariant::newPrinterPos, "", Columns::net, byKey,
     25,    yes,    yes,  yes,   yes,    no,      no,       yes,     no,    no,    no,          no,     no,          yes,            yes},
    {"FacturacionconPOS800x600_Form_NEW_IMPRESORAFISCAL", SaleVariant::newPrinterPosCompact, "", Columns::list, alwaysShort,
     20,    no,     no,   no,    no,     no,      yes,      no,      no,    no,    yes,         yes,    no,          no,             yes},
    {"FacturacionconPOS_Form_NEW_IMP", SaleVariant::newPrintingPos, "", Columns::net, byKey,
     25,    yes,    yes,  yes,   yes,    no,      no,       yes,     yes,   no,    no,          no,     no,          yes,            yes},
    {"FacturacionconPOS800x600_Form_NEW_IMP", SaleVariant::newPrintingPosCompact, "", Columns::list, alwaysShort,
     20,    no,     no,   no,    no,     no,      yes,      no,      no,    no,    yes,         yes,    no,          no,             yes},
};
// clang-format on

}  // namespace

// The right is looked up at each call, so `usual` follows the user of the moment.
bool isShort(TotalsWindow window) { return window == shortOne || (window == usual && dct->acc_totalcorto_fac); }

// Tries Shift+Esc, then Esc, then the button, and names the first that is not short. byKey gives
// "[Shift] + [Esc]"; byUser gives "[Esc]", or "[Totalizar]" for a user with the short window;
// alwaysShort gives an empty text.
std::string wayToFullTotals(const TotalsKeys& keys) {
    if (!isShort(keys.shiftEscape)) return "[Shift] + [Esc]";
    if (!isShort(keys.escape)) return "[Esc]";
    return isShort(keys.totalButton) ? "" : "[Totalizar]";
}

std::span<const TillKind> tillKinds() { return table; }

// The variant must have a row in the table, as the search result is dereferenced directly.
const TillKind& tillOf(SaleVariant variant) { return *std::ranges::find(table, variant, &TillKind::variant); }

qv::Verdict checkKind(sales::SaleKind kind) {
    if (kind == sales::SaleKind::held) return "El punto de venta no emite este tipo de documento.";
    return {};
}

/** A user whose price level follows the customer needs no warehouse of his own: he sells from the first one. */
qv::Verdict checkFixedValues(const sales::UserChoices& user) {
    // A set flag means that the user may choose. Only the first obstacle is told.
    if (user.customer) return "En la configuración del usuario el cliente debe ser fijo.";
    if (user.seller) return "En la configuración del usuario el vendedor debe ser fijo.";
    if (user.warehouse && !user.level) return "En la configuración del usuario el depósito debe ser fijo.";
    return {};
}

}  // namespace shop::pos
