#pragma once
#include <memory>
#include <string>

#include "reports/reports.h"
#include "runtime/print/pages.h"

/** The text of an invoice as this format prints it. */
inline std::string printed(const std::string& control, const char* format) {
    struct Paper : print::Output {
        void end(const std::shared_ptr<const print::Pages>& pages, const print::Request&) override {
            for (std::size_t page = 0; page < pages->size(); ++page) text += pages->lines(page) + "\n";
        }
        std::string text;
    };
    const auto paper = std::make_shared<Paper>();
    shop::reports::PrintRequest request;
    request.file = shop::reports::formatFile({}, format);
    request.documents = {control};
    request.settled = true;
    request.output = paper;
    shop::reports::runReport("Formatos_Factura", request);
    return paper->text;
}
