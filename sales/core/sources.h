#pragma once
#include <string>
#include <vector>

#include "sales/core/saving.h"

/** Another till has used up what this document was copied from. */
struct UsedUp {
    std::string document;  // "N/E=000012"
};

/**
 * The stored lines that a document was copied from, and what its saving does to them: orders, quotes and held invoices
 * get smaller and go, a delivery note remembers how much of it was invoiced.
 */
class Sources {
  public:
    Sources(const std::vector<const Line*>& lines, const KindOfSale& kind, const SaleRules& rules,
            const SaleAnswers& answers);

    /** What the cashier has to decide first. */
    SaleAnswers::Consume orders() const { return choice(Kind::order); }
    SaleAnswers::Consume quotes() const { return choice(Kind::quote); }

    /** Inside the transaction, after the stock. Throws UsedUp. */
    void consume() const;

  private:
    enum class Kind : std::uint8_t { note, quote, order, held };
    struct Copy {
        const DetMovML* det;
        Kind kind;
        std::int64_t rid = 0;  // 0: the source is gone
    };
    SaleAnswers::Consume choice(Kind kind) const;
    void take(const Copy& copy, std::vector<std::string>& touched) const;
    void invoiceNote(DetMovML& source, const Copy& copy) const;

    std::vector<Copy> copies_;
    const KindOfSale& kind_;
    SaleAnswers answers_;
    bool wholeQuotes_;
};
