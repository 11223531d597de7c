// The keyboard on the screen. It lies at the foot of the program's window, and the windows make room for it.
#include <algorithm>
#include <array>
#include <QMouseEvent>
#include <QPainter>

#include "runtime/windows/home.h"
#include "runtime/windows/look.h"
#include "runtime/windows/screen.h"

namespace ui {
namespace {

// The five rows are laid on a grid of 11 columns. The signs stand as capitals, which lookups and
// accents rely on; small letters are made only for painting and typing.
constexpr int columns = 11, widest = 1080;
constexpr std::array rows = {u"1234567890<", u"QWERTYUIOP´", u"ASDFGHJKLÑ>", u"^ZXCVBNM-*.", u"@_% /,~×"};

/** Pixels; a low screen has lower keys. */
struct Measures {
    int rowHeight, gap, edge;
    // The last row has no gap below it, so one is taken off: with 36, 4 and 5 this gives 5 * 40 -
    // 4 + 10 = 206.
    int height() const { return static_cast<int>(rows.size()) * (rowHeight + gap) - gap + 2 * edge; }
};
Measures measures() {
    const int screen = Screen::get().height();
    if (screen < 700) return {36, 4, 5};
    return screen < 800 ? Measures{42, 5, 8} : Measures{48, 6, 12};
}

/** Keys that are no letters, with their names for the scripted user. */
struct Special {
    QChar sign;
    const char *name, *icon;
    // 0 = nothing is typed: press() handles the sign itself.
    int key;
};
constexpr Special specials[] = {{'<', "Borrar", "delete", key::Backspace},
                                {'>', "Entrar", "corner-down-left", key::Enter},
                                {'~', "Limpiar", "eraser", Qt::Key_Clear},
                                {'^', "Minúsculas", "arrow-big-down", 0},
                                {u'×', "Cerrar", "chevron-down", 0}};
const Special* specialOf(QChar sign) {
    const auto found = std::find_if(std::begin(specials), std::end(specials), [&](auto& s) { return s.sign == sign; });
    return found == std::end(specials) ? nullptr : found;
}
constexpr QChar small = '^', accent = u'´', away = u'×';

// A tap goes from mousePressEvent() through mouseReleaseEvent() to press(), which changes a state
// of the keyboard or hands the key to type(). Painting, taps and placeOf() all ask keys() for the
// places, so what is seen and what is hit agree. It takes no focus, so that the field being typed
// into keeps it.
class Keyboard : public QWidget {
  public:
    Keyboard() : QWidget(&Screen::get()) { setFocusPolicy(Qt::NoFocus); }

    /** Where the key with this letter or name is; empty = there is none. */
    QRect placeOf(const QString& name) const {
        for (const Key& key : keys()) {
            const Special* special = specialOf(key.sign);
            // A special key answers only to its name, not to its sign; a letter is found in either
            // case.
            if (special ? name == special->name : name.size() == 1 && name[0].toUpper() == key.sign) return key.place;
        }
        return {};
    }

  protected:
    struct Key {
        QChar sign;
        QRect place;
    };

    std::vector<Key> keys() const {
        const Measures m = measures();
        const int rowHeight = m.rowHeight, gap = m.gap, edge = m.edge;
        const int width = std::min(this->width() - 2 * edge, widest), left = (this->width() - width) / 2;
        std::vector<Key> all;
        int y = edge;
        for (const QStringView row : rows) {
            int column = 0;
            for (const QChar sign : row) {
                // The space bar takes the columns that its row leaves free: 11 - 8 + 1 = 4.
                const int wide = sign == ' ' ? columns - static_cast<int>(row.size()) + 1 : 1;
                // Multiplying before dividing spreads the rounding over the row. With width 1080
                // and gap 6, columns begin at 0, 98, 197, and the last key still ends exactly at
                // 1080.
                const auto at = [&](int n) { return left + n * (width + gap) / columns; };
                all.push_back({sign, {at(column), y, at(column + wide) - at(column) - gap, rowHeight}});
                column += wide;
            }
            y += rowHeight + gap;
        }
        return all;
    }

