/*
 * Writes the shop's tables to a text file with fixed columns, driven by descriptions instead of
 * code for each table. sectionsOf builds a list of sections, each naming its record, key, filter
 * and fields, and writeSection turns one into three heading lines and a line for each record read.
 * The sections refer to the fields of one shared Records object, so reading a row changes what the
 * fields show, and that object has to outlive them. writeExport runs the list in order and
 * completes the file only after the last section.
 */
#include "posting/rules/export_sections.h"

#include <algorithm>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "data/customers/codes.h"
#include "data/documents/kinds.h"
#include "data/tables/cpdocuml.h"
#include "data/tables/departml.h"
#include "data/tables/grupos.h"
#include "data/tables/inventml.h"
#include "data/tables/lineas.h"
#include "data/tables/procliml.h"
#include "data/tables/seriales.h"
#include "runtime/host/column_file.h"
#include "runtime/host/folders.h"
#include "runtime/store/view.h"
#include "runtime/values/picture.h"

namespace shop::posting {

namespace {

// The room kept for an amount. Its number is normally set to the right within the first 18 or 14
// columns, and the rest is spare room for longer ones.
constexpr std::size_t amountWidth = 20;

/** One field of a data line. */
struct Field {
    enum Form : std::uint8_t { text, date, digits, amount18, amount14 };
    std::size_t column, width;
    Form form;
    std::vector<qv::Variable> from;  // several amounts are added up
    // Left empty for most fields, so it has to be tested before it is read.
    qv::Variable less = {};          // an amount that is taken off
};

Field text(std::size_t column, std::size_t width, qv::Variable field) { return {column, width, Field::text, {field}}; }
Field date(std::size_t column, qv::Variable field) { return {column, 10, Field::date, {field}}; }
Field digits(std::size_t column, qv::Variable field) { return {column, 3, Field::digits, {field}}; }
Field amount(std::size_t column, std::vector<qv::Variable> fields, qv::Variable less = {}) {
    return {column, amountWidth, Field::amount18, std::move(fields), less};
}
Field shortAmount(std::size_t column, std::vector<qv::Variable> fields) {
    return {column, amountWidth, Field::amount14, std::move(fields)};
}

struct Heading {
    std::size_t column;
    const char* label;
};

struct Section {
    const char* code;
    const char* title;
    // Each entry is the column of the last digit: 100 puts "100" in columns 98 to 100.
    std::vector<std::size_t> marks;  // where "100", "200" … end in the banner
    std::size_t width;
    std::vector<Heading> headings;
    // A reference, not a copy: the view fills this record and the fields below read from it.
    qv::Record& row;
    qv::KeyNo order;
    std::vector<Field> fields;
    // When empty, the section takes the whole table.
    std::function<void(qv::View&)> select = {};
    // Copied from width when the section is built, so it must be declared after it. A later change
    // of width does not carry over.
    std::size_t headerWidth = width;
    bool rulerHasZero = false;  // otherwise its digits run from 1 to 9
};

/** The records that the sections read into. */
struct Records {
    DepartML dep;
    Grupos gru;
    Lineas lin;
    ProCliML pro;
    CpdocuML cpd;
    InventML inv;
    Seriales ser;
};

std::string notReserved(const char* field) { return field + std::string(" <> '") + reservedCustomer + "'"; }

// Customers and suppliers share one table and differ by side. The credit columns differ too:
// customers get precio and percredito in one field from column 164, suppliers only percredito at
// 171. With a precio of one digit and six blanks after it, the customer's percredito also starts
// at 164 + 1 + 6 = 171.
Section parties(ProCliML& pro, int side, const ExportRequest& request) {
    const bool customers = side == docSide::customer;
    Section section{
        customers ? "07" : "06",
        customers ? "Clientes 07" : "Proveedores 06",
        {customers ? 100u : 103u, 190},
        190,
        {{4, "Cod"}, {20, "Nombre"}, {61, "Direccion"}, {102, "Telefono"}, {143, "RIF"}, {164, "Precio.Credito"}},
        pro,
        ProCliML::keypro01,
        {text(4, 15, pro.codigo), text(20, 40, pro.nombre), text(61, 40, pro.direcc1), text(102, 40, pro.numtel),
         text(143, 20, pro.rif)}};
    if (customers)
        section.fields.push_back({164, 10, Field::digits, {pro.precio, pro.percredito}});
    else
        section.fields.push_back(digits(171, pro.percredito));
    // The filter runs later, in writeSection, so the kind is copied while pro still refers to the
    // caller's record. Only the migration leaves out the reserved code; the posting export keeps
    // it.
    section.select = [&pro, side, kind = request.kind](qv::View& view) {
        view.only(pro.tipreg, int{side});
        if (kind == ExportRequest::migration) view.where("reservado", notReserved("PRO:CODIGO"));
    };
    return section;
}

/** What the sections of documents have in common. */
Section documents(CpdocuML& cpd, const char* code, const char* title, const char* party, qv::KeyNo order) {
    // No filter is set here. Each caller adds its own, as well as the amounts, which start at
    // column 143.
    return {code,
            title,
            {100, 190},
            190,
            {{4, "Tipo"}, {20, party}, {61, "Numero"}, {102, "Femis"}, {113, "Fvenc"}},
            cpd,
            order,
            {text(4, 15, cpd.tiptran), text(20, 40, cpd.codigo), text(61, 40, cpd.numref), date(102, cpd.fecemis),
             date(113, cpd.fecvenc)}};
}

// Takes documents of six kinds whose balance is not zero, without those of the reserved customer.
// Suppliers come under code 08 and customers under 09.
Section openBalances(CpdocuML& cpd, int side) {
    Section section = side == docSide::customer ? documents(cpd, "09", "CxC 09", "CodCliente", CpdocuML::keycpd06)
                                                : documents(cpd, "08", "CxP 08", "CodProveedor", CpdocuML::keycpd06);
    // The header line ends one column before the banner and the ruler, which keep 190.
    section.headerWidth = 189;
    section.headings.push_back({156, "Saldo"});
    section.fields.push_back(amount(143, {cpd.montosal}));
    section.select = [&cpd, side](qv::View& view) {
        std::string kinds;
        // Joins the kinds with OR; the first gets no OR before it, or the condition would not
        // parse.
        for (const char* kind : {docKind::invoice, docKind::bill, docKind::creditNote, docKind::customerAdvance,
                                 docKind::debitNote, docKind::supplierAdvance})
            kinds += std::string(kinds.empty() ? "" : " OR ") + "CPD:TIPTRAN = '" + kind + "'";
        view.only(cpd.tipreg, int{side}).where("saldo", "CPD:MONTOSAL <> 0").where("tipos", kinds);
        view.where("reservado", notReserved("CPD:CODIGO"));
    };
    return section;
}

// Takes only invoices, within the requested dates. Both sides carry the code 08 here, so the data
// lines alone do not tell them apart; the banner and header do.
Section invoices(CpdocuML& cpd, int side, const ExportRequest& request) {
    Section section = side == docSide::customer ? documents(cpd, "08", "CxC 08", "Codcliente", CpdocuML::keycpd09)
                                                : documents(cpd, "08", "CxP 08", "CodProveedor", CpdocuML::keycpd09);
    section.marks = {100, 200, 300};
    // Both widths are set, because headerWidth already took 190 when the section was built.
    section.width = section.headerWidth = 353;
    section.rulerHasZero = true;
    // Each heading stands beside its field so that they are moved together. A label ends where an
    // 18-column number ends: the field at 143 ends at 160, and "Monto" fills 156 to 160. In EFE,
    // cambio is taken off montoefe, so 100 with a cambio of 20 shows 80.00.
    const std::pair<Heading, Field> amounts[] = {
        {{156, "Monto"}, amount(143, {cpd.montotot})},
        {{179, "EFE"}, amount(164, {cpd.montoefe}, cpd.cambio)},
        {{200, "CHE"}, amount(185, {cpd.montoche})},
        {{221, "TAR"}, amount(206, {cpd.montotar})},
        {{242, "OTR"}, amount(227, {cpd.montoinstru1, cpd.montoinstru2})},
        {{263, "PA"}, amount(247, {cpd.montopa})},
        {{283, "IVA"}, amount(268, {cpd.montoimp, cpd.montoimpr, cpd.montoimpl})},
        {{300, "Ret IVA"}, amount(289, {cpd.montoretimp})},
        {{320, "Ret ISLR"}, amount(310, {cpd.montoret})},
        {{343, "Dsctos"}, amount(331, {cpd.montodes, cpd.montodescuento})}};
    for (const auto& [heading, field] : amounts) {
        section.headings.push_back(heading);
        section.fields.push_back(field);
    }
    // The request is copied, as the filter runs after this function has returned. Both end dates
    // are included, compared as day numbers.
    section.select = [&cpd, side, request](qv::View& view) {
        view.only(cpd.tiptran, std::string(docKind::invoice)).only(cpd.tipreg, int{side});
        view.where("fechas", "CPD:FECEMIS >= " + std::to_string(request.from.day) +
                                 " AND CPD:FECEMIS <= " + std::to_string(request.to.day));
    };
    return section;
}

// clang-format off
Section products(InventML& inv) {
    // The stock shown is the sum of the five existencia fields. Rows with TIPINV 1 or PROCOMPUESTO
    // 1 are left out. Amounts use the 14-column form, so "C.Prom" at 231 to 236 ends with the
    // number that starts at 223.
    return {"10", "Inventario 10", {100, 190, 280, 370}, 370,
            {{4, "Insta 1"}, {20, "Insta 2"}, {36, "Insta 3"}, {84, "CodPro"}, {100, "Descrip 1"}, {141, "Descrip 2"},
             {182, "Descrip 3"}, {231, "C.Prom"}, {253, "PVP.1"}, {274, "PVP.2"}, {295, "PVP.3"}, {307, "Exe"},
             {322, "IVA"}, {336, "Existencia"}, {353, "S"}},
            inv, InventML::keyinv01,
            {text(4, 15, inv.codigo), text(20, 15, inv.grupoinv), text(36, 15, inv.lineainv), text(84, 15, inv.codpro),
             text(100, 40, inv.descrip1), text(141, 40, inv.descrip2), text(182, 40, inv.descrip3),
             shortAmount(223, {inv.costopro}), shortAmount(244, {inv.precio1}), shortAmount(265, {inv.precio2}),
             shortAmount(286, {inv.precio3}), digits(308, inv.exento), shortAmount(311, {inv.imppor}),
             shortAmount(332, {inv.existencia, inv.existencia2, inv.existencia3, inv.existencia4, inv.existencia5}),
             digits(353, inv.usaserial)},
            [](qv::View& view) { view.where("productos", "INV:TIPINV <> 1 AND INV:PROCOMPUESTO <> 1"); }};
}

// The order of this list is the order in the file, and its length is the total that the progress
// callback receives.
std::vector<Section> sectionsOf(const ExportRequest& request, Records& r) {
    const auto documentsOf = [&](int side) {
        return request.kind == ExportRequest::migration ? openBalances(r.cpd, side) : invoices(r.cpd, side, request);
    };
    return {
        {"01", "Instancia 01", {100, 190}, 190, {{4, "Cod"}, {20, "Nombre"}},
         r.dep, DepartML::keydep01, {text(4, 15, r.dep.codigo), text(20, 40, r.dep.nombre)}},
        {"02", "Instancia 02----solo tiene el nombre", {100, 190}, 190, {{20, "Nombre"}},
         r.gru, Grupos::keygru01, {text(20, 40, r.gru.grupoinv)}},
        {"03", "Instancia 03----solo tiene el nombre", {100, 190}, 190, {{20, "Nombre"}},
         r.lin, Lineas::keylin01, {text(20, 40, r.lin.lineainv)}},
        parties(r.pro, docSide::supplier, request),
        parties(r.pro, docSide::customer, request),
        documentsOf(docSide::supplier),
        documentsOf(docSide::customer),
        products(r.inv),
        {"11", "Seriales 11", {100}, 100, {{4, "CodProucto"}, {20, "Serial"}},
         r.ser, Seriales::keyser05, {text(4, 15, r.ser.codpro), text(20, 15, r.ser.serial)}}};
}
// clang-format on

host::ColumnLine commentLine(std::size_t width, char fill) {
    // The "!" in column 1 sets the heading lines apart from data lines, which begin with the
    // section's code.
    return host::ColumnLine().put(1, width, "!" + std::string(width, fill));
}

host::ColumnLine banner(const Section& section) {
    host::ColumnLine line = commentLine(section.width, '-').put(2, section.width - 1, section.title);
    int hundreds = 0;
    // The number comes from the mark's place in the list, not from its column: the second mark
    // reads "200" even when it ends at column 190.
    for (const std::size_t end : section.marks) line.put(end - 2, 3, std::to_string(++hundreds * 100));
    return line;
}

// Marks every tenth column with one digit. At column 100 the tens are 10: with a zero the digit is
// 10 % 10 = 0, otherwise 9 % 9 + 1 = 1, and column 110 then shows 1 or 2.
host::ColumnLine ruler(const Section& section) {
    host::ColumnLine line = commentLine(section.width, '.');
    for (std::size_t tens = 1; tens * 10 <= section.width; ++tens)
        line.put(tens * 10, 1, std::to_string(section.rulerHasZero ? tens % 10 : (tens - 1) % 9 + 1));
    return line;
}

host::ColumnLine header(const Section& section) {
    host::ColumnLine line = commentLine(section.headerWidth, '.');
    // A label may run on to the end of the line: at column 156 of 189 it has 34 columns.
    for (const Heading& heading : section.headings)
        line.put(heading.column, section.headerWidth - heading.column + 1, heading.label);
    return line;
}

/** An amount too wide for its picture takes the blanks after it, and if need be gives up its commas. */
std::string amountText(const Field& field) {
    static const qv::Picture grouped("n-25.2");
    qv::Number sum;
    for (const qv::Variable& part : field.from) sum = sum + part.read().number;
    if (field.less) sum = sum - field.less.read().number;
    // Rounded once, so that both ways of showing the amount give the same value.
    const qv::Number rounded = sum.rounded(2);
    std::string shown = grouped.show(rounded);
    // An amount that takes 21 characters with its commas would not fit in 20, so it is written
    // without them.
    if (shown.size() > amountWidth) shown = rounded.text();
    const std::size_t picture = field.form == Field::amount18 ? 18 : 14;
    // The min keeps the unsigned subtraction from wrapping round to a huge count when the text is
    // longer than the picture. "1,234.50" has 8 characters and gets 10 blanks in the 18 form; a
    // text of 19 gets none and runs into the spare columns.
    return std::string(picture - std::min(picture, shown.size()), ' ') + shown;
}

/** Six blanks stand between two numbers, however many digits the first one has. */
std::string digitsText(const Field& field) {
    std::string all;
    for (const qv::Variable& part : field.from) all += (all.empty() ? "" : "      ") + part.read().number.plain();
    return all;
}

std::string textOf(const Field& field) {
    static const qv::Picture day("d06");
    if (field.form == Field::date) return day.show(field.from.front().read());
    if (field.form == Field::digits) return digitsText(field);
    // Both amount forms go the same way; amountText tells them apart.
    if (field.form != Field::text) return amountText(field);
    std::string words = field.from.front().read().text;
    // Leading blanks are dropped so that the text starts at its column. A text of blanks alone
    // becomes empty, since npos then erases everything.
    return words.erase(0, words.find_first_not_of(' '));
}

// Returns false as soon as goOn does, which is asked after each data line. A section without
// records still gets its three heading lines but never asks.
bool writeSection(host::ColumnFile& file, const Section& section, const std::function<bool()>& goOn) {
    file.add(banner(section));
    file.add(ruler(section));
    file.add(header(section));
    qv::View view(section.row, section.order);
    // Calling an empty std::function would throw, and some sections have no filter.
    if (section.select) section.select(view);
    std::vector<qv::Variable> needed;
    for (const Field& field : section.fields) {
        // Collects every variable that the lines will read, including the one taken off, and names
        // them to the view before the first row is read. A field added to a section is thus
        // covered without a change here.
        needed.insert(needed.end(), field.from.begin(), field.from.end());
        if (field.less) needed.push_back(field.less);
    }
    view.need(needed);
    while (view.next()) {
        host::ColumnLine line;
        line.put(1, 2, section.code);
        for (const Field& field : section.fields) line.put(field.column, field.width, textOf(field));
        file.add(line);
        if (!goOn()) return false;
    }
    return true;
}

}  // namespace

std::filesystem::path exportFile(ExportRequest::Kind kind) {
    return host::programFolder() / (kind == ExportRequest::migration ? "VLMIN_VELTO.TXT" : "CONTAB_VELTO.TXT");
}

bool writeExport(const ExportRequest& request, const ExportProgress& progress) {
    // Declared outside the try so that the handler can see whether the file had been opened, and
    // choose its message by that.
    std::optional<host::ColumnFile> file;
    try {
        file.emplace(exportFile(request.kind));
        // Declared before the sections, which hold references into it, and so destroyed after
        // them.
        Records records;
        const std::vector<Section> sections = sectionsOf(request, records);
        // Counts finished sections, so the callback sees 0 throughout the first one and never the
        // full total.
        int done = 0;
        for (const Section& section : sections) {
            if (!writeSection(*file, section, [&] { return progress(done, static_cast<int>(sections.size())); }))
                return false;
            ++done;
        }
        // Reached only when every section is written; a cancel or an error leaves before it, and
        // the former file stays.
        file->complete();
        return true;
    } catch (const qv::Error& error) {
        const std::string words = file ? "No se generó el archivo; el anterior queda como estaba.|"
                                       : "Error: Creando Archivo de Texto. Error : ";
        throw qv::Error(words + error.what(), error.detail);
    }
}

}  // namespace shop::posting
