/*
 * Checks that a hook on one table is told of the operations on it, may refuse or alter them
 * beforehand, and hears nothing of other tables. The hooks write what they see into a string,
 * whose final text proves both the calls and their order.
 */
#include "runtime/store/table_hooks.h"

#include "data/database/open.h"
#include "data/tables/zonas.h"
#include "data/users/tests/shop.h"
#include "runtime/host/files.h"
#include "runtime/store/records.h"

namespace shop {

namespace {

class TableHooks : public Shop {
  protected:
    TableHooks() : Shop({&Zonas::description()}) {}
};

}  // namespace

ON_EACH_DATABASE(TableHooks);

TEST_P(TableHooks, SeeEveryOperationOnTheirTableAlone) {
    std::string seen;
    Zonas zon;
    {
        qv::TableHook hook(Zonas::description());
        hook.before = [&](qv::Operation what, qv::Record& row) -> std::string {
            if (what == qv::Operation::remove) return "Esta zona se queda.";
            if (what == qv::Operation::read) seen += '?';
            if (what == qv::Operation::insert) row.field("NOMBRE").write("de fábrica");
            return {};
        };
        hook.after = [&](qv::Operation what, qv::Record& row) {
            // The letters are picked by the number of the operation, so they must stand in the
            // order of qv::Operation.
            seen += "iurR"[static_cast<int>(what)] + row.field("CODZON").read().text;
            Zonas other;
            other.codzon = "01";
            qv::get(other);  // its own work is not told to it
        };
        zon.codzon = "01";
        qv::insert(zon);
        zon.nombre = "Centro";
        qv::update(zon);
        // The refusal comes from `before`, so `after` is not called and no 'r' gets into the
        // string.
        EXPECT_THROW(qv::remove(zon), qv::DbError);
        zon.clear();
        zon.codzon = "01";
        EXPECT_TRUE(qv::get(zon));
        ParameML par;
        par.control = 1;
        EXPECT_TRUE(qv::get(par));
    }
    // Insert, update, then '?' from before the read and R from after it; reading ParameML adds
    // nothing.
    EXPECT_EQ(seen, "i01u01?R01");
    // The hook ended with the block above, so the zone can now be removed.
    qv::remove(zon);
}

TEST_P(TableHooks, SeeTheirTableBeingMade) {
    ShopData data{{}, host::fromPath(host::programFolder() / "nueva"), {}, host::programFolder()};
    std::filesystem::remove_all(data.folder);
    std::filesystem::create_directories(data.folder);
    qv::TableHook hook(Zonas::description());
    std::string seen, refusal = "Sin zonas.";
    hook.before = [&](qv::Operation what, qv::Record&) { return what == qv::Operation::create ? refusal : ""; };
    hook.after = [&](qv::Operation what, qv::Record&) { seen += what == qv::Operation::create ? "made " : "other "; };
    connection->execute(std::string("DROP TABLE ") + Zonas::description().stored);
    EXPECT_THROW(qv::createTable(*connection, Zonas::description()), qv::DbError);
    // An empty answer from `before` means consent.
    refusal.clear();
    qv::createTable(*connection, Zonas::description());
    EXPECT_EQ(seen, "made ");

    qv::Session session;  // and with a whole new shop
    ASSERT_TRUE(openShop(session, data));
    EXPECT_EQ(seen, "made made ");
}

}  // namespace shop
