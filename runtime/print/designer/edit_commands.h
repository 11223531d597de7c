#pragma once
#include "runtime/print/designer/edited_format.h"

/** What an owner does to a format in one step, and takes back in one. */
namespace print {

/** Puts a datum on the paper as he would expect: as a column with its title, as a sum, or into the text `onto`. */
void drop(Draft& draft, const Datum& datum, int band, int x, int y, const Draft::Spot& onto);
/** The same without a place: into the chosen band, else after the widest column. */
void drop(Draft& draft, const Datum& datum);
/** Into the chosen band or the first, where it covers nothing if there is room. */
void add(Draft& draft, const std::string& kind, const std::string& text = {});
/** The heading of a list follows; a document goes on saying what it is. */
void retitle(Draft& draft, const std::string& title);
/** A band of a kind that comes once, at its place in the order of printing. */
void addBand(Draft& draft, const std::string& kind);
void groupBy(Draft& draft, const Datum& datum);
void orderBy(Draft& draft, const Datum& datum, bool down);
void brand(Draft& draft, const std::string& color);
/** The look of the chosen object becomes that of a style, made when missing, and so of all that have it. */
void keepAsStyle(Draft& draft, const std::string& name);

enum class Side : unsigned char { left, centre, right, top, middle, bottom };
void align(Draft& draft, Side side);  // the chosen objects with the first of them

}  // namespace print
