/*
 * Reads what a beginning sale depends on with one query, then fills drafts from it. The
 * constructor joins the user, and the warehouse, seller and customer where they apply, to the
 * company row; a joined record that is not found keeps rid 0. newDocument copies the fixed ones
 * into the draft, and treats rid 0 as an error just where the user has no choice of his own.
 */
#include "sales/core/sale_start.h"

#include "data/company/company.h"
#include "data/company/session.h"
#include "data/documents/kinds.h"
#include "data/products/stock.h"
#include "runtime/store/connection.h"
#include "runtime/store/view.h"
#include "sales/core/register_entries.h"

namespace shop::sales {

namespace {

[[noreturn]] void tellMissing(const std::string& what, const char* stop) {
    throw qv::DbError(qv::Fail::gone,
                      what + " asignado por el módulo de configuración del usuario" + stop + "|No existe.");
}

}  // namespace

SaleStart::SaleStart(const UserChoices& choices) : choices(choices) {
    qv::Text<10> signedIn = glo->coduser;
    qv::Text<25> customerCode = choices.valcliente;
    qv::Text<15> sellerCode = choices.valvendedor, warehouseCode = choices.valdeposito;
    std::uint8_t side = docSide::customer;
    qv::View rows(company);
    rows.only(company.control, 1).join(user, {{user.coduser, signedIn}});
    if (!choices.warehouse) rows.join(warehouse, {{warehouse.codigo, warehouseCode}});
    if (!choices.seller) rows.join(seller, {{seller.codven, sellerCode}});
    // Joined whenever a code is set, even if the user may choose another customer.
    if (!customerCode.empty()) rows.join(customer, {{customer.tipreg, side}, {customer.codigo, customerCode}});
    const qv::View::Page found = rows.page({}, qv::View::after, 1);
    // A missing user, seller or warehouse does not empty the page, so this can only mean the
    // company.
    if (found.empty()) tellCompanyMissing();
    rows.load(found, 0);
    followCompany(company);
}

SaleRules SaleStart::rules(SaleVariant variant) const { return SaleRules::of(company, user, variant); }

Greeting newDocument(Draft& draft, const SaleStart& start) {
    const UserChoices& user = start.choices;
    draft.begin();
    for (const qv::Verdict& verdict : {draft.rules.checkMayWrite(draft.kind), checkRegisterOpen(draft.rules)})
        if (verdict.refused()) throw qv::DbError(qv::Fail::refused, verdict.why());
    // With a company level of 2, firstLevel 1 gives 1 and firstLevel 0 gives 2. A level fixed for
    // the user replaces either further down, so that step has to stay later.
    if (draft.rules.level <= 3) draft.precio = draft.rules.firstLevel ? draft.rules.firstLevel : draft.rules.level;
    if (!user.warehouse) {
        if (!start.warehouse.rid) tellMissing("El almacén", ",");
        if (const qv::Verdict verdict = checkWarehouse(start.warehouse.codigo.str()); verdict.refused())
            throw qv::DbError(qv::Fail::refused, verdict.why());
        draft.cpd.codalent = start.warehouse.codigo;
    }
    if (!user.seller) {
        if (!start.seller.rid) tellMissing("El vendedor", "");
        draft.cpd.codven = start.seller.codven;
    }
    if (!user.level) draft.precio = user.valprecio;
    if (user.customer) return {};
    // Also reached when valcliente is empty, because then nothing was joined.
    if (!start.customer.rid) tellMissing("El cliente", ".");
    draft.pro = start.customer;
    return takeCustomer(draft, CustomerSource::fixed, user);
}

}  // namespace shop::sales
