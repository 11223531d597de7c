#include "sales/core/saving.h"

#include <algorithm>
#include <fstream>
#include <set>

#include "data/company/cashier.h"
#include "data/company/numbers.h"
#include "data/company/session.h"
#include "data/company/texts.h"
#include "data/documents/observations.h"
#include "data/products/statistics.h"
#include "data/tables/cpdocuaux.h"
#include "data/tables/tempcpdocu.h"
#include "data/tables/tempultdocumento.h"
#include "data/tables/tipostar.h"
#include "data/tables/vendedores.h"
#include "runtime/host/folders.h"
#include "runtime/store/records.h"
#include "runtime/store/rows.h"
#include "runtime/store/sql.h"
#include "sales/core/commissions.h"
#include "sales/core/posting.h"
#include "sales/core/settlements.h"
#include "sales/core/sources.h"
#include "sales/core/stored.h"

using qv::Number;
using Consume = SaleAnswers::Consume;

namespace {

using Amount = qv::Decimal<2, 17>;

/** A serial belongs to one line of a product. */
std::string repeatedSerial(const std::vector<Line>& lines) {
    std::set<std::pair<std::string, std::string>> seen;
    for (const Line* line : stored::all(lines))
        for (const std::string& serial : line->serials)
            if (!seen.emplace(line->det.codpro.str(), serial).second) return serial;
    return {};
}

/** For whoever looks into a sale that could not be saved. */
void logFailure(const std::string& context, const std::string& error) {
    std::ofstream log(host::dataFolder() / "EroresVentas.txt", std::ios::app);
    std::string place = context.substr(0, 100);
    place.resize(100, ' ');
    log << place << " X " << error << '\n';
}

/** How a payment instrument works: card, cheque, deposit … */
std::uint8_t functionOf(const qv::Text<15>& code) {
    TiposTar tar;
    tar.codtar = code;
    return !code.empty() && qv::get(tar) ? tar.funcion : std::uint8_t();
}

/** TAR:FUNCION of an instrument as a kind of collection; -1 = none. */
int collectionOf(int function) {
    constexpr int kinds[] = {2, 1, 3, 4, 5, 6};
    return function >= 0 && function < 6 ? kinds[function] : -1;
}

}  // namespace

/** One attempt to save a document. */
class Saving {
  public:
    Saving(Draft& draft, SaleKind kind, const SaleAnswers& answers)
        : draft_(draft), kind_(kindOf(kind)), answers_(answers), cpd_(draft.cpd) {}

    SavedSale run();

  private:
    std::string incomplete() const;
    void readCustomer();
    void drawKeys();
    void addUp();
    void fillHeader();
    SavedSale questionOf(const Sources& sources) const;
    SavedSale store(const Posting& posting, const Sources& sources) const;
    SavedSale ended(SavedSale sale);
    void settleAccount() const;
    void useAdvances() const;
    std::vector<CpdocuML> documents(const CpdocuML& cpd) const;
    void collect(const CpdocuML& cpd) const;
    void addReferences(const CpdocuML& cpd) const;
    SavedSale answer(const CpdocuML& cpd) const;
    std::optional<SavedSale> storedAlready();
    SavedSale failed(const qv::DbError& error);
    void remember(const std::string& control) const;

    bool invoice() const { return kind_.account; }

    Draft& draft_;
    const KindOfSale& kind_;
    SaleAnswers answers_;
    CpdocuML cpd_;
    ProCliML pro_;
    Vendedores ven_;
    std::vector<Line> lines_;
    Amount total_, paid_, withheld_;  // the document's, less change, of VAT
    std::vector<std::string> keys_;   // for what the document brings along
};

SavedSale Saving::run() {
    SavedSale sale;
    if (sale.refused = incomplete(); !sale.refused.empty()) return sale;
    try {
        if (const std::optional<SavedSale> earlier = storedAlready()) return ended(*earlier);
        readCustomer();
        addUp();
        fillHeader();
        const Sources sources(stored::all(lines_), kind_, draft_.rules, answers_);
        if (sale = questionOf(sources); sale.ask) return sale;
        Posting posting(lines_, kind_, draft_.rules);
        posting.complete(cpd_, ven_.codven.empty() ? nullptr : &ven_);
        if (kind_.figures) cpd_.montocos = totalsOf(lines_, draft_.rules).cost;
        if (kind_.figures && !draft_.rules.sellerPerLine && !ven_.codven.empty()) posting.addCommissions(cpd_, ven_);
        drawKeys();
        return ended(store(posting, sources));
    } catch (const UsedUp& used) {
        sale = {};
        sale.ask = SavedSale::aboutUsedUp;
        sale.question = "Otra estación ya utilizó el documento de origen " + used.document +
                        ".|¿Desea guardar éste de todas formas?";
        return sale;
    } catch (const qv::DbError& error) { return failed(error); }
}

