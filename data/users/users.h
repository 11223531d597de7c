#pragma once
#include "data/tables/secusuml.h"
#include "runtime/windows/window.h"

/** The users and what they may do: of the main program, which changes and copies them. */
void Usuarios();
bool Usuarios_Frm(ui::Request request, SecUsuML& sec);

/** Of the entry portal, which also adds and deletes them and says which programs each may enter. */
void UsuariosPortal();
bool UsuariosPortal_Frm(ui::Request request, SecUsuML& sec);
