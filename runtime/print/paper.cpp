/*
 * Turns the parts of a band into items on a page: lines, boxes, pictures, codes and texts. lay()
 * first puts each part where the plan has it and notes in laid_ which items it made and how high
 * it came out. Only if a height changed, or a part of a band that closes up printed nothing, does
 * arrange() go over the band and shift the items already made. Page, row and working lists are
 * members that belong to the running call of lay(), so one object serves one call at a time.
 */
#include <algorithm>
#include <cmath>
#include <map>

#include "runtime/host/chosen_file.h"
#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/print/codes.h"
#include "runtime/print/font.h"
#include "runtime/print/layout.h"
#include "runtime/values/text.h"

namespace print {
namespace {

constexpr int smallestAmount = 70;  // percent of its size, before it becomes ####
constexpr int smallestText = 50;    // of one that may shrink, before it is cut

/** Loads a picture, which is read and scaled once per process, and again when its file changes. */
std::shared_ptr<const Picture> keptPicture(const std::filesystem::path& file) {
    struct Kept {
        std::filesystem::file_time_type time;
        std::shared_ptr<const Picture> picture;
    };
    static std::mutex mutex;
    static std::map<std::filesystem::path, Kept> all;
    std::error_code missing;
    const auto time = std::filesystem::last_write_time(file, missing);
    if (missing) return nullptr;
    // Held while loading as well, so that two threads do not load the same file side by side.
    const std::lock_guard lock(mutex);
    Kept& kept = all[file];
    // A file that gave no picture is tried again at each call. As long as a file stays the same,
    // callers get the same pointer, by which Pages::addPicture recognises a picture it already
    // has.
    if (!kept.picture || kept.time != time) kept = {time, pictureFrom(host::fromPath(file))};
    return kept.picture;
}

class PaperLayout final : public Layout {
  public:
    PaperLayout(const Plan& plan, Pages& pages) : plan_(plan), pages_(pages) {}

    Sheet sheet() const override { return plan_.sheet; }
    int heightOf(const Strip& strip) const override { return strip.height; }

    // Answers the designed height unless something has to move. The items of each part form an
    // unbroken range in the page, from first up to end, which lets arrange() shift them later.
    int lay(const Strip& strip, const qv::Source& row, Page& page, int x, int y) override {
        page_ = &page;
        row_ = &row;
        x_ = x;
        y_ = y;
        closing_ = strip.close;
        laid_.clear();
        bool moves = false;
        for (const Part& part : strip.parts) {
            Laid laid{&part, page.items.size(), 0, 0, 0, part.place.height, false};
            // Hidden means that the condition does not hold or that there was nothing to print.
            // Such a part can give up its room, though only in a band that closes up.
            laid.hidden = (!part.when.empty() && !part.when.holds(row)) || !put(part, laid);
            // Comes after put(), which may have changed the height, and before the end is noted,
            // so that the frame moves with its part. Hidden parts get one too.
            if (plan_.frames) frame(part, laid.height);
            laid.end = page.items.size();
            moves |= laid.height != part.place.height || (strip.close && laid.hidden);
            laid_.push_back(laid);
        }
        return moves ? arrange(strip) : strip.height;
    }

  private:
    struct Laid {
        const Part* part;
        std::size_t first, end;  // its items
        // Set by settle() and perhaps lowered by row(); they mean nothing before arrange() runs.
        int top, bottom;         // where it comes to stand in the band
        int height;              // with all its lines
        bool hidden;
        bool stretches() const { return part->look.stretch; }
    };

    // ---- objects

