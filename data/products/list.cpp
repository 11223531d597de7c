#include "data/products/list.h"

#include "data/products/attributes.h"
#include "data/tables/departml.h"
#include "runtime/store/records.h"

using namespace ui;

namespace {

struct Order {
    const char *tab, *picture;
    qv::KeyNo key;
};
constexpr Order orders[] = {{"Por código", "s15", InventML::keyinv01},
                            {"Por descripción", "s40", InventML::keyinv02},
                            {"Por referencia", "s25", InventML::keyinv05}};

const Order& orderOf(ProductBrowse::By by) { return orders[static_cast<std::size_t>(by)]; }

std::vector<Choice> tabsOf(const std::vector<ProductBrowse::By>& shown) {
    std::vector<Choice> tabs;
    for (const auto by : shown) {
        const int number = static_cast<int>(tabs.size()) + 1;
        tabs.push_back({"&" + std::to_string(number) + ") " + orderOf(by).tab, number});
    }
    return tabs;
}

}  // namespace

ProductBrowse::ProductBrowse(Label title, InventML& inv, std::vector<By> by, Panel panel, const char* name)
    : Window(title, name),
      inv_(inv),
      orders_(std::move(by)),
      tabs_(&option("Orden:", order_, tabsOf(orders_))),
      box_(&entry("&Buscar:", typed_, "s40")),
      search_(*this, inv, panel == Panel::few ? ProductSearch::three : ProductSearch::all, panel == Panel::shown),
      rows(list(inv, orderOf(orders_[0]).key)) {
    tabs_->accepted([this] { arrange(); });
    box_->wide().showIf([this] { return !search_.isOpen(); });
    for (const int leave : {key::Enter, key::Down}) box_->on(leave, [this] { focus(rows); });
    rows.rows(14).locate(typed_).typesInto(*box_);
    search_.narrows(rows);
}

void ProductBrowse::arrange() {
    typed_.clear();
    rows.view().order(orderOf(orders_[static_cast<std::size_t>(order_ - 1)]).key);
    rows.restart();
    focus(rows);
}

void ProductBrowse::icon() {
    rows.column("", {});
    rows.row([this](Style& style) { style.icon = inv_.tipinv ? "wrench" : inv_.procompuesto ? "package" : ""; });
}

void ProductBrowse::edit(Request request) { ui::edit(rows, inv_, request, form_); }

void ProductBrowse::maintained(Request request, Hook<bool(Request)> form) {
    form_ = std::move(form);
    const bool views = request == Request::View;
    add = &command("&Agregar", [this] { edit(Request::Insert); }).icon("plus").hidden(views);
    change = &command("&Modificar", [this] { edit(Request::Change); }).icon("pencil").hidden(views);
    remove = &command("&Borrar", [this] { edit(Request::Delete); }).icon("trash-2").hidden(views);
    maintain(rows, *add, *change, *remove);
}

Control& ProductBrowse::searchCommand() {
    return command("B&uscar", [this] { search_.open(); })
        .icon("search")
        .tip("Permite buscar y ordenar la lista de productos.");
}

void ProductBrowse::attributeSearches(bool only) {
    command("A&sistida", [this, only] { go(only ? AsiSearch_inv() : AsiSearch()); }).tip("Busca por un atributo");
    command("A&vanzada", [this, only] { go(only ? AdvSearch_inv() : AdvSearch()); }).tip("Busca por varios atributos");
}

void ProductBrowse::go(const std::string& code) {
    InventML wanted;
    wanted.codpro = code;
    if (!code.empty() && qv::get(wanted)) inv_ = wanted, rows.show();
    focus(rows);
}

bool ProductBrowse::run() {
    focus(rows);
    return Window::run();
}

bool anyCategory(Label complaint) {
    DepartML dep;
    if (qv::first(dep, DepartML::keydep01)) return true;
    message(complaint);
    return false;
}
