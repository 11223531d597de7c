#pragma once
#include <filesystem>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "runtime/error.h"

/**
 * A print format as its file tells it: one line for each object, measures in millimetres first, then the text, then
 * properties. All but place and text are properties, so that whatever a newer or another program wrote survives; the
 * designer edits every property by one path, undo is a copy of the format, and the clipboard holds lines of the file.
 *
 *     report 1
 *     type   Clientes
 *     title  "Clientes por zona"
 *     page   letter margin=15
 *     color  marca   #1F5FBF
 *     style  base    size=9
 *     group  zona    "PRO:CODZON" repeat
 *
 *     band detail 5.5
 *       text  0  0  100  5  "{PRO:NOMBRE}  ·  {PRO:CODIGO}" color=marca
 */
namespace print {

/** What is wrong with a format or a report, in words for its user. */
struct Trouble : qv::Error {
    using Error::Error;
    std::string kindName() const override { return "print"; }
};

/** A rectangle on the paper, in hundredths of a millimetre. */
struct Box {
    int left = 0, top = 0, width = 0, height = 0;
    int right() const { return left + width; }
    int bottom() const { return top + height; }
    bool operator==(const Box&) const = default;
};

struct Property {
    std::string key;
    std::string value;
    bool bare = false;  // "bold": a word by itself
    bool operator==(const Property&) const = default;
};

/** One line of a format file. */
struct Line {
    std::string text;                  // what stands before the properties: see below
    std::vector<Property> properties;  // in the order of the file
    std::string before;                // comments and unknown lines above it, as they are

    bool has(std::string_view key) const { return find(key) != nullptr; }
    /** A property's value: "yes" for a bare word, and empty when it is missing. */
    std::string_view get(std::string_view key) const;
    void set(std::string_view key, std::string_view value);
    void flag(std::string_view word, bool on = true);
    void remove(std::string_view key);
    bool operator==(const Line&) const = default;

  private:
    const Property* find(std::string_view key) const;
};

/**
 * An object on the paper. Its text is words with {fields} or "=" and an expression; a code's content; an image's file.
 */
struct Object : Line {
    std::string kind;  // text, line, box, image, code; others are kept and not printed
    Box box;           // in its band
    bool operator==(const Object&) const = default;
};

/**
 * Properties: if=, bottom (at the foot of the sheet), newpage, close (what prints nothing gives up its room), guide (seen in
 * the designer only: what the paper brings along), name= (of its tab there).
 */
struct Band : Line {
    std::string
        kind;  // report-header, page-header, group-header, detail, group-footer, report-footer, page-footer, background
    std::string group;  // of a group-header and group-footer
    int height = 0;
    std::vector<Object> objects;
    bool operator==(const Band&) const = default;
};

/**
 * A line with a name: a colour (text "#1F5FBF"), a style, a group (text = the expression that its rows share). Properties of
 * a group: repeat (its heading on further pages), together (on one page if it fits), newpage, document (a document of its
 * own: begins on a new sheet, and its pages are counted by themselves).
 */
struct Named : Line {
    std::string name;
    bool operator==(const Named&) const = default;
};

struct Format {
    std::vector<Named> settings;  // type, title, page, order, filter, start, cancel
    std::vector<Named> colors, styles, groups;
    std::vector<Band> bands;
    std::string after;  // comments at the end

    std::string_view type() const { return setting("type"); }
    std::string_view title() const { return setting("title"); }
    std::string_view setting(std::string_view name) const;  // its text
    void set(std::string_view name, std::string_view text);
    Named& line(std::string_view name);  // of a setting, made when missing: line("page").set("margin", "10")

    const Named* color(std::string_view name) const;
    const Named* style(std::string_view name) const;
    const Named* group(std::string_view name) const;

    /** Parses a format. Throws Trouble with the number of the faulty line. */
    static Format read(std::string_view text);
    static Format load(const std::filesystem::path& file);
    std::string write() const;
    /** Saves the format atomically: the file is either the old or the whole new one. */
    void save(const std::filesystem::path& file) const;
    bool operator==(const Format&) const = default;
};

/** These convert objects to text and back, for the clipboard. Lines that are not objects are skipped. */
std::string writeObjects(const std::vector<Object>& objects);
std::vector<Object> readObjects(std::string_view text);

/** The sheet that the line "page" asks for. */
struct Sheet {
    int width = 0, height = 0;  // height 0: a roll, as long as needed
    int left = 0, top = 0, right = 0, bottom = 0;
    int columns = 1, gap = 0, rowGap = 0;  // of labels
};
Sheet sheetOf(const Format& format);

}  // namespace print
