/*
 * Small dialogs and checks that run before a document goes on, and an amount conversion for print
 * formats. The two approvals hand Autorizacion a pointer to a right in SecUsuML, with the text for
 * a user who lacks it.
 */
#include "data/documents/questions.h"

#include <algorithm>

#include "data/company/session.h"
#include "data/products/prices.h"
#include "data/users/login.h"
#include "runtime/values/picture.h"
#include "runtime/windows/window.h"

using namespace ui;

namespace shop {

std::uint8_t Pide_Regimen_Win() {
    // 1 is preselected, so closing the window at once answers the first special regime, not the
    // normal one.
    std::uint8_t regime = 1;
    Window w("Régimen");
    w.option("Régimen:", regime, {{"Normal", 0}, {dct->nomregimen1, 1}, {dct->nomregimen2, 2}})
        .tip("Régimen de la factura");
    w.ok("&Aceptar");
    w.run();  // however it is closed, the choice holds
    return regime;
}

bool ensureLines(bool some) {
    if (!some) message("El documento no tiene renglones.");
    return some;
}

bool Clave(std::string* by) {
    return Autorizacion(&SecUsuML::accgaveta, " Ud. no está autorizado a abrir la gaveta o cajón de dinero", by);
}

bool ClaveFac(std::string* by) {
    return Autorizacion(&SecUsuML::permitefacconvencidas,
                        " Ud. no está autorizado para vender si el cliente presenta facturas vencidas", by);
}

std::string CONVBC(std::string_view amount) {
    std::string digits;
    // Keeps digits, dots and minus signs, so "1,234.50" is read as 1234.50.
    std::ranges::copy_if(amount, std::back_inserter(digits),
                         [](char c) { return (c >= '0' && c <= '9') || c == '.' || c == '-'; });
    qv::Number number;
    if (!qv::Number::read(digits, number) || !hasSecondRate()) return "Error";
    std::string text = qv::padded(inSecondCurrency(number), "n-_19.2");
    text.resize(60, ' ');
    return text;
}

}  // namespace shop
