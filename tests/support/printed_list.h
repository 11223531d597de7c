#pragma once
#include <algorithm>
#include <memory>
#include <string>
#include <tuple>
#include <utility>
#include <vector>

#include "data/company/session.h"
#include "reports/report_run.h"
#include "runtime/testing/scripted_user.h"
#include "tests/support/paper.h"

namespace tests {

/** A shipped list, printed and read back. */
class PrintedList {
  public:
    using Cells = std::vector<std::string>;
    using Values = std::vector<std::pair<std::string, qv::Value>>;

    /**
     * Its windows propose the days. `clicks` go through them: captions of buttons and boxes, "Esc" for the
     * key, or a text that is typed after "=".
     */
    PrintedList(const std::string& format, shop::reports::DateRange days, const std::vector<std::string>& clicks,
                Values values = {}) {
        const auto paper = std::make_shared<PageText>();
        shop::reports::PrintRequest request;
        request.file = shop::reports::formatFile({}, format);
        request.output = paper;
        request.values = std::move(values);
        request.values.insert(request.values.end(), {{"FechaDesde", days.from}, {"FechaHasta", days.to}});
        const auto period = std::pair(shop::glo->fecprodes, shop::glo->fecprohas);
        shop::glo->fecprodes = days.from, shop::glo->fecprohas = days.to;
        ui::play([&] { shop::reports::runReport({}, request); },
                 [&](ui::User& u) {
                     for (const std::string& caption : clicks) {
                         told += u.message();
                         if (caption == "Esc")
                             u.press(ui::key::Esc);
                         else if (caption.starts_with('='))
                             u.type(caption.substr(1));
                         else
                             u.click(caption);
                     }
                 });
        std::tie(shop::glo->fecprodes, shop::glo->fecprohas) = period;
        text = paper->text;
        split();
    }

    /** What follows the label in the last row that begins with it; nothing when there is none. */
    Cells after(const std::string& label) const {
        const auto found = std::find_if(rows.rbegin(), rows.rend(), [&](const Cells& row) { return row[0] == label; });
        return found == rows.rend() ? Cells() : Cells(found->begin() + 1, found->end());
    }

    std::string text;
    std::vector<Cells> rows;
    std::string told;  // in messages

  private:
    void split() {
        rows.emplace_back().emplace_back();
        for (const char letter : text)
            if (letter == '\n')
                rows.emplace_back().emplace_back();
            else if (letter == '\t')
                rows.back().emplace_back();
            else
                rows.back().back() += letter;
    }
};

}  // namespace tests
