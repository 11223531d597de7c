#pragma once
#include <string>
#include <vector>

#include "data/tables/almacen.h"
#include "data/tables/vehodch.h"
#include "data/tables/vendedores.h"
#include "runtime/windows/window.h"
#include "sales/after.h"
#include "sales/core/copy.h"
#include "sales/core/customer.h"
#include "sales/entry.h"
#include "sales/totals/windows.h"

/**
 * The window of sales documents, for all kinds. It writes one after the other: the customer starts a new one, entering
 * the list opens the line form again and again, Esc leads to the totals.
 */
class SaleWindow {
  public:
    SaleWindow(SaleKind kind, const char* name);
    void run() { w_.run(); }

  private:
    // What is shown (layout.cpp)
    std::string title() const;
    void customerFields();
    void claimField();
    void typedCustomerFields();
    void numberFields();
    void lineList();
    void productPanel();
    void sums();
    void commands();
    void keys();

    // The header (document.cpp)
    void opened();
    void begin();
    void nextDocument();
    void offerUnfinished();
    bool mayDiscard();
    bool mayLeave();
    bool pickCustomer();
    void addCustomer(bool whole);
    void customerTaken(const Greeting& greeting);
    bool customerTyped();
    bool overdueAccepted();
    bool headerComplete();

    // Lines and totals (lines.cpp)
    void enterList();
    void add();
    void change();
    void remove();
    bool roomForLine();
    void linesChanged(int row);
    const Line* current() const;
    void total(bool other);
    bool readyForTotals();
    bool worthTotals();
    void finished(const SaleEnd& end);
    void startAgain();

    // What else the window offers (commands.cpp)
    void import();
    void copyFrom(Source source);
    void hold();
    void view();
    void balances();
    void readProduct();
    void productInformation();
    void showSerials();
    void showParts();
    void describe();
    void showPhoto();
    void addService();
    void addClaim();

    bool invoice() const { return draft_.kind == SaleKind::invoice; }

    Draft draft_;
    CpdocuML& cpd_ = draft_.cpd;
    AfterSale after_{draft_};
    UserChoices user_ = UserChoices::now();
    EntryHabits habits_;
    Vendedores ven_;
    Almacen alm_;
    VehODCH claim_;
    DetMovML row_;
    std::vector<DetMovML> rows_;
    Totals totals_;
    Totals::Amount sum_;
    InventML inv_;  // of the highlighted line, while its panel is open
    qv::Decimal<2, 17> taxed_[3];
    qv::Decimal<3, 17> stock_;
    bool info_ = false;
    std::int32_t items_ = 0, number_ = 0;
    bool asksData_ = false;    // name, tax id and address of a "?" customer are being typed
    bool started_ = false;     // the first line was offered
    std::string overdueTold_;  // the customer whose overdue invoices were accepted
    ui::Window w_;
    ui::Control *code_ = nullptr, *name_ = nullptr, *taxId_ = nullptr, *address_ = nullptr, *seller_ = nullptr,
                *warehouse_ = nullptr, *add_ = nullptr;
    ui::List* list_ = nullptr;
};