SavedSale Saving::questionOf(const Sources& sources) const {
    SavedSale sale;
    if (sources.orders() == Consume::ask) {
        sale.ask = SavedSale::aboutOrders;
        sale.question =
            "¿Desea Ud. eliminar (Consumir) el(los) pedidos(s) origen?|De no hacerlo deberá ajustar posteriormente "
            "la catidad comprometida|de cada uno de los productos presentes en el pedido de origen.";
    } else if (sources.quotes() == Consume::ask) {
        sale.ask = SavedSale::aboutQuotes;
        sale.question = "¿Desea Ud. Eliminar (Consumir) la (las) cotización(es) de origen?";
    }
    return sale;
}

/** The rows are the document's now; the draft is free for the next one. */
SavedSale Saving::ended(SavedSale sale) {
    remember(sale.control);
    draft_.ended();
    return sale;
}

std::string Saving::incomplete() const {
    const Totals& totals = draft_.totals();
    if (!totals.lines) return "El documento no tiene renglones.";
    if (qv::clip(cpd_.codigo.str()).empty()) return "No ha indicado el código del cliente.";
    if (kind_.kind == SaleKind::held) return whyNotHeld(draft_);
    if (kind_.complete && totals.missingSerials)
        return "Existen productos a los cuales no se le han asignado los seriales.";
    if (const std::string serial = repeatedSerial(draft_.lines()); !serial.empty())
        return "El serial " + serial + " está más de una vez en el documento.";
    if (kind_.complete && totals.missingPrices) return "Existen productos a los cuales no se le han asignado precio.";
    if (!invoice()) return {};
    const Number parts = cpd_.montopa + cpd_.montoret + cpd_.montoefe + cpd_.montoche + cpd_.montotar +
                         cpd_.montoinstru1 + cpd_.montoinstru2 + cpd_.montogiros;
    return parts == cpd_.montopag ? "" : "Diferencia en la distribución del pago. Verifique.";
}

void Saving::readCustomer() {
    pro_.tipreg = 1;
    pro_.codigo = cpd_.codigo;
    if (!qv::get(pro_)) throw qv::DbError(qv::Fail::gone, "El cliente " + cpd_.codigo.str() + " ya no existe.");
    ven_.codven = cpd_.codven;
    if (!qv::get(ven_)) ven_.clear();
    cpd_.tipocli = pro_.tipocli;
    cpd_.tipopro = pro_.tipopro;
    if (pro_.nombre.str().starts_with('?')) return;  // his data were typed
    cpd_.nombre = pro_.nombre;
    cpd_.rif = pro_.rif;
    cpd_.nit = pro_.nit;
    cpd_.direccion = pro_.direcc1;
    cpd_.direccion2 = pro_.direcc2;
    cpd_.telefcliev = pro_.numtel;
}

/** The stored amounts are those of the stored lines, whatever a window showed. */
void Saving::addUp() {
    lines_ = cpd_.montodes ? discounted(draft_.lines(), cpd_.pordes, cpd_.montodes) : draft_.lines();
    const Totals totals = totalsOf(lines_, draft_.rules);
    totals.into(cpd_);
    total_ = totals.total();
    withheld_ = cpd_.montoretimp;
    paid_ = cpd_.montopag - cpd_.cambio;
    if (!invoice()) return;
    cpd_.montosal = total_ - withheld_ - paid_;
    if (cpd_.montosal < 0)
        throw qv::DbError(qv::Fail::refused, "El total del documento cambió. Totalice de nuevo la operación.");
}

