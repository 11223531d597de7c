/*
 * Sets up a shop with the rights, counters, bank, instruments and tax concept that the receivables
 * need, and gives its tests short ways to sell on credit, save receipts and read back what was
 * stored. A typical test sells with invoice(), marks an amount on that document with marked(),
 * saves, and compares rows(), registerRows() and expectAccount() with literal text. The helpers
 * work on the one customer C1. They read from the database at each call, so a record fetched
 * before a saving does not show what that saving changed.
 */
#pragma once
#include <map>

#include "data/tables/bancos.h"
#include "data/tables/cajam.h"
#include "data/tables/conceptosret.h"
#include "data/tables/tipostar.h"
#include "receivables/rules/aging.h"
#include "receivables/rules/bills.h"
#include "receivables/rules/credit_note.h"
#include "receivables/rules/entered_document.h"
#include "reports/reports.h"
#include "runtime/store/view.h"
#include "tests/support/till.h"

namespace shop::receivables {

/** The till's shop with a clerk who has every right of the receivables. Product P costs 100 and 16 of VAT. */
class Office : public Till {
  public:
    Office() {
        dct->actfaccxc = dct->actndcxc = dct->actpagcxc = dct->actnccxc = dct->actgircxc = dct->actimpcxc = true;
        dct->modificavctocxc = dct->modifdescxc = dct->modiffec = dct->usacaja = true;
        dct->valcobrador = "V1";
        dct->porretimpcli = 75;
        glo->imppor = 16;
        add(product("P", 100, 100000));
        // Each series of numbers starts at a value of its own, so the number in an expected row
        // tells which series it came from: receipts start at 000010, advances at 000020, notes
        // about withheld VAT at 000030, and debit notes at 000040 outside the tax book and 000050
        // in it. Changing one of these changes the expected texts of many tests.
        setCompany([](ParameML& par) {
            par.nroinirec = 10;
            par.nroininc = 20;
            par.nro_nc_dev_ventas = 30;
            par.nroinind = 40;
            par.nro_nd_libro_cxc = 50;
        });
        changeCustomer([](ProCliML& pro) { pro.diascre = 30; });
        Bancos ban;
        ban.codigo = "B1";
        ban.nombre = "Banco Nacional de Crédito";
        qv::insert(ban);
        addInstrument("VISA", 0);
        addInstrument("CUP", 5);
        ConceptosRet ret;
        ret.codret = "SERV";
        ret.nombre = "Servicios";
        ret.pnr_porretencion = 3;
        qv::insert(ret);
    }

    static inline const qv::Date today{2026, 3, 10};

    static void addInstrument(const char* code, std::uint8_t function) {
        TiposTar tar;
        tar.codtar = code;
        tar.nombre = std::string("Instrumento ") + code;
        tar.funcion = function;
        qv::insert(tar);
    }

    /** Sells so many of P, and takes only `advance` for them. */
    static SavedSale sellOnCredit(int pieces, const qv::Number& advance = 0) {
        Draft draft(SaleKind::invoice, rules());
        welcome(draft);
        draft.put(typed(draft, "P", pieces));
        Payment payment(draft);
        draft.cpd.montopag = advance;
        EXPECT_EQ(payment.paidTyped().why(), "");
        // Set after paidTyped(), to replace whatever it proposed: the part that is paid comes out
        // of the customer's advances, and none of it in cash. With the default of 0 the whole sale
        // stays owed.
        draft.cpd.montoefe = 0;
        draft.cpd.montopa = advance;
        return saveSale(draft);
    }
    // For a customer who withholds nothing, one piece leaves 116.00 owed and ten leave 1160.00.
    static std::string invoice(int pieces) { return sellOnCredit(pieces).control; }

    static ProCliML customer() {
        ProCliML pro;
        pro.tipreg = 1;
        pro.codigo = "C1";
        qv::get(pro);
        return pro;
    }
    static CpdocuML document(const std::string& control) {
        CpdocuML cpd;
        cpd.control = control;
        qv::getOrClear(cpd);
        return cpd;
    }
    // The item is built from the document as it is now. Once something else is saved against the
    // same document, the item is out of date and has to be marked again.
    static OpenItem marked(const std::string& control, const qv::Number& amount) {
        return openItem(document(control), amount);
    }
    static Terms terms() { return {"V1", "Abono", today, {}}; }

