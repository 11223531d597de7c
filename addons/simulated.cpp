/*
 * Plays a fiscal printer whose counters and paper are files in the given folder. SimulatedPrinter
 * turns the calls of a Driver into commands; Device obeys them, refuses what comes out of turn,
 * and delays, loses or garbles its answers according to the configured fault. An invoice is summed
 * and laid out in full before its first printing command, then runs as begin, one item command per
 * entry, and close, where the counter rises. open has to come first, since it cancels a receipt
 * that an earlier program left open.
 */
#include <algorithm>
#include <chrono>
#include <fstream>
#include <thread>

#include "addons/driver.h"

namespace fiscal {
namespace {

enum class Command { state, begin, item, close, cancel, text, report };

/**
 * The device at the other end of the line. It keeps its numbers in a file, its paper is another, and KelbAdds.ini can
 * give it a fault: Falla=apagada, sin papel, se detiene, lenta, muda, pierde respuesta or disparates.
 */
class Device {
  public:
    explicit Device(const std::filesystem::path& folder)
        : memory_(folder / "ImpresoraSimulada.dat"), paper_(folder / "ImpresoraSimulada.txt") {
        const Values settings(folder / "KelbAdds.ini");
        fault_ = settings.get("Falla");
        delay_ = settings.number("Demora", 1000);
    }

    /** Sends a command to the simulated printer. The answer is empty when none comes in time. */
    std::string ask(Command command, const std::string& text, long long patience) {
        // A mute printer takes as long as the caller would wait, so its answer counts as lost. A
        // slow one is lost too once Demora reaches Espera: with 5 and 60 milliseconds the answer
        // comes, with 60 and 60 it does not.
        const long long delay = fault_ == "muda" ? patience : fault_ == "lenta" ? delay_ : 0;
        std::string answer = fault_ == "muda" || fault_ == "apagada" ? "" : obey(command, text);
        if (fault_ == "disparates") answer = "\x15?%7";
        // Only the answer is lost here, not the work: a close that was obeyed above has raised the
        // counter.
        const bool lost = delay >= patience || (fault_ == "pierde respuesta" && command == Command::close);
        std::this_thread::sleep_for(std::chrono::milliseconds(lost ? patience : delay));
        return lost ? "" : answer;
    }

    bool isOn() const { return fault_ != "apagada"; }

  private:
    std::string obey(Command command, const std::string& text) {
        const bool open = memory_.number("Abierto");
        if (command == Command::state) return "OK " + memory_.get(text, "0") + (open ? " ABIERTO" : "");
        // State and cancel come before the faults, so an open receipt can be cancelled without
        // paper or after a stop.
        if (command == Command::cancel) return open ? cancel() : "OK";
        if (fault_ == "disparates") return "";
        if (fault_ == "sin papel") return "ERROR La impresora fiscal no tiene papel.";
        if (fault_ == "se detiene" && command == Command::item) return "ERROR La impresora fiscal se detuvo.";
        // Item and close need an open receipt; begin, text and report need that none is open.
        if (open != (command == Command::item || command == Command::close)) return "ERROR Orden fuera de lugar.";
        if (command == Command::close) return close(text);
        if (command == Command::begin) {
            // Saved before anything is printed, so that the mark outlives the program and the next
            // open finds it.
            memory_.set("Abierto", 1);
            memory_.save();
        }
        feed(text);
        return "OK";
    }

    std::string cancel() {
        feed("*** ANULADO ***");
        return finish();
    }

    std::string close(const std::string& text) {
        // The text names the counter, which starts at 0 when absent. finish saves the new count
        // together with Abierto=0, in one write of the file.
        memory_.set(text, memory_.number(text) + 1);
        feed(text + " " + memory_.get(text));
        return finish();
    }

    std::string finish() {
        feed("========================================");
        memory_.set("Abierto", 0);
        memory_.save();
        return "OK";
    }

    void feed(const std::string& text) { std::ofstream(paper_, std::ios::binary | std::ios::app) << text << '\n'; }

