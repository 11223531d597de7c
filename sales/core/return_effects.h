#pragma once
#include <cstdint>
#include <span>
#include <string>
#include <vector>

#include "data/money.h"
#include "runtime/error.h"
#include "sales/core/draft.h"

namespace shop::sales {

/** Another station has returned, invoiced or collected some of a return's source since it was read. */
struct SourceChanged : qv::Error {
    using Error::Error;
};

/** CPD:TIPODOC of the note that a return leaves on its source. The tax books take the return, and skip this note. */
inline constexpr std::uint8_t noteOfReturn = 3;

/** What saving a return does to its source and to the party's account. */
class ReturnEffects {
  public:
    /**
     * `header` holds the total, the VAT withheld (MONTORETIMP), what is paid out with the income tax withheld (MONTOPAGF)
     * and the advance (MONTOSAL).
     */
    ReturnEffects(const Draft& draft, const CpdocuML& header);

    /** Inside the transaction, after the stock: the party, then the source and its lines. Throws SourceChanged. */
    void takeBack(const ProCliML& party);
    /** Adds the return to the month's figures of its party. */
    void addFigures(const CpdocuML& header) const;

    /** How many keys rows() needs. */
    std::size_t rowCount() const;
    /** The note on the source and the advance, of a header that has its number. They draw their own numbers. */
    std::vector<CpdocuML> rows(const CpdocuML& header, ProCliML party, std::span<const std::string> keys) const;

  private:
    void moveTotals(const ProCliML& party) const;
    void lockSource();
    bool markLines() const;
    void markSerials() const;
    bool ofCustomer() const;

    const Draft& draft_;
    const SaleKindTraits& kind_;
    Money lowered_, advance_;
    CpdocuML source_;
};

/** The note that holds what a return leaves its party as an advance. It draws a number of its own. */
CpdocuML advanceOfReturn(const CpdocuML& header, ProCliML party, const std::string& key);

/** The keys of what is printed after a stored return: the note on its source, then a customer's advance. */
std::vector<std::string> papersOfReturn(const CpdocuML& header);

}  // namespace shop::sales