    bool put(const Part& part, Laid& laid) {
        const Look& look = lookOf(part, plan_.colors, *row_, own_);
        Item item;
        item.object = part.object;
        item.x = x_ + part.place.left;
        item.y = y_ + part.place.top;
        item.width = part.place.width;
        item.height = part.place.height;
        item.color = look.color;
        switch (part.kind) {
            case Part::text:
                return text(part, look, item, laid);
            // A line is painted as a thin box: its smaller side becomes the thickness, so one of
            // 5000 by 0 with thickness 15 turns into a bar of 5000 by 15.
            case Part::line:
                (item.height <= item.width ? item.height : item.width) = look.thickness;
                break;
            case Part::box:
                shape(look, item);
                break;
            case Part::image:
                return image(part, look, item);
            case Part::code: {
                const auto& lines = writer_.lines(part, false, *row_);
                // The item's anchor and size serve here to hand the alignment to addCode.
                item.anchor = static_cast<std::uint8_t>(look.across);
                item.size = static_cast<std::uint16_t>(look.down);
                return !lines.empty() && addCode(look.code, lines[0].text, item, *page_);
            }
        }
        item.kind = Item::box;
        page_->items.push_back(item);
        return true;
    }

    void frame(const Part& part, int height) {
        Item& item = page_->items.emplace_back();
        item.kind = Item::frame;
        item.object = part.object;
        item.x = x_ + part.place.left;
        item.y = y_ + part.place.top;
        item.width = part.place.width;
        item.height = height;
    }

    static void shape(const Look& look, Item& item) {
        item.kind = Item::box;
        item.color = look.fill;
        item.edge = look.edge;
        // Without a colour the edge has no width either, whatever thickness the look gives.
        item.count = look.edge ? static_cast<std::uint16_t>(look.thickness) : 0;
        item.size = static_cast<std::uint16_t>(look.radius);
    }

    /** A name that only a slash precedes counts as one without a folder: so the company's logo was stored for long. */
    std::filesystem::path pictureFile(const std::string& name) const {
        const std::filesystem::path file = host::findChosen(name, plan_.folder);
        // bare is where the name proper begins: 0 in "logo.png", 1 in "/logo.png", 4 in
        // "img/logo.png". Only the first two are looked for among the plan's pictures, and only if
        // the file is not found where its name says.
        const std::size_t slash = name.find_last_of("/\\"), bare = slash == name.npos ? 0 : slash + 1;
        std::error_code ignored;
        if (bare > 1 || plan_.pictures.empty() || std::filesystem::exists(file, ignored)) return file;
        return host::find(name.substr(bare), plan_.pictures);
    }

    // Answers false when there is no name or no picture to show, which makes the part hidden and
    // lets besideMissing() fill its place.
    bool image(const Part& part, const Look& look, Item item) {
        const auto& lines = writer_.lines(part, false, *row_);
        if (lines.empty()) return false;
        const auto picture = keptPicture(pictureFile(lines[0].text));
        if (!picture || !picture->width || !picture->height) return false;
        // The smaller scale keeps the proportions: a picture of 400 by 200 in a place of 3000 by
        // 3000 becomes 3000 by 1500, and centred vertically it starts 750 lower.
        const double scale = std::min(double(item.width) / picture->width, double(item.height) / picture->height);
        const int width = static_cast<int>(picture->width * scale), height = static_cast<int>(picture->height * scale);
        item.x += (item.width - width) * look.across / 2;
        item.y += (item.height - height) * look.down / 2;
        item.width = width;
        item.height = height;
        item.kind = Item::picture;
        item.first = pages_.addPicture(picture);
        page_->items.push_back(item);
        return true;
    }

    // ---- texts

