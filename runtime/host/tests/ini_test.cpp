/*
 * Checks that reading and saving a settings file keeps what other programs wrote in it. Most tests
 * write raw bytes, change something through Ini and compare the bytes or read the value again with
 * a fresh Ini. Each has a temporary folder of its own, so counting its entries shows leftovers.
 * The tests of rights compare Linux mode bits, and there the name under which the file is opened
 * matters.
 */
#include "runtime/host/ini.h"

#include <gtest/gtest.h>

#include <fstream>
#include <thread>

#include "runtime/host/files.h"
#include "tests/system/system.h"

namespace {

namespace fs = std::filesystem;
using host::Ini;

// The order of the members counts: folder refers into own, and file is built from folder.
struct IniFile : testing::Test {
    const tests::Folder own;
    const fs::path& folder = own.path;
    fs::path file = folder / "Quorvis.ini";
    // Binary, so that line ends and 8-bit characters reach the disk as given.
    void write(std::string_view content) { std::ofstream(file, std::ios::binary) << content; }
    std::string content() { return host::readFile(file).value_or("none"); }
    // Loads the file anew, applies the change, saves and answers the bytes now on disk.
    std::string saved(auto change) {
        Ini ini(file);
        change(ini);
        EXPECT_TRUE(ini.save());
        return content();
    }
};

TEST_F(IniFile, ReadsWhatOtherProgramsWrite) {
    write(
        "; estación 1\r\n[SISTEMAS]\r\nRutaDatos=C:\\Quorvis\\Datos\\nuevos\r\n Puerto = COM1 \r\nreportes=\"  a b "
        "\"\r\n"
        "Copias=2x\r\nvacia=\r\n[Otra]\r\npuerto=9\r\n[sistemas]\r\ntarde=1");
    const Ini ini(file);
    EXPECT_EQ(ini.get("Sistemas", "rutadatos"), "C:\\Quorvis\\Datos\\nuevos");
    EXPECT_EQ(ini.get("Sistemas", "PUERTO"), "COM1");
    EXPECT_EQ(ini.get("Sistemas", "Reportes"), "  a b ");
    // A section that appears twice counts as one, and the last line needs no line end.
    EXPECT_EQ(ini.get("Sistemas", "tarde"), "1");
    // A key that is there but empty beats the default, here and for the number below, which is 0
    // and not 7.
    EXPECT_EQ(ini.get("Sistemas", "Vacia", "x"), "");
    EXPECT_EQ(ini.get("Sistemas", "falta", "0"), "0");
    EXPECT_EQ(ini.number("sistemas", "copias"), 2);
    EXPECT_EQ(ini.number("sistemas", "vacia", 7), 0);
    EXPECT_EQ(ini.keys("otra"), std::vector<std::string>{"puerto"});
}

TEST_F(IniFile, ChangesOnlyWhatWasSet) {
    write("; nota\n\n[Sistemas]\nServer = uno\nextraño\n\n[Otra]\na=1\n");
    // The changed line keeps its spelling up to the equals sign. A new key goes below the last
    // filled line of its section, before the blank one, and a section that loses its only key
    // stays.
    EXPECT_EQ(saved([](Ini& ini) {
                  ini.set("SISTEMAS", "SERVER", "dos");
                  ini.set("sistemas", "port", 3306);
                  ini.set("Nueva", "clave", "C:\\x;y=z");
                  ini.remove("otra", "A");
              }),
              "; nota\n\n[Sistemas]\nServer =dos\nextraño\nport=3306\n\n[Otra]\n[Nueva]\nclave=C:\\x;y=z\n");
}

TEST_F(IniFile, NoValueCanBecomeAnotherLine) {
    // Each value has characters that a reader of such files could take for quoting, a section, a
    // comment or an escape, so it must come back exactly.
    for (const std::string value : {"  con espacios  ", "\"citado\"", "'", "[x]", "a=b;c", "%1 \\\\ \\n"}) {
        saved([&](Ini& ini) { ini.set("S", "k", value); });
        EXPECT_EQ(Ini(file).get("S", "k"), value);
    }
    // If the line break were written as it is, the rest would become a section with a password of
    // its own.
    saved([](Ini& ini) { ini.set("S", "k", "a\r\n[Sistemas]\npassword=b"); });
    EXPECT_EQ(Ini(file).get("Sistemas", "password", "none"), "none");
}

TEST_F(IniFile, EncodingStaysWhereverItCan) {
    const auto city = [](Ini& ini) { ini.set("S", "ciudad", "Cúcuta €"); };
    EXPECT_EQ(saved(city),
              "[S]\r\nciudad=C\xFA"
              "cuta \x80\r\n");  // a new file: 8-bit, for the others
    write(
        "[S]\r\npa\xEDs=Espa\xF1"
        "a\r\n");
    EXPECT_EQ(Ini(file).get("S", "País"), "España");
    EXPECT_EQ(saved(city),
              "[S]\r\npa\xEDs=Espa\xF1"
              "a\r\nciudad=C\xFA"
              "cuta \x80\r\n");
    write("[S]\npaís=España\n");
    // This file was UTF-8 with bare line feeds, and the new line follows both.
    EXPECT_EQ(saved(city), "[S]\npaís=España\nciudad=Cúcuta €\n");
    write("[S]\npa\xEDs=1\n");  // a character without a place there, and one that would read as another
    // The 8-bit set has no Ł, so the whole file turns to UTF-8, the old í included.
    EXPECT_EQ(saved([](Ini& ini) { ini.set("S", "n", "Łódź"); }), "[S]\npaís=1\nn=Łódź\n");
    write("[S]\n");
    // In 8 bits these two characters are the bytes C3 B1, which are also ñ in UTF-8. Written so,
    // they would come back as ñ.
    saved([](Ini& ini) { ini.set("S", "n", "Ã±"); });
    EXPECT_EQ(Ini(file).get("S", "n"), "Ã±");
}

TEST_F(IniFile, ProgramsThatShareItKeepEachOthersKeys) {
    const auto writer = [this](const std::string& name) {
        for (int i = 0; i < 40; ++i) {
            // Loaded anew in each round, while the other threads save between load and save. A
            // save that wrote back only its own view would lose their keys, and fewer than 3 × 40
            // = 120 would remain.
            Ini ini(file);
            ini.set("S", name + std::to_string(i), i);
            EXPECT_TRUE(ini.save());
        }
    };
    std::thread one(writer, "a"), two(writer, "b"), three(writer, "c");
    one.join(), two.join(), three.join();
    EXPECT_EQ(Ini(file).keys("S").size(), 120u);
    // Only the settings file is left, with no temporary or lock file beside it.
    EXPECT_EQ(std::distance(fs::directory_iterator(folder), {}), 1);
}

TEST_F(IniFile, RightsAndLinksStay) {
    tests::onlyOnLinux("there a file has the rights of its folder");
    saved([](Ini& ini) { ini.set("S", "password", "x"); });
    EXPECT_EQ(fs::status(file).permissions(), fs::perms(0600));
    fs::permissions(file, fs::perms(0664));
    fs::create_symlink(file, folder / "link.ini");
    // Opened through the link's name, the file keeps its 0664; the next test opens it by its own
    // name and expects 0600.
    Ini linked(folder / "link.ini");
    linked.set("S", "password", "y");
    EXPECT_TRUE(linked.save());
    EXPECT_TRUE(fs::is_symlink(folder / "link.ini"));
    // Has to come before the file is opened by its own name below, which may change these bits.
    EXPECT_EQ(fs::status(file).permissions(), fs::perms(0664));
    EXPECT_EQ(Ini(file).get("s", "password"), "y");
}

TEST_F(IniFile, TheStationsOneIsClosedToOthersWhenItIsRead) {
    tests::onlyOnLinux("there a file has the rights of its folder");
    write("[Sistemas]\npassword=x\n");
    fs::permissions(file, fs::perms(0664));
    // Reading alone is enough to take the rights away; nothing is saved here.
    EXPECT_EQ(Ini(file).get("Sistemas", "password"), "x");
    EXPECT_EQ(fs::status(file).permissions(), fs::perms(0600));

    // Gives the file a group that is not its owner's first one. Then 0664 loses just the rights of
    // others and becomes 0660, where it became 0600 before.
    if (std::system(("chgrp 4321 " + file.string() + " 2>/dev/null").c_str())) GTEST_SKIP() << "only root may";
    fs::permissions(file, fs::perms(0664));
    Ini ini(file);
    ini.set("Sistemas", "password", "y");
    EXPECT_TRUE(ini.save());
    EXPECT_EQ(fs::status(file).permissions(), fs::perms(0660)) << "users who share a shop";
}

TEST_F(IniFile, AFileThatCannotBeWrittenIsToldAndStays) {
    Ini lost(folder / "no" / "x.ini");
    lost.set("S", "a", 1);
    EXPECT_FALSE(lost.save());
    fs::create_directory(folder / "folder.ini");
    // A folder stands where the file should be; the save must fail without replacing it.
    Ini folderInstead(folder / "folder.ini");
    folderInstead.set("S", "a", 1);
    EXPECT_FALSE(folderInstead.save());
    EXPECT_TRUE(fs::is_directory(folder / "folder.ini"));
}

}  // namespace

