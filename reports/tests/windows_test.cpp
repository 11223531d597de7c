// The lists and questions that formats open by name.
#include "reports/report_run.h"
#include "reports/tests/stored.h"
#include "runtime/print/designer/condition_clauses.h"
#include "runtime/testing/scripted_user.h"
#include "tests/support/empty_shop.h"

using namespace ui;

namespace shop::reports {

namespace {

using Script = Hook<void(User&)>;

// Every test starts with four invoices: 000041 and 000042 as stored::document() makes them, 000043
// of seller V2, and 000050 dated a day after the period. batch() and answers() then run a report
// while a script works its windows, and return what was printed.
class Asking : public testing::Test, public tests::EmptyShop {
  protected:
    Asking() {
        stored::shop(*connection);
        glo->fecprodes = qv::Date(2024, 6, 1), glo->fecprohas = qv::Date(2024, 6, 30), glo->tipreg = 1;
        dct->nomcat1 = "Departamento", dct->nomcat2 = "Grupo", dct->nomcat3 = "Línea";
        dct->nomdetdir1 = "Provincia", dct->nomdetdir2 = "Distrito";
        const auto& goods = stored::goods();
        for (const char* number : {"000041", "000042"}) stored::document("FAC", number, {goods[0]});
        stored::document("FAC", "000050", {goods[0]}, [](CpdocuML& cpd) { cpd.fecemis = qv::Date(2024, 7, 1); });
        stored::document("FAC", "000043", {goods[0]}, [](CpdocuML& cpd) { cpd.codven = "V2"; });
    }

    // Writes one record by the names of its table and fields. prime() comes before the fields, so
    // the values given here have the last word and the other fields keep what prime() left.
    static void add(const char* table, std::initializer_list<std::pair<const char*, qv::Value>> fields) {
        const auto row = qv::findTable(table)->make();
        row->prime();
        for (const auto& [name, value] : fields) row->field(name).write(value);
        qv::insert(*row);
    }

    // Builds a format with one band that prints the text for each detail row. The head goes in
    // front of the band as whole lines, such as start, filter or order; an empty one leaves a
    // blank line.
    static PrintRequest requestOf(const std::string& head, const std::string& text, const std::shared_ptr<Caught>& to) {
        PrintRequest request;
        request.format = std::make_shared<print::Format>(
            print::Format::read("report 1\n" + head + "\nband detail 5\n  text 0 0 180 5 \"" + text + "\"\n"));
        request.output = to;
        return request;
    }

    /** The numbers of the invoices that a batch prints while a user answers. */
    static std::string batch(Script user) {
        const auto caught = std::make_shared<Caught>();
        play(
            [&] {
                // The start line opens the window, and its answers decide which invoices follow.
                // Ordering by number keeps the expected text independent of the order in which the
                // invoices were stored.
                runReport("Formatos_Factura",
                          requestOf("start \"SVenFec()\"\norder +CPT:NUMREF", "{CPT:NUMREF}", caught));
            },
            std::move(user));
        return caught->text();
    }

