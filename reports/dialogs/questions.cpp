#include <algorithm>
#include <map>
#include <mutex>

#include "data/company/session.h"
#include "data/tables/procliml.h"
#include "data/tables/vendedores.h"
#include "reports/dialogs/dialogs.h"
#include "runtime/store/records.h"
#include "runtime/windows/window.h"

namespace {

/** A field of a window. What it asks for is a variable of the run, named by the shared one that it stands for. */
struct Asked {
    enum Kind { everyone, seller, party, date, time, text, number, yesNo, tick } kind;
    const char* caption;
    const char* variable = "";
    const char* store = "text 24";
    const char* picture = "";
    bool keeps = false;  // shows the answer that was given last
};

struct Questions {
    const char* name;  // by which formats call it
    const char* caption;
    const char* picture;
    const char* title;
    std::vector<Asked> fields;
    const char* answer = "";                // the variable that it answers with; none: 0
    bool (*then)(Launch&, bool) = nullptr;  // after it was accepted, with what was said of "all"; false: left after all
};

/** Answers that the next run finds again. */
class Kept {
  public:
    static void load(const Asked& asked, const qv::Variable& variable) {
        const std::lock_guard lock(mutex());
        if (const auto found = values().find(asked.variable); found != values().end()) variable.write(found->second);
    }
    static void store(const Asked& asked, const qv::Variable& variable) {
        const std::lock_guard lock(mutex());
        values()[asked.variable] = variable.read();
    }

