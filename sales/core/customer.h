#pragma once
#include <string>
#include <vector>

#include "data/company/company.h"
#include "data/money.h"
#include "runtime/verdict.h"
#include "sales/core/draft.h"

namespace shop::sales {

/** The ways in which a document gets its customer; customer.cpp holds the table of what each brings along. */
enum class CustomerSource : std::uint8_t { code, search, add, insert, fixed, proposed, copied };

struct Greeting {
    std::vector<std::string> birthdays;  // "El cliente seleccionado está de cumpleaños.."
    std::string alert;                   // the customer's message when invoicing
    std::string lostTerms;               // what he does not get of an invoice that was copied for another one
    bool askData = false;                // a "?" customer: name, tax id and address are typed on the document
};

/** What the signed-in user has fixed for each document. */
struct UserChoices {
    bool customer = true, seller = true, warehouse = true, level = true;  // false: fixed to these values
    qv::Text<25> valcliente;
    qv::Text<15> valvendedor, valdeposito;
    std::uint8_t valprecio = 0;
    bool sellerEachTime = false;  // DCT:INDICARVENDEDOR
    static UserChoices now();
};

/**
 * The number that the document would get if it were saved now; another till may be faster. Throws when the counter is at
 * its end, and for a delivery note also when that of its invoice is.
 */
int numberToCome(const Draft& draft, const ParameML& company = shop::company());

/** Gives the document the customer's name, tax ids, address and telephone as they are now. */
void copyIdentity(const ProCliML& pro, CpdocuML& cpd);
/** Makes the customer in draft.pro the document's own, with his name, tax ids, address, price level and seller. */
Greeting takeCustomer(Draft& draft, CustomerSource source, const UserChoices& user = UserChoices::now());
/** Gives a sale that may have lines to another customer. If that fails, it stays with the one it had. */
Greeting replaceCustomer(Draft& draft, const ProCliML& pro, CustomerSource source,
                         const UserChoices& user = UserChoices::now());

bool isBirthday(qv::Date birthday);  // today, by the clock
/** Whether the customer's name begins with "?". His name, address and phones are then typed on each document. */
bool isOccasional(const ProCliML& pro);
/** Refuses to owe an occasional customer anything: the next one would be offered it. `refund` is all that he gets back. */
qv::Verdict checkNoAdvance(const ProCliML& pro, const qv::Number& refund);

/** A customer's open invoices, debit notes and bills by age. Every age but the first is overdue. */
struct Balances {
    struct Document {
        qv::Text<30> number;
        qv::Date issued, due;
        Money balance;
        int age = 0;  // 0 not yet due, 1 up to 30 days, 2: 60, 3: 90, 4: 120, 5 more
    };
    Money byAge[6], overdue;
    std::vector<Document> documents;  // by age
};
/** The age of a balance that is so many days past its due date. Due today is not overdue. */
int ageOf(int overdue);
Balances balancesOf(std::string_view customer, qv::Date today);
/** Whether an invoice is overdue by the clock, after the customer's days of tolerance. */
bool hasOverdue(const ProCliML& pro);

}  // namespace shop::sales
