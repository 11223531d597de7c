// A month of orders, sales, returns, receipts and notes drawn by chance: every part of the program tells the same sums. For another month,
// set QUORVIS_RANDOM_SEED.
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <random>
#include <set>

#include "addons/kelbadds.h"
#include "data/company/period.h"
#include "data/documents/kinds.h"
#include "data/documents/summary.h"
#include "data/products/codes.h"
#include "data/tables/tiposdevolucion.h"
#include "receivables/rules/bills.h"
#include "receivables/rules/credit_note.h"
#include "receivables/rules/entered_document.h"
#include "receivables/rules/receipt.h"
#include "runtime/store/view.h"
#include "sales/core/copy.h"
#include "sales/core/goods_return.h"
#include "sales/fiscal/issued_document.h"
#include "sales/fiscal/receipt.h"
#include "tests/stories/shop_sums/shop_sums.h"
#include "tests/support/books.h"
#include "tests/support/hardware_store.h"
#include "tests/support/stock_room.h"
#include "tests/support/till.h"
#include "tests/system/system.h"

using qv::Number;
using tests::agree;

namespace {

// Order matters: takeBackUnnamed draws from the first five alone, so KIT, INSTALAR and CASA, which
// close the list, stay out of returns without an invoice. Each name must be a stored product
// before the constructor stocks the shelves. CLAVO, CASA and INSTALAR are added there.
constexpr const char* goods[] = {"CABLE", "PINTURA", "LICOR", "SEMILLA", "CLAVO", "KIT", "INSTALAR", "CASA"};

class RandomMonth : public Till {
  protected:
    RandomMonth() {
        connectFiscalPrinter();
        createTheOthers();
        tests::Books().setUp(true, true);
        // write draws quantities such as 0.335 and 1.005, so the company must keep three decimals.
        setCompany([](ParameML& par) { par.maskdeccant = "@n-12.3", par.actimp2 = true; });
        dct->idimpuesto2 = company().idimpuesto2;
        dct->actpagcxc = dct->actnccxc = dct->actndcxc = dct->actfaccxc = dct->usacaja = true;
        dct->cambiafeccierred = true;  // at the end each day is closed
        glo->imppor = 16;
        ConfigFiscal cfi;
        cfi.codigo = "1";
        qv::get(cfi);
        cfi.modeloimpfiscal = 40;
        qv::update(cfi);
        TiposDevolucion reason;
        reason.coddev = reason.nombre = "MD";
        add(std::move(reason));
        tests::addHardwareStore();
        InventML nail = product("CLAVO", Number::of("0.07"), 0);
        nail.pvpporescala = true;  // from the third one on they cost less
        // One or two pieces fall in the first scale, 3 to 99 in the second. typedAtScale draws 1
        // to 4 pieces and so lands on both sides of the step.
        nail.descala1 = 1, nail.hescala1 = 2, nail.descala2 = 3, nail.hescala2 = 99;
        add(std::move(nail));
        add(product("CASA", Number::of("987654321.99"), 0));
        InventML liquor = stored("LICOR"), work = product("INSTALAR", 45, 0);  // which costs half as much
        liquor.imppor2 = 10;
        qv::update(liquor);
        // A nonzero tipinv keeps this product out of the stock charge at the end of the
        // constructor.
        work.tipinv = 1;
        add(std::move(work));
        dct->porretimpcli = 75;
        // OBRAS and ANA withhold 75 and 100 percent of the VAT, and 2 percent for the income tax,
        // which withhold reads back from porret. EMBAJADA, the third customer drawn, keeps the
        // settings it already has.
        for (const auto& [code, vatWithheld] : {std::pair("OBRAS", 75), {"ANA", 100}}) {
            ProCliML special;
            special.tipreg = docSide::customer, special.codigo = code;
            qv::get(special);
            special.conespecial = special.calcimpuesto = true;
            special.porretimp = vatWithheld, special.porret = 2;
            qv::update(special);
        }
        tests::stockRoom::signInStorekeeper();
        // Runs after all products exist and the storekeeper is signed in. 900 pieces of each
        // stocked product go to warehouse 01, from which moveStock also discharges and transfers.
        for (const char* code : goods)
            if (!stored(code).tipinv && !stored(code).procompuesto)
                tests::stockRoom::record(inventory::stockKind::charge(), "01", {{code, 900}});
    }

    // TZ belongs to the whole process, so the zone found at construction is put back for the tests
    // that follow.
    ~RandomMonth() override { setTimeZone(zone_); }

