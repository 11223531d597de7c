#include <gtest/gtest.h>
#include <signal.h>
#include <unistd.h>

#include <fstream>

#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/host/programs.h"

namespace {

namespace fs = std::filesystem;

struct Folder : testing::Test {
    fs::path folder = fs::temp_directory_path() / ("host-" + std::to_string(getpid()));
    Folder() { fs::create_directories(folder / "Reportes" / "Año"); }
    ~Folder() override { fs::remove_all(folder); }
};

TEST_F(Folder, StoredNamesAreFoundInAnySpelling) {
    const fs::path file = folder / "Reportes" / "Año" / "Factura.tps";
    std::ofstream{file} << "x";
    for (const char* stored :
         {"Reportes\\Año\\Factura.tps", "reportes/AÑO/FACTURA.TPS  ", ".\\REPORTES\\..\\reportes\\año\\factura.tps"})
        EXPECT_EQ(host::find(stored, folder), file) << stored;
    EXPECT_EQ(host::find(host::fromPath(folder) + "\\reportes\\año\\factura.tps", "/"), file);
    EXPECT_EQ(host::find("REPORTES\\Nuevo\\Uno.tps", folder), folder / "Reportes" / "Nuevo" / "Uno.tps");
}

TEST_F(Folder, ProgramsGetTheirArgumentsAsTheyAre) {
    const host::Arguments awkward{
        "-c", "printf '%s|' \"$@\" >\"$0\"; pwd >>\"$0\"; exit 3", "out.txt", "a b", "$(id);'\"", "", "ñ*"};
    EXPECT_EQ(host::run("sh", awkward, folder), 3);
    EXPECT_EQ(host::readFile(folder / "out.txt"), "a b|$(id);'\"||ñ*|" + folder.string() + "\n");
    EXPECT_EQ(host::run("no-such-program"), std::nullopt);
    EXPECT_FALSE(host::start("no-such-program"));
    EXPECT_EQ(host::run("sh", {"-c", "kill -9 $$"}), std::nullopt);
}

TEST_F(Folder, StartDoesNotWait) {
    ASSERT_TRUE(host::start("sh", {"-c", "while [ ! -e go ]; do sleep 0.01; done; : >done"}, folder));
    EXPECT_FALSE(fs::exists(folder / "done"));
    std::ofstream{folder / "go"};
    for (int i = 0; i < 500 && !fs::exists(folder / "done"); ++i) usleep(10'000);
    EXPECT_TRUE(fs::exists(folder / "done"));
}

TEST_F(Folder, RunningProgramsAreFoundByName) {
    fs::copy_file("/bin/sleep", folder / "Otro-Programa");
    EXPECT_EQ(host::running("otro-programa"), 0);
    ASSERT_TRUE(host::start(folder / "Otro-Programa", {"20"}));
    const int process = host::running("otro-programa  ");
    ASSERT_GT(process, 0);
    kill(process, SIGKILL);
}

TEST_F(Folder, OnlyFilesAndPagesAreOpened) {
    EXPECT_FALSE(host::open("no-such-file.pdf"));
    EXPECT_FALSE(host::open("--help"));
    EXPECT_FALSE(host::open("javascript:alert(1)"));
}

}  // namespace
