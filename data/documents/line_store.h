#pragma once
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "data/documents/line.h"
#include "data/money.h"
#include "data/tables/detseriales.h"
#include "data/tables/inventml.h"

namespace shop {

/** Reads and writes the rows of document lines in bulk. A kit's components are rows too, and follow their kit here. */
namespace lineStore {

/** Lists the lines and their components in one flat vector. */
std::vector<const Line*> all(std::span<const Line> lines);

/** New rows with their descriptions. */
void add(std::span<const Line* const> lines);
/** The same for a line without parts, outside a transaction. One that has no description takes one round trip. */
void addOne(const Line& line);
/** Updates every field of lines that are stored already. They are found by their stamps. */
void rewrite(std::span<const Line* const> lines);
/** The same for all lines of a document, whose rows are as `stored` has them: only what differs is written. */
void rewriteAll(std::span<const Line* const> lines, std::span<const Line* const> stored);
void remove(std::span<const Line* const> lines);
/** The same for lines of a stored document, which have their serials in rows of their own. */
void removeStored(std::span<const Line* const> lines);
/** Stores the extended descriptions of these lines, and deletes those that are empty now. */
void describe(std::span<const Line* const> lines);

/** Reads the products of these lines in bulk, keyed by the code as each line spells it. Unknown ones are left out. */
std::map<std::string, InventML> products(std::span<const Line* const> lines);

/** What these lines' products cost in a price list, by their codes as each line spells them. */
std::map<std::string, Money> tariffPrices(std::string_view tariff, std::span<const Line* const> lines);

/** The rows of stored lines with these stamps, of whatever document. */
std::vector<DetMovML> stampedWith(std::span<const std::string> stamps);
/** The lines of a stored document in the order of their entry, each with parts, description and serials. */
std::vector<Line> read(std::string_view control);
/** The serials of all lines of a stored document, in their order. */
std::vector<DetSeriales> serials(std::string_view control);

/** Inside a transaction: the rows of a stored document as they are now, held until the transaction ends. */
std::vector<DetMovML> lockLines(std::string_view control);
std::vector<DetSeriales> lockSerials(std::string_view control);

}  // namespace lineStore

}  // namespace shop
