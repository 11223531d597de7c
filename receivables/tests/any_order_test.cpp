// What was said last is stored, in whatever order the fields of the receivables' windows were entered.
#include "receivables/tests/office.h"
#include "receivables/windows/procedures.h"
#include "tests/support/restless_user.h"

using namespace ui;

namespace shop::receivables {

using tests::oneOf;

namespace {

// The message with which the test programs end. listen() stops at it and leaves it standing, so
// that the test itself answers it after the Collector is done.
constexpr auto over = "Guardado";

/** What is typed into a field, and into those that follow it. */
struct Saying {
    const char *field, *text;
};

/** Fills in a window and accepts. He says the `money` again if the window asks for that, since the amount has changed. */
class Collector {
  public:
    // Takes the title of this moment as home, so a Collector must be made while the window itself
    // is in front. Without `money` nothing is typed into the cash field, and paysFirst_ stays
    // false.
    Collector(User& user, tests::RestlessUser& restless, const tests::Fields& fields, const char* money = nullptr)
        : u_(user), restless_(restless), fields_(fields), money_(money), home_(u_.title()) {}

    // Types the amounts and the money in one of two orders. Whoever pays first has typed the money
    // before the amounts were final, so the window may ask about it; then the money is typed anew
    // and accepted again. Whoever pays last must get through without any question.
    void fillIn(const std::vector<Saying>& sayings) {
        paysFirst_ = money_ && restless_.strays();
        if (paysFirst_) say({"En Efectivo:", money_});
        for (const Saying& one : sayings) say(one);
        // With no money this does nothing, since say() returns at once for a null text.
        if (!paysFirst_) say({"En Efectivo:", money_});
        if (!asked_) accept();
        // Not an else of the line above: accept() listens too, and may be what sets asked_.
        if (asked_) payAnew(), accept();
    }

  private:
    // A null text leaves the field as the window proposes it. It listens twice, because both the
    // typing and the wandering through other fields can bring up a question.
    void say(const Saying& one) {
        if (!one.text) return;
        restless_.say(one.field, one.text);
        listen();
        restless_.pass(fields_);
        listen();
    }
    /** Whoever pays first may be asked what is missing, or what for. */
    void listen() {
        // Gives up after five windows, so that one that keeps coming back cannot hang the test.
        // Any title other than home counts as a question, except when the closing message is up.
        for (int windows = 0; windows < 5 && u_.title() != home_ && u_.message() != over; ++windows) {
            if (!paysFirst_) throw qv::Error(u_.title() + ": " + u_.message());
            restless_.story += "  is told: " + u_.title() + " " + u_.message() + "\n";
            asked_ = true;
            // A box with a message is confirmed; a window without one is left with Esc.
            u_.press(u_.message().empty() ? key::Esc : key::Enter);
        }
    }
    // Clears the other two ways of paying first, so that what is missing falls on cash, and then
    // types the whole money from the cash field on. With both flags cleared, a further question
    // makes listen() throw instead of being answered.
    void payAnew() {
        restless_.say("En Tarjeta:", "0");
        restless_.say("Otro instrumento:", "0");
        listen();  // if something is missing now, the window proposes all of it in cash
        restless_.say("En Efectivo:", money_);
        asked_ = paysFirst_ = false;
    }
    void accept() {
        restless_.press("Aceptar");
        listen();
    }

