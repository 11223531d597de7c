/*
 * Fills TEMPDETMOV with a row for each wanted line of stock movements and keeps a running balance
 * of units while the report goes through those rows. The filling first sums the signed quantities
 * from the first day on, then reads the products that occur, and only then writes rows, because
 * the opening stock of a row is the present stock less that sum. The maps by product code link
 * these passes, so their order matters. The balance starts from the opening stock in the row and
 * finds the direction of each movement through its label, which ties the written labels to the
 * table of movement kinds.
 */
#include "reports/rows/stock_movements.h"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

#include "data/products/details.h"
#include "data/products/stock.h"
#include "data/tables/detmovml.h"
#include "data/tables/detseriales.h"
#include "data/tables/tempdetmov.h"
#include "reports/rows/delivery_notes.h"
#include "reports/rows/families.h"
#include "reports/rows/filling.h"
#include "reports/rows/stock.h"
#include "runtime/store/among.h"
#include "runtime/store/snapshot.h"
#include "runtime/values/picture.h"
#include "runtime/values/sortkey.h"

namespace shop::reports {

namespace {

using Codes = MovementChoice::Codes;

// The side is part of the search because the same kind works in opposite ways: an invoice adds
// stock for a supplier and takes it off for a customer. The result is null for a pair that the
// table does not hold, so callers test it.
const MovementKind* kindOf(int side, std::string_view kind) {
    const auto found = std::ranges::find_if(
        movementKinds, [&](const MovementKind& one) { return one.side == side && one.kind == qv::clip(kind); });
    return found == std::end(movementKinds) ? nullptr : found;
}

// An empty upper limit leaves the range open, so from "B" with no end admits "B" and "C" alike.
bool isAmongTexts(const std::string& code, const Codes& range) {
    return range.all || (qv::compareTexts(code, range.from.str()) >= 0 &&
                         (range.to.empty() || qv::compareTexts(code, range.to.str()) <= 0));
}

// A range with an empty end is open and not single, even though only one code was given.
bool isSingle(const Codes& range) { return !range.all && !range.to.empty() && range.from == range.to; }

/** Codes are compared as numbers only when the code and both limits are numbers. */
bool isAmongProducts(const std::string& code, const Codes& range) {
    // Between 5 and 10 the code "7" belongs to the range as a number, while as text it would come
    // after "10". A single code is compared as text, so that choosing "7" does not bring in "007".
    qv::Number number, first, last;
    const bool numbers = !range.all && !isSingle(range) && qv::Number::read(code, number) &&
                         qv::Number::read(range.from.str(), first) && qv::Number::read(range.to.str(), last);
    return numbers ? number >= first && number <= last : isAmongTexts(code, range);
}

// The receiving warehouse wins where a line names both.
const std::string& warehouseOf(const qv::TextField& receiving, const qv::TextField& delivering) {
    return receiving.empty() ? delivering.str() : receiving.str();
}

/** What of a delivery note's line is not invoiced yet; the rest counts with its invoice. */
qv::Number notInvoiced(const DetMovML& line) { return std::max(line.cantidad - line.cantidadfac, qv::Number()); }

// The form in which product codes are the keys of moved_, products_ and listed_. Each lookup has
// to go through it, or a line that writes the code in another case would miss its product.
std::string comparable(const std::string& code) { return qv::upper(qv::clip(code)); }

/** What the rows tell of a product. It is read once, however many lines it has. */
struct ListedProduct {
    std::string code, category, reference;
    bool isService = false;
    // The stock is the present one over the warehouses, not that of the first day; addRowOf works
    // back from it.
    qv::Number averageCost, costBefore, stock;

    ListedProduct() = default;
    // Copies the values out, since the record is loaded again for the next product. The caller's
    // view must have asked for the costs, the type and the stock fields.
    explicit ListedProduct(const InventML& inv)
        : code(inv.codpro.str()),
          category(inv.codigo.str()),
          reference(inv.codref.str()),
          isService(inv.tipinv == 1),
          averageCost(inv.costopro),
          costBefore(inv.costoproant),
          stock(totalStock(inv)) {}
};

// Serves for a single run: the maps and the row counter are filled as it goes and are not cleared.
class MovementFilling {
  public:
    MovementFilling(const MovementChoice& choice, DateRange days, const std::function<bool(qv::Date)>& goesOn)
        : choice_(choice), days_(days), goesOn_(goesOn) {}

