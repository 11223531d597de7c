#pragma once
#include <string>
#include <vector>

/** What programs tell the electronic-invoice service. All texts are Windows-1252, all numbers plain decimals. */
namespace fiscal {

/** These UTF-8 texts tell why the service gave no answer. */
constexpr char FAILED[] = "Error invocando servicio !", OFFLINE[] = "No hay conexión de internet!";

/** The service's address and credentials. User, password and tokens are never logged or shown. */
struct ElectronicService {
    std::string country, taxNumber, user, password, companyToken, tokenPassword, address;
};

struct ElectronicTax {
    std::string base, rate, amount;
};

struct ElectronicCustomer {
    std::string code, name, firstName, lastName, secondName, secondLastName, taxId, address1, address2, phone, mail;
    std::string country, region1, region2, region3, postalCode;
};

struct ElectronicItem {
    std::string sign = "1", code, description, exempt = "0", quantity;
    std::string price, net, tax, rate, discount;  // price and net of one unit; tax and discount (negative) of the line
    std::string comments = "Comentarios", unit;
};

struct ElectronicInvoice {
    ElectronicService service;
    std::vector<ElectronicTax> taxes;  // one for each rate in use
    ElectronicCustomer customer;

    std::string kind = "A";  // "B": credit note
    std::string prefix, number, firstNumber, issued, due, order;
    std::string cash = "0", cheques = "0", cards = "0", advances = "0";
    std::string discount = "0", totalTax = "0", subtotal = "0", balance = "0", exempt = "0", taxable = "0";
    std::string lineDiscounts = "0", total = "0";
    std::string correctedNumber, correctedIdentifier, correctedDate, reason;  // of a credit note
    std::vector<ElectronicItem> items;
};

std::string write(const ElectronicInvoice& invoice);
std::string writeStatus(const ElectronicService& service, const std::string& prefix, const std::string& number);

}  // namespace fiscal
