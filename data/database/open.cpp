/*
 * Opens a shop's databases for a session, whether they lie in a file of this computer or on a
 * server. The settings become a ShopData in stationData; openShop checks them, connects, has the
 * tables brought up to date and only then hands the connections to the session's stores. What is
 * thrown while connecting or upgrading ends in openShop, which turns it into an Opened with a
 * message. The session also keeps a copy of the ShopData, from which its reports connect later.
 */
#include "data/database/open.h"

#include <algorithm>

#include "data/company/session.h"
#include "data/company/station_file.h"
#include "data/database/upgrade.h"
#include "runtime/host/files.h"
#include "runtime/host/folders.h"
#include "runtime/store/known_servers.h"
#include "runtime/store/long_work.h"

using qv::Access;

namespace shop {

namespace {

struct Setting {
    const char* key;
    std::string qv::Server::* value;
};
constexpr Setting settings[] = {{"server", &qv::Server::server}, {"database", &qv::Server::database},
                                {"user", &qv::Server::user},     {"password", &qv::Server::password},
                                {"driver", &qv::Server::driver}, {"port", &qv::Server::port}};

// Keys come in the order of the table above: with only password and port blank the result is
// «password», «port».
std::string missingSettings(const qv::Server& server) {
    std::string missing;
    for (const Setting& setting : settings)
        if ((server.*setting.value).empty())
            missing += (missing.empty() ? "«" : ", «") + std::string(setting.key) + "»";
    return missing;
}

// One setting that is filled in is enough to mean a server, and openShop then reports the blank
// ones as missing.
bool embedded(const ShopData& data) {
    return std::all_of(std::begin(settings), std::end(settings),
                       [&](const Setting& setting) { return (data.server.*setting.value).empty(); });
}

std::unique_ptr<qv::Connection> connect(const ShopData& data, Access access = Access::full) {
    return embedded(data) ? qv::openFile(host::fromPath(embeddedFile(data))) : qv::openServer(data.server, access);
}

/** For a report, whose statements may take long. */
std::unique_ptr<qv::Connection> connectPatiently(const ShopData& data) {
    auto connection = connect(data, Access::later);
    qv::allowLongAnswers(*connection);
    return connection;
}

void expectOwnDisk(const ShopData& data) {
    if (!host::onNetwork(data.folder)) return;
    const std::string folder = data.folder.empty() ? host::fromPath(host::dataFolder()) : data.folder;
    throw Refusal(
        "La carpeta de datos «" + folder +
        "» está en la red, donde la base de datos se dañaría. Use una carpeta de este equipo, o un servidor de "
        "base de datos si trabajan varias estaciones.");
}

/** Creates the missing database on a server, if the user wants that and the account may. */
void create(const ShopData& data, const Opening& talk) {
    const std::string name = "«" + data.server.database + "»";
    if (!talk.ask || !talk.ask("En el servidor «" + data.server.server + "» no existe la base de datos " + name +
                               ". ¿Desea crearla?"))
        throw Refusal("No existe la base de datos " + name + ". Revise «database» en la configuración de la estación.");
    try {
        qv::createDatabase(data.server);
    } catch (const qv::DbError& error) {
        // Only a lack of rights gets this advice; other errors pass on to openShop with their own
        // message.
        if (error.kind != qv::Fail::denied) throw;
        throw Refusal("El usuario «" + data.server.user + "» no puede crear la base de datos " + name +
                      ". Pida al administrador que la cree y le dé todos los permisos sobre ella.");
    }
}

std::unique_ptr<qv::Connection> connectFirst(const ShopData& data, const Opening& talk) {
    if (embedded(data)) expectOwnDisk(data);
    // Connecting would make the missing file, so the refusal has to come first.
    if (embedded(data) && talk.mayChange && !std::filesystem::exists(embeddedFile(data))) throw NotAllowed();
    try {
        return connect(data);
    } catch (const qv::DbError& error) {
        // Only a missing database leads on to creating one; any other failure must not end in that
        // question.
        if (error.kind != qv::Fail::missing) throw;
    }
    if (talk.mayChange) throw NotAllowed();
    create(data, talk);
    return connect(data);
}

/** Opens the database in which this station keeps its own notes. */
std::unique_ptr<qv::Connection> openStation(const ShopData& data, const std::function<void()>& beforeChange) {
    const std::filesystem::path file = data.station / "TPULTDOC.db";
    if (!std::filesystem::exists(file)) beforeChange();
    auto own = qv::openFile(host::fromPath(file));
    const auto stored = qv::storedTables(*own);
    for (const qv::Table* table : qv::allTables()) {
        if (table->place != qv::Place::station) continue;
        const auto found = stored.find(qv::upper(table->stored));
        if (found == stored.end()) {
            beforeChange();
            qv::createTable(*own, *table);
            continue;
        }
        // beforeChange runs ahead of each statement and can stop it only by throwing. A file that
        // lacks nothing never asks.
        for (const std::string& change : qv::missingStatements(*table, found->second, own->dialect())) {
            beforeChange();
            own->execute(change);
        }
    }
    return own;
}

void useStores(qv::Session& session, const ShopData& data, std::unique_ptr<qv::Connection> business,
               const Opening& talk = {}) {
    // The permission is asked of the shop's database, so this has to happen while `business` still
    // owns its connection, before the move below.
    auto station = openStation(data, [&] { requireUpgradePermission(*business, talk); });
    session.stores.business = session.own(std::move(business));
    // Access::later lets the shop open even when this server does not answer; the failure then
    // comes with the first use.
    session.stores.invoices = data.invoices ? session.own(qv::openServer(*data.invoices, Access::later)) : nullptr;
    session.stores.station = session.own(std::move(station));
}

}  // namespace

std::filesystem::path embeddedFile(const ShopData& data) {
    return (data.folder.empty() ? host::dataFolder() : host::find(data.folder)) / "Quorvis.db";
}

ShopData stationData() {
    const Dct& d = *dct;
    ShopData data{{d.server_mysql, d.database_mysql, d.user_mysql, d.password_mysql, d.driver_mysql, d.port_mysql},
                  std::string(qv::clip(glo->rutadatos.str())),
                  {},
                  host::programFolder()};
    // Clipping has to come before openShop tests the values for being empty, since a single value
    // that is not empty turns the choice from file to server.
    for (const Setting& setting : settings) {
        std::string& value = data.server.*setting.value;
        value = qv::clip(value);
    }
    if (glo->impelectronica && d.sqlservercr == 1)
        data.invoices = {d.servercr, d.databasecr, d.usercr, d.passwordcr, d.drivercr, d.portcr};
    data.certificate = stationSetting("certificado");
    data.invoicesCertificate = stationFile().get("Factura Electronica", "Certificado");
    return data;
}

Opened openShop(qv::Session& session, const ShopData& data, const Opening& talk) {
    if (const std::string missing = missingSettings(data.server); !missing.empty() && !embedded(data))
        return {Opened::incomplete, "En la configuración de la estación faltan datos de conexión: " + missing + "."};
    // The fingerprints are registered before the first connection to either server is tried.
    if (!data.certificate.empty()) qv::knowServer(data.server, data.certificate);
    if (data.invoices && !data.invoicesCertificate.empty()) qv::knowServer(*data.invoices, data.invoicesCertificate);
    try {
        auto business = connectFirst(data, talk);
        // When bringUpToDate returns true, a new connection is opened and then replaces the one
        // that did the work.
        if (bringUpToDate(*business, data, talk)) business = connect(data);
        useStores(session, data, std::move(business), talk);
    } catch (const NotAllowed& refusal) {
        // This handler stands ahead of the general one, so a denied permission gets its own result
        // and is not logged as an error.
        return {Opened::notAllowed, refusal.what()};
    } catch (const std::exception& error) {
        qv::logError("openShop", error);
        return {Opened::refused, error.what()};
    }
    // The data is captured by value because a report may connect long after the caller's object is
    // gone. This way skips connectFirst and bringUpToDate, so a report neither creates nor
    // upgrades the shop's database.
    session.connect = [data](qv::Session& own) { useStores(own, data, connectPatiently(data)); };
    return {};
}

}  // namespace shop
