// Through a print service of the tests' own, whose printers write into files.
#include <gtest/gtest.h>
#include <unistd.h>

#include <cmath>
#include <fstream>
#include <regex>
#include <sstream>
#include <thread>

#include "runtime/host/files.h"
#include "runtime/host/programs.h"
#include "runtime/print/printer.h"
#include "runtime/print/tests/rows.h"
#include "tests/system/system.h"

namespace {

namespace fs = std::filesystem;

/** A printer as its driver describes it. The first paper is the usual one. */
struct Model {
    struct Paper {
        const char* name;
        int width, height;  // millimetres
    };
    const char* name;
    std::vector<Paper> papers;
    int longest = 0;         // paper that it cuts from its roll; 0: it takes no sizes but those
    int edge = 0;            // at each side, where it cannot print
    bool anyWidth = true;    // of what it cuts
    const char* usual = "";  // a size of the owner's own, as "Custom.612x396"
};

// Those ending in "Fijo" have the same papers as their namesakes but cut no other lengths, so one
// receipt can be tried both ways.
const Model models[] = {{"Rollo80", {{"R80", 80, 297}, {"R58", 58, 297}}, 2000, 4},
                        {"Rollo80Fijo", {{"R80", 80, 297}, {"R58", 58, 297}}},
                        {"Rollo72", {{"R72", 72, 297}, {"R48", 48, 297}}, 2000},
                        {"Rollo72Fijo", {{"R72", 72, 297}, {"R48", 48, 297}}},
                        {"Rollo58", {{"R58", 58, 297}, {"R80", 80, 297}}, 2000, 5},
                        {"RolloUnico", {{"R80", 80, 297}}, 2000, 0, false},
                        {"Matriz", {{"Letter", 216, 279}}, 2000, 0, true, "Custom.612x396"},
                        {"Etiquetas", {{"E50", 50, 25}, {"E100", 100, 50}}, 2000},
                        {"Oficina", {{"Letter", 216, 279}, {"A5", 148, 210}}, 2000}};

// Writes the PPD file from which CUPS learns the papers. The filter line names no program ("-"),
// so the PDF reaches the device as it is and can be read back from the printer's file.
std::string descriptionOf(const Model& model) {
    // PPD files measure in points, 72 to the inch: 80 mm become 226.8 and are rounded to 227.
    const auto points = [](int millimetres) { return std::to_string(std::lround(millimetres * 72 / 25.4)); };
    std::ostringstream text;
    text << "*PPD-Adobe: \"4.3\"\n*FormatVersion: \"4.3\"\n*LanguageVersion: English\n*NickName: \"" << model.name
         << "\"\n*cupsManualCopies: True\n*cupsFilter: \"application/vnd.cups-pdf 0 -\"\n";
    for (const char* const key : {"PageSize", "PageRegion"}) {
        // An owner's size may stand as the default although it is not among the papers listed
        // below it.
        text << "*OpenUI *" << key << ": PickOne\n*Default" << key << ": "
             << (*model.usual ? model.usual : model.papers[0].name) << '\n';
        for (const Model::Paper& paper : model.papers) text << '*' << key << ' ' << paper.name << ": \"\"\n";
        text << "*CloseUI: *" << key << '\n';
    }
    for (const auto& [name, width, height] : model.papers) {
        // The edge is kept free at the left and right only; the printable height is that of the
        // whole paper.
        text << "*PaperDimension " << name << ": \"" << points(width) << ' ' << points(height) << "\"\n*ImageableArea "
             << name << ": \"" << points(model.edge) << " 0 " << points(width - model.edge) << ' ' << points(height)
             << "\"\n";
    }
    // Without anyWidth the smallest and the largest width are the same, so only the length can be
    // chosen.
    if (model.longest)
        text << "*VariablePaperSize: True\n*HWMargins: 0 0 0 0\n*CustomPageSize True: \"\"\n"
             << "*ParamCustomPageSize Width: 1 points " << (model.anyWidth ? "50" : points(model.papers[0].width))
             << ' ' << points(model.papers[0].width) << "\n*ParamCustomPageSize Height: 2 points 50 "
             << points(model.longest) << '\n';
    return text.str();
}

/** "$" stands for the service's folder. */
constexpr const char* access = R"(
Listen $/socket
PreserveJobFiles No
<Location />
Order allow,deny
</Location>
<Policy default>
<Limit All>
Order deny,allow
</Limit>
</Policy>
)";
// CUPS refuses printers that write into files unless FileDevice is on. All folders lie below the
// test's own, which keeps the service apart from one that the machine may be running.
constexpr const char* folders = R"(
FileDevice Yes
ServerRoot $
RequestRoot $/jobs
CacheDir $/cache
StateDir $/state
TempDir $/work
ErrorLog $/log
AccessLog none
PageLog none
)";

