/*
 * Keeps one map of procedures for the whole process and runs them by name. Names are put in
 * capitals on entry, lookup and removal alike, which is why letter case does not count.
 * runProcedure asks for the menu's rights first and then hands over to runAllowed, which only
 * looks up and calls.
 */
#include "data/menu/registry.h"

#include <map>

#include "data/menu/menu.h"
#include "runtime/values/text.h"

namespace shop {

namespace {

// Built on first use, so a library may register even while other static objects are still being
// constructed.
std::map<std::string, Procedure>& procedures() {
    static std::map<std::string, Procedure> all;
    return all;
}

}  // namespace

// A second registration under the same name replaces the first without notice.
void addProcedure(std::string_view name, Procedure procedure) { procedures()[qv::upper(name)] = std::move(procedure); }

void removeProcedure(std::string_view name) { procedures().erase(qv::upper(name)); }

bool procedureExists(std::string_view name) { return procedures().contains(qv::upper(name)); }

std::vector<std::string> procedureNames() {
    std::vector<std::string> names;
    for (const auto& [name, procedure] : procedures()) names.push_back(name);
    return names;
}

bool runProcedure(std::string_view name, const Context& context) {
    if (!procedureExists(name)) return false;
    if (mayRun(name, context)) return runAllowed(name, context);
    ui::message(noAccess);
    return false;
}

bool runAllowed(std::string_view name, const Context& context) {
    const auto found = procedures().find(qv::upper(name));
    return found != procedures().end() && found->second(context);
}

}  // namespace shop
