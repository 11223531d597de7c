#pragma once
#include <optional>
#include <string>
#include <string_view>

/** The small windows of the main program. */
namespace shop::mainprog {

/** Changes the date that new documents get, until the program ends. */
void CambioFecha();
/** Takes the dates of the informative declaration, whose file this version does not write. */
void SeniatTXT_Win();
/** Shows the notice of a change of currency, and converts nothing. */
void Reconversion_WIN();
/** Shows an address, or the way between two, in the desktop's browser. */
void GoogleMaps();

/** The page that searches the map for a text. None: the base is no http or https address. */
std::optional<std::string> mapPage(std::string_view base, std::string_view query);

void registerUtilities();

}  // namespace shop::mainprog
