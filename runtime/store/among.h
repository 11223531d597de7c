#pragma once
#include <functional>
#include <initializer_list>
#include <span>
#include <string>
#include <vector>

#include "runtime/store/records.h"

namespace qv {

/** Hands on each row that among() finds, in `record`. */
void readAmong(Record& record, KeyNo key, std::span<const std::string> values,
               std::initializer_list<std::string_view> need, const std::function<void()>& found);

/**
 * Reads the rows whose first field of this key has one of the values, in whatever order. Up to 500 values take one question
 * to the database, where get() would ask once for each:
 *
 *     for (const InventML& inv : qv::among<InventML>(InventML::keyinv01, codes)) …
 *
 * With `need`, only these columns are read, and the rows are not for writing.
 */
template <class Row>
std::vector<Row> among(KeyNo key, std::span<const std::string> values,
                       std::initializer_list<std::string_view> need = {}) {
    std::vector<Row> rows;
    rows.reserve(values.size());
    Row row;
    readAmong(row, key, values, need, [&] { rows.push_back(row); });
    return rows;
}

}  // namespace qv
