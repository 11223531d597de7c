#pragma once
#include <functional>

#include "data/tables/bancos.h"
#include "data/tables/conceptosret.h"
#include "data/tables/tipostar.h"
#include "runtime/session.h"
#include "runtime/testing/scripted_user.h"
#include "sales/totals/windows.h"
#include "tests/support/till.h"

namespace shop::sales {

/** An invoice of 200.00 and 32.00 of VAT waits to be paid to a cashier who may give discounts and credit. */
class Paying : public Till {
  protected:
    Paying() {
        dct->acc_totalcorto_fac = false;
        dct->actdesctoglobal = dct->actcredito = true;
        add(product("P", 100, 50));
        Bancos ban;
        ban.codigo = "B1", ban.nombre = "Banco Uno", ban.telconf1 = "800-1234";
        add(std::move(ban));
        TiposTar tar;
        tar.codtar = "DE", tar.nombre = "Débito", tar.funcion = 3;
        add(std::move(tar));
        ConceptosRet ret;
        ret.codret = "R1", ret.nombre = "Servicios";
        add(std::move(ret));
        write(draft);
    }

    static void write(Draft& document) {
        welcome(document);
        document.put(typed(document, "P", 2));
    }
    void customer(const std::function<void(ProCliML&)>& change) {
        qv::reread(draft.pro);
        change(draft.pro);
        qv::update(draft.pro);
    }
    void full(ui::Hook<void(ui::User&)> script) {
        ui::play([this] { end = TotalFac(draft); }, std::move(script));
    }
    void brief(ui::Hook<void(ui::User&)> script) {
        ui::play([this] { end = Totalfaccorto(draft); }, std::move(script));
    }
    /** These fields of the saved header: "232.00 B1". */
    std::string saved(std::initializer_list<const char*> fields) const {
        CpdocuML cpd;
        cpd.control = end.sale.control;
        if (!qv::get(cpd)) return "not saved";
        std::string all;
        for (const char* name : fields) all += (all.empty() ? "" : " ") + cpd.field(name).read().asText();
        return all;
    }

    Draft draft{SaleKind::invoice, rules()};
    SaleEnd end;
};

/** Reads and closes the open message; then tells where the focus is and what stands there. */
inline std::string refusalAndFocus(ui::User& u) {
    const std::string text = u.message();
    if (!text.empty()) u.answer("Aceptar");
    const std::string field = u.focus();
    return text + " > " + field + (field.ends_with(':') ? " " + u.value(field) : "");
}

/** The window on both usual screens. */
inline void pictures(ui::User& u, const std::string& name) {
    u.screen(1024, 768);
    u.shot(name + "-1024.png");
    u.screen(1366, 768);
    u.shot(name + ".png");
}

}  // namespace shop::sales
