#include <algorithm>
#include <numeric>
#include <utility>

#include "runtime/print/font.h"
#include "runtime/print/layout.h"
#include "runtime/values/text.h"

/**
 * The same format in the character cells of a text printer. The roll has no end. Until all rows are known, an item tells
 * only its line and its object; then the objects get their columns, from what the widest text of each needs.
 */
namespace print {
namespace {

constexpr int cell = 100;       // the length of a cell in an item
constexpr int sameLine = 200;   // texts whose middles differ by less stand beside each other
constexpr int decoration = 20;  // thinner lines are left out
constexpr int longestCode = 24;

enum Content : std::uint16_t { words, code, amount, rule };  // of an item, as its size tells

int lengthOf(std::string_view text) { return static_cast<int>(qv::length(text)); }
bool isDigit(char c) { return c >= '0' && c <= '9'; }

/** Cuts a text that is too long, with a sign, and never within a number that stands among its words. */
std::string cut(const std::string& text, int room, Content content) {
    if (lengthOf(text) <= room) return text;
    if (content == amount) return std::string(static_cast<std::size_t>(std::clamp(room, 1, 4)), '#');
    std::string_view kept = qv::first(text, static_cast<std::size_t>(std::max(0, room - 1)));
    const std::size_t blank = kept.rfind(' ');
    const std::string_view word = std::string_view(text).substr(blank == kept.npos ? 0 : blank + 1);
    if (blank != kept.npos && std::ranges::any_of(word.substr(0, word.find(' ')), isDigit) && text[kept.size()] != ' ')
        kept = kept.substr(0, blank);
    return std::string(qv::clip(kept)) + "…";
}

/** What all rows tell about an object of the format. */
struct Extent {
    int left = 0, right = 0;     // on paper
    int figures = 0, words = 0;  // letters of the widest text that must stand whole, and of the others
    int begin = 0, end = 0;      // its columns
    bool used = false;
};

/**
 * Moves the edges of the objects, which keep their order, until each has the letters that it needs and a blank. Where the
 * line is too short for that, the names get less; where it still is, the widest figures do.
 */
class Fitting {
  public:
    Fitting(std::vector<Extent>& extents, int width, int columns) : width_(width), columns_(columns) {
        for (Extent& extent : extents)
            if (extent.used) all_.push_back(&extent);
        for (const Extent* extent : all_) edges_.insert(edges_.end(), {extent->left, extent->right});
        std::ranges::sort(edges_);
        edges_.erase(std::ranges::unique(edges_).begin(), edges_.end());
        for (const Extent* extent : all_) {
            const auto place = [&](int edge) {
                return static_cast<std::size_t>(std::ranges::lower_bound(edges_, edge) - edges_.begin());
            };
            spans_.push_back({place(extent->left), place(extent->right), 0});
        }
    }

    void fit() {
        constexpr int readable = 6;  // letters of a name
        int share = whole, fewest = readable, most = columns_;
        // Long names give way first, then all names, and the figures last.
        while (!fits(share, fewest, most) && most > 1) {
            int& givesWay = share > 0 ? share : fewest > 1 ? fewest : most;
            --givesWay;
        }
        while (fewest < readable && fits(share, fewest + 1, most)) ++fewest;  // what the shorter figures leave
        fits(share, fewest, most);
        std::vector<int> at(edges_.size());
        for (std::size_t edge = 0; edge < edges_.size(); ++edge) {
            int least = edge ? at[edge - 1] : 0;
            for (const Span& span : spans_)
                if (span.right == edge && span.left < edge) least = std::max(least, at[span.left] + span.need);
            at[edge] = std::max(0, std::min(latest_[edge], std::max(least, edges_[edge] * (columns_ + 1) / width_)));
        }
        for (std::size_t i = 0; i < all_.size(); ++i) {
            all_[i]->begin = at[spans_[i].left];
            all_[i]->end = std::max(all_[i]->begin + 1, at[spans_[i].right] - 1);
        }
    }

