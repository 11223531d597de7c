/*
 * Plays the same sales at each till and compares the results with what the table promises.
 * Alternates registers the menu procedures for the length of a test, and atEach() condenses one
 * look per till into a short string. SameSale goes further: it remembers the rows of the business
 * database, restores them before each till and compares what the sale has left in them. The
 * remaining tests cover keyboard use, refusals, prices, failed receipts and returns.
 */
#include <map>
#include <regex>
#include <set>

#include "data/menu/registry.h"
#include "data/tables/servidores.h"
#include "pos/library.h"
#include "pos/tests/counter.h"
#include "runtime/store/sql.h"
#include "runtime/store/view.h"
#include "tests/support/paper.h"

namespace shop::pos {

namespace {

/** In the strings of these tests each till has one letter, in the order of tillKinds: wide and compact, pair by pair. */
class Alternates : public Counter {
  public:
    Alternates() { VLMVENTASPOS_INIT(); }
    ~Alternates() override { VLMVENTASPOS_KILL(); }

    /** What a look at each till answers. */
    static std::string atEach(const std::function<char(User&)>& look) {
        std::string seen;
        for (const TillKind& till : tillKinds()) {
            // The wide tills are those with quickEntry, so the gap falls before each pair: "Y- --
            // -- --" means the wide main till and no other.
            if (!seen.empty() && till.quickEntry) seen += ' ';
            at(till.variant, [&](User& u) { seen += look(u); });
        }
        return seen;
    }
    static char mark(bool yes) { return yes ? 'Y' : '-'; }
    static std::string whoShows(const char* caption) {
        return atEach([=](User& u) {
            u.click("Herramientas");
            return mark(u.shows(caption));
        });
    }

    static void useFiscalPrinter() {
        connectFiscalPrinter();
        glo->impfiscal = 1;
    }
};
// These tests run on SQLite alone, while SameSale below runs on both databases because it compares
// stored rows.
INSTANTIATE_TEST_SUITE_P(, Alternates, testing::Values(qv::Dialect::sqlite));

/** Starts from the same rows again and again, and tells what has become of them. */
class SameSale : public Alternates {
  public:
    using Tables = std::map<std::string, std::multiset<std::string>>;

    // Each row is copied into a record of its own, since forEachRow reuses one record per table.
    // Rows are appended to start_, so this is called once, when the preparations are complete.
    void remember() {
        forEachRow([this](const qv::Record& row) {
            start_.push_back(row.table().make());
            qv::copyFields(row, *start_.back());
        });
    }
    void restore() {
        // All tables are emptied, also those that had no rows at the start, or lines written at
        // the previous till would remain. One transaction covers emptying and filling.
        qv::inTransaction([this] {
            for (const qv::Table* table : tables()) business->execute("DELETE FROM " + qv::sql::name(*table));
            for (const auto& row : start_) {
                // A copy is inserted, so that the remembered row stays untouched for the next
                // till.
                const std::unique_ptr<qv::Record> again = row->table().make();
                qv::copyFields(*row, *again);
                qv::insert(*again);
            }
        });
        // The simulated printer keeps these files outside the database, where the transaction does
        // not reach them. Removing one that does not exist yet does no harm.
        for (const char* name : {"ImpresoraSimulada.dat", "ImpresoraSimulada.txt"}) std::filesystem::remove(file(name));
    }
    /** Every field of every row, but for control keys and times of day. */
    Tables contents() {
        // Runs of 17 or more digits and capitals become "#", because such keys differ from sale to
        // sale.
        static const std::regex controlKey("[0-9A-Z]{17,}");
        Tables all;
        forEachRow([&](const qv::Record& row) {
            std::string text;
            for (int i = 0; const qv::Column& column : row.table().columns) {
                // The index must advance for skipped columns too, or the names and values after
                // them would no longer match.
                const std::string value = row.field(i++).read().asText();
                // An empty field and a zero are both left out, so the comparison takes them as
                // equal.
                if (column.kind == qv::Kind::time || value.empty() || value == "0") continue;
                text += std::string(column.name) + "=" + std::regex_replace(value, controlKey, "#") + " ";
            }
            // The multiset ignores the order in which rows were stored but still notices one row
            // too many or too few.
            all[row.table().name].insert(text);
        });
        return all;
    }

