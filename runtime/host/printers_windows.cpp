#include "runtime/host/printers_windows.h"

#include <commdlg.h>
#include <winspool.h>

#include <algorithm>
#include <cstring>
#include <memory>

#include "runtime/host/files.h"
#include "runtime/host/folders.h"

namespace host {
namespace {

std::wstring usualPrinter() {
    wchar_t name[512];
    DWORD length = std::size(name);
    return GetDefaultPrinterW(name, &length) ? name : L"";
}

struct Printer {
    explicit Printer(const std::string& wanted) : name(wanted.empty() ? usualPrinter() : toPath(wanted).wstring()) {
        if (name.empty())
            SetLastError(ERROR_INVALID_PRINTER_NAME);  // without a name the computer itself would be opened
        else if (!OpenPrinterW(name.data(), &handle, nullptr))
            handle = nullptr;
    }
    ~Printer() {
        if (handle) ClosePrinter(handle);
    }
    Printer(const Printer&) = delete;

    std::wstring name;
    HANDLE handle = nullptr;
};

/** A printer's settings are a block of bytes that begins with a DEVMODEW. */
DEVMODEW& modeOf(std::string& settings) { return *reinterpret_cast<DEVMODEW*>(settings.data()); }

std::filesystem::path settingsFile(const std::wstring& printer) {
    return configFolder() / ("Impresora-" + std::to_string(std::hash<std::wstring>()(printer)) + ".dat");
}

/** Reads a printer's settings with what the user has set in the dialog. They are empty for an unknown printer. */
std::string settingsOf(Printer& printer) {
    const LONG size =
        printer.handle ? DocumentPropertiesW(nullptr, printer.handle, printer.name.data(), nullptr, nullptr, 0) : 0;
    if (size <= 0) return {};
    std::string settings(std::max<std::size_t>(size, sizeof(DEVMODEW)), '\0');
    std::string set = readFile(settingsFile(printer.name)).value_or("");
    const bool whole =
        set.size() >= sizeof(DEVMODEW) && set.size() >= 0u + modeOf(set).dmSize + modeOf(set).dmDriverExtra;
    const LONG result = DocumentPropertiesW(nullptr, printer.handle, printer.name.data(), &modeOf(settings),
                                            whole ? &modeOf(set) : nullptr, DM_OUT_BUFFER | (whole ? DM_IN_BUFFER : 0));
    return result == IDOK ? settings : std::string();
}

/** The dialog takes and gives blocks that the system may move. */
HGLOBAL movable(std::string_view bytes) {
    const HGLOBAL block = GlobalAlloc(GMEM_MOVEABLE, bytes.size());
    std::memcpy(GlobalLock(block), bytes.data(), bytes.size());
    GlobalUnlock(block);
    return block;
}

HGLOBAL movableName(const std::wstring& printer) {
    constexpr WORD first = sizeof(DEVNAMES) / sizeof(wchar_t);
    const DEVNAMES places{first, first + 1, first, 0};  // no driver, no port
    std::wstring names = std::wstring(first + 1, L'\0') + printer + L'\0';
    std::memcpy(names.data(), &places, sizeof places);
    return movable({reinterpret_cast<const char*>(names.data()), names.size() * sizeof(wchar_t)});
}

std::string takenFrom(HGLOBAL block) {
    if (!block) return {};
    std::string bytes(static_cast<const char*>(GlobalLock(block)), GlobalSize(block));
    GlobalFree(block);
    return bytes;
}

}  // namespace

std::vector<std::string> printers() {
    constexpr DWORD kinds = PRINTER_ENUM_LOCAL | PRINTER_ENUM_CONNECTIONS;
    DWORD bytes = 0, count = 0;
    EnumPrintersW(kinds, nullptr, 4, nullptr, 0, &bytes, &count);
    std::vector<BYTE> room(bytes);
    std::vector<std::string> all;
    if (!bytes || !EnumPrintersW(kinds, nullptr, 4, room.data(), bytes, &bytes, &count)) return all;
    const auto* const found = reinterpret_cast<const PRINTER_INFO_4W*>(room.data());
    for (DWORD i = 0; i < count; ++i) all.push_back(fromPath(found[i].pPrinterName));
    if (const auto place = std::ranges::find(all, fromPath(usualPrinter())); place != all.end())
        std::rotate(all.begin(), place, place + 1);
    return all;
}

bool printerDialog(const std::string& present, const std::function<void(const std::string&)>& chosen) {
    PRINTDLGW dialog{};
    dialog.lStructSize = sizeof dialog;
    dialog.Flags = PD_PRINTSETUP | PD_NOWARNING;
    dialog.hwndOwner = GetActiveWindow();
    if (!dialog.hwndOwner || printers().empty()) return false;
    Printer printer(present);
    if (const std::string settings = settingsOf(printer); !settings.empty())
        dialog.hDevMode = movable(settings), dialog.hDevNames = movableName(printer.name);
    const bool accepted = PrintDlgW(&dialog), failed = !accepted && CommDlgExtendedError();
    const std::string settings = takenFrom(dialog.hDevMode), names = takenFrom(dialog.hDevNames);
    if (!accepted) return !failed;
    const std::wstring name =
        reinterpret_cast<const wchar_t*>(names.data()) + reinterpret_cast<const DEVNAMES*>(names.data())->wDeviceOffset;
    replaceFile(settingsFile(name), settings);
    chosen(fromPath(name));
    return true;
}

HDC printerSurface(const PrintJob& job, bool landscape) {
    Printer printer(job.printer);
    std::string settings = settingsOf(printer);
    if (settings.empty()) return nullptr;
    DEVMODEW& mode = modeOf(settings);
    mode.dmFields |= DM_ORIENTATION | DM_COPIES;
    mode.dmOrientation = landscape ? DMORIENT_LANDSCAPE : DMORIENT_PORTRAIT;
    mode.dmCopies = 1;  // not all printers can make them
    if (job.paper) {    // stations store the numbers of Windows
        mode.dmFields = (mode.dmFields | DM_PAPERSIZE) & ~(DM_PAPERLENGTH | DM_PAPERWIDTH | DM_FORMNAME);
        mode.dmPaperSize = short(job.paper);
    }
    DocumentPropertiesW(nullptr, printer.handle, printer.name.data(), &mode, &mode, DM_IN_BUFFER | DM_OUT_BUFFER);
    return CreateDCW(nullptr, printer.name.c_str(), nullptr, &mode);
}

std::string lastRefusal(const PrintJob& job) {
    wchar_t words[400];
    const DWORD error = GetLastError();
    constexpr DWORD oneLine =
        FORMAT_MESSAGE_FROM_SYSTEM | FORMAT_MESSAGE_IGNORE_INSERTS | FORMAT_MESSAGE_MAX_WIDTH_MASK;
    std::wstring why(words, error ? FormatMessageW(oneLine, nullptr, error, 0, words, std::size(words), nullptr) : 0);
    why.erase(why.find_last_not_of(L" .") + 1);
    return refusal(job, fromPath(why));
}

}  // namespace host
