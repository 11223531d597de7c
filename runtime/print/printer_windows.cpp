// Windows has nothing that prints a PDF: the pages are drawn for the printer's driver, their texts as letters.
#include <algorithm>
#include <cmath>
#include <map>
#include <span>

#include "runtime/host/files.h"
#include "runtime/host/printers_windows.h"
#include "runtime/print/font.h"
#include "runtime/print/printed_page.h"
#include "runtime/print/printer.h"

namespace print {
namespace {

using Surface = std::unique_ptr<HDC__, decltype(&DeleteDC)>;
using Tool = std::unique_ptr<void, decltype(&DeleteObject)>;  // a font, pen or brush

// Hundredths of a millimetre: 600 dots to the inch are 600 / 2540 = 0.236 dots to one of them.
constexpr double inch = 2540;

/** Blends a colour channel with white, since paper has no transparency. */
BYTE onWhite(unsigned value, unsigned cover) { return BYTE(255 - (255 - (value & 255)) * cover / 255); }

// The faces stand in the order of Face, whose value is their index. The negative height asks GDI
// for letters whose em is that high, not for a cell that includes the leading. The caller owns the
// handle.
HFONT newFont(Face face, int height) {
    static constexpr struct {
        const wchar_t* family;
        int weight;
    } faces[] = {{L"Quorvis", FW_NORMAL},
                 {L"Quorvis Medium", FW_MEDIUM},
                 {L"Quorvis Semi Bold", FW_SEMIBOLD},
                 {L"Quorvis", FW_BOLD},
                 {L"Quorvis", FW_NORMAL}};
    // Runs once, when the first font is made: this process gets to know the font files in memory
    // without their being installed. It must come before CreateFontW, which would otherwise put
    // another family in their place without an error.
    [[maybe_unused]] static const DWORD known = [] {
        DWORD count = 0;
        for (std::size_t i = 0; i < std::size(faces); ++i) {
            const std::string_view file = Font::of(static_cast<Face>(i)).file();
            AddFontMemResourceEx(const_cast<char*>(file.data()), DWORD(file.size()), nullptr, &count);
        }
        return count;
    }();
    const auto& [family, weight] = faces[static_cast<int>(face)];
    return CreateFontW(-height, 0, 0, 0, weight, face == Face::italic, FALSE, FALSE, ANSI_CHARSET, OUT_TT_ONLY_PRECIS,
                       CLIP_DEFAULT_PRECIS, PROOF_QUALITY, FF_SWISS, family);
}

/** One direction of the printer's paper. */
struct Axis {
    // Members are set in the order of their declaration, so dots must stay first: paper is
    // computed from it. At 600 dots to the inch, 5100 dots of paper are 21590 hundredths of a
    // millimetre.
    Axis(HDC surface, int resolution, int whole, int margin, int printable)
        : dots(GetDeviceCaps(surface, resolution) / inch),
          paper(GetDeviceCaps(surface, whole) / dots),
          room(GetDeviceCaps(surface, printable)),
          edge(GetDeviceCaps(surface, margin)) {}
    static Axis across(HDC surface) { return {surface, LOGPIXELSX, PHYSICALWIDTH, PHYSICALOFFSETX, HORZRES}; }
    static Axis down(HDC surface) { return {surface, LOGPIXELSY, PHYSICALHEIGHT, PHYSICALOFFSETY, VERTRES}; }

    int length(double ofPage) const { return int(std::lround(ofPage * dots)); }
    // GDI counts from the first dot that can be printed, not from the paper's edge, so the edge is
    // taken off. At 600 dots to the inch and with an edge of 100, a place of 2540 is dot 500.
    int place(double onPage) const { return length(onPage) - edge; }

