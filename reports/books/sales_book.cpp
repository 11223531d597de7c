/*
 * Builds the VAT book of the sales in a period and, from its rows, sums by day or by day and
 * register. readSalesBook makes a Reader for one run: it walks the customers' document headers by
 * date, lets them gather in a batch, adds up the lines of the whole batch with one SQL statement
 * and then turns its documents into rows. Amounts that fit no column go into leftOut, which
 * leftOutMessage puts into words. The batch and its index by control key depend on each other and
 * are emptied together. summarize works on finished rows alone and needs no database.
 */
#include "reports/books/sales_book.h"

#include <algorithm>
#include <tuple>
#include <unordered_map>
#include <utility>

#include "data/company/numbers.h"
#include "data/documents/amount_parts.h"
#include "data/documents/kinds.h"
#include "data/documents/remaining_amounts.h"
#include "data/tables/detmovml.h"
#include "data/tables/procliml.h"
#include "reports/books/affected_document.h"
#include "reports/rows/filling.h"
#include "runtime/store/records.h"
#include "runtime/store/snapshot.h"
#include "runtime/store/sql.h"
#include "runtime/store/view.h"
#include "runtime/values/picture.h"

namespace shop::reports {

namespace {

// Numbers kept for each reason. A sixth document still counts in the number and the amount, and
// the message then ends in an ellipsis.
constexpr std::size_t numbersTold = 5;

// What the book has to know about a kind of document: documentClass decides the sign of its
// amounts, and hasLines whether the sums of its lines may replace those of its header.
struct BookKind {
    std::string_view kind;
    SalesBookRow::Class documentClass;
    bool hasLines;
    bool isApplied;  // its own number is CPD:NUMDOC, and CPD:NUMREF that of the document that it settles
};

// Finds the entry for TIPTRAN, compared after clip. Null means that the book does not take this
// kind, and read() then skips the header without counting it in leftOut. The pointer leads into a
// static table, so it stays valid.
const BookKind* bookKindOf(const CpdocuML& cpd) {
    using enum SalesBookRow::Class;
    // clang-format off
    static constexpr BookKind all[] = {
        // kind                      class        hasLines isApplied
        {docKind::invoice,           raisesSales, true,    false},
        {docKind::debitNote,         raisesSales, false,   false},
        {docKind::invoiceReturn,     lowersSales, true,    false},
        {docKind::creditOnInvoice,   lowersSales, false,   true},
        {docKind::creditOnDebitNote, lowersSales, false,   true},
        {docKind::creditOnBill,      lowersSales, false,   true},
        {docKind::withholdingNote,   lowersSales, false,   true}};
    // clang-format on
    const auto found = std::ranges::find(all, qv::clip(cpd.tiptran.str()), &BookKind::kind);
    return found == std::end(all) ? nullptr : found;
}

/** Amounts sorted by their percentage. Of two equal rates the earlier one takes them. */
struct SortedAmounts {
    // The exempt amount and the three rates of the book. What comes at another rate goes into
    // atOtherRates, base and tax together, which stays empty until something other than zero
    // arrives.
    VatAmounts known;
    std::optional<Money> atOtherRates;

