#pragma once
#include <array>

#include "runtime/print/plan.h"

namespace print {

/**
 * Totals while the rows go by, in three parts: up to the group that is kept together, from there to the present row, and
 * this row. When a part of the page moves to the next one, its part of the totals goes with it.
 */
class Totals {
  public:
    /** How far the totals of a band reach: up to the group, up to the row, or over everything. */
    enum Until : unsigned char { group, row, all };

    explicit Totals(const std::vector<Total>& totals) : told_(totals), sums_(totals.size()) {}

    void nextRow();
    void add(const qv::Source& row);
    void keep(bool together);  // a group that stays together begins here, or no longer has to
    void endGroup(int group);
    void turnPage(Until until);  // of the page that ends; the rest counts for the next one

    qv::Cell read(int total) const;
    Until until = all;

  private:
    struct Sum {
        qv::Number sum;
        std::int64_t count = 0;
        qv::Value best;
    };
    static bool better(const Total& told, const qv::Value& a, const qv::Value& b);
    static void merge(const Total& told, Sum& into, const Sum& from);
    void merge(int into, int from);

    const std::vector<Total>& told_;
    std::vector<std::array<Sum, 3>> sums_;
    bool kept_ = false;
};

}  // namespace print
