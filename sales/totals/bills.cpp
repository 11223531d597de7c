#include <algorithm>

#include "data/company/session.h"
#include "data/lookups/lookups.h"
#include "data/tables/vendedores.h"
#include "sales/core/customer.h"
#include "sales/totals/windows.h"

using namespace ui;

namespace {

constexpr auto warning = "Mensaje de Advertencia";
constexpr auto dueTooEarly = "La fecha de vencimiento no puede ser menor a la fecha de emisión o expedición";

/** Number, dates and charges make the plan; each bill can then be changed in the list. */
class Bills {
  public:
    explicit Bills(Draft& draft);
    bool run() { return w_.run(); }

  private:
    void fields();
    void charges();
    void list();
    void plan();
    void accept();
    qv::Number sum() const;

    Draft& draft_;
    CpdocuML& cpd_;
    Financing plan_;
    Vendedores ven_;
    TEMPGIROS bill_;
    std::int32_t count_ = 0;
    qv::Date first_;
    qv::Decimal<2, 17> total_, all_;
    Window w_{"Emisión giros o letras de cambio", "Giros_Win"};
    Control *number_ = nullptr, *due_ = nullptr;
    List* rows_ = nullptr;
};

Bills::Bills(Draft& draft) : draft_(draft), cpd_(draft.cpd) {
    plan_.descripgir = "Financiamiento factura " + std::to_string(numberToCome(draft));
    plan_.fecha = dct->fechaproceso;
    cpd_.montomanejo = cpd_.montointeres = 0;
    w_.column(1);
    w_.group();
    fields();
    charges();
    w_.column(1);
    list();
    w_.command("&Aceptar", [this] { accept(); }).icon("check").main();
    w_.cancel("&Cancelar");
    w_.computed([this] {
        total_ = cpd_.montogiros + cpd_.montomanejo + cpd_.montointeres;
        all_ = sum();
    });
}

void Bills::fields() {
    number_ = &w_.entry("Nro. Giros o letras de cambio:", count_, "n2");
    number_->needed("No ha indicado el numero de giros o letras de cambio.");
    w_.entry("Descripción:", plan_.descripgir).needed("No ha indicado la descripción.");
    w_.entry("Fecha Emisión o expedición:", plan_.fecha, "d06b")
        .needed("No ha indicado la fecha de emisión o expedición")
        .accepted([this] { issuedInPeriod(plan_.fecha); });
    w_.entry("Días de Vencimiento:", plan_.diasgir, "n3")
        .needed("No ha indicado el intervalo de vencimiento")
        .accepted([this] { first_ = plan_.fecha + plan_.diasgir; });
    due_ = &w_.entry("1 er Vencimiento:", first_, "d06b").needed("No ha indicado la fecha del primer vencimiento.");
    due_->accepted([this] {
        if (first_ >= plan_.fecha) return;
        message(dueTooEarly, Icon::warning, warning);
        first_ = {};
        w_.focus(*due_);
    });
    w_.entry("Cobrador:", plan_.vendedor).lookup(ven_, SeleccVendedores).needed("No ha indicado el cobrador");
}

void Bills::charges() {
    w_.entry("Monto manejo:", cpd_.montomanejo, "n18.2");
    w_.entry("Monto interés:", cpd_.montointeres, "n18.2").touched().accepted([this] { plan(); });
    w_.total("Monto Global:", total_, "n18.2");
}

void Bills::list() {
    rows_ = &w_.list(bill_, plan_.bills);
    rows_->column("Giro/LC", bill_.numdoc);
    rows_->column("Vencimiento", bill_.fecvenc, "d06b").inPlace();
    rows_->column("Monto", bill_.montobru, "n-17.2").inPlace();
    rows_->rows(8);
    w_.text("Total:", all_, "n18.2");
}

/** The plan is made anew whenever what it rests on was confirmed. */
void Bills::plan() {
    if (count_ < 1 || !first_) return;
    plan_.bills = planOfBills(cpd_.montogiros + cpd_.montomanejo + cpd_.montointeres, count_, first_, plan_.diasgir);
    rows_->reload();
}

qv::Number Bills::sum() const {
    qv::Number all;
    for (const TEMPGIROS& bill : plan_.bills) all = all + bill.montobru;
    return all;
}

void Bills::accept() {
    const bool missing =
        count_ < 1 || plan_.descripgir.empty() || !plan_.diasgir || !first_ || !plan_.fecha || plan_.vendedor.empty();
    const char* const refused = missing  ? "Faltan datos por indicar"
                                : !sum() ? "No se han indicado los giros o letras de cambio o los montos"
                                         : nullptr;
    if (refused) return message(refused, Icon::warning, warning), w_.focus(*number_);
    if (sum() != total_)
        message("El monto total de los giros  o letras de cambio es diferente al monto inicial. El mismo será ajustado",
                Icon::warning, warning);
    draft_.financing = plan_;
    w_.close(true);
}

}  // namespace

bool Giros_Win(Draft& draft) { return Bills(draft).run(); }
