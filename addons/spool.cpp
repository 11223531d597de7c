#include <algorithm>
#include <chrono>
#include <optional>

#include "addons/disk.h"
#include "addons/driver.h"

namespace fiscal {
namespace {

std::string withLineFeeds(std::string_view text) {
    std::string result;
    for (const char c : text) result += c == '\r' ? std::string("\r\n") : std::string(1, c);
    return result;
}

/**
 * Another program takes the files of a folder and prints them. The receipts are numbered here, in one series for all tills
 * that share the folder and have the same serial. Its last number lies in the folder; each till remembers the last one of
 * its own, by which it knows after a crash whether its receipt went out.
 */
class SpoolFolder : public Driver {
  public:
    SpoolFolder(const Printer& printer, const std::filesystem::path& folder)
        : serial_(printer.serial), key_("Carpeta." + printer.serial), own_(folder / "KelbAdds.dat") {
        const std::filesystem::path usual("C:\\FISCAL\\PRINCIPAL\\");
        const std::string told = Values(folder / "KelbAdds.ini").get("Carpeta");
        if (!told.empty())
            folder_ = utf8Path(told);
        else if (usual.is_absolute())
            folder_ = usual;
    }

    /** The other tills wait from here on, until this request is through. */
    void open() override {
        constexpr int patience = 5000;  // milliseconds
        std::error_code error;
        if (folder_.empty())
            throw Failure("Falta indicar en KelbAdds.ini la carpeta de la impresora fiscal (Carpeta=...).");
        if (!std::filesystem::is_directory(folder_, error))
            throw Failure("No se encuentra la carpeta de la impresora fiscal \"" + utf8(folder_) +
                          "\". Créela o corrija KelbAdds.ini.");
        turn_.emplace(folder_ / "KelbAdds.lock", patience);
        if (!turn_->held())
            throw Failure("No se puede usar la carpeta de la impresora fiscal \"" + utf8(folder_) +
                          "\". Revise que permita escribir, e intente de nuevo.");
        shared_.emplace(folder_ / "KelbAdds.numeros");
        settle();
        if (shared_->number(serial_) < own_.number(key_)) count(own_.number(key_));
    }

    Status status(bool) override { return {own_.number(key_), serial_, "Carpeta lista"}; }

    long long printInvoice(const FiscalInvoice& invoice) override {
        FiscalInvoice numbered = invoice;
        const long long last =
            std::max(millionths(invoice.lastNumber) / 1'000'000, std::int64_t(shared_->number(serial_)));
        numbered.lastNumber = std::to_string(last);
        const std::filesystem::path file = fresh(invoice.isReturn() ? "DEVOLUCION" : "FACTURA");
        std::filesystem::path waiting = file;
        waiting += ".wait";
        own_.set(key_ + ".archivo", utf8(waiting));
        own_.set(key_ + ".numero", own_.number(key_));  // a file that a crash leaves half written stands for no receipt
        own_.save();
        writeFile(waiting, withLineFeeds(write(numbered, Layout::A5)));
        own_.set(key_ + ".numero", last + 1);
        own_.save();
        count(last + 1);
        if (!disk::rename(waiting, file))
            throw Failure("No se pudo entregar \"" + utf8(file) + "\" a la impresora fiscal. Revise su carpeta.");
        try {
            settle();
        } catch (const std::exception& error) { throw Doubt(error.what()); }  // it is on its way to the printer
        return last + 1;
    }

    void printLines(const Parts& lines) override {
        std::string text;
        for (const std::string& line : lines) text += line + "\r\n";
        writeFile(fresh("DOCNOFISC"), text);
    }

    void report(char) override { throw Failure("La carpeta de impresión fiscal no emite reportes X ni Z."); }
    void cancel() override { settle(); }

  private:
    /**
     * A receipt that no longer waits under its first name was handed over, and its number counts; also after a crash. The
     * number of another one is given again, unless a later one was given since.
     */
    void settle() {
        const std::string waiting = own_.get(key_ + ".archivo");
        if (waiting.empty()) return;
        const long long number = own_.number(key_ + ".numero");
        std::filesystem::remove(utf8Path(waiting + ".tmp"));
        if (!std::filesystem::remove(utf8Path(waiting)))
            own_.set(key_, number);
        else if (number > own_.number(key_) && shared_->number(serial_) == number)
            count(number - 1);
        own_.set(key_ + ".archivo", "");
        own_.save();
    }

    void count(long long number) {
        shared_->set(serial_, number);
        shared_->save();
    }

    std::filesystem::path fresh(const std::string& kind) const {
        const auto now = std::chrono::system_clock::now().time_since_epoch();
        for (long long time = std::chrono::duration_cast<std::chrono::milliseconds>(now).count();; ++time) {
            const std::filesystem::path file = folder_ / (kind + std::to_string(time) + ".TXT");
            if (!std::filesystem::exists(file)) return file;
        }
    }

    std::string serial_, key_;
    Values own_;
    std::filesystem::path folder_;
    std::optional<disk::Lock> turn_;
    std::optional<Values> shared_;  // by serial
};

}  // namespace

std::unique_ptr<Driver> spoolFolder(const Printer& printer, const std::filesystem::path& folder) {
    return std::make_unique<SpoolFolder>(printer, folder);
}

}  // namespace fiscal