    void add(const VatRates& rates, const qv::Number& percent, const qv::Number& base, const qv::Number& tax) {
        const auto rate = static_cast<std::size_t>(std::ranges::find(rates, percent) - rates.begin());
        // Zero is tested before the position, because an unused rate of 0 in rates would otherwise
        // take exempt amounts as a taxed base. With rates of 16, 8 and 0, an amount at 0 goes to
        // exempt, one at 8 to place 1, and one at 12 finds no match, gets position 3 and ends in
        // atOtherRates.
        if (percent.zero()) {
            known.exempt += base;
        } else if (rate < rates.size()) {
            known.base[rate] += base;
            known.tax[rate] += tax;
        } else if (base || tax) {
            atOtherRates = atOtherRates.value_or(0) + base + tax;
        }
    }
};

/** A partial return shares out the amount and both discounts, each rounded by itself; then its stored total counts. */
qv::Number baseOf(const DetMovML& line) {
    // An untaxed line counts with its stored total. For the others the base is worked out again as
    // quantity times price less both discounts, and it replaces the stored total only where the
    // two differ by more than the tolerance. Three pieces at 10.00 with discounts of 1.50 and 0.50
    // give 28.00: a stored 28.00 is kept, a stored 20.00 gives way to 28.00.
    if (!line.imppor) return line.total;
    const qv::Number base = Money(line.cantidad * line.precosuni) - line.montodescuento - line.montodescuentoglo;
    return abs(base - line.total) <= qv::Number(2, 2) ? qv::Number(line.total) : base;
}

/** The lines of the customers' documents between two days, in one pass. A view would read them twice. */
std::string linesOfDays(qv::Dialect dialect) {
    const qv::Table &headers = CpdocuML::description(), &lines = DetMovML::description();
    const qv::Key& byDate = *headers.key("KEYCPD20");
    const auto control = [dialect](const qv::Table& table, const char* alias) {
        return qv::sql::ordered(table, table.column("CONTROL"), dialect, alias);
    };
    // The columns stand in the order in which readLines() lists its variables, so a change here
    // has to be made there too. The two question marks take the first and the last day. The fixed
    // TIPREG has to mean the same side as docSide::customer in read(), or the lines would find no
    // waiting document.
    std::string sql = R"(SELECT d."CONTROL",d."COMPONENTE",d."IMPPOR",d."CANTIDAD",d."PRECOSUNI",d."MONTODESCUENTO",)"
                      R"(d."MONTODESCUENTOGLO",d."TOTAL",d."MONTOIMP" FROM )";
    sql += qv::sql::name(headers) + " c" + qv::sql::hint(headers, byDate, dialect);
    sql += " CROSS JOIN " + qv::sql::name(lines) + " d WHERE " + control(lines, "d.") + "=" + control(headers, "c.");
    sql += R"( AND c."TIPREG"=1 AND c."FECEMIS" BETWEEN ? AND ?)";
    if (const std::string inKey = qv::sql::present(headers, byDate, dialect, "c."); !inKey.empty())
        sql += " AND " + inKey;
    return sql;
}

/** A document whose lines may still have to be read. */
struct Document {
    SalesBookRow row;
    std::string ownNumber;  // as people know it
    bool hasCustomer = false;
    bool isWithholding = false;  // it tells nothing but VAT that was withheld
    SortedAmounts ofHeader;
    // Empty until readLines() meets a line that counts, which sets a document without lines apart
    // from one whose lines add up to zero.
    std::optional<SortedAmounts> ofLines;
    Money notInLines;  // what the lines lack of its net amount
    Money notExempt;   // what a note without tax holds beyond its exempt amount
};

// Good for one book, since read() moves book_ out at its end. cpd_ and pro_ hold the header at
// hand, and waiting_ the documents whose lines are still to be read.
class Reader {
  public:
    explicit Reader(const VatRates& rates) : rates_(rates) {}

    std::optional<SalesBook> read(DateRange days, const GoesOn& goesOn) {
        // Has to live until the last batch is entered. Headers and lines are read in turns on this
        // connection, and if they showed different states, notInLines would compare amounts of
        // different moments.
        const qv::Snapshot oneState(qv::connectionOf(CpdocuML::description()));
        qv::View headers(cpd_, CpdocuML::keycpd20);
        headers.join(pro_, {{pro_.tipreg, cpd_.tipreg}, {pro_.codigo, cpd_.codigo}});
        affected_.joinTo(headers, cpd_);
        headers.only(cpd_.tipreg, +docSide::customer).need(headerFields());
        headers.where("libro", within("CPD:FECEMIS", days) + " and CPD:TIPODOC <> 3 and CPD:AFECTALIBRO = 0");
        while (headers.next()) {
            if (goesOn && !goesOn(cpd_.fecemis)) return std::nullopt;
            // Tested before the new header is taken, so that a batch ends only where the day
            // changes. readLines() asks for whole days, and a day split over two batches would
            // have its lines read twice.
            if (waiting_.size() >= documentsAtOnce && cpd_.fecemis != waiting_.back().row.date) enterWaiting();
            if (const BookKind* const kind = bookKindOf(cpd_)) takeHeader(*kind);
        }
        // The last batch has no later day that would push it out.
        enterWaiting();
        return std::move(book_);
    }

