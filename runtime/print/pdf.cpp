/*
 * Turns laid-out pages into one PDF document held in a string. pdf() first spreads the chosen
 * pages over sheets of paper, then contentsOf() has Content write the drawing commands of each
 * sheet and Packer compress them. While it writes, Content notes which glyphs of each face appear,
 * and only after that can the fonts be written, since they carry just those glyphs. File collects
 * the numbered objects and remembers where each begins, for the table that closes the document.
 * Names such as /F0 and /P3 tie the commands to the fonts and pictures that resourcesOf() lists,
 * so both sides must form them alike.
 */
#include <zlib.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <charconv>
#include <cmath>
#include <thread>
#include <utility>

#include "runtime/print/font.h"
#include "runtime/print/printed_page.h"
#include "runtime/print/subset.h"
#include "runtime/values/text.h"

namespace print {
namespace {

// Length of Used and of the names in writeFont(). Face values serve as indexes into both, so a
// further face has to be added in all these places.
constexpr int faces = 5;
constexpr int quick = 3;               // of zlib's levels: half the time of the usual one for a tenth more bytes
// Turns hundredths of a millimetre into PDF points: 21000, or 210 mm, becomes 595.276.
constexpr double point = 72 / 2540.0;  // a hundredth of a millimetre

/** Packs data for the file. Its memory takes as long to prepare as a page takes to pack, so one packer serves many pages. */
class Packer {
  public:
    Packer() {
        if (deflateInit(&state_, quick) != Z_OK) throw std::bad_alloc();
    }
    ~Packer() { deflateEnd(&state_); }
    // A copy would hold the same zlib state, and both destructors would release it.
    Packer(const Packer&) = delete;

    // Packs all data in one call. The buffer is first grown to deflateBound(), the most that zlib
    // can need, so a single deflate() with Z_FINISH gets to the end. The buffer never shrinks, so
    // later pages mostly find it large enough.
    std::string pack(std::string_view data) {
        packed_.resize(std::max<std::size_t>(packed_.size(), deflateBound(&state_, static_cast<uLong>(data.size()))));
        // zlib takes a pointer that is not const, though it only reads the input.
        state_.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(data.data()));
        state_.avail_in = static_cast<uInt>(data.size());
        state_.next_out = reinterpret_cast<Bytef*>(packed_.data());
        state_.avail_out = static_cast<uInt>(packed_.size());
        deflate(&state_, Z_FINISH);
        const std::string result = packed_.substr(0, state_.total_out);
        // Reset keeps zlib's memory and sets total_out back to 0, which the next call relies on
        // for the length of its result.
        deflateReset(&state_);
        return result;
    }

  private:
    z_stream state_ = {};
    std::string packed_;
};

std::string packed(std::string_view data) { return Packer().pack(data); }

// Writes a number with at most three decimals and never with an exponent, which PDF does not
// allow. The value is first rounded to whole thousandths, so what follows is integer work.
void add(std::string& out, double value) {
    char digits[32];
    const auto rounded = std::lround(value * 1000);
    auto end = std::to_chars(digits, digits + sizeof digits, rounded / 1000).ptr;
    // Division drops the sign when the whole part is 0: -0.25 is -250 thousandths, and -250 / 1000
    // gives a plain 0.
    if (rounded < 0 && rounded > -1000) out += '-';
    out.append(digits, end);
    if (const long rest = std::labs(rounded % 1000)) {
        // Adding 1000 keeps the zeros after the point. For 0.005 the rest is 5, written as 1005,
        // and its first digit is then replaced by the point: .005. For 0.25 it is 1250, which
        // loses its last zero and becomes .25. The rest is not 0 here, so the loop stops at a
        // digit before it reaches the front.
        end = std::to_chars(digits, digits + sizeof digits, 1000 + rest).ptr;
        while (end[-1] == '0') --end;
        digits[0] = '.';
        out.append(digits, end);
    }
}

// PDF puts the operands before the command: write(out, "re", 1, 2, 3, 4) adds "1 2 3 4 re" and a
// line end.
template <class... Numbers>
void write(std::string& out, const char* command, Numbers... numbers) {
    ((add(out, numbers), out += ' '), ...);
    out += command;
    out += '\n';
}

/** Letters that were used, by glyph. */
using Used = std::array<std::vector<char32_t>, faces>;

/** A sheet of paper in the file. */
struct PaperSheet {
    // Not owned. The pages must outlive the sheets, because Content reads them later and on other
    // threads.
    const Page* page;
    PrintedPage::Sheet part;  // what of the page lies on it
    // Size of the paper as it is fed, in hundredths of a millimetre, which may differ from that of
    // the page.
    double width, height;
    std::string place;  // the command that lays the page on it
};

/** What a sheet draws, in hundredths of a millimetre from its page's upper left corner. */
class Content {
  public:
    // Writes all commands at once; commands() then only hands them out. They begin with the
    // sheet's place, so that the matrix written next works inside it.
    Content(const Pages& pages, const PaperSheet& sheet, Used& used, int dots)
        : pages_(pages), page_(*sheet.page), used_(used), dots_(dots), out_(sheet.place) {
        out_.reserve(page_.items.size() * 100);
        // Places are whole numbers this way; letters are turned back upright.
        out_ += ".028346 0 0 -.028346 0 ";
        // The factor before this is spelled out because add() would round it to 0.028, and a page
        // 29700 high would come out about 10 points short. The height moves the origin to the
        // upper left corner, as y now grows downwards.
        add(out_, page_.height * point);
        out_ += " cm\n";
        for (const Item& whole : page_.items) {
            const std::optional<Item> item = sheet.part.shown(whole);
            if (!item) continue;
            // Texts in a row share one text object. It stays open until something else is drawn.
            if (item->kind == Item::text) {
                text(*item);
                continue;
            }
            // Shapes and pictures may not stand between BT and ET.
            endText();
            if (item->kind == Item::box) box(*item);
            if (item->kind == Item::bars) bars(*item);
            if (item->kind == Item::picture) picture(*item);
        }
        endText();
    }
    const std::string& commands() const { return out_; }

