#include "data/products/serial_ledger.h"

#include <algorithm>
#include <unordered_set>

#include "runtime/store/records.h"
#include "runtime/store/sql.h"
#include "runtime/store/view.h"

namespace shop {

namespace {

std::string keyOf(std::string_view product, std::string_view warehouse, std::string_view serial) {
    return serialKey(product) + '\n' + serialKey(warehouse) + '\n' + serialKey(serial);
}

const qv::Column& columnOf(const char* name) {
    const qv::Table& table = Seriales::description();
    return table.columns[static_cast<std::size_t>(table.column(name))];
}

/** Finds so many serials of any product and warehouse, so that one question serves a document of many products. */
std::string selection(std::size_t count, qv::Dialect dialect) {
    const qv::Table& table = Seriales::description();
    const int serial = table.column("SERIAL");
    const std::string place = qv::sql::place(table, serial, dialect);
    std::string places = place;
    while (--count) places += "," + place;
    return "SELECT \"CODPRO\",\"CODIGO\",\"SERIAL\" FROM " + qv::sql::name(table) + " WHERE " +
           qv::sql::ordered(table, serial, dialect) + " IN (" + places + ") AND " +
           qv::sql::present(table, *table.key("KEYSER01"), dialect);
}

std::string deletion(qv::Dialect dialect) {
    const qv::Table& table = Seriales::description();
    std::string sql = "DELETE FROM " + qv::sql::name(table) + " WHERE ";
    for (const char* name : {"CODPRO", "CODIGO", "SERIAL"}) {
        const int column = table.column(name);
        sql += qv::sql::ordered(table, column, dialect) + "=" + qv::sql::place(table, column, dialect) + " AND ";
    }
    return sql + qv::sql::present(table, *table.primary(), dialect);
}

template <class Row>
void insertAll(std::span<const Row> rows) {
    std::vector<const qv::Record*> records;
    for (const Row& row : rows) records.push_back(&row);
    qv::insert(records);
}

}  // namespace

std::string serialKey(std::string_view serial) { return qv::upper(qv::clip(serial)); }

bool isOnHand(std::string_view product, std::string_view warehouse, std::string_view serial) {
    Seriales ser;
    ser.codpro = product;
    ser.codigo = warehouse;
    ser.serial = serial;
    return qv::get(ser, Seriales::keyser03);
}

std::vector<bool> areOnHand(const SerialsAt& serials) {
    if (serials.empty()) return {};
    // There are only two sizes of question, so that the database knows them. The last serial fills what is left.
    const std::size_t atOnce = serials.size() <= 20 ? 20 : 500;
    qv::Connection& connection = qv::connectionOf(Seriales::description());
    const std::string sql = selection(atOnce, connection.dialect());
    const qv::Column& column = columnOf("SERIAL");
    std::unordered_set<std::string> found;
    Seriales ser;
    for (std::size_t first = 0; first < serials.size(); first += atOnce) {
        qv::sql::Values values;
        for (std::size_t i = first; i < first + atOnce; ++i)
            values.add(column, serials[std::min(i, serials.size() - 1)].serial);
        qv::Statement& query = connection.prepared(sql);
        query.run(values);
        while (query.next({ser.codpro, ser.codigo, ser.serial}))
            found.insert(keyOf(ser.codpro.str(), ser.codigo.str(), ser.serial.str()));
    }
    std::vector<bool> answers;
    for (const SerialAt& one : serials)
        answers.push_back(found.contains(keyOf(one.product, one.warehouse, one.serial)));
    return answers;
}

std::vector<std::string> serialsOnHand(const std::string& product, const std::string& warehouse) {
    Seriales ser;
    qv::View all(ser, Seriales::keyser03);
    all.only(ser.codpro, qv::Value(product)).only(ser.codigo, qv::Value(warehouse));
    std::vector<std::string> serials;
    while (all.next()) serials.push_back(ser.serial);
    return serials;
}

std::int64_t countOnHand(const std::string& product, const std::string& warehouse) {
    Seriales ser;
    qv::View all(ser, Seriales::keyser03);
    return all.only(ser.codpro, qv::Value(product)).only(ser.codigo, qv::Value(warehouse)).count();
}

SerialsAt putIntoStock(const SerialsAt& serials) {
    const std::vector<bool> there = areOnHand(serials);
    SerialsAt already;
    std::vector<Seriales> rows;
    rows.reserve(serials.size());
    for (std::size_t i = 0; i < serials.size(); ++i) {
        if (there[i]) {
            already.push_back(serials[i]);
            continue;
        }
        Seriales& ser = rows.emplace_back();
        ser.codpro = serials[i].product;
        ser.codigo = serials[i].warehouse;
        ser.serial = serials[i].serial;
    }
    insertAll<Seriales>(rows);
    return already;
}

SerialsAt takeFromStock(const SerialsAt& serials) {
    if (serials.empty()) return {};
    // Of a single serial, the deletion itself tells whether it was there.
    const std::vector<bool> there = serials.size() == 1 ? std::vector<bool>{true} : areOnHand(serials);
    const qv::Column &product = columnOf("CODPRO"), &warehouse = columnOf("CODIGO"), &serial = columnOf("SERIAL");
    SerialsAt gone;
    qv::sql::Values values;
    for (std::size_t i = 0; i < serials.size(); ++i) {
        if (!there[i]) gone.push_back(serials[i]);
        values.add(product, serials[i].product);
        values.add(warehouse, serials[i].warehouse);
        values.add(serial, serials[i].serial);
    }
    qv::Connection& connection = qv::connectionOf(Seriales::description());
    const std::int64_t taken = connection.runMany(deletion(connection.dialect()), 3, values);
    return taken ? gone : serials;
}

void recordSerials(std::span<const DetSeriales> rows) { insertAll(rows); }

}  // namespace shop