    static void setTimeZone(const std::string& zone) {
        tests::setVariable("TZ", zone);
        // The C library keeps its own copy of the zone; without tzset, functions such as
        // localtime_r may go on using the old one.
        tzset();
    }
    /** Moves the clock on the wall to so many minutes after midnight: the station is somewhere else on earth. */
    static void setClock(int minutes) {
        constexpr int day = 24 * 60 * 60;
        const int ahead = static_cast<int>((minutes * 60 - std::time(nullptr) % day + day) % day);
        char zone[32];
        // In a POSIX zone the sign is turned round: a minus means ahead of UTC. To show noon when
        // it is 15:00 UTC, ahead is 43200 - 54000 + 86400 = 75600 seconds, which gives
        // MES-21:00:00, noon of the next day.
        std::snprintf(zone, sizeof zone, "MES-%02d:%02d:%02d", ahead / 3600, ahead / 60 % 60, ahead % 60);
        setTimeZone(zone);
    }

    /** The days go by, and there are three stations, which work around midnight, too. */
    void step() {
        // Half of the steps are at noon, the others ask for a minute from -20 to 19, that is 23:40
        // to 00:19. Documents take their date from fechaproceso and not from this clock, so both
        // can name different days.
        setClock(below(2) ? 12 * 60 : below(40) - 20);
        // One step in six moves on to the next day. The end of the month is the limit, since the
        // sums at the end are asked for a single month.
        if (!below(6)) dct->fechaproceso = std::min(dct->fechaproceso + 1, endOfMonth(dct->fechaproceso));
        // issue picks the serial and the program folder by this station, and the closings at the
        // end are asked for the same three: 01, 02 and 03.
        dct->estacion = "0" + std::to_string(1 + below(3));
        // The cases are weights out of 25: five collect, four sell (6 to 9, by default), three
        // fulfil what was promised, and so on. A new case takes its share from the sales unless
        // the limit grows too. Some actions do nothing when there is no document to work on yet.
        switch (below(25)) {
            case 0:
                return deliver();
            case 1:
                return moveStock();
            case 2:
            case 3:
                return takeBack(sold_, false);
            case 4:
            case 5:
            case 22:
            case 23:
            case 24:
                return collect();
            case 10:
                return finance();
            case 11:
            case 12:
                return credit();
            case 13:
                return debit();
            case 14:
                return enterInvoice();
            case 15:
            case 16:
                return promise();
            case 17:
            case 18:
            case 19:
                return fulfil();
            case 20:
                return takeBack(delivered_, true);
            case 21:
                return takeBackUnnamed();
            default:
                return sell();
        }
    }

    /** The second tax is on drinks alone. */
    static SaleRules rules() {
        SaleRules taxed = Shop::rules();
        taxed.tax2 = true;
        // Read anew at each call, so a draft begun after step has changed the day gets the new
        // one.
        taxed.date = dct->fechaproceso;
        return taxed;
    }

    // Gives 0 to limit - 1; the limit must be above zero. As a condition, below(4) holds three
    // times in four and !below(4) once in four. The plain remainder of mt19937 gives the same
    // numbers for a seed with any standard library, while the standard distributions may differ.
    // One draw more or less changes all that follow it.
    int below(int limit) { return static_cast<int>(chance_() % static_cast<unsigned>(limit)); }
    template <class All>
    auto oneOf(const All& all) {
        // The result is a copy, so it stays valid when the caller then adds to the same list, as
        // fulfil does. An empty list would divide by zero: callers check for that first.
        return all[static_cast<std::size_t>(below(static_cast<int>(std::size(all))))];
    }
    std::string customer() {
        static constexpr const char* codes[] = {"OBRAS", "ANA", "EMBAJADA"};
        return oneOf(codes);
    }

    // What the day's summary has as paid and as owed. sell takes it before and after saving, and
    // the difference must be the new sale.
    static Number paidAndOwed() {
        const Summary day = summaryOf(docSide::customer, rules().date, rules().date);
        return day.cash + day.credit;
    }

    // Fills a draft with one to five lines. A discount of 100% makes a line worth nothing, so a
    // whole document can come to zero; giveDiscount and promise allow for that. Values listed
    // twice are drawn twice as often.
    void write(Draft& draft, const std::string& buyer) {
        static constexpr const char *quantities[] = {"1", "2", "3", "7", "0.335", "1.005"},
                                    *discounts[] = {"0", "0", "10%", "3%", "0.01", "100%"};
        welcome(draft, buyer);
        for (int lines = 1 + below(5); lines; --lines)
            draft.put(typed(draft, oneOf(goods), Number::of(oneOf(quantities)), oneOf(discounts)));
    }
    void giveDiscount(Payment& payment, const Draft& draft) {
        static constexpr const char* global[] = {"0", "0", "5%", "13.33%", "0.01", "100%"};
        // Below a gross of 1, as with a few CLAVO at 0.07, the draft gets no global discount.
        payment.montodes = draft.totals().gross < 1 ? "0" : oneOf(global);
        ASSERT_EQ(payment.discountTyped().why(), "");
    }

