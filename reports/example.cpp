/*
 * Builds a small shop in an in-memory database and makes it the current one for this thread, so
 * that reports can run on example rows. The constructor copies the session, redirects its stores,
 * activates the copy, creates the tables and then fills them. The rows refer to each other by
 * fixed codes such as E1, C001 and P001, and their amounts are worked out to agree with each
 * other. Changing a code or a price therefore means following it through the other rows.
 */
#include "reports/example.h"

#include "data/company/session.h"
#include "data/documents/kinds.h"
#include "data/tables/cpdocuml.h"
#include "data/tables/detmovml.h"
#include "data/tables/parameml.h"
#include "data/tables/tempvencidos.h"
#include "runtime/store/schema.h"

namespace shop::reports {

namespace {

using Fields = std::vector<std::pair<const char*, qv::Value>>;

// The control of the example invoice. Other rows use it to refer to that invoice, so it must be
// the control of the first document that fill stores.
constexpr const char *invoice = "E1", *party = "Comercial de Ejemplo, S.A.";
constexpr int rate = ExampleShop::vatRate;
// The lines have to add up to net: 2 x 25 + 5 x 4 + 3 x 10 = 50 + 20 + 30 = 100.
constexpr struct {
    const char *code, *name;
    int units, price;
} goods[] = {{"P001", "Pintura blanca, galón", 2, 25},
             {"P002", "Brocha de 3 pulgadas", 5, 4},
             {"P003", "Rodillo con mango", 3, 10}};
// Whole-number arithmetic: 100 x 10 / 100 gives a tax of 10 and a total of 110. Other goods or
// another rate may leave a remainder that the division drops.
constexpr int net = 100, tax = net * rate / 100;

/** The example rows of the master tables. */
std::vector<std::pair<const char*, Fields>> masters(int side) {
    // The rows hang together by code: the movement M1 belongs to bank B1, and its two Conbanco
    // lines balance with 110 in debits and 110 in credits. The side is written into the ProCliML
    // row so that the documents find their party on the same side.
    return {
        {"ProCliML",
         {{"TIPREG", side},
          {"CODIGO", "C001"},
          {"NOMBRE", party},
          {"RIF", "000-000-0000"},
          {"NUMTEL", "555-0100"},
          {"TIPOCLI", "Contribuyente"}}},
        {"Vendedores", {{"CODVEN", "V1"}, {"NOMBRE", "Ana Pérez"}, {"NUMTEL", "555-0101"}}},
        {"Servidores", {{"CODSER", "S1"}, {"NOMBRE", "Luis Gómez"}, {"NUMTEL", "555-0102"}}},
        {"Almacen", {{"CODIGO", "01"}, {"NOMBRE", "Mostrador"}}},
        {"Almacen", {{"CODIGO", "02"}, {"NOMBRE", "Depósito"}}},
        {"DepartML", {{"CODIGO", "01"}, {"NOMBRE", "Pinturas"}}},
        {"Cuentas", {{"CUENTACON", "1.1.02"}, {"NOMBRE", "Bancos"}}},
        {"Beneficiarios", {{"CODBEN", "B1"}, {"NOMBRE", party}}},
        {"Bancos", {{"CODIGO", "B1"}, {"NOMBRE", "Banco de Ejemplo"}}},
        {"Movbanco",
         {{"CONTROL", "M1"},
          {"CODIGO", "B1"},
          {"FECHA", qv::Date::today()},
          {"TIPOREF", "CH"},
          {"REFEREN", "000001"},
          {"BENEFICIARIO", party},
          {"CONCEPTO", "Pago de la factura 000001"},
          {"CREDITOS", net + tax}}},
        {"Conbanco",
         {{"CONTROL", "M1"},
          {"NUMLIN", 1},
          {"CUENTACON", "2.1.01"},
          {"DESCRIP1", "Proveedores"},
          {"DEBITOS", net + tax}}},
        {"Conbanco",
         {{"CONTROL", "M1"}, {"NUMLIN", 2}, {"CUENTACON", "1.1.02"}, {"DESCRIP1", "Bancos"}, {"CREDITOS", net + tax}}}};
}

/** Rows of the register, the serial numbers, the reconciliations and the clinic. They name the rows above. */
std::vector<std::pair<const char*, Fields>> records() {
    // Read once so that the rows below share one date, even around midnight. The bank balance
    // follows from the cheque in transit: 1000 - 100 - 10 = 890 in SALLIBROACT, with 110 in CHTRA.
    const qv::Date today = qv::Date::today();
    // These texts act as keys: the same name joins the specialty to its question, and the price
    // schedule to its groups and prices. They are kept as constants so that the rows cannot drift
    // apart.
    constexpr const char *general = "Medicina general", *schedule = "Particulares";
    // clang-format off
    return {
        {"CajaM", {{"CONTROL", "K1"}, {"CODCAJA", "CAJA"}, {"NUMREF", "000001R"}, {"NUMDOC", "000001"}, {"FECEMIS", today},
                   {"TIPTRAN", docKind::invoice}, {"CODIGO", "C001"}, {"DESCRIP1", "Factura 000001"},
                   {"MONTOCOBRADO", net + tax}}},
        {"Seriales", {{"CODIGO", "01"}, {"CODPRO", "P003"}, {"SERIAL", "SN-0002"}}},
        {"DetSeriales", {{"CONTROL", invoice}, {"CODPRO", "P003"}, {"SERIAL", "SN-0001"}, {"FECHORA", "E1P003"}}},
        {"SaldoBancos", {{"CODIGO", "B1"}, {"FECHACON", today}, {"ANIOCON", today.year()}, {"MESCON", today.month()},
                         {"SALDOCONANT", 1000}, {"SALDOCONACT", 1000}, {"SALDOEDOCTA", 1000}, {"CHTRA", net + tax},
                         {"SALLIBROACT", 1000 - net - tax}}},
        {"SEREspecialidad", {{"ESPECIALIDAD_ME", general}}},
        {"Citas", {{"FECHA", today}, {"HORA", qv::Time(9, 30)}, {"CODIGO", "C001"}, {"CODSER", "S1"},
                   {"MOTIVOCONSULTA", "Control anual"}}},
        {"SERBNivel1", {{"CODIGO", "01"}, {"NOMBRE", "Materiales"}}},
        {"SERBaremosA", {{"NOMBREBAREMO", schedule}}},
        {"SERBaremosB", {{"NOMBREBAREMO", schedule}, {"CODIGO", "01"}}},
        {"SERBaremosC", {{"NOMBREBAREMO", schedule}, {"CODIGO", "01"}, {"CODPRO", "P001"}, {"PRECIO1", 25}}},
        {"SERHistorias", {{"CODIGO", "C001"}, {"CODSER", "S1"}, {"FECHAHISTORIA", today}, {"DIAGNOSTICO", "Resfriado común"},
                          {"OBSERVACION1", "Se indica reposo por tres días."}}},
        {"SERHRecipes", {{"CONTROLCHIS", "R1"}, {"CODIGO", "C001"}, {"CODSER", "S1"}, {"FECHAHISTORIA", today}}},
        {"SERHRecipesD", {{"CONTROLCHIS", "R1"}, {"CONTROLUNICOREC", "R11"}, {"MEDICAMENTO", "Solución salina"},
                          {"INDICACIONES", "Dos veces al día"}}},
        {"SERBAnamnesis", {{"ESPECIALIDAD_ME", general}, {"DESCRIP1", "¿Toma algún medicamento?"}}}};
    // clang-format on
}

void fillIn(qv::Record& record, const Fields& fields) {
    // Fields are found by name and written in the given order, so a later write to the same field
    // replaces an earlier one. header relies on this for the customer advance.
    for (const auto& [name, value] : fields) record.field(name).write(value);
}

CpdocuML header(const char* control, const std::string& kind, int side) {
    constexpr int days = 30;
    CpdocuML cpd;
    // CONTROLDOC and CONTROLGIR name the invoice E1 whatever the kind, so a second document such
    // as a payment has something to settle. For the invoice itself both point to its own row.
    fillIn(cpd, {{"CONTROL", control},
                 {"CONTROLDOC", invoice},
                 {"CONTROLGIR", invoice},
                 {"TIPTRAN", kind},
                 {"TIPREG", side},
                 {"NUMREF", "000001"},
                 {"NUMDOC", "000001"},
                 {"NUMREFDEV", "000001"},
                 {"DESCRIP1", "Documento de ejemplo"}});
    fillIn(cpd, {{"CODIGO", "C001"},
                 {"NOMBRE", party},
                 {"RIF", "000-000-0000"},
                 {"DIRECCION", "Avenida Central 100"},
                 {"CODVEN", "V1"},
                 {"CODALENT", "01"},
                 {"CODALREC", "02"},
                 {"CODBANCO", "B1"},
                 {"TIPOFACTURA", "CONTADO"}});
    cpd.fecemis = cpd.fecultimopago = qv::Date::today();
    cpd.hora = qv::Time::now();
    cpd.diasven = days;
    // Follows from the date and the days set above, so the due date lies 30 days after today.
    cpd.fecvenc = cpd.fecemis + days;
    cpd.montobru = cpd.montosub = cpd.baseimponibleiva = net;
    cpd.porimp = rate;
    cpd.montoimp = tax;
    // Gross, tax and total must match the lines that addWithLines stores: 100, 10 and 110.
    cpd.montotot = cpd.montopagf = cpd.montoche = net + tax;
    if (kind == docKind::bill) cpd.numref = "1/1";
    // An advance refers to itself instead of to the invoice, and it bears no tax, so its gross
    // amount is the full 110.
    if (kind == docKind::customerAdvance)
        fillIn(cpd, {{"CONTROLDOC", control}, {"MONTOBRU", net + tax}, {"PORIMP", 0}, {"MONTOIMP", 0}});
    return cpd;
}

void add(const char* table, const Fields& fields) {
    const auto record = qv::findTable(table)->make();
    // The given fields are written after prime, so they win over whatever it puts into the record.
    record->prime();
    fillIn(*record, fields);
    qv::insert(*record);
}

void addWithLines(CpdocuML cpd) {
    qv::insert(cpd);
    for (const auto& one : goods) {
        DetMovML det;
        det.control = cpd.control;
        // Control and product code together make the line's key, such as E1P003. The serial number
        // in DetSeriales names its line by that same text, so both have to be built alike.
        det.fechora = cpd.control + one.code;
        det.tiptran = cpd.tiptran;
        det.tipreg = cpd.tipreg;
        det.fecemis = cpd.fecemis;
        det.codven = cpd.codven;
        det.codser = "S1";
        det.codpro = one.code;
        det.descrip1 = one.name;
        det.cantidad = one.units;
        det.precosuni = one.price;
        det.total = one.units * one.price;
        det.imppor = rate;
        // Worked out per line, giving 5, 2 and 3, which add up to the 10 in the header.
        det.montoimp = det.total * rate / 100;
        qv::insert(det);
    }
}

void fill(const std::string& kind, int side) {
    for (const auto& [table, fields] : masters(side)) add(table, fields);
    for (const auto& one : goods)
        add("InventML", {{"CODPRO", one.code},
                         {"CODIGO", "01"},
                         {"DESCRIP1", one.name},
                         {"PRECIO1", one.price},
                         {"IMPPOR", rate},
                         {"EXISTENCIA", 2},
                         {"MARCA", 1}});
    // The invoice is stored for every kind, because the second document, E2, refers to it. If an
    // invoice was asked for, E1 already is that document and no second one is added.
    const CpdocuML first = header(invoice, docKind::invoice, side);
    addWithLines(first);
    if (kind != docKind::invoice) addWithLines(header("E2", kind, side));
    // These rows name customer C001 and invoice E1, so they are added only for a shop on the
    // customer side and after the rows they refer to.
    if (side == docSide::customer)
        for (const auto& [table, fields] : records()) add(table, fields);
    TEMPVENCIDOS due;
    // The copy comes first and the balance after it, so that montosal holds the full 110 still
    // due.
    qv::copyFields(first, due);
    due.montosal = first.montotot;
    qv::insert(due);
}

}  // namespace

ExampleShop::ExampleShop(const std::string& kind, int side) : session_(qv::Session::current()) {
    // The connection belongs to the session copy, so the example data lasts as long as this
    // object.
    qv::Connection* const memory = session_.own(qv::openFile(":memory:"));
    qv::Stores& stores = session_.stores;
    // The ParameML table stays on its real connection, which is how the example keeps the
    // company's own settings. It is looked up before the copy becomes current.
    stores.apart[&ParameML::description()] = &qv::connectionOf(ParameML::description());
    stores.business = stores.work = stores.station = memory;
    // From here on, the code of this thread works on the copy, so the stores must be redirected
    // before this. scope_ is declared after session_ and is thus destroyed first, while the
    // session it was given still exists.
    scope_.emplace(session_);
    glo->fecprodes = glo->fecprohas = qv::Date::today();  // of the copy: the example lies in its processing period
    qv::inTransaction(*memory, [&] {
        // The tables have to exist before fill inserts rows. Tables with Place::none are skipped.
        for (const qv::Table* table : qv::allTables())
            if (table->place != qv::Place::none) qv::createTable(*memory, *table);
        // Every side but 0 becomes 1, so a kind that fits either side, given as -1, is shown as a
        // customer's document.
        fill(kind, side != 0);
    });
}

}  // namespace shop::reports
