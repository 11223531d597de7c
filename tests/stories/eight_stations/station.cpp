/*
 * Plays the user of one shop station: seeded dice choose between selling, ordering, returns,
 * receipts, stock moves and deposits, and draw their details. Sales and orders are written in two
 * drafts that live as long as the station, while returns, receipts and stock documents are built
 * afresh in each work. Attempts to save go through save(), which times the callback and hands its
 * answer to the journal, where an empty text stands for success. Since all draws come from one
 * generator, an added or removed draw changes everything that the same seed does afterwards.
 */
#include "tests/stories/eight_stations/station.h"

#include <algorithm>
#include <sstream>
#include <utility>

#include "cash/rules/movements.h"
#include "data/company/numbers.h"
#include "data/documents/kinds.h"
#include "runtime/store/view.h"
#include "sales/core/copy.h"
#include "sales/core/goods_return.h"
#include "tests/support/shop.h"
#include "tests/support/stock_room.h"

using namespace shop::inventory;
using namespace shop::receivables;
using qv::Number;
using std::chrono::milliseconds, std::chrono::steady_clock;

namespace tests {

// The line is put together first and written with a single insertion, then flushed, so it does not
// wait in the stream's buffer. Tab and line break are the separators that read() splits on, so
// `work` must hold neither and `refusal` no line break.
void Journal::add(const std::string& work, milliseconds took, const std::string& refusal) {
    file_ << work + '\t' + std::to_string(took.count()) + '\t' + refusal + '\n' << std::flush;
}

// A file that cannot be opened gives an empty list, because the first getline fails.
std::vector<Journal::Entry> Journal::read(const std::filesystem::path& file) {
    std::vector<Entry> entries;
    std::ifstream in(file);
    for (std::string line; std::getline(in, line);) {
        std::istringstream fields(line);
        Entry& entry = entries.emplace_back();
        // getline returns the stream behind the first tab, so the number is read from there and
        // reading stops at the second tab.
        std::getline(fields, entry.work, '\t') >> entry.milliseconds;
        // ignore() drops that second tab, which would otherwise begin the refusal. The rest of the
        // line is the refusal: "sale\t12\t" gives 12 and an empty text.
        std::getline(fields.ignore(), entry.refusal);
    }
    return entries;
}

// The time covers all that the callback does, checks and refusals included. If it throws, nothing
// is journaled.
void Station::save(const char* what, const std::function<std::string()>& work) {
    const auto begun = steady_clock::now();
    const std::string refusal = work();
    journal_.add(what, std::chrono::duration_cast<milliseconds>(steady_clock::now() - begun), refusal);
}

void Station::workUntil(steady_clock::time_point end) {
    // The number is the weight of a work. They add up to 15, so sell() comes up in about 5 of 15
    // draws and deposit() in 1 of 15.
    constexpr std::pair<int, void (Station::*)()> works[] = {
        {5, &Station::sell},     {1, &Station::takeOrder}, {1, &Station::sellAnOrder},
        {2, &Station::takeBack}, {2, &Station::collect},   {1, &Station::takeAdvance},
        {1, &Station::charge},   {1, &Station::transfer},  {1, &Station::deposit}};
    std::vector<void (Station::*)()> usual;
    for (const auto& [often, work] : works) usual.insert(usual.end(), static_cast<std::size_t>(often), work);
    while (steady_clock::now() < end) (this->*oneOf(usual))();
    // Runs even if `end` had already passed at the call, so each work is tried at least once. Some
    // of them return without saving when they find nothing to do.
    for (const auto& [often, work] : works) (this->*work)();
    sale_.discard();  // one that another station was faster with
}

void Station::finishWhatTheLastRunLeft() {
    // Works for sales, orders and stock documents alike, as they share recoverable(), resume(),
    // discard() and forget(). A coin is tossed for each document left, not once for the whole
    // list.
    const auto finish = [this](auto& document, const std::function<void()>& save) {
        for (const auto& left : document.recoverable()) {
            if (oneIn(2)) {
                document.resume(left.control);
                save();
                document.discard();  // unless it is saved
            } else {
                document.forget(left.control);
            }
        }
    };
    // A recovered sale goes through pay() and so draws a new way of paying, while an order is
    // saved as it was left.
    finish(sale_, [this] { pay(); });
    finish(order_, [this] { save("order", [this] { return saveSale(order_).refused; }); });
    for (const StockKind* kind : {&stockKind::charge(), &stockKind::transfer()}) {
        StockDocument document(*kind);
        finish(document, [&] { save(kind->word, [&] { return saveStockDocument(document).refused; }); });
    }
}

// Sales

void Station::write(Draft& draft) {
    // One to four lines of one to five pieces each. About one line in five is a kit, and about one
    // in three has a discount of 10%.
    draft.begin();
    Shop::welcome(draft, anyCustomer().codigo.str());
    draft.cpd.codalent = oneOf(warehouses);
    for (int lines = below(4) + 1; lines; --lines)
        draft.put(Shop::typed(draft, oneIn(5) ? kit : oneOf(goods), below(5) + 1, oneIn(3) ? "10%" : "0"));
}

void Station::sell() {
    write(sale_);
    // Zero to two televisions, looked up in the warehouse that write() has just drawn, so write()
    // must come first. The quantity is the number of serials found, which keeps the two equal.
    if (const auto serials = ownTelevisions(sale_.cpd.codalent.str(), below(3)); !serials.empty()) {
        Line line = Shop::typed(sale_, television, std::ssize(serials));
        line.serials = serials;
        sale_.put(line);
    }
    pay();
}

void Station::takeOrder() {
    write(order_);
    save("order", [this] { return saveSale(order_).refused; });
}

/** Whoever took it. */
void Station::sellAnOrder() {
    CpdocuML cpd;
    std::vector<CpdocuML> orders;
    qv::View open(cpd);
    // next() refills the same `cpd`, so each order found is copied into the list before the next
    // one is read.
    open.only(cpd.tipreg, int{shop::docSide::customer}).only(cpd.tiptran, shop::docKind::customerOrder);
    while (open.next()) orders.push_back(cpd);
    if (orders.empty()) return;
    sale_.begin();
    copyDocument(sale_, oneOf(orders), shop::sales::Source::order, false);
    if (!sale_.lines().empty()) pay();
}

/** In cash, on credit, half of it, or with what the customer has paid in advance or signs in bills. */
void Station::pay() {
    Payment payment(sale_);
    if (oneIn(4)) {
        payment.montodes = "5%";
        EXPECT_EQ(payment.discountTyped().why(), "");
    }
    CpdocuML& cpd = sale_.cpd;
    // A draw of 4 matches no case and leaves the amounts as they stand after the discount.
    switch (below(5)) {
        case 0:
        case 1:
            cpd.montopag = oneIn(2) ? (cpd.montopag / 2).rounded(2) : Number();
            EXPECT_EQ(payment.paidTyped().why(), "");
            break;
        case 2:
            // Not more than the sale costs, and the cash falls by the same amount: 100 to pay with
            // 30 in advance gives 30 and 70.
            cpd.montopa = std::min<Number>(sale_.pro.anticipos, cpd.montoefe);
            cpd.montoefe -= cpd.montopa;
            break;
        case 3:
            // Only the bills are rounded. The cash is what remains after subtracting them, so no
            // cent is lost or added when the half is uneven.
            cpd.montogiros = (cpd.montoefe / 2).rounded(2);
            cpd.montoefe -= cpd.montogiros;
            sale_.financing.fecha = sale_.rules.date;
            sale_.financing.bills = planOfBills(cpd.montogiros, 2, sale_.rules.date + 30, 30);
            break;
    }
    save("sale", [this] {
        // The text is empty only if there was neither a refusal nor a question, so a question left
        // open is journaled like a refusal.
        const SavedSale sale = saveSale(sale_, {.orders = SaleAnswers::Consume::consume});
        return sale.refused + sale.question;
    });
}

/** Some lines of any invoice, with the money in cash or half of it as an advance. */
void Station::takeBack() {
    Draft draft(SaleKind::returned, SaleRules::now(SaleVariant::returns));
    GoodsReturn back(draft);
    // below() divides by its limit, so the coming number must not be 0. The draw stays under it,
    // since no invoice has that number yet.
    const int coming = shop::comingNumber(&ParameML::nroinifac);
    const std::vector<CpdocuML> found = sourcesNumbered(SaleKind::returned, std::to_string(below(coming)));
    if (found.empty() || back.open(found.front()).refused()) return;  // all of it has come back
    draft.cpd.coddev = "MD";
    for (std::size_t i = 0; i < back.lines().size(); ++i) {
        // From none up to all that is pending: 3 pending gives 0 to 3.
        const int pieces = below(static_cast<int>(back.lines()[i].pending.whole()) + 1);
        back.setQuantity(i, pieces);
        std::vector<std::string> serials = back.lines()[i].out;
        // A line with more serials than pieces keeps the first ones, as many as there are pieces:
        // three serials and one piece leave one serial.
        if (std::ssize(serials) <= pieces) continue;
        serials.resize(static_cast<std::size_t>(pieces));
        back.setSerials(i, -1, serials);
    }
    if (draft.lines().empty()) return;
    save("return", [&] {
        // A refused check ends the callback before any refund is proposed, and its reason is
        // journaled.
        if (const qv::Verdict verdict = back.check(); verdict.refused()) return verdict.why();
        back.proposeRefund();
        if (oneIn(2)) back.payOut((back.refund().payable / 2).rounded(2));
        const SavedSale sale = saveSale(draft);
        return sale.refused + sale.question;
    });
}

// Money

ProCliML Station::anyCustomer() {
    ProCliML pro;
    pro.tipreg = shop::docSide::customer;
    pro.codigo = oneOf(std::array{"ANA", "OBRAS", "EMBAJADA"});
    // The type and the code have to be set before this, as they say which row to read.
    qv::getOrClear(pro);
    return pro;
}

Receipt Station::receiptOf(const ProCliML& pro) const {
    Receipt receipt;
    receipt.customer = pro.codigo;
    receipt.terms = {"V1", "Abono", sale_.rules.date, {}};
    return receipt;
}

/** One to three documents, each whole or half of it. A single one is also paid from the customer's advances. */
void Station::collect() {
    const ProCliML pro = anyCustomer();
    Receipt receipt = receiptOf(pro);
    receipt.documents = openItemsOf(pro.codigo.str());
    if (receipt.documents.empty()) return;
    // Shuffled before the list is cut, so that the documents kept are a random choice. The minimum
    // stops resize() from adding empty items to a shorter list.
    std::ranges::shuffle(receipt.documents, dice_);
    receipt.documents.resize(std::min(receipt.documents.size(), static_cast<std::size_t>(below(3)) + 1));
    for (OpenItem& item : receipt.documents)
        item.montopag = item.montosal > 1 && oneIn(2) ? (item.montosal / 2).rounded(2) : Number(item.montosal);
    // At most half of the total: 80 in advance on a total of 100 uses 50. It has to be set before
    // net() is read for the cash.
    if (receipt.takesDeductions()) receipt.deductions.advance = std::min<Number>(pro.anticipos, receipt.total() / 2);
    receipt.split.montoefe = receipt.net();
    save("receipt", [&] {
        SaveAttempt attempt;
        return saveReceipt(receipt, attempt).refused;
    });
}

void Station::takeAdvance() {
    Receipt receipt = receiptOf(anyCustomer());
    receipt.mode = Receipt::advance;
    // 1 to 20000 cents, so 0.01 to 200.00, all of it in cash.
    receipt.advanceTaken = receipt.split.montoefe = Number::of("0.01") * (below(20000) + 1);
    save("advance", [&] {
        SaveAttempt attempt;
        return saveReceipt(receipt, attempt).refused;
    });
}

/** All cash of the station's own register, with what others have set aside and not deposited yet. */
void Station::deposit() {
    save("deposit", [this]() -> std::string {
        shop::cash::setAllAside(shop::glo->coduser.str(), shop::cash::PaymentKind::cash);
        const shop::cash::DepositList list = shop::cash::readDepositList();
        // Nothing to deposit answers with an empty text, so the journal shows it like a success.
        if (list.total <= 0) return {};
        Movbanco mov;
        mov.control = shop::GETNUMCONTROL();
        mov.codigo = "B1", mov.tiporef = "DP", mov.referen = name_ + "D" + std::to_string(++deposits_);
        mov.fecha = mov.fechalib = sale_.rules.date;
        mov.beneficiario = shop::glo->nombre.str(), mov.concepto = "Ventas";
        mov.debitos = list.total;
        std::vector<Conbanco> lines(2);
        // Bank is debited and cash credited with the same total, so the entry balances.
        lines[0].cuentacon = "BANCO", lines[0].debitos = list.total;
        lines[1].cuentacon = "CAJA", lines[1].creditos = list.total;
        try {
            storeDeposit(list, mov, lines);
        } catch (const qv::DbError& error) { return error.what(); }
        return {};
    });
}

// Stock

std::vector<std::string> Station::ownTelevisions(const std::string& warehouse, int most) const {
    std::vector<std::string> own = shop::serialsOnHand(television, warehouse);
    // Keeps to the serials that begin with this owner, so no owner's text may begin with that of
    // another.
    std::erase_if(own, [this](const std::string& serial) { return !serial.starts_with(owner_); });
    if (std::ssize(own) > most) own.resize(static_cast<std::size_t>(most));
    return own;
}

// With two warehouses, the destination is the one not drawn. Kinds that deliver take up to three
// televisions on hand, and the others make up new serials, which a running count keeps apart
// within the station.
void Station::move(const StockKind& kind) {
    const std::string from = oneOf(warehouses), to = from == warehouses[0] ? warehouses[1] : warehouses[0];
    std::vector<std::string> serials;
    if (kind.delivers)
        serials = ownTelevisions(from, below(4));
    else
        for (int i = below(4); i; --i) serials.push_back(name_ + "T" + std::to_string(++televisions_));
    std::vector<stockRoom::Item> items;
    for (int lines = below(3) + 1; lines; --lines) items.push_back({oneOf(goods), below(20) + 1});
    if (!serials.empty()) items.push_back({television, std::ssize(serials), serials});
    StockDocument document(kind);
    stockRoom::write(document, kind.delivers ? from + ">" + to : from, items);
    save(kind.word, [&] { return saveStockDocument(document).refused; });
}

}  // namespace tests
