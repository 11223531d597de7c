/*
 * Adds up counts, sums, averages and extremes while rows are read, each in three parts indexed by
 * Until. add() puts a row into the last part, nextRow() moves it on towards the first, and read()
 * joins the parts up to the limit in until. Parts are emptied as they move, so no row counts twice
 * and a page can end before the newest ones.
 */
#include "runtime/print/totals.h"

#include "runtime/values/sortkey.h"

namespace print {

bool Totals::better(const Total& told, const qv::Value& a, const qv::Value& b) {
    const bool below = a.isText && b.isText ? qv::compareTexts(a.text, b.text) < 0 : a.asNumber() < b.asNumber();
    // Turns the comparison round for the greatest. Among equal values the least keeps the first
    // and the greatest takes the later one.
    return below == (told.function == Total::least);
}

void Totals::merge(const Total& told, Sum& into, const Sum& from) {
    if (!from.count) return;
    // Relies on the order of the functions: those before least add up, the others keep one value.
    // An empty side is told by its count, or its initial 0 could win over a least of 5.
    if (told.function < Total::least)
        into.sum = into.sum + from.sum;
    else if (!into.count || better(told, from.best, into.best))
        into.best = from.best;
    into.count += from.count;
}

void Totals::merge(int into, int from) {
    for (std::size_t i = 0; i < sums_.size(); ++i) {
        Sum& moved = sums_[i][static_cast<std::size_t>(from)];
        merge(told_[i], sums_[i][static_cast<std::size_t>(into)], moved);
        moved = {};
    }
}

void Totals::nextRow() {
    merge(row, all);
    // While a group is kept together its rows gather in the middle part, so the page can still end
    // before them.
    if (!kept_) merge(group, row);
}

void Totals::add(const qv::Source& source) {
    for (std::size_t i = 0; i < sums_.size(); ++i) {
        Sum one;
        one.count = 1;
        if (told_[i].function >= Total::least)
            one.best = told_[i].each.value(source);
        else if (told_[i].function != Total::count)
            one.sum = told_[i].each.number(source);
        else if (!told_[i].each.empty() && !told_[i].each.holds(source))
            continue;  // COUNT(condition)
        merge(told_[i], sums_[i][all], one);
    }
}

void Totals::keep(bool together) {
    merge(group, row);
    kept_ = together;
}

void Totals::endGroup(int ended) {
    for (std::size_t i = 0; i < sums_.size(); ++i)
        if (told_[i].scope >= ended) sums_[i] = {};
}

void Totals::turnPage(Until read) {
    // With row as the limit, the first two parts are emptied and the present row is left to the
    // next page.
    for (std::size_t i = 0; i < sums_.size(); ++i)
        if (told_[i].scope == Total::page)
            for (int part = 0; part <= read; ++part) sums_[i][static_cast<std::size_t>(part)] = {};
}

qv::Cell Totals::read(int number) const {
    const Total& told = told_[static_cast<std::size_t>(number)];
    const auto& parts = sums_[static_cast<std::size_t>(number)];
    Sum whole;
    const qv::Value* best = nullptr;
    for (std::size_t part = 0; part <= until; ++part) {
        if (!parts[part].count) continue;
        whole.sum = whole.sum + parts[part].sum;
        whole.count += parts[part].count;
        if (!best || better(told, parts[part].best, *best)) best = &parts[part].best;
    }
    switch (told.function) {
        case Total::count:
            return qv::Number(whole.count);
        case Total::average:
            // No rows give 0 rather than a division by zero.
            return whole.count ? whole.sum / qv::Number(whole.count) : qv::Number();
        case Total::sum:
            return whole.sum;
        default:
            if (!best) return {};
            return best->isText ? qv::Cell(std::string_view(best->text)) : qv::Cell(best->number);
    }
}

}  // namespace print
