#include "sales/selling/line_form.h"

#include <algorithm>
#include <tuple>

#include "data/company/session.h"
#include "data/documents/leaving.h"
#include "data/products/prices.h"
#include "data/products/stock.h"
#include "runtime/values/picture.h"
#include "runtime/windows/scanner.h"
#include "runtime/windows/window_options.h"
#include "sales/selling/line_dialogs.h"

using namespace ui;

namespace shop::sales {

namespace {

constexpr int backKeys[] = {key::Up, key::Esc, key::BackTab};
constexpr auto sideTip = "|[F4] para ampliar descripción|[F5] para cambiar precio|[F6] para cambiar depósito";

bool allowed(bool right, const std::string& what) {
    if (!right) message("Ud. no esta autorizado para " + what);
    return right;
}

const char* titleOf(const LineKind& kind, Request request) {
    if (request == Request::Insert) return kind.adding;
    return request == Request::View ? kind.viewing : kind.changing;
}

std::string captionOr(const qv::TextField& own, const char* otherwise) { return own.empty() ? otherwise : own.str(); }

}  // namespace

LineForm::LineForm(const LineKind& kind, Request request, Draft& draft, Line line, EntryHabits& habits)
    : kind_(kind),
      request_(request),
      draft_(draft),
      before_(line),
      line_(std::move(line)),
      habits_(habits),
      documentTotal_(draft.totals().total()),
      w_(titleOf(kind, request), kind.name) {
    if (part())
        layOutComponentForm();
    else if (onlyQuantity())
        layOutQuantityForm();
    else if (kind.touch)
        layOutTillForm();
    else
        layOutSaleForm();
    ok_ = &w_.save("&Aceptar", [this] { return viewing() || store(); });
    // After a refusal the cashier may go on with the next line, although he had asked for the totals
    ok_->selected([this] { afterStoring_ = LineEnd::stored; });
    w_.cancel(part() ? "&Salir" : "&Cancelar");
    if (part())
        setComponentKeys();
    else
        setAmountKeys();
    w_.computed([this] { follow(); });
    w_.opened([this] { nextScan(); });
    w_.closing([this] { return mayLeave(); });
    startOver();
}

LineEnd LineForm::run() {
    w_.run();
    return end_;
}

/** Docks the form below the document's lines, so that they and the total stay in sight. */
void LineForm::layOutSaleForm() {
    dock(w_);
    w_.text("").captionFrom([this] { return heading(); }).tone(Tone::muted).size(300, 36).wide();
    w_.band();
    w_.column(7);
    w_.group();
    addProductFields();
    if (phone()) addPhoneFields();
    addAmountFields();
    w_.group();  // of its own, or its captions would narrow the product's code on small screens
    addWarrantyFields();
    w_.column(2);
    w_.group();
    w_.text("Total:", det_.total, "n-17.2").size(120, 32);
    w_.total("Documento:", documentTotal_, "n-17.2");
    w_.band();
    panel_.addPrices();
    w_.column();
    panel_.addStock();
    w_.column();
    panel_.addCosts(!phone());
    if (phone())
        addSerialList();
    else if (!dct->vercostoinfovent)
        w_.text("").size(320);  // keeps the other cards from spreading
}

void LineForm::layOutComponentForm() {
    w_.group();
    w_.text("Producto:", det_.codpro);
    w_.text("Descripción:", det_.descrip1).size(320);
    w_.text("Almacén:", det_.codalent);
    addAmountFields();
    w_.total("Total:", det_.total, "n-17.2");
}

std::string LineForm::heading() {
    if (inv_.codpro.empty() && kind_.touch) return "[Esc] para Totalizar, [Teclas del Cursor] para salir";
    if (inv_.codpro.empty())
        return "[Teclas del Cursor] para salir de incluir o modificar,[Esc] para Totalizar, [Shift]+[Esc] Total "
               "reducido";
    std::string text = panel_.summary();
    if (det_.montodescuento && !kind_.touch)
        text += "  ·  Monto descto: " + qv::show(qv::Variable(det_.montodescuento));
    if (det_.codalent != draft_.cpd.codalent) text += "  ·  Almacén " + det_.codalent.str();
    if (kind_.tariffs && clinic() && !draft_.pro.nombrebaremo.empty())
        text += "  ·  Precio según baremo: " + draft_.pro.nombrebaremo.str();
    return withoutMnemonic(text);
}

void LineForm::addProductFields() {
    finder_.emplace(w_, kind_.search(draft_.kind == SaleKind::returned), habits_, det_.descrip1,
                    [this](const TypedProduct& found) { takeProduct(found); });
    finder_->code.locked(!adding()).selected([this] { giveUpLine(); });
    if (!kind_.touch) finder_->name.beside();
    finder_->name.tip("[Esc] para salir de incluir o modificar.");
    finder_->code.on(key::Esc, [this] { leaveByEscape(LineEnd::totals); });
    finder_->code.on(key::Shift + key::Esc, [this] { leaveByEscape(LineEnd::otherTotals); });
    finder_->name.on(key::Esc, [this] { leave(LineEnd::left); });
    for (Control* field : {&finder_->code, &finder_->name})
        for (const int key : {key::Up, key::Down}) field->on(key, [this] { leave(LineEnd::left); });
}

void LineForm::addPhoneFields() {
    withLine_ = &w_.check(captionOr(dct->nombrecamposino, "Campo ?"), det_.conlinea);
    withLine_->tip("Se vende con línea y contrato").locked(viewing()).accepted([this] { settled_.reset(); });
    for (const int key : backKeys)
        withLine_->on(key, [this] {
            if (!adding()) return leave(LineEnd::left);
            tellIfScanned();
            w_.focus(finder_->code);
        });
    const auto field = [this](const std::string& caption, qv::Variable value) {
        return &w_.entry(caption, value).size(130).beside().locked(viewing()).enableIf([this] {
            return det_.conlinea;
        });
    };
    contract_ = field(captionOr(dct->nombrecampo1, "Campo 1"), det_.numcontrato);
    number_ = field(captionOr(dct->nombrecampo2, "Campo 2"), det_.numtelefono);
}

void LineForm::addQuantityField() {
    quantity_ = &w_.entry("Ca&ntidad:", det_.cantidad, dct->maskcant).size(150).touched();
    quantity_->tip(part() ? "[F4] Para ampliar la descripción"
                          : "Cantidad." + std::string(onlyQuantity() ? "" : sideTip));
    quantity_->selected([this] {
        if (inv_.codpro.empty() && finder_) return w_.focus(finder_->code);
        ensurePhoneFields();
    });
    quantity_->accepted([this] {
        if (!onwards()) return;
        settled_.reset();
        if (ensureQuantity()) afterQuantity();
    });
}

/** Adds quantity, price and discount. A click past one of them runs its checks on arrival in the next. */
void LineForm::addAmountFields() {
    addQuantityField();
    price_ = &w_.entry("Prec&io:", det_.precosuni, "n17.2").size(part() ? 150 : 120).touched();
    price_->selected([this] {
        if (ensureQuantity()) ensurePhoneFields();
    });
    price_->accepted([this] {
        if (wasTyped(*price_)) termsTyped();
        priceAccepted_ = onwards() && ensurePrice();
        if (priceAccepted_) afterPrice();
    });
    if (part()) return;
    price_->tip("Precio unitario." + std::string(sideTip)).beside();
    discountField_ = &w_.entry("D&escuento:", discount_).size(96).touched().beside();
    discountField_->tip(
        "Indique el monto o porcentaje de descuento|por ejemplo :|1000, para indicar un monto de descuento de "
        "1000.|%10 o 10%, para indicar que desea un 10% de descuento.");
    discountField_->selected([this] {
        if (ensureQuantity()) ensurePhoneFields();
    });
    discountField_->accepted([this] {
        if (wasTyped(*discountField_)) termsTyped();
        if (onwards() && ensureDiscount()) afterDiscount();
    });
}

/** Adds the warranty's days and date, each of which follows the other. */
void LineForm::addWarrantyFields() {
    const auto shown = [this] { return warranted(); };
    warranty_ = &w_.entry("Días garantía:", det_.mesvenc, "n5").size(150).touched().showIf(shown);
    warranty_->locked(viewing()).accepted([this] {
        const DetMovML& was = before_.det;
        const bool asBefore = det_.mesvenc == was.mesvenc;
        if (!det_.fechavence || !asBefore || wasTyped(*warranty_)) {
            det_.fechavence = det_.mesvenc > 0 ? qv::Date::today() + det_.mesvenc : qv::Date();
            if (asBefore && was.fechavence) det_.fechavence = was.fechavence;
        }
        if (onwards()) w_.post(*ok_);
    });
    Control& date = w_.entry("Fec. vcto. garantía:", det_.fechavence).beside().showIf(shown);
    date.locked(viewing()).accepted([this] {
        if (!w_.accepting()) det_.mesvenc = det_.fechavence ? std::max(0, det_.fechavence - qv::Date::today()) : 0;
    });
    for (const int key : backKeys)
        warranty_->on(key, [this] {
            if (discountOpen()) return w_.focus(*discountField_);
            w_.focus(priceOpen() ? *price_ : *quantity_);
        });
}

void LineForm::addSerialList() {
    w_.column();
    serialList_ = &w_.list(serial_, serials_).rows(2).empty("Ninguno");
    serialList_->column("Seriales seleccionados", serial_.text).width(16);
}

void LineForm::setAmountKeys() {
    const auto giveUp = [this] {
        tellIfScanned();
        leave(LineEnd::left);
    };
    for (const int key : {key::Down, key::Up, key::Esc, key::BackTab}) quantity_->on(key, giveUp);
    ok_->on(key::Esc, giveUp);
    if (onlyQuantity()) return;
    if (!viewing()) setTotalKeys();
    for (const int key : backKeys) {
        price_->on(key, [this] { backToQuantity(); });
        discountField_->on(key, [this] {
            if (priceOpen())
                w_.focus(*price_);
            else
                backToQuantity();
        });
    }
    setDialogKeys(*quantity_);
    setDialogKeys(*price_);
    for (Control* field : {quantity_, price_, discountField_, warranty_, ok_})
        onScan(*field, [this](const std::string& text, bool fast) { return scanned(text, fast); });
    onScan(finder_->name, [this](const std::string& text, bool fast) {  // words belong here
        return scanned(text, false) || scannedAmongTexts(text, fast);
    });
    for (Control* field : {withLine_, contract_, number_})
        if (field)
            onScan(*field, [this](const std::string& text, bool fast) {
                return det_.conlinea ? scannedAmongTexts(text, fast) : scanned(text, fast);
            });
}

/**
 * "Totalizar" of the window below works while the line is open, since it stays in sight or its key is known by heart. At a
 * till all of its buttons do.
 */
void LineForm::setTotalKeys() {
    if (kind_.touch && !adding()) return;
    const LineEnd usual = kind_.touch ? LineEnd::shortTotals : LineEnd::totals;
    w_.on(key::Alt + 'T', [this, usual] { storeAndLeave(usual); });
    if (kind_.touch)
        onButtonBelow(w_, [this] { storeAndLeave(LineEnd::left); });
    else
        onMainBelow(w_, [this, usual] { storeAndLeave(usual); });
}

/**
 * Whatever product was typed or chosen joins the sale before a totals window or a button beside this form has its turn. If it
 * is refused, the form stays open.
 */
void LineForm::storeAndLeave(LineEnd end) {
    if (!finder_->takeTyped()) return;
    if (stored_) {
        end_ = end;
    } else if (inv_.codpro.empty()) {
        leave(end);
    } else {
        afterStoring_ = end;
        w_.post(*ok_);
    }
}

void LineForm::setComponentKeys() {
    w_.alias(key::Down, key::Tab);
    for (const int key : backKeys) quantity_->on(key, [this] { leave(LineEnd::left); });
    for (const int key : {key::Up, key::Down, key::Esc}) price_->on(key, [this] { leave(LineEnd::left); });
    quantity_->on(key::F4, [this] {
        if (dct->actampliar) DescripcionAmpliada(line_);
    });
}

void LineForm::backToQuantity() {
    if (quantityOpen())
        w_.focus(*quantity_);
    else
        leave(LineEnd::left);
}

/** Sets F4 for the description, F5 for the price and F6 for the warehouse. Each needs its right. */
void LineForm::setDialogKeys(Control& field) {
    field.on(key::F4, [this] {
        if (allowed(dct->actampliar, "usar la descripción ampliada")) DescripcionAmpliada(line_);
    });
    field.on(key::F5, [this] {
        if (!allowed(dct->cambiarprecio, "cambiar precio") || withoutPrice() || !Precios(det_, inv_)) return;
        termsTyped();
        priceBefore_ = det_.precosuni;
        priced_ = qv::Number(det_.cantidad);
    });
    const char* moving = "cambiar depósito";
    if (phone()) moving = &field == quantity_ ? "cambiar almacén" : "cambiar de almacén";
    field.on(key::F6, [this, moving] {
        if (allowed(dct->cambiardeposito, moving)) ensureStock(true);
    });
}

/** What is closed stays readable, so it is locked rather than greyed out. */
void LineForm::follow() {
    if (finder_) finder_->name.locked(!adding() || (!inv_.codpro.empty() && !isOpenProduct(inv_)));
    quantity_->locked(!quantityOpen());
    if (price_) price_->locked(!priceOpen());
    if (discountField_) discountField_->locked(!discountOpen());
    if (!viewing()) std::ignore = applyDiscount();  // a refusal is told when the field is left
    amount_ = det_.total;
    if (kind_.addsTaxes && priceAccepted_) amount_ = withTaxes(inv_, det_.total);
    if (onlyQuantity()) taxLine(det_);
    panel_.follow();
    if (serialList_) followSerials();
}

void LineForm::followSerials() {
    if (std::ranges::equal(serials_, line_.serials, {}, [](const Serial& shown) { return shown.text.str(); })) return;
    serials_.clear();
    for (const std::string& serial : line_.serials) serials_.push_back({serial});
    serialList_->reload();
}

// Scans that come while a line is open

/** Whether a scan means another product. While a product with serials is open, an unknown code counts as a serial. */
bool LineForm::namesProduct(const std::string& text, bool fast) const {
    if (!inv_.usaserial && looksLikeBarcode(text, fast)) return true;
    const std::size_t shortest = fast ? 3 : 8;  // a shorter one may be an amount, although a product has that code
    return text.size() >= shortest && productScanned(text, kind_.search(), habits_);
}

/** A barcode is no amount: it completes this line as it stands, and begins the next one. */
bool LineForm::scanned(const std::string& text, bool fast) {
    if (!namesProduct(text, fast)) {
        const bool serial = inv_.usaserial && (looksLikeBarcode(text, fast) || (fast && text.size() >= 5));
        if (serial) tellQuantityComesFirst();
        return serial;
    }
    if (!adding()) {
        message("Termine de modificar este renglón antes de leer otro producto.");
        return true;
    }
    habits_.scans.push_back(text);
    if (inv_.codpro.empty())
        nextScan();
    else if (needsCashier_)
        beep();
    else
        w_.post(*ok_);
    return true;
}

/**
 * Takes a scan where other texts are read and typed, too: there only a product's code begins the next line. While the database
 * was away, it may have been typed into the field.
 */
bool LineForm::scannedAmongTexts(const std::string& text, bool fast) {
    return (fast || endsScan()) && productScanned(text, kind_.search(), habits_) && scanned(text, true);
}

/** Takes the first waiting scan that leads to a product. */
void LineForm::nextScan() {
    while (adding() && inv_.codpro.empty() && !habits_.scans.empty()) {
        const std::string text = std::move(habits_.scans.front());
        habits_.scans.pop_front();
        finder_->find(text);
    }
    if (adding() && !habits_.scans.empty() && !needsCashier_) w_.post(*ok_);
}

void LineForm::leave(LineEnd end) {
    end_ = end;
    w_.close();
}

/**
 * Esc is the way out of a wrong scan, and also the key for the totals: a product that stands as it was scanned is named, and so
 * is one whose line could not be stored.
 */
void LineForm::tellIfScanned() const {
    const bool asScanned = taken_ == std::pair(qv::Number(det_.cantidad), qv::Number(det_.total));
    if (adding() && (failed_ || asScanned)) finder_->tellIfScanned();
}

/** Esc gives up a typed code first. */
void LineForm::leaveByEscape(LineEnd end) {
    if (!finder_->giveUpTyped()) leave(end);
}

bool LineForm::mayLeave() {
    if (stored_ || mayDropSerials(before_, line_)) return true;
    end_ = LineEnd::left;
    return false;
}

}  // namespace shop::sales
