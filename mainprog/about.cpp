/*
 * Shows a splash for five seconds with the company's name, fiscal number, program version and
 * build date.
 */
#include "mainprog/about.h"

#include <string_view>

#include "data/company/company.h"
#include "data/company/texts.h"
#include "data/company/version.h"
#include "runtime/windows/home.h"

using namespace ui;

namespace shop::mainprog {

namespace {

qv::Date buildDate() {
    const std::string told = __DATE__;  // "Dec 26 2026"
    // Dec is found at 33, and 33 / 3 + 1 gives 12. Days below 10 are padded with a space, which
    // std::stoi skips.
    const auto month = std::string_view("JanFebMarAprMayJunJulAugSepOctNovDec").find(told.substr(0, 3)) / 3 + 1;
    return {std::stoi(told.substr(7)), static_cast<int>(month), std::stoi(told.substr(4, 2))};
}

}  // namespace

void Splashit() {
    const ParameML par = company();
    Splash w("Quorvis", 5000);
    w.text(par.nombre);
    w.text(par.numfiscal).hidden(par.numfiscal.empty());
    w.text("Versión: " + programVersion()).tone(Tone::muted);
    w.text("Fecha compilación " + texts::day(buildDate())).tone(Tone::muted);
    w.run();
}

}  // namespace shop::mainprog
