/*
 * Gives calls of a registered window in a formula an answer of their own, fetched once and read as
 * often as the formula runs. Windows have to be registered before compile, which numbers their
 * calls and records them in calls_; openWindow then fills in the answers in that order. Until its
 * turn comes, a call yields a default Value. withAll works on texts that already carry the
 * numbered names.
 */
#include <regex>

#include "runtime/print/plan.h"
#include "runtime/values/text.h"

namespace print {

void Language::window(std::string name, std::function<qv::Value()> open, bool emptyIsAll) {
    names.function(name, 0, [open](std::span<const qv::Value>) { return open(); });
    windows_.push_back({qv::upper(name), std::move(open), emptyIsAll});
}

/** Gives each "Ventana()" a function of its own that answers what the window answered. */
std::string Language::prepared(std::string_view text) {
    const auto letter = [](char c) {
        return std::isalnum(static_cast<unsigned char>(c)) || c == '_' || c == ':' || static_cast<signed char>(c) < 0;
    };
    std::string result;
    bool words = false;
    for (std::size_t at = 0; at < text.size();) {
        if (text[at] == '\'') words = !words;
        std::size_t end = at;
        while (!words && end < text.size() && letter(text[end])) ++end;
        if (end == at) {
            result += text[at++];
            continue;
        }
        const std::string name(text.substr(at, end - at));
        result += name;
        at = end;
        const std::size_t open = text.find_first_not_of(' ', at);
        if (open == text.npos || text[open] != '(') continue;
        for (const Window& window : windows_) {
            if (window.name != qv::upper(name)) continue;
            const auto answer = std::make_shared<qv::Value>();
            // The running number keeps calls apart over all formulas compiled here: the first two
            // calls of Zona() become Zona·0() and Zona·1().
            const std::string mark = "·" + std::to_string(calls_.size());
            result += mark;
            names.function(name + mark, 0, [answer](std::span<const qv::Value>) { return *answer; });
            calls_.push_back({name + mark, window.emptyIsAll, window.open, answer});
            break;
        }
    }
    return result;
}

qv::Expression Language::compile(std::string_view text) {
    // Compiled as it stands first, so that a faulty text comes back with its own error and records
    // no calls.
    qv::Expression whole(text, names);
    if (!whole.error().empty()) return whole;
    const std::string own = prepared(text);
    return own == text ? whole : qv::Expression(own, names);
}

std::string Language::withAll(std::string condition) const {
    for (const Call& call : calls_) {
        if (!call.emptyIsAll) continue;
        // Turns ZONA = Zona·0() into (Zona·0() = '' or ZONA = Zona·0()), so that an empty answer
        // lets every row pass this comparison.
        const std::regex equals("([^\\s()=<>,']+) *= *" + call.function + " *\\( *\\)");
        condition = std::regex_replace(condition, equals, "(" + call.function + "() = '' or $&)");
    }
    return condition;
}

bool Language::openWindow(std::size_t upTo) {
    if (opened_ >= upTo) return false;
    // Counted before the window opens, so one that throws is not opened again.
    const Call& call = calls_[opened_++];
    *call.answer = call.open();
    return true;
}

}  // namespace print