  private:
    static std::mutex& mutex() {
        static std::mutex one;
        return one;
    }
    static std::map<std::string, qv::Value>& values() {
        static std::map<std::string, qv::Value> all;
        return all;
    }
};

/** One window for all. */
qv::Value ask(Launch& run, const Questions& questions) {
    bool everyone = false;
    const bool customer = run.shared("GLO:TIPREG", "byte").read().number != 0;
    std::vector<qv::Variable> values, dates;
    ui::Window w(questions.title, questions.name);
    ui::Control* firstDate = nullptr;
    for (const Asked& asked : questions.fields) {
        const qv::Variable value =
            asked.kind == Asked::everyone ? qv::Variable(everyone) : run.shared(asked.variable, asked.store);
        values.push_back(value);
        if (asked.keeps) Kept::load(asked, value);
        if (asked.kind == Asked::everyone || asked.kind == Asked::tick) {
            w.check(asked.caption, value);
        } else if (asked.kind == Asked::yesNo) {
            if (value.empty()) value.write("SI");
            w.option(asked.caption, value, {{"SI", "SI"}, {"NO", "NO"}});
        } else if (asked.kind == Asked::seller || asked.kind == Asked::party) {
            const char* list = asked.kind == Asked::seller ? "SelecVENDEDOR"
                               : customer                  ? "SeleccionarCLIENTES"
                                                           : "SeleccionarPROVEEDORES";
            codeField(w, run, asked.caption, value, list).showIf([&everyone] { return !everyone; });
        } else {
            ui::Control& entry = w.entry(asked.caption, value, asked.picture);
            if (asked.kind != Asked::date || asked.keeps) continue;
            if (value.empty()) value.write(dates.empty() ? glo->fecprodes : glo->fecprohas);
            if (dates.empty()) firstDate = &entry;
            dates.push_back(value);
        }
    }
    w.save("&Aceptar", [&] {
        if (dates.size() < 2 || dates[0].empty() || dates[1].empty() ||
            dates[0].read().number <= dates[1].read().number)
            return true;
        ui::message("La fecha desde no puede ser mayor a la fecha hasta.");
        w.focus(*firstDate);
        return false;
    });
    w.cancel();
    bool accepted = w.run();
    if (accepted && everyone) {
        run.shared("GLO:PROCLIDESDE", "text 24").write("");
        run.shared("GLO:PROCLIHASTA", "text 24").write("ZZZZZZZZZZZZZZZZ");
    }
    if (accepted && questions.then) accepted = questions.then(run, everyone);
    run.set("Cancelo", accepted ? "No" : "Si");
    for (std::size_t i = 0; accepted && i < values.size(); ++i)
        if (questions.fields[i].keeps) Kept::store(questions.fields[i], values[i]);
    if (!*questions.answer) return 0;
    const qv::Value answer = run.shared(questions.answer, "text 40").read();
    return accepted ? answer.asText() : std::string();
}

/** The invoices of the range are the run's own condition: nothing is copied, and nothing is left for the next one. */
bool batch(Launch& run, bool everyone) {
    const bool sure =
        ui::ask("Está Ud. seguro de imprimir el lote de facturas correpondiente a los parametros indicados.");
    std::string condition = sure ? "CPT:TIPTRAN = 'FAC' and CPT:TIPREG = 1" : "1 = 0";
    const auto value = [&](const char* name) { return run.shared(name, "text 24").read(); };
    if (const qv::Value from = value("GLO:FECHADESDE"); !from.empty())
        condition += " and CPT:FECEMIS >= " + from.number.plain();
    if (const qv::Value to = value("GLO:FECHAHASTA"); !to.empty())
        condition += " and CPT:FECEMIS <= " + to.number.plain();
    if (!everyone) condition += " and CPT:CODVEN = " + inQuotes(value("GLO:PROCLIDESDE").text);
    if (const qv::Value order = value("GLO:NUMEROODC"); !order.empty())
        condition += " and CPT:ODC = " + inQuotes(order.text);
    run.report.where(condition);
    return sure;
}

/** The first and last invoice of the days, and how many they are. */
bool count(Launch& run, bool) {
    if (run.shared("CONTAR", "byte").empty()) return true;
    const qv::Value from = run.shared("GLO:FECHADESDE", "date").read(),
                    to = run.shared("GLO:FECHAHASTA", "date").read();
    if (from.empty() || to.empty()) {
        ui::message("No indicó la fecha del proceso...|No se procederá a contar las facturas", ui::Icon::warning,
                    "Mensaje al usuario");
        return true;
    }
    CpdocuML cpd;
    qv::View invoices(cpd, CpdocuML::keycpd09);
    invoices.only(cpd.tiptran, "FAC").only(cpd.tipreg, 1);
    invoices.where("dias", "CPD:FECEMIS >= " + from.number.plain() + " and CPD:FECEMIS <= " + to.number.plain());
    int all = 0;
    qv::Number first, last;
    while (invoices.next()) {
        last = qv::Value(cpd.numref).asNumber();
        if (!all++) first = last;
    }
    run.set("NroFacIni", first), run.set("NroFacFin", last), run.set("TotalFacJornada", all);
    return true;
}

constexpr const char *from = "GLO:FECHADESDE", *to = "GLO:FECHAHASTA", *day = "d06b";

const std::vector<Questions>& all() {
    using enum Asked::Kind;
    static const std::vector<Questions> windows{
        {"SFec",
         "Seleccionar fechas",
         "@n1",
         "Seleccionar fechas",
         {{date, "Fecha desde:", from, "date", day},
          {date, "Fecha hasta:", to, "date", day},
          {tick, "Contar facturas:", "CONTAR", "byte"}},
         "",
         count},
        {"SFecHora",
         "Seleccionar Fecha y Hora",
         "@n1",
         "Seleccionar opciones",
         {{date, "Fecha Desde :", from, "date", day},
          {date, "Fecha Hasta :", to, "date", day},
          {time, "Hora desde:", "GLO:HORADESDE", "time", "t03b", true},
          {time, "Hora hasta:", "GLO:HORAHASTA", "time", "t03b", true}}},
        {"Parametros",
         "Solicitud de Parametros",
         "@n1",
         "Parámetros del reporte",
         {{everyone, "¿ Todos los Vendedores?"},
          {seller, "Vendedor:", "GLO:PROCLIDESDE"},
          {date, "Fecha Desde:", from, "date", day},
          {date, "Fecha Hasta:", to, "date", day},
          {text, "Orden de Compra:", "GLO:NUMEROODC", "text 20", "s20", true}}},
        {"SVenFec",
         "Parametros para impresión Facturas por Lotes",
         "@n1",
         "Facturas por Lotes",
         {{everyone, "Todos los Vendedores"},
          {seller, "Vendedor:", "GLO:PROCLIDESDE"},
          {date, "Desde la fecha:", from, "date", day},
          {date, "Hasta la fecha:", to, "date", day},
          {text, "Orden de Compra:", "GLO:NUMEROODC", "text 20", "s20", true}},
         "",
         batch},
        {"SVendedoresFec",
         "Selecciona Vendedor y fechas",
         "@n1",
         "Opciones",
         {{everyone, "Todos"},
          {seller, "Desde:", "GLO:PROCLIDESDE"},
          {seller, "Hasta:", "GLO:PROCLIHASTA"},
          {date, "Desde la fecha:", from, "date", day},
          {date, "Hasta la fecha:", to, "date", day}}},
        {"SProCli",
         "Selecciona Proveedor Desde - Hasta",
         "@n1",
         "Opciones",
         {{everyone, "Todos"}, {party, "Desde:", "GLO:PROCLIDESDE"}, {party, "Hasta:", "GLO:PROCLIHASTA"}}},
        {"SProCliFec",
         "Selecciona Proveedor Desde - Hasta - Fecha",
         "@n1",
         "Opciones",
         {{everyone, "Todos"},
          {party, "Desde:", "GLO:PROCLIDESDE"},
          {party, "Hasta:", "GLO:PROCLIHASTA"},
          {date, "Desde la fecha:", from, "date", day},
          {date, "Hasta la fecha:", to, "date", day}}},
        {"PantallaGeneral",
         "Opciones Genericas",
         "@n1",
         "Opciones",
         {{date, "Fecha 1:", "GLO:TIPOFECHADESDE", "date", day, true},
          {date, "Fecha 2:", "GLO:TIPOFECHAHASTA", "date", day, true},
          {text, "Cadena 1:", "GLO:TIPOSTRINGDESDE", "text 60", "s60", true},
          {text, "Cadena 2:", "GLO:TIPOSTRINGHASTA", "text 60", "s60", true},
          {number, "Número 1:", "GLO:TIPONUMERODESDE", "dec 17.2", "n-23.2b", true},
          {number, "Número 2:", "GLO:TIPONUMEROHASTA", "dec 17.2", "n-23.2b", true},
          {yesNo, "Opción", "GLO:TIPOLOGICO", "text 2", "", true},
          {tick, "¿ Lógico ?", "GLO:TIPOBYTE", "byte", "", true}}},
        {"Usuario",
         "Indicar Usuario",
         "@s10",
         "Indique el usuario",
         {{text, "Usuario:", "USUARIO", "text 10", "s10"}},
         "USUARIO"},
        {"Clase", "Indicar Clase", "@s10", "Indique la clase", {{text, "Clase:", "CLASE", "text 10", "s10"}}, "CLASE"},
        {"CodigoPostal",
         "Indicar código postal",
         "@s20",
         "Indique el código postal",
         {{text, "Código postal:", "CODIGOPOSTAL", "text 20", "s20"}},
         "CODIGOPOSTAL"},
        {"Pidecadena",
         "Pide cadena de caracteres",
         "@s40",
         "Indique la cadena",
         {{text, "Valor:", "CADENA", "text 40", "s40"}},
         "CADENA"},
        {"Detalledescripcion",
         "Detallar descripcion de productos",
         "@n1",
         "Parámetro",
         {{tick, "Detallar producto?", "GLO:DETALLEDESCRIP", "byte"}},
         "GLO:DETALLEDESCRIP"}};
    return windows;
}

/** Reports know some of the windows under further names. */
std::string_view ownName(std::string_view name) {
    constexpr std::string_view others[][2] = {{"DesdeHasta", "SFec"},
                                              {"Fechas", "SFec"},
                                              {"SelecFechas", "SFec"},
                                              {"Seleccionarfechas", "SFec"},
                                              {"SleccionarFechas", "SFec"},
                                              {"CódigoPostal", "CodigoPostal"},
                                              {"SelecClientes", "SeleccProveedore"}};
    for (const auto& [other, own] : others)
        if (name == other) return own;
    return name;
}

}  // namespace

