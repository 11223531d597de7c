/*
 * Stores one change of a customer's account, or reports why nothing was stored. save() sorts the
 * settled documents and runs a Saving, which looks for the result of an unanswered try, reads the
 * customer, draws the keys and then writes inside one transaction. There the customer's totals
 * move first, then balances and advance notes, and only then does the operation's callback add its
 * rows through RowWriter. step_ holds the words for whatever is under way, and failed() puts them
 * in the log. SaveAttempt outlives the try and carries the first key over to the next one.
 */
#include "receivables/rules/saving.h"

#include <algorithm>
#include <tuple>
#include <utility>

#include "data/company/numbers.h"
#include "data/company/texts.h"
#include "data/documents/header.h"
#include "data/documents/kinds.h"
#include "data/documents/last_document.h"
#include "data/products/statistics.h"
#include "runtime/store/counters.h"
#include "runtime/store/records.h"
#include "runtime/store/unread_writes.h"
#include "runtime/values/picture.h"
#include "sales/core/register_entries.h"

namespace shop::receivables {

namespace {

/** Another station was faster with a document or an advance. */
struct Outdated : qv::DbError {
    // The kind is `refused`, so failed() shows this text without the words of the step. Only the
    // type tells it from other refusals and sets Saved::outdated.
    explicit Outdated(const std::string& text) : DbError(qv::Fail::refused, text) {}
};

Outdated outdated(const OpenItem& item, const std::string& what) {
    return Outdated("El documento " + item.tiptran.str() + " " + item.numref.str() + " " + what +
                    ".|No se guardó nada. Revise los saldos y totalice de nuevo.");
}

}  // namespace

Saved Saved::refusal(std::string why) {
    Saved saved;
    saved.refused = std::move(why);
    return saved;
}

void RowWriter::writeFigures() {
    // The function is taken out before it runs, so the figures are written once, however many
    // numbers the operation draws.
    if (const std::function<void()> write = std::exchange(figures_, {})) write();
}

/** All stations want the month's figures as well as the number, so both go to the database together. */
std::string RowWriter::drawNumber(std::int32_t ParameML::* counter) {
    try {
        int number = 0;
        qv::writeAndDraw(*qv::stores().business, [this] { writeFigures(); }, [&] { number = nextNumber(counter); });
        return sixDigits(number);
    } catch (const qv::DbError& error) {
        if (error.kind != qv::Fail::refused) throw;
        throw qv::DbError(error.kind, error.what() + std::string("|Pida al administrador que ajuste el correlativo."));
    }
}

std::string RowWriter::takeKey() {
    if (keys_.empty()) throw std::logic_error("An operation needs more control keys than it has drawn.");
    // Refers to the string in Saving::keys_, not to the span, so it stays valid when the span
    // moves on.
    const std::string& key = keys_.front();
    keys_ = keys_.subspan(1);
    return key;
}

/** Rows with the same `failure` are sent to the database together. */
std::string RowWriter::add(CpdocuML row, const std::string& failure) {
    // While the waiting rows are sent, step_ must still hold their own words, or an error would be
    // reported under those of the new row.
    if (failure != step_) flush();
    step_ = failure;
    if (row.control.empty()) row.control = takeKey();
    if (row.controldoc.empty()) row.controldoc = row.control;
    if (!first_) first_ = row;
    return waiting_.emplace_back(std::move(row)).control.str();
}

void RowWriter::flush() {
    std::vector<const qv::Record*> rows;
    for (const CpdocuML& row : waiting_) rows.push_back(&row);
    qv::insert(rows);
    waiting_.clear();
}

void RowWriter::collect(const CpdocuML& money, const std::string& number, const char* kind,
                        const std::string& paidDocuments) {
    // Waiting rows go out first, so that an error in them is not reported as one of the cash
    // register.
    flush();
    step_ = "Actualizando la caja. Error: ";
    // The round trip through an integer drops leading zeros: "000123" becomes "123".
    const std::string reference = std::to_string(std::stoi(number));
    sales::collect(money, {reference, kind, std::string(qv::first(paidDocuments, 30))}, keys_);
}

/** One try to store an operation. */
class Saving {
  public:
    Saving(Operation& operation, SaveAttempt& attempt) : operation_(operation), attempt_(attempt) {}
    Saved run();

  private:
    qv::Verdict checkCustomer();
    void drawKeys();
    void store();
    void updateCustomerTotals();
    void lowerBalances();
    Saved succeeded(const CpdocuML& first, bool earlier);
    std::optional<Saved> storedAlready();
    Saved failed(const qv::DbError& error);

