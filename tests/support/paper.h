#pragma once
#include <memory>
#include <regex>
#include <string>

#include "reports/reports.h"
#include "runtime/print/pages.h"

namespace tests {

/** Takes what is printed, and keeps the text of its pages. */
struct PageText final : print::Output {
    void end(const std::shared_ptr<const print::Pages>& pages, const print::Request&) override {
        for (std::size_t page = 0; page < pages->size(); ++page) text += pages->lines(page) + "\n";
    }
    std::string text;
};

}  // namespace tests

/** The text of an invoice as this format prints it. */
inline std::string printed(const std::string& control, const char* format) {
    const auto paper = std::make_shared<tests::PageText>();
    shop::reports::PrintRequest request;
    request.file = shop::reports::formatFile({}, format);
    request.documents = {control};
    request.settled = true;
    request.output = paper;
    shop::reports::runReport("Formatos_Factura", request);
    return paper->text;
}

inline qv::Number amountIn(std::string text) {
    std::erase(text, ',');
    return qv::Number::of(text);
}

/** The amount that follows this word; -1 when there is none. */
inline qv::Number amountAfter(const std::string& word, const std::string& text) {
    std::smatch found;
    return std::regex_search(text, found, std::regex("\\s" + word + "\\s+([0-9,.]+)\n")) ? amountIn(found.str(1)) : -1;
}
