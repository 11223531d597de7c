/*
 * Saves a draft as a document, together with what follows from it: lines, stock, serials, account,
 * statistics, settlements and register movements. Saving is made for one attempt. It checks the
 * draft, works out amounts and header on its own copies, draws keys, and then writes everything in
 * one transaction, with the document number drawn late. step_ is moved along with the work, so
 * that an error names the place it came from. If the answer of the database is lost, the draft
 * remembers it, and the next attempt looks for the document by its control before writing again.
 */
#include "sales/core/saving.h"

#include <algorithm>
#include <optional>
#include <set>

#include "data/company/numbers.h"
#include "data/documents/header.h"
#include "data/documents/kinds.h"
#include "data/documents/last_document.h"
#include "data/documents/line_store.h"
#include "data/documents/observations.h"
#include "data/money.h"
#include "data/products/statistics.h"
#include "data/tables/cajah.h"
#include "data/tables/clientesampliada.h"
#include "data/tables/cpdocuaux.h"
#include "data/tables/tipostar.h"
#include "data/tables/vendedores.h"
#include "runtime/store/counters.h"
#include "runtime/store/records.h"
#include "runtime/store/view.h"
#include "sales/core/account.h"
#include "sales/core/customer.h"
#include "sales/core/line_checks.h"
#include "sales/core/line_effects.h"
#include "sales/core/payment_split.h"
#include "sales/core/return_effects.h"
#include "sales/core/save_errors.h"
#include "sales/core/settlements.h"
#include "sales/core/sources.h"
#include "sales/core/tax_entry.h"
#include "sales/core/vat.h"

using qv::Number;

namespace shop::sales {

using Consume = SaleAnswers::Consume;

namespace {

/** Finds a serial that the document has twice for one product. */
std::string repeatedSerial(const std::vector<Line>& lines) {
    // The pair is the key: serial 123 under products A and B is accepted, twice under A it is
    // returned.
    std::set<std::pair<std::string, std::string>> seen;
    for (const Line* line : lineStore::all(lines))
        for (const std::string& serial : line->serials)
            if (!seen.emplace(line->det.codpro.str(), serial).second) return serial;
    return {};
}

/** A row of CPDOCUML that a save adds, and the step that a failure names. */
struct NewHeader {
    CpdocuML cpd;
    // Not owned; the text has to outlive the list until insertTogether has copied it into step_.
    const char* failure;
};

// Reads into a record of its own, so the header that is about to be inserted stays as it is.
bool isStored(const CpdocuML& header) {
    CpdocuML cpd;
    cpd.control = header.control;
    return qv::get(cpd);
}

SavedSale refusal(std::string why) {
    SavedSale sale;
    sale.refused = std::move(why);
    return sale;
}

// Ends the attempt without an error. The caller asks, and saves again with the reply in
// SaleAnswers.
SavedSale question(SavedSale::Ask about, std::string text) {
    SavedSale sale;
    sale.ask = about;
    sale.question = std::move(text);
    return sale;
}

/** What the cashier has to decide about the documents that lines were copied from. */
std::optional<SavedSale> openQuestion(const Sources& sources) {
    // One question at a time: where both are open, orders come first, and quotes are asked about
    // in a later attempt.
    if (sources.orders() == Consume::ask)
        return question(
            SavedSale::aboutOrders,
            "¿Desea Ud. eliminar (Consumir) el(los) pedido(s) origen?|De no hacerlo deberá ajustar "
            "posteriormente la cantidad comprometida|de cada uno de los productos presentes en el pedido de "
            "origen.");
    if (sources.quotes() == Consume::ask)
        return question(SavedSale::aboutQuotes, "¿Desea Ud. Eliminar (Consumir) la (las) cotización(es) de origen?");
    return std::nullopt;
}

// Tells how many keys a set of amounts needs: 100, 0 and 16 give 2.
std::size_t notZero(std::initializer_list<Money> amounts) {
    return static_cast<std::size_t>(std::ranges::count_if(amounts, [](const Money& amount) { return amount != 0; }));
}

}  // namespace

/** One attempt to save a document. */
class Saving {
  public:
    // The kind is a parameter of its own because holdSale saves a draft as held whatever
    // draft.kind says.
    Saving(Draft& draft, SaleKind kind, const SaleAnswers& answers)
        : draft_(draft), kind_(kindOf(kind)), answers_(answers), cpd_(draft.cpd) {}

