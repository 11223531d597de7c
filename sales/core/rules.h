#pragma once
#include <cstdint>

#include "data/tables/inventml.h"
#include "data/tables/parameml.h"
#include "sales/core/switches.h"

/** What a sale window writes. An invoice that is put aside becomes a held one. */
enum class SaleKind : std::uint8_t { invoice, deliveryNote, quote, order, returned, held };

/** What differs between the kinds; all else is the same code. rules.cpp holds the table, the reports that of their formats. */
struct KindOfSale {
    enum Stock : std::uint8_t { untouched, less, reserved, more };
    enum Paid : std::uint8_t { net, nothing, typed };  // CPD:MONTOPAGF: paid less change, 0, as typed
    SaleKind kind;
    const char* tiptran;                 // CPD:TIPTRAN
    std::uint8_t movimiento, tipsalida;  // GLO:MOVIMIENTO and GLO:TIPSALIDA, for print formats
    std::int32_t ParameML::*counter;     // an invoice under regime 2 has its own
    Stock stock;
    Paid paid;
    bool account;         // payment documents, the customer's account
    bool figures;         // statistics, cash register, commissions
    bool complete;        // serials and prices must be there before the totals
    bool worthNothing;    // a total of 0 is saved without a question
    std::uint8_t last;    // row of the last documents, 0 = none
    const char* title;    // "Factura": description and messages
    const char* failure;  // "Creando factura"
};
const KindOfSale& kindOf(SaleKind kind);
const KindOfSale& kindOf(std::uint8_t movimiento, std::uint8_t tipsalida);  // as menus name it

/** What is sold under it is typed on each line, and it has no stock. */
inline bool isOpenProduct(const InventML& inv) { return inv.descrip1.str().starts_with('?'); }

/**
 * What the company, the station and the user have settled, as the core needs it, and the switches in which the windows
 * that share it differ. The core reads nothing else: no shared variable, no settings file.
 */
struct SaleRules : SaleSwitches {
    using Rate = qv::Decimal<2, 7>;
    Rate iva[3];  // VAT rates A, B, C
    bool tax2 = false, tax3 = false;
    bool formal = false;     // a formal taxpayer charges no tax
    std::uint8_t level = 1;  // price level of a customer without one; 0 = the price is typed
    bool notesWithoutPrice = false;
    bool sellerPerLine = false;
    std::uint8_t quotes = 0;  // once sold: 0 ask, 1 delete the whole quote, 2 keep it
    bool usesRegister = false;
    bool followsCash = false;     // the station counts what enters and leaves its drawer
    std::int32_t creditDays = 0;  // for customers without their own
    bool reducedVat = false;      // for electronic payment, up to these bases
    qv::Decimal<2, 17> reducedUpTo[2];
    qv::Date date;     // of processing
    Rate vatWithheld;  // by special customers without a rate of their own
    qv::Text<10> user;
    qv::Text<20> vatName;  // "IVA"
    qv::Decimal<2, 7> exchange = 1;
    qv::Text<15> currency;
    qv::Text<20> authorisation, issuePoint;
    qv::Date authorised;
    qv::Text<15> service;  // the automatic one, with its price formula
    qv::Text<254> serviceFormula;

    /** As the present session and station have it. */
    static SaleRules now(SaleCounter counter = SaleCounter::invoices);
};
