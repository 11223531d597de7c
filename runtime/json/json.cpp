/*
 * Reads JSON text into a tree of Json values and writes records, lists and objects as JSON text.
 * Parser goes through the text once and descends by recursion, with the position at_ as its only
 * changing state; a value that does not fit makes the whole reading fail. The tree keeps numbers
 * as they were written, and they are converted when somebody asks. JsonText matches members with a
 * record's columns by name, and the pictures set with format decide how a field is shown and read
 * back.
 */
#include "runtime/json/json.h"

#include <charconv>

#include "runtime/values/picture.h"
#include "runtime/values/text.h"

namespace qv {
namespace {

constexpr int deepest = 100;  // a text of brackets alone must not exhaust the stack

class Parser {
  public:
    explicit Parser(std::string_view text) : text_(text) {}

    bool whole(Json& json) {
        if (!value(json, 0)) return false;
        blanks();
        // Only blanks may follow the value: "{} x" is refused.
        return at_ == text_.size();
    }

  private:
    // At the end of the text nothing is found, and the minimum turns npos into the size, so at_
    // never passes the end here.
    void blanks() { at_ = std::min(text_.find_first_not_of(" \t\r\n", at_), text_.size()); }
    bool take(char sign) {
        blanks();
        if (at_ == text_.size() || text_[at_] != sign) return false;
        ++at_;
        return true;
    }
    bool word(std::string_view known, Json::Kind kind, Json& json) {
        // known is in lower case, so TRUE is taken as well and stored as "true". at_ moves only on
        // a match, which lets the caller try one word after another at the same place.
        if (lower(text_.substr(at_, known.size())) != known) return false;
        at_ += known.size();
        json.kind = kind;
        json.value = kind == Json::null ? "" : known;
        return true;
    }
    bool value(Json& json, int depth) {
        blanks();
        // The outermost value has depth 0, so 101 levels are read and the next one is refused.
        if (at_ == text_.size() || depth > deepest) return false;
        switch (text_[at_]) {
            case '{':
            case '[':
                return list(json, depth);
            case '"':
                json.kind = Json::text;
                return quoted(json.value);
            default:
                return word("true", Json::boolean, json) || word("false", Json::boolean, json) ||
                       word("null", Json::null, json) || number(json);
        }
    }
    bool list(Json& json, int depth) {
        const bool named = text_[at_++] == '{';
        const char end = named ? '}' : ']';
        json.kind = named ? Json::object : Json::array;
        // Empty brackets need a way of their own, since the loop wants an item first. For the same
        // reason "[1,]" fails: after the comma no value is found.
        if (take(end)) return true;
        do {
            // Filled in place. Reading the item adds only to the item's own members, so both
            // references stay good.
            auto& [name, item] = json.members.emplace_back();
            // quoted looks at at_ itself and passes no blanks, so they have to go first.
            if (named && (blanks(), !quoted(name) || !take(':'))) return false;
            if (!value(item, depth + 1)) return false;
        } while (take(','));
        return take(end);
    }
    bool number(Json& json) {
        // Takes every sign that can occur in a number and lets from_chars judge. In "1-2" it stops
        // at the minus, short of last, so the text is refused; a strange letter gives an empty
        // range and fails too, as does 1e999, which no double can hold.
        const std::size_t end = std::min(text_.find_first_not_of("+-0123456789.eE", at_), text_.size());
        json.kind = Json::number;
        json.value = text_.substr(at_, end - at_);
        double read = 0;
        const char* const last = text_.data() + end;
        const auto result = std::from_chars(text_.data() + at_, last, read);
        at_ = end;
        return result.ec == std::errc() && result.ptr == last;
    }
    // Begins on the opening quotation mark and ends behind the closing one. A text that is never
    // closed gives false.
    bool quoted(std::string& into) {
        if (at_ == text_.size() || text_[at_] != '"') return false;
        for (++at_; at_ < text_.size(); ++at_) {
            if (text_[at_] == '"') {
                ++at_;
                return true;
            }
            if (text_[at_] != '\\')
                into += text_[at_];
            else if (!escaped(into))
                return false;
        }
        return false;
    }
    // Begins with at_ on the backslash and leaves it on the last sign of the escape, since the
    // loop in quoted moves on by one.
    bool escaped(std::string& into) {
        // The two texts go in pairs: n is at 5 in signs, and the line feed is at 5 in meant.
        static constexpr std::string_view signs = "\"\\/bfnrt", meant = "\"\\/\b\f\n\r\t";
        if (++at_ >= text_.size()) return false;
        if (const std::size_t known = signs.find(text_[at_]); known != signs.npos) {
            into += meant[known];
            return true;
        }
        std::uint32_t letter = 0, second = 0;
        if (text_[at_] != 'u' || !code(letter)) return false;
        if (letter >= 0xD800 && letter < 0xDC00) {  // two halves make one letter
            if (text_.substr(at_ + 1, 2) != "\\u") return false;
            // Steps from the last digit of the first half to the u of the second, where code
            // expects to stand.
            at_ += 2;
            if (!code(second) || second < 0xDC00 || second > 0xDFFF) return false;
            // Each half carries ten bits. For D83D and DE00 that is 0x10000 + 0xF400 + 0x200 =
            // 0x1F600.
            letter = 0x10000 + ((letter - 0xD800) << 10) + (second - 0xDC00);
        }
        append(into, letter);
        return true;
    }
    bool code(std::uint32_t& letter) {  // four digits after the u
        const char* const from = text_.data() + at_ + 1;
        // at_ stands on the u, so the last digit is at at_ + 4 and must lie inside the text.
        // from_chars gets to from + 4 only if all four are hexadecimal digits.
        if (at_ + 4 >= text_.size() || std::from_chars(from, from + 4, letter, 16).ptr != from + 4) return false;
        at_ += 4;
        return true;
    }
    // Writes the letter as UTF-8, in one to four bytes. For ñ, 0xF1, the upper bits give 0xC0 | 3
    // = 0xC3 and the lower six 0x80 | 0x31 = 0xB1.
    static void append(std::string& into, std::uint32_t letter) {
        const auto byte = [&](std::uint32_t value) { into += static_cast<char>(value); };
        if (letter < 0x80) return byte(letter);
        if (letter < 0x800) {
            byte(0xC0 | letter >> 6);
            return byte(0x80 | (letter & 63));
        }
        if (letter < 0x10000)
            byte(0xE0 | letter >> 12);
        else
            byte(0xF0 | letter >> 18), byte(0x80 | (letter >> 12 & 63));
        byte(0x80 | (letter >> 6 & 63));
        byte(0x80 | (letter & 63));
    }

