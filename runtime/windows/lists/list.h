#pragma once
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "runtime/values/picture.h"
#include "runtime/windows/internals.h"
#include "runtime/windows/list_editing.h"
#include "runtime/windows/lists/model.h"

namespace ui {

struct ListColumn {
    std::string heading;
    qv::Variable field;  // none: the icon of the row
    qv::Picture picture;
    int characters = 0;
    int least = 0;      // characters that it keeps when the list is narrow
    std::string order;  // instead of the field, when the heading is clicked
    bool inPlace = false;
    Hook<bool()> accepted;  // false: the user was told why another value has to be typed
    qv::Variable sum;
    std::string summed;       // field or formula
    int width = 0;            // as the user dragged it, pixels
    bool tick = false;        // a mark instead of the value
    bool runsOver = false;    // a long text goes on over the blank cells beside it
    bool givesWay = false;    // it is left out where the list is narrow
    bool beyondEdge = false;  // it takes no room from the columns before it
    std::vector<Choice> words;
    Hook<std::vector<std::string>(const std::string&)> spellings;  // of a typed text, the usual one first
};

inline constexpr const char* noRows = "No hay registros";

/** A list's description and its present position. */
class ListState {
  public:
    ListState(ControlState& control, qv::View& view)
        : view(view), control_(control), rows_(view, [this](Line& line) { format(line); }) {}

    qv::View& view;
    std::unique_ptr<qv::View> own;  // when no procedure holds it
    qv::Record* record = nullptr;   // of the table; null over a vector
    Hook<void(int)> store;          // over a vector: a row that was typed into
    std::vector<ListColumn> columns;
    Hook<void(Style&)> style;
    Hook<void()> moved;
    std::vector<std::int64_t>* marks = nullptr;
    qv::Variable locator;  // holds what is searched; none: typed into the list only
    std::string nothing = noRows;
    CellKeys keys;                       // while a cell is typed into
    Hook<std::string()> refusal;         // of typing into the highlighted row
    std::string drag;                    // kind of its rows, and what it does with those of others
    bool clickMarks = false;             // anywhere on the row, not only on its box
    Hook<void()> iconPressed;            // of the highlighted row
    bool sortsForNow = false;            // until it is empty again
    bool servesField = false;            // what is typed must lead to a row that has it
    bool searchEnded = false;            // the next character typed on the list begins a new one
    const ControlState* tabs = nullptr;  // that choose its own order
    std::vector<std::pair<std::string, Hook<void()>>> drops;

    ListModel& rows();  // reads the first ones when first asked
    bool opened() const { return opened_; }
    void levels(qv::Variable level) { rows_.levels(level); }
    void again();    // other rows than before
    void restart();  // in the order that the view was told
    void reload();   // rows were changed: the highlight stays on its row
    void go(int row);
    void show();  // rows were changed: highlights the one that the records hold

    const std::string& typed() const { return typed_; }  // what is sought
    void search(const std::string& text);
    bool follow();  // what was typed into the field that searches; true = went there
    void clearTyped();
    /** Whether the highlighted row is what was typed in the list or, while nothing was, this code. */
    bool fits(const std::string& code);

    void sort(int column, bool descending);  // -1: the list's own order
    void sort(qv::KeyNo own);
    void sort(qv::Variable field);
    int sorted() const { return sorted_; }
    bool descending() const { return descending_; }
    void recall();  // sorting and widths that this user left behind
    void remember() const;

    void add();  // counts the rows and sums the columns up
    bool added() const { return added_ == rows_.reads(); }
    /** Stores what was typed into the highlighted row. False: another value has to be typed. */
    bool put(const ListColumn& column, const qv::Value& value);
    bool marked(std::int64_t row) const;
    void mark(std::int64_t row);

  private:
    void format(Line& line) const;
    void locate(const std::string& typed);
    static std::string cell(const ListColumn& column);
    std::string name() const;

    ControlState& control_;
    ListModel rows_;
    std::string typed_;
    bool opened_ = false, descending_ = false;
    int sorted_ = -1;
    std::uint64_t added_ = 0;
};

/** The list whose order these tabs choose, or null. */
ListState* listOrderedBy(const ControlState& tabs);

}  // namespace ui
