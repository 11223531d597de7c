#pragma once
#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

namespace serial {

enum class Parity { none, odd, even, mark, space };

struct Settings {
    std::string port;  // "COM1", or a device's full name
    int speed = 9600;
    Parity parity = Parity::none;
    int dataBits = 8, stopBits = 1;
};

/** A serial port, held exclusively while this lives. */
class Port {
  public:
    static std::unique_ptr<Port> open(const Settings& settings);  // none: no such port, or another program has it
    ~Port();
    Port(const Port&) = delete;
    Port& operator=(const Port&) = delete;

    bool write(std::string_view bytes, int milliseconds = 5000);  // false: the device did not take all of it in time

    /** Reads as soon as something arrives. Answers an empty text when the time has passed. */
    std::string read(std::size_t most, int milliseconds);

  private:
    explicit Port(std::intptr_t handle) : handle_(handle) {}
    std::intptr_t handle_;
};

}  // namespace serial
