#include "sales/core/account.h"

#include <algorithm>

#include "data/documents/kinds.h"
#include "runtime/store/records.h"
#include "runtime/store/rows.h"
#include "sales/core/settlements.h"

using qv::Number;

namespace shop::sales {

namespace {

/** A selection of whole document headers that no other station can change until the transaction ends. */
class LockedHeaders {
  public:
    /** Adds the condition that the column has one of the values. */
    template <class Values>
    void among(const char* name, const Values& values) {
        const int column = table_.column(name);
        std::string places;
        for (const auto& value : values) {
            places += (places.empty() ? "" : ",") + qv::sql::place(table_, column, dialect_);
            values_.add(table_.columns[static_cast<std::size_t>(column)], value);
        }
        where_ += qv::sql::ordered(table_, column, dialect_) + " IN (" + places + ") AND ";
    }
    void equal(const char* name, const std::string& value) { among(name, std::span(&value, 1)); }
    void where(const std::string& condition) { where_ += condition + " AND "; }

    /** `key` is the one that finds the rows. */
    std::vector<CpdocuML> read(const char* key) {
        const char* const lock = dialect_ == qv::Dialect::mariadb ? " FOR UPDATE" : "";
        qv::Statement& query = connection_.prepared(qv::rows::selection(table_, dialect_) + " WHERE " + where_ +
                                                    qv::sql::present(table_, *table_.key(key), dialect_) + lock);
        query.run(values_);
        CpdocuML row;
        qv::Count rid;
        std::vector<qv::Variable> places;
        for (std::size_t i = 0; i < table_.columns.size(); ++i) places.push_back(row.field(static_cast<int>(i)));
        places.emplace_back(rid);
        std::vector<CpdocuML> found;
        while (query.next(places)) {
            qv::RecordAccess::loaded(row, static_cast<std::int64_t>(rid.units));
            found.push_back(row);
        }
        return found;
    }

  private:
    const qv::Table& table_ = CpdocuML::description();
    qv::Connection& connection_ = qv::connectionOf(table_);
    const qv::Dialect dialect_ = connection_.dialect();
    std::string where_;
    qv::sql::Values values_;
};

}  // namespace

void moveAccount(ProCliML pro, const AccountChange& change) {
    qv::Adjustment totals{
        &pro, {{pro.montodeb, change.debits}, {pro.montocre, change.credits}, {pro.anticipos, change.advances}}};
    if (change.lastCredit) {
        pro.fecha1 = change.lastCredit;
        pro.fecha1s = yyyymmdd(change.lastCredit);
        totals.set.insert(totals.set.end(), {pro.fecha1, pro.fecha1s});
    }
    if (change.lastDebit) {
        pro.fecha2 = change.lastDebit;
        pro.fecha2s = yyyymmdd(change.lastDebit);
        totals.set.insert(totals.set.end(), {pro.fecha2, pro.fecha2s});
    }
    qv::adjust({std::move(totals)});
    if (change.advances < 0 && pro.anticipos < 0)
        throw qv::DbError(qv::Fail::refused,
                          "Otra estación utilizó los anticipos del cliente. Distribuya el pago de nuevo.");
}

std::vector<CpdocuML> lockDocuments(std::span<const std::string> controls) {
    constexpr std::size_t atOnce = 250;
    std::vector<std::string> keys(controls.begin(), controls.end());
    std::ranges::sort(keys);
    std::vector<CpdocuML> documents;
    for (std::size_t from = 0; from < keys.size(); from += atOnce) {
        LockedHeaders some;
        some.among("CONTROL", std::span(keys).subspan(from, std::min(atOnce, keys.size() - from)));
        for (const CpdocuML& document : some.read("KEYCPD01")) documents.push_back(document);
    }
    return documents;
}

void useAdvanceNotes(const ProCliML& customer, Number amount, const char* module) {
    LockedHeaders open;
    open.where("\"TIPREG\"=1 AND \"MONTOSAL\">0");
    open.equal("CODIGO", customer.codigo.str());
    open.equal("TIPTRAN", docKind::customerAdvance);
    std::vector<CpdocuML> notes = open.read("KEYCPD03");
    std::ranges::sort(notes, {}, [](const CpdocuML& note) { return std::pair(note.numref.str(), note.control.str()); });
    std::vector<qv::Adjustment> changes;
    for (CpdocuML& note : notes) {
        if (!amount) break;
        const Number used = std::min<Number>(note.montosal, amount);
        amount = amount - used;
        note.montotot = note.montosal - used;
        if (module) note.desdemodulo = module;
        changes.push_back({&note, {{note.montosal, -used}}, {note.montotot, note.desdemodulo}});
    }
    qv::adjust(std::move(changes));
}

void settleAccount(const ProCliML& customer, const CpdocuML& invoice, const Financing& financing) {
    AccountChange change{.debits = invoice.montotot,
                         .credits = invoice.montopagf + invoice.montoretimp,
                         .advances = -invoice.montopa,
                         .lastDebit = invoice.fecemis};
    if (invoice.montogiros)
        for (const TEMPGIROS& bill : financing.bills) change.debits = change.debits + bill.montobru;
    if (change.credits) change.lastCredit = invoice.fecemis;
    moveAccount(customer, change);
    if (invoice.montopa) useAdvanceNotes(customer, invoice.montopa);
}

}  // namespace shop::sales
