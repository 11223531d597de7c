#include <algorithm>
#include <optional>

#include "data/company/session.h"
#include "data/customers/additional.h"
#include "data/customers/customers.h"
#include "data/documents/observations.h"
#include "data/lookups/lookups.h"
#include "data/money.h"
#include "data/tables/operaciones.h"
#include "runtime/store/records.h"
#include "runtime/store/view.h"
#include "runtime/windows/field_rules.h"
#include "runtime/windows/window_options.h"
#include "sales/totals/shared_fields.h"

using namespace ui;

namespace shop::sales {

using namespace paying;
using qv::Number;

namespace {

constexpr const char* titles[] = {"Totalizar facturación", "Totalizar notas de entrega", "Totalizar cotización",
                                  "Totalizar pedidos de cliente", "Totalizar devolución"};  // by SaleKind

/** Totals of any document, how much of it is paid now, its references and dates. */
class FullTotals {
  public:
    explicit FullTotals(Draft& draft);
    SaleEnd run() {
        if (!w_.run()) payment_.reset();
        return end_;
    }

  private:
    void addSums();
    void addTaxes();
    void addTotal();
    void addPayment();
    void addReferences();
    void addRecord(Control& before);
    void addDates();
    void goToFirstField();
    void backTo(Control& field, Control* before, const std::function<void()>& takeBack = {});

    void nameRecord(const ClientesAmpliada& cad);
    bool chooseRecord();
    bool takeRecordText();
    void recordTyped();
    void paidTyped();
    void askAmountAgain();
    bool ensureCredit();
    bool ensureIssueDate();
    void daysTyped();
    void workOutDue();
    bool ensureDueDate();
    bool classifierMissing() const { return dct->operacobliga && cpd_.operaciones.empty(); }
    void save();
    void hold();

    /** Above a till the two columns have to stand beside each other on the smallest screen. 0 is the usual width. */
    int figureWidth() const { return draft_.rules.till ? 96 : 0; }
    bool invoice() const { return draft_.kind == SaleKind::invoice; }
    bool showsAmounts() const { return draft_.kind != SaleKind::deliveryNote || !draft_.rules.notesWithoutPrice; }

