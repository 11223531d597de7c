/*
 * Extends the till fixture with what a return needs: goods with serials, a kit, and documents
 * already stored. The constructor stores the products; sold and soldWithBills then build a Draft,
 * save it through the sales code and read the header back from the database. creditOn and bought
 * write their rows directly, for states that the sales code is not asked to produce here. The
 * remaining functions read back what a test has changed: documents, parties and the sum in the
 * register.
 */
#pragma once
#include "data/documents/kinds.h"
#include "data/documents/line_store.h"
#include "data/products/serial_ledger.h"
#include "data/tables/cajam.h"
#include "data/tables/propro.h"
#include "data/tables/tiposdevolucion.h"
#include "sales/core/goods_return.h"
#include "sales/core/settlement_rows.h"
#include "sales/fiscal/issued_document.h"
#include "tests/support/till.h"

/**
 * The till with things to bring back. Beside P1 and P2 it has TEL (100, serials S1 to S3) and the kit K (20, two of A).
 * The one reason is MD.
 */
class ReturnsTill : public FiscalTill {
  public:
    ReturnsTill() {
        /* Shop creates a fixed list of tables, and this one is not in it. It has to exist before
           the reason can be added. */
        qv::createTable(*business, TiposDevolucion::description());
        TiposDevolucion reason;
        reason.coddev = "MD";
        reason.nombre = "Mercancía dañada";
        add(std::move(reason));
        /* TEL starts with a stock of 3, as many as the serials registered at the end. K has none
           of its own, because it is made of A. */
        InventML phone = product("TEL", 100, 3), whole = product("K", 20, 0);
        phone.usaserial = whole.procompuesto = true;
        add(std::move(phone));
        add(std::move(whole));
        add(product("A", 3, 100));
        ProPro part;
        part.codpro = "K";
        part.codpropro = "A";
        part.cantidad = 2;
        add(std::move(part));
        /* The serials come last, when the row of TEL that they belong to is stored. */
        EXPECT_TRUE(putIntoStock({{"TEL", "01", "S1"}, {"TEL", "01", "S2"}, {"TEL", "01", "S3"}}).empty());
    }

    /* The discount belongs to one line and is text, as typed. The one that sold takes is for the
       whole document. */
    struct Item {
        const char* code;
        qv::Number quantity;
        const char* discount = "0";
    };
    static void write(Draft& draft, std::initializer_list<Item> items) {
        welcome(draft);
        for (const Item& item : items) {
            Line line = typed(draft, item.code, item.quantity, item.discount);
            /* Serials are counted from S1 in each line, so 2 of TEL take S1 and S2. A quantity
               above 3 names serials that the constructor has not stored, and a second sale in the
               same test names S1 again. */
            if (line.det.codpro == "TEL")
                for (int i = 1; i <= item.quantity.whole(); ++i) line.serials.push_back("S" + std::to_string(i));
            draft.put(line);
        }
    }
    static CpdocuML sold(std::initializer_list<Item> items, const qv::Number& cash, const char* discount = "",
                         SaleKind kind = SaleKind::invoice) {
        Draft draft(kind, rules());
        write(draft, items);
        return headerOf(payAndSave(draft, cash, discount));
    }
    /** Ten of P1, 116.00: 56 in cash and 60 in two bills. */
    static CpdocuML soldWithBills() {
        /* Ten at 10 are 100, and 16 % VAT makes 116, which 56 and 60 cover exactly. The amounts go
           straight into the draft instead of through payAndSave, which enters only cash. */
        Draft draft(SaleKind::invoice, rules());
        write(draft, {{"P1", 10}});
        const Payment payment(draft);
        draft.cpd.montoefe = 56;
        draft.cpd.montogiros = 60;
        draft.financing.fecha = rules().date;
        draft.financing.bills = planOfBills(60, 2, rules().date + 30, 30);
        return headerOf(saveSale(draft).control);
    }
    /** A credit note of this amount on an invoice or a bill, as another station writes it. */
    static void creditOn(const CpdocuML& document, const qv::Number& amount) {
        /* The header is read afresh, so the caller's copy keeps its old balance and counter and
           must be read again before it is compared. */
        CpdocuML settled = headerOf(document.control);
        CpdocuML note = creditNoteRow(settled, party(), amount, "000077", WrittenBy::now(rules().date));
        /* The raised counter goes into the control and is stored by the update below, so a second
           note on the same document gets another control. With a counter of 1 the first note
           begins with N2. */
        note.control = "N" + std::to_string(++settled.totcontador) + settled.control.str();
        qv::insert(note);
        settled.montosal -= amount;
        qv::update(settled);
    }
    /** A document of the supplier C1 as an older installation left it: ten of P1 at 10.00 with 10 % off in its header. */
    static CpdocuML bought(const char* kind, const qv::Number& balance) {
        ProCliML supplier;
        supplier.codigo = "C1";
        supplier.nombre = "Distribuidora Sur";
        /* Only the first call stores the supplier, so a test can ask for documents of several
           kinds. */
        if (!qv::get(supplier)) qv::insert(supplier);
        CpdocuML cpd;
        /* The control depends on the kind alone, so a test can have one document of each kind. */
        cpd.control = cpd.controldoc = std::string("OLD") + kind;
        cpd.codigo = supplier.codigo;
        cpd.nombre = supplier.nombre;
        cpd.tiptran = kind;
        cpd.numref = "A-77";
        cpd.fecemis = rules().date - 40;
        cpd.codalrec = "01";
        /* 100 less 10 % is 90, and 12 % on that is 10.80, so the document comes to 100.80. The
           balance is whatever the caller gives and is not checked against this. */
        cpd.montobru = 100;
        cpd.montodes = 10;
        cpd.pordes = 10;
        cpd.porimp = 12;
        cpd.montosal = balance;
        cpd.totcontador = 1;
        qv::insert(cpd);
        DetMovML det;
        det.control = cpd.control;
        det.fechora = cpd.control;
        det.tiptran = kind;
        det.codpro = "P1";
        det.cantidad = 10;
        det.precosuni = 10;
        /* The line keeps its 100 before the discount, which stands only in the header. */
        det.total = 100;
        det.imppor = 12;
        det.codalrec = "01";
        qv::insert(det);
        return cpd;
    }

    /* Customer and supplier share the code C1, and the side tells them apart. */
    static ProCliML party(std::uint8_t side = docSide::customer) {
        ProCliML pro;
        pro.tipreg = side;
        pro.codigo = "C1";
        qv::getOrClear(pro);
        return pro;
    }
    static std::vector<CpdocuML> documents(const char* kind, std::uint8_t side = docSide::customer) {
        CpdocuML cpd;
        cpd.tipreg = side;
        cpd.tiptran = kind;
        return rowsOf(cpd, CpdocuML::keycpd12, 2);
    }
    /* Adds up what was collected in all the rows of CAJA1, not only those of the last sale. */
    static std::string inRegister() {
        CajaM cam;
        cam.codcaja = "CAJA1";
        Money sum;
        for (const CajaM& row : rowsOf(cam, CajaM::keycajm03, 1)) sum += row.montocobrado;
        return sum.text();
    }
};
