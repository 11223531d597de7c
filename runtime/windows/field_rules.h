#pragma once
#include <vector>

#include "runtime/windows/window.h"

/** Fields whose valid values follow from other data. */
namespace ui {

/** The check runs whenever the field is left. Its refusal is shown, and the field stays red and keeps the focus. */
Control& validate(Control& field, Hook<qv::Verdict()> check);

/** Gives an option or a drop list other choices, also while its window is open. */
void setChoices(Control& field, std::vector<Choice> choices);

}  // namespace ui
