/*
 * Builds the settings pages for the devices of a station: fiscal printer, cash drawer with pole
 * display, and the rows of the invoice service. Their controls edit the shared records glo and
 * dct, the fiscal configuration passed in, or members of the page. The printer page hands its
 * station keys to the caller through keysToWrite() and writes the spool folder to the driver file
 * in saveSpoolFolder(), whereas the invoice page stores its rows itself from its own button.
 * Handlers keep a pointer to their page, so a page must stay in place while its window runs.
 */
#include "mainprog/configuration/device_pages.h"

#include <optional>
#include <sstream>

#include "data/company/countries.h"
#include "data/company/station_file.h"
#include "data/devices/pole_display.h"
#include "data/tables/tiposimpresora.h"
#include "mainprog/configuration/configuration.h"
#include "runtime/host/files.h"
#include "runtime/store/records.h"
#include "runtime/windows/field_rules.h"

using namespace ui;

namespace shop::mainprog {

namespace {

constexpr int spoolModel = 40, simulatedModel = 255;
constexpr const char* invoiceSection = "Factura Electronica";
constexpr const char* ownPortNote =
    "Use esta configuración unicamente si su visor esta conectado independiente a un puerto serial y no es parte "
    "integral "
    "de impresoras fiscales.";

// These conditions are passed as functions and read glo when called, so the fields that depend on
// a check box can follow it while the window is open.
bool usesFiscalPrinter() { return glo->impfiscal; }
bool usesDrawer() { return glo->gaveta; }
bool usesDisplay() { return glo->visor; }

std::filesystem::path driverSettings() { return host::programFolder() / "KelbAdds.ini"; }

/** The drivers read that file as plain lines in UTF-8, which host::Ini would not write. All other lines stay. */
bool writeDriverSetting(const std::string& key, const std::string& value) {
    const std::optional<std::string> before = host::readFile(driverSettings());
    std::error_code ignored;
    // A missing file is fine and will be created. One that exists but could not be read stops the
    // change, since writing would replace all its other lines with this single one.
    if (!before && std::filesystem::exists(driverSettings(), ignored)) return false;
    std::istringstream lines(before.value_or(""));
    std::string after;
    // The "=" belongs to the comparison, so setting Carpeta leaves a line Carpeta2=x alone. Every
    // old line of the key is dropped, duplicates included, and the new one goes to the end:
    // "Carpeta=A", "X=1" becomes "X=1", "Carpeta=B".
    for (std::string line; std::getline(lines, line);)
        if (!line.starts_with(key + "=")) after += line + '\n';
    return host::replaceFile(driverSettings(), after + key + "=" + value + '\n');
}

/** Choices that are stored by their place, from 0 on. */
std::vector<Choice> byPlace(std::initializer_list<const char*> texts) {
    std::vector<Choice> choices;
    // The size before the insertion is the number stored: None, Odd, Even become 0, 1, 2. Putting
    // a text in the middle of a list would change the meaning of values already stored, so new
    // ones belong at the end.
    for (const char* text : texts) choices.push_back({text, static_cast<int>(choices.size())});
    return choices;
}

// Stored as the text of the port number, "1" for COM1. The port of the fiscal printer is stored by
// place instead, where COM1 is 0.
std::vector<Choice> serialPorts() { return {{"COM1", "1"}, {"COM2", "2"}, {"COM3", "3"}, {"COM4", "4"}}; }

}  // namespace

// The fiscal printer

FiscalPrinterPage::FiscalPrinterPage(SettingsWindow& w, ConfigFiscal& cfi)
    : w_(w), cfi_(cfi), storedModel_(cfi.modeloimpfiscal) {
    keys_.bind("Sistemas", "NumItems", itemDigits_);
    keys_.bind("Sistemas", "NumTotales", totalDigits_);
    keys_.bind("Sistemas", "SerialFiscal", serial_);
    // Both members start equal, so that saveSpoolFolder() can tell whether the user changed the
    // folder.
    spoolFolder_ = storedSpoolFolder_ = host::Ini(driverSettings()).get("", "Carpeta");
    describeModel();

    w.tab("Impresora &fiscal");
    w.group();
    // Whether the box is enabled is decided once, when the page is built, unlike the fields with
    // showIf.
    w.check("¿ Impresora fiscal en ésta estación ?:", glo->impfiscal).enable(!glo->impelectronica);
    w.note("Con la facturación electrónica activada, esta estación no usa impresora fiscal.")
        .hidden(!glo->impelectronica);
    addModel();
    w.band();
    addPort();
    w.column();
    addReceipt();
}

void FiscalPrinterPage::addModel() {
    w_.group();
    Control& model = w_.entry("Modelo:", cfi_.modeloimpfiscal, "n_3").showIf(usesFiscalPrinter);
    // The model can be picked from the list or typed. A typed code that describeModel() rejects
    // opens the list, and leaving that without a choice sends the focus back to the code.
    model.pick([this] { return chooseModel(); }).accepted([this, &model] {
        if (describeModel()) return;
        const UnknownCode refusal(std::to_string(cfi_.modeloimpfiscal));
        if (!chooseModel()) w_.focus(model);
    });
    w_.text("", modelName_).beside().size(360).showIf(usesFiscalPrinter);
    w_.entry("Serial:", serial_)
        .size(170)
        .tip("De la impresora de esta estación. Vacío: el que ella misma indique" +
             (cfi_.serialimp.empty() ? "" : ", o " + std::string(qv::clip(cfi_.serialimp.str()))))
        .showIf(usesFiscalPrinter);
    // Needs both the fiscal printer and the model that prints from a folder, so changing the model
    // can show or hide it.
    w_.folder("Carpeta:", spoolFolder_).tip("De esta carpeta imprime el programa de la impresora").showIf([this] {
        return usesFiscalPrinter() && cfi_.modeloimpfiscal == spoolModel;
    });
}

/** False: the model is not in the list. The one that is stored stays good, as the simulated printer is never listed. */
bool FiscalPrinterPage::describeModel() {
    TiposImpresora timp;
    timp.modeloimpfiscal = cfi_.modeloimpfiscal;
    // Model 0 means that none was chosen, and it is not looked up.
    const bool listed = timp.modeloimpfiscal && qv::get(timp);
    const bool stored = cfi_.modeloimpfiscal == storedModel_;
    // The name for the simulated printer appears when that model was already stored. Typing 255
    // over another stored model is refused, unless the list contains it.
    modelName_ =
        stored && !listed && storedModel_ == simulatedModel ? "Impresora simulada" : timp.nombreimpfiscal.str();
    // Accepts a listed model, the stored one even if it has left the list, and 0.
    return listed || stored || !cfi_.modeloimpfiscal;
}

bool FiscalPrinterPage::chooseModel() {
    TiposImpresora timp;
    const bool chosen = TiposImpresora_Brw(Request::Select, timp);
    // Leaving the list without a choice keeps the code as it was. The description is renewed in
    // both cases, so that name and code agree.
    if (chosen) cfi_.modeloimpfiscal = timp.modeloimpfiscal;
    describeModel();
    return chosen;
}

void FiscalPrinterPage::addPort() {
    constexpr int width = 170;
    // Everything added through this helper is stored by place: 9600 bauds is 6 and 8 data bits is
    // 3. The order of the texts is therefore part of the stored format.
    const auto drop = [&](const char* caption, qv::Variable variable, std::initializer_list<const char*> texts) {
        w_.drop(caption, variable, byPlace(texts)).size(width).showIf(usesFiscalPrinter);
    };
    w_.group("Conexión, igual en todas las estaciones");
    drop("Puerto:", cfi_.puertoserial, {"COM1", "COM2", "COM3", "COM4", "COM5", "COM6", "COM7", "COM8", "COM9"});
    drop("Baudios:", cfi_.baudios,
         {"100", "300", "600", "1200", "2400", "4800", "9600", "14400", "19200", "38400", "56000", "57600", "115200",
          "128000", "256000"});
    drop("Paridad:", cfi_.paridad, {"None", "Odd", "Even"});
    drop("Bits de parada:", cfi_.bitsparada, {"None", "Half", "Two"});
    drop("Bits de datos:", cfi_.bitsdatos, {"5", "6", "7", "8"});
    w_.entry("Bits de la gaveta:", cfi_.bitsgaveta, "n_2").showIf(usesFiscalPrinter);
    w_.entry("Apertura de la gaveta:", cfi_.strgaveta).size(width).showIf(usesFiscalPrinter);
}

void FiscalPrinterPage::addReceipt() {
    const auto check = [&](const char* caption, qv::Variable variable) {
        w_.check(caption, variable).showIf(usesFiscalPrinter);
    };
    w_.group("Comprobante");
    w_.number("Columnas:", cfi_.nrocolumnas, "n_5", 99999).showIf(usesFiscalPrinter);
    w_.number("Número de items:", itemDigits_, "n5.1")
        .tip("Números enteros y decimales para items (8.2 por defecto)")
        .showIf(usesFiscalPrinter);
    w_.number("Números totales:", totalDigits_, "n5.1")
        .tip("Números enteros y decimales para totales (10.2 por defecto)")
        .showIf(usesFiscalPrinter);
    check("¿Usa gaveta o cajón de dinero?", cfi_.usacajon);
    check("¿Imprime código producto?", cfi_.imprimecodprodu);
    check("¿Imprime dos lineas de descripción producto?", cfi_.doslineasdescrip);
    // This one belongs to dct, unlike its neighbours, which are fields of the fiscal
    // configuration.
    check("¿Código de productos en impresión?", dct->codenfacfis);
    check("¿Ya se usó la impresora fiscal?", cfi_.impresionfacturas);
}

// A station without a fiscal printer yields no keys, so hiding the fields does not overwrite what
// is stored for them.
std::vector<StationValue> FiscalPrinterPage::keysToWrite() const {
    return usesFiscalPrinter() ? keys_.toWrite() : std::vector<StationValue>();
}

void FiscalPrinterPage::saveSpoolFolder() const {
    // An unchanged folder leaves the driver file untouched, so missing write permission matters
    // just when there is something to write.
    if (!usesFiscalPrinter() || spoolFolder_ == storedSpoolFolder_) return;
    // The failure is thrown rather than returned, so a caller cannot overlook it and report the
    // settings as saved.
    if (!writeDriverSetting("Carpeta", spoolFolder_))
        throw qv::Error("No se pudo guardar la carpeta de la impresora fiscal. Revise los permisos del archivo " +
                        host::fromPath(driverSettings()) + ".");
}

// Drawer and pole display

DrawerAndDisplayPage::DrawerAndDisplayPage(SettingsWindow& w) : w_(w) {
    keys_.bind("Programas", "Loketa", drawerProgram_);
    keys_.bind("Programas", "Vistrel", displayProgram_);
    w.tab("&Gaveta y Visor Serial");
    w.column(1);
    addDrawer();
    w.column(1);
    addDisplay();
}

void DrawerAndDisplayPage::addDrawer() {
    w_.group("Gaveta");
    w_.check("¿Usa gaveta esta estación ?:", glo->gaveta);
    w_.file("Programa de la gaveta:", drawerProgram_)
        .size(260)
        .tip("El que abre la gaveta (Loketa)")
        .showIf(usesDrawer);
    // The same choices serve the display, but each device keeps its port in its own field.
    w_.option("Puerto:", glo->puertogaveta, serialPorts()).showIf(usesDrawer);
    w_.entry("Texto de apertura:", dct->stringaveta).showIf(usesDrawer);
    w_.note(ownPortNote).showIf(usesDrawer);
}

void DrawerAndDisplayPage::addDisplay() {
    constexpr int width = 260;
    // Builds the display anew at each press from the values now on the page, so a program, port or
    // separator can be tried before it is saved. The buttons copy this function because the local
    // one is gone by the time they are pressed.
    const auto onScreen = [this] { return PoleDisplay{displayProgram_, glo->puertovisor.str(), dct->visorcomapunto}; };
    // The tests need a program as well as the check box; a name of nothing but blanks counts as
    // none.
    const auto testable = [this] { return usesDisplay() && !qv::clip(displayProgram_).empty(); };
    w_.group("Visor");
    w_.check("¿Usa Visor esta estación ?:", glo->visor);
    w_.file("Programa del visor:", displayProgram_)
        .size(width)
        .tip("El que maneja el visor (Vistrel)")
        .showIf(usesDisplay);
    w_.option("Puerto:", glo->puertovisor, serialPorts()).showIf(usesDisplay);
    w_.option("Separador de decimales del visor:", dct->visorcomapunto, {{"Punto(.)", 0}, {"Coma(,)", 1}})
        .showIf(usesDisplay);
    w_.entry("Mensaje Línea 1:", dct->msgvisorl1).size(width).showIf(usesDisplay);
    w_.entry("Mensaje Línea 2:", dct->msgvisorl2).size(width).showIf(usesDisplay);
    w_.button("Test mensaje", [onScreen] {
          onScreen().showIdle(dct->msgvisorl1.str(), dct->msgvisorl2.str());
      }).showIf(testable);
    w_.entry("Producto de prueba:", testProduct_).size(width).showIf(testable);
    w_.entry("Precio de prueba:", testPrice_, "n12.2").showIf(testable);
    w_.button("T&est producto", [this, onScreen] { onScreen().show(testPrice_, testProduct_.str()); }).showIf(testable);
    w_.note(ownPortNote).showIf(usesDisplay);
}

// Rows of the invoice service

InvoiceRowsPage::InvoiceRowsPage(SettingsWindow& w)
    : rows_{{.captionKey = nullptr, .key = "C13", .caption = "Usuario:", .value = user_, .secret = false},
            {.captionKey = "C31", .key = "C33", .caption = "Token 1:", .value = token1_, .secret = true},
            {.captionKey = "C41", .key = "C43", .caption = "Token 2:", .value = token2_, .secret = true},
            {.captionKey = "C51", .key = "C53", .caption = "URL:", .value = url_, .secret = false}} {
    const auto shown = [this] { return shown_; };
    w.tab("Fact.E&lect");
    w.group();
    w.note(
        "Las facturas electrónicas de esta estación se activan y se configuran en «Datos generales > Configuración > "
        "Facturación Electrónica». Los datos de esta pestaña solo se guardan.");
    // Ticking the box reads the stored values again, so entries typed before it was cleared can be
    // replaced by those of the station file.
    w.check("¿Facturación electrónica en esta estación?", shown_).accepted([this] {
        if (shown_) load();
    });
    w.text("País:", country_).showIf(shown);
    for (Row& row : rows_) {
        // The caption is asked for through a function because load() may replace it after the
        // control exists. Both refer to the element in rows_, so the rows must not be moved or
        // reallocated while the window is in use.
        Control& entry = w.entry(row.caption, row.value).captionFrom([&row] { return row.caption; }).showIf(shown);
        if (row.secret) entry.password();
    }
    w.button("Guardar", [this] { save(); }).showIf(shown);
}

void InvoiceRowsPage::load() {
    // The country is shown in every case. Rows and captions are read just for the code tested
    // next; otherwise they stay as they are.
    country_ = countryOf(qv::clip(dct->paislicencia.str())).name;
    if (dct->paislicencia != "57") return;
    const host::Ini file = stationFile();
    for (Row& row : rows_) {
        row.value.write(file.get(invoiceSection, row.key));
        // The user row has no caption key and keeps its built-in caption, as does a row whose
        // caption in the file is empty. A text under C31 becomes the caption of the value under
        // C33.
        const qv::Text<11> caption = row.captionKey ? file.get(invoiceSection, row.captionKey) : "";
        if (!caption.empty()) row.caption = withoutMnemonic(caption.str());
    }
}

void InvoiceRowsPage::save() {
    std::vector<StationValue> values;
    // All rows are written, empty ones too, so clearing a field clears its stored value. Captions
    // are not written back.
    for (const Row& row : rows_) values.push_back({invoiceSection, row.key, row.value.read().asText()});
    saveStationValues(values);
    // The entries are emptied after storing, so an exception from saveStationValues() would leave
    // them as typed.
    for (const Row& row : rows_) row.value.write("");
    message("Los valores han sido guardados", Icon::info, "Información");
}

}  // namespace shop::mainprog