    Operation& operation_;
    SaveAttempt& attempt_;
    ProCliML customer_;
    // The writer holds a view of these, so they must not change during the transaction. While they
    // are empty, this try has stored nothing.
    std::vector<std::string> keys_;
    RowWriter writer_;
};

Saved Saving::run() {
    if (!operation_.allowed) return Saved::refusal(notAuthorised);
    writer_.step_ = operation_.failure;
    try {
        // Comes before the customer is checked: what an earlier try stored counts as saved, even
        // if he has lost his credit since.
        if (std::optional<Saved> earlier = storedAlready()) return *earlier;
        if (const qv::Verdict verdict = checkCustomer(); verdict.refused()) return Saved::refusal(verdict.why());
        drawKeys();
        qv::inTransaction([this] { store(); });
        return succeeded(*writer_.first_, false);
    } catch (const qv::DbError& error) { return failed(error); }
}

qv::Verdict Saving::checkCustomer() {
    customer_.tipreg = docSide::customer;
    customer_.codigo = operation_.customer;
    if (!qv::get(customer_))
        return "El cliente " + operation_.customer + " ya no existe.|Créelo de nuevo y acepte otra vez, o elija otro.";
    return operation_.needsCredit && !customer_.percredito ? noCredit : "";
}

/** The keys are drawn before the transaction begins: inside it, they would lock the company's row for too long. */
void Saving::drawKeys() {
    keys_ = GETNUMCONTROL(operation_.keys);
    // The first row must get the key of the unanswered try, so that both tries can be recognised
    // as one. Operation::keys must therefore be at least 1.
    if (attempt_.unanswered) keys_.front() = attempt_.control;
    attempt_.control = keys_.front();
}

void Saving::store() {
    // Starts with no rows and with the full set of keys. The customer is copied before his totals
    // move, so the callback sees him as checkCustomer() read him.
    writer_ = {};
    writer_.customer = customer_;
    writer_.keys_ = keys_;
    updateCustomerTotals();
    lowerBalances();
    writer_.step_ = operation_.failure;
    if (operation_.change.advances < 0) sales::useAdvanceNotes(customer_, -operation_.change.advances, "CxC");
    if (operation_.paid)
        writer_.figures_ = [this] {
            EstadisticaProCli({.date = operation_.date, .code = customer_.codigo, .paid = operation_.paid});
        };
    operation_.write(writer_);
    // Does nothing if drawNumber() has already written the figures; an operation that draws no
    // number gets them written here.
    writer_.writeFigures();
    writer_.flush();
    // An error from here on, such as one of the commit, belongs to no row.
    writer_.step_ = operation_.failure;
}

void Saving::updateCustomerTotals() {
    writer_.step_ = "Error actualizando cliente ";
    try {
        sales::moveAccount(customer_, operation_.change);
    } catch (const qv::DbError& error) {
        // A refusal while documents are being settled is taken as an advance that is already used
        // up. The message names the first document, so without any the error passes unchanged.
        if (error.kind != qv::Fail::refused || operation_.settled.empty()) throw;
        throw outdated(operation_.settled.front(), "no se puede pagar con ese anticipo: otra estación lo utilizó");
    }
}

void Saving::lowerBalances() {
    writer_.step_ = "Error modificando factura ";
    std::vector<std::string> controls;
    for (const OpenItem& item : operation_.settled) controls.push_back(item.control.str());
    std::vector<CpdocuML> stored = sales::lockDocuments(controls);
    std::vector<qv::Adjustment> changes;
    writer_.documents.reserve(stored.size());
    for (const OpenItem& item : operation_.settled) {
        const auto found = std::ranges::find(stored, item.control, &CpdocuML::control);
        if (found == stored.end()) throw outdated(item, "ya no existe");
        // Compares with the balance read under the lock, not with the one on the screen. If 100.00
        // was shown and another station took 60.00, a payment of 50.00 stops here, while one of
        // 40.00 still passes.
        if (found->montosal < item.montopag)
            throw outdated(
                item, "cambió en otra estación: su saldo es ahora " + qv::show(qv::Number(found->montosal), "n23.2"));
        CpdocuML& document = *found;
        // Copied before the date changes, because the callback is promised the documents as they
        // were.
        writer_.documents.push_back(document);
        if (operation_.paidOn) document.fecultimopago = operation_.paidOn;
        // Points into `stored`, which must keep its size until the adjustments are made.
        changes.push_back(
            {&document, {{document.montosal, -item.montopag}, {document.totcontador, 1}}, {document.fecultimopago}});
    }
    qv::adjustUnread(std::move(changes));
}

Saved Saving::succeeded(const CpdocuML& first, bool earlier) {
    rememberLastDocument(operation_.last, first.control.str());
    // Clears key and flag, so that the next operation neither looks for this one nor reuses its
    // key.
    attempt_ = {};
    Saved saved;
    saved.first = first;
    saved.earlier = earlier;
    return saved;
}

/** After a broken connection nobody knows whether the commit arrived. If it did, the first row is found by its key. */
std::optional<Saved> Saving::storedAlready() {
    CpdocuML first;
    first.control = attempt_.control;
    if (!attempt_.unanswered || !qv::get(first)) return std::nullopt;
    const bool earlier = keys_.empty();  // this try has drawn no keys yet, so it cannot have stored anything
    return succeeded(first, earlier);
}

Saved Saving::failed(const qv::DbError& error) {
    qv::logError(writer_.step_, error);
    // Without a key no try has reached its transaction, so there is nothing to look for.
    if (error.kind == qv::Fail::lost && !attempt_.control.empty()) attempt_.unanswered = true;
    try {
        if (std::optional<Saved> stored = storedAlready()) return *stored;
    } catch (const qv::DbError&) {}  // There is still no connection. The next try looks once more.
    if (error.kind != qv::Fail::refused)
        return Saved::refusal(writer_.step_ + texts::reason(error) +
                              "|Lo indicado sigue en pantalla: acepte de nuevo.");
    Saved saved = Saved::refusal(error.what());
    saved.outdated = dynamic_cast<const Outdated*>(&error) != nullptr;
    return saved;
}

Saved save(Operation operation, SaveAttempt& attempt) {
    for (const OpenItem& item : operation.settled)
        if (item.montopag <= 0)
            return Saved::refusal("El monto del documento " + item.numref.str() + " debe ser mayor que cero.");
    // Lowering the balances and RowWriter::documents follow this order. It compares text, so "10"
    // comes before "9"; equal numbers stay as they came.
    std::ranges::stable_sort(operation.settled, {}, [](const OpenItem& item) { return std::tie(item.numref.str()); });
    return Saving(operation, attempt).run();
}

}  // namespace shop::receivables
