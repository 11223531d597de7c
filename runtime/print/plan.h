#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "runtime/print/report.h"
#include "runtime/values/picture.h"

/** A format made ready for its run: styles resolved, expressions compiled, totals known. */
namespace print {

/** The names of a run, and functions that must run once for each place where they are written. */
class Language {
  public:
    qv::Names names;
    /** Answers the dictionary's picture for a name, or an empty one for the usual picture of its kind. */
    std::function<std::string(const std::string& name)> picture;

    /** `emptyIsAll`: an empty answer stands for everything. */
    void window(std::string name, std::function<qv::Value()> open, bool emptyIsAll = false);
    qv::Expression compile(std::string_view text);
    /** Rewrites an expression so that it can be compiled with `names` alone. */
    std::string prepared(std::string_view text);
    /** Rewrites a prepared condition so that "CODVEN = SelecVEN()" holds for every row when all were chosen there. */
    std::string withAll(std::string condition) const;
    /** Opens the next of the first `upTo` compiled windows, whose answer is kept for later. False: none is left. */
    bool openWindow(std::size_t upTo);
    std::size_t windows() const { return calls_.size(); }

  private:
    struct Window {
        std::string name;  // in capitals
        std::function<qv::Value()> open;
        bool emptyIsAll;
    };
    struct Call {
        std::string function;  // that answers what the window answered
        bool emptyIsAll;
        std::function<qv::Value()> open;
        std::shared_ptr<qv::Value> answer;
    };

    std::vector<Window> windows_;
    std::vector<Call> calls_;
    std::size_t opened_ = 0;
};

struct Look {
    Face face = Face::regular;
    int size = 900;  // hundredths of a point
    std::uint32_t color = 0xFF000000, fill = 0, edge = 0;
    int thickness = 20, radius = 0, pad = 0;  // hundredths of a millimetre
    int spacing = 0;                          // thousandths of the size
    int leading = 135;                        // from line to line, hundredths of the size
    int across = 0, down = 0;                 // 0 left or top, 1 middle, 2 right or bottom
    bool wrap = false, grow = false, stretch = false, upper = false, close = false;
    bool shrink = false;  // a text that is too long gets smaller, as an amount does, before it is cut
    std::string code = "code128";
};

struct Piece {
    std::string words;  // or
    qv::Expression field;
    qv::Picture picture;
};

struct Part {
    enum Kind : unsigned char { text, line, box, image, code } kind = text;
    Box place;
    Look look;
    std::vector<std::vector<Piece>> lines;
    qv::Expression when;
    std::vector<std::pair<std::string, qv::Expression>> changing;  // properties that are worked out for each print
    std::uint16_t object = 0;
};

enum class BandKind : unsigned char {
    reportHeader,
    pageHeader,
    groupHeader,
    detail,
    groupFooter,
    reportFooter,
    pageFooter,
    background
};

struct Strip {  // a band
    BandKind kind = BandKind::detail;
    int group = -1, height = 0;
    bool bottom = false, newPage = false, close = false;
    qv::Expression when;
    std::vector<Part> parts;
};

struct Group {
    std::string name;
    qv::Expression key;
    bool repeat = false, together = false, newPage = false, document = false;
};

struct Total {
    enum Function : unsigned char { sum, count, average, least, most } function = sum;
    static constexpr int report = -1, page = -2;  // or the number of a group
    int scope = report;
    qv::Expression each;
    qv::Picture picture;
};

struct Plan {
    Sheet sheet;
    std::vector<Strip> strips;
    std::vector<Group> groups;
    std::vector<Total> totals;
    std::vector<Named> colors;
    std::filesystem::path folder, pictures;  // of the format, and of what its pictures name without a folder
    std::vector<Fault> faults;
    bool frames = false;  // each object tells where it came to stand, also when it prints nothing

    template <class Each>
    void each(BandKind kind, int group, Each each) const {
        for (const Strip& strip : strips)
            if (strip.kind == kind && strip.group == group) each(strip);
    }
};

/** Compiles a format. Faulty objects are reported and left out. */
Plan planOf(const Format& format, Language& language);

/** Applies a property such as "size" or "bold"; false: it means nothing to a look. Colours may be names of the format. */
bool apply(Look& look, std::string_view key, std::string_view value, const std::vector<Named>& colors);

}  // namespace print
