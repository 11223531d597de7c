/*
 * Turns the text of one table into a Table of the schema, line by line. A Words object splits a
 * line and then serves as a cursor: the read functions take words from its front and leave it
 * where they stop. The first word of a line chooses the function, and readLine refuses what that
 * leaves over. Errors are thrown as std::string and caught in read, which knows the line number,
 * so a bad line costs one fault and the lines after it are still read. Whether the names exist is
 * not looked up here.
 */
#include <algorithm>
#include <sstream>

#include "tools/schema/text.h"

namespace schema {
namespace {

/** The words of one line. A comma and "=" stand alone; a quoted text is one word, so is a picture. */
class Words {
  public:
    struct Word {
        std::string text;
        bool quoted = false;
    };

    explicit Words(const std::string& line) {
        std::size_t at = 0;
        while (at < line.size()) {
            const char c = line[at];
            if (c == ' ' || c == '\t' || c == '\r') {
                ++at;
            } else if (c == '#') {
                // Skips the "#" signs and the spaces after them. When nothing follows, the search
                // gives npos, which is cut to the line's length so that substr returns an empty
                // text instead of throwing.
                comment = line.substr(std::min(line.find_first_not_of("# ", at), line.size()));
                break;
            } else if (c == '"') {
                at = quoted(line, at + 1);
            } else if (c == ',' || c == '=') {
                words_.push_back({std::string(1, c)});
                ++at;
            } else {
                // A picture runs to the next blank, so it may hold commas, "=" and quotes. Other
                // words also stop at those: "A=CODZON" becomes the three words A, = and CODZON.
                const std::size_t end = std::min(line.find_first_of(c == '@' ? " \t\r" : " \t\r,=\"", at), line.size());
                words_.push_back({line.substr(at, end - at)});
                at = end;
            }
        }
    }

    bool end() const { return next_ == words_.size(); }
    bool quotedNext() const { return !end() && words_[next_].quoted; }
    bool nameNext() const {
        return !end() && !words_[next_].quoted && std::isalpha(static_cast<unsigned char>(words_[next_].text[0]));
    }
    bool starts(char c) const { return !end() && !words_[next_].quoted && words_[next_].text[0] == c; }
    // A quoted word never counts as a keyword or a sign, so the value "now" in quotes is not taken
    // for the option.
    bool is(const std::string& word) const { return !end() && !words_[next_].quoted && words_[next_].text == word; }
    // Moves on only when the word matches; otherwise the cursor stays, so callers can try one word
    // after another.
    bool take(const std::string& word) { return is(word) && ++next_; }
    std::string take() {
        if (end()) throw std::string("the line ends too early");
        return words_[next_++].text;
    }
    int number() {
        const std::string word = take();
        if (word.empty() || word.find_first_not_of("0123456789") != std::string::npos)
            throw "\"" + word + "\" is no number";
        return std::stoi(word);
    }
    void expect(const std::string& word) {
        if (!take(word)) throw "\"" + word + "\" expected" + (end() ? "" : ", not \"" + words_[next_].text + "\"");
    }

    std::string comment;

  private:
    std::size_t quoted(const std::string& line, std::size_t at) {
        // Quotes cannot be escaped: the next one ends the text. An empty text still becomes a
        // word, marked as quoted.
        const std::size_t end = line.find('"', at);
        if (end == std::string::npos) throw std::string("a text without its closing quote");
        words_.push_back({line.substr(at, end - at), true});
        return end + 1;
    }

