/*
 * Turns print formats into text and back, and works out the sheet that a format asks for. Reading
 * goes line by line: Words cuts a line into words, quoted texts, lengths and properties, and
 * Reader puts the result into the Format. Lines it does not know are collected and attached to the
 * next known line, so that writing can put them back above it. load and save add the file around
 * read and write; save also marks the first line and adds a closing one, by which read notices a
 * file that was cut off. The clipboard functions share the object lines with the file.
 */
#include "runtime/print/format.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>
#include <utility>

#include "runtime/host/files.h"
#include "runtime/host/shared_files.h"
#include "runtime/values/decimal.h"
#include "runtime/values/text.h"

namespace print {
namespace {

// The number that write() puts in the first line, and the highest one that checkVersion accepts.
constexpr int version = 1;
// This is also the order in which write() puts the settings.
constexpr std::string_view settingNames[] = {"type", "title", "page", "order", "filter", "start", "cancel"};
constexpr std::string_view objectKinds[] = {"text", "line", "box", "image", "code"};
constexpr std::size_t mostObjects = 60'000;  // pages name them with 16 bits

// A saved file says in its first line that it closes with a last one, so that a copy which was cut off is noticed.
// A file written by hand needs neither.
constexpr std::string_view closedMark = " closed", closingLine = "end";

// Counting '\r' as a blank lets files with Windows line ends read like the others: eachLine cuts
// at '\n' and trims the rest.
bool isSpace(char c) { return c == ' ' || c == '\t' || c == '\r'; }

std::string_view trimmed(std::string_view text) {
    while (!text.empty() && isSpace(text.front())) text.remove_prefix(1);
    while (!text.empty() && isSpace(text.back())) text.remove_suffix(1);
    return text;
}

/** Goes through a line of the file. */
class Words {
  public:
    // Keeps a view, so the line has to outlive this object. Between calls `rest_` does not begin
    // with a blank, and done() and quoted() rely on it.
    explicit Words(std::string_view line) : rest_(trimmed(line)) {}

    bool done() const { return rest_.empty(); }
    bool quoted() const { return rest_.starts_with('"'); }

    // Takes everything up to the next blank and skips the blanks behind it. At the end of the line
    // the word is empty.
    std::string word() {
        const auto end = std::ranges::find_if(rest_, isSpace);
        std::string word(rest_.begin(), end);
        drop(word.size());
        return word;
    }

    // Undoes inQuotes: a backslash makes the next character plain, except that \n is a line break.
    // Without an opening quote it takes a single word. The closing quote must be on the same line,
    // or Trouble is thrown.
    std::string text() {
        if (!quoted()) return word();
        std::string text;
        std::size_t at = 1;
        for (; at < rest_.size() && rest_[at] != '"'; ++at) {
            const bool escaped = rest_[at] == '\\' && at + 1 < rest_.size();
            if (escaped) ++at;
            text += escaped && rest_[at] == 'n' ? '\n' : rest_[at];
        }
        if (at >= rest_.size()) throw Trouble("falta la comilla que cierra el texto");
        drop(at + 1);
        return text;
    }

