/*
 * Turns the "menu" resource and the rows added at run time into one tree of menu rows, plus a list
 * of the lines that could not be used. addMenuRow only stores a row and marks the tree stale; the
 * next menuText rebuilds everything, first the resource through load, then the stored rows, each
 * under the place that placeOf finds. Such a rebuild replaces all rows, so pointers into an
 * earlier tree must not be kept.
 */
#include "data/menu/text.h"

#include <algorithm>
#include <charconv>
#include <utility>

#include "data/tokenizer.h"
#include "runtime/host/resource.h"

namespace shop {

namespace {

struct Added {
    std::string place, row;
};
// Built on the first call, so rows can be added even while static objects of other files are being
// initialised.
std::vector<Added>& added() {
    static std::vector<Added> rows;
    return rows;
}

MenuText& loaded() {
    static MenuText text;
    return text;
}
bool stale = true;

/** Converts a word such as "Ctrl+F5" into a key code, or 0. */
int keyOf(std::string_view word) {
    int keys = 0;
    for (const auto& [name, value] :
         {std::pair{"Ctrl+", ui::key::Ctrl}, {"Alt+", ui::key::Alt}, {"Shift+", ui::key::Shift}}) {
        // The prefixes are tried once each in this order: "Ctrl+Shift+A" is understood,
        // "Shift+Ctrl+A" ends as 0.
        if (!word.starts_with(name)) continue;
        keys += value;
        word.remove_prefix(std::string_view(name).size());
    }
    int number = 0;
    // The digits must reach the end of the word: "Ctrl+F5" leaves "F5" and gives Ctrl + F1 + 4.
    if (word.size() > 1 && word[0] == 'F' &&
        std::from_chars(word.data() + 1, word.data() + word.size(), number).ptr == word.data() + word.size())
        return keys + ui::key::F1 + number - 1;
    // A single character needs a modifier; a plain "A" gives 0, and takeWord then takes it as a
    // procedure.
    return keys && word.size() == 1 ? keys + word[0] : 0;
}

bool setContext(Context& context, std::string_view name, std::string_view value) {
    const std::pair<std::string_view, std::uint8_t*> places[] = {{"MOVIMIENTO", &context.movimiento},
                                                                 {"TIPSALIDA", &context.tipsalida},
                                                                 {"TIPCOMPRA", &context.tipcompra},
                                                                 {"TIPREG", &context.tipreg},
                                                                 {"COMPRAVENTA", &context.compraventa}};
    // The number must fit eight bits: 256 is refused and leaves the field as it was.
    for (const auto& [known, place] : places)
        if (name == known) return std::from_chars(value.data(), value.data() + value.size(), *place).ec == std::errc();
    return false;
}

bool setKind(MenuRow& row, std::string_view word) {
    static constexpr std::pair<std::string_view, MenuRow::Kind> kinds[] = {
        {"menu", MenuRow::menu}, {"group", MenuRow::group}, {"item", MenuRow::item},  {"reports", MenuRow::reports},
        {"tile", MenuRow::tile}, {"key", MenuRow::key},     {"-", MenuRow::separator}};
    const auto found = std::find_if(std::begin(kinds), std::end(kinds), [&](auto& kind) { return kind.first == word; });
    if (found == std::end(kinds)) return false;
    row.kind = found->second;
    return true;
}

bool setFlag(MenuRow& row, std::string_view word) {
    static constexpr std::pair<std::string_view, bool MenuRow::*> flags[] = {
        {"main", &MenuRow::main}, {"visor", &MenuRow::visor}, {"anew", &MenuRow::anew}, {"beside", &MenuRow::beside}};
    const auto found = std::ranges::find(flags, word, [](const auto& flag) { return flag.first; });
    if (found == std::end(flags)) return false;
    row.*found->second = true;
    return true;
}

/** Parses an unquoted word of a menu row with its arguments. False: the word is unknown. */
bool takeWord(const std::string& word, std::string_view& rest, MenuRow& row) {
    if (setFlag(row, word)) return true;
    bool quoted = false;
    if (word == "when") {
        // The condition takes the whole rest of the line, so "when" must come last in a row.
        row.when.emplace_back(std::exchange(rest, {}));
    } else if (word == "never") {
        row.when.emplace_back("0");
    } else if (word == "then") {
        row.then = nextWord(rest, quoted);
    } else if (word == "ask") {
        row.question = nextWord(rest, quoted);
    } else if (word.starts_with("icon=")) {
        // Tested before the general name=value form, which would refuse "icon" as an unknown
        // context field.
        row.icon = word.substr(5);
    } else if (const std::size_t equals = word.find('='); equals != std::string::npos) {
        return setContext(row.context, word.substr(0, equals), word.substr(equals + 1));
    } else if (const int keys = keyOf(word)) {
        row.keys = keys;
        row.shortcut = word;
    } else {
        // A second procedure finds the first one in place and makes the row malformed.
        return std::exchange(row.procedure, word).empty();  // a row has one
    }
    return true;
}

/** Parses one line of the menu text. False: it is malformed. */
bool parse(std::string_view line, MenuRow& row) {
    bool quoted = false;
    if (!setKind(row, nextWord(line, quoted))) return false;
    while (!line.empty()) {
        const std::string word = nextWord(line, quoted);
        if (quoted)
            (row.text.empty() ? row.text : row.tip) = word;
        else if (!takeWord(word, line, row))
            return false;
    }
    return true;
}

void load(std::string_view text, MenuText& into) {
    // The open containers, innermost last, each with the smallest indent of its children. A menu
    // at indent 0 is entered with 1, a submenu at 4 with 5; a following row at 4 closes the
    // submenu and joins the menu, and one at 0 falls back to the root, which is never removed.
    std::vector<std::pair<std::size_t, MenuRow*>> above = {{0, &into.root}};  // how far in the rows below them stand
    for (std::string_view line; nextLine(text, line);) {
        const std::size_t indent = line.find_first_not_of(' ');
        MenuRow row;
        if (!parse(line.substr(indent), row)) {
            into.errors.emplace_back(line);
            continue;
        }
        while (above.size() > 1 && indent < above.back().first) above.pop_back();
        std::vector<MenuRow>& rows = above.back().second->rows;
        // This may move the rows already in the vector. No pointer to them is left in the stack,
        // because a container is on top only when those inside it were popped.
        rows.push_back(std::move(row));
        if (rows.back().kind == MenuRow::menu || rows.back().kind == MenuRow::group)
            above.emplace_back(indent + 1, &rows.back());
    }
}

/** Finds the submenu at a path such as "M&ovimientos > &Ventas". */
MenuRow* placeOf(MenuRow& root, std::string_view place) {
    MenuRow* at = &root;
    while (!place.empty() && place != "tiles" && place != "keys") {
        const std::size_t end = std::min(place.find(" > "), place.size());
        const auto found = std::find_if(at->rows.begin(), at->rows.end(), [&](const MenuRow& row) {
            return row.kind == MenuRow::menu && row.text == place.substr(0, end);
        });
        if (found == at->rows.end()) return nullptr;
        at = &*found;
        // Skips the name and " > ". In "M&ovimientos > &Ventas" the first name ends at 12, so 15
        // characters go; the last name has no separator, and the minimum keeps the cut within the
        // text.
        place.remove_prefix(std::min(place.size(), end + 3));
    }
    return at;
}

}  // namespace

void addMenuRow(std::string_view place, std::string_view row) {
    added().push_back({std::string(place), std::string(row)});
    stale = true;
}

const MenuText& menuText() {
    MenuText& text = loaded();
    if (!stale) return text;
    stale = false;
    text = {};
    load(host::resource("menu"), text);
    // Added rows follow in the order of their adding, so a place may name a menu from the resource
    // or from an earlier added row.
    for (const Added& one : added()) {
        MenuRow row;
        MenuRow* place = placeOf(text.root, one.place);
        if (place && parse(one.row, row))
            place->rows.push_back(std::move(row));
        else
            text.errors.push_back(one.place + ": " + one.row);
    }
    return text;
}

}  // namespace shop
