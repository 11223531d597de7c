#include "data/documents/leaving.h"

#include "runtime/store/records.h"
#include "runtime/windows/window.h"

namespace shop {

bool discardOnLeaving(OpenDocument& document) {
    try {
        document.discard();
    } catch (const qv::DbError& error) {
        if (error.kind == qv::Fail::refused) {
            ui::showError(error, "", ui::Icon::warning);
            return false;
        }
        // The window may close: the document is offered again after the next start.
        qv::logError("Documento sin descartar", error);
    }
    return true;
}

}  // namespace shop
