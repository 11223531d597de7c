#pragma once
#include <optional>
#include <string>
#include <vector>

#include "runtime/windows/window.h"

/** Fields whose valid values follow from other data. */
namespace ui {

/** The check runs whenever the field is left. Its refusal is shown, and the field stays red and keeps the focus. */
Control& validate(Control& field, Hook<qv::Verdict()> check);

/**
 * While it lives, the next list opens by itself because a typed code is unknown. That is a refusal: what was typed before
 * the list stood on the screen was not meant for it, and Enter takes only a row whose code, reference or name begins with
 * this code, or with what was typed in the list since. An arrow key or a touch sets Enter free until more is typed.
 * Without a code the list opens because none was typed, or was asked for: Enter takes its highlighted row, unless something
 * else was typed in the list.
 */
class UnknownCode {
  public:
    explicit UnknownCode(std::string_view code = "");  // "*" asks for the list, and is no such code
    ~UnknownCode();
    UnknownCode(const UnknownCode&) = delete;

  private:
    friend void takeUnknownCode(WindowState& window);
    std::optional<std::string> code_;  // nothing: the list has opened
};

/** Gives an option or a drop list other choices, also while its window is open. */
void setChoices(Control& field, std::vector<Choice> choices);

}  // namespace ui
