/*
 * Tells by the pauses between keys whether they can be a scan. scanIn() goes forward from a given
 * key and also says how long to wait for more, unfinishedScan() goes back from the newest key, and
 * closeUp() removes the pauses from keys already judged.
 */
#include "runtime/windows/scans.h"

#include "runtime/windows/internals.h"

namespace ui {

namespace {

constexpr std::size_t shortestScan = 3;  // characters

}  // namespace

bool isCharacter(const QKeyEvent& event) {
    return !event.text().isEmpty() && event.text()[0].isPrint() && !isShortcut(event);
}
bool isShift(const QKeyEvent& event) { return event.key() == Qt::Key_Shift || event.key() == Qt::Key_CapsLock; }
bool isShortcut(const QKeyEvent& event) { return keyOf(event) & (key::Alt | key::Ctrl); }

/**
 * After a few characters a wireless scanner may stall now and then. A stall right at the beginning is one, too, when what
 * follows can only come from a scanner.
 */
ScanAhead scanIn(const TypedKeys& keys, std::size_t first, bool fromFirst) {
    const QKeyEvent& begin = *keys[first].event;
    const bool ofKeyboard = begin.timestamp();  // the keypad on the screen has no times
    if (!ofKeyboard || !isCharacter(begin)) return {};
    ScanAhead ahead{.keys = 1};
    std::size_t characters = 1, stalls = 0;
    // One longer stall is allowed for every three characters: the first from the third character
    // on, a second from the sixth.
    const auto longest = [&] { return stalls < characters / shortestScan ? longestStall : scannersPace; };
    for (std::size_t i = first + 1; i < keys.size(); ++i) {
        const QKeyEvent& event = *keys[i].event;
        const qint64 pause = keys[i].time - keys[i - 1].time;
        const bool enter = keyOf(event) == key::Enter;
        if (isShortcut(event) || !(enter || isCharacter(event) || isShift(event))) return ahead;
        if (pause >= longest()) {
            // What follows the stall is judged by itself, and joined to the beginning only if it
            // is whole and sure.
            const ScanAhead rest = fromFirst && pause < handsPause ? scanIn(keys, i) : ScanAhead();
            if (!rest.whole || !rest.surely()) return ahead;
            return {.keys = ahead.keys + rest.keys, .whole = true, .ended = true, .fast = ahead.fast + rest.fast};
        }
        ++ahead.keys;
        stalls += pause >= scannersPace;
        if (isShift(event)) continue;
        // Enter counts too, but the first character has no pause before it: "123" and Enter at
        // full pace give 3.
        ahead.fast += pause < scannersPace;
        if (enter) {
            ahead.ended = true;
            ahead.whole = characters >= shortestScan && (!stalls || ahead.surely());
            return ahead;
        }
        ++characters;
    }
    // The keys ran out before Enter, so more may come within this time.
    ahead.wait = longest();
    return ahead;
}

std::size_t unfinishedScan(const TypedKeys& keys) {
    std::size_t found = 0, passed = 0;
    qint64 next = 0;
    for (auto key = keys.rbegin(); key != keys.rend(); ++key) {
        if (found && next >= key->time + scannersPace) break;
        ++passed;
        next = key->time;
        if (isShift(*key->event)) continue;
        if (!isCharacter(*key->event)) break;
        // Moves only at a character, so a leading Shift stays out: Shift, A, Shift, B gives 3.
        found = passed;
    }
    return found;
}

void closeUp(TypedKeys& keys, std::size_t last) {
    // With equal times, no pause can split these keys again.
    for (std::size_t i = keys.size() - last; i < keys.size(); ++i) keys[i].time = keys.back().time;
}

}  // namespace ui
