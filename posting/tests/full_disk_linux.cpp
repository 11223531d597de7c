/*
 * Lets a posting run out of space midway and checks that the former file survives, with the
 * process's limit on file size standing for a full disk.
 */
#include <sys/resource.h>

#include <csignal>

#include "posting/tests/fixture.h"

namespace shop::posting {

class FullDisk : public OldShop {};

TEST_P(FullDisk, DeliversNothing) {
    qv::inTransaction([] {
        for (int i = 1; i <= 50; ++i) purchase(std::to_string(i), i);
    });
    ASSERT_TRUE(host::replaceFile(books.file(), "former"));
    rlimit usual;
    getrlimit(RLIMIT_FSIZE, &usual);
    const rlimit small{1000, usual.rlim_max};
    // A write beyond the limit raises SIGXFSZ, which by default ends the process; when ignored,
    // the write fails with an error instead.
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    std::string told;
    try {
        PostingRun run(books.march(Group::purchases));
        const auto fillDisk = [&](const Pass&, const std::string& number, int) {
            // Document 1 still has the usual limit; it drops as document 2 is announced.
            return number != "2" || setrlimit(RLIMIT_FSIZE, &small) == 0;
        };
        if (run.write(fillDisk)) run.deliver();
    } catch (const qv::Error& error) { told = error.what(); }
    setrlimit(RLIMIT_FSIZE, &usual);
    std::signal(SIGXFSZ, handler);
    EXPECT_TRUE(told.starts_with("Error: Agregando Registro 2. Error : No queda espacio en el disco.")) << told;
    EXPECT_EQ(host::readFile(books.file()), "former");
}

ON_BOTH_DATABASES(FullDisk);

}  // namespace shop::posting
