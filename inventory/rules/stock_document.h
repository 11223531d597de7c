#pragma once
#include <string>

#include "data/customers/codes.h"
#include "data/documents/open_document.h"
#include "data/money.h"
#include "data/tables/observaciones.h"
#include "inventory/rules/stock_kinds.h"
#include "runtime/verdict.h"

namespace shop::inventory {

/** The party of every stock document, which has no customer. */
inline constexpr const char* noParty = reservedCustomer;

/**
 * The charge, discharge or transfer being written. Windows bind their controls to its fields, which stay where they are
 * from one document to the next:
 *
 *     StockDocument document(stockKind::charge());
 *     document.warehouse = "01";  document.cpd.nombre = "Ana";
 *     Line line = document.newLine();  …  document.completeLine(line, inv);  document.put(line);
 *     SavedStock saved = saveStockDocument(document);     // inventory/rules/stock_saving.h
 *     document.begin(stockKind::charge());                // the next one
 *
 * Its lines get their kind and date only when it is saved, so that no report counts an unfinished document.
 */
class StockDocument : public OpenDocument {
  public:
    explicit StockDocument(const StockKind& kind);

    // In `cpd`, NOMBRE is who authorises the document, and DESCRIP1 and DESCRIP2 are its observations.
    qv::Text<15> warehouse;    // the only one, or the one that a transfer leaves
    qv::Text<15> destination;  // of a transfer
    bool taxed = false;        // counts only for a kind that is taxable
    Observaciones obs;
    std::string edition;  // after a crash only a window of the same one is offered the document

    const StockKind& kind() const { return *kind_; }
    /** A new document with an empty header. What is left of the one before is discarded; the warehouses stay. */
    void begin(const StockKind& kind);
    /** Another kind for a document that has no lines yet. */
    void changeKind(const StockKind& kind);
    /** Goes on with one of the recoverable documents of the present kind. */
    void resume(const std::string& control) { recover(control); }
    /** Notes the header as it is now, and lets the lines follow a transfer's destination. */
    void headerChanged();

    /** The warehouse that goods leave and the one they enter; empty where the kind has none. */
    std::string delivering() const;
    std::string receiving() const;

    Line newLine() { return stampedLine(); }
    /** Puts a product on a line, with its average cost. The serials of another product go. */
    void takeProduct(Line& line, const InventML& inv) const;
    /** Fills in all that follows from the line's product, quantity and cost. */
    void completeLine(Line& line, const InventML& inv) const;
    /** What the line pays at its own rate; 0 unless the document is taxed. */
    Money taxOf(const DetMovML& det) const;
    Money total() const;  // with tax

    qv::Verdict checkWarehouses() const;
    qv::Verdict checkAuthorised() const;
    /** `inv` is the line's product as it is now. The document's other lines of it count against its stock. */
    qv::Verdict checkQuantity(const Line& line, InventML inv) const;

  private:
    friend class StockSaving;
    recovery::Values valuesToNote() const override;
    void restoreValues(const recovery::Values& values) override;

    const StockKind* kind_;
};

/** "3" is warehouse "03". */
std::string warehouseCode(std::string_view typed);
/** Only warehouses "01" to "05" have stock. */
bool holdsStock(std::string_view warehouse);

}  // namespace shop::inventory
