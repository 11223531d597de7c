/*
 * Enters one bank movement together with its accounting lines and stores them as a whole. The
 * entry functions at the end choose a Use and run a Movement, whose header fields drop the lines
 * of a new movement when the focus reaches them. distribute() then builds lines from the amount,
 * the user may edit them through Act_Cuentas1, and store() accepts them once debits equal credits.
 * Until then the lines exist only in lines_. A payment's cheque arrives filled in and keeps its
 * lines; a cash deposit arrives with proposals and its own function for storing.
 */
#include "data/banks/banks.h"

#include <algorithm>

#include "data/banks/movements.h"
#include "data/company/numbers.h"
#include "data/company/period.h"
#include "data/company/processing_date.h"
#include "data/company/session.h"
#include "data/lookups/lookups.h"
#include "data/money.h"
#include "data/notify/notify.h"
#include "data/products/prices.h"
#include "data/tables/bancos.h"
#include "data/tables/beneficiarios.h"
#include "data/tables/centroscostos.h"
#include "data/tables/cuentas.h"
#include "runtime/store/records.h"
#include "runtime/values/picture.h"
#include "runtime/windows/browse.h"
#include "runtime/windows/field_rules.h"
#include "runtime/windows/window_options.h"

using namespace ui;

namespace shop {

bool Act_Cuentas1(Request request, Conbanco& con, const qv::Number& difference, const std::string& proposed) {
    Cuentas cue;
    CentrosCostos cen;
    Beneficiarios ben;
    // notTyped holds the description that may be replaced without losing the user's words.
    std::string account = con.cuentacon.str(), notTyped = proposed;
    cue.cuentacon = account;
    // When an existing line is opened and no proposal was given, the name of its account counts as
    // not typed.
    if (!account.empty() && qv::get(cue) && proposed.empty()) notTyped = cue.nombre.str();
    Form w("Movimiento banco", request, con);
    w.titles("Agregando asiento", "Modificando asiento");
    // A new line takes the side that is short. With debits of 100 and credits of 70 the difference
    // is 30 and goes to the credit; with -30 it goes to the debit.
    if (request == Request::Insert) (difference < 0 ? con.debitos : con.creditos) = qv::abs(difference);
    w.entry("Cuenta:", con.cuentacon).lookup(cue, Cuentas_Bancos_Brw).required().accepted([&] {
        if (cue.cuentacon == account) return;  // accepted again by "Aceptar": the text is the user's
        account = cue.cuentacon.str();
        // A description equal to the former account's name follows the new account; "Pago de luz",
        // typed by hand, stays.
        if (!con.descrip1.empty() && con.descrip1 != notTyped) return;
        con.descrip1 = cue.nombre;
        notTyped = con.descrip1.str();
    });
    w.entry("Centro Costo:", con.codcc)
        .lookup(cen, CentrosCosto_Brw)
        .needed("Debe indicar el centro de costo.")
        .showIf([&] { return cue.cc; });
    w.entry("Tercero:", con.nombre, "s60")
        .lookup(ben, Beneficiarios_Brw)
        .needed("Debe indicar el código del tercero.")
        .showIf([&] { return cue.ter; });
    w.entry("Descripción:", con.descrip1);
    // A line has one side only, so an amount here clears the credit. An empty or zero debit leaves
    // the credit alone, and the field below does the same in reverse.
    w.entry("Débito:", con.debitos, "n-17.2b").accepted([&] {
        if (con.debitos) con.creditos = 0;
    });
    w.entry("Crédito:", con.creditos, "n-17.2b").accepted([&] {
        if (con.creditos) con.debitos = 0;
    });
    // Nothing is stored here, as the caller does that. Fields hidden by the present account may
    // still hold what was entered for an earlier one, so they are emptied before the line is
    // handed back.
    w.save("&Aceptar", {}).accepted([&] {
        if (!cue.cc) con.codcc.clear();
        if (!cue.ter) con.nombre.clear();
        con.codter = cue.ter ? ben.codben.str() : "";
    });
    w.waits().asks("¿Desea borrar el asiento " + con.cuentacon + " " + con.descrip1 + "?");
    return w.run();
}

namespace {

constexpr const char* unbalanced = "Los débitos y los créditos deben ser iguales.";

/** What the uses of the window of a movement differ in. The values given here are those of the bank's book. */
struct Use {
    const char *title = "Movimiento banco", *windowName = "MovBancoPagos";
    bool (*pickBank)(Request, Bancos&) = SeleccBanco;
    bool kindIsChosen = true;
    bool filledIn = false;  // the caller gives reference, payee and amount, and they stay
    bool proposed =
        false;  // the caller proposes payee and amount: Enter passes them by, and the bank follows the dates
    const char *add = "&Agregar", *accept = "&Totalizar", *leave = "&Salir";
    const char* balancedHint = "[ESC] para terminar la carga de movimiento";
};
// Movement keeps a reference to one of these three, so they must outlast the window, as constants
// at this level do.
constexpr Use inBook;
constexpr Use chequeOfPayment{.kindIsChosen = false, .filledIn = true};
constexpr Use depositOfCash{.title = "Movimiento bancos - depósito",
                            .windowName = "MovBancoDepositos",
                            .pickBank = SeleccBancoInterno,
                            .kindIsChosen = false,
                            .proposed = true,
                            .add = "A&gregar",
                            .accept = "&Aceptar",
                            .leave = "&Cancelar",
                            .balancedHint = "[ESC] para totalizar"};

/** The window of one movement. Its lines wait here until it is stored. */
class Movement {
  public:
    Movement(Request request, Movbanco& mov, const Use& use, StoreBankMovement store = {});
    bool run();

