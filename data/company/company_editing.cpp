#include "data/company/company_editing.h"

#include <string>
#include <vector>

#include "data/company/station_file.h"
#include "data/company/texts.h"
#include "runtime/store/records.h"
#include "runtime/store/rows.h"
#include "runtime/values/picture.h"
#include "runtime/windows/window.h"

namespace shop {

namespace {

struct Edit {
    int column;
    qv::Value before, typed;
};

std::vector<Edit> editsOf(qv::Record& row) {
    std::vector<Edit> edits;
    for (int column = 0; column < static_cast<int>(row.table().columns.size()); ++column)
        if (qv::RecordAccess::changed(row, column))
            edits.push_back({column, qv::RecordAccess::before(row, column), row.field(column).read()});
    return edits;
}

std::string lineAbout(const qv::Column& column, const qv::Variable& field) {
    std::string value = *column.picture ? qv::show(field.read(), column.picture) : qv::show(field);
    if (field.kind == qv::Kind::flag) value = field.empty() ? "No" : "Sí";
    if (column.flags & qv::Column::secret) value = "(otra contraseña)";
    return "|" + qv::rows::captionOf(column) + ": " + value;
}

/**
 * Reads the row as it is now and makes the edits again, except in the fields to which another station gave a different
 * value. Answers a line for each of those.
 */
std::string takeOthersChanges(qv::Record& row) {
    const std::vector<Edit> edits = editsOf(row);
    if (!qv::reread(row)) throw qv::DbError(qv::Fail::gone, "Otra estación borró este registro.", row.table().name);
    std::string conflicts;
    for (const Edit& edit : edits) {
        const qv::Variable field = row.field(edit.column);
        if (qv::rows::sameValue(field.read(), edit.before))
            field.write(edit.typed);
        else if (!qv::rows::sameValue(field.read(), edit.typed))
            conflicts += lineAbout(row.table().columns[static_cast<std::size_t>(edit.column)], field);
    }
    return conflicts;
}

/** Answers the lines about conflicting fields; without any the rows are stored. */
std::string store(ParameML& par, qv::Record* other) {
    constexpr int attempts = 3;  // two stations that fill in the same default have no conflict
    for (int attempt = 1;; ++attempt) {
        try {
            qv::inTransaction([&] {
                qv::update(par);
                if (other) qv::update(*other);
            });
            return "";
        } catch (const qv::DbError& error) {
            if (error.kind != qv::Fail::changed || attempt == attempts) throw;
        }
        std::string conflicts = takeOthersChanges(par);
        if (other) conflicts += takeOthersChanges(*other);
        if (!conflicts.empty()) return conflicts;
    }
}

}  // namespace

bool saveCompany(ParameML& par, qv::Record* other) {
    try {
        if (const std::string conflicts = store(par, other); !conflicts.empty()) {
            ui::message("No se guardó nada: otra estación cambió mientras tanto estos datos, que ahora valen:" +
                        conflicts + "|Sus demás cambios se conservan. Revise y acepte de nuevo.");
            return false;
        }
    } catch (const qv::DbError& error) {
        ui::showError(error, "No se guardaron los datos de la empresa.|" + texts::reason(error));
        return false;
    }
    loadCompany();
    return true;
}

void saveCompanyFields(ParameML& par, std::initializer_list<qv::Variable> fields) {
    ParameML stored = company();
    std::vector<int> columns;
    for (const qv::Variable& field : fields) {
        columns.push_back(par.columnOf(field.data));
        stored.field(columns.back()).write(field.read());
    }
    qv::update(stored);
    qv::RecordAccess::written(par, par.rid, nullptr, columns);
    useCompany(stored);
}

void proposeLogo(ParameML& par) {
    if (!par.rutalogoempre.empty()) return;
    // All stations share this row, so a folder stands in it only where the owner named one for the reports.
    const std::string folder = stationSetting("Reportes");
    par.rutalogoempre = (folder.empty() ? "" : folder + "\\") + "LogoEmpre.gif";
}

bool isEdited(qv::Record& row, qv::Variable field) { return qv::RecordAccess::changed(row, row.columnOf(field.data)); }

}  // namespace shop
