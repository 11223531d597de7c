/*
 * Deletes a product or renames its code wherever the `columns` table says the code is stored. Each
 * entry becomes one statement, built by Rows, and all of them run in a single transaction.
 * Deleting first releases the components of ordered kits and removes extended descriptions,
 * because both are found through lines that the later statements delete. The row count of the last
 * statement, on the product itself, tells whether the product existed.
 */
#include "data/products/codes.h"

#include <string>
#include <vector>

#include "data/documents/kinds.h"
#include "data/tables/cpdocuml.h"
#include "data/tables/detmovml.h"
#include "data/tables/inventml.h"
#include "runtime/store/records.h"
#include "runtime/store/rows.h"
#include "runtime/store/sql.h"
#include "runtime/store/view.h"

namespace shop {

namespace {

// "follows": without goes, the row names the product as one among other things.
constexpr bool goes = true, stays = false, follows = true, keeps = false;
// The order matters beyond failures: both loops keep only the count of their last statement, and
// that has to be the one on InventML. An entry added after it would make expectOne judge the wrong
// table. LineaCR neither goes nor follows, so both loops pass over it.
constexpr CodeColumn columns[] = {
    {"DetSeriales", "CODPRO", goes, follows},
    {"Seriales", "CODPRO", goes, follows},
    {"InventIm", "CODPRO", goes, follows},
    {"HisPro", "CODPRO", goes, follows},
    {"AtributosxProducto", "CODPRO", goes, follows},
    {"ProPro", "CODPRO", goes, follows},     // the parts of a kit
    {"ProPro", "CODPROPRO", goes, follows},  // and the kits it is a part of
    {"ProdEquivalencias", "CODPRO", goes, follows},
    {"ProdReemplazos", "CODPRO", goes, follows},
    {"MOVPROD", "CODPRO", goes, follows},
    {"InventMLIN", "CODPRO", goes, follows},
    {"DetMovML", "CODPRO", goes, follows},
    {"ProdEquivalencias", "CODEQUIVALENCIA", stays, follows},
    {"ProdReemplazos", "CODREEMPLAZO", stays, follows},
    {"ParameML", "CODPRO", stays, follows},
    {"SerBaremosC", "CODPRO", stays, follows},
    {"Citas", "CODPRO", stays, follows},
    {"VehODCD", "CODPRO", stays, follows},
    {"FECorrel_LineaCR", "CODPRO", stays, follows},  // finds the line that is still to be sent
    {"Clases", "CODSERVCUOTA", stays, follows},
    {"Clases", "CODSERVINSCRIP", stays, follows},
    {"LineaCR", "CODIGO_PRODUCTO", stays, keeps},  // an electronic invoice stays as it was sent
    {"InventML", "CODPRO", goes, follows},         // last, so that a failure before it leaves the product
};

qv::Connection& business() { return qv::connectionOf(InventML::description()); }

/** A statement over all rows that hold this code. */
class Rows {
  public:
    // The table name must be one that findTable knows, as its result is used directly. The column
    // is looked up in table_, which therefore has to be declared before column_.
    Rows(const char* table, const char* field, const std::string& code)
        : table_(*qv::findTable(table)), column_(table_.column(field)), code_(code) {}

    std::int64_t erase() { return run("DELETE FROM " + qv::sql::quotedName(table_.stored)); }
    std::int64_t rename(const std::string& to) {
        // The new code must be added before run() adds the old one, since SET stands before WHERE
        // and values are matched by position. Values pile up in the object, so each Rows serves
        // one statement only.
        add(to);
        return run("UPDATE " + qv::sql::quotedName(table_.stored) + " SET " +
                   qv::sql::assignment(table_, column_, business().dialect(), 1));
    }

  private:
    void add(const std::string& code) { values_.add(table_.columns[static_cast<std::size_t>(column_)], code); }
    std::int64_t run(const std::string& action) {
        const qv::Dialect dialect = business().dialect();
        add(code_);
        // In SQLite, a column without a stored sort key is compared through SORTKEY on both sides,
        // so it matches by the same rule as the columns that have one.
        const bool plain = dialect == qv::Dialect::sqlite && !qv::sql::keyed(table_, column_);
        const std::string field = qv::sql::ordered(table_, column_, dialect);
        return business()
            .prepared(
                action + " WHERE " +
                (plain ? "SORTKEY(" + field + ")=SORTKEY(?)" : field + "=" + qv::sql::place(table_, column_, dialect)))
            .run(values_);
    }