    // The steps build on each other: the discount settles the total, then come the tax withheld
    // and the sum paid, and at last that sum is split among the means of payment.
    void sell() {
        Draft draft(SaleKind::invoice, rules());
        write(draft, customer());
        Payment payment(draft);
        giveDiscount(payment, draft);
        if (below(2)) payment.vatWithheld.text = "0";  // he withholds it when he pays the rest
        ASSERT_EQ(payment.taxWithheldTyped().why(), "");
        static constexpr const char* shares[] = {"0", "0.37", "1", "1", "1.5"};
        // Of a total of 100.00 the customer pays nothing, 37.00, all of it or 150.00. Less than
        // the total leaves a debt, more than the total calls for change.
        draft.cpd.montopag = (draft.cpd.montotot * Number::of(oneOf(shares))).rounded(2);
        ASSERT_EQ(payment.paidTyped().why(), "");
        if (below(2)) payment.offerIncomeTax();
        if (draft.cpd.montoret) draft.cpd.codret = "SERV";
        // Both are read before the split below alters the amounts they come from.
        const Number third = (draft.cpd.montoefe / 3).rounded(2), advances = payment.advances();
        // 0, 1 and 2 move a third to montotar, to an advance or to bills; 3 to 6 leave it in
        // montoefe. A sale with change, or with too little to divide, gets 6.
        const int how = draft.cpd.cambio == 0 && third > 0 ? below(6) : 6;
        // With change, half of the sales move the whole sum to montotar or montoche instead of a
        // third, so montoefe ends at zero.
        if (draft.cpd.cambio != 0 && below(2))
            (below(2) ? draft.cpd.montotar : draft.cpd.montoche) = draft.cpd.montoefe;
        if (how == 0) draft.cpd.montotar = third, draft.cpd.numtar = "4111", draft.cpd.codtar = "01";
        // No more than the customer has in advances; without any, this part is zero.
        if (how == 1) draft.cpd.montopa = std::min(third, advances);
        if (how == 2) {
            draft.cpd.montogiros = third;
            draft.financing.fecha = rules().date;
            draft.financing.bills = planOfBills(third, 2, rules().date + 30, 30);
        }
        // montoefe keeps what the other means left, so the parts still add up to the sum paid: of
        // 100.00 with a third of 33.33 in montotar, 66.67 stay. It must come after every branch
        // above and before the sale is saved.
        draft.cpd.montoefe -= draft.cpd.montotar + draft.cpd.montoche + draft.cpd.montopa + draft.cpd.montogiros;
        // Must be read before saveSale, or the new sale would already be in it.
        const Number before = paidAndOwed();
        const SavedSale sale = saveSale(draft);
        ASSERT_EQ(sale.refused, "");
        // Compared with the header as it was stored, not with the draft.
        ASSERT_EQ(Money(paidAndOwed() - before).text(), headerOf(sale.control).montosub.text()) << "paid or owed";
        issue(sale.control);
        sold_.push_back(sale.control);
    }

    /** A delivery note, some with prices, some without and some with those of a quote. Half of them are invoiced. */
    void deliver() {
        Draft note(SaleKind::deliveryNote, rules());
        note.rules.notesWithoutPrice = below(2);
        welcome(note, "OBRAS");
        if (below(2)) copyDocument(note, quoted(), Source::quote, false);
        for (int lines = 1 + below(3); lines; --lines) {
            Line line = typedAtScale(note);
            // The price is taken off after typing, so the total and the tax of the line have to be
            // worked out again before it is put in the draft.
            if (note.rules.notesWithoutPrice) line.det.precosuni = 0;
            totalLine(line.det);
            taxLine(line.det);
            note.put(line);
        }
        // The quote is kept, so it is not used up by the note; the check below expects neither a
        // refusal nor a question.
        const SavedSale delivered = saveSale(note, {.quotes = SaleAnswers::Consume::keep});
        ASSERT_EQ(delivered.refused + delivered.question, "");
        // The half that stays without invoice is entered in no list, so later steps do not return
        // or invoice these notes by chance.
        if (below(2)) return;
        Draft draft(SaleKind::invoice, rules());
        copyDocument(draft, headerOf(delivered.control), Source::deliveryNote, false);
        Money expected;
        // Works out each price anew from the product, since the note may have been saved with
        // prices of zero. The invoice has to find the same sum by itself.
        for (const Line& line : draft.lines()) expected += line.det.cantidad * priceOf(line.det);
        ASSERT_EQ(draft.totals().gross.text(), expected.text()) << "all that was delivered has its price";
        Payment(draft).payAll();
        const SavedSale sale = saveSale(draft);
        ASSERT_EQ(sale.refused, "");
        issue(sale.control);
        sold_.push_back(sale.control);
    }

