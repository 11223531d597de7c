#pragma once
#include <deque>
#include <functional>
#include <string>

#include "data/products/picker.h"
#include "data/products/typed_product.h"
#include "runtime/windows/window.h"

namespace shop {

/** What the product field remembers from line to line. */
struct EntryHabits {
    bool byReference = false;       // Ctrl+Tab changes it
    qv::Text<15> lastCode;          // Ctrl+V brings it back
    std::deque<std::string> scans;  // that came while a line was still open
};

/** How one window's product field reads what is typed, and what it refuses. */
struct FinderRules {
    enum Scanner : std::uint8_t { asRead, dashes, alsoPlus };  // what is put right in a scanned code
    enum Kits : std::uint8_t { taken, refused, refusedByName };

    Scanner scanner = asRead;
    bool weighed = false;           // it reads the codes that scales print
    bool takesRecalledCode = true;  // Ctrl+V takes the last product at once, instead of only typing its code
    bool typesOpenNames = false;    // the description of an open product is typed, not searched
    Kits kits = taken;

    const char* caption = "&Producto:";
    const char* tip = nullptr;  // without one, the sale's keys are explained
    bool saleKeys = true;       // F3 to F12, the searches by attributes, and Ctrl+V
    bool references = true;     // Ctrl+Tab changes between codes and references
    bool asksFirst = false;     // an unknown code opens the list only when the user wants that
    std::string (*pick)(FindBy by, const std::string& typed) = nullptr;  // the lists; without it, findProduct()
    qv::Verdict (*check)(const InventML& inv, FindBy by) = nullptr;      // refuses products besides kits
};

/** The product that a scan names, if any. */
std::optional<TypedProduct> productScanned(const std::string& scan, const FinderRules& rules,
                                           const EntryHabits& habits);
/**
 * Whether a text is a barcode rather than an amount. `fast`: a scanner sent it, so it may be shorter or hold letters.
 */
bool looksLikeBarcode(std::string_view typed, bool fast);

/**
 * Whether a text that was typed on a document's lines, and then Enter, is meant to add a product: a barcode always is. Otherwise
 * the highlighted line, with this code and name, was looked for: the text is its code, or a part of either and no product's code.
 * With `fast` a scanner sent it, and nobody looks for a line. `isProduct` is asked only where the text itself does not tell.
 */
bool meansProduct(std::string_view text, bool fast, const std::function<bool()>& isProduct, std::string_view code,
                  std::string_view name);

/** Whether a scan is a product's barcode, rather than a short code of something else. */
bool isProductsBarcode(const std::string& scan, const FinderRules& rules, const EntryHabits& habits);
/** Goes on a message, so that nobody reads a product again that waits. */
inline constexpr auto addedLater = "|El producto leído se agrega después: no lo lea otra vez.";
/** Goes on the message that a new line could not be stored. Products that were read over it wait behind it. */
inline constexpr auto staysOpen = "|Este renglón sigue abierto: acéptelo otra vez, sin volver a leer.";
/**
 * Keeps a product that was scanned before its document can have lines. The first one tells what is `missing`; an empty text
 * means that something is being typed, and is not interrupted.
 */
void keepForLines(EntryHabits& habits, const std::string& scan, const std::string& missing);
/** Has `add` take a scan as the next line. If that fails, it is forgotten, and only those that waited before it still do. */
void addScanned(EntryHabits& habits, std::string scan, const std::function<void()>& add);

/** Refuses a serial that is scanned into its line's quantity. */
void tellQuantityComesFirst();

/** The two fields that find a product: by code, reference or scan, by its name, by a key, or in one of the lists. */
class ProductFinder {
  public:
    using Taken = ui::Hook<void(const TypedProduct&)>;
    /** Adds the two fields to the window. */
    ProductFinder(ui::Window& w, const FinderRules& rules, EntryHabits& habits, qv::Variable name, Taken taken);
    ProductFinder(const ProductFinder&) = delete;

    void pick() { search(byCode(), {}); }  // as F2 does
    void find(std::string scan);           // as if it had been typed into the code's field
    /** Takes a code that was typed without Enter. False: it was refused. */
    bool takeTyped();
    /** Tells that a scanned product is given up with its line. One that was typed, or picked in a list, needs no notice. */
    void tellIfScanned() const;
    /** Empties the field of a code that was typed without Enter. False: there was none. */
    bool giveUpTyped();
    /** Shows a product in the fields, or none for an empty code. `freeName`: its description is typed, not searched. */
    void show(const std::string& product, bool freeName = false);

  private:
    void keys();
    void saleKeys();
    void findNothing(FindBy by);
    FindBy byCode() const { return habits_.byReference ? FindBy::reference : FindBy::code; }
    void seek(const std::string& typed);
    void search(FindBy by, const std::string& text);
    void takeKnown(const std::string& product);
    bool isTyped() const { return !typed_.empty() && typed_ != shown_; }
    void take(const TypedProduct& found, FindBy by);

    ui::Window& w_;
    const FinderRules rules_;
    EntryHabits& habits_;
    const Taken taken_;
    qv::Text<25> typed_;
    std::string shown_;
    bool freeName_ = false;
    bool scans_ = false;    // what is being looked for was scanned
    bool scanned_ = false;  // the product in the fields was

  public:
    ui::Control &code, &name;
};

}  // namespace shop
