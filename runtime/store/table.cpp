/*
 * Reaches the fields of a record through the column offsets of its table, and keeps beside them a
 * packed copy of the stored row. loaded and written make that copy, and changed and before read it
 * back to compare a field or return its old value. A write within a transaction also saves the
 * earlier copy, which settle puts back once the transaction is undone, so the store's questions go
 * through settle first. Columns, keys and registered tables are found here by name, whatever the
 * letter case.
 */
#include "runtime/store/table.h"

#include <algorithm>
#include <cctype>
#include <cstring>
#include <unordered_map>
#include <utility>
#include <vector>

#include "runtime/store/connection.h"
#include "runtime/store/rows.h"
#include "runtime/store/sizes.h"

namespace qv {
namespace {

struct Register {
    std::vector<const Table*> tables;
    std::unordered_map<std::string, const Table*> names, prefixes;
};

Register& tablesOfAll() {
    static Register all;
    return all;
}

const Table* findIn(const std::unordered_map<std::string, const Table*>& index, std::string_view name) {
    const auto found = index.find(upper(name));
    return found == index.end() ? nullptr : found->second;
}

// Characters match when equal, or when the left one is a letter and only bit 0x20 differs: 'P'
// (0x50) and 'p' (0x70). The letter test keeps '[' (0x5B) and '{' (0x7B) apart.
bool same(std::string_view a, std::string_view b) {
    return a.size() == b.size() && std::equal(a.begin(), a.end(), b.begin(), [](char x, char y) {
               return x == y || (std::isalpha(static_cast<unsigned char>(x)) && (x ^ y) == 0x20);
           });
}

// Only for kinds without a fixed size, where bytesOf gives 0: the memory at the offset is read as
// a std::string.
const std::string& text(const Record& record, const Column& column) {
    return *reinterpret_cast<const std::string*>(reinterpret_cast<const char*>(&record) + column.offset);
}

std::string_view bytes(const Record& record, const Column& column) {
    if (const std::size_t size = bytesOf(column.kind))
        return {reinterpret_cast<const char*>(&record) + column.offset, size};
    return clip(text(record, column));
}

// Must produce the same layout as pack, since Unpacked reads the results of both: a length of four
// bytes before a text, nothing before a number.
void append(std::string& all, const Column& column, std::string_view bytes) {
    const auto size = static_cast<std::uint32_t>(bytes.size());
    if (!bytesOf(column.kind)) all.append(reinterpret_cast<const char*>(&size), sizeof size);
    all.append(bytes);
}

/** What a field takes at most when it is packed. */
std::size_t packedSize(const Record& record, const Column& column) {
    const std::size_t size = bytesOf(column.kind);
    return size ? size : sizeof(std::uint32_t) + text(record, column).size();
}

/**
 * Packs all fields one after another: numbers as they lie in memory, texts with their length before them. Each row of a
 * list or report comes through here, so numbers that are neighbours are copied together.
 */
void pack(const Record& record, std::string& all) {
    const std::span<const Column> columns = record.table().columns;
    // The sum counts texts before clipping, so it is an upper bound and put needs no check. The
    // last resize drops what clipping saved.
    std::size_t most = 0;
    for (const Column& column : columns) most += packedSize(record, column);
    all.resize(most);
    char* to = all.data();
    const auto put = [&to](const void* from, std::size_t size) {
        std::memcpy(to, from, size);
        to += size;
    };
    for (auto column = columns.begin(); column != columns.end();) {
        // A run grows while the next number starts where the last one ended: 4 bytes at offset 8
        // and 2 at offset 12 become one copy of 6. A gap or a text ends it, so padding is not
        // packed. At a text the run is empty and end stays equal to first.
        const std::size_t first = column->offset;
        std::size_t end = first;
        for (; column != columns.end() && column->offset == end && bytesOf(column->kind); ++column)
            end += bytesOf(column->kind);
        if (end > first) {
            put(reinterpret_cast<const char*>(&record) + first, end - first);
            continue;
        }
        const std::string_view words = clip(text(record, *column++));
        const auto length = static_cast<std::uint32_t>(words.size());
        put(&length, sizeof length);
        put(words.data(), words.size());
    }
    all.resize(static_cast<std::size_t>(to - all.data()));
}

/** Reads packed fields one after another. */
class Unpacked {
  public:
    explicit Unpacked(std::string_view all) : rest_(all) {}
    // The packed string does not say what it holds, so columns must be asked for in table order
    // with none skipped. The result points into that string.
    std::string_view next(const Column& column) {
        std::size_t size = bytesOf(column.kind);
        if (!size) {
            std::uint32_t length;
            std::memcpy(&length, rest_.data(), sizeof length);
            rest_.remove_prefix(sizeof length);
            size = length;
        }
        const std::string_view field = rest_.substr(0, size);
        rest_.remove_prefix(size);
        return field;
    }

