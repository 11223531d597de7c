#pragma once
#include <deque>
#include <string>
#include <thread>
#include <vector>

#include "cash/library.h"
#include "cash/rules/counts.h"
#include "cash/rules/movements.h"
#include "data/cash/register_events.h"
#include "data/cash/register_movements.h"
#include "data/cash/register_tables.h"
#include "data/menu/registry.h"
#include "data/tables/bancos.h"
#include "data/tables/cuentas.h"
#include "data/tables/secusuml.h"
#include "runtime/testing/scripted_user.h"
#include "tests/support/interrupted.h"

namespace shop::cash {

using Lines = std::vector<std::string>;

/** A shop with two cashiers, of whom ANA is signed in with all rights, and one bank account. */
class CashShop : public tests::OnBoth {
  protected:
    static constexpr const char* oddUser = "Ñ\"X' --";

    CashShop() {
        create({"SecUsuML", "ParameML", "HCMDiagnosticos", "HCMDirectorio", "HCMFactores", "HCMParentescos",
                "HCMCPresupuestos", "CajaH", "CajaM", "Bancos", "TiposTar", "Movbanco", "Conbanco", "Cuentas",
                "CpdocuML"});
        add(newCompany());
        for (const auto& [code, name] : {std::pair("ANA", "Ana Quintero"), std::pair(oddUser, "Luis Ortega")}) {
            SecUsuML sec;
            sec.prime();
            sec.coduser = code;
            sec.descrip = name;
            sec.zommrptdefault = 100;
            qv::insert(sec);
        }
        Bancos ban;
        ban.codigo = "B1";
        ban.nombre = "Banco Norte";
        ban.cuentacon = "1.1";
        qv::insert(ban);
        Cuentas cue;
        cue.cuentacon = "1.0";
        cue.nombre = "Caja general";
        qv::insert(cue);
        glo->coduser = "ANA";
        glo->nombre = "Comercial Sur";
        glo->fecprohas = qv::Date(2026, 3, 31);
        dct->fechaproceso = qv::Date(2026, 3, 5);
        dct->acccaja = dct->eliminacaja = dct->generadep = true;
        VLMCAJA_INIT();
    }

    static void told(ui::User& u, const std::string& text, const char* answer = "Aceptar") {
        EXPECT_EQ(u.message(), text);
        u.answer(answer);
    }
    static void run(const char* procedure, ui::Hook<void(ui::User&)> script, const Context& context = {}) {
        ui::play([&] { runAllowed(procedure, context); }, std::move(script));
    }

    template <class Row>
    static std::vector<Row> all() {
        std::vector<Row> rows;
        Row row;
        for (qv::View view(row); view.next();) rows.push_back(row);
        return rows;
    }

    /** A thread that does the work on a connection of its own, with the rights of this station. */
    std::thread otherStation(std::function<void()> work) {
        const auto session = std::make_shared<qv::Session>(qv::Session::current());
        return std::thread([this, session, work = std::move(work)] {
            const auto own = database.open();
            session->stores.business = own.get();
            const qv::Session::Scope scope(*session);
            work();
        });
    }
    /** The same while this station waits. */
    void elsewhere(std::function<void()> work) { otherStation(std::move(work)).join(); }

    /** While it lives, the statements of this station find the server gone. */
    class Outage {
      public:
        Outage() {
            for (int statement = 0; statement < 10; ++statement)  // each layer fails once
                business_ =
                    &layers_.emplace_back(*business_, 1, [] { throw qv::DbError(qv::Fail::lost, "Sin conexión."); });
        }
        ~Outage() { business_ = real_; }

      private:
        qv::Connection*& business_ = qv::Session::current().stores.business;
        qv::Connection* const real_ = business_;
        std::deque<tests::Interrupted> layers_;
    };

    /** A movement of today; its number is also its control key. */
    static CajaM collect(const char* number, int kind, const qv::Number& amount, const char* registerCode = "ANA") {
        CajaM cam;
        cam.control = cam.numref = cam.numdoc = number;
        cam.codcaja = registerCode;
        cam.tiptran = "FAC";
        cam.fecemis = qv::Date::today();
        cam.tipocobro = static_cast<std::uint8_t>(kind);
        cam.montocobrado = amount;
        cam.codbanco = kind == 1 ? "B1" : "";
        addToRegister(cam);
        return cam;
    }
    /** A letter for each movement in the order of the control keys: pending, aside or deposited. */
    static std::string states() {
        std::string letters;
        for (const CajaM& cam : all<CajaM>())
            letters += cam.depositado ? cam.marcadep ? '?' : 'D' : cam.marcadep ? 'A' : 'P';
        return letters;
    }
};

}  // namespace shop::cash
