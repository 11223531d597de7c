/*
 * Checks the shared texts with failures built by hand, then looks for the technical detail in the
 * log, which the user's sentence leaves out.
 */
#include "data/company/texts.h"

#include <gtest/gtest.h>

#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/store/connection.h"

namespace shop {

TEST(Texts, AFailureIsToldInTheUsersWords) {
    const qv::DbError duplicate(qv::Fail::duplicate, "Ya existe", "UNIQUE constraint failed: CFZONA.CODZON");
    EXPECT_EQ(texts::failure("Agregando zona", duplicate), "Agregando zona. Error: Creación de claves duplicadas");
    EXPECT_NE(host::readFile(host::configFolder() / "Quorvis.log")->find("CFZONA.CODZON"), std::string::npos);
    const qv::DbError lost(qv::Fail::lost, "Se perdió la conexión. Revise la red.");
    EXPECT_EQ(texts::reason(lost), "Se perdió la conexión. Revise la red.");
    EXPECT_EQ(texts::reason(std::runtime_error("No hay papel")), "No hay papel");
    // 12345 isn't in the table, so it gets the general text of 90.
    EXPECT_STREQ(texts::error(12345), texts::error(90));
    EXPECT_STREQ(texts::upperMonth(12), "DICIEMBRE");
    // 28 December 2026 is a Monday, weekday 1.
    EXPECT_STREQ(texts::weekday(qv::Date(2026, 12, 28).weekday()), "Lunes");
}

}  // namespace shop
