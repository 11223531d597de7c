#pragma once
#include <cstdint>
#include <deque>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

#include "runtime/host/printers.h"
#include "runtime/print/format.h"

/**
 * Finished pages: what the preview, the printer and every kind of file read. A page never changes once it is here, so
 * they can be read from any thread while the report still runs.
 */
namespace print {

enum class Face : std::uint8_t { regular, medium, semibold, bold, italic };

/** Something on the paper. Colours are 0xAARRGGBB, 0 = none; lengths hundredths of a millimetre. */
struct Item {
    enum Kind : std::uint8_t { text, box, picture, bars, frame };  // frame: where an object stands, for the designer
    Kind kind = text;
    Face face = Face::regular;
    std::uint16_t size = 0;  // text: height of the letters in hundredths of a point; box: radius of its corners
    std::int32_t x = 0;      // left edge
    std::int32_t y = 0;      // upper edge; of a text its base line
    std::int32_t width = 0, height = 0;  // text: height = 0
    std::uint32_t color = 0;             // of a text, the bars, or the inside of a box
    std::uint32_t edge = 0;              // colour of a box's edge
    std::uint32_t first = 0;   // text: its first byte in Page::texts; picture: its number; bars: the first one
    std::uint16_t count = 0;   // text: bytes; bars: how many; box: width of its edge
    std::int16_t spacing = 0;  // text: more room after each letter, in thousandths of its size
    std::uint8_t anchor = 0;   // text with the number of pages: what stays in place, 0 left, 1 centre, 2 right
    std::uint16_t object = 0;  // that made it: Format's objects counted through all bands from 1; 0 = none
};

/** A bar or a module of a code, from the item's corner, in thousandths of a millimetre. All of a code are one shape. */
struct Bar {
    std::int32_t x, y, width, height;
};

/** This character stands in a text for the number of pages, which is unknown until the last one. */
constexpr char pagesMark = '\x01';

struct Page {
    int width = 0, height = 0;
    std::size_t document = 0;  // the first page of its document, where several are printed in one go
    std::vector<Item> items;   // in the order of painting
    std::vector<Bar> bars;
    std::string texts;
};

/** A picture, scaled for paper and kept once for all pages and reports. */
struct Picture {
    int width = 0, height = 0;
    std::string pixels;  // four bytes each: red, green, blue and how much of it covers the paper
};
/** Loads a picture of any kind that the system knows. Answers null when the file is missing or no picture. */
std::shared_ptr<const Picture> pictureFrom(const std::string& file);

/** A text item as it is drawn. */
struct Words {
    std::string text;
    int x = 0, width = 0;
};

struct Hit {
    std::size_t page = 0;
    Box box;
};

class Pages {
  public:
    std::size_t size() const;
    bool complete() const;
    const Page& operator[](std::size_t page) const;  // stays valid as long as this object
    const Picture& picture(const Item& item) const;
    /** A text item with the number of pages filled in, or "…" while that is unknown. */
    Words words(const Page& page, const Item& item) const;
    /** The texts of a page from top to bottom with tabs between those of one line: for the clipboard and for tests. */
    std::string lines(std::size_t page) const;
    /** Finds a text from page `first` on, without regard to letter case and accents. */
    std::vector<Hit> find(std::string_view text, std::size_t first = 0) const;

    std::string title;  // of the report
    std::string name;   // for its file and its job at the printer
    int columns = 0;    // pages for a text printer: characters a line
    bool roll = false;  // receipts: each page is as long as it needs to be

    // For who makes them.
    void add(Page page);
    std::uint32_t addPicture(std::shared_ptr<const Picture> picture);
    void finish();

  private:
    std::string pagesOf(const Page& page) const;

    mutable std::mutex mutex_;
    std::deque<Page> pages_;
    std::vector<std::shared_ptr<const Picture>> pictures_;
    bool complete_ = false;
};

/** Parses "1-3, 7, 12-" into sorted page indexes from 0. An empty text means all pages. Throws Trouble on nonsense. */
std::vector<std::size_t> pageRange(std::string_view text, std::size_t pages);

/**
 * Writes these pages, or all of them, as a PDF whose texts can be searched and copied. For a printer its sheets are the
 * paper on which the pages come to lie.
 */
std::string pdf(const Pages& pages, const std::vector<std::size_t>& only = {}, const host::Paper& paper = {});

/** Pages made for a text printer (Request::columns) as UTF-8 lines. */
std::string plainText(const Pages& pages);

}  // namespace print
