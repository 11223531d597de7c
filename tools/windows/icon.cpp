/*
 * Draws one square icon at seven sizes and packs the PNGs into one file, named by the last
 * argument. The directory and the pictures grow in separate arrays, joined only when written.
 */
#include <fstream>
#include <QBuffer>
#include <QDataStream>
#include <QGuiApplication>
#include <QPainter>
#include <QPixmap>

#include "runtime/windows/look.h"

namespace {

QByteArray picture(int side) {
    QImage image(side, side, QImage::Format_ARGB32);
    image.fill(Qt::transparent);
    QPainter painter(&image);
    ui::look::box(painter, image.rect(), ui::look::accent, {}, side / 5);
    // Dividing before doubling keeps the size even: side 20 gives 7 * 2 = 14.
    ui::look::icon(painter, image.rect(), "store", ui::look::paper, side * 3 / 8 * 2);
    painter.end();
    QBuffer png;
    image.save(&png, "PNG");
    return png.data();
}

}  // namespace

/** icon FILE.ico: the programs' icon, in the sizes that Windows asks for. */
int main(int count, char** words) {
    const QGuiApplication application(count, words);
    constexpr int sides[] = {16, 20, 24, 32, 48, 64, 256}, headSize = 6, entrySize = 16;
    QByteArray head, pictures;
    QDataStream out(&head, QIODevice::WriteOnly);
    out.setByteOrder(QDataStream::LittleEndian);
    out << quint16(0) << quint16(1) << quint16(std::size(sides));
    for (const int side : sides) {
        const QByteArray png = picture(side);
        // Side 256 wraps to 0 in a byte, which the format reads as 256. Offsets count from the
        // file's start, so the first is 6 + 16 * 7 = 118.
        out << quint8(side) << quint8(side) << quint16(0) << quint16(1) << quint16(32) << quint32(png.size())
            << quint32(headSize + entrySize * std::size(sides) + pictures.size());
        pictures += png;
    }
    return !(std::ofstream(words[count - 1], std::ios::binary) << (head + pictures).toStdString() << std::flush);
}
