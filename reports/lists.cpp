#include "reports/lists.h"

#include "reports/launch.h"
#include "runtime/print/listing.h"
#include "runtime/print/texts.h"

namespace shop::reports {

print::Format newFormat(std::string_view type) {
    const ReportType* const row = rowOf(type);
    if (!row || row->columns.empty()) return {};
    const Launch run(*row, {});
    const print::Listing listing{row->type, print::NLS("Report Manager", "NewReportName"), row->columns};
    print::Format format = print::formatOf(listing, run.report.catalogue());
    format.set("order", "+" + row->columns.front());
    if (!row->firstFilter.empty()) format.set("filter", row->firstFilter);
    return format;
}

}  // namespace shop::reports