  private:
    // Writes the three parts as numbers from 0 to 1. The highest byte is not written. If
    // printedColor() leaves 0xFF336699 as it is, the result is 0.2 0.4 0.6.
    void color(std::uint32_t color, const char* command) {
        color = printedColor(color, dots_);
        const auto part = [&](int shift) { return (color >> shift & 255) / 255.0; };
        write(out_, command, part(16), part(8), part(0));
    }
    // Skips the command when the color is already set. The comparison uses the color as the item
    // gives it, before printedColor(). Any new code that sets the fill color must go through here,
    // or fill_ no longer tells what the file has.
    void fill(std::uint32_t color) {
        if (color == fill_) return;
        this->color(fill_ = color, "rg");
    }
    void endText() {
        if (std::exchange(inText_, false)) out_ += "ET\n";
    }

    void text(const Item& item) {
        const auto face = static_cast<std::size_t>(item.face);
        const Font& font = Font::of(item.face);
        if (!std::exchange(inText_, true)) {
            out_ += "BT\n";
            // No text has size 0, so the first text of each text object names its font.
            size_ = 0;
        }
        fill(item.color);
        if (item.size != size_ || item.face != face_) {
            out_ += "/F" + std::to_string(face) + " ";
            write(out_, "Tf", onPaper(item.size));
            size_ = item.size;
            face_ = item.face;
        }
        // The total number of pages is not known while texts are laid out, so a mark stands in its
        // place. Such a text gets its final words, and the x that goes with them, from
        // pages_.words().
        const bool counts =
            std::string_view(page_.texts).substr(item.first, item.count).find(pagesMark) != std::string::npos;
        // Declared outside the condition because the view given to place() points into it.
        Words words;
        if (counts) words = pages_.words(page_, item);
        font.place(counts ? std::string_view(words.text) : std::string_view(page_.texts).substr(item.first, item.count),
                   item.spacing, placed_);
        // The page's matrix has y growing downwards, which would show letters upside down, so each
        // text turns y round once more.
        out_ += "1 0 0 -1 ";
        write(out_, "Tm", counts ? words.x : item.x, item.y);
        letters(font, used_[face]);
    }

    /** Writes a PDF text such as [<0012 0034> -20 <0056>] TJ: glyphs, with the kerning between them. */
    void letters(const Font& font, std::vector<char32_t>& used) {
        static constexpr char digits[] = "0123456789ABCDEF";
        // Makes room for every glyph, so the index below is in range. It also makes the list
        // non-empty, by which resourcesOf() sees that the face is needed.
        used.resize(font.glyphCount());
        out_ += "[<";
        int x = 0;
        for (const Font::Placed& letter : placed_) {
            // x is where the reader's pen stands after the last glyph, in font units. A number in
            // TJ moves the pen back, hence x - letter.x. With an em of 1000, a pen at 600 and a
            // letter placed at 580 give 20.
            if (letter.x != x) {
                out_ += '>';
                add(out_, std::lround((x - letter.x) * 1000.0 / font.em()));
                out_ += '<';
            }
            // Four hexadecimal digits for each glyph, as the two-byte encoding Identity-H in
            // writeFont() expects.
            for (int shift = 12; shift >= 0; shift -= 4) out_ += digits[letter.glyph >> shift & 15];
            // A glyph that stands for several letters keeps the last one written.
            used[letter.glyph] = letter.letter;
            x = letter.x + font.advance(letter.glyph);
        }
        out_ += ">]TJ\n";
    }