    /** What a text prints for the one seller, in a report that knows all windows; then the shared variables named. */
    static std::string answers(const std::string& text, Script user, std::initializer_list<const char*> shared = {}) {
        ReportType row =
            parseReportTypes("report Todas\nvalue TipReg byte \"\" from=GLO:TIPREG\nvalue NombrePro text 40 \"\"")
                .front();
        row.tables = reportType("VendedoresCobradores")->tables;
        for (const char* name :
             {"SelecVENDEDOR", "SelecDepa", "SeleccProveedore", "SelClasificador", "SelecInventarioDep",
              "SelectRegion1REP_Brw", "SelectRegion2REP_Brw", "Parametros", "SProCliFec", "PantallaGeneral", "Usuario",
              "Clase", "CodigoPostal", "Detalledescripcion", "OpcionesServicios", "SeleccionarOpciones"})
            row.functions.push_back({name});
        const auto caught = std::make_shared<Caught>();
        std::string more;
        play(
            [&] {
                // The run has a name here because the shared variables are read from it after the
                // report has finished. In the text, {Cancelo} stands after a call to tell how that
                // window was closed.
                ReportRun run(row, requestOf("", text, caught));
                run.report.run();
                for (const char* name : shared) more += "/" + run.shared(name, "text 20").read().asText();
            },
            std::move(user));
        return caught->text() + more;
    }
};

void enter(User& u) { u.press(key::Enter); }
void escape(User& u) { u.press(key::Esc); }
void accept(User& u) { u.click("Aceptar"); }
void leave(User& u) { u.click("Salir"); }
// Replaces all that the field holds; an empty text just clears it. The Tab at the end leaves the
// field, which is when the window checks it, so a wrong date or an unknown code brings up its
// message or list at this point.
void fill(User& u, const char* field, const std::string& text) {
    u.click(field), u.press(key::Ctrl + 'A'), u.press(key::Delete), u.type(text + "\t");
}
Script does(void (*step)(User&)) {
    return [step](User& u) { step(u); };
}

TEST_F(Asking, ABatchHoldsTheInvoicesThatWereAskedForAndNoneAfterNo) {
    // 000043 fails on its seller and 000050 on its date, 1 July against a period that ends on 30
    // June, so each limit has an invoice that shows whether it works.
    EXPECT_EQ(batch([](User& u) { fill(u, "Vendedor:", "V1"), u.shot("batch.png"), accept(u), u.answer("Sí"); }),
              "000041\n000042");
    EXPECT_EQ(batch([](User& u) {
                  u.click("Todos los Vendedores"), fill(u, "Hasta la fecha:", ""), accept(u), u.answer("Sí");
              }),
              "000041\n000042\n000043\n000050");
    EXPECT_EQ(batch([](User& u) { u.click("Todos los Vendedores"), accept(u), u.answer("No"); }), "");
    EXPECT_EQ(batch(does(escape)), "");
}

TEST_F(Asking, ListsAnswerTheChosenRowOrSayThatTheyWereLeft) {
    add("Operaciones", {{"OPERACIONES", "Ñ1 Mayoreo"}});
    // The upper end of the range of sellers. Choosing V1 sets it to V1; closing the list without a
    // choice fills it with Z, which leaves the range open at the top.
    const auto range = {"GLO:CODVENHAS"};
    EXPECT_EQ(answers("{SelecVENDEDOR()}:{Cancelo}", does(enter), range), "V1:No/V1");
    // Both Esc and Salir answer an empty text, but in this list Esc leaves Cancelo at No and Salir
    // sets it to Si. SelecDepa() below gives Si on Esc, so the rule differs from list to list.
    EXPECT_EQ(answers(
                  "{SelecVENDEDOR()}:{Cancelo}", [](User& u) { u.shot("pick.png"), escape(u); }, range),
              ":No/ZZZZZZZZZZZ");
    EXPECT_EQ(answers("{SelecVENDEDOR()}:{Cancelo}", does(leave), range), ":Si/ZZZZZZZZZZZ");
    EXPECT_EQ(answers("{SelecDepa()}:{Cancelo}", does(escape)), ":Si");
    EXPECT_EQ(answers("{SelecDepa()}", [](User& u) { u.press(key::F2), u.type("dep\n"), enter(u); }), "02");
    EXPECT_EQ(answers("{SelecClientes()} {NombrePro}", does(enter)), "C0001 Constructora Los Almendros, S.A.");
    EXPECT_EQ(answers("{SelClasificador()}", does(enter), {"Clasificador"}), "Ñ1/Ñ1 Mayoreo");
    EXPECT_EQ(answers("{SelecInventarioDep()}", does(enter)), "P0000118");
}

/** A report that asks with a window and prints one field, limited as the designer writes it for these fields. */
struct Limited {
    // The window is both the function that is called and the name under which the catalogue lists
    // it. The printed field also sorts the rows, so the expected rows stand in its order.
    const char *type, *window, *printed;
    std::vector<const char*> fields;  // one for each answer of the window; "": the owner chose none
    Script user;
    const char* rows;
};

TEST_F(Asking, AWindowPrintsTheRowsThatWereAskedFor) {
    const auto& goods = stored::goods();
    // C0011 gets invoice 000111, which is "0001" and the code from its fourth character on. Its
    // order is the code without the C, 0011, and its hour is 8 plus the last digit, 9:00.
    // Customer, order and hour can thus each single out one of the three.
    for (const char* code : {"C0010", "C0011", "C0012"}) {
        add("ProCliML", {{"TIPREG", 1}, {"CODIGO", code}, {"NOMBRE", code}});
        stored::document("FAC", (std::string("0001") + (code + 3)).c_str(), {goods[1]}, [code](CpdocuML& cpd) {
            cpd.codigo = code, cpd.codven = "V3", cpd.odc = code + 1, cpd.hora = qv::Time(8 + code[4] - '0', 0);
        });
    }
    for (const char* code : {"S1", "S2"}) {
        add("Servidores", {{"CODSER", code}, {"NOMBRE", code}});
        // One row in May and one in June for each server. The script types only servers, so the
        // expected S2-6 without S2-5 shows that the June period applies too.
        for (const int month : {5, 6})
            add("DetMovML", {{"CONTROL", std::string(code) + "-" + std::to_string(month)},
                             {"FECHORA", std::string(code) + std::to_string(month)},
                             {"CODSER", code},
                             {"FECEMIS", qv::Date(2024, month, 10)}});
    }
    // The names made from this differ only in their 41st character, so a condition that compared
    // just 40 characters would print both movements instead of movement 2.
    const std::string long40(40, 'L');
    for (const char* last : {"1", "2"}) {
        // Both names begin with "Ñ1", which is all that SelClasificador() answers in the test
        // above, so the condition has to tell them apart by the rest.
        add("Operaciones", {{"OPERACIONES", std::string("Ñ1 Zona ") + last}});
        add("Beneficiarios", {{"NOMBRE", long40 + last}});
        stored::document("PRE", last, {}, [last](CpdocuML& cpd) { cpd.operaciones = std::string("Ñ1 Zona ") + last; });
        add("Movbanco", {{"CONTROL", last}, {"BENEFICIARIO", long40 + last}});
    }
    dct->fechaproceso = qv::Date(2024, 6, 15);
    // Eight movements, one for each bank, kind and month, and named after all three, such as
    // B2CH6. A limit that gets lost shows up as extra rows.
    for (const char* bank : {"B1", "B2"}) {
        add("Bancos", {{"CODIGO", bank}, {"NOMBRE", bank}});
        for (const char* kind : {"CH", "DP"})
            for (const int month : {5, 6})
                add("Movbanco", {{"CONTROL", std::string(bank) + kind + std::to_string(month)},
                                 {"CODIGO", bank},
                                 {"FECHA", qv::Date(2024, month, 10)},
                                 {"TIPOREF", kind}});
    }
    // These sellers must exist: an unknown code opens a list as soon as its field is left, and the
    // scripts made by codes() have no step that closes one.
    for (const char* code : {"V2", "V3"}) add("Vendedores", {{"CODVEN", code}, {"NOMBRE", code}});
    // Fills two fields and accepts; they may be the ends of a range or two separate limits, such
    // as seller and order. The four pointers are copied because the script runs after this call
    // has returned.
    const auto codes = [](const char* from, const char* to, const char* first, const char* last) {
        return [=](User& u) {
            // The second click takes back the first, so the box ends as it was and the codes typed
            // next set the limits. Windows without such a box go straight to the fields.
            if (u.shows("Todos")) u.click("Todos"), u.click("Todos");
            fill(u, from, first), fill(u, to, last), accept(u);
        };
    };
    // An empty code typed into a window leaves that end open: from C0011 to nothing prints C0012
    // too. An empty entry among the fields keeps that answer out of the filter instead. The last
    // case closes its window and expects all nine documents: four invoices and two PRE documents
    // of C0001, and one for each new customer.
    Limited cases[] = {
        {"Clientes",
         "SProCli",
         "PRO:CODIGO",
         {"PRO:CODIGO"},
         codes("Cliente Desde:", "Cliente Hasta:", "C0010", "C0011"),
         "C0010\nC0011"},
        {"Clientes",
         "SProCli",
         "PRO:CODIGO",
         {"PRO:CODIGO"},
         codes("Cliente Desde:", "Cliente Hasta:", "C0011", ""),
         "C0011\nC0012"},
        {"Ventas",
         "SProCliFec",
         "CPD:NUMREF",
         {"CPD:CODIGO", "CPD:FECEMIS"},
         codes("Cliente Desde:", "Cliente Hasta:", "C0011", "C0012"),
         "000111\n000112"},
        {"Ventas", "SVendedoresFec", "CPD:NUMREF", {"CPD:CODVEN", ""}, codes("Desde:", "Hasta:", "V2", "V2"), "000043"},
        {"Ventas",
         "SFecHora",
         "CPD:NUMREF",
         {"CPD:FECEMIS", "CPD:HORA"},
         codes("Hora desde:", "Hora hasta:", "09:00AM", "09:30AM"),
         "000111"},
        {"Movimiento_Pendiente",
         "Parametros",
         "CPD:NUMREF",
         {"CPD:CODVEN", "", "CPD:ODC"},
         codes("Vendedor:", "Orden de Compra:", "V3", "0012"),
         "000112"},
        {"Movimiento_Pendiente",
         "Parametros",
         "CPD:NUMREF",
         {"CPD:CODVEN", "", "CPD:ODC"},
         codes("Vendedor:", "Orden de Compra:", "V3", ""),
         "000110\n000111\n000112"},
        {"MovimientosBancos",
         "SFecBancoMes",
         "MOV:CONTROL",
         {"MOV:FECHA", "MOV:CODIGO", "MOV:TIPOREF"},
         [](User& u) {
             u.click("¿ Todos los bancos ?:"), u.click("¿ Todos los bancos ?:");
             fill(u, "Banco Desde:", "B2"), fill(u, "Banco Hasta:", "B2"), accept(u);
         },
         "B2CH6\nB2DP6"},
        {"MovimientosBancos",
         "SFecBanco",
         "MOV:CONTROL",
         {"MOV:FECHA", "MOV:CODIGO", "MOV:TIPOREF"},
         [](User& u) {
             // "b1" in small letters has to find bank B1. The start moves back to May and the end
             // is not typed, so the cheques of both months print and the DP rows do not.
             fill(u, "Fecha Desde:", "01/05/2024"), fill(u, "Banco Desde:", "b1"), fill(u, "Banco Hasta:", "B1");
             u.click("Tipo :"), u.click("Cheques"), accept(u);
         },
         "B1CH5\nB1CH6"},
        {"MovimientosBancos",
         "SMesAnioBanco",
         "MOV:CONTROL",
         {"MOV:FECHA", "MOV:CODIGO"},
         [](User& u) {
             u.click("Mes :"), u.click("Mayo");
             fill(u, "Banco Desde:", "B2"), fill(u, "Banco Hasta:", "B2"), accept(u);
         },
         "B2CH5\nB2DP5"},
        {"Movimiento_Servidores",
         "SServidoresFec",
         "DET:CONTROL",
         {"DET:CODSER", "DET:FECEMIS"},
         codes("Desde el servidor:", "Hasta el servidor:", "S2", "S2"),
         "S2-6"},
        {"Inventario",
         "SeleccionarOpciones",
         "INV:CODPRO",
         {"", "", "", "", "INV:CODPRO"},
         [](User& u) {
             u.click("Todos los Productos");
             fill(u, "Desde el producto:", "P0000231"), fill(u, "Hasta el producto:", "P0000231"), accept(u);
         },
         "P0000231"},
        {"Ventas",
         "SelClasificador",
         "CPD:NUMREF",
         {"CPD:OPERACIONES"},
         [](User& u) { u.press(key::Down), enter(u); },
         "2"},
        {"MovimientosBancos",
         "SelecBEN",
         "MOV:CONTROL",
         {"MOV:BENEFICIARIO"},
         [](User& u) { u.press(key::Down), enter(u); },
         "2"},
        {"Clientes", "CodigoPostal", "PRO:CODIGO", {"PRO:CODIGO"}, does(accept), "C0001\nC0010\nC0011\nC0012"},
        {"Ventas",
         "SelecUSUARIOS",
         "CPD:CODIGO",
         {"CPD:IDCAJERO"},
         does(escape),
         "C0001\nC0001\nC0001\nC0001\nC0001\nC0001\nC0010\nC0011\nC0012"},
    };
    // Each case takes two runs: the first supplies the catalogue from which the filter is written,
    // the second prints with that filter. The cases are not const because each script is moved
    // out.
    for (Limited& one : cases) {
        SCOPED_TRACE(std::string(one.type) + " " + one.window);
        const auto caught = std::make_shared<Caught>();
        play(
            [&] {
                std::string filter;
                {
                    ReportRun run(*reportType(one.type), requestOf("", "x", caught));
                    for (const print::DataTable& table : run.report.catalogue())
                        for (const print::Datum& datum : table.data) {
                            if (datum.name != one.window) continue;
                            if (datum.answers.empty()) filter = std::string(one.fields[0]) + " = " + one.window + "()";
                            // Answers and fields are matched by position, so a different count
                            // would pair an answer with the wrong field or read past the end of
                            // the fields.
                            ASSERT_TRUE(datum.answers.empty() || datum.answers.size() == one.fields.size());
                            for (std::size_t i = 0; i < datum.answers.size(); ++i) {
                                // Skipped answers add nothing, and " and " goes only behind a
                                // condition that is already there. The four empty fields of
                                // SeleccionarOpciones therefore leave one bare condition on
                                // INV:CODPRO.
                                if (!*one.fields[i]) continue;
                                const bool text = run.value(datum.answers[i].from).isText();
                                filter += (filter.empty() ? "" : " and ") +
                                          print::conditionFor(datum.answers[i], text, one.fields[i]);
                            }
                        }
                }
                // When the filter itself calls the window, a start line would open it once more
                // than the script expects. Conditions that only read the window's answers open
                // nothing, so they need the start line to ask before the rows are chosen.
                const bool asks = filter.find('(') != filter.npos && filter.find(one.window) != filter.npos;
                const std::string start = asks ? "" : "start \"" + std::string(one.window) + "()\"\n";
                runReport(one.type, requestOf(start + "filter \"" + filter + "\"\norder +" + one.printed,
                                              "{" + std::string(one.printed) + "}", caught));
            },
            std::move(one.user));
        EXPECT_EQ(caught->text(), one.rows);
    }
}

TEST_F(Asking, ARegionNarrowsTheNextList) {
    // With one district in each province, the full list has two rows and a list narrowed to
    // Herrera has Chitré alone.
    for (const auto& [province, district] : {std::pair{"Coclé", "Penonomé"}, {"Herrera", "Chitré"}}) {
        add("EntidadGeo1", {{"NOMBREEGEO1", province}});
        add("EntidadGeo2", {{"NOMBREEGEO1", province}, {"NOMBREEGEO2", district}});
    }
    EXPECT_EQ(answers("{SelectRegion1REP_Brw()} {SelectRegion2REP_Brw()}",
                      [](User& u) {
                          u.doubleClick("Herrera");
                          EXPECT_EQ(u.title(), "Distrito de Provincia");
                          enter(u);
                      }),
              "Herrera Chitré");
    EXPECT_EQ(answers("{SelectRegion2REP_Brw()}{Cancelo}",
                      [](User& u) {
                          // The province chosen in the call above must not reach this new run:
                          // with no province, the list shows the districts of both.
                          EXPECT_EQ(u.rows(), 2);
                          leave(u);
                      }),
              "No");
}

TEST_F(Asking, DatesMustBeInOrderAndATextLeavesThemAlone) {
    EXPECT_EQ(answers("{DesdeHasta()}{Clase()} {FechaDesde} {FechaHasta}",
                      [](User& u) {
                          u.shot("dates.png");
                          // 10 June still lies before the end of the period, so the message comes
                          // only when the end becomes 9 June. The focus then returns to the start
                          // date, and 8 June puts the two in order.
                          fill(u, "Fecha desde :", "10/06/2024"), fill(u, "Fecha  hasta :", "09/06/2024");
                          EXPECT_EQ(u.message(), "La fecha desde no puede ser mayor a la fecha hasta.");
                          u.answer("Aceptar");
                          EXPECT_EQ(u.focus(), "Fecha desde :");
                          fill(u, "Fecha desde :", "08/06/2024"), accept(u);
                          // This goes to the window of Clase(), the second call in the text, which
                          // must keep the dates that DesdeHasta() has set.
                          u.type("A"), accept(u);
                      }),
              "0A 08/06/2024 09/06/2024");
    // Esc drops the typed A, and the start is 1 June from the constructor again, not the 8 June
    // typed in the run before.
    EXPECT_EQ(answers("{Clase()}{Cancelo} {FechaDesde}", [](User& u) { u.type("A"), escape(u); }), "Si 01/06/2024");
    EXPECT_EQ(answers("{CódigoPostal()}{Usuario()}{Detalledescripcion()}",
                      [](User& u) {
                          u.type("07"), accept(u), u.type("ANA"), accept(u);
                          u.click("Detallar producto?"), accept(u);
                      }),
              "07ANA1");
}

TEST_F(Asking, AnUnknownCodeIsTakenOnTheSecondTry) {
    EXPECT_EQ(answers("{Parametros()}{Cancelo}",
                      [](User& u) {
                          // X9 belongs to no seller, so leaving the field opens the list. Closing
                          // that list without a choice keeps X9 and returns to the field, and
                          // accepting now stores it in GLO:PROCLIDESDE.
                          fill(u, "Vendedor:", "X9");
                          leave(u);  // the list
                          EXPECT_EQ(u.focus(), "Vendedor:");
                          accept(u);
                      },
                      {"GLO:PROCLIDESDE", "GLO:PROCLIHASTA"}),
              "0No/X9/");
    EXPECT_EQ(
        answers("{SProCliFec()}",
                [](User& u) { fill(u, "Cliente Desde:", "C0001"), u.shot("parties.png"), u.click("Todos"), accept(u); },
                {"GLO:PROCLIDESDE", "GLO:PROCLIHASTA"}),
        "0//ZZZZZZZZZZZZZZZZ");
}

TEST_F(Asking, TheGeneralWindowKeepsWhatWasTyped) {
    // Cancelo is Si here, yet the next call must still find Norte. That call makes a new run, so
    // the text has to be kept outside the run.
    EXPECT_EQ(answers("{PantallaGeneral()}{Cancelo}",
                      [](User& u) { fill(u, "Cadena 1:", "Norte"), u.shot("general.png"), leave(u); }),
              "0Si");
    EXPECT_EQ(answers("{PantallaGeneral()}{Cancelo}", does(accept), {"GLO:TIPOSTRINGDESDE", "GLO:TIPOLOGICO"}),
              "0No/Norte/SI");
}

TEST_F(Asking, RangesOfCategoriesAndServices) {
    const std::string last(15, 'Z');
    EXPECT_EQ(answers("{SelOpciones()}", does(accept), {"GLO:DEPODES", "GLO:DEPOHAS", "GLO:PROHAS", "CT5H"}),
              "0/01/05/" + last + "/" + last);
    EXPECT_EQ(answers("{SelOpciones()}",
                      [](User& u) {
                          // Only the first warehouse is typed, so the last stays 05 as in the call
                          // above. The category keeps an empty lower end and an upper end of Z.
                          u.click("Todos los registros de Departamento"), u.click("Todos los Almacenes");
                          fill(u, "Desde el almacén:", "02"), accept(u);
                      },
                      {"GLO:DEPODES", "GLO:DEPOHAS", "CT1D", "CT1H"}),
              "0/02/05//" + last)
        << "what is left empty limits nothing";
    for (const char* code : {"A", "B"}) {
        add("DepartML", {{"CODIGO", code}, {"NOMBRE", "Taller"}});
        add("InventML", {{"CODPRO", std::string("S") + code}, {"CODIGO", code}, {"TIPINV", 1}, {"DESCRIP1", "Corte"}});
    }
    EXPECT_EQ(answers("{OpcionesServicios()}{Cancelo}",
                      [](User& u) {
                          EXPECT_FALSE(u.enabled("Todos los Almacenes"));
                          // Department A must narrow the services to SA. The single row also shows
                          // that neither SB nor the products of the shop get into this list.
                          u.click("Todos los registros de Departamento"), fill(u, "Departamento:", "A");
                          u.click("Todos los servicios"), u.pick("Desde el servicio:");
                          EXPECT_EQ(u.rows(), 1);
                          enter(u);
                          // Leaving the second list without a choice must not undo the first:
                          // GLO:PRODES still holds SA once the window is accepted.
                          u.pick("Hasta el servicio:"), leave(u);
                          u.shot("options.png");
                          accept(u);
                      },
                      {"GLO:CODCAT1H", "CT1D", "GLO:PRODES"}),
              "0No/A/A/SA");
}

}  // namespace

}  // namespace shop::reports
