#include "reports/row_hooks.h"

#include <algorithm>
#include <map>

#include "data/company/session.h"
#include "data/documents/kinds.h"
#include "data/products/stock.h"
#include "data/tables/almacen.h"
#include "data/tables/detmovml.h"
#include "data/tables/detseriales.h"
#include "data/tables/inventml.h"
#include "data/tables/observaciones.h"
#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/store/records.h"
#include "runtime/store/view.h"
#include "runtime/values/sortkey.h"

namespace shop::reports {

namespace {

/** The header as the caller wants it seen, and the variables that follow it. */
class Header final : public RowWork {
  public:
    /** `each`: every row is a line of its own document; otherwise the variables stay with the one that was asked for. */
    Header(Launch& run, CpdocuML& document, bool each) : run_(run), document_(document), each_(each) {}

    void row() override {
        for (const CpdocuML& header : run_.request.headers)
            if (header.control == document_.control && run_.request.paid.empty()) qv::copyFields(header, document_);
        if (each_) run_.take(document_);
        const Observaciones& obs = run_.record<Observaciones>("OBS");
        const qv::TextField* texts[] = {&obs.obs1, &obs.obs2, &obs.obs3};
        for (int i = 0; i < 3; ++i)
            for (const char* name : {"Obs", "Observacion"}) run_.set(name + std::to_string(i + 1), *texts[i]);
        run_.set("Impuesto", document_.montoimp + document_.montoimpr + document_.montoimpl);
        run_.set("TasasCuadran", agrees(document_.baseimponibleiva, document_.porimp, document_.montoimp) &&
                                     agrees(document_.baseimponibler, document_.porimpr, document_.montoimpr) &&
                                     agrees(document_.baseimponiblel, document_.porimpl, document_.montoimpl));
    }

  private:
    /** But for the cents that come from rounding line by line. */
    static bool agrees(const qv::Number& base, const qv::Number& rate, const qv::Number& tax) {
        return abs(base * rate / 100 - tax) <= qv::Number(5, 2) + abs(tax) / 500;
    }
    Launch& run_;
    CpdocuML& document_;
    const bool each_;
};

/** Debit, credit and the balance that grows with each row. */
class Statement final : public RowWork {
  public:
    Statement(Launch& run, const CpdocuML& document, bool accounts)
        : document_(document),
          accounts_(accounts),
          debits_(run.value("Debitos")),
          credit_(run.value("Credito")),
          balance_(run.value("Saldo")),
          kind_(run.value("TipoTran")),
          number_(run.value("NumDoc")) {}

    void begin() override { balance_.clear(); }
    void row() override {
        const bool customer = document_.tipreg == docSide::customer;
        if (document_.tipreg > 1) return;
        const std::string kind(qv::clip(document_.tiptran.str()));
        const char* advance = customer ? docKind::customerAdvance
                                       : docKind::supplierAdvance;  // stays what it is, although it stands for itself
        const bool main = kind == docKind::invoice || kind == (customer ? docKind::debitNote : docKind::creditNote) ||
                          (accounts_ && (kind == docKind::bill || kind == advance));
        const bool debit = (main == customer) != (accounts_ && kind == advance);
        const qv::Number total = document_.montotot;
        debits_.write(debit ? total : 0);
        credit_.write(debit ? qv::Number(0) : -total);
        balance_.write(balance_.read().number + (debit ? total : -total));
        kind_.write(main ? kind : "  " + kind);
        number_.write(main || qv::clip(document_.numdoc.str()).empty() ? qv::Value(document_.numref)
                                                                       : qv::Value(document_.numdoc));
    }

  private:
    const CpdocuML& document_;
    const bool accounts_;
    const qv::Variable debits_, credit_, balance_, kind_, number_;
};

/** Names of the two warehouses of a document. */
class Warehouses final : public RowWork {
  public:
    Warehouses(Launch& run, const CpdocuML& document)
        : document_(document),
          in_(run.value("Depentrada") ? run.value("Depentrada") : run.value("DepositoEntrada")),
          out_(run.value("Depsalida")) {}
    void row() override {
        in_.write(name(document_.codalrec.str()));
        out_.write(name(document_.codalent.str()));
    }

