/*
 * Tests Port against a pseudo-terminal, so that no hardware is needed: the test holds one end as
 * the device and opens the other by name as the port.
 */
#include "runtime/serial/port.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <stdlib.h>
#include <unistd.h>

#include <thread>

namespace {

/** The device's end of a line. */
struct Device {
    int end = posix_openpt(O_RDWR | O_NOCTTY);
    // The other end can be opened only after grantpt() and unlockpt().
    std::string name = grantpt(end) == 0 && unlockpt(end) == 0 ? ptsname(end) : "";
    ~Device() { close(end); }
};

TEST(Serial, TalksWithADevice) {
    Device printer;
    // 14400 and 256000 have no constant in <termios.h>, so they need the free choice of speed.
    for (const int speed : {9600, 14400, 256000}) {
        const auto port = serial::Port::open({printer.name, speed, serial::Parity::even, 8, 1});
        ASSERT_TRUE(port) << speed;
        EXPECT_FALSE(serial::Port::open({printer.name})) << "it is ours alone";

        const std::string command("\x02S1\r\n\0\xF1\x03", 8);  // no line end or control character changes on the way
        std::string received(command.size(), ' ');
        std::thread device([&] {
            EXPECT_EQ(read(printer.end, received.data(), received.size()), ssize_t(received.size()));
            // The pause makes the port's read wait for its answer instead of finding it ready.
            usleep(30'000);
            EXPECT_EQ(write(printer.end, "\x06\r\x11", 3), 3);
        });
        EXPECT_TRUE(port->write(command));
        EXPECT_EQ(port->read(64, 2000), "\x06\r\x11");
        device.join();
        EXPECT_EQ(received, command);
        EXPECT_EQ(port->read(64, 20), "") << "silence";
    }
}

TEST(Serial, ADeviceThatTakesNothingIsLeft) {
    Device display;
    const auto port = serial::Port::open({display.name});
    ASSERT_TRUE(port);
    // Nobody reads the other end, so 1 MiB fills the terminal's buffer and the write runs into its
    // deadline.
    EXPECT_FALSE(port->write(std::string(1 << 20, 'x'), 50));
    EXPECT_FALSE(serial::Port::open({"COM99"}));
}

}  // namespace
