#pragma once
#include <functional>
#include <map>
#include <string>
#include <vector>

#include "pos/rules/quick_buttons.h"
#include "pos/rules/till_kinds.h"
#include "sales/selling/sale_controller.h"

namespace shop::pos {

/**
 * The window of all tills. It stays open from sale to sale and always has its customer, seller and warehouse, so a scan
 * or a tap is a line at once. What it shares with the sale window is done by the SaleController.
 */
class TillWindow final : sales::SaleView {
  public:
    TillWindow(const TillKind& till, sales::SaleKind kind);
    void run() { w_.run(); }

  private:
    /** A line as the list shows it. */
    struct Row {
        qv::Text<15> code;
        qv::Text<60> description;
        qv::Text<25> reference;
        qv::Decimal<3, 17> quantity;
        Money price, netPrice, total, discount, percent, cost, vat, tax2, tax3;
        qv::Text<20> stamp;
    };

    /**
     * A button of the till and the keys that do the same. Both work only while the command is offered. The letter after
     * "&" in the caption is one of the keys, with Alt.
     */
    struct Command {
        std::string caption;
        const char *icon, *tip;
        int key;
        std::function<bool()> offered;
        std::function<void()> run;
    };

    // What is shown (till_window_layout.cpp)
    std::string title() const;
    void addEntryCard();
    void addLineList();
    void addMainColumns();
    void addListColumns();
    void styleRow(ui::Style& style) const;
    void addSums();
    void addFurtherTax(int place, bool beside);
    void addCounts();
    void addButtonPage(int page);
    void addProgrammedKeys();
    void follow();
    void showButtonProducts();
    void showLines(int row) override;
    void readReferences();
    const Line* currentLine() const override;
    int currentRow() const override { return list_->row(); }

    // One sale after the other, and its lines (till_window.cpp)
    void opened();
    void begin();
    void startNextSale(const std::string& stored = "") override;
    bool ensureHeader() override;
    bool confirmTotals() override;
    bool isOpen() const override { return w_.open() && !closing_; }
    void backToWork() override;
    void emptied() override;
    bool mayLeave();
    void closeUnasked();
    bool load(const std::string& code);
    bool loadTyped();
    bool soughtIsProduct() const;
    void lineEntered();
    void searchProduct();
    void scanned(const std::string& code);
    bool isProductsBarcode(const std::string& scan) const;
    void addLines();
    sales::LineEnd editLine(ui::Request request, Line line) override;
    void escape(TotalsWindow window);
    void total(TotalsWindow window, bool onCredit = false);

    // Commands (till_window_commands.cpp)
    ui::Control& add(Command command);
    void addToolbar();
    void addImportTools();
    void addEnquiryTools();
    void addStationTools();
    void addKeys();
    ui::Control& addImport(sales::Source source, const char* caption, const char* icon, int key);
    void addEnquiry(const char* procedure, const char* caption, const char* icon, const char* tip, int key);
    const char* captionOf(const char* usual, const char* brief) const { return till_.shortCaptions ? brief : usual; }
    void changeQuantity();
    void changeCustomer();
    sales::Greeting take(const ProCliML& pro);
    void copyFrom(sales::Source source);
    bool mayReprint() const;
    void closeRegister();
    void leave();

    const TillKind& till_;
    sales::Draft draft_;
    sales::SaleController sale_;
    const sales::UserChoices user_ = sales::UserChoices::now();
    const QuickButtons buttons_ = QuickButtons::read();
    const bool hasBox_;     // the quick-entry box shows
    bool ready_ = false;    // the present sale could begin: a failure of the database prevents it
    bool closing_ = false;  // the window closes without a question

    /** A quick button on the screen. */
    struct Tile {
        const QuickButton* button = nullptr;
        ui::Control* control = nullptr;
        InventML product;
        Money price;
    };
    std::array<Tile, QuickButtons::pageCount * QuickButtons::perPage> tiles_;
    /** The buttons that show only a number, with the codes of their products. The products' names are their tips. */
    std::vector<std::pair<std::string, ui::Control*>> numbered_;

    std::string cashier_;
    qv::Text<40> typed_;
    qv::Text<60> sought_;
    qv::Text<80> customer_;
    Row row_;
    std::vector<Row> rows_;
    std::map<std::string, std::string> references_;  // of the sale's products, where the list shows them
    sales::Totals totals_;
    Money vat_, base_, sum_;
    std::int32_t lineCount_ = 0, number_ = 0;
    ui::Window w_;
    ui::Control* box_ = nullptr;
    ui::List* list_ = nullptr;
};

}  // namespace shop::pos
