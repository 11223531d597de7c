#pragma once
#include <memory>

#include "data/products/search.h"
#include "data/tables/inventml.h"
#include "runtime/windows/browse.h"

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

    ui::List& products(const std::vector<By>& orders, Panel panel = Panel::hidden);
    void icon();  // the column that tells kits and services
    /** Adds, changes and deletes rows with a form, as "&Agregar", "&Modificar" and "&Borrar". */
    void maintained(ui::Request request, ui::Hook<bool(ui::Request)> form);
    void searchCommand();               // "B&uscar"
    void attributeSearches(bool only);  // "&Asistida" and "A&vanzada"; only: no services
    void go(const std::string& code);   // highlights this product; an empty code or one that is gone: nothing

    bool run();

    ui::Control *add = nullptr, *change = nullptr, *remove = nullptr, *tabs = nullptr;
    qv::Decimal<3, 17> stock;  // of the row in all warehouses

  private:
    void arrange();
    void edit(ui::Request request) { ui::edit(*rows_, inv_, request, form_); }

    InventML& inv_;
    std::vector<By> orders_;
    std::int32_t order_ = 1;
    qv::Text<60> typed_;
    ui::Hook<bool(ui::Request)> form_;
    std::unique_ptr<ProductSearch> search_;
    ui::Control* box_ = nullptr;
    ui::List* rows_ = nullptr;
};

/** Said before a window of products opens: without a category there can be none. */
bool anyCategory(ui::Label complaint = "No posee departamentos definidos, No se pueden crear productos.");
