#pragma once
#include <string>
#include <vector>

#include "data/tables/qfmenrpt.h"
#include "reports/report_types.h"
#include "reports/reports.h"

namespace shop::reports {

/** The administrator of formats: a folder for each type of report. The shop's own formats hide the shipped ones. */
void Administrador_Formatos();

/** A format's file as the tree shows it. */
struct FormatFile {
    const ReportType* type;
    std::string title, name;  // "Clientes por zona", "Clientes.rpt"
    std::filesystem::path file;
    bool own = false;  // of the shop
};
/**
 * All formats whose type is known, by type and title. Throws when the shop's folder cannot be read. `damaged` gets a
 * sentence for each file that is left out because it cannot be used.
 */
std::vector<FormatFile> formatFiles(bool withShop = true, std::vector<std::string>* damaged = nullptr);

/** Rewrites the reports menu from the tree of formats, in one transaction, when they differ. */
void rebuildReportMenu(const std::vector<FormatFile>& files);

/**
 * Reads the reports menu, and first adds the folders and shipped formats that it lacks: all of them or none. A failure to
 * add them is only logged.
 */
std::vector<QfMenRpt> completedReportMenu();

}  // namespace shop::reports
