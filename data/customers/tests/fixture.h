#pragma once
#include "data/customers/codes.h"
#include "data/tables/procliml.h"
#include "runtime/store/records.h"
#include "tests/support/empty_shop.h"

namespace shop {

/** The tables that know customers, and those that their form looks into, on each kind of database. */
class CustomerTables : public tests::OnBoth {
  protected:
    CustomerTables() {
        std::set<std::string> names{"ProCliML",    "ParameML",    "Vendedores",  "Zonas",
                                    "EntidadGeo1", "EntidadGeo2", "EntidadGeo3", "TiposComercio"};
        for (const CustomerColumn& column : customerCodes()) names.insert(column.table);
        create(names);
    }
};

}  // namespace shop
