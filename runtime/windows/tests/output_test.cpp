// Where reports go: the question, the preview, the spooler and files, and what the user can do when one of them fails.
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/print/preview/output.h"
#include "runtime/print/tests/rows.h"
#include "runtime/session.h"
#include "runtime/testing/scripted_user.h"
#include "tests/system/system.h"

using namespace ui;
namespace fs = std::filesystem;

namespace {

/** Programs of the printing system that write down what arrives. */
struct Spooler : testing::Test {
    // Holds the scripts that stand in for the printing commands, and also what they record: jobs,
    // last and the off switch.
    const fs::path folder = host::dataFolder() / "spooler";
    const fs::path settings = host::programFolder() / "VlmReportes.INI";
    // Taken before the constructor body changes PATH, so that the destructor can put the same
    // value back.
    const std::string path = std::getenv("PATH");

    Spooler() {
        tests::onlyOnLinux("the spooler is a script");
        fs::remove_all(folder);
        fs::create_directories(folder);
        // With -e it lists two printers, and with other arguments it names Oficina as the default
        // one.
        program("lpstat", R"([ "$1" = -e ] && printf 'Caja\nOficina\n' || echo 'system default destination: Oficina')");
        // The empty loop leaves the final argument, the document, in last. While a file named off
        // exists, the script complains and exits before recording anything. Otherwise it appends
        // its options to jobs, cut at " -- " so that the document's changing path stays out of the
        // comparisons, and keeps a copy of the document.
        program("lp", R"(for last; do :; done
if [ -e "$here/off" ]; then echo 'lp: The printer is not responding.'; exit 1; fi
echo "$*" | sed 's/ -- .*//' >>"$here/jobs"; cp "$last" "$here/last")");
        // The folder goes first so that its lp and lpstat win, while the rest of PATH still
        // provides the sed and cp that the script calls.
        tests::setVariable("PATH", folder.string() + ":" + path);
        tests::setVariable("CUPS_SERVER", folder.string());  // this computer's own printers have nothing to tell
        // Choices kept by an earlier test would change what the window shows at first. The file
        // lies outside the spooler folder, so emptying that one does not remove it.
        fs::remove(settings);
        print::useWindows();
    }
    ~Spooler() override {
        tests::setVariable("PATH", path);
        // The output is static and outlives the fixture, so it is reset for whatever test runs
        // next.
        print::Output::usual = nullptr;
        fs::remove_all(folder), fs::remove(settings);
    }
    void program(const char* name, const std::string& text) const {
        // The stream is a temporary and closes at the end of this statement, before the script can
        // be run. Writing a name again replaces the script, as the test without printers does.
        std::ofstream(folder / name) << "#!/bin/sh\nhere=" << folder.string() << "\n" << text << "\n";
        fs::permissions(folder / name, fs::perms::owner_all);
    }
    // A missing file reads as empty, so comparing jobs with "" checks that nothing was printed.
    std::string read(const char* name) const { return host::readFile(folder / name).value_or(""); }

    static void print(int rows, print::Request::Action action = print::Request::print, const std::string& file = {}) {
        print::Request request;
        request.action = action, request.file = file;
        print(rows, request);
    }
    // Takes the request by value because it adds the format to it, so a caller can print with the
    // same request several times.
    static void print(int rows, print::Request request) {
        std::string zona;
        std::int32_t numero = 0;
        request.format = std::make_shared<print::Format>(print::Format::read(
            "report 1\ntype Clientes\ntitle \"Clientes / zona\"\npage letter margin=15\nband page-header 12\n"
            "text 0 0 120 8 \"Clientes por zona\" size=16 semibold\nband detail 8\n"
            "text 0 0 40 6 \"C-{NUMERO}\" color=#66748A\ntext 45 0 90 6 \"{ZONA}\"\nline 0 7.5 180 "
            "0 color=#D5DCE6 width=0.15\n"
            "band page-footer 8\ntext 100 2 80 5 \"Página {PAGE} de {PAGES}\" right size=8"));
        print::Report r("", request);
        r.variable("ZONA", zona, "Zona").variable("NUMERO", numero, "Número");
        // The report reads both variables after each call. The zone is chosen before numero is
        // raised, so rows 1, 8, 15 and so on are Ana Quintero Acosta, which gives the searches
        // something to find. With rows at 3, the fourth call returns false and ends the report.
        r.rows([&] {
            zona = numero % 7 ? "Distribuidora Buena Vista" : "Ana Quintero Acosta";
            return ++numero <= rows;
        });
        r.run();
    }
};

}  // namespace

