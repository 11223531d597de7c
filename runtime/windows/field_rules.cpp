#include "runtime/windows/field_rules.h"

#include "runtime/windows/panel.h"

namespace ui {

Control& validate(Control& field, Hook<qv::Verdict()> check) {
    ControlState& state = field.state();
    state.check = [&state, check = std::move(check)] {
        state.refused = !passes(check());
        return !state.refused;
    };
    return field.touched();
}

void setChoices(Control& field, std::vector<Choice> choices) {
    ControlState& state = field.state();
    state.choices = std::move(choices);
    if (!state.widget) return;
    state.window.panel->place();
    state.widget->update();
}

}  // namespace ui