  private:
    static constexpr std::size_t documentsAtOnce = 1000;  // at least, and always whole days

    std::vector<qv::Variable> headerFields() {
        std::vector<qv::Variable> fields = affected_.fields();
        fields.insert(fields.end(), {pro_.codigo, pro_.tipreg, pro_.tipocli});
        // A field of cpd_ that takeHeader(), describe() or a helper given cpd_ starts to use has
        // to be named here as well.
        for (const char* name :
             {"CONTROL",      "CONTROLDOC",       "CONTROLDEV",     "TIPTRAN",     "FECEMIS",   "NUMREF",
              "NUMDOC",       "NUMREFDEV",        "NOMBRE",         "RIF",         "MODELOIMP", "SERIALIMP",
              "COM_FISCAL",   "COM_FISCAL_Z",     "COMORETIMP",     "MONTORETIMP", "MONTOTOT",  "NROCONTROLCOMPRA",
              "TOTALEXENTAS", "BASEIMPONIBLEIVA", "PORIMP",         "MONTOIMP",    "PORIMPR",   "BASEIMPONIBLER",
              "MONTOIMPR",    "PORIMPL",          "BASEIMPONIBLEL", "MONTOIMPL",   "MONTOIMP2", "MONTOIMP3",
              "MONTOINTERES", "MONTOSUB",         "TIPODOC",        "DESDEMODULO"})
            fields.push_back(cpd_.field(name));
        return fields;
    }

    void takeHeader(const BookKind& kind) {
        // Has to come before emplace_back, while size() is still the position that the new
        // document is about to get.
        if (kind.hasLines) withLines_[cpd_.control.str()] = waiting_.size();
        Document& document = waiting_.emplace_back();
        document.ownNumber = (kind.isApplied ? cpd_.numdoc : cpd_.numref).str();
        document.hasCustomer = pro_.tipreg == docSide::customer;
        document.isWithholding = isWithheldVat(cpd_);
        describe(document, kind);
        // Only the withheld VAT of such a note enters the book. Its amounts stay zero, and enter()
        // passes over fillColumns().
        if (document.isWithholding) return;
        if (kind.hasLines) document.notInLines = cpd_.montosub;
        SortedAmounts& amounts = document.ofHeader;
        if (const std::optional<AmountParts> parts = partsOfHeader(kind)) {
            amounts.known.exempt = parts->exempt;
            for (const AmountParts::Rate& rate : parts->rates) amounts.add(rates_, rate.percent, rate.base, rate.tax);
        } else if (cpd_.porimp) {  // an older note that does not tell all its parts
            // With MONTOTOT 116, MONTOIMP 16 and PORIMP 16 this adds a base of 100 and a tax of 16
            // at the rate of 16.
            amounts.add(rates_, cpd_.porimp, cpd_.montotot - cpd_.montoimp, cpd_.montoimp);
        } else {
            // With neither parts nor a rate, only the exempt amount can be placed. Of MONTOTOT 50
            // with TOTALEXENTAS 30, the other 20 go to notExempt, and fillColumns() reports them
            // as left out.
            amounts.known.exempt = cpd_.totalexentas;
            document.notExempt = cpd_.montotot - cpd_.totalexentas;
        }
    }