TEST_F(Spooler, AsksOnceAndPrintsWhatWasChosen) {
    play([&] { print(3); },
         [&](User& u) {
             EXPECT_EQ(u.title(), "Clientes / zona");
             u.shot("output.png");
             // The preview is on to begin with, so this click turns it off and the pages go
             // straight to the printer.
             u.click("Vista previa");
             u.click("Copias:");
             u.type("2\t");
             u.click("Aceptar");
         });
    // The slash of the title becomes a space, hence three in a row. Collating is asked for only
    // because there are two copies; jobs of a single copy go without that option.
    EXPECT_EQ(read("jobs"), "-n 2 -t Clientes   zona -o collate=true\n");
    EXPECT_TRUE(read("last").starts_with("%PDF-"));
}

TEST_F(Spooler, ThePreviewJumpsSearchesAndPrintsSomePages) {
    // Asking for the preview skips the question about the output, which comes up only with Ctrl+P.
    play([&] { print(150, print::Request::preview); },
         [&](User& u) {
             u.shot("preview.png");
             u.press(key::PageDown);
             u.press(key::Ctrl + 'F');
             u.type("quintero\n");
             u.shot("preview-search.png");
             u.press(key::F4);
             u.shot("preview-page.png");
             u.press(key::Ctrl + 'P');
             u.click("Páginas:");
             u.type("2-3\t");
             u.click("Aceptar");
             u.press(key::Esc);
         });
    // The range 2-3 does not appear among the options, so the pages are picked before the document
    // reaches lp.
    EXPECT_EQ(read("jobs"), "-n 1 -t Clientes   zona\n");
}

TEST_F(Spooler, PagesWaitForAnotherTryWhenThePrinterFails) {
    // Only the existence of this file counts; the lp script then fails with the text expected in
    // the message.
    std::ofstream(folder / "off") << "x";
    play(
        [&] {
            Window w("Venta");
            w.command("&Imprimir", [&] { print(3); });
            w.cancel();
            w.run();
        },
        [&](User& u) {
            u.click("Imprimir");
            u.click("Vista previa");
            u.click("Aceptar");
            u.other("Mensaje de Error");
            EXPECT_EQ(u.message(),
                      "La impresora usual no aceptó el documento (lp: The printer is not responding.).|Las páginas "
                      "siguen listas.");
            // The printer has to work again before the retry is answered, or the same message
            // would return.
            fs::remove(folder / "off");
            u.answer("Reintentar");
            u.other("Venta");
            u.press(key::Esc);
        });
    // The script exits before copying while it is off, so a PDF here can only come from the second
    // try.
    EXPECT_TRUE(read("last").starts_with("%PDF-"));
}

TEST_F(Spooler, WhatIsKeptForAFormatIsNotAskedAgain) {
    play([&] { print(3, print::Request::print, "Prueba.fmt"); },
         [](User& u) {
             u.click("Vista previa");
             u.click("Siempre así con este formato");
             u.click("Aceptar");
         });
    // This user does nothing, so the report has to finish without a question. The jobs file is
    // appended to, which is why two equal lines are expected.
    play([&] { print(3, print::Request::print, "Prueba.fmt"); }, [](User&) {});
    EXPECT_EQ(read("jobs"), "-n 1 -t Clientes   zona\n-n 1 -t Clientes   zona\n");
    print::forget("Prueba.fmt");
    EXPECT_FALSE(print::keptFor("Prueba.fmt"));
}

