#pragma once
#include <string>

#include "data/tables/inventml.h"
#include "runtime/windows/window.h"

namespace shop {

/**
 * The search panel of product lists: a pattern for one field, "*" for any letters and "?" for one, letter case free.
 * F2 or a button opens it, and it closes when the list is reached; the search in force is told beside the control before
 * it. Make it where it stands, above its list:
 *
 *     ProductSearch search(w, inv, ProductSearch::all);
 *     List& rows = w.list(inv);
 *     search.narrows(rows);
 *     w.command("B&uscar", [&] { search.open(); });
 */
class ProductSearch {
  public:
    enum Fields { all, three };  // three: code, reference and description, and patterns stay as they are typed
    enum class Shown { onRequest, atFirst, always };
    ProductSearch(ui::Window& w, InventML& inv, Fields fields, Shown shown = Shown::onRequest);
    ProductSearch(const ProductSearch&) = delete;

    /** `reached`: what else happens when the focus comes to the list. */
    void narrows(ui::List& rows, ui::Hook<void()> reached = {});
    void open();
    /** It takes the place of the list's own orders and locator meanwhile. */
    bool covers() const { return open_ && shown_ != Shown::always; }
    ui::Control& field() const { return *field_; }
    /** All rows again. False: no search was in force. */
    bool lift();

  private:
    void apply();

    ui::Window& window_;
    InventML& inv_;
    const Fields fields_;
    const Shown shown_;
    bool open_;
    qv::Text<1> by_ = "C";
    qv::Text<30> text_;
    std::string pattern_, told_;  // in force
    ui::Hook<void()> reached_;
    ui::Control *choice_, *field_;
    ui::List* rows_ = nullptr;
};

}  // namespace shop
