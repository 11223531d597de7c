#include "data/company/session.h"

#include <string>

#include "runtime/session.h"

namespace shop {

namespace {

struct Both {
    Glo glo;
    Dct dct;
    Both() {
        glo.prime();
        dct.prime();
    }
};

Both& both() { return qv::Session::current().shared<Both>(); }

/** Calls `change` for each shared variable in `copies` that is a copy of a field of this table. */
template <class Change>
void eachCopy(qv::Record& copies, const qv::Table& of, const Change& change) {
    const std::string prefix = std::string(of.prefix) + ":";
    for (std::size_t i = 0; i < copies.table().columns.size(); ++i) {
        const qv::Column& column = copies.table().columns[i];
        if (column.from && std::string_view(column.from).starts_with(prefix))
            change(copies.field(static_cast<int>(i)), column, std::string_view(column.from).substr(prefix.size()));
    }
}

void use(const qv::Record& record) {
    for (qv::Record* copies : {static_cast<qv::Record*>(&both().glo), static_cast<qv::Record*>(&both().dct)})
        eachCopy(*copies, record.table(), [&](const qv::Variable& copy, const qv::Column&, std::string_view field) {
            copy.write(record.field(field).read());
        });
}

}  // namespace

template <>
Glo& Shared<Glo>::operator*() const {
    return both().glo;
}
template <>
Dct& Shared<Dct>::operator*() const {
    return both().dct;
}

qv::Variable sharedVariable(std::string_view name) {
    const std::string capitals = qv::upper(name);
    for (qv::Record* record : {static_cast<qv::Record*>(&both().glo), static_cast<qv::Record*>(&both().dct)}) {
        if (!capitals.starts_with(std::string(record->prefix()) + ":")) continue;
        const int column = record->table().column(std::string_view(capitals).substr(capitals.rfind(':') + 1));
        if (column < 0 || record->table().columns[static_cast<std::size_t>(column)].flags & qv::Column::secret) break;
        return record->field(column);
    }
    return {};
}

void useCompany(const ParameML& par) { use(par); }
void useFiscalPrinter(const ConfigFiscal& cfi) { use(cfi); }
void useUser(const SecUsuML& sec) { use(sec); }

void forgetUser() {
    for (qv::Record* copies : {static_cast<qv::Record*>(&both().glo), static_cast<qv::Record*>(&both().dct)})
        eachCopy(*copies, SecUsuML::description(), [](const qv::Variable& copy, const qv::Column& column, auto) {
            copy.write(column.initial ? qv::Value(column.initial) : qv::Value());
        });
}

}  // namespace shop
