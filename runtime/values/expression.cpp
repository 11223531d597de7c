/*
 * Compiles the text of a formula into a flat list of nodes by recursive descent, with operator
 * ranks deciding how values group. Operations refer to their arguments by index, and a node is
 * added after its arguments, so the root is the last one. Names turns names into place numbers,
 * which a Source later answers with cells. A mistake throws a Fault, which the Expression
 * constructor turns into a message and a position. The remaining Expression methods answer
 * questions about a finished formula by walking its nodes.
 */
#include "runtime/values/expression.h"

#include <algorithm>
#include <stdexcept>
#include <utility>

#include "runtime/error.h"
#include "runtime/values/code.h"
#include "runtime/values/sortkey.h"

namespace qv {
namespace {

struct Fault : Error {
    Fault(const std::string& text, std::size_t at) : Error(text), at(at) {}
    std::size_t at;
};

struct Operator {
    std::string_view sign;
    int rank;  // what binds more is worked out first
    Op op;
};
// operatorHere takes the first entry that matches, so <> and <= must stand before <, and >= before
// >.
constexpr Operator operators[] = {
    {"or", 1, Op::either},  {"and", 2, Op::both}, {"<>", 4, Op::different}, {"<=", 4, Op::atMost},
    {">=", 4, Op::atLeast}, {"=", 4, Op::equal},  {"<", 4, Op::less},       {">", 4, Op::greater},
    {"&", 5, Op::join},     {"+", 6, Op::add},    {"-", 6, Op::subtract},   {"*", 7, Op::multiply},
    {"/", 7, Op::divide},   {"%", 7, Op::modulo},
};
// not takes in operators ranked above 3, so not a = b means not (a = b), while not a and b means
// (not a) and b. A sign outranks every operator in the table: -a * b is (-a) * b.
constexpr int notRank = 3, signRank = 8;
// This also limits how deep the tree can get, because a long chain such as a + b + c nests to the
// left without raising depth_.
constexpr std::size_t mostNodes = 1000;

constexpr std::string_view totalNames[] = {"SUM", "COUNT", "AVG", "MIN", "MAX"};

bool isTotal(std::string_view capitals) { return std::ranges::find(totalNames, capitals) != std::end(totalNames); }
bool isChoice(std::string_view capitals) { return capitals == "IF" || capitals == "CHOOSE"; }

bool digit(char c) { return c >= '0' && c <= '9'; }
bool nameStarts(char c) {
    // Bytes from 0x80 up count as letters, so accented letters in UTF-8 stay inside a name.
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_' || static_cast<unsigned char>(c) >= 0x80;
}
bool nameGoesOn(char c) { return nameStarts(c) || digit(c) || c == ':'; }

std::string quoted(std::string_view words) { return "«" + std::string(words) + "»"; }

/** How many letters must change to make one word of the other. */
std::size_t distance(std::string_view a, std::string_view b) {
    // After round i, row[j] is the distance from the first i letters of a to the first j of b. One
    // row is enough because corner saves the value up and to the left before it is overwritten.
    std::vector<std::size_t> row(b.size() + 1);
    for (std::size_t j = 0; j < row.size(); ++j) row[j] = j;
    for (std::size_t i = 1; i <= a.size(); ++i) {
        std::size_t corner = row[0];
        row[0] = i;
        for (std::size_t j = 1; j <= b.size(); ++j) {
            const std::size_t replaced = corner + (a[i - 1] != b[j - 1]);
            corner = row[j];
            row[j] = std::min({replaced, row[j] + 1, row[j - 1] + 1});
        }
    }
    return row.back();
}

}  // namespace

// Reads the text from left to right. Between tokens at_ stands on the next character that is not
// blank, or at the end, because whatever consumes a token calls skip afterwards.
class Parser {
  public:
    Parser(std::string_view text, Names& names) : text_(text), names_(names) {}

