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

    /** Makes the search filter this list. `reached` is called when the focus comes to the list. */
    void narrows(ui::List& rows, ui::Hook<void()> reached = {});
    void open();
    /** Whether the open search panel replaces the list's own sort orders and locator. */
    bool covers() const { return open_ && shown_ != Shown::always; }
    ui::Control& field() const { return *field_; }
    /** Removes the search's filter. Answers false when there was none. */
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
