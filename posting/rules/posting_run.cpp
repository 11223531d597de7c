/*
 * Turns the documents of one posting group into vouchers in a file and gathers what is wrong with
 * them. write goes through the group's passes; each reads bank movements or stored documents and
 * hands their lines to post, which writes them and then checks them. deliver comes after write and
 * hands the file over to the data folder.
 */
#include "posting/rules/posting_run.h"

#include <algorithm>
#include <utility>

#include "data/company/company.h"
#include "runtime/host/folders.h"
#include "runtime/values/picture.h"

namespace shop::posting {

namespace {

// Limits the list only; the count goes on, so 5001 problems give 5000 entries and a count of 5001.
constexpr std::size_t mostProblems = 5000;

ParameML readCompany() {
    try {
        return company();
    } catch (const qv::Error& error) {
        throw qv::Error("Error: Leyendo Empresa. Error : " + std::string(error.what()), error.detail);
    }
}

/** Tells the first code that the file would cut, so that its amount would land on another account. */
std::string tellCutCode(const std::vector<VoucherLine>& lines) {
    const auto isCut = [](const std::string& code, std::size_t width) { return qv::length(qv::clip(code)) > width; };
    for (const VoucherLine& line : lines) {
        if (isCut(line.account, accountWidth))
            return "La cuenta " + line.account + " tiene más de " + std::to_string(accountWidth) + " caracteres.";
        if (isCut(line.thirdParty, thirdPartyWidth))
            return "El tercero " + line.thirdParty + " tiene más de " + std::to_string(thirdPartyWidth) +
                   " caracteres.";
    }
    // Empty means that nothing would be cut, and noteProblems relies on that.
    return {};
}

}  // namespace

std::filesystem::path deliveredFile(const PostingRequest& request) {
    return host::find(qv::clip(request.dataFolder)) / voucherFileName(request.from);
}

PostingRun::PostingRun(const PostingRequest& request)
    : request_(request), par_(readCompany()), file_(voucherFileName(request.from)) {}

// Stops at the first pass that returns false, so later passes are not begun.
bool PostingRun::write(const Progress& progress) {
    return std::ranges::all_of(passesOf(request_.group), [&](const Pass& pass) { return writePass(pass, progress); });
}

// Only the folder is passed on; the constructor named the file from the same start date as
// deliveredFile does.
std::filesystem::path PostingRun::deliver() { return file_.deliver(deliveredFile(request_).parent_path()); }

bool PostingRun::writePass(const Pass& pass, const Progress& progress) {
    // Each pass starts a voucher of its own.
    voucherBegun_ = false;
    if (pass.group == Group::banks)
        return readBankMovements(request_, [&](const BankMovement& movement, int percent) {
            const Movbanco& mov = movement.mov;
            if (!progress(pass, mov.referen, percent)) return false;
            post(pass, {mov.tiporef, mov.referen, mov.concepto, mov.fecha}, movement.lines);
            return true;
        });
    return readDocuments(request_, pass, [&](const StoredDocument& document, int percent) {
        const CpdocuML& cpd = document.cpd;
        // Asked before posting, so a cancel leaves this document out. Documents that are not
        // posted still count as progress.
        if (!progress(pass, cpd.numref, percent)) return false;
        if (isPosted(pass, cpd))
            post(pass, {cpd.tiptran, cpd.numref, cpd.descrip1, cpd.fecemis, lacksParty(pass, document, par_)},
                 voucherLines(pass, document, par_));
        return true;
    });
}

void PostingRun::post(const Pass& pass, const Source& source, const std::vector<VoucherLine>& lines) {
    // The header is written with the first source and takes its date; a pass that posts nothing
    // gets no header.
    if (!std::exchange(voucherBegun_, true)) file_.GrabarCabecera(pass, source.date);
    for (const VoucherLine& line : lines) file_.GrabarLinea(line, source.description, source.number);
    noteProblems(source, lines);
}

// The amounts of a source must add up to zero: 100, -60 and -40 balance, while 100 and -60 are
// reported as off by 40. Its lines are already in the file by then, and several reasons make one
// entry.
void PostingRun::noteProblems(const Source& source, const std::vector<VoucherLine>& lines) {
    Money difference;
    for (const VoucherLine& line : lines) difference += line.amount;
    std::string reason;
    if (difference) reason += "Descuadra por " + qv::show(qv::abs(difference), "n20.2") + ". ";
    if (source.lacksParty) reason += "Su cliente o proveedor no existe. ";
    reason += tellCutCode(lines);
    if (reason.empty()) return;
    ++problemCount_;
    if (problems_.size() < mostProblems) problems_.push_back({source.kind, source.number, qv::clip(reason)});
}

}  // namespace shop::posting
