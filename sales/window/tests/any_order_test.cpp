// What was said last of a return is stored, in whatever order the fields of its totals were entered.
#include "data/tables/tipostar.h"
#include "sales/window/returns/return_window.h"
#include "tests/support/restless_user.h"
#include "tests/support/returns.h"

using namespace ui;

namespace shop::sales::window {

namespace {

// Plays a return from a sale of ten P1 for a number of seeds, with a restless user who wanders
// through the fields listed here and in detail. The dice pick a refund and a split of the payment;
// the script says them in either order, passes over the fields after each, and saves. The whole
// script goes to expectTheSameStored as a callback, with the program that sells and opens the
// return.
const tests::Fields totals{
    {"Reembolso:", "Copias:", "Forma de pago"}, {"Reembolso:", "Copias:"}, {}, {"Reembolso:", "Copias:"}};
const tests::Fields detail{{"En Efectivo:", "En Cheque:", "En Tarjeta:", "Otro instrumento:", "Número:", "Tipo:"},
                           {"En Efectivo:"}};

class AnyOrder : public ReturnsTill {
  protected:
    AnyOrder() {
        TiposTar card;
        card.codtar = "DE", card.nombre = "Débito", card.funcion = 3;
        add(std::move(card));
    }
};
ON_BOTH_DATABASES(AnyOrder);

}  // namespace

TEST_P(AnyOrder, OfAReturnsTotalsStoresWhatWasSaidLast) {
    constexpr const char *refunds[] = {nullptr, "100", "0"},
                         *parts[] = {nullptr, "0\n0\n\n4111\nDE\n", "30\n0\n\n4111\nDE\n"};
    std::string number;
    const auto program = [&number] {
        changeCustomer([](ProCliML& pro) { pro.anticipos = 0; });
        number = sold({{"P1", 10}}, 116).numref.str();
        DevolucionCompras_Form(docSide::customer, 0);
    };
    tests::forSomeSeeds(8, [&](std::uint32_t seed, std::mt19937& dice) {
        // Drawn before the script starts, so its plays under one seed say the same values; nullptr
        // leaves that part unsaid.
        const char *const refund = tests::oneOf(refunds, dice), *const split = tests::oneOf(parts, dice);
        tests::expectTheSameStored(seed, program, [&](User& u, tests::RestlessUser& restless) {
            u.type(number + "\nMD\n\n");
            u.press(key::Alt + 'D');
            u.press(key::Esc);
            const std::string home = u.title();
            bool changed = false;  // the refund, after he has said how it is paid out
            const auto pass = [&] {
                restless.pass(totals);
                // Back at the opening title there is no payment detail to walk through or close.
                if (u.title() == home) return;
                restless.pass(detail);
                // While changed holds, the detail is left by Cancelar; pay() clears the flag
                // first, so its own pass accepts.
                restless.press(changed ? "Cancelar" : "Aceptar");
            };
            const auto pay = [&] {
                if (!split || !u.enabled("Forma de pago")) return;
                restless.press("Forma de pago");
                u.type(split);
                restless.pass(detail);
                restless.press("Aceptar");
                changed = false;
                pass();
            };
            const bool paysFirst = restless.strays();
            pass();
            if (paysFirst) pay();
            if (refund) {
                restless.say("Reembolso:", refund, "\t");
                changed = true;
                pass();
            }
            if (!paysFirst) pay();
            restless.press("Grabar");
            // A message is expected only when the refund was said after the last payment, as when
            // 100 follows the split; the payment is then said again before the second save.
            if (!u.message().empty()) {
                EXPECT_TRUE(changed) << u.message();
                u.answer("Aceptar");
                pay();
                restless.press("Grabar");
            }
            u.press(key::Esc);
        });
    });
}

}  // namespace shop::sales::window
