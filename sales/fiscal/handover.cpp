/*
 * Copies a stored invoice or return into tables that another system reads, and keeps link rows
 * that tell what has got there. handOver builds the header row, gives a credit note the key and
 * date of its invoice, which must have been written before, and then opens two nested
 * transactions. The outer one locks and updates the links, the inner one writes header and lines.
 * The inner one ends first, so a failure between the two leaves rows without a link; the next try
 * looks for them by key instead of inserting them twice.
 */
#include "sales/fiscal/handover.h"

#include <set>

#include "data/company/session.h"
#include "data/tables/encabezadocr.h"
#include "data/tables/hcmcontratosco.h"
#include "data/tables/lineacr.h"
#include "runtime/store/rows.h"
#include "runtime/store/view.h"
#include "runtime/values/picture.h"
#include "sales/fiscal/issued_document.h"

using qv::Number;

namespace shop::sales {

namespace {

// An empty text counts as 1: with "n02" it gives "01", with "n03" "001". placeInto relies on this
// when the region has no record.
std::string code(const qv::TextField& text, const char* picture) {
    return qv::show(text.empty() ? Number(1) : Number::of(text.str()), picture);
}

void receiverInto(EncabezadoCR& enc, const IssuedDocument& sold) {
    const ProCliML& pro = sold.pro;
    const IssuedDocument::Buyer buyer = sold.buyer();
    const bool foreign = pro.serfuma == 9;
    enc.receptor_incluir = 1;
    enc.receptor_nombre = buyer.name;
    if (foreign || (pro.serfuma >= 1 && pro.serfuma <= 4)) enc.receptor_tipo = qv::show(pro.serfuma, "n02");
    if (foreign) {
        enc.pasaporte = buyer.taxId;
        enc.receptor_direccion_extranjero = buyer.address1;
    } else {
        enc.receptor_identificacion = buyer.taxId;
    }
    enc.receptor_direccion = buyer.address1;
    enc.receptor_telefono = pro.numtel;
    enc.receptor_fax = pro.numfax;
    enc.receptor_email = pro.dircorreo;
}

/** Fills in the codes of the customer's region. False: it has none, and the first ones stand for them. */
bool placeInto(EncabezadoCR& enc, const ProCliML& pro) {
    HCMContratosCO afco;
    afco.provincia = pro.nombreegeo1;
    afco.canton = pro.nombreegeo2;
    afco.distrito = pro.nombreegeo3;
    const bool found = qv::getOrClear(afco, HCMContratosCO::keyafco02);
    enc.receptor_provincia = code(afco.provincia_id, "n02");
    enc.receptor_canton = code(afco.canton_id, "n02");
    enc.receptor_distrito = code(afco.distrito_id, "n02");
    return found;
}

// A document counts as credit, "02", when its type says so or when a balance is left. The amounts
// above zero fill the four places from the first on, in the order of the list and without gaps:
// nothing in cash, 50 by card and 20 in montoinstru1 give "02" and "99" in the first two. A fifth
// amount finds no place.
void paymentInto(EncabezadoCR& enc, const CpdocuML& cpd) {
    enc.condicion_venta = cpd.tipofactura == "CREDITO" || cpd.montosal ? "02" : "01";
    enc.plazo_credito = std::max<std::int32_t>(cpd.diasven, 0);
    const std::pair<Number, const char*> means[] = {{cpd.montoefe, "01"},
                                                    {cpd.montotar, "02"},
                                                    {cpd.montoche, "03"},
                                                    {cpd.montoinstru1, "99"},
                                                    {cpd.montoinstru2, "99"}};
    qv::Text<2>* const places[] = {&enc.medio_pago1, &enc.medio_pago2, &enc.medio_pago3, &enc.medio_pago4};
    std::size_t taken = 0;
    for (const auto& [amount, kind] : means)
        if (amount > 0 && taken < std::size(places)) *places[taken++] = kind;
    enc.moneda = "CRC";
    enc.tipo_cambio = 1;
}

// Joins the ten lines with carriage returns. Empty ones keep theirs, so a line's position in the
// text stays the same.
std::string observations(const Observaciones& obs) {
    std::string all = clipped(obs.obs1);
    for (int line = 2; line <= 10; ++line)
        all += '\r' + std::string(qv::clip(obs.field("OBS" + std::to_string(line)).read().asText()));
    return all;
}

EncabezadoCR headerRow(const IssuedDocument& sold, Issued& issued) {
    const CpdocuML& cpd = sold.cpd;
    EncabezadoCR enc;
    enc.tipo_documento = "01";  // of credit notes too: the other system knows them by REF_TIPO_DOC
    enc.fecha = moment(cpd.fecemis, cpd.hora);
    enc.consecutivo_completo = std::to_string(issued.number);
    // Branch 1, station 2 and number 345 give "001" + "00002" + "01" + "345". The number is not
    // padded, so the key's length varies. write() finds the rows of an earlier try by this key,
    // and a change to its form would hide them.
    enc.clave = code(dct->sucursal, "n03") + code(dct->estacion, "n05") + enc.tipo_documento + enc.consecutivo_completo;
    receiverInto(enc, sold);
    if (!placeInto(enc, sold.pro))
        issued.notes.push_back(
            "Error leyendo código de ubicación. La provincia, el cantón y el distrito del cliente no tienen código.");
    paymentInto(enc, cpd);
    if (sold.isReturn()) enc.ref_tipo_doc = "NC";
    enc.otros = observations(sold.obs);
    enc.estado_envio = "0";
    return enc;
}

LineaCR lineRow(const IssuedDocument& sold, const Line& line) {
    const DetMovML& det = line.det;
    LineaCR lin;
    lin.tipo_cod_producto = "1";
    lin.codigo_producto = det.codpro;
    lin.servicio = det.tipinv;
    lin.cantidad = Number(det.cantidad);
    lin.unidad_medida = det.tipinv == 1 ? "Otros" : sold.product(line).unidad.str();
    lin.detalle = det.descrip1;
    lin.precio_unitario = Number(det.precosuni);
    // The price is rounded before it is multiplied: 10.004 times 3 gives 30.00. The tax below
    // starts from the unrounded 30.012, and at 13 % without a discount comes to 3.90.
    lin.monto_total = (Number(det.precosuni).rounded(2) * det.cantidad).rounded(2);
    lin.monto_descuento = Number(det.montodescuento);
    lin.subtotal = Number(det.total);
    lin.impuesto1_codigo = "1";
    lin.impuesto1_porcentaje = det.imppor;
    // Odd, but what the other system has always been given.
    const auto taxOf = [&](const Number& gross) {
        return ((gross - det.montodescuento) * det.imppor / 100).rounded(2);
    };
    lin.impuesto1_monto = taxOf(Number(det.precosuni) * det.cantidad);
    lin.monto_total_linea = lin.monto_total + lin.impuesto1_monto;
    lin.base_imponible = Number(det.montoimp);
    if (!sold.exempt(line)) lin.monto_impuesto_neto = taxOf(det.precosuni);
    return lin;
}

/** Queries the other system's tables in plain SQL, since they have none of our keys. */
std::set<std::int32_t> numbers(const qv::Table& table, const char* column, const std::string& condition,
                               std::initializer_list<qv::Variable> values) {
    qv::Statement& question = qv::connectionOf(table).prepared("SELECT " + qv::sql::quotedName(column) + " FROM " +
                                                               qv::sql::name(table) + " WHERE " + condition);
    std::set<std::int32_t> all;
    question.run(values);
    for (std::int32_t number = 0; question.next({number});) all.insert(number);
    return all;
}

/** Gives a credit note the key and date under which its invoice was written. False: it has not been written yet. */
bool referToInvoice(EncabezadoCR& enc, const CpdocuML& returned) {
    FECorrel_EncabezadoCR invoice;
    invoice.control = returned.controldev;
    // An invoice whose link is missing or has no estatus yet makes the credit note wait. If the
    // link is set but the header is gone, this throws instead; handOver calls it outside its try
    // block, so that error reaches the caller.
    if (!qv::get(invoice) || !invoice.estatus) return false;
    qv::Statement& written =
        qv::connectionOf(enc.table()).prepared("SELECT CLAVE,FECHA FROM " + qv::sql::name(enc.table()) + " WHERE ID=?");
    written.run({invoice.controlcr});
    const bool found = written.next({enc.ref_clave, enc.ref_fecha});
    written.close();
    if (!found)
        throw qv::DbError(qv::Fail::gone,
                          "El otro sistema ya no tiene la factura " + clipped(returned.numrefdev) + ".");
    return true;
}

/** Returns the header's identity. `again`: a try before may have got further than its link tells. */
std::int32_t write(const IssuedDocument& sold, EncabezadoCR enc, std::int32_t linked, bool again) {
    if (!linked && again) {
        // A credit note has the key of the invoice with the same number: only its mark tells them apart.
        const auto same = numbers(enc.table(), "ID", "CLAVE=? AND FECHA=? AND COALESCE(REF_TIPO_DOC,'')=?",
                                  {enc.clave, enc.fecha, enc.ref_tipo_doc});
        if (!same.empty()) linked = *same.begin();
    }
    std::set<std::int32_t> there;
    if (linked) {
        there = numbers(LineaCR::description(), "NUMERO_LINEA", "ID_ENCABEZADO=?", {linked});
    } else {
        qv::insert(enc);
        linked = enc.id;
    }
    for (std::int32_t number = 1; const Line& line : sold.lines) {
        LineaCR lin = lineRow(sold, line);
        lin.id_encabezado = linked;
        lin.clave = enc.clave;
        lin.numero_linea = number++;
        if (!there.contains(lin.numero_linea)) qv::insert(lin);
    }
    return linked;
}

// Runs inside the outer transaction, after write(). The line links get the same numbers as the
// written lines, counted from 1 in the order of sold.lines, and one left from before is updated
// instead of inserted again.
void link(const IssuedDocument& sold, FECorrel_EncabezadoCR& fed, std::int32_t header) {
    fed.controlcr = header;
    fed.estatus = true;
    qv::update(fed);
    for (std::int32_t number = 1; const Line& line : sold.lines) {
        FECorrel_LineaCR fed1;
        fed1.control = fed.control;
        fed1.numlinea = number++;
        const bool known = qv::get(fed1);
        fed1.controlcr = header;
        fed1.codpro = line.det.codpro;
        fed1.estatus = true;
        if (known)
            qv::update(fed1);
        else
            qv::insert(fed1);
    }
}

template <class Link>
std::vector<Link> unwritten() {
    std::vector<Link> all;
    Link row;
    qv::View rows(row, Link::keyfed01);
    // The view fills the same row each time, so each hit is copied.
    for (rows.only(row.estatus, 0); rows.next();) all.push_back(row);
    return all;
}

}  // namespace

FECorrel_EncabezadoCR handoverLink(const std::string& control) {
    FECorrel_EncabezadoCR fed;
    fed.control = control;
    if (!qv::get(fed)) qv::insert(fed);
    return fed;
}

std::vector<FECorrel_EncabezadoCR> unwrittenHeaders() { return unwritten<FECorrel_EncabezadoCR>(); }
std::vector<FECorrel_LineaCR> unwrittenLines() { return unwritten<FECorrel_LineaCR>(); }

Issued handOver(const std::string& control) {
    const IssuedDocument sold(control);
    Issued issued{static_cast<std::int32_t>(Number::of(sold.cpd.numref.str()).whole())};
    EncabezadoCR enc = headerRow(sold, issued);
    FECorrel_EncabezadoCR fed;
    fed.control = control;
    // Has to be asked before handoverLink, which makes the link and would let a first try look
    // like a repeat.
    bool again = qv::get(fed);
    const std::int64_t rid = handoverLink(control).rid;
    if (!sold.cpd.controldev.empty() && !referToInvoice(enc, sold.cpd)) return {.refused = waitsForInvoice(sold.cpd)};
    try {
        qv::inTransaction([&] {
            // Read again under the lock: a station that waited here finds the controlcr that the
            // other one has saved, and write() then adds only what is missing.
            qv::rows::read(qv::connectionOf(fed.table()), fed, rid, true);  // two stations that repeat it take turns
            std::int32_t header = 0;
            qv::inTransaction(qv::connectionOf(enc.table()), [&] { header = write(sold, enc, fed.controlcr, again); });
            // Counts only if the outer transaction runs this body once more: the header is then in
            // the other system while its link was undone, and write() has to look for it.
            again = true;
            link(sold, fed, header);
        });
    } catch (const qv::DbError& error) {
        qv::logError("handOver", error);
        return {.refused = std::string("Error grabando encabezado de factura electrónica : ") + error.what(),
                .unreachable = error.kind == qv::Fail::lost};
    }
    return issued;
}

}  // namespace shop::sales
