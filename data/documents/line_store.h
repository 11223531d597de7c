#pragma once
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "data/documents/line.h"
#include "data/tables/detseriales.h"
#include "data/tables/inventml.h"

namespace shop {

/** The rows of document lines, many at once. A part of a kit is a row like its kit; parts follow their line here. */
namespace lineStore {

/** The lines and their parts, flat. */
std::vector<const Line*> all(std::span<const Line> lines);

/** New rows with their descriptions. */
void add(std::span<const Line* const> lines);
/** The same for a line without parts, outside a transaction. One that has no description takes one round trip. */
void addOne(const Line& line);
/** Writes every field of rows that are there, found by their stamps. */
void rewrite(std::span<const Line* const> lines);
void remove(std::span<const Line* const> lines);
/** Descriptions are written as they are now; an empty one goes. */
void describe(std::span<const Line* const> lines);

/** Products by their codes as the caller writes them, in one question; those that do not exist are left out. */
std::map<std::string, InventML> products(std::span<const Line* const> lines);

/** The lines of a stored document in the order of their entry, each with parts, description and serials. */
std::vector<Line> read(std::string_view control);

/** Inside a transaction: the rows of a stored document as they are now, held until the transaction ends. */
std::vector<DetMovML> lockLines(std::string_view control);
std::vector<DetSeriales> lockSerials(std::string_view control);

}  // namespace lineStore

}  // namespace shop
