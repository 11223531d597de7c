// What was said last is stored, in whatever order the fields of the totals were entered.
#include "sales/totals/tests/paying.h"
#include "tests/support/restless_user.h"

using namespace ui;

namespace shop::sales {

namespace {

using tests::oneOf;

// The second is shown by the test's program once TotalFac has returned, which is how accept()
// knows that the window has ended.
constexpr const char *paid = "Monto a pagar:", *over = "Guardado";

const tests::Fields totals{
    {"Descuento global:", "IVA Retenido:", paid, "Clasificador:", "Orden de compra:", "Nro. control factura:",
     "Fec. Emis/exped:", "Días vencimiento:", "Fecha vencimiento:", "Copias:"},
    {"Descuento global:", "Clasificador:", "Orden de compra:", "Fec. Emis/exped:"},
    {"IVA Retenido:", paid}};
const tests::Fields detail{
    {"Monto Anticipo:", "Base retención ISLR:", "Monto:", "Tipo Ret. ISLR.:", "En Efectivo:", "En Cheque:",
     "En Tarjeta:", "Otro instrumento:", "Número:", "Tipo:", "Banco:", "Monto a financiar:"},
    {"Monto Anticipo:", "En Efectivo:"}};
const tests::Fields bills{
    {"Nro. Giros o letras de cambio:", "Descripción:", "Fecha Emisión o expedición:", "Días de Vencimiento:",
     "1 er Vencimiento:", "Cobrador:", "Monto manejo:", "Monto interés:", "Monto Global:"},
    {"Nro. Giros o letras de cambio:"}};

/** What is typed into "Monto a pagar" and, unless it is null, into the parts that are asked for then. */
struct Means {
    // Null parts make pay() skip the window with the details altogether; any other text is typed
    // there, after which the bills are planned, the fields passed and the window accepted.
    const char *amount, *parts;
    // The test sets up the customer and the bills for one kind per round, so both payments of a
    // round must be of the same kind.
    enum : std::uint8_t { plain, advanceAndTax, inBills } kind = plain;  // the customer withholds that tax
};

/** What a clerk says of a document. Null: nothing, so that what is proposed stands. */
struct Terms {
    const char *discount, *withheld;
    Means means, before;  // he may change his mind
    const char* days;
};

// Enters the same terms in an order that the restless user decides, and pays again where the
// window may demand it. It keeps a reference to the terms, so they must outlive it.
class Clerk {
  public:
    // Has to be made while the window of the totals is in front: its title is kept as the place to
    // which the other methods return.
    Clerk(User& user, tests::RestlessUser& restless, const Terms& terms)
        : u_(user), restless_(restless), terms_(terms), home_(u_.title()) {}

    void sell() {
        // Drawn once and kept, so that exactly one of the two payments with the final means takes
        // place, before or after the discount and the withholding.
        const bool paysFirst = restless_.strays();
        pass();
        // The earlier idea is entered before the final means in either order, so it must leave no
        // trace in what is stored.
        if (restless_.strays()) pay(terms_.before);
        if (paysFirst) pay(terms_.means);
        say("Descuento global:", terms_.discount);
        say("IVA Retenido:", terms_.withheld);
        if (!paysFirst) pay(terms_.means);
        pass();
        accept();
    }

  private:
    void pass() {
        restless_.pass(totals);
        leavePaid();
    }
    void backToTotals() {
        // Declines where it can: "No" goes before "Cancelar", and "Aceptar" is left for plain
        // messages. The limit of five keeps a window that will not close from holding the test
        // forever.
        for (int windows = 0; windows < 5 && u_.title() != home_; ++windows)
            restless_.press(u_.shows("No") ? "No" : u_.shows("Cancelar") ? "Cancelar" : "Aceptar");
    }
    /** Any other way than back asks for the parts of the payment. */
    void leavePaid() {
        backToTotals();
        if (u_.focus() == paid) u_.press(key::Up);
    }
    void say(const char* field, const char* text) {
        if (!text) return;
        restless_.say(field, text);
        leavePaid();
        pass();
    }
    // Ends back in the totals, with a fresh record of the total and of the fields entered, against
    // which accept() judges a later question.
    void pay(const Means& means) {
        restless_.say(paid, means.amount);
        if (means.parts) {
            u_.type(means.parts);
            // Does nothing unless the window of the bills is in front, so it can be called both
            // here and after the passing.
            planBills();
            restless_.pass(detail);
            planBills();  // where he has passed their amount
            restless_.press("Aceptar");
        }
        demand(u_.title() == home_);
        if (terms_.days && u_.shows("Días vencimiento:")) restless_.say("Días vencimiento:", terms_.days);
        // Must come after the typing above, which enters the amount to pay itself; otherwise
        // accept() would excuse any question.
        restless_.entered.clear();
        total_ = u_.value("Total general:");
    }
    void planBills() {
        if (u_.title() != "Emisión giros o letras de cambio") return;
        restless_.pass(bills);
        restless_.press("Aceptar");
    }
    void demand(bool right) {
        // The exception ends the script on the spot and names the window and message at which it
        // got stuck.
        if (!right) throw qv::Error(u_.title() + ": " + u_.message());
    }
    /** The window may ask again how it is paid, but only if the total is another one, or that field was entered again. */
    void accept() {
        for (int times = 0; times < 3; ++times) {
            // Read before the button is pressed, as the press may open another window or change
            // what is shown.
            const bool mayAsk = restless_.entered.contains(paid) || u_.value("Total general:") != total_;
            restless_.press("Aceptar");
            if (u_.message() == over) return u_.answer("Aceptar");
            demand(mayAsk);
            backToTotals();
            pay(terms_.means);
        }
    }