  private:
    const std::string& name(const std::string& code) {
        const auto [place, isNew] = names_.try_emplace(code);
        Almacen alm;
        alm.codigo = code;
        if (isNew && !qv::clip(code).empty() && qv::get(alm)) place->second = alm.nombre.str();
        return place->second;
    }
    const CpdocuML& document_;
    const qv::Variable in_, out_;
    std::map<std::string, std::string> names_;
};

/** The last one stays in `last`, where a report offers its fields. */
std::vector<std::string> serialsOf(const DetMovML& line, qv::Record* last) {
    std::vector<std::string> all;
    DetSeriales des;
    qv::View view(des, DetSeriales::keydes04);
    view.only(des.fechora, line.fechora);
    while (view.next()) {
        all.emplace_back(qv::clip(des.serial.str()));
        if (last) qv::copyFields(des, *last);
    }
    return all;
}

/** Into the first text that is shorter than `most`; where they are packed, a serial goes on in the next one. */
void fillTexts(std::vector<std::string>& texts, const std::vector<std::string>& serials, std::size_t most,
               bool packed) {
    for (const std::string& serial : serials) {
        std::size_t at = 0;
        while (at < texts.size() && (packed ? qv::clip(texts[at]) : std::string_view(texts[at])).size() >= most) ++at;
        if (at == texts.size()) break;
        const std::size_t room = most - qv::clip(texts[at]).size();
        if (!packed || serial.size() <= room || at + 1 == texts.size()) {
            texts[at] += serial + ", ";
        } else {
            texts[at] += serial.substr(0, room);
            texts[at + 1] += serial.substr(room) + ", ";
        }
    }
    for (std::string& text : texts)
        if (!packed && !text.empty()) text.pop_back();
}

class Serials final : public RowWork {
  public:
    Serials(Launch& run, bool packed)
        : line_(run.record<DetMovML>("DET")),
          product_(run.record<InventML>("INV")),
          last_(run.recordOf("DES")),
          all_(run.value("Seriales")),
          packed_(packed) {
        for (int i = 1; const qv::Variable text = run.value("Texto" + std::to_string(i) + "Seriales"); ++i)
            texts_.push_back(text);
    }
    void row() override {
        std::vector<std::string> serials, texts(texts_.size());
        if (product_.usaserial) serials = serialsOf(line_, last_);
        fillTexts(texts, serials, packed_ ? 252 : 65, packed_);
        for (std::size_t i = 0; i < texts.size(); ++i) texts_[i].write(texts[i]);
        std::string joined;
        for (const std::string& serial : serials) joined += (joined.empty() ? "" : ", ") + serial;
        all_.write(joined);
    }

  private:
    const DetMovML& line_;
    const InventML& product_;
    qv::Record* const last_;
    const qv::Variable all_;
    const bool packed_;
    std::vector<qv::Variable> texts_;
};

/** The first twelve lines of a document side by side, for forms that are printed already, and the VAT of the line. */
class Lines final : public RowWork {
  public:
    explicit Lines(Launch& run)
        : run_(run), line_(run.record<DetMovML>("DET")), product_(run.record<InventML>("INV")) {}

    void begin() override {
        count_ = 0;
        const host::Ini station(host::programFolder() / "Quorvis.ini");
        for (const char rate : {'A', 'B', 'C'})
            run_.set(std::string("Por") + rate, station.get("Sistemas", std::string("IVA") + rate));
    }
    void row() override {
        vat();
        if (count_ == 12) return;
        const std::string number = std::to_string(++count_);
        const bool open = product_.descrip1.str().empty() || isOpenProduct(product_);
        run_.set("codpro" + number, line_.codpro);
        run_.set("descrip" + number, open ? line_.descrip1 : product_.descrip1);
        run_.set("cantidad" + number, qv::Number(line_.cantidad));
        run_.set("precio" + number, qv::Number(line_.precosuni));
    }