    // All of it is in cash. A test that adds deductions has to lower split.montoefe by as much,
    // since 99 in cash for 100 marked is refused.
    static Receipt inCash(std::vector<OpenItem> documents) {
        Receipt receipt;
        receipt.customer = "C1";
        receipt.documents = std::move(documents);
        receipt.terms = terms();
        receipt.split.montoefe = receipt.total();
        return receipt;
    }
    static Receipt advanceOf(const qv::Number& amount) {
        Receipt receipt = inCash({});
        receipt.mode = Receipt::advance;
        receipt.advanceTaken = receipt.split.montoefe = amount;
        return receipt;
    }
    // A new attempt with each call, so two calls are two savings. A test about repeating one
    // saving must keep its own SaveAttempt and pass it again.
    static Saved trySaving(const Receipt& receipt) {
        SaveAttempt attempt;
        return saveReceipt(receipt, attempt);
    }
    // A refusal fails the test but does not stop it; the caller goes on with whatever `first`
    // holds.
    static CpdocuML saved(const Saved& result) {
        EXPECT_EQ(result.refused, "");
        return result.first;
    }

    /** "PAGxFAC 000010 60.00" for each row of the customer but his invoices, sorted. */
    static std::vector<std::string> rows() {
        std::vector<std::string> all;
        // Credits are negative in a Movement. So debit - credit shows an amount without its sign,
        // while debit + credit, as in expectAccount, gives what is left.
        for (const Movement& row : accountOf("C1").movements)
            if (row.tiptran != "FAC")
                all.push_back(row.tiptran + " " + row.number.str() + " " + Money(row.debit - row.credit).text());
        std::ranges::sort(all);
        return all;
    }
    static CpdocuML rowOf(const char* kind, const char* number) {
        for (const Movement& row : accountOf("C1").movements)
            if (row.tiptran == kind && row.number == number) return document(row.control.str());
        // Marks the test as failed and goes on with an empty document, because ADD_FAILURE does
        // not return.
        ADD_FAILURE() << "no " << kind << " " << number;
        return {};
    }
    /** "CxC 10 0 60.00": kind of document, reference, kind of money and amount of each movement, sorted. */
    static std::vector<std::string> registerRows() {
        std::vector<std::string> all;
        CajaM cam;
        for (qv::View view(cam); view.next();)
            all.push_back(cam.tiptran + " " + cam.numref.str() + " " + std::to_string(cam.tipocobro) + " " +
                          cam.montocobrado.text());
        std::ranges::sort(all);
        return all;
    }

    /** Every way of adding up the account gives this balance and these advances. */
    static void expectAccount(const std::string& balance, const std::string& advances = "0.00") {
        const Account account = accountOf("C1");
        const ProCliML pro = customer();
        EXPECT_EQ(account.totals.movements.text(), balance);
        // The totals kept in the customer's row must agree with the sum of his movements.
        EXPECT_EQ(Money(pro.montodeb - pro.montocre).text(), balance);
        EXPECT_EQ(Money(-account.totals.advances).text(), advances);
        EXPECT_EQ(pro.anticipos.text(), advances);
        const Balances byAge = balancesOf("C1", today);
        EXPECT_EQ(Money(byAge.byAge[0] + byAge.overdue).text(), balance);
        Money scheduled, inNotes;
        for (const AgedBalance& row : agedBalances({}, today)) scheduled += row.montosal;
        EXPECT_EQ(scheduled.text(), balance);
        // Adds up each debt with the rows that point to it: an invoice of 116 and a payment of 60
        // leave 56, which must be the montosal of the invoice. This needs a pass of its own, since
        // the sum is complete only after the last row.
        std::map<std::string, Money> left;
        for (const Movement& row : account.movements) left[row.controldoc.str()] += row.debit + row.credit;
        for (const Movement& row : account.movements) {
            EXPECT_TRUE(row.montosal >= 0);
            // What is left of the advance notes must add up to the advances in the customer's row.
            if (row.tiptran == "N/CxP/A") inNotes += row.montosal;
            if (!row.debit) continue;
            EXPECT_EQ(left[row.control.str()].text(), row.montosal.text()) << row.number.str();
        }
        EXPECT_EQ(inNotes.text(), advances);
    }

    /** A paper that goes nowhere but can be read. */
    struct Paper : print::Output {
        void end(const std::shared_ptr<const print::Pages>& pages, const print::Request&) override {
            for (std::size_t page = 0; page < pages->size(); ++page) text += pages->lines(page) + "\n";
        }
        std::string text;
    };
    static std::string printed(const std::function<void(reports::PrintRequest)>& print) {
        // The request is handed on by value, but its output is shared, so the text still arrives
        // in this paper.
        const auto paper = std::make_shared<Paper>();
        reports::PrintRequest request;
        request.output = paper;
        request.settled = true;
        print(request);
        return paper->text;
    }
    static std::string paperOf(const CpdocuML& cpd) {
        return printed([&](reports::PrintRequest request) { reports::printDocument(cpd.control.str(), request); });
    }
};

using Lines = std::vector<std::string>;

}  // namespace shop::receivables
