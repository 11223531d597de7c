#include <iostream>
#include <string_view>

#include "runtime/windows/window.h"
#include "tests/tour/tour.h"

/** The tour works on data of its own below the folder. It is not shipped to shops. */
int main(int count, char** arguments) {
    const std::string_view which = count == 3 ? arguments[1] : "";
    if (which != "portal" && which != "shop") {
        std::cerr << "usage: tour portal|shop FOLDER\n";
        return 2;
    }
    Album album(arguments[2]);
    return ui::program(1, arguments, [&] { return which == "portal" ? portalTour(album) : shopTour(album); });
}