  private:
    void vat() const {
        char group = 0;
        for (const char rate : {'A', 'B', 'C'})
            if (!product_.exento && run_.value(std::string("Por") + rate).read().number == line_.imppor) group = rate;
        for (const char rate : {'A', 'B', 'C'}) {
            run_.set(std::string("BaseIVA_") + rate, rate == group ? qv::Number(line_.total) : 0);
            run_.set(std::string("MontoIVA_") + rate, rate == group ? qv::Number(line_.montoimp) : 0);
        }
    }
    Launch& run_;
    const DetMovML& line_;
    const InventML& product_;
    int count_ = 0;
};

class PricesWithTax final : public RowWork {
  public:
    explicit PricesWithTax(Launch& run) : run_(run), product_(run.record<InventML>("INV")) {}
    void row() override {
        const qv::Number factor = qv::Number(1) + qv::Number(product_.imppor) / 100;
        run_.set("PrecioconIVA1", product_.precio1 * factor);
        run_.set("PrecioconIVA2", product_.precio2 * factor);
        run_.set("PrecioconIVA3", product_.precio3 * factor);
    }

  private:
    Launch& run_;
    const InventML& product_;
};

constexpr int points(int count) { return (count * 2540 + 36) / 72; }

/** The company's name in the foot of the page prints small and bold at the left, always; false = it is not there. */
bool restyleName(print::Format& format, int raised) {
    const auto foot = std::ranges::find(format.bands, "page-footer", &print::Band::kind);
    if (foot == format.bands.end()) return false;
    const auto name = std::ranges::find_if(
        foot->objects, [](const print::Object& object) { return qv::upper(qv::clip(object.text)) == "=GLO:NOMSER"; });
    if (name == foot->objects.end()) return false;
    foot->remove("if");
    name->box = {points(5), name->box.top - points(raised), points(200), name->box.height};
    name->properties = {
        {"size", "6"}, {"color", "#000000"}, {"fill", "#FFFFFF"}, {"bold", {}, true}, {"left", {}, true}};
    return true;
}

bool standardInvoice() {
    const std::string name = host::fromPath(host::toPath(formatFile(dct->factura.str(), "Factura")).filename());
    return qv::sameText(name, "Factura.rpt") || qv::sameText(name, "FacturaEspecial.rpt");
}

void headerWork(Launch& run, const char* prefix, bool accounts) {
    CpdocuML& document = run.record<CpdocuML>(prefix);
    run.add<Header>(document, !accounts);
    run.add<Statement>(document, accounts);
    run.add<Warehouses>(document);
}

void invoiceWork(Launch& run) {
    headerWork(run, "CPT", false);
    run.add<Serials>(false);
    run.add<Lines>();
    if (!standardInvoice()) return;
    run.report.adjust = [](print::Format& format) {
        if (restyleName(format, 2)) format.line("page").set("bottom", qv::Number(points(48), 2).plain());
    };
}

void documentWork(Launch& run) {
    headerWork(run, "CPT", false);
    run.add<Serials>(true);
    run.report.adjust = [](print::Format& format) { restyleName(format, 0); };
}

void accountWork(Launch& run) { headerWork(run, "CPD", true); }

void purchaseLabels(Launch& run) {
    constexpr int most = 100'000;
    run.add<PricesWithTax>();
    run.report.copies = [&det = run.record<DetMovML>("DET")] {
        const qv::Number units = std::min(qv::Number(det.cantidad), qv::Number(most)).truncated(0);
        return units < 0 ? 1 : static_cast<int>(units.whole());
    };
}

void productLabels(Launch& run) {
    run.add<PricesWithTax>();
    run.report.where("INV:MARCA > 0");
    run.report.copies = [&inv = run.record<InventML>("INV")] { return static_cast<int>(inv.marca); };
}

}  // namespace

void addWork(Launch& run) {
    constexpr std::pair<std::string_view, void (*)(Launch&)> all[] = {{"Formatos_Factura", invoiceWork},
                                                                      {"Formatos_Especiales", documentWork},
                                                                      {"Formatos_Documentos", accountWork},
                                                                      {"Formatos_EtiquetasCompras", purchaseLabels},
                                                                      {"Formatos_EtiquetasInventario", productLabels}};
    for (const auto& [type, work] : all)
        if (type == run.row.type) work(run);
}

}  // namespace shop::reports
