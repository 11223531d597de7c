#pragma once
#include <filesystem>
#include <fstream>
#include <memory>

#include "reports/reports.h"
#include "runtime/print/preview/paint.h"

/** A paper as a file, and its first page as a picture. */
struct Paper : print::Output {
    explicit Paper(std::filesystem::path picture) : picture(std::move(picture)) {}
    void end(const std::shared_ptr<const print::Pages>& pages, const print::Request&) override {
        std::ofstream(std::filesystem::path(picture).replace_extension(".pdf"), std::ios::binary) << print::pdf(*pages);
        std::ofstream(picture, std::ios::binary) << print::png(*pages, 0, 130);
    }
    std::filesystem::path picture;
};
