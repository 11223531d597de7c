#pragma once
#include "runtime/print/layout.h"
#include "runtime/print/totals.h"

namespace print {

/** The source of the rows that are laid out. The layout knows nothing else about where they come from. */
struct RowSource {
    virtual ~RowSource() = default;
    virtual bool next() = 0;
    /** What a name holds in the present row, by its place; a text is viewed. */
    virtual qv::Cell cell(int place) const = 0;
};

/** The variables of page and row number. They are read at the moment of printing, not together with the row. */
struct Progress {
    std::int32_t page = 1;
    std::int32_t row = 0;
    bool again = false;  // a heading is repeated on a further page
    std::string pages{pagesMark};
    void tell(qv::Names& names);
};

/**
 * Goes through the rows once and fills pages. Two marks are kept on the page: where the present row begins, and where a
 * group begins that stays together. When a band does not fit, what follows a mark moves to the next page with its part of
 * the totals, so no heading and no total ever stands alone.
 */
class Pass {
  public:
    Pass(const Plan& plan, const qv::Names& names, Progress& progress, Layout& layout, Pages& pages);
    ~Pass();
    /** Lays out all rows. Answers false when there were none. */
    bool run(RowSource& rows);

  private:
    struct Inside;
    std::unique_ptr<Inside> inside_;
};

}  // namespace print