    bool text(const Part& part, const Look& look, Item item, Laid& laid) {
        const auto& written = writer_.lines(part, look.upper, *row_);
        if (written.empty()) return false;
        const Font& font = Font::of(look.face);
        const double size = onPaper(look.size), unit = size / font.em(), line = size * look.leading / 100;
        const int room = std::max(1, item.width - 2 * look.pad);
        const auto measure = [&](std::string_view text) {
            return static_cast<int>(std::lround(font.width(text, look.spacing) * unit));
        };
        // The parts are views into the writer's lines, so the writer must not be asked for another
        // object until this one is laid out.
        parts_.clear();
        for (const Writer::Written& one : written) {
            // An amount is kept in one piece, as words() makes it smaller rather than breaking it.
            if ((look.wrap || look.grow) && !one.amount)
                wrap(one.text, room, measure, parts_);
            else
                parts_.push_back(one.text);
        }
        // How many lines the design has room for, at least one. The 0.2 forgives a place drawn a
        // little too low: 780 with lines of 400 counts as two.
        const int designed = std::max(1, static_cast<int>(item.height / line + 0.2));
        const int lines = static_cast<int>(parts_.size()), shown = look.grow ? lines : std::min(lines, designed);
        // In a band that closes up this can be negative: with room for three lines of 400 and one
        // written, the object gives back 800.
        if (look.grow && (lines > designed || closing_))
            laid.height += static_cast<int>(std::lround((lines - designed) * line));
        // Replaces the height worked out above, for this place had no room for even one line: two
        // lines of 400 take 900 with the quarter line added.
        if (look.grow && item.height < line / 2)  // drawn flat, to take room only when it says something
            laid.height = static_cast<int>(std::lround(lines * line + line / 4));

        // The ground is added before the words so that it lies beneath them, and it covers the
        // height after growing.
        if (look.fill || look.edge) {
            Item ground = item;
            shape(look, ground);
            ground.height = std::max(item.height, laid.height);
            page_->items.push_back(ground);
        }
        // From the top of a line to its base line, with the letters centred in it: a line of 400
        // with 300 above the base line and 80 below gives 310.
        const double above = (line - (font.ascent() + font.descent()) * unit) / 2 + font.ascent() * unit;
        double top = item.y + above;
        // Counts no more lines than were designed, so that a text that grows extends downwards
        // instead of rising above its place.
        top += (item.height - std::min(lines, designed) * line) * look.down / 2;
        item.kind = Item::text;
        item.face = look.face;
        item.spacing = static_cast<std::int16_t>(look.spacing);
        item.height = 0;
        item.x += look.pad;
        const bool amount = written.size() == 1 && written[0].amount;
        for (int i = 0; i < shown; ++i) {
            item.size = static_cast<std::uint16_t>(look.size);
            item.y = static_cast<int>(std::lround(top + i * line));
            std::string_view text = parts_[static_cast<std::size_t>(i)];
            // The last line shown, when more would follow, is taken with the rest of its text, so
            // that words() can fill the line and end it in "…".
            const bool goesOn = i + 1 == shown && shown < lines;
            if (goesOn) text = restOf(text, written);
            words(text, goesOn, amount, room, look, item);
        }
        return true;
    }

    /** From the start of a wrapped line to the end of its text. */
    static std::string_view restOf(std::string_view line, const std::vector<Writer::Written>& written) {
        // Finds the text that a line belongs to by its address, which works because wrapping makes
        // views and no copies. A line found in none is returned as it is.
        for (const auto& [text, amount, figures] : written)
            if (line.data() >= text.data() && line.data() < text.data() + text.size())
                return std::string_view(text).substr(static_cast<std::size_t>(line.data() - text.data()));
        return line;
    }

    /** Lays out one line of text. An amount is never cut: it gets smaller, then ####. Other texts end in "…". */
    void words(std::string_view text, bool goesOn, bool amount, int room, const Look& look, Item item) {
        const Font& font = Font::of(look.face);
        // Reads the item's size at each call, so that measuring again after the size is reduced
        // gives the new width.
        const auto measure = [&](std::string_view words) {
            return static_cast<int>(std::lround(font.width(words, look.spacing) * onPaper(item.size) / font.em()));
        };
        std::string cut;
        int width = measure(text);
        if ((amount || look.shrink) && width > room) {
            const int least = look.size * (amount ? smallestAmount : smallestText) / 100;
            // An amount of size 1000 and width 2500 in a room of 2000 goes down to 800. At a width
            // of 4000 it would need 500, stops at 700, is still too wide and becomes "####".
            item.size = static_cast<std::uint16_t>(std::max(look.size * room / width, least));
            width = measure(text);
        }
        if (amount && width > room) {
            text = "####";
            // Limited to the room, or the shift below would move the text out of its place to the
            // left.
            width = std::min(measure(text), room);
        } else if (!amount && (goesOn || width > room)) {
            cut = shortened(text, font, item.size, look.spacing, room);
            width = measure(cut);
            text = cut;
        }
        if (text.empty()) return;
        // The width will change when the number of pages is filled in; Pages::words needs the
        // alignment to keep the right edge or the centre in place.
        if (text.find(pagesMark) != text.npos) item.anchor = static_cast<std::uint8_t>(look.across);
        item.x += (room - width) * look.across / 2;
        item.width = width;
        item.first = static_cast<std::uint32_t>(page_->texts.size());
        // The count has 16 bits. Text is added only up to that many bytes, so that the item and
        // the page's texts agree.
        item.count = static_cast<std::uint16_t>(std::min<std::size_t>(text.size(), 0xFFFF));
        page_->texts += text.substr(0, item.count);
        page_->items.push_back(item);
    }

