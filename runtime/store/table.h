#pragma once
#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "runtime/values/variable.h"

namespace qv {

struct Table;

/** One allowed value of a field, with the text that users see for it. */
struct Choice {
    const char* value;
    const char* text;
};

/** What a field accepts. A range when low < high, a list, or the values that another table holds. */
struct Check {
    double low = 0, high = 0;
    std::span<const Choice> choices = {};
    const char* table = nullptr;  // by its name, since tables name each other
    const char* field = nullptr;
};

struct Column {
    enum Flag : std::uint8_t {
        padded = 1,   // a peer reads it with its trailing blanks
        now = 2,      // the time at which the row is written, as the station tells it
        counted = 4,  // the database numbers the row, and this column is its identity
        ours = 8,     // unknown to the other programs that use the table
        secret = 16,  // no formula or print format can name it
    };
    const char* name;
    Kind kind;
    short width, places;
    unsigned offset;  // of the field in its record
    std::uint8_t flags = 0;
    const char* caption = "";
    const char* title = "";         // a short one for lists; empty = the caption
    const char* picture = "";       // empty = the usual one of the kind
    const char* initial = nullptr;  // what a new row gets; null = 0 or empty
    const Check* check = nullptr;
    const char* from = nullptr;  // the field it is a copy of: "PAR:MONEDA"
};

struct KeyPart {
    short column;
    bool descending = false;
};

struct Key {
    const char* name;
    std::span<const KeyPart> parts;
    bool unique = false, primary = false;
    bool full = false;  // keeps rows whose fields are all empty; other keys leave them out
    const char* description = "";
};

/** A relation: what happens to another table's rows when a row changes its linking fields or is deleted. */
struct Rule {
    enum Action : std::uint8_t { none, restrict, cascade };
    struct Link {
        short own;          // column here
        const char* field;  // and there
    };
    const char* child;
    std::span<const Link> links;
    Action change, remove;
    const char* when = nullptr;  // "TIPREG=1": only for such rows
};

enum class Place : std::uint8_t { business, invoices, work, station, none };  // none: only in memory

struct Record;

/** A further name and prefix, for formulas that see several records of one table at once. */
struct Alias {
    const char* name;
    const char* prefix;
};

struct Table {
    const char* name;    // ProCliML; in capitals the name used everywhere
    const char* prefix;  // PRO
    const char* stored;  // name in the database
    Place place;
    std::span<const Column> columns;
    std::span<const Key> keys;
    std::span<const Rule> rules;
    std::unique_ptr<Record> (*make)();
    std::span<const Alias> aliases = {};

    int column(std::string_view name) const;  // -1: no such column; letter case free
    const Key* key(std::string_view name) const;
    const Key* primary() const;
};

/** Names a key of the record it is used with: get(pro, ProCliML::keypro03). */
struct KeyNo {
    short index = -1;  // -1: the primary key
};

/** A row in memory. The record types of the tables derive from it; their fields are plain members. */
struct Record {
    virtual ~Record();
    const Table& table() const { return *table_; }
    /** The prefix by which formulas name this record's fields: the table's, or an alias as in CpdocuML acp("ACP"). */
    const char* prefix() const { return prefix_ ? prefix_ : table_->prefix; }
    Variable field(int column) const;
    Variable field(std::string_view name) const;
    /** The column that this variable is a field of, or -1. */
    int columnOf(const void* place) const;
    void clear();  // 0 and empty in every field
    void prime();  // a new row: cleared, then the defaults

    std::int64_t rid = 0;  // identity of the stored row, 0 = none

  protected:
    explicit Record(const Table& table);
    Record(const Record&);
    Record& operator=(const Record&);  // the prefix stays
    const char* prefix_ = nullptr;

  private:
    friend struct RecordAccess;  // the store
    const Table* table_;
    struct Stored;  // the row as it was read: an update writes what differs
    std::unique_ptr<Stored> stored_;
};

/** What the store notes in a record beside its fields. */
struct RecordAccess {
    /** Notes that the record now holds this stored row. */
    static void loaded(Record& record, std::int64_t rid);
    /** Notes that the record was written. If the transaction is undone, the record counts as unwritten again. */
    static void written(Record& record, std::int64_t rid, const std::shared_ptr<struct Transaction>& transaction,
                        std::span<const int> columns = {});  // only these; otherwise all
    static void forget(Record& record);
    /** Whether a field differs from the row as it was read; always for a new row. */
    static bool changed(Record& record, int column);
    /** The value that the field had when the row was read. */
    static Value before(Record& record, int column);
    static bool stored(Record& record);

  private:
    static void settle(Record& record);
};

/** Copies the fields that both records have under the same name. */
void copyFields(const Record& from, Record& to);

/** Registers a library's tables. They are found by name and prefix, and by those of their aliases. */
void addTables(std::span<const Table* const> tables);
const Table* findTable(std::string_view name);
const Table* findPrefix(std::string_view prefix);
std::span<const Table* const> allTables();

}  // namespace qv
