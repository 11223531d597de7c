#include <algorithm>

#include "data/database/upgrade.h"
#include "data/tables/detmovml.h"
#include "data/tables/secusuml.h"
#include "runtime/store/sql.h"

namespace shop {

/**
 * What a database needs beside new tables, columns and indexes: values to compute or to move. Each step looks at the
 * tables as they were before the upgrade and answers its statements, which run after those for the columns. They must
 * bear to be run again, since a power cut may come before the step is noted as done. New steps go to the end.
 */
namespace {

namespace sql = qv::sql;
using Statements = std::vector<std::string>;

/** This migration replaces the NULLs that other programs left. */
void fillEmptyValues(const StoredTables& stored, Statements& statements) {
    for (const qv::Table* table : qv::allTables()) {
        const auto found = stored.find(qv::upper(table->stored));
        if (found == stored.end()) continue;
        std::string values, condition;
        for (const qv::Column& column : table->columns) {
            const qv::StoredColumn* there = found->second.column(column.name);
            if (!there || !there->nullable) continue;
            const bool text = column.kind == qv::Kind::text || column.kind == qv::Kind::memo;
            const std::string name = sql::quotedName(there->name);
            values += (values.empty() ? "" : ",") + name + "=COALESCE(" + name + (text ? ",'')" : ",0)");
            condition += (condition.empty() ? "" : " OR ") + name + " IS NULL";
        }
        if (!values.empty())
            statements.push_back("UPDATE " + sql::quotedName(found->second.name) + " SET " + values + " WHERE " +
                                 condition);
    }
}

/** This migration grants the right to change codes to the user whose name used to carry it. */
void keepRightToChangeCodes(const StoredTables& stored, Statements& statements) {
    if (const auto users = stored.find(SecUsuML::description().stored); users != stored.end())
        statements.push_back("UPDATE " + sql::quotedName(users->second.name) +
                             " SET \"MODIFCODIGOS\"=1 WHERE UPPER(\"CODUSER\")='KAPI'");
}

/**
 * Returned and invoiced quantities went from two decimals to three. A server widens its columns by itself, but a file
 * stores whole units of the last decimal. A file's upgrade is one transaction, so this never runs twice.
 */
void giveQuantitiesAThirdDecimal(const StoredTables& stored, Statements& statements) {
    const auto lines = stored.find(DetMovML::description().stored);
    if (lines == stored.end()) return;
    for (const char* column : {"CANTIDADDEV", "CANTIDADFAC"}) {
        const qv::StoredColumn* there = lines->second.column(column);
        if (!there || there->type != "integer") continue;
        const std::string name = sql::quotedName(there->name);
        statements.push_back("UPDATE " + sql::quotedName(lines->second.name) + " SET " + name + "=" + name +
                             "*10 WHERE " + name + "<>0");
    }
}

constexpr void (*steps[])(const StoredTables&, Statements&) = {
    fillEmptyValues,
    keepRightToChangeCodes,
    giveQuantitiesAThirdDecimal,
};

}  // namespace

int lastStep() { return static_cast<int>(std::size(steps)); }

std::vector<std::string> stepsAfter(int done, const StoredTables& stored) {
    Statements statements;
    for (int step = std::max(done, 0); step < lastStep(); ++step) steps[step](stored, statements);
    return statements;
}

}  // namespace shop
