/*
 * Turns the payment fields of a document header into movements of the cashier's register, and
 * refuses a sale while a register it needs is closed. The shorter collect() builds the reference
 * from the header itself and hands it to the longer one, which enters the cash net of change.
 * cashFlowOf() reads the same cash fields but keeps the two apart.
 */
#include "sales/core/register_entries.h"

#include "data/cash/register_events.h"
#include "data/cash/register_movements.h"

using qv::Number;

namespace shop::sales {

namespace {

/** Converts an instrument's TAR:FUNCION into the register's kind of collection, or -1. */
int collectionOf(int function) {
    // The first two are crossed: function 0 gives kind 2, which collect() uses for MONTOTAR, and
    // function 1 gives kind 1, used for MONTOCHE.
    constexpr int kinds[] = {2, 1, 3, 4, 5, 6};
    return function >= 0 && function < 6 ? kinds[function] : -1;
}

}  // namespace

qv::Verdict checkRegisterOpen(const SaleRules& rules) {
    if (!rules.openRegister || !rules.followsCash) return {};
    return isRegisterOpen(rules.user.str()) ? "" : registerNotOpen;
}

void collect(const CpdocuML& cpd, std::span<const std::string> keys, bool registerExists) {
    const bool returned = cpd.tiptran == kindOf(SaleKind::returned).tiptran;
    collect(cpd, {cpd.numref.str() + "R", cpd.tiptran.str(), cpd.numref.str(), returned, registerExists}, keys);
}

void collect(const CpdocuML& cpd, const RegisterReference& reference, std::span<const std::string> keys) {
    const struct {
        Number amount;
        int kind;
        qv::Text<20> number;
        qv::Text<15> bank, card;
        bool otherTown = false;
    } parts[] = {
        {cpd.montoefe - cpd.cambio, 0, {}, {}, {}},
        {cpd.montoche, 1, cpd.numche, cpd.codbanco, {}, cpd.otraplaza},
        {cpd.montotar, 2, cpd.numtar, {}, cpd.codtar},
        {cpd.montoinstru1, collectionOf(cpd.funcion1), cpd.numinstru1, cpd.codbaninstru1, cpd.codtarinstru1},
        {cpd.montoinstru2, collectionOf(cpd.funcion2), cpd.numinstru2, cpd.codbaninstru2, cpd.codtarinstru2},
    };
    std::vector<CajaM> movements;
    auto key = keys.begin();
    for (const auto& part : parts) {
        // A zero amount or an unknown function makes no movement and uses up no key, so `keys`
        // needs one for each part entered, five at most. A negative part stays: 0 cash with 20
        // change gives -20.
        if (!part.amount || part.kind < 0) continue;
        CajaM& cam = movements.emplace_back();
        cam.control = *key++;
        cam.codcaja = cpd.idcajero;
        cam.numref = reference.numref;
        cam.fecemis = cpd.fecemis;
        cam.fecemiss = cpd.fecemiss;
        cam.montocobrado = reference.paidOut ? -part.amount : part.amount;
        cam.tipocobro = static_cast<std::uint8_t>(part.kind);
        cam.numchetar = part.number;
        cam.codbanco = part.bank;
        cam.codtar = part.card;
        cam.otraplaza = part.otherTown;
        cam.tiptran = reference.tiptran;
        cam.numdoc = reference.numdoc;
        cam.codigo = cpd.codigo;
        cam.descrip1 = cpd.descrip1;
    }
    addToRegister(movements, reference.registerExists);
}

std::vector<CashFlow> cashFlowOf(const CpdocuML& cpd) {
    std::vector<CashFlow> flow;
    // 50 handed over with 8 change gives two entries, 50 and 8, both positive; the description
    // alone tells the direction.
    if (cpd.montoefe) flow.push_back({"Entrada de efectivo en caja.", cpd.montoefe});
    if (cpd.cambio) flow.push_back({"Salida de efectivo en caja.", cpd.cambio});
    return flow;
}

}  // namespace shop::sales
