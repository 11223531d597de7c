#pragma once
#include <array>
#include <optional>
#include <string>
#include <vector>

#include "data/company/session.h"
#include "data/money.h"
#include "data/tables/almacen.h"
#include "data/tables/vehodch.h"
#include "data/tables/vendedores.h"
#include "runtime/windows/window.h"
#include "sales/core/copy.h"
#include "sales/core/customer.h"
#include "sales/selling/line_entry.h"
#include "sales/selling/product_panel.h"
#include "sales/selling/sale_controller.h"
#include "sales/totals/windows.h"
#include "sales/window/patient_fields.h"
#include "sales/window/sale_window_kind.h"

namespace shop::sales::window {

/**
 * The window of sales documents, for all kinds. It writes one after the other: the customer starts a new one, entering
 * the list opens the line form again and again, Esc leads to the totals.
 */
class SaleWindow final : SaleView {
  public:
    SaleWindow(SaleKind document, SaleWindowKind kind);
    void run() { w_.run(); }

  private:
    /** The fields in keyboard order. Enter goes to the next one that is open, Esc and Up to the one before. */
    enum Stop { customer, name, taxId, address, moreAddress, phones, seller, price, warehouse, claim, lines, stops };

    /** How far the document has come. */
    enum class Stage : std::uint8_t {
        header,          // its header is being filled in
        headerComplete,  // customer, seller and warehouse have passed their checks
        lines,           // the first line was offered
        typingLine,      // the form of a new line is open
    };

    // What is shown (sale_window_layout.cpp)
    std::string title() const;
    void addCustomerField();
    void addTypedCustomerFields();
    void addSellerFields();
    void addClaimField();
    void addNumberFields();
    void addPatientFields();
    void addLineList();
    void addProductPanel();
    void addSums();
    void addFurtherTax(int place);
    void addCommands();
    void follow();

    // From field to field (sale_window_navigation.cpp)
    ui::Control& stop(Stop which, ui::Control& field);
    bool isOpen(Stop which) const;
    bool isBlank(Stop which) const;
    void arrive(Stop which);
    void backToCustomer();
    void requireCustomerFirst(Stop which);
    bool isProductsBarcode(const std::string& scan) const;
    void scannedEarly(const std::string& text);
    bool mayPass(Stop which);
    void goTo(Stop which);
    bool sendTo(Stop which);
    void goOn(Stop from);
    void goBack(Stop from);
    void backToWork() override;
    bool isOpen() const override { return w_.open(); }

    // One document after the other, and its customer (sale_window.cpp)
    void opened();
    bool begin(const std::string& stored = "");
    void startNextSale(const std::string& stored = "") override;
    void startAgain();
    bool mayLeave();
    void closeUnasked();
    void proposeCustomer(const ProCliML& proposed);
    bool pickCustomer();
    void customerTyped();
    void dropCustomer();
    void addCustomer(CustomerSource source, bool whole);
    void take(CustomerSource source);
    void greet(const Greeting& greeting);
    bool ensureCustomerNamed();
    bool ensureOverdueAccepted();
    bool ensureCustomer();
    void refuseCustomer();
    bool ensureSeller();
    bool ensureWarehouse();
    bool ensureHeader() override;

    // Lines and totals (sale_window_lines.cpp)
    void enterList();
    void stayOnList();
    void add();
    bool scanned(const std::string& text, bool fast);
    LineEnd editLine(ui::Request request, Line line) override;
    void showLines(int row) override;
    const Line* currentLine() const override;
    int currentRow() const override { return list_->row(); }
    void escape(bool other);
    void total(bool other);
    bool confirmTotals() override;

    // What else the window offers (sale_window_commands.cpp)
    using View = SaleController::Enquiry;
    std::vector<View> views();
    void addKeys();
    void import();
    bool offers(const DocumentImport& import) const;
    bool importsAny() const;
    bool hasCustomer();
    void copyFrom(Source source);
    void copy(const ChosenImport& chosen, Source source);
    void view();
    void balances();
    void toggleProduct();
    void enquire();
    void addService();
    void addClaim();
    void addTests();

    bool invoice() const { return draft_.kind == SaleKind::invoice; }
    bool sellsTelephones() const { return kind_.telephones && dct->activartelefonos; }
    bool hasProductPanel() const;
    /** Whether a scan names a product, as the window's line form would read it. */
    bool namesProduct(const std::string& scan) const;

    const SaleWindowKind kind_;
    Draft draft_;
    CpdocuML& cpd_ = draft_.cpd;
    SaleController sale_{draft_, *this};
    UserChoices user_ = UserChoices::now();

    // As far as the document has come
    Stop at_ = customer;
    Stage stage_ = Stage::header;
    bool picked_ = false;                     // its customer was just chosen in a list or added
    bool asksData_ = false;                   // name, tax id and address of a "?" customer are being typed
    bool unasked_ = false;                    // the window closes without a question
    std::string taken_;                       // the customer whose data it holds
    std::string overdueTold_;                 // the customer whose overdue invoices were accepted
    std::string sellerRead_, warehouseRead_;  // found in the database for this document, so not asked for again
    std::string claimTaken_;

    // What is shown
    Vendedores ven_;
    Almacen alm_;
    VehODCH claim_;
    DetMovML row_;
    std::vector<DetMovML> rows_;
    qv::Text<60> sought_;
    Totals totals_;
    Money sum_;
    std::int32_t items_ = 0, number_ = 0;
    bool info_ = false;  // the highlighted line's product takes the place of the sums
    bool lineFormOpen_ = false;
    InventML inv_;
    ui::Window w_;
    ProductPanel panel_{w_, inv_};
    std::optional<PatientFields> patient_;
    std::array<ui::Control*, stops> fields_{};
    ui::Control *add_ = nullptr, *total_ = nullptr;
    ui::List* list_ = nullptr;
};

}  // namespace shop::sales::window
