#pragma once
#include <optional>
#include <span>

#include "sales/core/copy.h"

namespace shop::sales {

/** A kind of stored document whose lines a sale can copy: its command, who may use it, and its questions. */
struct DocumentImport {
    Source source;
    const char* caption;
    int key;
    bool (*allowed)();
    bool (*pick)(CpdocuML&);
    const char* what;    // the document, as the question names it: "la factura"
    bool yes;            // the default answer to the question whether to copy it
    const char* prices;  // the end of the question for today's prices; null: the source's prices are always kept
    const char* tip;     // of a button that does it

    bool offeredFor(SaleKind kind) const;
};

std::span<const DocumentImport> documentImports();
const DocumentImport& importOf(Source source);

struct ChosenImport {
    CpdocuML document;
    bool todaysPrices = false;
};
/** Lets the user pick the document and answer the questions about it. Nothing: he gave up. */
std::optional<ChosenImport> chooseImport(Source source, const Draft& draft);

}  // namespace shop::sales
