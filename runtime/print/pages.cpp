/*
 * Keeps the pages of a report while they are still being made, and answers what is asked about
 * their texts. The short methods each take the mutex, which one thread cannot take twice, so
 * words(), lines() and find() hold no lock while they call the others. The number of pages is
 * stored in the texts as a mark and filled in on reading, as it may not be known before finish().
 * Searching compares letters without case or accent, and pageRange turns what a user typed into
 * page indexes.
 */
#include "runtime/print/pages.h"

#include <algorithm>
#include <charconv>

#include "runtime/print/font.h"
#include "runtime/values/sortkey.h"
#include "runtime/values/text.h"

namespace print {

std::size_t Pages::size() const {
    const std::lock_guard lock(mutex_);
    return pages_.size();
}

bool Pages::complete() const {
    const std::lock_guard lock(mutex_);
    return complete_;
}

// The reference outlives the lock because a deque leaves its elements in place when more are added
// at the end. The index is not checked.
const Page& Pages::operator[](std::size_t page) const {
    const std::lock_guard lock(mutex_);
    return pages_[page];
}

const Picture& Pages::picture(const Item& item) const {
    const std::lock_guard lock(mutex_);
    // The list may move its pointers when it grows, but the picture itself stays where it is as
    // long as the list holds it.
    return *pictures_[item.first];
}

void Pages::add(Page page) {
    const std::lock_guard lock(mutex_);
    pages_.push_back(std::move(page));
}

std::uint32_t Pages::addPicture(std::shared_ptr<const Picture> picture) {
    const std::lock_guard lock(mutex_);
    // Pictures count as the same when their pointers are equal. One that is not found gets the
    // size of the list, which is its index once it is added.
    const auto number = static_cast<std::uint32_t>(std::ranges::find(pictures_, picture) - pictures_.begin());
    if (number == pictures_.size()) pictures_.push_back(std::move(picture));
    return number;
}

void Pages::finish() {
    const std::lock_guard lock(mutex_);
    complete_ = true;
}

std::string Pages::pagesOf(const Page& page) const {
    const std::lock_guard lock(mutex_);
    const auto first = pages_.begin() + static_cast<std::ptrdiff_t>(page.document);
    // The binary search needs the pages of a document to stand together, from index page.document
    // on.
    const auto end =
        std::partition_point(first, pages_.end(), [&](const Page& other) { return other.document == page.document; });
    // A document that reaches the last page may still grow until finish(). With pages 0 to 2 in
    // one document and 3 to 4 in the next, the first has "3" at once, while the second shows "…".
    return end == pages_.end() && !complete_ ? "…" : std::to_string(end - first);
}

Words Pages::words(const Page& page, const Item& item) const {
    Words words{page.texts.substr(item.first, item.count), item.x, item.width};
    const std::size_t mark = words.text.find(pagesMark);
    if (mark == std::string::npos) return words;
    const std::string count = pagesOf(page);
    for (std::size_t at = mark; at != std::string::npos; at = words.text.find(pagesMark, at)) {
        words.text.replace(at, 1, count);
        at += count.size();
    }
    const Font& font = Font::of(item.face);
    words.width = columns ? static_cast<int>(qv::length(words.text)) * 100
                          : static_cast<int>(font.width(words.text, item.spacing) * onPaper(item.size) / font.em());
    // The filled-in text has another width and moves by its anchor: grown from 500 to 620, it
    // starts 120 further left if aligned right, and 60 if centred.
    words.x += (item.width - words.width) * item.anchor / 2;
    return words;
}

std::string Pages::lines(std::size_t number) const {
    const Page& page = (*this)[number];
    std::vector<const Item*> texts;
    for (const Item& item : page.items)
        if (item.kind == Item::text) texts.push_back(&item);
    std::ranges::stable_sort(texts, {}, [](const Item* item) { return std::pair(item->y, item->x); });
    std::string lines;
    int line = 0;
    for (const Item* item : texts) {
        // Only texts with exactly the same base line share a line; the sort has put them side by
        // side.
        if (!lines.empty()) lines += item->y == line ? '\t' : '\n';
        line = item->y;
        lines += words(page, *item).text;
    }
    return lines;
}

namespace {

/** The sort weight of a letter, without its accent. */
std::string weight(char32_t letter) {
    std::string bytes(1, static_cast<char>(letter));
    // Two bytes of UTF-8 are enough for the letters below 0x180 that come here: 0xE9 becomes C3
    // A9.
    if (letter >= 0x80) bytes = {static_cast<char>(0xC0 | letter >> 6), static_cast<char>(0x80 | (letter & 0x3F))};
    const std::string key = qv::sortKey(bytes);
    return key.substr(0, key.find('\1'));
}

/** A letter as a search sees it: lower case and without its accent. */
char32_t plain(char32_t letter) {
    // Worked out once, at the first call. From 0xC0 on, a letter that weighs the same as one from
    // a to z is replaced by it; the others are just made lower case.
    static const std::vector<char32_t> table = [] {
        std::vector<char32_t> all;
        for (char32_t any = 0; any < 0x180; ++any) {
            all.push_back(qv::lower(any));
            for (char32_t base = 'a'; any >= 0xC0 && base <= 'z'; ++base)
                if (weight(any) == weight(base)) all.back() = base;
        }
        return all;
    }();
    return letter < table.size() ? table[letter] : qv::lower(letter);
}

/** Places of a text in another, in letters from its start. */
class Search {
  public:
    explicit Search(std::string_view text) {
        while (!text.empty()) wanted_ += plain(qv::takeCharacter(text));
    }
    bool empty() const { return wanted_.empty(); }

