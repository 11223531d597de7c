/*
 * Settles one invoice together with what the customer withholds of it. totalpagoCXC_UNO() reads
 * the invoice and its customer, checks the amount and opens WithholdingsWindow. There the
 * withholdings are edited in withheld_, whose net becomes the proposed payment; accepting that
 * payment opens DetallePagoCompras_UNO(), which divides it among advance, cash, cheque, card and
 * instruments. save() builds a receipt from both parts, has it checked and stores it.
 */
#include <algorithm>

#include "data/company/session.h"
#include "data/company/tax_rates.h"
#include "data/documents/kinds.h"
#include "data/lookups/lookups.h"
#include "receivables/rules/invoice_withholdings.h"
#include "receivables/windows/procedures.h"
#include "receivables/windows/shared_fields.h"
#include "runtime/store/records.h"
#include "sales/totals/split_fields.h"

using namespace ui;
using shop::sales::PaymentSplit;

namespace shop::receivables {

namespace {

constexpr sales::AdvanceWords advanceWords{"El proveedor", "Monto excede del total de anticipo del proveedor.",
                                           "Monto excede del total a pagar."};
constexpr int figureWidth = 110;

/** One invoice with its taxes, what the customer withholds of it, and the net amount that he pays. */
class WithholdingsWindow {
  public:
    WithholdingsWindow(const CpdocuML& invoice, const ProCliML& customer, const qv::Number& amount);
    bool run();

  private:
    void addInvoice();
    void addTaxes();
    void addVatWithheld();
    void addGroup(const char* caption, InvoiceWithholdings::Group which);
    void addPayment();
    void paymentTyped();
    void save();

