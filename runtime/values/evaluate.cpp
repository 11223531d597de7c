/*
 * Works out a compiled formula by walking its nodes from the root, with each operation asking for
 * the arguments it needs. Names are read from the Source by place number, and texts made on the
 * way are put into a Scratch. The entry points of Expression make that Scratch, run the walk and
 * convert the result while the Scratch still exists.
 */
#include <algorithm>
#include <array>

#include "runtime/values/code.h"
#include "runtime/values/sortkey.h"

namespace qv {
namespace {

/** A number and a text compare as numbers when the text is one, as texts otherwise. */
int compare(const Cell& a, const Cell& b) {
    const auto order = [](const Number& x, const Number& y) { return x < y ? -1 : x > y ? 1 : 0; };
    if (!a.isText && !b.isText) return order(a.number(), b.number());
    if (a.isText && b.isText) return compareTexts(a.text(), b.text());
    const Cell& words = a.isText ? a : b;
    Number read;
    // A text that clip leaves empty counts as 0, because read keeps its starting value. Against
    // 12.5, '12.50' is equal as a number, while 'abc' is compared with the text '12.5'.
    if (!clip(words.text()).empty() && !Number::read(words.text(), read))
        return a.isText ? compareTexts(a.text(), b.number().plain()) : compareTexts(a.number().plain(), b.text());
    return a.isText ? order(read, b.number()) : order(a.number(), read);
}

Cell joined(const Cell& a, const Cell& b, Scratch& scratch) {
    const std::string left = a.isText ? std::string() : a.number().plain(),
                      right = b.isText ? std::string() : b.number().plain();
    // x and y may view left and right, which end with this function, so the joined characters are
    // written into scratch. Numbers join in their shortest form: 12.50 and ' kg' give '12.5 kg'.
    const std::string_view x = a.isText ? a.text() : left, y = b.isText ? b.text() : right;
    char* const place = scratch.room(x.size() + y.size());
    y.copy(std::copy(x.begin(), x.end(), place), y.size());
    return std::string_view(place, x.size() + y.size());
}

struct Evaluation {
    const Expression::Code& code;
    const Source& source;
    Scratch& scratch;

    Cell operator()(const Node& node) {
        switch (node.op) {
            case Op::constant:
                return code.constant(node);
            case Op::name:
                return source.at(node.first);
            case Op::either:
                // Truth values are the numbers 1 and 0. The second side is skipped when the first
                // one decides, here as in the next case, so a host function in it is then not
                // called.
                return Number(isTrue(part(node, 0)) || isTrue(part(node, 1)));
            case Op::both:
                return Number(isTrue(part(node, 0)) && isTrue(part(node, 1)));
            case Op::negation:
                return Number(!isTrue(part(node, 0)));
            case Op::equal:
                return Number(compare(part(node, 0), part(node, 1)) == 0);
            case Op::different:
                return Number(compare(part(node, 0), part(node, 1)) != 0);
            case Op::less:
                return Number(compare(part(node, 0), part(node, 1)) < 0);
            case Op::greater:
                return Number(compare(part(node, 0), part(node, 1)) > 0);
            case Op::atMost:
                return Number(compare(part(node, 0), part(node, 1)) <= 0);
            case Op::atLeast:
                return Number(compare(part(node, 0), part(node, 1)) >= 0);
            case Op::join:
                return joined(part(node, 0), part(node, 1), scratch);
            case Op::add:
                return part(node, 0).number() + part(node, 1).number();
            case Op::subtract:
                return part(node, 0).number() - part(node, 1).number();
            case Op::multiply:
                return part(node, 0).number() * part(node, 1).number();
            case Op::divide:
                return part(node, 0).number() / part(node, 1).number();
            case Op::modulo:
                return part(node, 0).number() % part(node, 1).number();
            case Op::minus:
                return -part(node, 0).number();
            case Op::choice:
                return chosen(node);
            case Op::call:
                return call(node);
            case Op::host:
                return host(node);
            case Op::format:
                // The picture was prepared when the formula was compiled, so only the value to
                // show is worked out here.
                return scratch.keep(code.pictures[node.function].show(part(node, 0).value()));
        }
        return {};
    }

    Cell part(const Node& node, int index) { return (*this)(code.argument(node, index)); }

    /** Evaluates IF and CHOOSE, working out only the chosen value. */
    Cell chosen(const Node& node) {
        const Cell which = part(node, 0);
        const int values = node.count - 1;
        // function is 0 for IF and 1 for CHOOSE, as the parser stored it. An IF without a third
        // argument gives an empty cell when its condition is false.
        if (!node.function) return isTrue(which) ? part(node, 1) : values > 1 ? part(node, 2) : Cell();
        const long long number = which.number().whole();
        // CHOOSE(2, 'a', 'b', 'c') has 3 values and takes argument 2, 'b'; a number out of range,
        // such as 0 or 9, takes the last, 'c'.
        return part(node, number >= 1 && number <= values ? static_cast<int>(number) : values);
    }

    Cell call(const Node& node) {
        constexpr std::size_t few = 4;
        std::array<Cell, few> near;
        std::vector<Cell> many;
        Cell* values = near.data();
        // Up to four arguments stay in the array on the stack; the vector allocates only for more.
        if (node.count > few) {
            many.resize(node.count);
            values = many.data();
        }
        for (int i = 0; i < node.count; ++i) values[i] = part(node, i);
        return builtIns()[node.function].run({values, node.count}, scratch);
    }

    Cell host(const Node& node) {
        std::vector<Value> values;
        for (int i = 0; i < node.count; ++i) values.push_back(part(node, i).value());
        const Value answer = (*code.hosts[node.function])(values);
        // answer ends with this call, so its text has to be kept in scratch first.
        return answer.isText ? scratch.keep(answer.text) : Cell(answer.number);
    }
};

}  // namespace

// A text is true when it is not blank, so the text '0' is true while the number 0 is false.
bool isTrue(const Cell& cell) { return cell.isText ? !clip(cell.text()).empty() : cell.units != 0; }

Cell evaluate(const Expression::Code& code, const Node& node, const Source& source, Scratch& scratch) {
    return Evaluation{code, source, scratch}(node);
}

Number Cell::number() const { return isText ? Number::of(text()) : Number(units, places); }

Cell::Cell(const Variable& variable) {
    if (!variable) return;
    switch (variable.kind) {
        case Kind::text:
        case Kind::memo:
            *this = std::string_view(*static_cast<const std::string*>(variable.data));
            break;
        case Kind::decimal:
            // data points at bare units here, and the places that give them meaning come from the
            // variable.
            units = *static_cast<const Wide*>(variable.data);
            places = variable.places;
            break;
        default:
            *this = variable.read().number;
    }
}

Value Expression::value(const Source& source) const {
    if (!code_) return {};
    Scratch scratch;
    return evaluate(*code_, code_->at(root_), source, scratch).value();
}

Number Expression::number(const Source& source) const {
    if (!code_) return {};
    Scratch scratch;
    return evaluate(*code_, code_->at(root_), source, scratch).number();
}

bool Expression::holds(const Source& source) const {
    // There are two ways to have no code: an empty formula sets no condition and holds, while one
    // that failed to compile has an error and does not.
    if (!code_) return error_.empty();
    Scratch scratch;
    return isTrue(evaluate(*code_, code_->at(root_), source, scratch));
}

}  // namespace qv
