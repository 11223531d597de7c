#include "data/lookups/photo.h"

#include "data/company/session.h"
#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/host/programs.h"

using namespace ui;

namespace {

/** Runs the camera's program. It answers in a file whose first line begins with "SinFoto" when there is no photo. */
void take(const std::string& name, qv::Variable file) {
    const std::filesystem::path answer = host::programFolder() / "NewFoto.txt";
    std::error_code ignored;
    std::filesystem::remove(answer, ignored);  // that of the last time is no new photo
    const std::string folder = glo->rutafotos.str() + '\\';
    if (!host::run(host::find("NexFoto.exe"), {name + ',' + folder}, host::programFolder()))
        return message("No se pudo abrir el programa de fotos «NexFoto».", Icon::error);
    if (const auto text = host::readFile(answer))
        file.write(folder + (text->starts_with("SinFoto") ? "NoFoto" : name) + ".bmp");
}

}  // namespace

void photo(Form& w, qv::Variable file, char kind, Control& code, Label missing) {
    w.group("Foto");
    auto& picture = w.image(file).size(180, 180).caption("Foto").tip("Supr quita la foto");
    picture.on(key::Delete, [file] { file.clear(); }).enableIf([file] { return !file.empty(); });
    w.button("Tomar foto", [&w, &code, file, kind, missing = std::string(missing)] {
        const std::string name(qv::clip(code.variable().read().text));
        if (name.empty()) return message(missing), w.focus(code);
        if (name.find_first_of("/\\:*?\"<>|,") != std::string::npos)
            return message("El código «" + name + "» no puede dar nombre a un archivo de foto."), w.focus(code);
        take(kind + name, file);
    });
    w.button("Buscar foto", [file] {
         std::string path = file.empty() ? glo->rutafotos.str() + '\\' : file.read().text;
         if (chooseFile(path, "Seleccione la foto deseada", "Todos los archivos (*)")) file.write(path);
     }).beside();
}
