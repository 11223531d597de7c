#pragma once
#include <stdexcept>
#include <string>
#include <string_view>

namespace qv {

/** The base of our exceptions. what() is a Spanish sentence for the user, and `detail` is for the log only. */
struct Error : std::runtime_error {
    explicit Error(const std::string& text, std::string detail = {})
        : std::runtime_error(text), detail(std::move(detail)) {}
    /** A word or two that tell in the log what sort of error this is. */
    virtual std::string kindName() const { return "error"; }

    std::string detail;
};

/**
 * Writes a caught error to the log: where it happened, its kind, its text and the database's own words. Use it where the
 * error becomes a result; where it is shown at once, ui::showError does both.
 */
void logError(std::string_view where, const std::exception& error);

}  // namespace qv