  private:
    void addHeader();
    void addBank();
    void addDates();
    void addTexts();
    bool enterField();
    void enterReference();
    // Only Enter and Down skip over a proposal. Someone who clicks into the field or uses another
    // key wants to edit it, so the focus stays.
    bool passingBy() const { return use_.proposed && (w_.key() == key::Enter || w_.key() == key::Down); }
    void addAmounts();
    void addBalances();
    void addTotals();
    void addLines();
    void addButtons();
    void leaveLines();
    void dropLines();   // the header is written again: a new movement loses its lines
    void distribute();  // the amount is there: its own lines, then the user's
    void edit(Request request);
    void kindChosen();
    // The amount sits on one of two fields, depending on the kind of movement. Read and write it
    // through these two methods, so that the value and its control always belong to the same side.
    qv::Number amount() const { return raisesBalance(mov_) ? mov_.debitos : mov_.creditos; }
    Control& amountField() const { return raisesBalance(mov_) ? *debit_ : *credit_; }
    bool wrongDate(bool release);
    bool payeeMissing();
    bool wrong();
    // An empty list has a difference of zero too, so at least one line is required, except for a
    // movement marked nulo.
    bool balanced() const { return (!lines_.empty() || mov_.nulo) && differenceOf(lines_) == 0; }
    bool store();

