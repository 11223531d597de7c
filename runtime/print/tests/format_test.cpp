/*
 * Holds the format language to its promises: what is read is written back unchanged, a damaged
 * text is refused with a Trouble that tells the line, and whatever still reads can be laid out.
 * The first tests share one sample text, which they read, write, save and cut. The last one
 * damages another text at random and sends it through reading and printing together.
 */
#include <gtest/gtest.h>

#include <random>

#include "runtime/host/files.h"
#include "runtime/print/tests/rows.h"
#include "tests/system/system.h"

using namespace print;

namespace {

// Carries what a careless writer would lose: uneven spacing, blank lines, comments, and an object
// and attributes that are unknown here.
const std::string customers = R"-(report 1
type   Clientes
title  "Clientes por zona"
page   letter margin=15
order  "+ZON:NOMBRE, +PRO:NOMBRE"

color  marca   #1F5FBF

style  base    size=9
style  rotulo  size=7 medium upper color=#66748A

group  zona    "PRO:CODZON" repeat

band page-header 18
  text        0       0    100      9  "{PAR:NOMBRE}" size=16 semibold
  line        0      16    185      0 color=marca width=0.4

band detail 5.5
  # en rojo cuando pasa del límite
  text      150       0     35      5  "=PRO:MONTODEB" color="=IF(PRO:MONTODEB > 0, '#B3261E', '#000000')"
  hologram 1 2 3 "de otra versión" shining
  text        0       0     35      5  "dos\nlíneas, \"comillas\" y \\" future=7

# al final
)-";

TEST(FormatFile, IsWrittenAsItWasRead) {
    const Format format = Format::read(customers);
    EXPECT_EQ(format.type(), "Clientes");
    // The hologram line stands between the two texts but is not counted among the objects; it only
    // has to come back when writing.
    EXPECT_EQ(format.bands[1].objects[1].text, "dos\nlíneas, \"comillas\" y \\");
    EXPECT_EQ(format.bands[1].objects[1].get("future"), "7");
    EXPECT_EQ(format.write(), customers);
    EXPECT_EQ(Format::read(format.write()), format);
}

TEST(FormatFile, ObjectsTravelByTheClipboard) {
    const Format format = Format::read(customers);
    const std::vector<Object>& objects = format.bands[0].objects;
    // Lines of other origin in front of the objects are passed over.
    EXPECT_EQ(readObjects("text copied elsewhere\n" + writeObjects(objects)), objects);
}

TEST(FormatFile, ASavedFileIsRefusedWhereverItIsCutOff) {
    const tests::Folder folder;
    const Format format = Format::read(customers);
    format.save(folder.path / "Clientes.rpt");
    EXPECT_EQ(Format::load(folder.path / "Clientes.rpt"), format);
    const std::string saved = *host::readFile(folder.path / "Clientes.rpt");
    // Many of these cuts fall right after a whole line, where each remaining line is still well
    // formed, so the saved text has to show by other means that its end is there.
    for (std::size_t size = saved.find('\n'); size < saved.size() - 1; ++size)
        EXPECT_THROW(Format::read(saved.substr(0, size)), Trouble) << size;
}

TEST(FormatFile, WhatCannotBeReadIsToldInOneSentence) {
    const std::pair<std::string, const char*> cases[] = {
        {"", "no es un formato"},
        {"\x89PNG\r\n", "no es un formato"},
        {"report 2\n", "versión más nueva"},
        {"report 1\nband detail 5\n text 1 2 x 4 \"a\"", "dañado en la línea 3: «x» no es una medida"},
        {"report 1\nband detail 5\n text 1 2 3 4 \"a", "línea 3: falta la comilla"},
    };
    // Only a part of the message is compared. Lines count from 1, with "report 1" as the first, so
    // the third line holds the bad measure.
    for (const auto& [text, wanted] : cases) {
        try {
            Format::read(text);
            ADD_FAILURE() << text;
        } catch (const Trouble& trouble) {
            EXPECT_NE(std::string(trouble.what()).find(wanted), std::string::npos) << trouble.what();
        }
    }
    EXPECT_THROW(Format::load("/no/such/file"), Trouble);
    EXPECT_THROW(Format::read(customers).save("/no/such/folder/x"), Trouble);
}

// Any exception but Trouble, or a crash, ends the test. The sample uses columns, groups, growing
// texts, codes and totals together, so that damage reaches many paths of the layout.
TEST(FormatFile, DamagedFilesAreReadRefusedOrPrintedNeverMore) {
    const std::string whole = R"-(report 1
page size=100x60 margin=5 columns=2 gap=2
color marca #1F5FBF
style base size=9 leading=1.3
group zona "ZONA" repeat together
band page-header 8 if="PAGE > 1" close
  box 0 0 90 7 fill=marca radius=1
  text 0 0 50 8 "{PAGE} de {PAGES}" right
band group-header zona 9 newpage
  text 0 0 50 8 "{ZONA}{SUM(NUMERO)}" grow stretch
band detail 12 close
  text 0 0 30 5 "{NOTA}" grow wrap
  code 0 5 30 7 "{NUMERO}" type=qr
  line 0 11 30 0 width=0.2
band group-footer zona 9 bottom
  text 0 0 50 8 "{SUM(IMPORTE, page)|n12.2} {AVG(NUMERO)}"
band page-footer 8
  text 0 0 50 8 "=MAX(ZONA)"
)-";
    Lines lines;
    for (int i = 0; i < 12; ++i) lines.rows.push_back({i < 7 ? "A" : "B", i, i, "una nota más larga que su lugar"});
    // A fixed seed gives the same damage in each run, so a failing round can be repeated.
    std::mt19937 random(7);
    const auto below = [&](std::size_t limit) { return random() % limit; };
    int printed = 0;
    for (int round = 0; round < 3000; ++round) {
        std::string text = whole;
        for (std::size_t changes = 1 + below(4); changes--;) {
            // The first 9 characters are "report 1\n"; they are spared here and cut off before
            // printing. Four changes erase at most 44 characters, so the text stays far longer
            // than 9 and below() never divides by zero.
            const std::size_t at = 9 + below(text.size() - 9);
            switch (below(4)) {
                case 0:
                    text[at] = static_cast<char>(below(256));
                    break;
                case 1:
                    text.erase(at, below(12));
                    break;
                case 2:
                    // Copying up to 29 characters from elsewhere yields doubled words and lines
                    // that are valid in the wrong place.
                    text.insert(at, text.substr(9 + below(text.size() - 9), below(30)));
                    break;
                default:
                    // Numbers from -50000 to 49999 land inside measures and make them negative or
                    // huge.
                    text.insert(at, std::to_string(static_cast<int>(below(100'000)) - 50'000));
                    break;
            }
        }
        try {
            printed += !lines.printed(text.substr(9)).empty();
        } catch (const Trouble&) {}
    }
    // If nearly all rounds were refused while reading, the layout would go untested without anyone
    // noticing.
    EXPECT_GT(printed, 500);
}

}  // namespace
