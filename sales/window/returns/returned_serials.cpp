/*
 * Lets the user pick which serials of one return line come back, by scanning, typing or toggling
 * them in a list. Both ways end in `mark`, which enforces the needed count and closes the window
 * once it is reached. `run` then collects whatever is marked, so leaving early with fewer serials
 * still returns those.
 */
#include <algorithm>

#include "data/products/serial_ledger.h"
#include "sales/window/returns/return_dialogs.h"

using namespace ui;

namespace shop::sales::window {

namespace {

/** The serials of one line that are still out. The window closes as soon as enough of them are marked. */
class ReturnedSerials {
  public:
    explicit ReturnedSerials(const ReturnLine& line);
    std::vector<std::string> run();

  private:
    struct Row {
        qv::Text<30> serial;
        bool marked = false;
    };
    void serialTyped();
    void mark(std::size_t row, bool marked);
    std::size_t countMarked() const { return static_cast<std::size_t>(std::ranges::count(rows_, true, &Row::marked)); }

    const std::size_t needed_;
    qv::Text<30> typed_;
    Row row_;
    std::vector<Row> rows_;
    // Declared after the fields its controls work on, so it is destroyed before them.
    Window w_{"Seriales que se devuelven", "SerialesDevueltos"};
    List* list_ = nullptr;
};

ReturnedSerials::ReturnedSerials(const ReturnLine& line) : needed_(line.serialsNeeded()) {
    // Serials already chosen for the line start out marked, so opening the window again continues
    // that choice.
    for (const std::string& serial : line.out) rows_.push_back({serial, std::ranges::count(line.serials, serial) > 0});
    w_.text(withoutMnemonic(line.sold.codpro + "  ·  " + line.sold.descrip1));
    Control& entry = w_.entry("S&erial:", typed_).wide().tip("Escanee o escriba el serial, o márquelo en la lista");
    list_ = &w_.list(row_, rows_).rows(7).empty("No queda ningún serial por devolver");
    list_->column("Serial", row_.serial).width(30);
    list_->column("Se devuelve", row_.marked).tick();
    w_.text("").tone(Tone::muted).captionFrom([this] {
        return std::to_string(countMarked()) + " de " + std::to_string(needed_) + "  ·  [Enter] marca o desmarca";
    });
    w_.cancel("&Salir");
    entry.on(key::Enter, [this] { serialTyped(); }).on(key::Down, [this] { w_.focus(*list_); });
    list_->accepted([this] {
        if (list_->any()) mark(static_cast<std::size_t>(list_->row()), !row_.marked);
    });
}

void ReturnedSerials::serialTyped() {
    if (typed_.empty()) return w_.focus(*list_);
    const std::string typed = typed_.str();
    typed_.clear();
    // Both sides go through `serialKey`, so spellings it maps to the same key match. The result
    // keeps the list's spelling, not the typed one.
    const auto found =
        std::ranges::find_if(rows_, [&](const Row& row) { return serialKey(row.serial.str()) == serialKey(typed); });
    if (found == rows_.end()) return message("El serial " + typed + " no está pendiente en este documento.");
    if (found->marked) return message("El serial " + typed + " ya fue indicado.");
    mark(static_cast<std::size_t>(found - rows_.begin()), true);
}

void ReturnedSerials::mark(std::size_t row, bool marked) {
    // Only marking is limited; unmarking passes. With 2 needed and 2 marked, a third is refused
    // until one of them is unmarked.
    if (marked && countMarked() >= needed_) return message("Ya están todos los seriales. Desmarque primero otro.");
    rows_[row].marked = marked;
    list_->reload();
    // Tested after the change, so with 2 needed the second mark closes the window without a
    // further confirmation.
    if (countMarked() == needed_) w_.close(true);
}

std::vector<std::string> ReturnedSerials::run() {
    w_.run();
    std::vector<std::string> serials;
    for (const Row& row : rows_)
        if (row.marked) serials.push_back(row.serial.str());
    return serials;
}

}  // namespace

std::vector<std::string> chooseReturnedSerials(const ReturnLine& line) { return ReturnedSerials(line).run(); }

}  // namespace shop::sales::window