    // control finds the document again, buyer keeps fulfil from mixing customers, and source tells
    // copyDocument what it copies from. Entries are not taken out of promised_ once used, so
    // whoever reads one must look whether its document still exists.
    struct Promise {
        std::string control, buyer;
        Source source;
    };
    /** An order, a quote, a held invoice or a delivery note. Its goods are sold later, in parts. */
    void promise() {
        // A held invoice has the same kind as a normal one, so it is the source, not the kind,
        // that decides between holdSale and saveSale.
        static constexpr std::pair<SaleKind, Source> kinds[] = {{SaleKind::order, Source::order},
                                                                {SaleKind::deliveryNote, Source::deliveryNote},
                                                                {SaleKind::quote, Source::quote},
                                                                {SaleKind::invoice, Source::held}};
        const auto [kind, source] = oneOf(kinds);
        Draft draft(kind, rules());
        const std::string buyer = customer();
        write(draft, buyer);
        Payment payment(draft);
        giveDiscount(payment, draft);
        // An invoice that comes to nothing is thrown away instead of held, and is not entered as
        // promised.
        if (source == Source::held && !draft.totals().gross) return draft.discard();
        const SavedSale saved = source == Source::held ? holdSale(draft) : saveSale(draft);
        ASSERT_EQ(saved.refused + saved.question, "");
        promised_.push_back({saved.control, buyer, source});
        // A delivery note is in both lists: fulfil may invoice it and takeBack may return goods on
        // it.
        if (source == Source::deliveryNote) delivered_.push_back(saved.control);
    }

    /** The customer takes fewer of some lines, and none of others. */
    void keepSome(Draft& draft) {
        // Walks over a copy, because remove and put change the draft's own lines during the loop.
        for (Line line : std::vector(draft.lines())) {
            // 0 removes the line unless it is the last one left, 1 cuts its quantity, 2 and 3
            // leave it alone. Lines with parts may be removed but are not cut.
            const int what = below(4);
            if (!what && draft.lines().size() > 1) draft.remove(line.det.fechora.str());
            if (what != 1 || !line.parts.empty()) continue;
            // 3 pieces become 1.2 and 0.335 becomes 0.134. What is left can be cut again by a
            // later call, so the lower limit keeps a tiny quantity from being rounded to zero.
            line.det.cantidad = std::max<Number>((line.det.cantidad * Number::of("0.4")).rounded(3), Number(1, 3));
            totalLine(line.det);
            taxLine(line.det);
            draft.put(line);
        }
    }

    /** What one customer was promised, with one document or several, is invoiced, or first delivered. */
    void fulfil() {
        if (promised_.empty()) return;
        const Promise first = oneOf(promised_);
        // A delivery note is not delivered again but invoiced; of the other sources, one in three
        // is delivered first.
        const bool delivers = first.source != Source::deliveryNote && !below(3);
        Draft draft(delivers ? SaleKind::deliveryNote : SaleKind::invoice, rules());
        // The document drawn is tried for certain, each other one of the same buyer once in three
        // times. A delivery takes no goods from delivery notes, as those have already gone out.
        for (const Promise& each : promised_) {
            if (each.buyer != first.buyer || (delivers && each.source == Source::deliveryNote)) continue;
            if (each.control != first.control && below(3)) continue;
            CpdocuML source;
            source.control = each.control;
            // Leaves out documents that are no longer stored or are marked as returned. If none
            // remains, the draft has no lines and the method ends below.
            if (qv::get(source) && !source.devuelta) copyDocument(draft, source, each.source, below(2));
        }
        if (draft.lines().empty()) return;
        if (below(2)) keepSome(draft);
        Payment payment(draft);
        if (!delivers && below(2)) draft.cpd.montopag = 0;
        ASSERT_EQ(payment.paidTyped().why(), "");
        using enum SaleAnswers::Consume;
        // Orders are used up by the sale, quotes half of the time; a quote that is kept can be
        // drawn and sold again.
        const SavedSale sale = saveSale(draft, {.orders = consume, .quotes = below(2) ? consume : keep});
        ASSERT_EQ(sale.refused + sale.question, "");
        if (!delivers) {
            issue(sale.control);
            return sold_.push_back(sale.control);
        }
        // The new note takes the place of what it delivered, so a later step can invoice it or
        // take goods back on it.
        promised_.push_back({sale.control, first.buyer, Source::deliveryNote});
        delivered_.push_back(sale.control);
    }

    /** Goods come back without their invoice. What is not paid out is an advance. */
    void takeBackUnnamed() {
        Draft draft(SaleKind::returned, rules());
        welcome(draft, "ANA");
        // One piece and two pieces from the first five goods; both draws may give the same one.
        draft.put({typed(draft, goods[below(5)], 1), typed(draft, goods[below(5)], 2, "3%")});
        Payment payment(draft);
        giveDiscount(payment, draft);
        if (below(2)) draft.cpd.montopag = (draft.cpd.montotot * Number::of("0.4")).rounded(2);
        ASSERT_EQ(payment.paidTyped().why(), "");
        const SavedSale sale = saveSale(draft);
        ASSERT_EQ(sale.refused, "");
        issue(sale.control);
    }

