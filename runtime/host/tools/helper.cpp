#include <chrono>
#include <fstream>
#include <random>
#include <string>
#include <string_view>
#include <thread>

/**
 * For the tests of starting programs: "write WORD…" leaves its words in out.txt; "wait"; "crash". As a pole display it
 * leaves what it is to show in a file of its own.
 */
int main(int count, char** words) {
    const std::string_view order = count > 1 ? words[1] : "";
    if (order == "crash") __builtin_trap();
    if (order == "wait") std::this_thread::sleep_for(std::chrono::seconds(20));
    if (order.starts_with("Muestra/"))
        std::ofstream("shown-" + std::to_string(std::random_device()())) << order << '\n';
    if (order != "write") return 0;
    std::ofstream out("out.txt", std::ios::binary);
    for (int i = 2; i < count; ++i) out << words[i] << '|';
    return 3;
}