    Values memory_;
    std::filesystem::path paper_;
    std::string fault_;
    long long delay_;
};

const char* counter(bool returns) { return returns ? "DEVOLUCION" : "FACTURA"; }

constexpr std::size_t columns = 40;

/** Lays out a text and its amount. A text that leaves no room for the amount gets a line of its own. */
std::string row(const std::string& words, std::int64_t amount) {
    // Turns cents back into millionths: 800 becomes 8'000'000, shown as 8.00. The limit in
    // printable, 10^14 cents, makes at most 10^18 here, which fits 64 bits.
    const std::string right = cents(amount * 10'000);
    const std::size_t room = columns - std::min(right.size(), columns);
    if (words.size() < room) return words + std::string(room - words.size(), ' ') + right;
    return words + '\n' + std::string(room, ' ') + right;
}

/** Twelve figures before the point are all that the printer has. */
std::int64_t printable(__int128 amountInCents) {
    constexpr std::int64_t most = 100'000'000'000'000;
    if (amountInCents > most || amountInCents < -most)
        throw Failure("El monto es demasiado grande para la impresora fiscal.");
    return std::int64_t(amountInCents);
}

// Adding half the unit, with the sign of the value, rounds halves away from zero: 15'000 over
// 10'000 gives 2, and -15'000 gives -2.
std::int64_t toCents(__int128 value, __int128 unit) {
    return printable((value + (value < 0 ? -unit : unit) / 2) / unit);
}
std::int64_t toCents(const std::string& amount) { return toCents(millionths(amount), 10'000); }

/** The sums in cents as a fiscal printer makes them: it trusts no total and adds up by itself. */
struct Sums {
    explicit Sums(const FiscalInvoice& invoice) : discount(toCents(invoice.discount)) {
        for (const FiscalItem& item : invoice.items) {
            // Both factors are in millionths, so the product has 10^12 to the unit and 10^10 to
            // the cent: 3 x 1.15 gives 3.45 x 10^12, or 345 cents. Larger products need the 128
            // bits.
            lines.push_back(toCents(__int128(millionths(item.quantity)) * millionths(item.net), 10'000'000'000));
            gross = printable(gross + lines.back());
        }
        std::int64_t passed = 0, given = 0;
        for (std::size_t i = 0; i < lines.size(); ++i) {  // each bears its share of the discount before its tax
            passed += lines[i];
            // Rounds the running total of the discount and subtracts what was given before, so the
            // shares add up to the discount exactly: 100 cents over three lines of 100 give 33, 34
            // and 33. A gross of 0 gives no shares instead of a division by zero.
            const std::int64_t share = gross ? toCents(__int128(discount) * passed, gross) - given : 0;
            given += share;
            // The rate is a percentage in millionths, hence the 10^8: 345 cents at 16 give 55.2,
            // rounded to 55 for this line.
            if (invoice.items[i].exempt != "1")
                tax = printable(tax +
                                toCents(__int128(lines[i] - share) * millionths(invoice.items[i].rate), 100'000'000));
        }
    }

    std::vector<std::int64_t> lines;
    std::int64_t discount, gross = 0, tax = 0;
};

/** What stands on a receipt between its customer and its number. */
Parts bodyOf(const FiscalInvoice& invoice) {
    const Sums sums(invoice);
    const std::string rule(columns, '-');
    Parts body{rule};
    const auto texts = [&](const Parts& some, const char* before) {
        for (const std::string& text : some)
            if (!text.empty()) body.push_back(before + text);
    };
    for (std::size_t i = 0; const FiscalItem& item : invoice.items) {
        body.push_back(
            row(item.quantity + " x " + item.description + (item.exempt == "1" ? " (E)" : ""), sums.lines[i++]));
        texts(item.comments, "  ");
        texts(item.serials, "  Serial: ");
    }
    body.push_back(rule);
    if (sums.discount) body.push_back(row("DESCUENTO", -sums.discount));
    body.push_back(row("SUBTOTAL", sums.gross - sums.discount));
    body.push_back(row("IVA", sums.tax));
    body.push_back(row("TOTAL", sums.gross - sums.discount + sums.tax));
    const std::int64_t cash = millionths(invoice.cash);  // comes less the change
    // Shows what was handed over: cash of 8.00 with change of 2.00 is printed as EFECTIVO 10.00
    // and CAMBIO 2.00. Without cash it stays 0, and the loop below leaves out its row.
    const std::string handed = plain(cash ? cash + millionths(invoice.change) : 0);
    const std::pair<const char*, std::string> payments[] = {
        {"EFECTIVO", handed},           {"CHEQUE", invoice.cheques},  {"TARJETA", invoice.cards},
        {"ANTICIPO", invoice.advances}, {"CREDITO", invoice.balance}, {"CAMBIO", invoice.change}};
    for (const auto& [name, amount] : payments)
        if (toCents(amount)) body.push_back(row(name, toCents(amount)));
    texts(invoice.comments, "");
    texts(invoice.station, "");
    return body;
}

class SimulatedPrinter : public Driver {
  public:
    explicit SimulatedPrinter(const std::filesystem::path& folder)
        : device_(folder),
          serial_(Values(folder / "KelbAdds.ini").get("Serie", "SIM0000001")),
          patience_(Values(folder / "KelbAdds.ini").number("Espera", 5000)) {}

    void open() override {
        if (!device_.isOn()) throw Failure("La impresora fiscal no responde. Revise que esté encendida y conectada.");
        if (ask(Command::state, counter(false)).ends_with(" ABIERTO")) cancel();
    }

    Status status(bool returns) override { return {lastNumber(returns), serial_, "Impresora lista"}; }

    long long printInvoice(const FiscalInvoice& invoice) override {
        const char* const series = counter(invoice.isReturn());
        const long long number = lastNumber(invoice.isReturn()) + 1;
        const Parts body = bodyOf(invoice);
        ask(Command::begin,
            "Cliente: " + invoice.name + "\nId. fiscal: " + invoice.taxId + "\nDocumento: " + invoice.number);
        // A failure here leaves the receipt open in the device until cancel or the next open.
        for (const std::string& line : body) ask(Command::item, line);
        // Goes past this class's own ask, which throws Failure for anything but OK. Without a
        // clear answer it is unknown whether the receipt was counted, and that is a Doubt; a clear
        // ERROR means that it was not.
        const std::string closed = device_.ask(Command::close, series, patience_);
        if (!isClear(closed)) throw Doubt(reasonOf(closed));
        if (!closed.starts_with("OK")) throw Failure(reasonOf(closed));
        return number;
    }

    void printLines(const Parts& lines) override {
        for (const std::string& line : lines) ask(Command::text, line);
    }

    void report(char kind) override { ask(Command::report, std::string("REPORTE ") + kind); }
    void cancel() override { ask(Command::cancel, ""); }

  private:
    // Of "OK 7 ABIERTO" substr leaves "7 ABIERTO", and stoll stops at the space.
    long long lastNumber(bool returns) { return std::stoll(ask(Command::state, counter(returns)).substr(3)); }

    std::string ask(Command command, const std::string& text) {
        const std::string answer = device_.ask(command, text, patience_);
        if (answer.starts_with("OK")) return answer;
        throw Failure(reasonOf(answer));
    }

    static bool isClear(const std::string& answer) { return answer.starts_with("OK") || answer.starts_with("ERROR "); }
    static std::string reasonOf(const std::string& answer) {
        if (answer.starts_with("ERROR ")) return answer.substr(6);
        return answer.empty() ? "La impresora fiscal no contestó a tiempo."
                              : "La impresora fiscal contestó algo que no se entiende.";
    }

    Device device_;
    std::string serial_;
    long long patience_;  // milliseconds, for each step
};

}  // namespace

std::unique_ptr<Driver> simulatedPrinter(const Printer&, const std::filesystem::path& folder) {
    return std::make_unique<SimulatedPrinter>(folder);
}

}  // namespace fiscal
