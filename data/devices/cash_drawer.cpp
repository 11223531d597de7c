/*
 * Starts the program named in the station file with a single argument, port and command joined by
 * a slash, if the drawer setting is on.
 */
#include "data/devices/cash_drawer.h"

#include "data/company/session.h"
#include "data/company/station_file.h"
#include "runtime/host/files.h"
#include "runtime/host/programs.h"

namespace shop {

void openDrawer() {
    if (!glo->gaveta) return;
    const std::string program = stationFile().get("Programas", "Loketa");
    if (program.empty()) return;
    const std::string port(qv::clip(glo->puertogaveta.str())), command(qv::clip(dct->stringaveta.str()));
    host::start(host::toPath(program), {port + "/" + command});
}

}  // namespace shop
