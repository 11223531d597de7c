/*
 * Tries the host functions for files, folders, settings and programs on a real disk and with real
 * processes. The fixture gives a test a folder with accents and a blank in its path, so names also
 * pass through the conversion between UTF-8 and the system's own form. Stored names go through
 * find or findChosen, and the text that readFile then gives tells which file was reached; the
 * tests of rights look at permission bits instead. Programs are tried with the small helper, whose
 * exit code and out.txt show what reached it.
 */
#include <gtest/gtest.h>

#include <fstream>

#include "runtime/host/chosen_file.h"
#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"
#include "runtime/host/programs.h"
#include "runtime/host/shared_files.h"
#include "runtime/host/system.h"
#include "tests/system/system.h"

namespace {

namespace fs = std::filesystem;

struct Folder : testing::Test {
    const tests::Folder own;
    // Members are set up in the order of their declaration, so own has to stand before this one,
    // which takes its path.
    const fs::path folder = own.path / host::toPath("José Núñez");
    Folder() { fs::create_directories(folder / "Reportes" / "Año"); }
};

/** A program for the tests to start: see tools/helper.cpp. */
fs::path helper() { return host::executable().replace_filename("host_helper") += host::executable().extension(); }

TEST_F(Folder, StoredNamesAreFoundInAnySpelling) {
    const fs::path file = folder / "Reportes" / "Año" / "Factura.tps";
    std::ofstream{file} << "x";
    // The second name ends in two blanks, and the third leaves REPORTES through .. and comes back
    // in other letters; both must still lead to Factura.tps.
    for (const char* stored :
         {"Reportes\\Año\\Factura.tps", "reportes/AÑO/FACTURA.TPS  ", ".\\REPORTES\\..\\reportes\\año\\factura.tps"})
        EXPECT_EQ(host::readFile(host::find(stored, folder)), "x") << stored;
    // A full path counts by itself: the folder to look from is the root here and must not matter.
    EXPECT_EQ(host::readFile(host::find(host::fromPath(folder) + "\\reportes\\año\\factura.tps", "/")), "x");
    // Only Reportes exists at this moment. The answer must take that part as the disk spells it
    // and keep Nuevo and Uno.tps as they were given, or the file would not land in the folder made
    // next.
    const fs::path absent = host::find("REPORTES\\Nuevo\\Uno.tps", folder);
    fs::create_directory(folder / "Reportes" / "Nuevo");
    EXPECT_TRUE(host::replaceFile(absent, "y"));
    EXPECT_EQ(host::readFile(folder / "Reportes" / "Nuevo" / "Uno.tps"), "y");
}

/** They were chosen before the shop's folder was moved here, or at a till that has another one. */
TEST_F(Folder, ChosenFilesAreFoundWhereverTheShopStands) {
    const fs::path shop = host::programFolder(), outside = host::find("..\\afuera.rpt");
    fs::create_directories(shop / "Datos" / "reportes");
    // Two files share one name but not their text, so the text that is read tells which of them
    // was found.
    std::ofstream{shop / "Datos" / "reportes" / host::toPath("Mía.rpt")} << "ours";
    std::ofstream{folder / host::toPath("Mía.rpt")} << "named";
    std::ofstream{outside} << "outside";
    // The first three differ in their root but end in Datos\reportes\Mía.rpt, which leads into the
    // shop. An existing full path and a bare name lead to the folder that is handed over. Nothing
    // is found for a file missing from Datos, for the two ways out through .. although afuera.rpt
    // was written, or for a folder.
    const struct {
        std::string stored;
        std::optional<std::string> content;
    } cases[] = {{"C:\\Quorvis\\Datos\\reportes\\Mía.rpt", "ours"},
                 {"/home/ana/Quorvis/DATOS/Reportes/mía.rpt", "ours"},
                 {"\\\\caja1\\Quorvis\\Datos\\reportes\\Mía.rpt", "ours"},
                 {host::fromPath(folder / host::toPath("Mía.rpt")), "named"},
                 {"Mía.rpt", "named"},
                 {"C:\\Quorvis\\Datos\\Mía.rpt", std::nullopt},
                 {"C:\\Quorvis\\..\\afuera.rpt", std::nullopt},
                 {"C:\\Quorvis\\Datos\\..\\..\\afuera.rpt", std::nullopt},
                 {"C:\\Quorvis\\Datos", std::nullopt}};
    for (const auto& one : cases)
        EXPECT_EQ(host::readFile(host::findChosen(one.stored, folder)), one.content) << one.stored;
    // These lie outside the fixture's folder, so the test has to remove them itself.
    fs::remove(outside);
    fs::remove_all(shop / "Datos" / "reportes");
}

TEST_F(Folder, LongNamesAreWrittenAndRead) {
    fs::path deep = folder;
    // Four names of 77 letters with their separators make 312, more than the 260 that Windows
    // allows a path by default.
    for (int i = 0; i < 4; ++i) deep /= "Una carpeta de año y día con un nombre tan largo como lo permite la paciencia";
    fs::create_directories(deep);
    // The first round creates the file and the second replaces it; the line end in "dos\n" must
    // come back unchanged.
    for (const char* content : {"uno", "dos\n"}) {
        EXPECT_TRUE(host::replaceFile(deep / "Cotización.txt", content));
        EXPECT_EQ(host::readFile(host::find("COTIZACIÓN.TXT", deep)), content);
    }
}

TEST_F(Folder, WhatIsSavedForEverybodyHasTheRightsOfTheMask) {
    tests::onlyOnLinux("there a file has the rights of its folder");
    // A file made the plain way shows what the mask leaves, so the mask itself need not be known:
    // 022 gives 0644.
    std::ofstream{folder / "usual"} << "x";
    const fs::perms usual = fs::status(folder / "usual").permissions();
    const fs::path file = folder / "Factura.rpt";
    EXPECT_TRUE(host::replaceSharedFile(file, "new"));
    EXPECT_EQ(fs::status(file).permissions(), usual);
    // replaceFile must keep the rights it finds, while replaceSharedFile adds the usual ones and
    // takes none away. With a usual 0644, 0600 becomes 0644 and 0660 becomes 0664.
    for (const auto former : {fs::perms(0600), fs::perms(0660)}) {
        fs::permissions(file, former);
        EXPECT_TRUE(host::replaceFile(file, "closed to others"));
        EXPECT_EQ(fs::status(file).permissions(), former);
        EXPECT_TRUE(host::replaceSharedFile(file, "saved again"));
        EXPECT_EQ(fs::status(file).permissions(), former | usual);
    }
}

/** Somebody has given the folder a group. What one of its users adds later belongs to all of them, too. */
TEST_F(Folder, UsersWhoShareAShopCanAllWriteWhatOneOfThemAdds) {
    tests::onlyOnLinux("there a file has the rights of its folder");
    const fs::path shop = folder / "tienda";
    fs::create_directory(shop);
    const std::string name = "'" + shop.string() + "'";
    // The 2 in 2770 is the set-group-ID bit: what is made inside gets the folder's group, not the
    // user's. A result other than 0 means that chgrp or chmod failed, and then there is nothing to
    // test.
    if (std::system(("chgrp 4321 " + name + " 2>/dev/null && chmod 2770 " + name).c_str()))
        GTEST_SKIP() << "only root may";
    // Leaves the bits of the group and of the others: 0660 becomes 0060.
    const auto ofGroup = [](const fs::path& path) { return fs::status(path).permissions() & fs::perms(0077); };
    host::makeSharedFolder(shop / "Datos" / "reportes");
    EXPECT_EQ(ofGroup(shop / "Datos") & fs::perms(0070), fs::perms(0070));
    EXPECT_EQ(ofGroup(shop / "Datos" / "reportes") & fs::perms(0070), fs::perms(0070));
    EXPECT_TRUE(host::replaceSharedFile(shop / "Factura.rpt", "x"));
    EXPECT_EQ(ofGroup(shop / "Factura.rpt") & fs::perms(0070), fs::perms(0060));
    host::Ini printers(shop / "VlmReportes.INI");
    printers.set("Estacion", "Impresora", "Caja");
    EXPECT_TRUE(printers.save());
    // Compared without the mask of 0070, so this also asks that the others have no rights at all.
    EXPECT_EQ(ofGroup(shop / "VlmReportes.INI"), fs::perms(0060));
    EXPECT_TRUE(host::replaceFile(shop / "sesion", "x"));
    EXPECT_EQ(ofGroup(shop / "sesion"), fs::perms(0)) << "of one user alone";
}

TEST_F(Folder, ProgramsGetTheirArgumentsAsTheyAre) {
    // The words hold what a shell would split, expand or drop. The helper puts | behind each, so
    // the empty word shows as two in a row, and 3 is its exit code for "write".
    EXPECT_EQ(host::run(helper(), {"write", "a b", "$(id);'\"", "", "ñ*", "*", "c:\\a b\\", "%PATH%"}, folder), 3);
    EXPECT_EQ(host::readFile(folder / "out.txt"), "a b|$(id);'\"||ñ*|*|c:\\a b\\|%PATH%|");
    EXPECT_EQ(host::run("no-such-program"), std::nullopt);
    EXPECT_FALSE(host::start("no-such-program"));
    // A crash leaves no exit code of the program's own, so it must not look like a result.
    EXPECT_EQ(host::run(helper(), {"crash"}), std::nullopt);
}

TEST_F(Folder, AStartedProgramGoesOnAndIsFoundByName) {
    const std::string name = "Otro-" + host::fromPath(own.path.filename()) + ".exe";
    fs::copy_file(helper(), folder / name);
    EXPECT_EQ(host::running(name), 0);
    // With "wait" the helper sleeps for 20 seconds, long enough to be found by name.
    const int process = host::start(folder / name, {"wait"});
    ASSERT_GT(process, 0);
    // substr(4) drops "Otro", so the name is asked for in other letters and with two blanks behind
    // it.
    EXPECT_EQ(host::running("OTRO" + name.substr(4) + "  "), process);
    tests::kill(process);
}

TEST_F(Folder, OnlyFilesAndPagesAreOpened) {
    EXPECT_FALSE(host::open("no-such-file.pdf"));
    EXPECT_FALSE(host::open("--help"));
    EXPECT_FALSE(host::open("javascript:alert(1)"));
}

}  // namespace