    std::string_view text_;
    std::size_t at_ = 0;
};

template <class Items, class Write>
std::string list(const Items& items, Write write) {
    std::string text;
    // An empty text means that no item was written yet. That holds because even an empty string is
    // written as two quotation marks.
    for (const auto& item : items) text += (text.empty() ? "" : ", ") + write(item);
    return "[" + text + "]";
}

}  // namespace

bool Json::parse(std::string_view text, Json& json) {
    // Emptied first, so nothing of an earlier reading is left. After a false it may hold the part
    // that was read.
    json = {};
    return Parser(text).whole(json);
}

const Json& Json::operator[](std::string_view name) const {
    static const Json nothing;
    for (const auto& [known, member] : members)
        if (upper(known) == upper(name)) return member;
    return nothing;
}

// A text such as "7" is no number here and gives missing.
int Json::asNumber(int missing) const { return kind == number ? static_cast<int>(Number::of(value).whole()) : missing; }

JsonText& JsonText::format(std::string_view name, std::string_view picture) {
    // An empty picture takes an earlier one away. Names are clipped and put in upper case, so
    // their spelling here does not matter.
    if (picture.empty())
        pictures_.erase(upper(clip(name)));
    else
        pictures_[upper(clip(name))] = picture;
    return *this;
}

std::string JsonText::quoted(std::string_view text) {
    std::string json = "\"";
    for (const char letter : text) {
        static constexpr std::string_view signs = "\"\\\r\n\t", written = "\"\\rnt";
        if (const std::size_t known = signs.find(letter); known != signs.npos)
            json += {'\\', written[known]};
        else if (static_cast<unsigned char>(letter) < ' ')
            json += std::string("\\u00") + (letter < 16 ? '0' : '1') + "0123456789abcdef"[letter & 15];
        else
            json += letter;
    }
    return json + "\"";
}

std::string JsonText::of(const Record& record) const {
    JsonObject object;
    for (std::size_t i = 0; i < record.table().columns.size(); ++i) {
        const std::string name = record.table().columns[i].name;
        const Value value = record.field(static_cast<int>(i)).read();
        const auto picture = pictures_.find(name);
        // Without a picture a text goes out clipped and a number as a number. @BOOL gives true for
        // whatever is not empty, and any other picture gives the text that it shows.
        if (picture == pictures_.end()) {
            if (value.isText)
                object.add(name, clip(value.text));
            else
                object.add(name, value.number);
        } else if (upper(picture->second) == "@BOOL")
            object.add(name, !value.empty());
        else
            object.add(name, show(value, picture->second));
    }
    return object.text();
}

std::string JsonText::of(const std::vector<std::string>& texts) { return list(texts, quoted); }
std::string JsonText::of(const std::vector<std::int32_t>& numbers) {
    return list(numbers, [](std::int32_t number) { return std::to_string(number); });
}
std::string JsonText::of(const std::vector<bool>& flags) {
    return list(flags, [](bool yes) { return std::string(yes ? "true" : "false"); });
}

bool JsonText::read(std::string_view text, Record& record) const {
    Json json;
    // Decided before assign, so a text that cannot be read leaves the record untouched.
    if (!Json::parse(text, json) || json.kind != Json::object) return false;
    assign(json, record);
    return true;
}

void JsonText::assign(const Json& object, Record& record) const {
    for (const auto& [name, member] : object.members) {
        const int column = record.table().column(name);
        // Members without a column are passed over, and so are lists and objects. Fields that the
        // object does not name keep what they have.
        if (column < 0 || member.kind == Json::array || member.kind == Json::object) continue;
        const Variable field = record.field(column);
        const auto picture = pictures_.find(upper(name));
        Value value = member.asText();
        // Under @BOOL only the word true, bare or quoted and in any letter case, gives 1.
        if (member.kind == Json::boolean || (picture != pictures_.end() && upper(picture->second) == "@BOOL"))
            value = lower(member.value) == "true" ? 1 : 0;
        else if (picture != pictures_.end())
            Picture(picture->second).read(member.value, value);
        field.write(value);
    }
}

// json must be finished JSON, as it is put in unchanged; only the name is quoted here. A name that
// is put twice appears twice.
JsonObject& JsonObject::put(std::string_view name, std::string_view json) {
    members_ += (members_.empty() ? "" : ", ") + JsonText::quoted(name) + ": " + std::string(json);
    return *this;
}

}  // namespace qv
