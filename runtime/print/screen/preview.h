#pragma once
#include <functional>
#include <memory>

#include "runtime/print/pages.h"

namespace print {

/** What the preview offers besides looking; without a function its button is not there. */
struct PreviewUse {
    std::function<void()> print;
    std::function<void()> save;             // as PDF
    std::function<bool(int object)> chose;  // a click on what this object printed; true closes the preview
};

/** Shows pages until the user leaves. They may still be growing. */
void preview(const std::shared_ptr<const Pages>& pages, const PreviewUse& use);

}  // namespace print