    /** Shortens a text to the letters that fit before "…". */
    std::string shortened(std::string_view text, const Font& font, int size, int spacing, int room) {
        const double unit = onPaper(size) / font.em();
        // The room in units of the font, less what "…" takes, so that letters can be compared
        // without rounding each to paper.
        const double most = room / unit - font.width("…", spacing);
        font.place(text, spacing, letters_);
        const auto fits = [&](const Font::Placed& letter) { return letter.x + font.advance(letter.glyph) <= most; };
        const auto end = std::ranges::find_if_not(letters_, fits);
        // The index of the first letter that does not fit is the number of letters kept. Clipping
        // drops blanks that would stand before the "…".
        return std::string(qv::clip(qv::first(text, static_cast<std::size_t>(end - letters_.begin())))) + "…";
    }

    // ---- what grows pushes down what is below it; what prints nothing can give up its room

    static bool above(const Part& a, const Part& b) {
        const Box &x = a.place, &y = b.place;
        // Parts may overlap by half the height of the lower one and still count as one above the
        // other: with heights of 400, one at 0 is above one at 300, but not above one at 150. A
        // line has no height, so half of the upper part decides.
        const int overlap = y.height ? std::min(x.height, y.height) / 2 : x.height / 2;
        return x.top < y.top && x.bottom() - y.top <= overlap && x.left < y.right() && y.left < x.right();
    }

    // Works out new places in laid_ from the designed ones, and only then moves the items. For
    // example, in a band of 1000 a text from 0 to 400 grows to 800, and a line at 500 goes to 900;
    // the lowest edge sinks by 400 and the band becomes 1400 high.
    int arrange(const Strip& strip) {
        if (strip.close) besideMissing();
        order_.clear();
        for (Laid& laid : laid_) order_.push_back(&laid);
        // From top to bottom, since settle() relies on everything above an object having its final
        // place.
        std::ranges::stable_sort(order_, {}, [](const Laid* laid) { return laid->part->place.top; });
        for (std::size_t i = 0; i < order_.size();) i = row(i);

        int designed = 0, real = 0;
        for (const Laid& laid : laid_) {
            // What stretches follows the band's height, so it must not help to decide it.
            if (laid.stretches()) continue;
            designed = std::max(designed, laid.part->place.bottom());
            real = std::max(real, laid.bottom);
        }
        // Only a band that closes up may become lower than designed; others keep the room of what
        // is missing.
        const int more = strip.close ? real - designed : std::max(0, real - designed);
        for (const Laid& laid : laid_)
            for (std::size_t i = laid.first; i < laid.end; ++i) {
                Item& item = page_->items[i];
                // Of a stretching object just the boxes get longer; it keeps its upper edge.
                if (laid.stretches())
                    item.height += item.kind == Item::box ? more : 0;
                else
                    item.y += laid.top - laid.part->place.top;
            }
        return std::max(0, strip.height + more);
    }

    /** Objects that begin at one height, as an amount beside its text, are pushed down together. */
    std::size_t row(std::size_t first) {
        std::size_t end = first;
        const int top = order_[first]->part->place.top;
        int lowest = top;
        for (; end < order_.size() && order_[end]->part->place.top == top; ++end) {
            // Objects with the same top never count as above each other, so each settles by what
            // is higher up; the lowest place found then holds for all of them.
            settle(end);
            lowest = std::max(lowest, order_[end]->top);
        }
        // Levels them only when one was pushed below the designed top. If all stay or move up,
        // each keeps the place that settle() gave it.
        for (std::size_t i = first; i < end && lowest > top; ++i) {
            order_[i]->bottom += lowest - order_[i]->top;
            order_[i]->top = lowest;
        }
        return end;
    }

