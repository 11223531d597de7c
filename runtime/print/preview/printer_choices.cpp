/*
 * Lists the printers to choose from: the entry for none, then the host's printers by name, then
 * the present one if no value matches it.
 */
#include "runtime/print/preview/printer_choices.h"

#include <algorithm>

#include "runtime/host/printers.h"

namespace print {

std::vector<ui::Choice> printerChoices(const char* none, const std::string& present) {
    std::vector<ui::Choice> devices{{none, ""}};
    for (const std::string& name : host::printers()) devices.push_back({name, name});
    if (std::ranges::none_of(devices, [&](const ui::Choice& c) { return c.value.text == present; }))
        devices.push_back({present + " (no disponible)", present});
    return devices;
}

}  // namespace print