    /** The pieces that orders have reserved are those that are left of them. */
    static tests::Sum reserved() {
        // products is filled first and then decides which order lines count, so composed products
        // are left out on both sides alike.
        tests::Amounts products, orders;
        for (const char* code : goods)
            if (!stored(code).procompuesto) products[code] = stored(code).canreservada;
        DetMovML det;
        qv::View lines(det);
        for (lines.only(det.tiptran, docKind::customerOrder); lines.next();)
            if (products.contains(det.codpro.str())) orders[det.codpro.str()] = orders[det.codpro.str()] + det.cantidad;
        return {"reserved", {{"products", products}, {"orders", orders}}};
    }

    // det is a copy, so the caller's line keeps its own price. The quantity must be set
    // beforehand, as scaleLine chooses the scale by it.
    static Number priceOf(DetMovML det) {
        const InventML inv = stored(det.codpro.str());
        det.precosuni = inv.precio1;
        if (inv.pvpporescala) scaleLine(det, inv);
        return det.precosuni;
    }
    Line typedAtScale(Draft& draft) {
        Line line = typed(draft, oneOf(goods), 1 + below(4));
        line.det.precosuni = priceOf(line.det);
        totalLine(line.det);
        taxLine(line.det);
        return line;
    }
    // Saves a new quote with one line for OBRAS, the customer of deliver, and gives back its
    // stored header. It returns a value, so the ASSERT macros, which need a void method, cannot be
    // used here.
    CpdocuML quoted() {
        Draft quote(SaleKind::quote, rules());
        welcome(quote, "OBRAS");
        quote.put(typedAtScale(quote));
        return headerOf(saveSale(quote).control);
    }

    // warehouses and kinds share one index: the third kind is the transfer, and its entry names
    // both warehouses. Both lists have to change together.
    void moveStock() {
        static constexpr const char* warehouses[] = {"01", "01", "01>02"};
        const int kind = below(3);
        const inventory::StockKind* const kinds[] = {
            &inventory::stockKind::charge(), &inventory::stockKind::discharge(), &inventory::stockKind::transfer()};
        ASSERT_EQ(tests::stockRoom::record(*kinds[kind], warehouses[kind], {{"CABLE", 3}, {"LICOR", 2}}).refused, "");
    }

    /** Goods come back on one of these invoices or delivery notes. */
    void takeBack(const std::vector<std::string>& documents, bool ofNote) {
        if (!documents.empty()) takeBack(oneOf(documents), ofNote, !below(4));
    }
    void takeBack(const std::string& control, bool ofNote, bool everything) {
        SaleRules ofReturns = rules();
        // Replaces just the part that SaleRules inherits from SaleSwitches; what SaleRules itself
        // declares keeps the values that rules() gave.
        static_cast<SaleSwitches&>(ofReturns) = switchesOf(SaleVariant::returns);
        Draft draft(returnKind(docSide::customer, ofNote), ofReturns);
        GoodsReturn back(draft);
        // A refusal here is no failure: a document stays in its list after a return, so it may be
        // drawn again with nothing left to give back.
        if (!back.open(headerOf(control)).ok()) return;
        if (everything) back.returnEverything();
        for (std::size_t line = 0; line < back.lines().size() && !everything; ++line) {
            const Number pending = back.lines()[line].pending;
            // The first line is set each time and the others half of the time. Two times in three
            // at most one piece comes back: of 7 pending 1, of 0.335 all.
            if (!line || below(2)) back.setQuantity(line, below(3) ? std::min<Number>(pending, 1) : pending);
        }
        draft.cpd.coddev = "MD";
        // The refund is proposed after the quantities are set. Half of the time 40 percent of the
        // payable sum is then paid out: 20.00 of 50.00.
        back.proposeRefund();
        if (below(2)) back.payOut((back.refund().payable * Number::of("0.4")).rounded(2));
        ASSERT_EQ(back.checkRefund().why(), "");
        const SavedSale sale = saveSale(draft);
        ASSERT_EQ(sale.refused, "");
        // Returns on delivery notes get no fiscal receipt, so they do not touch withheld_ either.
        if (!ofNote) issue(sale.control);
    }

    /** The first two stations print through one folder with one serial; the third one has a printer of its own. */
    void issue(const std::string& control) {
        const std::string station = dct->estacion.str(), serial = station == "03" ? "P3" : "P1";
        setting("SerialFiscal", serial, "Sistemas");
        printer_.home = spool_.path / station;
        std::filesystem::create_directories(printer_.home);
        std::ofstream(printer_.home / "KelbAdds.ini") << "Carpeta=" << host::fromPath(spool_.path) << '\n';
        const Issued receipt = issueReceipt(control, SaleSwitches(), printer_);
        ASSERT_EQ(receipt.refused, "");
        // insert tells whether the pair is new. The serial is part of the key, so P1 and P3 may
        // both give number 1, but stations 01 and 02 must share one series.
        EXPECT_TRUE(receipts_.insert(serial + " " + std::to_string(receipt.number)).second)
            << serial << " gave the number " << receipt.number << " twice";
        const CpdocuML document = headerOf(control);
        EXPECT_EQ(document.serialimp, serial);
        // Invoices add their withheld VAT; the other documents that come here are returns and take
        // theirs off. This sum is kept apart from the program's books to be compared with them at
        // the end.
        withheld_ += document.tiptran == docKind::invoice ? Number(document.montoretimp) : -document.montoretimp;
    }