TEST_F(Spooler, FixedCopiesAreNotRaisedWhereTheOutputIsChosen) {
    print::Request invoice;
    invoice.copiesFixed = true;
    play([&] { print(3, invoice); },
         [](User& u) {
             u.click("Vista previa");
             u.press(key::Alt + 'C');
             u.type("3");
             // The 3 typed after Alt+C must leave the count alone.
             EXPECT_EQ(u.value("Copias:"), "1");
             u.click("Aceptar");
         });
    EXPECT_EQ(read("jobs"), "-n 1 -t Clientes   zona\n");
}

TEST_F(Spooler, AnInvoiceAsksForItsPreviewOnlyWithoutTheWindow) {
    print::Request invoice;
    invoice.asksToLook = invoice.settled = true;
    invoice.copies = 2, invoice.printer = {"Caja", 3}, invoice.name = "41";
    // Runs the invoice as it stands at that moment, since it is captured by reference: the change
    // to mustLook below applies to the next call. The flag looks says whether a preview opens
    // after the answer and needs its Enter.
    const auto answering = [&](const char* button, bool looks) {
        play([&] { print(3, invoice); },
             [&](User& u) {
                 u.answer(button);
                 if (looks) u.press(key::Enter);  // prints and closes
             });
        const std::string jobs = read("jobs");
        // The lp script appends, so the record is removed to let each answer be judged alone.
        fs::remove(folder / "jobs");
        return jobs;
    };
    // The 6 is two copies times the 3 given with the printer, and the name 41 follows the title.
    const std::string job = "-n 6 -t Clientes   zona 41 -d Caja -o collate=true\n";
    EXPECT_EQ(answering("Cancelar", false), "");
    EXPECT_EQ(answering("No", false), job);
    EXPECT_EQ(answering("Sí", true), job);
    invoice.mustLook = true;
    // Once a look is required, even No leads to the preview.
    EXPECT_EQ(answering("No", true), job);

    // With the preview ruled out nothing is asked at all, and the same job goes out to an idle
    // user.
    invoice.looks = print::Request::Preview::no;
    play([&] { print(3, invoice); }, [](User&) {});
    EXPECT_EQ(read("jobs"), job);
}

TEST_F(Spooler, TheWindowBeginsAsItWasLeftAndOffersDocumentsOnlyWhereWanted) {
    play([&] { print(3); },
         [](User& u) {
             u.click("PDF"), u.click("Abrir el archivo"), u.click("Aceptar");
             // Leaves without naming a file. The choice was already kept when the window was
             // accepted, which the second run relies on.
             u.press(key::Esc);
         });
    // Appends, so that what the first run stored is still there for the second window and for the
    // last check.
    std::ofstream(settings, std::ios::app) << "[LarkovReportBuilder]\nWinwordPreviewEnable=No\n";
    play([&] { print(3); },
         [](User& u) {
             EXPECT_EQ(u.value("Salida:"), "PDF");
             EXPECT_ANY_THROW(u.click("Documento"));
             u.press(key::Esc);
         });
    EXPECT_NE(host::readFile(settings)->find("Target:OpenFileOption=1"), std::string::npos);
}

TEST_F(Spooler, AReportOfItsOwnShowsItsFirstPageWhileItRuns) {
    play(
        [&] {
            Window w("Venta");
            // The report runs beside the window that started it, so the user moves to the preview
            // by its title and later back to Venta. Its 20000 rows give the preview time to open
            // before the last one is read.
            w.command("&Informe", [&] { qv::runInBackground([] { print(20000, print::Request::preview); }); });
            w.cancel();
            w.run();
        },
        [&](User& u) {
            u.click("Informe");
            u.other("Clientes / zona");
            u.press(key::End);
            u.press(key::Esc);
            u.other("Venta");
            u.press(key::Esc);
        });
}

