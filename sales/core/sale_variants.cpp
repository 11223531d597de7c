/*
 * Holds the differences between the selling windows as one constant table and hands out a window's
 * row. The rows are found by position, so they must stand in the order of SaleVariant, and a new
 * variant needs its row at the same place. The values inside a row are positional too, in the
 * order of the members of SaleSwitches: two neighbouring yes/no columns that change places still
 * compile.
 */
#include "sales/core/sale_variants.h"

namespace shop::sales {

namespace {

using S = SaleSwitches;
using enum S::Loading;
using enum S::Bands;
using Server = S::Server;
using Reduction = S::Reduction;
using Layout = S::Layout;
using Codes = S::Codes;
// Short names for the kit tax column. Server, Reduction, Layout and Codes keep their prefix in the
// table; Server and Reduction both have a never, which could not stand there bare.
constexpr auto own = S::PartTax::own, none = S::PartTax::none;
constexpr bool yes = true, no = false;

// clang-format off
constexpr SaleSwitches table[] = {
//   levels loading   server            kit parts  lower VAT                its       open regimes  receipt                             seller's     source
//   first free                         tax  sold                           bands     register seller layout    codes           2 lines joint  format payer invoice till
    {0, 0,  lineForm, Server::asked,    own,  yes, Reduction::always,       rateA,    no,  yes, yes,  Layout::a5, Codes::station, yes,    " ",   no,    no,   no,     no},   // invoices
    {0, 0,  lineForm, Server::asked,    own,  yes, Reduction::always,       rateA,    no,  yes, yes,  Layout::a2, Codes::printed, yes,    " ",   no,    no,   no,     no},   // otherKinds
    {0, 0,  tested,   Server::asked,    none, yes, Reduction::cashInvoices, rateA,    yes, yes, no,   Layout::a2, Codes::printed, yes,    "",    no,    no,   no,     yes},  // pos
    {0, 0,  untested, Server::asked,    none, yes, Reduction::shortWindow,  allTaxed, yes, no,  yes,  Layout::a2, Codes::omitted, no,     "",    no,    no,   no,     yes},  // posCompact
    {1, 3,  tested,   Server::inForm,   none, yes, Reduction::never,        rateA,    no,  yes, no,   Layout::e,  Codes::omitted, no,     "",    no,    no,   no,     yes},  // earlierPos
    {1, 3,  untested, Server::inForm,   none, yes, Reduction::never,        rateA,    no,  no,  yes,  Layout::e,  Codes::omitted, no,     "",    no,    no,   no,     yes},  // earlierPosCompact
    {0, 0,  tested,   Server::inForm,   none, yes, Reduction::never,        rateA,    no,  yes, no,   Layout::b,  Codes::printed, yes,    "",    no,    no,   no,     yes},  // newPrinterPos
    {0, 0,  untested, Server::inForm,   none, yes, Reduction::never,        rateA,    no,  no,  yes,  Layout::b,  Codes::omitted, no,     "",    no,    no,   no,     yes},  // newPrinterPosCompact
    {0, 0,  tested,   Server::asked,    none, yes, Reduction::never,        rateA,    no,  yes, no,   Layout::b,  Codes::printed, yes,    " ",   no,    no,   no,     yes},  // newPrintingPos
    {0, 0,  untested, Server::asked,    none, yes, Reduction::never,        rateA,    no,  no,  yes,  Layout::b,  Codes::printed, yes,    "",    no,    no,   no,     yes},  // newPrintingPosCompact
    {0, 0,  lineForm, Server::never,    own,  no,  Reduction::never,        rateA,    no,  no,  yes,  Layout::a2, Codes::printed, yes,    " ",   no,    no,   yes,    no},   // returns
    {1, 3,  labTests, Server::required, own,  yes, Reduction::always,       rateA,    no,  no,  yes,  Layout::a2, Codes::printed, yes,    " ",   yes,   yes,  no,     no},   // clinic
};
// clang-format on

}  // namespace

// The variant's number is the row: posCompact is 3, so it gets the fourth row, with untested
// loading and allTaxed bands. The caller receives a copy and may change it without touching the
// table; joint still points to a literal, which lives as long as the program.
SaleSwitches switchesOf(SaleVariant variant) { return table[static_cast<int>(variant)]; }

}  // namespace shop::sales
