/*
 * Gives the texts that reports show around their pages, such as captions, questions and menu
 * entries. The lookup first finds the default in a table of the program and then hands it to the
 * ini file, whose own entry wins if there is one.
 */
#include "runtime/print/texts.h"

#include <algorithm>

#include "runtime/host/folders.h"
#include "runtime/host/ini.h"

namespace print {
namespace {

// Section and key are compared exactly, so "Report Manager" and "ReportManager" are two sections.
// The & marks the letter that picks a menu entry.
constexpr struct Text {
    std::string_view section, key, text;
} texts[] = {
    {"NoRecordsFound", "Caption", "Reporte"},
    {"NoRecordsFound", "Message", "No hay datos que imprimir."},
    {"Report Manager", "NewReportName", "Nuevo reporte"},
    {"ReportManager", "PreviewCaption", "Vista previa"},
    {"ReportManager", "PreviewMessage", "¿Desea ver el documento en pantalla antes de imprimirlo?"},
    {"ReportManager", "ReportTypeWarning1", "es de tipo"},
    {"ReportManager", "ReportTypeWarning2", "y aquí se necesita uno de tipo"},
    {"ReportManager", "ReportHeaderText", "Reporte"},
    {"ReportManager", "FileHeaderText", "Archivo"},
    {"ReportManager", "DateHeaderText", "Fecha"},
    {"ReportManager", "TimeHeaderText", "Hora"},
    {"ReportManager", "PrinterHeaderText", "Impresora"},
    {"ReportManager", "SelectPopupText", "&Imprimir"},
    {"ReportManager", "InsertPopupText", "&Agregar"},
    {"ReportManager", "ChangePopupText", "&Modificar"},
    {"ReportManager", "DeletePopupText", "&Borrar"},
    {"ReportManager", "ExpandPopupText", "E&xpandir todos"},
    {"ReportManager", "ContractPopupText", "C&ontraer todos"},
    {"ReportManager", "PrinterPopupText", "Im&presora…"},
    {"ReportManager", "ResetPopupText", "&Quitar impresora"},
};

}  // namespace

std::string NLS(std::string_view section, std::string_view key) {
    const auto own = std::ranges::find_if(texts, [&](const Text& t) { return t.section == section && t.key == key; });
    // A pair that the table lacks falls back to its key, so the caller still has something to
    // show.
    return host::Ini(host::programFolder() / "lrb_nls.ini").get(section, key, own == std::end(texts) ? key : own->text);
}

}  // namespace print