    /** Places an object below those right above it, of which the lowest counts. */
    void settle(std::size_t number) {
        // Keeps the designed gap to what is above. Say A stands at 0 to 400, B at 500 to 900 and C
        // at 1000 to 1400, in a band that closes up. If B is hidden, it ends where A does, at 400,
        // and C with its gap of 100 comes to stand at 500.
        Laid& laid = *order_[number];
        const Box& place = laid.part->place;
        int top = place.top, under = 0;
        bool first = true;
        for (std::size_t i = 0; i < number; ++i) {
            const Laid& other = *order_[i];
            if (other.stretches() || !above(*other.part, *laid.part) || !next(i, number)) continue;
            const int gap = place.top - other.part->place.bottom();
            // With nothing shown above a hidden object there is no edge to measure from, so what
            // is below takes over its top.
            const bool replaced = closing_ && other.hidden && other.bottom < 0;  // nothing stood above it either
            const int here = replaced ? other.top : other.bottom + gap;
            // The first neighbour replaces the designed top, or an object could never move up;
            // after that the lowest demand wins.
            top = first ? here : std::max(top, here);
            under = first ? std::max(0, other.bottom) : std::max(under, other.bottom);
            first = false;
        }
        laid.top = top;
        laid.bottom = top + laid.height;
        // A hidden object passes on the lower edge of what is above it; -1 says that there is
        // nothing.
        if (closing_ && laid.hidden) laid.bottom = first ? -1 : under;
    }

    /** Whether no other object lies between these two. */
    bool next(std::size_t upper, std::size_t lower) const {
        // Only direct neighbours may set the distance. If B between A and C is hidden, the
        // designed gap of 600 from A to C would otherwise hold C at its old place.
        for (std::size_t i = upper + 1; i < lower; ++i)
            if (!order_[i]->stretches() && above(*order_[upper]->part, *order_[i]->part) &&
                above(*order_[i]->part, *order_[lower]->part))
                return false;
        return true;
    }

    /** Moves what stands right of a missing picture into its place. */
    void besideMissing() {
        // Looks at designed places and shifts only what has the nearest left edge: with a missing
        // picture from 0 to 3000 and texts at 3200 and 6000 beside it, those at 3200 go to 0 and
        // those at 6000 stay. Widths are left as they are.
        for (const Laid& missing : laid_) {
            if (!missing.hidden || missing.part->kind != Part::image) continue;
            const Box& gone = missing.part->place;
            const auto beside = [&](const Box& box) {
                return box.left >= gone.right() && box.top < gone.bottom() && gone.top < box.bottom();
            };
            int nearest = gone.right() + 1000;  // further away it has nothing to do with it
            for (const Laid& laid : laid_)
                if (beside(laid.part->place)) nearest = std::min(nearest, laid.part->place.left);
            for (const Laid& laid : laid_)
                for (std::size_t i = laid.first; i < laid.end; ++i)
                    if (beside(laid.part->place) && laid.part->place.left == nearest)
                        page_->items[i].x -= nearest - gone.left;
        }
    }

    const Plan& plan_;
    Pages& pages_;
    Page* page_ = nullptr;
    const qv::Source* row_ = nullptr;
    int x_ = 0, y_ = 0;
    bool closing_ = false;
    Writer writer_;
    Look own_;
    std::vector<Laid> laid_;
    // Points into laid_, so it is filled only once laid_ is complete.
    std::vector<Laid*> order_;
    std::vector<std::string_view> parts_;
    std::vector<Font::Placed> letters_;
};

}  // namespace

// The layout keeps references to both, so the plan and the pages have to outlive it.
std::unique_ptr<Layout> paperLayout(const Plan& plan, Pages& pages) {
    return std::make_unique<PaperLayout>(plan, pages);
}

}  // namespace print
