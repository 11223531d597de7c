/*
 * Runs the windows that a line form opens for serials, list prices, extended descriptions and
 * stock by warehouse. Descriptions and prices are worked on as local values and written to the
 * line after the window ends. Serials are edited in the line itself, and a change of warehouse
 * reaches it as soon as the highlight moves. The price and stock lists share the same handling of
 * Enter and the arrow keys.
 */
#include "sales/selling/line_dialogs.h"

#include <algorithm>

#include "data/company/company.h"
#include "data/company/session.h"
#include "data/documents/kinds.h"
#include "data/documents/views.h"
#include "data/money.h"
#include "data/products/details.h"
#include "data/products/fields.h"
#include "data/products/prices.h"
#include "data/products/serial_ledger.h"
#include "data/products/serial_window.h"
#include "data/products/stock.h"
#include "data/products/typed_product.h"
#include "runtime/store/records.h"
#include "sales/selling/line_form_kinds.h"

using namespace ui;

namespace shop::sales {

namespace {

/** Makes the list a choice of `rows` rows: Enter takes the highlighted one, and Up on the first row goes to the last. */
void chooseAmong(Window& w, List& list, int rows) {
    list.rows(rows).accepted([&w] { w.close(true); });
    // Adding rows - 1 instead of subtracting 1 keeps the number from going negative, which % would
    // not mend: with 5 rows, Up on row 0 gives 4 % 5 = 4. `rows` has to match the real number of
    // rows.
    list.on(key::Up, [&list, rows] { list.go((list.row() + rows - 1) % rows); });
    list.on(key::Down, [&list, rows] { list.go((list.row() + 1) % rows); });
    w.ok();
}

/** Edits the ten lines of a description. `limited` cuts them to the lengths that the company prints. */
bool editTextLines(Ampliada& amp, Label title, const char* name, bool limited) {
    // The entries write to this copy, so that leaving with "Salir" keeps the old texts.
    Ampliada typed = amp;
    ParameML par = company();
    Window w(title, name);
    w.arrowsMove();
    w.group();
    for (int i = 1; i <= 10; ++i) {
        const std::string number = std::to_string(i), twoDigits = (i < 10 ? "0" : "") + number;
        const long long printed = par.field("DESAMP" + twoDigits).read().number.whole();
        // A length of 0 counts as not set and becomes 40: a stored 25 gives "s25", a stored 0
        // gives "s40".
        const std::string picture = limited ? "s" + std::to_string(printed ? printed : 40) : "s80";
        // The first text's field has no number, and the others run from 2 to 10 without a leading
        // zero, unlike the DESAMP fields.
        const qv::Variable text = typed.field(i == 1 ? "DESAPLIADA" : "DESAPLIADA" + number);
        w.entry(number + ":", text, picture).tip("Descripción Ampliada del Producto " + twoDigits);
    }
    w.ok();
    w.cancel("&Salir");
    if (!w.run()) return false;
    amp = typed;
    return true;
}

// A row of the stock window. `left` stays empty except for the line's own warehouse, where
// Existencia works it out.
struct Place {
    qv::Text<3> code;
    qv::Text<40> name;
    qv::Decimal<3, 17> stock, left;
    qv::Text<40> where;
};

std::vector<Place> placesOf(InventML inv) {
    const Warehouses warehouses;
    std::vector<Place> places;
    for (int i = 1; i <= 5; ++i) {
        const std::string number = std::to_string(i);
        const std::string& name = warehouses.names[i - 1];
        // A warehouse named "Desconocido" shows zero stock but keeps its row, so that row i stays
        // warehouse i + 1, as F1 to F5 and the fixed five rows expect.
        const qv::Number stock = name == "Desconocido" ? qv::Number() : stockIn(inv, "0" + number).read().number;
        places.push_back({"0" + number, name, stock, {}, inv.field("UBICACION" + number).read().asText()});
    }
    return places;
}

}  // namespace

bool VendeSeriales(const Draft& draft, Line& line, const EntryHabits& habits) {
    const DetMovML& det = line.det;
    const bool comesBack = draft.kind == SaleKind::returned;
    // Holds keys, not serials as typed, so each lookup has to go through serialKey. The request
    // refers to it while the window is open.
    const auto beside = draft.serialsBeside(det);
    // The direction turns round for a return: goods sold must be on hand, goods coming back must
    // not be. This binds only where the rules say till; elsewhere a serial may be anywhere.
    const SerialRequest::Place atTill = comesBack ? SerialRequest::notOnHand : SerialRequest::onHand;
    editSerials(
        {.product = det.codpro,
         .warehouse = det.codalent,
         .description = det.descrip1,
         .quantity = det.cantidad,
         .offersPicker = !comesBack,
         .runMustBeOnHand = kindOf(draft.kind).stock == SaleKindTraits::less,
         .usedElsewhere = [&](const std::string& serial) { return beside.contains(serialKey(serial)); },
         .namesProduct =
             [&](const std::string& scan) { return productScanned(scan, forms::usual.search(), habits).has_value(); },
         .mustBe = draft.rules.till ? atTill : SerialRequest::anywhere,
         .otherwise = comesBack ? "Serial ya existe." : "No existe el serial indicado en el inventario."},
        line.serials);
    // Tells both numbers when they differ. The serials entered so far stay in the line although
    // the result is false.
    if (!hasItsSerials(line)) MensajeSeriales(det.cantidad, static_cast<int>(line.serials.size()));
    return hasItsSerials(line);
}

bool Precios(DetMovML& det, const InventML& inv) {
    struct Level {
        std::uint8_t number = 0;
        qv::Text<20> name;
        Money price, taxed;
    } level;
    std::vector<Level> levels;
    for (std::uint8_t i = 1; i <= 3; ++i) levels.push_back({i, priceName(i), priceOf(inv, i), priceWithTax(inv, i)});
    Window w("Cambio precio");
    List& list = w.list(level, levels);
    list.column("", level.name).width(14);
    list.column("Precio", level.price, "n14.2");
    list.column("Precio + " + glo->idimpuesto.str(), level.taxed, "n14.2b");
    chooseAmong(w, list, 3);
    // Starts on the first level whose price equals the line's. A price of zero, or one that
    // matches no level, starts on the first row.
    const auto own = std::ranges::find(levels, Money(det.precosuni), &Level::price);
    const int before = det.precosuni && own != levels.end() ? static_cast<int>(own - levels.begin()) : 0;
    list.go(before);
    // Only leaving on the starting row counts as looking. If the line has the second price, Esc on
    // that row changes nothing, while Esc after moving to the third takes the third.
    if (!w.run() && list.row() == before) return false;
    det.precio = level.number;
    det.precosuni = level.price;
    return true;
}

void DescripcionAmpliada(Line& line) {
    Ampliada amp = line.amp;
    const bool fresh = amp.desapliada.empty();
    // Only the copy gets the line's description, so a cancelled window leaves the line without an
    // extended one.
    if (fresh) amp.desapliada = line.det.descrip1;
    const char* const title = fresh ? "Incluyendo Descripción Ampliada" : "Modificando Descripción Ampliada";
    if (editTextLines(amp, title, "DescripcionAmpliada", true)) line.amp = amp;
}

bool VerAmpliada(Line& line) {
    return editTextLines(line.amp, "Modificando Descripción Ampliada", "VerAmpliada", false);
}

void showDescription(const Line& line) {
    Ampliada amp = line.amp;
    Window w("Descripción Ampliada", "VerAmpliada");
    w.group();
    for (int i = 1; i <= 10; ++i) {
        const std::string number = std::to_string(i);
        w.text(number + ":", amp.field(i == 1 ? "DESAPLIADA" : "DESAPLIADA" + number)).size(560);
    }
    w.cancel("&Salir").main();
    w.run();
}

void Existencia(DetMovML& det, const InventML& inv) {
    std::vector<Place> places = placesOf(inv);
    Place place;
    // Worked out once: moving the line to another warehouse does not alter the total. With 12 in
    // stock and a quantity of 5, 7 remain.
    qv::Decimal<3, 17> all = totalStock(inv), left = all - det.cantidad;
    qv::Decimal<3, 17> toCustomers = ordered(inv, docKind::customerOrder),
                       fromSuppliers = ordered(inv, docKind::purchaseOrder);
    // Searches anew at each call, because the line's warehouse can change while the window is
    // open. It may find none, so callers compare with end() first.
    const auto own = [&] { return std::ranges::find(places, det.codalent, &Place::code); };
    Window w("Información existencias");
    List& list = w.list(place, places);
    list.column("", place.code).width(3);
    list.column("Almacén", place.name).width(22);
    list.column("Existencias", place.stock, dct->maskcant);
    list.column("Saldo", place.left, dct->maskcant);
    list.column("Ubicación", place.where).width(14);
    list.row([&](Style& row) {
        if (place.code != det.codalent) return;
        // Stock of 3 with a quantity of 5 leaves -2 and the danger colour; exactly 0 is still
        // accepted.
        place.left = place.stock - det.cantidad;
        row.bold = true;
        row.colour = place.left < 0 ? Tone::danger : Tone::accent;
    });
    w.group();
    w.text("Existencia Total:", all, dct->maskcant);
    w.text("Cantidad pedida por clientes :", toCustomers, dct->maskcant).beside();
    w.text("Cantidad esta transacción:", det.cantidad, dct->maskcant);
    w.text("Cantidad pedida a Proveedores :", fromSuppliers, dct->maskcant).beside();
    w.text("Saldo Total:", left, dct->maskcant);
    w.text("").beside();
    w.band();
    w.text("").tone(Tone::danger).wide().captionFrom([&] {
        const bool lacks = own() != places.end() && det.cantidad > own()->stock;
        return std::string(lacks ? "Existencia disponible menor a la transacción" : " ");
    });
    chooseAmong(w, list, 5);

    // Has to happen before the window runs: the hook below copies the highlighted row's code into
    // the line, so starting on the first row would move the line there.
    if (own() != places.end()) list.go(static_cast<int>(own() - places.begin()));
    if (dct->cambiardeposito) {
        list.tip("[F1] a [F5] o las flechas eligen el almacén");
        for (int i = 0; i < 5; ++i) w.on(key::F1 + i, [&list, i] { list.go(i); });
        w.computed([&] {
            // Stores the new code and compares the old one in a single step. Only a real change
            // reloads the list, which moves the bold row and its balance. Leaving the window does
            // not take the move back.
            if (std::exchange(det.codalent, place.code) != place.code) list.reload();
        });
    }
    w.run();
}

}  // namespace shop::sales