    double dots;   // to the hundredth of a millimetre, as the page is scaled
    double paper;  // hundredths of a millimetre
    int room;      // dots that can be printed
    int edge;      // dots of the page before the first of them
};

// The device tells no right or lower margin; they are what the first margin and the printable room
// leave of the paper.
host::Paper paperOf(HDC surface) {
    const Axis x = Axis::across(surface), y = Axis::down(surface);
    const double left = x.edge / x.dots, top = y.edge / y.dots;
    return {x.paper,
            y.paper,
            left,
            top,
            x.paper - left - x.room / x.dots,
            y.paper - top - y.room / y.dots,
            GetDeviceCaps(surface, LOGPIXELSX)};
}

// Draws one page, on as many sheets as PrintedPage gives it. Surface and pages are borrowed and
// must outlive it; its fonts go with it.
class Drawing {
  public:
    Drawing(HDC surface, const Pages& pages, const Page& page)
        : surface_(surface), pages_(pages), page_(page), x_(Axis::across(surface)), y_(Axis::down(surface)) {
        const PrintedPage printed(pages, page, paperOf(surface));
        // The left is measured on the paper, so the edge moves before dots takes on the page's
        // scale. At 600 dots to the inch a left of -100 adds 24 dots to the edge, and everything
        // is drawn that much further left.
        x_.edge -= x_.length(printed.left);
        x_.dots *= printed.scale, y_.dots *= printed.scale;
        sheets_ = printed.sheets;
    }

    bool print() {
        const int edge = y_.edge;
        for (const PrintedPage::Sheet& sheet : sheets_) {
            // Each sheet starts again from the printer's own edge, not from that of the sheet
            // before. What lies above is in the page's measure, so the scaled length() is the
            // right one for it.
            y_.edge = edge + y_.length(sheet.above);
            if (StartPage(surface_) <= 0) return false;
            SetBkMode(surface_, TRANSPARENT);
            SetTextAlign(surface_, TA_LEFT | TA_BASELINE);
            SetPolyFillMode(surface_, WINDING);
            SetStretchBltMode(surface_, HALFTONE);
            for (const Item& item : page_.items)
                if (const std::optional<Item> shown = sheet.shown(item)) draw(*shown);
            if (EndPage(surface_) <= 0) return false;
        }
        return true;
    }

  private:
    COLORREF ink(std::uint32_t color) const {
        // The choice of black or white looks at the colour before it is blended, so it comes
        // first. At 600 dots to the inch 0x80FF0000 stays as it is and becomes red 255, green 127,
        // blue 127.
        color = printedColor(color, GetDeviceCaps(surface_, LOGPIXELSX));
        return RGB(onWhite(color >> 16, color >> 24), onWhite(color >> 8, color >> 24), onWhite(color, color >> 24));
    }

    void draw(const Item& item) {
        switch (item.kind) {
            case Item::text:
                return words(item);
            case Item::box:
                return box(item);
            case Item::bars:
                return bars(item);
            case Item::picture:
                return picture(item);
            case Item::frame:
                return;
        }
    }

    /** Draws each letter where it was laid out, whatever widths the printer has. */
    void words(const Item& item) {
        const Words words = pages_.words(page_, item);
        const Font& font = Font::of(item.face);
        const int width = font.place(words.text, item.spacing, placed_);
        const auto at = [&](int x) { return x_.place(words.x + x * onPaper(item.size) / font.em()); };
        std::wstring letters;
        std::vector<int> steps;
        for (std::size_t i = 0; i < placed_.size(); ++i) {
            letters += wchar_t(placed_[i].letter);
            // A step is the difference of two rounded places, so rounding errors do not add up
            // along the line. Letters that are 10.4 dots apart get steps of 10, 11 and 10.
            steps.push_back(at(i + 1 < placed_.size() ? placed_[i + 1].x : width) - at(placed_[i].x));
        }
        const int height = std::max(1, y_.length(onPaper(item.size)));
        auto [found, isNew] = fonts_.try_emplace({item.face, height}, nullptr, DeleteObject);
        if (isNew) found->second.reset(newFont(item.face, height));
        const HGDIOBJ before = SelectObject(surface_, found->second.get());
        SetTextColor(surface_, ink(item.color));
        ExtTextOutW(surface_, at(0), y_.place(item.y), 0, nullptr, letters.data(), UINT(letters.size()), steps.data());
        // GDI does not delete a font that is still selected, and fonts_ goes before the surface
        // does.
        SelectObject(surface_, before);
    }