    void run() {
        // Stock and movements must come from the same moment. If a sale of 2 were stored between
        // the sum and the reading of the products, the stock would lack 2 units that the sum does
        // not know of, and the opening stock would be 2 too low.
        const qv::Snapshot oneState(qv::connectionOf(DetMovML::description()));
        if (!countMovedSinceFirstDay()) return;
        readMovedProducts();
        if (choice_.serials && choice_.detailed) readSerials();
        if (!addLines()) return;
        // Comes after the lines, because listed_ must already hold the products that got a row.
        if (choice_.withoutMovement) addUnmovedProducts();
        rows_.flush();
    }

  private:
    /** The lines of these days, by a key that begins with the product where only one is wanted. */
    std::unique_ptr<qv::View> linesOf(DateRange days) {
        const bool single = isSingle(choice_.products);
        auto lines = std::make_unique<qv::View>(det_, single ? DetMovML::keydet02 : DetMovML::keydet09);
        if (single) lines->only(det_.codpro, choice_.products.from.str().c_str());
        lines->where("dias", within("DET:FECEMIS", days));
        return lines;
    }

    /** The lines of a sale that is being typed have no header, and have moved nothing. */
    bool countMovedSinceFirstDay() {
        // The sum runs past the last day of the report because it is taken from the present stock.
        // With 10 in stock, a purchase of 5 within the days and a sale of 2 after them, 3 have
        // moved and the opening stock is 7. The choices of party, warehouse and kind are not
        // applied here, since the stock covers them all.
        const auto lines = linesOf({days_.from, qv::Date(2999, 12, 31)});
        lines->join(cpd_, {{cpd_.control, det_.control}});
        lines->need({det_.codpro, det_.tipreg, det_.tiptran, det_.fecemis, det_.cantidad, det_.cantidadfac});
        while (lines->next()) {
            if (!goesOn_(det_.fecemis)) return false;
            // The entry is made before the kind is looked at, so a product that has only quotes or
            // orders stands in the map with zero. readMovedProducts takes its codes from here, and
            // addLines drops a line whose product was not read.
            qv::Number& moved = moved_[comparable(det_.codpro.str())];
            const MovementKind* const kind = cpd_.rid ? kindOf(det_.tipreg, det_.tiptran.str()) : nullptr;
            if (!kind || !kind->direction) continue;
            // Of a note for 10 units with 4 invoiced, 6 count here and the other 4 with the line
            // of the invoice.
            const bool note = det_.tiptran == docKind::deliveryNote;
            moved = moved + (note ? notInvoiced(det_) : qv::Number(det_.cantidad)) * kind->direction;
        }
        return true;
    }

    // The join gives a row for each serial number, so a line with two of them comes twice and ends
    // as "A1,A2" under its stamp.
    void readSerials() {
        DetSeriales des;
        const auto lines = linesOf(days_);
        lines->join(des, {{des.fechora, det_.fechora}}).where("seriales", "DES:SERIAL <> ''");
        lines->need({det_.fechora, des.serial});
        while (lines->next()) {
            std::string& list = serials_[det_.fechora.str()];
            list += (list.empty() ? "" : ",") + des.serial.str();
        }
    }

    void readMovedProducts() {
        std::vector<std::string> codes;
        for (const auto& [code, moved] : moved_) codes.push_back(code);
        std::ranges::sort(codes);  // the server finds neighbours in one place
        // A code that the product table does not hold gets no entry, and its lines are left out of
        // the report.
        qv::readAmong(inv_, InventML::keyinv01, codes,
                      {"CODPRO", "CODIGO", "CODREF", "TIPINV", "COSTOPRO", "COSTOPROANT", "EXISTENCIA", "EXISTENCIA2",
                       "EXISTENCIA3", "EXISTENCIA4", "EXISTENCIA5"},
                      [this] { products_.try_emplace(comparable(inv_.codpro.str()), inv_); });
    }

    bool addLines() {
        const auto lines = linesOf(days_);
        lines->join(cpd_, {{cpd_.control, det_.control}});
        // A field that this loop, its tests or addLine begin to use belongs in this list too.
        lines->need({cpd_.tipreg,     cpd_.tiptran,     cpd_.fecemis,          cpd_.codigo,    cpd_.nombre,
                     cpd_.codven,     cpd_.numref,      cpd_.coddev,           cpd_.coduser,   det_.codpro,
                     det_.control,    det_.fechora,     det_.tipreg,           det_.tiptran,   det_.fecemis,
                     det_.descrip1,   det_.cantidad,    det_.cantidadfac,      det_.precosuni, det_.costoact,
                     det_.costopro,   det_.imppor,      det_.montoimp,         det_.tipinv,    det_.tippro,
                     det_.codalrec,   det_.codalent,    det_.pordesglo,        det_.pordes,    det_.montodescuento,
                     det_.componente, det_.centrocosto, det_.montodescuentoglo});
        while (lines->next()) {
            if (!goesOn_(det_.fecemis)) return false;
            const auto product = products_.find(comparable(det_.codpro.str()));
            if (!cpd_.rid || product == products_.end() || !wantsDocument() || !wantsWarehouse()) continue;
            if (!wants(product->second)) continue;
            // The report of the period goes by the kind in the header, the other one by the kind
            // that the line itself carries.
            const MovementKind* const kind =
                choice_.ofPeriod ? kindOf(cpd_.tipreg, cpd_.tiptran.str()) : kindOf(det_.tipreg, det_.tiptran.str());
            if (kind && choice_.lists(*kind)) addLine(product->second, *kind);
        }
        return true;
    }

