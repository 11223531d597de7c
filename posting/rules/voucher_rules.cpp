/*
 * Turns a stored document into the debit and credit lines of its voucher. The work is driven by
 * tables: a Pass names a kind of document and its rules, and each LineRule says when a line is
 * made, on which account, with what sign and from which figure. voucherLines() builds a LineMaker,
 * which first works out the Figures of the document and then applies the rules in table order.
 * Amounts above 0 are debits, those below 0 credits. Bank movements have no rules, because their
 * lines are stored ready-made and voucherLine() only converts them.
 */
#include "posting/rules/voucher_rules.h"

#include <algorithm>
#include <array>
#include <iterator>
#include <string_view>

#include "data/documents/kinds.h"
#include "data/documents/remaining_amounts.h"

using qv::Number;

namespace shop::posting {

namespace {

/** The amounts of a document that its voucher lines are made of. */
struct Figures {
    // Figures carry no debit or credit side; the sign of the rule that uses them adds it.
    Money total, gross, discounts, withheld;
    Money vat;             // of all three rates
    Money grossLessTaxes;  // of a note whose gross amount includes them
    Money withheldBack;    // VAT withheld at the sale that a credit note gives back; below 0 if it is withheld later
    Money due;             // the total less the VAT withheld
    Money cash, owed;      // the two parts of what is due
    Money cost;            // of the goods, which no service is
    Money purchasedGoods;  // the lines of products, before their discounts
    Money averageCost;     // the lines at their average cost
};

// notZero tests the rule's own figure, so such a rule needs an `amount` that is not null. The
// other conditions look at the document or the company's settings.
enum class When : std::uint8_t { always, notZero, paidOrCashSale, discounted, taxed, permanentInventory };

/** Most rules make one line on an account of the company. */
enum class Makes : std::uint8_t { oneLine, partyLine, taxLines, salesLines, purchaseLines };

using CompanyAccount = Account ParameML::*;

}  // namespace

/** In `text`, "{tax}" stands for the name of the VAT and "{kind}" for the document's kind. */
struct LineRule {
    When when;
    Makes makes;
    // Null where the line finds its account elsewhere: at the party, the product, its category or
    // the company's defaults.
    CompanyAccount account;
    const char* text;
    CompanyAccount thirdParty;
    int sign;
    // Needed by oneLine and partyLine, which read it unchecked. The other makers work out their
    // own amounts, so their rules have nullptr here.
    Money Figures::* amount;
};

namespace {

using enum When;
using enum Makes;
using P = ParameML;
using F = Figures;
// Factors for the amounts. VoucherFile relies on the same convention when it sorts lines into its
// two totals.
constexpr int debit = 1, credit = -1;
constexpr CompanyAccount none = nullptr;

// clang-format off
constexpr LineRule sale[] = {
    // when              makes       account           text                         third party    sign    amount
    {paidOrCashSale,     oneLine,    &P::ctavencaja,   "Ingreso en Caja",           none,          debit,  &F::cash},
    {notZero,            partyLine,  none,             "Por cobrar ",               none,          debit,  &F::owed},
    {discounted,         oneLine,    &P::ctavendes,    "Descuentos",                none,          debit,  &F::discounts},
    {always,             salesLines, none,             "",                          none,          credit, nullptr},
    {always,             taxLines,   &P::ctavenimp,    "Impuesto {tax}",            &P::ctavenfis, credit, nullptr},
    {taxed,              oneLine,    &P::ctaretimpven, "Retencion Impuesto {tax}",  &P::ctavenfis, debit,  &F::withheld},
    {permanentInventory, oneLine,    &P::ctainvcom,    "Costos Inventario",         &P::ctavenfis, debit,  &F::cost},
    {permanentInventory, oneLine,    &P::ctainvreal,   "Inventario",                &P::ctavenfis, credit, &F::cost}};

// The lines of a sale with the signs turned round. A change to one of the two tables usually needs
// its counterpart in the other, or returns no longer undo what sales posted.
constexpr LineRule salesReturn[] = {
    {always,             salesLines, none,             "",                             none,          debit,  nullptr},
    {always,             taxLines,   &P::ctavenimp,    "Devolucion Impuesto",          &P::ctavenfis, debit,  nullptr},
    {notZero,            oneLine,    &P::ctaretimpven, "Retencion Impuesto {tax}",     &P::ctavenfis, credit, &F::withheld},
    {paidOrCashSale,     oneLine,    &P::ctavencaja,   "Devolucion Caja",              none,          credit, &F::cash},
    {notZero,            partyLine,  none,             "Devolucion ",                  none,          credit, &F::owed},
    {discounted,         oneLine,    &P::ctavendes,    "Devolucion Descuentos",        none,          credit, &F::discounts},
    {permanentInventory, oneLine,    &P::ctainvcom,    "Devolucion Costos Inventario", &P::ctavenfis, credit, &F::cost},
    {permanentInventory, oneLine,    &P::ctainvreal,   "Devolucion Inventario",        &P::ctavenfis, debit,  &F::cost}};

// With permanent inventory, the first rule books all products in one sum and purchaseLines leaves
// them out. Without it, the first rule is skipped and purchaseLines books the products too. Either
// way a line is counted once.
constexpr LineRule purchase[] = {
    {permanentInventory, oneLine,       &P::ctainvreal,   "Inventario",               &P::ctacomfis, debit,  &F::purchasedGoods},
    {always,             purchaseLines, none,             "",                         &P::ctacomfis, debit,  nullptr},
    {discounted,         oneLine,       &P::ctacomdes,    "Descuentos en compras",    none,          credit, &F::discounts},
    {always,             taxLines,      &P::ctacomimp,    "Impuesto {tax}",           &P::ctacomfis, debit,  nullptr},
    {always,             oneLine,       &P::ctaretimpcom, "Retencion Impuesto {tax}", &P::ctacomfis, credit, &F::withheld},
    {always,             partyLine,     none,             "Por Pagar ",               none,          credit, &F::due}};

// The party's line takes the whole total, not `due` as in a purchase, because no rule here books
// the VAT withheld.
constexpr LineRule purchaseReturn[] = {
    {always,             partyLine,     none,           "Por Pagar ",                      none,          debit,  &F::total},
    {discounted,         oneLine,       &P::ctacomdes,  "Descuentos en devolucion compra", none,          debit,  &F::discounts},
    {always,             taxLines,      &P::ctacomimp,  "Impuesto",                        &P::ctacomfis, credit, nullptr},
    {permanentInventory, oneLine,       &P::ctainvreal, "Inventario",                      &P::ctacomfis, credit, &F::purchasedGoods},
    {always,             purchaseLines, none,           "",                                &P::ctacomfis, credit, nullptr}};
// clang-format on

/** What all notes have in common. `sign` is that of the party's line. */
constexpr std::array<LineRule, 3> note(int side, int sign, Money Figures::* returned) {
    // The party's line has one sign and the other two the opposite, so that they cancel out. A
    // customer's credit note of 116 that includes 16 of VAT gives -116, +100 and +16.
    const bool customer = side == docSide::customer;
    return {{{always, partyLine, none, "{kind}", none, sign, &F::total},
             {always, oneLine, customer ? &P::ctavendev : &P::ctacomdev, "Devolucion", none, -sign, returned},
             {always, taxLines, customer ? &P::ctavenimp : &P::ctacomimp, "Impuesto",
              customer ? &P::ctavenfis : &P::ctacomfis, -sign, nullptr}}};
}
constexpr std::array customerCredit = [] {
    auto [party, returned, taxes] = note(docSide::customer, credit, &F::grossLessTaxes);
    // The returned amount can come to 0 when the note is itself withheld VAT: a gross amount of 12
    // less 12 withheld leaves nothing to book on this line.
    returned.when = notZero;
    return std::array{party, returned, taxes,
                      LineRule{notZero, oneLine, &P::ctaretimpven, "Retencion Impuesto {tax}", &P::ctavenfis, credit,
                               &F::withheldBack}};
}();
// Here the taxes come on top of the gross amount, so it is used as it stands. The notes that use
// grossLessTaxes have them inside it.
constexpr auto customerDebit = note(docSide::customer, debit, &F::gross);
constexpr auto supplierCredit = note(docSide::supplier, credit, &F::gross);
constexpr auto supplierDebit = note(docSide::supplier, debit, &F::grossLessTaxes);

constexpr LineRule inventoryLine(int sign) {
    return {always, oneLine, &P::ctainvreal, "Inventario", &P::ctacomfis, sign, &F::averageCost};
}
constexpr LineRule costLine(int sign) {
    return {always, oneLine, &P::ctainvcom, "Costos Inventario", &P::ctacomfis, sign, &F::averageCost};
}
// Both lines carry the same figure with opposite signs, so the voucher balances by itself: 3
// pieces at an average cost of 5 give +15 on the inventory and -15 on the costs. A discharge swaps
// the signs.
constexpr LineRule charge[] = {inventoryLine(debit), costLine(credit)};
constexpr LineRule discharge[] = {costLine(debit), inventoryLine(credit)};

constexpr int customer = docSide::customer, supplier = docSide::supplier;
constexpr auto ofReceivables = "Procesando Cuentas por Cobrar...", ofPayables = "Procesando Cuentas por Pagar...";

// clang-format off
constexpr Pass passes[] = {
    // group             kind                        side      type description                   progress, label of the number, rules
    {Group::banks,       nullptr,                    0,        6, "Bancos",                     "Procesando Bancos...", "Referencia número: ", {}},
    {Group::purchases,   docKind::invoice,           supplier, 2, "Compras",                    "Procesando Compras...", "Factura de compra número: ", purchase},
    {Group::purchases,   docKind::invoiceReturn,     supplier, 4, "Devolucion Compra",          "Procesando Devoluciones Compras...", "Devolucion compra número: ", purchaseReturn},
    {Group::sales,       docKind::invoice,           customer, 1, "Ventas",                     "Procesando Ventas...", "Factura número: ", sale},
    {Group::sales,       docKind::invoiceReturn,     customer, 3, "Devolucion Ventas",          "Procesando Devoluciones Ventas...", "Devolucion número: ", salesReturn},
    {Group::receivables, docKind::creditOnInvoice,   customer, 3, "Notas de Credito Cliente",   ofReceivables, "N/C a factura número: ", customerCredit},
    {Group::receivables, docKind::creditOnBill,      customer, 3, "Notas de Credito Cliente",   ofReceivables, "N/C a giro número: ", customerCredit},
    {Group::receivables, docKind::creditOnDebitNote, customer, 3, "Notas de Credito Cliente",   ofReceivables, "N/D a N/C número: ", customerCredit},
    {Group::receivables, docKind::debitNote,         customer, 1, "Notas de Debito Clientes",   ofReceivables, "N/D clientes número: ", customerDebit},
    {Group::payables,    docKind::creditNote,        supplier, 2, "Notas de Credito Proveedor", ofPayables, "N/C proveedor número: ", supplierCredit},
    {Group::payables,    docKind::debitOnInvoice,    supplier, 4, "Notas de Debito Proveedor",  ofPayables, "N/D a factura número: ", supplierDebit},
    {Group::payables,    docKind::debitOnBill,       supplier, 4, "Notas de Debito Proveedor",  ofPayables, "N/D a giro número: ", supplierDebit},
    {Group::payables,    docKind::debitOnCreditNote, supplier, 4, "Notas de Debito Proveedor",  ofPayables, "N/D a N/C número: ", supplierDebit},
    {Group::stock,       docKind::charge,            customer, 5, "Cargos",                     "Procesando Cargos...", "Factura de cargo número: ", charge},
    {Group::stock,       docKind::discharge,         customer, 7, "Descargos",                  "Procesando Descargos...", "Descargo número: ", discharge}};
// clang-format on

enum : std::uint8_t { product = 0, service = 1 };  // DET:TIPINV

// Notes are told by their group, not their kind. Pass::readsLines() and isPosted() both depend on
// this.
bool isNote(const Pass& pass) { return pass.group == Group::receivables || pass.group == Group::payables; }

// True if the company books all customers, or all suppliers, on one general account instead of the
// party's own.
bool usesGeneralAccount(const Pass& pass, const ParameML& par) {
    return pass.side == customer ? par.usacxcgen : par.usacxpgen;
}

/** The discounts have a voucher line of their own, and the stored total is net of them. */
Money beforeDiscounts(const DocumentLine& line) { return line.total + line.discount + line.globalDiscount; }

// Takes most figures from the header, then goes through the lines for the cost and the sums of
// goods. For notes, which come without lines, the loop does nothing.
Figures figuresOf(const StoredDocument& document) {
    const CpdocuML& cpd = document.cpd;
    Figures figures;
    figures.total = cpd.montotot;
    figures.gross = cpd.montobru;
    figures.discounts = cpd.montodes + cpd.montodescuento;
    figures.withheld = cpd.montoretimp;
    figures.vat = cpd.montoimp + cpd.montoimpr + cpd.montoimpl;
    // Two cases for customers. A note that is itself withheld VAT gets a negative figure, which
    // the credit rule turns into a debit. Another note may give back what was withheld, as a
    // positive figure. For suppliers it stays 0.
    if (cpd.tipreg == docSide::customer && isWithheldVat(cpd))
        figures.withheldBack = -cpd.montoretimp;
    else if (cpd.tipreg == docSide::customer && !cpd.comoretimp && AmountParts::ofNote(cpd))
        figures.withheldBack = cpd.montoretimp;
    // Adding withheldBack here offsets its separate line. With gross and total 116, VAT 16 and 12
    // given back, this is 116 + 12 - 16 = 112, and the lines -116, +112, +16 and -12 add up to 0.
    figures.grossLessTaxes = cpd.montobru + figures.withheldBack - figures.vat - cpd.montoimp2 - cpd.montoimp3;
    figures.due = cpd.montotot - cpd.montoretimp;
    // The amount paid includes what bills financed, and on a return it may include change.
    figures.cash = std::min<Number>(cpd.montopagf, figures.due) - cpd.montogiros;
    // Taken as the remainder, so cash and owed always add up to `due`. With 100 due, 120 paid and
    // 30 of that in bills, cash is 100 - 30 = 70 and 30 is owed.
    figures.owed = figures.due - figures.cash;
    figures.cost = cpd.montocos;
    for (const DocumentLine& line : document.lines) {
        const bool leftStock = line.tipinv == product && !line.openProduct;
        // The header's cost covers everything, so lines that took nothing from stock are taken
        // out: 80 in the header with a service of 30 leaves 50. This comes before components are
        // skipped, because their cost counts here too. A kit's own line is never taken out.
        if (!leftStock && !line.kit) figures.cost -= line.cost;
        // From here on components are passed over, as in addDocumentLines() and
        // addDeletedProducts(). All three must agree, or the sums no longer match.
        if (line.component) continue;
        figures.averageCost += line.averageCost * line.quantity;
        if (line.tipinv == product) figures.purchasedGoods += beforeDiscounts(line);
    }
    return figures;
}

// Replaces the first occurrence only. A text without the mark comes back unchanged.
std::string replaced(std::string text, std::string_view mark, const std::string& by) {
    if (const std::size_t at = text.find(mark); at != std::string::npos) text.replace(at, mark.size(), by);
    return text;
}

/** Where a document line finds its account: in its service or category, else in the company's defaults. */
struct AccountSource {
    // Picks one of the three accounts in ItemAccounts. The same pointer serves for a line's `own`
    // and its `category`.
    Account ItemAccounts::* own;
    CompanyAccount ofProducts, ofServices;
};
constexpr AccountSource cashSales{&ItemAccounts::cashSales, &P::ctainvcon, &P::ctasercon};
constexpr AccountSource creditSales{&ItemAccounts::creditSales, &P::ctainvcre, &P::ctasercre};
constexpr AccountSource purchases{&ItemAccounts::purchases, &P::ctainvcom, &P::ctasercom};

/** Applies the rules of a pass to one document. */
class LineMaker {
  public:
    LineMaker(const Pass& pass, const StoredDocument& document, const ParameML& par)
        : pass_(pass), document_(document), par_(par), figures_(figuresOf(document)) {}

