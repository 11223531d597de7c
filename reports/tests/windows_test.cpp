#include <gtest/gtest.h>

#include "data/company/session.h"
#include "data/tables/vendedores.h"
#include "reports/dialogs/dialogs.h"
#include "reports/tests/stored.h"
#include "runtime/session.h"
#include "runtime/store/records.h"
#include "runtime/store/schema.h"
#include "runtime/windows/driver.h"
#include "tests/mariadb.h"

namespace {

class Asking : public testing::Test {
  protected:
    Asking() {
        qv::Stores& stores = qv::Session::current().stores;
        stores.business = stores.work = stores.station = connection.get();
        for (const qv::Table* table : qv::allTables())
            if (table->place != qv::Place::none) qv::createTable(*connection, *table);
        stored::company();
        glo->fecprodes = qv::Date(2024, 6, 1), glo->fecprohas = qv::Date(2024, 6, 30);
        const auto& goods = stored::goods();
        for (const char* number : {"000041", "000042"}) stored::document("FAC", number, {goods[0]});
        stored::document("FAC", "000050", {goods[0]}, [](CpdocuML& cpd) { cpd.fecemis = qv::Date(2024, 7, 1); });
        stored::document("FAC", "000043", {goods[0]}, [](CpdocuML& cpd) { cpd.codven = "V2"; });
    }
    ~Asking() override { qv::Session::current().stores = {}; }

    /** The numbers of the invoices that a format prints while a user answers. */
    std::string printed(const std::string& head, ui::Hook<void(ui::User&)> user) {
        PrintRequest request;
        request.format = std::make_shared<print::Format>(
            print::Format::read("report 1\ntype Formatos_Factura\npage letter\norder \"+CPT:NUMREF\"\n" + head +
                                "\nband detail 5\n  text 0 0 90 5 \"{CPT:NUMREF} {Cancelo}{Usuario()}\"\n"));
        const auto caught = std::make_shared<Caught>();
        request.output = caught;
        ui::play([&] { runReport({}, request); }, std::move(user));
        return caught->pages ? caught->pages->lines(0) : "nothing";
    }

    tests::Database database{qv::Dialect::sqlite};
    std::unique_ptr<qv::Connection> connection = database.open();
};

TEST_F(Asking, ManyInvoicesOfOneSeller) {
    EXPECT_EQ(printed("start \"SVenFec()\"",
                      [](ui::User& u) {
                          u.click("Vendedor:"), u.type("V1\t");

                          u.click("Aceptar");
                          u.answer("Sí");
                          u.type("ANA");
                          u.click("Aceptar");
                      }),
              "000041 NoANA\n000042 NoANA");
}

TEST_F(Asking, NothingIsLeftOverAfterNo) {
    EXPECT_EQ(printed("start \"SVenFec()\"\ncancel \"Cancelo = 'Si'\"",
                      [](ui::User& u) {
                          u.click("Todos los Vendedores");
                          u.click("Aceptar");
                          u.answer("No");
                      }),
              "nothing");
}

TEST_F(Asking, ListsAnswerTheChosenRowOrSayThatTheyWereLeft) {
    std::string answers;
    const auto run = [&](const char* list, ui::Hook<void(ui::User&)> user) {
        PrintRequest request;
        request.format = std::make_shared<print::Format>();
        Launch launch(*rowOf("Formatos_Especiales"), request);
        launch.set("TipReg", 1);
        ui::play(
            [&] {
                const auto row = pickList(list)->table().make();
                answers = pick(*pickList(list), launch, *row) ? row->field(pickList(list)->answer).read().text : "-";
                answers += "/" + launch.shared("GLO:CODVENHAS", "text 15").read().text + "/" +
                           launch.value("NombrePro").read().text;
            },
            std::move(user));
        return answers;
    };
    EXPECT_EQ(run("SelecVENDEDOR", [](ui::User& u) { u.press(ui::key::Enter); }), "V1/V1/");
    EXPECT_EQ(run("SelecVENDEDOR", [](ui::User& u) { u.press(ui::key::Esc); }), "-/ZZZZZZZZZZZ/");
    EXPECT_EQ(run("SeleccProveedore", [](ui::User& u) { u.press(ui::key::Enter); }),
              "C0001//Constructora Los Almendros, S.A.");
    EXPECT_EQ(run("SelecDepa",
                  [](ui::User& u) {
                      u.press(ui::key::F2);
                      u.type("dep\n");
                      EXPECT_EQ(u.rows(), 1);
                      u.press(ui::key::Enter);
                  }),
              "02//");
    EXPECT_EQ(run("SelecInventarioDep", [](ui::User& u) { u.press(ui::key::Enter); }), "P0000118//");
}

TEST_F(Asking, RangesOfCategoriesAndServices) {
    Launch launch(*rowOf("Formatos_Factura"), {});
    ui::play([&] { chooseOptions(launch, true); }, [](ui::User& u) { u.click("Aceptar"); });
    const auto value = [&](const char* name) { return launch.shared(name, "text 15").read().text; };
    EXPECT_EQ(value("GLO:DEPODES") + value("GLO:DEPOHAS") + value("GLO:PROHAS") + value("CODCAT5H"),
              "0105ZZZZZZZZZZZZZZZZZZZZZZZZZZZZZZ");
    EXPECT_EQ(launch.value("Cancelo").read().text, "No");
}

}  // namespace