// Starts a print service for each test, with all the models as its printers. The order in the
// constructor matters: folders, then the files that the service reads when it starts, then the
// service, then the variables that lead this process to it, and last the wait until it answers.
struct Printer : testing::Test {
    Printer() {
        for (const char* const part : {"ppd", "paper", "work"}) fs::create_directories(folder.path / part);
        for (const char* const open : {"", "work"})  // where root starts the service, it prints as another user
            fs::permissions(folder.path / open, fs::perms::all);
        std::string printers;
        for (const Model& model : models) {
            write("ppd/" + std::string(model.name) + ".ppd", descriptionOf(model));
            // Each printer writes into a file of its own name below "paper", where printed() looks
            // for it. The "$" is replaced by write().
            printers += std::string("<Printer ") + model.name + ">\nDeviceURI file://$/paper/" + model.name +
                        "\nState Idle\nAccepting Yes\n</Printer>\n";
        }
        write("printers.conf", printers);
        const std::string who = write("access", access), where = write("folders", folders);
        // With -f the service stays in the foreground, so the child process is the service itself
        // and not a starter that ends at once.
        service.emplace(
            [&] { execl("/usr/sbin/cupsd", "cupsd", "-f", "-c", who.c_str(), "-s", where.c_str(), nullptr); });
        tests::setVariable("CUPS_SERVER", folder.path / "socket");
        // The client side of CUPS looks here for the "lpoptions" that the tests write.
        tests::setVariable("CUPS_SERVERROOT", folder.path);
        // The service needs a moment before it lists its printers; a job sent earlier would not
        // find them.
        waitFor([] { return host::printers().size() >= std::size(models); });
    }

    // Puts the folder in place of each "$" and returns the full path. The stream is a temporary,
    // so the file is closed and complete before the path is used.
    std::string write(const std::string& file, const std::string& text) const {
        std::ofstream(folder.path / file) << std::regex_replace(text, std::regex("\\$"), folder.path.string());
        return folder.path / file;
    }
    // Asks every 10 ms, about ten seconds at most. When time is up the test is marked as failed
    // but goes on.
    static void waitFor(const std::function<bool()>& done) {
        for (int i = 0; i < 1000 && !done(); ++i) std::this_thread::sleep_for(std::chrono::milliseconds(10));
        EXPECT_TRUE(done());
    }
    // CUPS keeps the pages of a job in files whose names begin with "d", beside control files that
    // begin with "c". As finished jobs are not preserved, the last "d" file goes when printing is
    // over.
    bool isPrinting() const {
        const auto isPages = [](const fs::path& file) { return file.filename().string().starts_with('d'); };
        return std::any_of(fs::directory_iterator(folder.path / "jobs"), {}, isPages);
    }

    /** Prints, and tells the sheets that came out with the place of each text in millimetres: "80x297 uno 4,4 dos 4,62". */
    std::string printed(const print::Pages& pages, const host::PrintJob& job) const {
        std::string trouble;
        std::thread([&] { trouble = print::onPrinter(pages, {}, job); }).join();  // a new thread asks for the socket
        // The message takes the place of the sheets, so a refused job shows up in the comparison
        // with its reason.
        if (!trouble.empty()) return trouble;
        waitFor([this] { return !isPrinting(); });
        // "Rollo80/caja" is the printer Rollo80 with a set of options named "caja"; the file bears
        // the name before the slash. Without a slash find() gives npos and the name stays whole.
        const std::string printer = job.printer.substr(0, job.printer.find('/'));
        host::run("pdftotext", {"-bbox", folder.path / "paper" / printer, folder.path / "words"});

        const std::string all = host::readFile(folder.path / "words").value_or("");
        // Matches either a page, in groups 1 and 2, or a word, in groups 3 to 5. Whether group 1
        // took part tells which one it was.
        const std::regex part("<page width=\"(.*?)\" height=\"(.*?)\">|xMin=\"(.*?)\" yMin=\"(.*?)\".*>(.*)</word>");
        std::string result;
        for (std::sregex_iterator next(all.begin(), all.end(), part), end; next != end; ++next) {
            const std::smatch& found = *next;
            // Back from points to whole millimetres, which also hides the rounding in the PPD
            // file: 227 points are 80.08 mm and give 80.
            const auto mm = [&](int at) { return std::to_string(std::lround(std::stod(found[at]) * 25.4 / 72)); };
            if (found[1].matched)
                result += (result.empty() ? "" : " / ") + mm(1) + "x" + mm(2);
            else
                result += " " + found[5].str() + " " + mm(3) + "," + mm(4);
        }
        return result;
    }