    User& u_;
    tests::RestlessUser& restless_;
    const Terms& terms_;
    const std::string home_;
    std::string total_;  // when it was paid
};

class AnyOrder : public Paying {};
ON_BOTH_DATABASES(AnyOrder);

}  // namespace

TEST_P(AnyOrder, OfTheTotalsStoresWhatWasSaidLast) {
    constexpr SaleKind kinds[] = {SaleKind::invoice, SaleKind::invoice, SaleKind::deliveryNote,
                                  SaleKind::quote,   SaleKind::order,   SaleKind::returned};
    constexpr const char *discounts[] = {nullptr, "5%", "10", "0"}, *withheld[] = {nullptr, "7.5", "50%"},
                         *days[] = {nullptr, "45"};
    // The parts are keystrokes, field by field. "0\n0\n\n4111\nDE\n" gives no cash and no cheque,
    // leaves the proposed rest on the card, then gives its number and kind. A leading "s" answers
    // yes to the question about the advance.
    constexpr Means means[] = {{"", ""},
                               {"0", nullptr},
                               {"100", ""},
                               {"300", ""},
                               {"", "0\n0\n\n4111\nDE\n"},
                               {"", "0\n\n778\n\nB1\n"},
                               {"", "50\n0\n\n4111\nDE\n"},
                               {"100", "0\n0\n\n4111\nDE\n"},
                               {"", "s20\n\n1\nR1\n0\n0\n\n4111\nDE\n", Means::advanceAndTax},
                               {"100", "s20\n50\n1\nR1\n", Means::advanceAndTax},
                               {"",
                                "0\n0\n0\n0\n0\n \n\n"                 // nothing but bills
                                "2\n\n\n30\n31/03/2026\nV1\n4\n6\n\n"  // two, with charges
                                "\n02/04/2026\n\n",                    // the first is due later
                                Means::inBills}};
    tests::forSomeSeeds(8, [&](std::uint32_t seed, std::mt19937& dice) {
        // Entries in braces are evaluated from left to right, so a seed draws the same terms
        // whatever the compiler.
        Terms terms{oneOf(discounts, dice), oneOf(withheld, dice), oneOf(means, dice), {}, oneOf(days, dice)};
        // Ends, because the list holds at least the entry already drawn. For bills there is one
        // entry, so both payments are then alike.
        do terms.before = oneOf(means, dice);
        while (terms.before.kind != terms.means.kind);
        const SaleKind kind = terms.means.kind == Means::plain ? oneOf(kinds, dice) : SaleKind::invoice;
        const bool usualDiscount = dice() % 2;
        dct->girfac = terms.means.kind == Means::inBills;
        const auto program = [&] {
            // Each setting is written in both its states, so that nothing of the round before
            // remains with the customer.
            customer([&](ProCliML& pro) {
                pro.conespecial = true, pro.porretimp = 75;
                pro.pormaxdesglo = 10, pro.aplicadstofac = usualDiscount;
                pro.calcimpuesto = terms.means.kind == Means::advanceAndTax, pro.porret = 2;
                pro.anticipos = pro.calcimpuesto ? 50 : 0;
            });
            Draft document(kind, rules());
            write(document);
            TotalFac(document);
            message(over);
        };
        tests::expectTheSameStored(seed, program, [&](User& u, tests::RestlessUser& r) { Clerk(u, r, terms).sell(); });
    });
}

/** Who goes back to "Monto pagado" begins the payment anew. */
TEST_P(AnyOrder, OfTheShortTotalsStoresWhatWasSaidLast) {
    const tests::Fields fields{{"Monto pagado:", "Efectivo:", "Cheque:", "Tarjeta:", "Cambio cliente"},
                               {"Descuento global:", "Monto pagado:"}};
    constexpr const char* discounts[] = {nullptr, "5%", "10"};
    // None of the parts may be null here, as they are typed without a check.
    constexpr Means means[] = {{"", ""}, {"300", ""}, {"", "0\n"}, {"", "0\n0\n"}, {"", "50\n0\n"}};
    customer([](ProCliML& pro) { pro.pormaxdesglo = 10; });
    tests::forSomeSeeds(8, [&](std::uint32_t seed, std::mt19937& dice) {
        const char* const discount = oneOf(discounts, dice);
        const Means way = oneOf(means, dice);
        const auto program = [] {
            SaleRules till = rules();
            till.till = true;
            Draft document(SaleKind::invoice, till);
            write(document);
            Totalfaccorto(document);
        };
        tests::expectTheSameStored(seed, program, [&](User& u, tests::RestlessUser& restless) {
            const std::string home = u.title();
            if (discount) restless.say("Descuento global:", discount);
            // Passing the fields may enter the amount paid once more, which discards the parts.
            // The payment is then typed again, until a pass leaves that field alone.
            do {
                restless.say("Monto pagado:", way.amount);
                u.type(way.parts);
                restless.entered.clear();
                restless.pass(fields);
                if (u.title() != home) restless.press("Salir");
            } while (restless.entered.contains("Monto pagado:"));
            restless.press("Grabar");
        });
    });
}

}  // namespace shop::sales