void Saving::fillHeader() {
    const SaleRules& rules = draft_.rules;
    cpd_.control = cpd_.controldoc = draft_.control();
    cpd_.tipreg = 1;
    cpd_.tiptran = kind_.tiptran;
    cpd_.contador = 1;
    cpd_.numdoc.clear();
    cpd_.fecemiss = yyyymmdd(cpd_.fecemis);
    cpd_.fecvencs = yyyymmdd(cpd_.fecvenc);
    cpd_.tipodoc = 0;
    cpd_.hora = qv::Time::now();
    cpd_.factorcambio = rules.exchange;
    cpd_.signomoneda = rules.currency;
    cpd_.nroautoriza = rules.authorisation;
    cpd_.fechaautoriza = rules.authorised;
    cpd_.nroptoemision = rules.issuePoint;
    cpd_.coduser = rules.user;
    if (rules.usesRegister && kind_.figures) cpd_.idcajero = rules.user;
    cpd_.montopagf = kind_.paid == KindOfSale::net ? paid_ : kind_.paid == KindOfSale::typed ? cpd_.montopag : Amount();
    cpd_.montopag = 0;
    if (kind_.stock == KindOfSale::more) {
        cpd_.codalrec = cpd_.codalent;
        cpd_.codalent.clear();
        cpd_.coddev = "SINFACTURA";
    }
    if (!kind_.figures && kind_.kind != SaleKind::held) cpd_.montocos = cpd_.totalexentas = 0;
    cpd_.totcontador = kind_.kind == SaleKind::deliveryNote || kind_.kind == SaleKind::held;
    if (kind_.figures) cpd_.desdemodulo = "Ventas";
    cpd_.funciontar = functionOf(cpd_.codtar);
    cpd_.funcion1 = cpd_.funcioninstru1 = functionOf(cpd_.codtarinstru1);
    cpd_.funcion2 = cpd_.funcioninstru2 = functionOf(cpd_.codtarinstru2);
    if (!invoice()) return;
    cpd_.totcontador = !paid_ ? 1 : cpd_.montopa ? 3 : 2;
    cpd_.tipofactura = cpd_.montosal ? "CREDITO" : "CONTADO";
    if (paid_ || !cpd_.montosal) cpd_.fecultimopago = cpd_.fecemis;
    cpd_.comisv = true;
    cpd_.basepararet_islr = cpd_.baseimponible + cpd_.baseimponibler + cpd_.baseimponiblel;
}

/** Of payment documents, bills and movements of the register: drawn inside, they would lock the company record early. */
void Saving::drawKeys() {
    const Amount parts[] = {cpd_.montoefe, cpd_.montoche, cpd_.montotar,   cpd_.montoinstru1, cpd_.montoinstru2,
                            cpd_.montopa,  cpd_.montoret, cpd_.montogiros, withheld_,         paid_};
    const auto documents = std::ranges::count_if(parts, [](const Amount& part) { return bool(part); });
    const std::size_t count = static_cast<std::size_t>(documents) + draft_.financing.bills.size();
    draft_.drawStamps(static_cast<int>(count));
    while (keys_.size() < count) keys_.push_back(draft_.stamp());
}

/** The order keeps tills from blocking each other: goods, parties, the month, and last the number they all wait for. */
SavedSale Saving::store(const Posting& posting, const Sources& sources) const {
    CpdocuML cpd;
    std::vector<std::string> notes;
    qv::inTransaction([&] {
        cpd = cpd_;
        posting.moveStock();
        if (kind_.figures) posting.addFigures(cpd);
        sources.consume();
        notes = posting.moveSerials();
        stored::rewrite(stored::all(lines_));
        if (invoice()) settleAccount();
        if (kind_.figures) EstadisticaProCli(figuresOf(cpd));

        const bool second = kind_.kind == SaleKind::invoice && cpd.tiporegimen == 2;
        cpd.numref = sixDigits(nextNumber(second ? &ParameML::nroinifac2 : kind_.counter));
        cpd.descrip1 = kind_.title + (kind_.kind == SaleKind::held ? draft_.cpd.numref.str() : cpd.numref.str());
        std::vector<CpdocuML> all{cpd};
        if (invoice()) std::ranges::move(documents(cpd), std::back_inserter(all));
        std::vector<const qv::Record*> records;
        for (const CpdocuML& document : all) records.push_back(&document);
        qv::insert(records);
        if (kind_.figures && draft_.rules.usesRegister) collect(cpd);
        if (kind_.stock != KindOfSale::reserved && kind_.kind != SaleKind::quote) posting.storeSerials(cpd);
        if (invoice()) posting.noteLastSales(cpd);
        addReferences(cpd);
    });
    SavedSale sale = answer(cpd);
    sale.notes = std::move(notes);
    return sale;
}

void Saving::settleAccount() const {
    if (cpd_.montopa) useAdvances();
    Number bills;
    for (const TEMPGIROS& bill : draft_.financing.bills) bills = bills + bill.montobru;
    ProCliML pro = pro_;
    qv::Adjustment change{
        &pro,
        {{pro.montodeb, total_ + (cpd_.montogiros ? bills : Number())}, {pro.montocre, paid_ + withheld_}},
        {pro.fecha2, pro.fecha2s}};
    pro.fecha1 = pro.fecha2 = cpd_.fecemis;
    pro.fecha1s = pro.fecha2s = cpd_.fecemiss;
    if (paid_ || withheld_) change.set.insert(change.set.end(), {pro.fecha1, pro.fecha1s});
    qv::adjust({std::move(change)});
}

