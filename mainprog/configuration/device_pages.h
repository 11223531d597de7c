#pragma once
#include <string>
#include <vector>

#include "data/tables/configfiscal.h"
#include "mainprog/configuration/settings_window.h"

/** The pages of the station window for what is connected to the station. Each class adds one, with its tab. */
namespace shop::mainprog {

class FiscalPrinterPage {
  public:
    /** `cfi` is the row that all stations share. */
    FiscalPrinterPage(SettingsWindow& w, ConfigFiscal& cfi);
    FiscalPrinterPage(const FiscalPrinterPage&) = delete;

    std::vector<StationValue> keysToWrite() const;
    /** Writes the folder of model 40 into the settings of the fiscal drivers, if it was changed. Throws when that fails. */
    void saveSpoolFolder() const;

  private:
    void addModel();
    void addPort();
    void addReceipt();
    bool describeModel();
    bool chooseModel();

    SettingsWindow& w_;
    ConfigFiscal& cfi_;
    const std::uint8_t storedModel_;
    qv::Text<60> modelName_;
    qv::Text<19> serial_;  // of the station's own printer
    std::string spoolFolder_, storedSpoolFolder_;
    qv::Decimal<1, 4> itemDigits_, totalDigits_;
    FileKeys keys_;
};

class DrawerAndDisplayPage {
  public:
    explicit DrawerAndDisplayPage(SettingsWindow& w);
    DrawerAndDisplayPage(const DrawerAndDisplayPage&) = delete;

    std::vector<StationValue> keysToWrite() const { return keys_.toWrite(); }

  private:
    void addDrawer();
    void addDisplay();

    SettingsWindow& w_;
    std::string drawerProgram_, displayProgram_;
    qv::Decimal<2, 11> testPrice_;
    qv::Text<40> testProduct_;
    FileKeys keys_;
};

/** Rows of one country's invoice service that other programs may read. Our own invoices have a window of their own. */
class InvoiceRowsPage {
  public:
    explicit InvoiceRowsPage(SettingsWindow& w);
    InvoiceRowsPage(const InvoiceRowsPage&) = delete;

  private:
    struct Row {
        const char *captionKey, *key;  // without a key for it, the caption is fixed
        std::string caption;
        qv::Variable value;
        bool secret;
    };
    void load();
    void save();

    bool shown_ = false;
    qv::Text<60> country_, token1_, token2_;
    qv::Text<20> user_;
    qv::Text<100> url_;
    std::vector<Row> rows_;
};

}  // namespace shop::mainprog
