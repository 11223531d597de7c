/*
 * Lays out a stored invoice or return as plain text lines of 40 characters at most. copyOf passes
 * one Slip to the helpers, which append to it, so the order of the calls is the order on paper.
 * The totals are the stored ones, not sums made here.
 */
#include <algorithm>

#include "data/company/session.h"
#include "data/products/stock.h"
#include "runtime/values/picture.h"
#include "sales/fiscal/receipt.h"

using qv::Number;

namespace shop::sales {

namespace {

constexpr std::size_t width = 40;

class Slip {
  public:
    void text(const std::string& words) {
        std::string& line = lines.emplace_back(qv::first(words, width));
        // Unsigned, because the bytes of accented letters can be negative as plain char and would
        // be blanked with the control characters.
        std::ranges::replace_if(line, [](unsigned char c) { return c < ' '; }, ' ');
    }
    /** Adds a text with its amount. The text is shortened, because an amount is never cut. */
    void amount(std::string_view words, const Number& number, const std::string& mark = "") {
        const std::string right = qv::show(number, "n-17.2");
        const std::size_t room = width - right.size();
        // With an amount of 17 characters the room is 23. The mark " (E)" takes 4 and the blank
        // before the amount 1, so the words keep 18.
        const std::string left = std::string(qv::first(words, room - mark.size() - 1)) + mark;
        text(left + std::string(room - qv::length(left), ' ') + right);
    }
    void amountIfAny(std::string_view words, const Number& number) {
        if (number) amount(words, number);
    }
    void rule() { lines.emplace_back(width, '-'); }

    std::vector<std::string> lines;
};

void heading(Slip& slip, const IssuedDocument& sold) {
    const IssuedDocument::Buyer buyer = sold.buyer();
    slip.text("Cliente: " + buyer.name);
    slip.text("Rif.: " + buyer.taxId);
    slip.text("Dir.: " + buyer.address1);
    if (!buyer.typed) slip.text("Telf.: " + sold.pro.numtel);
    slip.text("Cajero: " + sold.cpd.idcajero);
    slip.text("Fecha: " + qv::show(sold.cpd.fecemis, "d06"));
    slip.text("Hora: " + qv::show(sold.cpd.hora, "t03"));
    slip.text("Factura: " + qv::show(sold.cpd.com_fiscal, "n08"));
}

/** Adds the lines before the global discount, so that they add up to the subtotal. */
void items(Slip& slip, const IssuedDocument& sold) {
    for (const Line& line : sold.lines) {
        const InventML& inv = sold.product(line);
        const bool typed = inv.descrip1.empty() || isOpenProduct(inv);
        const std::string name = typed ? clipped(line.det.descrip1) : clipped(inv.descrip1);
        // The line's total is already less the global discount, so its share is added back: 95
        // with a share of 5 prints as 100.
        slip.amount(qv::first(name, 30), line.det.total + line.det.montodescuentoglo, sold.exempt(line) ? " (E)" : "");
    }
}

void taxes(Slip& slip, const CpdocuML& cpd) {
    const std::string vat = clipped(glo->idimpuesto);
    slip.amount("Exento (E)", cpd.totalexentas);
    slip.amount("BI:", cpd.baseimponibleiva);
    slip.amount(vat, cpd.montoimp);
    // Zero bases and taxes of these two rates are left out, while the three amounts above are
    // printed even at zero.
    const auto further = [&](const Number& rate, const Number& base, const Number& tax) {
        slip.amountIfAny("BI " + rate.plain() + "%:", base);
        slip.amountIfAny(vat + " " + rate.plain() + "%", tax);
    };
    further(cpd.porimpr, cpd.baseimponibler, cpd.montoimpr);
    further(cpd.porimpl, cpd.baseimponiblel, cpd.montoimpl);
    slip.amountIfAny(dct->idimpuesto2.str(), cpd.montoimp2);
    slip.amountIfAny(dct->idimpuesto3.str(), cpd.montoimp3);
}

}  // namespace

std::vector<std::string> copyOf(const IssuedDocument& sold) {
    Slip slip;
    heading(slip, sold);
    items(slip, sold);
    slip.rule();
    slip.amount("Subtotal:", sold.cpd.montobru);
    slip.amountIfAny("Descuento:", -Number(sold.cpd.montodes));
    slip.rule();
    taxes(slip, sold.cpd);
    slip.rule();
    slip.amount("TOTAL:", sold.cpd.montotot);
    slip.rule();
    slip.amount("SALDO CREDITO:", sold.cpd.montosal);
    // A plain return does not move a member of a local object, so without the move the lines would
    // be copied.
    return std::move(slip.lines);
}

}  // namespace shop::sales
