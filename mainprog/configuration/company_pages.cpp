/*
 * Builds the tabs of the settings window, binding their controls to fields of the company record,
 * the station's rates and the session. The helpers at the top make the recurring kinds of entry,
 * with their limits, captions and conditions. Captions and visibility are hooks that read the
 * record again, so a name or a box changed on one page also alters others: the main tax's name and
 * the special taxpayer box both reach the page of other counters. The hooks keep references into
 * par, which therefore has to outlive the window. Nothing here stores the record.
 */
#include "mainprog/configuration/company_pages.h"

#include <initializer_list>

#include "data/company/period.h"
#include "data/company/session.h"
#include "inventory/windows/product_lists.h"
#include "mainprog/configuration/company_rules.h"
#include "runtime/store/records.h"
#include "runtime/windows/field_rules.h"

using namespace ui;

namespace shop::mainprog {

namespace {

constexpr int counterWidth = 90, nameWidth = 200;

/** A condition that holds while a box is ticked. */
auto ticked(qv::Variable box) {
    // The variable is captured by value but still refers to the field, so the answer follows the
    // present contents and not those at the time of the call.
    return [box] { return !box.empty(); };
}

/** A caption with the name of a tax or a regime in it, which follows what is typed in that name's entry. */
Hook<std::string()> around(const char* before, qv::Variable name, const char* after = ":") {
    // Example: with I.V.A. as the name, "Por defecto % de " before it and the usual ending, the
    // caption reads "Por defecto % de I.V.A.:". Both texts are kept as bare pointers, so pass
    // string literals and not the c_str() of a temporary.
    return [=] { return before + withoutMnemonic(qv::clip(name.read().asText())) + after; };
}

// Document numbers share one limit and width here; what is typed may not exceed 999999.
Control& addCounter(SettingsWindow& w, Label caption, qv::Variable variable) {
    return w.number(caption, variable, "n_6", 999999).size(counterWidth);
}

// A percentage with two decimals and an upper limit of 100, used for every tax and withholding
// rate on these pages.
Control& addRate(SettingsWindow& w, Label caption, qv::Variable variable) {
    return w.number(caption, variable, "n6.2", 100).size(counterWidth);
}

struct Counter {
    const char* caption;
    qv::Variable variable;
};
void addCounters(SettingsWindow& w, std::initializer_list<Counter> counters) {
    for (const Counter& one : counters) addCounter(w, one.caption, one.variable);
}

// The open month is not stored as such: it is derived from the date of the last closing, and the
// two notes show the user what follows from the date just typed.
void addOpenMonth(SettingsWindow& w, ParameML& par) {
    w.group("Mes abierto");
    // checkClosingDate() judges the date while the user edits; once the window is accepting, this
    // rule lets it pass without that check.
    validate(w.entry("Fecha último cierre mensual:", par.feccierre, "d14").size(110).tip("mmaaaa"),
             [&] { return w.accepting() ? qv::Verdict() : checkClosingDate(par.feccierre); });
    const auto period = [&par] { return "Periodo actual: " + periodAfter(par.feccierre).text() + "."; };
    const auto hasToday = [&par] { return periodAfter(par.feccierre).contains(qv::Date::today()); };
    // The two notes exclude each other, since this one needs today inside the period and the
    // warning needs it outside. An empty closing date silences just this one.
    w.note("").captionFrom(period).showIf([&par, hasToday] { return par.feccierre && hasToday(); });
    w.note("")
        .tone(Tone::warning)
        .captionFrom([period] { return period() + " Hoy no está en él: no se podrá facturar con la fecha de hoy."; })
        .showIf([hasToday] { return !hasToday(); });
    w.check("¿Aplicar estadísticas?", par.aplicaestadprod);
    w.entry("Fecha ini periodo:", par.fec_per_ini).showIf(ticked(par.aplicaestadprod));
    w.entry("Fecha fin periodo:", par.fec_per_fin).showIf(ticked(par.aplicaestadprod));
}

// Gives the levels 1 to 3 with the titles the company uses. Example: an empty TITPRECIO2 gives the
// choice "Precio 2" with value 2, while a title "Mayor" gives "Mayor" with the same value, so
// renaming a price does not change what is stored.
std::vector<Choice> priceChoices(const ParameML& par) {
    std::vector<Choice> choices;
    for (int level = 1; level <= 3; ++level) {
        const std::string title(qv::clip(par.field("TITPRECIO" + std::to_string(level)).read().asText()));
        choices.push_back({title.empty() ? "Precio " + std::to_string(level) : withoutMnemonic(title), level});
    }
    return choices;
}

void addPrices(SettingsWindow& w, ParameML& par) {
    w.group("Títulos de precios:");
    Control* titles[] = {&w.entry("Precio 1:", par.titprecio1), &w.entry("Precio 2:", par.titprecio2).beside(),
                         &w.entry("Precio 3:", par.titprecio3).beside()};
    w.group();
    w.option("Tipo redondeo precio", par.redondeo,
             {{"No redondeo", 0}, {"A entero menor", 1}, {"A entero mayor", 2}, {"Decimal .05", 3}});
    Control& proposed = w.option("Precio venta por defecto al usar precio libre", par.precioventad, priceChoices(par));
    Control& lowest = w.option("Indique cual es el precio menor", par.pvpmenor, priceChoices(par));
    // Both options list the titles typed above, so accepting a title rebuilds their choices;
    // otherwise they would go on showing the old names.
    for (Control* title : titles)
        title->accepted([&] {
            // No need to rebuild the lists while the whole window is being accepted.
            if (w.accepting()) return;
            setChoices(proposed, priceChoices(par));
            setChoices(lowest, priceChoices(par));
        });
}

// These rates are kept apart from par, in rates, whose three entries are A, B and C in that order.
void addStationRates(SettingsWindow& w, ParameML& par, StationRates& rates) {
    w.group("Tasas de esta estación");
    addRate(w, "", rates[0]).captionFrom(around("", par.idimpuesto, "-A (Normal):"));
    const struct {
        const char *usual, *reduced;
    } captions[] = {{"-B (Reducido):", " (Reducido 1)"}, {"-C (Reducido):", " (Reducido 2)"}};
    // captions[0] belongs to rates[1], since rates[0] is the normal rate added above.
    for (std::size_t i = 0; i < std::size(captions); ++i)
        addRate(w, "", rates[i + 1]).captionFrom([&par, caption = captions[i]] {
            return around("", par.idimpuesto, par.activarivareducido ? caption.reduced : caption.usual)();
        });
    w.note("Cada estación tiene sus tres tasas: indíquelas en todas. Los productos conservan la suya.");
}

void addFurtherTax(SettingsWindow& w, ParameML& par, const std::string& number) {
    // The fields are found by name: number "2" gives ACTIMP2, IDIMPUESTO2 and, below, IMPPOR2. The
    // table must have all three for each number passed in.
    const qv::Variable active = par.field("ACTIMP" + number), name = par.field("IDIMPUESTO" + number);
    w.check("Activar impuesto " + number + ":", active);
    w.entry("Nombre impuesto " + number + ":", name).showIf(ticked(active));
    addRate(w, "", par.field("IMPPOR" + number)).captionFrom(around("Porcentaje de ", name)).showIf(ticked(active));
}

/** The name of one additional field of customers and, for all but the first text, the box that shows it. */
void addCustomerField(SettingsWindow& w, ParameML& par, const std::string& name, const std::string& shown) {
    // Captions come from the table's own description of the column. The index is not tested here,
    // so the field must exist; addCustomerFieldsPage() passes an empty name for a box the table
    // lacks.
    const auto captionOf = [&](const std::string& field) {
        return std::string(par.table().columns[static_cast<std::size_t>(par.table().column(field))].caption);
    };
    w.entry(captionOf(name) + ":", par.field(name)).showIf(ticked(par.usacamposadd));
    if (!shown.empty()) w.check(captionOf(shown), par.field(shown)).beside().showIf(ticked(par.usacamposadd));
}

/** A length, refused in its field when the table does not allow it. */
Control& addLength(SettingsWindow& w, ParameML& par, Label caption, const std::string& name) {
    // The name is captured by value, because callers pass temporary strings that are gone when the
    // rule runs.
    return validate(w.entry(caption, par.field(name), "n_2").size(60), [&par, name]() -> qv::Verdict {
        // The check covers the whole record, so a complaint about another field is dropped here;
        // otherwise a wrong length in one line would block leaving all the others.
        const qv::Complaint complaint = qv::checkRecord(par);
        if (complaint.isAbout(par.field(name))) return complaint;
        return {};
    });
}

std::vector<Choice> mobilePrefixes() {
    // Both ends of a range are included, so {234, 235} gives two prefixes and {414, 414} one. The
    // order here is the order of the drop list.
    constexpr std::pair<int, int> ranges[] = {{414, 414}, {424, 424}, {212, 212}, {234, 235}, {237, 249}, {251, 253},
                                              {255, 259}, {261, 269}, {271, 279}, {281, 289}, {291, 296}};
    std::vector<Choice> prefixes;
    // Label and stored value are the same text, as the field keeps the prefix itself.
    for (const auto& [first, last] : ranges)
        for (int prefix = first; prefix <= last; ++prefix)
            prefixes.push_back({std::to_string(prefix), std::to_string(prefix)});
    return prefixes;
}

}  // namespace

// The captions of the two identifiers are entries as well, so each company can name its fiscal
// numbers as its country does.
void addIdentityPage(SettingsWindow& w, ParameML& par) {
    w.tab("&Empresa");
    w.group("Nombre y dirección");
    w.entry("Nombre empresa:", par.nombre);
    w.entry("Dirección:", par.direcc1);
    w.entry("", par.direcc2);
    w.entry("Teléfonos:", par.numtel);
    w.group("Datos fiscales");
    w.entry("ID Fiscal:", par.idfiscal).tip("Nombre del identificador: R.I.F., N.I.T., R.U.T., R.F.C.");
    w.entry("Número:", par.numfiscal).beside().size(290);
    w.entry("ID Fiscal 2:", par.idfiscal2).tip("Nombre del segundo identificador");
    w.entry("Número 2:", par.numfiscal2).beside().size(290);
    w.entry("Moneda:", par.moneda);
    w.entry("Nro. establecimiento:", par.nroestablecimiento).beside().size(290);
    w.group("Actividad");
    w.check("¿Activar actividad automotriz en ventas?", par.actividadautomotriz);
    w.check("¿Activar gimnasio?", par.activargym).beside();
}

void addSalesCountersPage(SettingsWindow& w, ParameML& par) {
    w.tab("&Correlativos");
    w.group("Próximo número ventas");
    // The first invoice counter takes the name of regime 1 once special regimes are active and
    // that name is filled in. With "Contado" it reads "Contado:"; in the other cases it stays
    // "Factura:".
    addCounter(w, "Factura:", par.nroinifac).captionFrom([&par] {
        return par.facxregimen && !par.nomregimen1.empty() ? around("", par.nomregimen1)() : "Factura:";
    });
    addCounters(w, {{"Cotización:", par.nroinipre},
                    {"Pedidos de clientes:", par.nropedcli},
                    {"Nota de entrega o remisión:", par.nroinitra},
                    {"Devolución notas de entrega:", par.nroinidev},
                    {"N/C que afectan libro (Devolución en ventas):", par.nro_nc_dev_ventas},
                    {"N/C especiales que no afectan el libro:", par.nroininc}});
    w.group("Próximo número CxC");
    addCounters(w, {{"Pago o abono:", par.nroinirec},
                    {"N/D que afectan libro:", par.nro_nd_libro_cxc},
                    {"N/D especiales que no afectan el libro:", par.nroinind}});
    w.column();
    w.group("Códigos");
    w.check("¿Código automático productos?:", par.codproau);
    w.check("¿Código automático servicios?", par.nroautoser);
    // The counter matters only while codes of services are assigned automatically, so it is hidden
    // otherwise.
    addCounter(w, "Próximo código servicio:", par.contadorser).showIf(ticked(par.nroautoser));
    w.group("Regímenes");
    // One condition for the three controls below; showIf() on each keeps the second regime's label
    // and counter out of sight while regimes are off.
    const auto regimes = ticked(par.facxregimen);
    w.check("¿Facturación por régimen especial?", par.facxregimen);
    w.entry("Etiqueta régimen 1:", par.nomregimen1).showIf(regimes);
    w.entry("Etiqueta régimen 2:", par.nomregimen2).showIf(regimes);
    addCounter(w, "", par.nroinifac2).captionFrom(around("Próximo número ", par.nomregimen2)).showIf(regimes);
}

void addOtherCountersPage(SettingsWindow& w, ParameML& par) {
    w.tab("&Otros correlativos");
    w.group("Próximo número compras");
    addCounters(w, {{"Solicitud de precios:", par.nroinisol}, {"Orden de compra:", par.nroiniodc}});
    // Depends on a box of the tax page: the counter appears when the company is ticked there as
    // special taxpayer, and its caption follows the tax name typed there.
    addCounter(w, "", par.nroretimp)
        .captionFrom(around("N/D comprobante retención ", par.idimpuesto))
        .showIf(ticked(par.conespecial));
    addCounters(w, {{"N/D comprobantes de retención (ISLR-OTROS):", par.nroretimpislr},
                    {"N/D generadas en CxP:", par.nro_nd_dev_compras}});
    w.group("Próximo número CxP");
    addCounters(w, {{"Pago, abono, anticipo:", par.nropagocxp}});
    w.column();
    w.group("Próximo número transacciones inventario");
    addCounters(w, {{"Descargos:", par.nroinides},
                    {"Cargos:", par.nroinicar},
                    {"Traslados o traspasos:", par.nroinitras},
                    {"Próximo Nro. Ajustes Inventario:", par.nroiniaju}});
    w.group("Próximo número banco y caja");
    addCounters(w, {{"Comprobante cheque:", par.nroinibanche},
                    {"Comprobante ND:", par.nroinibannd},
                    {"Movimiento manual caja:", par.contadorcaja},
                    {"Comprobante depósito:", par.nroinibandep},
                    {"Comprobante NC:", par.nroinibannc},
                    {"Próximo cierre de caja:", par.contcierredia}});
}

void addFinancePage(SettingsWindow& w, ParameML& par) {
    w.tab("&Financieros - Otros");
    addOpenMonth(w, par);
    w.column();
    w.group("Otros");
    w.number("Días vencimiento:", par.diasven, "n_3", 999);
    // Bound to the session and not to par, unlike its neighbours, which is why the text beside it
    // says that it counts for this station.
    w.number("Cantidad de copias:", glo->copias, "n02", 99);
    w.text("Solo en esta estación").tone(Tone::muted).beside();
    w.check("Activar Ajustes en inventario:", par.impcompras);
    w.check("¿Contribuyente formal?", par.contriformal);
    w.band();
    addPrices(w, par);
}

void addInvoicingPage(SettingsWindow& w, ParameML& par, InventML& service) {
    w.tab("Fac&turación");
    w.group();
    // The stored value is the picture text itself and not the number of decimals: two decimals are
    // kept as "@n-12.2". Changing one of these texts would leave records that hold the old one
    // without a matching choice.
    w.drop("¿Cuántos decimales usar en el campo Cantidad?", par.maskdeccant,
           {{"Sin decimales", "@n-12"},
            {"Un decimal", "@n-12.1"},
            {"Dos decimales", "@n-12.2"},
            {"Tres decimales", "@n-12.3"}});
    // A classifier cannot be compulsory when it is not in use, so unticking this box also clears
    // the one below.
    w.check("¿Usar clasificador de documentos?", par.usaoperaciones).accepted([&par] {
        if (!par.usaoperaciones) par.operobliga = false;
    });
    w.check("¿Clasificador de documentos obligatorio?", par.operobliga);
    w.group("Lectura de código de barra compuesta en producto");
    w.option("Leer cantidad o precio en código de barra en:", par.leer_can_pre_en,
             {{"Codigo", "Codigo"}, {"Referencia", "Referencia"}});
    w.entry("Posición inicial código o referencia:", par.pos_inicial_codref);
    w.entry("Tamaño del código o referencia:", par.largo_codref).beside();
    w.entry("Posición inicial cantidad o precio:", par.pos_inicial_medida);
    w.entry("Tamaño de la cantidad o precio:", par.largo_medida).beside();
    w.group("Uso de servicio automático en facturación");
    // The field stores the service's code while the description is shown for the user. The row
    // comes from the caller because the lookup goes on using it after this function has returned.
    w.entry("Servicio:", par.codpro).lookup(service, inventory::Servicios_Brw, service.codpro, service.descrip1);
    w.check("Mensaje de alerta si no lo aplicaron en facturación?", par.codproale);
    w.entry("Formula:", par.codprofor);
    w.note("Variables: MONTOPRODUCTOS, MONTOSERVICIOS, MONTOIMPUESTO, MONTOTOTALFACTURA");
}

void addTaxesPage(SettingsWindow& w, ParameML& par, StationRates& rates) {
    w.tab("&Impuestos");
    w.group("Impuesto principal");
    w.entry("Nombre impuesto principal:", par.idimpuesto).tip("Por ejemplo I.V.A. o I.S.V.");
    addRate(w, "", par.imppor).captionFrom(around("Por defecto % de ", par.idimpuesto));
    w.check("¿Activar descuento de impuesto?", par.activarivareducido);
    // The pairs hold pointers because the entries must be bound to the fields of par; a pair of
    // values would bind them to copies that end with the loop.
    for (const auto& [most, payment] : {std::pair(&par.montomaxdctoiva, " (Pago efectivo):"),
                                        std::pair(&par.montomaxdctoiva2, " (Pago electrónico):")})
        w.number("", *most, "n-23.2")
            .size(150)
            .captionFrom(around("Monto max. descuento ", par.idimpuesto, payment))
            .showIf(ticked(par.activarivareducido));
    w.group("Retenciones");
    w.check("Contribuyente especial ?:", par.conespecial);
    addRate(w, "", par.porretimp)
        .captionFrom(around("% de retención por defecto a proveedores sobre ", par.idimpuesto))
        .showIf(ticked(par.conespecial));
    // Unlike the rate for suppliers above, this one does not depend on the special taxpayer box,
    // since here the customers are the ones who withhold.
    addRate(w, "", par.porretimpcli)
        .captionFrom(around("% de retención por defecto de clientes sobre ", par.idimpuesto));
    w.column();
    addStationRates(w, par, rates);
    w.group("Otros impuestos");
    for (const char* number : {"2", "3"}) addFurtherTax(w, par, number);
}

void addClassifiersPage(SettingsWindow& w, ParameML& par) {
    w.tab("C&lasificadores de inventario-Ent.Geog.");
    w.group("Para Inventario:");
    // The element is a std::string so that it can be joined with the literals; two bare literals
    // could not be added.
    for (const std::string level : {"1", "2", "3"})
        w.entry("Nombre de categoría " + level + " de inventario:", par.field("NOMCAT" + level))
            .size(nameWidth)
            .hidden(level == "1" && !par.cat1);
    w.group("Para entidad geográfica clientes-proveedores:");
    w.entry("Nombre entidad geografia 1 (ejemplo: Estado:):", par.nomdetdir1).size(nameWidth);
    w.entry("Nombre entidad geografia 2 (ejemplo: Ciudad:):", par.nomdetdir2).size(nameWidth);
    w.entry("Nombre entidad geografia 3 (ejemplo: Municipio:):", par.nomdetdir3).size(nameWidth);
}

void addOtherCurrencyPage(SettingsWindow& w, ParameML& par) {
    w.tab("Consulta otra &moneda");
    w.group();
    w.option("Reconversión", par.reconversion,
             {{"Normal", 0}, {"Consultas en otras monedas", 1}, {"Fase II", 2}, {"Fase III", 3}});
    // Used on an option here and not on a box: any choice that is not empty shows the name, the
    // factor and the operation that go with the other currency.
    const auto converts = ticked(par.reconversion);
    w.entry("Nombre otra moneda:", par.nombremoneda).showIf(converts);
    w.number("Monto (factor):", par.factorconversion, "n-19.4").showIf(converts);
    w.option("Tipo operación", par.multiplica_divide, {{"Multiplica", "*"}, {"Divide", "/"}}).showIf(converts);
}

void addCustomerFieldsPage(SettingsWindow& w, ParameML& par) {
    w.tab("Campos A&dicionales Clientes");
    w.group();
    w.check("¿Campos adicionales en clientes?", par.usacamposadd);
    w.entry("Nombre para la tabla adicional:", par.nombretablaadic).showIf(ticked(par.usacamposadd));
    w.group();
    // Prefixes of the column names and how many of each kind there are: six texts, two dates and
    // two numbers. A further field needs its columns in the table before its count is raised.
    const struct {
        const char *name, *shown;
        int count;
    } kinds[] = {
        {"NOMCAMPTEX", "VERCAMPTEXTADD", 6}, {"NOMCAMPFEC", "VERCAMPFECADD", 2}, {"NOMCAMPNUM", "VERCAMPNUMADD", 2}};
    for (const auto& kind : kinds)
        for (int number = 1; number <= kind.count; ++number) {
            const std::string shown = kind.shown + twoDigits(number);
            // column() gives a negative index for a name that the table does not have; the empty
            // text then tells addCustomerField() to leave out the box.
            addCustomerField(w, par, kind.name + twoDigits(number), par.table().column(shown) < 0 ? "" : shown);
        }
}

void addObservationsPage(SettingsWindow& w, ParameML& par) {
    w.tab("O&bservaciones");
    w.column(3);
    w.group("Observaciones de los documentos");
    // Each line has a pair of fields with the same two-digit number, its name in NOMOBSERV and its
    // length in LNGOBS.
    for (int line = 1; line <= observationLines; ++line) {
        w.entry("Línea de observación " + twoDigits(line), par.field("NOMOBSERV" + twoDigits(line)));
        addLength(w, par, "Longitud:", "LNGOBS" + twoDigits(line)).beside();
    }
    w.column(2);
    w.group("Líneas de descripción adicional de productos");
    // Runs over the same number of lines as the observations, so raising observationLines calls
    // for new DESAMP columns as well as NOMOBSERV and LNGOBS.
    for (int line = 1; line <= observationLines; ++line)
        addLength(w, par, "Longitud de línea " + twoDigits(line) + ":", "DESAMP" + twoDigits(line));
}

void addTextMessagesPage(SettingsWindow& w, ParameML& par) {
    w.tab("&SMS");
    w.group();
    const auto sends = ticked(par.act_msn);
    w.check("¿Activar envio de mensajes de texto?", par.act_msn);
    w.entry("Usuario empresa:", par.usuario_sms_emp).showIf(sends);
    w.entry("Contraseña empresa:", par.clave_sms_emp).password().showIf(sends);
    w.group("Teléfonos que reciben los mensajes");
    // The digit completes the column names, so the first phone is kept in PREFIJO_MOVIL1 and
    // NUMERO_MOVIL1. Prefix and number stay in separate fields.
    for (const std::string phone : {"1", "2"}) {
        w.drop("Prefijo:", par.field("PREFIJO_MOVIL" + phone), mobilePrefixes()).showIf(sends);
        w.entry("Número:", par.field("NUMERO_MOVIL" + phone)).beside().showIf(sends);
    }
}

}  // namespace shop::mainprog
