/*
 * Keeps the last control key of each document kind in a table of its own, updating the kind's row
 * or inserting the first; kind 0 or a missing station store does nothing and reads as empty.
 */
#include "data/documents/last_document.h"

#include "data/tables/tempultdocumento.h"
#include "runtime/store/records.h"

namespace shop {

void rememberLastDocument(std::uint8_t kind, const std::string& control) {
    if (!kind || !qv::stores().station) return;
    try {
        TEMPULTDOCUMENTO ult;
        ult.coddoc = kind;
        const bool known = qv::get(ult);
        // Set after the lookup, since that fills the record with the stored key.
        ult.control = control;
        if (known)
            qv::update(ult);
        else
            qv::insert(ult);
    } catch (const qv::DbError& error) { qv::logError("Último documento", error); }
}

std::string lastDocument(std::uint8_t kind) {
    TEMPULTDOCUMENTO ult;
    ult.coddoc = kind;
    return kind && qv::stores().station && qv::get(ult) ? ult.control.str() : std::string();
}

}  // namespace shop
