#pragma once
#include "runtime/windows/browse.h"

namespace shop {

/** Whose photo a form shows. */
struct Portrait {
    char letter;          // before the code in the name of a new file
    const char* missing;  // said while there is no code to name it by
    const char *find = "Buscar foto", *title = "Seleccione la foto deseada";
    bool compact = false;  // with its buttons beside it, where the form has little room
};

/** Adds a person's photo to a form. It can be chosen from a file, or taken where the station has a camera program. */
void addPhotoField(ui::Form& w, qv::Variable file, ui::Control& code, const Portrait& of);

}  // namespace shop