    // Takes a sale of 116 with 16 of VAT, 50 of it paid, no discounts and no permanent inventory:
    // +50 cash, +66 owed, -100 for the goods and -16 tax. The lines are moved out at the end, so a
    // maker serves for one call.
    std::vector<VoucherLine> make() {
        for (const LineRule& rule : pass_.rules)
            if (holds(rule)) apply(rule);
        return std::move(lines_);
    }

  private:
    bool holds(const LineRule& rule) const {
        switch (rule.when) {
            case always:
                return true;
            case notZero:
                return figures_.*rule.amount != 0;
            case paidOrCashSale:
                // A sale of 0 has neither cash nor debt and still gets its cash line, with 0. A
                // sale wholly on credit gets none.
                return figures_.cash || !figures_.owed;
            case discounted:
                return document_.cpd.montodes || document_.cpd.montodescuento;
            case taxed:
                return figures_.vat != 0;
            case permanentInventory:
                return par_.usainvper;
        }
        return false;
    }

    void apply(const LineRule& rule) {
        switch (rule.makes) {
            case oneLine:
                return addCompanyLine(rule, textOf(rule), figures_.*rule.amount);
            case partyLine:
                return addPartyLine(rule);
            case taxLines:
                return addTaxLines(rule);
            case salesLines:
                // The choice holds for the whole document: if 50 of 116 is paid, the remaining 66
                // puts all its lines on the accounts for credit sales.
                addDocumentLines(rule, figures_.owed ? creditSales : cashSales, false);
                return addDeletedProducts(rule, figures_.owed ? creditSales : cashSales);
            case purchaseLines:
                return addDocumentLines(rule, purchases, par_.usainvper);
        }
    }

