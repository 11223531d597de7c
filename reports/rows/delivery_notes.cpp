/*
 * Marks delivery notes as closed in two stages. One query collects, for a side and a range of
 * days, the identities of the notes that may have something to close. Then a transaction per note
 * sets DEVUELTA on its covered lines and after that on the header, if no open product line
 * remains. The conditions are tested again in the updates, so the first list is no more than a set
 * of proposals. Reports reach this through a fill step that runs the check for customers and
 * suppliers.
 */
#include "reports/rows/delivery_notes.h"

#include "data/company/session.h"
#include "data/documents/kinds.h"
#include "data/tables/detmovml.h"
#include "runtime/store/rows.h"

namespace shop::reports {

namespace {

/** The statements of the check. The database itself tests what is pending, so no station's invoice is undone. */
class NoteCheck {
  public:
    /** The identities of the open notes on which there is something to close. */
    std::vector<std::int64_t> candidates(int side, DateRange days) {
        const qv::Key& byKindAndDay = headers_.keys[static_cast<std::size_t>(CpdocuML::keycpd09.index)];
        const std::string id = "h." + qv::sql::identity(headers_);
        const std::string linesOfNote = "SELECT 1 FROM " + qv::sql::name(lines_) + " d WHERE " +
                                        text(lines_, "CONTROL", "d.") + "=" + text(headers_, "CONTROL", "h.") +
                                        " AND DEVUELTA<>1 AND ";
        // A note qualifies in two ways: it has no open product line, so that just the header is
        // left to close, or some open line is covered. A note whose one open product line has 5
        // units, 3 invoiced and 1 returned, fits neither.
        const std::string sql = "SELECT " + id + " FROM " + qv::sql::name(headers_) + " h" +
                                qv::sql::hint(headers_, byKindAndDay, dialect_) + " WHERE " +
                                equals(headers_, "TIPTRAN") + " AND TIPREG=? AND FECEMIS>=? AND FECEMIS<=? AND " +
                                "DEVUELTA<>1 AND (NOT EXISTS(" + linesOfNote + "COMPONENTE<>1) OR EXISTS(" +
                                linesOfNote + covered() + "))";
        std::string kind = docKind::deliveryNote;
        std::int32_t ofSide = side;
        qv::Statement& statement = connection_.prepared(sql);
        statement.run({kind, ofSide, days.from, days.to});
        std::vector<std::int64_t> found;
        for (qv::Count rid; statement.next({rid});) found.push_back(static_cast<std::int64_t>(rid.units));
        return found;
    }

    /** The header is locked first, as by a till that invoices the note. */
    void close(std::int64_t rid) {
        const std::string openLines = equals(lines_, "CONTROL") + " AND DEVUELTA<>1 AND ";
        qv::inTransaction(connection_, [&] {
            CpdocuML note;
            // Another station may have closed or deleted the note since candidates() listed it, so
            // its state is read again under the lock.
            if (!qv::rows::read(connection_, note, rid, true) || note.devuelta) return;
            // The lines go first, because the header's test below looks at what is still open. A
            // line of 5 units closes with 3 invoiced and 2 returned.
            connection_.prepared("UPDATE " + qv::sql::name(lines_) + " SET DEVUELTA=1 WHERE " + openLines + covered())
                .run({note.control});
            qv::Count id = rid;
            // Component lines that are still open do not hold the header back.
            connection_
                .prepared("UPDATE " + qv::sql::name(headers_) + " SET DEVUELTA=1 WHERE " + qv::sql::identity(headers_) +
                          "=? AND NOT EXISTS(SELECT 1 FROM " + qv::sql::name(lines_) + " WHERE " + openLines +
                          "COMPONENTE<>1)")
                .run({id, note.control});
        });
    }

  private:
    std::string text(const qv::Table& table, const char* column, const char* alias = "") const {
        return qv::sql::ordered(table, table.column(column), dialect_, alias);
    }
    std::string equals(const qv::Table& table, const char* column) const {
        return text(table, column) + "=" + qv::sql::place(table, table.column(column), dialect_);
    }
    /** SQLite stores amounts as whole numbers, so this needs all three columns to have the same decimal places. */
    static std::string covered() { return "CANTIDAD<=CANTIDADFAC+CANTIDADDEV"; }

    const qv::Table &headers_ = CpdocuML::description(), &lines_ = DetMovML::description();
    qv::Connection& connection_ = qv::connectionOf(headers_);
    const qv::Dialect dialect_ = connection_.dialect();
};

}  // namespace

void VerificarNE(int side, DateRange days) {
    // An error ends the loop for this side, but the notes already done stay closed, as each has
    // its own transaction.
    try {
        NoteCheck check;
        for (const std::int64_t note : check.candidates(side, days)) check.close(note);
    } catch (const qv::DbError& error) { qv::logError("VerificarNE", error); }
}

void closeDeliveryNotesFirst(ReportRun& run) {
    if (run.designs()) return;
    run.fill([] {
        for (const int side : {docSide::customer, docSide::supplier})
            VerificarNE(side, {glo->fecprodes, glo->fecprohas});
    });
}

}  // namespace shop::reports
