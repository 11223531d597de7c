#pragma once
#include <deque>
#include <span>
#include <string>
#include <unordered_set>
#include <vector>

#include "data/documents/last_document.h"
#include "data/documents/line.h"
#include "data/documents/recovery.h"
#include "data/tables/cpdocuml.h"
#include "data/tables/inventml.h"

namespace shop {

/**
 * A document that is being written, of any kind: its key, its header and its lines with serials and descriptions. A sale
 * and a stock document are both built on it.
 *
 * Lines are kept in memory and written through to DETMOVML at once, so that a program that dies loses nothing. A document
 * ends saved or discarded. Only discarding deletes rows, and only the document's own.
 */
class OpenDocument {
  public:
    OpenDocument() = default;
    OpenDocument(const OpenDocument&) = delete;
    OpenDocument& operator=(const OpenDocument&) = delete;
    virtual ~OpenDocument() = default;

    CpdocuML cpd;

    /** Deletes the rows of an unfinished document. Throws DbError; then it is still there. */
    void discard();
    /** Throws DbError when a save whose answer was lost did store the document: it can only be finished then. */
    void expectUnsaved();
    /** The document's control key, drawn when it is first needed. The next document gets a new one. */
    const std::string& control();

    const std::vector<Line>& lines() const { return lines_; }
    const Line* line(std::string_view fechora) const;
    /** Adds the line, or replaces the one with its stamp, with parts and description. Throws; then nothing changed. */
    void put(Line line);
    void put(std::vector<Line> lines);      // all or none
    void remove(std::string_view fechora);  // with its parts and their serials
    /** The serialKey() of each serial that the other lines and components of this one's product have. */
    std::unordered_set<std::string> serialsBeside(const DetMovML& det) const;

    /**
     * Unfinished documents of the kind in CPD:TIPTRAN, left by a crash on this station. `stored` gets the newest one that
     * turns out to be saved: perhaps nobody has been told so.
     */
    std::vector<recovery::Unfinished> recoverable(CpdocuML* stored = nullptr) const;
    /** Discards one of the recoverable documents. */
    static void forget(const std::string& control);

  protected:
    /** An empty line with the document's key and a stamp of its own. */
    Line stampedLine();
    std::string stamp();
    /** Makes sure that so many stamps are at hand without asking the database again. */
    void drawStamps(int count);
    /**
     * The document was saved: its rows are no longer ours to delete. `asLast`: the station remembers it as the last one of
     * its kind.
     */
    void ended(bool asLast = false);
    /** What the station remembers documents of this kind as. */
    virtual LastDocument lastKind() const { return noLastDocument; }
    /**
     * Stores the lines as they are now, inside the transaction that saves the document. Afterwards it has no other rows,
     * also when a line was given up because nobody knew whether it had arrived.
     */
    void storeLines(std::span<const Line* const> lines) const;
    /** Takes up a recoverable document: header, lines and serials as they were noted. */
    void recover(const std::string& control);

    /** Brings the station's note of this document up to date. */
    void noteChange();

    /** Called whenever lines_ has changed. */
    virtual void linesChanged() {}
    /** The values besides the header that have to survive a crash. restoreValues gets them back. */
    virtual recovery::Values valuesToNote() const { return {}; }
    virtual void restoreValues(const recovery::Values& /*values*/) {}
    /** Puts back what a recovered line does not store. */
    virtual void restoreLine(Line& /*line*/, const InventML& /*product*/) {}

    std::vector<Line> lines_;
    bool perhapsSaved_ = false;  // the answer to a save got lost
    bool rowsDiffer_ = false;    // lines_ were changed in memory only

  private:
    bool perhapsOtherRows_ = false;  // a line may have arrived although its answer did not
    std::string control_;
    std::deque<std::string> stamps_;
};

}  // namespace shop
