/*
 * Runs the program's own start in a test process, with a clock that the test controls. MainProgram
 * prepares an empty folder and the libraries once per process; after that, each NewShop writes its
 * settings, loads them and opens a shop in a folder of its own or on a MariaDB server. signIn()
 * then chooses the user and the working day, which is separate from the clock that setClock()
 * moves. The session, `glo` and `dct` are shared by the whole process, so shops are used one after
 * another.
 */
#include "tests/stories/new_shop.h"

#include <atomic>
#include <chrono>
#include <ctime>
#include <filesystem>
#include <fstream>

#include "data/company/session.h"
#include "data/company/station.h"
#include "data/database/open.h"
#include "data/tables/bancos.h"
#include "data/tables/cuentas.h"
#include "data/users/passwords.h"
#include "data/users/rights.h"
#include "data/users/store.h"
#include "mainprog/frame.h"
#include "mainprog/libraries.h"
#include "mainprog/opening.h"
#include "runtime/host/folders.h"
#include "runtime/session.h"
#include "runtime/store/records.h"
#include "tests/support/hardware_store.h"
#include "tests/system/system.h"

namespace fs = std::filesystem;
using namespace shop;

namespace {

const qv::Date firstDay(2026, 3, 10);
// 17:00 UTC on `firstDay`, which is noon five hours behind UTC. Both constants must name the same
// day, because setClock() counts from `firstDay`.
constexpr std::time_t firstNoon = 1'773'162'000;
std::atomic<std::time_t> daysPassed = 0;

}  // namespace

/** Takes the place of the system's clock for all libraries of this process. */
extern "C" std::time_t time(std::time_t* copy) noexcept {
    // The first call starts the count. Setting 12 March makes `daysPassed` 2 and adds 172,800
    // seconds; the seconds that have run since go on counting.
    static const auto begun = std::chrono::steady_clock::now();
    const auto running = (std::chrono::steady_clock::now() - begun) / std::chrono::seconds(1);
    const std::time_t now = firstNoon + daysPassed * 86'400 + running;
    if (copy) *copy = now;
    return now;
}

namespace tests {

void setClock(qv::Date day) { daysPassed = day - firstDay; }

void MainProgram::SetUp() {
    const Database first(qv::Dialect::mariadb);  // starts the server while its program is still found
    const fs::path folder = host::executableFolder().parent_path() / "home" / folder_;
    fs::remove_all(folder);
    host::useFolder(folder);
    fs::current_path(host::programFolder());
    setVariable("HOME", folder.string());
    setVariable("PATH", folder.string());
    mainprog::startLibraries();
    mainprog::registerFrame();
}

void MainProgram::TearDown() { mainprog::endLibraries(); }

NewShop::NewShop(qv::Dialect dialect, const std::string& settings) {
    static int shops = 0;
    glo->prime(), dct->prime();
    // The stream is a temporary and closes at the end of this statement, so loadStation() finds
    // the complete file.
    std::ofstream(host::programFolder() / "Quorvis.ini") << "[Sistemas]\n" << settings;
    loadStation();
    ShopData data = stationData();
    data.station = host::programFolder() / ("shop" + std::to_string(++shops));
    fs::create_directories(data.station);
    if (dialect == qv::Dialect::mariadb)
        data.server = newServer();
    else
        data.folder = data.station.string();
    const Opened opened = openShop(qv::Session::current(), data);
    if (!opened) throw qv::Error(opened.message);
    mainprog::prepareWork();
}

// Clears the session's stores before the member `server_` is destroyed.
NewShop::~NewShop() { qv::Session::current().stores = {}; }

/** A station does not connect without a password. */
qv::Server NewShop::newServer() {
    qv::Server settings = server_.emplace(qv::Dialect::mariadb).server();
    const auto root = server_->open();
    root->execute("CREATE USER IF NOT EXISTS 'ventanas'@'%' IDENTIFIED BY 'secreto'");
    root->execute("GRANT ALL ON \"" + settings.database + "\".* TO 'ventanas'@'%'");
    settings.user = "ventanas", settings.password = "secreto";
    return settings;
}

void NewShop::signIn(qv::Date day, const std::string& code) {
    mainprog::prepareWork();
    // Fills `user`, from which the rights are loaded next.
    if (!findUser(code.empty() ? firstUser().code : code, user)) throw qv::Error("The shop has no user " + code);
    CargarPermisosUsuario(user);
    dct->fechaproceso = day;
}

void addGoodsAndCustomers() {
    Vendedores ven;
    ven.codven = "V1", ven.nombre = "Luis";
    qv::insert(ven);
    Bancos ban;
    ban.codigo = "B1", ban.nombre = "Banco Norte", ban.cuentacon = "BANCO";
    qv::insert(ban);
    Cuentas cue;
    cue.cuentacon = "CAJA", cue.nombre = "Caja general";
    qv::insert(cue);
    addHardwareStore();
}

}  // namespace tests
