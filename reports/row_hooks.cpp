/*
 * Fills in what a report needs on its rows beyond the fields read from the tables. addRowHooks()
 * looks up the run's type and calls the function that adds hooks to that run. The hooks keep
 * references to the run's own records, so they see the current row without being handed it. In
 * begin() they reset what they carry from row to row, and in row() they work out values and write
 * them to the run's variables. Invoices and special documents also get an adjustment of the
 * format, which restyles the name in the page foot.
 */
#include "reports/row_hooks.h"

#include <algorithm>

#include "data/company/session.h"
#include "data/company/tax_rates.h"
#include "data/documents/line_store.h"
#include "data/products/stock.h"
#include "data/tables/detmovml.h"
#include "data/tables/detseriales.h"
#include "data/tables/inventml.h"
#include "reports/books/printed_books.h"
#include "reports/rows/documents.h"
#include "reports/rows/families.h"
#include "runtime/host/files.h"
#include "runtime/store/records.h"
#include "runtime/store/view.h"
#include "runtime/values/sortkey.h"

namespace shop::reports {

namespace {

/** The header as the caller wants it seen, and the variables that follow it. */
class Header final : public RowHook {
  public:
    /**
     * With `each`, every row is a line of its own document. Otherwise the variables stay with the requested document.
     */
    Header(ReportRun& run, CpdocuML& document, bool each) : run_(run), document_(document), each_(each) {}

    void row() override {
        // The caller's version of the same document replaces the fields read, unless the request
        // has something in `paid`. This has to come before take() and the tax figures below, since
        // both read `document_`.
        for (const CpdocuML& header : run_.request.headers)
            if (header.control == document_.control && run_.request.paid.empty()) qv::copyFields(header, document_);
        if (each_) run_.take(document_);
        run_.set("Impuesto", document_.montoimp + document_.montoimpr + document_.montoimpl);
        run_.set("TasasCuadran", agrees(document_.baseimponibleiva, document_.porimp, document_.montoimp) &&
                                     agrees(document_.baseimponibler, document_.porimpr, document_.montoimpr) &&
                                     agrees(document_.baseimponiblel, document_.porimpl, document_.montoimpl));
    }

  private:
    /** Whether a tax matches its base and rate, apart from the cents that come from rounding line by line. */
    static bool agrees(const qv::Number& base, const qv::Number& rate, const qv::Number& tax) {
        // The tolerance is 0.05 plus a 500th of the tax. A base of 1000 at 16 % gives 160; with a
        // tax of 160.30 the limit is about 0.37 and the difference 0.30 passes, while 160.50 does
        // not.
        return abs(base * rate / 100 - tax) <= qv::Number(5, 2) + abs(tax) / 500;
    }
    ReportRun& run_;
    CpdocuML& document_;
    const bool each_;
};

/**
 * Puts each serial into the first text that is shorter than `most`. With `packed`, a serial may go on in the next one.
 */
void fillTexts(std::vector<std::string>& texts, const std::vector<std::string>& serials, std::size_t most,
               bool packed) {
    for (const std::string& serial : serials) {
        // The unpacked length is tested before adding, so a text may end up longer than `most`.
        // With 65 and serials of ten characters, five take 60 with their separators, the sixth
        // still goes in and makes 72, and the seventh opens the next text.
        std::size_t at = 0;
        while (at < texts.size() && (packed ? qv::clip(texts[at]) : std::string_view(texts[at])).size() >= most) ++at;
        // With every text full, or none at all, the remaining serials are left out here;
        // `Seriales` still gets the whole list.
        if (at == texts.size()) break;
        const std::size_t room = most - qv::clip(texts[at]).size();
        // The last text takes a serial whole, since there is no `at + 1` to carry the rest.
        if (!packed || serial.size() <= room || at + 1 == texts.size()) {
            texts[at] += serial + ", ";
        } else {
            texts[at] += serial.substr(0, room);
            texts[at + 1] += serial.substr(room) + ", ";
        }
    }
    // Unpacked texts lose the final space and keep the comma.
    for (std::string& text : texts)
        if (!packed && !text.empty()) text.pop_back();
}

// Writes the serials of the current line to the numbered texts, and all of them joined to
// `Seriales`. A product without serials gets blanks, which also wipes what the previous row left.
class Serials final : public RowHook {
  public:
    Serials(ReportRun& run, bool packed)
        : line_(run.record<DetMovML>("DET")),
          product_(run.record<InventML>("INV")),
          last_(run.recordOf("DES")),
          all_(run.value("Seriales")),
          packed_(packed) {
        // The run's variables decide how many texts there are: counting stops at the first number
        // that has none.
        for (int i = 1; const qv::Variable text = run.value("Texto" + std::to_string(i) + "Seriales"); ++i)
            texts_.push_back(text);
    }
    // Forgetting the document makes the next run read its serials again, even if it starts with
    // the same one.
    void begin() override { control_.clear(); }
    void row() override {
        std::vector<std::string> serials, texts(texts_.size());
        if (product_.usaserial) serials = serialsOfLine();
        fillTexts(texts, serials, packed_ ? 252 : 65, packed_);
        for (std::size_t i = 0; i < texts.size(); ++i) texts_[i].write(texts[i]);
        std::string joined;
        for (const std::string& serial : serials) joined += (joined.empty() ? "" : ", ") + serial;
        all_.write(joined);
    }

