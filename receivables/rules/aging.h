#pragma once
#include <cstdint>
#include <vector>

#include "data/money.h"
#include "data/tables/tempvencidos.h"

/** Who owes what since when: the rows of the collection scheduler and of the messages about balances. */
namespace shop::receivables {

/** Which open documents to take. An empty code or date sets no limit. */
struct AgingFilter {
    bool restart = false;  // the rows are read again; if false, the fields below are ignored
    bool bySeller = false;
    qv::Text<25> fromCustomer;
    qv::Text<15> seller;
    enum By : std::uint8_t { byAge = 1, byDate = 2 };
    std::uint8_t by = byAge;
    bool allAges = true;
    std::uint8_t age = 0;  // as sales::ageOf counts
    qv::Date dueFrom, dueUntil;
    bool summarised = false;  // one row for each customer
};

struct AgedBalance {
    qv::Text<19> control;
    qv::Text<25> codigo;
    qv::Text<60> nombre;
    qv::Text<10> tiptran;
    qv::Text<30> numref;
    qv::Text<15> codven;
    qv::Date fecemis, fecvenc;
    std::int32_t diasven = 0;  // days past the due date
    std::uint8_t age = 0;
    bool contelefono = false;
    Money montosal;
    Money montoabono;  // to be collected
    Money remaining;   // the balance after that
    Money byAge[6];

    void collect(const qv::Number& amount);
};

/** The open documents that pass the filter, sorted by customer; the largest balance of each customer comes first. */
std::vector<AgedBalance> agedBalances(const AgingFilter& filter, qv::Date today);

/** The rows of the collection scheduler, and which of them the clerk has marked. A mark is a row's number, from 1 on. */
struct Schedule {
    std::vector<AgedBalance> rows;
    std::vector<std::int64_t> marks;

    Money toCollect() const;
    /** An amount marks the row, and 0 takes its mark away. */
    void setAmount(std::size_t row, const qv::Number& amount);
    /** The rows as the printed schedule reads them. */
    std::vector<TEMPVENCIDOS> printed() const;
};

}  // namespace shop::receivables
