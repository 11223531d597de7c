/*
 * Guards the moments when a document's window closes, a save has just succeeded or a form drops
 * its serials. Database errors caught on the way are shown or logged instead of reaching the
 * window.
 */
#include "data/documents/leaving.h"

#include "runtime/store/records.h"
#include "runtime/windows/window.h"

namespace shop {

namespace {

std::vector<std::string> serialsOf(const Line& line) {
    std::vector<std::string> serials = line.serials;
    for (const Line& part : line.parts) serials.insert(serials.end(), part.serials.begin(), part.serials.end());
    return serials;
}

}  // namespace

bool discardOnLeaving(OpenDocument& document) {
    try {
        document.discard();
    } catch (const qv::DbError& error) {
        // OpenDocument::discard refuses when it finds the document stored after a lost connection,
        // so the window has to stay open.
        if (error.kind == qv::Fail::refused) {
            ui::showError(error, "", ui::Icon::warning);
            return false;
        }
        // The window may close: the document is offered again after the next start.
        qv::logError("Documento sin descartar", error);
    }
    return true;
}

void afterSaving(const std::string& number, const std::function<void()>& step) {
    try {
        step();
    } catch (const qv::DbError& error) { tellStored(number, error); }
}

void tellStored(const std::string& number, const std::exception& error) {
    ui::showError(error, "El documento " + number + (number.empty() ? "" : " ") + "está guardado.|" + error.what(),
                  ui::Icon::warning);
}

bool mayDropSerials(const Line& before, const Line& now) {
    const std::vector<std::string> serials = serialsOf(now);
    // The order counts too: A, B before and B, A now brings up the question, while an unchanged
    // list or an empty one does not.
    return serials.empty() || serials == serialsOf(before) ||
           ui::ask("Los seriales indicados en este renglón no se guardarán.|¿Desea descartarlos?");
}

}  // namespace shop
