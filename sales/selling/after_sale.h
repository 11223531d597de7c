#pragma once
#include <cstdint>
#include <functional>
#include <string>

#include "sales/core/draft.h"
#include "sales/fiscal/windows.h"
#include "sales/totals/windows.h"

namespace shop::sales {

/**
 * What a sale window does once a document is saved: it opens the drawer, issues the fiscal receipt or electronic invoice,
 * offers to print, sends the notification and shows the summary. Issuing and printing can be repeated on request. None of
 * it can undo the sale.
 */
class AfterSale {
  public:
    explicit AfterSale(Draft& draft);

    /**
     * Shows the last fiscal or electronic number in the window. False: the station has no such numbers, so the window
     * shows the document's next number instead.
     */
    bool addNumber(ui::Window& w, std::int32_t& toCome);
    void addPending(ui::Window& w);  // a warning, while something waits to be issued
    /**
     * Adds the buttons "Imprimir" and, with the electronic invoice, "Sincronizar". `done` gives the keys back to the
     * document.
     */
    void addCommands(ui::Window& w, const std::function<void()>& done);

    void reprint();
    bool hasPending() const { return !pending_.empty(); }
    void issueWaiting();        // only what is pending, for a user who may not reprint
    bool synchronises() const;  // the station sends electronic invoices
    void sendPending();

    bool opened();     // false: the window cannot sell as the station is set, and has to close
    void totalling();  // just before a totals window
    void saved(const SaleEnd& end);

  private:
    void countPending();
    Issuing wayOf(const qv::Number& total) const;

    Draft& draft_;
    qv::Text<36> pending_;
};

/** Asks whether to print the bills of exchange that share this key, as often as the user wants them. */
void offerToPrintBills(const std::string& group);

}  // namespace shop::sales
