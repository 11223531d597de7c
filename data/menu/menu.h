#pragma once
#include <string>
#include <vector>

#include "data/menu/registry.h"
#include "data/tables/parameml.h"
#include "data/tables/qfmenrpt.h"
#include "data/tables/secusuml.h"

namespace shop {

/**
 * What the main window offers to a user: one function of user, company, station and registered procedures, worked out
 * anew as a whole. An item is there when its conditions and those above it hold and its procedure is registered. What
 * there is stands in menu.txt.
 */
struct MenuRow {
    enum Kind { menu, item, separator, tile, key, group, reports } kind = item;  // the last two only in menu.txt
    std::string text, tip, icon;                                                 // "&" stands before the letter of Alt
    std::string shortcut;                                                        // "Ctrl+F5", for the eye
    int keys = 0;                                                                // and as ui::key
    bool main = false;                                                           // the tile of the day's work
    std::string procedure, then;  // `then` follows when the first was not given up
    std::string question;         // asked before; No leaves the procedure out
    bool beside = false;          // on a thread of its own
    bool visor = false;           // the customer's display is reset before and after it
    bool anew = false;            // it may change what is offered
    Context context;
    std::vector<std::string> when;  // all must hold, for this user
    std::vector<MenuRow> rows;      // of a menu
};

struct Menu {
    std::vector<MenuRow> bar, tiles, keys;  // keys: those of items and tiles too, each once
    bool modules = false;                   // the user has something to work with
};
Menu menuOf(const SecUsuML& sec, const ParameML& par);
/** The same with the rows of the reports menu, for those who have read them already. */
Menu menuOf(const SecUsuML& sec, const ParameML& par, const std::vector<QfMenRpt>& reports);

/** Reads the folders and reports of the reports menu in one round trip. */
std::vector<QfMenRpt> reportMenuRows();

/**
 * Runs what was chosen, by whatever road: reads the rights of the signed-in user again, and refuses when the conditions
 * no longer hold. False: refused.
 */
bool runMenuRow(const MenuRow& row);

/**
 * Whether the signed-in user holds the rights of a row that runs this procedure on such a document. A procedure that no
 * row names is free: it asks by itself.
 */
bool mayRun(std::string_view procedure, const Context& context);
inline constexpr auto noAccess = "Ud. no tiene acceso a esta opción.";

/** Lists the menu rows whose procedure nobody registered, one "place > text: procedure" on each line. */
std::string rowsWithoutProcedure();

}  // namespace shop
