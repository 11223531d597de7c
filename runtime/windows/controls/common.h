#pragma once
#include <QString>

#include "runtime/windows/internals.h"
#include "runtime/windows/look.h"

/** What the controls' widgets share. */
namespace ui {

inline QString words(std::string_view utf8) {
    return QString::fromUtf8(utf8.data(), static_cast<qsizetype>(utf8.size()));
}
inline QString shownIn(const ControlState& c) {
    return c.variable ? words(c.picture.show(c.variable.read())) : QString();
}

/** Whether a control's value is aligned to the right, as figures and dates are. */
inline bool atRight(const ControlState& c) { return c.picture.number() || c.variable.kind == qv::Kind::date; }

/** The width in pixels of a field for so many characters. All short codes get the same width. */
constexpr int fieldWidth(int characters) { return 22 + 9 * std::max(4, characters); }
inline int most(const ControlState& c) { return c.picture.width() ? c.picture.width() : c.variable.width; }  // 0 = any
inline int characters(const ControlState& c) { return most(c) ? most(c) : 40; }

inline QColor colourOf(Tone tone) {
    constexpr QColor colours[] = {look::ink, look::accent, look::caption, look::good, look::warning, look::danger};
    return colours[static_cast<int>(tone)];
}

/** The place in `choices` of what the variable holds; -1 = none. */
int chosenOf(const ControlState& c);
/** Selects a choice as if the user had. Nothing happens when it does not exist or the control is locked. */
void choose(ControlState& c, int place);

void beReadable();               // screen readers learn to ask our widgets; once
void tellFocus(Widget& widget);  // and hear that the focus came here

}  // namespace ui
