/*
 * Builds the first format of a new report from its type's columns, ordered by the first of them.
 */
#include "reports/lists.h"

#include "reports/report_run.h"
#include "runtime/print/listing.h"
#include "runtime/print/texts.h"

namespace shop::reports {

print::Format newFormat(std::string_view name) {
    const ReportType* const type = reportType(name);
    // An unknown type, or one without columns, gives an empty format; front() below needs at least
    // one column.
    if (!type || type->columns.empty()) return {};
    const ReportRun run(*type, {});
    const print::Listing listing{type->name, print::NLS("Report Manager", "NewReportName"), type->columns};
    print::Format format = print::formatOf(listing, run.report.catalogue());
    format.set("order", "+" + type->columns.front());
    if (!type->firstFilter.empty()) format.set("filter", type->firstFilter);
    return format;
}

}  // namespace shop::reports
