#pragma once
#include <string>
#include <vector>

#include "data/company/station.h"
#include "runtime/windows/window.h"

namespace shop::mainprog {

/**
 * A window that edits the station's settings in place, among other things. It loads them when it is made, and again when
 * it has ended: only what was saved stays in force.
 */
class SettingsWindow : public ui::Window {
  public:
    SettingsWindow(ui::Label title, const char* name);

    /** The entry of a number from 0 to `most`; without `most`, to what the variable holds. */
    ui::Control& number(ui::Label caption, qv::Variable variable, ui::Label picture, int most = 0);
    /** An explanation that wraps to the width of its card. */
    ui::Control& note(ui::Label words);

    bool run();
};

/** Keys of the station's file that are no shared settings. The window edits each of them in a variable of its own. */
class FileKeys {
  public:
    /** Reads the key into the variable. */
    void bind(const char* section, const char* key, qv::Variable variable);
    /** The keys to write: those that were changed, and numbers that the file lacks. */
    std::vector<StationValue> toWrite() const;

  private:
    struct Bound {
        const char *section, *key;
        qv::Variable variable;
        std::string loaded;
        bool missing;
    };
    std::vector<Bound> bound_;
};

/** Writes the station's files after the company's rows were stored. False: it failed, and the user has been told. */
[[nodiscard]] bool saveStationAfterCompany(const ui::Hook<void()>& save);

}  // namespace shop::mainprog
