/*
 * Edits a copy of the company's parameters in a window with several tabs and hands it to
 * saveCompany when the user accepts. The constructor builds the pages, and their entries bind
 * directly to `par_`. The account entries read the folders from that same copy, so a folder given
 * on the first page decides at once whether the accounts on all pages are checked by the
 * accounting product. Folders, typed or picked, pass through ensureFolderAccepted.
 */
#include "posting/windows/parameters_window.h"

#include <string>

#include "data/company/company_editing.h"
#include "posting/windows/account_entry.h"
#include "posting/windows/accounting_product.h"

using namespace ui;

namespace shop::posting {

namespace {

using Folder = AccountingProduct::Folder;
using Path = decltype(ParameML::rutacontab);

class ParametersWindow {
  public:
    ParametersWindow() {
        w_.arrowsMove();
        addGeneralPage();
        addSalesAndPurchases();
        addDefaults();
        w_.tab("");
        w_.save("&Aceptar", [this] { return saveCompany(par_); });
        w_.cancel("&Cancelar");
    }
    bool run() { return w_.run(); }

  private:
    void addGeneralPage();
    void addSalesAndPurchases();
    void addDefaults();
    Control& account(Label caption, Account& field) { return accountEntry(w_, caption, field, par_); }
    Control& folderEntry(Label caption, Folder kind);
    bool pickFolder(Folder kind);
    bool ensureProgramsFolder();
    bool ensureFolderAccepted(Folder kind);
    // Returns a reference, so callers change the parameter itself through it.
    Path& path(Folder kind) { return kind == Folder::programs ? par_.rutacontab : par_.rutadatoscontab; }
    void demand(Control& control, Control& entry, const Path& folder, const char* complaint);

