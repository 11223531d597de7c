#pragma once
#include <functional>
#include <string>

#include "runtime/print/pages.h"

class QImage;
class QPainter;

namespace print {

/** Draws a page from the painter's origin, with so many of its units to the millimetre. */
void paint(QPainter& painter, const Pages& pages, std::size_t page, double unitsPerMm);

/** Renders a page on white paper. */
QImage image(const Pages& pages, std::size_t page, double dotsPerInch);
/** Renders a page as a PNG file. */
std::string png(const Pages& pages, std::size_t page, double dotsPerInch);
/** The same in about a third of the size: between the page's own colours there are fewer steps, unless it has photos. */
std::string smallPng(const Pages& pages, std::size_t page, double dotsPerInch);
/**
 * Writes these pages, or all of them, as an ODT file with one picture for each page. `goOn` hears how many are done, of
 * how many. Once it answers false the document is given up, and empty.
 */
std::string document(const Pages& pages, const std::vector<std::size_t>& only = {},
                     const std::function<bool(std::size_t done, std::size_t all)>& goOn = {});

}  // namespace print
