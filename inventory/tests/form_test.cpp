#include "inventory/form.h"

#include "data/company/session.h"
#include "data/products/tests/fixture.h"
#include "data/tables/departml.h"
#include "data/tables/grupos.h"
#include "data/tables/parameml.h"
#include "inventory/lists.h"
#include "runtime/store/view.h"
#include "runtime/windows/driver.h"

using namespace ui;

namespace {

class GoodsOn : public ShopOn {
  protected:
    GoodsOn() {
        glo->titprecio1 = "Mayor", glo->titprecio2 = "Detal", glo->titprecio3 = "Empleado", glo->idimpuesto = "ITBMS";
        dct->nomcat1 = "Departamento", dct->nomcat2 = "Grupo", dct->nomcat3 = "Línea";
        dct->cat1 = dct->modifprecios = dct->modifcostos = dct->modifexis = dct->prodel = true;
        ParameML par;
        par.prime();
        par.control = 1;
        qv::accumulate(std::array<const qv::Record*, 1>{&par});
        DepartML dep;
        dep.codigo = "FER", dep.nombre = "Ferretería", dep.contador = 41;
        add(std::move(dep));
        Grupos gru;
        gru.grupoinv = "TORNILLERÍA";
        add(std::move(gru));
    }
    ~GoodsOn() override { dct->clear(), glo->clear(), dct->maskcant = "@n-12.2"; }

    static void type(User& u, const char* caption, const char* text) { u.click(caption), u.type(text), u.type("\t"); }
};
ON_BOTH_DATABASES(GoodsOn);

}  // namespace

TEST_P(GoodsOn, AddChangeAndDeleteAProduct) {
    play([] { Inventario_Brw(); },
         [](User& u) {
             u.click("Agregar");
             EXPECT_EQ(u.title(), "Incluyendo producto");
             EXPECT_EQ(u.focus(), "Departamento:");
             u.click("Descripción 1:");
             EXPECT_EQ(u.message(), "No ha indicado el código de Departamento");
             u.answer("Aceptar");
             u.type("fer\tTORNILLERÍA\t\tT-100\tTornillo 1/4 pulg.\t");
             type(u, "Costo Actual:", "10");
             EXPECT_EQ(u.value("Costo Promedio:"), "10.00");
             type(u, "Mayor:", "12.50");
             EXPECT_EQ(u.value("Utilidad %:"), "20.00");
             u.shot("product.png");
             u.click("2) Existencias-Impuestos-Servidor");
             u.shot("product-stock.png");
             u.click("Aceptar");
             EXPECT_EQ(u.message(), "");
             EXPECT_EQ(u.title(), "Productos");
             EXPECT_EQ(u.rows(), 1);
             u.shot("products.png");
             u.click("Modificar");
             EXPECT_EQ(u.title(), "Modificando producto");
             type(u, "Costo Promedio:", "20");
             u.click("Aceptar");
             u.press(key::Esc);
         });
    const InventML inv = read("T-100");
    EXPECT_EQ(inv.codigo, "FER");
    EXPECT_EQ(inv.costopro.text() + " " + inv.precio1.text() + " " + inv.utilprecio1.text(), "20.00 25.00 20.00");
    play([] { Inventario_Brw(); },
         [](User& u) {
             u.click("Copiar");
             u.answer("Sí");
             u.type("T-100");
             u.click("Aceptar");
             EXPECT_EQ(u.message(), "El código indicado, ya existe, intentelo con otro.");
             u.answer("Aceptar");
             u.type("T-200");
             u.click("Aceptar");
             EXPECT_EQ(u.rows(), 2);
             EXPECT_EQ(u.row().substr(0, 6), "\tT-200");
             u.click("Borrar");
             u.answer("Sí");
             EXPECT_EQ(u.rows(), 1);
             u.press(key::Esc);
         });
    EXPECT_TRUE(read("T-200").codpro.empty());
}
