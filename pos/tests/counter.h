/*
 * Puts a till with a known cashier, customer and stock before a simulated user, so that a test
 * writes little more than what that user does. The constructor first changes the shared user
 * settings in dct and stores the products and buttons; at() then opens a till of the chosen kind,
 * runs the script and leaves the till again. What was sold is read back from the tables with
 * documents and allLines.
 */
#pragma once
#include "data/documents/kinds.h"
#include "data/tables/propro.h"
#include "data/tables/seriales.h"
#include "pos/windows/windows.h"
#include "runtime/testing/fingers.h"
#include "tests/support/till.h"

namespace shop::pos {

using ui::User;
namespace key = ui::key;

/** A cashier whose customer is fixed too, with a coffee of 10 and a bread of 20 at 8 % on the first two buttons. */
class Counter : public Till {
  public:
    static constexpr auto coffee = "7591000000017", bread = "7591000000024";

    Counter() {
        dct->actcliente = false;
        dct->valcliente = "C1";
        dct->canautomat = true;
        // True in facput or facdel takes a right away from the cashier, so a test about a
        // restricted user turns just that one on again.
        dct->facput = dct->facdel = dct->facesp = dct->facpre = dct->facped = dct->facne = dct->facfac = false;
        add(product(coffee, 10, 1000));
        add(product(bread, 20, 1000, 8));
        button(1, coffee, "Café");
        button(2, bread, "Pan");
    }

    static void button(int number, const std::string& code, const std::string& caption, const std::string& file = "") {
        // Button 2 gives the keys Producto_pos_1_2, Descrip_pos_1_2 and Imagen_pos_1_2.
        const std::string place = "_pos_1_" + std::to_string(number);
        setting(("Producto" + place).c_str(), code, "Sistemas");
        setting(("Descrip" + place).c_str(), caption, "Sistemas");
        setting(("Imagen" + place).c_str(), file, "Sistemas");
    }

    /** The script ends at the till, which is left after it. */
    static void at(SaleVariant variant, const ui::Hook<void(User&)>& script, SaleKind kind = SaleKind::invoice) {
        ui::play([=] { openTill(tillOf(variant), kind); },
                 [&](User& u) {
                     // No message may be open before or after the script; one left behind would
                     // receive the Alt+S and the answer that are meant for leaving the till.
                     EXPECT_EQ(u.message(), "");
                     script(u);
                     EXPECT_EQ(u.message(), "");
                     u.press(key::Alt + 'S');
                     u.answer("Sí");
                 });
    }
    static void wide(const ui::Hook<void(User&)>& script) { at(SaleVariant::pos, script); }
    static void compact(const ui::Hook<void(User&)>& script) { at(SaleVariant::posCompact, script); }

    static constexpr auto shortWindow = "Total General:", fullWindow = "Total general:";

    /** Through the full totals, and the detail of the payment where it opens. */
    static void acceptFullTotals(User& u) {
        ASSERT_TRUE(u.shows(fullWindow));
        // The limit of three clicks ends the loop when a window refuses to close, so that a
        // failing test does not hang.
        for (int window = 0; window < 3 && !u.shows("Totalizar"); ++window) u.click("Aceptar");
    }

    static void scan(User& u, const std::string& code) { u.burst(code + "\n"); }

    static void addCustomer(const char* code, const char* name, const char* kind, int level = 0) {
        ProCliML pro;
        pro.prime();
        pro.tipreg = docSide::customer;
        pro.codigo = code;
        pro.nombre = name;
        pro.tipocli = kind;
        pro.precio = static_cast<std::uint8_t>(level);
        add(std::move(pro));
    }

    /** TEL costs 100 and has the serials S1 and S2 in stock. KIT costs 150 and holds one of it and two coffees. */
    static void addPhoneAndKit() {
        InventML phone = product("TEL", 100, 2), set = product("KIT", 150, 0);
        phone.usaserial = set.procompuesto = true;
        add(std::move(phone));
        add(std::move(set));
        // The first element has to name std::pair, because the type of the list is deduced from it
        // and the second is only a braced pair.
        for (const auto& [part, quantity] : {std::pair("TEL", 1), {coffee, 2}}) {
            ProPro rpp;
            rpp.codpro = "KIT";
            rpp.codpropro = part;
            rpp.cantidad = quantity;
            add(std::move(rpp));
        }
        for (const char* serial : {"S1", "S2"}) {
            Seriales ser;
            ser.codigo = "01";
            ser.codpro = "TEL";
            ser.serial = serial;
            add(std::move(ser));
        }
    }

    static std::vector<CpdocuML> documents(const char* tiptran, const char* customer = "C1") {
        CpdocuML cpd;
        cpd.tipreg = docSide::customer;
        cpd.codigo = customer;
        cpd.tiptran = tiptran;
        // The 3 matches the three key fields filled above; allLines passes 0 with a blank record
        // to get the lines of every document.
        return rowsOf(cpd, CpdocuML::keycpd03, 3);
    }
    static std::vector<DetMovML> allLines() { return rowsOf(DetMovML(), DetMovML::keydet01, 0); }
};

}  // namespace shop::pos
