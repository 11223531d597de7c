/*
 * Lists the users in two browse windows, each opening a form for the chosen one; the first can
 * also copy a user. In both, one SecUsuML is the row that the columns show and the form receives.
 */
#include "data/company/texts.h"
#include "data/users/store.h"
#include "data/users/users.h"
#include "runtime/store/records.h"
#include "runtime/windows/browse.h"

using namespace ui;

namespace shop {

namespace {

/** Asks for the code of a new user who is to be a copy of another. */
bool Pideususario_copia(qv::Text<10>& code) {
    Window w("Indique nuevo usuario");
    w.entry("Nuevo Usuario :", code);
    w.ok("&Aceptar");
    w.cancel("&Salir");
    return w.run();
}

// Leaving the window ends quietly, while an empty code or a refusal by copyUser is told to the
// user.
void copy(const SecUsuML& from) {
    qv::Text<10> code;
    if (!Pideususario_copia(code)) return;
    if (code.empty()) return message("No se indicó el nuevo usuario.");
    if (const qv::Verdict verdict = copyUser(from, code.str()); verdict.refused()) return message(verdict.why());
    message("El usuario " + code.str() + " podrá entrar cuando tenga una clave.", Icon::info);
}

}  // namespace

void Usuarios() {
    SecUsuML sec;
    Browse w("Usuarios", Request::Change, sec, SecUsuML::keysec02, Usuarios_Frm);
    w.rows.column("Usuario", sec.coduser);
    w.rows.column("Nombre", sec.descrip);
    w.locator().tip("Indique el nombre del usuario a buscar.");
    w.insertButton.hidden();  // the entry portal does that
    w.deleteButton.hidden();
    w.command("Copiar",
              [&] {
                  // Reads the row again, so that the copy is made from what is stored now and not
                  // from what the list once loaded. The list is reloaded afterwards in either
                  // case.
                  if (qv::reread(sec))
                      copy(sec);
                  else
                      message(std::string("Error leyendo usuario. Error: ") + texts::error(35), Icon::error,
                              "Mensaje de error");
                  w.rows.reload();
                  w.focus(w.rows);
              })
        .icon("copy")
        .tip("Permite copiar usuario existente en uno nuevo.")
        .enableIf([&] { return w.rows.any(); });
    w.run();
}

void UsuariosPortal(std::string* own) {
    SecUsuML sec;
    Browse w("Usuarios ", Request::Change, sec, SecUsuML::keysec02,
             [own](Request request, SecUsuML& row) { return UsuariosPortal_Frm(request, row, own); });
    w.rows.column("Usuario", sec.coduser);
    w.rows.column("Nombre", sec.descrip);
    w.locator("&Buscar nombre:").tip("Indique el nombre del usuario a buscar.");
    w.text("").tone(Tone::muted).captionFrom([&] { return "Total: " + std::to_string(w.rows.count()); });
    w.exitButton.caption("Cerrar").tip("Salir");
    w.run();
}

}  // namespace shop