    std::shared_ptr<const Expression::Code> all() {
        code_ = std::make_shared<Expression::Code>();
        skip();
        if (done()) return nullptr;
        expression(0);
        if (!done()) throw Fault{text_[at_] == '"' ? apostrophes() : "Sobra " + quoted(rest()) + ".", at_};
        return code_;
    }

  private:
    bool done() const { return at_ == text_.size(); }

    void skip() {
        while (!done() && (text_[at_] == ' ' || text_[at_] == '\t' || text_[at_] == '\n' || text_[at_] == '\r')) ++at_;
    }

    std::string_view rest() const { return first(clip(text_.substr(at_)), 20); }

    static std::string apostrophes() { return "Los textos van entre apóstrofos, como 'FAC'."; }

    bool take(char sign) {
        if (done() || text_[at_] != sign) return false;
        ++at_;
        skip();
        return true;
    }

    /** Whether a keyword such as "and" comes next, in any letter case. */
    bool isWord(std::string_view word) const {
        const std::string_view here = text_.substr(at_, word.size());
        // word must be given in small letters. The character after it is checked too, so that a
        // name such as order is not taken for the operator or.
        return lower(here) == word && (at_ + word.size() == text_.size() || !nameGoesOn(text_[at_ + word.size()]));
    }

    const Operator* operatorHere() const {
        for (const Operator& o : operators)
            if (nameStarts(o.sign[0]) ? isWord(o.sign) : text_.substr(at_).starts_with(o.sign)) return &o;
        return nullptr;
    }

    int node(Op op, std::initializer_list<int> arguments) { return node(op, 0, std::vector<int>(arguments)); }

    int node(Op op, std::size_t function, const std::vector<int>& arguments) {
        // The arguments of a node lie side by side from first on, so they are appended together
        // once all of them are compiled. Their count fits 16 bits because each one is a node and
        // mostNodes limits those.
        const int first = static_cast<int>(code_->arguments.size());
        code_->arguments.insert(code_->arguments.end(), arguments.begin(), arguments.end());
        return add({op, static_cast<std::uint16_t>(function), static_cast<std::uint16_t>(arguments.size()), first});
    }

    int add(const Node& made) {
        if (code_->nodes.size() >= mostNodes) throw Fault{"La fórmula es demasiado larga.", at_};
        code_->nodes.push_back(made);
        return static_cast<int>(code_->nodes.size()) - 1;
    }

    int expression(int rank) {
        // Parentheses, signs, not, arguments and right-hand sides all come through here, so this
        // limit bounds the call stack.
        if (++depth_ > 100) throw Fault{"La fórmula tiene demasiados paréntesis.", at_};
        int left = value();
        // Only operators that bind more than rank are taken, so equal ranks group to the left: in
        // 10 - 2 - 3 the call for the right side has rank 6, reads 2 and stops at the second
        // minus. In 2 + 3 * 4 it goes on, as 7 > 6, and returns the product.
        for (const Operator* o = operatorHere(); o && o->rank > rank; o = operatorHere()) {
            at_ += o->sign.size();
            skip();
            if (done()) throw Fault{"Falta un valor después de " + quoted(o->sign) + ".", at_};
            left = node(o->op, {left, expression(o->rank)});
        }
        --depth_;
        return left;
    }

    int value() {
        if (done()) throw Fault{"Falta un valor al final.", at_};
        const char c = text_[at_];
        if (take('(')) {
            const int inner = expression(0);
            close();
            return inner;
        }
        if (take('-')) return node(Op::minus, {expression(signRank)});
        if (take('+')) return expression(signRank);
        if (isWord("not")) {
            at_ += 3;
            skip();
            return node(Op::negation, {expression(notRank)});
        }
        if (digit(c) || c == '.') return number();
        if (c == '\'') return words();
        if (nameStarts(c)) return name();
        throw Fault{c == '"' ? apostrophes() : "Falta un valor antes de " + quoted(rest()) + ".", at_};
    }

