/*
 * Adds up a product's stock and shows its photo, its converted prices or the effect of a quantity
 * on its stock limits. Each window works on local copies that live until run() returns, so the
 * product passed in stays as it was. Warehouse names are read afresh for each Warehouses object.
 */
#include "data/products/details.h"

#include "data/company/session.h"
#include "data/money.h"
#include "data/products/fields.h"
#include "data/products/prices.h"
#include "data/tables/almacen.h"
#include "runtime/store/view.h"
#include "runtime/windows/window_options.h"

using namespace ui;
using qv::Number;

namespace shop {

Number totalStock(const InventML& inv) {
    Number total;
    for (const auto stock : stockFields) total = total + inv.*stock;
    return total;
}

Warehouses::Warehouses() {
    // This word stays for a warehouse without a record, and MinMax compares with it to recognise
    // one.
    for (auto& name : names) name = "Desconocido";
    Almacen alm;
    qv::View all(alm, Almacen::keyalm01);
    // Only these five codes may pass, because the second character becomes the index: 03 gives '3'
    // - '1' = 2. Another code could point outside the array.
    all.where("codigo", "INLIST(ALM:CODIGO,'01','02','03','04','05')").need({alm.codigo, alm.nombre});
    while (all.next()) names[alm.codigo.str()[1] - '1'] = alm.nombre;
}

std::string Warehouses::caption(int index) const { return "0" + std::to_string(index + 1) + " " + names[index]; }

void MuestraFoto(const std::string& file) {
    std::string path(file);
    Window w("Foto");
    w.image(path).size(760, 500);
    w.cancel("&Salir");
    w.on(key::BackTab, [&] { w.close(); });
    closesWhenLeft(w);
    w.run();
}

void Muestra_Precios_BC(const InventML& inv) {
    Money prices[3], withTax[3], rate = taxOf(inv);
    for (int i = 0; i < 3; ++i) {
        // Tax is added before the conversion, so both sets of prices go through the same exchange
        // step.
        prices[i] = inSecondCurrency(priceOf(inv, i + 1));
        withTax[i] = inSecondCurrency(priceWithTax(inv, i + 1));
    }
    const std::string tax = glo->idimpuesto;
    Window w("Consulta en otra moneda");
    w.group("Precios en " + dct->nombremoneda);
    for (int i = 0; i < 3; ++i) w.text(priceName(i + 1) + ":", prices[i], "n-15.2b");
    w.text(tax + ":", rate, "n6.2");
    if (dct->verpreciosconiva) {
        w.group("Precios con " + tax + " incluido");
        for (int i = 0; i < 3; ++i) w.text(priceName(i + 1) + ":", withTax[i], "n-15.2b");
    }
    w.cancel("&Salir");
    w.run();
}

// Shows the warning without testing the limit; that decision lies with the caller. For a sale of 8
// from a stock of 10, the balance is 2 and stands beside the minimum; a purchase of 8 gives 18,
// beside the maximum.
void MinMax(const InventML& inv, const Number& quantity, std::uint8_t side) {
    const Warehouses warehouses;
    qv::Decimal<3, 17> stock[5], total = totalStock(inv), moved = quantity;
    qv::Decimal<3, 17> left = side ? total - moved : total + moved, limit = side ? inv.eximinima : inv.eximaxima;
    const std::string picture = dct->maskcant;
    Window w("Máximos y mínimos");
    w.group("Existencias");
    for (int i = 0; i < 5; ++i) {
        if (warehouses.names[i] != "Desconocido") stock[i] = inv.*stockFields[i];
        w.text(warehouses.caption(i), stock[i], picture);
    }
    w.group();
    w.text("Existencia Total:", total, picture);
    w.text("Cantidad en esta transacción:", moved, picture);
    w.text("Saldo:", left, picture).tone(Tone::danger);
    w.text("Permitido:", limit, picture);
    w.text(side ? "Existencias quedarán por debajo del mínimo permitido"
                : "Existencias quedarán por arriba del máximo permitido")
        .tone(Tone::warning);
    w.cancel("&Aceptar").main();
    w.run();
}

}  // namespace shop
