#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "runtime/values/decimal.h"

namespace shop {

/** What tells the serial windows apart. The defaults are those of a sale's line. */
struct SerialWindowKind {
    /** What happens once there are as many serials as the line's quantity. */
    enum WhenComplete : std::uint8_t { closes, refusesMore, takesMore, hasNoQuantity };

    const char* name = "VendeSeriales";
    const char* title = "Seriales";
    WhenComplete whenComplete = closes;
    const char* twice = nullptr;  // the refusal of a serial that is given twice; without one the serial is named
    const char* runName = "DatosSeriesVentas_Frm";  // of the dialog that generates a run
    const char* runTitle = "Genera serie";
    const char* runTip = "Indique el número inicial del serial.";
    bool confirmsRun = true;
};

/** Whose serial numbers are entered, and by which rules. */
struct SerialRequest {
    enum Place : std::uint8_t { anywhere, onHand, notOnHand };

    std::string product, warehouse, description;
    qv::Number quantity = {};
    bool offersPicker = true;      // F2 lists the serials that the warehouse has
    bool runMustBeOnHand = false;  // a generated run leaves out what the warehouse does not have
    std::function<bool(const std::string& serial)> usedElsewhere = {};  // by another line of the document
    std::function<bool(const std::string& scan)> namesProduct = {};     // such a scan waits for the window below
    Place mustBe = anywhere;     // every serial that is typed or generated is tested against the warehouse
    std::string otherwise = {};  // the refusal of one that fails this test
    SerialWindowKind kind = {};
    bool onlyShown = false;  // nothing can be changed
};

/** Lets the user type, scan, pick or generate serials. They stay in the list however the window is left. */
void editSerials(const SerialRequest& request, std::vector<std::string>& serials);

}  // namespace shop