    void close() {
        if (!take(')'))
            throw Fault{done() ? "Falta cerrar un paréntesis." : "Falta «)» antes de " + quoted(rest()) + ".", at_};
    }

    int constant(const Cell& cell) {
        code_->constants.push_back(cell);
        return add({Op::constant, 0, 0, static_cast<int>(code_->constants.size()) - 1});
    }

    int number() {
        // The loop gathers digits and points without judging them, so 1.2.3 is refused as a whole
        // and shown whole in the message.
        const std::size_t start = at_;
        while (!done() && (digit(text_[at_]) || text_[at_] == '.')) ++at_;
        Number read;
        const std::string_view digits = text_.substr(start, at_ - start);
        if (!Number::read(digits, read)) throw Fault{quoted(digits) + " no es un número.", start};
        skip();
        return constant(read);
    }

    int words() {
        const std::size_t start = at_++;
        // The characters are kept in code_, which outlives the parser, because the constant is
        // made from a view of them.
        std::string& kept = code_->texts.emplace_front();
        for (;; ++at_) {
            if (done())
                throw Fault{"Falta el apóstrofo que cierra el texto " + quoted(first(text_.substr(start), 20)) + ".",
                            start};
            // An apostrophe closes the text unless another one follows: 'it''s' reads as it's.
            if (text_[at_] == '\'' && text_.substr(at_ + 1, 1) != "'") break;
            if (text_[at_] == '\'') ++at_;  // two of them stand for one
            kept += text_[at_];
        }
        ++at_;
        skip();
        return constant(std::string_view(kept));
    }

    std::string_view word() {
        const std::size_t start = at_;
        while (!done() && nameGoesOn(text_[at_])) ++at_;
        const std::string_view found = text_.substr(start, at_ - start);
        skip();
        return found;
    }

    int name() {
        const std::size_t start = at_;
        const std::string_view written = word();
        const std::string capitals = upper(written);
        if (take('(')) return function(start, written, capitals);
        const int place = names_.place(capitals);
        if (place < 0) throw Fault{unknown("No existe el nombre ", written, names_.nearest(capitals, false)), start};
        return add({Op::name, 0, 0, place});
    }

    static std::string unknown(const char* what, std::string_view written, const std::string& nearest) {
        return what + std::string(written) + "." + (nearest.empty() ? "" : " ¿Quiso decir " + nearest + "?");
    }

    int function(std::size_t start, std::string_view written, const std::string& capitals) {
        // Functions added to Names come first and so hide built-in ones and totals of the same
        // name. Totals leave before the arguments are read, since they compile theirs apart.
        const Names::Entry* const own = names_.entry(capitals, true);
        if (!own && isTotal(capitals)) return total(start, capitals);
        const auto known =
            std::ranges::find(builtIns(), capitals, [](const BuiltIn& b) { return std::string_view(b.name); });
        // IF and CHOOSE pass without an entry in builtIns(), so known must not be used until they
        // have returned below.
        if (!own && !isChoice(capitals) && known == builtIns().end())
            throw Fault{unknown("No existe la función ", written, names_.nearest(capitals, true)), start};

        std::vector<int> arguments;
        if (!take(')')) {
            do arguments.push_back(expression(0));
            while (take(',') || take(';'));
            close();
        }
        const int count = static_cast<int>(arguments.size());
        if (own) {
            check(start, written, count, own->arguments, own->arguments);
            code_->hosts.push_back(own->function);
            return node(Op::host, code_->hosts.size() - 1, arguments);
        }
        if (isChoice(capitals)) {
            check(start, written, count, 2, capitals == "IF" ? 3 : 100);
            return node(Op::choice, capitals == "CHOOSE", arguments);
        }
        check(start, written, count, known->least, known->most);
        // The node added last is the root of the last argument. When it is a constant, the picture
        // is built once here and the new node keeps just the value to show; a picture that has to
        // be computed goes through the normal call.
        if (capitals == "FORMAT" && code_->nodes.back().op == Op::constant) {
            code_->pictures.emplace_back(code_->constant(code_->nodes.back()).value().asText());
            return node(Op::format, code_->pictures.size() - 1, {arguments[0]});
        }
        return node(Op::call, static_cast<std::size_t>(known - builtIns().begin()), arguments);
    }

