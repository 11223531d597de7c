#pragma once
#include <vector>

#include "runtime/store/view.h"

namespace ui {

/** Rows in memory as a tree: a row belongs to the nearest one above it with a smaller level. Some branches are closed. */
class Tree {
  public:
    Tree(qv::View& view, qv::Variable level) : view_(view), level_(level) {}

    void reload();
    int size() const { return static_cast<int>(shown_.size()); }                        // rows on show
    std::int64_t item(int row) const { return shown_[static_cast<std::size_t>(row)]; }  // its number in memory, from 1
    qv::Position place(int row) const;
    int row(std::int64_t item) const;  // of an item, or of the closed branch that hides it

    int level(std::int64_t item) const { return levels_[static_cast<std::size_t>(item - 1)]; }
    bool branches(std::int64_t item) const;
    bool isOpen(std::int64_t item) const { return !closed_[static_cast<std::size_t>(item - 1)]; }
    void open(std::int64_t item, bool open);
    std::int64_t parent(std::int64_t item) const;  // 0: none

  private:
    void arrange();

    qv::View& view_;
    qv::Variable level_;
    std::vector<int> levels_;
    std::vector<bool> closed_;
    std::vector<std::int64_t> shown_;
};

}  // namespace ui