  private:
    /** Reads those of the whole document at its first line. The last one stays in `last_`, where reports offer its fields. */
    std::vector<std::string> serialsOfLine() {
        // The assignment inside the call remembers the document, so its later lines reuse
        // `ofDocument_`.
        if (line_.control != control_) ofDocument_ = lineStore::serials((control_ = line_.control.str()));
        std::vector<std::string> all;
        for (const DetSeriales& des : ofDocument_) {
            // Within a document, `fechora` tells which line a serial belongs to.
            if (des.fechora != line_.fechora) continue;
            all.emplace_back(qv::clip(des.serial.str()));
            if (last_) qv::copyFields(des, *last_);
        }
        return all;
    }

    const DetMovML& line_;
    const InventML& product_;
    // May be null, when the report has no DES record to fill.
    qv::Record* const last_;
    std::string control_;
    std::vector<DetSeriales> ofDocument_;
    const qv::Variable all_;
    const bool packed_;
    std::vector<qv::Variable> texts_;
};

/** The first twelve lines of a document side by side, for forms that are printed already, and the VAT of the line. */
class Lines final : public RowHook {
  public:
    explicit Lines(ReportRun& run)
        : run_(run), line_(run.record<DetMovML>("DET")), product_(run.record<InventML>("INV")) {}

    // The rates must be set before the first row, because vat() reads them back to find the group
    // of each line.
    void begin() override {
        count_ = 0;
        const std::array<qv::Number, 3> rates = vatRates();
        for (std::size_t i = 0; i < rates.size(); ++i) run_.set(std::string("Por") + "ABC"[i], rates[i]);
    }
    void row() override {
        // Done before the limit of twelve is tested, so that later lines get their VAT too.
        vat();
        if (count_ == 12) return;
        const std::string number = std::to_string(++count_);
        // The line's own description is used where the product has none or is an open one.
        const bool open = product_.descrip1.str().empty() || isOpenProduct(product_);
        run_.set("codpro" + number, line_.codpro);
        run_.set("descrip" + number, open ? line_.descrip1 : product_.descrip1);
        run_.set("cantidad" + number, qv::Number(line_.cantidad));
        run_.set("precio" + number, qv::Number(line_.precosuni));
    }

