/*
 * Fills a draft with lines taken from a stored document, a repair order or the configured service.
 * Copying::run prepares the draft and the shared lookups (products, tariff, serials, discount
 * limits), and only then turns each source line into a new one: fresh row, open quantity,
 * components, serials, price, state. Which prices and discounts survive depends on keeps(), and so
 * on the pair of source and draft kinds. What could not be carried over is collected as messages
 * in the result. The totalAsSold that takes a single line later restores the invoice's amounts,
 * through the stamp that fresh leaves in the copy.
 */
#include "sales/core/copy.h"

#include <algorithm>
#include <map>
#include <set>

#include "data/company/service_formula.h"
#include "data/documents/documents.h"
#include "data/documents/kinds.h"
#include "data/documents/line_store.h"
#include "data/money.h"
#include "data/products/prices.h"
#include "data/products/serial_ledger.h"
#include "data/products/stock.h"
#include "data/tables/vehodcd.h"
#include "data/tables/vehodch.h"
#include "runtime/store/records.h"
#include "runtime/values/picture.h"
#include "sales/core/copy_limits.h"
#include "sales/core/customer.h"
#include "sales/core/patient.h"
#include "sales/core/serials_out.h"

using qv::Number;

namespace shop::sales {

namespace {

// Indexed by the numeric value of Source, so both must keep the same order. The prefix becomes
// part of nrosnedet, which checkNotCopied compares, so a changed prefix would no longer match
// lines already copied.
constexpr const char* prefixes[] = {"FAC=", "N/E=", "PRE=", "PEDxCLI=", "FACxESP="};

/** What a copied line keeps of its source's discounts and taxes, and of its price, unless today's prices are wanted. */
enum class Terms : std::uint8_t {
    granted,  // the discount, which somebody has granted; the taxes are those of a typed line
    limited,  // the same, but price and discount are what the buyer may have, and this clerk may give him
    asSold,   // all discounts and the tax rates: what was paid comes back
};

/** Gives goods that come back their share of the invoice's line. Whatever had lowered that is their discount. */
void totalAsSold(DetMovML& det, const DetMovML& sold) {
    // One of four units sold at 100 each for a total of 360 comes back as whole 100, total 360 * 1
    // / 4 = 90, discount 10 and 10 percent. Global and line discounts thus end up together in the
    // line's own discount.
    const Money whole = det.cantidad * det.precosuni;
    det.total = sold.total * det.cantidad / sold.cantidad;
    det.montodescuento = whole - det.total;
    det.pordes = det.montodescuento * 100 / whole;
}

/** What a line remembers of its source. */
std::string referenceTo(const CpdocuML& source, Source kind) {
    return prefixes[static_cast<int>(kind)] + source.numref.str();
}

bool lacksSerials(const Line& line, const InventML& inv) {
    return inv.usaserial && !isOpenProduct(inv) && !hasItsSerials(line);
}

// Clears by column name, so an amount column added to the table has to be listed here too.
// Quantity and product stay.
void withoutAmounts(DetMovML& det) {
    for (const char* name : {"PRECOSUNI", "TOTAL", "PORDES", "MONTODESCUENTO", "IMPPOR", "MONTOIMP", "IMPPOR2",
                             "MONTOIMP2", "IMPPOR3", "MONTOIMP3"})
        det.field(name).clear();
}

// For lines built from the product record instead of a source line, which would have brought its
// own list prices along.
void copyListPrices(const InventML& inv, DetMovML& det) {
    for (const char* name : {"PRECIO1", "PRECIO2", "PRECIO3", "UTILPRECIO1", "UTILPRECIO2", "UTILPRECIO3"})
        det.field(name).write(inv.field(name).read());
}

[[noreturn]] void refuse(const std::string& why) { throw qv::DbError(qv::Fail::refused, why); }

InventML configuredService(const SaleRules& rules) {
    const std::string noService = "No se configuró el servicio a usar.";
    const std::string noFormula = "No se configuró la fórmula a aplicar.";
    // When both settings are missing they are reported together, so the user need not fix one just
    // to learn of the other.
    if (rules.service.empty()) refuse(rules.serviceFormula.empty() ? noService + "|" + noFormula : noService);
    if (rules.serviceFormula.empty()) refuse(noFormula);
    InventML inv;
    inv.codpro = rules.service;
    if (!qv::get(inv)) refuse("El servicio configurado, " + rules.service.str() + ", no existe.");
    return inv;
}

Number priceByFormula(const std::string& formula, const Totals& totals) {
    // The formula is checked before it is evaluated, so a bad one ends in a refusal with its
    // reason and not in a price.
    if (const qv::Verdict verdict = checkServiceFormula(formula); verdict.refused()) refuse(verdict.why());
    return servicePrice(formula, {totals.goods, totals.services, totals.vat[0].tax, totals.total()});
}

}  // namespace

/** Copies one document. */
class Copying {
  public:
    // Holds references to the draft and the source, so both must outlive the object. Counters and
    // messages pile up in the members, which is why an object serves for one run only.
    Copying(Draft& draft, const CpdocuML& source, Source kind, bool todaysPrices)
        : draft_(draft), source_(source), kind_(kind), todaysPrices_(todaysPrices) {}
    ~Copying() { draft_.forgetSourceWithoutLines(); }  // where it failed, or another till has just sold all of it

