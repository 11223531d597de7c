/*
 * Builds the text messages for customers with a mobile phone, either from a given text or about
 * the balance of one document. freeMessage and balanceMessage both read the customer's row anew
 * and end in messageTo, so a row that changed since the list was made counts as it is now.
 * customersWithPhone states the condition of canGetMessages a second time, in SQL, and adds the
 * kind of row; the two have to be changed together.
 */
#include "receivables/rules/text_messages.h"

#include <algorithm>

#include "data/customers/codes.h"
#include "data/documents/kinds.h"
#include "data/tables/cpdocuml.h"
#include "runtime/store/rows.h"
#include "runtime/values/picture.h"

namespace shop::receivables {

namespace {

std::optional<TextMessage> messageTo(const ProCliML& pro, std::string text) {
    if (!canGetMessages(pro)) return std::nullopt;
    return TextMessage{std::move(text), pro.nombre.str(), pro.prefijo_movil.str(), pro.numero_movil.str()};
}

/** At least ten characters wide, and never cut. */
std::string amountText(const qv::Number& amount) {
    std::string text = qv::show(amount, "n23.2");
    // A text of seven characters gets three spaces in front. Without std::min a text longer than
    // ten would make the unsigned subtraction wrap round to a huge count.
    return text.insert(0, 10 - std::min<std::size_t>(text.size(), 10), ' ');
}

}  // namespace

bool canGetMessages(const ProCliML& pro) {
    return !pro.prefijo_movil.empty() && !pro.numero_movil.empty() && pro.codigo != reservedCustomer;
}

std::vector<std::int64_t> customersWithPhone() {
    const qv::Table& table = ProCliML::description();
    // Nearly every row is wanted: "+0" keeps the database from going through a key and back to each row.
    qv::Statement& query = qv::connectionOf(table).prepared(
        "SELECT " + qv::sql::identity(table) + " FROM " + qv::sql::name(table) +
        R"( WHERE "TIPREG"+0=1 AND "PREFIJO_MOVIL"<>'' AND "NUMERO_MOVIL"<>'' AND "CODIGO"<>')" +
        std::string(reservedCustomer) + "'");
    query.run();
    std::vector<std::int64_t> all;
    for (qv::Count rid; query.next({rid});) all.push_back(static_cast<std::int64_t>(rid.units));
    return all;
}

std::optional<TextMessage> freeMessage(std::int64_t customer, const std::string& text) {
    ProCliML pro;
    if (!qv::rows::read(qv::connectionOf(pro.table()), pro, customer)) return std::nullopt;
    return messageTo(pro, text);
}

std::optional<TextMessage> balanceMessage(const AgedBalance& row, qv::Date today) {
    CpdocuML document;
    document.control = row.control;
    ProCliML pro;
    pro.tipreg = docSide::customer;
    pro.codigo = row.codigo;
    // The document is read first, so the customer is not looked up at all when nothing is owed any
    // more.
    if (!qv::get(document) || document.montosal <= 0 || !qv::get(pro)) return std::nullopt;
    // Due on the 1st and today the 10th gives 9, hence "vencido a 9 días"; a document due today
    // gives 0 and is not overdue yet.
    const int days = today - document.fecvenc;
    const std::string state = days > 0 ? "vencido a " + std::to_string(days) + " días" : "no vencido";
    return messageTo(pro, "Ud. presenta un saldo " + state + " de Bs.F " + amountText(document.montosal) +
                              " factura nro. " + document.numref.str());
}

}  // namespace shop::receivables
