/*
 * Encodes a text with Zint and turns the symbol's modules into black rectangles on a page. The
 * kind is looked up by name and the text encoded; then the module size is chosen from the box, the
 * bars are added, and the item is shrunk to what they fill and aligned in its box.
 */
#include "runtime/print/codes.h"

#include <zint.h>

#include <algorithm>
#include <cmath>
#include <memory>

namespace print {
namespace {

struct CodeKind {
    std::string_view name;
    int symbology;
    bool square;  // modules are as high as wide
};
// The first entry is also the fallback for unknown names and for texts that a kind refuses, so
// code128 must stay first.
constexpr CodeKind kinds[] = {{"code128", BARCODE_CODE128, false}, {"code39", BARCODE_CODE39, false},
                              {"ean13", BARCODE_EANX, false},      {"ean8", BARCODE_EANX, false},
                              {"upca", BARCODE_UPCA, false},       {"itf", BARCODE_C25INTER, false},
                              {"qr", BARCODE_QRCODE, true},        {"datamatrix", BARCODE_DATAMATRIX, true},
                              {"pdf417", BARCODE_PDF417, false}};

using Symbol = std::unique_ptr<zint_symbol, decltype([](zint_symbol* symbol) { ZBarcode_Delete(symbol); })>;

Symbol encoded(const CodeKind& kind, const std::string& text) {
    Symbol symbol(ZBarcode_Create());
    symbol->symbology = kind.symbology;
    symbol->input_mode = UNICODE_MODE;
    if (kind.symbology == BARCODE_QRCODE) symbol->option_1 = 2;  // a quarter may be dirty
    const int result = ZBarcode_Encode(symbol.get(), reinterpret_cast<const unsigned char*>(text.data()),
                                       static_cast<int>(text.size()));
    // Results below ZINT_ERROR are mere warnings, and their symbol is used.
    return result < ZINT_ERROR ? std::move(symbol) : nullptr;
}

bool black(const zint_symbol& symbol, int row, int column) {
    // Eight modules share a byte, lowest bit first: column 10 is bit 2 of byte 1.
    return symbol.encoded_data[row][column >> 3] >> (column & 7) & 1;
}

constexpr double dot = 25'400.0 / 203;  // thousandths of a millimetre
constexpr double widest = 3;            // dots: wider bars only take room

/** The width of a barcode's module in whole printer dots, or all the room when not even one dot fits. */
double moduleOf(double room, int modules) {
    // With 40,000 of room and 101 modules, 396 is possible, which is 3.17 dots, so a module gets 3
    // dots or 375. The 0.01 keeps a rounding error from costing a whole dot.
    const double most = room / modules;
    return most < dot ? most : std::floor(most / dot + 0.01) * dot;
}

}  // namespace

bool addCode(std::string_view type, const std::string& text, Item item, Page& page) {
    if (text.empty()) return false;
    const auto wanted = std::ranges::find(kinds, type, &CodeKind::name);
    const CodeKind* kind = wanted == std::end(kinds) ? kinds : wanted;
    Symbol symbol = encoded(*kind, text);
    if (!symbol) symbol = encoded(*(kind = kinds), text);
    if (!symbol || symbol->width < 1 || symbol->rows < 1) return false;

    const int width = symbol->width, rows = symbol->rows;
    double module = moduleOf(item.width * 10.0, width), high = item.height * 10.0 / rows;
    // A square module must fit both ways, so the tighter direction decides.
    module = kind->square ? std::min(module, moduleOf(item.height * 10.0, rows)) : std::min(module, widest * dot);
    if (kind->square) high = module;
    const auto at = [](double place) { return static_cast<std::int32_t>(std::lround(place)); };
    item.kind = Item::bars;
    item.first = static_cast<std::uint32_t>(page.bars.size());
    for (int row = 0; row < rows; ++row)
        for (int from = 0, to; from < width; from = to) {
            // Neighbouring modules of one colour are joined into a single bar.
            for (to = from + 1; to < width && black(*symbol, row, to) == black(*symbol, row, from);) ++to;
            if (!black(*symbol, row, from)) continue;
            // Edges are rounded, not widths, so errors do not add up and adjoining rows meet.
            const std::int32_t x = at(from * module), y = at(row * high);
            page.bars.push_back({x, y, at(to * module) - x, at((row + 1) * high) - y});
        }
    const std::size_t count = page.bars.size() - item.first;
    // An item counts its bars in 16 bits; on overflow the page gets back its former bars.
    if (count > 0xFFFF) {
        page.bars.resize(item.first);
        return false;
    }
    item.count = static_cast<std::uint16_t>(count);
    const int used = at(width * module / 10), tall = at(rows * high / 10);
    // The anchor is 0, 1 or 2 for left, middle or right: with 100 to spare, 1 moves the code by
    // 50. The size does the same vertically, and both are then cleared as used up.
    item.x += (item.width - used) * item.anchor / 2;
    item.y += (item.height - tall) * item.size / 2;
    item.width = used;
    item.height = tall;
    item.anchor = 0;
    item.size = 0;
    page.items.push_back(item);
    return true;
}

}  // namespace print
