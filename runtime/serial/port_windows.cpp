/*
 * Drives a serial line through the Win32 communication calls on a blocking handle. Opening sets
 * the line and empties its buffers before a Port is handed out. Each transfer first sets the
 * handle's time limits anew, as reading and writing need different ones.
 */
#include <windows.h>

#include "runtime/serial/port.h"

namespace serial {
namespace {

HANDLE file(std::intptr_t handle) { return reinterpret_cast<HANDLE>(handle); }

bool apply(HANDLE port, const Settings& settings) {
    DCB line{};
    line.DCBlength = sizeof line;
    if (!GetCommState(port, &line)) return false;
    line.BaudRate = DWORD(settings.speed);
    line.ByteSize = BYTE(settings.dataBits);
    line.Parity = BYTE(settings.parity);  // in the system's own order
    line.fParity = settings.parity != Parity::none;
    line.StopBits = settings.stopBits > 1 ? TWOSTOPBITS : ONESTOPBIT;
    line.fBinary = TRUE;
    // With flow control and null stripping off, bytes such as 0x11, 0x13 and 0 pass as plain data.
    line.fOutxCtsFlow = line.fOutxDsrFlow = line.fOutX = line.fInX = line.fNull = line.fAbortOnError = FALSE;
    return SetCommState(port, &line) && PurgeComm(port, PURGE_RXCLEAR | PURGE_TXCLEAR);
}

}  // namespace

std::unique_ptr<Port> Port::open(const Settings& settings) {
    // "COM12" becomes "\\.\COM12"; without this prefix only COM1 to COM9 can be opened by name.
    const std::string name = settings.port.starts_with('\\') ? settings.port : "\\\\.\\" + settings.port;
    const HANDLE handle =
        CreateFileA(name.c_str(), GENERIC_READ | GENERIC_WRITE, 0, nullptr, OPEN_EXISTING, 0, nullptr);
    if (handle == INVALID_HANDLE_VALUE) return nullptr;
    std::unique_ptr<Port> port(new Port(reinterpret_cast<std::intptr_t>(handle)));
    if (!apply(handle, settings)) return nullptr;
    return port;
}

Port::~Port() { CloseHandle(file(handle_)); }

bool Port::write(std::string_view bytes, int milliseconds) {
    COMMTIMEOUTS limits{0, 0, 0, 0, DWORD(milliseconds)};
    DWORD written = 0;
    // WriteFile can succeed with fewer bytes when the time runs out, hence the comparison of the
    // counts.
    return SetCommTimeouts(file(handle_), &limits) &&
           WriteFile(file(handle_), bytes.data(), DWORD(bytes.size()), &written, nullptr) && written == bytes.size();
}

std::string Port::read(std::size_t most, int milliseconds) {
    COMMTIMEOUTS limits{MAXDWORD, MAXDWORD, DWORD(milliseconds), 0, 0};  // returns with the first bytes
    std::string bytes(most, '\0');
    DWORD size = 0;
    if (!SetCommTimeouts(file(handle_), &limits) || !ReadFile(file(handle_), bytes.data(), DWORD(most), &size, nullptr))
        size = 0;
    // A failure leaves an empty text, the same answer as silence.
    bytes.resize(size);
    return bytes;
}

}  // namespace serial
