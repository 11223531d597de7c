// What was said last is stored, in whatever order the fields of the totals were entered. For a long run, set
// QUORVIS_RANDOM_STEPS to the number of sales, and QUORVIS_RANDOM_SEED.
#include "sales/totals/tests/paying.h"
#include "tests/support/restless_user.h"
#include "tests/system/system.h"

using namespace ui;

namespace shop::sales {

namespace {

constexpr const char *paid = "Monto a pagar:", *over = "Guardado";

const tests::Fields totals{
    {"Descuento global:", "IVA Retenido:", paid, "Clasificador:", "Orden de compra:", "Nro. control factura:",
     "Fec. Emis/exped:", "Días vencimiento:", "Fecha vencimiento:", "Copias:"},
    {"Descuento global:", "Clasificador:", "Orden de compra:", "Fec. Emis/exped:"},
    {"IVA Retenido:", paid}};
const tests::Fields detail{{"Monto Anticipo:", "Base retención ISLR:", "Monto:", "Tipo Ret. ISLR.:", "En Efectivo:",
                            "En Cheque:", "En Tarjeta:", "Otro instrumento:", "Número:", "Tipo:", "Banco:"},
                           {"Monto Anticipo:", "Base retención ISLR:", "En Efectivo:"}};

/** What is typed into "Monto a pagar" and, unless it is null, into the parts that are asked for then. */
struct Means {
    const char *amount, *parts;
};

/** What a clerk says of a document. Null: nothing, so that what is proposed stands. */
struct Terms {
    SaleKind kind;
    const char *discount, *withheld;
    Means means;
    const char* days;
};

class Clerk {
  public:
    Clerk(User& user, const Terms& terms, tests::RestlessUser& restless)
        : u_(user), terms_(terms), restless_(restless), home_(u_.title()) {}

    void sell(bool paysFirst) {
        pass();
        if (paysFirst) pay();
        say("Descuento global:", terms_.discount);
        say("IVA Retenido:", terms_.withheld);
        if (!paysFirst) pay();
        pass();
        accept();
    }

  private:
    void pass() {
        restless_.pass(totals);
        leavePaid();
    }
    /** Any other way than back asks for the parts of the payment. */
    void leavePaid() {
        if (u_.title() != home_) restless_.press("Cancelar");
        if (u_.focus() == paid) u_.press(key::Up);
    }
    void say(const char* field, const char* text) {
        if (!text) return;
        restless_.say(field, text);
        leavePaid();
        pass();
    }
    void pay() {
        restless_.say(paid, terms_.means.amount);
        if (terms_.means.parts) {
            u_.type(terms_.means.parts);
            restless_.pass(detail);
            restless_.press("Aceptar");
        }
        demand(u_.title() == home_);
        if (terms_.days && u_.shows("Días vencimiento:")) restless_.say("Días vencimiento:", terms_.days);
        restless_.entered.clear();
        total_ = u_.value("Total general:");
    }
    void demand(bool right) {
        if (!right) throw qv::Error(u_.title() + ": " + u_.message());
    }
    /** The window may ask again how it is paid, but only if the total is another one, or that field was entered again. */
    void accept() {
        for (int times = 0; times < 3; ++times) {
            const bool mayAsk = restless_.entered.contains(paid) || u_.value("Total general:") != total_;
            restless_.press("Aceptar");
            if (u_.message() == over) return u_.answer("Aceptar");
            demand(mayAsk);
            if (u_.message().empty())
                restless_.press("Cancelar");
            else
                u_.answer("Aceptar");
            pay();
        }
    }

    User& u_;
    const Terms& terms_;
    tests::RestlessUser& restless_;
    const std::string home_;
    std::string total_;  // when it was paid
};

class AnyOrder : public Paying {
  protected:
    /** What is stored by a clerk who passes up to so many fields between two things that he says. */
    static tests::NewDocuments::Values sell(const Terms& terms, std::uint32_t seed, int steps, std::string& story) {
        changeCustomer([](ProCliML& pro) { pro.anticipos = 0; });
        const tests::NewDocuments documents;
        Draft document(terms.kind, rules());
        write(document);
        play(
            [&] {
                TotalFac(document);
                message(over);
            },
            [&](User& u) {
                tests::RestlessUser restless(u, seed, steps, story);
                Clerk(u, terms, restless).sell(steps && restless.below(2));
            });
        return documents.values();
    }

    /** The same is said twice: straight from top to bottom, and in any order. */
    void compare(const Terms& terms, std::uint32_t seed) {
        std::string story;
        try {
            const auto expected = sell(terms, seed, 0, story);
            story.clear();
            const auto found = sell(terms, seed, 6, story);
            story = tests::NewDocuments::difference(expected, found) + story;
            if (expected == found) return;
        } catch (const qv::Error& error) { story = error.what() + ("\n" + story); }
        ADD_FAILURE() << "seed " << seed << ", kind " << static_cast<int>(terms.kind) << "\n" << story;
    }
};
ON_BOTH_DATABASES(AnyOrder);

}  // namespace

TEST_P(AnyOrder, OfFieldsStoresWhatWasSaidLast) {
    constexpr SaleKind kinds[] = {SaleKind::invoice, SaleKind::invoice, SaleKind::deliveryNote,
                                  SaleKind::quote,   SaleKind::order,   SaleKind::returned};
    constexpr const char *discounts[] = {nullptr, "5%", "10", "0"}, *withheld[] = {nullptr, "7.5", "50%"},
                         *days[] = {nullptr, "45"};
    constexpr Means means[] = {{"", ""},
                               {"0", nullptr},
                               {"100", ""},
                               {"300", ""},
                               {"", "0\n0\n\n4111\nDE\n"},
                               {"", "0\n\n778\n\nB1\n"},
                               {"", "50\n0\n\n4111\nDE\n"},
                               {"100", "0\n0\n\n4111\nDE\n"}};
    auto seed = static_cast<std::uint32_t>(tests::numberFrom("QUORVIS_RANDOM_SEED", 1)) * 1000;
    for (int sales = tests::numberFrom("QUORVIS_RANDOM_STEPS", 10); sales; --sales, ++seed) {
        std::mt19937 dice(seed);
        const auto one = [&](const auto& of) { return of[dice() % std::size(of)]; };
        customer([&](ProCliML& pro) {
            pro.conespecial = true, pro.porretimp = 75;
            pro.pormaxdesglo = 10;
            pro.aplicadstofac = one(discounts) == nullptr;
        });
        compare({one(kinds), one(discounts), one(withheld), one(means), one(days)}, seed);
    }
}

}  // namespace shop::sales
