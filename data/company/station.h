#pragma once
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "data/company/session.h"

namespace shop {

/**
 * The settings of this station: Quorvis.ini in the program folder, kept in glo and dct. Loading and saving throw a
 * sentence for the user when the file cannot be read or written.
 */
enum class SavedBy : std::uint8_t {
    nobody,    // set by hand
    portal,    // country and the way to the database
    settings,  // the windows of station and point of sale
    invoices,  // the window of electronic invoices
};

struct StationKey {
    const char* section;  // null: the electronic invoice's, which has a second one for tests
    const char* key;
    const char* variable;  // "GLO:COPIAS": what is longer is cut to it, what is no number gives 0
    SavedBy savedBy = SavedBy::nobody;

    const char* sectionNow() const;
    qv::Variable value() const;  // of the present session
};
std::span<const StationKey> stationKeys();  // those of PrintedKind come on top

/** The file's "usacaja" holds only until a user signs in: from then on his right does. */
void loadStation();

/** A key of which the session keeps no copy, with the value to write. */
struct StationValue {
    std::string section, key, value;
};
/**
 * Only keys that are missing or that changed here are written: other programs share the file. `more` is written in the
 * same save, so the file gets all of it or nothing.
 */
void saveStation(SavedBy who = SavedBy::settings, const std::vector<StationValue>& more = {});
/** Writes these keys and no others. */
void saveStationValues(const std::vector<StationValue>& values);
/** Writes the keys that were chosen, of those that are missing or changed here. */
void saveStationKeys(bool (*chosen)(const StationKey&));
/** Reads the electronic invoice's settings from the file again, as when its test mode is switched. */
void loadInvoiceService();
/** Like loadInvoiceService, and also reads whether the electronic invoice is active and in test mode. */
void readElectronicSettings();

/** A kind of document that is printed: its format and its printer, in the order in which formats look for theirs. */
struct PrintedKind {
    using Text = qv::Text<124> Dct::*;
    enum Tab : std::uint8_t { notShown, sales, purchases, inventory, accounts, banks };
    struct Place {
        Tab tab;
        int row;
    };
    Place place;  // in the station window
    const char* label;
    const char* formatKey;  // null: the format does not come from the station
    Text format;            // null as well: that of the bank
    const char* printerKey;
    const char* otherKeys;  // "impfac*2" for port, copies and paper; null: they begin like the printer's key
    Text printer, port, copies, paper;
    const char* printerLabel = nullptr;  // null: the same as `label`
};
std::span<const PrintedKind> printedKinds();

struct FormatPrinter {
    std::string printer, port;
    int copies = 0, paper = 0;  // 0: as the printer is set
};
/**
 * Where this station prints a format; nothing: on the current printer. Names are compared by the files that they stand
 * for. The printer of the document's own kind comes first if that kind names this format or none; after it, that of the
 * first kind which names the format.
 */
std::optional<FormatPrinter> printerOf(std::string_view format, PrintedKind::Text ownKind = nullptr);
/** Finds the printer of a kind of document whose format is not a station setting: printerOf(&Dct::impchequepago) */
std::optional<FormatPrinter> printerOf(PrintedKind::Text kind);

}  // namespace shop
