/*
 * Keeps the serials on hand as rows of `Seriales`, one for each product, warehouse and serial. The
 * batch functions read the rows that bear the wanted numbers once, turn them into a set of
 * comparable keys and answer from memory. `putIntoStock` then inserts what was not there, while
 * `takeFromStock` runs one deletion for every serial and combines the earlier answers with the
 * number of rows that went. No function here opens a transaction, so the check and the write hold
 * together only inside the caller's.
 */
#include "data/products/serial_ledger.h"

#include <algorithm>
#include <unordered_set>

#include "runtime/store/among.h"
#include "runtime/store/records.h"
#include "runtime/store/sql.h"
#include "runtime/store/view.h"

namespace shop {

namespace {

// The line break keeps the parts apart: product "A1" with warehouse "2" and product "A" with
// warehouse "12" would otherwise give the same key. Each part goes through `serialKey`, so rows
// and requests match whatever their letter case.
std::string keyOf(std::string_view product, std::string_view warehouse, std::string_view serial) {
    return serialKey(product) + '\n' + serialKey(warehouse) + '\n' + serialKey(serial);
}

const qv::Column& columnOf(const char* name) {
    const qv::Table& table = Seriales::description();
    return table.columns[static_cast<std::size_t>(table.column(name))];
}

// The places stand in the order CODPRO, CODIGO, SERIAL, and `takeFromStock` must add its values in
// that same order. The last " AND " is completed by the condition on the primary key.
std::string deletion(qv::Dialect dialect) {
    const qv::Table& table = Seriales::description();
    std::string sql = "DELETE FROM " + qv::sql::name(table) + " WHERE ";
    for (const char* name : {"CODPRO", "CODIGO", "SERIAL"}) {
        const int column = table.column(name);
        sql += qv::sql::ordered(table, column, dialect) + "=" + qv::sql::place(table, column, dialect) + " AND ";
    }
    return sql + qv::sql::present(table, *table.primary(), dialect);
}

constexpr std::string_view anyWarehouse = "*";

/** Where these serials are on hand. Each is found under its warehouse, and also under `anyWarehouse`. */
std::unordered_set<std::string> placesOf(const SerialsAt& serials) {
    // Rows are sought by serial number alone, so the same number under another product may come
    // back too. The product within the key tells them apart.
    std::vector<std::string> wanted;
    for (const SerialAt& one : serials) wanted.push_back(one.serial);
    std::unordered_set<std::string> found;
    for (const Seriales& ser : qv::among<Seriales>(Seriales::keyser01, wanted, {"CODPRO", "CODIGO", "SERIAL"})) {
        found.insert(keyOf(ser.codpro.str(), ser.codigo.str(), ser.serial.str()));
        found.insert(keyOf(ser.codpro.str(), anyWarehouse, ser.serial.str()));
    }
    return found;
}

template <class Row>
void insertAll(std::span<const Row> rows) {
    std::vector<const qv::Record*> records;
    for (const Row& row : rows) records.push_back(&row);
    qv::insert(records);
}

}  // namespace

std::string serialKey(std::string_view serial) { return qv::upper(qv::clip(serial)); }

// A direct look by the whole key, fit for a single serial. For a batch, `areOnHand` saves one
// query for each serial.
bool isOnHand(std::string_view product, std::string_view warehouse, std::string_view serial) {
    Seriales ser;
    ser.codpro = product;
    ser.codigo = warehouse;
    ser.serial = serial;
    return qv::get(ser, Seriales::keyser03);
}

// The answers keep the order and the length of the input, because callers pair them with their
// serials by index.
std::vector<bool> areOnHand(const SerialsAt& serials) {
    const std::unordered_set<std::string> found = placesOf(serials);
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

// Suppose A1 is on hand in warehouse 01. Putting it into 01 reports it and adds no row. Putting it
// into 02 adds the row, and reports it only when `where` is `anywhere`.
SerialsAt putIntoStock(const SerialsAt& serials, Already where) {
    const std::unordered_set<std::string> found = placesOf(serials);
    SerialsAt already;
    std::vector<Seriales> rows;
    rows.reserve(serials.size());
    for (const SerialAt& one : serials) {
        const bool there = found.contains(keyOf(one.product, one.warehouse, one.serial));
        if (there || (where == Already::anywhere && found.contains(keyOf(one.product, anyWarehouse, one.serial))))
            already.push_back(one);
        if (there) continue;
        Seriales& ser = rows.emplace_back();
        ser.codpro = one.product;
        ser.codigo = one.warehouse;
        ser.serial = one.serial;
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
    // A flat list, three values for each serial, which `runMany` is told to deal out by threes.
    qv::sql::Values values;
    for (std::size_t i = 0; i < serials.size(); ++i) {
        if (!there[i]) gone.push_back(serials[i]);
        values.add(product, serials[i].product);
        values.add(warehouse, serials[i].warehouse);
        values.add(serial, serials[i].serial);
    }
    qv::Connection& connection = qv::connectionOf(Seriales::description());
    const std::int64_t taken = connection.runMany(deletion(connection.dialect()), 3, values);
    // When nothing was deleted, all the serials had left. Otherwise the answer is those that the
    // earlier look did not find: of three serials with one missing, two rows go and `gone` holds
    // the third. For a single serial `gone` is empty, so only the count decides.
    return taken ? gone : serials;
}

qv::Verdict checkNotMoved(const SerialsAt& serials) {
    if (serials.empty()) return {};
    std::vector<std::string> numbers;
    for (const SerialAt& one : serials) numbers.push_back(one.serial);
    // One read fetches the rows of every number. The loops below then compare product and number
    // with the warehouse left blank on both sides, and the first match gives the message.
    const std::vector<Seriales> onHand =
        qv::among<Seriales>(Seriales::keyser01, numbers, {"CODPRO", "CODIGO", "SERIAL"});
    for (const SerialAt& one : serials)
        for (const Seriales& ser : onHand)
            if (keyOf(one.product, "", one.serial) == keyOf(ser.codpro.str(), "", ser.serial.str()))
                return "El serial " + one.serial + " del producto " + one.product + " está ahora en el almacén " +
                       ser.codigo.str() + ", no en el " + one.warehouse +
                       ".|Modifique ese renglón, y totalice de nuevo.";
    return {};
}

void recordSerials(std::span<const DetSeriales> rows) { insertAll(rows); }

}  // namespace shop