    static void check(std::size_t start, std::string_view written, int count, int least, int most) {
        if (count >= least && count <= most) return;
        const int wanted = count < least ? least : most;
        throw Fault{"La función " + std::string(written) + " lleva " +
                        (least == most   ? ""
                         : count < least ? "al menos "
                                         : "como máximo ") +
                        std::to_string(wanted) + (wanted == 1 ? " valor" : " valores") + " entre paréntesis.",
                    start};
    }

    /** SUM(x, scope): x is compiled by itself, since it is worked out for each row and not where the total stands. */
    int total(std::size_t start, const std::string& capitals) {
        if (!names_.total || insideTotal_)
            throw Fault{insideTotal_ ? "Un total no puede contener otro total."
                                     : "La función " + capitals + " solo existe en formatos de impresión.",
                        start};
        Expression each;
        std::string_view scope;
        if (text_.substr(at_, 1) != ")" && text_.substr(at_, 1) != ",") {
            // The argument gets a Code of its own, put in the place of code_ while it is compiled,
            // so its nodes and root are separate from those of the formula around it. Its names
            // still go to the shared names_, so places are numbered together.
            const auto outer = std::exchange(code_, std::make_shared<Expression::Code>());
            insideTotal_ = true;
            expression(0);
            insideTotal_ = false;
            each.code_ = std::exchange(code_, outer);
            each.root_ = static_cast<int>(each.code_->nodes.size()) - 1;
        }
        if (take(',') || take(';')) scope = word();
        close();
        if (each.empty() && capitals != "COUNT") check(start, capitals, 0, 1, 2);
        try {
            // To the evaluator a total is just a name: the callback returns the place to read its
            // result from. An invalid_argument it throws becomes a Fault at the function's name.
            return add({Op::name, 0, 0, names_.total(capitals, each, scope)});
        } catch (const std::invalid_argument& wrong) { throw Fault{wrong.what(), start}; }
    }

