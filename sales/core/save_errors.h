#pragma once
#include <string>

#include "runtime/store/connection.h"
#include "sales/core/sale_settings.h"

namespace shop::sales {

/** The step that a save has reached. When it fails there, the cashier and the log are told so. */
struct Step {
    std::string told, logged;
    const char* wayOut = nullptr;  // when the database's own sentence refuses it

    static Step stock(SaleKind kind);
    static Step lines(SaleKind kind);
    static Step counter(SaleKind kind);
    static Step document(const char* what) { return {what, what}; }

    /** Adds a line to EroresVentas.txt, and returns the message for the cashier. */
    std::string failed(const qv::DbError& error, const std::string& control) const;
};

}  // namespace shop::sales
