#pragma once
#include <cstdint>
#include <string>

#include "data/tables/cpdocuml.h"
#include "data/tables/procliml.h"
#include "data/tables/tempgiros.h"

/** The headers of what moves an account, whoever saves them: a sale, a receipt or a return. They still need their keys. */
namespace shop::sales {

struct Financing;

/** When, by whom and where the rows of one saving are written. */
struct WrittenBy {
    qv::Date date;
    qv::Time time;
    qv::Text<10> user, cashier;  // the cashier is empty without a register
    qv::Decimal<2, 7> exchange;
    qv::Text<15> currency;
    qv::Text<25> module;  // "Ventas", "CxC"
    qv::Text<30> classifier;

    /** By the signed-in user, at this time of day. */
    static WrittenBy now(qv::Date date, const char* module = "");
    /** As that header was written. */
    static WrittenBy of(const CpdocuML& header);
};

/** A header of the party with its code and name, issued and due at that date. */
CpdocuML newHeader(const ProCliML& party, const WrittenBy& writtenBy);
/** Gives a header the party's name, tax ids, first address line and types as they are now. */
void takeParty(CpdocuML& header, const ProCliML& party);

enum class SettledBy : std::uint8_t {
    payment,
    advance,
    creditNote,
    incomeTax,
    vatAtSale,
    withholdingNote,  // of a receipt, for VAT or anything else
    vatAtEntry,       // of an invoice or a debit note that was entered by hand
};
/** The kind of the row that settles an invoice, a debit note or a bill in this way. */
const char* settlingKind(const CpdocuML& document, SettledBy by);

/**
 * A row that settles `amount` of an invoice, a debit note or a bill. It names the document by key and number, carries its
 * party, and counts as its next row. Its own number and first description are the caller's.
 */
CpdocuML settlingRow(const CpdocuML& document, SettledBy by, const qv::Number& amount, const WrittenBy& writtenBy);

/** A credit note without VAT on a document, under its own six-digit number. */
CpdocuML creditNoteRow(const CpdocuML& document, const ProCliML& party, const qv::Number& amount,
                       const std::string& number, const WrittenBy& writtenBy);
/** The note that holds an advance as its balance. CONTROLDOC must get its own key. */
CpdocuML advanceRow(const ProCliML& party, const qv::Number& amount, const std::string& number,
                    const WrittenBy& writtenBy);
/** One bill of a plan. `group` is the key that all its bills share. CONTROLDOC must get its own key. */
CpdocuML billRow(const ProCliML& party, const Financing& plan, const TEMPGIROS& bill, const std::string& group,
                 const WrittenBy& writtenBy);

/** Copies cash, cheque, card and both instruments with their numbers and banks. */
void copyMoney(const CpdocuML& from, CpdocuML& to);
/** What a payment took by card: the card part, and the other instruments that work as one. */
CpdocuML cardMoneyOf(const CpdocuML& payment);

}  // namespace shop::sales
