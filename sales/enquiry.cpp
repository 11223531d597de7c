/*
 * Shows the prices, stock and, where vercostoinfovent is set, the costs of one product after the
 * other. The constructor ties fields and keys to look(), which reads a product into inv_;
 * withTax() then computes from inv_ what no table field holds. Each search ends by clearing the
 * typed code and placing the focus for the next one.
 */
#include "sales/enquiry.h"

#include "data/company/session.h"
#include "data/products/picker.h"
#include "data/products/prices.h"
#include "sales/product.h"

using namespace ui;

namespace {

/** Shows a product; each new code takes the place of the one before. */
class Enquiry {
  public:
    Enquiry();
    void run() { w_.run(); }

  private:
    void prices();
    void stock();
    void costs();
    void look(FindBy by);
    void withTax();

    bool byReference_ = false;
    qv::Text<25> typed_;
    qv::Text<60> name_;
    InventML inv_;
    qv::Decimal<2, 17> taxed_[3], costs_[2];
    qv::Decimal<3, 17> all_;
    Window w_{"Consulta precio", "ConsultaPRECIOS_Frm"};
    Control *code_ = nullptr, *description_ = nullptr;
};

Enquiry::Enquiry() {
    w_.group();
    code_ = &w_.entry("Producto:", typed_).captionFrom([this] {
        return std::string(byReference_ ? "Referencia:" : "Producto:");
    });
    code_->accepted([this] {
        if (!typed_.empty()) look(byReference_ ? FindBy::reference : FindBy::code);
    });
    // Unlike the accepted handler, F2 also works on an empty field, so the list can be opened
    // without typing.
    code_->on(key::F2, [this] { look(byReference_ ? FindBy::reference : FindBy::code); });
    // The caption, the direct read and the list all follow this flag, so the text typed under the
    // other meaning is dropped.
    code_->on(key::Ctrl + key::Tab, [this] { byReference_ = !byReference_, typed_.clear(); });
    description_ = &w_.entry("Descripción:", name_).size(380).accepted([this] {
        if (!name_.empty()) look(FindBy::name);
    });
    prices();
    stock();
    if (dct->vercostoinfovent) costs();
    w_.cancel("&Salir").main();
    w_.computed([this] { withTax(); });
}

void Enquiry::prices() {
    w_.group("Precios");
    const qv::TextField* const names[] = {&glo->titprecio1, &glo->titprecio2, &glo->titprecio3};
    const qv::Variable prices[] = {inv_.precio1, inv_.precio2, inv_.precio3};
    for (int i = 0; i < 3; ++i) {
        w_.text(names[i]->str() + ":", prices[i], "n17.2");
        w_.total("Con " + glo->idimpuesto.str() + ":", taxed_[i], "n17.2").beside();
    }
    w_.text(glo->idimpuesto.str() + " %:", inv_.imppor, "n6.2");
}

void Enquiry::stock() {
    w_.group("Existencias");
    w_.text("Existencias:", all_, dct->maskcant);
    w_.text("Comprometidas:", inv_.canreservada, dct->maskcant).beside();
    w_.text("Tipo Empaque:", inv_.unidad);
    w_.text("Cantidad Emp.:", inv_.cantempaque).beside();
}

void Enquiry::costs() {
    w_.group("Costos");
    w_.text("Costo ult.:", inv_.costoact, "n17.2");
    w_.text("Con " + glo->idimpuesto.str() + ":", costs_[0], "n17.2").beside();
    w_.text("Costo prom.:", inv_.costopro, "n17.2");
    w_.text("Con " + glo->idimpuesto.str() + ":", costs_[1], "n17.2").beside();
}

void Enquiry::look(FindBy by) {
    std::optional<TypedProduct> product;
    // A typed code or reference is tried directly first. F2 and a search by name go straight to
    // the list.
    if (by != FindBy::name && w_.key() != key::F2) product = productTyped(typed_, by == FindBy::reference);
    // An empty answer means that nothing was chosen. What the list returns is a code even when the
    // search was by reference, hence the false.
    if (!product)
        if (const std::string code = findProduct(by, by == FindBy::name ? name_.str() : typed_.str()); !code.empty())
            product = productTyped(code, false);
    if (product) inv_ = product->inv;
    name_ = product ? inv_.descrip1.str() : "";
    typed_.clear();  // the next code is typed at once
    // A name that led to nothing keeps the focus on the description, so that another can be tried.
    w_.focus(by == FindBy::name && !product ? *description_ : *code_);
}

void Enquiry::withTax() {
    // A rate of 16 gives the factor 1.16, so a price of 100 is shown as 116 with tax.
    const qv::Number factor = 1 + taxOf(inv_) / 100;
    for (int i = 0; i < 3; ++i) taxed_[i] = priceOf(inv_, i + 1) * factor;
    costs_[0] = inv_.costoact * factor;
    costs_[1] = inv_.costopro * factor;
    all_ = inv_.existencia + inv_.existencia2 + inv_.existencia3 + inv_.existencia4 + inv_.existencia5;
}

}  // namespace

void ConsultaPRECIOS_Frm() { Enquiry().run(); }
