/*
 * Lists the open documents of all customers by age and keeps the amounts that a clerk plans to
 * collect on them. One query brings the documents with their customers; agedBalances derives days
 * and age, drops what the filter refuses, sorts within each customer and can fold his rows into
 * one. Sorting and folding both need a customer's rows to be adjacent. Schedule's marks are
 * positions in its rows, so the rows must not be reordered or removed while marks exist.
 */
#include "receivables/rules/aging.h"

#include <algorithm>

#include "data/documents/header_query.h"
#include "data/documents/kinds.h"
#include "receivables/rules/account.h"
#include "runtime/values/sortkey.h"
#include "sales/core/customer.h"

namespace shop::receivables {

namespace {

std::string customerJoin(qv::Dialect dialect) {
    const qv::Table &parties = ProCliML::description(), &headers = CpdocuML::description();
    // The conditions on the customer belong to the join. In a WHERE they would drop the documents
    // whose customer is gone.
    return " LEFT JOIN " + qv::sql::name(parties) + " p ON p.\"TIPREG\"=1 AND " +
           qv::sql::ordered(parties, parties.column("CODIGO"), dialect, "p.") + "=" +
           qv::sql::ordered(headers, headers.column("CODIGO"), dialect, "d.") + " AND " +
           qv::sql::present(parties, *parties.primary(), dialect, "p.");
}

/** Where the customer is gone, the name is the one on his document. */
std::string customerName() {
    const qv::Table& headers = CpdocuML::description();
    const std::string identity = qv::sql::identity(headers);
    // NULLIF treats an empty name as missing. The subselect then finds the document's own row by
    // its identity.
    return R"(COALESCE(NULLIF(p."NOMBRE",''),(SELECT o."NOMBRE" FROM )" + qv::sql::name(headers) + " o WHERE o." +
           identity + "=d." + identity + "))";
}

/** The rows of each customer follow each other, and are ordered among themselves. */
void putLargestFirst(std::vector<AgedBalance>& rows) {
    for (auto first = rows.begin(); first != rows.end();) {
        const auto end = std::find_if(first, rows.end(), [&](const AgedBalance& row) {
            return !qv::sameText(row.codigo.str(), first->codigo.str());
        });
        std::sort(first, end, [](const AgedBalance& a, const AgedBalance& b) {
            // The control breaks ties, because std::sort promises no order for equal balances.
            return a.montosal != b.montosal ? a.montosal > b.montosal : a.control < b.control;
        });
        first = end;
    }
}

bool passes(const AgedBalance& row, const AgingFilter& filter) {
    if (filter.bySeller && !filter.seller.empty() && !qv::sameText(row.codven.str(), filter.seller.str())) return false;
    // The customer code is a lower bound and not a match, and it is ignored when filtering by
    // seller.
    if (!filter.bySeller && qv::compareTexts(row.codigo.str(), filter.fromCustomer.str()) < 0) return false;
    if (filter.by == AgingFilter::byAge) return filter.allAges || row.age == filter.age;
    // Both limits belong to the range. An empty dueUntil is tested apart, so that it does not act
    // as a limit.
    return row.fecvenc >= filter.dueFrom && (!filter.dueUntil || row.fecvenc <= filter.dueUntil);
}

/** The rows of each customer follow each other. His one row has the dates of the document that is due first. */
std::vector<AgedBalance> summarise(const std::vector<AgedBalance>& rows) {
    std::vector<AgedBalance> sums;
    for (const AgedBalance& row : rows) {
        if (sums.empty() || !qv::sameText(sums.back().codigo.str(), row.codigo.str())) {
            // The copy starts from the customer's largest document. Kind and number are cleared
            // even if it is his only one, but the control stays.
            AgedBalance& first = sums.emplace_back(row);
            first.tiptran.clear();
            first.numref.clear();
            continue;
        }
        AgedBalance& sum = sums.back();
        sum.montosal += row.montosal;
        // Each balance goes under its own age, whatever age the sum shows. 300 at age 1 and 200 at
        // age 3 give a montosal of 500, still split 300 and 200.
        sum.byAge[row.age] += row.montosal;
        sum.collect(0);
        // Rows come by size and not by date, so each one is compared to find the earliest due
        // date.
        if (row.fecvenc >= sum.fecvenc) continue;
        sum.fecemis = row.fecemis;
        sum.fecvenc = row.fecvenc;
        sum.diasven = row.diasven;
        sum.age = row.age;
    }
    return sums;
}

}  // namespace

// Has to be called again whenever montosal changes, or `remaining` goes stale.
void AgedBalance::collect(const qv::Number& amount) {
    montoabono = amount;
    remaining = montosal - amount;
}

std::vector<AgedBalance> agedBalances(const AgingFilter& filter, qv::Date today) {
    // The key holds every field that is taken from the headers, so none of them is read.
    HeaderQuery query("KEYCPD_SALDO", "d");
    query.where(R"(d."TIPREG"=1 AND d."MONTOSAL"<>0)").among("TIPTRAN", owedKinds());
    qv::Statement& found = query.selectByKey(
        R"(d."CONTROL",d."CODIGO",d."TIPTRAN",d."NUMREF",d."CODVEN",d."FECEMIS",d."FECVENC",d."MONTOSAL",)"
        R"(p."CODVEN",p."PREFIJO_MOVIL",p."NUMERO_MOVIL",)" +
            customerName(),
        customerJoin(query.dialect()));
    std::vector<AgedBalance> rows;
    AgedBalance row;
    qv::Text<15> customerSeller, prefix, number;
    while (found.next({row.control, row.codigo, row.tiptran, row.numref, row.codven, row.fecemis, row.fecvenc,
                       row.montosal, customerSeller, prefix, number, row.nombre})) {
        if (row.codven.empty()) row.codven = customerSeller;
        row.contelefono = !prefix.empty() && !number.empty();
        // Negative while the document is not yet due: due in five days gives -5.
        row.diasven = today - row.fecvenc;
        row.age = static_cast<std::uint8_t>(sales::ageOf(row.diasven));
        if (!passes(row, filter)) continue;
        // The age column is filled in the copy. `row` is reused, and would carry an amount from
        // one document into the columns of the next.
        AgedBalance& kept = rows.emplace_back(row);
        kept.byAge[row.age] = row.montosal;
        kept.collect(0);
    }
    putLargestFirst(rows);
    if (filter.summarised) return summarise(rows);
    return rows;
}

Money Schedule::toCollect() const {
    Money sum;
    for (const std::int64_t mark : marks) sum += rows[static_cast<std::size_t>(mark - 1)].montoabono;
    return sum;
}

void Schedule::setAmount(std::size_t row, const qv::Number& amount) {
    const auto mark = static_cast<std::int64_t>(row) + 1;
    rows[row].collect(amount);
    // Removing the mark first keeps a row from being marked twice. A changed amount moves its mark
    // to the end: with marks 2 and 5, setting row index 1 to 40 leaves 5 and 2.
    std::erase(marks, mark);
    if (amount) marks.push_back(mark);
}

std::vector<TEMPVENCIDOS> Schedule::printed() const {
    std::vector<TEMPVENCIDOS> all;
    all.reserve(rows.size());
    for (const AgedBalance& row : rows) {
        TEMPVENCIDOS& cpv = all.emplace_back();
        cpv.control = row.control;
        cpv.tipreg = docSide::customer;
        cpv.codigo = row.codigo;
        cpv.nombre = row.nombre;
        cpv.tiptran = row.tiptran;
        cpv.numref = row.numref;
        cpv.codven = row.codven;
        cpv.fecemis = row.fecemis;
        cpv.fecvenc = row.fecvenc;
        cpv.diasven = row.diasven;
        cpv.montosal = row.montosal;
        cpv.montoabono = row.montoabono;
        cpv.tipo_analisis = row.age;
        cpv.contelefono = row.contelefono;
        // The position is the age number: 0 goes to vencido_no, 1 to vencido_0_30 and 5 to
        // vencido_mas_120. This order has to follow sales::ageOf.
        Money* const byAge[] = {&cpv.vencido_no,    &cpv.vencido_0_30,   &cpv.vencido_31_60,
                                &cpv.vencido_61_90, &cpv.vencido_91_120, &cpv.vencido_mas_120};
        for (std::size_t age = 0; age < std::size(byAge); ++age) *byAge[age] = row.byAge[age];
    }
    for (const std::int64_t mark : marks) all[static_cast<std::size_t>(mark - 1)].marcare = true;
    return all;
}

}  // namespace shop::receivables
