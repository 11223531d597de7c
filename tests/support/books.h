/*
 * Runs the posting of March 2026 into a folder of its own and turns the resulting fixed-width
 * voucher file back into records that tests can compare. A test calls setUp() first, so that the
 * company record points to that folder and has recognisable account names, then post(), which
 * writes, delivers and reads the file in one go. The result holds headers, entries and the
 * problems the run reported, with helpers to list a document, add up an account or find what does
 * not balance.
 */
#pragma once
#include <gtest/gtest.h>

#include <map>
#include <sstream>
#include <string>
#include <vector>

#include "data/company/company.h"
#include "posting/rules/posting_run.h"
#include "runtime/host/encoding.h"
#include "runtime/host/files.h"
#include "runtime/store/records.h"
#include "tests/system/system.h"

namespace tests {

using Lines = std::vector<std::string>;

/** The accounting program's side: its data folder, and the voucher file read back by its columns. */
class Books {
  public:
    using Group = shop::posting::Group;

    // read() fills this by position, so the order of the members must match the order of its
    // fields there.
    struct Entry {
        std::string voucher, account, text, description, document, date, thirdParty;
        shop::Money amount;
        std::string costCentre;
    };
    struct Posted {
        Lines headers, problems;
        std::vector<Entry> entries;

        /** "account|concept|third party|amount" for each line of a document. */
        Lines of(const std::string& document) const {
            Lines lines;
            for (const Entry& e : entries)
                if (e.document == document)
                    lines.push_back(e.account + "|" + e.text + "|" + e.thirdParty + "|" + e.amount.text());
            return lines;
        }
        // Signed, so opposite entries cancel out; zero if the account has no entries.
        shop::Money sum(const std::string& account) const {
            shop::Money total;
            for (const Entry& e : entries)
                if (e.account == account) total += e.amount;
            return total;
        }
        // Sums by voucher and document together, so the same document number in two vouchers is
        // kept apart. Entries of 100.00 and -99.99 are reported with 0.01; an empty list means
        // that all balance.
        Lines unbalanced() const {
            std::map<std::string, shop::Money> sums;
            for (const Entry& e : entries) sums[e.voucher + " " + e.document] += e.amount;
            Lines found;
            for (const auto& [document, sum] : sums)
                if (sum) found.push_back(document + " " + sum.text());
            return found;
        }
    };

    /** Each account of the company is named after its field: "VENIMP" for CTAVENIMP. */
    void setUp(bool permanentInventory, bool generalAccounts) const {
        ParameML par = shop::company();
        for (const qv::Column& column : par.table().columns)
            if (std::string_view(column.name).starts_with("CTA")) par.field(column.name).write(column.name + 3);
        par.rutacontab = par.rutadatoscontab = host::fromPath(folder.path);
        par.idimpuesto = "IVA";
        par.idimpuesto2 = "LICOR";
        par.idimpuesto3 = "TUR";
        par.usainvper = permanentInventory;
        par.usacxcgen = par.usacxpgen = generalAccounts;
        qv::update(par);
    }

    shop::posting::PostingRequest march(Group group) const {
        return {qv::Date(2026, 3, 1), qv::Date(2026, 3, 31), group, true, {}, host::fromPath(folder.path)};
    }
    std::filesystem::path file() const { return folder.path / "Contab32026.Txt"; }

    Posted post(Group group) const { return post(march(group)); }
    static Posted post(const shop::posting::PostingRequest& request) {
        shop::posting::PostingRun run(request);
        // The callback answers true each time, so it never asks the run to stop.
        EXPECT_TRUE(run.write([](auto&&...) { return true; }));
        Posted posted = read(run.deliver());
        for (const auto& problem : run.problems())
            posted.problems.push_back(problem.kind + " " + problem.number.str() + ": " + problem.reason.str());
        return posted;
    }

    static Posted read(const std::filesystem::path& file) {
        Posted posted;
        std::istringstream in(host::readFile(file).value());
        for (std::string line; std::getline(in, line);) {
            const auto field = [&](std::size_t column, std::size_t width) {
                // Cut before the conversion, because columns count the bytes of the file, and an
                // accented letter takes two in UTF-8.
                return host::toUtf8(qv::clip(line.substr(column - 1, width)));
            };
            EXPECT_EQ(line.back(), '\r');
            // getline leaves the carriage return on, so a header is 60 characters plus one, and an
            // entry 207 plus one.
            if (line.size() == 61) {
                posted.headers.push_back(field(1, 8) + " " + field(9, 10) + " " + field(19, 40) + " " + field(59, 2));
                continue;
            }
            EXPECT_EQ(line.size(), 208u) << line;
            const std::string digits = field(184, 19);
            // Takes what follows the last space; without a space, rfind gives npos, and adding 1
            // wraps to 0, the whole field.
            const qv::Number amount = qv::Number::of(digits.substr(digits.rfind(' ') + 1));
            // The sign stands after the digits, in column 203, which is index 202.
            posted.entries.push_back({field(1, 8), field(9, 20), field(29, 40), field(69, 80), field(149, 10),
                                      field(159, 10), field(169, 15), line[202] == '-' ? -amount : amount,
                                      field(204, 4)});
        }
        return posted;
    }

    const Folder folder;
};

}  // namespace tests