    /** Each station has a program folder of its own, where the drivers remember their receipts. */
    struct StationPrinter : Caller {
        std::filesystem::path home;
        std::string call(Function function, const std::string& request) override {
            // The folder is set before each call, so a change of home by issue counts from the
            // next call on.
            _IfCarpeta(host::fromPath(home).c_str());
            return Caller::call(function, request);
        }
    };

    /** Some of a customer's documents, each for all that it owes or for a part. */
    std::vector<receivables::OpenItem> someOpen(const std::string& code, bool bills) {
        std::vector<receivables::OpenItem> marked;
        for (receivables::OpenItem& item : receivables::openItemsOf(code)) {
            // The first item that fits is taken, each further one once in three times. The result
            // is therefore empty only if the customer has no open item of the kinds allowed.
            if ((!bills && item.tiptran == docKind::bill) || (!marked.empty() && below(3))) continue;
            item.montopag = below(2) ? Number(item.montosal) : (item.montosal * Number::of("0.61")).rounded(2);
            if (!item.montopag) item.montopag = item.montosal;
            marked.push_back(item);
        }
        return marked;
    }

    void credit() {
        receivables::CreditNote note;
        note.customer.tipreg = docSide::customer;
        note.customer.codigo = customer();
        ASSERT_TRUE(qv::get(note.customer));
        note.documents = someOpen(note.customer.codigo.str(), true);
        if (note.documents.empty()) return;
        note.terms = {"V1", "Rebaja", rules().date, {}};
        note.inBook = below(5);
        // Withholding is tried for one in six of the notes in the book. It comes before
        // proposeVat, since it may lower the amounts marked.
        if (note.inBook && !below(6)) withholdWith(note);
        note.proposeVat();
        if (note.stillSold().refused()) return;  // these bills are paid with the advance of a return
        receivables::SaveAttempt attempt;
        ASSERT_EQ(saveCreditNote(note, attempt).refused, "");
        // Such a note is itself withheld VAT, so its whole amount goes into the test's own sum,
        // once it has been saved.
        if (note.asWithholding) withheld_ += markedTotal(note.documents);
    }

    /** The note stands for the VAT that its documents still hold, if each has some. */
    static void withholdWith(receivables::CreditNote& note) {
        const std::vector<receivables::OpenItem> marked = note.documents;
        for (receivables::OpenItem& item : note.documents) {
            const receivables::Withholdable most =
                receivables::withholdableOf(headerOf(item.control.str()), item.montopag);
            // With 61.00 marked and 12.00 of VAT left, 12.00 remain marked. Without VAT left the
            // amount is not touched, and checkWithheld then judges the note as a whole.
            if (most.vatLeft) item.montopag = std::min<Number>(item.montopag, most.vatLeft);
        }
        note.asWithholding = note.checkWithheld().ok();
        // The loop has lowered some amounts, so a note that fails the check gets its first ones
        // back and goes on as a plain credit note.
        if (!note.asWithholding) note.documents = marked;
    }

    /** One that was written by hand, on paper. */
    void enterInvoice() {
        receivables::EnteredDocument invoice(receivables::EnteredDocument::invoice);
        ProCliML pro;
        pro.tipreg = docSide::customer, pro.codigo = "OBRAS";
        ASSERT_TRUE(qv::get(pro));
        invoice.begin(pro);
        // The counter gives each paper invoice a number of its own: M-1, M-2 and so on.
        invoice.number = "M-" + std::to_string(++manual_);
        invoice.description = "Talonario";
        invoice.amount = Number::of("120.55");
        ASSERT_EQ(invoice.amountTyped().why(), "");
        invoice.base[0] = Number::of("100.10");
        ASSERT_EQ(invoice.baseTyped(0).why(), "");
        receivables::SaveAttempt attempt;
        ASSERT_EQ(saveEntered(invoice, attempt).refused, "");
        // Read after the amount and the base were entered, and added only when saving was not
        // refused.
        withheld_ += invoice.withheld.amount;
    }

    void debit() {
        receivables::EnteredDocument note(receivables::EnteredDocument::debitNote);
        ProCliML pro;
        pro.tipreg = docSide::customer, pro.codigo = "OBRAS";
        ASSERT_TRUE(qv::get(pro));
        note.begin(pro);
        note.description = "Flete";
        note.amount = Number::of("77.77");
        ASSERT_EQ(note.amountTyped().why(), "");
        // The base is either the whole amount or a part of it.
        note.base[0] = below(2) ? Number::of("77.77") : Number::of("33.33");
        ASSERT_EQ(note.baseTyped(0).why(), "");
        receivables::SaveAttempt attempt;
        ASSERT_EQ(saveEntered(note, attempt).refused, "");
        withheld_ += note.withheld.amount;
    }

