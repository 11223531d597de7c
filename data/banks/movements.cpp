/*
 * Turns a bank movement into accounting lines and writes the two to the store together. ownLines
 * derives lines from the movement and its bank, differenceOf measures how far a set is from
 * balance, and linesOf reads back what is stored. For a change, the caller takes linesOf before
 * editing and hands that copy to storeMovement as before, which removes those rows and writes the
 * new set. Balance is left to the caller: storeMovement doesn't check it.
 */
#include "data/banks/movements.h"

#include "data/company/session.h"
#include "data/tables/bancos.h"
#include "data/users/permissions.h"
#include "runtime/store/records.h"
#include "runtime/store/view.h"

namespace shop {

constexpr std::size_t mostLines = 255;  // their number is a byte

bool hasBalances(const Bancos& ban) { return ban.salactlib || ban.saldispo || ban.debdif || ban.credif; }

qv::Verdict checkMayDeposit() {
    if (!may::makeDeposits()) return "Ud. no está autorizado para generar depósitos.";
    return {};
}

bool raisesBalance(const Movbanco& mov) { return mov.tiporef == "DP" || mov.tiporef == "NC"; }

std::vector<Conbanco> ownLines(const Movbanco& mov, const Bancos& ban) {
    std::vector<Conbanco> lines;
    const auto add = [&](const qv::TextField& account, const std::string& text, const qv::Number& debit,
                         const qv::Number& credit) {
        Conbanco con;
        con.cuentacon = account.str(), con.descrip1 = text;
        con.debitos = debit, con.creditos = credit;
        lines.push_back(con);
    };
    const std::string kind = mov.tiporef.str(), payee = kind + "-" + mov.beneficiario.str();
    add(ban.cuentacon, kind == "CH" ? payee : ban.nombre.str(), mov.debitos, mov.creditos);
    if (kind == "ND" || (kind == "CH" && ban.idb)) {
        // The tax leaves the bank's account and goes to cuentaidb for the same amount, so the pair
        // cancels out in differenceOf. A credit of 1000 at a poridb of 1.5 gives 15.00 on both
        // lines.
        const qv::Number tax = (qv::Number(ban.poridb) * mov.creditos / 100).rounded(2);
        add(ban.cuentacon, "IDB-" + payee, 0, tax);
        add(ban.cuentaidb, "IDB-" + payee, tax, 0);
    }
    return lines;
}

qv::Number differenceOf(const std::vector<Conbanco>& lines) {
    qv::Number difference;
    for (const Conbanco& con : lines) difference = difference + con.debitos - con.creditos;
    return difference;
}

std::vector<Conbanco> linesOf(const Movbanco& mov) {
    std::vector<Conbanco> lines;
    Conbanco con;
    qv::View all(con, Conbanco::keycon01);
    all.only(con.control, mov.control.str());
    while (all.next()) lines.push_back(con);
    return lines;
}

void storeMovement(bool added, Movbanco& mov, const std::vector<Conbanco>& lines, const std::vector<Conbanco>& before) {
    if (lines.size() > mostLines)
        throw qv::DbError(qv::Fail::refused,
                          "Un movimiento admite " + std::to_string(mostLines) + " asientos como máximo.");
    qv::inTransaction(qv::connectionOf(mov.table()), [&] {
        Bancos ban;
        ban.codigo = mov.codigo;
        if (!qv::get(ban)) throw qv::DbError(qv::Fail::refused, "El banco " + mov.codigo + " no existe.");
        if (added)
            qv::insert(mov);
        else
            qv::update(mov);
        for (Conbanco old : before) qv::remove(old);  // refused when another station has replaced them
        std::vector<Conbanco> rows = lines;
        std::vector<const qv::Record*> together;
        for (Conbanco& con : rows) {
            // Numbers follow the position in the list, whatever numlin the caller left there, so
            // rows that came from linesOf can be passed back in another order or with some taken
            // out.
            con.control = mov.control, con.numlin = static_cast<std::uint8_t>(together.size() + 1);
            together.push_back(&con);
        }
        qv::insert(together);
    });
}

}  // namespace shop
