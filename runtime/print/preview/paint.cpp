/*
 * Draws laid-out pages through QPainter and turns them into images and PNG data. paint hands a
 * page's items, in their order, to a Painting, which scales hundredths of a millimetre to painter
 * units. image does this on a white bitmap, and both PNG functions start from its result. smallPng
 * first registers the page's own colours in a FewColors, then maps the dots to a table of at most
 * 256, and falls back to the full image if they do not fit. pictureFrom loads a file into the RGBA
 * bytes that Painting draws.
 */
#include "runtime/print/preview/paint.h"

#include <map>
#include <unordered_map>
#include <unordered_set>

#include <QBuffer>
#include <QFile>
#include <QGlyphRun>
#include <QImage>
#include <QPainter>
#include <QPainterPath>
#include <QRawFont>

#include "runtime/print/font.h"

namespace print {
namespace {

class Painting {
  public:
    Painting(QPainter& painter, const Pages& pages, const Page& page, double unitsPerMm)
        : painter_(painter), pages_(pages), page_(page), scale_(unitsPerMm / 100) {}

    void draw(const Item& item) {
        switch (item.kind) {
            case Item::text:
                return text(item);
            case Item::box:
                return box(item);
            case Item::bars:
                return bars(item);
            case Item::picture:
                return picture(item);
            case Item::frame:
                return;
        }
    }

  private:
    static QColor color(std::uint32_t value) { return QColor::fromRgba(value); }
    QRectF area(const Item& item) const {
        return {item.x * scale_, item.y * scale_, item.width * scale_, item.height * scale_};
    }
    // Painter units for one unit of the font's em square; the letter places from Font::place are
    // multiplied by it.
    double unit(const Item& item) const {  // of the font
        return onPaper(item.size) * scale_ / Font::of(item.face).em();
    }

    const QRawFont& font(const Item& item) {
        QRawFont& font = fonts_[{item.face, item.size}];
        if (!font.isValid()) {
            const std::string_view file = Font::of(item.face).file();
            // fromRawData does not copy, so the font file's bytes must stay where they are while
            // the array is in use. Hinting would fit the letters to the pixel grid, while their
            // places come from the layout.
            font = QRawFont(QByteArray::fromRawData(file.data(), static_cast<qsizetype>(file.size())),
                            onPaper(item.size) * scale_, QFont::PreferNoHinting);
        }
        return font;
    }

    /** Draws each letter where it was laid out. */
    void text(const Item& item) {
        const Words words = pages_.words(page_, item);
        Font::of(item.face).place(words.text, item.spacing, placed_);
        const double unit = this->unit(item);
        QList<quint32> glyphs;
        QList<QPointF> places;
        for (const Font::Placed& letter : placed_) {
            glyphs.push_back(letter.glyph);
            // All letters sit at height 0 of the run, so the item's y is the baseline.
            places.emplace_back(letter.x * unit, 0);
        }
        QGlyphRun run;
        run.setRawFont(font(item));
        run.setGlyphIndexes(glyphs);
        run.setPositions(places);
        painter_.setPen(color(item.color));
        painter_.drawGlyphRun({words.x * scale_, item.y * scale_}, run);
    }

    void box(const Item& item) {
        painter_.setBrush(item.color ? QBrush(color(item.color)) : QBrush());
        // For a box, count is the edge's thickness in hundredths of a millimetre. Zero must mean
        // no pen, since a QPen of width 0 still draws a line one pixel wide.
        painter_.setPen(item.edge && item.count ? QPen(color(item.edge), item.count * scale_) : QPen(Qt::NoPen));
        // Here size is the radius of the corners, not a font size.
        if (item.size)
            painter_.drawRoundedRect(area(item), item.size * scale_, item.size * scale_);
        else
            painter_.drawRect(area(item));
    }

    /** Draws all bars as one shape, so that no hairlines show between them. */
    void bars(const Item& item) {
        QPainterPath path;
        // With the default odd-even rule, overlapping bars would cancel each other and leave gaps.
        path.setFillRule(Qt::WindingFill);
        // Bars are measured in thousandths of a millimetre from the item's corner: x = 250 lies
        // 0.25 mm to its right.
        const double scale = scale_ / 10;
        for (std::uint32_t i = item.first; i < item.first + item.count; ++i) {
            const Bar& bar = page_.bars[i];
            path.addRect(item.x * scale_ + bar.x * scale, item.y * scale_ + bar.y * scale, bar.width * scale,
                         bar.height * scale);
        }
        painter_.fillPath(path, color(item.color));
    }

    void picture(const Item& item) {
        const Picture& p = pages_.picture(item);
        // The QImage only wraps the pixels, so they must outlive it. Without a row length it
        // expects rows of width * 4 bytes with no gaps.
        const QImage image(reinterpret_cast<const uchar*>(p.pixels.data()), p.width, p.height, QImage::Format_RGBA8888);
        painter_.drawImage(area(item), image);
    }

