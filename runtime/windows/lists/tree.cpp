/*
 * Works out which rows of a tree are on show. reload() reads the levels, arrange() derives shown_
 * from them and closed_, and the other methods look things up there, so reload() has to come
 * first.
 */
#include "runtime/windows/lists/tree.h"

#include <algorithm>

namespace ui {

void Tree::reload() {
    levels_.clear();
    view_.restart();
    while (view_.next()) levels_.push_back(static_cast<int>(level_.read().asNumber().whole()));
    // Closed branches are remembered by number; added rows start open.
    closed_.resize(levels_.size());
    arrange();
}

void Tree::arrange() {
    shown_.clear();
    int closed = -1;  // level of the closed branch that the rows are in
    for (std::size_t i = 0; i < levels_.size(); ++i) {
        // With levels 1, 2, 3, 1 and item 1 closed, items 1 and 4 remain.
        if (closed >= 0 && levels_[i] > closed) continue;
        closed = closed_[i] ? levels_[i] : -1;
        shown_.push_back(static_cast<std::int64_t>(i) + 1);
    }
}

qv::Position Tree::place(int row) const {
    qv::Position place;
    place.rid = item(row);
    return place;
}

int Tree::row(std::int64_t item) const {
    // With items 1 and 4 on show, item 3 gives row 0.
    return static_cast<int>(std::ranges::upper_bound(shown_, item) - shown_.begin()) - 1;
}

bool Tree::branches(std::int64_t item) const {
    return item < static_cast<std::int64_t>(levels_.size()) && level(item + 1) > level(item);
}

void Tree::open(std::int64_t item, bool open) {
    closed_[static_cast<std::size_t>(item - 1)] = !open;
    arrange();
}

std::int64_t Tree::parent(std::int64_t item) const {
    std::int64_t above = item - 1;
    while (above > 0 && level(above) >= level(item)) --above;
    return above;
}

}  // namespace ui
