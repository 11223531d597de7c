/*
 * Turns a stored document into a return of what is still pending on it, and works out how its
 * money goes back. open() copies the header into the draft and reads the source into lines_, which
 * holds quantities and serials as entered; each change to them ends in fillDraft(), which builds
 * the draft's lines anew from lines_. check() and checkRefund() judge the entries and change
 * nothing. proposeRefund() divides the total between withheld taxes, the source's balance, a
 * payout and an advance. It has to run after the last change of quantities, because fillDraft()
 * leaves refund_ as it was.
 */
#include "sales/core/goods_return.h"

#include <algorithm>
#include <array>
#include <map>
#include <set>

#include "data/documents/documents.h"
#include "data/documents/header.h"
#include "data/documents/kinds.h"
#include "data/documents/line_store.h"
#include "data/products/stock.h"
#include "runtime/store/among.h"
#include "runtime/store/records.h"
#include "runtime/store/view.h"
#include "runtime/values/picture.h"
#include "sales/core/copy.h"
#include "sales/core/customer.h"
#include "sales/core/patient.h"
#include "sales/core/payment.h"
#include "sales/core/serials_out.h"
#include "sales/core/settlement_rows.h"

using qv::Number;

namespace shop::sales {

namespace {

bool ofDeliveryNote(const SaleKindTraits& kind) { return std::string_view(kind.tiptran) == docKind::deliveryReturn; }

std::string shown(const Number& amount) { return qv::show(amount, "n23.2"); }

// Overwrites the record with what is stored now, so a caller that wants to compare keeps the old
// values first, as proposeRefund() does with the balance.
void readAgain(CpdocuML& source) {
    if (!qv::get(source)) throw qv::DbError(qv::Fail::gone, "El documento que se devuelve ya no existe.");
}

/**
 * What a quantity takes of a line: the share of all that will have come back, less the share that had come back before.
 * However many returns there are, their shares add up to the line exactly.
 */
struct Share {
    Number sold, before, quantity;