    CpdocuML invoice_;
    const ProCliML customer_;
    InvoiceWithholdings withheld_;
    // One record for each withholding group, at the same index as in withheld_.group, so a concept
    // picked for one group leaves the others alone.
    ConceptosRet concepts_[InvoiceWithholdings::groups];
    Operaciones ope_;
    CpdocuML split_;  // its CPD:MONTOPAG is the net amount that was split
    Money net_, paid_;
    qv::Text<30> classifier_;
    // Initialised before w_, so the offer of a new day is dealt with before this window is made.
    qv::Date date_ = dateOfNextDocument();
    SaveAttempt attempt_;
    Saved saved_;
    Window w_{"Totalizar pago factura", "totalpagoCXC_UNO"};
    Control *payment_ = nullptr, *classifierField_ = nullptr;
};

WithholdingsWindow::WithholdingsWindow(const CpdocuML& invoice, const ProCliML& customer, const qv::Number& amount)
    : invoice_(invoice), customer_(customer), withheld_(invoice, customer, amount), classifier_(invoice.operaciones) {
    w_.arrowsMove();
    addInvoice();
    addTaxes();
    w_.band();
    addGroup("Tipo Ret. ISLR:", InvoiceWithholdings::incomeTax);
    addGroup("Tipo:", InvoiceWithholdings::other1);
    addGroup("Tipo:", InvoiceWithholdings::other2);
    w_.band();
    addPayment();
    w_.command("&Aceptar", [this] { save(); }).icon("check").main();
    w_.cancel("&Salir");
    w_.computed([this] {
        // The payment follows the net only when the net changes. With a net of 900, a typed 500
        // stays; once a withholding lowers the net to 870, the payment becomes 870. split_ is not
        // touched here and keeps its figures until the payment is accepted again.
        if (net_ != withheld_.net()) paid_ = net_ = withheld_.net();
    });
}

bool WithholdingsWindow::run() {
    w_.run();
    printSaved(saved_, glo->copias);
    return static_cast<bool>(saved_);
}

void WithholdingsWindow::addInvoice() {
    w_.column(2);
    w_.group();
    w_.text("Total Operación :", invoice_.montobru, money).size(figureWidth);
    const auto withRate = [](const char* caption, const qv::Number& rate) {
        // A rate of zero leaves the bare caption; a rate of 5 gives "Descuento global: 5 %".
        return rate ? caption + (" " + rate.plain() + " %") : caption;
    };
    w_.text(withRate("Descuento global:", invoice_.pordes), invoice_.montodes, money).size(figureWidth);
    w_.text(withRate("Recargo global:", invoice_.porflete), invoice_.montoflete, money).size(figureWidth);
    w_.text("Sub total:", invoice_.montosub, money).size(figureWidth);
}

void WithholdingsWindow::addTaxes() {
    w_.column(3);
    w_.group();
    const auto rates = vatRates();
    // These two arrays follow the order of vatRates() and hold three elements, so it may not
    // return more than three rates. The captions show the rates from vatRates(), while the
    // percentage beside the base is the one on the invoice.
    const std::pair<Money*, Money*> lines[] = {{&invoice_.baseimponibleiva, &invoice_.montoimp},
                                               {&invoice_.baseimponibler, &invoice_.montoimpr},
                                               {&invoice_.baseimponiblel, &invoice_.montoimpl}};
    Rate* const invoiceRates[] = {&invoice_.porimp, &invoice_.porimpr, &invoice_.porimpl};
    for (std::size_t rate = 0; rate < rates.size(); ++rate) {
        w_.text(glo->idimpuesto + "(" + rates[rate].plain() + "%)", *lines[rate].second, money).size(figureWidth);
        w_.text("Base imponible", *lines[rate].first, money).size(figureWidth).beside();
        percentBeside(w_, *invoiceRates[rate]);
    }
    const auto further = [this](const qv::TextField& name, Money& amount, Rate& rate) {
        w_.text(name, amount, money).size(figureWidth);
        percentBeside(w_, rate);
    };
    if (dct->actimp2) further(dct->idimpuesto2, invoice_.montoimp2, invoice_.porimp2);
    if (dct->actimp3) further(dct->idimpuesto3, invoice_.montoimp3, invoice_.porimp3);
    if (withheld_.vatOffered) addVatWithheld();
}

void WithholdingsWindow::addVatWithheld() {
    Control& vat = taxEntry(w_, "Retenido", withheld_.vat, [this] { return withheld_.vatTyped(); });
    onBack(vat.size(figureWidth).locked(withheld_.vatRecorded), [this] { w_.close(); });
    percentBeside(w_, withheld_.vat.rate);
}

void WithholdingsWindow::addGroup(const char* caption, InvoiceWithholdings::Group which) {
    ConceptWithholding& group = withheld_.group[which];
    w_.column(1);
    w_.group();
    w_.entry(caption, group.code)
        .size(64)
        .enable(group.offered)
        .locked(group.recorded)
        .lookup(concepts_[which], SeleccConceptosRet)
        .accepted([this, &group, which] { group.propose(concepts_[which], customer_.tipoproveedor, invoice_); });
    // Makes one amount field of the group. `typed` is the recalculation that follows an accepted
    // value: base and rate share one, amount and subtrahend the other, and the total has none, so
    // a typed total changes no other figure. The inner handler outlives this function, so it
    // copies `value` and `typed`; `group` refers to a member of the window.
    const auto figure = [&](const char* name, qv::Variable value, void (ConceptWithholding::*typed)()) -> Control& {
        Control& field = w_.entry(name, value, money).size(figureWidth).enable(group.offered).locked(group.recorded);
        return field.accepted([this, &group, &field, value, typed] {
            if (value.read().asNumber() < 0) w_.refuse(field, negativeAmount);
            if (typed) (group.*typed)();
        });
    };
    figure("Base:", group.base, &ConceptWithholding::baseOrRateTyped);
    figure("%:", group.rate, &ConceptWithholding::baseOrRateTyped);
    figure("Monto:", group.amount, &ConceptWithholding::amountOrSubtrahendTyped);
    figure("Sustraendo:", group.subtrahend, &ConceptWithholding::amountOrSubtrahendTyped);
    figure("Total retenido:", group.total, nullptr);
}

void WithholdingsWindow::addPayment() {
    w_.group();
    payment_ = &w_.entry("Pago:", paid_, money).size(amountWidth).touched();
    // Selecting the field starts from the net again, so a smaller payment typed earlier has to be
    // typed anew.
    payment_->selected([this] { paid_ = withheld_.net(); }).accepted([this] { paymentTyped(); });
    onBack(*payment_, [this] { w_.close(); });
    classifierField_ = &w_.entry("Clasificador:", classifier_).size(160).beside().lookup(ope_, Tipos_Operaciones);
    Control& date = onlyIfMayDate(w_.entry("Fecha registro:", date_, "d06b").beside());
    onBack(date, [this] { w_.focus(*payment_); });
}

void WithholdingsWindow::paymentTyped() {
    // The earlier split is thrown away first, so none of its cheques or cards can remain under a
    // new amount. A payment of zero or less leaves the split empty and opens no detail window.
    // Otherwise the whole amount starts out as cash, and the user goes on to the classifier only
    // if the detail was accepted.
    split_ = CpdocuML();
    if (paid_ <= 0) return;
    split_.montopag = split_.montoefe = paid_;
    w_.focus(DetallePagoCompras_UNO(split_, customer_) ? *classifierField_ : *payment_);
}

void WithholdingsWindow::save() {
    Receipt receipt = withheld_.receipt(split_, date_, classifier_);
    const qv::Complaint complaint = checkReceipt(receipt);
    // The complaint refers to fields of the local receipt, which no entry of the window shows. It
    // is therefore redirected to date_ or paid_, so that the focus can go to an entry that exists.
    const bool ofDate = complaint.isAbout(receipt.terms.date);  // all else goes back to how the payment was made up
    if (!w_.passes({complaint, ofDate ? qv::Variable(date_) : paid_}) || !confirmDate(w_, date_)) return;
    saved_ = saveAndTell([&] { return saveReceipt(receipt, attempt_); });
    if (saved_ || saved_.outdated) w_.close();
}

}  // namespace

bool totalpagoCXC_UNO(const std::string& control, const qv::Number& amount) {
    if (control.empty()) return false;
    CpdocuML invoice;
    invoice.control = control;
    ProCliML customer;
    customer.tipreg = docSide::customer;
    const bool found = qv::get(invoice);
    // The invoice is read first because it supplies the customer's code; if it isn't found, the
    // customer is not read at all.
    customer.codigo = invoice.codigo;
    if (!found || !qv::get(customer))
        message("Error leyendo factura. Error: La factura o su cliente ya no existen.", Icon::error);
    else if (!amount)
        message("Error monto a pagar no puede ser cero. Error: ", Icon::error);
    else if (passes(checkMarkedAmount(amount, invoice.montosal)))
        return WithholdingsWindow(invoice, customer, amount).run();
    return false;
}

// Edits `header` in place and expects the amount to divide in its montopag. The handlers refer to
// local variables, which works because w.run() ends before they go.
bool DetallePagoCompras_UNO(CpdocuML& header, const ProCliML& customer) {
    PaymentSplit split(header, customer);
    const qv::Number advances = split.advances();
    bool applied = false;
    Window w("Detalle pago");
    sales::SplitFields fields(w, split, {});
    w.arrowsMove();
    w.group();
    w.total("A pagar:", header.montopag, money);
    w.group();
    const auto propose = [&] {
        // The advance is the smaller of what the customer has and what is to be paid: 200 of
        // advances against 870 gives 200, 1000 against 870 gives 870. The cash has to be adjusted
        // after that, as it depends on the advance.
        header.montopa = std::min<qv::Number>(advances, header.montopag);
        split.followInCash();
    };
    Control& advance = w.entry("Monto Anticipo:", header.montopa, money).size(amountWidth).touched();
    advance.showIf([&] { return applied; }).selected([&] {
        if (!header.montopa) propose();
    });
    advance.accepted([&] {
        const qv::Verdict verdict = sales::checkAppliedAdvance(header.montopa, advances, header.montopag, advanceWords);
        if (!w.passes({verdict, header.montopa})) return propose();
        split.followInCash();
        w.refresh();
        // If the advance leaves nothing for cash, the focus is not sent to the cash field.
        if (header.montoefe) w.focus(fields.amountField(PaymentSplit::cash));
    });
    onBack(advance, [&] { w.close(); });
    onBack(fields.addCash(), [&] { w.close(); });
    fields.addCheque();
    fields.addCard();
    fields.addInstrument(PaymentSplit::instrument1);
    fields.addInstrument(PaymentSplit::instrument2);
    w.command("&Aceptar", [&] { w.close(true); }).icon("check").main();
    w.cancel("Cancelar");
    w.opened([&] {
        // Until this is answered with yes, `applied` is false and the advance field stays hidden;
        // the refresh makes the answer visible.
        applied = advances > 0 && sales::askToApplyAdvances(advances, advanceWords);
        w.refresh();
    });
    return w.run();
}

}  // namespace shop::receivables