TEST_F(IniFile, ReadsUtf16AndKeepsItsKeysWhenItWrites) {
    for (const bool highFirst : {false, true}) {
        std::string bytes;
        // The mark U+FEFF comes first and tells the byte order: FF FE with the low byte first, FE
        // FF with the high one.
        for (const char16_t c : std::u16string_view(u"\uFEFF[Sistemas]\r\nserver=año\r\n"))
            bytes += {char(highFirst ? c >> 8 : c), char(highFirst ? c : c >> 8)};
        write(bytes);
        EXPECT_EQ(Ini(file).get("Sistemas", "server"), "año");
        // The save leaves UTF-16 for 8 bits without a mark, so ñ is the single byte F1.
        EXPECT_EQ(saved([](Ini& ini) { ini.set("Sistemas", "port", 1); }), "[Sistemas]\r\nserver=a\xF1o\r\nport=1\r\n");
    }
}

TEST_F(IniFile, TheStationsSettingsBecomeItsOwnersAlone) {
    tests::onlyOnLinux("rights are bits of a mode");
    write("[Sistemas]\npassword=x\n");
    fs::permissions(file, fs::perms(0644));
    // Neither the group nor others keep the right to read that 0644 gave them.
    saved([](Ini& ini) { ini.set("Sistemas", "port", 1); });
    EXPECT_EQ(fs::status(file).permissions(), fs::perms(0600));
}