    std::string companyAccount(CompanyAccount account) const { return account ? (par_.*account).str() : ""; }

    std::string textOf(const LineRule& rule) const {
        return replaced(replaced(rule.text, "{tax}", par_.idimpuesto), "{kind}", document_.cpd.tiptran);
    }

    void addCompanyLine(const LineRule& rule, const std::string& text, const Number& amount) {
        // Nothing filters zeros here. A rule marked `always` adds its line even when the amount is
        // 0.
        lines_.push_back({companyAccount(rule.account), text, companyAccount(rule.thirdParty), amount * rule.sign});
    }

    void addPartyLine(const LineRule& rule) {
        const Money amount = figures_.*rule.amount * rule.sign;
        // A party that was not found also ends up on the general account, even if the company does
        // not use one otherwise. lacksParty() tells the caller of that case.
        if (!document_.party.codigo.empty() && !usesGeneralAccount(pass_, par_))
            lines_.push_back({document_.party.cuentacon, textOf(rule), document_.party.cuentater, amount});
        else
            lines_.push_back({pass_.side == customer ? par_.ctacxcgen : par_.ctacxpgen, textOf(rule), "", amount});
    }

    void addTaxLines(const LineRule& rule) {
        const CpdocuML& cpd = document_.cpd;
        // The other two taxes have names of their own, so the mark for the VAT is cut out first:
        // "Impuesto {tax}" becomes "Impuesto " plus the name of the tax. A text without the mark
        // just gets the name added.
        const std::string words = replaced(rule.text, " {tax}", "") + " ";
        // The VAT of all rates goes into one line, the other two taxes into one each, all on the
        // same account. A tax of 0 makes no line.
        if (figures_.vat) addCompanyLine(rule, textOf(rule), figures_.vat);
        if (cpd.montoimp2) addCompanyLine(rule, words + par_.idimpuesto2, cpd.montoimp2);
        if (cpd.montoimp3) addCompanyLine(rule, words + par_.idimpuesto3, cpd.montoimp3);
    }