    User& u_;
    tests::RestlessUser& restless_;
    // Kept by reference, so the Fields must live as long as the Collector; the tests hold them in
    // a local variable.
    const tests::Fields& fields_;
    const char* const money_;
    const std::string home_;
    bool paysFirst_ = false, asked_ = false;
};

class AnyOrder : public Office {};
ON_BOTH_DATABASES(AnyOrder);

// Each line break goes on to the next field. "30\n0\n\n4111\nVISA\n" is 30 in cash, then 0, an
// empty answer, 4111 and VISA in the fields that follow. The null leaves the proposal of the
// window untouched.
constexpr const char* moneyTyped[] = {nullptr, "0\n0\n\n4111\nVISA\n", "0\n\n77\n\nB1\n", "30\n0\n\n4111\nVISA\n"};

}  // namespace

// The dice for amounts, money and options are thrown before the program and the user are built.
// However often a seed is run, what is said stays the same, and only the order of saying it can
// differ.
TEST_P(AnyOrder, OfAReceiptStoresWhatWasSaidLast) {
    tests::Fields fields{{"Monto Anticipo:", "Base imponible:", "Retención ISLR:", "Tipo:", "IVA retención:",
                          "Otra N/C 1:", "Motivo:", "En Efectivo:", "En Cheque:", "En Tarjeta:", "Otro instrumento:",
                          "Número:", "Cobrador:", "Descripción:", "Emisión:", "Copias:", "Clasificador de documento:"}};
    constexpr const char *bases[] = {nullptr, "40"}, *taxes[] = {nullptr, "1", "2%"}, *vats[] = {nullptr, "6", "75%"},
                         *notes[] = {nullptr, "5"}, *advances[] = {nullptr, "20"};
    tests::forSomeSeeds(6, [&](std::uint32_t seed, std::mt19937& dice) {
        const bool withholds = dice() % 2, hasAdvances = dice() % 2;
        // Which fields come under `first` depends on whether there are advances, so this is set
        // for each seed, and `fields` is not const here as it is in the other tests.
        fields.first = {hasAdvances ? "Monto Anticipo:" : "Base imponible:", "En Efectivo:"};
        const char* const base = oneOf(bases, dice);
        const std::vector<Saying> sayings{{"Monto Anticipo:", hasAdvances ? oneOf(advances, dice) : nullptr},
                                          {"Base imponible:", withholds ? base : nullptr},
                                          {"Retención ISLR:", withholds ? oneOf(taxes, dice) : nullptr},
                                          {"IVA retención:", oneOf(vats, dice)},
                                          {"Otra N/C 1:", oneOf(notes, dice)}};
        const char* const money = oneOf(moneyTyped, dice);
        const auto program = [&] {
            // Sets the customer inside the program, so that no run depends on the advances or tax
            // settings that the one before left in his row.
            changeCustomer([](ProCliML& pro) { pro.anticipos = 0, pro.calcimpuesto = false; });
            ProCliML pro = customer();
            pro.anticipos = hasAdvances ? 50 : 0;
            pro.calcimpuesto = withholds, pro.porret = 3;
            qv::update(pro);
            // 90 of the 116 that one piece costs with VAT, so the invoice is paid in part.
            totalpago(pro, {marked(invoice(1), 90)}, Receipt::payment);
            message(over);
        };
        tests::expectTheSameStored(seed, program, [&](User& u, tests::RestlessUser& restless) {
            if (hasAdvances) u.answer("Sí");
            if (withholds) restless.say("Tipo:", "SERV");  // without which the window leads back here
            restless.say("Descripción:", "Abono");
            Collector(u, restless, fields, money).fillIn(sayings);
            u.answer("Aceptar");
        });
    });
}

TEST_P(AnyOrder, OfAnAdvanceStoresWhatWasSaidLast) {
    const tests::Fields fields{{"Monto del anticipo:", "En Efectivo:", "En Cheque:", "En Tarjeta:", "Otro instrumento:",
                                "Número:", "Tipo:", "Cobrador:", "Descripción:", "Emisión:", "Copias:"},
                               {"Monto del anticipo:"}};
    tests::forSomeSeeds(4, [&](std::uint32_t seed, std::mt19937& dice) {
        const char* const money = oneOf(moneyTyped, dice);
        const auto program = [] {
            totalpago(customer(), {}, Receipt::advance);
            message(over);
        };
        tests::expectTheSameStored(seed, program, [&](User& u, tests::RestlessUser& restless) {
            // An amount that is to be replaced: the Collector types 120 over it later, and that is
            // the one said last.
            restless.say("Monto del anticipo:", "100");
            restless.say("Descripción:", "Anticipo");
            Collector(u, restless, fields, money).fillIn({{"Monto del anticipo:", "120"}});
            u.answer("Aceptar");
        });
    });
}

TEST_P(AnyOrder, OfACreditNoteStoresWhatWasSaidLast) {
    const tests::Fields fields{
        {"Base imponible:", "Monto IVA:", "Cobrador:", "Descripción:", "Clasificador:", "Emisión:", "Copias:"}};
    constexpr const char *bases[] = {nullptr, "40"}, *vats[] = {nullptr, "6", "16%"};
    tests::forSomeSeeds(4, [&](std::uint32_t seed, std::mt19937& dice) {
        const std::vector<Saying> sayings{{"Base imponible:", oneOf(bases, dice)}, {"Monto IVA:", oneOf(vats, dice)}};
        const auto program = [] {
            // 58 is half of the 116 of the invoice. This window takes no money, hence the
            // Collector without a third argument of that kind.
            totalpagoconNotaCredito(customer(), {marked(invoice(1), 58)});
            message(over);
        };
        tests::expectTheSameStored(seed, program, [&](User& u, tests::RestlessUser& restless) {
            restless.say("Descripción:", "Rebaja");
            Collector(u, restless, fields).fillIn(sayings);
            u.answer("Aceptar");
        });
    });
}

TEST_P(AnyOrder, OfAnEnteredDocumentStoresWhatWasSaidLast) {
    const tests::Fields fields{
        {"Nro. Factura:", "Vendedor:", "Detalle:", "Fecha Emis/exped.:", "Días:", "F.Vencimiento:",
         "Clasificador documento:", "Monto:", "Base imponible:", "IVA:", "Retenido sobre IVA:", "Copias:"},
        {"Nro. Factura:", "Detalle:"}};
    // Pairs, so that a VAT is thrown together with the base it belongs to: 159.99 is one cent
    // below 16 % of 1000, and 143.99 one cent below 16 % of 900. Both differ from a plain
    // calculation, so a typed VAT that got lost would show.
    constexpr std::pair<const char*, const char*> taxes[] = {
        {nullptr, nullptr}, {nullptr, "159.99"}, {"900", nullptr}, {"900", "143.99"}, {"900", "8%"}};
    constexpr const char *days[] = {nullptr, "15"}, *withheld[] = {nullptr, "0", "50%"};
    changeCustomer([](ProCliML& pro) { pro.conespecial = true; });
    // Goes on counting over all seeds and runs, because a document number that the customer
    // already has is refused.
    int number = 0;
    tests::forSomeSeeds(6, [&](std::uint32_t seed, std::mt19937& dice) {
        const bool isInvoice = dice() % 2;
        const auto [base, vat] = oneOf(taxes, dice);
        const std::vector<Saying> sayings{{"Días:", oneOf(days, dice)},
                                          {"Base imponible:", base},
                                          {"IVA:", vat},
                                          {"Retenido sobre IVA:", oneOf(withheld, dice)}};
        tests::expectTheSameStored(seed, CuentasPorCobrar, [&](User& u, tests::RestlessUser& restless) {
            u.type("C1\n");
            u.press(key::Alt + (isInvoice ? 'F' : 'D'));
            if (isInvoice) restless.say("Nro. Factura:", "A-" + std::to_string(++number));
            restless.say("Detalle:", "En papel");
            restless.say("Monto:", "1000");
            Collector(u, restless, fields).fillIn(sayings);
            u.click("Salir");
        });
    });
}

}  // namespace shop::receivables
