/*
 * Shows and edits the rows that hang on a product: attributes, replacements and equivalents as
 * pages of its form, and the components of a kit in a window of their own. The lists run over
 * vectors in memory that the caller owns. Edits carries a row from the list through a small form
 * and back into the vector, then reloads the list. The kit window also recalculates its sums after
 * each command. When the request is View, the buttons that change rows are hidden.
 */
#include "inventory/windows/attached_pages.h"

#include <algorithm>

#include "data/company/session.h"
#include "data/money.h"
#include "data/products/alternatives.h"
#include "data/products/attributes.h"
#include "data/products/fields.h"
#include "data/products/picker.h"
#include "data/products/stock.h"
#include "data/users/permissions.h"
#include "runtime/store/records.h"
#include "runtime/windows/browse.h"

using namespace ui;

namespace shop::inventory {

namespace {

/** What the buttons below a list of rows in memory do with the highlighted one. */
template <class Row>
struct Edits {
    // Window, list and rows are held by reference and must outlive this object. The product pages
    // make one at each button press; the kit window keeps one while it runs.
    Window& w;
    List& rows;
    Attached<Row>& attached;
    Hook<bool(Request, Row&)> form;

    // Uses the position in the list as index into the vector, so a row must be highlighted. The
    // reference ends when a row is added or erased.
    Row& highlighted() { return attached.rows[static_cast<std::size_t>(rows.row())]; }
    void backToList() {
        rows.reload();
        w.focus(rows);
    }
    void add() {
        Row added;
        // A cancelled form leaves the vector as it was; the new row enters it only once accepted.
        if (!form(Request::Insert, added)) return backToList();
        attached.rows.push_back(added);
        backToList();
        rows.go(-1);
    }
    void change() {
        // The form works on a copy, so that cancelling leaves the stored row untouched.
        Row edited = highlighted();
        if (form(Request::Change, edited)) highlighted() = edited;
        backToList();
    }
    void remove() {
        if (ask("¿Desea borrar este registro?")) attached.rows.erase(attached.rows.begin() + rows.row());
        backToList();
    }
};

}  // namespace

// The lists and buttons keep references to the members and to `inv` and `with`, so this object and
// both of those must live as long as the window runs. The pages are added in the order of the
// numbers in their captions.
AttachedPages::AttachedPages(Window& w, Request request, InventML& inv, ProductDetails& with)
    : w_(w), views_(request == Request::View), inv_(inv), with_(with) {
    addAttributes();
    if (request == Request::Change) values_->on(key::Esc, [this] { w_.close(); });  // the form, and not only its page
    addOthers("&4) Reemplazos", "Reemplazo", with.replacements, prr_, &ProdReemplazos::codreemplazo, replacement_,
              Update_Reemplazo_INV);
    addOthers("&5) Equivalencias", "Equivalencia", with.equivalents, pre_, &ProdEquivalencias::codequivalencia,
              equivalent_, Update_Equivalencias_INV);
}

/** Adds the page of attributes. The category defines which exist; a product only has values. */
void AttachedPages::addAttributes() {
    w_.tab("&3) Atributos del producto");
    w_.group();
    w_.text("Código:", inv_.codpro);
    w_.text("Unidad:", inv_.unidad).beside();
    w_.text("Descripción:", inv_.descrip1);
    // An empty second or third description takes up no line. The lambda copies `line`, because the
    // loop variable is gone by the time it is asked.
    for (qv::Variable line : {qv::Variable(inv_.descrip2), qv::Variable(inv_.descrip3)})
        w_.text("", line).showIf([line] { return !line.empty(); });
    values_ =
        &w_.list(pca_, with_.attributes.rows).rows(8).empty("«Aplicar» trae los atributos de su " + categoryCaption(1));
    // The rows of the product hold only the id and the value; the label is joined from the
    // attribute's definition.
    values_->view().join(atr_, {{atr_.id, pca_.id}});
    values_->column("Código", pca_.id, "n06b").column("Etiqueta", atr_.etiqueta).column("Valor", pca_.valor, "s60");
    const auto form = [](Request request, AtributosxProducto& pca) {
        return UpdateAtributosxProducto(request, pca, false);
    };
    // Builds the Edits at the moment of the press, so the callbacks keep nothing that ends with
    // this method.
    const auto edits = [this, form] { return Edits<AtributosxProducto>{w_, *values_, with_.attributes, form}; };
    addButtons(
        *values_, [edits] { edits().add(); }, [edits] { edits().change(); },
        [this, form] {
            // Deletion goes through the form with the list's own row buffer, not through
            // Edits::remove() as on the other two pages.
            form(Request::Delete, pca_);
            w_.focus(*values_);
        });
    auto& applying = w_.button("A&plicar", [this] { apply(); }).icon("list-plus").beside().hidden(views_);
    applying.tip("Trae los atributos definidos para su " + categoryCaption(1));
}

// Takes the attributes defined for the product's category. The list is reloaded and focused
// whatever the answer was.
void AttachedPages::apply() {
    if (ask("Está Ud. seguro de aplicar los atributos definidos para " + categoryCaption(1), true))
        with_.addAttributes(inv_.codpro, inv_.codigo);
    values_->reload();
    w_.focus(*values_);
}

// One page for both kinds of related product. `other` points to the member of Row that holds the
// other product's code, and the join through it fills `named`, from which the description is
// shown.
template <class Row>
void AttachedPages::addOthers(const char* tab, const char* heading, Attached<Row>& of, Row& row,
                              qv::Text<15> Row::* other, InventML& named,
                              bool (*update)(Request, Row&, const InventML&)) {
    w_.tab(tab);
    List& rows = w_.list(row, of.rows).rows(12);
    rows.view().join(named, {{named.codpro, row.*other}});
    rows.empty("«Agregar» pone el primero");
    rows.column(heading, row.*other).column("Descripción", named.descrip1);
    const auto edits = [this, &rows, &of, update] {
        // Adapts `update`, which also needs the product being edited, to the two arguments that
        // Edits passes.
        return Edits<Row>{w_, rows, of,
                          [this, update](Request request, Row& edited) { return update(request, edited, inv_); }};
    };
    addButtons(rows, [edits] { edits().add(); }, [edits] { edits().change(); }, [edits] { edits().remove(); });
}

// The buttons are created first and hidden when viewing; maintain() then ties all three to the
// list.
void AttachedPages::addButtons(List& rows, Hook<void()> adds, Hook<void()> changes, Hook<void()> removes) {
    auto& add = w_.button("A&gregar", std::move(adds));  // "&Aceptar" has the letter
    auto& change = w_.button("&Modificar", std::move(changes));
    auto& remove = w_.button("&Borrar", std::move(removes));
    add.icon("plus").hidden(views_);
    change.icon("pencil").beside().hidden(views_);
    remove.icon("trash-2").beside().hidden(views_);
    maintain(rows, add, change, remove);
}

// Kits

namespace {

/** Whether a product can be a component of this kit. */
qv::Verdict checkComponent(const InventML& kit, const std::string& part) {
    // The order matters: the product is read only when a code was given, and its flags count only
    // when it was found. Refusing composed products, and the kit itself, keeps kits one level
    // deep. An empty text means accepted.
    if (part.empty()) return "No ha indicado el código del producto.";
    const InventML inv = productCoded(part);
    if (!inv.rid) return "El producto seleccionado no existe.";
    if (inv.procompuesto || inv.rid == kit.rid) return "El producto seleccionado es compuesto.";
    return isOpenProduct(inv) ? "El producto seleccionado es generico." : "";
}

bool UpdateProPro(Request request, ProPro& rpp, const InventML& kit, const std::vector<ProPro>& parts) {
    // Either of the two quick settings, for purchases or for sales, selects the quick product list
    // for the lookup.
    const bool fast = dct->rap_compras || dct->rap_ventas, adding = request == Request::Insert;
    InventML inv;
    Form w("Componente", request, rpp);
    auto& code = w.entry("Código Componente:", rpp.codpropro);
    code.lookup(inv, fast ? SeleccInventarioAliasEstandarINV_RAPIDA : SeleccInventarioAliasEstandarINV);
    auto& quantity = w.entry("Cantidad:", rpp.cantidad, dct->maskcant);
    // Returns true when the component can't be taken. A new one is sent back to the code field;
    // for an existing one there is only a message. Duplicates are looked for only when adding,
    // since a row being changed is itself among `parts` and would match.
    const auto refused = [&] {
        qv::Verdict verdict = checkComponent(kit, rpp.codpropro);
        const auto same = [&](const ProPro& part) { return part.codpropro == rpp.codpropro; };
        if (verdict.ok() && adding && std::ranges::any_of(parts, same))
            verdict = "El producto seleccionado ya es componente.";
        if (verdict.ok()) return false;
        if (adding)
            w.refuse(code, verdict.why());
        else
            message(verdict.why());
        return true;
    };
    // Checks a new code as soon as the user moves on to the quantity, but not when he is going
    // back. Saving checks once more.
    quantity.selected([&] {
        if (!w.back() && adding) refused();
    });
    w.save("&Aceptar", [&] {
        // Copies the kind of product into the row, where the list of components reads it to choose
        // the icon.
        rpp.tipinv = inv.tipinv;
        return !refused();
    });
    w.cancel("&Salir");
    return w.run();
}

// The group of costs appears only for users who may see them; the prices are shown to everybody.
// The fields stay bound to `sums`, so its owner updates the display by assigning to it.
void addSums(Window& w, KitSums& sums) {
    w.band();
    if (may::seeCosts()) {
        w.group("Costos");
        w.text("Anterior:", sums.costoant, "n-15.2");
        w.text("Promedio:", sums.costopro, "n-15.2");
        w.text("Actual:", sums.costoact, "n-15.2");
        w.column();
    }
    w.group("Precios");
    for (int i = 0; i < 3; ++i) w.text(priceName(i + 1) + ":", sums.precio[i], "n-15.2");
}

}  // namespace

void ProPro_Brw(Request request, const InventML& kit, Attached<ProPro>& parts) {
    const bool views = request == Request::View;
    // These variables are the buffers behind the columns. They are filled again for each row and
    // must live until run() returns.
    ProPro rpp;
    InventML inv;
    std::string name;
    KitSums sums = kitSums(parts.rows);
    Money price[3];
    Window w("Componentes");
    List& rows = w.list(rpp, parts.rows).rows(10);
    rows.view().sort({{rpp.codpropro}}).join(inv, {{inv.codpro, rpp.codpropro}});
    rows.empty("«Agregar» pone el primer componente");
    rows.column("", {}).column("Código", rpp.codpropro).column("Descripción", name).width(40);
    rows.column("Cantidad", rpp.cantidad, dct->maskcant);
    for (int i = 0; i < 3; ++i) rows.column(priceName(i + 1), price[i], "n-15.2").width(10);
    // Prices are those of the quantity, not of one piece: a price of 10 with a quantity of 2 shows
    // 20. A component whose product is not found still gets a row, with a substitute name and no
    // price of its own.
    rows.row([&](Style& style) {
        style.icon = rpp.tipinv ? "wrench" : "package";
        name = inv.rid ? inv.descrip1.str() : "Producto Desconocido";
        for (int i = 0; i < 3; ++i) price[i] = inv.rid ? priceOf(inv, i + 1) * rpp.cantidad : qv::Number();
    });
    addSums(w, sums);
    Edits<ProPro> edits{w, rows, parts,
                        [&](Request wanted, ProPro& part) { return UpdateProPro(wanted, part, kit, parts.rows); }};
    // Wraps each command so that the sums are recalculated after it, even if it was cancelled.
    // `work` is copied because the parameter ends with this call, while `sums` and `parts` outlive
    // the window.
    const auto command = [&](Label caption, Label icon, auto work) -> Control& {
        const auto pressed = [&, work] {
            work();
            sums = kitSums(parts.rows);
        };
        return w.command(caption, pressed).icon(icon).hidden(views);
    };
    auto& add = command("&Agregar", "plus", [&] { edits.add(); });
    auto& change = command("&Modificar", "pencil", [&] { edits.change(); });
    auto& remove = command("&Borrar", "trash-2", [&] { edits.remove(); });
    maintain(rows, add, change, remove);
    w.cancel("&Salir");
    w.focus(rows);
    w.run();
}

}  // namespace shop::inventory