    void box(const Item& item) {
        const int left = x_.place(item.x), top = y_.place(item.y);
        const int right = x_.place(item.x + item.width), bottom = y_.place(item.y + item.height);
        // In a box, count is the width of the line and size the radius of the corners. A line
        // needs both a colour and a width.
        const bool edged = item.edge && item.count;
        const Tool brush(item.color ? CreateSolidBrush(ink(item.color)) : GetStockObject(NULL_BRUSH), DeleteObject);
        const Tool pen(CreatePen(edged ? PS_SOLID : PS_NULL, x_.length(item.count), ink(item.edge)), DeleteObject);
        if (!edged && !item.size) return fill({left, top, right, bottom}, brush);
        const HGDIOBJ brushBefore = SelectObject(surface_, brush.get()), penBefore = SelectObject(surface_, pen.get());
        // GDI leaves out the right and lower edges, hence the + 1. It wants the whole axes of the
        // corner's ellipse, hence twice the radius.
        RoundRect(surface_, left, top, right + 1, bottom + 1, x_.length(2 * item.size), y_.length(2 * item.size));
        SelectObject(surface_, brushBefore), SelectObject(surface_, penBefore);
    }

    void bars(const Item& item) {
        const Tool brush(CreateSolidBrush(ink(item.color)), DeleteObject);
        const int left = x_.place(item.x), top = y_.place(item.y);
        // Bars are measured in tenths of the page's unit, from the item's corner. Both ends are
        // rounded from there, so the same symbol gets the same dots wherever it stands on the
        // page.
        for (const Bar& bar : std::span(page_.bars).subspan(item.first, item.count))
            fill({left + x_.length(bar.x / 10.0), top + y_.length(bar.y / 10.0),
                  left + x_.length((bar.x + bar.width) / 10.0), top + y_.length((bar.y + bar.height) / 10.0)},
                 brush);
    }

    /** Fills an area, so that even the thinnest line gets a dot. */
    void fill(RECT area, const Tool& brush) {
        area.right = std::max(area.right, area.left + 1), area.bottom = std::max(area.bottom, area.top + 1);
        FillRect(surface_, &area, static_cast<HBRUSH>(brush.get()));
    }

    void picture(const Item& item) {
        const Picture& picture = pages_.picture(item);
        const auto* from = reinterpret_cast<const BYTE*>(picture.pixels.data());
        std::vector<RGBQUAD> dots(picture.pixels.size() / 4);
        for (int row = picture.height - 1; row >= 0; --row)  // from below: all drivers know that
            for (RGBQUAD& dot : std::span(dots).subspan(std::size_t(row) * picture.width, picture.width)) {
                dot = {onWhite(from[2], from[3]), onWhite(from[1], from[3]), onWhite(from[0], from[3]), 0};
                from += 4;
            }
        // A positive height means that the lowest row comes first, as the loop has filled them: of
        // three rows, the picture's first is the last here.
        const BITMAPINFO form{{sizeof form.bmiHeader, picture.width, picture.height, 1, 32, BI_RGB, 0, 0, 0, 0, 0}, {}};
        StretchDIBits(surface_, x_.place(item.x), y_.place(item.y), x_.length(item.width), y_.length(item.height), 0, 0,
                      picture.width, picture.height, dots.data(), &form, DIB_RGB_COLORS, SRCCOPY);
    }

