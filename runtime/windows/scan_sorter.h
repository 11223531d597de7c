#pragma once
#include <optional>

#include "runtime/windows/panel.h"
#include "runtime/windows/scans.h"

namespace ui {

/**
 * Tells scans from what a hand types, and brings each to its place by the table in scanner.h. A scanner may stall after any
 * character, so the beginning of a code can have been typed where the cursor is before anybody could know.
 */
class ScanSorter {
  public:
    enum class Place : std::uint8_t { taken, cursor, below };

    /**
     * What these keys begin with, if it is a scan that may be meant for another place than the cursor's. `last`: no more keys
     * came in the time in which a scanner would have sent them.
     */
    ScanAhead scanAhead(Panel& panel, const TypedKeys& keys, bool last) const;
    /**
     * Brings a scan to its place. It can wait for the window below only if that one is `covered`. At the cursor it is not typed
     * here, but key by key as everything else.
     */
    Place bring(Panel& panel, TypedKeys& scan, const ScanAhead& ahead, bool covered);
    /** Types one key where the cursor is. */
    void type(Panel& panel, TypedKey key);

    bool endsScan() const { return endsScan_; }                      // the key that was typed last
    qint64 endOfBurst() const { return word_.last + scannersPace; }  // a later key is no longer part of what was typed

  private:
    /** A character, and what was being typed in its field before it. */
    struct Typed {
        TypedKey key;
        std::optional<QString> before;
    };
    /** The characters that were given last, one by one. */
    struct Word {
        int paced = 0;    // how many of them at a scanner's pace; 0: another key has ended it
        qint64 last = 0;  // when its last key was pressed
        const ControlState* in = nullptr;
        bool byHand = false;            // some of its characters came slower
        std::deque<Typed> latest = {};  // that a scan may go on from
    };

    bool continuesCode(const TypedKeys& keys) const;
    bool followsTyped(Panel& panel, const TypedKeys& keys) const;
    bool mayGoElsewhere(Panel& panel, const TypedKeys& keys) const;
    bool typesOn(Panel& panel, const TypedKeys& keys) const;
    bool endsTyped(Panel& panel, const TypedKeys& keys, const ScanAhead& ahead) const;
    static Place placeOf(Panel& panel, const std::string& code, qint64 time);
    static Place placeOfPart(Panel& panel, bool endOnly);
    static std::optional<std::size_t> typedOfScan(Panel& panel, const TypedKeys& scan, bool whole, const Word& before);
    static void takeBack(const Panel& panel, TypedKeys& scan, Word& before, std::size_t count);

    Word word_;
    std::uint64_t typed_ = 0;  // how many keys it has typed
    bool endsScan_ = false;
};

/** The window whose document or line is written by scanning: this one, or the nearest one that it covers. */
Panel* readerUnder(Panel& panel);

}  // namespace ui
