/*
 * Turns an open stock document into stored rows. run() first checks rights, warehouses, products
 * and serials, then completes private copies of the header and lines, and at last leaves the
 * writing to store() within one transaction. The products must be read before the serials are
 * checked or the lines completed, because both look them up through productOf(). While store()
 * works it keeps step_ up to date, so that a database error can be worded after the part that
 * failed. Refusals and database errors alike come back as a SavedStock with its refused text set.
 */
#include "inventory/rules/stock_saving.h"

#include <map>
#include <optional>
#include <set>

#include "data/company/numbers.h"
#include "data/company/session.h"
#include "data/company/texts.h"
#include "data/documents/header.h"
#include "data/documents/kinds.h"
#include "data/documents/line_store.h"
#include "data/documents/observations.h"
#include "data/products/serial_ledger.h"
#include "data/products/statistics.h"
#include "data/products/stock.h"
#include "runtime/store/records.h"
#include "runtime/store/unread_writes.h"

using qv::Number;

namespace shop::inventory {

namespace {

/** A reason not to save that is a whole message already. It undoes the transaction. */
struct Refusal : qv::Error {
    using qv::Error::Error;
};

// Leaves control empty, which is what makes the result count as false for the caller.
SavedStock refusal(std::string why) {
    SavedStock saved;
    saved.refused = std::move(why);
    return saved;
}

/** "El serial A1", and how many more share its trouble. */
std::string naming(const SerialsAt& serials, const std::string& trouble) {
    // The list must not be empty; moveSerials() checks that before each use.
    const SerialAt& first = serials.front();
    // Three serials name the first and add "Lo mismo ocurre con 2 más."; a single one adds
    // nothing.
    const std::string more =
        serials.size() > 1 ? "|Lo mismo ocurre con " + std::to_string(serials.size() - 1) + " más." : "";
    // The trouble is followed directly by the warehouse, so its wording has to end where a
    // warehouse code fits, as in "ya no está en el almacén".
    return "El serial " + first.serial + " del producto " + first.product + " " + trouble + " " + first.warehouse +
           "." + more;
}

}  // namespace

/** One attempt to save a stock document. */
class StockSaving {
  public:
    // Header and lines are copied, so that completing them leaves the open document as it was when
    // the attempt fails. The document itself is kept by reference, since it has to learn of a lost
    // answer or of its end.
    explicit StockSaving(StockDocument& document)
        : document_(document), kind_(document.kind()), cpd_(document.cpd), lines_(document.lines()) {}

    SavedStock run();

  private:
    // The part of store() that is under way. It decides how an error message begins, and a refused
    // counter gets advice of its own.
    enum class Step { header, lines, stock, serials, counter };

    qv::Verdict checkHeader() const;
    qv::Verdict readProducts();
    qv::Verdict checkSerials() const;
    void fillHeader();
    void completeLines();
    void store();
    void moveStock() const;
    void addFigures() const;
    void moveSerials();
    void storeSerials() const;
    SerialsAt serialsIn(const std::string& warehouse) const;
    SavedStock succeeded(const CpdocuML& cpd);
    std::optional<SavedStock> storedAlready();
    SavedStock failed(const qv::DbError& error);
    std::string failureOf(Step step, const std::string& product = {}) const;

    // Throws for a code that was not read, so it may be used only once readProducts() has found
    // the product of each line.
    const InventML& productOf(const Line& line) const { return products_.at(line.det.codpro.str()); }

