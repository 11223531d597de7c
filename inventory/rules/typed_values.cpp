#include "inventory/rules/typed_values.h"

#include <algorithm>

namespace shop::inventory {

TypedValues::TypedValues(std::vector<qv::Variable> fields) : fields_(std::move(fields)) { beginAnew(); }

void TypedValues::beginAnew() {
    typed_.clear();
    serviceCosts_.clear();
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

/** A cost that is already there changes nothing. */
void TypedValues::Typed::typeAgain() const {
    if (!before.empty() && field.read().asText() == value) return;
    field.write(value);
    follow();
}

void TypedValues::note(qv::Variable field, Follow follow) {
    typed_.push_back({field, field.read().asText(), std::move(follow), {}});
}

void TypedValues::costTyped(qv::Variable cost, Follow follow, qv::Variable kind) {
    const auto isOld = [&](qv::Variable field) { return last_[field.data] == field.read().asText(); };
    add(cost, std::move(follow), true, !isOld(cost) || (kind && !isOld(kind)));
}

void TypedValues::partsChanged(qv::Variable parts, Follow follow) { add(parts, std::move(follow), false, true); }

void TypedValues::add(qv::Variable field, Follow follow, bool replaces, bool isNew) {
    Typed typed{field, field.read().asText(), std::move(follow), values()};
    typed.before[field.data] = last_[field.data];
    if (!correct(typed, replaces)) {
        typed_.push_back(typed);
        if (!isNew) return;  // the same value over itself has no consequences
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
        wrong->typeAgain();
    }
    if (typed.field.read().asText() == typed.value) return true;
    typed_ = before;
    write(now);
    return false;
}

/**
 * Goes back to before the first cost, and types again what came after it, but of the costs only the last one: an amount in the
 * place of the first cost, a percentage in that of the first percentage. A cost that is deleted takes its corrections with it.
 */
void TypedValues::serviceCostTyped(qv::Variable cost, Follow follow, bool isAmount) {
    Typed typed{cost, cost.read().asText(), std::move(follow), values(), typed_.size()};
    if (last_[cost.data] == typed.value) return;
    typed.before[cost.data] = last_[cost.data];
    const Typed first = serviceCosts_.empty() ? typed : serviceCosts_.front();
    const auto isSame = [&](const Typed& other) { return other.field.data == cost.data; };
    const auto isReplaced = [&](const Typed& other) { return isAmount || isSame(other); };
    if (const Place replaced = std::ranges::find_if(serviceCosts_, isReplaced); replaced != serviceCosts_.end())
        typed.place = replaced->place;

    const auto stoodBefore = [&](const Typed& other) { return other.before.at(cost.data) == typed.value; };
    const Place sinceOther = std::find_if_not(serviceCosts_.rbegin(), serviceCosts_.rend(), isSame).base();
    const Place wrong = std::find_if(sinceOther, serviceCosts_.end(), stoodBefore);
    if (wrong == serviceCosts_.end()) {
        serviceCosts_.push_back(typed);
    } else {
        serviceCosts_.erase(wrong, serviceCosts_.end());
        for (Typed& earlier : serviceCosts_)
            if (isSame(earlier)) earlier.value = typed.value;  // or it would come back once the other cost is deleted
    }

    write(first.before);
    for (std::size_t i = first.place; i <= typed_.size(); ++i) {
        if (!serviceCosts_.empty() && serviceCosts_.back().place == i) serviceCosts_.back().typeAgain();
        if (i < typed_.size()) typed_[i].typeAgain();
    }
    last_ = values();
}

}  // namespace shop::inventory
