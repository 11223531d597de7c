#include <gtest/gtest.h>

#include <thread>

#include "runtime/serial/port.h"
#include "tests/system/system.h"

namespace {

/** Under Wine a link in the prefix is a port. At the line's other end a device says each thing back. */
constexpr const char* device = R"(exec timeout 20 python3 -c '
import os, pty, select, tty
device, line = pty.openpty()
tty.setraw(line)
link = os.environ["WINEPREFIX"] + "/dosdevices/com77"
if os.path.lexists(link): os.remove(link)
os.symlink(os.ttyname(line), link)
open("ready", "w")
while select.select([device], [], [], 5)[0]: os.write(device, os.read(device, 64))
os.remove(link)')";

TEST(Serial, TalksWithADevice) {
    const tests::Folder folder;
    ASSERT_TRUE(tests::startScript(folder.path, device));
    for (int i = 0; i < 400 && !exists(folder.path / "ready"); ++i)
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    const auto port = serial::Port::open({"COM77", 19200});
    ASSERT_TRUE(port);
    const std::string command("\x02S1\r\n\0\xF1\x03", 8);  // no line end or control character changes on the way
    EXPECT_TRUE(port->write(command));
    std::string answer;
    for (int i = 0; i < 8 && answer.size() < command.size(); ++i) answer += port->read(64, 2000);
    EXPECT_EQ(answer, command);
    EXPECT_EQ(port->read(64, 20), "") << "silence";
    EXPECT_FALSE(serial::Port::open({"COM99"}));
}

}  // namespace
