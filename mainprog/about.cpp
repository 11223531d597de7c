#include "mainprog/about.h"

#include "data/company/company.h"
#include "runtime/windows/home.h"

using namespace ui;

void Splashit() {
    const ParameML par = company();
    Window w("Quorvis");
    w.text(par.nombre);
    w.text(par.numfiscal);
    w.text(std::string("Fecha compilación ") + __DATE__).tone(Tone::muted);
    w.text("Versión: " + dct->version.str()).tone(Tone::muted);
    w.state();
    w.timer(5000, [&] { w.close(); });
    w.run();
}