    // In a box, count holds the thickness of the edge and size the radius of the corners. A color
    // of 0 means none, and an edge needs both a color and a thickness.
    void box(const Item& item) {
        const bool edge = item.edge && item.count;
        if (!item.color && !edge) return;
        if (item.color) fill(item.color);
        if (edge) {
            color(item.edge, "RG");
            write(out_, "w", item.count);
        }
        // The radius is at most half the shorter side, so that opposite curves do not cross: a box
        // of 2000 by 600 with radius 500 gets 300.
        if (item.size)
            rounded(item.x, item.y, item.width, item.height,
                    std::min<int>(item.size, std::min(item.width, item.height) / 2));
        else
            write(out_, "re", item.x, item.y, item.width, item.height);
        // B fills and draws the edge, S draws only the edge, f only fills. The path has to be
        // complete before this.
        out_ += item.color && edge ? "B\n" : edge ? "S\n" : "f\n";
    }

    // Goes round from the upper left, with a line and a curve for each corner. A curve's handles
    // lie 0.5523 of the radius from its ends, the usual value for a quarter circle, which leaves
    // 0.4477 to the corner: 44.77 for a radius of 100.
    void rounded(double x, double y, double w, double h, double r) {
        const double k = r * 0.4477;  // from the corner to where the curve's handle lies
        write(out_, "m", x + r, y);
        write(out_, "l", x + w - r, y);
        write(out_, "c", x + w - k, y, x + w, y + k, x + w, y + r);
        write(out_, "l", x + w, y + h - r);
        write(out_, "c", x + w, y + h - k, x + w - k, y + h, x + w - r, y + h);
        write(out_, "l", x + r, y + h);
        write(out_, "c", x + k, y + h, x, y + h - k, x, y + h - r);
        write(out_, "l", x, y + r);
        write(out_, "c", x, y + k, x + k, y, x + r, y);
        out_ += "h\n";
    }

    /** Draws all bars as one shape, so that no hairlines show between them. */
    void bars(const Item& item) {
        // Bars are measured in tenths of the page's unit, so a width of 125 is written as 12.5.
        fill(item.color);
        for (std::uint32_t i = item.first; i < item.first + item.count; ++i) {
            const Bar& bar = page_.bars[i];
            write(out_, "re", item.x + bar.x / 10.0, item.y + bar.y / 10.0, bar.width / 10.0, bar.height / 10.0);
        }
        out_ += "f\n";
    }

    // PDF draws a picture in a square of side 1 with its first row at the top. Width and height
    // stretch that square, and the negative height with y + height puts the first row at item.y.
    // The q and Q keep this matrix from reaching later items.
    void picture(const Item& item) {
        out_ += "q\n";
        write(out_, "cm", item.width, 0, 0, -item.height, item.x, item.y + item.height);
        out_ += "/P" + std::to_string(item.first) + " Do Q\n";
    }

