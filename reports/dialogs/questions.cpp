#include <algorithm>

#include "data/company/session.h"
#include "data/documents/kinds.h"
#include "reports/dialogs/dialogs.h"
#include "runtime/store/records.h"

namespace shop::reports {

namespace {

constexpr const char *firstDay = "GLO:FECHADESDE", *lastDay = "GLO:FECHAHASTA";
constexpr const char *firstCode = "GLO:PROCLIDESDE", *lastCode = "GLO:PROCLIHASTA";

/** A field of a window. What it asks for is a variable of the run, named by the shared one that it stands for. */
struct Asked {
    enum Kind { everyone, seller, party, since, until, entry, yesNo, tick } kind;
    const char* caption;
    const char* variable = "";
    const char* store = "text 24";
    const char* picture = "";
    bool keeps = false;  // shows the answer that was given last; the others begin empty
    const char* tip = "";
};

struct Questions {
    const char* name;     // by which formats call it
    const char* caption;  // in the designer
    const char* title;
    std::vector<Asked> fields;
    enum {
        range,        // it answers 0
        strictRange,  // and an empty last day comes before every other
        value,        // it answers what its field holds
        datedValue    // and gives a run that has no dates the usual ones
    } kind = range;
    bool (*then)(Launch&, bool everyone) = nullptr;  // gathers the rows after it was accepted; false: the run ends
    void (*also)(Launch&) = nullptr;                 // other work after it was accepted
};

void usualDates(Launch& run) {
    run.shared(firstDay, "date").write(glo->fecprodes);
    run.shared(lastDay, "date").write(glo->fecprohas);
}

/** One window for all. */
class Asking {
  public:
    Asking(Launch& run, const Questions& questions)
        : run_(run), questions_(questions), w_(questions.title, questions.name) {}

    qv::Value answer() {
        if (questions_.kind == Questions::datedValue && !run_.dated) usualDates(run_);
        w_.group();
        for (const Asked& asked : questions_.fields) field(asked);
        w_.save("&Aceptar", [this] { return inOrder(); });
        w_.cancel();
        const bool accepted = w_.run() && finish();
        run_.set("Cancelo", accepted ? "No" : "Si");
        if (!accepted && questions_.then) run_.report.stop();
        for (const Asked& asked : questions_.fields)
            if (asked.keeps) run_.keep(asked.variable);
        if (questions_.kind < Questions::value) return 0;
        return accepted ? variableOf(questions_.fields.front()).read().asText() : std::string();
    }

  private:
    qv::Variable variableOf(const Asked& asked) {
        if (asked.kind == Asked::everyone) return everyone_;
        if (asked.kind == Asked::since || asked.kind == Asked::until)
            return run_.shared(asked.kind == Asked::since ? firstDay : lastDay, "date");
        return run_.shared(asked.variable, asked.store);
    }

    void field(const Asked& asked) {
        const qv::Variable value = variableOf(asked);
        if (!asked.keeps) value.write(value.isText() ? qv::Value("") : qv::Value());
        switch (asked.kind) {
            case Asked::everyone:
                run_.shared(lastCode, "text 24").write("");
                [[fallthrough]];
            case Asked::tick:
                return void(w_.check(asked.caption, value));
            case Asked::yesNo:
                if (value.empty()) value.write("SI");
                return void(w_.option(asked.caption, value, {{"SI", "SI"}, {"NO", "NO"}}));
            case Asked::seller:
                return codeField(w_, run_, asked.caption, value, "SelecVENDEDOR", everyone_);
            case Asked::party:
                if (run_.shared("GLO:TIPREG", "byte").empty())
                    return codeField(w_, run_, std::string("Proveedor ") + asked.caption, value,
                                     "SeleccionarPROVEEDORES", everyone_);
                return codeField(w_, run_, std::string("Cliente ") + asked.caption, value, "SeleccionarCLIENTES",
                                 everyone_);
            case Asked::since:
                since_ = &w_.entry(asked.caption, value, "d06b");
                return;
            case Asked::until:
                usualDates(run_);
                w_.entry(asked.caption, value, "d06b").accepted([this] {
                    if (questions_.kind == Questions::strictRange && !w_.accepting()) inOrder();
                });
                return;
            case Asked::entry:
                return void(w_.entry(asked.caption, value, asked.picture).tip(asked.tip));
        }
    }

