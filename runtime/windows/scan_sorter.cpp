#include "runtime/windows/scan_sorter.h"

#include <algorithm>

#include "runtime/windows/scanner.h"
#include "runtime/windows/screen.h"
#include "runtime/windows/window_options.h"

namespace ui {
namespace {

constexpr int sureScan = 4;               // characters at a scanner's pace
constexpr std::size_t longestBegun = 12;  // characters of a code that a scanner may type one by one before it runs on

/** A scan is typed where words belong. As an amount or a date, or on a list or a button, it would only do harm. */
bool holdsText(const ControlState* c) {
    return c && (c->part == Part::memo || (c->part == Part::entry && c->variable.isText() && !c->amountAsText));
}

/** Where a hand types figures. A scanner that stalls leaves the first ones of a code there. */
bool takesFigures(const ControlState* c) { return c && ((c->part == Part::entry && !holdsText(c)) || isTypedInto(*c)); }

/** Whether the control is asked first for whom a scan is. */
bool offersScans(const ControlState* c) { return c && c->scanned; }

/** Who answers a message by a letter presses nothing else so soon: another character makes both a scan. */
void lookPastAnswer(const TypedKeys& keys, ScanAhead& ahead) {
    const auto next = std::find_if(keys.begin() + 1, keys.end(), [](const TypedKey& k) { return !isShift(*k.event); });
    if (next == keys.end())
        ahead.wait = reading;
    else
        ahead.fast = isCharacter(*next->event) && next->time < keys.front().time + reading;
}

std::string codeOf(const TypedKeys& scan) {
    QString code;
    for (const TypedKey& typed : scan)
        if (isCharacter(*typed.event)) code += typed.event->text();
    return code.toStdString();
}

/** Where a figure ends and a code begins cannot be told. Both go, since either could be another product's. */
void refuseMixed(Panel& panel) {
    Widget& field = *panel.state().focus->widget;
    const std::string typed = field.typing().value_or("").toStdString();
    beep();
    panel.event({}, [&] {
        field.revert();
        if (!typed.empty())
            message("El código leído se mezcló con «" + typed +
                    "», que no se guardó.|Escríbalo otra vez, y lea de nuevo el código.");
    });
}

}  // namespace

Panel* readerUnder(Panel& panel) {
    if (panel.state().isProduct) return &panel;
    const auto& panels = Screen::get().panels();
    const auto found =
        std::find_if(panels.rbegin(), panels.rend(), [](const Panel* p) { return bool(p->state().isProduct); });
    return found == panels.rend() ? nullptr : *found;
}

void ScanSorter::type(Panel& panel, TypedKey next) {
    const ControlState* const focus = panel.state().focus;
    const bool presses = focus && isButton(*focus) && keyOf(*next.event) == key::Space;
    const bool character = isCharacter(*next.event) && !presses;
    const bool perhapsScans = character && focus && readerUnder(panel);
    const std::optional<QString> typing = perhapsScans ? focus->widget->typing() : std::nullopt;
    if (!isShift(*next.event)) {
        const bool goesOn = word_.paced && next.time < word_.last + scannersPace;
        const bool byHand = word_.paced && (word_.byHand || !goesOn);
        endsScan_ = !character && goesOn && word_.paced >= sureScan;
        std::deque<Typed> latest = character && focus == word_.in ? std::move(word_.latest) : std::deque<Typed>();
        word_ = {character ? 1 + (goesOn ? word_.paced : 0) : 0, next.time, focus, byHand, std::move(latest)};
    }
    if (!next.refused) {
        const std::uint64_t typed = ++typed_;
        panel.key(*next.event);
        if (typed != typed_) return;
        word_.in = panel.state().focus;  // letters typed on a list go on in its field
    }
    if (!perhapsScans) return;
    word_.latest.push_back({std::move(next), typing});
    if (word_.latest.size() > longestBegun) word_.latest.pop_front();
}

/** Whether the next key goes on with a code whose beginning was given already, because the scanner stalled. */
bool ScanSorter::continuesCode(const TypedKeys& keys) const {
    const qint64 time = keys.front().time;
    const bool scanned = word_.paced >= sureScan;
    if (!word_.paced || (word_.byHand && !scanned)) return false;
    return time >= word_.last && time < word_.last + (scanned ? longestGap : handsPause);
}

/** Whether the next key may go on with a code whose first characters were typed where the cursor is. */
bool ScanSorter::followsTyped(Panel& panel, const TypedKeys& keys) const {
    const ControlState* const focus = panel.state().focus;
    return !word_.latest.empty() && word_.paced < sureScan && focus == word_.in && readerUnder(panel) &&
           keys.front().time < word_.last + longestGap;
}

/** Whether a scan may be meant for another place than the cursor's. */
bool ScanSorter::mayGoElsewhere(Panel& panel, const TypedKeys& keys) const {
    const WindowState& window = panel.state();
    const Panel* const reader = readerUnder(panel);
    const bool forDocument = reader && (reader != &panel || window.addsLine);
    const bool beganElsewhere = continuesCode(keys) && window.focus != word_.in;
    return isMessage(panel) || offersScans(window.focus) || forDocument || beganElsewhere;
}

/** Whether the next key only goes on with what is being typed where the cursor is. */
bool ScanSorter::typesOn(Panel& panel, const TypedKeys& keys) const {
    const ControlState* const focus = panel.state().focus;
    if (isMessage(panel) || focus != word_.in) return false;
    const bool amidWord = word_.paced && keys.front().time < word_.last + scannersPace;
    const bool endsScanHere =
        continuesCode(keys) && !followsTyped(panel, keys) && (offersScans(focus) || holdsText(focus));
    return amidWord || endsScanHere;
}

/** Whether the keys up to Enter end a scan whose first characters were typed already. No hand rolls over them so fast. */
bool ScanSorter::endsTyped(Panel& panel, const TypedKeys& keys, const ScanAhead& ahead) const {
    return ahead.ended && ahead.fast + word_.paced > 2 && followsTyped(panel, keys) &&
           keys[ahead.keys - 1].time - keys.front().time < ahead.fast * scannersPace / 2;
}

ScanAhead ScanSorter::scanAhead(Panel& panel, const TypedKeys& keys, bool last) const {
    if (!mayGoElsewhere(panel, keys) || typesOn(panel, keys)) return {};
    ScanAhead ahead = scanIn(keys, 0, !takesFigures(panel.state().focus));
    if (isMessage(panel) && ahead.keys && !ahead.fast) lookPastAnswer(keys, ahead);
    if (last) ahead.wait = 0;
    const bool scanned =
        ahead.whole || ahead.surely() || endsTyped(panel, keys, ahead) || (isMessage(panel) && ahead.fast);
    return ahead.wait || scanned ? ahead : ScanAhead();
}

ScanSorter::Place ScanSorter::bring(Panel& panel, TypedKeys& scan, const ScanAhead& ahead, bool covered) {
    const bool perhapsBegun = followsTyped(panel, scan), endOnly = continuesCode(scan) && !perhapsBegun;
    Word before = std::exchange(word_, {ahead.ended ? 0 : ahead.fast + 1, scan.back().time, nullptr});
    Place place = Place::cursor;
    if (endOnly || !ahead.ended) {
        place = placeOfPart(panel, endOnly);
    } else if (const auto typed = perhapsBegun ? typedOfScan(panel, scan, ahead.whole, before) : 0) {
        if (*typed) takeBack(panel, scan, before, *typed);
        if (*typed || ahead.whole) place = placeOf(panel, codeOf(scan), scan.front().time);
    } else if (takesFigures(panel.state().focus)) {
        refuseMixed(panel);
        return Place::taken;
    }
    closeUp(scan, scan.size());
    if (place == Place::below && !covered) place = Place::cursor;
    if (place == Place::cursor) word_ = std::move(before);
    return place;
}

/** Finds the place of a whole scan, by the rows of the table in scanner.h. */
ScanSorter::Place ScanSorter::placeOf(Panel& panel, const std::string& code, qint64 time) {
    const ControlState* const focus = panel.state().focus;
    if (focus && focus->scanned && panel.scan(code)) return Place::taken;
    if (panel.wants(code)) return Place::cursor;
    Panel* const reader = readerUnder(panel);
    const bool readsItself = reader == &panel && !panel.state().addsLine;
    const bool mayType = holdsText(focus) && !panel.state().takesScan;
    if (!reader || readsItself) return Place::cursor;
    if (mayType) {
        std::optional<bool> product;
        reader->scanEvent({}, code, [&] { product = reader->state().isProduct(code); });
        if (!product) return Place::taken;
        if (!*product) return Place::cursor;
    }
    if (reader != &panel) return Place::below;
    panel.addLine(code, time);
    return Place::taken;
}

/**
 * The scanner stalled so early or for so long that only a part of the code is left, which could name another product. Words
 * may be typed in parts. Elsewhere the user hears that he has to read the code again, and what he has of it goes.
 */
ScanSorter::Place ScanSorter::placeOfPart(Panel& panel, bool endOnly) {
    const ControlState* const focus = panel.state().focus;
    if (!endOnly && focus && !takesFigures(focus) && (focus->scanned || holdsText(focus))) return Place::cursor;
    loseScan(panel.state().window, "El código no se leyó completo. Léalo otra vez.");
    return Place::taken;
}

/**
 * How many of the characters that were typed just before this scan belong to it. The scanner may have stalled after them, and
 * a hand may have typed them: the code that a product has tells. Nothing: it could be both, or the database cannot be asked.
 */
std::optional<std::size_t> ScanSorter::typedOfScan(Panel& panel, const TypedKeys& scan, bool whole,
                                                   const Word& before) {
    Panel& reader = *readerUnder(panel);
    std::string code = codeOf(scan);
    const bool atOnce = !before.latest.back().key.refused && scan.front().time < before.last + handsPause;
    const std::optional<bool> complete = whole ? reader.namesProduct(code) : false;
    if (!complete) return {};
    if (*complete && !atOnce) return 0;
    std::size_t products = *complete, belong = 0;
    for (std::size_t count = 1; count <= before.latest.size(); ++count) {
        code.insert(0, before.latest[before.latest.size() - count].key.event->text().toStdString());
        const std::optional<bool> product = reader.namesProduct(code);
        if (!product) return {};
        if (*product) ++products, belong = count;
    }
    if (products > 1 || (!products && whole && atOnce)) return {};
    return belong;
}

/** Puts the first characters of a scan before the others, and leaves the field as it was without them. */
void ScanSorter::takeBack(const Panel& panel, TypedKeys& scan, Word& before, std::size_t count) {
    panel.state().focus->widget->goBackTo(before.latest[before.latest.size() - count].before);
    for (; count; --count, before.latest.pop_back()) {
        scan.push_front(std::move(before.latest.back().key));
        scan.front().refused = false;
    }
}

}  // namespace ui
