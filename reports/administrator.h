#pragma once
#include <string>
#include <vector>

#include "reports/reports.h"

namespace shop::reports {

/** A folder for each type of report with its formats: those of the program, and those of the shop, which win. */
void Administrador_Formatos();

/** A format's file as the tree shows it. */
struct FormatFile {
    const Launcher* type;
    std::string title, name;  // "Clientes por zona", "Clientes.rpt"
    std::filesystem::path file;
    bool own = false;  // of the shop
};
/**
 * All formats whose type is known, by type and title. Throws when the shop's folder cannot be read. `damaged` gets a
 * sentence for each file that is left out because it cannot be used.
 */
std::vector<FormatFile> formatFiles(bool withShop = true, std::vector<std::string>* damaged = nullptr);

/** Writes the reports menu as the tree is, when it differs: all of it or nothing. */
void rebuildReportMenu(const std::vector<FormatFile>& files);

/**
 * Adds the folders and shipped formats that the menu lacks, all of them or none, and removes nothing. For the start of
 * the program: a failure is only logged.
 */
void completeReportMenu();

}  // namespace shop::reports