    /** With `servicesOnly` the products went to the inventory in one sum, and all else counts as a service. */
    void addDocumentLines(const LineRule& rule, const AccountSource& source, bool servicesOnly) {
        for (const DocumentLine& line : document_.lines) {
            if (line.component || (servicesOnly && line.tipinv == product)) continue;
            const bool isService = servicesOnly || line.tipinv == service;
            // A line is unknown if its product is gone or, outside `servicesOnly`, if its type is
            // neither product nor service. It then goes to the company's default account without a
            // third party.
            const bool known = line.productFound && (isService || line.tipinv == product);
            // Services have accounts of their own, while products use those of their category. An
            // account left empty there falls back to the default too.
            Account account = known ? (isService ? line.own : line.category).*source.own : Account();
            if (account.empty()) account = par_.*(isService ? source.ofServices : source.ofProducts);
            lines_.push_back({account, line.description, known ? companyAccount(rule.thirdParty) : "",
                              beforeDiscounts(line) * rule.sign});
        }
    }

    /** Whoever deletes a product deletes its lines. The header still tells what was sold. */
    void addDeletedProducts(const LineRule& rule, const AccountSource& source) {
        const CpdocuML& cpd = document_.cpd;
        // `net` decides whether something is missing, and `gross` is the amount booked, since
        // discounts have their own line. With montosub 90, montobru 100, no montodescuento and one
        // line left of 54 plus 6 discount, net is 36 and the line made is 40.
        Money net = cpd.montosub, gross = cpd.montobru + cpd.montodescuento;
        for (const DocumentLine& line : document_.lines) {
            if (line.component) continue;
            net -= line.total;
            gross -= beforeDiscounts(line);
        }
        if (net > 0) lines_.push_back({par_.*source.ofProducts, "Productos eliminados", "", gross * rule.sign});
    }

