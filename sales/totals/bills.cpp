#include "data/lookups/lookups.h"
#include "data/money.h"
#include "data/tables/vendedores.h"
#include "sales/totals/shared_fields.h"

using namespace ui;

namespace shop::sales {

using namespace paying;
using qv::Number;

namespace {

constexpr auto dueTooEarly = "La fecha de vencimiento no puede ser menor a la fecha de emisión o expedición";

/** Due date and amount of a bill; Up and Down in the date show its neighbours. Answers the one shown last. */
int UpdateGiros(std::vector<TEMPGIROS>& bills, int row, qv::Date issued) {
    TEMPGIROS bill = bills[static_cast<std::size_t>(row)];
    Window w("Giros...");
    w.group();
    w.text("Nro. Giro o letra de cambio:", bill.numdoc);
    Control& due = w.entry("Vencimiento:", bill.fecvenc, "d06b").touched();
    Control& amount = w.entry("Monto:", bill.montobru, money).size(amountWidth).touched();
    w.ok();
    w.cancel("&Salir");

    const auto step = [&](int by) {
        if (row + by < 0 || row + by >= std::ssize(bills)) return w.close();
        row += by;
        bill = bills[static_cast<std::size_t>(row)];
    };
    due.on(key::Up, [&] { step(-1); }).on(key::Down, [&] { step(1); }).accepted([&] {
        if (bill.fecvenc < issued) w.refuse(due, dueTooEarly);
    });
    for (const int back : {key::Up, key::BackTab}) amount.on(back, [&] { w.focus(due); });
    amount.accepted([&] {
        if (bill.montobru <= 0) return w.refuse(amount, "No se permite monto de giro o letra de cambio en cero (0).");
        bills[static_cast<std::size_t>(row)] = bill;
        w.close(true);
    });
    w.run();
    return row;
}

/** Number, dates and charges make the plan; each bill can then be changed in the list. */
class Bills {
  public:
    Bills(const CpdocuML& cpd, const Financing& proposed);
    bool run(CpdocuML& cpd, Financing& plan);

  private:
    void terms();
    void charges();
    void list();
    void commands();

    void startAgain();
    bool issuedStands();
    void changed();
    void plan();
    void changeBill();
    void reviewed();
    void accept();