    bool wantsDocument() const {
        // The view has limited the day of the line; the day of the header must lie within the same
        // limits.
        if (cpd_.fecemis < days_.from || cpd_.fecemis > days_.to || cpd_.tiptran == "SOL") return false;
        // Transfers, charges, discharges and adjustments stand on the customer side in the table
        // of kinds, so a chosen customer is compared with them as well. Only `from` is used, as a
        // party is a single code.
        const Codes& party = cpd_.tipreg == docSide::supplier ? choice_.supplier : choice_.customer;
        return party.all || qv::sameText(party.from.str(), cpd_.codigo.str());
    }

    /** A line can leave another warehouse than its document names. A transfer moves two of them. */
    bool wantsWarehouse() const {
        // The codes are compared as numbers, so "1" and "01" are the same warehouse.
        return choice_.warehouse.all || cpd_.tiptran == docKind::transfer ||
               qv::Number::of(warehouseOf(det_.codalrec, det_.codalent)) ==
                   qv::Number::of(choice_.warehouse.from.str());
    }

    bool wants(const ListedProduct& product) const {
        // A run lists either services or goods, not both together.
        return product.isService == choice_.services && isAmongProducts(product.code, choice_.products) &&
               isAmongTexts(product.category, choice_.categories);
    }

    /** The opening stock is the present one less all that has moved from the first day on. */
    TEMPDETMOV& addRowOf(const ListedProduct& product) {
        const std::string code = comparable(product.code);
        if (choice_.withoutMovement) listed_.insert(code);
        TEMPDETMOV& row = rows_.add();
        row.codigo = product.category;
        row.codpro = product.code;
        row.codref = product.reference;
        // addLine replaces costoprofin177 with the average cost, so the earlier cost stays there
        // only in the rows of products without movement.
        row.costoproini177 = row.costoprofin177 = row.costoproant = product.costBefore;
        const auto moved = moved_.find(code);
        // Each row of a product carries the same opening stock. A product that is not in the map
        // has not moved since the first day, and its present stock is the opening one.
        row.saldoini = product.stock - (moved == moved_.end() ? qv::Number() : moved->second);
        return row;
    }

    const char* labelOf(const MovementKind& kind) const {
        // In the report of the period, a charge or discharge whose line fills centrocosto is own
        // consumption and gets a label of its own; other kinds keep theirs.
        if (!choice_.ofPeriod || det_.centrocosto.empty()) return kind.label;
        if (cpd_.tiptran == docKind::charge) return "Cargo.Consumo";
        return cpd_.tiptran == docKind::discharge ? "Descar.Consumo" : kind.label;
    }

    void addLine(const ListedProduct& product, const MovementKind& kind) {
        TEMPDETMOV& row = addRowOf(product);
        if (!choice_.ofPeriod) row.controldet = qv::show(++count_, runningNumber_);
        row.tipotra = labelOf(kind);
        row.control = det_.control.str();
        row.codprcl = cpd_.codigo.str();
        row.nombre = cpd_.nombre.str();
        row.codven = cpd_.codven.str();
        row.numref = cpd_.numref.str();
        row.coddev = cpd_.coddev.str();
        row.coduser = cpd_.coduser.str();
        row.descrip1 = det_.descrip1.str();
        row.fecemis = det_.fecemis;
        row.tipinv = det_.tipinv;
        row.tippro = det_.tippro;
        row.codalrec = det_.codalrec.str();
        row.codalent = det_.codalent.str();
        row.deposito = warehouseOf(det_.codalrec, det_.codalent);
        row.costoact = det_.costoact;
        row.costopro = det_.costopro;
        row.costoprofin177 = product.averageCost;
        // Where invoices are listed too, a note shows only what they do not: 6 of 10 units when 4
        // are invoiced. Without them it shows all 10. The result of kindOf is used unchecked,
        // which relies on the table having an invoice for each side that has delivery notes.
        const bool besideItsInvoice =
            kind.kind == std::string_view(docKind::deliveryNote) && choice_.lists(*kindOf(kind.side, docKind::invoice));
        row.cantidad = besideItsInvoice ? notInvoiced(det_) : qv::Number(det_.cantidad);
        // Must follow the quantity, because addAmounts reads it from the row.
        if (!det_.componente) addAmounts(row);  // a kit earns on its own line
        if (const auto serials = serials_.find(det_.fechora.str()); serials != serials_.end())
            row.seriales = serials->second;
    }