    // Notes at which byte each letter starts, and where the text ends, because letters differ in
    // length: "año" gives 0, 1, 3, 4, so that a match of "o" is reported as bytes 3 to 4. Matches
    // may overlap. An empty search would match everywhere, which find() rules out beforehand.
    template <class Each>
    void in(std::string_view text, Each each) {
        // Every letter takes at least one byte, so a text with fewer bytes than wanted letters
        // cannot contain them.
        if (text.size() < wanted_.size()) return;
        letters_.clear();
        ends_.clear();
        const char* const start = text.data();
        while (!text.empty()) {
            ends_.push_back(static_cast<std::size_t>(text.data() - start));
            const auto byte = static_cast<unsigned char>(text.front());
            letters_ += plain(byte < 0x80 ? text.remove_prefix(1), byte : qv::takeCharacter(text));
        }
        ends_.push_back(static_cast<std::size_t>(text.data() - start));
        for (std::size_t at = letters_.find(wanted_); at != letters_.npos; at = letters_.find(wanted_, at + 1))
            each(ends_[at], ends_[at + wanted_.size()]);
    }

  private:
    std::u32string wanted_, letters_;
    std::vector<std::size_t> ends_;
};

}  // namespace

std::vector<Hit> Pages::find(std::string_view text, std::size_t first) const {
    std::vector<Hit> hits;
    Search search(text);
    // The size is asked anew for each page, so pages that arrive during the search are looked at
    // too.
    for (std::size_t number = first; !search.empty() && number < size(); ++number) {
        const Page& page = (*this)[number];
        for (const Item& item : page.items) {
            if (item.kind != Item::text) continue;
            const std::string_view whole = std::string_view(page.texts).substr(item.first, item.count);
            search.in(whole, [&](std::size_t from, std::size_t to) {
                const Font& font = Font::of(item.face);
                const double unit = onPaper(item.size) / font.em();
                const auto mm = [&](int units) { return static_cast<int>(units * unit); };
                const int left = mm(font.width(whole.substr(0, from), item.spacing));
                hits.push_back(
                    {number,
                     {item.x + left, item.y - mm(font.ascent()),
                      mm(font.width(whole.substr(0, to), item.spacing)) - left, mm(font.ascent() + font.descent())}});
            });
        }
    }
    return hits;
}

std::vector<std::size_t> pageRange(std::string_view text, std::size_t pages) {
    std::vector<bool> wanted(pages, qv::clip(text).empty());
    const std::string whole(text);
    // Reads a number and the blanks around it. Without digits it answers the given default; a
    // number too large for its type counts as one page beyond the last.
    const auto number = [&](std::size_t otherwise) {
        while (text.starts_with(' ')) text.remove_prefix(1);
        std::size_t value = 0;
        const auto [end, wrong] = std::from_chars(text.data(), text.data() + text.size(), value);
        if (end == text.data()) return otherwise;
        text.remove_prefix(static_cast<std::size_t>(end - text.data()));
        while (text.starts_with(' ')) text.remove_prefix(1);
        return wrong == std::errc() ? value : pages + 1;
    };
    const auto take = [&](char sign) {
        if (!text.starts_with(sign)) return false;
        text.remove_prefix(1);
        return true;
    };
    while (!qv::clip(text).empty()) {
        // A missing first number becomes 0, which is refused below; a missing last one means the
        // end. With 13 pages, "1-3, 7, 12-" marks 1 to 3, 7, 12 and 13.
        const std::size_t first = number(0), last = take('-') ? number(pages) : first;
        if (!first || last < first || (!take(',') && !text.empty()))
            throw Trouble("«" + whole + "» no indica páginas. Escriba, por ejemplo, 1-3, 7, 12-.");
        // Cut to the pages there are, so a single page number beyond the last marks nothing.
        // Marking also sorts the pages and drops repeated ones.
        for (std::size_t page = first; page <= std::min(last, pages); ++page) wanted[page - 1] = true;
    }
    std::vector<std::size_t> numbers;
    for (std::size_t page = 0; page < pages; ++page)
        if (wanted[page]) numbers.push_back(page);
    return numbers;
}

}  // namespace print