    const Pages& pages_;
    const Page& page_;
    Used& used_;
    const int dots_;  // of the printer, to the inch
    std::string out_;
    // Filled by place() and used up by letters() for the same text. It is a member so that its
    // memory serves again.
    std::vector<Font::Placed> placed_;
    // Black, as PDF has at the start of a page, so black items at the start need no color command.
    std::uint32_t fill_ = 0xFF000000;
    bool inText_ = false;
    int size_ = 0;
    Face face_ = Face::regular;
};

// Numbers are handed out by next() before the objects are written, so objects can refer to each
// other and be written in any order. Each number taken must be written once before end(), or its
// entry in the table points to the start of the file.
class File {
  public:
    int next() {
        places_.emplace_back(0);
        return static_cast<int>(places_.size());
    }
    void object(int number, std::string_view text) {
        begin(number);
        out_.append(text).append("\nendobj\n");
    }
    void stream(int number, const std::string& keys, std::string_view data) {
        begin(number);
        out_ += "<<" + keys + "/Filter/FlateDecode/Length " + std::to_string(data.size()) + ">>stream\n";
        out_.append(data).append("\nendstream\nendobj\n");
    }
    // Must come last: it gives the text away. Every entry of the table takes exactly 20 bytes, ten
    // digits and ten more with the space before the line end, because readers find entries by
    // counting bytes.
    std::string end(int catalogue, int info) {
        const std::size_t start = out_.size();
        out_ += "xref\n0 " + std::to_string(places_.size() + 1) + "\n0000000000 65535 f \n";
        for (const std::size_t place : places_) {
            const std::string digits = std::to_string(place);
            out_ += std::string(10 - digits.size(), '0') + digits + " 00000 n \n";
        }
        out_ += "trailer<</Size " + std::to_string(places_.size() + 1) + "/Root " + std::to_string(catalogue) +
                " 0 R/Info " + std::to_string(info) + " 0 R>>\nstartxref\n" + std::to_string(start) + "\n%%EOF\n";
        return std::move(out_);
    }

