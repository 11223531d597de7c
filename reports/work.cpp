/*
 * Computes the values that a report prints beside its stored fields. Each public function sets
 * callbacks on the report of a Launch: for its start, for each row or for the number of copies.
 * For documents, the row callback first lays the caller's header over the record, and then small
 * helpers write balance, warehouse names, serials and lines from it. The helpers keep references
 * to records of the run, so the run must outlive the callbacks; caches and counters live in the
 * callback itself.
 */
#include "reports/work.h"

#include <map>
#include <utility>

#include "data/company/session.h"
#include "data/tables/almacen.h"
#include "data/tables/detmovml.h"
#include "data/tables/detseriales.h"
#include "data/tables/inventml.h"
#include "data/tables/observaciones.h"
#include "data/tables/parameml.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/store/records.h"
#include "runtime/store/view.h"

namespace {

/** Debit, credit and the balance that grows with each row. */
class Statement {
  public:
    // With `accounts`, GIRO and the advance count as main documents too. The variables are looked
    // up once, while the document is read through its reference on each row.
    Statement(Launch& run, const CpdocuML& document, bool accounts)
        : document_(document),
          accounts_(accounts),
          debits_(run.value("Debitos")),
          credit_(run.value("Credito")),
          balance_(run.value("Saldo")),
          kind_(run.value("TipoTran")),
          number_(run.value("NumDoc")) {}

