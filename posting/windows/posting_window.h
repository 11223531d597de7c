#pragma once
#include <filesystem>
#include <optional>

#include "posting/rules/posting_run.h"

namespace shop::posting {

/** Asks for the dates and the group, posts them and asks for the transfer. True: a file was delivered. */
bool OPCIONESCONSOLIDAR_NEW();

struct Delivery {
    std::filesystem::path file;
    VoucherTotals totals;
};
/** Runs a posting with its wait window and its questions. Returns nothing if no file was delivered; the user knows why. */
[[nodiscard]] std::optional<Delivery> PROCESOCONSOLIDAR_NEW(const PostingRequest& request);

/** Asks the accounting product to take in the delivered file. False: it refused, and the user was told. */
[[nodiscard]] bool PASARCONSOLIDAR_SRC(const PostingRequest& request);

}  // namespace shop::posting
