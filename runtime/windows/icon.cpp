// Icons are small SVG drawings of strokes on a field of 24 by 24; flags are coloured shapes in a circle of 512.
#include <cmath>
#include <map>

#include <QHash>
#include <QPainter>
#include <QPainterPath>
#include <QPixmap>

#include "runtime/host/resource.h"
#include "runtime/windows/look.h"

namespace ui::look {
namespace {

/** Reads numbers and letters of path data: "M20 6 9 17l-5-5a1 1 0 0 1.5.5". */
struct Scanner {
    // What is still unread. It is only a view, so the text must outlive the scanner.
    std::string_view rest;

    void skip() {
        while (!rest.empty() && (rest[0] == ' ' || rest[0] == ',' || rest[0] == '\n')) rest.remove_prefix(1);
    }
    // Leaves the letter as it was when a number comes next, since path data may omit a repeated
    // command: "L1 2 3 4" is two lines. False at the end of the data.
    bool command(char& letter) {
        skip();
        if (rest.empty()) return false;
        if (std::isalpha(static_cast<unsigned char>(rest[0]))) letter = rest[0], rest.remove_prefix(1);
        return true;
    }
    // Ends before a second point or a sign, so "1.5.5" is read as 1.5 and .5, and "5-5" as 5 and
    // -5. Empty text gives 0.
    double number() {
        skip();
        std::size_t n = !rest.empty() && (rest[0] == '-' || rest[0] == '+');
        for (bool point = false; n < rest.size(); ++n) {
            if (rest[n] == '.' && !point)
                point = true;
            else if (rest[n] < '0' || rest[n] > '9')
                break;
        }
        const double value = QByteArray::fromRawData(rest.data(), static_cast<qsizetype>(n)).toDouble();
        // Drops at least one character if there is one, so a stray sign reads as 0 and is not met
        // again.
        rest.remove_prefix(std::max<std::size_t>(n, rest.empty() ? 0 : 1));
        return value;
    }
    bool flag() {  // may stand without a blank before the next number
        skip();
        const bool on = !rest.empty() && rest[0] == '1';
        if (!rest.empty()) rest.remove_prefix(1);
        return on;
    }
};

/** An arc of an ellipse from where the path is, as curves of at most a quarter turn. */
void arc(QPainterPath& path, double rx, double ry, double turn, bool large, bool sweep, QPointF to) {
    const QPointF from = path.currentPosition();
    if (rx == 0 || ry == 0 || from == to) return path.lineTo(to);
    const double phi = turn * M_PI / 180, c = std::cos(phi), s = std::sin(phi);
    const QPointF half = (from - to) / 2;
    // Half the chord, turned into the axes of the ellipse, where the centre is easier to find.
    const double x = c * half.x() + s * half.y(), y = c * half.y() - s * half.x();
    // Radii too short to span both ends grow until they just do: radius 1 with ends 4 apart
    // becomes 2.
    const double grow = std::max(1.0, std::sqrt(x * x / (rx * rx) + y * y / (ry * ry)));
    rx *= grow, ry *= grow;
    const double under = rx * rx * y * y + ry * ry * x * x;
    // Two ellipses pass through both ends; the flags choose the sign and so the centre. After
    // growing, rounding can push the root's operand just below zero, which max() prevents.
    const double k = std::sqrt(std::max(0.0, rx * rx * ry * ry / under - 1)) * (large == sweep ? -1 : 1);
    const double cx = k * rx * y / ry, cy = -k * ry * x / rx;
    const QPointF centre = QPointF(c * cx - s * cy, s * cx + c * cy) + (from + to) / 2;
    const double start = std::atan2((y - cy) / ry, (x - cx) / rx);
    double angle = std::atan2((-y - cy) / ry, (-x - cx) / rx) - start;
    // The difference of two atan2 results may run the wrong way round; a full turn brings it to
    // the side that sweep asks for.
    if (sweep && angle < 0) angle += 2 * M_PI;
    if (!sweep && angle > 0) angle -= 2 * M_PI;
    // The small deduction keeps a quarter turn one curve when rounding makes it slightly more.
    const int parts = static_cast<int>(std::ceil(std::abs(angle) / (M_PI / 2) - 1e-6));
    // Distance of the control points along the tangent for a unit circle, about 0.552 for a
    // quarter turn. It takes the sign of the step, so both directions work.
    const double step = angle / parts, reach = 4.0 / 3 * std::tan(step / 4);
    auto at = [&](double u, double v) { return centre + QPointF(c * rx * u - s * ry * v, s * rx * u + c * ry * v); };
    for (int i = 0; i < parts; ++i) {
        const double a = start + i * step, b = a + step;
        path.cubicTo(at(std::cos(a) - reach * std::sin(a), std::sin(a) + reach * std::cos(a)),
                     at(std::cos(b) + reach * std::sin(b), std::sin(b) - reach * std::cos(b)),
                     at(std::cos(b), std::sin(b)));
    }
}

QPainterPath pathOf(std::string_view data) {
    QPainterPath path;
    Scanner in{data};
    QPointF control;  // the last curve's, for S and T
    char letter = 'M', before = 0;
    while (in.command(letter)) {
        // Lower-case letters count from where the command began, so all points of one curve share
        // this origin.
        const QPointF now = path.currentPosition(), origin = std::islower(letter) ? now : QPointF();
        auto point = [&] {
            // Read in a statement of its own, because C++ does not fix the order in which
            // arguments are evaluated.
            const double x = in.number();
            return origin + QPointF(x, in.number());
        };
        const char kind = static_cast<char>(std::toupper(letter));
        auto mirrored = [&](const char* curves) {
            // Mirrors the last control point at the current one: (8,6) at (10,10) gives (12,14).
            // After another kind of command it is the current point itself. strchr also finds the
            // closing zero, hence the test of before.
            return before && std::strchr(curves, before) ? now * 2 - control : now;
        };
        switch (kind) {
            case 'M':
                // Further pairs after a move are lines, which read() also relies on for the points
                // of a polygon.
                path.moveTo(point()), letter = std::islower(letter) ? 'l' : 'L';
                break;
            case 'L':
                path.lineTo(point());
                break;
            case 'H':
                path.lineTo(origin.x() + in.number(), now.y());
                break;
            case 'V':
                path.lineTo(now.x(), origin.y() + in.number());
                break;
            case 'C':
            case 'S': {
                const QPointF first = kind == 'C' ? point() : mirrored("CS");
                control = point();
                path.cubicTo(first, control, point());
                break;
            }
            case 'Q':
            case 'T':
                control = kind == 'Q' ? point() : mirrored("QT"), path.quadTo(control, point());
                break;
            case 'A': {
                const double rx = in.number(), ry = in.number(), turn = in.number();
                // The flags take one character each: in "0 0 1.5.5" the turn is 0, the flags are 0
                // and 1, and the end point is .5 .5.
                const bool large = in.flag(), sweep = in.flag();
                arc(path, rx, ry, turn, large, sweep, point());
                break;
            }
            case 'Z':
                path.closeSubpath();
                break;
            // An unknown letter ends the reading; what was drawn before it is kept.
            default:
                return path;
        }
        before = kind;
    }
    return path;
}

struct Drawing {
    QPainterPath strokes, filled;
    std::vector<std::pair<QPainterPath, QColor>> coloured;  // of a flag; the first one is its circle
};

// The blank in front keeps "x" from matching inside "rx" or "cx". A missing attribute gives an
// empty view, which read() turns into the number 0.
std::string_view attribute(std::string_view element, std::string_view name) {
    const std::string start = " " + std::string(name) + "=\"";
    const auto at = element.find(start);
    if (at == element.npos) return {};
    element.remove_prefix(at + start.size());
    return element.substr(0, element.find('"'));
}

// Cuts the text at each '>', so an element is recognised only if it follows the one before without
// a blank.
Drawing read(std::string_view svg) {
    Drawing drawing;
    for (std::size_t end; (end = svg.find('>')) != svg.npos; svg.remove_prefix(end + 1)) {
        const std::string_view e = svg.substr(0, end);
        auto n = [&](std::string_view name) { return Scanner{attribute(e, name)}.number(); };
        QPainterPath shape;
        if (e.starts_with("<path")) shape = pathOf(attribute(e, "d"));
        if (e.starts_with("<circle")) shape.addEllipse(QPointF(n("cx"), n("cy")), n("r"), n("r"));
        if (e.starts_with("<ellipse")) shape.addEllipse(QPointF(n("cx"), n("cy")), n("rx"), n("ry"));
        if (e.starts_with("<rect")) shape.addRoundedRect(n("x"), n("y"), n("width"), n("height"), n("rx"), n("rx"));
        if (e.starts_with("<line")) shape.moveTo(n("x1"), n("y1")), shape.lineTo(n("x2"), n("y2"));
        if (e.starts_with("<poly")) shape = pathOf("M" + std::string(attribute(e, "points")));
        const std::string_view fill = attribute(e, "fill");
        // Such a shape is also added to the strokes below, so it gets an outline as well.
        if (fill == "currentColor") drawing.filled.addPath(shape);
        if (fill.starts_with('#'))
            drawing.coloured.emplace_back(shape, QColor(QString::fromUtf8(fill.data(), fill.size())));
        else
            drawing.strokes.addPath(shape);
    }
    return drawing;
}

// An unknown name is kept as an empty drawing and so warned of once. Use the reference before the
// next call, as an insertion may move the entries.
const Drawing& drawingOf(const QString& name) {
    static QHash<QString, Drawing> known;
    auto at = known.find(name);
    if (at == known.end()) {
        const std::string_view svg = host::resource("icon/" + name.toStdString());
        if (svg.empty()) qWarning("No icon is named %s", qUtf8Printable(name));
        at = known.insert(name, read(svg));
    }
    return *at;
}

}  // namespace

bool hasIcon(const QString& name) { return !host::resource("icon/" + name.toStdString()).empty(); }

QPixmap icon(const QString& name, const QColor& colour, int pixels, qreal ratio) {
    static std::map<std::tuple<QString, QRgb, int, qreal>, QPixmap> drawn;
    // A new entry is a null pixmap, which marks it as still to be drawn.
    QPixmap& picture = drawn[{name, colour.rgba(), pixels, ratio}];
    if (picture.isNull()) {
        // Size in device pixels: 16 at a ratio of 1.5 makes 24, while painting still counts to 16.
        picture = QPixmap(QSize(pixels, pixels) * ratio);
        picture.setDevicePixelRatio(ratio);
        picture.fill(Qt::transparent);
        QPainter p(&picture);
        p.setRenderHint(QPainter::Antialiasing);
        const Drawing& drawing = drawingOf(name);
        const double scale = pixels / (drawing.coloured.empty() ? 24.0 : 512.0);
        p.scale(scale, scale);
        // The first shape clips the others to the flag's circle; without coloured shapes the loop
        // never reaches for it.
        for (const auto& [shape, fill] : drawing.coloured)
            p.fillPath(shape.intersected(drawing.coloured[0].first), fill);
        p.fillPath(drawing.filled, colour);
        // The pen is scaled too: its width of 2 becomes 4 when an icon is drawn 48 wide.
        p.strokePath(drawing.strokes, QPen(colour, 2, Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    }
    return picture;
}

void icon(QPainter& p, const QRect& r, const QString& name, const QColor& colour, int pixels) {
    if (name.isEmpty()) return;
    p.drawPixmap(r.x() + (r.width() - pixels) / 2, r.y() + (r.height() - pixels) / 2,
                 icon(name, colour, pixels, p.device()->devicePixelRatio()));
}

}  // namespace ui::look
