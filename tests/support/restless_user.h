#pragma once
#include <gtest/gtest.h>

#include <algorithm>
#include <cstdint>
#include <functional>
#include <random>
#include <set>
#include <string>
#include <tuple>
#include <vector>

#include "data/tables/cpdocuml.h"
#include "runtime/error.h"
#include "runtime/store/view.h"
#include "runtime/testing/scripted_user.h"
#include "tests/system/system.h"

namespace tests {

/** The fields of a window, by their captions. */
struct Fields {
    std::vector<std::string> all;
    std::set<std::string> first = {};    // where the keys that lead back close the window
    std::set<std::string> undoing = {};  // which take back what was typed when they are left with these keys
    std::set<std::string> last = {};     // where Enter presses a button of the window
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
    void say(const std::string& field, const std::string& text, const char* end = "\n") {
        story += field + " " + text + "\n";
        std::replace(story.end() - static_cast<std::ptrdiff_t>(text.size()) - 1, story.end() - 1, '\n', '|');
        u_.click(field);
        u_.press(ui::key::Ctrl + 'A');  // a click into the field that has the focus marks nothing
        u_.type(text + end);
    }
    void press(const std::string& button) {
        story += "presses " + button + "\n";
        u_.click(button);
    }
    /** Whether he does something that he would not do on the straight way. */
    bool strays() { return steps_ && below(2); }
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
        const int from = fields.last.contains(here) ? 1 : 0;
        const int chosen = from + below((fields.first.contains(here) ? 3 : 6) - from);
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
        static const std::set<std::string> own = {"CONTROL",   "CONTROLDOC", "CONTROLGIR", "CONTROLDEV", "NUMPRE",
                                                  "NUMREFDEV", "NUMREF",     "NUMDOC",     "HORA",       "NROCOMRET",
                                                  "DESCRIP1",  "DESCRIP2",   "CONTADOR"};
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

using Script = std::function<void(ui::User&, RestlessUser&)>;

/** The script runs twice: straight, and with fields that are passed in any order. Both have to store the same. */
inline void expectTheSameStored(std::uint32_t seed, const std::function<void()>& program, const Script& script) {
    std::string story;
    const auto run = [&](int steps) {
        story.clear();
        const NewDocuments documents;
        ui::play([&] { program(); },
                 [&](ui::User& u) {
                     RestlessUser restless(u, seed, steps, story);
                     script(u, restless);
                 });
        return documents.values();
    };
    try {
        const NewDocuments::Values expected = run(0), found = run(6);
        EXPECT_TRUE(expected == found) << "seed " << seed << "\n" << NewDocuments::difference(expected, found) << story;
        EXPECT_FALSE(expected.empty()) << "seed " << seed;
    } catch (const qv::Error& error) { ADD_FAILURE() << "seed " << seed << "\n" << error.what() << "\n" << story; }
}

/** For a long run, set QUORVIS_RANDOM_STEPS to the number of seeds, and QUORVIS_RANDOM_SEED. */
inline void forSomeSeeds(int usual, const std::function<void(std::uint32_t seed, std::mt19937& dice)>& work) {
    auto seed = static_cast<std::uint32_t>(numberFrom("QUORVIS_RANDOM_SEED", 1)) * 1000;
    for (int left = numberFrom("QUORVIS_RANDOM_STEPS", usual); left; --left, ++seed) {
        std::mt19937 dice(seed);
        work(seed, dice);
    }
}

template <class Values>
auto oneOf(const Values& values, std::mt19937& dice) {
    return values[dice() % std::size(values)];
}

}  // namespace tests