  private:
    std::vector<const qv::Table*> tables() {
        const auto there = qv::storedTables(*business);
        std::vector<const qv::Table*> all;
        for (const qv::Table* table : qv::allTables())
            if (table->place == qv::Place::business && there.contains(qv::upper(table->stored))) all.push_back(table);
        return all;
    }
    // The visitor sees the same record each time with new contents, so it must copy what it wants
    // to keep.
    void forEachRow(const std::function<void(const qv::Record&)>& visit) {
        for (const qv::Table* table : tables()) {
            const std::unique_ptr<qv::Record> row = table->make();
            for (qv::View rows(*row); rows.next();) visit(*row);
        }
    }

    std::vector<std::unique_ptr<qv::Record>> start_;
};
ON_BOTH_DATABASES(SameSale);

}  // namespace

TEST_P(SameSale, LeavesTheSameRowsAtEveryTill) {
    useFiscalPrinter();
    createTheOthers();
    addPhoneAndKit();
    InventML milk = product("LECHE", qv::Number::of("2.35"), 9);
    milk.exento = true;
    add(std::move(milk));
    // Gives the kit, the phone and the milk the buttons 3, 4 and 5.
    for (int number = 3; const char* code : {"KIT", "TEL", "LECHE"}) button(number++, code, code);
    changeCustomer([](ProCliML& pro) { pro.pormaxdespar = 50; });
    dct->actdesctopar = dct->usacaja = true;
    remember();

    // 259 with 16 % make 300.44, 20 with 8 % make 21.60, and the exempt milk adds 2.35 without
    // tax.
    const std::string total = "324.39";  // 9 + 150 + 100 at 16 %, 20 at 8 %, and 2.35
    Tables ofMainTill;
    for (const TillKind& till : tillKinds()) {
        SCOPED_TRACE(till.name);
        // Runs before the first till as well, so that all of them start from rows that were
        // written back in the same way.
        restore();
        at(till.variant, [&](User& u) {
            u.click("Café");
            u.click("Modificar");
            u.click("Descuento:");
            u.type("10%\n");
            for (const char* name : {"Pan", "KIT", "TEL", "LECHE"}) u.click(name);
            dct->facput = true;  // so that "Modificar" asks for the serials alone
            for (const char* serial : {"S1\n", "S2\n"}) {
                u.click("Modificar");
                u.type(serial);
            }
            // restore() resets rows, not this flag. Left on, it would make the next till's first
            // "Modificar" ask for serials instead of offering the discount.
            dct->facput = false;
            EXPECT_EQ(u.value("Total:"), total);
            u.press(key::Esc);
            u.click("Efectivo:");
            u.type("100\n24.39\n");
            payCash(u);
        });
        // The test must stop here if there is no invoice, because the next line takes the first
        // one.
        ASSERT_EQ(invoices().size(), 1u);
        const CpdocuML cpd = invoices()[0];
        // 200.00 is what the typed 100 and 24.39 leave of the total, and 1.60 is the 8 % on 20.
        EXPECT_EQ(cpd.montotot.text() + " " + cpd.montotar.text() + " " + cpd.montoimpr.text(), total + " 200.00 1.60");
        EXPECT_TRUE(std::regex_search(paper(), std::regex("\nTOTAL +" + total + "\n"))) << paper();
        EXPECT_TRUE(has(printed(cpd.control.str(), "Factura"), total));
        // The first till in the table sets the measure for those after it.
        if (ofMainTill.empty()) ofMainTill = contents();
        EXPECT_EQ(contents(), ofMainTill);
    }
    // Equal contents would prove little if nothing had been written. The brackets create an empty
    // set for a table without rows, which then fails here.
    for (const char* table : {"DetMovML", "DetSeriales", "HisPro", "HisProCLi", "CajaM"})
        EXPECT_FALSE(ofMainTill[table].empty()) << table;
}

TEST_P(Alternates, EachOpensByItsNameHoldsASaleAndCopiesAQuoteByKeyboard) {
    dct->actespera = true;
    std::size_t sold = 0;
    // The names are in capitals, unlike those in the table, so this also shows that the menu finds
    // a procedure whatever the case.
    for (const std::string name : {"FACTURACIONCONPOS_FORM_", "FACTURACIONCONPOS800X600_FORM_"})
        for (const char* pair : {"ANTES_CAMBIO_FISCAL", "NEW_IMPRESORAFISCAL", "NEW_IMP"}) {
            SCOPED_TRACE(name + pair);
            const auto open = [&](std::uint8_t movimiento, const std::function<void(User&)>& script) {
                Context context;
                context.movimiento = movimiento;
                ui::play([&] { EXPECT_TRUE(runAllowed(name + pair, context)); }, script);
            };
            const auto sell = [](User& u, const char* code) {
                u.press(key::Insert);
                u.type(std::string(code) + "\n");
                u.press(key::Up);
            };
            // The bread goes into a document of kind 2, which the second opening copies into its
            // sale.
            open(2, [&](User& u) {
                sell(u, bread);
                u.press(key::Esc);
                acceptFullTotals(u);
                u.press(key::Esc);
            });
            open(1, [&](User& u) {
                sell(u, coffee);
                // Puts the coffee aside, which leaves the list empty. The two import keys then
                // have to bring back both this sale and the quote.
                u.press(key::Ctrl + 'G');
                u.answer("Sí");
                EXPECT_EQ(u.rows(), 0);
                for (const int import : {key::F5, key::F3}) {
                    u.press(import);
                    u.press(key::Enter);
                    while (!u.message().empty()) u.press(key::Alt + 'S');
                }
                // Coffee at 10 with 16 % is 11.60 and bread at 20 with 8 % is 21.60, so both
                // imports have arrived.
                EXPECT_EQ(u.value("Total:"), "33.20");
                pay(u);
                while (!u.message().empty()) u.press(key::Alt + 'S');
                u.press(key::Esc);
            });
            // Each till adds one invoice, and no held sale may be left once it has been taken back
            // and paid.
            EXPECT_EQ(invoices().size(), ++sold);
            EXPECT_TRUE(documents("FACxESP").empty());
        }
}

TEST_P(Alternates, AnUnknownKindOrAUserWhoMayChooseGetsOneMessage) {
    const auto refused = [](std::uint8_t movimiento, std::uint8_t tipsalida, const char* why) {
        Context context;
        context.movimiento = movimiento;
        context.tipsalida = tipsalida;
        for (const TillKind& till : tillKinds())
            ui::play([&] { runAllowed(till.name, context); }, [&](User& u) { told(u, why); });
    };
    refused(5, 0, "El punto de venta no emite este tipo de documento.");
    refused(2, 1, "El punto de venta no emite este tipo de documento.");
    // Set only now, so that the two refusals above can come from the kind of document alone.
    dct->actvendedor = true;
    refused(1, 0, "En la configuración del usuario el vendedor debe ser fijo.");
}

TEST_P(Alternates, EachShowsWhatItsRowSays) {
    useFiscalPrinter();
    // The expected strings repeat columns of the table in till_kinds.cpp; a change to a row has to
    // be made here too.
    EXPECT_EQ(whoShows("Nota entrega"), "Y- -- -- --");
    EXPECT_EQ(whoShows("Inventario"), "Y- -- -- --");
    EXPECT_EQ(whoShows("Ult. Control Fiscal:"), "Y- -- -- Y-");
    EXPECT_EQ(whoShows("Base imponible:"), "Y- -- -- --");
    EXPECT_EQ(whoShows("Imprimir"), "Y- Y- Y- Y-");
    EXPECT_EQ(atEach([](User& u) { return mark(u.title().starts_with("Quorvis POS")); }), "Y- -- -- --");

    const auto asksBeforeRemoving = [](User& u) {
        u.click("Café");
        u.click("Borrar");
        const bool asked = !u.message().empty();
        if (asked) u.answer("Sí");
        // The line must be gone in either case, whether the till asked first or not.
        EXPECT_EQ(u.rows(), 0);
        return mark(asked);
    };
    EXPECT_EQ(atEach(asksBeforeRemoving), "Y- -- -- --");

    const auto leavesTheSearch = [](User& u) {
        for (int line = 0; line < 7; ++line) u.click("Café");
        // The caption of the search field differs between tills, but both forms begin with
        // "Buscar", which is what the check of the focus relies on.
        u.click(u.shows("Buscar:") ? "Buscar:" : "Buscar en detalle:");
        u.click("Herramientas");
        return mark(!u.focus().starts_with("Buscar"));
    };
    EXPECT_EQ(atEach(leavesTheSearch), "-- YY YY YY");
}

TEST_P(Alternates, ACodeTypedWithoutABoxIsSoldAndAnEmptySaleIsNotPutAside) {
    // Without this right there is no box for codes, so typed digits have to open the editor by
    // themselves.
    dct->canautomat = false;
    dct->actespera = true;
    createTheOthers();
    add(product("77", 5, 90));
    const auto sells = [](User& u) {
        for (const char* command : {"Guardar", "Totalizar"}) {
            u.click(command);
            told(u, "El documento no tiene renglones.");
        }
        u.type("77\n2\n\n\n");
        u.press(key::Up);
        u.type("77\n3\n\n\n");
        u.press(key::Up);
        // The code is left without Enter. "Totalizar" must first take it into the editor, since
        // the next keys are its quantity.
        u.type("77");
        u.click("Totalizar");
        u.type("4\n\n\n");
        u.press(key::Up);
        u.type("99\n");  // no product, and no line
        // An unknown code brings up the list of products. Its title is kept now because Esc closes
        // it before the result is put together.
        const std::string list = u.title();
        u.press(key::Esc);
        u.press(key::Up);
        u.press(key::Alt + 'S');
        // Three lines, from quantities 2, 3 and 4, are still there. Answering "No" keeps the till
        // open, so the rows can be counted afterwards.
        told(u, "¿Desea salir del módulo de facturación?|Se pierden los 3 renglones que ya tiene.", "No");
        return mark(list == "Productos y servicios disponibles" && u.rows() == 3);
    };
    EXPECT_EQ(atEach(sells), "YY YY YY YY");
}

TEST_P(Alternates, TheListShowsThePriceAfterTheDiscountOrBeforeIt) {
    changeCustomer([](ProCliML& pro) { pro.pormaxdespar = 50; });
    dct->actdesctopar = true;
    dct->canautomat = false;
    const auto columns = [](User& u) {
        u.press(key::Insert);
        u.type(std::string(coffee) + "\n2");
        u.press(key::Alt + 'E');
        u.type("10%\n");
        u.press(key::Up);
        const std::string row = u.row();
        // Two at 10.00 less 10 % make 18.00, or 9.00 each. A row with 9.00 before the total gives
        // N, one with 10.00 there gives L, and M stands for any other arrangement.
        if (has(row, "\t9.00\t18.00\t10.00\t2.00\t10.00")) return 'N';
        return has(row, "\t10.00\t18.00\t2.00\t10.00") ? 'L' : 'M';
    };
    EXPECT_EQ(atEach(columns), "ML NL NL NL");
}

TEST_P(Alternates, OnlyTheMainTillsNeedAnOpenRegisterAndOfferTheLowerVat) {
    createTheOthers();
    setCompany([](ParameML& par) {
        par.activarivareducido = true;
        par.montomaxdctoiva = 1000;
    });
    SecUsuML sec;
    sec.prime();
    sec.coduser = sec.descrip = "CAJA1";
    sec.zommrptdefault = 75;
    sec.dsctoiva = true;
    add(std::move(sec));
    const auto offersLowerVat = [](User& u) {
        u.click("Café");
        u.press(key::Esc);
        // Esc leads to the totals, and a message at that point is the offer. Declining and leaving
        // means that no invoice comes from this part.
        const bool offered = !u.message().empty();
        if (offered) u.answer("No");
        u.click("Salir");
        return mark(offered);
    };
    EXPECT_EQ(atEach(offersLowerVat), "YY -- -- --");

    // From here on the station counts its cash, which QuickButtons::read() takes from this key.
    setting("CONTROLFLUJOEFECTIVO", "1", "Sistemas");
    // Relies on the main pair being the first two rows of the table.
    for (const TillKind& till : tillKinds().first(2))
        ui::play([&] { openTill(till); },
                 [](User& u) { told(u, "No se ha realizado la apertura de caja con este usuario."); });
    for (const TillKind& till : tillKinds().subspan(2))
        at(till.variant, [](User& u) {
            u.click("Café");
            pay(u);
            u.click("Herramientas");
            EXPECT_FALSE(u.shows("Cerrar caja"));
        });
    // One sale from each of the six tills after the main pair.
    EXPECT_EQ(invoices().size(), 6u);
}

TEST_P(Alternates, ProviderAndFreeLevelDifferByButtonButNotInTheEditor) {
    InventML service = product("CORTE", 30, 0);
    service.tipinv = 1;
    service.usaservidor = true;
    add(std::move(service));
    Servidores svd;
    svd.prime();
    svd.codser = "B1";
    svd.nombre = "Berta";
    add(std::move(svd));
    button(3, "CORTE", "Corte");
    dct->actprecio = true;  // the customer has no level
    dct->ventamenospvp = true;

    // Answers the question for the server if it comes and closes the editor if it is open. The
    // stored line then tells whether the provider was recorded.
    const auto asksWhoServed = [](User& u) {
        if (u.title() == "Datos de servidor") u.type("B1\n\n");
        if (u.shows("Producto:")) u.press(key::Up);
        EXPECT_EQ(u.message(), "");
        return mark(allLines().at(0).codser == "B1");
    };
    // The coffee costs 10.00 at level 1 and 8.00 at level 3; "?" makes any other amount stand out
    // in the result.
    const auto level = [](User& u) {
        const std::string price = u.value("Monto productos:");
        return price == "10.00" ? '1' : price == "8.00" ? '3' : '?';
    };
    const auto edit = [](User& u, const std::string& code) {
        dct->canautomat = false;  // or the editor stores the line without any question
        u.press(key::Insert);
        u.type(code);
        // Presses Enter at most five times and stops as soon as the line is stored or the server
        // is asked for, so that no key goes into the wrong window.
        for (int field = 0; field < 5 && allLines().empty() && u.title() != "Datos de servidor"; ++field) u.type("\n");
        dct->canautomat = true;
    };
    EXPECT_EQ(atEach([&](User& u) {
                  u.click("Corte");
                  return asksWhoServed(u);
              }),
              "YY -- -- YY");
    EXPECT_EQ(atEach([&](User& u) {
                  edit(u, "CORTE");
                  return asksWhoServed(u);
              }),
              "YY YY YY YY");
    EXPECT_EQ(atEach([&](User& u) {
                  u.click("Café");
                  // Where the buttons show prices, the one on the button must be the one charged.
                  if (u.shows("Limpiar")) { EXPECT_EQ(u.value("Café"), u.value("Monto productos:")); }
                  return level(u);
              }),
              "11 33 11 11");
    // Through the editor all tills take level 1, also the compact main till, whose buttons gave
    // level 3.
    EXPECT_EQ(atEach([&](User& u) {
                  edit(u, coffee);
                  u.press(key::Up);
                  return level(u);
              }),
              "11 11 11 11");
}

TEST_P(Alternates, TheCompactOnesCannotSellOnCreditAndNameNoWayToIt) {
    // Even without the right to the short window these three open it, because their keys are all
    // fixed to it. wayToFullTotals() is then empty, and the message names no key.
    dct->acc_totalcorto_fac = false;
    for (const SaleVariant till :
         {SaleVariant::earlierPosCompact, SaleVariant::newPrinterPosCompact, SaleVariant::newPrintingPosCompact})
        at(till, [](User& u) {
            u.click("Café");
            u.click("Totalizar");
            // Paying 1 of 11.60 leaves a rest that could only be credit.
            u.type("1\n");
            told(u, "Esta ventana solo permite facturación de contado.");
            u.click("Salir");
        });
}

TEST_P(Alternates, AReceiptThatFailedAtOneTillIsIssuedOnceAtAnother) {
    useFiscalPrinter();
    const std::span<const TillKind> tills = tillKinds();
    constexpr const char* faults[] = {"apagada", "sin papel", "pierde respuesta"};
    for (std::size_t i = 0; i < tills.size(); ++i) {
        SCOPED_TRACE(tills[i].name);
        at(tills[i].variant, [&](User& u) {
            u.click("Café");
            fault(faults[i % std::size(faults)]);
            pay(u);
            EXPECT_TRUE(has(u.message(), "Recibo fiscal pendiente."));
            u.answer("Aceptar");
        });
        fault("");
        // Three rows further on is never the same till, and always one of the other width: the
        // first is followed by the fourth, the last by the third.
        at(tills[(i + 3) % tills.size()].variant, [](User& u) {
            if (!u.shows("Por emitir:")) return;  // opening has found the receipt whose answer was lost
            u.press(key::Alt + 'I');
            u.press(key::Enter);
        });
        // The numbers run on without a gap, so a receipt whose answer was lost has not been
        // printed a second time.
        EXPECT_EQ(invoices().at(i).com_fiscal, static_cast<int>(i) + 1);
    }
    const std::string receipts = paper();
    const std::regex total("\nTOTAL +11.60\n");
    // The paper must show eight totals of 11.60, one for each till, whichever fault came before.
    EXPECT_EQ(std::distance(std::sregex_iterator(receipts.begin(), receipts.end(), total), {}), 8);
}

TEST_P(Alternates, AReturnGetsItsReceipt) {
    useFiscalPrinter();
    // The printer numbers returns on its own from 1, and the count goes on from till to till.
    for (int number = 0; const TillKind& till : tillKinds()) {
        const auto giveBack = [](User& u) {
            u.click("Café");
            u.press(key::Esc);
            // A return gets the full totals even at tills whose keys are all short for invoices.
            acceptFullTotals(u);
        };
        at(till.variant, giveBack, SaleKind::returned);
        EXPECT_TRUE(has(paper(), "DEVOLUCION " + std::to_string(++number)));
    }
}

}  // namespace shop::pos
