#include "cash/windows/count_window.h"

#include <functional>
#include <optional>

#include "cash/rules/counts.h"
#include "cash/windows/denominations.h"
#include "data/cash/register_events.h"
#include "data/company/session.h"
#include "runtime/store/connection.h"
#include "runtime/store/view.h"
#include "runtime/windows/window.h"

using namespace ui;

namespace shop::cash {

namespace {

/** The words in which the uses of the count window differ. A use without a button to add only shows its lines. */
struct CountTexts {
    const char *title, *windowName;
    const char *name, *value, *quantity;  // headings of the columns
    const char* add = nullptr;
    const char* leave = nullptr;  // without this button, Esc and the close box are the ways out
};
constexpr CountTexts openingTexts{.title = "Movimiento de efectivo en caja por operación",
                                  .windowName = "ContenidoAperturaCierreCaja",
                                  .name = "Denominación",
                                  .value = "Valor",
                                  .quantity = "Cantidad",
                                  .add = "Aña&dir",
                                  .leave = "&Cerrar"};
constexpr CountTexts documentTexts{.title = "Entrada/Salida de efectivo",
                                   .windowName = "movimientoscaja",
                                   .name = "DENOMINACIÓN",
                                   .value = "VALOR",
                                   .quantity = "CANTIDAD",
                                   .add = "A&gregar"};

constexpr CountTexts readOnly(CountTexts texts) {
    texts.add = nullptr;
    texts.leave = "&Cerrar";
    return texts;
}

/** What a use of the count window does with the lines. */
struct CountUse {
    CountTexts texts;
    std::string heading = {};
    const char* amountCaption = nullptr;
    std::optional<Money> amount = {};  // what the lines should add up to
    std::function<Counted(const CountLines&)> store = {};
    std::function<bool(const CountLines&)> mayLeave = {};  // asked when the window is left without "Aceptar"
};

/** The largest note or coin that fits into an amount; an empty row when none does. */
Denomination largestWithin(const qv::Number& amount) {
    Denomination largest, one;
    for (qv::View rows(one, Denomination::keyhcpre01); rows.next();)
        if (one.valor <= amount && one.valor > largest.valor) largest = one;
    return largest;
}

/**
 * The form of one line. A new line first takes its denomination from the list, which opens on the largest that fits into
 * what is missing; only the quantity is typed.
 */
bool editLine(Request request, CountLine& line, const qv::Number& missing = 0) {
    if (request == Request::Insert) {
        Denomination chosen = largestWithin(missing);
        if (!Denominacion(Request::Select, chosen)) return false;
        line = {chosen.denominacion, chosen.valor, 1};
    }
    Window w("Actualizar contenido de caja", "ContenidoAperturaCierreCajaModify");
    w.arrowsMove();
    w.entry("Denominación:", line.name, "s40").locked();
    w.entry("Valor:", line.value, "n-17.2").locked();
    auto& quantity = w.entry("Cantidad:", line.quantity, "n-9").tip("Cantidad de billetes/monedas en la operación");
    w.save("&Aceptar", [&] {
        if (line.quantity) return true;
        message("El valor asignado no puede ser cero", Icon::info, "Mensaje de Advertencia");
        w.focus(quantity);
        return false;
    });
    w.cancel("&Cancelar");
    return w.run();
}

/** The lines wait here until "Aceptar" stores them together with the running content of the register. */
class CountWindow {
  public:
    explicit CountWindow(CountUse use, CountLines lines = {});
    /** True: the count was accepted and is stored. */
    bool run() { return w_.run() && outcome_ == Counted::stored; }

  private:
    void addCommands();
    void addLine();
    void changeLine();
    void removeLine();
    bool confirmTotal() const;
    bool accept();

