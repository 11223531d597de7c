#include <chrono>
#include <fstream>

#include "addons/disk.h"
#include "addons/driver.h"

namespace fiscal {
namespace {

std::string withLineFeeds(std::string_view text) {
    std::string result;
    for (const char c : text) result += c == '\r' ? std::string("\r\n") : std::string(1, c);
    return result;
}

/** Another program takes the files of a folder and prints them; numbers are counted here. */
class SpoolFolder : public Driver {
  public:
    SpoolFolder(const Printer& printer, const std::filesystem::path& folder)
        : serial_(printer.serial), key_("Carpeta." + printer.serial), memory_(folder / "KelbAdds.dat") {
        const std::filesystem::path usual("C:\\FISCAL\\PRINCIPAL\\");
        const std::string told = Values(folder / "KelbAdds.ini").get("Carpeta");
        if (!told.empty())
            folder_ = utf8Path(told);
        else if (usual.is_absolute())
            folder_ = usual;
    }

    void open() override {
        std::error_code error;
        if (folder_.empty())
            throw Failure("Falta indicar en KelbAdds.ini la carpeta de la impresora fiscal (Carpeta=...).");
        if (!std::filesystem::is_directory(folder_, error))
            throw Failure("No se encuentra la carpeta de la impresora fiscal \"" + utf8(folder_) +
                          "\". Créela o corrija KelbAdds.ini.");
        settle();
    }

    Status status(bool) override { return {memory_.number(key_), serial_, "Carpeta lista"}; }

    long long printInvoice(const FiscalInvoice& invoice) override {
        const long long number =
            std::max(millionths(invoice.lastNumber) / 1'000'000, std::int64_t(memory_.number(key_))) + 1;
        const std::filesystem::path file = fresh(invoice.isReturn() ? "DEVOLUCION" : "FACTURA");
        std::filesystem::path waiting = file;
        waiting += ".wait";
        writeFile(waiting, withLineFeeds(write(invoice, Layout::A5)));
        memory_.set(key_ + ".archivo", utf8(waiting));
        memory_.set(key_ + ".numero", number);
        memory_.save();
        if (!disk::rename(waiting, file))
            throw Failure("No se pudo entregar \"" + utf8(file) + "\" a la impresora fiscal. Revise su carpeta.");
        settle();
        return number;
    }

    void printLines(const Parts& lines) override {
        std::string text;
        for (const std::string& line : lines) text += line + "\r\n";
        writeFile(fresh("DOCNOFISC"), text);
    }

    void report(char) override { throw Failure("La carpeta de impresión fiscal no emite reportes X ni Z."); }
    void cancel() override { settle(); }

  private:
    /** A receipt that no longer waits under its first name was handed over, and its number counts; also after a crash. */
    void settle() {
        const std::string waiting = memory_.get(key_ + ".archivo");
        if (waiting.empty()) return;
        if (!std::filesystem::remove(utf8Path(waiting))) memory_.set(key_, memory_.number(key_ + ".numero"));
        memory_.set(key_ + ".archivo", "");
        memory_.save();
    }

    std::filesystem::path fresh(const std::string& kind) const {
        const auto now = std::chrono::system_clock::now().time_since_epoch();
        for (long long time = std::chrono::duration_cast<std::chrono::milliseconds>(now).count();; ++time) {
            const std::filesystem::path file = folder_ / (kind + std::to_string(time) + ".TXT");
            if (!std::filesystem::exists(file)) return file;
        }
    }

    std::string serial_, key_;
    Values memory_;
    std::filesystem::path folder_;
};

}  // namespace

std::unique_ptr<Driver> spoolFolder(const Printer& printer, const std::filesystem::path& folder) {
    return std::make_unique<SpoolFolder>(printer, folder);
}

}  // namespace fiscal
