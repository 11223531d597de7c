#include "inventory/rules/typed_values.h"

#include <algorithm>

namespace shop::inventory {

TypedValues::TypedValues(std::vector<qv::Variable> fields) : fields_(std::move(fields)) { beginAnew(); }

void TypedValues::beginAnew() {
    typed_.clear();
    last_ = values();
}

TypedValues::Values TypedValues::values() const {
    Values all;
    for (const qv::Variable& field : fields_) all[field.data] = field.read().asText();
    return all;
}

void TypedValues::write(const Values& values) const {
    for (const qv::Variable& field : fields_) field.write(values.at(field.data));
}

void TypedValues::note(qv::Variable field, Follow follow) {
    typed_.push_back({field, field.read().asText(), std::move(follow), {}});
}

void TypedValues::costTyped(qv::Variable cost, Follow follow) { add(cost, std::move(follow), true); }
void TypedValues::partsChanged(qv::Variable parts, Follow follow) { add(parts, std::move(follow), false); }

void TypedValues::add(qv::Variable field, Follow follow, bool replaces) {
    Typed typed{field, field.read().asText(), std::move(follow), values()};
    typed.before[field.data] = last_[field.data];
    if (!correct(typed, replaces)) {
        typed_.push_back(typed);
        typed.follow();
    }
    last_ = values();
}

/**
 * Goes back to before the wrong value, and types again what came after it. A value that stood there before is no typed one.
 * False: there is no wrong one, or what came after it would write over this one.
 */
bool TypedValues::correct(const Typed& typed, bool replaces) {
    const void* const field = typed.field.data;
    const auto isSame = [&](const Typed& other) { return other.field.data == field; };
    const auto stoodBefore = [&](const Typed& other) { return isSame(other) && other.before.at(field) == typed.value; };
    Place wrong = std::ranges::find_if(typed_, stoodBefore);
    const bool putBack = wrong != typed_.end();
    if (!putBack && replaces)
        if (const auto last = std::find_if(typed_.rbegin(), typed_.rend(), isSame); last != typed_.rend())
            wrong = std::prev(last.base());
    if (wrong == typed_.end()) return false;

    const Values now = values();
    const std::vector<Typed> before = typed_;
    write(Values(wrong->before));
    if (putBack)
        typed_.erase(std::remove_if(wrong, typed_.end(), isSame), typed_.end());
    else
        wrong->value = typed.value, wrong->follow = typed.follow;
    for (; wrong != typed_.end(); ++wrong) {
        if (!wrong->before.empty()) wrong->before = values();
        wrong->field.write(wrong->value);
        wrong->follow();
    }
    if (typed.field.read().asText() == typed.value) return true;
    typed_ = before;
    write(now);
    return false;
}

}  // namespace shop::inventory
