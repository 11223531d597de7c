/*
 * Writes a Quorvis.ini, loads it into glo and dct, saves it and reads the file again. The saving
 * tests check that keys of other programs, and values changed by them meanwhile, survive. Others
 * cover damaged files, the search for a format's printer and the search for the format's file. All
 * use the one real path in the program folder, so tests of this class must not run at the same
 * time in the same folder.
 */
#include "data/company/station.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "data/company/format_files.h"
#include "runtime/error.h"
#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/host/ini.h"

namespace shop {

namespace {

class Station : public testing::Test {
  protected:
    Station() {
        // remove_all also clears away the folder that one test puts in the file's place.
        std::filesystem::remove_all(file);
        glo->prime();
        dct->prime();
    }
    ~Station() override { std::filesystem::remove_all(file); }
    void write(const std::string& text) { host::replaceFile(file, text); }
    // Reads the disk each time, not the session. "(missing)" tells a key that was not written from
    // one with another value.
    std::string key(const char* name, const char* section = "Sistemas") {
        return host::Ini(file).get(section, name, "(missing)");
    }

    const std::filesystem::path file = host::programFolder() / "Quorvis.ini";
};

}  // namespace

TEST_F(Station, EveryKeyHasItsVariable) {
    // The names of the variables are plain text, so a misspelt one shows only when it is looked
    // up.
    for (const StationKey& key : stationKeys()) EXPECT_TRUE(key.value()) << key.key;
}

// The section is found although it is written in small letters. "dos" is no number and gives 0,
// the station is cut to six characters, and 00012 loses its leading blank but keeps its zeros
// because it is text.
TEST_F(Station, SettingsAreConvertedAndCut) {
    write(
        "[sistemas]\nCOPIAS=dos\nEstacion=12345678\nFechaAutoriza=81453\nImpfiscal=1\nAF3= 00012\n"
        "[Factura Electronica]\nActiva=1\nPrefijo=SETP\n");
    loadStation();
    EXPECT_EQ(glo->copias, 0);
    EXPECT_EQ(dct->estacion, "123456");
    EXPECT_EQ(dct->fechaautoriza.day, 81453);
    EXPECT_EQ(dct->af3, "00012");
    EXPECT_EQ(dct->prefijofactelect, "SETP");
    EXPECT_EQ(glo->impfiscal, 0);  // never together with the electronic invoice
    saveStation();
    // The file said 1 and loading made it 0, so it counts as changed here and is written.
    EXPECT_EQ(key("Impfiscal"), "0");
    // The plain save must not make up the keys that it leaves to others, such as the way to the
    // database.
    EXPECT_EQ(key("RutaDatos"), "(missing)");
    EXPECT_EQ(key("server"), "(missing)");
}

TEST_F(Station, OnlyWhatChangedHereIsWritten) {
    write("; de la tienda\n[Sistemas]\nCopias=1\nGaveta=0\nDeOtro=7\n");
    loadStation();
    // Another program changes Copias after it was loaded here. The session still holds 1, but did
    // not change it, so the 3 must stay.
    host::Ini other(file);
    other.set("Sistemas", "Copias", 3);
    ASSERT_TRUE(other.save());
    glo->gaveta = 1;
    saveStation();
    EXPECT_EQ(key("Copias"), "3");
    EXPECT_EQ(key("Gaveta"), "1");
    EXPECT_EQ(key("DeOtro"), "7");
    EXPECT_TRUE(host::readFile(file)->starts_with("; de la tienda"));
}

TEST_F(Station, AFileCutOffHalfWayIsCompleted) {
    // The last line breaks off inside a key. Whole keys came before it, so the file is still taken
    // and Gaveta counts as missing.
    write("[Sistemas]\nserver=10.0.0.5\nCopias=2\nGav");
    loadStation();
    EXPECT_EQ(glo->copias, 2);
    EXPECT_EQ(glo->gaveta, 0);
    saveStation();
    EXPECT_EQ(key("Gaveta"), "0");
    EXPECT_EQ(key("server"), "10.0.0.5");
#ifndef _WIN32
    EXPECT_EQ(std::filesystem::status(file).permissions(), std::filesystem::perms(0600));
#endif
}

TEST_F(Station, UsersWhoShareAShopAsAGroupCanAllReadWhatOneSaves) {
    write("[Sistemas]\nserver=10.0.0.5\n");
    // Giving the file to a group by number usually needs root; where it fails, the test is skipped
    // instead of failing.
    if (std::system(("chgrp 4321 \"" + file.string() + "\" 2>/dev/null").c_str())) GTEST_SKIP() << "only root may";
    std::filesystem::permissions(file, std::filesystem::perms(0660));
    loadStation();
    glo->gaveta = 1;
    saveStation();
    // The save must keep the file's rights. With 0600, as a file gets in the test above, the
    // others in the group could no longer read it.
    EXPECT_EQ(std::filesystem::status(file).permissions(), std::filesystem::perms(0660));
}

TEST_F(Station, AFileThatCannotBeReadIsTold) {
    std::filesystem::create_directory(file);  // stands in its place
    EXPECT_THROW(loadStation(), std::runtime_error);
    EXPECT_THROW(saveStation(), std::runtime_error);
}

TEST_F(Station, TheTestModeHasItsOwnService) {
    write("[Factura Electronica]\nModoPrueba=1\nUsuario=real\n[Factura Electronica demo]\nUsuario=prueba\n");
    loadStation();
    EXPECT_EQ(dct->usuariofactelect, "prueba");
    glo->modoprueba = 0;
    // Changing modoprueba alone leaves the values of the test service in dct; this call reads
    // those of the other section.
    loadInvoiceService();
    EXPECT_EQ(dct->usuariofactelect, "real");
    dct->ultimafacturaelectronica = 12;
    saveStation(SavedBy::invoices);
    EXPECT_EQ(key("UltCorrelativo", "Factura Electronica"), "12");
    // The save goes to the section of the present mode and leaves the other one alone.
    EXPECT_EQ(key("Usuario", "Factura Electronica demo"), "prueba");
}

TEST_F(Station, AFormatFindsItsPrinter) {
    glo->rutareportes = "C:\\Formatos";
    dct->factura = dct->compra = "C:\\Formatos\\venta.frm";
    dct->impcompra = "Matriz";
    dct->impcompuerto = "LPT1";
    dct->impcomcopia = "2";
    dct->factura2 = "C:\\Formatos\\otra.frm";
    dct->impfactura2 = "Laser";
    dct->impchequepago = "Cheques";
    EXPECT_FALSE(printerOf("C:\\Formatos\\nada.frm"));
    EXPECT_FALSE(printerOf(""));
    ASSERT_TRUE(printerOf("C:\\Formatos\\venta.frm"));  // the invoice names no printer, the purchase does
    EXPECT_EQ(printerOf("C:\\Formatos\\venta.frm")->printer, "Matriz");
    EXPECT_EQ(printerOf("C:\\Formatos\\venta.frm")->copies, 2);
    // A printer's name alone is not enough until a save has filled the empty port with it, which
    // is why the same question is answered below.
    EXPECT_FALSE(printerOf("C:\\Formatos\\otra.frm"));  // no port
    saveStation();
    ASSERT_TRUE(printerOf("C:\\Formatos\\otra.frm"));
    EXPECT_EQ(printerOf("C:\\Formatos\\otra.frm")->port, "Laser");
    EXPECT_EQ(key("impfacPuerto2"), "Laser");
    ASSERT_TRUE(printerOf(&Dct::impchequepago));
}

TEST_F(Station, FormatsAreComparedByTheirFiles) {
    glo->rutareportes = host::fromPath(host::programFolder() / "una carpeta de reportes con un nombre muy largo");
    const auto nameOf = [](const std::optional<FormatPrinter>& found) { return found ? found->printer : "none"; };
    dct->impfactura = dct->impfacpuerto = "Caja";
    dct->imppresupuesto = dct->impprespuerto = "Oficina";
    // The same format is stored once by its bare name and once with its folder; both must lead to
    // the same printer.
    for (const std::string& stored : {std::string("Ticket.rpt"), glo->rutareportes.str() + "/Ticket.rpt"}) {
        dct->factura = dct->presupuesto = stored;
        EXPECT_EQ(nameOf(printerOf(formatFile("Ticket.rpt"))), "Caja") << stored;
        // Both kinds name this format. Without a kind the invoice's printer comes first; with one,
        // that kind's own printer does.
        EXPECT_EQ(nameOf(printerOf("Ticket.rpt", &Dct::imppresupuesto)), "Oficina") << stored;
        // The same file name in another folder is another format.
        EXPECT_EQ(nameOf(printerOf("/otra/carpeta/Ticket.rpt")), "none") << stored;
    }
    dct->factura.clear();
    // The invoice now names no format, so its own printer serves whatever is printed as an
    // invoice. Without the kind, as in the next line, nothing leads to it.
    EXPECT_EQ(nameOf(printerOf(formatFile("", "Factura"), &Dct::impfactura)), "Caja");
    EXPECT_EQ(nameOf(printerOf(formatFile("", "Clientes"))), "none");
}

TEST_F(Station, AnOwnFormatComesBeforeTheShippedOneOfItsName) {
    const std::filesystem::path own = shopFormats() / "Factura.rpt", elsewhere = host::dataFolder() / "Factura.rpt";
    std::filesystem::create_directories(own.parent_path());
    EXPECT_TRUE(host::replaceFile(own, "own") && host::replaceFile(elsewhere, "elsewhere"));
    // A format in the shop's own folder is stored by name only; one from elsewhere keeps its path.
    EXPECT_EQ(storedFormatName(host::fromPath(own)), "Factura.rpt");
    EXPECT_EQ(storedFormatName(host::fromPath(elsewhere)), host::fromPath(elsewhere));
    // Paths from another computer still find the shop's format by the file's name, in capitals or
    // small letters.
    for (const char* stored :
         {"", "Factura.rpt", "C:\\Vieja\\Datos\\reportes\\Factura.rpt", "D:\\Formatos\\factura.rpt"})
        EXPECT_TRUE(std::filesystem::equivalent(host::toPath(formatFile(stored, "Factura")), own)) << stored;
    // This old path has no "reportes" folder in it, and it finds the file in the data folder
    // instead of the shop's own.
    EXPECT_EQ(formatFile("C:\\Vieja\\Datos\\Factura.rpt"), host::fromPath(elsewhere));
    std::filesystem::remove_all(own.parent_path());
    std::filesystem::remove(elsewhere);
}

// Keys above any section would be overlooked, and the station would start as if it were new. A
// file that is empty, holds only a byte order mark or has sections without these keys is taken as
// a first start.
TEST_F(Station, KeysThatLostTheirSectionAreToldButAnEmptyFileIsAFirstStart) {
    write("server=10.0.0.5\nCopias=2\n");
    EXPECT_THROW(loadStation(), qv::Error);
    for (const char* fresh :
         {"", "\r\n", "\xEF\xBB\xBF", "; caja 2\r\n[Sistemas]\r\n", "[Factura Electronica]\nActiva=0\n"}) {
        write(fresh);
        EXPECT_NO_THROW(loadStation()) << fresh;
    }
}

// Zero bytes, half a section name or a section with only half a key show that there was more.
// Saving has to refuse as well, or it would write default values over what is left.
TEST_F(Station, WhatAPowerCutLeavesIsNoFirstStart) {
    for (const std::string& rest : {std::string(200, '\0'), std::string("[Siste"), std::string("[Sistemas]\r\nserv")}) {
        write(rest);
        EXPECT_THROW(loadStation(), qv::Error) << rest;
        EXPECT_THROW(saveStation(), qv::Error) << rest;
    }
}

}  // namespace shop