    // Rounds the two running shares and subtracts them, so a rounding error never accumulates. A
    // line of 10.00 for 3 pieces that come back one by one gives 3.33, then 6.67 - 3.33 = 3.34,
    // then 10.00 - 6.67 = 3.33.
    Number of(const Number& whole, int places = 2) const {
        return (whole * (before + quantity) / sold).rounded(places) - (whole * before / sold).rounded(places);
    }
};

Share shareOf(const ReturnLine& line) { return {line.sold.cantidad, line.sold.cantidaddev, line.quantity}; }

/** A return takes commissions from the seller. That of a service's provider stays positive, as on every return. */
void takeShares(DetMovML& det, const Share& share) {
    for (Money* amount :
         {&det.total, &det.montodescuento, &det.montodescuentoglo, &det.montorecarga, &det.montorecargoglo,
          &det.montoimp, &det.montoimp2, &det.montoimp3, &det.montocos, &det.montocomision, &det.montorettar})
        *amount = share.of(*amount);
    det.mtocomisdetail = share.of(det.mtocomisdetail);
    det.comisven = -share.of(det.comisven);
    det.comiscob = -share.of(det.comiscob);
    // The loop above has already reduced montocomision to its share; here it changes sign only on
    // a line without codser.
    if (det.codser.empty()) det.montocomision = -Number(det.montocomision);
}

// Recursive, so components become ReturnLines of their own under their kit. Quantity, pending and
// the serials that are out are filled in later by the callers.
ReturnLine returnLineOf(const Line& line) {
    ReturnLine result;
    result.sold = line.det;
    result.amp = line.amp;
    result.soldSerials = line.serials;
    for (const Line& part : line.parts) result.parts.push_back(returnLineOf(part));
    return result;
}

/** The bills of an invoice carry its key, or the key that a financing note on it names. */
Money owedByBills(const CpdocuML& source) {
    // Starts with the source's own key and adds the controlgir of each note on it, so bills of
    // either origin are found. It is a set, so several notes with one key do not count a bill
    // twice.
    std::set<std::string> groups{source.control.str()};
    CpdocuML row;
    qv::View notes(row, CpdocuML::keycpd11);
    for (notes.only(row.controldoc, source.control.str()).need({row.controlgir}); notes.next();)
        if (!row.controlgir.empty()) groups.insert(row.controlgir.str());
    Money owed;
    // Uses the same row as the view above, which has been read to its end by now. The keys needed
    // from it are already in groups.
    qv::View bills(row, CpdocuML::keycpd03);
    bills.only(row.tipreg, qv::Value(source.tipreg)).only(row.codigo, source.codigo.str());
    bills.only(row.tiptran, docKind::bill).where("abiertos", "MONTOSAL > 0").need({row.controlgir, row.montosal});
    while (bills.next())
        if (groups.contains(row.controlgir.str())) owed += row.montosal;
    return owed;
}

/** Notes for each line and component which of its serials can come back. */
void findSerialsOut(const CpdocuML& source, std::vector<ReturnLine>& lines) {
    // Pointers into lines and their parts: neither vector may grow or shrink until the serials
    // have been handed out below.
    std::vector<ReturnLine*> all;
    for (ReturnLine& line : lines) {
        all.push_back(&line);
        for (ReturnLine& part : line.parts) all.push_back(&part);
    }
    SerialsAt sold;
    for (const ReturnLine* line : all)
        for (const std::string& serial : line->soldSerials) sold.push_back({line->sold.codpro.str(), {}, serial});
    // The answers come back by position. The loop below must therefore visit lines and serials in
    // exactly the order in which sold was filled, or a serial would get the answer of another.
    const std::vector<bool> out = areOut(source, sold);
    std::size_t number = 0;
    for (ReturnLine* line : all)
        for (const std::string& serial : line->soldSerials)
            if (out[number++]) line->out.push_back(serial);
}

// Components are checked before the line itself, and the first problem found is the one reported.
// Each serial given must be among those that are out, and their number must match serialsNeeded()
// exactly: too many are refused like too few.
qv::Verdict checkSerials(const ReturnLine& line) {
    for (const ReturnLine& part : line.parts)
        if (qv::Verdict verdict = checkSerials(part); verdict.refused()) return verdict;
    const std::string product = line.sold.codpro.str();
    for (const std::string& serial : line.serials)
        if (!std::ranges::count(line.out, serial))
            return "El serial " + serial + " del producto " + product + " no está pendiente en este documento.";
    if (line.serials.size() == line.serialsNeeded()) return {};
    return "El producto " + product + " lleva " + std::to_string(line.serialsNeeded()) +
           " serial(es), y se han indicado " + std::to_string(line.serials.size()) + ".";
}

/** These parts as shares of `whole` become the same shares of `to`. */
AmountParts scaled(AmountParts parts, const Number& to, const Number& whole) {
    for (AmountParts::Rate& rate : parts.rates)
        for (Money* amount : {&rate.base, &rate.tax}) *amount = *amount * to / whole;
    for (Money* amount : {&parts.exempt, &parts.tax2, &parts.tax3}) *amount = *amount * to / whole;
    return parts;
}

// The pointers lead into the caller's record, so writing through them changes it, and it must
// outlive them. Their order is the order in which payOut() uses up the card amounts and
// readCardMoney() deducts earlier refunds.
std::array<Money*, 3> cardPartsOf(CpdocuML& money) {
    return {&money.montotar, &money.montoinstru1, &money.montoinstru2};
}

}  // namespace

SaleKind returnKind(std::uint8_t side, bool ofDeliveryNote) {
    if (side == docSide::supplier) return ofDeliveryNote ? SaleKind::supplierNoteReturned : SaleKind::purchaseReturned;
    return ofDeliveryNote ? SaleKind::noteReturned : SaleKind::returned;
}

std::vector<CpdocuML> sourcesNumbered(SaleKind kind, std::string_view number) {
    const SaleKindTraits& traits = kindOf(kind);
    return documentsNumbered(traits.side, {ofDeliveryNote(traits) ? docKind::deliveryNote : docKind::invoice}, number);
}

// For an invoice line of 10 with 4 returned this is 6. It never falls below zero, and a line
// marked as returned has nothing pending whatever its quantities say.
Number pendingReturn(const DetMovML& sold, const SaleKindTraits& kind) {
    if (sold.devuelta) return 0;
    return std::max(ofDeliveryNote(kind) ? openQuantity(sold) : sold.cantidad - sold.cantidaddev, Number());
}

// If the sale recorded a serial for each piece, each piece that returns needs one. Otherwise no
// more can be asked for than are still out: of 5 pieces sold with 2 serials, both out, a return of
// 3 needs 2. A product sold without serials needs none.
std::size_t ReturnLine::serialsNeeded() const {
    if (quantity <= 0) return 0;
    const auto pieces = static_cast<std::size_t>(quantity.whole());
    const bool namesAll = Number(static_cast<int>(soldSerials.size())) >= sold.cantidad;
    return namesAll ? pieces : std::min(pieces, out.size());
}

bool ReturnLine::lacksSerials() const { return checkSerials(*this).refused(); }

// The source

void GoodsReturn::close() {
    draft_.begin();
    source_.clear();
    lines_.clear();
    creditNotes_.clear();
    refund_ = {};
}

// A refusal by checkMayWrite() leaves a return that was open before as it is. The later refusals
// come after close(), so that one is discarded by then.
qv::Verdict GoodsReturn::open(const CpdocuML& source) {
    if (qv::Verdict verdict = draft_.rules.checkMayWrite(draft_.kind); verdict.refused()) return verdict;
    // close() clears source_, and with it the argument when a caller passes our own source.
    const CpdocuML chosen = source;  // it may be our own
    close();
    draft_.pro.tipreg = chosen.tipreg;
    draft_.pro.codigo = chosen.codigo;
    if (!qv::get(draft_.pro))
        return (kind_.side == docSide::customer ? "El cliente " : "El proveedor ") + chosen.codigo.str() +
               " de este documento ya no existe.";
    source_ = chosen;
    // Must come before readSource(): the rates it puts into draft_.rules.iva are what partsOf()
    // sorts amounts by when deleted goods are worked out.
    takeHeader();
    readSource();
    if (!lines_.empty()) return {};
    close();
    return "El documento " + chosen.numref.str() + " no tiene nada pendiente por devolver.";
}

void GoodsReturn::readSource() {
    std::vector<Line> sold = lineStore::read(source_.control.str());
    // Done with the complete set of sold lines, before those with nothing pending are dropped, so
    // that each line carries its own part of the discount.
    spreadGlobalDiscount(sold, source_);
    lines_.clear();
    for (const Line& line : sold) {
        const Number pending = pendingReturn(line.det, kind_);
        if (!pending) continue;
        lines_.push_back(returnLineOf(line));
        lines_.back().pending = pending;
    }
    findSerialsOut(source_, lines_);
    // Has to precede the next step, which looks for deleted goods only if there are credit notes.
    // Without them lowerToWorth() does not run and deleted_ is not used.
    readCreditNotes();
    deleted_ = creditNotes_.empty() ? AmountParts() : deletedGoods(sold);
}

/** What the customer still has of products that were deleted since. Their lines went too, so the headers tell it. */
AmountParts GoodsReturn::deletedGoods(const std::vector<Line>& sold) const {
    AmountParts goods = missingFrom(source_, sold);
    // If the lines of the source still add up to its header, nothing was deleted and the earlier
    // returns need not be read.
    if (!goods.total()) return goods;
    std::map<std::string, CpdocuML> returns;
    std::map<std::string, std::vector<Line>> lines;
    std::vector<std::string> controls;
    CpdocuML earlier;
    qv::View all(earlier, CpdocuML::keycpd18);
    all.only(earlier.tipreg, source_.tipreg).only(earlier.codigo, source_.codigo.str());
    all.only(earlier.tiptran, std::string(kind_.tiptran)).only(earlier.controldev, source_.control.str());
    while (all.next()) {
        returns[earlier.control.str()] = earlier;
        controls.push_back(earlier.control.str());
    }
    // Reads the lines of the earlier returns together. Component rows are skipped because
    // missingFrom() adds up top lines, as with the source, whose components hang under their kits.
    for (const DetMovML& det : qv::among<DetMovML>(DetMovML::keydet01, controls))
        if (!det.componente) lines[det.control.str()].emplace_back().det = det;
    // A return with no lines left gets an empty list from lines[control], so what its header holds
    // counts as missing.
    for (const auto& [control, back] : returns) {
        // Credit notes had lowered the return: it took goods that were worth more on the invoice.
        const Number atInvoice = back.montobru * source_.montosub / source_.montobru;
        // With an invoice of gross 200 and net 180, a return of gross 50 is worth 45 there. If
        // credit notes had lowered its net to 40, its missing parts are raised by 45/40 before
        // they are taken off.
        goods.takeStored(scaled(missingFrom(back, lines[control]), atInvoice, back.montosub));
    }
    return goods;
}

/** What the header holds beyond its lines. */
AmountParts GoodsReturn::missingFrom(const CpdocuML& header, const std::vector<Line>& lines) const {
    Money ofLines;
    for (const Line& line : lines) ofLines += line.det.total;
    // Nothing is missing when the lines reach the header's subtotal. A header of 100 whose lines
    // come to 80 goes on to the subtraction below.
    if (ofLines >= header.montosub) return {};
    const AmountParts named = partsOf(lines);
    AmountParts missing = AmountParts::of(header);
    for (std::size_t i = 0; i < named.rates.size(); ++i) missing.rates[i].percent = named.rates[i].percent;
    missing.takeStored(named);
    return missing;
}

/** A note on a bill leaves the balance of the invoice as it is, so saving looks for further ones. */
void GoodsReturn::readCreditNotes() {
    // Everything is reset before the early return, so for suppliers and for kinds without figures
    // creditNotes_ stays empty and remaining_ unset. Other methods rely on this: notes in
    // creditNotes_ imply that remaining_ has a value, which lowerToWorth() uses without asking.
    creditNotes_.clear();
    remaining_.reset();
    draft_.sourceLeft.reset();
    if (!kind_.figures || kind_.side != docSide::customer) return;
    remaining_.emplace(std::span(&source_, 1));
    creditNotes_ = remaining_->notesOn(source_);
    if (remaining_->hasBills()) draft_.sourceLeft = remaining_->of(source_);
}

/** The VAT rates are the source's. Only where it names a tax without its rate does the station's rate stand in. */
void GoodsReturn::takeHeader() {
    CpdocuML& cpd = draft_.cpd;
    for (const char* name : {"CODIGO", "NOMBRE", "RIF", "NIT", "DIRECCION", "DIRECCION2", "TELEFCLIEV",
                             "IDTABLAADICIONAL", "CODVEN", "PORDES", "OPERACIONES"})
        cpd.field(name).write(source_.field(name).read());
    copyPatient(source_, cpd);
    cpd.codalent = source_.codalent.empty() ? source_.codalrec : source_.codalent;
    cpd.controldev = source_.control;
    cpd.numrefdev = source_.numref;
    cpd.numpre = source_.numref;
    draft_.nrosne = source_.tiptran.str() + "=" + source_.numref.str();
    const std::pair<Number, Number> charged[] = {
        {source_.porimp, source_.montoimp}, {source_.porimpr, source_.montoimpr}, {source_.porimpl, source_.montoimpl}};
    // A rate of zero without tax is taken over too, and no line can then fall under that rate. A
    // rate of zero beside a tax of 12 is not, and the rate already in the rules stays.
    for (std::size_t i = 0; i < std::size(charged); ++i)
        if (const auto& [rate, tax] = charged[i]; rate || !tax) draft_.rules.iva[i] = rate;
}

// Reads the source again and carries the entries over to the new lines. Returns whether the number
// of lines or a pending quantity differs, so the caller can tell the user. Throws if the source is
// gone.
bool GoodsReturn::refresh() {
    draft_.expectUnsaved();
    const std::vector<ReturnLine> before = lines_;
    readAgain(source_);
    readSource();
    bool changed = before.size() != lines_.size();
    for (ReturnLine& line : lines_) {
        // The stamp fechora identifies a line across the two readings; positions may shift when a
        // line has nothing pending any more.
        const auto same =
            std::ranges::find_if(before, [&](const ReturnLine& old) { return old.sold.fechora == line.sold.fechora; });
        if (same == before.end()) continue;
        changed = changed || same->pending != line.pending;
        line.serials = same->serials;
        for (std::size_t i = 0; i < std::min(line.parts.size(), same->parts.size()); ++i)
            line.parts[i].serials = same->parts[i].serials;
        // Comes after the serials are restored, since it drops those that are no longer out. The
        // quantity is kept even if it is now too high: with 5 entered and 3 pending, fillDraft()
        // omits the line and check() explains why.
        assign(line, same->quantity);
    }
    fillDraft();
    return changed;
}

// What comes back

void GoodsReturn::setQuantity(std::size_t line, const Number& quantity) {
    // Any quantity is accepted here. One that is not allowed stays in lines_ for check() to
    // report, but does not reach the draft.
    draft_.expectUnsaved();
    assign(lines_.at(line), quantity);
    fillDraft();
}

void GoodsReturn::returnEverything() {
    draft_.expectUnsaved();
    for (ReturnLine& line : lines_) assign(line, line.pending);
    fillDraft();
}

// A negative part means the line itself, otherwise it is the index of a component. The serials are
// stored as given; checkSerials() judges them later, and until they fit the line is marked as
// withoutSerials.
void GoodsReturn::setSerials(std::size_t line, int part, std::vector<std::string> serials) {
    draft_.expectUnsaved();
    ReturnLine& whole = lines_.at(line);
    (part < 0 ? whole : whole.parts.at(static_cast<std::size_t>(part))).serials = std::move(serials);
    fillDraft();
}

void GoodsReturn::assign(ReturnLine& line, const Number& quantity) const {
    // Set first, because the shares of the components are computed from it.
    line.quantity = quantity;
    proposeSerials(line);
    for (ReturnLine& part : line.parts) {
        // Three places, and cumulative like the amounts: 1 unit of a component spread over 3 kits
        // comes back as 0.333, 0.334 and 0.333.
        part.quantity = shareOf(line).of(part.sold.cantidad, 3);
        proposeSerials(part);
    }
}

/** When all serials that are out come back, nobody has to choose them. */
void GoodsReturn::proposeSerials(ReturnLine& line) const {
    // The order matters: serials no longer out go first, then the choice is cleared if too many
    // are left, then the automatic proposal applies. If 3 are out and the quantity drops from 3 to
    // 2, the choice is emptied and the user has to pick.
    std::erase_if(line.serials, [&](const std::string& serial) { return !std::ranges::count(line.out, serial); });
    if (line.serials.size() > line.serialsNeeded()) line.serials.clear();
    if (line.out.size() == line.serialsNeeded()) line.serials = line.out;
}

/** `whole` is the line itself, or the kit of a component. */
Line GoodsReturn::comingBack(const ReturnLine& line, const ReturnLine& whole) const {
    Line back;
    DetMovML& det = back.det;
    qv::copyFields(line.sold, det);
    qv::copyFields(line.amp, back.amp);
    // A component takes its amounts by the kit's share, not by its own quantity, which was rounded
    // to three places.
    takeShares(det, shareOf(whole));
    det.cantidad = line.quantity;
    // These counters were copied from the sold line, where they tell what has happened to it. The
    // new line starts without returns of its own.
    det.cantidaddev = det.cantidadfac = 0;
    det.devuelta = false;
    // Ties the new line to the sold one by its stamp, the same that refresh() matches by.
    det.fhimportar = line.sold.fechora;
    det.origen = static_cast<std::uint8_t>(ofDeliveryNote(kind_) ? Source::deliveryNote : Source::invoice);
    det.nrosnedet = draft_.nrosne;
    det.tipodet = line.parts.empty() ? plain : kit;
    // Overrides kit as well, since a kit lacks serials as soon as one of its components does.
    if (line.lacksSerials()) det.tipodet = withoutSerials;
    det.factorcambio = draft_.rules.exchange;
    det.signomoneda = draft_.rules.currency;
    back.serials = line.serials;
    back.pendingInSource = line.pending;
    for (const ReturnLine& part : line.parts) back.parts.push_back(comingBack(part, whole));
    return back;
}

/** The place of the line's VAT rate among those of the source; 3 = it is exempt, or its tax was never charged. */
std::size_t GoodsReturn::rateOf(const DetMovML& det) const {
    const auto& rates = draft_.rules.iva;
    // The test for a rate other than zero keeps exempt lines out of a slot whose rate is zero,
    // which takeHeader() can produce.
    const auto isIts = [&](const SaleRules::Rate& rate) { return det.imppor && det.imppor == rate; };
    return static_cast<std::size_t>(std::ranges::find_if(rates, isIts) - std::begin(rates));
}

/** What goods amount to at the prices of the source. */
AmountParts GoodsReturn::partsOf(const std::vector<Line>& lines) const {
    AmountParts parts;
    for (std::size_t i = 0; i < parts.rates.size(); ++i) parts.rates[i].percent = draft_.rules.iva[i];
    for (const Line& line : lines) {
        // An exempt line adds its total to exempt, and its montoimp is not counted. The other two
        // taxes are summed whatever the VAT rate.
        const std::size_t rate = rateOf(line.det);
        (rate < parts.rates.size() ? parts.rates[rate].base : parts.exempt) += line.det.total;
        if (rate < parts.rates.size()) parts.rates[rate].tax += line.det.montoimp;
        parts.tax2 += line.det.montoimp2;
        parts.tax3 += line.det.montoimp3;
    }
    return parts;
}

/** Spreads what the goods are still worth over their lines, each rate by itself. */
void GoodsReturn::lowerToWorth(std::vector<Line>& lines) const {
    std::vector<Line> out;
    // Works on a copy of each line, so the quantities entered by the user survive while the draft
    // lines for the whole pending quantity are built.
    for (ReturnLine line : lines_) {
        line.quantity = line.pending;
        out.push_back(comingBack(line, line));
    }
    AmountParts withCustomer = partsOf(out);
    withCustomer += deleted_;
    // back is what returns now and withCustomer what is still out, both at the source's prices.
    // takeGoods() works on a copy of the remaining parts, so remaining_ can be asked again later.
    const AmountParts back = partsOf(lines), worth = AmountParts(remaining_->of(source_)).takeGoods(back, withCustomer);
    AmountParts passed, given;
    // Running shares again, so the lines add up to the worth. Goods of 30 and 70 now worth 90
    // become 90 * 30 / 100 = 27 and 90 * 100 / 100 - 27 = 63. The old amount must be added to
    // before ahead of being overwritten.
    const auto lower = [](Money& amount, const Money& all, const Money& worthOfAll, Money& before, Money& spread) {
        before += amount;
        amount = Money(worthOfAll * before / all) - spread;
        spread += amount;
    };
    for (Line& line : lines) {
        DetMovML& det = line.det;
        const Number full = det.total;
        if (const std::size_t rate = rateOf(det); rate < back.rates.size()) {
            const AmountParts::Rate &all = back.rates[rate], &left = worth.rates[rate];
            lower(det.total, all.base, left.base, passed.rates[rate].base, given.rates[rate].base);
            lower(det.montoimp, all.tax, left.tax, passed.rates[rate].tax, given.rates[rate].tax);
        } else {
            lower(det.total, back.exempt, worth.exempt, passed.exempt, given.exempt);
        }
        lower(det.montoimp2, back.tax2, worth.tax2, passed.tax2, given.tax2);
        lower(det.montoimp3, back.tax3, worth.tax3, passed.tax3, given.tax3);
        // The reduction is booked as global discount: a line lowered from 30 to 27 adds 3 to it.
        det.montodescuentoglo += full - det.total;
    }
}

void GoodsReturn::fillDraft() {
    std::vector<Line>& lines = draft_.lines_;
    // Runs parallel to lines, entry by entry, so the final amounts can be written back to the
    // lines they came from. Lines left out of the draft keep an amount of zero.
    std::vector<ReturnLine*> returned;
    lines.clear();
    for (std::size_t i = 0; i < lines_.size(); ++i) {
        ReturnLine& line = lines_[i];
        line.amount = 0;
        if (!line.quantity || checkQuantity(i).refused()) continue;
        lines.push_back(comingBack(line, line));
        returned.push_back(&line);
    }
    if (!creditNotes_.empty()) lowerToWorth(lines);
    for (std::size_t i = 0; i < lines.size(); ++i) returned[i]->amount = lines[i].det.total;
    // Comes after the lines have their final amounts and before the totals are read for the
    // discount percentage.
    draft_.linesChanged();
    CpdocuML& cpd = draft_.cpd;
    if (!creditNotes_.empty()) {
        // The percentage follows from the amounts here, not the other way round: a global discount
        // of 3 on a gross of 100 gives 3. It replaces the one copied from the source.
        cpd.pordes = draft_.totals().global * 100 / draft_.totals().gross;
        for (Line& line : lines) line.det.pordesglo = cpd.pordes;
    }
    // Starts from zero because this method runs after each change, and the sums would otherwise
    // pile up.
    cpd.comisven = cpd.comiscob = 0;
    for (const Line* line : lineStore::all(draft_.lines_)) {
        if (source_.comisven) cpd.comisven += line->det.comisven;  // a header without them leaves them to its lines
        if (source_.comiscob) cpd.comiscob += line->det.comiscob;
    }
}

// Also used by fillDraft() to decide which lines enter the draft, so a rule added here affects
// both.
qv::Verdict GoodsReturn::checkQuantity(std::size_t index) const {
    const ReturnLine& line = lines_.at(index);
    const std::string product = line.sold.codpro.str();
    if (line.quantity < 0) return "La cantidad a devolver del producto " + product + " no puede ser negativa.";
    if (line.quantity > line.pending)
        return "Del producto " + product + " solo se puede devolver hasta " + line.pending.plain() + ".";
    // Kits and products with serials go back in whole units, unless the entire rest does: of 2.5
    // pending, 2.5, 2 and 1 are allowed and 1.5 is not.
    const bool inPieces = !line.parts.empty() || !line.soldSerials.empty();
    if (inPieces && line.quantity != line.pending && line.quantity != line.quantity.truncated(0))
        return "El producto " + product + " solo se devuelve en unidades enteras.";
    return {};
}

qv::Verdict GoodsReturn::check() const {
    if (!isOpen()) return "No ha indicado el documento que se devuelve.";
    // Goes through lines_ and not the draft, which lacks the lines with a wrong quantity. Being
    // first, it names the product instead of saying that no quantity was given.
    for (std::size_t i = 0; i < lines_.size(); ++i) {
        if (qv::Verdict verdict = checkQuantity(i); verdict.refused()) return verdict;
        if (qv::Verdict verdict = checkSerials(lines_[i]); verdict.refused()) return verdict;
    }
    const CpdocuML& cpd = draft_.cpd;
    if (draft_.lines().empty()) return "No ha indicado ninguna cantidad a devolver.";
    if (cpd.coddev.empty()) return "No ha indicado el tipo de devolución.";
    if (cpd.codalent.empty()) return "No ha indicado el almacén.";
    if (cpd.fecemis < source_.fecemis)
        return "La fecha de la devolución no puede ser anterior a la del documento, " +
               qv::show(source_.fecemis, "d06") + ".";
    return checkWarehouse(cpd.codalent.str());
}

// The money

void GoodsReturn::proposeRefund() {
    refund_ = {};
    refund_.total = draft_.totals().total();
    if (!kind_.figures) return;  // a delivery note was never charged
    const Money balance = source_.montosal;
    readAgain(source_);
    // The draft's amounts rest on the credit notes read earlier, so notes, lines and total are
    // renewed before anything is divided.
    if (source_.montosal != balance) {  // perhaps by a credit note
        readCreditNotes();
        fillDraft();
        refund_.total = draft_.totals().total();
    }
    draft_.sourceBalance = source_.montosal;
    // Must precede the division, since what was withheld never reached us as money and is not to
    // be paid out.
    undoWithheldTaxes();
    const Number inMoney = refund_.total - refund_.withheld;
    // First the return pays off what the source still owes. With a total of 100, 10 withheld, a
    // balance of 30 and bills of 20, 90 is left to divide: 30 lowers the balance, and of the other
    // 60 the bills hold back 20, so 40 is payable.
    refund_.lowered = std::min(std::max<Number>(source_.montosal, 0), inMoney);
    const Number rest = inMoney - refund_.lowered;
    if (rest && kind_.paid == SaleKindTraits::net) {
        refund_.billsOwed = owedByBills(source_);
        refund_.payable = std::max<Number>(rest - refund_.billsOwed, 0);
    }
    // Comes between the two because it needs payable, and payOut() needs the card amounts it
    // leaves.
    readCardMoney();
    payOut(refund_.payable);
}

void GoodsReturn::undoWithheldTaxes() {
    if (!remaining_) return;  // only customers withhold, on sales
    const WithheldTaxes withheld = remaining_->withheldOn(source_, partsOf(draft_.lines()));
    draft_.cpd.montoretimp = withheld.vat;
    draft_.cpd.montoret = withheld.incomeTax;
    refund_.withheld = withheld.sum();
    if (refund_.withheld) draft_.sourceLeft = remaining_->of(source_);  // its shares depend on what has come back
}

/** What the source took by card, less what earlier returns have given back so. */
void GoodsReturn::readCardMoney() {
    cardMoney_ = cardMoneyOf(source_);
    // Points into the member cardMoney_, so the deductions below remain there for each later
    // payOut().
    const auto parts = cardPartsOf(cardMoney_);
    if (!refund_.payable || std::ranges::all_of(parts, [](const Money* part) { return !*part; })) return;
    Money givenBack;
    CpdocuML earlier;
    qv::View returns(earlier, CpdocuML::keycpd18);
    returns.only(earlier.tipreg, source_.tipreg).only(earlier.codigo, source_.codigo.str());
    returns.only(earlier.tiptran, std::string(kind_.tiptran)).only(earlier.controldev, source_.control.str());
    while (returns.next()) {
        CpdocuML money = cardMoneyOf(earlier);
        for (const Money* part : cardPartsOf(money)) givenBack += *part;
    }
    // Earlier refunds are taken off the parts in order. Card amounts of 50, 30 and 0 with 60
    // already given back leave 0, 20 and 0.
    for (Money* part : parts) {
        const Number before = std::min<Number>(givenBack, *part);
        *part -= before;
        givenBack -= before;
    }
}

// Card money is used first and the remainder is cash: 70 against card amounts of 50, 10 and 0
// gives 50, 10, 0 and 10 in cash. It works on a copy of cardMoney_, so it can be called again with
// another amount. What is not paid out becomes the advance, which the draft carries as its
// balance.
void GoodsReturn::payOut(const Number& amount) {
    refund_.paidOut = amount;
    refund_.advance = refund_.total - refund_.withheld - refund_.lowered - amount;
    CpdocuML money = cardMoney_;
    Number rest = amount;
    for (Money* part : cardPartsOf(money)) {
        *part = std::clamp<Number>(rest, 0, *part);
        rest = rest - *part;
    }
    money.montoefe = rest;
    payOutAs(money);
    draft_.cpd.montopag = amount + draft_.cpd.montoret;  // as on a sale
    draft_.cpd.montosal = refund_.advance;
}

void GoodsReturn::payOutAs(const CpdocuML& parts) { copyMoney(parts, draft_.cpd); }

qv::Verdict GoodsReturn::checkRefund() const {
    if (refund_.paidOut < 0) return "El monto a reembolsar no puede ser negativo.";
    if (refund_.paidOut > refund_.payable) {
        const std::string bills = "|Los giros de esta factura aún deben " + shown(refund_.billsOwed) + ".";
        return "Solo se puede reembolsar hasta " + shown(refund_.payable) + "." + (refund_.billsOwed ? bills : "");
    }
    // Paying out less than is payable turns the difference into an advance, so checkNoAdvance()
    // has its say. The full amount needs no such question.
    return refund_.paidOut < refund_.payable ? checkNoAdvance(draft_.pro, refund_.payable) : qv::Verdict();
}

// Rehearses a complete return on a draft of its own and compares the payout with what the pending
// goods cost at the sale. Returns the payout if the two differ by more than the rounding, or if
// part of the return would lower the invoice's balance. Returns nothing if they agree or the
// invoice cannot be returned.
std::optional<Money> refundUnlikeCopy(const CpdocuML& invoice, const SaleRules& rules) {
    constexpr Number rounding(5, 2);
    Draft draft(SaleKind::returned, rules);  // it is never saved
    GoodsReturn back(draft);
    if (back.open(invoice).refused()) return std::nullopt;
    // Needed before the refund, whose total comes from the lines that this puts into the draft.
    back.returnEverything();
    back.proposeRefund();
    const GoodsReturn::Refund refund = back.refund();
    Money copied, vat;  // as the goods were sold
    for (const ReturnLine& line : back.lines()) {
        DetMovML det = line.sold;
        // Scales the line to what is pending, 120 for 12 pieces with 9 pending being 90, before
        // taxLine() is applied to it. line.sold holds the amounts before credit notes lower them,
        // so their effect shows up in the comparison.
        det.total = det.total * line.pending / det.cantidad;
        taxLine(det);
        copied += det.total + det.montoimp + det.montoimp2 + det.montoimp3;
        vat += det.montoimp;
    }
    // With VAT of 16 and a rate of 75, 12 is taken off.
    copied -= vat * Payment(draft).vatWithheld.rate / 100;  // the totals propose that he withholds it
    if (refund.lowered <= rounding && qv::abs(refund.payable - copied) <= rounding) return std::nullopt;
    return refund.payable;
}

}  // namespace shop::sales
