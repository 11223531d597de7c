#include <fstream>

#include "data/tables/zonas.h"
#include "runtime/store/schema.h"

namespace {

void write(const std::string& file, qv::Dialect dialect) {
    std::ofstream out(file, std::ios::binary);
    out << qv::scriptStart(dialect) << ";\n";
    for (const qv::Table* table : qv::allTables()) {
        if (table->place != qv::Place::business && table->place != qv::Place::invoices) continue;
        for (const std::string& statement : qv::createStatements(*table, dialect)) out << "\n" << statement << ";\n";
    }
}

}  // namespace

/** The statements that make an empty database, for administrators who do that by hand. */
int main() {
    Zonas::description();  // the tables come with their library
    write("schema-mariadb.sql", qv::Dialect::mariadb);
    write("schema-sqlite.sql", qv::Dialect::sqlite);
}
