#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "data/documents/kinds.h"
#include "data/money.h"
#include "runtime/windows/window.h"

namespace shop {

/**
 * The procedures that menu, tiles and keys can run. Each library registers its own by name when it starts; the menu shows
 * an item only while its procedure is here, so a window appears in it by being registered:
 *
 *     registerProcedure("CLIENTES_BRW", Clientes_Brw);                     // a list to maintain
 *     registerProcedure("COMPRAS_FRM", [](const Context& c) { … c.movimiento … });
 *     registerProcedure("GoogleMaps", GoogleMaps);                         // needs nothing
 *     if (procedureExists("BANCOS_BRW")) runProcedure("BANCOS_BRW");       // of a library that may be absent
 *
 * Letter case does not count in names.
 */

/** What a procedure works on. The menu copies the first five into the session too, where print formats read them. */
struct Context {
    std::uint8_t movimiento = 0;              // document: 1 invoice or purchase, 2 quote or order, 3 return, 4 request
    std::uint8_t tipsalida = 0;               // sales: 0 invoice, 1 delivery note
    std::uint8_t tipcompra = 0;               // purchases: 0 invoice, 1 delivery note
    std::uint8_t tipreg = docSide::customer;  // 1 customers, 0 suppliers
    std::uint8_t compraventa = 0;             // return of: 0 invoices, 1 delivery notes
    std::int32_t carpeta = 0;                 // of a report: the number of its folder
    std::string reporte;                      // and its file
    std::string control, tiptran;             // of a stored document: its control key and its kind
    std::string concepto;                     // of money that the document moved: what it is for
    Money monto;                              // and how much
};

/** A procedure answers false when the user gave up; the procedures that should follow it then do not run. */
using Procedure = std::function<bool(const Context&)>;
void addProcedure(std::string_view name, Procedure procedure);

/** Registers a procedure. It may take the context or not, and one that answers nothing counts as done. */
template <class F>
void registerProcedure(std::string_view name, F procedure) {
    addProcedure(name, [procedure](const Context& context) -> bool {
        const auto run = [&] {
            if constexpr (std::is_invocable_v<F, const Context&>)
                return procedure(context);
            else
                return procedure();
        };
        if constexpr (std::is_same_v<decltype(run()), bool>) {
            return run();
        } else {
            run();
            return true;
        }
    });
}
template <class Row>
void registerProcedure(std::string_view name, bool (*browse)(ui::Request, Row&)) {
    addProcedure(name, [browse](const Context&) {
        Row row;
        browse(ui::Request::Change, row);
        return true;
    });
}

void removeProcedure(std::string_view name);  // its rows go with it
bool procedureExists(std::string_view name);
std::vector<std::string> procedureNames();  // in capitals
/**
 * Runs a procedure for the signed-in user. One that the menu names needs the rights of its rows there, whoever runs it:
 * without them he is told, and it answers false, as it does when the name is not registered.
 */
bool runProcedure(std::string_view name, const Context& context = {});
/** The same without a look at the menu's rights, for whoever has asked for his own. */
bool runAllowed(std::string_view name, const Context& context = {});

/**
 * A window that the menu does not name brings its row, written as in menu.txt, and the place it belongs to:
 * addMenuRow("M&ovimientos > &Ventas", "item \"Facturación &clínica\" FACTURACLINICA when SEC:SERFACTURA<>0").
 * The places "tiles" and "keys" are for those.
 */
void addMenuRow(std::string_view place, std::string_view row);

}  // namespace shop