    const Financing proposed_;
    const Money financed_;
    Financing plan_;
    Vendedores ven_;
    TEMPGIROS bill_;
    std::uint8_t count_ = 0;
    qv::Date first_;
    Money handling_, interest_, total_, sum_;
    Window w_{"Emisión giros o letras de cambio", "Giros_Win"};
    Control *number_ = nullptr, *issued_ = nullptr, *days_ = nullptr, *due_ = nullptr, *global_ = nullptr,
            *accept_ = nullptr;
    List* rows_ = nullptr;
};

Bills::Bills(const CpdocuML& cpd, const Financing& proposed)
    : proposed_(proposed), financed_(cpd.montogiros), plan_(proposed) {
    w_.arrowsMove();
    w_.column(5);
    w_.group();
    terms();
    charges();
    w_.column(4);
    list();
    commands();
    w_.computed([this] {
        sum_ = 0;
        for (const TEMPGIROS& bill : plan_.bills) sum_ += bill.montobru;
    });
}

bool Bills::run(CpdocuML& cpd, Financing& plan) {
    if (!w_.run()) return false;
    cpd.montomanejo = handling_;
    cpd.montointeres = interest_;
    plan = plan_;
    return true;
}

void Bills::terms() {
    number_ = &w_.entry("Nro. Giros o letras de cambio:", count_, "n2").selected([this] { startAgain(); });
    onBack(number_->needed("No ha indicado el numero de giros o letras de cambio."), [this] { w_.close(); });
    w_.entry("Descripción:", plan_.descripgir).size(250).needed("No ha indicado la descripción.");
    issued_ = &w_.entry("Fecha Emisión o expedición:", plan_.fecha, "d06b").touched();
    issued_->needed("No ha indicado la fecha de emisión o expedición").accepted([this] {
        if (plan_.fecha && !w_.back()) issuedStands();
    });
    days_ = &w_.entry("Días de Vencimiento:", plan_.diasgir, "n3").needed("No ha indicado el intervalo de vencimiento");
    days_->accepted([this] {
        if (plan_.diasgir < 0) return w_.refuse(*days_, "El intervalo de vencimiento no puede ser negativo.");
        first_ = plan_.fecha + plan_.diasgir;
        changed();
    });
    due_ = &w_.entry("1 er Vencimiento:", first_, "d06b").needed("No ha indicado la fecha del primer vencimiento.");
    due_->accepted([this] { first_ < plan_.fecha ? w_.refuse(*due_, dueTooEarly) : changed(); });
    w_.entry("Cobrador:", plan_.vendedor).size(90).lookup(ven_, SeleccVendedores).needed("No ha indicado el cobrador");
}

void Bills::charges() {
    for (const auto& [caption, amount] : {std::pair("Monto manejo:", &handling_), {"Monto interés:", &interest_}}) {
        Control& field = w_.entry(caption, *amount, "n18.2").size(amountWidth);
        field.accepted([this, &field, charge = amount] {
            if (*charge < 0) w_.refuse(field, "El monto no puede ser negativo.");
            changed();
        });
    }
    global_ = &w_.entry("Monto Global:", total_, "n18.2").size(amountWidth).touched().accepted([this] {
        total_ = plan_.bills.empty() || !w_.back() ? financed_ + handling_ + interest_ : Number(sum_);
        if (w_.back()) return;
        if (first_ < plan_.fecha) return w_.refuse(*due_, dueTooEarly);
        plan();
        w_.refresh();
        w_.focus(*rows_);
    });
}

void Bills::list() {
    rows_ = &w_.list(bill_, plan_.bills);
    rows_->column("Giro/LC", bill_.numdoc).width(7);
    rows_->column("Vencimiento", bill_.fecvenc, "d06b");
    rows_->column("Monto", bill_.montobru, money).width(14);
    rows_->rows(7).empty("Se generan al confirmar el monto global").size(360);
    rows_->enableIf([this] { return !plan_.bills.empty(); }).accepted([this] { changeBill(); });
    for (const int on : {key::Esc, key::Tab}) rows_->on(on, [this] { reviewed(); });
    w_.text("Total:", sum_, "n18.2b").captionFrom([this] { return "Total: " + std::to_string(plan_.bills.size()); });
    w_.text("Use teclas del cursos para desplazarse . [Enter] para modificar  valor. [Esc] para continuar la carga.")
        .size(360)
        .tone(Tone::muted)
        .showIf([this] { return !plan_.bills.empty(); });
}

void Bills::commands() {
    accept_ = &w_.command("&Aceptar", [this] { accept(); }).icon("check").main();
    onBack(*accept_, [this] { w_.focus(*global_); });
    w_.command("&Modificar", [this] { changeBill(); }).icon("pencil").enableIf([this] { return rows_->any(); });
    w_.cancel("&Cancelar");
}

/** All but the collector. */
void Bills::startAgain() {
    const qv::Text<15> collector = plan_.vendedor;
    plan_ = proposed_;
    plan_.vendedor = collector;
    count_ = 0;
    first_ = {};
    handling_ = interest_ = 0;
    total_ = financed_;
    rows_->reload();
}

bool Bills::issuedStands() {
    if (inPeriod(plan_.fecha, "de los giros o letras de cambio")) return true;
    w_.focus(*issued_);
    return false;
}

/** A plan never stays behind what it rests on. */
void Bills::changed() {
    total_ = financed_ + handling_ + interest_;
    if (!plan_.bills.empty()) plan();
}

void Bills::plan() {
    plan_.bills = planOfBills(total_, count_, first_, plan_.diasgir);
    rows_->reload();
}

void Bills::changeBill() {
    const int row = UpdateGiros(plan_.bills, rows_->row(), plan_.fecha);
    rows_->reload();
    rows_->go(row);
    w_.focus(*rows_);
}

void Bills::reviewed() {
    if (sum_ != total_)
        message(
            "El monto total de los giros  o letras de cambio es diferente al monto inicial. El mismo será ajustado");
    total_ = sum_;
    w_.focus(*accept_);
}

void Bills::accept() {
    if (!sum_) {
        refused(w_, *global_, "No se han indicado los giros o letras de cambio o los montos");
        return;
    }
    if (!issuedStands()) return;
    if (first_ < plan_.fecha) return w_.refuse(*due_, dueTooEarly);
    reviewed();
    w_.close(true);
}

}  // namespace

bool Giros_Win(CpdocuML& cpd, Financing& plan) { return Bills(cpd, plan).run(cpd, plan); }

}  // namespace shop::sales
