#pragma once
#include <gtest/gtest.h>

#include "runtime/store/records.h"
#include "runtime/store/schema.h"
#include "tests/support/mariadb.h"

/** An article with a field of every kind, and tables that hang on it. */
struct Articulo : qv::Record {
    qv::Text<10> codigo;
    qv::Text<50> nombre;
    qv::Text<4000> nota;
    qv::Text<8> barra;    // a peer reads it with its blanks
    qv::Text<12> serial;  // unique when there is one
    bool activo = false;
    std::uint8_t tipo = 0;
    std::int16_t orden = 0;
    std::int32_t veces = 0;
    double factor = 0;
    qv::Decimal<2, 17> precio;
    qv::Decimal<5, 23> exacto;
    qv::Decimal<0, 17> puntos;
    qv::Date desde;
    qv::Time hora;

    static constexpr qv::KeyNo porCodigo{0}, porNombre{1}, porTipo{2}, porSerial{3};
    Articulo();
};

/** Moves with its article. */
struct Movimiento : qv::Record {
    std::int32_t numero = 0;  // given by the database
    qv::Text<10> codigo;
    qv::Decimal<3, 17> cantidad;
    qv::Text<19> registro;  // when it was written

    static constexpr qv::KeyNo porNumero{0}, porCodigo{1};
    Movimiento();
};

/** Protects its article. */
struct Reserva : qv::Record {
    qv::Text<10> codigo;
    std::uint8_t tipo = 0;

    static constexpr qv::KeyNo porCodigo{0};
    Reserva();
};

/** Hangs on a movement, and on the code of its article. */
struct Detalle : qv::Record {
    std::int32_t numero = 0;
    qv::Text<10> codigo;
    qv::Text<20> texto;

    static constexpr qv::KeyNo porNumero{0};
    Detalle();
};

/** An empty database with these tables, open for this thread; every test runs on each kind. */
class OnEachDatabase : public testing::TestWithParam<qv::Dialect> {
  protected:
    OnEachDatabase();
    ~OnEachDatabase() override { qv::useStores(nullptr); }

    /** MySQL, which puts Ñ among the N: none of its orders that tell A from Á does otherwise. */
    bool mixesEnye() const;

    tests::Database database{GetParam()};
    std::unique_ptr<qv::Connection> connection = database.open();
    qv::Stores mine;
};

/** Another station: a connection of its own while it lives. */
class Station {
  public:
    explicit Station(const tests::Database& database) : connection(database.open()), before(qv::useStores(&mine)) {
        mine.business = connection.get();
    }
    ~Station() { qv::useStores(before); }

  private:
    std::unique_ptr<qv::Connection> connection;
    qv::Stores mine;
    qv::Stores* before;
};

Articulo articulo(const char* codigo, const char* nombre = "", int tipo = 0, int veces = 0);

template <class Work>
qv::Fail failureOf(Work work, std::string* text = nullptr) {
    try {
        work();
    } catch (const qv::DbError& error) {
        if (text) *text = error.what();
        return error.kind;
    }
    ADD_FAILURE() << "nothing failed";
    return qv::Fail::other;
}

#define ON_EACH_DATABASE(name)                                                                   \
    INSTANTIATE_TEST_SUITE_P(, name, testing::Values(qv::Dialect::sqlite, qv::Dialect::mariadb), \
                             [](const auto& of) { return of.param == qv::Dialect::sqlite ? "SQLite" : "MariaDB"; })
