/*
 * Supplies product reports and labels with stock, prices with tax, warehouse names and the number
 * of copies. Some hooks write variables on each row, while label reports also install a function
 * that works out the copies from the current record. Formats can call two stock functions, which
 * share a small product lookup that avoids a query for the row at hand. Stock is handled as five
 * fixed warehouses, whose order gives the numbers used in ranges.
 */
#include "reports/rows/stock.h"

#include <algorithm>
#include <map>

#include "data/company/session.h"
#include "data/documents/kinds.h"
#include "data/products/details.h"
#include "data/products/prices.h"
#include "data/products/stock.h"
#include "data/tables/almacen.h"
#include "data/tables/detmovml.h"
#include "reports/dialogs/dialogs.h"
#include "reports/rows/families.h"

namespace shop::reports {

namespace {

// The position in this list is the warehouse number for CalCular_Depo(), and the second character
// ends the name of its variable, so codes must keep two characters and their order.
constexpr const char* warehouseCodes[] = {"01", "02", "03", "04", "05"};

class PricesWithTax final : public RowHook {
  public:
    explicit PricesWithTax(ReportRun& run) : run_(run), product_(run.record<InventML>("INV")) {
        reads = Fields{product_.exento,  product_.imppor,  product_.imppor2, product_.imppor3,
                       product_.precio1, product_.precio2, product_.precio3};
    }
    void row() override {
        run_.set("PrecioconIVA1", priceWithTax(product_, 1));
        run_.set("PrecioconIVA2", priceWithTax(product_, 2));
        run_.set("PrecioconIVA3", priceWithTax(product_, 3));
        const int proposed = dct->precioventad;  // by the till
        // Values other than 1 and 2 select the third price.
        run_.set("PrecioVentaConIVA", priceWithTax(product_, proposed == 1 || proposed == 2 ? proposed : 3));
    }

  private:
    ReportRun& run_;
    InventML& product_;
};

/** A national product shows no import sheet, even where one is left from the time when it was imported. */
class ImportSheet final : public RowHook {
  public:
    explicit ImportSheet(ReportRun& run) : product_(run.record<InventML>("INV")), sheet_(*run.recordOf("IMP")) {
        reads = Fields{product_.tippro};
    }
    void row() override {
        // Clears the record in memory for this row, so the format prints blanks instead of the
        // sheet.
        if (product_.tippro != 1 && sheet_.rid) sheet_.clear();
    }

  private:
    InventML& product_;
    qv::Record& sheet_;
};

/** `TipoTranserial`: the document that moved a serial number, in words. */
class SerialMovementLabel final : public RowHook {
  public:
    explicit SerialMovementLabel(ReportRun& run)
        : document_(run.record<CpdocuML>("CPD")), label_(run.value("TipoTranserial")) {
        reads = Fields{document_.tipreg, document_.tiptran};
    }
    void row() override {
        constexpr struct {
            const char *kind, *ofSupplier, *ofCustomer;
        } labels[] = {{docKind::invoice, "Compra", "Venta"},
                      {docKind::deliveryNote, "N/E Compra", "N/E Venta"},
                      {docKind::invoiceReturn, "DEV Compra", "DEV Venta"},
                      {docKind::deliveryReturn, "DEV N/E Compra", "DEV N/E Venta"},
                      {docKind::charge, "", "Cargo"},
                      {docKind::discharge, "", "Descargo"},
                      {docKind::adjustment, "", "Ajuste"},
                      {docKind::transfer, "", "Traslado"}};
        // Emptied first, so that a kind missing from the table does not keep the label of the row
        // before.
        label_.write("");
        for (const auto& one : labels)
            if (document_.tiptran == one.kind && document_.tipreg <= docSide::customer)
                label_.write(document_.tipreg == docSide::customer ? one.ofCustomer : one.ofSupplier);
    }

  private:
    CpdocuML& document_;
    const qv::Variable label_;
};

/** A label for each whole unit; a negative quantity prints one. */
int labelsFor(const qv::Number& quantity) {
    constexpr int most = 100'000;
    // The limit is applied before the conversion to int, which keeps the value in range. 2.7 gives
    // 2 labels, 0.4 none, 250000 gives 100000 and -3 gives 1; -0.5 is cut to zero and gives none.
    const qv::Number units = std::min(quantity, qv::Number(most)).truncated(0);
    return units < 0 ? 1 : static_cast<int>(units.whole());
}

/** The products that the functions of a format ask for. That of the row at hand needs no query. */
class ProductsByCode {
  public:
    // The fields are requested here, before any row is read, since the functions may ask for any
    // warehouse of the current product.
    explicit ProductsByCode(ReportRun& run) : current_(run.record<InventML>("INV")) {
        run.need(stockFields(current_));
        run.need({current_.codpro, current_.descrip1});
    }
    /** An unknown product is an empty one. */
    InventML& operator()(const qv::Value& code) {
        const std::string wanted(qv::clip(code.asText()));
        // The result refers to a record that is reused: a call with another code, or the next row,
        // changes what an earlier reference shows.
        if (current_.rid && wanted == current_.codpro.str()) return current_;
        if (other_.rid && wanted == other_.codpro.str()) return other_;
        other_.codpro = wanted;
        // After a failed lookup the record is empty, so the test of `rid` above fails and the code
        // is looked up again next time.
        qv::getOrClear(other_);
        return other_;
    }

