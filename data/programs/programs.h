#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace shop {

/**
 * Programs of other makers that a station can have: the settings file names each one's command in its section
 * "Programas". Where it names none, what starts it is not offered; only the calculator can be the system's own.
 */
bool hasProgram(std::string_view name);  // "Calc", "Vistrel", "NexFoto" …
/** Starts an outside program. False: it could not be started, and the user was told. */
bool startProgram(std::string_view name, const std::vector<std::string>& arguments = {});
/** Starts an outside program in the folder of the station's settings, and waits for its end. */
bool runProgram(std::string_view name, const std::vector<std::string>& arguments);

/** Ctrl+Shift+C and Ctrl+Shift+F start the station's calculator and that for currencies, from every window. */
void offerCalculators(bool yes = true);

/** Opens a web page in the system's browser. */
void openPage(const std::string& address);
/** Opens the product's information page, or else the help that comes with the program. */
void openHelp();

}  // namespace shop
