#pragma once
#include <deque>
#include <memory>
#include <QKeyEvent>

/** How a barcode scanner is told from a hand, by the pace of the keys. Who gets a scan: see scanner.h. */
namespace ui {

struct TypedKey {
    std::unique_ptr<QKeyEvent> event;
    qint64 time;
    bool refused = false;  // typed blindly at a refusal: no window gets it, unless a scan goes on from it
};
using TypedKeys = std::deque<TypedKey>;

constexpr int scannersPace = 35;   // milliseconds from key to key; no hand keeps that up
constexpr int longestStall = 700;  // of a wireless scanner within a code
constexpr int longestGap = 2000;   // after a longer stall the code is lost, but what follows is still known as its end
constexpr int handsPause = 250;    // few hands get from a key to a scan so fast
constexpr int reading = 80;        // nobody reads a message in less

/** What some keys begin with: characters at a scanner's pace, and then Enter. */
struct ScanAhead {
    std::size_t keys = 0;  // that belong together
    bool whole = false;    // with its Enter
    bool ended = false;    // by Enter, also when it is too short for a scan
    int fast = 0;          // pauses at a scanner's pace
    int wait = 0;          // milliseconds for the next key, which alone will tell
    bool surely() const { return fast >= 3; }
};
/** Without `fromFirst` a stall after the first characters ends them, since they may as well be a figure typed by hand. */
ScanAhead scanIn(const TypedKeys& keys, std::size_t first = 0, bool fromFirst = true);

/** How many keys at the end are a code whose Enter is still to come. */
std::size_t unfinishedScan(const TypedKeys& keys);
/** Takes the stalls out of the last keys. */
void closeUp(TypedKeys& keys, std::size_t last);

bool isCharacter(const QKeyEvent& event);  // a letter pressed with Alt or Ctrl is none
bool isShift(const QKeyEvent& event);
bool isShortcut(const QKeyEvent& event);

}  // namespace ui