    SavedSale run();

  private:
    qv::Verdict checkComplete() const;
    qv::Verdict checkReturn() const;
    void readParties();
    std::vector<std::string> freshKeys(std::size_t count);
    void drawKeys();
    void stampLines();
    void addUp();
    void fillHeader();
    void fillInvoice();
    void fillPayment();
    void completeLines(LineEffects& effects);
    SavedSale store(const LineEffects& effects, const Sources& sources);
    void addToAccount(const CpdocuML& cpd);
    void drawNumber(CpdocuML& cpd);
    void storeHeaders(const CpdocuML& cpd);
    void addSettlements(const CpdocuML& cpd, std::vector<NewHeader>& headers);
    void insertTogether(const std::vector<NewHeader>& headers);
    SavedSale succeeded(SavedSale sale);
    void addReferences(const CpdocuML& cpd) const;
    SavedSale answer(const CpdocuML& cpd) const;
    std::optional<SavedSale> storedAlready();
    SavedSale failed(const qv::DbError& error);

    // True for the kinds that go to the customer's account; settlements, bills and the balance
    // depend on it.
    bool invoice() const { return kind_.account; }
    /** Goods came back without their invoice, and not all of their worth was paid out. */
    bool leavesAdvance() const { return kind_.kind == SaleKind::returned && !draft_.returnsSource() && cpd_.montosal; }