  private:
    InventML& current_;
    InventML other_;
};

}  // namespace

RowHook::Fields stockFields(InventML& product) {
    RowHook::Fields fields;
    for (const char* code : warehouseCodes) fields.push_back(stockIn(product, code));
    return fields;
}

// Both ends count, starting at 1: 2 to 3 adds the stock of "02" and "03". Each stock is rounded to
// two decimals before it is added. Numbers beyond the five add nothing, and a first one above the
// last gives zero.
qv::Number CalCular_Depo(InventML& product, long long firstWarehouse, long long lastWarehouse) {
    qv::Number total;
    long long number = 0;
    for (const qv::Variable& stock : stockFields(product))
        if (++number >= firstWarehouse && number <= lastWarehouse) total = total + stock.read().number.rounded(2);
    return total;
}

bool addStockFunction(ReportRun& run, std::string_view name) {
    using Arguments = std::span<const qv::Value>;
    // False tells the caller that the name is not one of these; nothing has been registered then.
    if (name != "CalCular_Depo" && name != "GetCantidad") return false;
    // Shared ownership, because the registered functions go on using the lookup after this one has
    // returned.
    const auto products = std::make_shared<ProductsByCode>(run);
    if (name == "CalCular_Depo") {
        const auto stock = [products](Arguments in) -> qv::Value {
            return CalCular_Depo((*products)(in[0]), in[1].asNumber().whole(), in[2].asNumber().whole());
        };
        run.report.function("CalCular_Depo", 3, stock, "Existencia en un rango de depósitos", "@n23.2");
        return true;
    }
    // Keeps the answer for each product, so GetCantidad() is called once per code however often
    // the format evaluates the function.
    const auto answers = std::make_shared<std::map<std::string, qv::Number>>();
    const auto ask = [&run, products, answers](Arguments in) -> qv::Value {
        const std::string code(qv::clip(in[0].asText()));
        if (const auto given = answers->find(code); given != answers->end()) return given->second;
        const InventML& product = (*products)(code);
        // While a format is designed, the total stock stands in and GetCantidad() is not called.
        return (*answers)[code] = run.designs() ? totalStock(product) : GetCantidad(product, totalStock(product));
    };
    run.report.function("GetCantidad", 1, ask, "Cantidad de etiquetas", "@n-14");
    return true;
}

void nameWarehouses(ReportRun& run) {
    run.set("SeleccionDeposito", 1);
    // The names are read when the report is filled, not when the hooks are added.
    run.fill([&run] {
        std::map<std::string, std::string> names;
        Almacen alm;
        for (qv::View all(alm); all.next();) names[alm.codigo.str()] = alm.nombre.str();
        // Code "03" sets `NombreDep3`. A warehouse missing from the table gets the error text,
        // while one with a blank name stays blank.
        for (const char* code : warehouseCodes)
            run.set(std::string("NombreDep") + code[1], names.contains(code) ? names[code] : "Error en Almacen");
    });
}

void addProductListHooks(ReportRun& run) {
    nameWarehouses(run);
    run.add<ImportSheet>();
}

void purchaseLabels(ReportRun& run) {
    DetMovML& line = run.record<DetMovML>("DET");
    run.add<PricesWithTax>();
    // The copies function reads the quantity outside any hook, so the field has to be requested
    // separately.
    run.need({line.cantidad});
    run.report.copies = [&line] { return labelsFor(line.cantidad); };
}

void productLabels(ReportRun& run) {
    InventML& product = run.record<InventML>("INV");
    run.add<PricesWithTax>();
    run.need({product.marca});
    // MARCA serves as the number of labels, so products without a positive one are left out of the
    // rows.
    run.report.where("INV:MARCA > 0");
    run.report.copies = [&product] { return static_cast<int>(product.marca); };
}

void stockLabels(ReportRun& run) {
    InventML& product = run.record<InventML>("INV");
    nameWarehouses(run);
    run.add<PricesWithTax>();
    run.need(stockFields(product));
    // Counts labels from the stock of the five warehouses together, so 2 in one and 3 in another
    // print 5.
    run.report.copies = [&product] { return labelsFor(totalStock(product)); };
}

void addSerialMovementsHooks(ReportRun& run) { run.add<SerialMovementLabel>(); }

}  // namespace shop::reports
