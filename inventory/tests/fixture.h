/*
 * Sets up the rights, price names and category levels that the inventory tests share through glo
 * and dct, together with department FER and group TORNILLERÍA, and gives the tests short ways to
 * build a product and fill in a field.
 */
#pragma once
#include <array>

#include "data/company/session.h"
#include "data/products/tests/fixture.h"
#include "data/tables/departml.h"
#include "data/tables/grupos.h"
#include "data/tables/parameml.h"
#include "inventory/windows/product_lists.h"
#include "runtime/testing/scripted_user.h"

namespace shop::inventory {

/** A shop with one category whose user may do everything. */
class GoodsOn : public ShopOn {
  protected:
    GoodsOn() {
        glo->titprecio1 = "Mayor", glo->titprecio2 = "Detal", glo->titprecio3 = "Empleado", glo->idimpuesto = "ITBMS";
        dct->nomcat1 = "Departamento", dct->nomcat2 = "Grupo", dct->nomcat3 = "Línea";
        dct->cat1 = dct->modifprecios = dct->modifcostos = dct->modifexis = dct->prodel = true;
        ParameML par;
        par.prime();
        par.control = 1, par.contadorser = 41;
        qv::accumulate(std::array<const qv::Record*, 1>{&par});
        DepartML dep;
        dep.codigo = "FER", dep.nombre = "Ferretería", dep.contador = 41;
        add(std::move(dep));
        Grupos gru;
        gru.grupoinv = "TORNILLERÍA";
        add(std::move(gru));
    }
    // The mask is set after dct->clear(), so that the clearing cannot take it away again.
    ~GoodsOn() override { dct->clear(), glo->clear(), dct->maskcant = "@n-12.2"; }

    // Returns a record that is not stored yet. The margin is a share of the price, not of the
    // cost: 10 sold at 20 gives 50.
    static InventML goods(const std::string& code, const std::string& name, int cost = 10) {
        InventML inv = product(code, name);
        inv.codigo = "FER", inv.grupoinv = "TORNILLERÍA";
        inv.costoact = inv.costopro = inv.costoant = cost;
        inv.precio1 = inv.precio2 = inv.precio3 = cost * 2;
        inv.utilprecio1 = inv.utilprecio2 = inv.utilprecio3 = 50;
        return inv;
    }
    // The closing tab leaves the field, so the caller finds the focus on the next one.
    static void type(ui::User& u, const char* caption, const char* text) {
        u.click(caption), u.type(text), u.type("\t");
    }
};

}  // namespace shop::inventory
