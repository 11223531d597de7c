#pragma once
#include <forward_list>
#include <string>
#include <vector>

#include "runtime/values/expression.h"
#include "runtime/values/picture.h"

/** A compiled expression, for what evaluates it or turns it into something else. */
namespace qv {

enum class Op : std::uint8_t {
    constant,
    name,
    either,
    both,
    negation,
    equal,
    different,
    less,
    greater,
    atMost,
    atLeast,
    join,
    add,
    subtract,
    multiply,
    divide,
    modulo,
    minus,
    choice,
    call,
    host,
    format  // with a picture that is known beforehand
};

struct Node {
    Op op;
    std::uint16_t function = 0;  // of a call: its row in the table of functions, in Code::hosts or pictures
    std::uint16_t count = 0;     // of arguments
    int first = 0;               // its arguments in Code::arguments; or the constant, or the place
};

struct Expression::Code {
    std::vector<Node> nodes;  // arguments stand before what takes them
    std::vector<int> arguments;
    std::vector<Cell> constants;
    std::forward_list<std::string> texts;  // of the constants
    std::vector<std::shared_ptr<const Names::Function>> hosts;
    std::vector<Picture> pictures;

    const Node& at(int node) const { return nodes[static_cast<std::size_t>(node)]; }
    int argumentAt(const Node& node, int index) const {
        return arguments[static_cast<std::size_t>(node.first + index)];
    }
    const Node& argument(const Node& node, int index) const { return at(argumentAt(node, index)); }
    Cell constant(const Node& node) const { return constants[static_cast<std::size_t>(node.first)]; }
};

/** Room for the texts that an evaluation makes; they last as long as it. */
class Scratch {
  public:
    char* room(std::size_t size) {
        if (size > sizeof near_ - used_) return more_.emplace_front(size, '\0').data();
        used_ += size;
        return near_ + used_ - size;
    }
    Cell keep(std::string_view text) {
        char* const place = room(text.size());
        text.copy(place, text.size());
        return std::string_view(place, text.size());
    }

  private:
    std::size_t used_ = 0;
    std::forward_list<std::string> more_;
    char near_[240];
};

struct BuiltIn {
    const char* name;
    int least, most;  // arguments
    Cell (*run)(std::span<const Cell> arguments, Scratch& scratch);
};
std::span<const BuiltIn> builtIns();

/** Evaluates a part of an expression by itself. */
Cell evaluate(const Expression::Code& code, const Node& node, const Source& source, Scratch& scratch);
bool isTrue(const Cell& cell);
/** What the third value of MATCH says about accents: lists search with 17, which ignores them. */
Accents accentsOf(const Cell& mode);

}  // namespace qv