    /** The profit is the line's, in proportion to the quantity that the row shows. */
    void addAmounts(TEMPDETMOV& row) const {
        row.precosuni = det_.precosuni;
        row.imppor = qv::Number(det_.imppor);
        row.montoimp = det_.montoimp;
        row.pordesg = qv::Number(det_.pordesglo);
        row.pordesl = qv::Number(det_.pordes);
        row.montodsctolineal = qv::Number(det_.montodescuento);
        row.montodsctoglobal = qv::Number(det_.montodescuentoglo);
        // Both discounts are amounts for the whole line, not for a unit.
        const qv::Number net = det_.precosuni * det_.cantidad - det_.montodescuento - det_.montodescuentoglo;
        // With a net of 48, a cost of 3 and 10 units the whole profit is 18; a row that shows 6 of
        // them gets 18 * 6 / 10 = 10.8. Equal quantities skip the division, which also covers a
        // line of zero units with nothing invoiced.
        const auto profit = [&](const qv::Number& cost) {
            const qv::Number whole = net - cost * det_.cantidad;
            return qv::Number(row.cantidad) == det_.cantidad ? whole : whole * row.cantidad / det_.cantidad;
        };
        row.montoutilact = profit(det_.costoact);
        row.montoutilpro = profit(det_.costopro);
    }

    void addUnmovedProducts() {
        qv::View products(inv_);
        if (isSingle(choice_.products)) products.only(inv_.codpro, choice_.products.from.str().c_str());
        RowHook::Fields fields = stockFields(inv_);
        fields.insert(fields.end(), {inv_.codpro, inv_.codigo, inv_.codref, inv_.descrip1, inv_.tipinv, inv_.tippro,
                                     inv_.costopro, inv_.costoproant});
        products.need(fields);
        // A product has no day of its own, so the callback hears the last day each time.
        while (products.next() && goesOn_(days_.to)) {
            const ListedProduct product(inv_);
            // A product whose lines were all turned down by the choice is not in listed_ either,
            // and gets its row here.
            if (!wants(product) || listed_.contains(comparable(inv_.codpro.str()))) continue;
            TEMPDETMOV& row = addRowOf(product);
            row.tipotra = "Sin Movimiento";
            row.descrip1 = inv_.descrip1.str();
            row.fecemis = days_.to;
            row.tipinv = inv_.tipinv;
            row.tippro = inv_.tippro;
        }
    }

    // The choice and the callback are held by reference and must outlive this object.
    const MovementChoice& choice_;
    const DateRange days_;
    const std::function<bool(qv::Date)>& goesOn_;
    const qv::Picture runningNumber_{"n09"};
    CpdocuML cpd_;
    DetMovML det_;
    InventML inv_;
    std::unordered_map<std::string, qv::Number> moved_;  // by product, from the first day on
    std::unordered_map<std::string, ListedProduct> products_;
    std::unordered_map<std::string, std::string> serials_;  // by the line's stamp
    std::unordered_set<std::string> listed_;                // products that have a row
    RowWriter<TEMPDETMOV> rows_;
    int count_ = 0;
};

/** The units of a product before and after each of its rows. */
class UnitBalance final : public RowHook {
  public:
    explicit UnitBalance(ReportRun& run)
        : run_(run),
          row_(run.record<TEMPDETMOV>("DTM")),
          product_(run.record<InventML>("INV")),
          isFirst_(run.value("Primerproducto")),
          before_(run.value("SaldoAnterior")),
          after_(run.value("SALDOUND")),
          isStock_(run.value("ConSaldo")) {}

