#pragma once
#include <vector>

#include "runtime/store/records.h"

namespace bench {

/** Stores so many rows in thousands; `fill` gets each with its number. */
template <class Row, class Fill>
void addRows(int count, Fill fill) {
    std::vector<Row> rows(1000);
    for (int first = 0; first < count; first += 1000) {
        std::vector<const qv::Record*> records;
        for (Row& row : rows) {
            row.prime();
            fill(row, first + static_cast<int>(records.size()));
            records.push_back(&row);
        }
        qv::insert(records);
    }
}

}  // namespace bench
