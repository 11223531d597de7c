#include "tests/stories/new_shop.h"

#include <atomic>
#include <chrono>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <tuple>

#include "data/company/session.h"
#include "data/company/station.h"
#include "data/database/open.h"
#include "data/documents/kinds.h"
#include "data/tables/bancos.h"
#include "data/tables/cuentas.h"
#include "data/tables/propro.h"
#include "data/users/passwords.h"
#include "data/users/rights.h"
#include "data/users/store.h"
#include "mainprog/frame.h"
#include "mainprog/libraries.h"
#include "mainprog/opening.h"
#include "runtime/host/folders.h"
#include "runtime/session.h"
#include "runtime/store/records.h"
#include "tests/support/shop.h"
#include "tests/system/system.h"

namespace fs = std::filesystem;
using namespace shop;

namespace {

const qv::Date firstDay(2026, 3, 10);
constexpr std::time_t firstNoon = 1'773'162'000;
std::atomic<std::time_t> daysPassed = 0;

}  // namespace

/** Takes the place of the system's clock for all libraries of this process. */
extern "C" std::time_t time(std::time_t* copy) noexcept {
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
    for (const auto& [code, price, vat] : {std::tuple("CABLE", "3.33", 16),
                                           {"PINTURA", "19.99", 8},
                                           {"LICOR", "250.45", 31},
                                           {"SEMILLA", "7.77", 0},
                                           {"TV", "100", 16},
                                           {"KIT", "30", 16}}) {
        InventML inv = Shop::product(code, qv::Number::of(price), 0, vat);
        inv.precio2 = inv.precio3 = inv.precio1;
        inv.exento = !vat;
        inv.usaserial = inv.codpro == "TV";
        inv.procompuesto = inv.codpro == "KIT";
        qv::insert(inv);
    }
    for (const auto& [part, pieces] : {std::pair("CABLE", 2), {"PINTURA", 1}}) {
        ProPro rpp;
        rpp.codpro = "KIT", rpp.codpropro = part, rpp.cantidad = pieces;
        qv::insert(rpp);
    }
    for (const auto& [code, kind] :
         {std::pair("ANA", "Consumidor Final"), {"OBRAS", "Contribuyente"}, {"EMBAJADA", "Exento"}}) {
        ProCliML pro;
        pro.prime();
        pro.tipreg = docSide::customer;
        pro.codigo = pro.nombre = code;
        pro.tipocli = kind;
        pro.codven = "V1", pro.precio = 1;
        pro.percredito = true, pro.diascre = 30;
        pro.pormaxdesglo = pro.pormaxdespar = 50;
        qv::insert(pro);
    }
}

}  // namespace tests
