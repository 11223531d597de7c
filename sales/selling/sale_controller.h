#pragma once
#include <functional>
#include <vector>

#include "sales/selling/after_sale.h"
#include "sales/selling/document_imports.h"
#include "sales/selling/line_entry.h"

namespace shop::sales {

/** What a SaleController needs of the window that holds it. */
class SaleView {
  public:
    virtual bool isOpen() const = 0;
    /** Asks for what the header lacks. False: lines cannot be written yet, and the focus is on what is missing. */
    virtual bool ensureHeader() = 0;
    /** The window's own last word before the totals. */
    virtual bool confirmTotals() { return true; }
    /** Opens the window's line form to add or change a line. */
    virtual LineEnd editLine(ui::Request request, Line line) = 0;
    virtual const Line* currentLine() const = 0;
    virtual int currentRow() const = 0;
    /** Shows the draft's lines again and highlights this row; -1 is the last. */
    virtual void showLines(int row) = 0;
    /** Gives the keys back to where the user was working before a command. */
    virtual void backToWork() = 0;
    virtual void startNextSale() = 0;

  protected:
    ~SaleView() = default;
};

/**
 * The work of a selling window that has nothing to do with its header fields or its layout: lines, totals, holding,
 * copying and leaving. The sale window and the tills each hold one.
 */
class SaleController {
  public:
    SaleController(Draft& draft, SaleView& view) : after(draft), draft_(draft), view_(view) {}

    AfterSale after;
    EntryHabits habits;

    // Beginning and leaving
    /** Offers the documents that a crash left on this station. True: the draft goes on with one of them. */
    bool resumeUnfinished();
    bool confirmDiscard();
    /** `wholly` only changes the wording of the question. */
    bool confirmLeave(bool wholly);
    /** Discards the document before the window closes. False: it was saved after all, and must be finished. */
    bool discardOnLeaving();

    // Lines
    /** Tells the user when the document may not have `more` lines. */
    bool ensureRoom(int more);
    /** Adds one line after the other, with the waiting scans, and answers how the form was left. */
    LineEnd addLines();
    void changeLine();
    void removeLine();
    /** The menu of the right mouse button. Its first item calls `add`. */
    void lineMenu(const std::function<void()>& add);
    void showSerials();
    void showComponents();
    void editDescription();
    void showPhoto();
    void showProductDetails();

    // Ending a sale
    /** Goes through the checks, the totals window and all that follows a save, up to the next sale. */
    void total(bool shortWindow);
    bool mayHold() const;
    void hold();

    /** Copies a stored document into the draft, shows its lines and tells what could not come along. */
    void copy(const ChosenImport& chosen, Source source);

    /** Something to look at beside the sale, with its key. */
    struct Enquiry {
        const char* caption;
        int key;
        std::function<void()> show;
    };
    /** The daily and the monthly summary, as far as the user may see them. */
    std::vector<Enquiry> summaries() const;
    /** The cashier's register and the receivables. `idle`: no lines are being written. */
    std::vector<Enquiry> accounts(bool idle) const;
    void showBalances() const;
    /** Opens the cash drawer after a password, unless the company has no users. */
    void askForDrawer() const;

  private:
    bool confirmLines();
    bool ensureWorthTotals();

    Draft& draft_;
    SaleView& view_;
};

}  // namespace shop::sales
