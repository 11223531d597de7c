#pragma once
#include <functional>
#include <optional>
#include <vector>

#include "data/tables/operaciones.h"
#include "data/tables/vendedores.h"
#include "receivables/rules/receipt.h"
#include "sales/core/tax_entry.h"
#include "sales/totals/shared_fields.h"

/** What the windows of this folder have in common. */
namespace shop::receivables {

using sales::paying::amountWidth;
using sales::paying::limitCopies;
using sales::paying::money;
using sales::paying::mostCopies;
using sales::paying::onBack;
using sales::paying::percentBeside;

inline constexpr auto balancePicture = "n(23.2)";

/** The processing date, after the new day was offered. */
qv::Date dateOfNextDocument();
/** Locks the date of a document for a user who may not change dates. */
ui::Control& onlyIfMayDate(ui::Control& date);
/**
 * Asks whether a date is meant that is after today or outside the open month. The processing date itself is not asked
 * about. False: the focus is on its entry.
 */
bool confirmDate(ui::Window& w, qv::Date& date);

/** The entry of a tax or withholding, with its rate beside it. `typed` judges what was typed. */
ui::Control& taxEntry(ui::Window& w, const std::string& caption, sales::TaxEntry& tax,
                      const std::function<qv::Verdict()>& typed);

/** Collector, description, date, classifier and copies of a receipt or a credit note. */
class TermsFields {
  public:
    TermsFields(ui::Window& window, Terms& terms) : w_(window), terms_(terms) {}

    ui::Control& addCollector();
    ui::Control& addDescription();
    ui::Control& addDate(const std::vector<OpenItem>& settled);  // with the copies beside it
    ui::Control& addClassifier(const char* caption);

    /** The user's own collector, the processing date and the station's copies. Call it when the window has opened. */
    void propose();
    /** Opens the picker while there is no collector. */
    void ensureCollector();
    bool confirmDate() const { return receivables::confirmDate(w_, terms_.date); }

    std::uint8_t copies = 0;

  private:
    ui::Window& w_;
    Terms& terms_;
    Vendedores ven_;
    Operaciones ope_;
};

/** Shows a notice while `saving` runs, and tells the user why if nothing was saved. */
Saved saveAndTell(const std::function<Saved()>& saving,
                  const char* notice = "Un Momento por favor. Procesando el pago...");
/**
 * Prints what was saved: nothing with 0 copies, and no more than the station's for who may not reprint. A failure to print
 * is shown to the user.
 */
void printSaved(const Saved& saved, int copies);
/** Asks `question`; after a yes, prints the station's last document of this kind again. */
void reprintLast(LastDocument kind, const char* question);

}  // namespace shop::receivables