    /** Reads a length that is written in millimetres. */
    int measure() {
        const std::string word = this->word();
        double mm = 0;
        const auto [end, wrong] = std::from_chars(word.data(), word.data() + word.size(), mm);
        // The whole word has to be a number, so "5mm" and an empty word fail. The comparison is
        // negated so that "nan", which from_chars accepts, fails as well.
        if (wrong != std::errc() || end != word.data() + word.size() || !(std::abs(mm) <= 10'000))
            throw Trouble("«" + word + "» no es una medida");
        // Lengths are kept in hundredths of a millimetre: 5.5 becomes 550, and 0.127 is rounded to
        // 13.
        return static_cast<int>(std::lround(mm * 100));
    }

    // A key ends at a blank or at "=", and without "=" directly behind it the property is bare.
    // `margin=15 landscape` gives margin with the value 15 and then the bare landscape.
    Property property() {
        const std::size_t end = std::min(rest_.find_first_of(" \t="), rest_.size());
        Property property{std::string(rest_.substr(0, end)), {}, rest_.substr(end, 1) != "="};
        // Steps over the "=" too, if there is one, but then leaves blanks alone: in `name= bold`
        // the value is empty and bold is a property of its own.
        drop(end + !property.bare, property.bare);
        if (!property.bare) property.value = text();
        if (property.key.empty()) throw Trouble("sobra «" + std::string(qv::first(rest_, 20)) + "»");
        return property;
    }

    void properties(Line& line) {
        while (!done()) line.properties.push_back(property());
    }

  private:
    void drop(std::size_t size, bool blanks = true) {
        rest_.remove_prefix(std::min(size, rest_.size()));
        while (blanks && !rest_.empty() && isSpace(rest_.front())) rest_.remove_prefix(1);
    }
    std::string_view rest_;
};

// The four lengths are required and come as left, top, width, height. The text is optional and
// known by its quote; a word without one is read as a property.
Object readObject(std::string kind, Words& words) {
    Object object;
    object.kind = std::move(kind);
    for (int* measure : {&object.box.left, &object.box.top, &object.box.width, &object.box.height})
        *measure = words.measure();
    if (words.quoted()) object.text = words.text();
    words.properties(object);
    return object;
}

/** Puts the lines of a file where they belong. */
class Reader {
  public:
    Format format;

    // Sorts a line by its first word. Comments get an empty word, which matches nothing, and so
    // end up in `before_` with the unknown lines. An object needs a band above it; before the
    // first band its line is kept as unknown text.
    void line(std::string_view whole) {
        Words words(whole);
        const std::string word = words.done() || whole.starts_with('#') ? "" : words.word();
        // "page" has no text of its own: in `page letter margin=15` even the first word is a
        // property. The same goes for a style.
        if (std::ranges::find(settingNames, word) != std::end(settingNames))
            named(format.settings, word, words, word != "page");
        else if (word == "color" || word == "group")
            named(word == "color" ? format.colors : format.groups, words.word(), words, true);
        else if (word == "style")
            named(format.styles, words.word(), words, false);
        else if (word == "band")
            band(words);
        else if (!format.bands.empty() && std::ranges::find(objectKinds, word) != std::end(objectKinds))
            keep(format.bands.back().objects.emplace_back(readObject(word, words)));
        else
            before_ += std::string(whole) + "\n";
    }
    // To be called after the last line: what still waits has no line below it to belong to and
    // becomes the end of the format.
    void end() { format.after = std::move(before_); }

  private:
    // Hands over the waiting lines and empties the store, so that they are not attached a second
    // time.
    void keep(Line& line) { line.before = std::exchange(before_, {}); }

    void named(std::vector<Named>& list, const std::string& name, Words& words, bool text) {
        Named& line = list.emplace_back();
        line.name = name;
        if (text && !words.done()) line.text = words.text();
        words.properties(line);
        keep(line);
    }

    void band(Words& words) {
        Band& band = format.bands.emplace_back();
        band.kind = words.word();
        // Only the kinds that begin with "group-" name a group before the height: `band
        // group-header zona 8`, but `band detail 5.5`. A negative height becomes 0.
        if (band.kind.starts_with("group-")) band.group = words.word();
        band.height = std::max(0, words.measure());
        words.properties(band);
        keep(band);
    }

    // Comments and unknown lines since the last known one, each with its line break.
    std::string before_;
};

// Calls back with each line that is not blank, trimmed. Blank lines still count, so the number in
// a message is the one an editor shows. The last line needs no line break.
template <class Each>
void eachLine(std::string_view text, Each each) {
    for (int number = 1; !text.empty(); ++number) {
        const std::size_t end = std::min(text.find('\n'), text.size());
        if (const std::string_view line = trimmed(text.substr(0, end)); !line.empty()) each(line, number);
        text.remove_prefix(std::min(end + 1, text.size()));
    }
}

// Expects "report" and a number. `found` stays 0 when either is missing, and the file is then
// refused as no format at all; a number above `version` gets a message of its own. A byte order
// mark, which some editors put in front, is dropped first.
void checkVersion(std::string_view line) {
    if (line.starts_with("\xEF\xBB\xBF")) line.remove_prefix(3);
    Words words(line);
    int found = 0;
    if (words.word() == "report") {
        const std::string number = words.word();
        std::from_chars(number.data(), number.data() + number.size(), found);
    }
    if (!found) throw Trouble("El archivo no es un formato de impresión.");
    if (found > version)
        throw Trouble(
            "El formato se guardó con una versión más nueva del programa. Actualice el programa para usarlo.");
}

// ---- writing

std::string measure(int hundredths) { return qv::Number(hundredths, 2).plain(); }

// The counterpart of Words::text. Line breaks have to be escaped because a line of the file is one
// whole entry; a quote or backslash gets a backslash in front.
std::string inQuotes(std::string_view text) {
    std::string result = "\"";
    for (const char c : text) {
        if (c == '"' || c == '\\') result += '\\';
        if (c == '\n')
            result += "\\n";
        else
            result += c;
    }
    return result + '"';
}

// Leaves out the quotes where the text reads back as one word: #1F5FBF stays as it is, while "Zona
// norte" is quoted for its blank. An empty value is quoted as well, so that it stays visible as
// "".
std::string value(std::string_view text) {
    const auto simple = [](char c) {
        return std::isalnum(static_cast<unsigned char>(c)) ||
               std::string_view("#.,:_+-").find(c) != std::string_view::npos;
    };
    return !text.empty() && std::ranges::all_of(text, simple) ? std::string(text) : inQuotes(text);
}

// Fills up with blanks, in front when `right` is set, and does not cut longer texts. "5.5" at a
// width of 7 gets four blanks.
std::string padded(std::string text, std::size_t width, bool right = false) {
    const std::size_t size = qv::length(text);
    if (size < width) text.insert(right ? 0 : text.size(), width - size, ' ');
    return text;
}

std::string propertiesOf(const Line& line) {
    std::string text;
    for (const Property& property : line.properties)
        text += " " + property.key + (property.bare ? "" : "=" + value(property.value));
    return text;
}

// eachLine trims the lines before the indent is added, so it does not grow each time a format is
// read and written again.
std::string above(const Line& line, std::string_view indent = {}) {
    std::string text;
    eachLine(line.before, [&](std::string_view one, int) { text += std::string(indent) + std::string(one) + "\n"; });
    return text;
}

std::string written(const Object& object) {
    std::string text = padded(object.kind, 6) + padded(measure(object.box.left), 7, true) + " " +
                       padded(measure(object.box.top), 7, true) + padded(measure(object.box.width), 7, true) +
                       padded(measure(object.box.height), 7, true);
    // The quotes are needed even for a single word, as readObject would take it for a property
    // without them.
    if (!object.text.empty()) text += "  " + inQuotes(object.text);
    return text + propertiesOf(object) + "\n";
}

// `word` brings its own padding. Its first letter tells colours from styles and groups: only a
// colour's text may go without quotes. A list with entries gets a blank line ahead of it, an empty
// one leaves no trace.
std::string written(const char* word, const std::vector<Named>& lines) {
    std::string all;
    for (const Named& line : lines) {
        all += above(line) + word + padded(line.name, 7);
        if (!line.text.empty()) all += " " + (*word == 'c' ? value(line.text) : inQuotes(line.text));
        all += propertiesOf(line) + "\n";
    }
    return all.empty() ? all : "\n" + all;
}

}  // namespace

const Property* Line::find(std::string_view key) const {
    const auto found = std::ranges::find(properties, key, &Property::key);
    return found == properties.end() ? nullptr : &*found;
}

// The view points into the property, so it holds only until the line's properties change.
std::string_view Line::get(std::string_view key) const {
    const Property* found = find(key);
    return !found ? std::string_view() : found->bare ? "yes" : std::string_view(found->value);
}

void Line::set(std::string_view key, std::string_view value) {
    // The copy is made before the list is touched, so `key` and `value` may be views into this
    // same line. An existing property is replaced where it stands, which keeps the order of the
    // file; a bare one gets a value.
    const Property set{std::string(key), std::string(value), false};
    const auto found = std::ranges::find(properties, key, &Property::key);
    if (found == properties.end())
        properties.push_back(set);
    else
        *found = set;
}

// Switching on leaves an existing property as it is, even one with a value. Switching off removes
// it in either form.
void Line::flag(std::string_view word, bool on) {
    if (!on) return remove(word);
    if (!has(word)) properties.push_back({std::string(word), {}, true});
}

void Line::remove(std::string_view key) {
    std::erase_if(properties, [&](const Property& property) { return property.key == key; });
}

std::string_view Format::setting(std::string_view name) const {
    const auto found = std::ranges::find(settings, name, &Named::name);
    return found == settings.end() ? std::string_view() : found->text;
}

// The reference holds until another setting is added, since that may move the list.
Named& Format::line(std::string_view name) {
    const auto found = std::ranges::find(settings, name, &Named::name);
    if (found != settings.end()) return *found;
    Named& made = settings.emplace_back();
    made.name = name;
    return made;
}

// Changes the text alone; properties and the comments above the line stay.
void Format::set(std::string_view name, std::string_view text) { line(name).text = text; }

namespace {

// Answers the first entry of that name, or null. The pointer goes into the list and is good only
// while the list stays unchanged.
const Named* find(const std::vector<Named>& list, std::string_view name) {
    const auto found = std::ranges::find(list, name, &Named::name);
    return found == list.end() ? nullptr : &*found;
}

}  // namespace

const Named* Format::color(std::string_view name) const { return find(colors, name); }
const Named* Format::style(std::string_view name) const { return find(styles, name); }
const Named* Format::group(std::string_view name) const { return find(groups, name); }

Format Format::read(std::string_view text) {
    Reader reader;
    bool first = true, awaitsClosingLine = false;
    // Counts each line that is not blank after the first, comments included, except the closing
    // one. This keeps the objects within `mostObjects` too.
    std::size_t objects = 0;
    eachLine(text, [&](std::string_view line, int number) {
        // The first line that is not blank must be the heading. It is checked outside the try
        // below, so its messages carry no line number.
        if (std::exchange(first, false)) {
            awaitsClosingLine = line.ends_with(closedMark);
            return checkVersion(line);
        }
        // "end" closes the file only if the first line announced it, and only once. Otherwise it
        // goes to the reader like other unknown lines and is kept.
        if (line == closingLine && std::exchange(awaitsClosingLine, false)) return;
        try {
            reader.line(line);
            if (++objects > mostObjects) throw Trouble("es demasiado largo");
        } catch (const Trouble& wrong) {
            throw Trouble("El formato está dañado en la línea " + std::to_string(number) + ": " + wrong.what() + ".");
        }
    });
    // No line was found at all: the text is empty or blank.
    if (first) throw Trouble("El archivo no es un formato de impresión.");
    if (awaitsClosingLine) throw Trouble("El formato está incompleto: le falta el final.");
    reader.end();
    return std::move(reader.format);
}

Format Format::load(const std::filesystem::path& file) {
    const auto text = host::readFile(file);
    const std::string name = host::fromPath(file.filename());
    std::error_code ignored;
    // Tells a file that is not there from one that cannot be read, as the user has to do something
    // different in each case. A status that fails counts as unreadable; the error code keeps it
    // from throwing.
    if (!text && std::filesystem::status(file, ignored).type() != std::filesystem::file_type::not_found)
        throw Trouble("El formato de impresión «" + name + "» está, pero este usuario no lo puede leer. " +
                      "Guárdelo de nuevo con el usuario que lo hizo, o revise sus permisos.");
    if (!text) throw Trouble("No se encuentra el formato de impresión «" + name + "».");
    try {
        return read(*text);
    } catch (const Trouble& wrong) { throw Trouble("«" + name + "»: " + wrong.what()); }
}

std::string Format::write() const {
    std::string text = "report " + std::to_string(version) + "\n";
    for (const std::string_view name : settingNames) {  // type and title first, for those who only list formats
        const Named* line = find(settings, name);
        // Format::line makes a setting as soon as it is asked for, so one that was left empty is
        // not written. Comments above it are reason enough to keep it.
        if (!line || (line->text.empty() && line->properties.empty() && line->before.empty())) continue;
        text += above(*line) + padded(std::string(name), 6);
        if (!line->text.empty()) text += " " + (name == "type" ? value(line->text) : inQuotes(line->text));
        text += propertiesOf(*line) + "\n";
    }
    text += written("color  ", colors) + written("style  ", styles) + written("group  ", groups);
    for (const Band& band : bands) {
        text += "\n" + above(band) + "band " + band.kind + (band.group.empty() ? "" : " " + band.group) + " " +
                measure(band.height) + propertiesOf(band) + "\n";
        for (const Object& object : band.objects) text += above(object, "  ") + "  " + written(object);
    }
    return after.empty() ? text : text + "\n" + after;
}

void Format::save(const std::filesystem::path& file) const {
    std::string text = write();
    // Goes in before the first line break, so the file begins with "report 1 closed". The matching
    // closing line is added last: a copy that lost its end lacks it, and read() refuses it.
    text.insert(text.find('\n'), closedMark);
    if (!host::replaceSharedFile(file, text + std::string(closingLine) + "\n"))
        throw Trouble("No se pudo guardar el formato en «" + host::fromPath(file) +
                      "». Revise que la carpeta exista, que tenga espacio y que se pueda escribir en ella.");
}

// Writes the objects as in a file but without the comments above them, since those belong to the
// place they came from.
std::string writeObjects(const std::vector<Object>& objects) {
    std::string text;
    for (const Object& object : objects) text += written(object);
    return text;
}

std::vector<Object> readObjects(std::string_view text) {
    std::vector<Object> objects;
    eachLine(text, [&](std::string_view line, int) {
        Words words(line);
        // The try surrounds a single line, so one that only looks like an object is dropped and
        // the others are still read.
        try {
            if (std::string kind = words.word(); std::ranges::find(objectKinds, kind) != std::end(objectKinds))
                objects.push_back(readObject(std::move(kind), words));
        } catch (const Trouble&) {}  // some other text was copied
    });
    return objects;
}

Sheet sheetOf(const Format& format) {
    struct Paper {
        std::string_view name;
        int width, height;
    };
    static constexpr Paper papers[] = {{"letter", 21590, 27940}, {"legal", 21590, 35560}, {"oficio", 21590, 33020},
                                       {"a4", 21000, 29700},     {"a5", 14800, 21000},    {"half", 13970, 21590}};
    const Named* page = find(format.settings, "page");
    // A copy without the name, or an empty line if the format has no page; every question below
    // then gets its default.
    const Line line = page ? *page : Named();
    // Answers in hundredths of a millimetre, from 0 to 500'000. A missing property and one that is
    // not a length both give `otherwise`.
    const auto number = [&](std::string_view key, int otherwise) {
        try {
            return line.has(key) ? std::clamp(Words(line.get(key)).measure(), 0, 500'000) : otherwise;
        } catch (const Trouble&) { return otherwise; }
    };
    Sheet sheet;
    sheet.width = papers[0].width;
    sheet.height = papers[0].height;
    // The size is settled in steps, and a later one overrides: letter by default, then a paper by
    // name, then size=, then landscape, then roll.
    for (const Paper& paper : papers)
        if (line.has(paper.name)) sheet.width = paper.width, sheet.height = paper.height;
    // Width and height are in millimetres: size=100x150 gives 10000 by 15000.
    if (const std::string size(line.get("size")); size.find('x') != std::string::npos) {
        Line parts;
        parts.set("w", size.substr(0, size.find('x')));
        parts.set("h", size.substr(size.find('x') + 1));
        try {
            sheet.width = Words(parts.get("w")).measure();
            sheet.height = Words(parts.get("h")).measure();
        } catch (const Trouble&) {}
    }
    // Comes after the size is known, so it turns named papers and given sizes alike: a4 becomes
    // 29700 by 21000.
    if (line.has("landscape")) std::swap(sheet.width, sheet.height);
    if (line.has("roll")) {
        // A bare `roll` reads as "yes", which is not a length, and so gets 80 mm; roll=58 gives
        // 5800.
        sheet.width = number("roll", 8000);
        sheet.height = 0;
    }
    // The common margin is the default of each side: margin=10 left=20 gives 2000 on the left and
    // 1000 on the others. Without it a roll has 3 mm and a sheet 15 mm.
    const int margin = number("margin", line.has("roll") ? 300 : 1500);
    sheet.left = number("left", margin);
    sheet.right = number("right", margin);
    sheet.top = number("top", margin);
    sheet.bottom = number("bottom", margin);
    // number() multiplies by 100 as for lengths, hence the division: columns=3 is read as 300 and
    // gives 3. The clamp turns columns=0 into 1, so there is at least one column.
    sheet.columns = std::clamp(number("columns", 100) / 100, 1, 20);
    sheet.gap = number("gap", 0);
    sheet.rowGap = number("rowgap", 0);
    return sheet;
}

}  // namespace print
