/*
 * Asks who served a service or sold a product and writes the answer into the sale line.
 * askWhoServed decides which of the two questions applies, and askFor runs the one window they
 * share, given its texts and the member of the person's record that holds the code. askFor hands
 * back either a record read from the store or an empty one, and its callers decide what an empty
 * one means. The pickers behind the code fields are browses over the same two tables and share
 * their layout.
 */
#include "data/products/typed_product.h"
#include "data/tables/servidores.h"
#include "data/tables/vendedores.h"
#include "runtime/store/records.h"
#include "runtime/windows/browse.h"
#include "runtime/windows/opacity.h"
#include "runtime/windows/scanner.h"
#include "sales/selling/line_dialogs.h"

using namespace ui;

namespace shop::sales {

namespace {

/** The texts of the window that asks for a server or a seller. */
struct Asking {
    const char *title, *name, *line, *field, *tip, *missing;
};
constexpr Asking server{"Datos de servidor",
                        "PideServidor",
                        "Servicio:",
                        "Servidor:",
                        "Indique el servidor que atendió el servicio.",
                        "No ha indicado el servidor, del servicio."};
constexpr Asking seller{
    "Datos del vendedor", "PideVendedor", "Producto:", "Vendedor:", "[F2] Buscar", "No ha indicado el vendedor."};

/** Asks for a person and reads him into `person`. If the user cancels, it is the one that the line had, or nobody. */
template <class Person>
void askFor(const Asking& asking, DetMovML& det, Person& person, qv::Text<15> Person::* key, const std::string& had,
            bool (*picker)(Request, Person&)) {
    qv::Text<15> code = had;
    Window w(asking.title, asking.name);
    takeScans(w, [key](const std::string& badge) {
        Person named;
        named.*key = badge;
        return qv::get(named) || !productTyped(badge, false);  // a product is the next line
    });
    w.group();
    w.text(asking.line, det.descrip1);
    w.entry(asking.field, code).size(120).lookup(person, picker).needed(asking.missing).tip(asking.tip);
    w.column();
    w.image(person.foto).size(120, 120);
    w.ok();
    w.cancel("&Salir");
    const bool chosen = w.run();
    // After a cancel the earlier code is read again, so a choice made in the picker does not
    // survive. A code that has no record empties the person, which callers can see by the empty
    // code.
    person.*key = chosen ? code.str() : had;
    if (!qv::get(person)) person.clear();
}

template <class Person>
bool pickAmong(Browse& w, Person& person, qv::Variable code, Label tip) {
    w.rows.column("Código", code);
    w.rows.column("Descripción", person.nombre, "s40");
    w.locator().tip(tip);
    w.search(person.nombre);
    w.column();
    w.image(person.foto).size(180, 180);
    return w.run();
}

}  // namespace

bool SeleccionarServidor(Request request, Servidores& svd) {
    Browse w("Servicios", request, svd, Servidores::keysvd02);
    return pickAmong(w, svd, svd.codser, "Nombre del Servidor");
}

bool SeleccVendedoresDet(Request request, Vendedores& ven) {
    Browse w("Vendedores", request, ven, Vendedores::keyven01);
    setOpacity(w, 90);
    return pickAmong(w, ven, ven.codven, "Código del vendedor");
}

void askServer(Line& line, const InventML& inv) {
    Servidores svd;
    // The person is passed on even when he is empty, unlike the seller in askWhoServed.
    askFor(server, line.det, svd, &Servidores::codser, line.det.codser, SeleccionarServidor);
    serveLine(line.det, inv, svd);
}

void askWhoServed(const Draft& draft, Line& line, const InventML& inv, bool newLine) {
    DetMovML& det = line.det;
    // The server has precedence over the seller. Under the rule `never`, a product that uses a
    // server still goes on to the seller's question.
    if (inv.usaservidor && draft.rules.server != SaleRules::Server::never) {
        askServer(line, inv);
    } else if (draft.rules.sellerPerLine) {
        Vendedores ven;
        // A new line offers no seller, so a cancel leaves `ven` empty and the line untouched. A
        // line that is being changed offers its own, and a cancel applies that one again.
        askFor(seller, det, ven, &Vendedores::codven, newLine ? "" : det.codven.str(), SeleccVendedoresDet);
        if (!ven.codven.empty()) sellLine(det, inv, ven);
    }
}

}  // namespace shop::sales