    std::optional<AmountParts> partsOfHeader(const BookKind& kind) const {
        if (kind.hasLines) return AmountParts::of(cpd_);
        return cpd_.comoretimp ? AmountParts::ofDiscount(cpd_) : AmountParts::ofNote(cpd_);
    }

    void describe(Document& document, const BookKind& kind) const {
        SalesBookRow& row = document.row;
        row.date = cpd_.fecemis;
        row.documentClass = kind.documentClass;
        row.kind = cpd_.tiptran.str();
        row.cashRegister = stationOf(cpd_.control.str());
        row.printerModel = cpd_.modeloimp.str();
        row.printerSerial = cpd_.serialimp.str();
        row.zNumber = cpd_.com_fiscal_z;
        // The fiscal number goes first; where it is zero, the document's own number takes its
        // place. Both are brought to at least ten digits, because summarize() compares numbers as
        // text.
        row.number = tenDigits(cpd_.com_fiscal ? std::to_string(cpd_.com_fiscal) : document.ownNumber);
        row.controlNumber = cpd_.nrocontrolcompra.str();
        row.customerKind = pro_.tipocli.str();
        row.name = cpd_.nombre.str();
        row.taxNumber = cpd_.rif.str();
        if (kind.isApplied) row.affected = tenDigits(cpd_.numref.str());
        if (kind.kind == docKind::invoiceReturn) row.affected = cpd_.numrefdev.str();
        row.withheld = withheldWith(kind);
        // Comes after the assignments to affected, since an empty text means that there is nothing
        // to look up. An applied note with a blank NUMREF holds ten zeros by now and is looked up
        // all the same. A result of zero leaves the number set above.
        const std::int32_t fiscalNumber = row.affected.empty() ? 0 : affected_.fiscalNumber(cpd_);
        if (fiscalNumber) row.affected = tenDigits(std::to_string(fiscalNumber));
    }

    /** What is withheld on a debit note has a note of its own, and the discount of a receipt withholds nothing. */
    Money withheldWith(const BookKind& kind) const {
        // Tested first, because this amount is VAT that the customer did withhold and stays
        // positive, whatever the class of the note. Other documents that lower the sales give such
        // VAT back: 12 in MONTORETIMP becomes -12.
        if (isWithheldVat(cpd_)) return cpd_.montoretimp;
        if (kind.kind == docKind::debitNote || cpd_.comoretimp) return 0;
        return kind.documentClass == SalesBookRow::lowersSales ? -cpd_.montoretimp : qv::Number(cpd_.montoretimp);
    }

    void readLines() {
        DetMovML det;
        qv::Connection& connection = qv::connectionOf(CpdocuML::description());
        qv::Statement& lines = connection.prepared(linesOfDays(connection.dialect()));
        // The headers arrive by date, so front and back hold the first and the last day of the
        // batch. enterWaiting() calls this only when withLines_ has an entry, and then waiting_ is
        // not empty.
        lines.run({waiting_.front().row.date, waiting_.back().row.date});
        while (lines.next({det.control, det.componente, det.imppor, det.cantidad, det.precosuni, det.montodescuento,
                           det.montodescuentoglo, det.total, det.montoimp})) {
            const auto place = withLines_.find(det.control.str());
            // The statement also returns lines of documents that read() filtered out, and those
            // have no place here. Lines with COMPONENTE set are passed over too and do not reduce
            // notInLines.
            if (place == withLines_.end() || det.componente) continue;
            Document& document = waiting_[place->second];
            if (!document.ofLines) document.ofLines.emplace();
            document.ofLines->add(rates_, det.imppor, baseOf(det), det.montoimp);
            document.notInLines -= det.total;
        }
    }

    void enterWaiting() {
        if (!withLines_.empty()) readLines();
        for (Document& document : waiting_) enter(document);
        // Both go together, because withLines_ holds positions in waiting_.
        waiting_.clear();
        withLines_.clear();
    }