    void finance() {
        const std::string code = customer();
        const auto open = someOpen(code, false);
        if (markedTotal(open) < 1) return;  // too little for three bills
        const qv::Date today = rules().date;
        const Number interest = below(2) ? Number::of("1.23") : Number();
        // The bills cover the marked documents and the interest: 100.00 and 1.23 make 101.23 in
        // three bills, the first due after 30 days.
        const Financing plan{"Cuotas", today, 30, "V1", planOfBills(markedTotal(open) + interest, 3, today + 30, 30)};
        receivables::SaveAttempt attempt;
        ASSERT_EQ(financeDocuments(code, open, plan, attempt).refused, "");
    }

    void collect() {
        receivables::Receipt receipt;
        receipt.customer = customer();
        receipt.terms = {"V1", "Abono", rules().date, {}};
        receipt.documents = someOpen(receipt.customer, true);
        if (receipt.documents.size() > 1 && below(4)) receipt.documents = {oneOf(receipt.documents)};
        // Without open documents, or else one time in four, the receipt is a plain advance of
        // 33.33. The documents are cleared, so what follows must ask takesDeductions before it
        // looks at one.
        if (receipt.documents.empty() || !below(4)) {
            receipt.mode = receivables::Receipt::advance;
            receipt.documents.clear();
            receipt.advanceTaken = Number::of("33.33");
        }
        ProCliML pro;
        pro.tipreg = docSide::customer, pro.codigo = receipt.customer;
        qv::get(pro);
        // Deductions go in one after the other: advance, withheld taxes, then a third of the net
        // as a further one. Each limit is worked out when its turn comes.
        if (receipt.takesDeductions() && below(2))
            receipt.deductions.advance = std::min<Number>(pro.anticipos, receipt.total());
        if (receipt.takesDeductions() && below(4)) withhold(receipt, pro);
        if (receipt.takesDeductions() && receipt.net() > 1 && below(2))
            receipt.deductions.further[0] = {(receipt.net() / 3).rounded(2), {}, {}, below(2) != 0, "Rebaja"};
        // Comes last, because the money received must match the net after every deduction.
        receipt.split.montoefe = receipt.net();
        receivables::SaveAttempt attempt;
        const std::string refused = saveReceipt(receipt, attempt).refused;
        // The advance was drawn without regard to the program's own conditions for it, so this one
        // refusal is accepted; any other fails the test.
        ASSERT_TRUE(refused.empty() || has(refused, "con ese anticipo")) << refused;
        // A refused receipt changed nothing for the customer, so its VAT is not counted.
        if (refused.empty()) withheld_ += receipt.deductions.vat.amount;
    }

    /** The customer withholds what he can of both taxes, or half of the VAT. */
    void withhold(receivables::Receipt& receipt, const ProCliML& pro) {
        // Needs at least one document and looks at the first alone, even if the receipt pays
        // several.
        const receivables::OpenItem& item = receipt.documents.front();
        const receivables::Withholdable most = receivables::withholdableOf(headerOf(item.control.str()), item.montopag);
        receivables::Deductions& less = receipt.deductions;
        less.vat.amount = std::min<Number>(most.vatLeft, receipt.net());
        if (below(2)) less.vat.amount = less.vat.amount / 2;
        less.incomeTaxBase = most.incomeTaxBase;
        less.incomeTaxRate = Number(pro.porret);
        // A base of 200.00 at 2 percent gives 4.00. The net is asked again here, after the VAT has
        // been entered.
        less.incomeTax = std::min<Number>((most.incomeTaxBase * pro.porret / 100).rounded(2), receipt.net());
        less.incomeTaxConcept = "SERV";
    }