    // The order of these members matters. The checked folders are initialised from `par_`, and the
    // window comes last so that it is destroyed first, while the fields its entries refer to still
    // exist.
    ParameML par_ = company();
    Path checkedPrograms_ = par_.rutacontab, checkedData_ = par_.rutadatoscontab;
    Window w_{"Parámetros Generales", "ParametrosConsolidar"};
};

void ParametersWindow::addGeneralPage() {
    w_.tab("&General");
    w_.group();
    w_.entry("Nombre Empresa:", par_.nombre, "s100").wide();
    Control& programs = folderEntry("Ruta de los programas de contabilidad :", Folder::programs);
    programs.on(key::Up, [this] { w_.close(); }).on(key::Esc, [this] { w_.close(); });
    Control& data = folderEntry("Ruta de los datos de contabilidad:", Folder::data);
    // The demands form a chain: the data folder needs the programs folder, and the first check box
    // needs the data folder. A user going down the page therefore fills them in this order.
    demand(data, programs, par_.rutacontab, "No ha indicado la ruta de los programas de contabilidad Velto");
    w_.group();
    Control& receivables = w_.check("¿Usa cuentas por cobrar general?", par_.usacxcgen);
    demand(receivables, data, par_.rutadatoscontab, "No ha indicado la ruta de los datos de contabilidad Velto");
    account("Cuenta:", par_.ctacxcgen).showIf([this] { return par_.usacxcgen; });
    w_.check("¿Usa cuentas por pagar general?", par_.usacxpgen);
    account("Cuenta:", par_.ctacxpgen).showIf([this] { return par_.usacxpgen; });
    w_.check("¿Inventario permanente?", par_.usainvper);
}

void ParametersWindow::addSalesAndPurchases() {
    // The tax name comes from the parameters as they were when the window was built. With \"IVA\"
    // stored there, both tabs show \"Cuenta de retención IVA:\".
    const std::string withholding = "Cuenta de retención " + withoutMnemonic(par_.idimpuesto.str()) + ":";
    w_.tab("&Ventas");
    w_.group();
    account("Cuenta de impuestos a las ventas:", par_.ctavenimp);
    account("Terceros del fisco nacional:", par_.ctavenfis);
    account("Cuenta de descuentos:", par_.ctavendes);
    account("Cuenta de devoluciones:", par_.ctavendev);
    account("Cuenta de caja:", par_.ctavencaja);
    account(withholding, par_.ctaretimpven);
    w_.tab("C&ompras");
    w_.group();
    account("Cuenta de impuestos a las compras:", par_.ctacomimp);
    account("Terceros del fisco nacional:", par_.ctacomfis);
    account("Cuenta de descuentos:", par_.ctacomdes);
    account("Cuenta de devoluciones:", par_.ctacomdev);
    account(withholding, par_.ctaretimpcom);
}

// Both groups use nearly the same captions for different fields: `ctainv...` for inventory and
// `ctaser...` for services. Go by the field when changing one.
void ParametersWindow::addDefaults() {
    w_.tab("&Inventario y servicios");
    w_.group("Inventario (Por defecto)");
    account("Cuenta ventas contado:", par_.ctainvcon);
    account("Cuenta ventas crédito:", par_.ctainvcre);
    account("Cuenta compras:", par_.ctainvcom);
    account("Cuenta real inventario:", par_.ctainvreal);
    w_.group("Servicios (Por defecto)");
    account("Cuenta ventas contado:", par_.ctasercon);
    account("Cuenta venta crédito:", par_.ctasercre);
    account("Cuenta compras:", par_.ctasercom);
}

/** Makes `control` unreachable while the folder is empty: the user is told so and sent back to the folder's entry. */
void ParametersWindow::demand(Control& control, Control& entry, const Path& folder, const char* complaint) {
    // The folder is read at each selection, so filling it in lifts the demand at once. `complaint`
    // is kept as a bare pointer and must outlive the window, as a literal does.
    control.selected([this, &entry, &folder, complaint] {
        // While the user is going back he is let through, or he could not get past this control to
        // the entries before it.
        if (!folder.empty() || w_.back()) return;
        w_.passes({complaint, entry.variable()});
    });
}

Control& ParametersWindow::folderEntry(Label caption, Folder kind) {
    Control& entry = w_.folder(caption, path(kind)).wide().tip("Muestra ventana de diálogo para seleccionar ruta.");
    entry.pick([this, kind] { return pickFolder(kind); });
    return entry.accepted([this, kind, &entry] {
        // After a rejection the entry is empty and has the focus, ready for another folder.
        if (!ensureFolderAccepted(kind)) w_.focus(entry);
    });
}

bool ParametersWindow::pickFolder(Folder kind) {
    if (kind == Folder::data && !ensureProgramsFolder()) return false;
    // The dialog works on a copy, so cancelling it leaves the parameter as it was. A folder that
    // is chosen and then rejected does not bring the old one back: the parameter ends up empty.
    std::string folder = path(kind);
    if (!chooseFolder(folder, "Seleccione un Directorio")) return false;
    path(kind) = folder;
    return ensureFolderAccepted(kind);
}

bool ParametersWindow::ensureProgramsFolder() {
    if (!par_.rutacontab.empty()) return true;
    message("No existe el directorio de contabilidad", Icon::error);
    return false;
}

/** A folder that was stored before is not checked again: it may be out of this station's reach. */
bool ParametersWindow::ensureFolderAccepted(Folder kind) {
    // Holds the last accepted value of this kind, not a history. With A stored, accepting B makes
    // B the checked one, and typing A again asks the product once more. An empty folder is
    // accepted without asking.
    Path& checked = kind == Folder::programs ? checkedPrograms_ : checkedData_;
    if (path(kind).empty() || path(kind) == checked || accountingProduct().acceptsFolder(kind, path(kind))) {
        checked = path(kind);
        return true;
    }
    message(kind == Folder::programs
                ? "La Ubicación de los programas de Contabilidad, es errónea|Indique una carpeta que exista."
                : "La Ubicación de los datos de Contabilidad, es errónea|"
                  "Indique una carpeta que exista y en la que se pueda escribir.",
            Icon::error);
    // Cleared so that a rejected folder cannot be stored. While it is empty, the account entries
    // also stop asking the product.
    path(kind).clear();
    return false;
}

}  // namespace

bool PARAMETROSCONSOLIDAR() { return ParametersWindow().run(); }

}  // namespace shop::posting
