/*
 * Stores counts of notes and coins and keeps the running content of a register in step with them.
 * A count goes through one routine for openings and documents alike: under the register's lock it
 * looks for lines stored before, checks that the opening is still current, then writes the lines
 * and adds them to the content or takes them out. Cancelling an opening takes the same lock before
 * it checks and deletes. The remaining functions read stored lines back and find sales whose cash
 * still has no lines.
 */
#include "cash/rules/counts.h"

#include <algorithm>
#include <functional>

#include "data/cash/register_events.h"
#include "data/cash/register_tables.h"
#include "data/company/numbers.h"
#include "data/documents/header_query.h"
#include "data/documents/kinds.h"
#include "runtime/store/records.h"
#include "runtime/store/sql.h"
#include "runtime/store/view.h"

namespace shop::cash {

namespace {

// These words are stored with the lines and searched for again, also by the SQL in linesOfSale, so
// a change here must be made there and in the stored rows too.
const char* operationOf(const DocumentCash& cash) { return cash.comesIn ? "ENTRADA" : "SALIDA"; }

// Values are compared as numbers. Callers compare whole lists position by position, so the same
// lines in another order count as a different count.
bool sameLine(const CountLine& a, const CountLine& b) {
    return a.name == b.name && qv::Number(a.value) == b.value && a.quantity == b.quantity;
}

/** Reads the lines of any of the three tables that hold counts, since these name their fields alike. */
template <class Row>
CountLines readLines(qv::View& rows, const Row& row) {
    // `row` must be the record that the view was opened on: each next() refills it, and the loop
    // copies its fields out before the following one.
    CountLines lines;
    while (rows.next()) lines.push_back({row.denominacion, row.valor, row.cantidad});
    return lines;
}

/** Stores the lines with one statement. The fields that are not in a line are those of `model`. */
template <class Row>
void insertLines(const Row& model, const CountLines& lines) {
    // The vector gets its full size at once, because `together` keeps pointers to its elements and
    // growing it would leave them dangling.
    std::vector<Row> rows(lines.size(), model);
    std::vector<const qv::Record*> together;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        rows[i].denominacion = lines[i].name;
        rows[i].valor = lines[i].value;
        rows[i].cantidad = lines[i].quantity;
        together.push_back(&rows[i]);
    }
    qv::insert(together);
}

/** One line for each name and value, with the quantities added up and multiplied by the sign. */
CountLines byDenomination(const CountLines& lines, int sign) {
    // Three and two pieces of the same 20 note with sign -1 become one line of -5. Without this
    // merging, a denomination entered twice would match a content row only once.
    CountLines sums;
    for (const CountLine& line : lines) {
        auto sum = std::ranges::find_if(sums, [&](const CountLine& other) {
            return other.name == line.name && qv::Number(other.value) == line.value;
        });
        // insert() may move the elements, so `sum` takes the iterator it returns and not the old
        // one.
        if (sum == sums.end()) sum = sums.insert(sum, {line.name, line.value, 0});
        sum->quantity += sign * line.quantity;
    }
    return sums;
}

/**
 * Adds the lines to the running content of the register, or takes them out with the sign -1. A denomination that the
 * register does not hold yet gets a row, even with a negative quantity.
 */
void addToContent(std::int32_t opening, const CountLines& lines, int sign) {
    // Starts with all the denominations and loses each one that the register already holds. If 10
    // pieces of 20 are held and 3 go out, that row is changed by -3 to 7; what is left at the end
    // gets new rows.
    CountLines missing = byDenomination(lines, sign);
    qv::sql::Values changes;
    RegisterContent held;
    qv::View content(held, RegisterContent::keyfac02);
    for (content.only(held.controlcaja, opening); content.next();) {
        const auto line = std::ranges::find_if(missing, [&](const CountLine& counted) {
            return counted.name == held.denominacion && qv::Number(counted.value) == held.valor;
        });
        if (line == missing.end()) continue;
        // The quantity comes before the key, as the two placeholders of the UPDATE below stand,
        // and both are taken before the line is erased.
        changes.add(line->quantity);
        changes.add(held.control);
        missing.erase(line);
    }
    if (changes.size())
        qv::connectionOf(held.table())
            .runMany("UPDATE " + qv::sql::name(held.table()) + " SET \"CANTIDAD\"=\"CANTIDAD\"+? WHERE \"CONTROL\"=?",
                     2, changes);
    RegisterContent added;
    added.controlcaja = opening;
    insertLines(added, missing);
}

/** Stores a count and applies it to the register's content, unless `storedLines` finds that this was done before. */
template <class Row>
Counted storeCount(const Opening& opening, Row model, const CountLines& lines, int sign,
                   const std::function<CountLines()>& storedLines) {
    Counted result = Counted::stored;
    model.controlcaja = opening.control;
    qv::inTransaction(qv::connectionOf(model.table()), [&] {
        // The lock comes before the checks, so that no other station can store a count or close
        // the register between a check and the writing.
        lockRegister(opening.user);
        // Looking for stored lines comes before asking whether the register is open: a repeated
        // try then still learns that its count was stored, even if the register was closed
        // meanwhile.
        if (const CountLines before = storedLines(); !before.empty()) {
            result = std::ranges::equal(before, lines, sameLine) ? Counted::stored : Counted::storedOtherwise;
        } else if (!opening.control || openingOf(opening.user) != opening.control) {
            result = Counted::registerClosed;
        } else {
            insertLines(model, lines);
            addToContent(opening.control, lines, sign);
            result = Counted::stored;
        }
    });
    return result;
}

/** The least control key that can be drawn at a stored moment, such as "2026-03-05 21:07:00". */
std::string firstKeyAt(const std::string& moment) {
    // substr throws when it starts past the end, so the start is held to the length of the text
    // and a short moment gives empty parts.
    const auto number = [&](std::size_t at, std::size_t digits) {
        return static_cast<int>(qv::Number::of(moment.substr(std::min(at, moment.size()), digits)).whole());
    };
    // For "2026-03-05 21:07:00" the positions give 2026, 3 and 5 here, and 21, 7 and 0 for the
    // time below.
    const qv::Date day(number(0, 4), number(5, 2), number(8, 2));
    return controlKey(day.day, qv::Time(number(11, 2), number(14, 2), number(17, 2)).clock, 0, "");
}

/** The SQL that counts the stored lines of the cash that came in ("ENTRADA") or went out with a sale. */
std::string linesOfSale(const std::string& operation, qv::Dialect dialect) {
    // The subquery refers to the header row as `d.`, so the query around it must use that alias.
    // The operation goes into the SQL as a literal; the callers here pass fixed words.
    const qv::Table &flow = RegisterCashFlow::description(), &header = CpdocuML::description();
    return "(SELECT COUNT(*) FROM " + qv::sql::name(flow) + " m WHERE " +
           qv::sql::ordered(flow, flow.column("CONTROLOPERACION"), dialect, "m.") + "=" +
           qv::sql::ordered(header, header.column("CONTROL"), dialect, "d.") + " AND m.\"OPERACION\"='" + operation +
           "')";
}

void deleteLines(const qv::Table& table, std::int32_t opening) {
    qv::connectionOf(table).prepared("DELETE FROM " + qv::sql::name(table) + " WHERE \"CONTROLCAJA\"=?").run({opening});
}

// Looks at the cash flow of documents only. The opening count lies in another table and does not
// make this true.
bool hasMoved(const Opening& opening) {
    RegisterCashFlow moved;
    moved.controlcaja = opening.control;
    return qv::first(moved, RegisterCashFlow::keyparr03, 1);
}

// Must run inside the transaction and lock of cancelOpening, since its checks hold only while
// nobody else can write. The order matters: an opening that is already gone counts as cancelled
// before anything else is asked.
Cancelled deleteOpening(const Opening& opening, const CountLines& counted) {
    RegisterEvent event;
    event.control = opening.control;
    if (!qv::get(event, RegisterEvent::keydiag01)) return Cancelled::yes;  // by an earlier try
    if (openingOf(opening.user) != opening.control) return Cancelled::registerClosed;
    if (hasMoved(opening)) return Cancelled::cashHasMoved;
    const CountLines stored = linesOfEvent(opening.control);
    // No stored lines is fine, since the count may never have been saved; other lines than the
    // caller's mean that somebody else counted.
    if (!stored.empty() && !std::ranges::equal(stored, counted, sameLine)) return Cancelled::countedElsewhere;
    deleteLines(RegisterCount::description(), opening.control);
    deleteLines(RegisterContent::description(), opening.control);
    qv::remove(event);
    return Cancelled::yes;
}

}  // namespace

