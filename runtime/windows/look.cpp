/*
 * Paints the shapes and texts that windows share onto a painter given by the caller, and measures
 * texts with the same fonts, so that layout and painting agree. Shapes mostly end in box(), which
 * pieces a rounded box together from stored corner pictures; texts end in write(), captions after
 * plain() has removed their marks. Fonts, widths, corners and shadows are kept in static caches
 * without a lock, so calls belong on the GUI thread. start() must have registered the font files
 * before texts are measured, or widths of a substitute font would stay in the cache.
 */
#include "runtime/windows/look.h"

#include <cmath>
#include <map>

#include <QApplication>
#include <QFontDatabase>
#include <QFontMetrics>
#include <QPainter>
#include <QPainterPath>
#include <QPixmap>
#include <QStyle>
#include <QTranslator>

#include "runtime/host/resource.h"
#include "runtime/windows/style.h"

namespace ui::look {

// Empty unless somebody sets it, so write() tests it before the call.
std::function<void(const QString&)> onCutText;

void start() {
    for (const char* face : {"font/regular.otf", "font/medium.otf", "font/semibold.otf"}) {
        // fromRawData() does not copy, so the bytes of the resource must stay in place for as long
        // as Qt uses the font.
        const std::string_view file = host::resource(face);
        QFontDatabase::addApplicationFontFromData(QByteArray::fromRawData(file.data(), static_cast<int>(file.size())));
    }
    // Static, because the application keeps a pointer to the translator, and load() from memory
    // refers to the given bytes instead of copying them.
    static QTranslator spanish;
    const std::string_view texts = host::resource("qtbase_es");
    if (spanish.load(reinterpret_cast<const uchar*>(texts.data()), static_cast<int>(texts.size())))
        QApplication::installTranslator(&spanish);
    QStyle* const style = newStyle();
    QApplication::setStyle(style);
    QApplication::setPalette(style->standardPalette());
    QApplication::setFont(font());
    for (const Qt::UIEffect fading : {Qt::UI_FadeTooltip, Qt::UI_AnimateTooltip})  // the first key ends a tip at once
        QApplication::setEffectEnabled(fading, false);
}

// Each pair of size and weight is set up once. References to the elements of a std::map stay valid
// when others are added, so callers may hold several of the returned fonts at the same time.
const QFont& font(int pixels, Weight weight) {
    static std::map<std::pair<int, int>, QFont> made;
    auto [at, isNew] = made.try_emplace({pixels, weight}, "Quorvis");
    QFont& font = at->second;
    if (!isNew) return font;
    font.setPixelSize(pixels);
    font.setWeight(static_cast<QFont::Weight>(weight));
    font.setHintingPreference(QFont::PreferVerticalHinting);  // the same widths on every system and at every scaling
    return font;
}

/** Measures a text. Widths are cached, because they are asked for again and again while a window is laid out. */
int width(const QString& text, const QFont& font) {
    static QHash<std::pair<int, QString>, int> measured;
    if (text.isEmpty()) return 0;
    // Size and weight share one number: 14 pixels at weight 500 give 14500. The family is not part
    // of the key, so the fonts measured here must come from font(), which uses a single one.
    const std::pair key(font.pixelSize() * 1000 + font.weight(), text);
    if (const auto known = measured.constFind(key); known != measured.cend()) return *known;
    // Amounts and other changing texts would let the cache grow without end. It is emptied as a
    // whole and fills again with what is still in use.
    if (measured.size() > 20'000) measured.clear();
    return measured[key] = QFontMetrics(font).horizontalAdvance(text);
}

// Copies up to the first tab. "&Guardar\tF2" gives "Guardar", and "A && B" gives "A & B".
QString plain(const QString& caption) {
    QString text;
    for (int i = 0; i < caption.size() && caption[i] != '\t'; ++i) {
        // Steps over the mark, so that the character after it is copied whatever it is, which is
        // how "&&" becomes one "&". A mark at the very end has nothing after it and ends the loop
        // before an index past the text is read.
        if (caption[i] == '&' && ++i == caption.size()) break;
        text += caption[i];
    }
    return text;
}

// Walks the caption and counts what plain() would have written so far. In "A&&B&C" the pair counts
// as one character, so the answer is 3, the index of C in "A&BC". Without a marked letter it is
// -1.
static int letterPlace(const QString& caption) {  // in the plain text
    for (int i = 0, place = 0; i + 1 < caption.size(); ++i, ++place)
        if (caption[i] == '&') {
            if (caption[i + 1] != '&') return place;
            ++i;
        }
    return -1;
}

QChar letter(const QString& caption) {
    const int at = letterPlace(caption);
    return at < 0 ? QChar() : plain(caption)[at].toLower();
}

// With a height of 36 and capitals 10 high, the baseline lies (36 + 10 + 1) / 2 = 23 below the
// top, which leaves 13 rows free above the capitals and 13 from the baseline down.
int baseline(const QRect& r, const QFont& font) {
    return r.y() + (r.height() + QFontMetrics(font).capHeight() + 1) / 2;
}

// Draws one line and answers where its baseline starts, from which label() places the underline.
// The text is taken by value because a shortened one may replace it.
static QPoint write(QPainter& p, const QRect& r, QString text, const QColor& colour, const QFont& font,
                    Qt::Alignment side) {
    int width = look::width(text, font);
    if (width > r.width()) {
        // Told before the text is shortened, so the listener gets all of it. An empty place is not
        // reported.
        if (onCutText && !r.isEmpty()) onCutText(text);
        text = QFontMetrics(font).elidedText(text, Qt::ElideRight, r.width());
        width = look::width(text, font);
    }
    // right() of a QRect is its last pixel, hence the + 1: a text 30 wide in a place from 10 to
    // 109 starts at 80. The width is that of the shortened text, so cut texts are aligned too.
    const int left = side & Qt::AlignRight     ? r.right() + 1 - width
                     : side & Qt::AlignHCenter ? r.x() + (r.width() - width) / 2
                                               : r.x();
    const QPoint start(left, baseline(r, font));
    p.setFont(font);
    p.setPen(colour);
    p.drawText(start, text);
    return start;
}

// Goes down one pixel at a time and stops at 9, even if the amount is still too wide there. A size
// that starts below 9 is returned unchanged.
const QFont& fitting(const QString& amount, int room, int size, Weight weight) {
    constexpr int smallest = 9;
    while (size > smallest && width(amount, font(size, weight)) > room) --size;
    return font(size, weight);
}

void text(QPainter& p, const QRect& r, const QString& text, const QColor& colour, const QFont& font,
          Qt::Alignment side) {
    if (!text.isEmpty()) write(p, r, text, colour, font, side);
}

void label(QPainter& p, const QRect& r, const QString& caption, const QColor& colour, const QFont& font,
           Qt::Alignment side) {
    const QString shown = plain(caption);
    if (shown.isEmpty()) return;
    const QPoint start = write(p, r, shown, colour, font, side);
    const int at = letterPlace(caption);
    if (at < 0) return;
    const QFontMetrics m(font);
    const int from = m.horizontalAdvance(shown, at), to = m.horizontalAdvance(shown, at + 1);
    QColor quiet = colour;
    quiet.setAlpha(140);
    p.fillRect(start.x() + from, start.y() + 3, to - from, font.pixelSize() > captionSize ? 2 : 1, quiet);
}

// Leaves the hint, pen and brush of the painter changed, so a caller whose painter is used further
// has to save and restore it.
static void draw(QPainter& p, const QRectF& r, const QColor& fill, const QColor& edge, int radius, int width) {
    p.setRenderHint(QPainter::Antialiasing);
    p.setPen(width ? QPen(edge, width) : QPen(Qt::NoPen));
    p.setBrush(fill.isValid() ? QBrush(fill) : QBrush(Qt::NoBrush));
    // A pen is centred on its path. The path therefore moves inwards by half the pen: for width 1
    // and radius 6 by 0.5, with a radius of 5.5, and the outer side of the edge lies exactly on
    // the rectangle.
    const double half = width / 2.0;
    p.drawRoundedRect(r.adjusted(half, half, -half, -half), radius - half, radius - half);
}

/** Rounded corners are costly to draw, and a form has hundreds: each kind is drawn once and cut into its four. */
static const QPixmap& corners(const QColor& fill, const QColor& edge, int radius, int width, qreal ratio) {
    static std::map<std::tuple<QRgb, QRgb, int, int, qreal>, QPixmap> drawn;
    // A colour that is not painted counts as 0, so boxes without an edge share a picture whatever
    // edge colour was passed. The scaling is part of the key, since the pictures are made in
    // device pixels.
    QPixmap& picture = drawn[{fill.isValid() ? fill.rgba() : 0, width ? edge.rgba() : 0, radius, width, ratio}];
    if (picture.isNull()) {
        // For radius 6 at scaling 2 the picture has 24 by 24 device pixels, while the painter on
        // it still counts from 0 to 12.
        picture = QPixmap(QSize(2 * radius, 2 * radius) * ratio);
        picture.setDevicePixelRatio(ratio);
        picture.fill(Qt::transparent);
        QPainter p(&picture);
        draw(p, QRectF(0, 0, 2 * radius, 2 * radius), fill, edge, radius, width);
    }
    return picture;
}

// Stored corners and plain rectangles are used where they land exactly on device pixels; otherwise
// the box is drawn as a path.
void box(QPainter& p, const QRect& r, const QColor& fill, const QColor& edge, int radius, int width) {
    if (!edge.isValid()) width = 0;
    const qreal ratio = p.device()->devicePixelRatio();
    // With a scaling such as 1.25, or a painter that scales or turns, the pieces would be
    // resampled and their joints could show. In a box smaller than two radii the corners would
    // overlap.
    const bool whole = ratio == std::floor(ratio) && p.transform().type() <= QTransform::TxTranslate;
    if (!whole || r.width() < 2 * radius || r.height() < 2 * radius) {
        p.save();
        draw(p, r, fill, edge, radius, width);
        p.restore();
        return;
    }
    const QPixmap& picture = corners(fill, edge, radius, width, ratio);
    const int x = r.x(), y = r.y(), right = r.right() + 1 - radius, bottom = r.bottom() + 1 - radius;
    // The straight lengths between the corners: a box 100 wide with radius 6 leaves 88. The size
    // of a corner in the picture is in device pixels, 12 at scaling 2.
    const int across = right - x - radius, down = bottom - y - radius, part = static_cast<int>(radius * ratio);
    p.drawPixmap(x, y, picture, 0, 0, part, part);
    p.drawPixmap(right, y, picture, part, 0, part, part);
    p.drawPixmap(x, bottom, picture, 0, part, part, part);
    p.drawPixmap(right, bottom, picture, part, part, part, part);
    // A middle column and two side strips, all inside the edge. They meet the corners and each
    // other without overlapping, so a translucent filling would not become darker at the joints.
    if (fill.isValid()) {
        p.fillRect(x + radius, y + width, across, r.height() - 2 * width, fill);
        p.fillRect(x + width, y + radius, radius - width, down, fill);
        p.fillRect(right, y + radius, radius - width, down, fill);
    }
    if (!width) return;
    p.fillRect(x + radius, y, across, width, edge);
    p.fillRect(x + radius, r.bottom() + 1 - width, across, width, edge);
    p.fillRect(x, y + radius, width, down, edge);
    p.fillRect(r.right() + 1 - width, y + radius, width, down, edge);
}

void ring(QPainter& p, const QRect& r, int radius) { box(p, r, QColor(), accent, radius, 2); }
void card(QPainter& p, const QRect& r) { box(p, r, paper, line, cardRadius); }

void roundOff(QPainter& p, const QRect& card) {
    QPainterPath outside;
    // Two nested shapes under the path's default odd-even rule: what lies in both stays open, so
    // only the tips outside the rounding are filled. The edge is drawn afterwards, because the
    // rows have painted over it.
    outside.addRect(card);
    outside.addRoundedRect(QRectF(card), cardRadius, cardRadius);
    p.save();
    p.setRenderHint(QPainter::Antialiasing);
    p.fillPath(outside, ground);
    p.restore();
    box(p, card, QColor(), line, cardRadius);
}

void panel(QPainter& p, const QRect& r) { box(p, r, ground, QColor(), panelRadius); }

void dim(QPainter& p, const QRect& r) {
    QColor veil = ink;
    veil.setAlphaF(0.2F);
    p.fillRect(r, veil);
}

/** The four corners of a soft shadow, in pixels of the screen, and between them one line to stretch. */
static QPixmap shadowPicture(int corner, qreal ratio) {
    constexpr double centre = shadowWidth + panelRadius;  // of the rounding, from the outer end of the shadow
    // At scaling 1 the corner is 2 * 18 + 10 = 46, so the picture is 93 wide: two corners and one
    // line between them that can be stretched.
    QImage picture(2 * corner + 1, 2 * corner + 1, QImage::Format_ARGB32_Premultiplied);
    // The distance of a pixel's middle from the centre of the rounding, in unscaled pixels, and 0
    // further inside. min() mirrors the second half. At scaling 1, pixel 0 gives 27.5 and pixel 46
    // gives 0.
    const auto inwards = [&](int i) { return std::max(0.0, centre - (std::min(i, 2 * corner - i) + 0.5) / ratio); };
    for (int y = 0; y < picture.height(); ++y)
        for (int x = 0; x < picture.width(); ++x) {
            // 0 is darkest and 1 is gone. Beside a straight edge at scaling 1, pixel 18, the first
            // of the panel, gives (9.5 - 10 + 4) / 20 = 0.175 and a strength of about 0.12; pixel
            // 0 gives 1.075, which the clamp turns into no shadow.
            const double away = (std::hypot(inwards(x), inwards(y)) - panelRadius + 4) / (shadowWidth + 2);
            const double light = std::clamp(1 - away, 0.0, 1.0), strength = 0.17 * light * light;
            picture.setPixelColor(x, y, QColor::fromRgbF(0.08F, 0.07F, 0.22F, static_cast<float>(strength)));
        }
    return QPixmap::fromImage(picture);
}

void shadow(QPainter& p, const QRect& panel) {
    static std::map<qreal, QPixmap> drawn;
    const qreal ratio = p.device()->devicePixelRatio();
    const int corner = static_cast<int>(std::ceil((2 * shadowWidth + panelRadius) * ratio));
    QPixmap& picture = drawn[ratio];
    if (picture.isNull()) picture = shadowPicture(corner, ratio);
    const QRect r =
        panel.adjusted(-shadowWidth, -shadowWidth + 5, shadowWidth, shadowWidth + 5);  // falls a little down
    // Edges are rounded to device pixels before the widths are taken from them, so neighbouring
    // pieces share an edge and leave no gap at scalings such as 1.25.
    const auto pixel = [&](int place) { return static_cast<int>(std::lround(place * ratio)); };
    const int xs[] = {pixel(r.x()), pixel(r.x()) + corner, pixel(r.right() + 1) - corner, pixel(r.right() + 1)};
    const int ys[] = {pixel(r.y()), pixel(r.y()) + corner, pixel(r.bottom() + 1) - corner, pixel(r.bottom() + 1)};
    // Where the three columns or rows begin in the picture: at scaling 1, at 0, 46 and 47, with
    // the end at 93. The middle piece is not drawn, because it lies within the panel.
    const int from[] = {0, corner, corner + 1, 2 * corner + 1};
    p.save();
    // Undoes the painter's scaling, so the coordinates that follow are device pixels and the
    // corners are copied one to one.
    p.scale(1 / ratio, 1 / ratio);
    for (int i = 0; i < 3; ++i)
        for (int j = 0; j < 3; ++j)
            if (i != 1 || j != 1)
                p.drawPixmap(QRect(xs[i], ys[j], xs[i + 1] - xs[i], ys[j + 1] - ys[j]), picture,
                             QRect(from[i], from[j], from[i + 1] - from[i], from[j + 1] - from[j]));
    p.restore();
}

void desktopBar(QPainter& p, const QRect& r, const QString& company, const std::vector<Fact>& facts) {
    p.fillRect(r, topBar);
    int right = r.right() + 1 - 16;
    const QFont& small = font(captionSize);
    // Placed from the right end, last fact first, so they read from left to right in the order of
    // the vector. The company's name gets what is left and is shortened if need be.
    for (auto fact = facts.rbegin(); fact != facts.rend(); ++fact) {
        const QString words = QString::fromStdString(fact->text);
        const int wide = width(words, small);
        text(p, {right - wide, r.y(), wide, r.height()}, words,
             fact->tone == Tone::warning ? rgb(0xF5B547) : rgb(0xC4CEDD), small);
        right -= wide + 19;
    }
    text(p, {r.x() + 16, r.y(), right - r.x() - 32, r.height()}, company, paper, font(textSize, semibold));
}

// A refused value outranks the focus, and the focus outranks the disabled state. The focus still
// shows on a refused field, by the edge of 2 pixels.
void field(QPainter& p, const QRect& r, const Face& face) {
    const QColor rim = face.refused ? danger : face.focus ? accent : face.enabled ? edge : line;
    box(p, r, face.refused ? dangerGround : face.enabled ? paper : ground, rim, controlRadius, face.focus ? 2 : 1);
}

void tile(QPainter& p, const QRect& r, const Face& face) {
    if (face.main) return box(p, r, face.down ? pressed : accent, face.focus ? ink : QColor(), cardRadius, 2);
    box(p, r,
        face.down      ? soft
        : face.enabled ? paper
                       : ground,
        face.focus || face.hover ? accent : edge, cardRadius, face.focus ? 2 : 1);
}

void button(QPainter& p, const QRect& r, const Face& face) {
    if (face.quiet) {
        if (face.hover || face.down) box(p, r, soft, QColor());
        if (face.focus) ring(p, r);
        return;
    }
    if (!face.main) {
        box(p, r, face.down ? soft : !face.enabled ? ground : paper, face.hover && face.enabled ? accent : edge);
        if (face.focus) ring(p, r);
        return;
    }
    const QColor fill = !face.enabled ? rgb(0xA9BEDF) : face.down || face.hover ? pressed : accent;
    // The accent ring used by the other buttons would not stand out from an accent filling. Here
    // an ink edge of 2 pixels and a gap of 1 in paper surround a filling that is 3 smaller on each
    // side, with a radius of 6 - 3.
    if (!face.focus) return box(p, r, fill, QColor());
    box(p, r, paper, ink, controlRadius, 2);
    box(p, r.adjusted(3, 3, -3, -3), fill, QColor(), controlRadius - 3);
}

constexpr int iconSize = 18, iconGap = 8;

// The key is all that follows the first tab; without one the answer is 0, which callers take as no
// key cap. The 12 is the space around the letters of the key.
static int capWidth(const QString& caption) {
    const QString key = caption.section('\t', 1);
    return key.isEmpty() ? 0 : width(key, font(11, medium)) + 12;
}

// Has to leave the room that button() uses. A text of 60 with an icon gives 27 + 60 + 26 = 113;
// without the icon 87, raised to 96. A caption without words gives a button of 40 for the icon
// alone.
int buttonWidth(const QString& caption, const QString& icon) {
    const int text = width(plain(caption), font(textSize, medium));
    if (!text) return buttonHeight + 4;
    const int cap = capWidth(caption);
    return std::max(96, 27 + text + (icon.isEmpty() ? 0 : iconSize + iconGap) + (cap ? cap + iconGap : 0));
}

void button(QPainter& p, const QRect& r, const Face& face, const QString& caption, const QString& name, bool beside) {
    button(p, r, face);
    const QFont& letters = font(textSize, medium);
    // The gap counts only when words follow, so an icon that stands alone is centred exactly.
    const int text = width(plain(caption), letters), before = name.isEmpty() ? 0 : iconSize + (text ? iconGap : 0);
    const QColor colour = face.main ? paper : !face.enabled ? hint : face.quiet ? look::caption : ink;
    // A key cap takes the right end. Icon and words then start at the left, since centred words
    // could run into it.
    if (const int cap = capWidth(caption)) {
        keyCap(p, {r.right() - 8 - cap, r.y() + (r.height() - 19) / 2, cap, 19}, caption.section('\t', 1));
        beside = true;
    }
    // In a button 120 wide, a text of 60 with its icon needs 86 and starts at 17. In a button that
    // is too narrow it starts at 6, and label() shortens the words.
    const int left = beside ? r.x() + 12 : r.x() + std::max(6, (r.width() - text - before) / 2);
    icon(p, {left, r.y(), iconSize, r.height()}, name, face.main ? paper : face.enabled ? accent : hint, iconSize);
    label(p, {left + before, r.y(), std::min(text, r.right() - 5 - left - before), r.height()}, caption, colour,
          letters);
}

static QRect middle(const QRect& r, int size) {
    return {r.x() + (r.width() - size) / 2, r.y() + (r.height() - size) / 2, size, size};
}

void check(QPainter& p, const QRect& r, bool on, const Face& face) {
    const QRect place = middle(r, 18);
    const QColor used = face.enabled ? accent : hint;
    if (!on) return box(p, place, face.enabled ? paper : ground, face.focus ? accent : edge, 5, face.focus ? 2 : 1);
    // With the focus the filled square is 18 - 6 = 12 wide, so the tick shrinks from 14 to 12 to
    // stay inside it.
    if (face.focus)
        box(p, place, paper, ink, 5, 2), box(p, place.adjusted(3, 3, -3, -3), used, QColor(), 2);
    else
        box(p, place, used, QColor(), 5);
    icon(p, place, "check", paper, face.focus ? 12 : 14);
}

void mark(QPainter& p, const QRect& r, bool on) {
    const QRect place = middle(r, 16);
    box(p, place, on ? accent : paper, on ? accent : edge, 3);
    if (on) icon(p, place, "check", paper, 12);
}

void keyCap(QPainter& p, const QRect& r, const QString& key) {
    box(p, r, ground, line, 4);
    text(p, r, key, caption, font(11, medium), Qt::AlignHCenter);
}

void grip(QPainter& p, const QRect& panel) {
    p.save();
    p.setRenderHint(QPainter::Antialiasing);
    p.setPen(QPen(line, 1.2));
    // bottomRight() is the last pixel inside, so one is added to reach the true corner. The longer
    // line runs from 12 left and 4 up to 4 left and 12 up.
    const QPointF corner = panel.bottomRight() + QPointF(1, 1);
    for (int far : {12, 8}) p.drawLine(corner - QPointF(far, 4), corner - QPointF(4, far));
    p.restore();
}

}  // namespace ui::look
