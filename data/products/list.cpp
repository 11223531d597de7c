#include "data/products/list.h"

#include "data/products/attributes.h"
#include "data/products/details.h"
#include "data/tables/departml.h"
#include "runtime/store/records.h"

using namespace ui;

namespace {

struct Order {
    const char* tab;
    qv::KeyNo key;
};
constexpr Order orders[] = {{"Por código", InventML::keyinv01},
                            {"Por descripción", InventML::keyinv02},
                            {"Por referencia", InventML::keyinv05}};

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

List& ProductBrowse::products(const std::vector<By>& by, Panel panel) {
    orders_ = by;
    tabs = &option("Orden:", order_, tabsOf(by)).accepted([this] { arrange(); });
    box_ = &entry("&Buscar:", typed_, "s40").wide().showIf([this] { return !search_->isOpen(); });
    search_ = std::make_unique<ProductSearch>(
        *this, inv_, panel == Panel::few ? ProductSearch::three : ProductSearch::all, panel == Panel::shown);
    rows_ = &list(inv_, orderOf(by[0]).key).rows(14).locate(typed_);
    rows_->view().need({inv_.codpro, inv_.descrip1, inv_.codref, inv_.codigo, inv_.grupoinv, inv_.lineainv,
                        inv_.codigoprov, inv_.tipinv, inv_.procompuesto, inv_.marca, inv_.conteo1, inv_.existencia,
                        inv_.existencia2, inv_.existencia3, inv_.existencia4, inv_.existencia5});
    for (const int leave : {key::Enter, key::Down}) box_->on(leave, [this] { focus(*rows_); });
    search_->narrows(*rows_);
    return *rows_;
}

void ProductBrowse::arrange() {
    typed_.clear();
    rows_->view().order(orderOf(orders_[static_cast<std::size_t>(order_ - 1)]).key);
    rows_->restart();
    focus(*rows_);
}

void ProductBrowse::icon() {
    rows_->column("", {});
    rows_->row([this](Style& style) {
        style.icon = inv_.tipinv ? "wrench" : inv_.procompuesto ? "package" : "";
        stock = totalStock(inv_);
    });
}

void ProductBrowse::maintained(Request request, Hook<bool(Request)> form) {
    form_ = std::move(form);
    const bool views = request == Request::View;
    add = &command("&Agregar", [this] { edit(Request::Insert); }).icon("plus").hidden(views);
    change = &command("&Modificar", [this] { edit(Request::Change); }).icon("pencil").hidden(views);
    remove = &command("&Borrar", [this] { edit(Request::Delete); }).icon("trash-2").hidden(views);
    maintain(*rows_, *add, *change, *remove);
    rows_->typesInto(*box_);
}

void ProductBrowse::searchCommand() {
    command("B&uscar", [this] { search_->open(); })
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
    if (!code.empty() && qv::get(wanted)) inv_ = wanted, rows_->show();
    focus(*rows_);
}

bool ProductBrowse::run() {
    focus(*rows_);
    return Window::run();
}

bool anyCategory(Label complaint) {
    DepartML dep;
    if (qv::first(dep, DepartML::keydep01)) return true;
    message(complaint);
    return false;
}
