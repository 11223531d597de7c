#pragma once
#include <functional>
#include <map>
#include <memory>
#include <optional>

#include "runtime/store/view.h"
#include "runtime/windows/lists/tree.h"
#include "runtime/windows/window.h"

namespace ui {

/** One row as a list shows it. */
struct Line {
    std::vector<std::string> cells;
    Style style;
};

/**
 * The rows of a view by their number, however many there are. They are read in pages, each from the nearest key that is
 * known, and counted only when somebody has to know. One row is highlighted: the records of the view hold it whenever no
 * row is being read.
 *
 * To count the rows before a place takes long in a large table. So after a search far into it the rows have provisional
 * numbers, beyond all real ones, until somebody counts or comes to an end of the list.
 */
class ListModel {
  public:
    static constexpr int pageRows = 64, pagesKept = 40;

    /** `format` is the callback that fills in a row's cells and style from the records. */
    ListModel(qv::View& view, std::function<void(Line&)> format) : view_(view), format_(std::move(format)) {}
    void levels(qv::Variable level) { tree_ = std::make_unique<Tree>(view_, level); }

    const Line* line(std::int64_t row);        // null: there is none
    const Line* kept(std::int64_t row) const;  // without reading; null also when it was not read yet
    std::int64_t count();
    bool counted() const { return counted_ && numbered(); }
    std::int64_t known() const { return known_; }  // rows seen so far: at least so many there are
    bool numbered() const { return !isProvisional(row_); }
    std::int64_t now(std::int64_t row) const;  // the real number of a row that had a provisional one

    std::int64_t row() const { return row_; }  // highlighted; -1 = none, the list is empty
    const qv::Position& place() const { return place_; }
    qv::Position placeOf(std::int64_t row) const;  // of a row that was read
    void go(std::int64_t row);                     // there, or to the last one
    /** Goes to that row, or the one that follows it. `search`: its number may wait. */
    void go(qv::Position place, bool search = false);
    void locate(const std::string& typed);  // the first row at or after a text, else the last one
    /** Goes to the first row of a table whose leading text begins so. False: there is none, and the highlight stays. */
    bool goToBeginning(const std::string& text);
    void reload();   // rows may have changed: the highlight stays on its row
    void recover();  // the same, if the rows could not be read the last time
    void forget();   // what was read
    void goAnew(const qv::Position& place, bool search);
    void restart();  // other rows, or another order: from the top

    std::uint64_t reads() const { return reads_; }      // grows when rows are read anew
    std::uint64_t version() const { return version_; }  // and with anything else that can be seen

    Tree* tree() const { return tree_.get(); }
    void branch(bool open);  // opens or closes the highlighted row, or goes up to its parent

  private:
    using Lines = std::vector<Line>;
    struct Page {
        std::vector<qv::View::Page> parts;  // as they were read, one after the other
        Lines lines;
        std::uint64_t used = 0;
        qv::Position place(std::size_t row) const;
    };
    static constexpr std::int64_t provisional = std::int64_t(1) << 30;
    static bool isProvisional(std::int64_t row) { return row > provisional / 2 && row < provisional * 2; }
    std::int64_t rowOf(const qv::Position& place) const;
    std::int64_t numberOf(const qv::Position& place, bool search);
    std::int64_t readAbove(const qv::Position& place, std::int64_t row);
    bool approach(std::int64_t row);
    void renumber(std::int64_t row);
    const Page& pageOf(std::int64_t row);
    void read(Page& page, std::int64_t first);
    void show(Page& page, qv::View::Page part);
    void showBranches(Page& page, std::int64_t first);
    void seen(std::int64_t rows, bool all);
    void none();
    void look(const std::string& typed);

    qv::View& view_;
    std::function<void(Line&)> format_;
    std::unique_ptr<Tree> tree_;
    std::map<std::int64_t, Page> pages_;  // by their first row
    std::uint64_t clock_ = 0, reads_ = 0, version_ = 0;
    std::int64_t known_ = 0, row_ = -1, anchorRow_ = -1;
    std::int64_t searches_ = 0, shift_ = 0;  // that gave provisional numbers; from the last of these to the real ones
    bool counted_ = false;
    qv::Position place_, anchor_;  // of the highlighted row; and a place whose row number is known
    struct Sought {
        qv::Position place;
        std::int64_t row;
    };
    std::optional<Sought> sought_;  // where to go on once the database can be read again
};

}  // namespace ui
