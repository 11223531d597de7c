/*
 * Sends text and amounts to a customer display by starting the station's display program with one
 * slash-separated argument. The free functions gather the settings and do nothing unless visor is
 * 1.
 */
#include "data/devices/pole_display.h"

#include "data/company/amount_text.h"
#include "data/company/session.h"
#include "data/company/station_file.h"
#include "runtime/host/files.h"
#include "runtime/host/programs.h"

namespace shop {

/** Blanks control characters and "/", which separates the fields of the display's message. */
static std::string plain(std::string_view words) {
    // Cuts to 40 before blanking, then trims the end. The cast keeps bytes above 127 from looking
    // negative and being blanked.
    std::string text(qv::first(words, 40));
    for (char& c : text)
        if (c == '/' || c == 127 || static_cast<unsigned char>(c) < ' ') c = ' ';
    return std::string(qv::clip(text));
}

void PoleDisplay::show(const qv::Number& amount, std::string_view text) const {
    // Amounts are shown only for decimalMark 0 or 1, which select the picture used below.
    if (program.empty() || decimalMark > 1) return;
    const std::string figure = amountText(amount, decimalMark ? "n12.`2" : "n12.2");
    host::start(host::toPath(program), {"Muestra/" + figure + "/" + plain(port) + "/" + plain(text)});
}

void PoleDisplay::showIdle(std::string_view line1, std::string_view line2) const {
    if (program.empty()) return;
    host::start(host::toPath(program), {"Iniciar/" + plain(port) + "/" + plain(line1) + "/" + plain(line2)});
}

void showCustomer(const qv::Number& amount, std::string_view text) {
    if (glo->visor != 1) return;
    const PoleDisplay display{stationFile().get("Programas", "Vistrel"), glo->puertovisor.str(), dct->visorcomapunto};
    if (display.decimalMark == 0) display.show(0, "");  // clears what stood there
    display.show(amount, text);
}

// Goes through showCustomer, so the same settings decide whether it appears.
void showTillClosed() { showCustomer(0, "* CAJA CERRADA *"); }

}  // namespace shop
