#pragma once
#include <string>

#include "data/tables/secusuml.h"
#include "runtime/windows/window.h"

namespace shop {

/** The main program's list of users, in which they and their rights are changed and copied. */
void Usuarios();
bool Usuarios_Frm(ui::Request request, SecUsuML& sec);

/**
 * Of the entry portal, which also adds and deletes them and says which programs each may enter. `own` gets the password
 * of the signed-in user when it is changed here.
 */
void UsuariosPortal(std::string* own = nullptr);
bool UsuariosPortal_Frm(ui::Request request, SecUsuML& sec, std::string* own = nullptr);

}  // namespace shop