    const qv::Table& table_;
    const int column_;
    const std::string code_;
    qv::sql::Values values_;
};

/** Deletes the extended descriptions of the product's document lines. */
void eraseWords(const std::string& code) {
    qv::Text<15> product(code);
    const bool sqlite = business().dialect() == qv::Dialect::sqlite;
    // Control number and FECHORA together identify a document line, so both must match. The lines
    // in DCDETALL have to exist still when this runs.
    business()
        .prepared(sqlite ? "DELETE FROM \"DCAMPLIA\" WHERE (\"CONTROL_K\",\"FECHORA_K\") IN (SELECT \"CONTROL_K\","
                           "\"FECHORA_K\" FROM \"DCDETALL\" WHERE \"CODPRO_K\"=SORTKEY(?))"
                         : "DELETE a FROM \"DCDETALL\" d JOIN \"DCAMPLIA\" a ON a.\"CONTROL\"=d.\"CONTROL\" AND "
                           "a.\"FECHORA\"=d.\"FECHORA\" WHERE d.\"CODPRO\"=?")
        .run({product});
}

/** The components of this kit on stored orders. */
std::vector<DetMovML> orderedParts(const std::string& kit) {
    std::vector<DetMovML> parts;
    DetMovML line, part;
    CpdocuML order;
    // The outer view finds the kit's own lines (componente 0), the inner one their components
    // (componente 1). A component points to its kit line by holding that line's fechora in
    // fhprodbase, so two lines of one kit on the same order keep their parts apart. The parts are
    // collected first, and the caller deletes them after the reading is done.
    qv::View kits(line, DetMovML::keydet04), ofLine(part, DetMovML::keydet01);
    kits.only(line.tiptran, qv::Value(docKind::customerOrder)).only(line.codpro, qv::Value(kit));
    kits.only(line.componente, 0).need({line.control, line.fechora});
    ofLine.only(part.control, line.control).only(part.fhprodbase, line.fechora).only(part.componente, 1);
    while (kits.next()) {
        order.control = line.control;
        if (!qv::get(order)) continue;  // it is still being typed, and has reserved nothing
        while (ofLine.next()) parts.push_back(part);
    }
    return parts;
}

/** Without their kit nobody would see them on the order, and nothing would ever release them. */
void releaseOrderedParts(const std::string& kit) {
    InventML whole;
    whole.codpro = kit;
    if (!qv::get(whole) || !whole.procompuesto) return;
    for (DetMovML& part : orderedParts(kit)) {
        if (!qv::rows::read(business(), part, part.rid, true)) continue;  // a till has invoiced it meanwhile
        InventML inv;
        inv.codpro = part.codpro;
        // The reservation shrinks by the part's quantity and is then held at zero: with 5 reserved
        // and a part of 2, 3 remain; with 1 reserved, the result of -1 is raised by 1. The line is
        // removed even when the part's product no longer exists.
        if (qv::get(inv)) qv::adjust(inv, {{inv.canreservada, -part.cantidad}});
        if (inv.canreservada < 0) qv::adjust(inv, {{inv.canreservada, -inv.canreservada}});
        qv::remove(part);
    }
}

[[noreturn]] void refuse(const std::string& why) { throw qv::DbError(qv::Fail::refused, why); }

void expectOne(std::int64_t products, const std::string& code) {
    if (!products) throw qv::DbError(qv::Fail::gone, "El producto " + std::string(code) + " ya no existe.");
}

}  // namespace

std::span<const CodeColumn> productCodes() { return columns; }

void deleteProduct(const std::string& code) {
    // Without this check, an empty code would match rows that name no product at all, and delete
    // them.
    if (qv::clip(code).empty()) refuse("No ha indicado el producto a eliminar.");
    qv::inTransaction(business(), [&] {
        // This needs the product's record, to see whether it is a kit, and its order lines, so it
        // runs before the loop.
        releaseOrderedParts(code);
        eraseWords(code);
        std::int64_t rows = 0;
        for (const CodeColumn& column : columns)
            if (column.goes) rows = Rows(column.table, column.field, code).erase();
        expectOne(rows, code);
    });
}

qv::Verdict checkProductCode(const std::string& from, const std::string& to) {
    if (qv::clip(to).empty()) return "No se indicó el nuevo código de producto.";
    if (qv::length(qv::clip(to)) > 15) return "El código admite 15 caracteres como máximo.";
    InventML inv;
    inv.codpro = to;
    const bool itself = qv::clip(from) == qv::clip(to);
    // The search may find the product being renamed. Going from abc1 to ABC1, a hit whose code
    // equals `from` is no obstacle, while a hit on another product is. The identical code is
    // refused separately, through `itself`.
    const bool another = qv::get(inv) && !(inv.codpro == from);  // its own code in other capitals is free
    return itself || another ? "El código indicado, ya existe, intentelo con otro." : "";
}

void changeProductCode(const std::string& from, const std::string& to) {
    if (const qv::Verdict verdict = checkProductCode(from, to); verdict.refused()) refuse(verdict.why());
    qv::inTransaction(business(), [&] {
        std::int64_t rows = 0;
        for (const CodeColumn& column : columns)
            if (column.follows) rows = Rows(column.table, column.field, from).rename(to);
        // Throwing inside the transaction undoes the renames already made in the other tables when
        // the product itself is gone.
        expectOne(rows, from);
    });
}

}  // namespace shop
