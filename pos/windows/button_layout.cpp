/*
 * Shows the window in which a station's quick buttons and programmed keys are laid out, beside a
 * page with the company's data. The constructor binds the fields of the button pages to buttons_,
 * so typing changes that copy at once, and save() turns the whole copy into station settings. The
 * programmed keys take another way: their values lie in dct itself, so run() notes them before the
 * window opens and writes them back unless it is accepted.
 */
#include <optional>

#include "data/company/company.h"
#include "data/company/station.h"
#include "data/products/code_picker.h"
#include "data/products/function_keys.h"
#include "data/products/typed_product.h"
#include "pos/rules/quick_buttons.h"
#include "pos/windows/windows.h"
#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/windows/field_rules.h"
#include "runtime/windows/window_options.h"

using namespace ui;

namespace shop::pos {

namespace {

constexpr int lookedUp = 20;  // only the codes of the first 20 buttons are checked when they are typed
constexpr int rowHeight = 29, pictureWidth = 110, productWidth = 126, captionWidth = 130;

// The data folder is glo->rutadatos, or the host's own when that is empty; Imagenes_pos is then
// looked for inside it.
std::string pictureFolder() {
    const std::filesystem::path data = glo->rutadatos.empty() ? host::dataFolder() : host::find(glo->rutadatos.str());
    return host::fromPath(host::find("Imagenes_pos", data));
}

/** The window works on a copy of the buttons; only the programmed keys are changed in place, and put back. */
class ButtonLayoutWindow {
  public:
    ButtonLayoutWindow();
    bool run();

  private:
    void addCompanyPage();
    void addButtonPage(int page, const char* tab);
    void addHeadings();
    void addButtonRow(int page, int number);
    bool choosePicture(QuickButton& button, int number);
    bool chooseProduct(QuickButton& button);
    void save();