    // These are references, so the pass, the document and the settings must outlive the maker.
    const Pass& pass_;
    const StoredDocument& document_;
    const ParameML& par_;
    const Figures figures_;
    std::vector<VoucherLine> lines_;
};

}  // namespace

bool Pass::readsLines() const { return !isNote(*this); }

// Keeps the order of the table, so invoices come before their returns.
std::vector<Pass> passesOf(Group group) {
    std::vector<Pass> found;
    std::ranges::copy_if(passes, std::back_inserter(found), [&](const Pass& pass) { return pass.group == group; });
    return found;
}

// Invoices are settled first, by tipodoc alone. Other documents that are not notes are posted
// without a further test, and for notes their meaning decides.
bool isPosted(const Pass& pass, const CpdocuML& cpd) {
    if (cpd.tiptran == docKind::invoice) return cpd.tipodoc == 0;
    if (!isNote(pass)) return true;
    const NoteMeaning meaning = meaningOf(cpd);
    return meaning != NoteMeaning::goodsReturned && meaning != NoteMeaning::turnedIntoBills;
}

// Charges and discharges are left out because none of their rules makes a party line.
bool lacksParty(const Pass& pass, const StoredDocument& document, const ParameML& par) {
    return pass.group != Group::stock && document.party.codigo.empty() && !usesGeneralAccount(pass, par);
}

std::vector<VoucherLine> voucherLines(const Pass& pass, const StoredDocument& document, const ParameML& par) {
    return LineMaker(pass, document, par).make();
}

VoucherLine voucherLine(const Conbanco& con) {
    // A debit other than 0 decides; otherwise the credit is used with its sign turned, so a credit
    // of 80 becomes -80.
    const Number amount = con.debitos ? Number(con.debitos) : -con.creditos;
    // The file has four digits for the cost centre, so a number outside 0 to 9999 becomes 0: "12"
    // is kept as 12, "12345" gives 0.
    const Number centre = Number::of(con.codcc.str());
    return {con.cuentacon, con.descrip1, con.codter, amount, centre >= 0 && centre < 10000 ? centre.whole() : 0};
}

}  // namespace shop::posting
