#pragma once
#include "data/tables/almacen.h"
#include "data/tables/parameml.h"
#include "data/tables/procliml.h"
#include "data/tables/secusuml.h"
#include "data/tables/vendedores.h"
#include "sales/core/customer.h"

namespace shop::sales {

/**
 * What a sale that begins needs to know, read in one round trip: the company, the signed-in user, and what he has fixed or
 * is offered for each document. What does not exist is empty.
 *
 *     const SaleStart start(UserChoices::now());
 *     draft.rules = start.rules(SaleVariant::pos);
 *     newDocument(draft, start);
 *     number = numberToCome(draft, start.company);
 */
struct SaleStart {
    /** Throws DbError when there is no company. The session's copies of its taxes and price levels follow it. */
    explicit SaleStart(const UserChoices& choices);
    SaleRules rules(SaleVariant variant) const;

    UserChoices choices;
    ParameML company;
    SecUsuML user;
    Almacen warehouse;
    Vendedores seller;
    ProCliML customer;
};

/**
 * A new document with what the user has fixed: customer, seller, warehouse, price level. Throws DbError with a sentence
 * when one of them does not exist any more.
 */
Greeting newDocument(Draft& draft, const SaleStart& start);

}  // namespace shop::sales
