#include "runtime/host/printers_linux.h"

#include <cups/ppd.h>
#include <unistd.h>

#include <algorithm>
#include <atomic>
#include <cmath>
#include <sstream>

#include "runtime/host/files.h"
#include "runtime/host/folders.h"

namespace host {
namespace {

constexpr int notThere = 127;                       // the shell's answer for a program that is missing
constexpr const char* lpstat = "timeout 5 lpstat";  // a service that takes calls and never answers counts as absent
constexpr int tooLate = 124;                        // the answer of "timeout" then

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

/** What the printing system calls the paper that a station stores as this number. */
const char* mediaOf(int paper) {
    switch (paper) {
        case 1:
            return "na_letter_8.5x11in";
        case 5:
            return "na_legal_8.5x14in";
        case 8:
            return "iso_a3_297x420mm";
        case 9:
            return "iso_a4_210x297mm";
        case 11:
            return "iso_a5_148x210mm";
        default:
            return "";
    }
}

constexpr double point = 2540 / 72.0;  // in hundredths of a millimetre

/** A size of our own, such as "custom_79.73x700mm_79.73x700mm". A printer gets only whole points of its width. */
std::string mediaOf(const Paper& paper) {
    std::ostringstream size;
    size << std::ceil(std::floor(paper.width / point) * point) / 100 << 'x' << paper.height / 100 << "mm";
    return "custom_" + size.str() + "_" + size.str();
}

// Only a driver's description tells on what paper "lp" prints with the settings of the user and of the queue. Nothing has
// taken the place of these functions.
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wdeprecated-declarations"
/** Tells the size that these settings choose, where the printer has a description. */
void findSize(const cups_dest_t& printer, cups_size_t& size) {
    const char* const file = cupsGetPPD2(CUPS_HTTP_DEFAULT, printer.name);
    if (!file) return;
    const std::unique_ptr<ppd_file_t, void (*)(ppd_file_t*)> description(ppdOpenFile(file), ppdClose);
    unlink(file);
    ppdMarkDefaults(description.get());
    cupsMarkOptions(description.get(), printer.num_options, printer.options);
    const ppd_size_t* const chosen = ppdPageSize(description.get(), nullptr);
    if (!chosen) return;
    const auto length = [](double points) { return int(std::lround(points * point)); };
    size.width = length(chosen->width), size.length = length(chosen->length);
    size.left = length(chosen->left), size.top = length(chosen->length - chosen->top);
    size.right = length(chosen->width - chosen->right), size.bottom = length(chosen->bottom);
}
#pragma GCC diagnostic pop

}  // namespace

std::vector<std::string> printers() {
    std::vector<std::string> all;
    const Answer names = ask(lpstat, {"-e"});
    if (names.result) return all;
    std::istringstream lines(names.text);
    for (std::string line; std::getline(lines, line);)
        if (!line.empty()) all.push_back(line);
    const std::string usual = ask(lpstat, {"-d"}).text;
    if (const std::size_t colon = usual.find(": "); colon != usual.npos) {
        const std::string name = usual.substr(colon + 2, usual.find('\n') - colon - 2);
        if (const auto found = std::ranges::find(all, name); found != all.end())
            std::rotate(all.begin(), found, found + 1);
    }
    return all;
}

bool printerDialog(const std::string&, const std::function<void(const std::string&)>&) { return false; }

Queue::Queue(const PrintJob& job)
    : job_(job), printer_(nullptr, [](cups_dest_t* all) { cupsFreeDests(1, all); }), about_(nullptr, cupsFreeDestInfo) {
    media_ = mediaOf(job.paper);
    silent_ = ask(lpstat, {"-d"}).result == tooLate;
    if (silent_) return;
    // "Caja/recibos" is a printer with settings that the user has named.
    const std::size_t slash = job.printer.find('/');
    const std::string queue = job.printer.substr(0, slash);
    const char* const settings = slash == queue.npos ? nullptr : job.printer.c_str() + slash + 1;
    printer_.reset(cupsGetNamedDest(CUPS_HTTP_DEFAULT, queue.empty() ? nullptr : queue.c_str(), settings));
    if (printer_) about_.reset(cupsCopyDestInfo(CUPS_HTTP_DEFAULT, printer_.get()));
    if (!about_) return;

    const auto usual = [&](const char* name) {
        return cupsFindDestDefault(CUPS_HTTP_DEFAULT, printer_.get(), about_.get(), name);
    };
    const auto number = [](ipp_t* all, const char* name) {
        return ippGetInteger(ippFindAttribute(all, name, IPP_TAG_INTEGER), 0);
    };
    const auto set = [&](const char* option, const std::string& value) {
        printer_->num_options = cupsAddOption(option, value.c_str(), printer_->num_options, &printer_->options);
    };
    const auto keeps = [&](const char* option) {
        return cupsGetOption(option, printer_->num_options, printer_->options) != nullptr;
    };
    keepsSize_ = keeps("PageSize") || keeps("PageRegion");
    if (!takes(media_)) media_.clear();
    if (!media_.empty()) set("media", media_), set("PageSize", ""), set("PageRegion", "");
    cups_size_t size{};
    if (!media_.empty()) {
        cupsGetDestMediaByName(CUPS_HTTP_DEFAULT, printer_.get(), about_.get(), media_.c_str(), 0, &size);
    } else if (ipp_t* const paper = ippGetCollection(usual("media-col"), 0)) {
        ipp_t* const sides = ippGetCollection(ippFindAttribute(paper, "media-size", IPP_TAG_BEGIN_COLLECTION), 0);
        size.width = number(sides, "x-dimension"), size.length = number(sides, "y-dimension");
        size.left = number(paper, "media-left-margin"), size.top = number(paper, "media-top-margin");
        size.right = number(paper, "media-right-margin"), size.bottom = number(paper, "media-bottom-margin");
    }
    findSize(*printer_, size);
    if (size.width <= 0 || size.length <= 0) size = {};
    ipp_res_t unit = IPP_RES_PER_INCH;
    int down = 0;
    const int dots = ippGetResolution(usual("printer-resolution"), 0, &down, &unit);
    paper_.width = size.width, paper_.height = size.length;
    paper_.left = size.left, paper_.top = size.top, paper_.right = size.right, paper_.bottom = size.bottom;
    paper_.dots = unit == IPP_RES_PER_CM ? int(dots * 2.54) : dots;
}

bool Queue::takes(const std::string& media) const {
    return cupsCheckDestSupported(CUPS_HTTP_DEFAULT, printer_.get(), about_.get(), "media", media.c_str());
}

Paper Queue::paper(double length) const {
    Paper other = paper_;
    other.height = length;
    return takes(mediaOf(other)) ? other : paper_;
}

std::string Queue::print(std::string_view document, const Paper& paper, Arguments options) const {
    const std::filesystem::path file = workFile();
    if (!replaceFile(file, document)) return "No hay espacio en el disco para enviar las páginas a la impresora.";
    const std::string media = paper.height == paper_.height ? media_ : mediaOf(paper);
    if (!media.empty()) options.push_back("media=" + media);
    if (!media.empty() && keepsSize_)  // the user's own would count more
        options.insert(options.end(), {"PageSize=", "PageRegion="});
    if (job_.copies > 1) options.push_back("collate=true");
    Arguments arguments{"-n", std::to_string(std::max(1, job_.copies)), "-t", job_.title};
    if (!job_.printer.empty()) arguments.insert(arguments.end(), {"-d", job_.printer});
    for (const std::string& option : options) arguments.insert(arguments.end(), {"-o", option});
    arguments.insert(arguments.end(), {"--", file.string()});
    const Answer answer = silent_ ? Answer() : ask("lp", arguments);
    std::error_code ignored;
    std::filesystem::remove(file, ignored);
    if (!answer.result) return {};
    if (answer.result == notThere) return "Este equipo no tiene servicio de impresión.";
    return refusal(job_, answer.text.substr(0, answer.text.find('\n')));
}

}  // namespace host
