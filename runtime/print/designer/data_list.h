#pragma once
#include <functional>
#include <set>

#include "runtime/print/designer/edited_format.h"
#include "runtime/windows/window.h"

namespace print {

/** Everything that can be put on the paper, each with its value of today. */
class DataList : public ui::Drawing {
  public:
    explicit DataList(const Draft& draft);

    std::string sought;  // in names and in values

    std::function<void(const Datum&, int x, int y)> dragged;  // beyond its edge; positions are pixels of this drawing
    std::function<void(const Datum&, int x, int y)> dropped;
    std::function<void(const Datum&)> chosen;  // by a double click or Enter
    std::function<void(const Datum&)> asked;   // by the right button

    void paint(QPainter& painter, int width, int height) override;
    bool mouse(const ui::Mouse& mouse) override;
    bool key(int key, const std::string& text) override;

  private:
    struct Row {
        const DataTable* table;
        const Datum* datum;  // none: the table itself
        std::string value;
    };
    std::vector<Row> rows() const;

    const Draft& draft_;
    std::set<std::string> open_;
    int row_ = -1, scroll_ = 0, height_ = 0, width_ = 0;
    const Datum* grabbed_ = nullptr;
    int grabX_ = 0, grabY_ = 0;
    bool away_ = false;
};

}  // namespace print
