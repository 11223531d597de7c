/*
 * Paints an icon on a pale ground of the same hue and saves it as an image, creating its folder
 * first.
 */
#include "runtime/testing/drawn_picture.h"

#include <QImage>
#include <QPainter>

#include "runtime/host/files.h"
#include "runtime/windows/look.h"
#include "runtime/windows/screen.h"

namespace ui {

void drawPicture(const std::filesystem::path& file, const char* icon, unsigned colour, int width) {
    Screen::get();  // icons need the application
    const QColor strong = look::rgb(colour);
    // A width of 400 gives a height of 300 and an icon of 120, placed at 140 and 108, slightly
    // below the middle.
    const int height = width * 3 / 4, size = height * 2 / 5;
    QImage image(width, height, QImage::Format_RGB32);
    image.fill(QColor::fromHslF(strong.hslHueF(), 0.62f, 0.93f));
    QPainter(&image).drawPixmap((width - size) / 2, (height - size) * 3 / 5, look::icon(icon, strong, size));
    std::filesystem::create_directories(file.parent_path());
    image.save(QString::fromStdString(host::fromPath(file)));
}

}  // namespace ui