    void begin() override {
        // Without the reset, a second pass that begins with the product on which the last one
        // ended would not start from its opening stock.
        code_.reset();
        complete_ = run_.answers<MovementChoice>().isComplete();
        reads = Fields{row_.codpro, row_.saldoini, row_.tipotra, row_.cantidad};
        // The product's fields are asked for only when the format uses the variable that depends
        // on them.
        if (run_.report.uses(isStock_))
            reads->insert(reads->end(), {product_.tipinv, product_.procompuesto, product_.descrip1});
    }
    void row() override {
        // The rows must come grouped by product: a code that returned later would start again from
        // its opening stock. The empty optional differs from any code, even an empty one.
        const bool first = code_ != row_.codpro.str();
        if (first) {
            code_ = row_.codpro.str();
            after_.write(qv::Number(row_.saldoini));
        }
        isFirst_.write(first);
        // Has to be written before the movement is applied. From an opening stock of 7, a purchase
        // of 5 shows 7 and 12, and a sale of 2 after it shows 12 and 10.
        before_.write(after_.read());
        // The label is the only trace of the kind in the row, so labels in the table must stay
        // unique. One that is not found there, such as "Sin Movimiento", leaves the balance as it
        // is.
        const auto kind = std::ranges::find(movementKinds, std::string_view(row_.tipotra.str()), &MovementKind::label);
        if (kind != std::end(movementKinds)) after_.write(after_.read().number + row_.cantidad * kind->direction);
        isStock_.write(complete_ && !product_.tipinv && !product_.procompuesto && !isOpenProduct(product_));
    }

  private:
    ReportRun& run_;
    TEMPDETMOV& row_;
    InventML& product_;
    const qv::Variable isFirst_, before_, after_, isStock_;
    std::optional<std::string> code_;
    bool complete_ = true;
};

/** Tells the format what was chosen. */
void showChoice(ReportRun& run, const MovementChoice& choice) {
    // Each kind stands once between bars, even if both sides list it. The bars keep a search for
    // "|FAC|" from matching inside "|DEVxFAC|".
    std::string kinds = "|";
    // Indexed by the side itself, so the sides have to be 0 and 1.
    bool ofSide[2] = {};
    for (const MovementKind& kind : movementKinds) {
        if (!choice.lists(kind)) continue;
        ofSide[kind.side] = true;
        if (kinds.find('|' + std::string(kind.kind) + '|') == kinds.npos) kinds += std::string(kind.kind) + '|';
    }
    const auto setLimits = [&](const char* first, const char* last, const Codes& codes) {
        run.set(first, codes.all ? "" : codes.from.str());
        run.set(last, codes.all ? "" : codes.to.str());
    };
    setLimits("DpDesde", "DpHasta", choice.categories);
    setLimits("ProDes", "ProHasta", choice.products);
    // A chosen warehouse is a single one and serves as both limits.
    run.set("Depodesde", choice.warehouse.all ? "01" : choice.warehouse.from.str());
    run.set("Depohasta", choice.warehouse.all ? "99" : choice.warehouse.from.str());
    run.set("Transac", kinds);
    run.set("TranProv", ofSide[docSide::supplier]);
    run.set("TranCli", ofSide[docSide::customer]);
    run.set("ConSeriales", choice.serials);
    run.set("DetalladoResumido", choice.detailed);
}

}  // namespace

bool MovementChoice::lists(const MovementKind& kind) const {
    // The report of the period has a fixed list and looks at neither allKinds nor the boxes.
    if (ofPeriod) return kind.ofPeriod;
    const auto same = [&](const MovementKind& other) { return std::string_view(other.label) == kind.label; };
    // The boxes follow the order of movementKinds, and the position is found by label. A kind with
    // a label outside the table would index past the end.
    return allKinds || kinds[static_cast<std::size_t>(std::ranges::find_if(movementKinds, same) - movementKinds)];
}

bool MovementChoice::isComplete() const {
    // Kinds with direction 0, such as quotes and transfers, can be left out without changing the
    // balance. Chosen products or categories do not matter either, since they drop whole products
    // and not single rows of one.
    const auto leftOut = [this](const MovementKind& kind) { return kind.direction && !ofPeriod && !lists(kind); };
    return customer.all && supplier.all && warehouse.all && std::ranges::none_of(movementKinds, leftOut);
}

void fillStockMovements(const MovementChoice& choice, DateRange days, const std::function<bool(qv::Date)>& goesOn) {
    MovementFilling(choice, days, goesOn).run();
}

void addStockMovementsHooks(ReportRun& run) {
    closeDeliveryNotesFirst(run);
    // The answers and dates are read when the filling runs, not when the hooks are added, so the
    // run must still exist then.
    run.fill([&run] {
        const MovementChoice& choice = run.answers<MovementChoice>();
        const DateRange days = run.dates();
        showChoice(run, choice);
        FillingProgress progress(run);
        fillStockMovements(choice, days, [&](qv::Date day) { return progress.goesOn(day, days); });
    });
    run.add<UnitBalance>();
}

}  // namespace shop::reports
