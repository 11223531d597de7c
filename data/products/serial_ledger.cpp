#include "data/products/serial_ledger.h"

#include "runtime/store/records.h"
#include "runtime/store/sql.h"

namespace shop {

bool isOnHand(std::string_view product, std::string_view warehouse, std::string_view serial) {
    Seriales ser;
    ser.codpro = product;
    ser.codigo = warehouse;
    ser.serial = serial;
    return qv::get(ser, Seriales::keyser03);
}

bool putIntoStock(Seriales ser) {
    if (qv::get(ser, Seriales::keyser03)) return false;
    qv::insert(ser);
    return true;
}

bool takeFromStock(const Seriales& ser) {
    const qv::Table& table = ser.table();
    qv::Connection& connection = qv::connectionOf(table);
    std::string sql = "DELETE FROM " + qv::sql::name(table);
    qv::sql::Values values;
    for (const char* name : {"CODPRO", "CODIGO", "SERIAL"}) {
        const int column = table.column(name);
        sql += (values.size() ? " AND " : " WHERE ") + qv::sql::ordered(table, column, connection.dialect()) + "=" +
               qv::sql::place(table, column, connection.dialect());
        values.add(ser, column);
    }
    sql += " AND " + qv::sql::present(table, *table.primary(), connection.dialect());
    return connection.prepared(sql).run(values) > 0;
}

void recordSerials(std::span<const DetSeriales> rows) {
    std::vector<const qv::Record*> records;
    for (const DetSeriales& des : rows) records.push_back(&des);
    qv::insert(records);
}

}  // namespace shop
