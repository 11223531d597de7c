#include "data/documents/resume_question.h"

#include "data/documents/open_document.h"
#include "runtime/windows/window.h"

namespace shop {

std::string askWhichToResume(const OpenDocument& document) {
    for (const recovery::Unfinished& left : document.recoverable()) {
        const std::string count = left.lines == 1 ? "un renglón" : std::to_string(left.lines) + " renglones";
        const std::string whose = left.party.empty() ? "" : " de " + left.party + ",";
        const int answer =
            ui::choose("Quedó sin terminar un documento" + whose + " con " + count + ".|¿Desea continuar con él?",
                       "&Continuar|&Descartar|&Más tarde");
        if (answer == 1) return left.control;
        if (answer == 2) OpenDocument::forget(left.control);
    }
    return {};
}

}  // namespace shop
