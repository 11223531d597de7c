#pragma once
#include <list>
#include <string_view>
#include <unordered_map>

#include "runtime/store/bound_sql.h"
#include "runtime/store/connection.h"

namespace qv {

struct Record;

/**
 * Writes of one row each that wait for the next block of statements, to reach the server in its round trip. Whatever else
 * is sent before that is preceded by them.
 */
struct HeldWrites {
    bool holding = false;  // new writes wait
    bool failed = false;   // a block did, and its transaction is repeated with single statements to tell why
    std::list<BoundSql> writes;
};

/** The common part of all connections: the cache of statements and the state of the transaction. */
class Link : public Connection {
  public:
    Statement& prepared(const std::string& sql) override;
    Statement& preparedAnew(const std::string& sql) override;
    void execute(const std::string& sql) override;
    void begin() override;
    void commit() override;
    void rollback() noexcept override;
    /** Null: the database does not run "BEGIN NOT ATOMIC …; …; END", several statements in one round trip. */
    virtual HeldWrites* heldWrites() { return nullptr; }
    virtual void allowLongAnswers(bool /*allowed*/) {}

  protected:
    virtual std::unique_ptr<Statement> prepare(const std::string& sql) = 0;
    virtual void send(const std::string& sql) = 0;
    virtual const char* beginning() const = 0;
    /** Throws when the open transaction has been lost. It is called before every statement. */
    void expectUsable() const;
    void ran(bool writes) {
        if (transaction_ && writes) ++transaction_->writes;
    }
    /** Notes that the database may have undone the transaction. Nothing runs until it is rolled back here as well. */
    void broken(const DbError& why);

    struct Kept {
        std::string sql;
        std::unique_ptr<Statement> statement;
    };
    std::list<Kept> kept_;  // the latest used first

  private:
    std::unordered_map<std::string_view, std::list<Kept>::iterator> index_;
    std::unique_ptr<DbError> broken_;
};

/** Notes a row that the open transaction has added: it will tell whether a commit without an answer arrived. */
void noteAdded(const Connection& connection, const Record& record, std::int64_t rid);
/** Notes that the transaction went on to change that row, or to delete it. Other rows do not matter. */
void noteChanged(const Connection& connection, const Record& record, std::span<const int> columns);
void noteRemoved(const Connection& connection, const Record& record);

/** A text or an amount that is too large for its column is refused on every database, before anything is written. */
void checkWidth(const Variable& value);
[[noreturn]] void refuseAmount(const Variable& value);
/** The general message for a kind of failure, for when nothing more specific is known. */
std::string usualText(Fail kind);

}  // namespace qv
