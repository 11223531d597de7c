#pragma once
#include <algorithm>
#include <cstdint>
#include <random>
#include <set>
#include <string>
#include <tuple>
#include <vector>

#include "data/tables/cpdocuml.h"
#include "runtime/store/view.h"
#include "runtime/testing/scripted_user.h"

namespace tests {

/** The fields of a window, by their captions. */
struct Fields {
    std::vector<std::string> all;
    std::set<std::string> first = {};    // where the keys that lead back close the window
    std::set<std::string> undoing = {};  // which take back what was typed when they are left with these keys
};

/** Says some things in a window, and enters and leaves its fields in any order before and after each, by mouse and by keys. */
class RestlessUser {
  public:
    /** With 0 `steps` he goes straight from one thing to the next. What he does is told in `story`. */
    RestlessUser(ui::User& user, std::uint32_t seed, int steps, std::string& story)
        : story(story), u_(user), dice_(seed), steps_(steps) {}

    /** Passes fields without saying anything. He stops where a message or another window comes up. */
    void pass(const Fields& fields) {
        const std::string home = u_.title();
        for (int left = below(steps_ + 1); left && u_.message().empty() && u_.title() == home; --left) {
            const std::string here = u_.focus();
            if (here.ends_with(':') && below(2))
                leaveByKey(fields, here);
            else
                click(fields.all[static_cast<std::size_t>(below(static_cast<int>(fields.all.size())))]);
            entered.insert(u_.focus());
        }
    }
    void say(const std::string& field, const std::string& text) {
        story += field + " " + text + "\n";
        if (u_.focus() != field) u_.click(field);
        u_.type(text + "\n");
    }
    void press(const std::string& button) {
        story += "presses " + button + "\n";
        u_.click(button);
    }
    int below(int limit) { return static_cast<int>(dice_() % static_cast<unsigned>(limit)); }

    std::string& story;
    std::set<std::string> entered;  // fields that he came to by passing; whoever needs them anew clears them

  private:
    void click(const std::string& field) {
        if (u_.focus() == field || !u_.shows(field) || !u_.enabled(field)) return;
        story += "  clicks " + field + "\n";
        u_.click(field);
    }
    void leaveByKey(const Fields& fields, const std::string& here) {
        static constexpr struct {
            int key;
            const char* name;
        } keys[] = {{ui::key::Enter, "Enter"}, {ui::key::Tab, "Tab"},           {ui::key::Down, "Down"},
                    {ui::key::Up, "Up"},       {ui::key::BackTab, "Shift+Tab"}, {ui::key::Esc, "Esc"}};
        const int chosen = below(fields.first.contains(here) ? 3 : 6);
        const bool types = chosen >= 3 && fields.undoing.contains(here) && below(2);
        if (types) u_.type("7");
        story += "  " + here + (types ? " 7 " : " ") + keys[chosen].name + "\n";
        u_.press(keys[chosen].key);
    }

    ui::User& u_;
    std::mt19937 dice_;
    const int steps_;
};

/** The documents that were stored since, without what each has of its own: keys, numbers and the time. */
class NewDocuments {
  public:
    using Values = std::set<std::string>;  // "FAC MONTOEFE 232"

    Values values() const {
        static const std::set<std::string> own = {"CONTROL",  "CONTROLDOC", "CONTROLGIR", "CONTROLDEV",
                                                  "NUMREF",   "NUMDOC",     "HORA",       "NROCOMRET",
                                                  "DESCRIP1", "DESCRIP2",   "CONTADOR"};
        Values found;
        CpdocuML cpd;
        for (qv::View rows(cpd); rows.next();)
            for (const qv::Column& column : cpd.table().columns)
                if (const qv::Variable field = cpd.field(column.name);
                    cpd.rid > last_ && !own.contains(column.name) && !field.empty())
                    found.insert(cpd.tiptran.str() + " " + column.name + " " + field.read().asText());
        return found;
    }
    /** "-FAC MONTOTAR 232", "+FAC MONTOEFE 232" where `found` is not what was `expected`. */
    static std::string difference(const Values& expected, const Values& found) {
        std::string text;
        for (const auto& [sign, some, others] : {std::tuple('-', &expected, &found), {'+', &found, &expected}})
            for (const std::string& value : *some)
                if (!others->contains(value)) text += sign + value + "\n";
        return text;
    }

  private:
    static std::int64_t last() {
        std::int64_t last = 0;
        CpdocuML cpd;
        for (qv::View rows(cpd); rows.next();) last = std::max(last, cpd.rid);
        return last;
    }
    const std::int64_t last_ = last();
};

}  // namespace tests
