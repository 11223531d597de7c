#pragma once
#include <functional>
#include <QColor>
#include <QFont>
#include <QRect>
#include <QString>
#include <QStringList>

#include "runtime/windows/window.h"

class QPixmap;

/** How everything looks: colours, sizes, type, icons, and painters for the shapes that windows and lists share. */
namespace ui::look {

constexpr QColor rgb(unsigned hex) {
    return {static_cast<int>(hex >> 16), static_cast<int>(hex >> 8 & 255), static_cast<int>(hex & 255)};
}

inline constexpr QColor ink = rgb(0x1B2534), caption = rgb(0x556278), hint = rgb(0x8B97A9);
inline constexpr QColor paper = rgb(0xFFFFFF), ground = rgb(0xF3F5F9), desktop = rgb(0xE7ECF3), topBar = rgb(0x1C2B42);
inline constexpr QColor line = rgb(0xD5DCE6), edge = rgb(0xB9C4D3);  // of cards and lists; of what can be used
inline constexpr QColor accent = rgb(0x1F5FBF), pressed = rgb(0x194E9D), soft = rgb(0xE6EFFB),
                        onAccent = rgb(0xD6E4FA);  // quiet words on the filled surface
inline constexpr QColor stripe = rgb(0xF1F6FC), chosen = rgb(0xCCE0F8), chosenIdle = rgb(0xE2E8F0);  // rows of lists
inline constexpr QColor danger = rgb(0xC0392B), dangerGround = rgb(0xFDECEA), warning = rgb(0xB46A00),
                        good = rgb(0x1E7F4F);

// pixels
inline constexpr int textSize = 14, captionSize = 13, titleSize = 17;
inline constexpr int entryHeight = 32, buttonHeight = 36, rowHeight = 30, headerHeight = 34, topBarHeight = 44,
                     menuBarHeight = 40;
inline constexpr int touchButton = 48, touchRow = 40, touchTile = 48;                       // in touch windows
inline constexpr int crampedButton = 40, crampedRow = 36, crampedGap = 6, crampedEdge = 8;  // and on a low desk
inline constexpr int controlRadius = 6, cardRadius = 8, panelRadius = 10, shadowWidth = 18;
inline constexpr int rowGap = 6, captionGap = 10, cardGap = 12, cardEdge = 13, panelEdge = 18;
inline constexpr int cellEdge = 10, scrollWidth = 12;

/** Sets the fonts, colours, style and Qt's Spanish texts of the whole program. Call it once, after QApplication. */
void start();

enum Weight { regular = QFont::Normal, medium = QFont::Medium, semibold = QFont::DemiBold };
const QFont& font(int pixels = textSize, Weight weight = regular);
int width(const QString& text, const QFont& font);
/** Is told of each text that is painted without room for all of it. Tests use it to find captions that are cut. */
extern std::function<void(const QString&)> onCutText;
/** The font in which an amount fits its room. An amount is never cut: it gets smaller. */
const QFont& fitting(const QString& amount, int room, int size = textSize, Weight weight = regular);

/** The baseline of text in a row. Capitals are centred, so captions and fields beside each other line up. */
int baseline(const QRect& r, const QFont& font);
/** A line of text, centred in height; what does not fit ends in "…". */
void text(QPainter& p, const QRect& r, const QString& text, const QColor& colour = ink,
          const QFont& font = look::font(), Qt::Alignment side = Qt::AlignLeft);
/** Draws a caption whose letter after "&" is underlined. "&&" is a plain "&". */
void label(QPainter& p, const QRect& r, const QString& caption, const QColor& colour = look::caption,
           const QFont& font = look::font(captionSize), Qt::Alignment side = Qt::AlignLeft);
QString plain(const QString& caption);  // without its &, and without the key that follows a tab
QChar letter(const QString& caption);   // the letter after &, small; null when there is none

/** An icon by its Lucide name, in the middle of a place. Names must stand in quotes somewhere in the sources. */
void icon(QPainter& p, const QRect& r, const QString& name, const QColor& colour = accent, int pixels = 20);
QPixmap icon(const QString& name, const QColor& colour, int pixels, qreal ratio = 1);
bool hasIcon(const QString& name);

/** A rounded box whose edge lies on whole pixels; an invalid colour leaves edge or filling out. */
void box(QPainter& p, const QRect& r, const QColor& fill, const QColor& edge, int radius = controlRadius,
         int width = 1);
void ring(QPainter& p, const QRect& r, int radius = controlRadius);  // this has the keyboard
void card(QPainter& p, const QRect& r);
void roundOff(QPainter& p, const QRect& card);  // after rows were painted up to its corners
void shadow(QPainter& p, const QRect& panel);   // reaches shadowWidth beyond the panel
void panel(QPainter& p, const QRect& r);        // ground of a window
void dim(QPainter& p, const QRect& r);          // lies over windows that wait for the one above
void desktopBar(QPainter& p, const QRect& r, const QString& company, const std::vector<Fact>& facts);

struct Face {
    bool focus = false, down = false, hover = false, enabled = true;
    bool main = false;     // the one filled button of a window
    bool quiet = false;    // a button that is only its words
    bool refused = false;  // a field whose text is no value
};
void field(QPainter& p, const QRect& r, const Face& face);   // the box of an entry
void tile(QPainter& p, const QRect& r, const Face& face);    // a large button, a key
void button(QPainter& p, const QRect& r, const Face& face);  // without its caption
/** A button with icon and caption; beside = both from the left edge, as in a column of commands. */
void button(QPainter& p, const QRect& r, const Face& face, const QString& caption, const QString& icon,
            bool beside = false);
int buttonWidth(const QString& caption, const QString& icon);
void check(QPainter& p, const QRect& r, bool on, const Face& face = {});  // 18 by 18, in the middle
void mark(QPainter& p, const QRect& r, bool on);                          // the quieter one in rows of lists
void keyCap(QPainter& p, const QRect& r, const QString& key);
void grip(QPainter& p, const QRect& panel);  // a window can be made larger here

}  // namespace ui::look