  private:
    // Puts the line's base and tax under the group whose rate it has and zero under the others. An
    // exempt product, or a rate that is none of the three, leaves all of them at zero. The last
    // match wins: with rates 16, 8 and 8, a line at 8 goes to C.
    void vat() const {
        char group = 0;
        for (const char rate : {'A', 'B', 'C'})
            if (!product_.exento && run_.value(std::string("Por") + rate).read().number == line_.imppor) group = rate;
        for (const char rate : {'A', 'B', 'C'}) {
            run_.set(std::string("BaseIVA_") + rate, rate == group ? qv::Number(line_.total) : 0);
            run_.set(std::string("MontoIVA_") + rate, rate == group ? qv::Number(line_.montoimp) : 0);
        }
    }
    ReportRun& run_;
    const DetMovML& line_;
    const InventML& product_;
    int count_ = 0;
};

// Points to hundredths of a millimetre, 2540 to the inch, rounded to the nearest by the added half
// of 72: 200 points are 7055.56 and give 7056.
constexpr int points(int count) { return (count * 2540 + 36) / 72; }

/** The company's name in the foot of the page prints small and bold at the left, always; false = it is not there. */
bool restyleName(print::Format& format, int raised) {
    const auto foot = std::ranges::find(format.bands, "page-footer", &print::Band::kind);
    if (foot == format.bands.end()) return false;
    const auto name = std::ranges::find_if(
        foot->objects, [](const print::Object& object) { return qv::upper(qv::clip(object.text)) == "=GLO:NOMSER"; });
    if (name == foot->objects.end()) return false;
    // Without its condition the whole band prints every time, not just the name.
    foot->remove("if");
    name->box = {points(5), name->box.top - points(raised), points(200), name->box.height};
    name->properties = {
        {"size", "6"}, {"color", "#000000"}, {"fill", "#FFFFFF"}, {"bold", {}, true}, {"left", {}, true}};
    return true;
}

// Looks at the invoice format in the company's settings, by file name without its folder.
bool standardInvoice() {
    const std::string name = host::fromPath(host::toPath(formatFile(dct->factura.str(), "Factura")).filename());
    return qv::sameText(name, "Factura.rpt") || qv::sameText(name, "FacturaEspecial.rpt");
}

// `prefix` has to be that of the main CpdocuML record among the type's tables. Bills and advances
// are asked of the statement for accounts alone.
void addHeaderHooks(ReportRun& run, const char* prefix, bool accounts) {
    CpdocuML& document = run.record<CpdocuML>(prefix);
    run.add<Header>(document, !accounts);
    run.add<Observations>();
    run.add<Statement>(document, StatementRule{.bills = accounts, .advances = accounts});
    run.add<Warehouses>(document);
}

void addInvoiceHooks(ReportRun& run) {
    addHeaderHooks(run, "CPT", false);
    run.add<Serials>(false);
    run.add<Lines>();
    if (!standardInvoice()) return;
    run.report.adjust = [](print::Format& format) {
        // The page's bottom is changed only if the name was found; 48 points become 16.93.
        if (restyleName(format, 2)) format.line("page").set("bottom", qv::Number(points(48), 2).plain());
    };
}

void addDocumentHooks(ReportRun& run) {
    addHeaderHooks(run, "CPT", false);
    run.add<Serials>(true);
    run.report.adjust = [](print::Format& format) { restyleName(format, 0); };
}

void addAccountHooks(ReportRun& run) { addHeaderHooks(run, "CPD", true); }

}  // namespace

void addRowHooks(ReportRun& run) {
    constexpr std::pair<std::string_view, void (*)(ReportRun&)> all[] = {
        {"Formatos_Factura", addInvoiceHooks},
        {"Formatos_Especiales", addDocumentHooks},
        {"Formatos_Documentos", addAccountHooks},
        {"Formatos_EtiquetasCompras", purchaseLabels},
        {"Formatos_EtiquetasInventario", productLabels},
        {"Formatos_ResumenOP", addOperationsSummaryHooks},
        {"Formatos_Informe", addMedicalReportHooks},
        {"Formato_Recipes", addPrescriptionHooks},
        {"Inventario", addProductListHooks},
        {"InventarioCodBar", stockLabels},
        {"InventarioSeriales", nameWarehouses},
        {"Transacciones_Inventario", addStockMovementsHooks},
        {"Movimiento_Pendiente", addPendingDocumentsHooks},
        {"Movimiento_Seriales", addSerialMovementsHooks},
        {"Ventas", addSalesHooks},
        {"Movimientos_Clientes", addPartyAccountHooks},
        {"Movimiento_Proveedores", addPartyAccountHooks},
        {"Compras", addPurchasesHooks},
        {"Libros_Ventas", addSalesBookHooks},
        {"Libros_Compras", addPurchasesBookHooks},
        {"Comisiones", addDocumentCommissionsHooks},
        {"Formatos_ComisionesCV", addCollectedCommissionsHooks},
        {"Caja", addRegisterMovementsHooks},
        {"Formato_CierreCajaD", addDailyClosingHooks},
        {"MovimientosBancos", addBankBookHooks},
        {"ContabilidadBancos", addBankBookHooks},
        {"SaldosBancos", addBankBalancesHooks},
        {"Cuestionario", addQuestionnaireHooks}};
    // Names are compared exactly, and a type that is not listed gets no hooks.
    for (const auto& [type, addHooks] : all)
        if (type == run.type.name) addHooks(run);
}

}  // namespace shop::reports
