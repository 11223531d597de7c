#include <algorithm>
#include <memory>
#include <vector>

#include "mainprog/notifications/recipients.h"
#include "runtime/print/listing.h"
#include "runtime/values/picture.h"

namespace shop::mainprog {

namespace {

struct ListColumn {
    const char *name, *title, *picture;
};

/** A format for the rows that the report was told, with date, time and page number at the foot. */
print::Format formatFor(const print::Report& report, const std::string& title, const std::vector<ListColumn>& columns) {
    print::Listing listing{report.type(), title, {}};
    std::vector<print::DataTable> catalogue = report.catalogue();
    for (const ListColumn& column : columns) {
        listing.columns.push_back(column.name);
        for (print::DataTable& table : catalogue)
            if (const auto datum = std::ranges::find(table.data, column.name, &print::Datum::name);
                datum != table.data.end())
                datum->title = column.title;
    }
    print::Format format = print::formatOf(listing, catalogue);
    for (print::Band& band : format.bands) {
        if (band.kind == "detail")
            for (std::size_t i = 0; i < columns.size(); ++i)
                band.objects[i].text = std::string("{FORMAT(") + columns[i].name + ", '" + columns[i].picture + "')}";
        if (band.kind != "page-footer") continue;
        band.objects.front().text =
            "Fecha: " + qv::show(qv::Date::today(), "d06") + "   Hora: " + qv::show(qv::Time::now(), "t03");
        band.objects.back().text = "Pagina: {PAGE}";
    }
    return format;
}

/** Shows the rows of a table in the preview, from which they are printed. */
void previewList(qv::Record& row, qv::KeyNo order, const std::string& condition, const std::string& title,
                 const std::vector<ListColumn>& columns) {
    ParameML par;
    print::Request request;
    request.format = std::make_shared<print::Format>();
    request.action = print::Request::preview;
    request.zoom = 100;
    print::Report report("Notificaciones", request);
    report.rows(row, "Notificaciones", order).one(par, "Empresa");
    if (!condition.empty()) report.where(condition);
    *request.format = formatFor(report, title, columns);
    if (report.run() == print::Outcome::empty) ui::message("No hay notificaciones que imprimir.", ui::Icon::info);
}

}  // namespace

void Imp_Notificaciones_Usuario(const std::string& user) {
    SecUsuDNotify secd;
    previewList(secd, SecUsuDNotify::keysecd01, "SECD:CODUSER = " + print::constantOf(user),
                "Notificaciones del usuario " + user,
                {{"SECD:NROSUSCRIPCION", "Nro.Suscripción", "@n3"},
                 {"SECD:EVENTOSUSCRIPCION", "Evento", "@s60"},
                 {"SECD:MONTOAVALIDAR", "Monto", "@n17.2b"},
                 {"SECD:TIPOMODULO", "", "@s10"}});
}

void Imp_Notificaciones_Base() {
    SecUsuBNotify secb;
    previewList(secb, SecUsuBNotify::keysecb01, "", "Notificaciones de la tabla base",
                {{"SECB:NROSUSCRIPCION", "Nro.Suscripción", "@n3"},
                 {"SECB:EVENTOSUSCRIPCION", "Evento", "@s60"},
                 {"SECB:TIPOMODULO", "", "@s10"}});
}

}  // namespace shop::mainprog