    const Request request_;
    Movbanco& mov_;
    const Use& use_;
    const StoreBankMovement store_;  // in place of storeMovement(), if there is one
    const bool new_;
    Form w_;
    Bancos ban_;
    Conbanco con_;
    // before_ keeps the lines as they were stored, and storeMovement() receives them beside the
    // edited ones.
    std::vector<Conbanco> lines_, before_;
    Money debits_, credits_, difference_, other_;
    qv::Number distributed_;  // the amount that the lines were made for
    bool stored_ = false;     // or perhaps: the answer was lost
    bool cancelled_ = false;  // the user wants to leave without storing
    Control *bank_ = nullptr, *debit_ = nullptr, *credit_ = nullptr, *firstConcept_ = nullptr, *concept_ = nullptr,
            *total_ = nullptr;
    List* rows_ = nullptr;
};

Movement::Movement(Request request, Movbanco& mov, const Use& use, StoreBankMovement store)
    : request_(request),
      mov_(mov),
      use_(use),
      store_(std::move(store)),
      new_(request == Request::Insert),
      w_(use.title, request, mov, use.windowName) {
    if (new_) {
        // Defaults fill only what the caller left empty, so a deposit keeps its "DP" and a payment
        // its own number and date.
        if (mov.control.empty()) mov.control = GETNUMCONTROL();
        if (mov.tiporef.empty()) mov.tiporef = "CH";
        if (!mov.fecha) {
            // The offer must come before the processing date is read, so that a day begun here
            // already counts.
            offerNewDay();
            mov.fecha = dct->fechaproceso;
        }
        if (!mov.fechalib) mov.fechalib = mov.fecha;
        // False marks a cheque written by a payment; run() looks at it to report a changed payee.
        mov.autman = !use.filledIn;
    } else {
        lines_ = before_ = linesOf(mov);
    }
    // Lines of a stored movement count as made for its present amount, so they are not rebuilt
    // unless the amount changes.
    distributed_ = amount();
    ban_.codigo = mov.codigo;
    qv::get(ban_);
    // The amount of a payment cannot be edited, so its lines are made right away. They depend on
    // the bank, which has to be loaded first.
    if (use.filledIn) lines_ = ownLines(mov, ban_);
    w_.column(2);
    addHeader();
    addAmounts();
    w_.column(1);
    addBalances();
    addTotals();
    w_.band();
    addLines();
    addButtons();
}

void Movement::addHeader() {
    w_.group();
    if (!use_.proposed) addBank();
    addDates();
    if (use_.proposed) addBank();
    w_.option("Tipo:", mov_.tiporef, {{"Cheque", "CH"}, {"Depósito", "DP"}, {"NCrédito", "NC"}, {"NDébito", "ND"}})
        .enable(new_ && use_.kindIsChosen)
        .hidden(use_.proposed)
        .selected([this] { dropLines(); })
        .accepted([this] { kindChosen(); });
    addTexts();
}

void Movement::addBank() {
    bank_ = &w_.entry("Banco:", mov_.codigo).lookup(ban_, use_.pickBank).tip("Código").required().locked(!new_);
    // This concerns payments, whose lines are not dropped by a visit to the field. The captured
    // code remembers the bank the lines were made for, so accepting the same bank again keeps the
    // user's edits, and another one rebuilds them.
    bank_->selected([this] { dropLines(); }).accepted([this, bank = mov_.codigo]() mutable {
        if (!use_.filledIn || bank == mov_.codigo) return;
        bank = mov_.codigo;
        lines_ = ownLines(mov_, ban_);
        rows_->reload();
    });
}

void Movement::addDates() {
    const auto again = [this] { dropLines(); };
    w_.entry("Fecha:", mov_.fecha, "d06b")
        .tip("Fecha del Movimiento")
        .needed("No ha indicado la fecha de la transacción.")
        .locked(!new_)
        .selected(again)
        .accepted([this] { wrongDate(false); });
    w_.entry("Liberación:", mov_.fechalib, "d06b")
        .needed("No ha indicado la fecha de liberación.")
        .locked(!new_)
        .selected(again)
        .accepted([this] { wrongDate(true); })
        .beside();
    w_.text("").tone(Tone::accent).beside().captionFrom([this] {
        // A movement of the 10th released on the 13th gives 3 and reads "Diferido por 3 días".
        // Equal dates, or no movement date, show nothing.
        const int days = mov_.fechalib - mov_.fecha;
        return mov_.fecha && days > 0 ? "Diferido por " + std::to_string(days) + (days == 1 ? " día" : " días") : "";
    });
}

void Movement::addTexts() {
    const auto enterConcept = [this] {
        // The payee is checked on arrival at the next field, and only on the way forward, so that
        // going back is never blocked.
        if (enterField()) payeeMissing();
    };
    w_.entry("Referencia:", mov_.referen)
        .tip("Número de Referencia")
        .needed("No ha indicado la referencia del documento.")
        .locked(use_.filledIn)
        .selected([this] { enterReference(); });
    Control& payee = w_.entry("Beneficiario:", mov_.beneficiario, "s60").locked(use_.filledIn);
    payee.tip("Nombre del Beneficiario").selected([this] {
        if (enterField() && passingBy()) w_.focus(*firstConcept_);
    });
    firstConcept_ = &w_.entry("Concepto:", mov_.concepto).selected(enterConcept);
    concept_ = &w_.entry("", mov_.concepto1).selected(enterConcept);
}

/** The focus comes to a field after the dates. False: it is on its way back, or a wrong date has sent it back. */
bool Movement::enterField() {
    // The lines go first, even on the way back, because any header field may change what they were
    // made from.
    dropLines();
    if (w_.back()) return false;
    // Only a proposed deposit has its dates checked at this point; the other uses leave it to the
    // date fields and to wrong().
    return !use_.proposed || mov_.fechalib >= mov_.fecha || !wrongDate(true);
}

void Movement::enterReference() {
    if (!enterField() || !use_.proposed) return;
    // A deposit asks for the bank after the dates. If that field was left empty, the picker opens
    // here by itself.
    if (!mov_.codigo.empty()) return;
    const UnknownCode noneTyped;
    // The choice goes into a separate record, so closing the picker without one leaves ban_
    // untouched.
    if (Bancos chosen; use_.pickBank(Request::Select, chosen)) {
        ban_ = chosen;
        mov_.codigo = chosen.codigo;
    }
}

void Movement::addAmounts() {
    // Builds the same entry twice, once for each side, under one caption. The kind of movement
    // decides which of the two is visible.
    const auto entry = [this](qv::Variable field, bool raises) {
        return &w_.entry("Monto:", field, "n-17.2b")
                    .locked(use_.filledIn)
                    .touched(new_)
                    .showIf([this, raises] { return raisesBalance(mov_) == raises; })
                    .selected([this] {
                        // A proposed amount needs no typing, so Enter goes straight on to the
                        // lines.
                        if (enterField() && passingBy()) distribute();
                    })
                    .accepted([this] {
                        // The accept button accepts every field again. Rebuilding then would
                        // discard lines edited by hand, so it happens only if the amount is no
                        // longer the one they were made for. Otherwise it is enough that the user
                        // moves forward.
                        if (w_.accepting() ? amount() != distributed_ : leadsOn(w_)) distribute();
                    });
    };
    debit_ = entry(mov_.debitos, true);
    credit_ = entry(mov_.creditos, false);
}

void Movement::addBalances() {
    const auto kept = [this] { return hasBalances(ban_); };
    w_.group("Saldos del banco");
    w_.text("Saldo Act.Libro:", ban_.salactlib, "n-17.2").showIf(kept);
    w_.text("Débitos Dif.:", ban_.debdif, "n-17.2").showIf(kept);
    w_.text("Créditos Dif.:", ban_.credif, "n-17.2").showIf(kept);
    w_.text("Disponibilidad:", ban_.saldispo, "n-17.2").showIf(kept);
    if (dct->reconversion && hasSecondRate())
        w_.text("Disponibilidad " + dct->nombremoneda + ":", other_, "n-17.2").showIf(kept);
}

void Movement::addTotals() {
    w_.group("Asientos");
    w_.text("Total débitos:", debits_, "n-17.2");
    w_.text("Total créditos:", credits_, "n-17.2");
    w_.text("Diferencia:", difference_, "n-17.2");
    // Both totals start at zero each time and are summed from lines_, so they follow every edit.
    // Debits of 100 and credits of 70 give a difference of 30; a positive one means that credits
    // are short.
    w_.computed([this] {
        debits_ = credits_ = 0;
        for (const Conbanco& con : lines_) debits_ += con.debitos, credits_ += con.creditos;
        difference_ = debits_ - credits_;
        other_ = inSecondCurrency(ban_.saldispo);
    });
}

void Movement::addLines() {
    rows_ = &w_.list(con_, lines_);
    rows_->column("Cuenta", con_.cuentacon);
    rows_->column("Descripción", con_.descrip1, "s40");
    rows_->column("Débito", con_.debitos, "n-17.2b");
    rows_->column("Crédito", con_.creditos, "n-17.2b");
    rows_->rows(5).empty("Los asientos aparecen al indicar el monto");
    if (request_ == Request::View) return;
    rows_->selected([this] {  // a click leads here before the amount has its lines
        // Comparing amounts is not enough for a new movement: a proposed 500 was copied to
        // distributed_ at the start, although no lines exist yet. The empty list reveals that
        // case.
        if (amount() && (amount() != distributed_ || (new_ && lines_.empty()))) distribute();
    });
    for (const int back : {key::Esc, key::BackTab}) rows_->on(back, [this] { leaveLines(); });
    w_.text("").tone(Tone::muted).captionFrom([this] { return balanced() ? use_.balancedHint : unbalanced; });
}

// Balanced lines lead on to the accept button. Otherwise the focus returns to the header: to the
// amount if it is the user's own, or to the concept if the caller gave or proposed it.
void Movement::leaveLines() {
    if (balanced()) return w_.focus(*total_);
    w_.focus(use_.filledIn || use_.proposed ? *concept_ : amountField());
}

void Movement::addButtons() {
    const bool looks = request_ == Request::View;
    if (!looks) {
        auto& add = w_.command(use_.add, [this] { edit(Request::Insert); }).icon("plus");
        auto& change = w_.command("&Modificar", [this] { edit(Request::Change); }).icon("pencil");
        auto& remove = w_.command("&Borrar", [this] { edit(Request::Delete); }).icon("trash-2");
        // Lines can be added only after the amount has produced the first ones.
        maintain(*rows_, add.enableIf([this] { return !lines_.empty(); }), change, remove);
    }
    // A view has nothing to balance, so its button is always enabled.
    total_ = &w_.save(use_.accept, [this] { return store(); }).enableIf([this, looks] { return looks || balanced(); });
    w_.cancel(use_.leave).accepted([this] { cancelled_ = true; });
}

void Movement::dropLines() {
    // Stored lines and those of a payment survive a visit to the header, since the fields they
    // depend on are locked or handled by addBank().
    if (!new_ || use_.filledIn || lines_.empty()) return;
    lines_.clear();
    rows_->reload();
}

void Movement::distribute() {
    if (wrong()) return;
    (raisesBalance(mov_) ? mov_.creditos : mov_.debitos) = 0;
    // Set before the focus moves to the rows. Their handler compares it with the amount and would
    // otherwise distribute a second time.
    distributed_ = amount();
    // This replaces the whole list, lines added by hand included.
    lines_ = ownLines(mov_, ban_);
    rows_->reload();
    w_.focus(*rows_);
}

void Movement::edit(Request request) {
    const auto form = [this](Request wanted) {
        // A description that matches one of the generated lines was not typed by the user. It is
        // passed as the proposal, so that choosing another account may replace it.
        const bool own = std::ranges::count(ownLines(mov_, ban_), con_.descrip1, &Conbanco::descrip1);
        return Act_Cuentas1(wanted, con_, differenceOf(lines_), own ? con_.descrip1.str() : "");
    };
    // New ones are asked for one after the other, until they balance
    while (ui::edit(w_, *rows_, con_, lines_, request, form) && request == Request::Insert && !balanced()) {}
}

void Movement::kindChosen() {
    // The accept button accepts this field too, and the payee typed since then must not be
    // overwritten.
    if (w_.accepting()) return;
    if (mov_.tiporef == "DP") mov_.beneficiario = glo->nombre.str();
    if (mov_.tiporef == "NC") mov_.beneficiario = "NOTA DE CREDITO";
    if (mov_.tiporef == "ND") mov_.beneficiario = "NOTA DE DEBITO";
}

// True means wrong, with the message shown and the focus sent to the field. The argument tells
// whether the release date is checked as well.
bool Movement::wrongDate(bool release) {
    // Only a new movement is held to the end of the open period. A stored one gets an empty limit,
    // which switches the test off.
    if (const qv::Date last = new_ ? openPeriod().to : qv::Date(); last && mov_.fecha > last) {
        // The date falls back to the processing date, so the user returns to a usable value.
        mov_.fecha = dct->fechaproceso;
        return !w_.passes({"Fecha de la transacción no puede ser mayor al mes de proceso:|" + qv::padded(last, "d14") +
                               periodAdvice(),
                           mov_.fecha});
    }
    // Release on the day of the movement itself is allowed.
    if (!release || mov_.fechalib >= mov_.fecha) return false;
    return !w_.passes({mov_.fechalib ? "La fecha de liberación no puede ser menor a la fecha del movimiento."
                                     : "No ha indicado la fecha de liberación.",
                       mov_.fechalib});
}

// Only a cheque needs a payee, and the one of a payment comes from the caller.
bool Movement::payeeMissing() {
    if (mov_.tiporef != "CH" || !mov_.beneficiario.empty() || use_.filledIn) return false;
    return !w_.passes({"No ha indicado el beneficiario.", mov_.beneficiario});
}

bool Movement::wrong() {
    if (wrongDate(true) || payeeMissing()) return true;
    const qv::Variable typed = amountField().variable();
    // The first condition that holds supplies the message, so the order matters. A deposit of -5
    // is told to be greater than zero, while one of 0 gets the zero message, unless it is marked
    // nulo.
    return !w_.passes(qv::firstFailed({
        {use_.proposed && mov_.codigo.empty(), "No ha indicado el banco.", mov_.codigo},
        {use_.proposed && amount() < 0, "El monto del depósito debe ser mayor que cero (0)", typed},
        {amount() == 0 && !mov_.nulo, "Monto no puede ser cero (0)", typed},
    }));
}

bool Movement::store() {
    // The header is checked again, because it can have changed after the lines were made.
    if (wrong()) return false;
    if (!balanced()) {
        message(unbalanced);
        w_.focus(*rows_);
        return false;
    }
    try {
        if (store_)
            store_(mov_, lines_);
        else
            storeMovement(new_, mov_, lines_, before_);
        stored_ = true;
    } catch (const qv::DbError& error) {
        stored_ = error.kind == qv::Fail::lost;  // perhaps: the form finds out when the user accepts again
        // The error goes on to the form, which reports it; only the flag is settled here.
        throw;
    }
    return true;
}

bool Movement::run() {
    // Taken before the form runs, to compare it with what the user leaves.
    const std::string payee = mov_.beneficiario.str();
    if (use_.filledIn)
        w_.closing([this] {
            // Closing asks nothing after a normal save. Leaving by the cancel button asks even if
            // stored_ is set. The exchange resets the flag, so a "no" to the question does not
            // affect the next attempt to close.
            return (!std::exchange(cancelled_, false) && stored_) ||
                   ask("Si cancela esta operación no se actualizaran los movimientos bancarios.|"
                       "Desea cancelar la operación.");
        });
    if (!w_.run() || !stored_) return false;
    const std::string amount = qv::Number(mov_.creditos).plain();
    // Reports a changed payee only for a cheque that did not originate by hand.
    if (!mov_.autman && mov_.tiporef == "CH" && mov_.beneficiario != payee)
        notify(Event::payee, {{"document", mov_.referen.str()},
                              {"old", payee},
                              {"new", mov_.beneficiario.str()},
                              {"bank", mov_.codigo.str()},
                              {"amount", amount}});
    // A movement that raises the balance has its credit side cleared by distribute(), so this
    // compares the amounts of outgoing money.
    notifyAbove(Event::chequeAboveMaximum, mov_.creditos,
                {{"document", mov_.referen.str()}, {"payee", mov_.beneficiario.str()}});
    return true;
}

/** Asks, and deletes a bank movement with its accounting lines. */
bool erase(Movbanco& mov) {
    Form w("Movimiento banco", Request::Delete, mov, "MovBancoPagos");
    return w.asks("¿Desea borrar el movimiento " + mov.referen + " de " + mov.beneficiario + "?").run();
}

bool mayEdit(Request request) {
    const struct {
        Request request;
        bool may;
        const char* doing;
    } rights[] = {{Request::Insert, dct->agregarban, "agregar"},
                  {Request::Change, dct->modificarban, "modificar"},
                  {Request::Delete, dct->eliminarban, "borrar"}};
    // Only the three requests in the table depend on a right; viewing matches none of them and is
    // allowed.
    for (const auto& right : rights)
        if (right.request == request && !right.may) {
            message("Ud. no está autorizado para " + std::string(right.doing) + " movimientos de banco.");
            return false;
        }
    return true;
}

}  // namespace

bool MovBancoPagos(Request request, Movbanco& mov, bool payment) {
    if (!mayEdit(request)) return false;
    // Deleting needs just a question, so it bypasses the window with the lines.
    return request == Request::Delete ? erase(mov) : Movement(request, mov, payment ? chequeOfPayment : inBook).run();
}

bool MovBancoDepositos(const qv::Number& total, const StoreBankMovement& store) {
    if (!passes(checkMayDeposit())) return false;
    Movbanco mov;
    mov.tiporef = "DP";
    mov.beneficiario = glo->nombre.str();
    // The total goes to the debit side, the one amount() reads for a movement that raises the
    // balance. It is a proposal and can be changed.
    mov.debitos = total;
    return Movement(Request::Insert, mov, depositOfCash, store).run();
}

}  // namespace shop