    // Members are destroyed in reverse order, so the service must stay declared after the folder
    // in which it works.
    const tests::Folder folder;
    std::optional<tests::Child> service;
};

// A page keeps its size where its contents fit the printable width, is shrunk where they don't,
// and is parted where one sheet would make it too small. "uno" stands at the top and "dos" at the
// end, so their places show both the shift and the scale.
TEST_F(Printer, APageLiesOnWhateverPaperTheDriverHas) {
    const std::string receipt = "roll=80 margin=4";
    // Some results by numbers: 692 and two margins of 4 make 700 mm, which Rollo80 cuts in one
    // piece. On Rollo58 the edges leave 48 of 58 mm, so a page of 80 shrinks to 0.6 and 700 mm
    // become 420. A margin of 2 lies within Rollo80's edge of 4, hence the scale of 72 / 80 = 0.9.
    // Rollo80Fijo shrinks 380 mm to its 297, about 0.78, but parts 700 mm into two sheets.
    const struct {
        const char* printer;
        std::string page;
        int height;  // between the margins
        std::string sheets;
        int paper = 0;
        std::string user = {};  // what "lpoptions" has stored
    } cases[] = {
        {"Rollo80", receipt, 62, "80x297 uno 4,4 dos 4,62"},
        {"Rollo80", receipt, 692, "80x700 uno 4,4 dos 4,692"},
        {"Rollo80Fijo", receipt, 372, "80x297 uno 3,3 dos 3,291"},
        {"Rollo80Fijo", receipt, 692, "80x297 uno 4,4 / 80x297 dos 4,0"},
        {"RolloUnico", receipt, 692, "80x297 uno 4,4 / 80x297 dos 4,0"},
        {"Rollo72", receipt, 62, "72x297 uno 0,4 dos 0,62"},
        {"Rollo72", receipt, 692, "72x700 uno 0,4 dos 0,692"},
        {"Rollo72Fijo", receipt, 692, "72x297 uno 0,4 / 72x297 dos 0,0"},
        {"Rollo80", "roll=80 margin=2", 66, "80x297 uno 6,2 dos 6,58"},
        {"Rollo72", "roll=80 margin=2", 66, "72x297 uno 2,2 dos 2,58"},
        {"Rollo58", receipt, 62, "58x297 uno 7,3 dos 7,37"},
        {"Rollo58", receipt, 692, "58x420 uno 7,2 dos 7,415"},
        {"Oficina", receipt, 692, "216x279 uno 4,4 / 216x279 dos 4,0"},
        {"Oficina", "legal margin=15", 315, "216x279 uno 12,12 dos 12,256"},
        {"Oficina", "letter landscape margin=8", 190, "216x279 dos 194,266 uno 8,266"},
        {"Oficina", "half landscape margin=8", 110, "216x279 uno 8,8 dos 8,114"},
        {"Oficina", "a5 margin=8", 190, "148x210 uno 8,8 dos 8,194", 11},
        {"Oficina", "a5 margin=8", 190, "216x279 uno 8,8 dos 8,194", 8},
        {"Matriz", "half landscape margin=8", 110, "216x140 uno 8,8 dos 8,114"},
        {"Rollo80", receipt, 62, "58x297 uno 6,3 dos 6,39", 0, "PageSize=R58"},
        {"Rollo80", receipt, 62, "58x297 uno 6,3 dos 6,39", 0, "media=R58"},
        {"Rollo80", receipt, 692, "80x700 uno 4,4 dos 4,692", 0, "PageSize=R80"},
        {"Rollo80", receipt, 692, "80x700 uno 4,4 dos 4,692", 0, "PageRegion=R80"},
        {"Rollo80/caja", receipt, 692, "80x700 uno 4,4 dos 4,692", 0, "PageSize=R80"},
        {"Rollo80/caja", receipt, 62, "58x297 uno 6,3 dos 6,39", 0, "PageSize=R58"},
        {"Oficina", "a5 margin=8", 190, "148x210 uno 8,8 dos 8,194", 11, "PageSize=Letter"},
        {"Etiquetas", "size=50x25 margin=2", 17, "50x25 uno 2,2 dos 2,15"},
        {"Etiquetas", "size=50x30 margin=2", 22, "50x25 uno 2,2 dos 2,17"},
    };
    for (const auto& [printer, page, height, sheets, paper, user] : cases) {
        // Written anew for each case, so that no choice of the case before remains. With an empty
        // user the line names the printer and sets no option.
        write("lpoptions", "Dest " + std::string(printer) + ' ' + user + '\n');
        Lines lines;
        lines.rows = {{"", 1, 1}};
        // One row prints the band once. "dos" starts 4 mm above the band's end, so with a height
        // of 62 and a margin of 4 it lies at 4 + 58 = 62.
        const auto pages =
            lines.pages("page " + page + "\nband detail " + std::to_string(height) +
                        "\ntext 0 0 20 4 \"uno\"\ntext 0 " + std::to_string(height - 4) + " 20 4 \"dos\"");
        EXPECT_EQ(printed(*pages, {"Prueba", printer, 1, paper}), sheets)
            << printer << ": " << page << ' ' << height << ' ' << user;
    }
}

