#include "data/devices/pole_display.h"

#include "data/company/session.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/host/programs.h"
#include "runtime/values/picture.h"

namespace shop {

/** "/" parts the fields of the message. */
static std::string plain(std::string_view words) {
    std::string text(qv::first(words, 40));
    for (char& c : text)
        if (c == '/' || c == 127 || static_cast<unsigned char>(c) < ' ') c = ' ';
    return std::string(qv::clip(text));
}

void showCustomer(const qv::Number& amount, std::string_view text) {
    if (glo->visor != 1 || dct->visorcomapunto > 1) return;
    const std::string program = host::Ini(host::programFolder() / "Quorvis.ini").get("Programas", "Vistrel");
    if (program.empty()) return;
    const auto send = [&](const qv::Number& shown, std::string_view words) {
        const std::string figure = qv::Picture(dct->visorcomapunto ? "n12.`2" : "n12.2").padded(shown);
        const std::string port(qv::clip(glo->puertovisor.str()));
        host::start(program, {"Muestra/" + figure + "/" + port + "/" + plain(words)});
    };
    if (dct->visorcomapunto == 0) send(0, "");  // clears what stood there
    send(amount, text);
}

void showTillClosed() { showCustomer(0, "* CAJA CERRADA *"); }

}  // namespace shop
