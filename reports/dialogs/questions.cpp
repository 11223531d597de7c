/*
 * Asks the user for the limits of a report in one generic window, driven by a table that describes
 * each window by its name, its fields and what happens after acceptance. addQuestions finds an
 * entry and registers a callback with the report; when that callback runs, an Asking object builds
 * the fields, checks them and hands back the result. Answers travel through shared variables of
 * the run, so later steps read them by name and not from the window. After acceptance an entry may
 * derive further variables, set the report's condition or close the day. Two smaller helpers check
 * the order of two dates and ask for a quantity of labels.
 */
#include <algorithm>

#include "data/company/session.h"
#include "data/company/texts.h"
#include "data/documents/kinds.h"
#include "reports/books/printed_books.h"
#include "reports/dialogs/dialogs.h"
#include "reports/rows/day_closing.h"
#include "runtime/store/records.h"

namespace shop::reports {

namespace {

// Every day field of these windows writes to this one pair, whatever its caption says. The order
// check and the follow-up work read the same names.
constexpr const char *firstDay = "GLO:FECHADESDE", *lastDay = "GLO:FECHAHASTA";
// Sellers, customers, suppliers and providers share this pair, so one window can ask for the range
// of only one of them.
constexpr const char *firstCode = "GLO:PROCLIDESDE", *lastCode = "GLO:PROCLIHASTA";

/** A field of a window. What it asks for is a variable of the run, named by the shared one that it stands for. */
struct Asked {
    enum Kind {
        everyone,  // hides the codes of a range, and makes it hold all
        seller,
        party,
        provider,
        bank,
        since,
        until,
        day,    // of a closing
        month,  // that of the processing date is proposed, with its year
        year,
        bankKind,
        detail,
        entry,
        yesNo,
        tick,
        note  // only its caption, as a line of text
    } kind;
    const char* caption;
    // Stays empty for the check box of everyone, for both days and for a note, because variableOf
    // or addField settles those without it.
    const char* variable = "";
    // The type under which the shared variable is requested; other places that read the same
    // variable name it again.
    const char* store = "text 24";
    const char* picture = "";
    bool keeps = false;  // shows the answer that was given last; the others begin empty
    const char* tip = "";
};

// Many table entries are filled by position, so the order of the members here is part of the
// table's format. The kinds from value onwards return the first field, which therefore has to be
// the one that holds the answer.
struct Questions {
    const char* name;     // by which formats call it
    const char* caption;  // in the designer
    const char* title;
    std::vector<Asked> fields;
    // The order counts: code compares with value to tell windows that return 0 from those that
    // return text. A new kind must go on the proper side of it.
    enum {
        range,        // it returns 0
        strictRange,  // and an empty last day comes before every other
        closedRange,  // and both days must be given
        value,        // it returns what its field holds
        datedValue    // and gives a run that has no dates the usual ones
    } kind = range;
    // Its presence also changes two other things: cancelling the window stops the report, and
    // addAnswers is not called for the window.
    bool (*then)(ReportRun&, bool everyone) = nullptr;  // gathers the rows after it was accepted; false: the run ends
    // Runs before then, once the codes of the range have been filled in, so it can rely on the
    // final answers.
    void (*also)(ReportRun&) = nullptr;                 // other work after it was accepted
    bool one = false;                                   // an empty value stands for none, and not for all of them
    bool oneDay = false;                                // it proposes the processing date, and not the whole period
};

void usualDates(ReportRun& run) { run.setDates({glo->fecprodes, glo->fecprohas}); }

// Pairs each name with its number, 1 to 12, so the number written as the proposal selects the
// matching line of the list.
std::vector<ui::Choice> months() {
    std::vector<ui::Choice> all;
    for (int month = 1; month <= 12; ++month) all.push_back({texts::month(month), month});
    return all;
}

/** The value is the kind as MOV:TIPOREF stores it. */
std::vector<ui::Choice> bankKinds() {
    return {{"Cheques", "CH"}, {"Depósitos", "DP"}, {"Notas Débitos", "ND"}, {"Notas Créditos", "NC"}, {"Todos", "*"}};
}

/** The one window in which all these questions are asked. */
class Asking {
  public:
    Asking(ReportRun& run, const Questions& questions)
        : run_(run), questions_(questions), w_(questions.title, questions.name) {}

