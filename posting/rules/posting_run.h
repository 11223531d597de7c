#pragma once
#include <cstdint>
#include <filesystem>
#include <functional>
#include <string>
#include <vector>

#include "posting/rules/stored_documents.h"
#include "posting/rules/voucher_file.h"

namespace shop::posting {

/** A document whose voucher lines an accountant should check: they do not balance, or an account is wrong. */
struct Problem {
    qv::Text<10> kind;
    qv::Text<30> number;
    qv::Text<150> reason;
};

/** Called before each document is posted, to show how far the run is. Returning false cancels it. */
using Progress = std::function<bool(const Pass& pass, const std::string& number, int percent)>;

/** Where the run of this request delivers its file. */
std::filesystem::path deliveredFile(const PostingRequest& request);

/**
 * One run, which writes the vouchers of a request and then delivers them. Failures are thrown as qv::Error. A run that
 * ends before deliver() leaves no file anywhere.
 */
class PostingRun {
  public:
    explicit PostingRun(const PostingRequest& request);

    /** False: it was cancelled. */
    [[nodiscard]] bool write(const Progress& progress);
    std::filesystem::path deliver();

    const VoucherTotals& totals() const { return file_.totals(); }
    /** The first 5000 problems. problemCount() counts all. */
    const std::vector<Problem>& problems() const { return problems_; }
    std::int64_t problemCount() const { return problemCount_; }

  private:
    /** What a voucher needs to know of a document or a bank movement besides its lines. */
    struct Source {
        std::string kind, number, description;
        qv::Date date;
        bool lacksParty = false;
    };
    bool writePass(const Pass& pass, const Progress& progress);
    void post(const Pass& pass, const Source& source, const std::vector<VoucherLine>& lines);
    void noteProblems(const Source& source, const std::vector<VoucherLine>& lines);

    const PostingRequest request_;
    const ParameML par_;
    VoucherFile file_;
    bool voucherBegun_ = false;
    std::vector<Problem> problems_;
    std::int64_t problemCount_ = 0;
};

}  // namespace shop::posting