    /**
     * Of a sale that came back whole: its customer got the money back that he gave, and nothing stays withheld. Bills are
     * paid with the advance that such a return leaves, and credited together with those of other sales.
     */
    static void expectUndone(const CpdocuML& sale) {
        if (!sale.devuelta || sale.montogiros) return;
        Money given, vat = sale.montoretimp, incomeTax;
        CpdocuML cpd;
        qv::View notes(cpd, CpdocuML::keycpd11);
        for (notes.only(cpd.controldoc, sale.control.str()); notes.next();) {
            // As soon as one of its notes is tied to a bill, the sale is left unchecked.
            if (!cpd.controlgir.empty()) return;
            if (cpd.tiptran == docKind::paymentOfInvoice || cpd.tiptran == docKind::advanceOnInvoice)
                given += cpd.montotot;
            if (cpd.tiptran == docKind::incomeTaxWithheld) incomeTax += cpd.montotot;
            if (cpd.tiptran == docKind::creditOnInvoice && isWithheldVat(cpd)) vat += cpd.montotot;
            if (cpd.tiptran == docKind::creditOnInvoice && !cpd.comoretimp) vat -= cpd.montoretimp;
        }
        qv::View returns(cpd);
        for (returns.only(cpd.tiptran, docKind::invoiceReturn).only(cpd.controldev, sale.control.str());
             returns.next();) {
            // Money given counts as returned if it was paid out or left as a balance: 100.00
            // given, 40.00 paid out and 60.00 left come to zero.
            given -= cpd.montopagf - cpd.montoret + cpd.montosal;
            vat -= cpd.montoretimp;
            incomeTax -= cpd.montoret;
        }
        // The three sums are compared as one text, so a failure shows all of them at once.
        EXPECT_EQ(given.text() + " " + vat.text() + " " + incomeTax.text(), "0.00 0.00 0.00")
            << sale.numref.str() << " of " << sale.codigo.str();
    }

    /** What credit notes in the tax book gave back of the VAT that was withheld at the sale. */
    static Number withheldGivenBack() {
        Number sum;
        for (const char* kind : {docKind::creditOnInvoice, docKind::creditOnDebitNote, docKind::creditOnBill}) {
            CpdocuML cpd;
            qv::View notes(cpd);
            notes.only(cpd.tiptran, kind).only(cpd.afectalibro, false).only(cpd.comoretimp, false);
            while (notes.next()) sum = sum + cpd.montoretimp;
        }
        return sum;
    }

    // Copied into a string at construction, because the text that getenv points to may change once
    // TZ is set.
    const std::string zone_ = std::getenv("TZ") ? std::getenv("TZ") : "";
    // With the fixed seed each normal run draws the same month. The fixture's constructor draws
    // nothing, so the test can still set another seed before the first step.
    std::mt19937 chance_{1};
    std::vector<std::string> sold_, delivered_;
    std::vector<Promise> promised_;
    int manual_ = 0;
    // Fed by issue, credit, enterInvoice, debit and collect. A new action that withholds VAT must
    // add to it too, or the tax books will not agree at the end.
    shop::Money withheld_;  // VAT, by all customers
    const tests::Folder spool_;
    StationPrinter printer_;
    std::set<std::string> receipts_;
};
ON_BOTH_DATABASES(RandomMonth);

}  // namespace

TEST_P(RandomMonth, AllSumsAgree) {
    const char* const seed = std::getenv("QUORVIS_RANDOM_SEED");
    // atoi gives 0 for text that is no number, and that is then the seed.
    if (seed) chance_.seed(static_cast<unsigned>(std::atoi(seed)));
    for (int steps = 0; steps < 100; ++steps) {
        step();
        // An ASSERT leaves just the method it stands in, and its caller goes on. This check ends
        // the month after the step that failed, before later steps build on it.
        if (HasFatalFailure()) return;
    }
    // About half of the sales come back whole at the end, so that expectUndone has cases to check.
    // It must run before the sums below, which include these returns.
    for (const std::string& sale : sold_)
        if (below(2)) takeBack(sale, false, true);
    for (const std::string& sale : sold_) expectUndone(headerOf(sale));
    EXPECT_TRUE(agree(reserved()));
    const shop::reports::DateRange march{qv::Date(2026, 3, 1), qv::Date(2026, 3, 31)};
    EXPECT_TRUE(agree(tests::salesOf(march)));
    EXPECT_TRUE(agree(tests::notesAndSalesOf(march)));
    tests::Sum books = tests::taxBooks(march);
    // Adds the test's own total as one more source under the same label as in the books. What
    // credit notes gave back is taken off here, since credit does not subtract it from withheld_.
    books.sources.push_back({"customers", {{"VAT withheld", withheld_ - withheldGivenBack()}}, true});
    EXPECT_TRUE(agree(books));
    EXPECT_TRUE(agree(tests::exemptSales(march)));
    EXPECT_TRUE(agree(tests::secondTax(march)));
    EXPECT_TRUE(agree(tests::paidAndOwed(march)));
    EXPECT_TRUE(agree(tests::costOfGoods(march)));
    // From the first day of the shop to the day that the steps reached, for the three stations
    // that step draws.
    EXPECT_TRUE(agree(tests::closingsOf({Shop::rules().date, dct->fechaproceso}, {"01", "02", "03"})));
    EXPECT_TRUE(agree(tests::debts()));
    EXPECT_TRUE(agree(tests::advances()));
    EXPECT_TRUE(agree(tests::moneyOf(march)));
    EXPECT_TRUE(agree(tests::stockSince(march)));
    // Stands last, because the sums above still read the products.
    shop::deleteProduct(oneOf(goods));
    EXPECT_TRUE(agree(tests::taxBooks(march))) << "documents keep their taxes when a product is deleted";
}
