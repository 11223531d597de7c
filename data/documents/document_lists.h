#pragma once
#include <cstdint>
#include <string>
#include <vector>

#include "runtime/windows/window.h"

struct CpdocuML;

namespace shop {

/** What the windows that list documents share. `cpd` is the record of their list. */

/** In a list that its numbers put in order, 21 typed goes to 000021. */
void numberColumn(ui::List& headers, CpdocuML& cpd, int width);
void regimeColumn(ui::List& headers, CpdocuML& cpd);

struct DocumentKinds {
    std::uint8_t side;
    std::vector<std::string> tiptran;
};
/**
 * Goes to the document whose number was typed into a field, with or without its zeros. Of one that exists but is not listed it says why, as
 * `unlisted` answers ("fue devuelto"; empty = it is listed), and stays.
 */
void goToNumber(ui::Window& w, ui::Control& field, ui::List& headers, CpdocuML& cpd, const DocumentKinds& kinds,
                const ui::Hook<std::string(const CpdocuML&)>& unlisted);

}  // namespace shop