/** Lowers the customer's balance of advances and the notes it is made of, oldest number first. */
void Saving::useAdvances() const {
    ProCliML pro = pro_;
    qv::adjust(pro, {{pro.anticipos, -cpd_.montopa}});
    if (pro.anticipos < 0)
        throw qv::DbError(qv::Fail::refused,
                          "Otra estación utilizó los anticipos del cliente. Distribuya el pago de nuevo.");
    Number left = cpd_.montopa;
    CpdocuML found;
    found.tipreg = 1;
    found.codigo = cpd_.codigo;
    found.tiptran = "N/CxP/A";
    for (bool more = qv::first(found, CpdocuML::keycpd03, 3); more && left;
         more = qv::next(found, CpdocuML::keycpd03, 3)) {
        CpdocuML note;
        if (!qv::rows::read(qv::connectionOf(note.table()), note, found.rid, true) || note.montosal <= 0) continue;
        const Number used = std::min<Number>(note.montosal, left);
        left = left - used;
        note.montosal -= used;
        note.montotot = note.montosal;
        qv::update(note);
    }
}

std::vector<CpdocuML> Saving::documents(const CpdocuML& cpd) const {
    std::vector<CpdocuML> all;
    std::size_t key = 0;
    const auto add = [&](CpdocuML document) -> CpdocuML& {
        document.control = keys_[key++];
        if (document.controldoc.empty()) document.controldoc = document.control;
        return all.emplace_back(std::move(document));
    };
    const Number received = paid_ - cpd.montopa - cpd.montogiros;
    if (paid_ && paid_ != cpd.montogiros) {
        CpdocuML& payment = add(settle(cpd, Settlement::payment, received - cpd.montoret, received));
        payment.comiscob = Amount(paid_ * 100 / (total_ - withheld_)) / 100 * cpd.comiscob;
    }
    if (cpd.montopa) add(settle(cpd, Settlement::advance, cpd.montopa, cpd.montopa));
    if (cpd.montoret) add(settle(cpd, Settlement::incomeTax, cpd.montoret, cpd.montoret));
    if (cpd.montogiros) {
        add(settle(cpd, Settlement::financing, cpd.montogiros, cpd.montogiros));
        for (const TEMPGIROS& bill : draft_.financing.bills) add(billOf(cpd, draft_.financing, bill));
    }
    if (withheld_) {
        CpdocuML& note = add(settle(cpd, Settlement::vat, withheld_, withheld_));
        note.numdoc = note.nrocomret = sixDigits(nextNumber(&ParameML::nro_nc_dev_ventas));
        note.descrip1 = settlementOf(Settlement::vat).descrip1 + draft_.rules.vatName.str() + " " + cpd.numref.str();
    }
    return all;
}

/** Each part of the payment passes through the register; money given back leaves it. */
void Saving::collect(const CpdocuML& cpd) const {
    if (!paid_) return;
    struct Part {
        Number amount;
        int kind;
        qv::Text<20> number;
        qv::Text<15> bank, card;
        bool otherTown = false;
    };
    const Part parts[] = {
        {cpd.montoefe ? cpd.montoefe - cpd.cambio : Number(), 0, {}, {}, {}},
        {cpd.montoche, 1, cpd.numche, cpd.codbanco, {}, cpd.otraplaza},
        {cpd.montotar, 2, cpd.numtar, {}, cpd.codtar},
        {cpd.montoinstru1, collectionOf(cpd.funcion1), cpd.numinstru1, cpd.codbaninstru1, cpd.codtarinstru1},
        {cpd.montoinstru2, collectionOf(cpd.funcion2), cpd.numinstru2, cpd.codbaninstru2, cpd.codtarinstru2},
    };
    std::size_t key = keys_.size();
    for (const Part& part : parts) {
        if (!part.amount || part.kind < 0) continue;
        CajaM cam;
        cam.control = keys_[--key];
        cam.codcaja = draft_.rules.user;
        cam.numref = cpd.numref.str() + "R";
        cam.fecemis = cpd.fecemis;
        cam.fecemiss = cpd.fecemiss;
        cam.montocobrado = kind_.stock == KindOfSale::more ? -part.amount : part.amount;
        cam.tipocobro = static_cast<std::uint8_t>(part.kind);
        cam.numchetar = part.number;
        cam.codbanco = part.bank;
        cam.codtar = part.card;
        cam.otraplaza = part.otherTown;
        cam.tiptran = cpd.tiptran;
        cam.numdoc = cpd.numref;
        cam.codigo = cpd.codigo;
        cam.descrip1 = cpd.descrip1;
        addToRegister(cam);
    }
}

