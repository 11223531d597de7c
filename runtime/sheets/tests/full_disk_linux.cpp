#include <sys/resource.h>

#include <csignal>
#include <stdexcept>

#include "runtime/sheets/sheet.h"
#include "tests/support/spreadsheet.h"
#include "tests/system/system.h"

namespace sheets {

/** The packed sheet would fit; only the scratch files do not, which the library does not notice. */
TEST(Sheet, AFullDiskIsToldAndLeavesNoFile) {
    const tests::Folder folder;
    tests::Child writer([&] {
        std::signal(SIGXFSZ, SIG_IGN);
        const rlimit room{200'000, 200'000};
        setrlimit(RLIMIT_FSIZE, &room);
        try {
            Sheet sheet(folder.path, "Libro");
            for (int row = 0; row < 10000; ++row) sheet.row({{"the same text in every row"}});
            (void)sheet.save();
        } catch (const Trouble&) { return; }
        throw std::runtime_error("It was saved.");
    });
    EXPECT_TRUE(writer.finishes());
    EXPECT_EQ(tests::filesIn(folder.path), "");
}

}  // namespace sheets
