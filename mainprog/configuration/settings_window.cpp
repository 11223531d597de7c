/*
 * Gives the settings windows their shared behaviour: loading the station around a window, checking
 * numbers, and tying variables to keys of the station file. FileKeys::bind notes what was loaded,
 * and toWrite later returns what has to be stored.
 */
#include "mainprog/configuration/settings_window.h"

#include <algorithm>

#include "data/company/station_file.h"
#include "runtime/error.h"
#include "runtime/windows/field_rules.h"

namespace shop::mainprog {

SettingsWindow::SettingsWindow(ui::Label title, const char* name) : Window(title, name) { loadStation(); }

// Refuses negative values and those above `most`, where 0 means no upper limit. With a limit of
// 65535, that number passes and 65536 does not.
ui::Control& SettingsWindow::number(ui::Label caption, qv::Variable variable, ui::Label picture, int most) {
    return ui::validate(entry(caption, variable, picture), [variable, most]() -> qv::Verdict {
        const qv::Number value = variable.read().asNumber();
        if (value < qv::Number(0)) return "El valor no puede ser negativo.";
        if (most && value > qv::Number(most)) return "El valor no puede ser mayor que " + std::to_string(most) + ".";
        return {};
    });
}

ui::Control& SettingsWindow::note(ui::Label words) {
    constexpr int leastWidth = 260;
    return text(words).tone(ui::Tone::muted).size(leastWidth).wide();
}

bool SettingsWindow::run() {
    const bool accepted = Window::run();
    // Runs after a cancel as well, so edits that no button saved do not stay in the shared
    // settings.
    loadStation();
    return accepted;
}

void FileKeys::bind(const char* section, const char* key, qv::Variable variable) {
    std::string stored = stationFile().get(section, key);
    qv::Number number;
    const bool comma = !variable.isText() && !stored.empty() && !qv::Number::read(stored, number);
    if (comma) std::ranges::replace(stored, ',', '.');  // typed by hand as 7,00: the right form is stored with the rest
    variable.write(stored);
    // The value is read back from the variable, so a change of form in writing does not count as
    // an edit.
    bound_.push_back({section, key, variable, variable.read().asText(), stored.empty() || comma});
}

std::vector<StationValue> FileKeys::toWrite() const {
    std::vector<StationValue> values;
    // A number whose key was empty or had a comma is written even unedited; an empty text is left
    // out until it changes.
    for (const Bound& one : bound_)
        if (std::string now = one.variable.read().asText();
            now != one.loaded || (one.missing && !one.variable.isText()))
            values.push_back({one.section, one.key, std::move(now)});
    return values;
}

bool saveStationAfterCompany(const ui::Hook<void()>& save) {
    try {
        save();
        return true;
    } catch (const qv::Error& error) {
        ui::showError(
            error, std::string("Los datos de la empresa se guardaron, pero no los de esta estación.|") + error.what());
        return false;
    }
}

}  // namespace shop::mainprog
