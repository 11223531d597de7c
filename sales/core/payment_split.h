#pragma once
#include <cstdint>

#include "data/money.h"
#include "data/tables/cpdocuml.h"
#include "data/tables/procliml.h"
#include "runtime/verdict.h"

namespace shop::sales {

struct Financing;

/**
 * How the amount in CPD:MONTOPAG of a header is paid. The parts form a chain in the order of their entry, and each may
 * take what those before it leave. A sale and a receipt both split their amount this way.
 */
class PaymentSplit {
  public:
    /** `financing` is the plan of the part that bills pay; without one there is no such part. */
    PaymentSplit(CpdocuML& header, const ProCliML& customer, Financing* financing = nullptr)
        : header_(header), customer_(customer), financing_(financing), proposedCash_(header.montoefe) {}

    enum Part : std::uint8_t { advance, withheld, cash, cheque, card, instrument1, instrument2, financed, parts };

    CpdocuML& header() { return header_; }
    Money& amount(Part part);
    qv::Number rest(Part part);                     // of CPD:MONTOPAG, before this part
    void clear(Part part);                          // with its number, bank and kind
    void clearFrom(Part part);                      // this part and all after it
    bool isComplete() { return rest(parts) == 0; }  // together the parts are what is paid
    bool hasAfter(Part part);                       // money in a part behind this one
    void takeRest(Part part);                       // what those before it leave is paid so
    void payInCash();                               // what the advance and the withheld tax leave
    /** The same, unless other cash was typed or there is money after it: then the parts have to be corrected. */
    void followInCash();
    qv::Decimal<2, 13> advances() const;  // the customer's, as they are now

  private:
    CpdocuML& header_;
    const ProCliML& customer_;
    Financing* financing_;
    Money proposedCash_;
};

/** Refuses change that is given out of an advance, a withholding or bills: no money was handed over for it. */
qv::Verdict checkChange(const CpdocuML& header);

/** How a payment instrument works (TAR:FUNCION): as a card, a cheque, a deposit … 0 when there is no such code. */
std::uint8_t functionOf(const qv::Text<15>& instrument);

}  // namespace shop::sales
