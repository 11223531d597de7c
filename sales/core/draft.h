#pragma once
#include <deque>
#include <optional>
#include <string>
#include <vector>

#include "data/tables/cpdocuml.h"
#include "data/tables/observaciones.h"
#include "data/tables/procliml.h"
#include "data/tables/tempgiros.h"
#include "sales/core/line.h"
#include "sales/core/totals.h"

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
 *
 * Lines are kept in memory and written through to DETMOVML at once, so that a program that dies loses nothing. A document
 * ends saved, held or discarded; only discarding deletes rows, and only its own.
 */
class Draft {
  public:
    explicit Draft(SaleKind kind, SaleRules rules = SaleRules::now());
    Draft(const Draft&) = delete;
    Draft& operator=(const Draft&) = delete;

    const SaleKind kind;
    SaleRules rules;

    CpdocuML cpd;             // CODIGO customer, CODVEN seller, CODALENT warehouse (also of a return), and the rest
    ProCliML pro;             // the customer's record: takeCustomer() fills it and the header
    std::uint8_t precio = 0;  // price level of the document, 0 = free
    Observaciones obs;        // stored with the document when not empty
    Financing financing;
    qv::Text<255> nrosne;              // "PRE=000012,PEDxCLI=000007": what it was copied from
    std::uint8_t puntosrebajaiva = 0;  // of VAT that an electronic payment saves

    /** A new document: what is left of the one before is discarded, unless it was saved or held. */
    void begin();
    /** Deletes the rows of an unfinished document. Throws DbError; then it is still there. */
    void discard();
    /** Throws DbError when a save whose answer was lost did store the document: it can only be finished then. */
    void expectUnsaved();
    /** Its key, drawn when first needed; empty once it is saved or held. */
    const std::string& control();

    const std::vector<Line>& lines() const { return lines_; }
    const Line* line(std::string_view fechora) const;
    /** A line with its stamp, customer, seller, warehouse and date, not yet part of the document. */
    Line newLine();
    /** Adds the line, or replaces the one with its stamp, with parts and description. Throws; then nothing changed. */
    void put(Line line);
    void put(std::vector<Line> lines);      // all or none
    void remove(std::string_view fechora);  // with its parts and their serials
    /** Always of the lines as they are now, without global discount. */
    const Totals& totals() const { return totals_; }

    /**
     * The components of a kit for this quantity, at the document's price level. Those that it has keep their serials and
     * their warehouse. Not `taxed`: they carry no tax, whatever the rules say.
     */
    void buildParts(Line& line, const qv::Number& quantity, bool taxed = true);
    /** Whether another line or component of this one's product has the serial. */
    bool holdsSerial(const DetMovML& det, const std::string& serial) const;

    /** Documents that this station was writing when its program died. */
    struct Left {
        std::string control, customer;
        int lines = 0;
    };
    std::vector<Left> left() const;                  // of this kind
    void resume(const std::string& control);         // go on with it
    static void forget(const std::string& control);  // discards it

  private:
    friend class Saving;
    friend class Copying;
    friend class ReducedVat;
    void ended();  // saved or held: the rows belong to the document now
    std::string stamp();
    void drawStamps(int count);

    std::string control_;
    bool perhapsSaved_ = false;  // the answer to a save got lost
    std::deque<std::string> stamps_;
    std::vector<Line> lines_;
    Totals totals_;
};
