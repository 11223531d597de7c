#pragma once
#include <string>

#include "data/tables/inventml.h"
#include "runtime/windows/window.h"

/**
 * The search panel of product lists: a pattern for one field, "*" for any letters and "?" for one, letter case free.
 * Hidden until F2 or a button asks for it. Make it where it stands, above its list:
 *
 *     ProductSearch search(w, inv, ProductSearch::all);
 *     List& rows = w.list(inv);
 *     search.narrows(rows);
 *     w.command("B&uscar", [&] { search.open(); });
 */
class ProductSearch {
  public:
    enum Fields { all, three };  // three: code, reference and description, and patterns stay as they are typed
    ProductSearch(ui::Window& w, InventML& inv, Fields fields, bool shown = false);
    ProductSearch(const ProductSearch&) = delete;

    void narrows(ui::List& rows);
    void open();
    bool isOpen() const { return open_; }

  private:
    void apply();
    void close();

    ui::Window& window_;
    InventML& inv_;
    const Fields fields_;
    const bool always_;
    bool open_;
    qv::Text<1> by_ = "C";
    qv::Text<30> text_;
    std::string pattern_;
    ui::Control *choice_, *field_;
    ui::List* rows_ = nullptr;
};

/** Rows whose field holds this text, as a condition over `text`, a variable that the view knows as BUSCADO. */
std::string holds(const char* field, const std::string& text);
