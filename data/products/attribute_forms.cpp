/*
 * Holds the windows that define the attributes of a category and that edit the value a product has
 * for one of them. The list shows the attributes of one chosen category and opens the definition
 * form, which checks and normalizes a default date before it stores anything. The form for a
 * product's value shows either a plain entry or a choice from a table, depending on the
 * attribute's kind. It writes to the database only if its caller asks for that.
 */
#include "data/company/session.h"
#include "data/lookups/lookups.h"
#include "data/products/attributes.h"
#include "data/tables/atributos.h"
#include "data/tables/atributosxproducto.h"
#include "data/tables/departml.h"
#include "data/tables/tabdetalle.h"
#include "data/tables/tabheader.h"
#include "runtime/store/records.h"
#include "runtime/values/picture.h"
#include "runtime/values/typed_value.h"
#include "runtime/windows/browse.h"

using namespace ui;

namespace shop {

namespace {

const std::vector<Choice> kinds{{"Numérico", "N"}, {"Alfanumérico", "A"}, {"Fecha", "F"}, {"Tabla", "T"}};

// A letter outside the table gives an empty word.
const char* kindOf(const AtributosxProducto& pca) {
    constexpr std::pair<const char*, const char*> names[] = {
        {"N", "Numerico"}, {"A", "Alfanumerico"}, {"F", "Fecha"}, {"T", "Tabla"}};
    for (const auto& [letter, name] : names)
        if (pca.tipo == letter) return name;
    return "";
}

/** The digits in which the default of a date is stored, however it was typed. Empty: it is no date. */
std::string dateDigits(const std::string& typed) {
    // Two readings are tried, the text that attributeText() makes of a date and the text as typed.
    // The first that gives a day wins; if neither does, the result is empty.
    for (const std::string& text : {attributeText("F", typed), typed}) {
        qv::Value day;
        if (!qv::Picture("d06").read(text, day) || day.empty()) continue;
        std::string digits = qv::show(day, "d06");
        std::erase(digits, '/');
        return digits;
    }
    return {};
}

}  // namespace

bool UpdateAtributos(Request request, Atributos& atr) {
    // A definition belongs to a category, so without one the form does not open at all.
    if (atr.codigo.empty()) {
        message("No ha seleccionado el código de " + dct->nomcat1, Icon::warning, "Mensaje de Advertencia");
        return false;
    }
    DepartML dep;
    TabHeader hta;
    if (request == Request::Insert && atr.tipo.empty()) atr.tipo = "N";
    const auto isTable = [&] { return atr.tipo == "T"; };
    Form w("Atributos", request, atr);
    w.entry(dct->nomcat1 + ":", atr.codigo).lookup(dep, SelecDepartamentos).locked();
    w.entry("Código Atributo:", atr.id, "n06b").locked().hidden(request == Request::Insert);
    w.entry("&Etiqueta:", atr.etiqueta).needed("No ha indicado el nombre de la etiqueta.");
    w.check("¿ Se usa como argumento de búsqueda en facturación?", atr.busquedas);
    w.option("&Tipo Dato", atr.tipo, kinds).accepted([&] {
        // Only the kind "T" refers to a table. Clearing the code keeps a hidden one from being
        // stored with another kind.
        if (!isTable()) atr.codorgh.clear();
    });
    w.entry("Ta&bla:", atr.codorgh, "s4").lookup(hta, SeleccionarTabla).required().showIf(isTable);
    w.entry("&Valor por defecto:", atr.valdefecto1)
        .tip("Una fecha, como 31/12/2025; de una tabla, el código del valor");
    w.inUse("Hay productos con valores de este atributo, no puede eliminarse.");
    // Taken before the form can change it. An old default that is no date may stay as long as
    // nobody touches it; otherwise no other field of that attribute could be saved. If the kind
    // was another one before, this is empty, and a text left from that kind is checked like a new
    // one.
    const std::string storedDate = atr.tipo == "F" ? atr.valdefecto1.str() : "";
    w.save("&Aceptar", [&] {
        if (atr.tipo == "F" && !atr.valdefecto1.empty()) {
            const std::string digits = dateDigits(atr.valdefecto1);
            const bool isWrong = digits.empty() && atr.valdefecto1 != storedDate;
            // Returning here comes before any writing, so a refused date leaves the stored
            // definition as it was.
            if (isWrong && !w.passes({qv::whyRefused("", "d06", {}), atr.valdefecto1})) return false;
            // A stored text that is no date gives no digits and is kept, not emptied.
            if (!digits.empty()) atr.valdefecto1 = digits;
        }
        if (request == Request::Insert)
            addAttribute(atr);
        else
            changeAttribute(atr);
        return true;
    });
    w.cancel("&Salir");
    return w.run();
}

void Atributos_Brw() {
    DepartML dep;
    Atributos atr;
    std::string category = "Seleccione con F2";
    Browse w("Atributos por producto", Request::Change, atr, Atributos::keycam02, UpdateAtributos);
    // The list is limited by the current value of dep.codigo, which is empty until a category is
    // chosen.
    w.rows.column("Código Atributo", atr.id, "n06b").only(atr.codigo, dep.codigo);
    w.rows.column("Etiqueta", atr.etiqueta)
        .empty("F2 selecciona " + dct->nomcat1 + "; «Agregar» le define un atributo");
    w.rows.column("Tipo", atr.tipo).words(kinds).width(14);
    w.text(dct->nomcat1 + ":", category).wide();
    auto& other = w.command("Seleccionar " + dct->nomcat1 + "...", [&] {
        if (SelecDepartamentos(Request::Select, dep)) category = dep.codigo + "  " + dep.nombre;
        // Reads the list again, since the choice has changed the code that limits it.
        w.rows.restart();
        w.focus(w.rows);
    });
    other.icon("search");
    w.rows.on(key::F2, [&] { w.post(other); });
    w.exitButton.caption("&Cerrar");
    w.run();
}

// With `store` false the new value stays in pca, and writing it is left to the caller.
bool UpdateAtributosxProducto(Request request, AtributosxProducto& pca, bool store) {
    if (request == Request::Insert || request == Request::Delete) {
        message("Los atributos de un producto se definen en su " + dct->nomcat1 +
                ".|«Aplicar» trae los que le falten.");
        return false;
    }
    Atributos atr;
    atr.id = pca.id;
    // If the definition is gone, the record is cleared and the form opens with an empty label.
    qv::getOrClear(atr);
    TabDetalle dta;
    std::string kind = kindOf(pca);
    const bool table = pca.tipo == "T";
    Form w("Atributos", request, pca);
    if (table) {
        w.group(atr.etiqueta);
        // Only the details of the table named in pca.codorgh can be chosen.
        w.entry("&Detalle Tabla:", pca.codorgd)
            .lookup(dta, SeleccDetalleTabla, dta.codorgd, dta.descrip)
            .within(dta.codorgh, pca.codorgh);
    } else {
        w.entry(atr.etiqueta + ":", pca.valor);
    }
    w.text("Tipo de Dato:", kind);
    w.save("&Aceptar", [&] {
        // The value of a table attribute is kept twice: as the code of the detail and as its text.
        // The text is renewed at each saving, because the searches compare `valor`, not the code.
        if (table) pca.valor = attributeText("T", pca.codorgd, pca.codorgh);
        if (store) qv::update(pca);
    });
    w.cancel("&Salir");
    return w.run();
}

}  // namespace shop
