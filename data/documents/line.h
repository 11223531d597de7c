#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "data/tables/ampliada.h"
#include "data/tables/detmovml.h"

namespace shop {

/** A line's price and discount, and the quantity for which they hold. */
struct LineTerms {
    LineTerms() = default;
    explicit LineTerms(const DetMovML& det)
        : cantidad(det.cantidad),
          precosuni(det.precosuni),
          precio(det.precio),
          pordes(det.pordes),
          montodescuento(det.montodescuento) {}

    decltype(DetMovML::cantidad) cantidad;
    decltype(DetMovML::precosuni) precosuni;
    std::uint8_t precio = 0;
    decltype(DetMovML::pordes) pordes;
    decltype(DetMovML::montodescuento) montodescuento;
};

/** One line of a document with all that belongs to it. `det.fechora` tells lines apart, never the product. */
struct Line {
    DetMovML det;
    Ampliada amp;                          // its extended description; ten empty lines = none
    std::vector<std::string> serials;      // typed or picked; saving takes them out of stock
    std::vector<Line> parts;               // components of a kit: never counted, listed or sent
    qv::Number pendingInSource = {};       // of a copied line, at the time of copying; 0 when it is not known
    std::optional<LineTerms> agreed = {};  // of a copied line, until others are typed or another customer buys it
};

/** The state of a line, as DET:TIPODET stores it. */
enum LineState : std::uint8_t { plain = 0, fromNote = 1, withoutSerials = 2, withoutPrice = 3, kit = 4 };

/** Whether the line was copied from another document. */
inline bool isCopied(const DetMovML& det) { return !det.nrosnedet.empty(); }

/** Whether the line has exactly as many serials as its quantity. */
inline bool hasItsSerials(const Line& line) {
    return qv::Number(static_cast<int>(line.serials.size())) == line.det.cantidad;
}

}  // namespace shop
