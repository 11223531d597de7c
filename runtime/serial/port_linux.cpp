/*
 * Drives a serial line through the kernel's termios2 calls on a non-blocking descriptor. Opening
 * turns the port's name into a device path, takes a lock and sets up the line before a Port is
 * handed out. Reading and writing wait in poll() against a deadline on the steady clock, never in
 * read() or write() themselves.
 */
#include <asm/termbits.h>  // any speed; <termios.h> knows only some
#include <fcntl.h>
#include <poll.h>
#include <sys/file.h>
#include <sys/ioctl.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <chrono>
#include <cstdlib>

#include "runtime/serial/port.h"

namespace serial {
namespace {

std::string device(const std::string& port) {
    const bool numbered = port.size() > 3 && (port.starts_with("COM") || port.starts_with("com"));
    // "COM3" becomes "/dev/ttyS2", since these devices count from 0. A name with another beginning
    // is taken as a path unchanged.
    return numbered ? "/dev/ttyS" + std::to_string(std::atoi(port.c_str() + 3) - 1) : port;
}

bool apply(int file, const Settings& settings) {
    constexpr tcflag_t kBits[] = {CS5, CS6, CS7, CS8};
    constexpr tcflag_t kParity[] = {0, PARENB | PARODD, PARENB, PARENB | PARODD | CMSPAR, PARENB | CMSPAR};
    termios2 line{};
    if (ioctl(file, TCGETS2, &line) != 0) return false;
    line.c_iflag = IGNBRK | IGNPAR;
    line.c_oflag = line.c_lflag = 0;
    // 7 data bits pick index 2, CS7. The parity table is indexed by the enum's value, so both must
    // keep the same order. BOTHER makes the kernel take the speeds below as plain numbers.
    line.c_cflag = CREAD | CLOCAL | BOTHER | kBits[std::clamp(settings.dataBits, 5, 8) - 5] |
                   kParity[int(settings.parity)] | (settings.stopBits > 1 ? CSTOPB : 0);
    line.c_ispeed = line.c_ospeed = speed_t(settings.speed);
    line.c_cc[VMIN] = line.c_cc[VTIME] = 0;
    return ioctl(file, TCSETS2, &line) == 0 && ioctl(file, TCFLSH, TCIOFLUSH) == 0;
}

using Clock = std::chrono::steady_clock;

/** Whether the port can be read or written before the time has passed. */
bool ready(int file, short what, Clock::time_point until) {
    // A deadline that has passed gives 0, a single look without waiting; a negative time would
    // make poll() wait forever.
    const auto left = std::chrono::duration_cast<std::chrono::milliseconds>(until - Clock::now()).count();
    pollfd port{file, what, 0};
    return poll(&port, 1, left > 0 ? int(left) : 0) > 0 && (port.revents & what);
}

}  // namespace

std::unique_ptr<Port> Port::open(const Settings& settings) {
    const int file = ::open(device(settings.port).c_str(), O_RDWR | O_NOCTTY | O_NONBLOCK | O_CLOEXEC);
    if (file < 0) return nullptr;
    std::unique_ptr<Port> port(new Port(file));
    // The Port already owns the descriptor, so leaving here closes it and drops the lock.
    if (flock(file, LOCK_EX | LOCK_NB) != 0 || !apply(file, settings)) return nullptr;
    return port;
}

Port::~Port() { close(int(handle_)); }

bool Port::write(std::string_view bytes, int milliseconds) {
    const auto until = Clock::now() + std::chrono::milliseconds(milliseconds);
    while (!bytes.empty()) {
        if (!ready(int(handle_), POLLOUT, until)) return false;
        const ssize_t written = ::write(int(handle_), bytes.data(), bytes.size());
        // EAGAIN goes back to waiting, still under the one deadline for all bytes. After false a
        // part may have been sent.
        if (written < 0 && errno != EAGAIN) return false;
        if (written > 0) bytes.remove_prefix(std::size_t(written));
    }
    return true;
}

std::string Port::read(std::size_t most, int milliseconds) {
    if (!ready(int(handle_), POLLIN, Clock::now() + std::chrono::milliseconds(milliseconds))) return "";
    std::string bytes(most, '\0');
    const ssize_t size = ::read(int(handle_), bytes.data(), most);
    // A failed read counts as 0 bytes and looks like silence to the caller.
    bytes.resize(std::size_t(std::max<ssize_t>(0, size)));
    return bytes;
}

}  // namespace serial