    StockDocument& document_;
    const StockKind& kind_;
    CpdocuML cpd_;
    std::vector<Line> lines_;
    std::map<std::string, InventML> products_;
    // Filled by moveSerials() and handed over with a successful result.
    std::vector<std::string> notes_;
    // Errors during the checks, before store() has begun, are therefore worded like those of the
    // header.
    Step step_ = Step::header;
};

SavedStock StockSaving::run() {
    if (lines_.empty()) return refusal("El documento no tiene renglones.");
    try {
        // Without a lost answer nothing is looked up: a key that is stored all the same is refused as a duplicate.
        if (const auto earlier = document_.perhapsSaved_ ? storedAlready() : std::nullopt) return *earlier;
        if (const qv::Verdict verdict = checkHeader(); verdict.refused()) return refusal(verdict.why());
        if (const qv::Verdict verdict = readProducts(); verdict.refused()) return refusal(verdict.why());
        if (const qv::Verdict verdict = checkSerials(); verdict.refused()) return refusal(verdict.why());
        fillHeader();
        completeLines();
        // The transaction may run store() more than once. What store() changes in this object,
        // namely step_, the number and the notes, is set anew each time, while header and lines
        // were completed beforehand.
        qv::inTransaction([this] { store(); });
        return succeeded(cpd_);
    } catch (const Refusal& why) { return refusal(why.what()); } catch (const qv::DbError& error) {
        return failed(error);
    }
}

qv::Verdict StockSaving::checkHeader() const {
    if (!kind_.allowed()) return "Ud. no esta autorizado para registrar un " + std::string(kind_.word) + ".";
    if (qv::Verdict verdict = document_.checkWarehouses(); verdict.refused()) return verdict;
    if (qv::Verdict verdict = document_.checkAuthorised(); verdict.refused()) return verdict;
    return checkIssueDate(cpd_.fecemis);
}

// Also called by failed(), to find out whether a product that vanished during the save is the
// cause and which line it stands on.
qv::Verdict StockSaving::readProducts() {
    products_ = lineStore::products(lineStore::all(lines_));
    // Lines are counted from one for the user: index 2 is reported as "renglón 3".
    for (std::size_t i = 0; i < lines_.size(); ++i)
        if (const DetMovML& det = lines_[i].det; !products_.contains(det.codpro.str()))
            return "El producto " + det.codpro.str() + " (" + det.descrip1.str() + ") del renglón " +
                   std::to_string(i + 1) + " ya no existe.|Borre o modifique ese renglón, y totalice de nuevo.";
    return {};
}

qv::Verdict StockSaving::checkSerials() const {
    std::set<std::pair<std::string, std::string>> seen;
    for (const Line& line : lines_) {
        // Serials on such a line are not checked, as completeLines() drops them.
        if (!productOf(line).usaserial) continue;
        const std::string product = line.det.codpro;
        if (!hasItsSerials(line))
            return "El producto " + product + " no tiene tantos seriales como su cantidad.|Modifique ese renglón.";
        for (const std::string& serial : line.serials)
            if (!seen.emplace(product, serialKey(serial)).second)
                return "El serial " + serial + " está más de una vez en el documento.";
    }
    return {};
}

void StockSaving::fillHeader() {
    // storedAlready() looks for this same key, which is how a repeated attempt recognises the
    // document of the first one.
    cpd_.control = cpd_.controldoc = document_.control();
    cpd_.tiptran = kind_.tiptran;
    cpd_.tipreg = docSide::customer;
    // storeSerials() copies this code into its rows as well.
    cpd_.codigo = noParty;
    cpd_.contador = 1;
    cpd_.totcontador = 0;
    setIssueDate(cpd_, cpd_.fecemis);
    // Counts from the date as setIssueDate() has left it, so the two calls keep this order. With
    // diasven 0 both dates are equal.
    setDueDate(cpd_, cpd_.fecemis + cpd_.diasven);
    cpd_.codalent = document_.delivering();
    cpd_.codalrec = document_.receiving();
    // The time is that of saving, even if the document carries another day's date.
    cpd_.hora = qv::Time::now();
    cpd_.coduser = glo->coduser;
    // Rate and currency sign are copied at this moment, so the header keeps them when the settings
    // change later.
    cpd_.factorcambio = dct->factorcambio;
    cpd_.signomoneda = dct->signomoneda;
    // Has to happen before completeLines(), which copies the cost centre into the lines.
    if (!kind_.valued) cpd_.centrocosto.clear();
}

/** The lines take their products' present data, but keep quantity and cost. The header's amounts are their sums. */
void StockSaving::completeLines() {
    // The loop adds to these sums, so whatever the open document had in them must go first.
    cpd_.montoimp = cpd_.montotot = 0;
    for (Line& line : lines_) {
        const InventML& inv = productOf(line);
        DetMovML& det = line.det;
        // Comes first in the work on a line, because the steps below replace some of what it fills
        // in, such as the tax rate.
        document_.completeLine(line, inv);
        // Later steps simply go through line.serials, so emptying it here keeps such products out
        // of the serial stock and its records.
        if (!inv.usaserial) line.serials.clear();
        // In a valued kind the rate survives only if the kind is taxable and the document taxed.
        // Kinds without value keep the rate they have. This must precede taxOf(), which works on
        // the line.
        if (kind_.valued && !(kind_.taxable && document_.taxed)) det.imppor = 0;
        det.montoimp = document_.taxOf(det);
        // Up to here the total is without tax: 100 with a tax of 7 becomes 107.
        det.total += det.montoimp;
        // From here the line repeats values of the header, so fillHeader() must have run.
        det.tiptran = cpd_.tiptran;
        det.fecemis = cpd_.fecemis;
        det.fecemiss = cpd_.fecemiss;
        det.centrocosto = cpd_.centrocosto;
        det.codigodep = inv.codigo;
        det.grupoinv = inv.grupoinv;
        det.lineaoinv = inv.lineainv;
        cpd_.montoimp += det.montoimp;
        cpd_.montotot += det.total;
    }
    // Totals include tax, so it is taken off again: 107 less 7 gives 100 for both amounts.
    cpd_.montobru = cpd_.montosub = cpd_.montotot - cpd_.montoimp;
}

/**
 * The order is that of a sale, so that tills and storekeepers wait for each other and never block each other: the
 * document's own lines, for which nobody waits; then goods, their statistics and serials; last the number.
 */
void StockSaving::store() {
    // Each step is named before its work begins, so that an exception leaves step_ at the part
    // that failed.
    step_ = Step::lines;
    document_.storeLines(lineStore::all(lines_));
    step_ = Step::stock;
    moveStock();
    if (kind_.valued) addFigures();
    step_ = Step::serials;
    moveSerials();
    step_ = Step::counter;
    // Header and serial rows both carry this number, so they can be written only after it is
    // drawn.
    cpd_.numref = sixDigits(nextNumber(kind_.counter));
    step_ = Step::header;
    const qv::Record* const header[] = {&cpd_};
    qv::insert(header);
    storeObservations(cpd_.control.str(), document_.obs);
    step_ = Step::serials;
    storeSerials();
    // An error that comes after this function, when the transaction is committed, is worded like
    // one of the header.
    step_ = Step::header;
}

void StockSaving::moveStock() const {
    // One sum per product, so a product on two lines with 3 and 2 gets a single adjustment of 5.
    // Products with tipinv set have no stock to move and are left out.
    std::map<std::string, Number> quantities;
    for (const Line& line : lines_)
        if (!productOf(line).tipinv) quantities[line.det.codpro] = quantities[line.det.codpro] + line.det.cantidad;
    std::vector<InventML> goods;  // copies, since this may run again
    // The adjustments keep pointers to these elements. Without the reserved room a growing vector
    // would move them and leave the pointers dangling.
    goods.reserve(quantities.size());
    std::vector<qv::Adjustment> changes;
    for (const auto& [code, quantity] : quantities) {
        InventML& inv = goods.emplace_back(products_.at(code));
        inv.movmes = true;
        // Stock is changed by differences, not by a total worked out from the quantity read
        // earlier. A kind that delivers and receives gets two: for 5 pieces, -5 in one warehouse
        // and 5 in the other.
        qv::Adjustment change{&inv, {}, {inv.movmes}};
        if (kind_.delivers) change.deltas.push_back({stockIn(inv, document_.delivering()), -quantity});
        if (kind_.receives) change.deltas.push_back({stockIn(inv, document_.receiving()), quantity});
        changes.push_back(std::move(change));
    }
    qv::adjustUnread(std::move(changes));
}

void StockSaving::addFigures() const {
    std::vector<LineFigures> figures;
    for (const Line& line : lines_) {
        figures.push_back(figuresOf(line.det, docSide::customer));
        // The value before this movement: moveStock() has changed only copies, so products_ still
        // holds what was read.
        figures.back().before = stockValueOf(productOf(line));
    }
    EstadisticaPro(figures);
}

// Pairs each serial of the document with the given warehouse, in the order of the lines.
SerialsAt StockSaving::serialsIn(const std::string& warehouse) const {
    SerialsAt serials;
    for (const Line& line : lines_)
        for (const std::string& serial : line.serials) serials.push_back({line.det.codpro, warehouse, serial});
    return serials;
}

/**
 * Moves the serials with their goods. A discharged serial that no warehouse has any more is only reported. Any other
 * conflict is refused, or the stock would differ from the number of serials.
 */
void StockSaving::moveSerials() {
    // Throwing, instead of returning a verdict, is what undoes the lines and quantities already
    // written in this transaction.
    const auto refuse = [this](const SerialsAt& serials, const std::string& trouble) {
        throw Refusal(failureOf(Step::serials, serials.front().product) + naming(serials, trouble) +
                      "|Modifique ese renglón, y totalice de nuevo.");
    };
    // A repeated run would otherwise report the same serials twice.
    notes_.clear();
    // What comes back are the serials that were not found there.
    const SerialsAt gone = kind_.delivers ? takeFromStock(serialsIn(document_.delivering())) : SerialsAt();
    // A transfer cannot pass over a missing serial, since it would arrive in one warehouse without
    // having left the other.
    if (!gone.empty() && kind_.transfers()) refuse(gone, "ya no está en el almacén");
    if (const qv::Verdict moved = checkNotMoved(gone); moved.refused())
        throw Refusal(failureOf(Step::serials, gone.front().product) + moved.why());
    if (!gone.empty()) notes_.push_back(naming(gone, "ya no estaba en el almacén"));
    // Here the serials that come back are those the receiving warehouse has already.
    const SerialsAt there = kind_.receives ? putIntoStock(serialsIn(document_.receiving())) : SerialsAt();
    if (!there.empty()) refuse(there, "ya existe en el almacén");
}

// Writes one row for each serial, with the number and party of the header, so it runs after both
// are set.
void StockSaving::storeSerials() const {
    std::size_t count = 0;
    for (const Line& line : lines_) count += line.serials.size();
    std::vector<DetSeriales> rows;
    rows.reserve(count);
    for (const Line& line : lines_)
        for (const std::string& serial : line.serials) {
            DetSeriales& des = rows.emplace_back();
            des.control = cpd_.control;
            des.codpro = line.det.codpro;
            des.serial = serial;
            des.fechora = line.det.fechora;
            des.fechacompraventa = cpd_.fecemis;
            des.codigoprovcli = cpd_.codigo;
            des.numref = cpd_.numref;
        }
    recordSerials(rows);
}

/** Frees the open document for the next one, since its rows belong to the stored document now. */
SavedStock StockSaving::succeeded(const CpdocuML& cpd) {
    document_.ended();
    // If the document is found at the start of a later attempt, the notes are empty, since that
    // attempt has moved no serials.
    return {cpd.control.str(), cpd.numref.str(), {}, notes_};
}

/** After a broken connection nobody knows whether the commit arrived. If it did, the document is found by its key. */
std::optional<SavedStock> StockSaving::storedAlready() {
    CpdocuML cpd;
    cpd.control = document_.control();
    // The number is taken from the stored row, because this attempt's own header may have none
    // yet.
    if (!qv::get(cpd)) return std::nullopt;
    return succeeded(cpd);
}

SavedStock StockSaving::failed(const qv::DbError& error) {
    qv::logError("Guardando " + std::string(kind_.word), error);
    if (error.kind == qv::Fail::lost) document_.perhapsSaved_ = true;  // a commit may arrive even after the look below
    try {
        // A duplicate key can mean that an earlier attempt did arrive, so it is looked up just
        // like a lost answer.
        if (error.kind == qv::Fail::lost || error.kind == qv::Fail::duplicate)
            if (const std::optional<SavedStock> saved = storedAlready()) return *saved;
        // If a row has vanished, reading the products again may name the line to blame. If all are
        // still there, the general message below is used.
        if (error.kind == qv::Fail::gone)
            if (const qv::Verdict verdict = readProducts(); verdict.refused()) return refusal(verdict.why());
    } catch (const qv::DbError&) {
    }  // There is still no connection. The document stays, and saving again looks once more.
    // Repeating does not help against a counter that is refused, so the user is sent to the
    // administrator instead.
    if (step_ == Step::counter && error.kind == qv::Fail::refused)
        return refusal(error.what() +
                       std::string("|Pida al administrador que ajuste el correlativo, y totalice de nuevo."));
    // The first product with serials, for the message of the serials step; it stays empty if no
    // line has any.
    std::string withSerials;
    for (const Line& line : lines_)
        if (withSerials.empty() && !line.serials.empty()) withSerials = line.det.codpro;
    // For these two kinds of error the reason is left to stand without the advice to try again.
    const bool saysWhatToDo = error.kind == qv::Fail::lost || error.kind == qv::Fail::full;
    return refusal(failureOf(step_, withSerials) + texts::reason(error) +
                   (saysWhatToDo ? "" : "|Intente totalizar de nuevo la operación en proceso"));
}

/** How the message of a failed step begins; its reason follows. */
std::string StockSaving::failureOf(Step step, const std::string& product) const {
    // Transfers begin alike whatever the step, so this comes before the others.
    if (kind_.transfers()) return "Creando traslado. Error: ";
    if (step == Step::lines) return "Error actualizando movimiento cardes. Error: ";
    if (step == Step::serials) return "Agregando serial al producto " + product + " Error :";
    if (step != Step::stock) return "Creando presupuesto o cotización. Error: ";
    const std::string warehouse = document_.warehouse;
    // Decides whether the kind's word gets an s: none for "02", none for "01" when the kind
    // delivers, one for "03".
    const bool singular = warehouse == "02" || (warehouse == "01" && kind_.delivers);
    return "Error actualizando inventario " + std::string(kind_.word) + (singular ? " " : "s ") + warehouse +
           ". Error: ";
}

// Each call works with a new object, so only the document itself carries anything over from one
// attempt to the next.
SavedStock saveStockDocument(StockDocument& document) { return StockSaving(document).run(); }

}  // namespace shop::inventory