    // Builds the fields in table order, runs the window and turns the outcome into a return value.
    // Cancelling and a refusal by then are treated alike: both leave "Si" in Cancelo and give an
    // empty text for the kinds that return one.
    qv::Value answer() {
        // Such windows have no day fields, so nothing later in the window would supply the dates.
        // Dates that the run already has are left alone.
        if (questions_.kind == Questions::datedValue && !run_.dated) usualDates(run_);
        w_.group();
        for (const Asked& asked : questions_.fields) addField(asked);
        // Completeness comes first, so in a closed range a missing day is reported as missing and
        // not as a wrong order.
        w_.save("&Aceptar", [this] { return isComplete() && inOrder(); });
        w_.cancel();
        // The short circuit matters: finish changes shared variables and may close a day, so it
        // must not run after a cancel.
        const bool accepted = w_.run() && finish();
        run_.set("Cancelo", accepted ? "No" : "Si");
        // Only windows that gather their rows through then end the report here. For the others the
        // run goes on, and Cancelo tells what happened.
        if (!accepted && questions_.then) run_.report.stop();
        // This happens after a cancel too, unlike the two days, which finish keeps only on
        // acceptance.
        for (const Asked& asked : questions_.fields)
            if (asked.keeps) run_.keep(asked.variable);
        // For example, SFec gives 0 whether it was accepted or not, while Usuario gives the text
        // typed, or an empty text after a cancel.
        if (questions_.kind < Questions::value) return 0;
        return accepted ? variableOf(questions_.fields.front()).read().asText() : std::string();
    }

  private:
    // Gives access to the place where the answer lives, so writing to the result changes the
    // answer itself. The check box of everyone is the one field that lives in this object; the
    // rest are shared with the run.
    qv::Variable variableOf(const Asked& asked) {
        if (asked.kind == Asked::everyone) return everyone_;
        if (asked.kind == Asked::since || asked.kind == Asked::until)
            return run_.shared(asked.kind == Asked::since ? firstDay : lastDay, "date");
        return run_.shared(asked.variable, asked.store);
    }

    // Adds one control and settles its starting value. Proposals have to be written after the
    // general emptying below, or they would be lost.
    void addField(const Asked& asked) {
        if (asked.kind == Asked::note) {
            w_.text(asked.caption).tone(ui::Tone::muted);
            return;
        }
        const qv::Variable value = variableOf(asked);
        // Text gets an empty text and other types a null value, so an answer from an earlier
        // window does not show up again. Fields that keep their answer skip this.
        if (!asked.keeps) value.write(value.isText() ? qv::Value("") : qv::Value());
        switch (asked.kind) {
            case Asked::everyone:
                // Windows such as Parametros ask for one seller only and have no field for the
                // last code. Without this, the last code of an earlier window would stay behind.
                run_.shared(lastCode, "text 24").write("");
                [[fallthrough]];
            case Asked::tick:
                return void(w_.check(asked.caption, value));
            case Asked::yesNo:
                // In a field that keeps its answer an earlier NO survives; only an empty one
                // becomes SI.
                if (value.empty()) value.write("SI");
                return void(w_.option(asked.caption, value, {{"SI", "SI"}, {"NO", "NO"}}));
            case Asked::seller:
                codeField(w_, run_, asked.caption, value, "SelecVENDEDOR", everyone_);
                break;
            case Asked::provider:
                codeField(w_, run_, asked.caption, value, "SelecSER", everyone_);
                break;
            case Asked::party:
                addPartyField(asked, value);
                break;
            case Asked::bank:
                // The order of adding is used later: finish takes the first bank as the lower end
                // and the last one as the upper end.
                banks_.push_back(
                    &codeField(w_, run_, asked.caption, value, "SelecionarBanco", everyone_).tip(asked.tip));
                break;
            case Asked::day:
                // Replaces the value emptied above with a proposal; isComplete checks whatever day
                // the user leaves there.
                value.write(proposedClosingDay());
                day_ = &w_.entry(asked.caption, value, "d06b");
                break;
            case Asked::month:
                value.write(dct->fechaproceso.month());
                w_.drop(asked.caption, value, months()).tip(asked.tip);
                break;
            case Asked::year:
                value.write(dct->fechaproceso.year());
                w_.entry(asked.caption, value, "n_4").required().tip(asked.tip);
                break;
            case Asked::bankKind:
                // The star is the choice for all kinds, which setBankKinds turns into a range.
                value.write("*");
                w_.drop(asked.caption, value, bankKinds()).tip(asked.tip);
                break;
            case Asked::detail:
                w_.option(asked.caption, value, {{"Resumido", 0}, {"Detallado", 1}});
                break;
            case Asked::note:
                break;
            case Asked::since:
                since_ = &w_.entry(asked.caption, value, "d06b");
                return;
            case Asked::until:
                // Both days are proposed here and not at the first one: each field is emptied when
                // it is added, so dates set earlier would lose the last day. The table must
                // therefore list since before until.
                usualDates(run_);
                if (questions_.oneDay) run_.setDates({dct->fechaproceso, dct->fechaproceso});
                // Checks the order as soon as the last day is entered. It stays quiet while the
                // whole window is being accepted, since the button makes the same check, and in a
                // closed range with an empty last day, which isComplete reports with its own
                // message.
                until_ = &w_.entry(asked.caption, value, "d06b").accepted([this] {
                    if (isStrict() && !w_.accepting() &&
                        (questions_.kind != Questions::closedRange || !until_->variable().empty()))
                        inOrder();
                });
                return;
            case Asked::entry:
                return void(w_.entry(asked.caption, value, asked.picture).tip(asked.tip));
        }
    }