void Saving::addReferences(const CpdocuML& cpd) const {
    if (!draft_.nrosne.empty()) {
        CpdocuAux cpa;
        cpa.control = cpd.control;
        cpa.nrosne = draft_.nrosne;
        qv::insert(cpa);
    }
    storeObservations(cpd.control.str(), draft_.obs);
}

SavedSale Saving::answer(const CpdocuML& cpd) const {
    SavedSale sale;
    sale.control = cpd.control.str();
    sale.number = cpd.numref.str();
    sale.customer = cpd.codigo;
    sale.total = cpd.montotot - cpd.montoretimp;
    sale.paid = cpd.montopagf + cpd.cambio;
    sale.change = cpd.cambio;
    return sale;
}

/** After a broken connection nobody knows whether the end arrived: the key tells. */
std::optional<SavedSale> Saving::storedAlready() {
    CpdocuML cpd;
    cpd.control = draft_.control();
    if (!qv::get(cpd)) return std::nullopt;
    return answer(cpd);
}

SavedSale Saving::failed(const qv::DbError& error) {
    if (error.kind == qv::Fail::lost || error.kind == qv::Fail::duplicate) {
        try {
            if (const std::optional<SavedSale> sale = storedAlready()) return ended(*sale);
        } catch (const qv::DbError&) {}  // still no connection: the draft stays, and saving again looks once more
    }
    logFailure(std::string(kind_.failure) + " " + cpd_.control.str(), error.what());
    SavedSale sale;
    sale.refused = error.kind == qv::Fail::refused ? error.what() : texts::failure(kind_.failure, error);
    return sale;
}

/** For reprinting. The station's own notes stop no sale. */
void Saving::remember(const std::string& control) const {
    if (!kind_.last || !qv::stores().station) return;
    try {
        TEMPULTDOCUMENTO ult;
        ult.coddoc = kind_.last;
        const bool known = qv::get(ult);
        ult.control = control;
        known ? qv::update(ult) : qv::insert(ult);
    } catch (const qv::DbError& error) { logFailure("Último documento", error.what()); }
}

SavedSale saveSale(Draft& draft, const SaleAnswers& answers) { return Saving(draft, draft.kind, answers).run(); }
SavedSale holdSale(Draft& draft, const SaleAnswers& answers) { return Saving(draft, SaleKind::held, answers).run(); }

std::string whyNotHeld(const Draft& draft) {
    const Totals& totals = draft.totals();
    if (totals.fromNotes) return "Existen productos provenientes de Notas de Entrega no se puede guardar.";
    if (totals.missingSerials) return "Existen productos a los cuales no se le han asignado los seriales.";
    if (totals.missingPrices)
        return "Existen productos provenientes de un pedido a los cuales no se le han asignado los datos.";
    return totals.gross > 0 ? "" : "Una factura sin monto no se guarda en espera.";
}

std::string formatOf(const CpdocuML& cpd) {
    if (cpd.tiptran != "FAC") {
        for (const SaleKind kind : {SaleKind::deliveryNote, SaleKind::quote, SaleKind::order, SaleKind::returned})
            if (cpd.tiptran == kindOf(kind).tiptran) return ((*dct).*kindOf(kind).format).str();
        return {};
    }
    Vendedores ven;
    ven.codven = cpd.codven;
    if (qv::get(ven) && !ven.nombreformatofac.empty()) return ven.nombreformatofac.str();
    return (cpd.tiporegimen ? dct->factura2 : dct->factura).str();
}

void handToFormats(std::string_view control) {
    CpdocuML cpd;
    cpd.control = control;
    if (!qv::get(cpd)) throw qv::DbError(qv::Fail::gone, "El documento ya no existe.");
    TEMPCPDOCU copy;
    qv::inTransaction(qv::connectionOf(copy.table()), [&] {
        qv::connectionOf(copy.table()).prepared("DELETE FROM " + qv::sql::name(copy.table())).run();
        qv::copyFields(cpd, copy);
        copy.factorcambio = dct->factorcambio;
        copy.signomoneda = dct->signomoneda;
        qv::insert(copy);
    });
}

std::string lastSaved(SaleKind kind) {
    TEMPULTDOCUMENTO ult;
    ult.coddoc = kindOf(kind).last;
    return ult.coddoc && qv::stores().station && qv::get(ult) ? ult.control.str() : std::string();
}
