#pragma once
#include <string>
#include <vector>

#include "reports/launch.h"
#include "runtime/windows/window.h"

/**
 * Windows that a print format opens by name before it reads its rows: lists to pick from, and questions whose answers are
 * variables of the run. Each family is one window with a table. What a window leaves in "Cancelo": "No" = accepted, "Si" =
 * left in any way; lists that are opened inside of another window leave it alone.
 */
struct PickList {
    const char* name;
    const char* caption;  // in the designer
    const char* picture;  // of its answer
    std::string heading;  // "=NOMCAT2": as the company calls it
    struct Column {
        const char *heading, *field;
    };
    std::vector<Column> columns;
    const char* search;     // the field that its search looks through; empty: it has none
    const char* answer;     // the field that it answers
    const char* condition;  // which rows
    bool (*open)(const PickList&, Launch&, qv::Record&);
    const qv::Table& (*table)();
    const char* parent = "";                                    // a text of the run that the first field must equal
    void (*then)(Launch&, const qv::Record* chosen) = nullptr;  // what else it leaves; null: nothing was chosen
};
const PickList* pickList(std::string_view name);
/** Opens it from within another window: true = `row` holds the chosen one. */
bool pick(const PickList& list, Launch& run, qv::Record& row);

/**
 * A code with its list behind F2 and the icon. One that does not exist opens the list, too; when that is left without a
 * choice, the code stays, and is taken as it is the next time.
 */
ui::Control& codeField(ui::Window& w, Launch& run, const char* caption, const qv::Variable& code, const char* list);

/** Makes a window known to the report by the name that formats call it; false: there is none of that name. */
bool addWindow(Launch& run, std::string_view name);

/** Categories, warehouses, and products or services of a report. */
void chooseOptions(Launch& run, bool services);
