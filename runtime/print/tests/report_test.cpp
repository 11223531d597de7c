/*
 * Prints small reports over three articles and their movements on each database, and compares the
 * pages as one line of text. request() turns a few lines of format into a request, articles() runs
 * it on a report of articles alone, and printed() flattens the first page. Tests that need joins,
 * windows or callbacks build their own report, whose variables are bound by reference and so can
 * change between two runs. The tests of cancelling call run() with an output of their own instead
 * of pages().
 */
#include "runtime/print/report.h"

#include "runtime/store/tests/fixture.h"

using namespace qv;

namespace {

/** Three articles with their movements, printed as a type of report would. */
class ReportTest : public OnEachDatabase {
  protected:
    ReportTest() {
        const std::pair<const char*, const char*> all[] = {{"A1", "Árbol"}, {"A2", "O'Higgins"}, {"A3", "zapato"}};
        for (const auto& [codigo, nombre] : all) {
            Articulo a = articulo(codigo, nombre);
            // The digit of the code sets both price and movements: A1 costs 10.50 and has one, A3
            // costs 31.50 and has three, with quantities 1, 2 and 3.
            a.precio = Number((codigo[1] - '0') * 1050, 2);
            insert(a);
            for (int i = 0; i < codigo[1] - '0'; ++i) {
                Movimiento m;
                m.codigo = codigo;
                m.cantidad = i + 1;
                insert(m);
            }
        }
    }

    // The head goes in ahead of the band, where lines such as order, filter or start belong.
    static print::Request request(const std::string& head, const std::string& text = "{ART:CODIGO}") {
        print::Request request;
        request.format = std::make_shared<print::Format>(print::Format::read(
            "report 1\ntype Articulos\npage margin=0\n" + head + "\nband detail 5\n text 0 0 90 5 \"" + text + "\""));
        return request;
    }

    // A report without rows gives no pages, which reads as "nothing". Only the first page is
    // looked at.
    static std::string printed(print::Report& report) {
        const auto pages = report.pages();
        std::string lines = pages ? pages->lines(0) : "nothing";
        for (char& c : lines)
            if (c == '\n') c = ' ';
        return lines;
    }

