#include <algorithm>

#include "runtime/print/font.h"
#include "runtime/print/layout.h"
#include "runtime/values/text.h"

/** The same format in the character cells of a text printer. Lengths are hundredths of a cell, the roll has no end. */
namespace print {
namespace {

constexpr int cell = 100;
constexpr int sameLine = 200;   // texts whose middles differ by less stand beside each other
constexpr int decoration = 20;  // thinner lines are left out

class CellLayout final : public Layout {
  public:
    CellLayout(const Plan& plan, int columns)
        : plan_(plan), columns_(columns), width_(std::max(1, plan.sheet.width - plan.sheet.left - plan.sheet.right)) {}

    Sheet sheet() const override {
        Sheet sheet;
        sheet.width = columns_ * cell;
        return sheet;
    }
    int heightOf(const Strip&) const override { return 0; }

    int lay(const Strip& strip, const qv::Source& row, Page& page, int, int y) override {
        if (strip.kind == BandKind::background) return 0;  // a cell holds one letter
        blocks_.clear();
        for (const Part& part : strip.parts)
            if (part.when.empty() || part.when.holds(row)) add(part, row);
        std::ranges::stable_sort(blocks_, {}, &Block::middle);
        int end = 0, line = -1;
        for (std::size_t first = 0; first < blocks_.size();) {
            std::size_t last = first;
            for (++line; last < blocks_.size() && blocks_[last].middle - blocks_[first].middle < sameLine; ++last)
                for (std::size_t i = 0; i < first; ++i)  // below what stands above it
                    if (blocks_[i].left < blocks_[last].right && blocks_[last].left < blocks_[i].right)
                        line = std::max(line, blocks_[i].end);
            for (; first < last; ++first) end = std::max(end, put(blocks_[first], line, page, y));
        }
        return end * cell;
    }

  private:
    struct Block {
        int middle, left, right;  // of the first line; columns
        int across;
        std::uint16_t object;
        std::vector<std::string> lines;
        int end = 0;
    };

    int column(int place) const { return std::clamp((place * columns_ + width_ / 2) / width_, 0, columns_); }

    void add(const Part& part, const qv::Source& row) {
        const Look& look = lookOf(part, plan_.colors, row, own_);
        const Box& place = part.place;
        Block block{place.top, column(place.left), column(place.right()), look.across, part.object, {}};
        const int room = std::max(1, block.right - block.left);
        if (part.kind == Part::line && place.width > place.height && look.thickness >= decoration) {
            block.lines.emplace_back(static_cast<std::size_t>(room), '-');
        } else if (part.kind == Part::text) {
            block.middle += std::min(place.height, static_cast<int>(onPaper(look.size * look.leading / 100))) / 2;
            for (const Writer::Written& written : writer_.lines(part, look.upper, row))
                text(written, look, room, block);
        }
        if (!block.lines.empty()) blocks_.push_back(std::move(block));
    }

    void text(const Writer::Written& written, const Look& look, int room, Block& block) {
        const auto length = [](std::string_view text) { return static_cast<int>(qv::length(text)); };
        if (length(written.text) <= room) {
            block.lines.push_back(written.text);
        } else if (written.amount) {
            block.lines.emplace_back(static_cast<std::size_t>(std::min(room, 4)), '#');
        } else if (look.wrap || look.grow) {
            parts_.clear();
            wrap(written.text, room, length, parts_);
            for (const std::string_view part : parts_) block.lines.emplace_back(qv::clip(part));
        } else {
            block.lines.emplace_back(qv::first(written.text, static_cast<std::size_t>(room)));
        }
    }

    int put(Block& block, int line, Page& page, int y) const {
        for (const std::string& text : block.lines) {
            const int length = static_cast<int>(qv::length(text));
            Item item;
            item.x = (block.left + (block.right - block.left - length) * block.across / 2) * cell;
            item.y = y + line++ * cell;
            item.width = length * cell;
            item.color = 0xFF000000;
            item.first = static_cast<std::uint32_t>(page.texts.size());
            item.count = static_cast<std::uint16_t>(std::min<std::size_t>(text.size(), 0xFFFF));
            item.object = block.object;
            if (text.find(pagesMark) != text.npos) item.anchor = static_cast<std::uint8_t>(block.across);
            page.texts.append(text, 0, item.count);
            page.items.push_back(item);
        }
        return block.end = line;
    }

    const Plan& plan_;
    const int columns_, width_;
    Writer writer_;
    Look own_;
    std::vector<Block> blocks_;
    std::vector<std::string_view> parts_;
};

}  // namespace

std::unique_ptr<Layout> textLayout(const Plan& plan, int columns) {
    return std::make_unique<CellLayout>(plan, columns);
}

std::string plainText(const Pages& pages) {
    std::string text;
    for (std::size_t number = 0; number < pages.size(); ++number) {
        const Page& page = pages[number];
        std::vector<const Item*> items;
        for (const Item& item : page.items) items.push_back(&item);
        std::ranges::stable_sort(items, {}, [](const Item* item) { return std::pair(item->y, item->x); });
        int line = 0, column = 0;
        for (const Item* item : items) {
            const Words words = pages.words(page, *item);
            for (; line < item->y / cell; ++line, column = 0) text += '\n';
            for (; column < words.x / cell; ++column) text += ' ';
            text += words.text;
            column += static_cast<int>(qv::length(words.text));
        }
        for (; line < page.height / cell; ++line) text += '\n';
    }
    return text;
}

}  // namespace print
