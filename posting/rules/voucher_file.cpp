/*
 * Writes vouchers as text in fixed columns and keeps running totals of them. GrabarCabecera()
 * draws a number and stores it with the date, and GrabarLinea() repeats both on each line, so a
 * header must come before its lines. deliver() comes last, as it completes the file before copying
 * it. Errors get the user's words put in front on their way out.
 */
#include "posting/rules/voucher_file.h"

#include <algorithm>

#include "data/company/numbers.h"
#include "runtime/host/folders.h"
#include "runtime/values/picture.h"

namespace shop::posting {

namespace {

constexpr auto notCopied = "Error copiando archivo txt en datos de contabilidad Error: ";

/** Puts these words before the reason of a failure. */
template <class Work>
void explainFailure(const char* words, Work work) {
    // Only qv::Error is reworded, and its detail is kept; other exceptions pass unchanged.
    try {
        work();
    } catch (const qv::Error& error) { throw qv::Error(words + std::string(error.what()), error.detail); }
}

std::string filledLeft(const std::string& text, std::size_t width, char fill) {
    // A text longer than `width` stays whole, since std::min keeps the subtraction from wrapping:
    // 7 in width 4 gives "0007", 12345 stays "12345".
    return std::string(width - std::min(width, text.size()), fill) + text;
}

std::string zeroFilled(std::int64_t number, std::size_t width) {
    return filledLeft(std::to_string(number), width, '0');
}

/** The sign follows the digits. */
std::string amountField(const Money& amount) {
    return filledLeft(qv::abs(amount).text(), 19, ' ') + (amount < 0 ? "-" : " ");
}

}  // namespace

std::string voucherFileName(qv::Date from) {
    return "Contab" + std::to_string(from.month()) + std::to_string(from.year()) + ".Txt";
}

VoucherFile::VoucherFile(const std::string& name) : path_(host::programFolder() / name) {
    // The file is an optional member so that it can be opened here, where a failure gets its
    // message.
    explainFailure("Error: Creando Archivo de Texto. Error : ", [&] { file_.emplace(path_); });
}

void VoucherFile::GrabarCabecera(const Pass& pass, qv::Date date) {
    explainFailure("Error: Leyendo Empresa en crear header. Error : ",
                   [&] { number_ = zeroFilled(nextNumber(&ParameML::preauto), 8); });
    date_ = qv::show(date, "d06");
    host::ColumnLine header;
    header.put(1, 8, number_).put(9, 10, date_).put(19, 40, pass.description);
    header.put(59, 2, zeroFilled(pass.voucherType, 2));
    explainFailure("Error: Agregando Registro 1. Error : ", [&] { file_->add(header); });
    ++totals_.vouchers;
}

void VoucherFile::GrabarLinea(const VoucherLine& line, const std::string& description, const std::string& document) {
    host::ColumnLine text;
    text.put(1, 8, number_).put(9, accountWidth, line.account).put(29, 40, line.text).put(69, 40, description);
    text.put(149, 10, document).put(159, 10, date_).put(169, thirdPartyWidth, line.thirdParty);
    text.put(184, 20, amountField(line.amount)).put(204, 4, zeroFilled(line.costCentre, 4));
    explainFailure("Error: Agregando Registro 2. Error : ", [&] { file_->add(text); });
    ++totals_.lines;
    // The comparison adds 1 or 0. Credits are summed without their sign, so both totals can be
    // compared directly.
    totals_.withoutAccount += qv::clip(line.account).empty();
    (line.amount < 0 ? totals_.credits : totals_.debits) += qv::abs(line.amount);
}

std::filesystem::path VoucherFile::deliver(const std::filesystem::path& folder) {
    const std::filesystem::path copy = folder / path_.filename();
    explainFailure("Error: Agregando Registro 2. Error : ", [&] { file_->complete(); });
    explainFailure(notCopied, [&] { host::copyWhole(path_, copy); });
    return copy;
}

}  // namespace shop::posting