TEST_F(Spooler, FilesAreWrittenWhereTheUserSaysOrTheFailureIsTold) {
    const fs::path file = folder / "lista.txt";
    play([&] { print(3); },
         [&](User& u) {
             u.click("Texto");
             u.click("Aceptar");
             u.shot("preview-text.png");
             // For a text this leads to the file name, not to the question about the output.
             u.press(key::Ctrl + 'P');
             // The folder does not exist, so writing fails; trying again asks for the name once
             // more instead of repeating the bad one.
             u.type("/no/hay/lista.txt\t");
             u.click("Guardar");
             EXPECT_TRUE(u.message().starts_with("No se pudo escribir el archivo «/no/hay/lista.txt».")) << u.message();
             u.answer("Reintentar");
             u.type(file.string() + "\t");
             u.click("Guardar");
         });
    EXPECT_NE(host::readFile(file).value_or("").find("Ana Quintero Acosta"), std::string::npos);
}

TEST_F(Spooler, ThePreviewStaysUntilItsPagesWentOut) {
    // An lpstat that succeeds without printing a line stands for a computer with no printers.
    program("lpstat", "exit 0"), program("lp", "exit 1");  // no printer
    // Both scripts still run with so short a PATH: they name /bin/sh in full and use nothing but
    // the built-in exit.
    tests::setVariable("PATH", folder.string());           // nor a program that opens a PDF
    const fs::path file = folder / "lista.pdf";
    play([&] { print(3); },
         [&](User& u) {
             u.click("Aceptar");
             u.press(key::Ctrl + 'P');
             EXPECT_TRUE(u.message().starts_with("Este equipo no tiene ninguna impresora.")) << u.message();
             u.answer("Dejar");
             // The search field belongs to the preview, so seeing it shows that neither the
             // failure nor, further down, the abandoned file name closed it.
             EXPECT_TRUE(u.shows("Buscar:"));
             u.press(key::Ctrl + 'P');
             u.answer("Otra salida");
             u.click("PDF"), u.click("Abrir el archivo"), u.click("Aceptar");
             u.press(key::Esc);  // no file
             EXPECT_TRUE(u.shows("Buscar:"));
             u.press(key::Ctrl + 'P');
             u.answer("Otra salida");
             u.click("PDF"), u.click("Abrir el archivo"), u.click("Aceptar");
             u.type(file.string() + "\t");
             u.click("Guardar");
             // The file is written before a program is sought to open it, so this message reports
             // only the second step and the file must exist at the end.
             EXPECT_TRUE(u.message().ends_with("está listo, pero ningún programa lo abre.")) << u.message();
             u.answer("Aceptar");
         });
    EXPECT_TRUE(fs::exists(file));
}

TEST_F(Spooler, PagesOfLettersAreNotOfferedAsPdf) {
    play([&] { print(3); },
         [&](User& u) {
             u.click("Texto");
             u.click("132");
             u.click("Vista previa");
             u.click("Aceptar");
             u.type("/no/hay/lista.txt\t");
             u.click("Guardar");
             u.answer("Otra salida");
             EXPECT_ANY_THROW(u.click("PDF")) << "it would be a text under that name";
             EXPECT_FALSE(u.shows("Páginas:"));
             // Goes back to the failure message, which has to be answered again before another
             // output can be chosen.
             u.press(key::Esc);
             u.answer("Otra salida");  // leaving the question tries nothing
             u.click("Impresora");
             u.click("Aceptar");
         });
    // At 18 characters to the inch, 132 take about 7.3 inches.
    EXPECT_EQ(read("jobs"), "-n 1 -t Clientes   zona -o cpi=18\n") << "a line stays one";
}

TEST_F(Spooler, TheStationRemembersItsPrinter) {
    // Checks the printer selected so far and then picks another by its first letter: C for Caja, L
    // for La del sistema.
    const auto choose = [](const char* before, const char* letter) {
        play(print::chooseUsualPrinter, [&](User& u) {
            EXPECT_EQ(u.value("Impresora:"), before);
            u.type(letter);
            u.click("Aceptar");
        });
    };
    choose("La del sistema", "C");
    play([] { print(3); },
         [](User& u) {
             u.click("Vista previa");
             u.click("Aceptar");
         });
    EXPECT_NE(read("jobs").find("-d Caja"), std::string::npos) << read("jobs");
    // Shows that Caja was remembered, and puts the system's printer back.
    choose("Caja", "L");
}