  private:
    void begin(int number) {
        places_[static_cast<std::size_t>(number) - 1] = out_.size();
        out_ += std::to_string(number) + " 0 obj\n";
    }
    // The second line is a comment of bytes above 127, the usual sign that a PDF is binary and
    // must not be changed as text.
    std::string out_ = "%PDF-1.5\n%\xE2\xE3\xCF\xD3\n";
    std::vector<std::size_t> places_;
};

std::string reference(int object) { return std::to_string(object) + " 0 R"; }

// Pads to four digits from the left: 0x41 gives the two digits 41, which are copied over the last
// two zeros, so the answer is 0041.
std::string hex(unsigned value) {
    char digits[5] = "0000";
    char one[8];
    const auto end = std::to_chars(one, one + sizeof one, value & 0xFFFF, 16).ptr;
    std::copy(one, end, digits + 4 - (end - one));
    return digits;
}

// FEFF at the front tells readers that UTF-16 follows. "Año" becomes <FEFF004100f1006f>. The loop
// ends because takeCharacter() removes what it reads from the front of the text.
std::string utf16(std::string_view text) {
    std::string result = "<FEFF";
    while (!text.empty()) result += hex(qv::takeCharacter(text));
    return result + ">";
}

/** Tells readers which letters the glyphs are, so that texts can be searched and copied. */
std::string lettersOf(const std::vector<char32_t>& used) {
    std::string lines;
    std::vector<std::string> pairs;
    for (std::size_t glyph = 0; glyph < used.size(); ++glyph)
        if (used[glyph]) pairs.push_back("<" + hex(static_cast<unsigned>(glyph)) + "><" + hex(used[glyph]) + ">\n");
    // A block may hold at most 100 pairs and states its count first. With 250 letters the blocks
    // have 100, 100 and 50.
    for (std::size_t i = 0; i < pairs.size(); ++i) {
        if (i % 100 == 0) lines += std::to_string(std::min<std::size_t>(100, pairs.size() - i)) + " beginbfchar\n";
        lines += pairs[i];
        if (i % 100 == 99 || i + 1 == pairs.size()) lines += "endbfchar\n";
    }
    return "/CIDInit/ProcSet findresource begin 12 dict begin begincmap\n"
           "/CIDSystemInfo<</Registry(Adobe)/Ordering(UCS)/Supplement 0>>def/CMapName/Letters def/CMapType 2 def\n"
           "1 begincodespacerange<0000><FFFF>endcodespacerange\n" +
           lines + "endcmap CMapName currentdict/CMap defineresource pop end end";
}

// Writes the five objects of a font and answers the number of the top one, which the pages use.
// All numbers are taken first, so the objects can refer to each other.
int writeFont(File& file, int face, const std::vector<char32_t>& used) {
    static constexpr const char* names[] = {"Regular", "Medium", "SemiBold", "Bold", "Italic"};
    const Font& font = Font::of(static_cast<Face>(face));
    const auto scaled = [&](int units) { return std::to_string(std::lround(units * 1000.0 / font.em())); };
    // Six capitals and a plus before the name mark a font that holds only part of its glyphs.
    const std::string name = std::string("/QVPRNT+Quorvis-") + names[face];
    std::vector<bool> glyphs;
    std::string widths;
    for (std::size_t glyph = 0; glyph < used.size(); ++glyph) {
        glyphs.push_back(used[glyph] != 0);
        if (used[glyph])
            widths += std::to_string(glyph) + "[" + scaled(font.advance(static_cast<std::uint16_t>(glyph))) + "]";
    }
    const int data = file.next(), letters = file.next(), descriptor = file.next(), descendant = file.next(),
              top = file.next();
    // The pages are already written with the font's own glyph numbers, and the map below is
    // Identity, so the subset has to keep those numbers.
    const std::string outlines = subsetOf(font, std::move(glyphs));
    file.stream(data, "/Length1 " + std::to_string(outlines.size()), packed(outlines));
    file.stream(letters, "", packed(lettersOf(used)));
    file.object(descriptor, "<</Type/FontDescriptor/FontName" + name +
                                "/Flags 4/FontBBox[-800 -300 2600 1100]/ItalicAngle " + (face == 4 ? "-9" : "0") +
                                "/Ascent " + scaled(font.ascent()) + "/Descent " + scaled(-font.descent()) +
                                "/CapHeight 727/StemV 80/FontFile2 " + reference(data) + ">>");
    file.object(descendant, "<</Type/Font/Subtype/CIDFontType2/BaseFont" + name +
                                "/CIDSystemInfo<</Registry(Adobe)/Ordering(Identity)/Supplement 0>>/FontDescriptor " +
                                reference(descriptor) + "/CIDToGIDMap/Identity/W[" + widths + "]>>");
    file.object(top, "<</Type/Font/Subtype/Type0/BaseFont" + name + "/Encoding/Identity-H/DescendantFonts[" +
                         reference(descendant) + "]/ToUnicode " + reference(letters) + ">>");
    return top;
}

// Splits pixels of four bytes into colors and cover, since PDF keeps transparency in a picture of
// its own.
int writePicture(File& file, const Picture& picture) {
    std::string colors, cover;
    bool whole = true;
    for (std::size_t i = 0; i + 3 < picture.pixels.size(); i += 4) {
        colors.append(picture.pixels, i, 3);
        cover += picture.pixels[i + 3];
        whole = whole && cover.back() == '\xFF';
    }
    const std::string keys = "/Type/XObject/Subtype/Image/Width " + std::to_string(picture.width) + "/Height " +
                             std::to_string(picture.height) + "/BitsPerComponent 8/ColorSpace";
    const int image = file.next();
    std::string mask;
    // A picture with full cover everywhere needs no mask. One pixel below 255 is enough to write
    // it.
    if (!whole) {
        const int number = file.next();
        file.stream(number, keys + "/DeviceGray", packed(cover));
        mask = "/SMask " + reference(number);
    }
    file.stream(image, keys + "/DeviceRGB" + mask, packed(colors));
    return image;
}

/** Makes the drawing commands of all sheets on several threads. */
std::vector<std::string> contentsOf(const Pages& pages, const std::vector<PaperSheet>& sheets, Used& used, int dots) {
    std::vector<std::string> contents(sheets.size());
    // One worker for every eight sheets, at least one and at most as many as the processor runs at
    // once: 20 sheets give 2, and 7 give 1. The inner max is there because hardware_concurrency()
    // may answer 0.
    const std::size_t workers =
        std::clamp<std::size_t>(sheets.size() / 8, 1, std::max(1u, std::thread::hardware_concurrency()));
    // Each worker notes its letters in a list of its own, so no lock is needed. What Content calls
    // on pages and fonts runs on several threads at once and must not change shared data.
    std::vector<Used> each(workers);
    // Hands each sheet to one worker. Results go to the sheet's own place, so their order does not
    // depend on which worker is faster.
    std::atomic<std::size_t> at = 0;
    const auto work = [&](std::size_t worker) {
        Packer packer;
        for (std::size_t i; (i = at++) < sheets.size();)
            contents[i] = packer.pack(Content(pages, sheets[i], each[worker], dots).commands());
    };
    std::vector<std::thread> threads;
    for (std::size_t worker = 1; worker < workers; ++worker) threads.emplace_back(work, worker);
    // The calling thread is worker 0, so a short document starts no thread.
    work(0);
    for (std::thread& thread : threads) thread.join();
    for (const Used& some : each)
        for (std::size_t face = 0; face < faces; ++face) {
            // A worker that never met a face has an empty list for it, so the lengths can differ.
            if (used[face].size() < some[face].size()) used[face].resize(some[face].size());
            for (std::size_t glyph = 0; glyph < some[face].size(); ++glyph)
                if (some[face][glyph]) used[face][glyph] = some[face][glyph];
        }
    return contents;
}

// Needs the finished list of letters, so it must run after contentsOf(). All sheets share the one
// result.
std::string resourcesOf(File& file, const Pages& pages, const std::vector<std::size_t>& numbers, const Used& used) {
    std::string fonts, pictures;
    for (int face = 0; face < faces; ++face)
        if (const auto& letters = used[static_cast<std::size_t>(face)]; !letters.empty())
            fonts += "/F" + std::to_string(face) + " " + reference(writeFont(file, face, letters));
    std::vector<bool> written;
    for (const std::size_t number : numbers)
        for (const Item& item : pages[number].items) {
            // Items that show the same picture carry the same number in first, and it is written
            // only once.
            if (item.kind != Item::picture || (item.first < written.size() && written[item.first])) continue;
            written.resize(std::max<std::size_t>(written.size(), item.first + 1));
            written[item.first] = true;
            pictures += "/P" + std::to_string(item.first) + " " + reference(writePicture(file, pages.picture(item)));
        }
    return "<</Font<<" + fonts + ">>/XObject<<" + pictures + ">>>>";
}

/** Lays a page on the sheets that it takes. */
void laySheets(const Pages& pages, const Page& page, const host::Paper& paper, std::vector<PaperSheet>& sheets) {
    // Without a paper width each page becomes a sheet of its own size, with no matrix before it.
    if (!paper.width) return sheets.push_back({&page, {}, double(page.width), double(page.height), {}});
    const bool turned = turnsPaper(pages, page, paper);
    host::Paper lying = paper;
    if (turned) lying = {paper.height, paper.width, paper.bottom, paper.left, paper.top, paper.right};
    const PrintedPage printed(pages, page, lying);
    for (const PrintedPage::Sheet& part : printed.sheets) {
        // Height of the page's lower edge above that of the sheet, chosen so that part.above falls
        // on the upper edge. With a sheet of 29700, a page of 50000, above 25000 and scale 1 it is
        // 4700, and 4700 + 25000 is 29700 again.
        const double up = lying.height + (part.above - page.height) * printed.scale;
        // For turned paper the matrix is a quarter turn to the left: the page's upper edge comes
        // to lie along the left edge of the paper. The sheet itself keeps the sides of the paper
        // as it was given.
        std::string place;
        if (turned)
            write(place, "cm", 0, printed.scale, -printed.scale, 0, (paper.width - up) * point, printed.left * point);
        else
            write(place, "cm", printed.scale, 0, 0, printed.scale, printed.left * point, up * point);
        sheets.push_back({&page, part, paper.width, paper.height, place});
    }
}

}  // namespace

