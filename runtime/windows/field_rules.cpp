#include "runtime/windows/field_rules.h"

#include <algorithm>

#include "runtime/windows/lists/list.h"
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

namespace {

thread_local UnknownCode* refused = nullptr;  // a report asks for codes on its own thread

}  // namespace

UnknownCode::UnknownCode(std::string_view code) {
    code_ = code.find('*') == code.npos ? qv::clip(code) : "";
    refused = this;
}
UnknownCode::~UnknownCode() { refused = nullptr; }

void takeUnknownCode(WindowState& window) {
    if (!refused || window.icon != Icon::none) return;
    const std::optional<std::string> code = std::exchange(refused->code_, {});
    for (const auto& control : window.controls)
        if (code && control->list) {
            window.unknownCode = code;
            control->list->servesField = true;
        }
}

void setChoices(Control& field, std::vector<Choice> choices) {
    ControlState& state = field.state();
    state.choices = std::move(choices);
    if (!state.widget) return;
    state.window.panel->place();
    state.widget->update();
}

}  // namespace ui