    Copied run(bool withHeader);

  private:
    void takeHeader();
    bool takesPatient(bool withHeader) const;
    Number leftOf(const DetMovML& from) const;
    std::optional<Line> copy(const Line& from);
    Line copyPart(const Line& from, const DetMovML& kitLine, const Number& ofKits);
    DetMovML fresh(const DetMovML& from);
    void findSerials(const std::vector<Line>& lines);
    void takeSerials(const Line& from, Line& to);
    void price(Line& line, const DetMovML& from, const InventML& inv);
    void priceToday(DetMovML& det, const InventML& inv) const;
    void total(DetMovML& det, const DetMovML& from);
    std::uint8_t stateOf(const Line& line, const DetMovML& from, const InventML& inv) const;
    bool limitsDiscounts() const;
    std::string reference() const { return referenceTo(source_, kind_); }
    std::string discountName() const { return draft_.rules.payer ? "monto del paciente" : "descuento global"; }
    /** The source's goods have left the shop already; those of a quote, an order or a held invoice have not. */
    bool handedOver() const { return kind_ == Source::invoice || kind_ == Source::deliveryNote; }
    bool returns() const { return draft_.kind == SaleKind::returned; }
    Terms keeps() const {
        // Tested first, so that an invoice used as a pattern is copied with limited terms and not
        // as sold.
        if (isPattern(kind_, draft_.kind)) return Terms::limited;
        return kind_ == Source::invoice ? Terms::asSold : Terms::granted;
    }
    bool withoutPrices() const { return draft_.kind == SaleKind::deliveryNote && draft_.rules.notesWithoutPrice; }
    /** A line that was delivered without a price has none to keep. */
    bool lacksPrice(const DetMovML& from) const {
        return kind_ == Source::deliveryNote && !from.precosuni && !withoutPrices();
    }
    bool takesTodaysPrice(const DetMovML& from) const {
        // Goods copied as sold keep the invoice's price even if today's prices were asked for.
        // Otherwise a delivery note's line without a price gets today's price unasked.
        return keeps() != Terms::asSold && (todaysPrices_ || lacksPrice(from));
    }
    bool invoicesNote() const { return kind_ == Source::deliveryNote && draft_.kind == SaleKind::invoice; }
    /** The serials stay with the customer, or come back from him. */
    bool withCustomer() const { return invoicesNote() || returns(); }

