#pragma once
#include "runtime/print/plan.h"

namespace print {

/** Puts bands on a page: on paper, or into the character cells of a text printer. */
class Layout {
  public:
    virtual ~Layout() = default;
    virtual Sheet sheet() const = 0;
    /** Adds what a band prints for this row, its upper left corner at x, y; answers its height. */
    virtual int lay(const Strip& strip, const qv::Source& row, Page& page, int x, int y) = 0;
    virtual int heightOf(const Strip& strip) const = 0;  // as designed
};

std::unique_ptr<Layout> paperLayout(const Plan& plan, Pages& pages);

/** Pages of character cells. Their texts find their columns when all rows are known. */
class TextLayout : public Layout {
  public:
    /** Answers a page that was laid out, with each text in its place and cut to its room. */
    virtual Page placed(const Page& laid) = 0;
};
std::unique_ptr<TextLayout> textLayout(const Plan& plan, int columns);

/** The text of an object for a row, line by line. */
class Writer {
  public:
    struct Written {
        std::string text;
        bool amount = false;   // a number, perhaps with its currency: never cut
        bool figures = false;  // numbers or dates stand in it
    };
    /** The object's lines for this row. Lines of empty fields and their short labels are left out. */
    const std::vector<Written>& lines(const Part& part, bool upper, const qv::Source& row);

  private:
    void line(const std::vector<Piece>& pieces, bool upper, const qv::Source& row);
    std::vector<Written> lines_;
};

/** The look of an object for this row, where it has properties that are worked out. */
const Look& lookOf(const Part& part, const std::vector<Named>& colors, const qv::Source& row, Look& own);

/** Breaks a text at blanks so that each part is no wider than `width`; words that are wider are cut. */
template <class Measure>
void wrap(std::string_view text, int width, Measure measure, std::vector<std::string_view>& parts) {
    while (!text.empty()) {
        std::size_t end = 0, fits = 0;  // fits: the last blank up to which all is well
        while (end < text.size()) {
            std::size_t next = text.find(' ', end + 1);
            if (next == text.npos) next = text.size();
            if (measure(text.substr(0, next)) > width) break;
            fits = end = next;
        }
        if (!fits) {  // a single word that is too wide
            std::string_view rest = text;
            do {
                fits = static_cast<std::size_t>(rest.data() - text.data());
                qv::takeCharacter(rest);
            } while (!rest.empty() &&
                     measure(text.substr(0, static_cast<std::size_t>(rest.data() - text.data()))) <= width);
            if (rest.empty() && measure(text) <= width) fits = text.size();
            if (!fits) fits = static_cast<std::size_t>(rest.data() - text.data());
        }
        parts.push_back(text.substr(0, fits));
        text.remove_prefix(fits);
        while (text.starts_with(' ')) text.remove_prefix(1);
    }
}

}  // namespace print
