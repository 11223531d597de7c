#pragma once
#include <string>
#include <vector>

#include "runtime/error.h"
#include "sales/core/copy.h"
#include "sales/core/saving.h"

namespace shop::sales {

/** Another till has sold or taken back what this document needs. The cashier may go on all the same. */
struct TakenMeanwhile : qv::Error {
    using Error::Error;
};
/** What this document was copied from is used up. */
struct UsedUp : TakenMeanwhile {
    explicit UsedUp(const std::string& document)
        : TakenMeanwhile("Otra estación ya utilizó el documento de origen " + document + ".") {}
};

/**
 * The stored lines that a document was copied from, and what happens to them when it is saved: orders, quotes and held
 * invoices keep only what is left and are deleted when nothing is; a delivery note remembers how much of it was invoiced.
 */
class Sources {
  public:
    Sources(const std::vector<const Line*>& lines, const SaleKindTraits& kind, const SaleRules& rules,
            const SaleAnswers& answers);

    /** These tell whether orders and quotes are consumed, or whether the cashier has to be asked first. */
    SaleAnswers::Consume orders() const { return choice(Source::order); }
    SaleAnswers::Consume quotes() const { return choice(Source::quote); }

    /** Updates the source documents, inside the save's transaction and after the stock. Throws UsedUp. */
    void consume() const;

  private:
    struct Copy {
        const Line* line;
        Source kind;
        std::int64_t rid = 0;       // 0: the source is gone
        std::string document = {};  // its key
    };
    /** A document that lines were copied from. */
    struct Document {
        explicit Document(const std::string& control);
        void store();

        CpdocuML cpd;                    // empty: it has only lines
        std::vector<Line> left, usedUp;  // rows of kits and of components alike
    };
    SaleAnswers::Consume choice(Source kind) const;
    bool kept(const Copy& copy) const;
    qv::Number take(const Copy& copy, Document& document) const;
    qv::Number takeMissing(const Copy& copy) const;
    void invoiceNote(DetMovML& source, const DetMovML& det) const;

    std::vector<Copy> copies_;
    SaleAnswers answers_;
    bool wholeQuotes_;
};

}  // namespace shop::sales
