#include <windows.h>

#include <shellapi.h>
#include <winspool.h>

#include <algorithm>

#include "runtime/host/files.h"
#include "runtime/host/printers.h"

namespace host {

std::vector<std::string> printers() {
    constexpr DWORD kinds = PRINTER_ENUM_LOCAL | PRINTER_ENUM_CONNECTIONS;
    DWORD bytes = 0, count = 0;
    EnumPrintersW(kinds, nullptr, 4, nullptr, 0, &bytes, &count);
    std::vector<BYTE> room(bytes);
    std::vector<std::string> all;
    if (!bytes || !EnumPrintersW(kinds, nullptr, 4, room.data(), bytes, &bytes, &count)) return all;
    const auto* const found = reinterpret_cast<const PRINTER_INFO_4W*>(room.data());
    for (DWORD i = 0; i < count; ++i) all.push_back(fromPath(found[i].pPrinterName));
    wchar_t usual[512];
    DWORD length = 512;
    if (GetDefaultPrinterW(usual, &length))
        if (const auto place = std::ranges::find(all, fromPath(usual)); place != all.end())
            std::rotate(all.begin(), place, place + 1);
    return all;
}

/** The desktop's program for PDF files prints them; it reads the file after we have gone on. */
std::string spool(const std::filesystem::path& pdf, const PrintJob& job) {
    const std::wstring printer = L"\"" + toPath(job.printer).wstring() + L"\"";
    const wchar_t* const verb = job.printer.empty() ? L"print" : L"printto";
    for (int i = 0; i < std::max(1, job.copies); ++i)
        if (reinterpret_cast<INT_PTR>(ShellExecuteW(
                nullptr, verb, pdf.c_str(), job.printer.empty() ? nullptr : printer.c_str(), nullptr, SW_HIDE)) <= 32)
            return "Ningún programa de este equipo imprime archivos PDF en esa impresora.";
    return {};
}

}  // namespace host
