#pragma once
#include "runtime/print/designer/edited_format.h"

/** The designer's commands. Each is one step of undo. */
namespace print {

/** Drops a datum on the paper: as a column with its title, as a sum, or into the text `onto`. */
void drop(Draft& draft, const Datum& datum, int band, int x, int y, const Draft::Spot& onto);
/** Drops a datum without a position: into the selected band, or else after the widest column. */
void drop(Draft& draft, const Datum& datum);
/** Adds an object to the selected or the first band, where it covers nothing if there is room. */
void add(Draft& draft, const std::string& kind, const std::string& text = {});
/** Changes the format's title. A list's heading follows it, but a document keeps its own. */
void retitle(Draft& draft, const std::string& title);
/** Adds a band of a kind that exists only once, at its place in the order of printing. */
void addBand(Draft& draft, const std::string& kind);
void groupBy(Draft& draft, const Datum& datum);
void orderBy(Draft& draft, const Datum& datum, bool down);
void brand(Draft& draft, const std::string& color);
/** Copies the selected object's look into a style, which is made if missing. All objects of that style follow. */
void keepAsStyle(Draft& draft, const std::string& name);

enum class Side : unsigned char { left, centre, right, top, middle, bottom };
void align(Draft& draft, Side side);  // the chosen objects with the first of them

}  // namespace print
