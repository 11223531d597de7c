/*
 * Builds the small shop that the posting tests share, and the rows they add to it. The constructor
 * creates the tables, then the company, its accounts and the master rows. A test adds documents
 * and lines, which belong together through the control "K" + number, and posts them through books.
 * document() and line() only return a row, so that a test can change it before storing it, whereas
 * purchase() and bankMovement() store theirs.
 */
#pragma once
#include "data/tables/bancos.h"
#include "data/tables/cuentas.h"
#include "data/tables/departml.h"
#include "data/tables/detmovml.h"
#include "data/tables/inventml.h"
#include "tests/support/books.h"
#include "tests/support/empty_shop.h"

namespace shop::posting {

using tests::Lines;

/** A shop with the rows that an older installation left: supplier S1, product P of category D1, and service V. */
class OldShop : public tests::OnBoth {
  public:
    OldShop() {
        create({"ParameML", "CpdocuML", "DetMovML", "InventML", "DepartML", "ProCliML", "Movbanco", "Conbanco",
                "Bancos", "Cuentas", "Vendedores", "Servidores"});
        add(newCompany());
        books.setUp(false, false);
        ProCliML pro;
        pro.codigo = "S1";
        pro.nombre = "Suministros Núñez";
        pro.cuentacon = "2.1.S1";
        pro.cuentater = "T-S1";
        qv::insert(pro);
        DepartML dep;
        dep.codigo = "D1";
        // P has no account of its own, so its purchases are posted to this one of its category.
        dep.cuentacompracon = "5.D1";
        qv::insert(dep);
        for (const char* code : {"P", "V"}) {
            InventML inv;
            inv.codpro = inv.descrip1 = code;
            inv.codigo = "D1";
            inv.tipinv = *code == 'V';
            qv::insert(inv);
        }
    }

    // Days count from 1 March and may leave the month: 0 is 28 February, 32 is 1 April. Gross
    // equals total, so there is neither tax nor discount until a test sets them.
    static CpdocuML document(const char* kind, const std::string& number, const qv::Number& total, int day = 10) {
        CpdocuML cpd;
        cpd.control = "K" + number;
        cpd.codigo = "S1";
        cpd.tiptran = kind;
        cpd.numref = number;
        cpd.fecemis = qv::Date(2026, 3, 1) + (day - 1);
        cpd.montobru = cpd.montotot = total;
        return cpd;
    }
    static DetMovML line(const std::string& number, const char* product, const qv::Number& total, int tipinv = 0) {
        DetMovML det;
        det.control = "K" + number;
        // Tells the lines of one document apart, provided that each has another product.
        det.fechora = number + product;
        det.codpro = det.descrip1 = product;
        det.total = total;
        det.tipinv = static_cast<std::uint8_t>(tipinv);
        return det;
    }
    // The single line carries the whole total, so the voucher balances.
    static void purchase(const std::string& number, const qv::Number& total, int day = 10) {
        add(document("FAC", number, total, day));
        add(line(number, "P", total));
    }
    static void bankMovement(const char* bank, const std::string& number, const char* costCentre) {
        Movbanco mov;
        mov.control = mov.referen = number;
        mov.codigo = bank;
        mov.tiporef = "DP";
        mov.fecha = qv::Date(2026, 3, 5);
        mov.concepto = "Depósito";
        qv::insert(mov);
        Conbanco con;
        con.control = number;
        con.numlin = 1;
        con.cuentacon = bank;
        // Both sides hold 70 here, and the tests expect a debit of 70 from this line.
        con.debitos = con.creditos = 70;
        con.codcc = costCentre;
        con.codter = "T9";
        qv::insert(con);
        // The second line reuses the row: its debit is cleared while the credit of 70 stays, so it
        // is posted as -70. Its cost centre is not a number.
        con.numlin = 2;
        con.debitos = 0;
        con.codcc = "Norte";
        qv::insert(con);
    }

    tests::Books books;
};

}  // namespace shop::posting
