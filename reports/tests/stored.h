#pragma once
#include <functional>
#include <string>
#include <vector>
#include "data/tables/cpdocuml.h"
#include "runtime/print/report.h"
#include "runtime/store/connection.h"

namespace shop::reports {

/** Takes the pages instead of a printer. */
struct Caught final : print::Output {
    void end(const std::shared_ptr<const print::Pages>& all, const print::Request&) override { pages = all; }
    std::string text() const;  // of all pages
    /** Expects the texts of pages/FORMAT.txt. QUORVIS_PAGES=folder writes that file anew, and a picture into the folder. */
    void compareWithStored(const std::string& format) const;
    std::shared_ptr<const print::Pages> pages;
};

/** A company, a customer, products, and documents as a save leaves them. */
namespace stored {

struct Line {
    const char *product, *description;
    qv::Number quantity, price, rate;
    bool component = false;
};

const std::vector<Line>& goods();
void company(const std::string& logo = {});
/** With bases, taxes and total that agree; `change` has the last word on the header. */
std::string document(const char* kind, const char* number, const std::vector<Line>& lines,
                     const std::function<void(CpdocuML&)>& change = {});
/** All tables in the session's database, with the company. */
void shop(qv::Connection& connection, const std::string& logo = {});
/** Twenty lines at three rates, on credit. */
std::string invoice();
/** Five lines, paid in cash. */
std::string receipt();

}  // namespace stored

}  // namespace shop::reports