    bool inOrder() {
        if (!since_) return true;
        const bool strict = questions_.kind == Questions::strictRange;
        const qv::Value first = run_.shared(firstDay, "date").read(), last = run_.shared(lastDay, "date").read();
        if (first.number <= last.number || (last.empty() && !strict)) return true;
        ui::message("La fecha desde no puede ser mayor a la fecha hasta.", ui::Icon::warning,
                    strict ? "Mensaje de Advertencia" : "Mensaje al Usuario");
        w_.focus(*since_);
        return false;
    }

    bool finish() {
        if (everyone_) {
            run_.shared(firstCode, "text 24").write("");
            run_.shared(lastCode, "text 24").write("ZZZZZZZZZZZZZZZZ");
        }
        if (since_) {
            run_.dated = true;
            run_.keep(firstDay);
            run_.keep(lastDay);
        }
        if (questions_.also) questions_.also(run_);
        return !questions_.then || questions_.then(run_, everyone_);
    }

    Launch& run_;
    const Questions& questions_;
    bool everyone_ = false;
    ui::Window w_;
    ui::Control* since_ = nullptr;
};

/** The invoices of the range are the run's own condition: nothing is copied, and nothing is left for the next one. */
bool batch(Launch& run, bool everyone) {
    if (!ui::ask("Está Ud. seguro de imprimir el lote de facturas correpondiente a los parametros indicados.", false,
                 "Mensaje de Confirmación"))
        return false;
    std::string condition = "CPT:TIPTRAN = 'FAC' and CPT:TIPREG = 1";
    const auto value = [&](const char* name) { return run.shared(name, "text 24").read(); };
    if (const qv::Value from = value(firstDay); !from.empty())
        condition += " and CPT:FECEMIS >= " + from.number.plain();
    if (const qv::Value to = value(lastDay); !to.empty()) condition += " and CPT:FECEMIS <= " + to.number.plain();
    if (!everyone) condition += " and CPT:CODVEN = " + print::constantOf(value(firstCode).text);
    if (const qv::Value order = value("GLO:NUMEROODC"); !order.empty())
        condition += " and CPT:ODC = " + print::constantOf(order.text);
    run.report.where(condition);
    return true;
}

/** The first and last invoice of the days, and how many they are. */
void count(Launch& run) {
    if (run.shared("CONTAR", "byte").empty()) return;
    const qv::Value from = run.shared(firstDay, "date").read(), to = run.shared(lastDay, "date").read();
    if (from.empty() || to.empty())
        return ui::message("No indicó la fecha del proceso...|No se procederá a contar las facturas", ui::Icon::warning,
                           "Mensaje al usuario");
    const ui::Wait wait("Procesando información de conteo de facturas...");
    CpdocuML cpd;
    qv::View invoices(cpd, CpdocuML::keycpd09);
    invoices.only(cpd.tiptran, docKind::invoice).only(cpd.tipreg, docSide::customer).need({cpd.numref});
    invoices.where("dias", "CPD:FECEMIS >= " + from.number.plain() + " and CPD:FECEMIS <= " + to.number.plain());
    int all = 0;
    qv::Number first, last;
    while (invoices.next()) {
        last = qv::Value(cpd.numref).asNumber();
        if (!all++) first = last;
    }
    run.set("NroFacIni", first);
    run.set("NroFacFin", last);
    run.set("TotalFacJornada", all);
}

const Questions* questionsOf(std::string_view name) {
    using enum Asked::Kind;
    constexpr Asked order{entry, "Orden de Compra:", "GLO:NUMEROODC", "text 20", "s20", true};
    constexpr Asked fromDay{since, "Desde la fecha:"}, toDay{until, "Hasta la fecha:"};
    // clang-format off
    static const Questions windows[] = {
        {"SFec", "Seleccionar fechas", "Seleccionar fechas",
         {{since, "Fecha desde :"}, {until, "Fecha  hasta :"}, {tick, "Contar facturas:", "CONTAR", "byte"}},
         Questions::strictRange, nullptr, count},
        {"SFecHora", "Seleccionar Fecha y Hora", "Seleccionar Opciones",
         {{since, "Fecha Desde :"}, {until, "Fecha Hasta :"},
          {entry, "Hora desde:", "GLO:HORADESDE", "time", "t03b", true, "(hhmmXM)"},
          {entry, "Hora hasta:", "GLO:HORAHASTA", "time", "t03b", true, "(hhmmXM)"}}, Questions::strictRange},
        {"Parametros", "Solicitud de Parametros", "Parametros del Reporte",
         {{everyone, "¿ Todos los Vendedores?"}, {seller, "Vendedor:", firstCode},
          {since, "Fecha Desde:"}, {until, "Fecha Hasta:"}, order}},
        {"SVenFec", "Parametros para impresión Facturas por Lotes", "Facturas por Lotes",
         {{everyone, "Todos los Vendedores"}, {seller, "Vendedor:", firstCode}, fromDay, toDay, order},
         Questions::range, batch},
        {"SVendedoresFec", "Selecciona Vendedor y fechas", "Opciones",
         {{everyone, "Todos"}, {seller, "Desde:", firstCode}, {seller, "Hasta:", lastCode}, fromDay, toDay}},
        {"SProCli", "Selecciona Proveedor Desde - Hasta", "Opciones",
         {{everyone, "Todos"}, {party, "Desde:", firstCode}, {party, "Hasta:", lastCode}}},
        {"SProCliFec", "Selecciona Proveedor Desde - Hasta - Fecha", "Opciones",
         {{everyone, "Todos"}, {party, "Desde:", firstCode}, {party, "Hasta:", lastCode}, fromDay, toDay}},
        {"PantallaGeneral", "Opciones Genericas", "Opciones",
         {{entry, "Fecha 1:", "GLO:TIPOFECHADESDE", "date", "d06b", true, "Tipo de dato Fecha desde"},
          {entry, "Fecha 2:", "GLO:TIPOFECHAHASTA", "date", "d06b", true, "Tipo de dato fecha hasta"},
          {entry, "Cadena 1:", "GLO:TIPOSTRINGDESDE", "text 60", "s60", true, "Tipo de dato String desde"},
          {entry, "Cadena 2:", "GLO:TIPOSTRINGHASTA", "text 60", "s60", true, "Tiop de Dato String hasta"},
          {entry, "Número 1:", "GLO:TIPONUMERODESDE", "dec 17.2", "n-23.2b", true, "Tipo de Dato Númerico desde"},
          {entry, "Número 2:", "GLO:TIPONUMEROHASTA", "dec 17.2", "n-23.2b", true, "Tipo de Dato Númerico hasta"},
          {yesNo, "Opción", "GLO:TIPOLOGICO", "text 2", "", true},
          {tick, "¿ Lógico ?", "GLO:TIPOBYTE", "byte", "", true}}},
        {"Usuario", "Indicar Usuario", "Indique el usuario",
         {{entry, "Usuario:", "LOC:USUARIO", "text 10", "s10"}}, Questions::value},
        {"Clase", "Indicar Clase", "Indique la Clase",
         {{entry, "Clase:", "LOC:CLASE", "text 10", "s10", false, "Indique la clase."}}, Questions::datedValue},
        {"CodigoPostal", "Indicar código postal", "Indique la Código postal",
         {{entry, "Código postal:", "LOC:POSTAL", "text 20", "s20"}}, Questions::value},
        {"Pidecadena", "Pide cadena de caracteres", "Indique la cadena",
         {{entry, "Valor:", "LOC:CADENA", "text 40", "s40"}}, Questions::datedValue},
        {"Detalledescripcion", "Detallar descripcion de productos", "Parametro",
         {{tick, "Detallar producto?", "GLO:DETALLEDESCRIP", "byte"}}, Questions::value}};
    // clang-format on
    const auto found = std::ranges::find(windows, name, &Questions::name);
    return found == std::end(windows) ? nullptr : found;
}

}  // namespace

bool addQuestions(Launch& run, std::string_view name) {
    const Questions* const questions = questionsOf(name);
    if (!questions) return false;
    const std::string_view text = questions->kind >= Questions::value ? questions->fields.front().picture : "";
    run.report.window(
        questions->name, [&run, questions] { return Asking(run, *questions).answer(); }, questions->caption,
        text.empty() ? "@n1" : "@" + std::string(text), text.empty() ? qv::Value(0) : qv::Value("Ejemplo"));
    const bool days = std::ranges::count(questions->fields, Asked::since, &Asked::kind);
    if (days && !questions->then) run.report.range("FechaDesde", "FechaHasta");
    return true;
}

}  // namespace shop::reports
