#include "runtime/host/printers_linux.h"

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

std::filesystem::path workFile() {
    static std::atomic<int> count = 0;
    return cacheFolder() / ("spool-" + std::to_string(getpid()) + "-" + std::to_string(++count));
}

/** Runs a program of the printing system and reads what it says, in English. Arguments reach it as they are. */
Answer ask(const std::string& program, const Arguments& arguments) {
    const std::filesystem::path said = workFile();
    Arguments all{"-c", "LC_ALL=C; export LC_ALL; exec " + program + " \"$@\" >\"$0\" 2>&1", said.string()};
    all.insert(all.end(), arguments.begin(), arguments.end());
    Answer answer;
    answer.result = run("/bin/sh", all).value_or(notThere);
    answer.text = readFile(said).value_or("");
    std::error_code ignored;
    std::filesystem::remove(said, ignored);
    return answer;
}

/** The name of the paper that a station stores as this number. */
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

bool printerDialog(const std::string&, const std::function<void(const std::string&)>&) { return false; }

std::string spool(std::string_view document, const PrintJob& job) {
    const std::filesystem::path file = workFile();
    if (!replaceFile(file, document)) return "No hay espacio en el disco para enviar las páginas a la impresora.";
    Arguments arguments{"-n", std::to_string(std::max(1, job.copies)), "-t", job.title};
    if (!job.printer.empty()) arguments.insert(arguments.end(), {"-d", job.printer});
    if (const char* const media = mediaOf(job.paper))
        arguments.insert(arguments.end(), {"-o", std::string("media=") + media});
    arguments.insert(arguments.end(), {"--", file.string()});
    const Answer answer = ask("lp", arguments);
    std::error_code ignored;
    std::filesystem::remove(file, ignored);
    if (!answer.result) return {};
    if (answer.result == notThere) return "Este equipo no tiene servicio de impresión.";
    return refusal(job, answer.text.substr(0, answer.text.find('\n')));
}

}  // namespace host
