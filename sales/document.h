#pragma once
#include <array>
#include <string>
#include <vector>

#include "data/company/session.h"
#include "data/tables/almacen.h"
#include "data/tables/vehodch.h"
#include "data/tables/vendedores.h"
#include "runtime/windows/window.h"
#include "sales/after.h"
#include "sales/core/copy.h"
#include "sales/core/customer.h"
#include "sales/entry.h"
#include "sales/facts.h"
#include "sales/totals/windows.h"

/**
 * The window of sales documents, for all kinds. It writes one after the other: the customer starts a new one, entering
 * the list opens the line form again and again, Esc leads to the totals.
 */
class SaleWindow {
  public:
    SaleWindow(SaleKind kind, SaleCounter counter, const char* name);
    void run() { w_.run(); }

  private:
    /** The road by keyboard. Enter goes to the next stop that is open, Esc and Up to the one before. */
    enum Stop { customer, name, taxId, address, moreAddress, phones, seller, price, warehouse, claim, lines, stops };

    // What is shown (layout.cpp)
    std::string title() const;
    void customerField();
    void typedCustomerFields();
    void sellerFields();
    void claimField();
    void numberFields();
    void lineList();
    void lineMenu();
    void productPanel();
    void sums();
    void commands();
    void follow();

    // The road (road.cpp)
    ui::Control& stop(Stop which, ui::Control& field);
    bool isOpen(Stop which) const;
    bool isBlank(Stop which) const;
    bool forwards() const;
    void arrive(Stop which);
    void cameTooEarly(Stop which);
    bool scannedEarly(Stop which, const std::string& text);
    bool mayPass(Stop which);
    void goTo(Stop which);
    bool sendTo(Stop which);
    void goOn(Stop from);
    void goBack(Stop from);
    void backToWork();

    // One document after the other, and its customer (document.cpp)
    void opened();
    bool resumed();
    bool begin();
    void startAgain();
    bool mayDiscard();
    bool mayLeave();
    void closeUnasked();
    void proposeCustomer();
    bool pickCustomer();
    void customerTyped();
    void dropCustomer();
    void addCustomer(Road road, bool whole);
    void take(Road road);
    void greet(const Greeting& greeting);
    bool customerNamed();
    bool overdueAccepted();
    bool customerStands();
    void refuseCustomer();
    bool sellerGiven();
    bool warehouseGiven();
    bool headerComplete();

    // Lines and totals (lines.cpp)
    void enterList();
    void stayOnList();
    void add();
    bool scanned(const std::string& text, bool fast);
    void change();
    void remove();
    bool roomFor(int more);
    void linesChanged(int row);
    const Line* current() const;
    void escape(bool other);
    void total(bool other);
    bool readyForTotals();
    bool worthTotals();
    void finished(const SaleEnd& end);

    // What else the window offers (commands.cpp)
    struct View;
    std::vector<View> views();
    void keys();
    void import();
    bool importsAny() const;
    bool hasCustomer();
    void copyFrom(Source source);
    void copy(const CpdocuML& found, Source source, bool todaysPrices);
    void hold();
    void view();
    void balances();
    void toggleProduct();
    void enquire();
    void productInformation();
    void showSerials();
    void showParts();
    void describe();
    void showPhoto();
    void addService();
    void addClaim();

    bool invoice() const { return draft_.kind == SaleKind::invoice; }
    bool holds() const { return invoice() && dct->actespera; }

    const SaleCounter counter_;
    Draft draft_;
    CpdocuML& cpd_ = draft_.cpd;
    AfterSale after_{draft_};
    UserChoices user_ = UserChoices::now();
    EntryHabits habits_;

    // As far as the document has come
    Stop at_ = customer;
    bool fresh_ = false;       // nothing was done since it began
    bool picked_ = false;      // its customer was just chosen in a list or added
    bool asksData_ = false;    // name, tax id and address of a "?" customer are being typed
    bool inLines_ = false;     // its header was completed
    bool started_ = false;     // the first line was offered
    bool entering_ = false;    // the form of new lines is open
    bool unasked_ = false;     // the window closes without a question
    std::string taken_;        // the customer whose data it holds
    std::string overdueTold_;  // the customer whose overdue invoices were accepted
    std::string claimTaken_;

    // What is shown
    Vendedores ven_;
    Almacen alm_;
    VehODCH claim_;
    DetMovML row_;
    std::vector<DetMovML> rows_;
    qv::Text<60> sought_;
    Totals totals_;
    Totals::Amount sum_;
    std::int32_t items_ = 0, number_ = 0;
    bool info_ = false;  // the highlighted line's product takes the place of the sums
    InventML inv_;
    ui::Window w_;
    ProductFacts facts_{w_, inv_};
    std::array<ui::Control*, stops> fields_{};
    ui::Control* add_ = nullptr;
    ui::List* list_ = nullptr;
};