  private:
    std::string_view rest_;
};

}  // namespace

int Table::column(std::string_view wanted) const {
    if (wanted.empty()) return -1;
    for (std::size_t i = 0; i < columns.size(); ++i) {
        const char* const name = columns[i].name;
        const bool maybe = ((*name ^ wanted.front()) & ~0x20) == 0;  // the first letters, whatever their case
        if (maybe && same(name, wanted)) return static_cast<int>(i);
    }
    return -1;
}

const Key* Table::key(std::string_view wanted) const {
    for (const Key& key : keys)
        if (same(key.name, wanted)) return &key;
    return nullptr;
}

const Key* Table::primary() const {
    for (const Key& key : keys)
        if (key.primary) return &key;
    return nullptr;
}

// The packed row behind rid. fields is empty when no row is stored, and the two Before members
// count only while transaction is set.
struct Record::Stored {
    std::string fields;
    std::int64_t rid = 0;
    // What holds again when the transaction is undone in which the record was written.
    std::shared_ptr<Transaction> transaction;
    std::string fieldsBefore;
    std::int64_t ridBefore = 0;
};

Record::Record(const Table& table) : table_(&table) {}
Record::~Record() = default;

// The copy gets its own Stored, so a later write through one record leaves the other alone. The
// transaction is shared, and each record settles it for itself.
Record::Record(const Record& other)
    : rid(other.rid),
      prefix_(other.prefix_),
      table_(other.table_),
      stored_(other.stored_ ? std::make_unique<Stored>(*other.stored_) : nullptr) {}

Record& Record::operator=(const Record& other) {
    if (this == &other) return *this;
    rid = other.rid;
    // table_ stays as it is, like the prefix, so both sides must be records of one table.
    stored_ = other.stored_ ? std::make_unique<Stored>(*other.stored_) : nullptr;
    return *this;
}

// An index out of range, such as the -1 for an unknown name, gives an empty Variable, which
// copyFields tests for. Even a const record yields a variable that can write.
Variable Record::field(int column) const {
    if (column < 0 || static_cast<std::size_t>(column) >= table_->columns.size()) return {};
    const Column& c = table_->columns[static_cast<std::size_t>(column)];
    return {c.kind, c.width, c.places, reinterpret_cast<char*>(const_cast<Record*>(this)) + c.offset};
}

Variable Record::field(std::string_view name) const { return field(table_->column(name)); }

int Record::columnOf(const void* place) const {
    const auto offset = static_cast<const char*>(place) - reinterpret_cast<const char*>(this);
    for (std::size_t i = 0; i < table_->columns.size(); ++i)
        if (table_->columns[i].offset == offset) return static_cast<int>(i);
    return -1;
}

void Record::clear() {
    for (std::size_t i = 0; i < table_->columns.size(); ++i) field(static_cast<int>(i)).clear();
    RecordAccess::forget(*this);
}

void Record::prime() {
    clear();
    for (std::size_t i = 0; i < table_->columns.size(); ++i)
        if (const char* initial = table_->columns[i].initial) field(static_cast<int>(i)).write(Value(initial));
}

// Both records must belong to one table, because b is read at the offsets of a's column.
bool rows::sameField(const Record& a, const Record& b, int column) {
    const Column& c = a.table().columns[static_cast<std::size_t>(column)];
    return bytes(a, c) == bytes(b, c);
}

void RecordAccess::loaded(Record& record, std::int64_t rid) {
    if (!record.stored_) record.stored_ = std::make_unique<Record::Stored>();
    record.rid = record.stored_->rid = rid;
    record.stored_->transaction.reset();
    pack(record, record.stored_->fields);
}

void RecordAccess::written(Record& record, std::int64_t rid, const std::shared_ptr<Transaction>& transaction,
                           std::span<const int> columns) {
    // Without this, the fields of a write undone meanwhile would be taken as the old ones below.
    settle(record);
    if (!record.stored_) record.stored_ = std::make_unique<Record::Stored>();
    Record::Stored& stored = *record.stored_;
    // Moved out because stored.fields is built anew while Unpacked still points into the old
    // string.
    const std::string old = std::exchange(stored.fields, {});
    // Only the first write in a transaction saves the state before it. When a new record is
    // inserted as rid 5 and then updated, an undo leads back to rid 0 and no fields, not to the
    // inserted row.
    if (transaction && stored.transaction != transaction) {
        stored.transaction = transaction;
        stored.fieldsBefore = old;
        stored.ridBefore = stored.rid;
    }
    record.rid = stored.rid = rid;
    // With rid 0 the fields stay empty and the record counts as new, but an undo can still bring
    // back fieldsBefore.
    if (!rid) return;
    if (columns.empty() || old.empty()) return pack(record, stored.fields);
    Unpacked before(old);
    int number = 0;
    for (const Column& column : record.table().columns) {
        const std::string_view kept = before.next(column);
        // A field changed in memory but missing from columns keeps its old bytes, so changed still
        // reports it. next has to run for fresh columns too, or the following ones would be read
        // from the wrong place.
        const bool fresh = std::find(columns.begin(), columns.end(), number++) != columns.end();
        append(stored.fields, column, fresh ? bytes(record, column) : kept);
    }
}

void RecordAccess::forget(Record& record) {
    record.rid = 0;
    record.stored_.reset();
}

// Records are not told of an undo; they find out here, when next asked. Only rid and the packed
// copy go back, while the fields in memory keep their present values.
void RecordAccess::settle(Record& record) {
    Record::Stored* stored = record.stored_.get();
    if (!stored || !stored->transaction || stored->transaction->end == Transaction::open) return;
    if (stored->transaction->end == Transaction::undone) {
        stored->fields = std::move(stored->fieldsBefore);
        record.rid = stored->rid = stored->ridBefore;
    }
    stored->transaction.reset();
}

bool RecordAccess::stored(Record& record) {
    settle(record);
    return record.rid && record.stored_ && record.stored_->rid == record.rid && !record.stored_->fields.empty();
}

bool RecordAccess::changed(Record& record, int column) {
    if (!stored(record)) return true;
    Unpacked before(record.stored_->fields);
    // Texts vary in length, so a column's place is known only after reading those before it.
    for (int i = 0; i < column; ++i) before.next(record.table().columns[static_cast<std::size_t>(i)]);
    const Column& c = record.table().columns[static_cast<std::size_t>(column)];
    return bytes(record, c) != before.next(c);
}

Value RecordAccess::before(Record& record, int wanted) {
    if (!stored(record)) return {};
    Unpacked all(record.stored_->fields);
    std::string_view field;
    for (int column = 0; column <= wanted; ++column)
        field = all.next(record.table().columns[static_cast<std::size_t>(column)]);
    Variable place = record.field(wanted);
    if (place.isText()) return field;
    // A packed number can start at any address, so it is copied into an aligned buffer before it
    // is read as its kind.
    alignas(Wide) char number[sizeof(Wide)];
    std::memcpy(number, field.data(), field.size());
    place.data = number;
    return place.read();
}

void copyFields(const Record& from, Record& to) {
    if (&from.table() == &to.table()) {
        for (int i = 0; i < static_cast<int>(to.table().columns.size()); ++i) to.field(i).write(from.field(i).read());
        return;
    }
    for (std::size_t i = 0; i < to.table().columns.size(); ++i)
        if (const Variable source = from.field(to.table().columns[i].name))
            to.field(static_cast<int>(i)).write(source.read());
}

void addTables(std::span<const Table* const> tables) {
    Register& all = tablesOfAll();
    for (const Table* table : tables) {
        all.tables.push_back(table);
        // emplace keeps the first entry, so a second table with a name already taken is listed in
        // tables but not found by that name. Only pointers are stored: the tables must outlive the
        // register's use.
        all.names.emplace(upper(table->name), table);
        all.prefixes.emplace(upper(table->prefix), table);
        for (const Alias& alias : table->aliases) {
            all.names.emplace(upper(alias.name), table);
            all.prefixes.emplace(upper(alias.prefix), table);
        }
    }
}

const Table* findTable(std::string_view name) { return findIn(tablesOfAll().names, name); }
const Table* findPrefix(std::string_view prefix) { return findIn(tablesOfAll().prefixes, prefix); }
// A later addTables can move the vector's memory, so the span must not be held across one.
std::span<const Table* const> allTables() { return tablesOfAll().tables; }

}  // namespace qv