    QPainter& painter_;
    const Pages& pages_;
    const Page& page_;
    double scale_;
    std::vector<Font::Placed> placed_;
    std::map<std::pair<Face, int>, QRawFont> fonts_;
};

}  // namespace

void paint(QPainter& painter, const Pages& pages, std::size_t page, double unitsPerMm) {
    // Undoes the hints, pens and brushes set below, so the caller's painter comes back with its
    // own.
    painter.save();
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    Painting painting(painter, pages, pages[page], unitsPerMm);
    for (const Item& item : pages[page].items) painting.draw(item);
    painter.restore();
}

QImage image(const Pages& pages, std::size_t page, double dotsPerInch) {
    const double scale = dotsPerInch / 25.4;
    const Page& p = pages[page];
    // Sizes are hundredths of a millimetre: 21000 at 200 dots per inch is 21000 * 7.874 / 100,
    // rounded to 1654 dots.
    QImage image(qRound(p.width * scale / 100), qRound(p.height * scale / 100), QImage::Format_RGB32);
    image.fill(Qt::white);
    QPainter painter(&image);
    paint(painter, pages, page, scale);
    return image;
}

namespace {

std::string pngOf(const QImage& image) {
    QByteArray data;
    QBuffer buffer(&data);
    buffer.open(QBuffer::WriteOnly);
    image.save(&buffer, "PNG");
    return data.toStdString();
}

/** A page's picture with at most 256 colours: those that were asked for, and coarse steps for the edges of letters. */
class FewColors {
  public:
    /** Keeps a colour exactly as it is. */
    void keep(QRgb color) { numbers_.try_emplace(color | 0xFF000000, numberOf(color | 0xFF000000)); }

    /** Answers no image when the colours do not suffice. */
    QImage reduced(const QImage& full) {
        QImage few(full.size(), QImage::Format_Indexed8);
        // Zero has no alpha, so it differs from every opaque colour and the first dot is always
        // looked up.
        QRgb last = 0;  // most dots are like the one before
        std::size_t number = 0;
        for (int y = 0; y < full.height(); ++y) {
            const auto* from = reinterpret_cast<const QRgb*>(full.constScanLine(y));
            uchar* to = few.scanLine(y);
            for (int x = 0; x < full.width(); ++x) {
                if (const QRgb color = from[x] | 0xFF000000; color != last) {
                    last = color;
                    const auto known = numbers_.find(color);
                    // A new colour is rounded and remembered, so its rounding runs once. A kept
                    // colour is found here and stays exact.
                    number = known != numbers_.end() ? known->second : numbers_[color] = numberOf(coarse(color));
                    // Checked before the number is narrowed to a byte, where 256 would become 0.
                    // Kept colours alone can exceed the limit too.
                    if (table_.size() > 256) return {};
                }
                to[x] = static_cast<uchar>(number);
            }
        }
        few.setColorTable(table_);
        few.setDotsPerMeterX(full.dotsPerMeterX());
        few.setDotsPerMeterY(full.dotsPerMeterY());
        return few;
    }

  private:
    static QRgb coarse(QRgb color) {
        // Rounds to the nearest multiple of 17, which gives 16 steps and keeps 0 and 255: 100
        // becomes 108 / 17 * 17 = 102.
        const auto step = [](int part) { return (part + 8) / 17 * 17; };
        return qRgb(step(qRed(color)), step(qGreen(color)), step(qBlue(color)));
    }
    std::size_t numberOf(QRgb color) {
        const auto [place, isNew] = places_.try_emplace(color, static_cast<std::size_t>(table_.size()));
        if (isNew) table_.push_back(color);
        return place->second;
    }

    QList<QRgb> table_;
    std::unordered_map<QRgb, std::size_t> places_;   // in the table
    std::unordered_map<QRgb, std::size_t> numbers_;  // of the full picture's colours
};

/** Keeps a drawing's colours, such as those of a logo. False: it has so many that it is a photo. */
bool keepColors(const Picture& picture, FewColors& few) {
    constexpr std::size_t most = 64;
    std::unordered_set<QRgb> colors;
    for (std::size_t i = 0; i + 3 < picture.pixels.size(); i += 4) {
        const auto part = [&](std::size_t at) { return static_cast<uchar>(picture.pixels[i + at]); };
        colors.insert(qRgba(part(0), part(1), part(2), part(3)));
        if (colors.size() > most) return false;
    }
    // Runs only after the count has passed, so a photo adds nothing to the table. Translucent
    // colours are left out, because they reach the page mixed with what lies below.
    for (const QRgb color : colors)
        if (qAlpha(color) == 255) few.keep(color);
    return true;
}

}  // namespace

std::string png(const Pages& pages, std::size_t page, double dotsPerInch) {
    return pngOf(image(pages, page, dotsPerInch));
}

std::string smallPng(const Pages& pages, std::size_t page, double dotsPerInch) {
    const QImage full = image(pages, page, dotsPerInch);
    FewColors few;
    few.keep(qRgb(255, 255, 255));
    for (const Item& item : pages[page].items) {
        if (item.kind == Item::picture && !keepColors(pages.picture(item), few)) return pngOf(full);
        // Zero stands for no colour; keep would turn it into opaque black.
        if (item.color) few.keep(item.color);
        if (item.edge) few.keep(item.edge);
    }
    const QImage reduced = few.reduced(full);
    return pngOf(reduced.isNull() ? full : reduced);
}

std::shared_ptr<const Picture> pictureFrom(const std::string& file) {
    constexpr int most = 1200;  // dots: ten centimetres at 300 to the inch
    QImage image(QString::fromStdString(file));
    if (image.isNull()) return nullptr;
    // Only shrinks: 2400 x 1600 becomes 1200 x 800, while smaller pictures keep their size.
    if (std::max(image.width(), image.height()) > most)
        image = image.scaled(most, most, Qt::KeepAspectRatio, Qt::SmoothTransformation);
    // Fixes the byte order to red, green, blue, alpha, as Painting and keepColors read it.
    image = image.convertToFormat(QImage::Format_RGBA8888);
    auto picture = std::make_shared<Picture>();
    picture->width = image.width();
    picture->height = image.height();
    for (int y = 0; y < image.height(); ++y)
        picture->pixels.append(reinterpret_cast<const char*>(image.constScanLine(y)),
                               static_cast<std::size_t>(image.width()) * 4);
    return picture;
}

}  // namespace print
