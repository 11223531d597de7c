/*
 * Works out which events a new or changed customer gives rise to, and with which values. Without
 * an earlier record the customer counts as new and is judged by his credit and discounts; with
 * one, the two records are compared term by term. Both ways add their events through one helper,
 * which puts the code and name before the event's own values.
 */
#include "data/customers/notices.h"

#include "data/tables/procliml.h"

namespace shop {

std::vector<std::pair<Event, EventValues>> customerNotices(const ProCliML& pro, const ProCliML* before) {
    std::vector<std::pair<Event, EventValues>> notices;
    const auto plain = [](const qv::Number& n) { return n.plain(); };
    const auto tell = [&](Event event, EventValues values) {
        values.insert(values.begin(), {{"code", std::string(qv::clip(pro.codigo.str()))},
                                       {"name", std::string(qv::clip(pro.nombre.str()))}});
        notices.emplace_back(event, std::move(values));
    };
    if (!before) {
        if (pro.percredito)
            tell(pro.limitecre ? Event::customerWithCredit : Event::customerWithFreeCredit,
                 {{"limit", plain(pro.limitecre)}});
        if (pro.pormaxdespar || pro.pormaxdesglo)
            tell(Event::customerWithDiscounts,
                 {{"linediscount", plain(pro.pormaxdespar)}, {"globaldiscount", plain(pro.pormaxdesglo)}});
        return notices;
    }
    const auto changed = [&](Event event, const qv::Number& from, const qv::Number& to) {
        if (from != to) tell(event, {{"old", plain(from)}, {"new", plain(to)}});
    };
    // The new limit picks the event: going from 500 to 0 tells creditWithoutLimit with old 500 and
    // new 0, going from 0 to 500 tells creditLimit.
    changed(pro.limitecre ? Event::creditLimit : Event::creditWithoutLimit, before->limitecre, pro.limitecre);
    changed(Event::lineDiscount, before->pormaxdespar, pro.pormaxdespar);
    changed(Event::globalDiscount, before->pormaxdesglo, pro.pormaxdesglo);
    changed(Event::priceType, before->precio, pro.precio);
    return notices;
}

}  // namespace shop
