#include "data/devices/cash_drawer.h"

#include "data/company/session.h"
#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/host/programs.h"

namespace shop {

void openDrawer() {
    if (!glo->gaveta) return;
    const std::string program = host::Ini(host::programFolder() / "Quorvis.ini").get("Programas", "Loketa");
    if (program.empty()) return;
    const std::string port(qv::clip(glo->puertogaveta.str())), command(qv::clip(dct->stringaveta.str()));
    host::start(host::toPath(program), {port + "/" + command});
}

}  // namespace shop
