#include "runtime/host/printers.h"

#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <sstream>

#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/host/programs.h"

namespace host {
namespace {

constexpr int notThere = 127;  // the shell's answer for a program that is missing

struct Answer {
    int result = notThere;
    std::string text;
};

/** Runs a program of the printing system and reads what it says, in English. Arguments reach it as they are. */
Answer ask(const std::string& program, const Arguments& arguments) {
    static std::atomic<int> count = 0;
    const std::filesystem::path said =
        cacheFolder() / ("spool-" + std::to_string(getpid()) + "-" + std::to_string(++count) + ".txt");
    Arguments all{"-c", "LC_ALL=C; export LC_ALL; exec " + program + " \"$@\" >\"$0\" 2>&1", said.string()};
    all.insert(all.end(), arguments.begin(), arguments.end());
    Answer answer;
    answer.result = run("/bin/sh", all).value_or(notThere);
    answer.text = readFile(said).value_or("");
    std::error_code ignored;
    std::filesystem::remove(said, ignored);
    return answer;
}

/** Papers by the numbers that stations store. */
const char* mediaOf(int paper) {
    switch (paper) {
        case 1:
            return "Letter";
        case 5:
            return "Legal";
        case 8:
            return "A3";
        case 9:
            return "A4";
        case 11:
            return "A5";
        default:
            return nullptr;
    }
}

}  // namespace

std::vector<std::string> printers() {
    std::vector<std::string> all;
    if (const Answer names = ask("lpstat", {"-e"}); !names.result) {
        std::istringstream lines(names.text);
        for (std::string line; std::getline(lines, line);)
            if (!line.empty()) all.push_back(line);
    }
    const std::string usual = ask("lpstat", {"-d"}).text;
    if (const std::size_t colon = usual.find(": "); colon != usual.npos) {
        const std::string name = usual.substr(colon + 2, usual.find('\n') - colon - 2);
        if (const auto found = std::ranges::find(all, name); found != all.end())
            std::rotate(all.begin(), found, found + 1);
    }
    return all;
}

std::string spool(const std::filesystem::path& pdf, const PrintJob& job) {
    Arguments arguments{"-n", std::to_string(std::max(1, job.copies)), "-t", job.title};
    if (!job.printer.empty()) arguments.insert(arguments.end(), {"-d", job.printer});
    if (const char* const media = mediaOf(job.paper))
        arguments.insert(arguments.end(), {"-o", std::string("media=") + media});
    arguments.insert(arguments.end(), {"--", pdf.string()});
    const Answer answer = ask("lp", arguments);
    if (!answer.result) return {};
    if (answer.result == notThere) return "Este equipo no tiene servicio de impresión.";
    const std::string printer = job.printer.empty() ? "La impresora usual" : "La impresora «" + job.printer + "»";
    const std::string said = answer.text.substr(0, answer.text.find('\n'));
    return printer + " no aceptó el documento" + (said.empty() ? "." : " (" + said + ").");
}

}  // namespace host
