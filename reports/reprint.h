#pragma once
#include <string>
#include <vector>

#include "runtime/print/report.h"
#include "runtime/windows/window.h"

struct CpdocuML;

namespace shop::reports {

/**
 * Documents that are stored already, marked and printed again with the format of their kind. The marks are those of this
 * window alone.
 */
void ReimprimeFactura_Brw();      // invoices, those on hold, returns; delivery notes of invoices
void ReimprimeFactura_SER_Brw();  // the same in a clinic, where an invoice has its seller's format or none
void ReimpresionNEPRE();          // delivery notes, quotes, orders, returned notes: with what of them is still open

/** Whether the document's seller has an invoice format of his own. If not, the user is told `complaint` and the remedy. */
bool ensureSellerHasFormat(const CpdocuML& cpd, const std::string& complaint);

/** Describes a reprint window. A library with documents of its own fills one in and calls reprint(). */
struct Reprint {
    const char *name, *title;
    struct Kind {
        const char* caption;
        std::vector<std::string> tiptran;
    };
    std::vector<Kind> kinds;

    enum Detail : unsigned {
        dates = 1,           // only those between two dates are listed
        amounts = 2,         // a summary of the highlighted one
        regime = 4,          // a column with the tax regime
        invoiced = 8,        // fiscal number, what was paid and what is owed
        deliveryNotes = 16,  // of invoices, where the station prints them
        openLines = 32,      // lines show what is neither returned nor invoiced
        cashDetail = 64,     // the notes and coins of a sale, where the station counts them
    };
    unsigned details = 0;
    const char *party = "Cliente", *button = "&Imprimir";
    bool showsAmounts = true;  // of the documents and their lines; they are printed in any case
    print::Outcome (*prints)(const CpdocuML& cpd) = nullptr;  // none: as its kind asks for
};
void reprint(const Reprint& of);

}  // namespace shop::reports