    CountUse use_;
    CountLines lines_;
    CountLine line_;
    Money total_;
    std::optional<Counted> outcome_;
    Window w_;
    List* rows_ = nullptr;
    Control *add_ = nullptr, *accept_ = nullptr;
};

CountWindow::CountWindow(CountUse use, CountLines lines)
    : use_(std::move(use)), lines_(std::move(lines)), w_(use_.texts.title, use_.texts.windowName) {
    w_.text(withoutMnemonic(use_.heading)).tone(Tone::accent);
    rows_ = &w_.list(line_, lines_);
    rows_->column(use_.texts.name, line_.name, "s40").width(32);
    rows_->column(use_.texts.value, line_.value, "n-14.2");
    rows_->column(use_.texts.quantity, line_.quantity, "n-14");
    rows_->rows(9).empty(use_.texts.add ? "Indique los billetes y monedas" : "No se contó ningún billete ni moneda");
    w_.band();
    w_.group();
    if (use_.amount) w_.text(use_.amountCaption, *use_.amount, "n-23.2");
    w_.total("Total:", total_, "n-23.2");
    w_.computed([this] { total_ = totalOf(lines_); });
    if (use_.texts.add) addCommands();
    if (use_.texts.leave) w_.cancel(use_.texts.leave);
}

void CountWindow::addCommands() {
    add_ = &w_.command(use_.texts.add, [this] { addLine(); }).icon("plus");
    auto& change = w_.command("&Modificar", [this] { changeLine(); }).icon("pencil");
    auto& remove = w_.command("&Borrar", [this] { removeLine(); }).icon("trash-2");
    accept_ = &w_.save("&Aceptar", [this] { return accept(); });
    change.enableIf([this] { return !lines_.empty(); });
    rows_->accepted([this, &change] { w_.post(lines_.empty() ? *add_ : change); });
    w_.on(key::Insert, [this] { w_.post(*add_); });
    w_.on(key::Delete, [this, &remove] { w_.post(remove); });
    w_.opened([this] { w_.focus(*add_); });
    w_.closing([this] { return outcome_ || use_.mayLeave(lines_); });
}

/** Asks for a line and adds it. The focus goes to "add" again or, once the count has reached the amount, to "accept". */
void CountWindow::addLine() {
    CountLine added;
    if (!editLine(Request::Insert, added, use_.amount ? *use_.amount - totalOf(lines_) : qv::Number())) return;
    lines_.push_back(added);
    rows_->reload();
    rows_->go(-1);
    w_.focus(use_.amount && totalOf(lines_) == *use_.amount ? *accept_ : *add_);
}

void CountWindow::changeLine() {
    CountLine& line = lines_.at(static_cast<std::size_t>(rows_->row()));
    if (CountLine changed = line; editLine(Request::Change, changed)) line = changed;
    rows_->reload();
    w_.focus(*rows_);
}

void CountWindow::removeLine() {
    if (lines_.empty()) return message("No se encuentran elementos en la lista", Icon::info, "Mensaje de Advertencia");
    if (ask("¿Está seguro de que desea borrar el item?", true)) lines_.erase(lines_.begin() + rows_->row());
    rows_->reload();
    w_.focus(*rows_);
}

bool CountWindow::confirmTotal() const {
    if (!use_.amount) return !lines_.empty() || ask("No se ha ingresado ningún item a la caja, ¿Desea continuar?");
    const qv::Number excess = totalOf(lines_) - *use_.amount;
    return excess == 0 || ask(std::string("El valor total en denominaciones es ") + (excess > 0 ? "mayor" : "menor") +
                              " al ingresado en caja. ¿Desea continuar?");
}

/** Stores the count. If the database fails, this throws, and the window stays open with its lines. */
bool CountWindow::accept() {
    if (!confirmTotal()) return false;
    outcome_ = lines_.empty() ? Counted::stored : use_.store(lines_);
    if (outcome_ == Counted::registerClosed) message(registerNotOpen);
    if (outcome_ == Counted::storedOtherwise)
        message("Este efectivo ya estaba registrado con otras denominaciones. Se conserva el primer conteo.");
    return true;
}

/** Asks whether to cancel the opening. True: it is cancelled, or closed already, so the window may close. */
bool askAndCancel(const Opening& opening, const CountLines& counted) {
    if (!ask("¿Está seguro que desea cancelar la operación?")) return false;
    try {
        const Cancelled result = cancelOpening(opening, counted);
        if (result == Cancelled::cashHasMoved)
            message("La apertura no se puede cancelar: ya entró o salió efectivo de esta caja.|Acepte el conteo.");
        if (result == Cancelled::countedElsewhere)
            message("La apertura no se cancela: esta caja ya se contó en otra estación. Se conserva ese conteo.");
        if (result == Cancelled::registerClosed) message("La apertura no se puede cancelar: la caja ya fue cerrada.");
        return result != Cancelled::cashHasMoved;
    } catch (const qv::DbError& error) {
        showError(error);
        return false;
    }
}

}  // namespace

bool ContenidoAperturaCierreCaja() {
    const Opening opening = currentOpening(glo->coduser.str());
    if (!opening.control) {
        message(registerNotOpen);
        return false;
    }
    return CountWindow({.texts = openingTexts,
                        .heading = "Apertura de la caja de " + opening.user,
                        .store = [&](const CountLines& lines) { return storeOpeningCount(opening, lines); },
                        .mayLeave = [&](const CountLines& lines) { return askAndCancel(opening, lines); }})
        .run();
}

void ContenidoAperturaCierreCaja(const RegisterEvent& event) {
    const std::string heading = (event.operacion == "CIE" ? "Cierre" : "Apertura") +
                                (" de la caja de " + event.coduser) + ", " + event.fechahora;
    CountWindow({.texts = readOnly(openingTexts), .heading = heading}, linesOfEvent(event.control)).run();
}

bool MovimientosCaja(std::string_view description, const std::string& tiptran, const std::string& control,
                     const Money& amount, const std::string& number) {
    const Opening opening = currentOpening(glo->coduser.str());
    if (!opening.control) return false;
    const DocumentCash cash{control, tiptran, description == "Entrada de efectivo en caja."};
    CountLines counted = linesOfDocument(cash);  // a document is counted once; afterwards its lines are only shown
    CountUse use{.texts = counted.empty() ? documentTexts : readOnly(documentTexts),
                 .heading = (number.empty() ? "" : "Factura " + number + ". ") + std::string(description),
                 .amountCaption = cash.comesIn ? "Efectivo facturado" : "Cambio facturado",
                 .amount = amount,
                 .store = [&](const CountLines& lines) { return storeDocumentCount(opening, cash, lines); },
                 .mayLeave =
                     [](const CountLines& lines) {
                         return lines.empty() || ask("Las denominaciones indicadas no se guardarán.|¿Desea salir?");
                     }};
    return CountWindow(std::move(use), std::move(counted)).run();
}

}  // namespace shop::cash