    HDC surface_;
    const Pages& pages_;
    const Page& page_;
    Axis x_, y_;
    std::vector<PrintedPage::Sheet> sheets_;
    std::vector<Font::Placed> placed_;
    std::map<std::pair<Face, int>, Tool> fonts_;
};

/** Prints what was made for a text printer, in letters of one width: ten to the inch, or more where a line needs it. */
class Typewriter {
  public:
    // The order of the members matters: step_ needs the axes, line_ needs step_, and the font
    // needs line_. At 600 dots to the inch with 4800 dots of room, 80 columns get steps of 60 dots
    // and lines of 100, while 132 columns get 36 and 60. The columns must not be 0.
    Typewriter(HDC surface, int columns)
        : surface_(surface),
          across_(Axis::across(surface)),
          down_(Axis::down(surface)),
          step_(std::max(1, std::min(across_.room / columns, across_.length(inch / 10)))),
          line_(std::max(1, down_.length(step_ / across_.dots * 10 / 6))),
          letters_(
              CreateFontW(-line_ * 9 / 10, 0, 0, 0, FW_NORMAL, FALSE, FALSE, FALSE, ANSI_CHARSET, OUT_TT_ONLY_PRECIS,
                          CLIP_DEFAULT_PRECIS, PROOF_QUALITY, FIXED_PITCH | FF_MODERN, L"Courier New"),
              DeleteObject) {}

    // A new sheet begins at each line whose number is a multiple of what one sheet holds. The loop
    // runs once even for an empty text, so that the last EndPage has a page to end.
    bool print(std::string_view text) {
        text = text.substr(0, text.find_last_not_of('\n') + 1);
        const int most = std::max(1, down_.room / line_);
        int number = 0;
        do {
            const std::size_t end = std::min(text.find('\n'), text.size());
            if (number % most == 0 && ((number && EndPage(surface_) <= 0) || !start())) return false;
            write(host::toPath(text.substr(0, end)), number++ % most * line_);
            text.remove_prefix(std::min(end + 1, text.size()));
        } while (!text.empty());
        return EndPage(surface_) > 0;
    }

  private:
    bool start() {
        if (StartPage(surface_) <= 0) return false;
        SelectObject(surface_, letters_.get());
        SetBkMode(surface_, TRANSPARENT);
        return true;
    }
    void write(const std::wstring& line, int top) const {
        // One step for all letters keeps the columns in line, whatever widths the font found has.
        const std::vector<int> steps(line.size(), step_);
        ExtTextOutW(surface_, 0, top, 0, nullptr, line.data(), UINT(line.size()), steps.data());
    }

    HDC surface_;
    const Axis across_, down_;
    const int step_, line_;  // dots
    const Tool letters_;
};

// The paper has to be measured before it is known whether to turn it, so a first surface may give
// way to a turned one. The first page wanted decides this for the whole job.
Surface surfaceFor(const Pages& pages, const Page& page, const host::PrintJob& job) {
    Surface surface(host::printerSurface(job, false), DeleteDC);
    if (surface && turnsPaper(pages, page, paperOf(surface.get()))) surface.reset(host::printerSurface(job, true));
    return surface;
}

}  // namespace

// All pages and copies go into one document. A copy is made by drawing the pages again, and a
// number below one counts as one. Without pages no document is begun, and the answer is empty.
std::string onPrinter(const Pages& pages, const std::vector<std::size_t>& only, const host::PrintJob& job) {
    const std::vector<std::size_t> wanted = only.empty() ? pageRange("", pages.size()) : only;
    if (wanted.empty()) return {};
    const auto printAll = [&](HDC surface) {
        if (pages.columns) return Typewriter(surface, pages.columns).print(plainText(pages));
        return std::ranges::all_of(wanted,
                                   [&](std::size_t page) { return Drawing(surface, pages, pages[page]).print(); });
    };
    const Surface surface = surfaceFor(pages, pages[wanted[0]], job);
    const std::wstring title = host::toPath(job.title);
    const DOCINFOW about{sizeof about, title.c_str(), nullptr, nullptr, 0};
    if (!surface || StartDocW(surface.get(), &about) <= 0) return host::lastRefusal(job);
    for (int copy = 0; copy < std::max(1, job.copies); ++copy)
        if (!printAll(surface.get())) {
            // The words are fetched before AbortDoc, which may change the system's last error.
            const std::string trouble = host::lastRefusal(job);
            AbortDoc(surface.get());
            return trouble;
        }
    return EndDoc(surface.get()) > 0 ? std::string() : host::lastRefusal(job);
}

}  // namespace print