    std::vector<Word> words_;
    std::size_t next_ = 0;
};

std::vector<std::string> names(Words& words) {
    std::vector<std::string> all;
    do all.push_back(words.take());
    while (words.take(","));
    return all;
}

// A bare word that begins with a letter names a table: ProCliML.CODIGO gives table ProCliML and
// field CODIGO, and a word without a point leaves the field empty. Anything else starts a list, so
// values that begin with a letter need quotes there.
Check readCheck(Words& words) {
    Check check;
    if (words.nameNext()) {
        const std::string word = words.take();
        const std::size_t point = std::min(word.find('.'), word.size());
        check.table = word.substr(0, point);
        check.field = word.substr(std::min(point + 1, word.size()));
        return check;
    }
    do {
        const std::string value = words.take();
        // A value without words of its own is shown as itself: 1, 2 "Dos" gives the pairs 1/1 and
        // 2/Dos. A quoted text right behind a value belongs to it, so a caption must stand before
        // the list.
        check.choices.push_back({value, words.quotedNext() ? words.take() : value});
    } while (words.take(","));
    return check;
}

void readType(Words& words, Field& field) {
    static const char* const plain[] = {"flag", "byte", "short", "long", "real", "date", "time"};
    field.type = words.take();
    if (field.type == "of") {
        field.from = words.take();
    } else if (field.type == "text" || field.type == "memo") {
        field.width = words.number();
    } else if (field.type == "dec") {
        std::string size = words.take();
        // For 17.2 the point is at 2: atoi stops there and gives width 17, and the rest gives 2
        // places. Without a point the last digit's position is used, so the rest is empty and
        // gives 0 places.
        const std::size_t point = std::min(size.find('.'), size.size() - 1);
        field.width = std::atoi(size.c_str());
        field.places = std::atoi(size.c_str() + point + 1);
    } else if (std::find(std::begin(plain), std::end(plain), field.type) == std::end(plain)) {
        std::string known = "text, memo, dec";
        for (const char* const type : plain) known += std::string(", ") + type;
        throw "unknown type \"" + field.type + "\", not one of " + known;
    }
}

Field readField(Words& words, const std::string& name) {
    Field field;
    field.name = name;
    readType(words, field);
    while (!words.end()) {
        // The options may come in any order. The first quoted text that no option has taken is the
        // caption, the second the title.
        if (words.quotedNext()) {
            if (!field.title.empty()) throw std::string("a third text: a field has a caption and a title");
            (field.caption.empty() ? field.caption : field.title) = words.take();
        } else if (words.starts('@')) {
            field.picture = words.take().substr(1);
        } else if (words.take("=")) {
            // The default is optional, so an empty text in quotes differs from no default at all.
            field.initial = words.take();
        } else if (words.take("in")) {
            field.check = readCheck(words);
        } else if (words.take("auto")) {
            field.counted = true;
        } else if (words.take("now")) {
            field.now = true;
        } else if (words.take("padded")) {
            field.padded = true;
        } else if (words.take("ours")) {
            field.ours = true;
        } else if (words.take("secret")) {
            field.secret = true;
        } else {
            const std::string word = words.take();
            // Tried last, after all the keywords: 2..80 has its dots at 1, which gives low "2" and
            // high "80".
            const std::size_t dots = word.find("..");
            if (dots == std::string::npos) throw "unknown word \"" + word + "\"";
            field.check = Check{word.substr(0, dots), word.substr(dots + 2), {}, {}, {}};
        }
    }
    field.note = words.comment;
    return field;
}

Key readKey(Words& words) {
    Key key;
    key.name = words.take();
    for (const std::string& name : names(words)) {
        const bool descending = name[0] == '-';
        // The flag is also the number of characters to skip: "-A" gives A, descending, and "B"
        // stays whole.
        key.parts.push_back({name.substr(descending), descending});
    }
    while (!words.end()) {
        if (words.quotedNext())
            key.caption = words.take();
        else if (words.take("primary"))
            key.primary = key.unique = true;
        else if (words.take("unique"))
            key.unique = true;
        else if (words.take("full"))
            key.full = true;
        else
            throw "unknown word \"" + words.take() + "\"";
    }
    return key;
}

// Reads the "=" and the word behind it, for both change and delete. Without either option the rule
// keeps "none", which cannot be written out.
std::string action(Words& words) {
    words.expect("=");
    const std::string word = words.take();
    if (word != "cascade" && word != "restrict") throw "\"" + word + "\": a rule says cascade or restrict";
    return word;
}

Rule readRule(Words& words) {
    Rule rule;
    rule.child = words.take();
    do {
        Rule::Link link;
        // One name stands for both sides; A=CODZON links the own field A to the other table's
        // CODZON.
        link.own = link.its = words.take();
        if (words.take("=")) link.its = words.take();
        rule.links.push_back(link);
    } while (words.take(","));
    while (!words.end()) {
        if (words.take("change")) {
            rule.change = action(words);
        } else if (words.take("delete")) {
            rule.remove = action(words);
        } else if (words.take("when")) {
            rule.when = words.take();
            words.expect("=");
            // The condition was split at its "=" and is put together again as one text, without
            // blanks around the sign.
            rule.when += "=" + words.take();
        } else {
            throw "unknown word \"" + words.take() + "\"";
        }
    }
    return rule;
}

Like readLike(Words& words) {
    Like like;
    like.table = words.take();
    // The order is fixed: "to" has to come before "without".
    if (words.take("to")) like.last = words.take();
    if (words.take("without")) like.without = names(words);
    return like;
}

void readTable(Words& words, Table& table) {
    static const char* const places[] = {"work", "station", "invoices"};
    table.name = words.take();
    table.prefix = words.take();
    table.stored = words.take();
    // A "-" in place of the stored name means the table has no place in a database.
    if (table.stored == "-") table.place = "none";
    if (words.end()) return;
    table.place = words.take();
    if (std::find(std::begin(places), std::end(places), table.place) == std::end(places))
        throw "unknown place \"" + table.place + "\"";
}

// A first word that is no keyword is the name of a field, so no field can be called table, alias,
// like, key, index or rule in exactly these letters.
void readLine(Words& words, Table& table, int line) {
    const std::string word = words.take();
    // Stamps the line number on each kind of item, so that faults found after reading can still
    // name their line.
    const auto add = [line](auto& list, auto item) {
        item.line = line;
        list.push_back(std::move(item));
    };
    if (word == "table") {
        readTable(words, table);
        table.line = line;
    } else if (table.name.empty()) {
        throw std::string("the first line names the table: table Zonas ZON CFZONA");
    } else if (word == "alias") {
        Alias alias;
        alias.name = words.take();
        alias.prefix = words.take();
        add(table.aliases, alias);
    } else if (word == "like") {
        table.like = readLike(words);
        table.like->line = line;
    } else if (word == "key" || word == "index") {
        Key key = readKey(words);
        key.order = word == "key";
        add(table.keys, std::move(key));
    } else if (word == "rule") {
        add(table.rules, readRule(words));
    } else {
        add(table.fields, readField(words, word));
    }
    // Readers such as those of aliases and likes stop after their last part; what remains is
    // refused here rather than dropped.
    if (!words.end()) throw "unknown word \"" + words.take() + "\"";
}

}  // namespace

void read(Schema& schema, const std::string& file, const std::string& text) {
    auto table = std::make_unique<Table>();
    table->file = file;
    std::istringstream lines(text);
    std::string line;
    for (int number = 1; std::getline(lines, line); ++number) {
        try {
            // Built inside the try, because splitting the line can already throw for a missing
            // closing quote.
            Words words(line);
            // Lines with nothing but a comment are joined by blanks into the table's note, as long
            // as the table has no name yet. Later ones are passed over.
            if (!words.end())
                readLine(words, *table, number);
            else if (table->name.empty() && !words.comment.empty())
                table->note += (table->note.empty() ? "" : " ") + words.comment;
        } catch (const std::string& what) { schema.fault(*table, number, what); }
    }
    // Without a name the table is reported and not kept, so those that reach the schema have one.
    if (table->name.empty())
        schema.fault(*table, 1, "no table");
    else
        schema.tables.push_back(std::move(table));
}

}  // namespace schema
