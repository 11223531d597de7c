/*
 * Fills shops with made-up goods for the benchmarks. Records are inserted through the session's
 * current store while the copying SQL runs on the connection passed in, so both must be the same
 * database. A whole shop needs its tables first, then the products, the first rows, the barcoded
 * products and one customer.
 */
#include "tests/bench/goods.h"

#include "data/company/first_rows.h"
#include "data/tables/inventml.h"
#include "data/tables/procliml.h"
#include "runtime/store/records.h"
#include "runtime/store/schema.h"
#include "runtime/store/sql.h"

using namespace qv;

constexpr int products = 100'000;

/** A tenth is stored as programs do it; the database copies the rest. */
void bench::fillProducts(Connection& connection) {
    const char* const things[] = {"Tubo", "Codo", "Llave", "Pintura", "Cable", "Tornillo", "Bombillo", "Manguera"};
    const char* const makes[] = {"PVC", "galvanizado", "de acero", "látex", "reforzado", "Ñandú", "económico"};
    InventML inv;
    std::string names;
    for (const Column& column : inv.table().columns) names += (names.empty() ? "" : ",") + sql::quotedName(column.name);
    inTransaction([&] {
        for (int i = 0; i < products / 10; ++i) {
            inv.clear();
            // 7919 shares no factor with 100,000, so the codes are scattered yet distinct: 1 gives
            // P1007919, 13 gives P1002947. Other benchmarks rebuild codes with this formula, so
            // change them together.
            inv.codpro = "P" + std::to_string(1'000'000 + i * 7919LL % products);
            inv.codigo = "D" + std::to_string(i % 30);
            inv.descrip1 = std::string(things[i % 8]) + " " + makes[i / 8 % 7] + " " + std::to_string(i * 31 % 9973);
            inv.codref = std::to_string(i);
            inv.codigoprov = "PR-" + std::to_string(i * 13 % 9973);
            inv.precio1 = Number(i % 50'000, 2);
            insert(inv);
        }
        // Nine copies of the 10,000 stored rows bring the total to 100,000. The copies begin with
        // A to I, so LIKE 'P%' finds just the originals on each pass.
        for (const char* letter : {"A", "B", "C", "D", "E", "F", "G", "H", "I"}) {
            std::string copied = names;
            // The 8 characters replaced are CODPRO with its two quotes. This changes the selected
            // value, while the column list in names stays as it is.
            copied.replace(copied.find("\"CODPRO\""), 8, "REPLACE(\"CODPRO\",'P','" + std::string(letter) + "')");
            connection.execute("INSERT INTO \"IVPROSER\" (" + names + ") SELECT " + copied +
                               " FROM \"IVPROSER\" WHERE \"CODPRO\" LIKE 'P%'");
        }
        // The copying SQL names no sort key columns, so the keys are renewed once the copies
        // exist, within the same transaction.
        renewSortKeys(connection, inv.table());
    });
}

std::string bench::barcode(int number) { return std::to_string(7591000000000 + number); }

void bench::fillShop(Connection& business, Connection& station, int scanned) {
    for (const Table* table : allTables())
        if (table->place == Place::business || table->place == Place::station)
            createTable(table->place == Place::business ? business : station, *table);
    fillProducts(business);
    shop::firstRows();
    inTransaction([&] {
        InventML inv;
        for (int i = 0; i < scanned; ++i) {
            inv.prime();
            inv.codpro = barcode(i), inv.descrip1 = "Producto " + barcode(i), inv.codigo = "D0";
            inv.precio1 = 10, inv.existencia = 100'000;
            insert(inv);
        }
    });
    ProCliML pro;
    pro.prime();
    pro.tipreg = 1, pro.codigo = "C1", pro.nombre = "Ana Pérez";
    insert(pro);
}
