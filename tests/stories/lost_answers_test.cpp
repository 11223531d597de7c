// Whatever stores money, stock or numbers, while the line breaks at each of its commits in turn: who accepts again must
// have it once.
#include <algorithm>
#include <functional>
#include <map>
#include <set>

#include "cash/rules/counts.h"
#include "cash/rules/movements.h"
#include "cash/windows/movement_maintenance.h"
#include "data/banks/banks.h"
#include "data/banks/movements.h"
#include "data/cash/register_events.h"
#include "data/cash/register_movements.h"
#include "data/customers/customers.h"
#include "data/lookups/lookups.h"
#include "data/products/attributes.h"
#include "data/tables/atributos.h"
#include "data/tables/conbanco.h"
#include "data/tables/cuentas.h"
#include "data/tables/departml.h"
#include "data/tables/entidadgeo1.h"
#include "data/tables/entidadgeo2.h"
#include "data/tables/entidadgeo3.h"
#include "data/tables/movbanco.h"
#include "data/tables/servidores.h"
#include "data/tables/zonas.h"
#include "inventory/rules/product_store.h"
#include "inventory/windows/product_form.h"
#include "receivables/tests/office.h"
#include "sales/core/goods_return.h"
#include "tests/support/flaky.h"
#include "tests/support/stock_room.h"

using namespace ui;

namespace shop::receivables {

namespace {

/** What the database holds in all: of each table the rows, and the sum of each column with amounts. */
using Content = std::map<std::string, qv::Number>;

// Reads all rows of each business table that this database has, looking the stored names up in
// upper case. A table without rows gets no entry at all, so its first row later shows as a gain
// from nothing.
Content contentOf(qv::Connection& business) {
    Content content;
    const auto stored = qv::storedTables(business);
    for (const qv::Table* table : qv::allTables()) {
        if (table->place != qv::Place::business || !stored.contains(qv::upper(table->stored))) continue;
        if (std::string_view(table->name) == "ParameML") continue;  // numbers may be left out
        const auto row = table->make();
        for (qv::View rows(*row); rows.next();) {
            content[table->name] = content[table->name] + 1;
            for (const qv::Column& column : table->columns)
                if (column.kind == qv::Kind::decimal) {
                    // Only decimal columns are summed. A deed that alters nothing but text leaves
                    // this content as it was, and has to check the text itself.
                    qv::Number& sum = content[std::string(table->name) + "." + column.name];
                    sum = sum + row->field(column.name).read().asNumber();
                }
        }
    }
    return content;
}

/** "CajaM +1, CajaM.MONTOCOBRADO +5" */
std::string change(const Content& before, const Content& after) {
    // Names only what differs, in the sorted order of the map, so two runs that add the same give
    // equal strings. A name that was not there before counts with its full value.
    std::string text;
    for (const auto& [name, now] : after) {
        const auto found = before.find(name);
        const qv::Number by = found == before.end() ? now : now - found->second;
        if (by) text += (text.empty() ? "" : ", ") + name + " " + by.plain();
    }
    return text;
}

/** What happens to the line at a commit. */
struct Break {
    // With `arrives` the commit takes effect and just its answer is lost; without it the line
    // breaks before the commit. `backAtOnce` is handed on to the line, which then does not wait
    // for mend().
    const char* name;
    bool arrives, backAtOnce;
};
constexpr Break breaks[] = {
    {"arrived", true, false}, {"was lost", false, false}, {"arrived, the line was back", true, true}};

/** Somebody who accepts, is told that the line broke, and accepts again when it is back. */
class Persistent {
  public:
    /** `commit`: how many pass before the line breaks; -1: it never does. */
    Persistent(qv::Connection& real, const Break& how, int commit) : line(real), how_(how), commit_(commit) {
        line.backAtOnce = how.backAtOnce;
    }

