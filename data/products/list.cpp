/*
 * Builds a browse window from a choice of sort order, an entry that locates rows, a search panel
 * and the list itself. products() creates the list, the entry and the panel, so methods that touch
 * them have to come after it, while orders() may come before. The caller's product record doubles
 * as the buffer of the highlighted row, and commands, edits and scans all work through it. Edits,
 * scans and attribute searches end in go(), which moves the highlight to a code.
 */
#include "data/products/list.h"

#include "data/products/attributes.h"
#include "data/products/details.h"
#include "data/products/fields.h"
#include "data/tables/departml.h"
#include "runtime/store/records.h"
#include "runtime/windows/list_orders.h"
#include "runtime/windows/scanner.h"
#include "runtime/windows/window_options.h"

using namespace ui;

namespace shop {

namespace {

struct Order {
    const char* tab;
    qv::KeyNo key;
    const char* sorted;  // the same order, as no key has it
};
// Indexed by the value of By, so the entries must keep the order code, name, reference.
constexpr Order orders[] = {{"Por código", InventML::keyinv01, "CODPRO,DESCRIP1"},
                            {"Por descripción", InventML::keyinv02, "DESCRIP1,CODPRO"},
                            {"Por referencia", InventML::keyinv05, "CODREF,CODPRO"}};

const Order& orderOf(ProductBrowse::By by) { return orders[static_cast<std::size_t>(by)]; }

// Numbers the tabs by position, not by the value of By: for {name, reference} the result is "&1)
// Por descripción" and "&2) Por referencia". If names are given, there must be one for each order
// shown.
std::vector<Choice> tabsOf(const std::vector<ProductBrowse::By>& shown, const std::vector<std::string>& names) {
    std::vector<Choice> tabs;
    for (const auto by : shown) {
        const int number = static_cast<int>(tabs.size()) + 1;
        const std::string usual = "&" + std::to_string(number) + ") " + orderOf(by).tab;
        tabs.push_back({names.empty() ? usual : names[tabs.size()], number});
    }
    return tabs;
}

}  // namespace

Control& ProductBrowse::orders(const std::vector<By>& by, Label caption) {
    orders_ = by;
    tabs_ = &option(caption, order_, tabsOf(by, orderNames_));
    // The handler uses rows_, which products() sets later, so that has to be called before the
    // window runs.
    return tabs_->accepted([this] {
        reorder();
        if (key() != key::Left && key() != key::Right) focus(*rows_);  // the arrows go on choosing
    });
}

List& ProductBrowse::products(const std::vector<By>& by, Panel panel, Hook<void()> reached) {
    using Shown = ProductSearch::Shown;
    // Looks at search_ only when it is called, since the panel is created a few lines further
    // down.
    const auto uncovered = [this] { return !search_->covers(); };
    if (!tabs_) orders(by).showIf(uncovered);
    box_ = &entry("&Buscar:", typed_, "s40").wide().showIf(uncovered).tip("Indique el valor a buscar.");
    search_ =
        std::make_unique<ProductSearch>(*this, inv_, panel == Panel::few ? ProductSearch::three : ProductSearch::all,
                                        panel == Panel::shown ? Shown::atFirst : Shown::onRequest);
    // Starts with the first order, matching the initial order_ of 1, so `by` must not be empty. If
    // orders() was called earlier, pass the same orders here, because reorder() goes by that
    // earlier list.
    rows_ = &list(inv_, orderOf(by[0]).key).rows(14).locate(typed_);
    rows_->view().need({inv_.codpro, inv_.descrip1, inv_.codref, inv_.codigo, inv_.grupoinv, inv_.lineainv,
                        inv_.codigoprov, inv_.tipinv, inv_.procompuesto, inv_.marca, inv_.conteo1, inv_.existencia,
                        inv_.existencia2, inv_.existencia3, inv_.existencia4, inv_.existencia5});
    orderedBy(*rows_, *tabs_);
    for (const int leave : {key::Enter, key::Down}) box_->on(leave, [this] { focus(*rows_); });
    search_->narrows(*rows_, std::move(reached));
    return *rows_;
}

void ProductBrowse::reorder() {
    typed_.clear();
    // The choice counts from 1: with the orders {code, reference}, choice 2 takes orders_[1],
    // which is the reference.
    const Order& order = orderOf(orders_[static_cast<std::size_t>(order_ - 1)]);
    rows_->view().order(order.key);
    if (sparse_) rows_->view().order(order.sorted);
    rows_->restart();
}

void ProductBrowse::sparse() {
    // Set before reorder() so that it takes effect at once. The list and its orders must exist by
    // then.
    sparse_ = true;
    reorder();
}

void ProductBrowse::icon() {
    rows_->column("", {});
    rows_->row([this](Style& style) {
        // A service gets the wrench even if it is also marked as a kit. The stock is worked out
        // here for each row, and nowhere else in this class, so a window that shows it has to call
        // icon().
        style.icon = inv_.tipinv ? "wrench" : inv_.procompuesto ? "package" : "";
        stock = totalStock(inv_);
    });
}

void ProductBrowse::maintained(Request request, Hook<bool(Request)> form) {
    form_ = std::move(form);
    // When only viewing, the three commands are still created but hidden, so the pointers are set
    // either way.
    const bool views = request == Request::View;
    add = &command("&Agregar", [this] { edit(Request::Insert); }).icon("plus").hidden(views);
    change = &command("&Modificar", [this] { edit(Request::Change); }).icon("pencil").hidden(views);
    remove = &command("B&orrar", [this] { edit(Request::Delete); }).icon("trash-2").hidden(views);
    maintain(*rows_, *add, *change, *remove);
    rows_->typesInto(*box_);
}

void ProductBrowse::edit(Request request) {
    std::string stored;
    ui::edit(*rows_, inv_, request, [&](Request wanted) {
        const bool done = form_(wanted);
        // Only a completed insert leaves a code here. After a change, a deletion or a cancelled
        // insert it stays empty, and go() merely returns the focus to the list.
        if (done && wanted == Request::Insert) stored = inv_.codpro;
        return done;
    });
    go(stored);
}

Control& ProductBrowse::searchCommand() {
    auto& search = command("B&uscar", [this] { search_->open(); });
    return search.icon("search").tip("Permite buscar y ordenar la lista de productos.|[F2]");
}

void ProductBrowse::attributeSearches() {
    // Depends on `add`, so maintained() must be called first in windows that have both.
    const char* const assisted = add ? "Asis&tida" : "&Asistida";  // "&Agregar" has the letter
    command(assisted, [this] { go(AsiSearch_inv()); }).icon("tag").tip("Busca por un atributo");
    command("A&vanzada", [this] { go(AdvSearch_inv()); }).icon("tags").tip("Busca por varios atributos");
}

void ProductBrowse::go(const std::string& code) {
    focus(*rows_);
    const InventML wanted = productCoded(code);
    if (code.empty() || !wanted.rid) return;
    // Tries a second time only if there was a search to lift; otherwise the highlight is left
    // where show() put it.
    if (!highlights(wanted) && search_->lift()) highlights(wanted);  // the search hid it
}

void ProductBrowse::followScans() {
    // Captured by value below, because the scan handlers go on being used after this function has
    // returned.
    const auto isProduct = [](const std::string& scan) { return productCoded(scan).rid != 0; };
    addsScans(*this, isProduct, [this, isProduct](const std::string& scan) {
        if (!isProduct(scan)) return loseScan(*this, "Ningún producto tiene el código " + withoutMnemonic(scan) + ".");
        typed_.clear();
        go(scan);
    });
}

bool ProductBrowse::highlights(const InventML& wanted) {
    // show() works from the record, so the wanted product is put there first. It may end on
    // another row, hence the comparison of record numbers.
    inv_ = wanted;
    rows_->show();
    return rows_->any() && inv_.rid == wanted.rid;  // an empty list leaves the record alone
}

Control& ProductBrowse::about(Label caption, void (*show)(const std::string&)) {
    auto& button = command(caption, [this, show] {
        // The code is read when the command is used, so it is that of the row highlighted at that
        // moment.
        show(inv_.codpro);
        focus(*rows_);
    });
    return button.enableIf([this] { return rows_->any(); });
}

bool ProductBrowse::run(Control* first) {
    // A control given by the caller wins, then the field of an open search panel, then the list.
    focus(first ? *first : search_->covers() ? search_->field() : *rows_);
    return Window::run();
}

bool anyCategory(Label complaint) {
    DepartML dep;
    if (qv::first(dep, DepartML::keydep01)) return true;
    message(complaint);
    return false;
}

}  // namespace shop
