/*
 * Reads the text of the user form's rights once, applies its conditions to a user's record, and
 * puts the signed-in user into the session. Loading turns field names into column numbers and
 * builds pages, cards and rights in the order of the lines, with the clearings in a list of their
 * own. RightsRules looks names up in the record first and among the shared variables after it.
 * CargarPermisosUsuario does not need the text: it works on the session and the station's file.
 */
#include "data/users/rights.h"

#include <stdexcept>

#include "data/company/session.h"
#include "data/company/station_file.h"
#include "data/tokenizer.h"
#include "runtime/error.h"
#include "runtime/host/resource.h"
#include "runtime/session.h"

namespace shop {

namespace {

/** What fields become while a condition holds. */
struct Clearing {
    std::vector<std::pair<int, std::string>> fields;  // column and value
    int ticked = -1;                                  // only when this one was just changed
    std::string when;
};

struct RightsText {
    std::vector<RightsPage> pages;
    std::vector<Clearing> clearings;
};

int columnOf(const std::string& field) {
    const int column = SecUsuML::description().column(field);
    if (column < 0) throw qv::Error("rights.txt: " + field);
    return column;
}

// Cuts "1:Uno|2:Dos" into the pairs 1/Uno and 2/Dos. A piece without a colon stands for both value
// and text, because npos + 1 is 0 and the second substr takes the whole piece again.
std::vector<std::pair<std::string, std::string>> choicesIn(std::string_view text) {
    std::vector<std::pair<std::string, std::string>> choices;
    while (!text.empty()) {
        const std::string_view one = text.substr(0, text.find('|'));
        const std::size_t colon = one.find(':');
        choices.emplace_back(one.substr(0, colon), one.substr(colon + 1));
        text.remove_prefix(std::min(text.size(), one.size() + 1));
    }
    return choices;
}

Clearing clearingIn(std::string_view line) {
    Clearing clearing;
    for (bool quoted = false; !line.empty();) {
        const std::string word = nextWord(line, quoted);
        const std::size_t equals = word.find('=');
        // The condition is the whole rest of the line, so it must come last. Taking it empties the
        // line, which ends the loop.
        if (word == "when")
            clearing.when = std::exchange(line, {});
        else if (word == "ticked")
            clearing.ticked = columnOf(nextWord(line, quoted));
        else
            clearing.fields.emplace_back(columnOf(word.substr(0, equals)),
                                         equals == word.npos ? "" : word.substr(equals + 1));
    }
    return clearing;
}

Right rightIn(const std::string& field, std::string_view line) {
    Right right;
    right.column = columnOf(field);
    bool quoted = false;
    right.caption = nextWord(line, quoted);
    while (!line.empty()) {
        const std::string word = nextWord(line, quoted);
        // Asked before the keywords, so that a tip in quotes may itself read "when" or "choices".
        if (quoted)
            right.tip = word;
        else if (word == "when")
            right.when = std::exchange(line, {});
        else if (word == "choices")
            right.choices = choicesIn(nextWord(line, quoted));
        else if (word.starts_with("opens="))
            right.opens = word.substr(6);
        else if (word.starts_with("pick="))
            right.picker = word.substr(5);
        else if (word.starts_with("picture="))
            right.picture = word.substr(8);
        else
            throw qv::Error("rights.txt: " + word);
    }
    return right;
}

RightsText load(std::string_view text) {
    RightsText rights;
    bool newColumn = false, quoted = false;
    for (std::string_view line; nextLine(text, line);) {
        const std::string word = nextWord(line, quoted);
        if (word == "tab") {
            RightsPage& page = rights.pages.emplace_back();
            page.tab = nextWord(line, quoted);
            std::string next = nextWord(line, quoted);
            if (next.starts_with("opens=")) {
                page.opens = next.substr(6);
                next = nextWord(line, quoted);
            }
            if (next == "when") page.when = line;
        } else if (word == "column") {
            newColumn = true;
        } else if (word == "card") {
            // A "column" line counts for the next card alone: exchange sets the flag back as the
            // card takes it. A card needs a "tab" line before it, and a right needs a card,
            // because back() must not be called on an empty list.
            rights.pages.back().cards.push_back({nextWord(line, quoted), std::exchange(newColumn, false), {}});
        } else if (word == "clear") {
            rights.clearings.push_back(clearingIn(line));
        } else {
            rights.pages.back().cards.back().rights.push_back(rightIn(word, line));
        }
    }
    return rights;
}

const RightsText& rightsText() {
    // Loaded at the first call and then shared. If loading throws, nothing is kept and the next
    // call loads again.
    static const RightsText text = load(host::resource("rights"));
    return text;
}

}  // namespace

const std::vector<RightsPage>& rightsPages() { return rightsText().pages; }

RightsRules::RightsRules(SecUsuML& sec) : sec_(sec) {
    names_.more = [&sec](std::string_view name) {
        const int column = sec.table().column(name);
        return column < 0 ? sharedVariable(name) : sec.field(column);
    };
}

std::function<bool()> RightsRules::when(const std::string& condition) {
    const qv::Expression expression(condition, names_);
    if (!expression.error().empty()) throw qv::Error("rights.txt: " + condition + ": " + expression.error());
    // The text is parsed once, but the record is read at each call. The function keeps a pointer
    // to this object and must not outlive it.
    return [this, expression] { return expression.holds(names_); };
}

// Clearings run in the order of the text, and each condition sees what the earlier ones wrote, so
// one clearing can set off a later one but not an earlier one. With -1 those bound to a ticked
// column are passed over.
void RightsRules::settle(int changed) {
    for (const Clearing& clearing : rightsText().clearings) {
        if ((clearing.ticked >= 0 && clearing.ticked != changed) || !when(clearing.when)()) continue;
        for (const auto& [column, value] : clearing.fields) sec_.field(column).write(qv::Value(value));
    }
}

void CargarPermisosUsuario(const SecUsuML& sec) {
    useUser(sec);
    qv::Session::current().user = sec.coduser.str();
    host::Ini station = stationFile();  // other programs read it there
    const std::string mayChange = dct->cambiafeccierred ? "1" : "0";
    // The file is written only when the setting differs from the user's right.
    if (station.get("Sistemas", "MODFECCD") == mayChange) return;
    station.set("Sistemas", "MODFECCD", mayChange);
    station.saveOrLog();
}

}  // namespace shop
