#pragma once
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "data/money.h"
#include "runtime/verdict.h"
#include "sales/selling/line_entry.h"
#include "sales/selling/product_panel.h"

namespace shop::sales {

/**
 * The form of one line: product, quantity, price, discount, warranty. Enter goes to the next field that the user may
 * change, and stores the line after the last one. "Aceptar" and the next scan store it at once, after the same checks.
 */
class LineForm {
  public:
    LineForm(const LineKind& kind, ui::Request request, Draft& draft, Line line, EntryHabits& habits);
    LineEnd run();
    const Line& line() const { return line_; }

  private:
    // What is shown, and the keys (line_form.cpp)
    void layOutSaleForm();
    void layOutComponentForm();
    std::string heading();
    void addProductFields();
    void addPhoneFields();
    void addQuantityField();
    void addAmountFields();
    void addWarrantyFields();
    void addSerialList();
    void setAmountKeys();
    void setTotalKeys();
    void storeAndLeave(LineEnd end);
    void setComponentKeys();
    void backToQuantity();
    void setDialogKeys(ui::Control& field);
    void follow();
    void followSerials();
    bool namesProduct(const std::string& text, bool fast) const;
    bool scanned(const std::string& text, bool fast);
    bool scannedAmongTexts(const std::string& text, bool fast);
    void nextScan();
    void tellIfScanned() const;
    void leave(LineEnd end);
    void leaveByEscape(LineEnd end);
    bool mayLeave();

    // At the tills (line_form_touch.cpp)
    void layOutTillForm();
    void addFunctionKeyTiles();
    void addTillTiles();
    void searchProduct();
    void layOutQuantityForm();
    bool addsAtOnce(const TypedProduct& found) const;
    bool addAtOnce(const TypedProduct& found);

    // What may be sold, and at which price (line_form_checks.cpp)
    void startOver();
    /** The same, but asks first if serials would be lost. False: the cashier keeps the line. */
    bool giveUpLine();
    void takeProduct(const TypedProduct& found);
    int priceLevel() const;
    void applyListPrice();
    void applyTariffPrice();
    bool refused(ui::Control& field, const std::string& why, const qv::Number& value = {});
    bool ensurePhoneFields();
    bool ensureQuantity();
    bool ensureQuantityAllowed();
    LineTerms termsBefore() const;
    void termsTyped();
    bool ensureScalePrice();
    bool ensureGoods();
    bool ensureStock(bool asked);
    bool ensureSerials();
    bool ensureComponents();
    bool ensurePrice();
    bool ensurePriceFloors();
    qv::Verdict applyDiscount();
    bool ensureDiscount();
    bool ensureWarranty();
    bool ensureMayLower();
    void afterQuantity();
    void afterPrice();
    void afterDiscount();
    bool store();
    void showLine() const;

    /**
     * Whether the field was left with Enter or Tab, so that the form chooses the next one. A click goes where it
     * points.
     */
    bool onwards() const;
    bool part() const { return kind_.does == LineKind::completesPart; }
    bool onlyQuantity() const { return kind_.does == LineKind::changesQuantity; }
    bool phone() const { return kind_.does == LineKind::sellsPhone; }
    bool clinic() const { return draft_.rules.payer; }  // only there somebody pays for another
    bool adding() const { return request_ == ui::Request::Insert; }
    bool viewing() const { return request_ == ui::Request::View; }
    bool delivered() const;  // by the note that this invoice copies: the goods are gone already
    bool delivers() const { return kindOf(draft_.kind).stock == SaleKindTraits::less; }
    bool movesGoods() const { return delivers() || draft_.kind == SaleKind::returned; }
    bool warranted() const { return inv_.garantia && movesGoods() && !part(); }
    bool asksWarranty() const { return warranted() && kind_.asksWarranty; }
    bool withoutPrice() const;
    bool quantityOpen() const;
    bool priceOpen() const;
    bool discountOpen() const;

    enum class FoundBy : std::uint8_t { code, name, button };
    struct Serial {
        qv::Text<30> text;
    };

    const LineKind& kind_;
    const ui::Request request_;
    Draft& draft_;
    const Line before_;
    Line line_;
    DetMovML& det_ = line_.det;
    EntryHabits& habits_;
    InventML inv_;
    qv::Text<14> discount_;
    Money priceBefore_, documentTotal_;
    Money amount_;  // of the line, as a till shows it
    bool priceAccepted_ = false;
    FoundBy foundBy_ = FoundBy::code;
    std::pair<qv::Number, qv::Number> taken_;  // quantity and total of the line when its product was taken
    std::optional<qv::Number> settled_;        // the quantity that has passed its checks
    std::optional<qv::Number> priced_;         // the quantity for which the line got its price
    bool typedForOther_ = false;               // its price was typed while it had another quantity than before
    bool withoutWarranty_ = false;             // and the cashier has said so
    bool needsCashier_ = false;                // something was refused, or has to be typed: scans wait
    bool failed_ = false;                      // the database could not store this product's line
    LineEnd end_ = LineEnd::left;
    LineEnd afterStoring_ = LineEnd::stored;  // another end, when a button that leads elsewhere stores the line
    bool stored_ = false;
    Serial serial_;
    std::vector<Serial> serials_;
    ui::Window w_;
    ProductPanel panel_{w_, inv_};
    std::optional<ProductFinder> finder_;
    ui::Control *quantity_ = nullptr, *price_ = nullptr, *discountField_ = nullptr, *warranty_ = nullptr,
                *withLine_ = nullptr, *contract_ = nullptr, *number_ = nullptr, *ok_ = nullptr;
    ui::List* serialList_ = nullptr;
};

}  // namespace shop::sales
