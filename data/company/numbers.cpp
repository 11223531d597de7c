/*
 * Gives out document numbers and control keys from counters in the company record, the row whose
 * CONTROL is 1. counterOf turns a member pointer into an entry of the counters table, and that
 * entry decides whether drawNext or drawRaised moves the column. The new value is computed inside
 * the SQL update, not from an earlier read. comingNumber works out the same step from a value
 * already read and changes nothing. Control keys bypass the table and reserve a whole batch with
 * one update.
 */
#include "data/company/numbers.h"

#include <algorithm>
#include <cstdio>
#include <optional>
#include <string_view>

#include "data/company/company.h"
#include "data/tables/atributos.h"
#include "runtime/store/counters.h"
#include "runtime/store/records.h"
#include "runtime/store/sql.h"
#include "runtime/values/moment.h"

namespace shop {

namespace {

/**
 * How a counter moves. Most hold the number of the next document and stop at 999999; the others hold the last one given,
 * and start again after `last` or, with 0, go on.
 */
struct Counter {
    const char* column;
    const char* documents = nullptr;  // "Se ha excedido el contador de …"; after a blank without "de"
    bool raised = false;
    int last = 0;
};

// An entry without `raised` needs its text, because refuse builds the message from it. Raised
// entries start again or go on and never get to refuse, so their text may be null.
constexpr Counter counters[] = {
    {"NROINIFAC", "facturas"},
    {"NROINIFAC2", "facturas régimen especial"},
    {"NROINIPRE", "cotizaciones - pedidos"},
    {"NROPEDCLI", "cotizaciones - pedidos"},
    {"NROINITRA", "notas de entrega"},
    {"NROINIDEV", "devoluciones"},
    {"NRO_NC_DEV_VENTAS", " único de N/C devoluciones facturas"},
    {"NROININC", "notas de crédito"},
    {"NROININD", "notas de débito"},
    {"NROINIREC", "recibos"},
    {"NROINICAR", "cargos."},
    {"NROINIDES", "descargos."},
    {"NROINITRAS", "traslados o traspasos"},
    {"NROINIAJU", "ajustes de inventario"},
    {"NRO_ND_LIBRO_CXC", "notas de débito del libro de ventas"},
    {"NRO_ND_DEV_COMPRAS", "notas de débito de devoluciones de compras"},
    {"NROPAGOCXP", "pagos a proveedores"},
    {"NROINISOL", "solicitudes de precios"},
    {"NROINIODC", "órdenes de compra"},
    {"NRORETIMP", "comprobantes de retención de impuesto"},
    {"NRORETIMPISLR", "comprobantes de otras retenciones"},
    {"NROINIBANCHE", "comprobantes de cheques"},
    {"NROINIBANDEP", "comprobantes de depósitos"},
    {"NROINIBANND", "notas de débito bancarias"},
    {"NROINIBANNC", "notas de crédito bancarias"},
    {"CONTADORCAJA", "movimientos de caja"},
    {"CONTCIERREDIA", "cierres de caja"},
    {"NROFACESP", nullptr, true, 999999},
    {"NROINIATRIBUTOS", nullptr, true, 999999},
    {"CONTADORSER", nullptr, true},
    {"NROCIEPAR", nullptr, true},
    {"NROCIEDEF", nullptr, true},
    {"PREAUTO", nullptr, true, 256},
};

qv::Connection& database() { return qv::connectionOf(ParameML::description()); }

/** Sets a column of the company record to an expression, and answers its value; nothing when the condition did not hold. */
std::optional<int> change(const std::string& column, const std::string& value, const std::string& condition = "") {
    const std::string table = qv::sql::quotedName(ParameML::description().stored);
    const std::optional<std::int64_t> now =
        qv::changeCounter(database(), {table, column, value, "\"CONTROL\"=1", condition});
    return now ? std::optional(static_cast<int>(*now)) : std::nullopt;
}

// No condition is passed, so an empty answer is taken as a missing company record.
// tellCompanyMissing must not return, as no value follows it.
int changed(const std::string& column, const std::string& value) {
    if (const std::optional<int> now = change(column, value)) return *now;
    tellCompanyMissing();
}

int stored(const std::string& column) {
    const std::string table = qv::sql::quotedName(ParameML::description().stored);
    qv::Statement& read = database().prepared("SELECT " + column + " FROM " + table + " WHERE \"CONTROL\"=1");
    read.run();
    double value = 0;
    if (!read.next({value})) tellCompanyMissing();
    read.close();
    return static_cast<int>(value);
}

[[noreturn]] void refuse(const Counter& counter) {
    const std::string documents = counter.documents;
    throw qv::DbError(qv::Fail::refused,
                      "Se ha excedido el contador" + (documents[0] == ' ' ? documents : " de " + documents));
}

/** Draws from a counter that stores the next number to give, which is at least 1. */
int drawNext(const Counter& counter, const std::string& column) {
    // The limit is part of the update's condition, so a full counter stays as it is. A stored 57
    // becomes 58 and gives 57; a stored 0 becomes 2 and gives 1. The highest number given is
    // 999998.
    if (const auto next =
            change(column, "CASE WHEN " + column + "<1 THEN 2 ELSE " + column + "+1 END", column + "<999999"))
        return *next - 1;
    stored(column);  // without a company record nothing is full
    refuse(counter);
}

/** Draws from a counter that stores the last number given. The vouchers' column ends at 255, so 0 stands for 256. */
int drawRaised(const Counter& counter, const std::string& column) {
    const bool vouchers = counter.last == 256;
    const std::string end = vouchers ? column + ">=255 THEN 0"
                            : counter.last
                                ? column + "<0 OR " + column + ">=" + std::to_string(counter.last) + " THEN 1"
                                : column + "<0 THEN 1";
    // For vouchers 254 gives 255, then 255 becomes 0 and gives 256, then 0 gives 1. A counter that
    // ends at 999999 goes from there to 1.
    const int number = changed(column, "CASE WHEN " + end + " ELSE " + column + "+1 END");
    return vouchers && !number ? counter.last : number;
}

bool attributeExists(int number) {
    Atributos atr;
    atr.id = number;
    return qv::get(atr);
}

template <class N>
const Counter& counterOf(N ParameML::* member) {
    // A sample row is needed because columnOf finds the column by the address of a member within a
    // row. A member whose column is not in the table throws.
    static const ParameML par;
    const std::string_view name = par.table().columns[static_cast<std::size_t>(par.columnOf(&(par.*member)))].name;
    const auto found =
        std::find_if(std::begin(counters), std::end(counters), [&](const Counter& c) { return c.column == name; });
    if (found == std::end(counters)) throw std::logic_error(std::string(name) + " is no counter");
    return *found;
}

int draw(const Counter& counter) {
    const std::string column = qv::sql::quotedName(counter.column);
    const bool attributes = counter.column == std::string_view("NROINIATRIBUTOS");
    int number = 0;
    qv::inTransaction(database(), [&] {
        // The attribute counter starts again after its end, so it can meet ids still in use; it is
        // drawn until one is free.
        do number = counter.raised ? drawRaised(counter, column) : drawNext(counter, column);
        while (attributes && attributeExists(number));
    });
    return number;
}

}  // namespace

int nextNumber(std::int32_t ParameML::* counter) { return draw(counterOf(counter)); }
int nextNumber(std::uint8_t ParameML::* counter) { return draw(counterOf(counter)); }

// Mirrors the two draws: a counter of next numbers gives 57 for a stored 57 and 1 for 0, a raised
// one gives 58 for 57.
static int numberAfter(const Counter& counter, int value) {
    if (counter.raised) return counter.last && value >= counter.last ? 1 : value + 1;
    if (value >= 999999) refuse(counter);
    return std::max(value, 1);
}

int comingNumber(std::int32_t ParameML::* member) {
    const Counter& counter = counterOf(member);
    return numberAfter(counter, stored(qv::sql::quotedName(counter.column)));
}

int comingNumber(const ParameML& company, std::int32_t ParameML::* member) {
    return numberAfter(counterOf(member), company.*member);
}

std::string GETNUMCONTROL() { return GETNUMCONTROL(1).front(); }

std::string stationOf(const std::string& control) {
    constexpr std::size_t withoutStation = 17;  // day, clock and counter
    return control.size() > withoutStation ? control.substr(control.size() - 2) : "";
}

std::string controlKey(int day, int clock, int number, const std::string& station) {
    char key[32];
    // With a day of five digits the number part has 17, which leaves two characters for the
    // station: 45000, 930, 12 and "03" give "4500000009300001203". stationOf relies on these
    // widths.
    std::snprintf(key, sizeof key, "%d%07d%05d", day, clock, number);
    return std::string(qv::first(key + station, 19));
}

std::vector<std::string> GETNUMCONTROL(int count) {
    constexpr int last = 99999;
    const std::string column = qv::sql::quotedName("CONTADORCONTROL");
    // Moves the counter by `count` at once, within 1 to 99999; a value outside that range counts
    // as 0. From 99998 a batch of three ends at 2.
    const int end = changed(column, "(CASE WHEN " + column + " BETWEEN 1 AND 99999 THEN " + column + " ELSE 0 END+" +
                                        std::to_string(count - 1) + ")%99999+1");
    const qv::Moment now = qv::Moment::now();
    std::vector<std::string> keys;
    // Counts back from the end, so the keys come in the order drawn: an end of 2 and three keys
    // give 99999, 1 and 2. Adding `last` keeps the remainder from going negative.
    for (int i = count - 1; i >= 0; --i)
        keys.push_back(
            controlKey(now.date.day, now.time.clock, (end - 1 - i % last + last) % last + 1, dct->estacion.str()));
    return keys;
}

}  // namespace shop
