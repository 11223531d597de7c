#pragma once
#include <fstream>

#include "data/tables/configfiscal.h"
#include "runtime/host/encoding.h"
#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/session.h"
#include "runtime/testing/scripted_user.h"
#include "tests/support/shop.h"

/** A cashier at the till: seller and warehouse are his own, the customer is typed. */
class Till : public Shop {
  public:
    Till() {
        session.stores = stores;
        clean();
        std::ofstream(file("Quorvis.ini")) << "[Sistemas]\nIVAA=16\nIVAB=8\nIVAC=31\n";
        glo->coduser = "CAJA1";
        glo->idimpuesto = "IVA", glo->titprecio1 = "Detal", glo->titprecio2 = "Mayor", glo->titprecio3 = "Especial";
        dct->fechaproceso = qv::Date(2026, 3, 10);
        setCompany([](ParameML& par) { par.precioventad = 1; });
        dct->actcliente = true;
        dct->valvendedor = "V1", dct->valdeposito = "01", dct->valprecio = 1;
        dct->acc_totalcorto_fac = true;
        dct->reimprimeult = dct->cambiarprecio = true;
        grantDocuments();
        Almacen alm;
        alm.codigo = "01", alm.nombre = "Principal";
        add(std::move(alm));
    }
    ~Till() override { clean(); }

    /** The rights to write each kind of document. */
    static void grantDocuments() {
        dct->accclientes = dct->accfac = dct->accproveedores = dct->acccom = true;
        dct->facfacturacion = dct->facpresupuesto = dct->facpedidoscliente = dct->facnecli = true;
        dct->actdevventas = dct->devvensinfac = dct->acc_dev_ne_ven = dct->actdevcompras = dct->acc_dev_ne_com = true;
    }

    /** Gives the station the simulated fiscal printer and the tables of electronic invoices. */
    static void connectFiscalPrinter() {
        for (const char* name : {"CONFIGFISCAL", "POREMITIR", "FECORREL", "FECORREL_ENCABEZADOCR", "FECORREL_LINEACR",
                                 "ENCABEZADOCR", "LINEACR", "HCMCONTRATOSCO"})
            qv::createTable(qv::connectionOf(*qv::findTable(name)), *qv::findTable(name));
        fault("");
        ConfigFiscal cfi;
        cfi.codigo = "1";
        cfi.modeloimpfiscal = 255;
        qv::insert(cfi);
    }

    static std::filesystem::path file(const char* name) { return host::programFolder() / name; }
    static void clean() {
        for (const char* name :
             {"Quorvis.ini", "KelbAdds.ini", "KelbAdds.dat", "ImpresoraSimulada.dat", "ImpresoraSimulada.txt"})
            std::filesystem::remove(file(name));
    }
    /** Of the printer. It is given 30 ms for each step, the service a second when that is what is tried. */
    static void fault(const std::string& name, int seconds = 30) {
        std::ofstream(file("KelbAdds.ini"))
            << "Espera=30\nDemora=1\nSegundosRespuesta=" << seconds << "\nFalla=" << name << '\n';
    }
    static std::string paper() { return host::toUtf8(host::readFile(file("ImpresoraSimulada.txt")).value_or("")); }

    static void setting(const char* key, const std::string& value, const char* section = "Factura Electronica") {
        host::Ini ini(file("Quorvis.ini"));
        ini.set(section, key, value);
        EXPECT_TRUE(ini.save());
    }
    /** Invoices FE10 to FE20, none used yet. */
    static void useService(const std::string& url, const char* section = "Factura Electronica") {
        setting("Activa", "1");
        dct->paislicencia = "57";
        for (const auto& [key, value] :
             {std::pair("Url", url.c_str()), {"Clave", "secreta"}, {"Prefijo", "FE"}, {"Desde", "10"}, {"Hasta", "20"}})
            setting(key, value, section);
    }

    static void changeCustomer(void (*change)(ProCliML&)) {
        ProCliML pro;
        pro.tipreg = 1;
        pro.codigo = "C1";
        qv::get(pro);
        change(pro);
        qv::update(pro);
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

/** The till with its fiscal printer connected, and two products: P1 costs 10, P2 costs 20 at 8 %. */
class FiscalTill : public Till {
  public:
    FiscalTill() {
        connectFiscalPrinter();
        changeCustomer([](ProCliML& pro) { pro.pormaxdesglo = 50; });
        add(product("P1", 10, 500));
        add(product("P2", 20, 500, 8));
    }

    /** Three of P1 with a tenth off and one of P2, 52.92 without a global discount, paid with 60 in cash. */
    static std::string sell(const char* discount = "") {
        Draft draft(SaleKind::invoice, rules());
        welcome(draft);
        draft.put(typed(draft, "P1", 3, "10%"));
        draft.put(typed(draft, "P2", 1));
        return payAndSave(draft, 60, discount);
    }
    static std::string payAndSave(Draft& draft, const qv::Number& cash, const char* discount = "") {
        Payment payment(draft);
        payment.montodes = discount;
        EXPECT_EQ(payment.discountTyped().why(), "");
        draft.cpd.montopag = cash;
        EXPECT_EQ(payment.paidTyped().why(), "");
        const SavedSale sale = saveSale(draft);
        EXPECT_EQ(sale.refused, "");
        return sale.control;
    }
};

inline testing::AssertionResult has(const std::string& text, const std::string& part) {
    if (text.find(part) != std::string::npos) return testing::AssertionSuccess();
    return testing::AssertionFailure() << '"' << part << "\" is not in\n" << text;
}