// For example, three pieces of 20 and four of 0.50 give 62.
qv::Number totalOf(const CountLines& lines) {
    qv::Number total;
    for (const CountLine& line : lines) total = total + qv::Number(line.value) * line.quantity;
    return total;
}

Opening currentOpening(std::string_view user) { return {std::string(user), openingOf(user)}; }

bool isUncounted(const Opening& opening) {
    return opening.control && linesOfEvent(opening.control).empty() && !hasMoved(opening);
}

Counted storeOpeningCount(const Opening& opening, const CountLines& lines) {
    return storeCount(opening, RegisterCount(), lines, 1, [&] { return linesOfEvent(opening.control); });
}

// Change that goes out is taken from the content with sign -1. Earlier lines are looked up by
// document and operation, so one sale can have a count for the cash and another for its change.
Counted storeDocumentCount(const Opening& opening, const DocumentCash& cash, const CountLines& lines) {
    RegisterCashFlow model;
    model.controloperacion = cash.control;
    model.operacion = operationOf(cash);
    model.tiptran = cash.tiptran;
    return storeCount(opening, model, lines, cash.comesIn ? 1 : -1, [&] { return linesOfDocument(cash); });
}

// Narrows the headers by control key, user and kind in SQL, with the number of stored lines for
// each direction beside them, then drops what is already counted.
std::vector<UncountedSale> uncountedSales(const Opening& opening, const std::string& control) {
    RegisterEvent event;
    event.control = opening.control;
    if (!opening.control || !qv::get(event, RegisterEvent::keydiag01)) return {};
    HeaderQuery query("KEYCPD01", "d");
    query.from("CONTROL", firstKeyAt(event.fechahora.str())).equal("CODUSER", opening.user);
    query.equal("TIPTRAN", docKind::invoice).where(R"(d."TIPODOC"=0 AND (d."MONTOEFE"<>0 OR d."CAMBIO"<>0))");
    if (!control.empty()) query.equal("CONTROL", control);
    qv::Statement& found =
        query.select(R"(d."CONTROL",d."NUMREF",d."MONTOEFE",d."CAMBIO",)" + linesOfSale("ENTRADA", query.dialect()) +
                     "," + linesOfSale("SALIDA", query.dialect()));
    std::vector<UncountedSale> sales;
    UncountedSale sale;
    qv::Text<19> key;
    qv::Text<30> number;
    std::int32_t linesIn = 0, linesOut = 0;
    // The values are filled by position, so this list must keep the order of the columns in the
    // SELECT above.
    while (found.next({key, number, sale.cashIn, sale.change, linesIn, linesOut})) {
        sale.control = key.str(), sale.number = number.str();
        // Each direction is settled by itself. A sale with 100 in and 20 change whose incoming
        // cash is counted stays in the list with 0 and 20; once both are counted it is left out.
        if (linesIn) sale.cashIn = 0;
        if (linesOut) sale.change = 0;
        if (sale.cashIn != 0 || sale.change != 0) sales.push_back(sale);
    }
    std::ranges::sort(sales, {}, &UncountedSale::control);
    return sales;
}

Cancelled cancelOpening(const Opening& opening, const CountLines& counted) {
    Cancelled result = Cancelled::yes;
    qv::inTransaction(qv::connectionOf(RegisterEvent::description()), [&] {
        lockRegister(opening.user);
        result = deleteOpening(opening, counted);
    });
    return result;
}

CountLines linesOfEvent(std::int32_t event) {
    RegisterCount row;
    qv::View rows(row, RegisterCount::keysicli02);
    return readLines(rows.only(row.controlcaja, event), row);
}

// Returns the lines of one direction only; the other needs a second call with `comesIn` reversed.
CountLines linesOfDocument(const DocumentCash& cash) {
    RegisterCashFlow row;
    qv::View rows(row, RegisterCashFlow::keyparr02);
    rows.only(row.controloperacion, std::string(cash.control)).only(row.operacion, operationOf(cash));
    return readLines(rows, row);
}

}  // namespace shop::cash
