#pragma once
#include <string>
#include <utility>
#include <vector>

#include "data/tables/parameml.h"
#include "data/tables/secusunotify.h"

namespace shop {

/**
 * Notifications to users, by the service that the company parameters name. They wait in one queue in the background, in
 * order, and never hold up a window:
 *
 *     notify(Event::creditLimit, {{"code", pro.codigo}, {"name", pro.nombre}, {"old", before}, {"new", limit}});
 *
 * The values are plain texts without grouping; user, date and time come by themselves. Without the service nothing happens.
 */
enum class Event : unsigned char {
    customerWithCredit,
    customerWithFreeCredit,  // without a limit
    creditLimit,
    creditWithoutLimit,
    lineDiscount,
    globalDiscount,
    priceType,
    customerWithDiscounts,
    productPrice1,
    productPrice2,
    productPrice3,
    productMargin1,
    productMargin2,
    productMargin3,
    productCost,
    productAverageCost,
    productCostBefore,
    servicePrice1,
    servicePrice2,
    servicePrice3,
    serviceMargin1,
    serviceMargin2,
    serviceMargin3,
    serviceCost,
    saleAboveMaximum,
    dailySummary,
    monthlySummary,
    dueDate,
    chequeAboveMaximum,
    payee,
    purchaseReturned,
    supplierNoteReturned,
    invoiceReturned,
    deliveryNoteReturned,
};
using EventValues = std::vector<std::pair<const char*, std::string>>;
void notify(Event event, const EventValues& values);
/** Notifies each user whose own maximum the amount exceeds. The values {amount} and {maximum} are added here. */
void notifyAbove(Event event, const qv::Number& amount, const EventValues& values);

/** Begins the session with the service, if this company uses it. The main window does not wait for it. */
void openNotifications(const ParameML& par);
/** Answers, once, why the session with the notification service could not begin. It is empty when all went well. */
std::string notificationTrouble();
/** Sends the waiting notifications if that is quick, and closes the session. */
void closeNotifications();

/**
 * The service's other operations, for the windows that keep company and recipients. Each waits for the answer, which is
 * its status: 0 = good.
 */
namespace notifications {
int registerApp(ParameML& par);  // its number is in the record afterwards
int initSession(const ParameML& par);
int addUser(SecUsuNotify& secn, const std::string& profile);  // its number is in the record afterwards
int changeProfileUser(const SecUsuNotify& secn, const std::string& profile);
int delUser(const SecUsuNotify& secn);
/** The user's subscriptions joined by "|"; without any there is nothing to call the service for. */
std::string profileOf(const SecUsuNotify& secn);
}  // namespace notifications

}  // namespace shop