bool addWindow(Launch& run, std::string_view name) {
    const std::string_view own = ownName(name);
    const auto questions = std::ranges::find(all(), own, &Questions::name);
    if (questions != all().end()) {
        run.report.window(
            std::string(name), [&run, &asked = *questions] { return ask(run, asked); }, questions->caption,
            questions->picture);
        return true;
    }
    if (own == "OpcionesServicios" || own == "SeleccionarOpciones" || own == "SelOpciones") {
        run.report.window(
            std::string(name), [&run, services = own == "OpcionesServicios"] { chooseOptions(run, services); },
            "Ventana de Seleccionar Opciones");
        return true;
    }
    const PickList* list = pickList(own);
    if (!list) return false;
    run.report.window(
        std::string(name),
        [&run, list]() -> qv::Value {
            const auto row = list->table().make();
            const bool chosen = pick(*list, run, *row);
            const bool all = list->then && !chosen && !run.shared("GLO:CODVENHAS", "text 15").empty();
            run.set("Cancelo", chosen || all ? "No" : "Si");  // leaving a list of sellers means all of them
            if (!chosen) return "";
            const std::string answer = row->field(list->answer).read().text;
            return std::string_view(list->picture) == "@s2" ? answer.substr(0, 2) : answer;
        },
        list->caption, list->picture);
    return true;
}
