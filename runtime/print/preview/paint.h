#pragma once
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
/** Writes these pages, or all of them, as an ODT file with one picture for each page. */
std::string document(const Pages& pages, const std::vector<std::size_t>& only = {});

}  // namespace print
