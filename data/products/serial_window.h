#pragma once
#include <functional>
#include <string>
#include <vector>

#include "runtime/values/decimal.h"

namespace shop {

/** Whose serial numbers are entered, and by which rules. */
struct SerialRequest {
    std::string product, warehouse, description;
    qv::Number quantity;
    bool offersPicker = true;      // F2 lists the serials that the warehouse has
    bool runMustBeOnHand = false;  // a generated run leaves out what the warehouse does not have
    std::function<bool(const std::string& serial)> usedElsewhere;  // by another line of the document
    std::function<bool(const std::string& scan)> namesProduct;     // such a scan waits for the window below
};

/** Lets the user type, scan, pick or generate serials. With the last one that is needed the window closes. */
void editSerials(const SerialRequest& request, std::vector<std::string>& serials);

}  // namespace shop