    // Fields and handlers of the rows keep references into this object, so it must not be replaced
    // while w_ lives.
    QuickButtons buttons_ = QuickButtons::read();
    ParameML par_ = company();
    Window w_{"Mantenimiento parámetros del POS", "UpdateParaEstacion_POS"};
    // Filled in the constructor's body, because the page has to be added after its tab has been
    // opened.
    std::optional<FunctionKeysPage> keys_;
};

ButtonLayoutWindow::ButtonLayoutWindow() {
    w_.full();
    w_.arrowsMove();
    addCompanyPage();
    w_.tab("Teclas &programadas [Alt]");
    keys_.emplace(w_, FunctionKeysOptions{.picker = SeleccInventario_POS, .unknownOpensPicker = true, .withAlt = true});
    addButtonPage(0, "&Velto POS");
    addButtonPage(1, "Velto POS (c&ont..)");
    w_.tab("");
    w_.save("&Aceptar", [this] { save(); });
    w_.cancel("&Cancelar");
}

bool ButtonLayoutWindow::run() {
    std::vector<std::pair<qv::Variable, qv::Value>> keysBefore;
    // F3 to F12 are programmable, each with its code in a field of dct: AF3 up to AF12, ten in
    // all.
    for (int number = 3; number <= 12; ++number) {
        const qv::Variable code = dct->field("AF" + std::to_string(number));
        keysBefore.emplace_back(code, code.read());
    }
    if (w_.run()) return true;
    for (const auto& [code, before] : keysBefore) code.write(before);
    return false;
}

void ButtonLayoutWindow::addCompanyPage() {
    w_.tab("&Datos");
    w_.group();
    w_.text("Nombre Empresa:", par_.nombre);
    w_.text("Dirección:", par_.direcc1);
    w_.text("", par_.direcc2);
    w_.text("Teléfono:", par_.numtel);
    w_.text("Nro.Fiscal:", par_.numfiscal);
    w_.group();
    // The switch is a member of buttons_ and not of the company's record, so it changes the same
    // copy as the button pages.
    w_.check("¿Control de flujo de efectivo?", buttons_.followsCash);
}

/** Two columns of rows, so that a whole page is in sight on a screen of 768 pixels. */
void ButtonLayoutWindow::addButtonPage(int page, const char* tab) {
    // Rounded up, so an odd number gives the first column the extra row: 25 buttons make 13 and
    // 12.
    constexpr int inFirstColumn = (QuickButtons::perPage + 1) / 2;
    w_.tab(tab);
    w_.entry("&Etiqueta:", buttons_.pages[page].caption).tip("Nombre de esta página en el punto de venta");
    w_.band();
    for (int number = 1; number <= QuickButtons::perPage; ++number) {
        if (number == 1 || number == inFirstColumn + 1) {
            w_.column(1);
            addHeadings();
        }
        addButtonRow(page, number);
    }
}

void ButtonLayoutWindow::addHeadings() {
    w_.text("").size(24);
    w_.text("Imagen:").tone(Tone::muted).size(pictureWidth).wide().beside();
    w_.text("Producto:").tone(Tone::muted).size(productWidth).beside();
    w_.text("Descripción:").tone(Tone::muted).size(captionWidth).beside();
}

void ButtonLayoutWindow::addButtonRow(int page, int number) {
    // Rows count from 1 as on the screen, buttons from 0: row 1 edits buttons[0].
    QuickButton& button = buttons_.pages[page].buttons[number - 1];
    w_.text(std::to_string(number) + ":").tone(Tone::muted).size(24);
    Control& picture = w_.entry("", button.picture).size(pictureWidth, rowHeight).wide().beside();
    picture.pick([this, &button, number] { return choosePicture(button, number); });
    pickInside(picture, "folder-open").tip("Archivo de la imagen|[F2] para buscar");
    Control& product = w_.entry("", button.product).size(productWidth, rowHeight).beside();
    product.tip("Código del producto|[F2] para buscar");
    product.on(key::F2, [this, &button] {
        // A named local, so that it lasts through the call below. It carries no code, as F2 does
        // not refuse what was typed.
        const UnknownCode noneTyped;
        chooseProduct(button);
    });
    product.accepted([this, &button, &product, number] {
        // An empty field is left alone, and so is any code while the window is being accepted.
        // productOf() stands last, so it is asked only when the other tests let the code through.
        if (number > lookedUp || w_.accepting() || button.product.empty() || productOf(button.product)) return;
        const UnknownCode refusal(button.product.str());
        // Without a choice the unknown code stays in the field, and the focus returns to it.
        if (!chooseProduct(button)) w_.focus(product);
    });
    w_.entry("", button.caption, "s15").size(captionWidth, rowHeight).beside();
}

/** False: the button keeps its picture. */
bool ButtonLayoutWindow::choosePicture(QuickButton& button, int number) {
    // Goes in as the folder to start from and comes back as the chosen file.
    std::string file = pictureFolder();
    if (!chooseFile(file, number > lookedUp ? "Seleccione imagen" : "Seleccionar Imagen")) return false;
    // Cutting the path and comparing shows whether anything was lost: 120 characters pass, 121 are
    // refused before button.picture is touched.
    if (qv::first(file, 120) != file) {
        message("La ruta de la imagen no puede tener más de 120 caracteres.");
        return false;
    }
    button.picture = file;
    return true;
}

bool ButtonLayoutWindow::chooseProduct(QuickButton& button) {
    InventML inv;
    // A search that is given up leaves button.product as it was, and the callers learn it from the
    // result.
    if (!SeleccInventario_POS(Request::Select, inv)) return false;
    button.product = inv.codpro;
    return true;
}

/** Writes the buttons to the station file. If it cannot be written, this throws, and the window stays open. */
void ButtonLayoutWindow::save() {
    std::vector<StationValue> values;
    for (const auto& [key, value] : buttons_.settings()) values.push_back({"Sistemas", key, value});
    saveStation(SavedBy::settings, values);
}

}  // namespace

// The temporary lives until run() has returned, so the references held by its handlers stay valid.
// True means that the window was accepted.
bool UpdateParaEstacion_POS() { return ButtonLayoutWindow().run(); }

}  // namespace shop::pos