    // An empty GLO:TIPREG means suppliers and any other value customers. The same table entry thus
    // gives "Proveedor Desde:" or "Cliente Desde:", each with its own selection list.
    void addPartyField(const Asked& asked, const qv::Variable& code) {
        const bool suppliers = run_.shared("GLO:TIPREG", "byte").empty();
        codeField(w_, run_, (suppliers ? "Proveedor " : "Cliente ") + std::string(asked.caption), code,
                  suppliers ? "SeleccionarPROVEEDORES" : "SeleccionarCLIENTES", everyone_);
    }

    /** False: the user stands in the field that is missing. */
    bool isComplete() {
        // Relies on both day controls, so an entry of this kind must have a since and an until
        // field. The first failed line decides the message and the field.
        if (questions_.kind == Questions::closedRange)
            return w_.passes(
                qv::firstFailed({
                    {since_->variable().empty(), "No ha indicado la fecha inicial del proceso.", since_->variable()},
                    {until_->variable().empty(), "No ha indicado la fecha final del proceso.", until_->variable()},
                }),
                "Mensaje de Advertencia");
        // checkClosingDay decides whether the day can be closed. A window with a day field is
        // judged by that alone, so bank fields in it would not be checked.
        if (day_) {
            const qv::Date day(static_cast<std::int32_t>(day_->variable().read().number.whole()));
            return w_.passes({checkClosingDay(day), day_->variable()}, "Mensaje al usuario");
        }
        // Each bank needs a code unless all were asked for. The search gives the first empty one,
        // which gets the focus without a message. In a window without banks it finds nothing and
        // passes.
        const auto missing = std::ranges::find_if(banks_, [](ui::Control* bank) { return bank->variable().empty(); });
        if (everyone_ || missing == banks_.end()) return true;
        w_.focus(**missing);
        return false;
    }

    bool isStrict() const {
        return questions_.kind == Questions::strictRange || questions_.kind == Questions::closedRange;
    }

    // Used both by the last day's own handler and by the accept button. It reads the shared
    // variables, not the controls, so both see the same values.
    bool inOrder() {
        if (!since_) return true;
        const bool strict = isStrict();
        const qv::Value first = run_.shared(firstDay, "date").read(), last = run_.shared(lastDay, "date").read();
        // In a plain range an empty last day means no upper limit. The strict kinds go on to
        // compare it, so a first day with no last day is refused there.
        if (last.empty() && !strict) return true;
        return ensureDatesInOrder(w_, *since_, first, last, strict ? "Mensaje de Advertencia" : "Mensaje al Usuario");
    }