    /** Of what has no window, or catches its errors itself. */
    void does(const std::function<bool()>& work) {
        // The cut can hit the first attempt only, since cutNext() does nothing at the later ones.
        // Work that answers false or throws a DbError is tried again on a mended line; any other
        // exception leaves at once and is reported by the test. What is to be stored must live
        // outside the work, so that each attempt hands in the same thing.
        for (int attempt = 1; attempt <= 3; ++attempt) {
            cutNext();
            try {
                if (work()) return mend();
            } catch (const qv::DbError& error) { told_ = error.what(); }
            mend();
        }
        ADD_FAILURE() << "refused when it was tried again: " << told_;
    }
    /** In the window that is open, which closes then. */
    void accepts(User& u, const char* button = "Aceptar") {
        // Armed just before the click, so commits made while the window was being filled in do not
        // count.
        cutNext();
        u.click(button);
        // Has to be read before mend(), which clears it. If the line is not down, the window is
        // taken as done and is not clicked again.
        const bool broke = line.down;
        mend();
        if (!broke) return;
        EXPECT_NE(u.message(), "") << "the window believes that it has stored something";
        while (!u.message().empty()) u.answer("Aceptar");
        // The window must still be open with all that was entered, and its messages must be
        // answered by now, or this click would not reach the button.
        u.click(button);
    }
    // Final once the work is over: mend() takes it back when the armed cut was not reached.
    bool wasCut() const { return wasCut_; }

    // The test puts this in the place of the business connection while a deed runs.
    tests::Flaky line;

  private:
    void cutNext() {
        if (commit_ < 0) return;
        // The count is used up here and -1 stays behind, so no later attempt is cut. With a count
        // of 2, two commits pass and the third breaks. `wasCut_` is set in advance and corrected
        // by mend().
        line.commitsBeforeCut = std::exchange(commit_, -1);
        (how_.arrives ? line.cutAfterCommit : line.cutBeforeCommit) = wasCut_ = true;
    }
    void mend() {
        // A flag that still stands means that the work ended before the commit at which the line
        // was to break. By this the test learns that it has gone through all commits of a deed.
        if (line.cutAfterCommit || line.cutBeforeCommit) wasCut_ = false;
        line.down = line.cutAfterCommit = line.cutBeforeCommit = false;
    }

