#pragma once
#include <cstdint>

namespace shop::sales {

/** The windows that sell with this core. */
enum class SaleVariant : std::uint8_t {
    invoices,
    otherKinds,
    pos,
    posCompact,
    earlierPos,  // three more pairs of the point of sale, each with its own receipt
    earlierPosCompact,
    newPrinterPos,
    newPrinterPosCompact,
    newPrintingPos,
    newPrintingPosCompact,
    returns,
    clinic,
};

/**
 * The differences between the selling windows; the defaults are the invoice window's. Their table is in
 * sale_variants.cpp.
 */
struct SaleSwitches {
    std::uint8_t firstLevel = 0;  // price level of a new document; 0 = the company's
    std::uint8_t freeLevel = 0;   // what a document without a level loads at; 0 = the company's
    /** How a product becomes a line. `tested`: for price 0, cost, lowest price and stock. */
    enum class Loading : std::uint8_t { lineForm, tested, untested, labTests } loading = Loading::lineForm;
    /** Whether it is asked who served. `inForm`: by the line form, but not when a product is loaded. */
    enum class Server : std::uint8_t { asked, inForm, never, required } server = Server::asked;
    enum class PartTax : std::uint8_t { own, none } partTax = PartTax::own;  // of the components of a loaded kit
    bool kits = true;
    /**
     * When the lower VAT of electronic payments is offered. `cashInvoices`: not for invoices in the full window, unless
     * "Total crédito" opened it.
     */
    enum class Reduction : std::uint8_t { always, cashInvoices, shortWindow, never } reduction = Reduction::always;
    enum class Bands : std::uint8_t { rateA, allTaxed } bands = Bands::rateA;  // the lines whose sum chooses that rate
    bool openRegister = false;   // must be, at stations that follow their cash
    bool regimes = true;         // where the company has them, with the second counter
    bool sellerOfSource = true;  // a copied document brings its seller; else the user's fixed one sells it

    enum class Layout : std::uint8_t { a5, a2, b, e } layout = Layout::a5;  // of the fiscal receipt
    enum class Codes : std::uint8_t { station, printed, omitted } codes = Codes::station;
    bool twoLines = true;
    const char* joint = " ";  // between the descriptions of a product

    bool sellersFormat = false;  // an invoice is printed with its seller's format, and with no other
    bool payer = false;          // he pays for a patient, whose own share takes the place of the global discount
    bool sourceInvoice = false;  // a return gives back lines of one invoice, which remembers them
    /** A point of sale: the short totals have a keypad and can change the customer, and typed serials are tested. */
    bool till = false;
};

SaleSwitches switchesOf(SaleVariant variant);

}  // namespace shop::sales
