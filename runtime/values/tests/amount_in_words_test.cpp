/*
 * Checks the Spanish wording of amounts from zero up to billones, which are millions of millions
 * here. The amounts are written as texts, so their digits do not pass through a double.
 */
#include "runtime/values/amount_in_words.h"

#include <gtest/gtest.h>

TEST(Words, AmountsAsChequesSayThem) {
    // Zero gives no words at all, and an amount below one gives its cents alone. Thousands are
    // counted again within the millions: 1001000000.01 has 1001 of them, "Un Mil Un Millones".
    const std::pair<const char*, const char*> cases[] = {
        {"0", ""},
        {"0.75", "75/100"},
        {"1", "Uno con 00/100"},
        {"11", "Once con 00/100"},
        {"100", "Cien con 00/100"},
        {"101.05", "Ciento Uno con 05/100"},
        {"121", "Ciento Veinte y Uno con 00/100"},
        {"1000", "Un Mil con 00/100"},
        {"1234.50", "Un Mil Doscientos Treinta y Cuatro con 50/100"},
        {"21000", "Veinte y Un Mil con 00/100"},
        {"1000000", "Un Millon con 00/100"},
        {"2000016", "Dos Millones Dieciseis con 00/100"},
        {"1001000000.01", "Un Mil Un Millones con 01/100"},
        {"123456789012345.67",
         "Ciento Veinte y Tres Billones Cuatrocientos Cincuenta y Seis Mil Setecientos Ochenta y Nueve Millones Doce "
         "Mil "
         "Trescientos Cuarenta y Cinco con 67/100"},
    };
    for (const auto& [amount, words] : cases) EXPECT_EQ(qv::amountInWords(qv::Number::of(amount)), words) << amount;
}