    void paintEvent(QPaintEvent*) override {
        QPainter p(this);
        p.fillRect(rect(), look::desktop);
        p.fillRect(0, 0, width(), 1, look::edge);
        for (const Key& key : keys()) {
            const bool held = (key.sign == small && small_) || (key.sign == accent && accented_);
            look::tile(p, key.place, {.down = held || key.place.contains(pressed_)});
            if (const Special* special = specialOf(key.sign))
                look::icon(p, key.place, special->icon, look::accent, 22);
            else
                look::text(p, key.place, small_ ? key.sign.toLower() : key.sign, look::ink, look::font(18),
                           Qt::AlignHCenter);
        }
    }

    void mousePressEvent(QMouseEvent* event) override {
        pressed_ = event->position().toPoint();
        update();
    }
    void mouseReleaseEvent(QMouseEvent* event) override {
        // The point outside all keys ends the pressed look. A tap counts only if it ends on the
        // key where it began, so sliding off cancels it.
        const QPoint from = std::exchange(pressed_, {-1, -1}), at = event->position().toPoint();
        update();
        for (const Key& key : keys())
            if (key.place.contains(from) && key.place.contains(at)) return press(key.sign);
    }

  private:
    void press(QChar sign) {
        // These keys return before the accent is used up, so it still waits after Backspace.
        if (const Special* special = specialOf(sign); special && special->key)
            return type(special->key, special->key == key::Enter ? "\r" : "");
        if (sign == small) return void(small_ = !small_);
        if (sign == accent) return void(accented_ = !accented_);
        if (sign == away) return showKeyboard(false);
        static const QString plain = "AEIOU", marked = "ÁÉÍÓÚ";
        // The exchange stands first so that any character uses up the accent: before B it is
        // dropped and B is typed, before A it gives Á.
        if (const qsizetype vowel = plain.indexOf(sign); std::exchange(accented_, false) && vowel >= 0)
            sign = marked[vowel];
        // The key code stays that of the capital and only the text is lowered, as with a real
        // keyboard.
        type(sign.unicode(), QString(small_ ? sign.toLower() : sign));
    }

    bool small_ = false, accented_ = false;
    QPoint pressed_{-1, -1};
};

// Null while the keyboard is closed. Each opening makes a new one, so small letters and a waiting
// accent do not outlast it.
Keyboard* keyboard = nullptr;
bool follows = false;

}  // namespace

void placeKeyboard(const QRect& window) {
    if (!keyboard) return;
    keyboard->setGeometry(0, window.height() - measures().height(), window.width(), measures().height());
    keyboard->raise();
}

int keyboardHeight() { return keyboard ? measures().height() : 0; }

void keyboardFor(const ControlState* focus) {
    // A drop list is a field too, but nothing needs typing there; without a focus the keyboard
    // closes.
    if (follows) showKeyboard(focus && isField(*focus) && focus->part != Part::drop);
}

QRect keyOnScreen(const QString& name) {
    // Moved from the keyboard's own coordinates to those of the program's window; an empty place
    // stays empty.
    return keyboard ? keyboard->placeOf(name).translated(keyboard->pos()) : QRect();
}

bool keyboardShown() { return keyboard; }
// Takes effect at the next keyboardFor(); what is shown now stays.
void keyboardFollowsFocus(bool yes) { follows = yes; }

void showKeyboard(bool shown) {
    onScreen([shown] {
        // Compared when the work runs, so a repeated request neither makes a second keyboard nor
        // places the windows again.
        if (shown == (keyboard != nullptr)) return;
        if (shown) {
            keyboard = new Keyboard;
            placeKeyboard(Screen::get().rect());
            keyboard->show();
        } else {
            keyboard->hide();
            // The pointer is cleared at once, so that keyboardHeight() is 0 by the time the
            // windows are placed below.
            std::exchange(keyboard, nullptr)->deleteLater();  // it may be its own key that closes it
        }
        Screen::get().placeAll();
    });
}

}  // namespace ui
