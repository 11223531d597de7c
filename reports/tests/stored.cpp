/*
 * Builds the small shop that the report tests print from, and turns caught pages into text that
 * can be compared. shop() creates the tables and calls company(), which stores the records that
 * documents refer to; document() then works out the totals of a header, lets the caller change it,
 * stores it and adds its lines. invoice() and receipt() are two ready documents made that way from
 * goods(). The order matters: tables come before company(), and company() before documents, since
 * it restarts the counter their keys are made from.
 */
#include "reports/tests/stored.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <fstream>
#include <map>

#include "data/tables/almacen.h"
#include "data/tables/detmovml.h"
#include "data/tables/inventml.h"
#include "data/tables/observaciones.h"
#include "data/tables/parameml.h"
#include "data/tables/procliml.h"
#include "data/tables/vendedores.h"
#include "runtime/host/files.h"
#include "runtime/print/preview/paint.h"
#include "runtime/session.h"
#include "runtime/store/records.h"
#include "runtime/store/schema.h"
#include "runtime/values/picture.h"

namespace shop::reports {

// Pages are joined by one line break, with none after the last. If nothing was printed, pages is
// null and the text is empty.
std::string Caught::text() const {
    std::string all;
    for (std::size_t page = 0; pages && page < pages->size(); ++page) all += (page ? "\n" : "") + pages->lines(page);
    return all;
}

// Checks the text against the stored file of that format. If the environment variable is set and
// there are pages, the stored file is first written anew from this text, so the comparison then
// passes, and a picture of the first page goes to the folder it names.
void Caught::compareWithStored(const std::string& format) const {
    std::string all = text() + "\n";
    const std::string today = qv::show(qv::Date::today(), "d06");
    // Today's date would differ at each run, so a fixed word takes its place. The loop ends
    // because that word contains no date.
    for (std::size_t at; (at = all.find(today)) != all.npos;) all.replace(at, today.size(), "(hoy)");
    const auto file = std::filesystem::path(PAGES) / (format + ".txt");
    if (const char* folder = std::getenv("QUORVIS_PAGES"); folder && pages) {
        // The temporary stream closes at the end of the statement, so the file is complete when it
        // is read below.
        std::ofstream(file) << all;
        std::ofstream(std::filesystem::path(folder) / (format + "1.png")) << print::png(*pages, 0, 144);
    }
    // A file that is not there reads as empty text and fails, since all ends in at least a line
    // break.
    EXPECT_EQ(all, host::readFile(file).value_or("")) << format;
}

namespace stored {
namespace {

// Documents stored since company() last ran. It makes each control differ: the first is R11001,
// the next R11002.
int documents = 0;

// Stores one line and, on first use, its product. A product that already exists keeps its stored
// price and description, while the line takes those given.
void add(const Line& line, const CpdocuML& cpd, int number) {
    InventML inv;
    inv.codpro = line.product;
    if (!qv::get(inv)) {
        inv.prime();
        // codpro is set again because prime() came after the first time.
        inv.codpro = line.product, inv.descrip1 = line.description;
        inv.precio1 = line.price, inv.imppor = line.rate, inv.exento = !line.rate;
        inv.precio3 = line.price + 1;  // the till proposes this one
        inv.rid = 0;
        qv::insert(inv);
    }
    DetMovML det;
    // The line number is added to 100 so that it has three digits and lines sort in order as text:
    // the first line of R11001 gets R11001101. Tests that store serials build the same value.
    det.control = cpd.control, det.fechora = cpd.control.str().substr(0, 16) + std::to_string(100 + number);
    det.codpro = line.product, det.descrip1 = line.description;
    det.cantidad = line.quantity, det.precosuni = line.price, det.imppor = line.rate;
    // 40 x 9.85 at 16 % gives a total of 394.00 and 63.04 of tax.
    det.total = line.quantity * line.price, det.montoimp = qv::Number(det.total) * line.rate / 100;
    // Copied from the header, so they include what the caller's change did to it.
    det.tiptran = cpd.tiptran, det.fecemis = cpd.fecemis, det.tipreg = cpd.tipreg, det.codigo = cpd.codigo;
    det.componente = line.component;
    qv::insert(det);
}

}  // namespace

// The codes stored here, customer C0001 with tipreg 1, seller V1 and warehouse 01, are those
// document() writes into each header; change them in both places.
void company(const std::string& logo) {
    documents = 0;
    ParameML par;
    par.prime();
    par.control = 1;
    par.nombre = "Comercial El Roble, S.A.", par.acteconomica = "Materiales de construcción y ferretería";
    par.idfiscal = "RUC", par.numfiscal = "155-602-4418", par.idfiscal2 = "DV", par.numfiscal2 = "21";
    par.direcc1 = "Vía España 1240, edificio Aurora,", par.direcc2 = "Local 3, planta baja";
    par.ciudad = "Ciudad de Panamá", par.numtel = "507-226-0140 / 0141";
    par.idimpuesto = "IVA", par.moneda = "Balboas", par.maskdeccant = "@n-12.2";
    par.rutalogoempre = logo;
    for (const std::string_view number : {"01", "02", "03", "04", "05", "06", "07", "08", "09", "10"}) {
        par.field("DESAMP" + std::string(number)).write(60);
        par.field("LNGOBS" + std::string(number)).write(60);
    }
    qv::insert(par);
    ProCliML pro;
    pro.prime();
    pro.tipreg = 1, pro.codigo = "C0001", pro.nombre = "Constructora Los Almendros, S.A.";
    pro.rif = "155-718-9021 DV 40", pro.numtel = "507-264-8810", pro.codven = "V1";
    qv::insert(pro);
    Vendedores ven;
    ven.prime();
    ven.codven = "V1", ven.nombre = "Carmen Ortega";
    qv::insert(ven);
    for (const auto& [code, name] : {std::pair{"01", "Mostrador"}, {"02", "Depósito central"}}) {
        Almacen alm;
        alm.prime();
        alm.codigo = code, alm.nombre = name;
        qv::insert(alm);
    }
}

// Only the address of the connection is kept, so it must outlive the use of these stores. The
// tables are made in one transaction, and those with no place are left out.
void shop(qv::Connection& connection, const std::string& logo) {
    qv::Stores& stores = qv::Session::current().stores;
    stores.business = stores.station = &connection;
    qv::inTransaction(connection, [&] {
        for (const qv::Table* table : qv::allTables())
            if (table->place != qv::Place::none) qv::createTable(connection, *table);
    });
    company(logo);
}

// Returns the control of the new document, which is the key reports and serials refer to it by.
std::string document(const char* kind, const char* number, const std::vector<Line>& lines,
                     const std::function<void(CpdocuML&)>& change) {
    CpdocuML cpd;
    cpd.prime();
    cpd.control = "R1" + std::to_string(1000 + ++documents), cpd.controldoc = cpd.control;
    cpd.tipreg = 1, cpd.codigo = "C0001", cpd.tiptran = kind, cpd.numref = number;
    cpd.nombre = "Constructora Los Almendros, S.A.", cpd.rif = "155-718-9021 DV 40";
    cpd.direccion = "Avenida Balboa, torre Marina, Piso 14, oficina 1402";
    cpd.fecemis = cpd.fecvenc = qv::Date(2024, 6, 5), cpd.hora = qv::Time(14, 52);
    cpd.codven = "V1", cpd.codalent = "01", cpd.signomoneda = "Balboas", cpd.factorcambio = 1;
    std::map<qv::Number, std::pair<qv::Number, qv::Number>> rates;  // base and tax
    for (const Line& line : lines) {
        // Components are stored as lines below but add nothing to the totals.
        if (line.component) continue;
        const qv::Number total = line.quantity * line.price;
        cpd.montobru += total;
        // Lines are summed by rate, so that the tax is worked out and rounded once per rate and
        // not line by line.
        rates[line.rate].first = rates[line.rate].first + total;
    }
    for (auto& [rate, sums] : rates) sums.second = (sums.first * rate / 100).rounded(2);
    // A rate that no line has is created here with zeros. The header has places for 0, 8 and 16
    // only, so lines should use these: another rate would add to montobru but not to the tax.
    cpd.totalexentas = rates[0].first;
    cpd.porimp = 16, cpd.baseimponibleiva = rates[16].first, cpd.montoimp = rates[16].second;
    cpd.porimpr = 8, cpd.baseimponibler = rates[8].first, cpd.montoimpr = rates[8].second;
    cpd.montosub = cpd.montobru;
    // For 394.00 at 16 % and 112.00 at 8 %: 506.00 + 63.04 + 8.96 = 578.00.
    cpd.montotot = cpd.montobru + cpd.montoimp + cpd.montoimpr;
    // Runs after the sums, so it can use or replace them, and before the insert, so that its
    // changes are stored.
    if (change) change(cpd);
    qv::insert(cpd);
    int at = 0;
    for (const Line& line : lines) add(line, cpd, ++at);
    return cpd.control.str();
}

// Tests pick entries by index and count on 20 of them, so a new entry or another order changes
// what they expect. The list is built once, at the first call.
const std::vector<Line>& goods() {
    // Reads prices from text, so that 9.85 is taken as written and not as the nearest binary
    // fraction.
    const auto n = [](const char* text) { return qv::Number::of(text); };
    static const std::vector<Line> all{
        {"P0000118", "Cemento gris uso general, saco 42.5 kg", 40, n("9.85"), 16},
        {"P0000231", "Varilla corrugada 3/8 pulg. x 30 pies", 60, n("6.40"), 16},
        {"P0000305", "Bloque de concreto 6 pulg.", 350, n("0.78"), 16},
        {"P0000412", "Arena lavada de río, metro cúbico", 4, 28, 8},
        {"P0000420", "Piedra picada No. 4, metro cúbico", 3, n("31.50"), 8},
        {"P0000777", "Pintura látex interior blanco hueso, cubeta 5 gal.", 2, n("74.90"), 16},
        {"P0000801", "Rodillo de felpa 9 pulg. con mango", 4, n("5.25"), 16},
        {"P0000815", "Brocha profesional 3 pulg.", 6, n("4.10"), 16},
        {"P0001020", "Tubo PVC sanitario 4 pulg. x 6 m", 5, n("18.75"), 16},
        {"P0001033", "Codo PVC 90° 4 pulg.", 8, n("2.35"), 16},
        {"P0001100", "Cemento solvente PVC 1/4 gal.", 1, n("11.60"), 16},
        {"P0002210", "Cable THHN No. 12 rojo, rollo 100 m", 2, n("42.30"), 16},
        {"P0002231", "Tomacorriente doble polarizado, color blanco", 12, n("2.95"), 16},
        {"P0002245", "Breaker 1 polo 20 A", 6, n("7.80"), 16},
        {"P0003300", "Guantes de trabajo en cuero, talla L", 10, n("6.15"), 16},
        {"P0003318", "Casco de seguridad amarillo", 4, n("8.90"), 16},
        {"P0004100", "Semilla de maíz híbrido, bolsa 20 kg", 1, 64, 0},
        {"S0000010", "Transporte y descarga en obra", 1, 35, 8},
        {"S0000022", "Corte de varilla a medida", 60, n("0.60"), 16},
        {"P0005001", "Tornillo autorroscante 1 1/2 pulg., caja de 100", 3, n("5.45"), 16}};
    return all;
}

std::string invoice() {
    const std::string control = document("FAC", "000041", goods(), [](CpdocuML& cpd) {
        // Sold on credit: due 30 days after 5 June 2024, with the whole total still open.
        cpd.diasven = 30, cpd.fecvenc = qv::Date(2024, 7, 5);
        cpd.tipofactura = "CREDITO", cpd.montosal = cpd.montotot, cpd.odc = "OC-2024-0187";
    });
    Observaciones obs;
    obs.control = control;
    obs.obs1 = "Entregar en obra, portón lateral, de 7:00 a 11:00 a.m.", obs.obs2 = "Preguntar por el Ing. Samudio.";
    qv::insert(obs);
    return control;
}

std::string receipt() {
    // A copy, so the quantities changed below do not reach the shared list.
    std::vector<Line> lines{goods()[5], goods()[6], goods()[7], goods()[14], goods()[19]};
    lines[0].quantity = lines[2].quantity = 1, lines[1].quantity = lines[3].quantity = 2;
    return document("FAC", "000044", lines, [](CpdocuML& cpd) {
        // The five lines come to 118.15, with 18.90 of tax 137.05, so 150 in cash gives 12.95 of
        // change.
        cpd.tipofactura = "CONTADO", cpd.montoefe = 150, cpd.cambio = 150 - cpd.montotot;
        cpd.montopagf = cpd.montotot;
    });
}

}  // namespace stored

}  // namespace shop::reports
