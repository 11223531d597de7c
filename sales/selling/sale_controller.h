#pragma once
#include <ctime>
#include <functional>
#include <vector>

#include "sales/core/sale_start.h"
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
    /** The window's own checks before the totals. */
    virtual bool confirmTotals() { return true; }
    /** Opens the window's line form to add or change a line. */
    virtual LineEnd editLine(ui::Request request, Line line) = 0;
    virtual const Line* currentLine() const = 0;
    virtual int currentRow() const = 0;
    /** Shows the draft's lines again and highlights this row; -1 is the last. */
    virtual void showLines(int row) = 0;
    /** Gives the keys back to where the user was working before a command. */
    virtual void backToWork() = 0;
    /** `stored`: the number of a document that was saved just now. */
    virtual void startNextSale(const std::string& stored = "") = 0;
    /** The last line was removed. */
    virtual void emptied() {}

  protected:
    ~SaleView() = default;
};

/** The differences in how the selling windows treat their lines. */
struct LineOptions {
    bool asksBeforeRemoving = true;
    bool editsDescriptions = true;  // "Ver Ampliada" can change the text
    bool approvesRemovals = false;  // a supervisor can allow one removal to a user who has no right to it
    bool completesSerials = false;  // a user who may not change lines can still add the serials that they lack
};

/** The totals window that the cashier has asked for. */
struct TotalsChoice {
    bool shortWindow = false;
    bool onCredit = false;  // by a till's "Total crédito"
    std::string wayToFull;  // for the short window to name
};

/**
 * The work of a selling window that has nothing to do with its header fields or its layout: lines, totals, holding,
 * copying and leaving. The sale window and the tills each hold one.
 */
class SaleController {
  public:
    SaleController(Draft& draft, SaleView& view, LineOptions options = {});
    ~SaleController();

    AfterSale after;
    EntryHabits habits;

    // Beginning and leaving
    /** What the window shows of a document that has begun. */
    struct Beginning {
        Greeting greeting;    // of the customer whom the user has fixed
        ProCliML proposed;    // or the one that he is offered; empty when it does not exist
        std::int32_t number;  // that the document would get now
    };
    /**
     * Begins the next document by the rules of this moment; of the last one nothing is left, whatever fails. Throws DbError
     * with a sentence for the cashier when counters, register or the user's fixed values allow none.
     */
    Beginning begin(SaleVariant variant, const UserChoices& user);
    /** Offers the documents that a crash left on this station. True: the draft goes on with one of them. */
    bool resumeUnfinished();
    bool confirmDiscard();
    /**
     * Brings a sale that has waited for its first line up to date: it takes the taxes that the owner has changed, and the
     * new day is offered to it. True: it has another date.
     */
    bool followDay();
    /** Asks whether to leave the window. `wholly` only changes the wording of the question. */
    bool confirmLeave(bool wholly);

    // Lines
    /** Tells the user when the document may not have `more` lines. */
    bool ensureRoom(int more);
    /** Adds one line after the other, beginning with the waiting scans, and returns how the last form was left. */
    LineEnd addLines();
    bool mayChangeLine() const;
    void changeLine();
    bool mayRemoveLine() const;
    void removeLine();
    /** Asks for a supervisor's password, which allows one removal from this sale. */
    void approveRemoval();
    void forgetApproval() { removalApproved_ = false; }
    /** The menu of the right mouse button. Its first item calls `add`. */
    void lineMenu(const std::function<void()>& add);
    void showSerials();
    void showComponents();
    void editDescription();
    void showPhoto();
    void showProductDetails();

    // Ending a sale
    /** Goes through the checks, the totals window and all that follows a save, up to the next sale. */
    void total(const TotalsChoice& choice);
    bool mayHold() const;
    void hold();

    /** Copies a stored document into the draft, shows its lines and tells what could not come along. */
    void copy(const ChosenImport& chosen, Source source, bool withHeader);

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
    /** Whether one of those four is there and this user may open it, by the name of its procedure. */
    bool mayOpen(std::string_view procedure) const;
    void showBalances() const;
    /** Opens the cash drawer after a password, unless the company has no users. */
    void askForDrawer() const;

  private:
    void followCompany();
    void completeSerials();
    bool confirmLines();
    SaleEnd pay(const TotalsChoice& choice);
    bool ensureWorthTotals();

    Draft& draft_;
    SaleView& view_;
    const LineOptions options_;
    bool removalApproved_ = false;
    std::time_t followed_ = std::time(nullptr);  // when the owner's changes were last taken
};

}  // namespace shop::sales