// The boxes are 7.2 mm high in bands of 7 and so overlap, which leaves no blank strip between two
// lines. The cut has to be found all the same, without losing, repeating or halving a number.
TEST_F(Printer, ALongReceiptIsPartedBetweenItsLines) {
    Lines lines;
    for (int i = 1; i <= 100; ++i) lines.rows.push_back({"", i, 1});
    const std::string all = printed(
        *lines.pages("page roll=80 margin=4\nband detail 7\nbox 0 0 72 7.2 edge=#000000\ntext 0 3 20 4 \"{NUMERO}\"\n"
                     "band report-footer 200\ntext 0 0 20 4 \"fin\""),
        {"Prueba", "Rollo80Fijo"});
    // Finds the numbers at the left margin of 4 mm with their height on the sheet; "fin" has no
    // digits and is passed over.
    const std::regex text(" (\\d+) 4,(\\d+)");
    int line = 0;
    for (std::sregex_iterator next(all.begin(), all.end(), text), end; next != end; ++next) {
        EXPECT_EQ(std::stoi((*next)[1]), ++line) << all;
        // A text is 4 mm high, so one that starts below 293 would run over the end of the sheet.
        EXPECT_LE(std::stoi((*next)[2]), 297 - 4);
    }
    EXPECT_EQ(line, 100);
    // Two slashes mean three sheets. Lines, footer and margins come to 908 mm, more than 3 * 297 =
    // 891, but what is left over is the empty part of the footer.
    EXPECT_EQ(std::ranges::count(all, '/'), 2) << "the blank end needs no sheet";
}

// The second copy starts after the last page of the first: 1 2 1 2 and not 1 1 2 2.
TEST_F(Printer, CopiesAreWhole) {
    Lines lines;
    lines.rows = {{"", 1, 1}, {"", 2, 2}};
    // With its margins the band takes 270 of the 279 mm, so each row fills a sheet.
    const std::string page = "\nband detail 240\ntext 0 0 20 4 \"{NUMERO}\"";
    EXPECT_EQ(printed(*lines.pages("page letter margin=15" + page), {"Prueba", "Oficina", 2}),
              "216x279 1 15,15 / 216x279 2 15,15 / 216x279 1 15,15 / 216x279 2 15,15");
}

// The conditions give row 1 the long band and row 2 the short one on a new page, 700 and 70 mm
// with margins. They go out as two jobs, and since the printer's file is written anew by each,
// only "dos" is left to be read.
TEST_F(Printer, EachReceiptOfAJobGetsItsOwnLength) {
    Lines lines;
    lines.rows = {{"", 1, 1}, {"", 2, 2}};
    const auto pages = lines.pages(
        "page roll=80 margin=4\nband detail 692 if=\"NUMERO = 1\"\ntext 0 0 20 4 \"uno\"\n"
        "band detail 62 newpage if=\"NUMERO = 2\"\ntext 0 0 20 4 \"dos\"");
    ASSERT_EQ(pages->size(), 2u);
    EXPECT_EQ(printed(*pages, {"Prueba", "Rollo80"}), "80x297 dos 4,4") << "the second job is in the file";
}

}  // namespace
