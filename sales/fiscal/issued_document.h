#pragma once
#include <map>
#include <string>
#include <vector>

#include "data/documents/kinds.h"
#include "data/tables/cpdocuml.h"
#include "data/tables/observaciones.h"
#include "data/tables/procliml.h"
#include "sales/core/line.h"

namespace shop::sales {

CpdocuML headerOf(const std::string& control);  // throws DbError
/** Why the credit note of this return cannot be issued yet. */
std::string waitsForInvoice(const CpdocuML& returned);
/** The price less its share of the line's discount. Times the quantity it gives the line's total, to the cent. */
qv::Number netPrice(const DetMovML& det);
std::string moment(qv::Date date, qv::Time time);  // "2026-03-10 14:05:00"

inline std::string clipped(const qv::TextField& text) { return std::string(qv::clip(text.str())); }
inline std::string plainly(const qv::Number& number) { return number.plain(); }

/**
 * A stored invoice or return with all that its receipt needs. Nothing comes from a window, so a repeat is identical.
 */
struct IssuedDocument {
    explicit IssuedDocument(const std::string& control);  // throws DbError

    CpdocuML cpd;
    ProCliML pro;
    Observaciones obs;
    std::vector<Line> lines;  // without the parts of kits

    /** The customer's record, or what was typed into the document for a "?" customer. */
    struct Buyer {
        bool typed;
        std::string name, taxId, address1, address2;
    };
    Buyer buyer() const;

    const InventML& product(const Line& line) const;  // an empty one when it is gone
    /** The product's three descriptions, or its first two, or the one typed on the line. */
    std::string description(const Line& line, const char* joint, bool withThird = true) const;
    static bool exempt(const Line& line) { return !line.det.imppor; }  // as sold: the product may have changed since

    bool isReturn() const { return cpd.tiptran != docKind::invoice; }
    qv::Number cash() const { return cpd.montoefe ? cpd.montoefe - cpd.cambio : qv::Number(); }  // less the change
    qv::Number cards() const { return cpd.montotar + cpd.montoinstru1 + cpd.montoinstru2; }

    /** Fills in the fields of a line that a receipt and an electronic invoice have in common. */
    template <class Item>
    Item item(const Line& line, const char* joint = " ", bool withThird = true) const {
        const DetMovML& det = line.det;
        Item item;
        item.sign = isReturn() ? "-1" : "1";
        item.code = clipped(det.codpro);
        item.description = description(line, joint, withThird);
        item.exempt = exempt(line) ? "1" : "0";
        item.quantity = plainly(det.cantidad);
        item.price = plainly(det.precosuni);
        item.net = plainly(netPrice(det));
        item.rate = plainly(det.imppor);
        item.unit = clipped(product(line).unidad);
        return item;
    }

  private:
    std::map<std::string, InventML> products_;
    InventML none_;
};

}  // namespace shop::sales
