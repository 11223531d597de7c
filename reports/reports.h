#pragma once
#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "data/company/format_files.h"
#include "data/tables/cpdocuml.h"
#include "data/tables/tempvencidos.h"
#include "runtime/print/report.h"

namespace shop::reports {

/**
 * What is to be printed. It travels by value: two runs never share a date or a document.
 *
 *     printDocument(sale.control);                       // after a save, or again
 *
 *     PrintRequest request;
 *     request.file = formatFile({}, "EtiquetasCompra");
 *     request.documents = {cpd.control};
 *     runReport("Formatos_EtiquetasCompras", request);
 */
struct PrintRequest : print::Request {
    std::vector<std::string> documents;  // their CONTROL; none: what the format chooses, or a sample
    std::vector<CpdocuML> headers;       // to appear instead of the stored ones, as in the currency in use
    std::vector<TEMPVENCIDOS> schedule;  // the rows of a schedule of payments or collections
    std::vector<CpdocuML> paid;          // the rows of a receipt: what it settles, each with its part
    std::optional<CpdocuML> of;          // the document that the variables tell of, when the rows show others
    std::vector<std::pair<std::string, qv::Value>> values;  // of the type's variables, by name
};

/**
 * Runs a format as a report of its type; an empty type takes the format's own. With Request::design the format is
 * opened in the designer. A format of documents that is handed none shows the newest of its kind, or an example, as
 * "MUESTRA". Throws print::Trouble or what the store throws, in words for the user.
 */
print::Outcome runReport(std::string_view type, PrintRequest request);

/** Tells the user that a report found no rows. */
void tellEmpty(const std::string& title);

/** Runs a report of the menu on a worker thread, which shows its own errors. `place` is that of its folder. */
void PROCESOS(int place, const std::string& file);

/**
 * Prints a stored document as its kind asks for: format and printer of this station, everything else from the stored rows,
 * so that the first print and a later one are the same paper. Errors are told in a message and change nothing stored.
 */
print::Outcome printDocument(const std::string& control, int copies = 1);
/** Prints a stored document with the caller's own choices: a seller's format, headers, values or a preview. */
print::Outcome printDocument(const std::string& control, PrintRequest request);

/** Prints the delivery note that goes with an invoice. */
print::Outcome printDeliveryNote(const std::string& control, int copies = 1);
/** Prints the bills of exchange that finance a document. */
print::Outcome printBills(const std::string& control);
/** Prints a customer's cheque from the stored sale, in the format of his bank. */
print::Outcome printCheque(const std::string& control);
/** Prints the planned collections (side 1) or payments (side 0) in the order of their dates. */
print::Outcome printSchedule(int side, std::vector<TEMPVENCIDOS> rows, PrintRequest request = {});

/** Prints the account of a customer (side 1) or supplier (side 0) up to now. Throws like runReport(). */
print::Outcome printStatement(int side, const std::string& code, PrintRequest request = {});

using shop::formatFile;
using shop::shippedFormats;
using shop::shopFormats;

}  // namespace shop::reports
