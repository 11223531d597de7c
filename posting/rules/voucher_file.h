#pragma once
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>

#include "posting/rules/voucher_rules.h"
#include "runtime/host/column_file.h"

namespace shop::posting {

inline constexpr std::size_t accountWidth = 20, thirdPartyWidth = 15;

/** "Contab32024.Txt" for any day of March 2024. */
std::string voucherFileName(qv::Date from);

struct VoucherTotals {
    std::int64_t vouchers = 0, lines = 0, withoutAccount = 0;
    Money debits, credits;
};

/**
 * The file of vouchers; docs/contabilidad.md tells its columns. It grows in the program folder, and nothing of it reaches
 * the accounting program before deliver(). Failures are thrown as qv::Error, with the whole message for the user.
 */
class VoucherFile {
  public:
    explicit VoucherFile(const std::string& name);

    /** Begins a voucher with the company's next voucher number. All its lines carry this date. */
    void GrabarCabecera(const Pass& pass, qv::Date date);
    void GrabarLinea(const VoucherLine& line, const std::string& description, const std::string& document);
    /** Completes the file and copies it into the folder. Answers the copy. */
    std::filesystem::path deliver(const std::filesystem::path& folder);

    const VoucherTotals& totals() const { return totals_; }

  private:
    const std::filesystem::path path_;
    std::optional<host::ColumnFile> file_;
    std::string number_, date_;
    VoucherTotals totals_;
};

}  // namespace shop::posting
