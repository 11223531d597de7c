#pragma once
#include <functional>
#include <memory>

#include "runtime/print/pages.h"

namespace print {

/** The preview's commands besides looking. A button is shown only when its function is set. */
struct PreviewUse {
    std::function<bool()> print;            // true closes the preview
    std::function<bool()> other;            // the same after a choice of pages and output
    std::function<void()> save;             // as PDF
    std::function<bool(int object)> chose;  // a click on what this object printed; true closes the preview
    bool toFile = false;                    // `print` makes a file
    int zoom = 0;                           // percent of the real size; 0 = as wide as the window
};

/** Shows pages until the user leaves. They may still be growing. */
void preview(const std::shared_ptr<const Pages>& pages, const PreviewUse& use);

}  // namespace print
