/*
 * Keeps the product rows in IVATRPRO in step with the attribute definitions. A default is turned
 * into a row, which addValues inserts for products that lack one and setValues writes over
 * existing ones. Each change of a definition runs these steps in one transaction, so definition
 * and values are stored together or not at all.
 */
#include "data/products/attributes.h"

#include "data/company/numbers.h"
#include "data/tables/atributos.h"
#include "data/tables/atributosxproducto.h"
#include "data/tables/inventml.h"
#include "data/tables/tabdetalle.h"
#include "runtime/store/records.h"
#include "runtime/store/sql.h"
#include "runtime/values/picture.h"

namespace shop {

// Kind T yields the description found under the code, or an empty text for an empty or unknown
// code. Kinds other than A, T and F are read as numbers, and unreadable text gives an empty
// result. A date is held as digits: 25122024 becomes 25/12/2024.
std::string attributeText(const std::string& kind, const std::string& value, const std::string& table) {
    if (kind == "A") return value;
    if (kind == "T") {
        TabDetalle dta;
        dta.codorgh = table;
        dta.codorgd = value;
        return !dta.codorgd.empty() && qv::get(dta) ? dta.descrip.str() : "";
    }
    qv::Number number;
    if (!qv::Number::read(qv::clip(value), number)) return {};
    return kind == "F" ? qv::show(number, "P##/##/####P") : qv::show(number, "n18.2b");
}

void applyDefault(const Atributos& atr, const std::string& product, AtributosxProducto& pca) {
    pca.clear();
    pca.codpro = product;
    pca.id = atr.id;
    pca.tipo = atr.tipo;
    pca.codorgh = atr.codorgh;
    // Only kind T keeps a code beside the shown text; otherwise CODORGD stays empty.
    if (atr.tipo == "T") pca.codorgd = atr.valdefecto1;
    pca.valor = attributeText(atr.tipo, atr.valdefecto1, atr.codorgh);
}

namespace {

qv::Connection& business() { return qv::connectionOf(Atributos::description()); }
bool sqlite() { return business().dialect() == qv::Dialect::sqlite; }

/** Adds a value for each product of the category that has none. */
void addValues(const Atributos& atr) {
    AtributosxProducto pca;
    applyDefault(atr, "", pca);
    qv::Text<15> category = atr.codigo;
    const char* const sql =
        sqlite()
            ? "INSERT INTO \"IVATRPRO\" (\"CODPRO\",\"CODPRO_K\",\"ID\",\"VALOR\",\"TIPO\",\"CODORGH\",\"CODORGD\","
              "\"CODORGD_K\") SELECT \"CODPRO\",\"CODPRO_K\",?1,?2,?3,?4,?5,SORTKEY(?5) FROM \"IVPROSER\" WHERE "
              "\"CODIGO_K\"=SORTKEY(?6) AND \"CODPRO_K\" NOT IN (SELECT \"CODPRO_K\" FROM \"IVATRPRO\" WHERE \"ID\"=?1)"
            : "INSERT INTO \"IVATRPRO\" (\"CODPRO\",\"ID\",\"VALOR\",\"TIPO\",\"CODORGH\",\"CODORGD\") SELECT "
              "p.\"CODPRO\",?,?,?,?,? FROM \"IVPROSER\" p LEFT JOIN \"IVATRPRO\" a ON a.\"ID\"=? AND "
              "a.\"CODPRO\"=p.\"CODPRO\" WHERE p.\"CODIGO\"=? AND a.\"ID\" IS NULL";
    // SQLite's numbered places take the ID twice from one value, so six values suffice. The other
    // form needs a value for each question mark, so the ID is repeated before the category.
    std::vector<qv::Variable> values{pca.id, pca.valor, pca.tipo, pca.codorgh, pca.codorgd};
    if (!sqlite()) values.emplace_back(pca.id);
    values.emplace_back(category);
    business().prepared(sql).run(values);
}

/** Resets the products' values to the default. With `old`, only those that still have its default are changed. */
void setValues(const Atributos& atr, const Atributos* old) {
    AtributosxProducto now, before;
    applyDefault(atr, "", now);
    const qv::Table& table = now.table();
    std::string set;
    qv::sql::Values values;
    for (const char* name : {"VALOR", "TIPO", "CODORGH", "CODORGD"}) {
        values.add(now, table.column(name));
        set += (set.empty() ? "" : ",") +
               qv::sql::assignment(table, table.column(name), business().dialect(), static_cast<int>(values.size()));
    }
    std::string where = " WHERE \"ID\"=?";
    values.add(now, table.column("ID"));
    // With the default going from Rojo to Azul, a product holding Rojo gets Azul and one holding
    // Verde keeps it. A Rojo typed by hand looks the same as the default and changes too.
    if (old) {
        applyDefault(*old, "", before);
        where += " AND \"VALOR\"=? AND \"CODORGD\"=?";
        values.add(before, table.column("VALOR"));
        values.add(before, table.column("CODORGD"));
    }
    business().prepared("UPDATE \"IVATRPRO\" SET " + set + where).run(values);
}

}  // namespace

void addAttribute(Atributos& atr) {
    qv::inTransaction(business(), [&] {
        atr.id = nextNumber(&ParameML::nroiniatributos);
        qv::insert(atr);
        addValues(atr);
    });
}

void changeAttribute(Atributos& atr) {
    qv::inTransaction(business(), [&] {
        // The stored definition must be read before the update overwrites it.
        Atributos old;
        old.id = atr.id;
        qv::get(old);
        qv::update(atr);
        const bool other = !(old.tipo == atr.tipo) || !(old.codorgh == atr.codorgh);
        if (other || !(old.valdefecto1 == atr.valdefecto1)) setValues(atr, other ? nullptr : &old);
        addValues(atr);
    });
}

}  // namespace shop
