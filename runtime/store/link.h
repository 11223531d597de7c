#pragma once
#include <list>
#include <string_view>
#include <unordered_map>

#include "runtime/store/connection.h"

namespace qv {

/** What the connections to all databases share: the statements that are kept, and how a transaction stands. */
class Link : public Connection {
  public:
    Statement& prepared(const std::string& sql) override;
    Statement& preparedAnew(const std::string& sql) override;
    void execute(const std::string& sql) override;
    void begin() override;
    void commit() override;
    void rollback() noexcept override;

  protected:
    virtual std::unique_ptr<Statement> prepare(const std::string& sql) = 0;
    virtual void send(const std::string& sql) = 0;
    virtual const char* beginning() const = 0;
    /** Before anything runs: throws when the transaction is gone already. */
    void expectUsable() const;
    void ran(bool writes) {
        if (transaction_ && writes) ++transaction_->writes;
    }
    /** The transaction is undone by the database: nothing may run until it is rolled back here as well. */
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

/** A text or an amount that is too large for its column is refused on every database, before anything is written. */
void checkWidth(const Variable& value);
[[noreturn]] void refuseAmount(const Variable& value);
/** What users read when nothing better is known about a failure. */
std::string usualText(Fail kind);

}  // namespace qv