    // Completes an accepted window: the ends of the range first, then the dates, then the entry's
    // own work. The result of then becomes the result of the whole window.
    bool finish() {
        // All is expressed as a range from an empty code to a row of Z, so reports can compare
        // with both ends as usual. Where there are banks their own variables get the ends, and the
        // common pair of codes is left alone.
        if (everyone_ && !banks_.empty()) {
            banks_.front()->variable().write("");
            banks_.back()->variable().write("ZZZZZZZZZZZZZZZ");
        } else if (everyone_) {
            run_.shared(firstCode, "text 24").write("");
            run_.shared(lastCode, "text 24").write("ZZZZZZZZZZZZZZZZ");
        }
        // The days have no variable in their table entry and are not marked as keeping, so the
        // loop in answer passes them by and they are kept here.
        if (since_) {
            run_.dated = true;
            run_.keep(firstDay);
            run_.keep(lastDay);
        }
        if (questions_.also) questions_.also(run_);
        return !questions_.then || questions_.then(run_, everyone_);
    }

    ReportRun& run_;
    const Questions& questions_;
    // The check box and the code fields work on this member directly. It is declared before the
    // window, so it outlives it on destruction.
    bool everyone_ = false;
    ui::Window w_;
    // These stay null when the window has no such field, and the checks use that to tell which
    // rules apply. The controls belong to the window.
    ui::Control *since_ = nullptr, *until_ = nullptr, *day_ = nullptr;
    std::vector<ui::Control*> banks_;
};

/** Makes the invoices of the range the run's own condition. Nothing is copied, so nothing is left for the next run. */
bool selectInvoiceBatch(ReportRun& run, bool everyone) {
    // A refusal returns false, which counts as a cancel: Cancelo becomes "Si" and the report
    // stops.
    if (!ui::ask("Está Ud. seguro de imprimir el lote de facturas correspondiente a los parámetros indicados.", false,
                 "Mensaje de Confirmación"))
        return false;
    // The fixed part holds for every batch, and each answer given adds one more limit. With only
    // the two days filled in and all sellers ticked, the result is this text plus a lower and an
    // upper limit on CPT:FECEMIS.
    std::string condition = "CPT:TIPTRAN = 'FAC' and CPT:TIPREG = 1";
    const auto value = [&](const char* name) { return run.shared(name, "text 24").read(); };
    if (const qv::Value from = value(firstDay); !from.empty())
        condition += " and CPT:FECEMIS >= " + from.number.plain();
    if (const qv::Value to = value(lastDay); !to.empty()) condition += " and CPT:FECEMIS <= " + to.number.plain();
    // The flag decides, not the code, because finish has by now put the ends of the full range in
    // the two codes. Without the tick the limit is added even for an empty code.
    if (!everyone) condition += " and CPT:CODVEN = " + print::constantOf(value(firstCode).text);
    if (const qv::Value order = value("GLO:NUMEROODC"); !order.empty())
        condition += " and CPT:ODC = " + print::constantOf(order.text);
    run.report.where(condition);
    return true;
}

/** Finds the first and last invoice of the chosen days, and counts them. */
void countInvoices(ReportRun& run) {
    if (run.shared("CONTAR", "byte").empty()) return;
    const qv::Value from = run.shared(firstDay, "date").read(), to = run.shared(lastDay, "date").read();
    // Needed although the window is a strict range: that kind accepts two empty days, or an empty
    // first day with a last one.
    if (from.empty() || to.empty())
        return ui::message("No indicó la fecha del proceso...|No se procederá a contar las facturas", ui::Icon::warning,
                           "Mensaje al usuario");
    const ui::Wait wait("Procesando información de conteo de facturas...");
    CpdocuML cpd;
    // The rows come in the order of this key, so first and last mean the ends of that order and
    // not the smallest and largest number found.
    qv::View invoices(cpd, CpdocuML::keycpd09);
    invoices.only(cpd.tiptran, docKind::invoice).only(cpd.tipreg, docSide::customer).need({cpd.numref});
    invoices.where("dias", "CPD:FECEMIS >= " + from.number.plain() + " and CPD:FECEMIS <= " + to.number.plain());
    int all = 0;
    qv::Number first, last;
    while (invoices.next()) {
        last = qv::Value(cpd.numref).asNumber();
        // Only the first row finds the count at zero. Rows numbered 120, 121 and 125 give 120, 125
        // and a count of 3.
        if (!all++) first = last;
    }
    run.set("NroFacIni", first);
    run.set("NroFacFin", last);
    run.set("TotalFacJornada", all);
}

/** "CH" to "ND" spans the four kinds of bank movement. */
void setBankKinds(ReportRun& run) {
    const qv::Value kind = run.shared("LOC:TIPOBANCO", "text 2").read();
    const bool all = kind.text.empty() || kind.text.starts_with('*');
    run.set("TipoDesde", all ? "CH" : kind.text);
    run.set("TipoHasta", all ? "ND" : kind.text);
}

// Turns a month and a year into the range of days that the reports use. The windows that call it
// have no day fields, so the run is marked as dated here and not in finish.
void setBankMonth(ReportRun& run) {
    const auto month = static_cast<int>(run.shared("Mesdesde", "long").read().number.whole());
    const qv::Date first(static_cast<int>(run.shared("GLO:ANO", "long").read().number.whole()), month, 1);
    setBankKinds(run);
    run.set("MesHasta", month);
    run.shared("GLO:MES", "text 11").write(texts::month(month));
    // One day before the same day of the next month is the month's last day, whatever its length:
    // February 2024 gives 1 to 29, and December steps into January and back to the 31st.
    run.setDates({first, first.addMonths(1) - 1});
    run.dated = true;
}

// Does the same as setBankMonth and also switches on the monthly balances flag.
void setBankMonthWithBalances(ReportRun& run) {
    setBankMonth(run);
    run.shared("GLO:SALDOPORMES", "byte").write(1);
}

// The kind is a template argument because the table stores plain function pointers, which can't
// carry a value. As this is a then, cancelling the window stops the report before any day is
// closed.
template <Closing kind>
bool closeTheDay(ReportRun& run, bool) {
    closeDay(run, kind);
    return true;
}

/** The window of one of the four sales books. */
template <SalesBookChoice choice>
Questions salesBook(const char* name, const char* text, const char* label) {
    return {.name = name,
            .caption = text,
            .title = "Fechas del libro de ventas",
            .fields = {{Asked::note, text},
                       {Asked::since, "Fecha Desde :"},
                       {Asked::until, "Fecha Hasta :"},
                       {Asked::note, label}},
            .kind = Questions::closedRange,
            .also = [](ReportRun& run) { run.answers<SalesBookChoice>() = choice; }};
}

// Looks the name up by its exact text and gives null when there is none. The table is static and
// built on the first call, so the pointer stays valid for callbacks that run much later. Windows
// that return a value must list the field holding it first.
const Questions* questionsOf(std::string_view name) {
    using enum Asked::Kind;
    constexpr Asked order{entry, "Orden de Compra:", "GLO:NUMEROODC", "text 20", "s20", true};
    constexpr Asked fromDay{since, "Desde la fecha:"}, toDay{until, "Hasta la fecha:"};
    constexpr Asked fromProvider{provider, "Desde el servidor:", firstCode},
        toProvider{provider, "Hasta el servidor:", lastCode};
    // The month and the year feed setBankMonth by these exact variable names, and the kind feeds
    // setBankKinds. Renaming one here without the other would leave those functions reading
    // something else.
    constexpr Asked whichMonth{month, "Mes :", "Mesdesde", "long", "", false, "Indique el mes a procesar."},
        whichYear{year, "Año :", "GLO:ANO", "long", "", false, "Indique el año."},
        fromBank{bank, "Banco Desde:", "GLO:BANCODES", "text 15", "", false, "Indique el código del banco desde."},
        toBank{bank, "Banco Hasta:", "GLO:BANCOHAS", "text 15", "", false, "Indique el código del banco hasta."},
        whichKind{bankKind, "Tipo :", "LOC:TIPOBANCO", "text 2", "", false, "Indique el tipo de transacción de banco."},
        showTax{tick, "¿ Mostrar IDB ?", "GLO:MOSTRARIDB", "byte", "", true};
    constexpr const char* stationTip =
        "Indique la estación de trabajo que desea cerrar.\nEjemplo. 01, para indicar que desea el cierre\n"
        "parcial de jornada de la estación 01\n\n"
        "Si deja en blanco le indicará al sistema que desea todas las estaciones,\n"
        "si este es el caso debe quitar el filtro de estación \nen las propiedades del reporte";
    // clang-format off
    static const Questions windows[] = {
        {"SFec", "Seleccionar fechas", "Seleccionar fechas",
         {{since, "Fecha desde :"}, {until, "Fecha  hasta :"}, {tick, "Contar facturas:", "CONTAR", "byte"}},
         Questions::strictRange, nullptr, countInvoices},
        {.name = "FechasCheques", .caption = "Fechas de los cheques", .title = "Cheques a imprimir",
         .fields = {{since, "Fecha desde:"}, {until, "Fecha hasta:"}}, .kind = Questions::strictRange, .oneDay = true},
        {"SFecHora", "Seleccionar Fecha y Hora", "Seleccionar Opciones",
         {{since, "Fecha Desde :"}, {until, "Fecha Hasta :"},
          {entry, "Hora desde:", "GLO:HORADESDE", "time", "t03b", true, "(hhmmXM)"},
          {entry, "Hora hasta:", "GLO:HORAHASTA", "time", "t03b", true, "(hhmmXM)"}}, Questions::strictRange},
        {"Parametros", "Solicitud de Parametros", "Parametros del Reporte",
         {{everyone, "¿ Todos los Vendedores?"}, {seller, "Vendedor:", firstCode},
          {since, "Fecha Desde:"}, {until, "Fecha Hasta:"}, order}},
        {"SVenFec", "Parametros para impresión Facturas por Lotes", "Facturas por Lotes",
         {{everyone, "Todos los Vendedores"}, {seller, "Vendedor:", firstCode}, fromDay, toDay, order},
         Questions::range, selectInvoiceBatch},
        {"SVendedoresFec", "Selecciona Vendedor y fechas", "Opciones",
         {{everyone, "Todos"}, {seller, "Desde:", firstCode}, {seller, "Hasta:", lastCode}, fromDay, toDay}},
        {"SProCli", "Selecciona Proveedor Desde - Hasta", "Opciones",
         {{everyone, "Todos"}, {party, "Desde:", firstCode}, {party, "Hasta:", lastCode}}},
        {"SProCliFec", "Selecciona Proveedor Desde - Hasta - Fecha", "Opciones",
         {{everyone, "Todos"}, {party, "Desde:", firstCode}, {party, "Hasta:", lastCode}, fromDay, toDay}},
        {"TranSFecHora", "Opciones de Fechas", "Seleccionar Opciones", {fromDay, toDay}, Questions::strictRange},
        {"SServidores", "Seleccionar servidores", "Seleccionar Servidor", {{everyone, "Todos"}, fromProvider, toProvider}},
        {"SServidoresFec", "Seleccionar servidores y fechas", "Seleccionar Servidor",
         {{everyone, "Todos"}, fromProvider, toProvider, fromDay, toDay}},
        {"SFecBanco", "Seleccionar fechas, bancos y tipo", "Seleccionar Fechas-Bancos-Tipo",
         {{since, "Fecha Desde:"}, {until, "Fecha Hasta:"}, {everyone, "¿ Todos los bancos ?"}, fromBank, toBank,
          whichKind, showTax}, Questions::strictRange, nullptr, setBankKinds},
        {"SFecBancoMes", "Seleccionar mes, bancos y tipo", "Seleccionar Mes-Bancos-Tipo",
         {whichMonth, whichYear, {everyone, "¿ Todos los bancos ?:"}, fromBank, toBank, whichKind, showTax},
         Questions::range, nullptr, setBankMonthWithBalances},
        {"SMesAnioBanco", "Seleccionar mes y bancos", "Seleccionar Mes-Año-Bancos",
         {whichMonth, whichYear, {everyone, "¿ Todos los bancos ?:"}, fromBank, toBank, showTax},
         Questions::range, nullptr, setBankMonth},
        {"ResumDetalle", "Resumido o detallado", "Seleccionar Opciones", {{detail, "Opción", "GLO:RESDET", "byte"}}},
        {"STercero", "Indicar tercero", "Indique el nombre del tercero",
         {{entry, "Tercero:", "GLO:NOMBRETERCERO", "text 60", "s60"}}},
        {"NroSerial", "Indicar serial", "Indique el Serial",
         {{entry, "Serial:", "LOC:NUMEROSERIAL", "text 30", "s30"}}, Questions::value, nullptr, nullptr, true},
        {"Fiscal_Parcial_Colombia", "Cierre parcial de jornada", "Cierre parcial de jornada",
         {{note, "Proceso de cierre parcial de jornada, y emisión de reporte."},
          {day, "Indique fecha cierre:", "GLO:FECHA_COLOMBIA", "date"},
          {entry, "Estación:", "GLO:ESTACIONJORNADA", "text 2", "s2", false, stationTip}},
         Questions::range, closeTheDay<Closing::partial>},
        {"Fiscal_Definitivo_Colombia", "Cierre definitivo de jornada", "Cierre definitivo de jornada",
         {{note, "Proceso de cierre definitivo de jornada, y emisión de reporte."},
          {day, "Indique fecha de cierre:", "GLO:FECHA_COLOMBIA", "date"}},
         Questions::range, closeTheDay<Closing::definitive>},
        salesBook<SalesBookChoice{.chosen = true}>(
            "Opciones2", "Seleccionar Desde-Hasta para detalle No Fiscal", "Opciones(2)"),
        salesBook<SalesBookChoice{.chosen = true, .summed = true}>(
            "Opciones3", "Seleccionar Desde-Hasta para resumen No Fiscal", "Opciones(3)"),
        salesBook<SalesBookChoice{.chosen = true, .fiscalPrinter = true}>(
            "Opciones4", "Seleccionar Desde-Hasta para detalle (Maquina fiscal)", "Opciones(4)"),
        salesBook<SalesBookChoice{.chosen = true, .summed = true, .fiscalPrinter = true}>(
            "Opciones5", "Seleccionar Desde-Hasta para resumen (Maquina fiscal)", "Opciones(5)"),
        {"PantallaGeneral", "Opciones Genericas", "Opciones",
         {{entry, "Fecha 1:", "GLO:TIPOFECHADESDE", "date", "d06b", true, "Tipo de dato Fecha desde"},
          {entry, "Fecha 2:", "GLO:TIPOFECHAHASTA", "date", "d06b", true, "Tipo de dato fecha hasta"},
          {entry, "Cadena 1:", "GLO:TIPOSTRINGDESDE", "text 60", "s60", true, "Tipo de dato String desde"},
          {entry, "Cadena 2:", "GLO:TIPOSTRINGHASTA", "text 60", "s60", true, "Tipo de Dato String hasta"},
          {entry, "Número 1:", "GLO:TIPONUMERODESDE", "dec 17.2", "n-23.2b", true, "Tipo de Dato Númerico desde"},
          {entry, "Número 2:", "GLO:TIPONUMEROHASTA", "dec 17.2", "n-23.2b", true, "Tipo de Dato Númerico hasta"},
          {yesNo, "Opción", "GLO:TIPOLOGICO", "text 2", "", true},
          {tick, "¿ Lógico ?", "GLO:TIPOBYTE", "byte", "", true}}},
        {"Usuario", "Indicar Usuario", "Indique el usuario",
         {{entry, "Usuario:", "LOC:USUARIO", "text 10", "s10"}}, Questions::value},
        {"Clase", "Indicar Clase", "Indique la Clase",
         {{entry, "Clase:", "LOC:CLASE", "text 10", "s10", false, "Indique la clase."}}, Questions::datedValue},
        {"CodigoPostal", "Indicar código postal", "Indique el Código postal",
         {{entry, "Código postal:", "LOC:POSTAL", "text 20", "s20"}}, Questions::value},
        {"Pidecadena", "Pide cadena de caracteres", "Indique la cadena",
         {{entry, "Valor:", "LOC:CADENA", "text 40", "s40"}}, Questions::datedValue},
        {"Detalledescripcion", "Detallar descripcion de productos", "Parametro",
         {{tick, "Detallar producto?", "GLO:DETALLEDESCRIP", "byte"}}, Questions::value}};
    // clang-format on
    const auto found = std::ranges::find(windows, name, &Questions::name);
    return found == std::end(windows) ? nullptr : found;
}

/** Tells the designer what a window asks for. Questions that only formulas read limit no rows. */
void addAnswers(ReportRun& run, const Questions& questions) {
    // Gives a count and not just a yes or no, since the number of code fields tells a single code
    // from a range.
    const auto has = [&](Asked::Kind kind) { return std::ranges::count(questions.fields, kind, &Asked::kind); };
    // An empty second name means a single value. "Banco" with both names becomes "Banco desde" and
    // "Banco hasta", while "Orden de compra" keeps its caption unchanged.
    const auto add = [&](const std::string& caption, std::string_view from, std::string_view to, const char* kind) {
        std::string first = run.readable(from, kind, caption + (to.empty() ? "" : " desde"));
        run.report.asks({caption, first, to.empty() ? "" : run.readable(to, kind, caption + " hasta")});
    };
    constexpr std::pair<Asked::Kind, const char*> people[] = {
        {Asked::seller, "Vendedor"}, {Asked::party, "Cliente o proveedor"}, {Asked::provider, "Servidor"}};
    // SVendedoresFec has two seller fields and so reports first and last code; Parametros has one
    // and reports the first code only.
    for (const auto& [kind, caption] : people)
        if (const auto codes = has(kind)) add(caption, firstCode, codes > 1 ? lastCode : "", "text 24");
    // Month windows count as dated too, because setBankMonth turns their answer into the same pair
    // of days.
    if (has(Asked::since) || has(Asked::month)) add("Fechas", firstDay, lastDay, "date");
    if (has(Asked::bank)) add("Banco", "GLO:BANCODES", "GLO:BANCOHAS", "text 15");
    // These two variables are filled from the answer by setBankKinds, so they are named only if
    // the run already knows them.
    if (has(Asked::bankKind) && run.value("TipoDesde")) run.report.asks({"Tipo", "TipoDesde", "TipoHasta"});
    // The remaining limits are recognised by their variable. The first hour stands for both hours,
    // so the last one needs no line of its own; other entries are not reported.
    for (const Asked& asked : questions.fields) {
        const std::string_view variable = asked.variable;
        if (variable == "GLO:HORADESDE") add("Hora", variable, "GLO:HORAHASTA", asked.store);
        if (variable == "GLO:NUMEROODC") add("Orden de compra", variable, "", asked.store);
    }
}

}  // namespace

// Equal days pass. A last day that is empty gets no special treatment here, so a caller that
// allows one has to check for it first, as inOrder does.
bool ensureDatesInOrder(ui::Window& w, ui::Control& firstField, const qv::Value& first, const qv::Value& last,
                        const char* title) {
    return first.number <= last.number ||
           w.passes({"La fecha desde no puede ser mayor a la fecha hasta.", firstField.variable()}, title);
}

// Proposes the stock as the quantity and gives back what the user accepts. Cancelling gives 0,
// which the caller can't tell from a 0 that was typed.
qv::Number GetCantidad(const InventML& product, const qv::Number& stock) {
    std::string named = product.codpro.str() + "  " + product.descrip1.str();
    // Limiting comes before the narrowing cast, so a very large stock can't overflow: 1,500,000 is
    // proposed as 999,999.
    auto quantity = static_cast<std::int32_t>(std::clamp<long long>(stock.whole(), -99'999, 999'999));
    ui::Window w("Indique la Cantidad de etiquetas a generar");
    w.group();
    w.text("Producto:", named);
    w.entry("Cantidad:", quantity, "n-14");
    w.ok("&Aceptar");
    w.cancel("&Salir");
    return w.run() ? quantity : 0;
}

// Registers the window under its name and gives false, changing nothing, for a name that the table
// lacks. The callback holds a reference to the run, so the run must still exist when the report
// calls it.
bool addQuestions(ReportRun& run, std::string_view name) {
    const Questions* const questions = questionsOf(name);
    if (!questions) return false;
    // Ranges return 0 and have no text picture. A value window uses its first field's picture,
    // which is also empty for a check box such as that of Detalledescripcion.
    const std::string_view text = questions->kind >= Questions::value ? questions->fields.front().picture : "";
    // The last arguments describe the result: NroSerial gets "@s30" with a sample text, while SFec
    // gets "@n1" with 0.
    run.report.window(
        questions->name, [&run, questions] { return Asking(run, *questions).answer(); }, questions->caption,
        text.empty() ? "@n1" : "@" + std::string(text), text.empty() ? qv::Value(0) : qv::Value("Ejemplo"));
    if (!text.empty() && !questions->one) run.report.emptyIsAll();
    // Windows with a then select or produce their rows themselves, as selectInvoiceBatch does with
    // its condition, so their fields are not listed as limits.
    if (!questions->then) addAnswers(run, *questions);
    return true;
}

}  // namespace shop::reports