    Draft& draft_;
    const CpdocuML& source_;
    Source kind_;
    bool todaysPrices_;
    std::map<std::string, InventML> products_;
    std::map<std::string, Money> tariff_;  // the payer's prices
    bool ownInvoice_ = false;
    int dearer_ = 0;  // lines whose old price this clerk may not give
    Earners earners_;
    std::set<std::pair<std::string, std::string>> availableSerials_;  // with their product
    bool limited_ = false;                                            // in their discounts, to the most
    Number mostDiscount_;
    // Grows over all lines. copy() compares it before and after pricing to see whether this line
    // lost some of its discount.
    Money discountLeftOut_;
    Copied result_;
};

Copied Copying::run(bool withHeader) {
    std::vector<Line> lines = lineStore::read(source_.control.str());
    // Must come before the lines are copied: totalAsSold takes its share from each line's total,
    // which has to include the global discount by then.
    if (keeps() == Terms::asSold) spreadGlobalDiscount(lines, source_);
    products_ = lineStore::products(lineStore::all(lines));
    draft_.control();
    // The count includes components, because fresh() asks the draft for a new line for each of
    // them as well.
    draft_.drawStamps(static_cast<int>(lineStore::all(lines).size()));
    if (draft_.lines().empty()) {  // what was copied before was taken back
        draft_.nrosne.clear();
        draft_.warehouseBefore_ = draft_.cpd.codalent.str();
        // The exchange forgets the remembered name in either case, but the patient is blanked only
        // if the draft still shows that name. One entered since then stays.
        if (std::exchange(draft_.copiedPatient_, {}) == draft_.cpd.nompaciente.str()) copyPatient({}, draft_.cpd);
    }
    // The header has to come first: the tariff, the serials' fallback warehouse, ownInvoice_ and
    // the discount limits below all depend on the customer or warehouse that the draft has after
    // this step.
    if (withHeader) takeHeader();
    tariff_ = payersPrices(draft_, lineStore::all(lines));
    if (takesPatient(withHeader)) {
        copyPatient(source_, draft_.cpd);
        draft_.copiedPatient_ = source_.nompaciente.str();
    }
    findSerials(lines);
    // An occasional customer is not taken for the same buyer, even under an equal code, since his
    // identity is typed on each document.
    ownInvoice_ = source_.codigo == draft_.pro.codigo && !isOccasional(draft_.pro);
    if (ownInvoice_ && draft_.cpd.idtablaadicional.empty())  // the customer was there before, and his vehicle comes
        draft_.cpd.idtablaadicional = source_.idtablaadicional;
    limited_ = limitsDiscounts();
    mostDiscount_ = highestDiscount(draft_, ownInvoice_);
    std::vector<Line> copies;
    for (const Line& line : lines)
        if (std::optional<Line> made = copy(line)) copies.push_back(std::move(*made));
    result_.lines = static_cast<int>(copies.size());
    // The lines are handed over together, so an exception while one of them is copied leaves the
    // draft with none of them.
    draft_.put(std::move(copies));
    if (std::string limited = tellLimited(draft_, discountLeftOut_, mostDiscount_); !limited.empty())
        result_.messages.push_back(std::move(limited));
    if (std::string dearer = tellDearer(dearer_); !dearer.empty()) result_.messages.push_back(std::move(dearer));
    // Lines copied as sold already contain their share of this discount, and a note without prices
    // has no use for it. In the other cases the user is told, as he has to enter it again.
    if (source_.montodes && !withoutPrices() && keeps() != Terms::asSold)
        result_.messages.push_back("El documento de origen tenía un " + discountName() + " de " +
                                   qv::show(Number(source_.montodes), "n23.2") +
                                   ", que no se copia.|Indíquelo de nuevo al totalizar.");
    draft_.cpd.numpre = source_.numref;
    draft_.nrosne += (draft_.nrosne.empty() ? "" : ",") + reference();
    draft_.noteChange();  // or a program that dies now would forget the source
    return result_;
}

void Copying::takeHeader() {
    ProCliML customer;
    customer.tipreg = docSide::customer;
    customer.codigo = source_.codigo;
    // If the customer is no longer stored, the whole header is skipped, and the draft keeps its
    // own seller, warehouse and remarks.
    if (!qv::get(customer)) return;
    draft_.pro = customer;
    takeCustomer(draft_, CustomerSource::copied);
    copyIdentity(customer, draft_.cpd);
    if (isOccasional(customer))  // his data were typed
        for (const char* name : {"NOMBRE", "RIF", "NIT", "DIRECCION", "DIRECCION2", "TELEFCLIEV"})
            draft_.cpd.field(name).write(source_.field(name).read());
    draft_.cpd.idtablaadicional = source_.idtablaadicional;
    draft_.cpd.codven = draft_.rules.sellerOfSource ? source_.codven : UserChoices::now().valvendedor;
    // Falls back to the receiving warehouse when the source names no other. If both are empty, the
    // draft's warehouse stays.
    const auto& warehouse = source_.codalent.empty() ? source_.codalrec : source_.codalent;
    if (!warehouse.empty()) draft_.cpd.codalent = warehouse;
    Observaciones obs;
    obs.control = source_.control;
    if (!qv::get(obs)) return;
    qv::copyFields(obs, draft_.obs);
    // The copied key is the source's. It is cleared so that the draft's remarks do not point to
    // the source's record.
    draft_.obs.control.clear();
}

/** Also where nobody sees him: a clinic's sale may be finished, or put aside again, at any till. */
bool Copying::takesPatient(bool withHeader) const {
    if (!namesPatient(source_) || isPattern(kind_, draft_.kind)) return false;
    // With a payer in force, a further source copied without its header does not replace the
    // patient whom the draft already names.
    return withHeader || !draft_.rules.payer || !namesPatient(draft_.cpd);
}

/** Copies a row without what a copy never keeps of its source. */
DetMovML Copying::fresh(const DetMovML& from) {
    // Copies every column first and then resets the listed ones to those of a new line. A column
    // added to the table is therefore copied by default; if it belongs to the source alone, it
    // must be added to the list.
    const DetMovML base = draft_.newLine().det;
    DetMovML det;
    qv::copyFields(from, det);
    for (const char* name : {"CONTROL", "FECHORA", "FHPRODBASE", "TIPTRAN", "CODIGO", "CODVEN", "FECEMIS", "FECEMISS",
                             "PROCESADO", "FACTORCAMBIO", "SIGNOMONEDA", "CODALREC", "CANTIDADDEV", "CANTIDADFAC",
                             "DEVUELTA", "PORDESGLO", "MONTODESCUENTOGLO"})
        det.field(name).write(base.field(name).read());
    // Returned goods go to the new line's warehouse if it has one, not to the one they were sold
    // from.
    if (det.codalent.empty() || (returns() && !base.codalent.empty())) det.codalent = base.codalent;
    if (draft_.rules.sellerPerLine && !from.codven.empty()) det.codven = from.codven;
    // The source line's stamp is the link by which totalAsSold finds the sold line again later.
    // Copies of a pattern get none, so they are not tied to the document they came from.
    det.fhimportar = from.fechora;
    if (isPattern(kind_, draft_.kind)) det.fhimportar.clear();
    det.origen = static_cast<std::uint8_t>(kind_);
    det.nrosnedet = reference();
    return det;
}

/**
 * Negative: the line is passed over, as is one of a delivery note that was invoiced or came back. Its mark tells better than
 * old quantities, which kept two decimals only.
 */
Number Copying::leftOf(const DetMovML& from) const {
    if (kind_ != Source::deliveryNote) return from.cantidad - from.cantidaddev;
    const Number left = openQuantity(from);
    // A line with nothing open becomes -1 because copy() passes over negative quantities only.
    return from.devuelta || !left ? Number(-1) : left;
}

std::optional<Line> Copying::copy(const Line& from) {
    const Number left = leftOf(from.det);
    if (left < 0) return std::nullopt;
    if (!draft_.rules.kits && !from.parts.empty()) {
        result_.messages.push_back("El producto " + from.det.codpro.str() + " es compuesto: aquí no se admite.");
        return std::nullopt;
    }
    Line line;
    line.det = fresh(from.det);
    // The open quantity must be set before the components, serials and price are worked out, as
    // all three depend on it.
    line.det.cantidad = left;
    line.pendingInSource = left;
    const bool handedOverNow = !returns() && !invoicesNote();
    // The term starts today only where the goods go out with this draft. For a return or an
    // invoiced note, the date copied from the source stands.
    if (line.det.mesvenc && handedOverNow) line.det.fechavence = qv::Date::today() + line.det.mesvenc;
    qv::copyFields(from.amp, line.amp);
    // A code that is not in the map yields an empty record, which price() recognises by its rid.
    // The reference stays valid while copyPart looks up other products, because a std::map does
    // not move its entries.
    const InventML& inv = products_[line.det.codpro.str()];
    for (const Line& part : from.parts) line.parts.push_back(copyPart(part, line.det, from.det.cantidad));
    if (inv.usaserial) takeSerials(from, line);
    const Money leftOutBefore = discountLeftOut_;
    price(line, from.det, inv);
    const bool otherPrice = takesTodaysPrice(from.det) || line.det.precosuni != from.det.precosuni;
    // If price, quantity and discount are all as in the source, the commission copied with the row
    // still holds and is left alone.
    if (otherPrice || left != from.det.cantidad || discountLeftOut_ != leftOutBefore)
        earners_.renewCommission(line.det, inv, draft_.rules);
    line.det.tipodet = stateOf(line, from.det, inv);
    line.agreed = LineTerms(line.det);
    return line;
}

/** Copies a component. `ofKits` is the number of kits in the source, each of which has the same components. */
Line Copying::copyPart(const Line& from, const DetMovML& kitLine, const Number& ofKits) {
    Line part;
    part.det = fresh(from.det);
    // fresh() has reset this column. It ties the component to the new stamp of its kit, not to the
    // stamp of the kit in the source.
    part.det.fhprodbase = kitLine.fechora;
    part.det.componente = true;
    part.pendingInSource = from.det.cantidad;
    // With 8 pieces for 4 kits and 3 kits left, 8 * 3 / 4 = 6 pieces are copied. Amounts are
    // worked out anew only in this case; otherwise those of the source stay to the cent.
    if (kitLine.cantidad != ofKits) {
        part.det.cantidad = from.det.cantidad * kitLine.cantidad / ofKits;
        totalLine(part.det);
        taxLine(part.det);
    }
    const InventML& inv = products_[part.det.codpro.str()];
    if (inv.usaserial) takeSerials(from, part);
    // stateOf reads this mark afterwards and passes it on to the kit's own line, so components
    // have to be copied before the kit's state is set.
    if (lacksSerials(part, inv) && !invoicesNote()) part.det.tipodet = withoutSerials;
    return part;
}

/** Finds the serials that can be copied: those on hand, or with the customer when they are invoiced or come back. */
void Copying::findSerials(const std::vector<Line>& lines) {
    SerialsAt places;
    for (const Line* line : lineStore::all(lines)) {
        const qv::TextField& warehouse = line->det.codalent.empty() ? draft_.cpd.codalent : line->det.codalent;
        for (const std::string& serial : line->serials)
            places.push_back({line->det.codpro.str(), warehouse.str(), serial});
    }
    // All serials are looked up in one call. The answers are matched by position, so `places` must
    // not be reordered or filtered in between.
    const std::vector<bool> available = withCustomer() ? areOut(source_, places) : areOnHand(places);
    for (std::size_t i = 0; i < places.size(); ++i)
        if (available[i]) availableSerials_.emplace(places[i].product, places[i].serial);
}

void Copying::takeSerials(const Line& from, Line& to) {
    for (const std::string& serial : from.serials) {
        // Stops at the line's quantity: if 2 of 5 units are still open, the first two available
        // serials are taken. Those not available are passed over, and only a component's missing
        // serial gets a message.
        if (Number(static_cast<int>(to.serials.size())) >= to.det.cantidad) return;
        if (availableSerials_.contains({from.det.codpro.str(), serial}))
            to.serials.push_back(serial);
        else if (to.det.componente && !withCustomer())
            result_.messages.push_back("El serial " + serial + "|del componente " + to.det.codpro.str() +
                                       "| ya no esta en inventario, recuerde reasignar otro");
    }
}

/**
 * Takes the price that a typed line would have today: the payer's in the clinic, else that of its quantity, else that of its
 * price level. Goods whose price was typed by hand keep it.
 */
void Copying::priceToday(DetMovML& det, const InventML& inv) const {
    const bool byHand = !det.precio && det.precosuni != 0, atLevel = det.precio >= 1 && det.precio <= 3;
    // A service goes on even when its price was typed by hand, and gets the tariff or its first
    // list price.
    if (byHand && !inv.tipinv) return;
    if (const auto agreed = tariff_.find(det.codpro.str()); agreed != tariff_.end())
        det.precosuni = agreed->second;
    else if (inv.pvpporescala && !inv.procompuesto && scaleLine(det, inv))
        return;
    else if (inv.tipinv)
        det.precosuni = inv.precio1;
    else
        priceLine(det, inv, atLevel ? det.precio : draft_.precio, draft_.rules);
}

void Copying::price(Line& line, const DetMovML& from, const InventML& inv) {
    DetMovML& det = line.det;
    if (takesTodaysPrice(from) && inv.rid && !isOpenProduct(inv)) priceToday(det, inv);
    // The price is limited before the line is totalled, so that total and discount follow from the
    // price the buyer really gets.
    if (keeps() == Terms::limited) dearer_ += limitPrice(det, inv, draft_, tariff_, ownInvoice_);
    total(det, from);
    completeLine(line, inv, draft_.pro.tipocli.str(), draft_.rules);
    // Comes last because total() and completeLine() still work with the price.
    if (todaysPrices_ && withoutPrices() && !handedOver()) withoutAmounts(det);
}

void Copying::total(DetMovML& det, const DetMovML& from) {
    if (keeps() == Terms::asSold) return totalAsSold(det, from);
    // A discount that was given as an amount stays to the cent; its percentage is rounded.
    const Money whole = det.cantidad * det.precosuni;
    // The sum matches only if quantity and price are unchanged. For one unit at 100 with a line
    // discount of 10 and a global share of 9, the source total is 81; 81 + 9 + 10 = 100, so the
    // copy's total is 90 and the global share is dropped.
    if (whole == from.total + from.montodescuentoglo + from.montodescuento)
        det.total = whole - det.montodescuento;
    else
        totalLine(det);
    if (limited_) discountLeftOut_ += limitDiscount(det, mostDiscount_);
}

bool Copying::limitsDiscounts() const {
    if (keeps() != Terms::granted) return keeps() == Terms::limited;
    // A granted discount is limited only if the goods go to a customer other than the source's,
    // and isGranted does not exempt it. Returns are not limited.
    return !returns() && source_.codigo != draft_.pro.codigo && !isGranted(draft_, source_);
}

std::uint8_t Copying::stateOf(const Line& line, const DetMovML& from, const InventML& inv) const {
    const bool unpriced = !line.det.precosuni && (takesTodaysPrice(from) || from.tipodet == withoutPrice);
    // Decided before the serials are looked at, as a note's goods are already with the customer.
    // Below, missing serials outrank the kit state, and that outranks a missing price.
    if (invoicesNote()) return unpriced ? withoutPrice : fromNote;
    const bool lacks = lacksSerials(line, inv) ||
                       std::ranges::any_of(line.parts, [](const Line& p) { return p.det.tipodet == withoutSerials; });
    if (lacks && kindOf(draft_.kind).needsSerials()) return withoutSerials;
    if (inv.procompuesto) return LineState::kit;
    const bool needsNone = returns() || withoutPrices() || (draft_.kind == SaleKind::deliveryNote && handedOver());
    return unpriced && !needsNone ? withoutPrice : plain;
}

Copied copyDocument(Draft& draft, const CpdocuML& source, Source kind, bool todaysPrices, bool withHeader) {
    return Copying(draft, source, kind, todaysPrices).run(withHeader);
}

Copied copyDocument(Draft& draft, const CpdocuML& source, Source kind, bool todaysPrices) {
    // The header comes along only while the draft has no customer, so a later source does not
    // replace him.
    return copyDocument(draft, source, kind, todaysPrices, draft.cpd.codigo.empty());
}

/** The same line with its share of a global discount that its invoice has in the header alone. */
static DetMovML withGlobalDiscount(const DetMovML& sold) {
    CpdocuML source;
    source.control = sold.control;
    if (sold.montodescuentoglo || !qv::get(source) || !source.montodes) return sold;
    // All lines of the invoice are read, since the global discount is spread over them together.
    // The wanted one is then found by its stamp.
    std::vector<Line> lines = lineStore::read(source.control.str());
    spreadGlobalDiscount(lines, source);
    const auto same = [&](const Line& line) { return line.det.fechora == sold.fechora; };
    const auto found = std::ranges::find_if(lines, same);
    return found == lines.end() ? sold : found->det;
}

void totalAsSold(DetMovML& det) {
    // For 2 units at 50, a total of 90 and a discount of 10 still add up to 100, so the line is
    // left as it is.
    if (det.total + det.montodescuento == Money(det.cantidad * det.precosuni)) return;  // neither has changed
    const std::string stamp = det.fhimportar.str();
    for (const DetMovML& sold : lineStore::stampedWith({&stamp, 1}))
        if (sold.codpro == det.codpro && sold.precosuni == det.precosuni)
            return totalAsSold(det, withGlobalDiscount(sold));
    totalLine(det);
}

qv::Verdict checkNotCopied(const Draft& draft, const CpdocuML& source, Source kind) {
    // A delivery note counts as used up only when it is being invoiced. Sources not named here may
    // be copied into the same draft repeatedly.
    const bool onlyOnce = kind == Source::held || kind == Source::order ||
                          (kind == Source::deliveryNote && draft.kind == SaleKind::invoice);
    const std::string reference = referenceTo(source, kind);
    const auto copied = [&](const Line& line) { return line.det.nrosnedet == reference; };
    if (!onlyOnce || std::ranges::none_of(draft.lines(), copied)) return {};
    return "El documento " + source.numref.str() + " ya está copiado en esta venta.";
}

Copied copyRepairOrder(Draft& draft, std::string_view claim) {
    VehODCH order;
    order.nrosiniestro = claim;
    if (!qv::get(order, VehODCH::keyvehsh03))
        throw qv::DbError(qv::Fail::gone,
                          "No hay una orden de reparación con el siniestro " + std::string(claim) + ".");
    Copied result;
    std::vector<Line> lines;
    VehODCD part;
    part.control = order.control;
    for (bool more = qv::first(part, VehODCD::keyvehsd01, 1); more; more = qv::next(part, VehODCD::keyvehsd01, 1)) {
        InventML inv;
        inv.codpro = part.codpro;
        if (!qv::get(inv)) {
            // A missing product costs only its own line; the rest of the order is still copied.
            result.messages.push_back("El producto " + part.codpro.str() + " de la orden no existe en el inventario.");
            continue;
        }
        // The reference holds only until the next emplace_back, so it must not be kept beyond this
        // pass of the loop.
        Line& line = lines.emplace_back(draft.newLine());
        DetMovML& det = line.det;
        det.codpro = inv.codpro;
        det.descrip1 = inv.descrip1;
        det.cantidad = Number(part.cantidad);
        det.precosuni = Number(part.costouni);
        det.precio = draft.precio;
        copyListPrices(inv, det);
        totalLine(det);
        completeLine(line, inv, draft.pro.tipocli.str(), draft.rules);
        // A missing price is reported before missing serials. The order supplies no serials, so a
        // priced product that uses them starts without.
        det.tipodet = !det.precosuni ? withoutPrice : inv.usaserial ? withoutSerials : plain;
    }
    result.lines = static_cast<int>(lines.size());
    draft.put(std::move(lines));
    return result;
}

Line automaticService(Draft& draft) {
    const SaleRules& rules = draft.rules;
    const InventML inv = configuredService(rules);
    // The totals are taken before the new line exists, so its price does not feed into itself. The
    // line is returned without being put into the draft.
    const Number price = priceByFormula(rules.serviceFormula.str(), draft.totals());
    Line line = draft.newLine();
    DetMovML& det = line.det;
    det.codpro = inv.codpro;
    det.descrip1 = inv.descrip1;
    det.cantidad = 1;
    det.precosuni = price;
    det.precio = 3;
    copyListPrices(inv, det);
    totalLine(det);
    completeLine(line, inv, draft.pro.tipocli.str(), rules);
    return line;
}

}  // namespace shop::sales