std::string pdf(const Pages& pages, const std::vector<std::size_t>& only, const host::Paper& paper) {
    // No numbers given means all pages.
    const std::vector<std::size_t> numbers = only.empty() ? pageRange({}, pages.size()) : only;
    std::vector<PaperSheet> sheets;
    for (const std::size_t number : numbers) laySheets(pages, pages[number], paper, sheets);
    Used used;
    // Comes before any font is written, because it fills used.
    const std::vector<std::string> contents = contentsOf(pages, sheets, used, paper.dots);
    File file;
    const int catalogue = file.next(), tree = file.next(), info = file.next(), resources = file.next();
    file.object(catalogue, "<</Type/Catalog/Pages " + reference(tree) + "/Lang(es)>>");
    file.object(info, "<</Title" + utf16(pages.title) + "/Producer(Quorvis)>>");
    file.object(resources, resourcesOf(file, pages, numbers, used));
    std::string kids;
    for (std::size_t i = 0; i < sheets.size(); ++i) {
        const int content = file.next(), page = file.next();
        file.stream(content, "", contents[i]);
        std::string size;
        // The empty command leaves just the two numbers and white space, such as "595.276 841.89",
        // which fits inside MediaBox.
        write(size, "", sheets[i].width * point, sheets[i].height * point);
        file.object(page, "<</Type/Page/Parent " + reference(tree) + "/MediaBox[0 0 " + size + "]/Resources " +
                              reference(resources) + "/Contents " + reference(content) + ">>");
        kids += reference(page) + " ";
    }
    // Written last, when the numbers of all pages are known, though the pages have already
    // referred to it.
    file.object(tree, "<</Type/Pages/Count " + std::to_string(sheets.size()) + "/Kids[" + kids + "]>>");
    return file.end(catalogue, info);
}

}  // namespace print
