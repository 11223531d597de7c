#pragma once
#include <vector>

#include "data/tables/almacen.h"
#include "data/tables/centroscostos.h"
#include "inventory/windows/stock_line_form.h"
#include "inventory/windows/stock_totals.h"

namespace shop::inventory {

/** The differences between the windows of stock documents. */
struct StockWindowKind {
    const char *name, *title;
    std::vector<const StockKind*> kinds;  // of several, the user chooses one
    int ownKind = 0;                      // the one that each document begins with
    const StockLineKind& line;
    const StockTotalsKind& totals;
    const char* number = "Número:";
    const char* observationTip = "Observaciones de cargo o descargo.";
    bool costCentre = true;
    bool asksForWarehouse = false;    // the list of warehouses opens when one was passed empty
    bool keepsWarehouses = false;     // from one document to the next
    bool picksWarehouse = true;       // otherwise it is only typed, and one that was passed empty is "01"
    const char* firstWarehouse = "";  // of each new document
    const char* person = "A&utorizado:";
    const char* edition = "";
};

/** One stock document after the other: its header above, its lines below. */
class StockWindow {
  public:
    explicit StockWindow(StockWindowKind kind);
    void run() { w_.run(); }

  private:
    struct Row {
        qv::Text<15> code;
        qv::Text<60> name;
        qv::Decimal<3, 17> quantity;
    };
    struct Warehouse {
        qv::Text<15>& code;
        Almacen alm = {};
        ui::Control* field = nullptr;
    };

    // What is shown
    void addKindField();
    void addWarehouseField(Warehouse& warehouse, const char* caption);
    void addHeaderFields();
    void addNumberFields();
    void addLineList();
    void addCommands();
    void addKeys();

    // One document after the other
    void opened();
    bool resumeUnfinished();
    void begin();
    bool showNumber();
    bool confirmDiscard();
    void startOverAt(ui::Control& field);
    bool mayLeave();
    void total();

    // The header
    bool readWarehouse(Warehouse& warehouse);
    bool ensureWarehouse(Warehouse& warehouse);
    bool pickWarehouse(Warehouse& warehouse);
    void reachAuthorised();
    bool ensureHeader();

    // The lines
    void enterList();
    void addLines();
    void changeLine();
    void removeLine();
    bool scanned(const std::string& text, bool fast);
    void scannedEarly(const std::string& text);
    void showLines(int row);

    bool transfers() const { return kind_.kinds.front()->transfers(); }
    const StockKind& chosenKind() const { return *kind_.kinds[static_cast<std::size_t>(choice_)]; }

    const StockWindowKind kind_;
    std::int32_t choice_;  // among the kinds
    StockDocument document_;
    CpdocuML& cpd_ = document_.cpd;
    EntryHabits habits_;
    Warehouse first_{document_.warehouse}, second_{document_.destination};
    CentrosCostos cen_;
    std::vector<Row> rows_;
    Row row_;
    qv::Text<60> sought_;
    std::int32_t number_ = 0, count_ = 0;
    Money total_;
    bool listEntered_ = false;  // the first line of this document has been offered
    ui::Window w_;
    ui::Control *start_ = nullptr, *authorised_ = nullptr, *add_ = nullptr;
    ui::List* list_ = nullptr;
};

}  // namespace shop::inventory
