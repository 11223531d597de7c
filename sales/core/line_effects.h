#pragma once
#include <map>
#include <string>
#include <vector>

#include "data/tables/inventml.h"
#include "data/tables/servidores.h"
#include "data/tables/tipostar.h"
#include "data/tables/vendedores.h"
#include "runtime/store/records.h"
#include "sales/core/draft.h"

namespace shop::sales {

/** A line as it is posted: kits move nothing, their components do. */
struct Posted {
    Line* line;
    InventML inv;
    bool service = false;  // also an open product: neither has stock
};

/**
 * The lines of a document on their way into stock, statistics and the ledger of serials. `lines` are those that will be
 * stored, global discount included.
 */
class LineEffects {
  public:
    LineEffects(std::vector<Line>& lines, const SaleKindTraits& kind, const SaleRules& rules);

    /** Fills in what each stored line keeps of its product, header, seller and server. */
    void complete(const CpdocuML& cpd, const Vendedores* seller);
    /** The cost of the goods and services sold. A kit costs what its components do. */
    qv::Number cost() const;

    /** Works out the seller's and the collector's commissions, on each line and in the header. */
    void addCommissions(CpdocuML& cpd, const Vendedores& seller);

    void moveStock() const;                      // by product, before anything else
    void addFigures(const CpdocuML& cpd) const;  // products by month
    /**
     * Answers what the cashier should know. Throws DbError for a serial that is in another warehouse by now, and
     * TakenMeanwhile for one that was sold, or that comes back although it is on hand, unless that is `accepted`.
     */
    std::vector<std::string> moveSerials(bool accepted) const;
    void storeSerials(const CpdocuML& cpd) const;  // of the document, with its number
    void noteLastSales(const CpdocuML& cpd) const;

  private:
    void completeLine(Line& line, const InventML& inv, const CpdocuML& cpd, const Vendedores* seller) const;
    void withholdCard(DetMovML& det, const CpdocuML& cpd);
    qv::Adjustment movement(const DetMovML& det, InventML& inv) const;
    void expectStock(std::vector<Posted>& goods) const;
    /** Goods that come back on a stored document keep its costs, sellers and commissions. */
    bool asSold() const { return kind_.isReturn() && rules_.sourceInvoice; }
    bool receives() const { return kind_.stock == SaleKindTraits::more; }

    std::vector<Posted> posted_;
    std::vector<Posted> kits_;
    const SaleKindTraits& kind_;
    const SaleRules& rules_;
    std::map<std::string, Servidores> servers_;
    std::map<std::string, TiposTar> cards_;
};

}  // namespace shop::sales
