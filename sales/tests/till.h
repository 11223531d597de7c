#pragma once
#include <fstream>

#include "runtime/host/folders.h"
#include "runtime/session.h"
#include "runtime/windows/driver.h"
#include "sales/core/tests/shop.h"

/** A cashier at the till: seller and warehouse are his own, the customer is typed. */
class Till : public Shop {
  protected:
    Till() {
        session.stores = stores;
        std::ofstream(host::programFolder() / "Quorvis.ini") << "[Sistemas]\nIVAA=16\nIVAB=8\nIVAC=31\n";
        glo->coduser = "CAJA1";
        glo->idimpuesto = "IVA", glo->titprecio1 = "Detal", glo->titprecio2 = "Mayor", glo->titprecio3 = "Especial";
        dct->fechaproceso = qv::Date(2026, 3, 10);
        dct->precioventad = 1;
        dct->actcliente = true;
        dct->valvendedor = "V1", dct->valdeposito = "01", dct->valprecio = 1;
        dct->acc_totalcorto_fac = true;
        Almacen alm;
        alm.codigo = "01", alm.nombre = "Principal";
        add(std::move(alm));
    }

    static void setCompany(const ui::Hook<void(ParameML&)>& change) {
        ParameML par;
        par.control = 1;
        ASSERT_TRUE(qv::get(par));
        change(par);
        qv::update(par);
    }
    static std::vector<CpdocuML> invoices() {
        CpdocuML cpd;
        cpd.tipreg = 1;
        cpd.codigo = "C1";
        cpd.tiptran = "FAC";
        return rowsOf(cpd, CpdocuML::keycpd03, 3);
    }

    static void told(ui::User& u, const std::string& text, const char* answer = "Aceptar") {
        EXPECT_EQ(u.message(), text);
        u.answer(answer);
    }
    /** From the lines through the short totals, in cash. */
    static void pay(ui::User& u) {
        u.press(ui::key::Esc);
        payCash(u);
    }
    static void payCash(ui::User& u) {
        for (int field = 0; field < 8 && u.title() == "Totalizar facturación"; ++field) u.type("\n");
    }

    /** Made before a test has stores of its own, which it would keep. */
    static inline qv::Session& session = qv::Session::current();
};