    /** The columns of the document's kind of customer; null when the book has none for him. */
    static VatAmounts* columnsOf(Document& document) {
        // After clip the comparison is exact, capitals included. Any other text leaves the
        // document without columns.
        const std::string_view customerKind = qv::clip(document.row.customerKind.str());
        if (!document.hasCustomer) return nullptr;
        if (customerKind == "Contribuyente") return &document.row.taxpayers;
        return customerKind == "Consumidor Final" ? &document.row.consumers : nullptr;
    }

    void enter(Document& document) {
        SalesBookRow& row = document.row;
        if (!document.isWithholding) fillColumns(document);
        // A row without amounts is dropped, but a document left out because of its customer still
        // gets one if it has withheld VAT. The row is moved away here, so whatever reads
        // document.row has to run earlier.
        if (!row.taxpayers.empty() || !row.consumers.empty() || row.withheld) book_.rows.push_back(std::move(row));
    }

    /** Lines are missing where their products were deleted. */
    void fillColumns(Document& document) {
        SalesBookRow& row = document.row;
        // Lines count only when their totals reach the net amount of the header. With MONTOSUB
        // 100, lines of 60 and 40 leave 0 and are used; if the line of 40 is gone, 40 remain and
        // the amounts of the header stand in for all of them.
        const bool linesCount = document.ofLines && document.notInLines <= 0;
        const SortedAmounts& amounts = linesCount ? *document.ofLines : document.ofHeader;
        if (VatAmounts* const columns = columnsOf(document)) {
            *columns = row.documentClass == SalesBookRow::lowersSales ? -amounts.known : amounts.known;
            // Such a document is in its columns and in leftOut at once, each with its own part of
            // the amount. The amounts are passed on as they are, since leaveOut() sets the sign.
            if (amounts.atOtherRates) leaveOut(LeftOut::otherRate, document, *amounts.atOtherRates);
            if (document.notExempt) leaveOut(LeftOut::untaxedNote, document, document.notExempt);
        } else {
            leaveOut(document.hasCustomer ? LeftOut::otherKindOfCustomer : LeftOut::missingCustomer, document,
                     amounts.known.total() + amounts.atOtherRates.value_or(0) + document.notExempt);
        }
    }

    void leaveOut(LeftOut::Reason reason, const Document& document, const qv::Number& amount) {
        LeftOut& leftOut = book_.leftOut[reason];
        ++leftOut.documents;
        leftOut.amount += document.row.documentClass == SalesBookRow::lowersSales ? -amount : amount;
        if (leftOut.firstNumbers.size() < numbersTold) leftOut.firstNumbers.push_back(document.ownNumber);
    }