    // Must outlive the attempt. It supplies control and stamps, and is told when the document has
    // ended or an answer was lost.
    Draft& draft_;
    const SaleKindTraits& kind_;
    SaleAnswers answers_;
    // A working copy: after a failure the draft still has the amounts and the payment as they were
    // typed.
    CpdocuML cpd_;
    ProCliML pro_;
    Vendedores ven_;
    CajaH register_;                             // the user's; empty before his first collection
    TiposTar card_, instrument1_, instrument2_;  // that the document is paid with
    // What is really stored; it can differ from the draft's lines by the spread discount or the
    // VAT rate.
    std::vector<Line> lines_;
    Money total_, paid_, withheld_;  // the document's, less change, of VAT
    // Drawn before the transaction and used up inside it, one for each row.
    std::vector<std::string> documentKeys_, registerKeys_;
    std::optional<ReturnEffects> return_;  // of goods that come back on a stored document
    // Has to be set before the work it describes, because failed reads it after the exception.
    Step step_ = Step::document(kind_.failure);
};

// The order matters: addUp tests the balance against the customer that readParties loads,
// fillHeader needs the sums of addUp, and the effects need the finished header. Refusals and
// questions return before store, so none of the document's rows are written by then.
SavedSale Saving::run() {
    if (qv::Verdict verdict = checkComplete(); verdict.refused()) return refusal(verdict.why());
    try {
        // Without a lost answer nothing is looked up: a key that is stored all the same is refused as a duplicate.
        if (const auto earlier = draft_.perhapsSaved_ ? storedAlready() : std::nullopt) return *earlier;
        // Comes after the look for an earlier save, so a sale that did arrive is reported even if
        // the register has been closed since.
        if (qv::Verdict verdict = checkRegisterOpen(draft_.rules); verdict.refused()) return refusal(verdict.why());
        readParties();
        addUp();
        fillHeader();
        // The header is complete here, which ReturnEffects is given. The new stamps must be on the
        // lines before the effects are built from them.
        if (draft_.returnsSource()) {
            return_.emplace(draft_, cpd_);
            stampLines();
        }
        // lineStore::all gives pointers into lines_, so from here on lines may be changed in place
        // but not added or removed.
        const Sources sources(lineStore::all(lines_), kind_, draft_.rules, answers_);
        if (const std::optional<SavedSale> open = openQuestion(sources)) return *open;
        LineEffects effects(lines_, kind_, draft_.rules);
        completeLines(effects);
        drawKeys();
        return succeeded(store(effects, sources));
    } catch (const TakenMeanwhile& taken) {
        // Not a failure but a choice. The reply reaches moveSerials as usedUp when the sale is
        // saved again.
        return question(SavedSale::aboutUsedUp, taken.what() + std::string("|¿Desea guardar éste de todas formas?"));
    } catch (const SourceChanged& changed) {
        SavedSale sale = refusal(changed.what());
        // Lets the caller tell this refusal from the others, as the draft no longer agrees with
        // its source.
        sale.outdated = true;
        return sale;
    } catch (const qv::DbError& error) { return failed(error); }
}

/** The rows are the document's now; the draft is free for the next one. */
SavedSale Saving::succeeded(SavedSale sale) {
    // Passes false for a held sale and true for any other. A sale found by storedAlready ends the
    // draft here as well.
    draft_.ended(!sale.held);
    return sale;
}

// Looks at the draft and its rules alone, before anything is read. The first objection wins, and
// the early returns matter: a held document leaves before its payment is compared, and a return on
// a stored document has its own test.
qv::Verdict Saving::checkComplete() const {
    if (qv::Verdict verdict = draft_.rules.checkMayWrite(kind_.kind); verdict.refused()) return verdict;
    const Totals& totals = draft_.totals();
    if (!totals.lines) return "El documento no tiene renglones.";
    // A code of nothing but blanks counts as none.
    if (qv::clip(cpd_.codigo.str()).empty()) return "No ha indicado el código del cliente.";
    if (kind_.kind == SaleKind::held) return checkHolding(draft_);
    if (kind_.needsSerials() && totals.missingSerials) return serialsMissing;
    if (const std::string serial = repeatedSerial(draft_.lines()); !serial.empty())
        return "El serial " + serial + " está más de una vez en el documento.";
    if (kind_.complete && totals.missingPrices) return "Existen productos a los cuales no se les ha asignado precio.";
    if (draft_.returnsSource()) return checkReturn();
    if (!draft_.rules.kits && std::ranges::any_of(draft_.lines(), [](const Line& l) { return !l.parts.empty(); }))
        return "Aquí no se admiten productos compuestos.";
    if (!invoice()) return {};
    // The means must add up to montopag exactly, before change is taken off. For a bill of 95 paid
    // with a note of 100, montoefe and montopag are both 100 and cambio is 5.
    const Number parts = cpd_.montopa + cpd_.montoret + cpd_.montoefe + cpd_.montoche + cpd_.montotar +
                         cpd_.montoinstru1 + cpd_.montoinstru2 + cpd_.montogiros;
    if (parts != cpd_.montopag) return "Diferencia en la distribución del pago. Verifique.";
    return checkChange(cpd_);
}

qv::Verdict Saving::checkReturn() const {
    // fhimportar ties a line to the one it was copied from; a line without it cannot be taken back
    // from the source.
    for (const Line& line : draft_.lines())
        if (line.det.fhimportar.empty())
            return "El producto " + line.det.codpro.str() + " no proviene del documento que se devuelve.";
    // Advances and bills are no means of paying out a return, so montopa and montogiros are
    // missing from this sum.
    const Number parts =
        cpd_.montoret + cpd_.montoefe + cpd_.montoche + cpd_.montotar + cpd_.montoinstru1 + cpd_.montoinstru2;
    if (parts != cpd_.montopag) return "Diferencia en la distribución del pago. Verifique.";
    // An empty text is a verdict that refuses nothing.
    return cpd_.coddev.empty() ? "No ha indicado el tipo de devolución." : "";
}

/** Customer, seller, cash register and payment instruments come in one round trip. */
void Saving::readParties() {
    qv::Text<10> user = draft_.rules.user;
    qv::View parties(pro_);
    // The customer is the row that the others are joined to. A seller, register or card that is
    // not found leaves its record empty and does not lose the customer.
    parties.only(pro_.tipreg, qv::Value(kind_.side)).only(pro_.codigo, cpd_.codigo);
    parties.join(ven_, {{ven_.codven, cpd_.codven}}).join(register_, {{register_.codcaja, user}});
    parties.join(card_, {{card_.codtar, cpd_.codtar}});
    parties.join(instrument1_, {{instrument1_.codtar, cpd_.codtarinstru1}});
    parties.join(instrument2_, {{instrument2_.codtar, cpd_.codtarinstru2}});
    ClientesAmpliada additional;
    if (!cpd_.idtablaadicional.empty())
        parties.join(additional,
                     {{additional.idtablaadicional, cpd_.idtablaadicional}, {additional.codigo, cpd_.codigo}});
    const qv::View::Page found = parties.page({}, qv::View::after, 1);
    // So an empty page means that the customer himself is gone.
    if (found.empty())
        throw qv::DbError(qv::Fail::refused, std::string(kind_.failure) + ". Error: El cliente " + cpd_.codigo.str() +
                                                 " ya no existe.|Créelo de nuevo o elija otro, y totalice otra vez.");
    parties.load(found, 0);
    cpd_.idtablaadicional = additional.idtablaadicional;  // none of whoever was the customer before
    cpd_.tipocli = pro_.tipocli;
    cpd_.tipopro = pro_.tipopro;
    if (isOccasional(pro_)) return;  // his data were typed
    // Takes the identity from the stored customer, in place of what the draft copied when he was
    // chosen.
    copyIdentity(pro_, cpd_);
}

/** The stored amounts are those of the stored lines, whatever a window showed. */
void Saving::addUp() {
    // A global discount is shared out over the lines before they are summed. The lines of a return
    // on its source must not be discounted a second time.
    const bool spreadsDiscount = cpd_.montodes && !draft_.returnsSource();  // returned lines bring their share
    lines_ = spreadsDiscount ? discounted(draft_.lines(), cpd_.pordes, cpd_.montodes) : draft_.lines();
    // A held sale is not paid yet, so a reduced rate for its payment is undone in the copy.
    if (kind_.kind == SaleKind::held) lines_ = ReducedVat::atFullRate(draft_, std::move(lines_));
    const Totals totals = totalsOf(lines_, draft_.rules);
    totals.into(cpd_);
    total_ = totals.total();
    withheld_ = cpd_.montoretimp;
    // Taken now, because fillPayment sets montopag to 0. With 100 handed over and 5 of change this
    // is 95.
    paid_ = cpd_.montopag - cpd_.cambio;
    if (!invoice() && !leavesAdvance()) return;
    // A total of 116 with 12 withheld and 54 paid leaves 50; with 104 paid it leaves 0.
    cpd_.montosal = total_ - withheld_ - paid_;
    // A negative balance means that the payment was typed for a larger total than the lines give
    // now.
    if (cpd_.montosal < 0)
        throw qv::DbError(qv::Fail::refused, "El total del documento cambió. Totalice de nuevo la operación.");
    // Asked again with the new balance: a return that was paid out in full leaves no advance and
    // skips this test.
    if (leavesAdvance())
        if (const qv::Verdict advance = checkNoAdvance(pro_, total_ - withheld_); advance.refused())
            throw qv::DbError(qv::Fail::refused, advance.why());
    // Applies to an invoice with tax withheld in montoret, where the rules admit no other kind of
    // withholding.
    if (!invoice() || !draft_.rules.onlyTaxWithheld || !cpd_.montoret) return;
    if (const qv::Verdict tax = checkOnlyIncomeTax(cpd_.montoret, total_ - withheld_, pro_); tax.refused())
        throw qv::DbError(qv::Fail::refused, tax.why());
}

void Saving::fillHeader() {
    const SaleRules& rules = draft_.rules;
    // The control belongs to the draft, not to the attempt; storedAlready can find an earlier save
    // by it. In the main row controldoc names the row itself.
    cpd_.control = cpd_.controldoc = draft_.control();
    cpd_.tipreg = kind_.side;
    cpd_.tiptran = kind_.tiptran;
    cpd_.contador = 1;
    cpd_.numdoc.clear();
    setIssueDate(cpd_, cpd_.fecemis);
    setDueDate(cpd_, cpd_.fecvenc);
    cpd_.tipodoc = 0;
    cpd_.hora = qv::Time::now();
    cpd_.factorcambio = rules.exchange;
    cpd_.signomoneda = rules.currency;
    cpd_.nroautoriza = rules.authorisation;
    cpd_.fechaautoriza = rules.authorised;
    cpd_.nroptoemision = rules.issuePoint;
    cpd_.coduser = rules.user;
    if (!rules.regimes) cpd_.tiporegimen = 0;
    if (rules.usesRegister && kind_.figures && kind_.side == docSide::customer) cpd_.idcajero = rules.user;
    // Goods come in, so the warehouse moves from codalent to codalrec.
    if (kind_.stock == SaleKindTraits::more) {
        cpd_.codalrec = cpd_.codalent;
        cpd_.codalent.clear();
        if (!rules.sourceInvoice) cpd_.coddev = "SINFACTURA";
    }
    // Kinds with figures get their cost later, from completeLines; a held document keeps the one
    // it has.
    if (!kind_.figures && kind_.kind != SaleKind::held) cpd_.montocos = 0;
    cpd_.totcontador = kind_.kind == SaleKind::deliveryNote || kind_.kind == SaleKind::held;
    if (kind_.figures) cpd_.desdemodulo = "Ventas";
    // Needs paid_ and the typed montopag, so it runs after addUp. fillInvoice comes last because
    // it replaces the totcontador set above.
    fillPayment();
    if (invoice()) fillInvoice();
}

// Moves the payment from montopag to montopagf. With 100 typed and 5 of change, a net kind stores
// 95 and a typed kind 100; other kinds store 0. montopag must be read before it is cleared.
void Saving::fillPayment() {
    cpd_.montopagf = 0;
    if (kind_.paid == SaleKindTraits::net) cpd_.montopagf = paid_;
    if (kind_.paid == SaleKindTraits::typed) cpd_.montopagf = cpd_.montopag;
    cpd_.montopag = 0;
    cpd_.funciontar = card_.funcion;
    cpd_.funcion1 = cpd_.funcioninstru1 = instrument1_.funcion;
    cpd_.funcion2 = cpd_.funcioninstru2 = instrument2_.funcion;
}

void Saving::fillInvoice() {
    // 1 when nothing is paid, 3 when an advance is part of the payment, otherwise 2.
    cpd_.totcontador = !paid_ ? 1 : cpd_.montopa ? 3 : 2;
    // Any balance left makes it a credit sale, even after a part payment.
    cpd_.tipofactura = cpd_.montosal ? "CREDITO" : "CONTADO";
    if (paid_ || !cpd_.montosal) cpd_.fecultimopago = cpd_.fecemis;
    cpd_.comisv = true;
    cpd_.basepararet_islr = cpd_.baseimponible + cpd_.baseimponibler + cpd_.baseimponiblel;
}

/** Completes the lines, and gives the header their cost and their commissions. */
void Saving::completeLines(LineEffects& effects) {
    // A null seller stands for a document without one, or whose seller was not found.
    const Vendedores* const seller = ven_.codven.empty() ? nullptr : &ven_;
    effects.complete(cpd_, seller);
    if (!kind_.figures) return;
    cpd_.montocos = effects.cost();
    // The header gets commissions of its own unless they are kept per line or the document takes
    // back a stored one.
    if (seller && !draft_.rules.sellerPerLine && !return_) effects.addCommissions(cpd_, *seller);
}

// Reserves the whole number of stamps at once, then hands them out one by one.
std::vector<std::string> Saving::freshKeys(std::size_t count) {
    std::vector<std::string> keys(count);
    draft_.drawStamps(static_cast<int>(count));
    for (std::string& key : keys) key = draft_.stamp();
    return keys;
}

/** The lines of a return have no rows yet, and so no stamps. */
void Saving::stampLines() {
    // Counts kit parts as well as lines; the loop below takes exactly one stamp for each of them.
    const std::vector<std::string> stamps = freshKeys(lineStore::all(lines_).size());
    auto next = stamps.begin();
    // fechora is set before whole.fechora is read. For a line, det and whole are the same record,
    // so it ends up naming itself; a part names the line of its kit, which therefore has to be
    // stamped first.
    const auto stamp = [&](DetMovML& det, const DetMovML& whole) {
        det.control = cpd_.control;
        det.fechora = *next++;
        det.fhprodbase = whole.fechora;
    };
    for (Line& line : lines_) {
        stamp(line.det, line.det);
        for (Line& part : line.parts) stamp(part.det, line.det);
    }
}

/**
 * Draws the keys of payments, bills and register movements first. Inside the transaction they would lock the company
 * row early.
 */
void Saving::drawKeys() {
    if (return_) documentKeys_ = freshKeys(return_->rowCount());
    if (leavesAdvance()) documentKeys_ = freshKeys(1);
    // This is an upper limit: a payment made entirely of bills gets no payment row and leaves a
    // key over. An invoice with 100 paid, 3 of it in montoret, and 16 of VAT withheld draws 3
    // keys.
    if (invoice())
        documentKeys_ = freshKeys(notZero({paid_, cpd_.montopa, cpd_.montoret, cpd_.montogiros, withheld_}) +
                                  draft_.financing.bills.size());
    // One movement for each means that was used. Cash counts less change, so 100 with 5 of change
    // is one movement, and cash that equals the change is none.
    if (kind_.figures && draft_.rules.usesRegister)
        registerKeys_ = freshKeys(
            notZero({cpd_.montoefe - cpd_.cambio, cpd_.montoche, cpd_.montotar, cpd_.montoinstru1, cpd_.montoinstru2}));
}

/**
 * The order keeps tills from blocking each other: its own lines, for which nobody waits; then goods, parties, the month,
 * and last the number that they all need.
 */
SavedSale Saving::store(const LineEffects& effects, const Sources& sources) {
    CpdocuML cpd;
    std::vector<std::string> notes;
    qv::inTransaction([&] {
        // The number and the title go into this copy. cpd_ stays without them, so running the body
        // again would start from the same header.
        cpd = cpd_;
        step_ = Step::lines(kind_.kind);
        // The lines of a return are new rows with the stamps just given; other lines go through
        // the draft, which knows their stamps.
        if (return_)
            lineStore::add(lineStore::all(lines_));
        else
            draft_.storeLines(lineStore::all(lines_));
        step_ = Step::stock(kind_.kind);
        effects.moveStock();
        if (kind_.figures) effects.addFigures(cpd);
        step_ = Step::lines(kind_.kind);
        sources.consume();
        if (return_) return_->takeBack(pro_);
        notes = effects.moveSerials(answers_.usedUp);
        // The account step sets step_ itself, and so does the number, so an error in either is
        // reported under its own name.
        qv::writeAndDraw(*qv::stores().business, [&] { addToAccount(cpd); }, [&] { drawNumber(cpd); });
        // Must follow the number: the header and its settlements copy numref and the title from
        // cpd.
        storeHeaders(cpd);
        // The last argument tells whether the user's register row was found or he collects for the
        // first time.
        if (!registerKeys_.empty()) collect(cpd, registerKeys_, register_.rid != 0);
        if (kind_.kind != SaleKind::order && kind_.kind != SaleKind::quote) effects.storeSerials(cpd);
        if (invoice()) effects.noteLastSales(cpd);
        addReferences(cpd);
    });
    // Built from the local header, since cpd_ never receives the number.
    SavedSale sale = answer(cpd);
    sale.notes = std::move(notes);
    return sale;
}

void Saving::addToAccount(const CpdocuML& cpd) {
    step_ = Step::document(kind_.failure);
    if (invoice()) settleAccount(pro_, cpd, draft_.financing);
    // What was not paid out for goods without their invoice becomes credit of the customer.
    if (leavesAdvance()) moveAccount(pro_, {.advances = cpd.montosal});
    // A return on a stored document adds its own figures; the other kinds with figures take them
    // from the header.
    if (kind_.figures && return_) return_->addFigures(cpd);
    if (kind_.figures && !return_) EstadisticaProCli(figuresOf(cpd));
}

void Saving::drawNumber(CpdocuML& cpd) {
    step_ = Step::counter(kind_.kind);
    // Invoices under regime 2 count separately; any other document uses the counter of its kind.
    const bool second = kind_.kind == SaleKind::invoice && cpd.tiporegimen == 2;
    cpd.numref = sixDigits(nextNumber(second ? &ParameML::nroinifac2 : kind_.counter));
    // A held document is titled with the number that the draft carried, not with the one just
    // drawn.
    cpd.descrip1 = kind_.title + (kind_.kind == SaleKind::held ? draft_.cpd.numref.str() : cpd.numref.str());
}

void Saving::storeHeaders(const CpdocuML& cpd) {
    std::vector<NewHeader> headers{{cpd, kind_.failure}};
    if (invoice()) addSettlements(cpd, headers);
    // front() is the single key that drawKeys drew for this case.
    if (leavesAdvance()) headers.push_back({advanceOfReturn(cpd, pro_, documentKeys_.front()), kind_.failure});
    if (return_)
        for (const CpdocuML& row : return_->rows(cpd, pro_, documentKeys_)) headers.push_back({row, kind_.failure});
    // Set again because addSettlements may have left the step at the counter.
    step_ = Step::document(kind_.failure);
    insertTogether(headers);
}

/** All tills wait for the counter meanwhile. Rows that are refused together are tried alone, to name the one at fault. */
void Saving::insertTogether(const std::vector<NewHeader>& headers) {
    std::vector<const qv::Record*> rows;
    // Pointers into headers, which must not change until the insertion is over.
    for (const NewHeader& header : headers) rows.push_back(&header.cpd);
    try {
        qv::insert(rows);
    } catch (const qv::DbError& error) {
        // These errors say nothing about a particular row, so trying the rows singly would not
        // help.
        if (error.kind == qv::Fail::lost || error.kind == qv::Fail::deadlock || error.kind == qv::Fail::lockWait) throw;
        // The step is named before each attempt, so the insertion that throws leaves the right
        // name behind. Rows that are already there are skipped.
        for (std::size_t i = 0; i < rows.size(); ++i) {
            step_ = Step::document(headers[i].failure);
            if (!isStored(headers[i].cpd)) qv::insert(std::span(rows).subspan(i, 1));
        }
        // No row failed alone, so the first error is passed on under the name of the main
        // document.
        step_ = Step::document(kind_.failure);
        throw;
    }
}

// Adds one row for each part of the payment, taking the keys in turn. It may take no more rows
// than drawKeys counted, so a new kind of settlement needs its key there too.
void Saving::addSettlements(const CpdocuML& cpd, std::vector<NewHeader>& headers) {
    auto key = documentKeys_.begin();
    const auto keep = [&](CpdocuML document, const char* what) {
        document.control = *key++;
        // A settlement without a main document becomes its own, as the header does in fillHeader.
        if (document.controldoc.empty()) document.controldoc = document.control;
        headers.push_back({document, what});
    };
    const auto plain = [&](Settlement::Part part, const Money& amount) {
        if (amount) keep(settle(cpd, part, amount, amount), settlementOf(part).failure);
    };
    // The payment row covers what advances and bills do not. With 100 paid, 20 from an advance and
    // 30 in bills, received is 50; if 5 of that is montoret, the row gets 45 and the tax has a row
    // of its own.
    if (paid_ && paid_ != cpd.montogiros) {
        const Number received = paid_ - cpd.montopa - cpd.montogiros;
        CpdocuML payment = settle(cpd, Settlement::payment, received - cpd.montoret, received);
        // The commission follows the paid share: 50 paid of 116 less 16 withheld is 50 percent, so
        // a comiscob of 8 gives 4. addUp has refused a negative balance, so the divisor is not
        // below paid_.
        payment.comiscob = Money(paid_ * 100 / (total_ - withheld_)) / 100 * cpd.comiscob;
        keep(payment, settlementOf(Settlement::payment).failure);
    }
    plain(Settlement::advance, cpd.montopa);
    plain(Settlement::incomeTax, cpd.montoret);
    plain(Settlement::financing, cpd.montogiros);
    if (cpd.montogiros)
        for (const TEMPGIROS& bill : draft_.financing.bills)
            keep(billOf(cpd, draft_.financing, bill), "Agregando Giro o letras de cambio");
    // Withheld VAT becomes a note with a number of its own, drawn here inside the transaction;
    // that is why the step changes to a counter.
    if (!withheld_) return;
    step_ = Step::counter(SaleKind::returned);  // they share it
    CpdocuML note = settle(cpd, Settlement::vat, withheld_, withheld_);
    note.numdoc = note.nrocomret = sixDigits(nextNumber(&ParameML::nro_nc_dev_ventas));
    note.descrip1 = settlementOf(Settlement::vat).descrip1 + draft_.rules.vatName.str() + " " + cpd.numref.str();
    keep(note, settlementOf(Settlement::vat).failure);
}

void Saving::addReferences(const CpdocuML& cpd) const {
    if (!cpd.numpre.empty()) {  // a copy that was taken back names no source
        CpdocuAux cpa;
        cpa.control = cpd.control;
        cpa.nrosne = draft_.nrosne;
        qv::insert(cpa);
    }
    storeObservations(cpd.control.str(), draft_.obs);
}

// Serves both a header just stored and one read back later, so it relies on stored fields and the
// kind.
SavedSale Saving::answer(const CpdocuML& cpd) const {
    SavedSale sale;
    sale.control = cpd.control.str();
    sale.number = cpd.numref.str();
    // Read from the row and not from kind_: the document that storedAlready finds may have been
    // saved under the other choice.
    sale.held = cpd.tiptran == kindOf(SaleKind::held).tiptran;
    sale.customer = cpd.codigo;
    sale.total = cpd.montotot - (kind_.isReturn() ? Money() : cpd.montoretimp);
    // Gives back what was handed over: for a net kind, 95 in montopagf and 5 of change make 100.
    sale.paid = cpd.montopagf + cpd.cambio;
    sale.change = cpd.cambio;
    // An invoice opens it even on credit; a return just when cash is paid out.
    sale.opensDrawer = invoice() || (kind_.isReturn() && cpd.montoefe > 0);
    if (draft_.rules.payer) sale.patientShare = cpd.montodes;
    if (draft_.rules.followsCash && invoice()) sale.cashFlow = cashFlowOf(cpd);
    return sale;
}

/**
 * After a broken connection nobody knows whether the end arrived: the key tells. Meanwhile the cashier may have chosen to
 * hold what is sold already, or to sell what is held.
 */
std::optional<SavedSale> Saving::storedAlready() {
    CpdocuML cpd;
    cpd.control = draft_.control();
    // Nothing under this control: the earlier attempt did not arrive, and saving goes on as usual.
    if (!qv::get(cpd)) return std::nullopt;
    SavedSale sale = answer(cpd);
    const bool holding = kind_.kind == SaleKind::held;
    // The draft is not ended here, so the cashier can still total it.
    if (holding && !sale.held)
        return refusal("Este documento se guardó antes de perderse la conexión.|Totalice para terminarlo.");
    if (!holding && sale.held)
        sale.notes.push_back("Esta venta no se facturó: quedó como factura en espera " + sale.number +
                             " antes de perderse la conexión.|Recupérela para cobrarla.");
    return succeeded(sale);
}

// Decides whether the error hides a success. After a lost connection, or a duplicate key that an
// earlier attempt may have left, it looks for the document and answers with it if it is there.
SavedSale Saving::failed(const qv::DbError& error) {
    const bool unanswered = error.kind == qv::Fail::lost;
    if (unanswered) draft_.perhapsSaved_ = true;  // a commit under way may arrive even after the look below
    if (unanswered || error.kind == qv::Fail::duplicate) {
        try {
            if (const std::optional<SavedSale> sale = storedAlready()) return *sale;
        } catch (const qv::DbError&) {}  // still no connection: the draft stays, and saving again looks once more
    }
    // Logs the error and words the message by the last step_ reached.
    SavedSale sale = refusal(step_.failed(error, cpd_.control.str()));
    sale.unanswered = unanswered;
    return sale;
}

SavedSale saveSale(Draft& draft, const SaleAnswers& answers) { return Saving(draft, draft.kind, answers).run(); }
SavedSale holdSale(Draft& draft, const SaleAnswers& answers) { return Saving(draft, SaleKind::held, answers).run(); }

// Tests what a held document could not carry. It needs the draft alone, and checkComplete uses it
// in place of its later tests.
qv::Verdict checkHolding(const Draft& draft) {
    const Totals& totals = draft.totals();
    if (totals.fromNotes) return "Existen productos provenientes de Notas de Entrega no se puede guardar.";
    if (totals.missingSerials) return serialsMissing;
    if (totals.missingPrices)
        return "Existen productos provenientes de un pedido a los cuales no se les han asignado los datos.";
    // A total of exactly 0 is refused as well.
    return totals.gross > 0 ? "" : "Una factura sin monto no se guarda en espera.";
}

std::string lastSaved(SaleKind kind) { return lastDocument(kindOf(kind).last); }

}  // namespace shop::sales
