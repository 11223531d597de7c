#pragma once
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "data/documents/amount_parts.h"
#include "data/documents/open_document.h"
#include "data/tables/observaciones.h"
#include "data/tables/procliml.h"
#include "data/tables/tempgiros.h"
#include "sales/core/line.h"
#include "sales/core/totals.h"

namespace shop::sales {

/** Part of an invoice financed by bills of exchange. */
struct Financing {
    qv::Text<40> descripgir;  // on each bill
    qv::Date fecha;           // of issue
    std::int32_t diasgir = 0;
    qv::Text<15> vendedor;  // who collects
    std::vector<TEMPGIROS> bills;
};

/**
 * The document being written: header, customer, lines, serials, descriptions. Windows bind their controls to the fields
 * here, which stay where they are from one document to the next:
 *
 *     Draft draft(SaleKind::invoice);
 *     w.entry("&Cliente:", draft.cpd.codigo) …
 *     Line line = draft.newLine();  …  draft.put(line);
 *     SavedSale sale = saveSale(draft);     // sales/core/saving.h
 *     draft.begin();                        // the next one
 */
class Draft : public OpenDocument {
  public:
    explicit Draft(SaleKind kind, SaleRules rules = SaleRules::now());

    const SaleKind kind;
    SaleRules rules;

    // In `cpd`, CODIGO is the customer, CODVEN the seller and CODALENT the warehouse, also on a return.
    ProCliML pro;             // the customer's record: takeCustomer() fills it and the header
    std::uint8_t precio = 0;  // price level of the document, 0 = free
    Observaciones obs;        // stored with the document when not empty
    Financing financing;
    qv::Text<255> nrosne;                   // "PRE=000012,PEDxCLI=000007": what it was copied from
    std::uint8_t puntosrebajaiva = 0;       // of VAT that an electronic payment saves
    Money sourceBalance;                    // of a return: what its source still owed when the cashier saw the totals
    std::optional<AmountParts> sourceLeft;  // what its source still held then, where other returns change this one
    std::optional<std::string> customerBefore;  // whom the customer of a copy has replaced; nobody chose one since

    /** Whether this is a return of goods that a stored document names. Its lines are stored only when it is saved. */
    bool returnsSource() const { return kindOf(kind).isReturn() && rules.sourceInvoice; }

    /** Begins a new document. The previous one is discarded, unless it was saved or held. */
    void begin();
    /** A line with its stamp, customer, seller, warehouse and date, not yet part of the document. */
    Line newLine();
    /** The totals of the lines as they are now, without the global discount. */
    const Totals& totals() const { return totals_; }

    /**
     * The components of a kit for this quantity, at the document's price level. Those that it has keep their serials and
     * their warehouse. Not `taxed`: they carry no tax. `level`: another price level than the document's.
     */
    void buildParts(Line& line, const qv::Number& quantity, bool taxed = true, int level = 0);
    /** Of the seller in the header. It is read once for each seller. */
    const std::string& sellerName();

    /** A copy whose last line was removed keeps neither the warehouse nor the notes of its source, nor names it. */
    void forgetSourceWithoutLines();

    /** Another customer buys what was copied: what was agreed for a quantity does not come back with it. */
    void forgetAgreedTerms();

    /** The header has changed: a program that dies now finds it again with the lines. */
    void noteHeader();

    /** Goes on with one of the recoverable documents. */
    void resume(const std::string& control);

  private:
    friend class Saving;
    friend class Copying;
    friend class GoodsReturn;
    friend class ReducedVat;
    LastDocument lastKind() const override { return kindOf(kind).last; }
    void linesChanged() override;
    recovery::Values valuesToNote() const override;
    void restoreValues(const recovery::Values& values) override;
    void restoreLine(Line& line, const InventML& product) override;

    Totals totals_;
    std::set<std::string> atLowerVat_;  // stamps of the lines that an electronic payment has lowered
    std::string namedSeller_, sellerName_;
    std::optional<std::string> warehouseBefore_;  // of the document, when something was copied into it
    std::optional<std::string> copiedPatient_;    // the name of the one who came with a copy
};

}  // namespace shop::sales
