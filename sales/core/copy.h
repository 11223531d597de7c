#pragma once
#include <string>
#include <vector>

#include "sales/core/draft.h"

namespace shop::sales {

struct Copied {
    int lines = 0;
    std::vector<std::string> messages;  // what did not come along: serials that are gone, discounts, old prices
};

/**
 * The lines of a stored document become lines of the draft: what is left of each, with texts, components and serials, at
 * today's prices or at those of the source. `withHeader`: its customer, seller, warehouse and observations come
 * along. The draft remembers the source, unless it is left without lines. All lines come, or none; throws DbError.
 */
Copied copyDocument(Draft& draft, const CpdocuML& source, Source kind, bool todaysPrices, bool withHeader);
/** The same; the header comes along when the draft has no customer yet. */
Copied copyDocument(Draft& draft, const CpdocuML& source, Source kind, bool todaysPrices);

/** Whether the source is only a pattern for another sale, to anybody. An invoice is, unless its goods come back. */
inline bool isPattern(Source source, SaleKind made) { return source == Source::invoice && made != SaleKind::returned; }

/** Works out the total of goods that come back as they were sold, after their quantity or price was changed. */
void totalAsSold(DetMovML& det);

/** Refuses a document that can be sold only once, as long as lines of it are in the draft. */
qv::Verdict checkNotCopied(const Draft& draft, const CpdocuML& source, Source kind);

/** Copies the parts of a repair order, found by its claim number. Unknown products are reported and left out. */
Copied copyRepairOrder(Draft& draft, std::string_view claim);

/**
 * Builds the line of the company's automatic service at its formula's price. Throws a sentence for the user if it
 * cannot.
 */
Line automaticService(Draft& draft);

}  // namespace shop::sales