    // Just a reference, so the Break must outlive this object, as the entries of `breaks` do.
    const Break& how_;
    int commit_;
    bool wasCut_ = false;
    // The last database error, for the failure text; it stays empty if the work only answered
    // false.
    std::string told_;
};

/** Each time it does the same with another number. */
struct Deed {
    // The name labels failures. The number differs at each run, for deeds that must enter a code
    // or reference not used before; the others ignore it.
    const char* name;
    std::function<void(Persistent&, int number)> run;
};

class LostAnswers : public Office {
  protected:
    // Lays down the rows that the deeds refer to, such as account 1.1 for the bank and 2.1 for the
    // opposite line, and turns on the switches in `dct` before the storekeeper signs in.
    LostAnswers() {
        createTheOthers();
        DepartML dep;
        dep.codigo = "01", dep.nombre = "Herramientas";
        add(std::move(dep));
        for (const char* account : {"1.1", "2.1"}) {
            Cuentas cue;
            cue.cuentacon = cue.nombre = account;
            add(std::move(cue));
        }
        Zonas zon;
        zon.codzon = "01", zon.nombre = "Norte";
        add(std::move(zon));
        Vendedores ven;
        ven.codven = "01", ven.nombre = "Carmen";
        add(std::move(ven));
        EntidadGeo1 eng1;
        EntidadGeo2 eng2;
        EntidadGeo3 eng3;
        // The second and third table also hold the name from the level above, so the same text
        // fills five columns and the three rows fit together.
        eng1.nombreegeo1 = eng2.nombreegeo1 = eng2.nombreegeo2 = eng3.nombreegeo2 = eng3.nombreegeo3 = noRegion;
        qv::insert(eng1), qv::insert(eng2), qv::insert(eng3);
        Bancos ban;
        ban.codigo = "B1";
        // The bank is there already. Reading it first keeps its other columns when the update
        // writes the row back.
        qv::get(ban);
        ban.cuentacon = "1.1";
        qv::update(ban);
        glo->clirapcodzona = "01";
        dct->acccaja = dct->generadep = dct->accban = dct->agregarban = dct->modificarban = dct->modifprecios =
            dct->modifcostos = true;
        dct->actespera = true;
        dct->nomcat1 = "Departamento";
        tests::stockRoom::signInStorekeeper();
    }
};
INSTANTIATE_TEST_SUITE_P(, LostAnswers, testing::Values(qv::Dialect::sqlite));

// The offset gives three digits up to number 899: "D" and 7 make "D107".
std::string coded(const char* letter, int number) { return letter + std::to_string(100 + number); }

void sells(Persistent& user, SaleKind kind) {
    // The draft is made once, outside the work, so a second attempt saves this same draft and not
    // a new one. Only an invoice gets a Payment first, which stays alive until the sale is saved.
    Draft draft(kind, Office::rules());
    Office::welcome(draft);
    draft.put(Office::typed(draft, "P", 2));
    if (kind == SaleKind::invoice) {
        Payment payment(draft);
        user.does([&] { return static_cast<bool>(saveSale(draft)); });
    } else if (kind == SaleKind::held) {
        user.does([&] { return static_cast<bool>(holdSale(draft)); });
    } else {
        user.does([&] { return static_cast<bool>(saveSale(draft)); });
    }
}

void moves(Persistent& user, const inventory::StockKind& kind, const char* warehouses) {
    // `warehouses` is one code, or two joined as in "01>02" for a transfer. As with a sale, all
    // attempts save one and the same document.
    inventory::StockDocument document(kind);
    tests::stockRoom::write(document, warehouses, {{"P", 3}});
    user.does([&] { return static_cast<bool>(saveStockDocument(document)); });
}

const std::vector<Deed>& deeds() {
    // What a deed does before does() or accepts() passes through the line too, but no cut is armed
    // yet, so its preparations are stored whole. They are part of the measured change, and the
    // same in each run.
    static const std::vector<Deed> all{
        {"an invoice", [](Persistent& user, int) { sells(user, SaleKind::invoice); }},
        {"a held sale", [](Persistent& user, int) { sells(user, SaleKind::held); }},
        {"an order", [](Persistent& user, int) { sells(user, SaleKind::order); }},
        {"a delivery note", [](Persistent& user, int) { sells(user, SaleKind::deliveryNote); }},
        {"a charge", [](Persistent& user, int) { moves(user, inventory::stockKind::charge(), "01"); }},
        {"a transfer", [](Persistent& user, int) { moves(user, inventory::stockKind::transfer(), "01>02"); }},
        {"an advance",
         [](Persistent& user, int) {
             // Shared by all attempts, as in the deeds below. Declared inside the work it would be
             // new each time, and would know nothing of the attempt before.
             SaveAttempt attempt;
             user.does([&] { return static_cast<bool>(saveReceipt(Office::advanceOf(50), attempt)); });
         }},
        {"a receipt",
         [](Persistent& user, int) {
             const Receipt receipt = Office::inCash({Office::marked(Office::invoice(1), 10)});
             SaveAttempt attempt;
             user.does([&] { return static_cast<bool>(saveReceipt(receipt, attempt)); });
         }},
        {"a credit note",
         [](Persistent& user, int) {
             CreditNote note;
             note.customer = Office::customer();
             note.documents = {Office::marked(Office::invoice(1), 10)};
             note.terms = Office::terms();
             SaveAttempt attempt;
             user.does([&] { return static_cast<bool>(saveCreditNote(note, attempt)); });
         }},
        {"the return of an invoice",
         [](Persistent& user, int) {
             const CpdocuML invoice = Office::document(Office::invoice(2));
             Draft draft(SaleKind::returned, Office::rules());
             GoodsReturn back(draft);
             EXPECT_EQ(back.open(invoice).why(), "");
             back.setQuantity(0, 1);
             draft.cpd.coddev = "MD";
             back.proposeRefund();
             user.does([&] { return static_cast<bool>(saveSale(draft)); });
         }},
        {"a debit note",
         [](Persistent& user, int number) {
             EnteredDocument document(EnteredDocument::debitNote);
             document.begin(Office::customer());
             // Taken from the run's number, so no run enters the number of an earlier note.
             document.number = "A-" + std::to_string(number);
             document.description = "Flete";
             document.amount = 10;
             std::ignore = document.amountTyped();
             SaveAttempt attempt;
             user.does([&] { return static_cast<bool>(saveEntered(document, attempt)); });
         }},
        {"bills of exchange",
         [](Persistent& user, int) {
             SaveAttempt attempt;
             const sales::Financing plan{"Cuotas", Office::today, 30, "V1", planOfBills(10, 2, Office::today + 30, 30)};
             user.does([&] { return static_cast<bool>(issueBills("C1", plan, attempt)); });
         }},
        {"a cash movement",
         [](Persistent& user, int) {
             play([] { cash::MantenimientoCajaFactura_Brw(); },
                  [&](User& u) {
                      u.press(key::Insert);
                      u.type("\n50\nRetiro para el banco\nMM");
                      user.accepts(u);
                      // The entry window has closed by now, so this key leaves the list behind it
                      // and ends the procedure.
                      u.press(key::Esc);
                  });
         }},
        {"a deposit",
         [](Persistent& user, int number) {
             CajaM cam;
             Movbanco mov;
             cam.control = cam.numref = mov.control = mov.referen = coded("D", number);
             cam.codcaja = "CAJA1", cam.tiptran = "FAC", cam.fecemis = Office::today, cam.montocobrado = 7;
             addToRegister(cam);
             cash::setAside(cam);
             mov.codigo = "B1", mov.tiporef = "DP", mov.debitos = 7;
             std::vector<Conbanco> lines(2);
             // A debit and a credit of 7 balance each other and match the movement's own 7.
             lines[0].debitos = lines[1].creditos = 7;
             // Read after the cash movement was set aside, so that the list can hold it, and
             // before the work, so that a second attempt hands in the same list.
             const cash::DepositList list = cash::readDepositList();
             user.does([&] {
                 cash::storeDeposit(list, mov, lines);
                 return true;
             });
         }},
        {"the first count of a register",
         [](Persistent& user, int) {
             // The count belongs to an opening, so each run opens the register first and closes it
             // at the end. The next run then has an opening of its own to count.
             EXPECT_TRUE(storeRegisterEvent("CAJA1", "APE"));
             const cash::Opening opening = cash::currentOpening("CAJA1");
             // Any answer but `stored` counts as a refusal and leads to another attempt.
             user.does([&] { return storeOpeningCount(opening, {{"Billete", 20, 5}}) == cash::Counted::stored; });
             EXPECT_TRUE(storeRegisterEvent("CAJA1", "CIE"));
         }},
        {"a bank movement",
         [](Persistent& user, int number) {
             play(
                 [=] {
                     Movbanco mov;
                     mov.codigo = "B1", mov.tiporef = "CH", mov.referen = std::to_string(number), mov.creditos = 5;
                     mov.beneficiario = "Ana";
                     // Checked after the broken line as well: the window has to report success
                     // once the second click went through.
                     EXPECT_TRUE(MovBancoPagos(Request::Insert, mov, true));
                 },
                 [&](User& u) {
                     // Adds the opposite line on account 2.1. "Aceptar" stores that line in the
                     // window and Esc leaves the next one; "Totalizar" is the button that stores
                     // the whole movement, so the cut is armed there.
                     u.click("Agregar");
                     u.click("Cuenta:");
                     u.type("2.1\t");
                     u.click("Aceptar");
                     u.press(key::Esc);
                     user.accepts(u, "Totalizar");
                 });
         }},
        {"another text on a line of a bank movement",
         [](Persistent& user, int number) {
             Movbanco mov;
             mov.codigo = "B1", mov.tiporef = "CH", mov.control = mov.referen = coded("E", number), mov.creditos = 5;
             mov.beneficiario = "Ana", mov.fecha = mov.fechalib = Office::today;
             std::vector<Conbanco> lines(2);
             lines[0].cuentacon = "1.1", lines[0].creditos = 5;
             lines[1].cuentacon = "2.1", lines[1].debitos = 5;
             // Stored before the cut is armed, so that only the change of the text meets the
             // broken line.
             storeMovement(true, mov, lines, {});
             play([&] { EXPECT_TRUE(MovBancoPagos(Request::Change, mov)); },
                  [&](User& u) {
                      u.click("Modificar");
                      u.click("Descripción:"), u.type("Flete\t");
                      u.click("Aceptar");
                      user.accepts(u, "Totalizar");
                  });
             // The content counts rows and amounts and would not show a lost text, so it is read
             // back here.
             EXPECT_EQ(linesOf(mov).front().descrip1, "Flete");
         }},
        {"a new customer",
         [](Persistent& user, int number) {
             ProCliML pro;
             pro.codigo = pro.rif = coded("N", number);
             pro.direcc1 = "Calle 2", pro.numtel = "555", pro.codzon = "01", pro.codven = "V1";
             play([&] { EXPECT_TRUE(ClientesEXPRESS_Frm(Request::Insert, pro)); },
                  [&](User& u) {
                      for (const char* field : {"Nombre:", "Dirección:", "Teléfonos:"}) u.click(field), u.type("5\t");
                      user.accepts(u);
                  });
         }},
        {"a copied product that gets its code by itself",
         [](Persistent& user, int) {
             // With this switch on, an empty code asks for one made by the program. It is turned
             // off again because the later deeds share `glo`.
             glo->codproau = true;
             // Outlives the single attempt, so the second call of copyGoods() gets what the first
             // one left in it.
             qv::LostAnswer earlier;
             user.does([&] { return !inventory::copyGoods(Office::stored("P"), "", earlier).empty(); });
             glo->codproau = false;
         }},
        {"a product's attribute",
         [](Persistent& user, int number) {
             Atributos atr;
             atr.codigo = "01";
             play([&] { EXPECT_TRUE(UpdateAtributos(Request::Insert, atr)); },
                  [&](User& u) {
                      u.click("Etiqueta:"), u.type(coded("Color ", number));
                      user.accepts(u);
                  });
         }},
    };
    return all;
}

}  // namespace

TEST_P(LostAnswers, WhoAcceptsAgainHasItOnce) {
    int number = 0;
    for (const Deed& deed : deeds()) {
        SCOPED_TRACE(deed.name);
        // Does one deed over a line of its own and answers what the database gained, and whether
        // the line was cut on the way.
        const auto run = [&](const Break& how, int commit) {
            Persistent user(*business, how, commit);
            // Content is read over the real connection, before and after, so reading cannot meet
            // the cut.
            const Content before = contentOf(*business);
            qv::stores().business = &user.line;
            try {
                // Counts on even if the deed throws, so a failed run does not leave its number to
                // the next one.
                deed.run(user, ++number);
            } catch (const std::exception& error) { ADD_FAILURE() << error.what(); }
            // Must happen on every path, since the line dies with `user` at the end of this run.
            // The catch above sees to that for standard exceptions.
            qv::stores().business = business;
            return std::pair(change(before, contentOf(*business)), user.wasCut());
        };
        run(breaks[0], -1);  // it may add what the next ones find
        // The second undisturbed run sets the measure for all that follow. An empty text would
        // make the comparisons below meaningless, hence the check.
        const std::string once = run(breaks[0], -1).first;
        EXPECT_NE(once, "");
        // Moves the cut one commit further each time until a run is not cut any more. A deed with
        // two commits runs with 0 and 1, which are cut, and with 2, which is not and ends the
        // loop; that last run must give the same change, too.
        for (const Break& how : breaks)
            for (int commit = 0;; ++commit) {
                const auto [changed, cut] = run(how, commit);
                EXPECT_EQ(changed, once) << "commit " << commit + 1 << " " << how.name;
                if (!cut) break;
                // Ends the test if a deed is still cut at its 21st commit, so that the loop cannot
                // go on for ever.
                ASSERT_LT(commit, 20);
            }
    }
}

}  // namespace shop::receivables
