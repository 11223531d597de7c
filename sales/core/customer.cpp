/*
 * Gives a document its customer and answers questions about his birthdays, his data and his open
 * balances. takeCustomer expects the customer in draft.pro, compares him with the one still in
 * draft.cpd, and then carries over code, level, line terms, taxes, seller and identity as the
 * table of sources allows. replaceCustomer wraps it and restores the header if anything throws.
 * The balance questions build their SQL through OpenDocuments, where selections and their bound
 * values have to be added in the same order.
 */
#include "sales/core/customer.h"

#include <algorithm>
#include <map>
#include <tuple>

#include "data/company/numbers.h"
#include "data/company/session.h"
#include "data/documents/kinds.h"
#include "data/documents/line_store.h"
#include "runtime/store/records.h"
#include "runtime/store/sql.h"
#include "runtime/values/picture.h"
#include "sales/core/copy_limits.h"

using qv::Number;

namespace shop::sales {

namespace {

/** What differs between the ways to a customer. */
struct SourceRule {
    bool sellerAlways;  // the customer's own, whatever the user's right
    bool sellerAnew;    // may have to be given for each document
    bool greets;
    bool asksData;  // of a "?" customer
};
// Indexed by the value of CustomerSource, so the rows must keep the order of that enum.
constexpr SourceRule sourceRules[] = {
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

void takeSeller(Draft& draft, const SourceRule& rule, const UserChoices& user) {
    qv::Text<15>& seller = draft.cpd.codven;
    seller.clear();
    // A user without the right to choose sellers gets the customer's own only where the row says
    // always. Where the seller may have to be given anew and the user is set to do so, the field
    // stays empty at this step, whatever the first two flags say.
    if ((rule.sellerAlways || user.seller) && !(rule.sellerAnew && user.sellerEachTime)) seller = draft.pro.codven;
    if (seller.empty() && !user.seller) seller = user.valvendedor;  // he could not name another one
}

/** Works out the taxes of all lines again for a customer who pays other ones. Some lines have `changed` before. */
void taxAnew(const Draft& draft, std::vector<Line>& changed) {
    // A line that is already in `changed`, known by its stamp, is kept as it is there: it carries
    // lowered terms that the draft's version does not have yet.
    for (const Line& line : draft.lines())
        if (std::ranges::none_of(changed, [&](const Line& one) { return one.det.fechora == line.det.fechora; }))
            changed.push_back(line);
    std::map<std::string, InventML> products = lineStore::products(lineStore::all(changed));
    for (Line& line : changed)
        completeLine(line, products[line.det.codpro.str()], draft.pro.tipocli.str(), draft.rules);
}

/**
 * Selections among a customer's documents by the key of their balances, which passes over the paid ones. Several
 * selections are joined into one statement, since only MariaDB finds "not 0" or "one of these kinds" in a key by itself.
 */
class OpenDocuments {
  public:
    explicit OpenDocuments(std::string_view customer) : customer_(customer) {}

    // The condition comes last in the text, so values for its own placeholders are bound after
    // this call and before the next select(). All selections of one statement need the same number
    // of columns.
    void select(const char* columns, const char* kind, const std::string& condition) {
        const qv::Key& key = *table_.key("KEYCPD_SALDO");
        if (!sql_.empty()) sql_ += " UNION ALL ";
        sql_ += "SELECT " + std::string(columns) + " FROM " + qv::sql::name(table_) +
                qv::sql::hint(table_, key, dialect_) + " WHERE \"TIPREG\"=1";
        equal("CODIGO", customer_);
        equal("TIPTRAN", kind);
        sql_ += " AND " + qv::sql::present(table_, key, dialect_) + " AND " + condition;
    }
    // The ending stands after the last selection and applies to the joined result, as with an
    // ORDER BY or LIMIT over all kinds.
    qv::Statement& run(const std::string& ending) {
        qv::Statement& query = connection_.prepared(sql_ + ending);
        query.run(values_);
        return query;
    }
    /** The value for the next "?" of the last condition. */
    void bind(const char* column, const qv::Value& value) {
        values_.add(table_.columns[static_cast<std::size_t>(table_.column(column))], value);
    }

  private:
    // Writes the placeholder and binds its value in one step, which keeps text and values in the
    // same order.
    void equal(const char* name, std::string_view value) {
        const int column = table_.column(name);
        sql_ += " AND " + qv::sql::ordered(table_, column, dialect_) + "=" + qv::sql::place(table_, column, dialect_);
        bind(name, value);
    }

    std::string_view customer_;
    const qv::Table& table_ = CpdocuML::description();
    qv::Connection& connection_ = qv::connectionOf(table_);
    qv::Dialect dialect_ = connection_.dialect();
    std::string sql_;
    qv::sql::Values values_;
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

int numberToCome(const Draft& draft, const ParameML& company) {
    const SaleKindTraits& kind = kindOf(draft.kind);
    if (!kind.isSale()) return comingNumber(company, kind.counter);
    const bool second = draft.cpd.tiporegimen == 2;
    // Asked for every kind of sale, though only an invoice uses the number: a delivery note is
    // thus stopped now if its invoice could get none.
    const int invoice = comingNumber(company, second ? &ParameML::nroinifac2 : &ParameML::nroinifac);
    return draft.kind == SaleKind::invoice ? invoice : comingNumber(company, kind.counter);
}

// Overwrites the fields even with empty values, so what was typed for an occasional customer
// before is lost.
void copyIdentity(const ProCliML& pro, CpdocuML& cpd) {
    cpd.nombre = pro.nombre;
    cpd.rif = pro.rif;
    cpd.nit = pro.nit;
    cpd.direccion = pro.direcc1;
    cpd.direccion2 = pro.direcc2;
    cpd.telefcliev = pro.numtel;
}

Greeting takeCustomer(Draft& draft, CustomerSource source, const UserChoices& user) {
    const SourceRule& rule = sourceRules[static_cast<std::size_t>(source)];
    const ProCliML& pro = draft.pro;
    CpdocuML& cpd = draft.cpd;
    Greeting greeting = rule.greets ? greet(pro) : Greeting();
    // Both comparisons need the former customer, so they must come before his code and type are
    // overwritten below.
    const bool another = cpd.codigo != pro.codigo;
    const bool otherTaxes = paysNoTax(cpd.tipocli.str()) != paysNoTax(pro.tipocli.str());
    // Several copies in a row keep the customer from before the first one. Any other way to a
    // customer is a choice of its own and forgets him.
    if (source != CustomerSource::copied)
        draft.customerBefore.reset();
    else if (!draft.customerBefore)
        draft.customerBefore = cpd.codigo.str();
    cpd.codigo = pro.codigo;
    cpd.tipocli = pro.tipocli;
    cpd.tipopro = pro.tipopro;
    // Must be set before limitCopiedTerms, which prices the lines at this level.
    draft.precio = user.level ? pro.precio : user.valprecio;
    std::vector<Line> changed;
    greeting.lostTerms = limitCopiedTerms(draft, changed);
    // Follows the limits on purpose: lines whose terms were lowered are taxed from their new
    // amounts, and the remaining lines join them.
    if (otherTaxes) taxAnew(draft, changed);
    if (!changed.empty()) draft.put(std::move(changed));  // all at once: he is taken wholly or not at all
    if (another) draft.forgetAgreedTerms();
    if (source == CustomerSource::copied) return greeting;
    takeSeller(draft, rule, user);
    copyIdentity(pro, cpd);
    greeting.askData = rule.asksData && isOccasional(pro);
    if (!greeting.askData) return greeting;
    cpd.nombre.clear();  // the tax ids stay
    cpd.direccion.clear();
    cpd.direccion2.clear();
    cpd.telefcliev.clear();
    cpd.idtablaadicional.clear();
    return greeting;
}

Greeting replaceCustomer(Draft& draft, const ProCliML& pro, CustomerSource source, const UserChoices& user) {
    // The lines are not among the saved values, because takeCustomer changes them in a single
    // put(). The copy is made before draft.pro is overwritten, so the old customer can come back.
    const auto before = std::tuple(draft.pro, draft.cpd, draft.precio, draft.customerBefore);
    draft.pro = pro;
    try {
        return takeCustomer(draft, source, user);
    } catch (...) {
        std::tie(draft.pro, draft.cpd, draft.precio, draft.customerBefore) = before;
        throw;
    }
}

// The year does not count, and an empty date is never a birthday. Somebody born on 29 February has
// one only in leap years.
bool isBirthday(qv::Date birthday) {
    const qv::Date now = qv::Date::today();
    return birthday && birthday.month() == now.month() && birthday.dayOfMonth() == now.dayOfMonth();
}

bool isOccasional(const ProCliML& pro) { return pro.nombre.str().starts_with('?'); }

// The amount is quoted, not tested: an occasional customer is refused whatever it is, so the
// caller decides when to ask.
qv::Verdict checkNoAdvance(const ProCliML& pro, const Number& refund) {
    if (!isOccasional(pro)) return {};
    return "A un cliente eventual no le quedan anticipos: reembolse " + qv::show(refund, "n23.2") + ".";
}

// Rounds up to periods of 30 days: 1 and 30 give 1, 31 gives 2, 120 gives 4, and 121 or more gives
// 5. The result stays within 0 to 5, as the index into Balances::byAge requires.
int ageOf(int overdue) {
    if (overdue <= 0) return 0;
    return overdue > 120 ? 5 : (overdue + 29) / 30;
}

Balances balancesOf(std::string_view customer, qv::Date today) {
    OpenDocuments open(customer);
    // Three kinds times two signs make six selections. Negative balances are included and lower
    // the sums of their age.
    for (const char* kind : {docKind::invoice, docKind::debitNote, docKind::bill})
        for (const char* unsettled : {"\"MONTOSAL\">0", "\"MONTOSAL\"<0"})
            open.select("\"NUMREF\",\"FECEMIS\",\"FECVENC\",\"MONTOSAL\"", kind, unsettled);
    qv::Statement& query = open.run(" ORDER BY \"FECVENC\" DESC,\"NUMREF\"");
    Balances balances;
    Balances::Document found;
    while (query.next({found.number, found.issued, found.due, found.balance})) {
        found.age = ageOf(today - found.due);
        // A document that was due 45 days ago adds to byAge[2] and to the overdue sum; one due
        // today adds to byAge[0] alone.
        balances.byAge[found.age] += found.balance;
        if (found.age) balances.overdue += found.balance;
        balances.documents.push_back(found);
    }
    // Stable, so within an age the order of the query remains: latest due date first, then number.
    std::ranges::stable_sort(balances.documents, {}, &Balances::Document::age);
    return balances;
}

bool hasOverdue(const ProCliML& pro) {
    OpenDocuments open(pro.codigo.str());
    open.select("1", docKind::invoice, "\"MONTOSAL\">0 AND \"DEVUELTA\"=0 AND \"FECVENC\"<?");
    // With 5 days of tolerance on the 20th the limit is the 15th: an invoice due on the 14th
    // counts, one due on the 15th does not.
    open.bind("FECVENC", qv::Date::today() - pro.diasbloqueo);
    qv::Statement& query = open.run(" LIMIT 1");
    std::int32_t one = 0;
    const bool found = query.next({one});
    query.close();
    return found;
}

}  // namespace shop::sales
