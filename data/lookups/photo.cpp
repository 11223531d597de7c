#include "data/lookups/photo.h"

#include "data/company/session.h"
#include "data/programs/programs.h"
#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/windows/touch.h"

using namespace ui;

namespace shop {

namespace {

constexpr const char* camera = "NexFoto";

/** The name under which a file of the photo folder is stored. */
std::string storedName(const std::string& file) {
    return glo->rutafotos.empty() ? file : std::string(qv::clip(glo->rutafotos.str())) + '\\' + file;
}

/** The photo folder as this system writes it, ending in a separator. */
std::string folder() { return host::fromPath(host::find(qv::clip(glo->rutafotos.str()), host::pictureFolder()) / ""); }

/** Stores a photo's name, and refuses one that is too long, since a cut name would show no photo. */
void keep(qv::Variable file, const std::string& name) {
    if (qv::length(name) <= static_cast<std::size_t>(file.width)) return file.write(name);
    message("La ruta de la foto es demasiado larga: admite " + std::to_string(file.width) + " caracteres.|" + name);
}

/** The camera's program answers in a file whose first line begins with "SinFoto" when there is no photo. */
void take(const std::string& name, qv::Variable file) {
    const std::filesystem::path answer = host::programFolder() / "NewFoto.txt";
    std::error_code ignored;
    std::filesystem::remove(answer, ignored);  // that of the last time is no new photo
    if (!runProgram(camera, {name + ',' + folder()})) return;
    if (const auto text = host::readFile(answer))
        keep(file, storedName((text->starts_with("SinFoto") ? "NoFoto" : name) + ".bmp"));
}

}  // namespace

void addPhotoField(Form& w, qv::Variable file, Control& code, const Portrait& of) {
    w.group("Foto");
    const int side = of.compact ? 84 : 180;
    auto& picture = w.image(file).size(side, side).caption("Foto").tip("Supr quita la foto");
    foldsBelow(picture, besideKeyboard);
    picture.on(key::Delete, [file] { file.clear(); }).enableIf([file] { return !file.empty(); });
    const auto find = [file, of] {
        std::string path = glo->rutafotos.empty() ? "" : folder();
        if (chooseFile(path, of.title, "Imágenes (*.jpg *.jpeg *.png *.bmp *.gif)")) keep(file, path);
    };
    const auto shoot = [&w, &code, file, of] {
        const std::string name(qv::clip(code.variable().read().text));
        if (name.empty()) {
            message(of.missing);
            return w.focus(code);
        }
        if (name.find_first_of("/\\:*?\"<>|,") != std::string::npos) {
            message("El código «" + name + "» no puede dar nombre a un archivo de foto.");
            return w.focus(code);
        }
        take(of.letter + name, file);
    };
    const auto place = [&](Control& button) {
        foldsBelow(button, besideKeyboard);
        if (of.compact) button.beside();
    };
    place(w.button(of.find, find).icon("folder-open").tip("Permite buscar y asignar una imagen."));
    if (hasProgram(camera)) place(w.button("Tomar foto", shoot).icon("camera"));
}

}  // namespace shop