  private:
    static constexpr int whole = 20;  // the shares of their need that names get

    struct Span {
        std::size_t left, right;  // its edges
        int need;
    };

    /** Finds the last column where each edge may stand. False: the first would have to begin before the line. */
    bool fits(int share, int fewest, int most) {
        for (std::size_t i = 0; i < all_.size(); ++i) {
            const int words = std::min(all_[i]->words, columns_);
            spans_[i].need =
                std::max({std::min(all_[i]->figures, most), words * share / whole, std::min(words, fewest)});
            if (spans_[i].need) ++spans_[i].need;  // the blank
        }
        latest_.assign(edges_.size(), columns_ + 1);
        for (std::size_t edge = edges_.size(); edge-- > 0;) {
            if (edge + 1 < edges_.size()) latest_[edge] = latest_[edge + 1];
            for (const Span& span : spans_)
                if (span.left == edge && span.right > edge)
                    latest_[edge] = std::min(latest_[edge], latest_[span.right] - span.need);
        }
        return latest_.empty() || latest_.front() >= 0;
    }

    const int width_, columns_;
    std::vector<Extent*> all_;
    std::vector<int> edges_;  // on paper
    std::vector<Span> spans_;
    std::vector<int> latest_;
};

class CellLayout final : public TextLayout {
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
            for (++line; last < blocks_.size() && sharesLine(first, last); ++last)
                for (std::size_t i = 0; i < first; ++i)  // below what stands above it
                    if (blocks_[i].over(blocks_[last])) line = std::max(line, blocks_[i].end);
            for (; first < last; ++first) end = std::max(end, put(blocks_[first], line, page, y));
        }
        return end * cell;
    }

    Page placed(const Page& laid) override {
        if (!placed_) place();
        placed_ = true;
        Page page;
        page.width = laid.width;
        page.height = laid.height;
        page.document = laid.document;
        const std::vector<int> next = columnsOfNext(laid);
        for (std::size_t i = 0; i < laid.items.size(); ++i) {
            Item item = laid.items[i];
            const Extent& extent = extents_[item.object];
            int room = std::max(1, extent.end - extent.begin);
            if (item.size == words && !item.anchor) room = std::max(room, next[i] - 1 - extent.begin);
            const auto content = static_cast<Content>(std::exchange(item.size, std::uint16_t(0)));
            const std::string text = content == rule ? std::string(static_cast<std::size_t>(room), '-')
                                                     : cut(laid.texts.substr(item.first, item.count), room, content);
            const int length = lengthOf(text);
            item.x = (extent.begin + (room - length) * item.anchor / 2) * cell;
            item.width = length * cell;
            item.first = static_cast<std::uint32_t>(page.texts.size());
            item.count = static_cast<std::uint16_t>(text.size());
            if (text.find(pagesMark) == text.npos) item.anchor = 0;
            page.texts += text;
            page.items.push_back(item);
        }
        return page;
    }

  private:
    struct Block {
        int middle, left, right;  // of the first line; columns as on paper
        int across;
        std::uint16_t object;
        std::vector<std::pair<std::string, Content>> lines;
        int end = 0;

        bool over(const Block& other) const { return left < other.right && other.left < right; }
        bool isRule() const { return lines.front().second == rule; }
    };

    /** For each text the column of the next one in its line. Words run on to there, as nothing stands in their way. */
    std::vector<int> columnsOfNext(const Page& laid) const {
        const auto begin = [&](std::size_t item) { return extents_[laid.items[item].object].begin; };
        std::vector<std::size_t> order(laid.items.size());
        std::iota(order.begin(), order.end(), std::size_t(0));
        std::ranges::sort(order, {}, [&](std::size_t item) { return std::pair(laid.items[item].y, begin(item)); });
        std::vector<int> next(order.size(), columns_ + 1);
        for (std::size_t i = 1; i < order.size(); ++i)
            if (laid.items[order[i]].y == laid.items[order[i - 1]].y) next[order[i - 1]] = begin(order[i]);
        return next;
    }