    void row() const {
        const bool customer = document_.tipreg == 1;
        // For these records all five values stay as the row before left them.
        if (document_.tipreg > 1) return;
        const std::string kind(qv::clip(document_.tiptran.str()));
        const char* advance = customer ? "N/CxP/A" : "N/DxP/A";  // stays what it is, although it stands for itself
        const bool main =
            kind == "FAC" || kind == (customer ? "N/D" : "N/C") || (accounts_ && (kind == "GIRO" || kind == advance));
        // A main document is a debit for a customer and a credit for a supplier, and the others
        // the reverse: a customer's FAC compares true with true, a supplier's true with false. In
        // accounts the advance counts as main, so the last part turns it back to the other side.
        const bool debit = (main == customer) != (accounts_ && kind == advance);
        const qv::Number total = document_.montotot;
        debits_.write(debit ? total : 0);
        credit_.write(debit ? qv::Number(0) : -total);
        // Adds to its own last value, so row() must run once for each row. From zero, a customer's
        // FAC of 100 and then an N/C of 30 give balances of 100 and 70; the credit is written as
        // -30.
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
class Warehouses {
  public:
    Warehouses(Launch& run, const CpdocuML& document)
        : document_(document),
          in_(run.value("Depentrada") ? run.value("Depentrada") : run.value("DepositoEntrada")),
          out_(run.value("Depsalida")) {}
    void row() {
        in_.write(name(document_.codalrec.str()));
        out_.write(name(document_.codalent.str()));
    }

  private:
    const std::string& name(const std::string& code) {
        // The first sight of a code makes an entry, also for a blank or unknown one, whose name
        // stays empty. Each code is thus looked up at most once, and references to the names stay
        // valid as the map grows.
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

std::vector<std::string> serialsOf(const DetMovML& line) {
    std::vector<std::string> all;
    DetSeriales des;
    qv::View view(des, DetSeriales::keydes04);
    view.only(des.fechora, line.fechora);
    while (view.next()) all.emplace_back(qv::clip(des.serial.str()));
    return all;
}

/** Into the first text that is shorter than `most`; where they are packed, a serial goes on in the next one. */
void fillTexts(std::vector<std::string>& texts, const std::vector<std::string>& serials, std::size_t most,
               bool packed) {
    for (const std::string& serial : serials) {
        std::size_t at = 0;
        while (at < texts.size() && qv::clip(texts[at]).size() >= most) ++at;
        // All texts are full, or the report has none. The serials left over are missing here, but
        // the joined list in Serials::row() still has them.
        if (at == texts.size()) return;
        const std::size_t room = most - qv::clip(texts[at]).size();
        // With 252 allowed and 250 used, a packed ABCDE leaves AB here and puts CDE into the next
        // text. Unpacked, or in the last text, a serial stays whole even if it runs past the
        // limit.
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

class Serials {
  public:
    Serials(Launch& run, bool packed)
        : line_(run.record<DetMovML>("DET")),
          product_(run.record<InventML>("INV")),
          all_(run.value("Seriales")),
          packed_(packed) {
        // Stops at the first number for which the report has no text, so the names must count up
        // from 1 without a gap.
        for (int i = 1; const qv::Variable text = run.value("Texto" + std::to_string(i) + "Seriales"); ++i)
            texts_.push_back(text);
    }
    void row() const {
        std::vector<std::string> serials, texts(texts_.size());
        // For other products the list stays empty, and the writes below clear the serials of the
        // row before.
        if (product_.usaserial) serials = serialsOf(line_);
        fillTexts(texts, serials, packed_ ? 252 : 65, packed_);
        for (std::size_t i = 0; i < texts.size(); ++i) texts_[i].write(texts[i]);
        std::string joined;
        for (const std::string& serial : serials) joined += (joined.empty() ? "" : ", ") + serial;
        all_.write(joined);
    }

  private:
    const DetMovML& line_;
    const InventML& product_;
    const qv::Variable all_;
    const bool packed_;
    std::vector<qv::Variable> texts_;
};

/** The first twelve lines of a document side by side, for forms that are printed already, and the VAT of the line. */
class Lines {
  public:
    explicit Lines(Launch& run)
        : run_(run), line_(run.record<DetMovML>("DET")), product_(run.record<InventML>("INV")) {}

    void begin() const {
        const host::Ini station(host::programFolder() / "Quorvis.ini");
        for (const char rate : {'A', 'B', 'C'})
            run_.set(std::string("Por") + rate, station.get("Sistemas", std::string("IVA") + rate));
    }
    void row() {
        vat();
        // vat() runs before this test, so a thirteenth line still gets its tax values although the
        // twelve places are taken.
        if (count_ == 12) return;
        const std::string number = std::to_string(++count_);
        const bool open = product_.descrip1.str().empty() || product_.descrip1.str().starts_with('?');
        run_.set("codpro" + number, line_.codpro);
        run_.set("descrip" + number, open ? line_.descrip1 : product_.descrip1);
        run_.set("cantidad" + number, qv::Number(line_.cantidad));
        run_.set("precio" + number, qv::Number(line_.precosuni));
    }

  private:
    void vat() const {
        char group = 0;
        // An exempt product, or a rate that matches none of the three, leaves no group, and all
        // six values become 0. If two rates are equal, the later letter gets the line.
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

/** The header as the caller wants it seen. */
void show(const Launch& run, CpdocuML& document) {
    // Changes the record in place, so the helpers that refer to it see the caller's values. A
    // document without a match keeps its own.
    for (const CpdocuML& header : run.request.headers)
        if (header.control == document.control) qv::copyFields(header, document);
}

void observations(Launch& run) {
    const Observaciones& obs = run.record<Observaciones>("OBS");
    const qv::TextField* texts[] = {&obs.obs1, &obs.obs2, &obs.obs3};
    for (int i = 0; i < 3; ++i)
        for (const char* name : {"Obs", "Observacion"}) run.set(name + std::to_string(i + 1), *texts[i]);
}

void companyName(Launch& run) {
    std::string_view name = run.record<ParameML>("PAR").nombre.str();
    // In a name of blanks only, the search gives npos; min() turns that into the full length, and
    // the result is empty.
    name.remove_prefix(std::min(name.find_first_not_of(' '), name.size()));
    run.set("GLO:NOMSER", name);
}

}  // namespace

void invoiceWork(Launch& run) {
    CpdocuML& cpt = run.record<CpdocuML>("CPT");
    run.report.begin = [&run] { companyName(run); };
    run.report.each = [&run, &cpt, statement = Statement(run, cpt, false), warehouses = Warehouses(run, cpt),
                       serials = Serials(run, false), lines = Lines(run), begun = false]() mutable {
        // The rates must be there before vat() compares the first line with them. `lines` lives
        // inside this callback, out of reach of report.begin, so the first row loads them.
        if (!std::exchange(begun, true)) lines.begin();
        show(run, cpt);
        run.take(cpt);
        observations(run);
        statement.row(), warehouses.row(), serials.row(), lines.row();
    };
}

void documentWork(Launch& run) {
    CpdocuML& cpt = run.record<CpdocuML>("CPT");
    run.report.begin = [&run] { companyName(run); };
    run.report.each = [&run, &cpt, statement = Statement(run, cpt, false), warehouses = Warehouses(run, cpt),
                       serials = Serials(run, true)]() mutable {
        show(run, cpt);
        run.take(cpt);
        observations(run);
        statement.row(), warehouses.row(), serials.row();
    };
}

void accountWork(Launch& run) {
    CpdocuML& cpd = run.record<CpdocuML>("CPD");
    run.report.begin = [&run] { companyName(run); };
    run.report.each = [&run, &cpd, statement = Statement(run, cpd, true), warehouses = Warehouses(run, cpd)]() mutable {
        show(run, cpd);
        observations(run);
        statement.row(), warehouses.row();
    };
}

void purchaseLabels(Launch& run) {
    const DetMovML& det = run.record<DetMovML>("DET");
    run.report.copies = [&det] {
        // A negative quantity gives one label. stoll() drops the fraction, so 2.5 gives 2, and the
        // upper limit keeps the result within an int.
        const auto times =
            static_cast<int>(qv::Number(det.cantidad).plain().starts_with('-')
                                 ? 1
                                 : std::min<long long>(std::stoll(qv::Number(det.cantidad).plain()), 100'000));
        return times;
    };
}

void productLabels(Launch& run) {
    const InventML& inv = run.record<InventML>("INV");
    run.report.each = [&run, &inv] {
        // A rate of 10 makes the factor 1.1, so a price of 20 prints as 22.
        const qv::Number factor = qv::Number(1) + qv::Number(inv.imppor) / 100;
        run.set("PrecioconIVA1", inv.precio1 * factor);
        run.set("PrecioconIVA2", inv.precio2 * factor);
        run.set("PrecioconIVA3", inv.precio3 * factor);
    };
    run.report.copies = [&inv] { return static_cast<int>(inv.marca); };
}
