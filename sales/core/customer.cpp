#include "sales/core/customer.h"

#include <algorithm>
#include <map>

#include "data/company/numbers.h"
#include "data/company/session.h"
#include "data/documents/kinds.h"
#include "data/documents/line_store.h"
#include "data/products/details.h"
#include "data/products/stock.h"
#include "data/tables/almacen.h"
#include "data/tables/vendedores.h"
#include "runtime/store/records.h"
#include "runtime/store/sql.h"
#include "sales/core/register_entries.h"

using qv::Number;

namespace shop::sales {

namespace {

/** What differs between the ways to a customer. */
struct RoadRule {
    bool sellerAlways;  // the customer's own, whatever the user's right
    bool sellerAnew;    // may have to be given for each document
    bool greets;
    bool asksData;  // of a "?" customer
};
constexpr RoadRule roads[] = {
    {false, true, true, true},     // code
    {false, true, true, true},     // search
    {false, true, false, true},    // add
    {true, true, false, true},     // insert
    {false, false, false, true},   // fixed
    {false, true, false, false},   // proposed
    {false, false, false, false},  // copied: seller and data come from the document
};

Greeting greet(const ProCliML& pro) {
    Greeting greeting;
    if (isBirthday(pro.fechanac)) greeting.birthdays.push_back("El cliente seleccionado está de cumpleaños..");
    if (isBirthday(pro.fecnaccontacto))
        greeting.birthdays.push_back("El contacto en el cliente seleccionado está de cumpleaños..");
    if (isBirthday(pro.fecnacgerente))
        greeting.birthdays.push_back("El gerente en el cliente seleccionado está de cumpleaños..");
    greeting.alert = pro.mensafacturar.str();
    return greeting;
}

void takeSeller(Draft& draft, const RoadRule& rule, const UserChoices& user) {
    qv::Text<15>& seller = draft.cpd.codven;
    seller.clear();
    if ((rule.sellerAlways || user.seller) && !(rule.sellerAnew && user.sellerEachTime)) seller = draft.pro.codven;
    if (seller.empty() && !user.seller) seller = user.valvendedor;  // he could not name another one
}

/** Lines that were typed for a customer who pays other taxes. */
void taxAnew(Draft& draft) {
    std::vector<Line> lines = draft.lines();
    std::map<std::string, InventML> products = lineStore::products(lineStore::all(lines));
    for (Line& line : lines)
        completeLine(line, products[line.det.codpro.str()], draft.pro.tipocli.str(), draft.rules, isCopied(line.det));
    draft.put(std::move(lines));
}

[[noreturn]] void tellMissing(const std::string& what, const char* stop) {
    throw qv::DbError(qv::Fail::gone,
                      what + " asignado por el módulo de configuración del usuario" + stop + "|No existe.");
}

/** Open documents of a customer: FROM and WHERE, with the values to bind. */
struct OpenDocuments {
    OpenDocuments(std::string_view customer, std::initializer_list<const char*> kinds) {
        const qv::Table& table = CpdocuML::description();
        const int codigo = table.column("CODIGO"), tiptran = table.column("TIPTRAN");
        const qv::Dialect dialect = connection.dialect();
        sql = " FROM " + qv::sql::name(table) + " WHERE \"TIPREG\"=1 AND " + qv::sql::ordered(table, codigo, dialect) +
              "=" + qv::sql::place(table, codigo, dialect) + " AND " + qv::sql::ordered(table, tiptran, dialect) +
              " IN (";
        values.add(table.columns[static_cast<std::size_t>(codigo)], customer);
        for (const char* kind : kinds) {
            sql += (kind == *kinds.begin() ? "" : ",") + qv::sql::place(table, tiptran, dialect);
            values.add(table.columns[static_cast<std::size_t>(tiptran)], kind);
        }
        sql += ") AND " + qv::sql::present(table, *table.key("KEYCPD18"), dialect);
    }
    qv::Connection& connection = qv::connectionOf(CpdocuML::description());
    std::string sql;
    qv::sql::Values values;
};

}  // namespace

UserChoices UserChoices::now() {
    const Dct& d = *dct;
    UserChoices user;
    user.customer = d.actcliente;
    user.seller = d.actvendedor;
    user.warehouse = d.actdeposito;
    user.level = d.actprecio;
    user.valcliente = d.valcliente;
    user.valvendedor = d.valvendedor;
    user.valdeposito = d.valdeposito;
    user.valprecio = d.valprecio;
    user.sellerEachTime = d.indicarvendedor;
    return user;
}

Greeting newDocument(Draft& draft, const UserChoices& user) {
    draft.begin();
    if (const qv::Verdict verdict = checkRegisterOpen(draft.rules); verdict.refused())
        throw qv::DbError(qv::Fail::refused, verdict.why());
    if (draft.rules.level <= 3) draft.precio = draft.rules.firstLevel ? draft.rules.firstLevel : draft.rules.level;
    if (!user.warehouse) {
        Almacen alm;
        alm.codigo = user.valdeposito;
        if (!qv::get(alm)) tellMissing("El almacen", ",");
        if (const qv::Verdict verdict = checkWarehouse(alm.codigo.str()); verdict.refused())
            throw qv::DbError(qv::Fail::refused, verdict.why());
        draft.cpd.codalent = alm.codigo;
    }
    if (!user.seller) {
        Vendedores ven;
        ven.codven = user.valvendedor;
        if (!qv::get(ven)) tellMissing("El vendedor", "");
        draft.cpd.codven = ven.codven;
    }
    if (!user.level) draft.precio = user.valprecio;
    if (user.customer) return {};
    draft.pro.tipreg = docSide::customer;
    draft.pro.codigo = user.valcliente;
    if (!qv::get(draft.pro)) tellMissing("El cliente", ".");
    return takeCustomer(draft, CustomerSource::fixed, user);
}

int numberToCome(const Draft& draft) {
    if (kindOf(draft.kind).movimiento != 1) return comingNumber(kindOf(draft.kind).counter);
    const int invoice = comingNumber(draft.cpd.tiporegimen == 2 ? &ParameML::nroinifac2 : &ParameML::nroinifac);
    return draft.kind == SaleKind::invoice ? invoice : comingNumber(kindOf(draft.kind).counter);
}

Greeting takeCustomer(Draft& draft, CustomerSource road, const UserChoices& user) {
    const RoadRule& rule = roads[static_cast<std::size_t>(road)];
    const ProCliML& pro = draft.pro;
    CpdocuML& cpd = draft.cpd;
    Greeting greeting = rule.greets ? greet(pro) : Greeting();
    const bool otherTaxes = paysNoTax(cpd.tipocli.str()) != paysNoTax(pro.tipocli.str());
    cpd.codigo = pro.codigo;
    cpd.tipocli = pro.tipocli;
    cpd.tipopro = pro.tipopro;
    draft.precio = user.level ? pro.precio : user.valprecio;
    if (otherTaxes && !draft.lines().empty()) taxAnew(draft);
    if (road == CustomerSource::copied) return greeting;
    takeSeller(draft, rule, user);
    cpd.nombre = pro.nombre;
    cpd.rif = pro.rif;
    cpd.nit = pro.nit;
    cpd.direccion = pro.direcc1;
    cpd.direccion2 = pro.direcc2;
    cpd.telefcliev = pro.numtel;
    greeting.askData = rule.asksData && isOccasional(pro);
    if (!greeting.askData) return greeting;
    cpd.nombre.clear();  // the tax ids stay
    cpd.direccion.clear();
    cpd.direccion2.clear();
    cpd.telefcliev.clear();
    return greeting;
}

qv::Verdict checkWarehouse(std::string_view code) {
    InventML any;
    if (stockIn(any, code)) return {};
    return "El almacén " + std::string(code) + " no lleva existencias.|Use uno de los almacenes 01 a 05.";
}

bool isBirthday(qv::Date birthday) {
    const qv::Date now = qv::Date::today();
    return birthday && birthday.month() == now.month() && birthday.dayOfMonth() == now.dayOfMonth();
}

bool isOccasional(const ProCliML& pro) { return pro.nombre.str().starts_with('?'); }

int ageOf(int overdue) {
    if (overdue <= 0) return 0;
    return overdue > 120 ? 5 : (overdue + 29) / 30;
}

Balances balancesOf(std::string_view customer, qv::Date today) {
    OpenDocuments open(customer, {docKind::invoice, docKind::debitNote, docKind::bill});
    qv::Statement& query =
        open.connection.prepared("SELECT \"NUMREF\",\"FECEMIS\",\"FECVENC\",\"MONTOSAL\"" + open.sql +
                                 " AND \"MONTOSAL\"<>0 ORDER BY \"FECVENC\" DESC,\"NUMREF\"");
    query.run(open.values);
    Balances balances;
    Balances::Document found;
    while (query.next({found.number, found.issued, found.due, found.balance})) {
        found.age = ageOf(today - found.due);
        balances.byAge[found.age] += found.balance;
        if (found.age) balances.overdue += found.balance;
        balances.documents.push_back(found);
    }
    std::ranges::stable_sort(balances.documents, {}, &Balances::Document::age);
    return balances;
}

bool hasOverdue(const ProCliML& pro) {
    OpenDocuments open(pro.codigo.str(), {docKind::invoice});
    const qv::Date limit = qv::Date::today() - pro.diasbloqueo;
    open.values.add(
        CpdocuML::description().columns[static_cast<std::size_t>(CpdocuML::description().column("FECVENC"))], limit);
    qv::Statement& query = open.connection.prepared("SELECT COUNT(*)" + open.sql +
                                                    " AND \"DEVUELTA\"=0 AND \"MONTOSAL\">0 AND \"FECVENC\"<?");
    query.run(open.values);
    std::int32_t count = 0;
    query.next({count});
    query.close();
    return count > 0;
}

std::string shortProduct(const Draft& draft) {
    std::map<std::string, Number> taken;
    const auto add = [&](const DetMovML& det) {
        if (det.tipinv == 1 || det.tipodet == kit || det.origen == 1) return;
        Number& sum = taken[det.codpro.str()];
        sum = sum + det.cantidad;
    };
    for (const Line& line : draft.lines()) {
        add(line.det);
        for (const Line& part : line.parts) add(part.det);
    }
    for (const auto& [code, quantity] : taken) {
        InventML inv;
        inv.codpro = code;
        if (!qv::get(inv) || inv.procompuesto) continue;
        if (quantity > totalStock(inv)) return code;
    }
    return {};
}

}  // namespace shop::sales