    const VatRates rates_;
    CpdocuML cpd_;
    ProCliML pro_;
    AffectedDocument affected_;
    std::vector<Document> waiting_;
    std::unordered_map<std::string, std::size_t> withLines_;  // their places in waiting_, by control key
    SalesBook book_;
};

}  // namespace

Money VatAmounts::total() const {
    Money sum = exempt;
    for (std::size_t rate = 0; rate < base.size(); ++rate) sum += base[rate] + tax[rate];
    return sum;
}

bool VatAmounts::empty() const {
    const auto isZero = [](const Money& amount) { return !amount; };
    // Each amount is tested by itself, as a sum could be zero where amounts cancel out, such as a
    // base of 5 and an exempt amount of -5.
    return !exempt && std::ranges::all_of(base, isZero) && std::ranges::all_of(tax, isZero);
}

VatAmounts& VatAmounts::operator+=(const VatAmounts& more) {
    exempt += more.exempt;
    for (std::size_t rate = 0; rate < base.size(); ++rate) {
        base[rate] += more.base[rate];
        tax[rate] += more.tax[rate];
    }
    return *this;
}

VatAmounts VatAmounts::operator-() const {
    // Names the rates one by one. A fourth rate would have to be added here by hand, or its
    // amounts would be left at their default.
    return {-exempt, {-base[0], -base[1], -base[2]}, {-tax[0], -tax[1], -tax[2]}};
}

std::string SalesBook::leftOutMessage() const {
    // In the order of LeftOut::Reason, whose value picks the text.
    constexpr const char* reasons[LeftOut::reasons] = {
        "Su cliente ya no existe", "Su cliente no es «Contribuyente» ni «Consumidor Final»",
        "Renglones o notas con una alícuota que no es de esta estación", "Notas sin impuesto cuyo monto no es exento"};
    std::string message;
    for (std::size_t reason = 0; reason < leftOut.size(); ++reason) {
        const auto& [documents, amount, numbers] = leftOut[reason];
        if (!documents) continue;
        std::string shown = qv::show(qv::Number(amount), "n-23.2");
        shown.erase(0, shown.find_first_not_of(' '));
        message += std::string("||") + reasons[reason] + ":|" + std::to_string(documents) +
                   (documents == 1 ? " documento" : " documentos") + " por " + shown + " (";
        // The first number is known by its address and gets no comma. With 7 documents, five
        // numbers are listed and the ellipsis stands for the other two.
        for (const std::string& number : numbers) message += (&number == numbers.data() ? "" : ", ") + number;
        message += std::cmp_greater(documents, numbers.size()) ? "…)" : ")";
    }
    return message.empty() ? message : "El libro de ventas no incluye lo siguiente." + message;
}

std::optional<SalesBook> readSalesBook(DateRange days, const VatRates& rates, const GoesOn& goesOn) {
    return Reader(rates).read(days, goesOn);
}

SalesBookRows summarize(const SalesBookRows& documents, SummedBy groups) {
    const bool byRegister = groups == SummedBy::dayAndRegister;
    const auto groupOf = [byRegister](const SalesBookRow& row) {
        return std::tuple(row.date, byRegister ? std::string_view(row.cashRegister.str()) : "", row.documentClass);
    };
    // Sorting by group first puts the documents of a group next to each other, so a change of
    // group is enough to start a new sum. Inside a group they go by number as text, which works
    // because of the leading zeros: "0000000099" comes before "0000000100".
    const auto order = [&](const SalesBookRow& row) {
        return std::pair(groupOf(row), std::string_view(row.number.str()));
    };
    SalesBookRows sums;
    for (const SalesBookRow* const document : sortedBy(documents, order)) {
        // The first document of a group gives the number, and no later one replaces it. The
        // assignments below overwrite their fields each time, so lastNumber, controlNumber and the
        // details of the register come from the last document. Date, class and register have to be
        // set because groupOf() compares the next document with them.
        if (sums.empty() || groupOf(sums.back()) != groupOf(*document)) sums.emplace_back().number = document->number;
        SalesBookRow& sum = sums.back();
        sum.date = document->date;
        sum.documentClass = document->documentClass;
        sum.lastNumber = document->number;
        sum.controlNumber = document->controlNumber;
        sum.taxpayers += document->taxpayers;
        sum.consumers += document->consumers;
        sum.withheld += document->withheld;
        if (!byRegister) continue;
        sum.cashRegister = document->cashRegister;
        sum.printerModel = document->printerModel;
        sum.printerSerial = document->printerSerial;
        sum.zNumber = document->zNumber;
    }
    if (sums.empty()) sums.emplace_back();
    return sums;
}

std::string tenDigits(std::string_view text) {
    // "  00123-A" loses its spaces, its zeros and the "-A" and becomes "0000000123". More than ten
    // digits are kept whole, and a text that is empty or has no digit after its spaces gives ten
    // zeros. min() is needed where nothing is found, because remove_prefix must not get more than
    // the size.
    constexpr std::size_t width = 10;
    text.remove_prefix(std::min(text.find_first_not_of(' '), text.size()));
    text.remove_prefix(std::min(text.find_first_not_of('0'), text.size()));
    text = text.substr(0, text.find_first_not_of("0123456789"));
    return std::string(width - std::min(width, text.size()), '0').append(text);
}

}  // namespace shop::reports
