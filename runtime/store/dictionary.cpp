/*
 * Splits a name at its first colon into prefix and column; a missing colon, table or column gives
 * null.
 */
#include "runtime/store/dictionary.h"

const qv::Column* qv::findField(std::string_view name) {
    const std::size_t colon = name.find(':');
    const Table* table = colon == name.npos ? nullptr : findPrefix(name.substr(0, colon));
    const int column = table ? table->column(name.substr(colon + 1)) : -1;
    return column < 0 ? nullptr : &table->columns[static_cast<std::size_t>(column)];
}
