#pragma once
#include <cstdint>
#include <optional>
#include <vector>

#include "data/money.h"
#include "runtime/values/date.h"
#include "runtime/values/decimal.h"
#include "runtime/values/text.h"

struct CpdocuML;
struct DetMovML;
struct InventML;

namespace shop {

/**
 * The month's figures of products, customers and suppliers. Whatever saves a document or a payment adds to them inside
 * its transaction, after the stock has moved:
 *
 *     std::vector<LineFigures> lines;
 *     for (const DetMovML& det : sale.lines) lines.push_back(figuresOf(det, 1, cpd.pordes));     // kits left out
 *     EstadisticaPro(lines);
 *     …
 *     EstadisticaProCli(figuresOf(cpd));        // last, beside the counter: all tills write the same row
 *
 * A deadlock or a lost connection goes through to the save; any other trouble is logged and stops no sale.
 */

/** What all warehouses hold of a product, and the average cost of one. */
struct StockValue {
    qv::Decimal<3, 17> quantity;
    Money cost;
};
/** Services and open ("?") products have none. */
StockValue stockValueOf(const InventML& inv);

/** What one line adds to the month of its own date. */
struct LineFigures {
    qv::Text<15> product;
    bool service = false;
    qv::Date date;
    qv::Text<10> kind;      // of its document: FAC, DEVxFAC, CAR, DES, AJU; others open the month and add nothing
    std::uint8_t side = 1;  // 1 customers, 0 suppliers
    qv::Decimal<3, 17> quantity;
    Money amount;
    qv::Decimal<3, 17> moved;  // what the document has added to the stock, or taken (-): the month opens without it
    std::optional<StockValue> before =
        {};  // the document, if the caller has read the product: that spares a round trip
};
/** Whether this is an invoice line whose goods already moved with a delivery note. */
bool fromDeliveryNote(const DetMovML& det, std::uint8_t side);
/** The statistics of one line. `discount` is the whole document's, in percent. */
LineFigures figuresOf(const DetMovML& det, std::uint8_t side, const qv::Number& discount = {});
void EstadisticaPro(const std::vector<LineFigures>& lines);

/** What a document or payment adds for its party, and to the sums of that side. */
struct PartyFigures {
    qv::Date date;
    std::uint8_t side = 1;  // 1 customers, 0 suppliers
    qv::Text<25> code = {};
    Money cash = {}, credit = {}, tax = {}, paid = {}, discounts = {}, returns = {}, cost = {}, returnedCost = {};
};
PartyFigures figuresOf(const CpdocuML& cpd);  // of an invoice; negative ones of a return
/**
 * Adds to a party's statistics. A payment is PartyFigures{.date = fecha, .side = 1, .code = codigo, .paid = amount}.
 */
void EstadisticaProCli(const PartyFigures& figures);

}  // namespace shop