    std::string_view text_;
    Names& names_;
    std::size_t at_ = 0;
    int depth_ = 0;
    bool insideTotal_ = false;
    std::shared_ptr<Expression::Code> code_;
};

Names& Names::add(std::string_view name, Variable variable) {
    // -1 arguments marks a variable; functions have 0 or more, and entry() tells the two apart by
    // this.
    entries_.push_back({std::string(name), upper(name), variable, -1, nullptr});
    return *this;
}

Names& Names::function(std::string_view name, int arguments, Function function) {
    entries_.push_back(
        {std::string(name), upper(name), {}, arguments, std::make_shared<Function>(std::move(function))});
    return *this;
}

const Names::Entry* Names::entry(std::string_view capitals, bool function) const {
    for (auto e = entries_.rbegin(); e != entries_.rend(); ++e)  // the one added last holds
        if (e->capitals == capitals && (e->arguments >= 0) == function) return &*e;
    return nullptr;
}

int Names::place(const std::string& capitals) {
    const auto known = std::ranges::find(usedNames_, capitals);
    // A name used again keeps its first place. used_ and usedNames_ grow together, so one index
    // serves both.
    if (known != usedNames_.end()) return static_cast<int>(known - usedNames_.begin());
    const Entry* const found = entry(capitals, false);
    // A name that was not added is asked of more, if that is set. When no variable comes of it,
    // nothing is stored and no place is used up.
    const Variable variable = found ? found->variable : more ? more(capitals) : Variable();
    if (!variable) return -1;
    used_.push_back(variable);
    usedNames_.push_back(capitals);
    return static_cast<int>(used_.size()) - 1;
}

std::string Names::nearest(std::string_view capitals, bool function) const {
    constexpr std::size_t longestName = 100;
    if (capitals.size() > longestName) return {};     // it is no slip of the hand, and comparing it would take seconds
    const auto letters = [](std::string_view name) {  // without accents
        const std::string key = sortKey(name);
        return key.substr(0, key.find('\1'));
    };
    std::vector<std::string> all;
    for (const Entry& e : entries_)
        if ((e.arguments >= 0) == function) all.push_back(e.name);
    if (function) {
        for (const BuiltIn& b : builtIns()) all.emplace_back(b.name);
        all.insert(all.end(), {"IF", "CHOOSE"});
        if (total) all.insert(all.end(), std::begin(totalNames), std::end(totalNames));
    } else if (suggestions) {
        std::ranges::move(suggestions(), std::back_inserter(all));
    }
    std::string best;
    // One above the number of changes allowed: 1 change for names under 4 letters, 2 for 6
    // letters, 4 for 12.
    std::size_t least = capitals.size() < 4 ? 2 : std::max<std::size_t>(2, capitals.size() / 3) + 1;
    for (const std::string& name : all) {
        // A field is often written without its table: NOMBRE for PRO:NOMBRE.
        const bool bare = !function && upper(name).ends_with(':' + std::string(capitals));
        const std::size_t far = bare ? 0 : distance(letters(capitals), letters(name));
        if (far >= least) continue;
        least = far;
        best = name;
    }
    return best;
}

Expression::Expression(std::string_view text, Names& names) {
    try {
        code_ = Parser(text, names).all();
        root_ = code_ ? static_cast<int>(code_->nodes.size()) - 1 : 0;
    } catch (const Fault& fault) {
        // all() threw before code_ was assigned, so an expression with an error has no code, which
        // is what the evaluating methods test.
        error_ = fault.what();
        errorAt_ = fault.at;
    }
}

Expression Expression::part(int node) const {
    Expression one = *this;
    // The copy shares the code and differs only in its root, so node must be an index into that
    // same code.
    one.root_ = node;
    return one;
}

std::vector<int> Expression::places() const {
    std::vector<int> found;
    // Places come in the order in which they first appear. A total gives its own place, while the
    // names in its argument are not visited, as they belong to another Code.
    const auto collect = [&](const auto& self, const Node& node) -> void {
        if (node.op == Op::name && std::ranges::find(found, node.first) == found.end()) found.push_back(node.first);
        for (int i = 0; i < node.count; ++i) self(self, code_->argument(node, i));
    };
    if (code_) collect(collect, code_->at(root_));
    return found;
}

// Finds the place of the first name whose value carries through to the result. PRECIO * 1.21 gives
// the place of PRECIO, IF(A > 0, B, C) that of B since the condition is passed over, and a
// comparison or a joined text gives -1.
int Expression::like() const {
    const auto search = [this](const auto& self, const Node& node) -> int {
        const auto firstOf = [&](int from) {
            for (int i = from; i < node.count; ++i)
                if (const int place = self(self, code_->argument(node, i)); place >= 0) return place;
            return -1;
        };
        switch (node.op) {
            case Op::name:
                return node.first;
            case Op::add:
            case Op::subtract:
            case Op::multiply:
            case Op::divide:
            case Op::modulo:
            case Op::minus:
                return firstOf(0);
            case Op::choice:
                return firstOf(1);
            case Op::call: {
                const std::string_view name = builtIns()[node.function].name;
                return name == "ABS" || name == "ROUND" ? self(self, code_->argument(node, 0)) : -1;
            }
            default:
                return -1;
        }
    };
    return code_ ? search(search, code_->at(root_)) : -1;
}

}  // namespace qv