    std::string articles(const std::string& head, const std::string& text = "{ART:CODIGO}") {
        Articulo art;
        Text<60> desde = "A2";
        print::Report r("Articulos", request(head, text));
        r.rows(art, "Artículos", Articulo::porCodigo).variable("TipoOpción", desde, "Desde");
        return printed(r);
    }
};
ON_EACH_DATABASE(ReportTest);

TEST_P(ReportTest, FiltersAndOrdersOfTheFormat) {
    // A filter is an expression or, after SQL, a condition for the database; an equals sign means
    // that its text is calculated first. With A2 in the variable, the fourth case becomes
    // ART:CODIGO = 'A2'. The fifth leaves A1 out because its price is exactly 10.50.
    const std::pair<const char*, const char*> cases[] = {
        {"", "A1 A2 A3"},
        {R"(order "-ART:NOMBRE")", "A3 A2 A1"},
        {R"(filter "ART:CODIGO >= TipoOpcion")", "A2 A3"},
        {R"(filter "='ART:CODIGO = ''' & TipoOpción & ''''")", "A2"},
        {R"(filter "SQL PRECIO > 10.50 AND NOMBRE <> 'zapato'")", "A2"},
        {R"(filter "SQL CODIGO >= :TipoOpcion OR NOMBRE = 'O''Higgins'")", "A2 A3"},
        {R"(filter "SQL='CODIGO = ''' & TipoOpcion & ''' OR PRECIO > ' & 21 + 1")", "A2 A3"},
        {R"(filter "ART:CODIGO = 'B'")", "nothing"},
    };
    for (const auto& [head, rows] : cases) EXPECT_EQ(articles(head), rows) << head;
}

TEST_P(ReportTest, FiltersAreOneConditionAndNothingElse) {
    for (const char* const bad :
         {"SQL 1=1; DELETE FROM articulo", "SQL 1=1) OR (1=1", "SQL 1=1 -- x", "SQL 1=1 /* x */", "SQL CODIGO = 'A",
          "SQL (1=1", "SQL CODIGO = :Nadie", "ART:CODIGOS = 'A'", "=NADIE"})
        EXPECT_THROW(articles("filter \"" + std::string(bad) + "\""), std::runtime_error) << bad;
    Articulo art;
    // Put between quotes as it stands, this would read CODIGO = 'x' OR '1'='1' and bring all the
    // articles. Finding none shows that its quotes stay part of the value compared.
    Text<60> typed = "x' OR '1'='1";
    print::Report r("", request(R"(filter "SQL='CODIGO = ''' & Escrito & ''''")"));
    r.rows(art, "Artículos").variable("Escrito", typed, "Escrito");
    EXPECT_EQ(printed(r), "nothing") << "what a user types stays a text";
}

TEST_P(ReportTest, JoinsAndWhatTheTypeAdds) {
    Articulo art;
    Movimiento mov;
    Reserva extra;
    Decimal<2> saldo;
    print::Report r("Articulos",
                    request("order \"+ART:CODIGO\"", "{ART:CODIGO} {MVT:CANTIDAD|n3} {SALDO|n5} {RSV:CODIGO}"));
    r.rows(art, "Artículos").join(mov, "Movimientos", {{"CODIGO", "ART:CODIGO"}}).where("ART:CODIGO <> 'A2'");
    r.other(extra, "Reservas").variable("SALDO", saldo, "Saldo");
    r.each = [&] {
        // Runs once for each row read, however often it is printed, so saldo goes 1, 2, 4, 7 over
        // the quantities 1, 1, 2, 3.
        saldo += mov.cantidad;
        if (art.codigo == "A1") extra.codigo = "R";
    };
    // Quantities hold three decimals, so units / 1000 is the whole number: 1 gives no copy, 2
    // gives one and 3 gives two.
    r.copies = [&] { return static_cast<int>(mov.cantidad.units / 1000) - 1; };
    EXPECT_EQ(printed(r), "A3 2 4 A3 3 7 A3 3 7") << "one row for each match, as often as the type says";
    // The second run goes on from a saldo of 7, hence the 8 in its first row. R is set for A1
    // alone and has to be gone again by A3.
    r.copies = nullptr;
    EXPECT_EQ(printed(r).substr(0, 20), "A1 1 8 R A3 1 9 A3 2") << "companions of one row never show on the next";
}

TEST_P(ReportTest, WindowsOfTheFormatRunOnceEachAndCanCancel) {
    Articulo art;
    Text<2> cancelo = "No";
    std::string log;
    const std::string head = "start \"Fechas()\"\ncancel \"Cancelo = 'Si'\"";
    print::Report r("", request(head, "{ART:CODIGO}{Usuario()}{Usuario()}"));
    r.rows(art, "Artículos").variable("Cancelo", cancelo, "Cancelo");
    r.window("Fechas", [&] { log += "fechas "; }, "Fechas");
    r.window(
        "Usuario",
        [&]() -> Value {
            log += "usuario ";
            // The length of the log tells the calls apart: 7 characters for fechas and 8 for
            // usuario make 15, and the second call makes 23. Both places in the format ask once,
            // before the rows, and the three rows show the same answers.
            return std::to_string(log.size());
        },
        "Usuario");
    r.begin = [&] { log += "begin"; };
    EXPECT_EQ(printed(r), "A11523 A21523 A31523");
    EXPECT_EQ(log, "fechas usuario usuario begin");
    cancelo = "Si";
    log.clear();
    EXPECT_EQ(printed(r), "nothing");
    // The condition is looked at after the starting window and before the others, so neither
    // Usuario nor begin is reached.
    EXPECT_EQ(log, "fechas ");
}

TEST_P(ReportTest, AFormatOfAnotherTypeIsRefused) {
    Articulo art;
    print::Report r("Clientes", request(""));
    r.rows(art, "Artículos");
    EXPECT_THROW(r.pages(), print::Trouble);
}

TEST_P(ReportTest, SamplesAreLaidOutAnewWithoutTheDatabase) {
    Articulo art;
    print::Report r("Articulos", request(""));
    r.rows(art, "Artículos", Articulo::porCodigo);
    r.window("Usuario", [] { ADD_FAILURE() << "the designer asks nothing"; }, "Usuario");
    const auto sample = r.sample(2);
    // From here on only what the sample holds can answer, including NOMBRE, which the first format
    // did not use.
    connection.reset();
    std::vector<print::Fault> faults;
    const auto format = request("", "{ART:NOMBRE}{Usuario()}").format;
    print::Object wrong = format->bands[0].objects[0];
    wrong.text = "{ART:NOMBER}";
    format->bands[0].objects.push_back(wrong);
    EXPECT_EQ(sample->pages(*format, faults)->lines(0), "Árbol\nO'Higgins");
    ASSERT_EQ(faults.size(), 1u);
    EXPECT_EQ(faults[0].object, 1);
    EXPECT_EQ(sample->shown(r.catalogue()[0].data[1]), "Árbol");
}

}  // namespace

TEST_P(ReportTest, AFilterThatNeverEndsCanBeCancelled) {
    struct Impatient : print::Output {
        bool goOn(std::int64_t) override { return false; }
        void end(const std::shared_ptr<const print::Pages>&, const print::Request&) override {}
    };
    const std::string table = Articulo().table().stored;
    // Twenty-five copies of the table with three rows each make 3^25 combinations, about 847
    // billion, and the sum uses a price from each copy.
    std::string tables = table + " a0", sum = "a0.PRECIO";
    for (int i = 1; i < 25; ++i) {
        tables += ", " + table + " a" + std::to_string(i);
        sum += "+a" + std::to_string(i) + ".PRECIO";
    }
    print::Request endless = request("filter \"SQL (SELECT MAX(" + sum + ") FROM " + tables + ") > 0\"");
    endless.output = std::make_shared<Impatient>();
    Articulo art;
    print::Report r("Articulos", endless);
    r.rows(art, "Artículos");
    EXPECT_EQ(r.run(), print::Outcome::cancelled);
    EXPECT_EQ(articles(""), "A1 A2 A3") << "the connection serves on";
}

TEST_P(ReportTest, ASlowFilterCanBeCancelledAfterItsFirstRows) {
    struct LosesPatience : print::Output {
        int heard = 0;
        // Goes on freely below 100 rows, then agrees once more and refuses from the next question
        // on.
        bool goOn(std::int64_t read) override { return read < 100 || !heard++; }
        void end(const std::shared_ptr<const print::Pages>&, const print::Request&) override {}
    };
    // With these 160 there are 163 articles, so the three copies in the filter make some 4.3
    // million combinations.
    for (int i = 100; i < 260; ++i) {
        Articulo more = articulo(std::to_string(i).c_str(), "Más");
        insert(more);
    }
    const std::string table = Articulo().table().stored;
    print::Request slow = request("filter \"SQL (SELECT MAX(a.PRECIO+b.PRECIO+c.PRECIO) FROM " + table + " a, " +
                                  table + " b, " + table + " c) > 0\"");
    slow.output = std::make_shared<LosesPatience>();
    Articulo art;
    print::Report r("Articulos", slow);
    r.rows(art, "Artículos");
    EXPECT_EQ(r.run(), print::Outcome::cancelled);
}

TEST_P(ReportTest, AFileThatWasCutOffIsNamed) {
    print::Request cut;
    cut.file = "formatos/Lista.rpt";
    // The band has no objects, as if the file ended too soon. The message is to name the file
    // without its folder.
    cut.format = std::make_shared<print::Format>(print::Format::read("report 1\ntype Articulos\nband detail 5"));
    Articulo art;
    print::Report r("Articulos", cut);
    r.rows(art, "Artículos");
    try {
        r.pages();
        ADD_FAILURE() << "a blank page";
    } catch (const print::Trouble& wrong) {
        EXPECT_TRUE(std::string(wrong.what()).starts_with("El formato «Lista.rpt»"));
    }
}