    /** Whether a block stands beside those from `first` on. A rule shares no cells with the text that it underlines. */
    bool sharesLine(std::size_t first, std::size_t block) const {
        const Block& own = blocks_[block];
        if (own.middle - blocks_[first].middle >= sameLine) return false;
        return std::none_of(blocks_.begin() + static_cast<std::ptrdiff_t>(first),
                            blocks_.begin() + static_cast<std::ptrdiff_t>(block),
                            [&own](const Block& other) { return (own.isRule() || other.isRule()) && own.over(other); });
    }

    int column(int place) const { return std::clamp((place * columns_ + width_ / 2) / width_, 0, columns_); }

    void add(const Part& part, const qv::Source& row) {
        const Look& look = lookOf(part, plan_.colors, row, own_);
        const Box& place = part.place;
        Block block{place.top, column(place.left), column(place.right()), look.across, part.object, {}};
        if (part.kind == Part::line && place.width > place.height && look.thickness >= decoration) {
            block.lines.emplace_back("-", rule);
        } else if (part.kind == Part::text) {
            block.middle += std::min(place.height, static_cast<int>(onPaper(look.size * look.leading / 100))) / 2;
            for (const Writer::Written& written : writer_.lines(part, look.upper, row))
                text(written, look, std::max(1, block.right - block.left), block);
        }
        if (block.lines.empty()) return;
        if (extents_.size() <= part.object) extents_.resize(part.object + std::size_t(1));
        Extent& extent = extents_[part.object];
        extent.left = std::clamp(place.left, 0, width_);
        extent.right = std::clamp(place.right(), 0, width_);
        extent.used = true;
        for (const auto& [line, content] : block.lines)
            if (content != rule) {
                int& need = content == words ? extent.words : extent.figures;
                need = std::max(need, lengthOf(line));
            }
        blocks_.push_back(std::move(block));
    }

    static void text(const Writer::Written& written, const Look& look, int room, Block& block) {
        const std::string& text = written.text;
        const bool isCode = text.find(' ') == text.npos && std::ranges::any_of(text, isDigit);
        const Content content = written.amount                                                 ? amount
                                : written.figures || (isCode && lengthOf(text) <= longestCode) ? code
                                                                                               : words;
        if (written.amount || (!look.wrap && !look.grow) || lengthOf(text) <= room) {
            block.lines.emplace_back(text, content);
            return;
        }
        std::vector<std::string_view> parts;
        wrap(text, room, lengthOf, parts);
        for (const std::string_view part : parts) block.lines.emplace_back(qv::clip(part), content);
    }

    int put(Block& block, int line, Page& page, int y) const {
        for (const auto& [text, content] : block.lines) {
            Item item;
            item.y = y + line++ * cell;
            item.color = 0xFF000000;
            item.first = static_cast<std::uint32_t>(page.texts.size());
            item.count = static_cast<std::uint16_t>(std::min<std::size_t>(text.size(), 0xFFFF));
            item.size = content;
            item.object = block.object;
            item.anchor = static_cast<std::uint8_t>(block.across);
            page.texts.append(text, 0, item.count);
            page.items.push_back(item);
        }
        return block.end = line;
    }

    /** A receipt, which is designed for few letters, stays as it is unless it would lose a figure. */
    void place() {
        bool fits = !plan_.sheet.height;
        for (Extent& extent : extents_) {
            extent.begin = column(extent.left);
            extent.end = column(extent.right);
            fits &= extent.figures <= std::max(1, extent.end - extent.begin);
        }
        if (!fits) Fitting(extents_, width_, columns_).fit();
    }

    const Plan& plan_;
    const int columns_, width_;
    Writer writer_;
    Look own_;
    std::vector<Block> blocks_;
    std::vector<Extent> extents_;  // by object
    bool placed_ = false;
};

}  // namespace

std::unique_ptr<TextLayout> textLayout(const Plan& plan, int columns) {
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