    Draft& draft_;
    CpdocuML& cpd_;
    Payment payment_;
    SaleEnd end_;
    Operaciones ope_;
    ClientesAmpliada cad_;  // the customer's additional record that the document names, such as a vehicle
    qv::Text<40> recordText_;
    Money whole_;  // before the discounts and surcharges of the lines
    std::uint8_t copies_ = glo->copias;
    std::optional<std::int32_t> typedDays_;  // of credit; these and a typed due date stay when other fields change
    qv::Date typedDue_;
    Window w_;
    Control *discount_ = nullptr, *withheld_ = nullptr, *paid_ = nullptr, *classifier_ = nullptr, *order_ = nullptr,
            *issued_ = nullptr, *days_ = nullptr, *due_ = nullptr, *hold_ = nullptr, *record_ = nullptr;
};

FullTotals::FullTotals(Draft& draft)
    : draft_(draft), cpd_(draft.cpd), payment_(draft), w_(titles[static_cast<int>(draft.kind)], "TotalFac") {
    w_.arrowsMove();
    w_.column(1);
    addSums();
    addTaxes();
    w_.column(1);
    addTotal();
    addPayment();
    w_.band();
    w_.column(1);
    addReferences();
    w_.column(1);
    addDates();
    w_.command("&Aceptar", [this] { save(); }).icon("check").main();
    if (invoice() && dct->actespera) hold_ = &w_.command("&Guardar", [this] { hold(); }).icon("pause");
    w_.cancel("&Salir");
    w_.opened([this] { goToFirstField(); });
}

void FullTotals::addSums() {
    whole_ = cpd_.montobru + cpd_.montodescuento - cpd_.montorecargo;
    w_.group();
    w_.text("Cliente:", cpd_.nombre);
    if (cpd_.montodescuento || cpd_.montorecargo) {
        w_.text("Sub total:", whole_, money).size(figureWidth()).wide();
        w_.text("Descuentos parciales:", cpd_.montodescuento, money).size(figureWidth()).wide();
        w_.text("Recargos parciales:", cpd_.montorecargo, money).size(figureWidth()).wide();
    }
    w_.text("Sub total:", cpd_.montobru, money).size(figureWidth()).wide();
    discount_ = &discountEntry(w_, draft_, payment_);
    if (!showsAmounts()) discount_->enable(false);
    w_.text("Sub total:", cpd_.montosub, money).size(figureWidth()).wide();
}

void FullTotals::addTaxes() {
    const SaleRules& rules = draft_.rules;
    const auto named = [](const qv::TextField& tax, const Number& rate) {
        return tax.str() + "(" + rate.plain() + "%):";
    };
    const qv::Variable bases[] = {cpd_.baseimponible, cpd_.baseimponibler, cpd_.baseimponiblel},
                       vats[] = {cpd_.montoimp, cpd_.montoimpr, cpd_.montoimpl};
    w_.group();
    for (int i = 0; i < 3; ++i) {
        if (i && !draft_.totals().vat[i].lines) continue;
        w_.text("Base imponible:", bases[i], "n12.2").size(figureWidth());
        w_.text(named(rules.vatName, draft_.totals().vat[i].rate), vats[i], "n12.2").size(figureWidth()).beside();
    }
    if (rules.tax2) w_.text(named(dct->idimpuesto2, cpd_.porimp2), cpd_.montoimp2, money).size(figureWidth());
    if (rules.tax3) w_.text(named(dct->idimpuesto3, cpd_.porimp3), cpd_.montoimp3, money).size(figureWidth());
}

void FullTotals::addTotal() {
    w_.group();
    if (draft_.pro.conespecial) {
        withheld_ = &w_.entry(draft_.rules.vatName.str() + " Retenido:", payment_.vatWithheld.text, "s20");
        withheld_->size(amountWidth).touched().enable(showsAmounts()).accepted([this] {
            if (w_.passes({payment_.taxWithheldTyped(), payment_.vatWithheld.text})) showTotal(cpd_);
        });
        backTo(*withheld_, dct->actdesctoglobal ? discount_ : nullptr, [this] { payment_.vatWithheld.takeBack(); });
        percentBeside(w_, cpd_.porretimp);
    }
    w_.total("Total general:", cpd_.montotot, money);
}

void FullTotals::addPayment() {
    w_.group();
    paid_ = &w_.entry("&Monto a pagar:", cpd_.montopag, money).wide().touched().enable(showsAmounts());
    paid_->accepted([this] { paidTyped(); }).selected([this] {
        payment_.payAll();
        showTotal(cpd_);
    });
    Control* const before = withheld_ ? withheld_ : discount_;
    backTo(*paid_, dct->actdesctoglobal ? before : nullptr, [this] { payment_.payAll(); });
    const auto ofThisTotal = [this] { return payment_.checkTotalPaid().ok(); };
    Control& balance = w_.text("Saldo:", cpd_.montosal, money).size(figureWidth()).wide();
    balance.showIf([this, ofThisTotal] { return !cpd_.cambio && ofThisTotal(); });
    Control& change = w_.total("Cambio:", cpd_.cambio, money).tone(Tone::good);
    change.showIf([this, ofThisTotal] { return cpd_.cambio && ofThisTotal(); });
}

/** Sets where Up, Shift+Tab and Esc lead from a field, and what takes back an amount typed there. Null closes the window. */
void FullTotals::backTo(Control& field, Control* before, const std::function<void()>& takeBack) {
    onBack(field, [this, before, takeBack] {
        if (takeBack) takeBack();
        if (before)
            w_.focus(*before);
        else
            w_.close();
    });
}

void FullTotals::addReferences() {
    w_.group();
    classifier_ = &w_.entry("&Clasificador:", cpd_.operaciones).wide().lookup(ope_, Tipos_Operaciones);
    backTo(classifier_->required(dct->operacobliga), nullptr);
    order_ = &w_.entry("&Orden de compra:", cpd_.odc).wide();
    backTo(*order_, draft_.kind == SaleKind::deliveryNote ? nullptr : paid_);
    addRecord(w_.entry("Nro. control factura:", cpd_.nrocontrolcompra).wide());
}

/** Adds the field that names one of the customer's additional records, by its first text. */
void FullTotals::addRecord(Control& before) {
    if (!glo->usacamposadd) return;
    ClientesAmpliada cad;
    cad.idtablaadicional = cpd_.idtablaadicional;
    const bool isHis = !cad.idtablaadicional.empty() && qv::get(cad) && cad.codigo == cpd_.codigo;
    nameRecord(isHis ? cad : ClientesAmpliada());
    record_ = &w_.entry(withoutMnemonic(additionalName()) + ":", recordText_).wide().touched();
    record_->pick([this] { return chooseRecord(); }).accepted([this] { recordTyped(); });
    backTo(*record_, &before, [this] {
        if (!takeRecordText()) recordText_ = cad_.string01;
    });
}

void FullTotals::nameRecord(const ClientesAmpliada& cad) {
    cad_ = cad;
    cpd_.idtablaadicional = cad.idtablaadicional;
    recordText_ = cad.string01;
}

/** Opens the list of the customer's records at the one that is named, or at the text in the field. */
bool FullTotals::chooseRecord() {
    ClientesAmpliada cad = recordText_ == cad_.string01 ? cad_ : ClientesAmpliada();
    cad.codigo = cpd_.codigo;
    cad.string01 = recordText_;
    if (!Brw_SelecCampoAdd(Request::Select, cad)) return false;
    nameRecord(cad);
    return true;
}

/** Takes the text of one record, and an empty one for none. False: no record has it, or several have. */
bool FullTotals::takeRecordText() {
    if (recordText_ == cad_.string01) return true;
    ClientesAmpliada cad;
    if (!recordText_.empty()) {
        qv::View same(cad);
        same.only(cad.codigo, cpd_.codigo).only(cad.string01, recordText_);
        const qv::View::Page found = same.page({}, qv::View::after, 2);
        if (found.size() != 1) return false;
        same.load(found, 0);
    }
    nameRecord(cad);
    return true;
}

/** Where the text is not enough, the user chooses, or the field is again as it was. */
void FullTotals::recordTyped() {
    if (takeRecordText()) return;
    const UnknownCode unknown(recordText_.str());
    if (chooseRecord()) return;
    recordText_ = cad_.string01;
    w_.focus(*record_);
}

void FullTotals::addDates() {
    w_.group();
    const auto onCredit = [this] { return cpd_.montosal != 0; };
    issued_ = &w_.entry("Fec. Emis/exped:", cpd_.fecemis, "d06b").touched().accepted([this] {
        ensureIssueDate();
        workOutDue();
    });
    backTo(*issued_, invoice() || draft_.kind == SaleKind::returned ? paid_ : nullptr);
    days_ = &w_.entry("Días vencimiento:", cpd_.diasven, "n3").showIf(onCredit).accepted([this] { daysTyped(); });
    due_ = &w_.entry("Fecha vencimiento:", cpd_.fecvenc, "d06b").showIf(onCredit).accepted([this] {
        if (!ensureDueDate()) return;
        cpd_.diasven = cpd_.fecvenc - cpd_.fecemis;
        daysTyped();
        typedDue_ = cpd_.fecvenc;  // another one where so many days were refused
    });
    limitCopies(w_, w_.entry("Copias:", copies_, "n02"), copies_, dct->reimprimeult);
}

void FullTotals::goToFirstField() {
    showTotal(cpd_);
    if (!showsAmounts()) return w_.focus(*order_);
    if (dct->actdesctoglobal) return w_.focus(*discount_);
    w_.focus(withheld_ ? *withheld_ : *paid_);
}

/** Whoever puts the sale away does not pay it: he stays in the field, where the payment still waits for him after "No". */
void FullTotals::paidTyped() {
    if (hold_ && leavesFor(*hold_)) {
        w_.focus(*paid_);
        return w_.post(*hold_);
    }
    if (!w_.passes({payment_.paidTyped(), cpd_.montopag})) return;
    workOutDue();
    if (!ensureCredit() || (cpd_.montopag && !DetallePagoFAC(draft_, payment_))) return askAmountAgain();
    payment_.confirm();
    if (!cpd_.montopag) return;
    showChange(cpd_);
    w_.focus(classifierMissing() ? *classifier_ : *order_);
}

void FullTotals::askAmountAgain() {
    payment_.payAll();
    w_.focus(*paid_);
}

/** A balance stays open only by a user who may give credit, for a customer who has it, and within his limit. */
bool FullTotals::ensureCredit() {
    if (cpd_.montosal && !dct->actcredito) {
        message("Ud no esta autorizado para facturación a crédito.");
        return false;
    }
    return ensureCustomerCredit(draft_, payment_);
}

/** Validates the date of issue. Saving calls it again, because the keys that lead back leave a typed date unchecked. */
bool FullTotals::ensureIssueDate() {
    const bool closes = dct->preguntartotal;
    const qv::Date before = cpd_.fecemis;
    if (inPeriod(cpd_.fecemis)) {
        if (cpd_.fecemis != before) {  // it took the new day
            draft_.rules.date = cpd_.fecemis;
            workOutDue();
        }
        if (dct->modiffec || cpd_.fecemis == draft_.rules.date) return true;
        if (!closes) message("Ud. no está autorizado para modificar la fecha de la transacción.");
        cpd_.fecemis = draft_.rules.date;
    }
    if (closes)
        w_.close();
    else
        w_.focus(*issued_);
    return false;
}

void FullTotals::daysTyped() {
    if (cpd_.diasven < 0 || cpd_.diasven > 999) w_.refuse(*days_, "Días de Vencimiento debe estar entre 0 y 999.");
    if (cpd_.diasven > 365) message("Los días de vencimiento no deben ser mayor a 365.");
    typedDays_ = cpd_.diasven;
    typedDue_ = {};
    workOutDue();
}

/** Works out the due date from the days of credit, or these from a due date that was typed. */
void FullTotals::workOutDue() {
    if (cpd_.montosal && typedDue_)
        cpd_.diasven = typedDue_ - cpd_.fecemis;
    else if (cpd_.montosal && typedDays_)
        cpd_.diasven = *typedDays_;
    cpd_.fecvenc = cpd_.fecemis + cpd_.diasven;
}

bool FullTotals::ensureDueDate() {
    if (!cpd_.montosal || cpd_.fecvenc >= cpd_.fecemis) return true;
    w_.refuse(*due_, "Fecha de vencimiento no puede ser menor a la fecha de emisión o expedición.");
    return false;
}

void FullTotals::save() {
    if (!w_.passes({payment_.checkPayment(), cpd_.montopag}) || !ensureIssueDate() || !ensureDueDate()) return;
    if (classifierMissing()) return w_.refuse(*classifier_, "No ha indicado el clasificador del documento.");
    // Another till may have sold to him meanwhile; after a save without answer, it may be this very sale.
    if (!end_.sale.unanswered && !ensureCredit()) return w_.focus(*paid_);
    if (cpd_.diasven > 365) message("Los días de vencimiento no deben ser mayor a 365.");
    if (glo->observacion && !askObservations(draft_.obs)) return;
    if (goesOnSelling(w_)) return;
    end_ = {saveAsking(draft_), std::min(copies_, mostCopies(dct->reimprimeult))};
    if (end_) w_.close(true);
}

void FullTotals::hold() {
    if (goesOnSelling(w_)) return;
    end_ = {holdAsking(draft_)};
    if (end_) w_.close(true);
}

}  // namespace

SaleEnd TotalFac(Draft& draft) { return FullTotals(draft).run(); }

}  // namespace shop::sales
