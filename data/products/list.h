#pragma once
#include <memory>

#include "data/products/search.h"
#include "data/tables/inventml.h"
#include "runtime/windows/browse.h"

namespace shop {

/**
 * A list of products or services with its orders, a field that finds the row typed, and the search panel. The window says
 * where it stands, and adds columns and commands:
 *
 *     ProductBrowse w("Productos", inv);
 *     List& rows = w.products({By::code, By::name, By::reference});
 *     rows.column("Código", inv.codpro);
 *     w.cancel("&Salir");
 *     w.run();
 */
class ProductBrowse : public ui::Window {
  public:
    enum class By : char { code, name, reference };
    enum class Panel : char { hidden, shown, few };  // few: hidden, with the three fields that are searched most

    ProductBrowse(ui::Label title, InventML& inv, const char* name = __builtin_FUNCTION())
        : Window(title, name), inv_(inv) {}

    /**
     * Replaces the usual captions of the sort orders, such as "&1) Por código". Call it before the orders are added.
     */
    void nameOrders(std::vector<std::string> names) { orderNames_ = std::move(names); }
    /** Adds the choice of sort order, for windows where it does not stand right above the list. */
    ui::Control& orders(const std::vector<By>& by, ui::Label caption = "Orden:");
    /** Adds the list of products. `reached` is called when the focus comes to it. */
    ui::List& products(const std::vector<By>& by, Panel panel = Panel::hidden, ui::Hook<void()> reached = {});
    /** Tells the list that few products match, so it sorts them instead of walking a key past all the others. */
    void sparse();
    void icon();  // the column that tells kits and services
    /** Adds, changes and deletes rows with a form, as "&Agregar", "&Modificar" and "&Borrar". */
    void maintained(ui::Request request, ui::Hook<bool(ui::Request)> form);
    ui::Control& searchCommand();      // "B&uscar"
    void attributeSearches();          // "Asistida" and "Avanzada", for products
    void go(const std::string& code);  // highlights this product; an empty code or one that is gone: nothing

    /** A command that shows something about the highlighted row. The keyboard is in the list afterwards. */
    ui::Control& about(ui::Label caption, void (*show)(const std::string& product));

    void reorder();  // by the order that is chosen now

    /** Makes a scan lead to its product, whatever the order and the search. The figure typed before is stored first. */
    void followScans();

    /** Runs the window. The focus starts in the list or the open search panel, unless another control is given. */
    bool run(ui::Control* first = nullptr);

    ui::Control *add = nullptr, *change = nullptr, *remove = nullptr;
    qv::Decimal<3, 17> stock;  // of the row in all warehouses

  private:
    void edit(ui::Request request);
    bool highlights(const InventML& wanted);

    InventML& inv_;
    std::vector<By> orders_;
    std::vector<std::string> orderNames_;
    std::int32_t order_ = 1;
    bool sparse_ = false;
    qv::Text<60> typed_;
    ui::Hook<bool(ui::Request)> form_;
    std::unique_ptr<ProductSearch> search_;
    ui::Control *tabs_ = nullptr, *box_ = nullptr;
    ui::List* rows_ = nullptr;
};

/** Whether any category exists, since a product needs one. If not, it shows the complaint. */
bool anyCategory(ui::Label complaint = "No posee departamentos definidos, No se pueden crear productos.");

}  // namespace shop
