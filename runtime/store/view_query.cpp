/*
 * Turns what a view was told into pieces of SQL and puts them together as statements. settle()
 * must run first: it picks the key that gives the order, collects the conditions into one filter
 * and notes which sources they touch. The statements then reuse these results, joining a source
 * just where something reads it or where it can multiply the rows. The same list of order parts
 * drives sorting, the comparison with a place and the values that a page keeps for its places, so
 * these three agree.
 */
#include "runtime/store/view_query.h"

#include <algorithm>

namespace qv {
namespace {

// A set of sources is held in 64 bits, so their numbers must stay below 64.
constexpr std::uint64_t bit(std::size_t source) { return std::uint64_t(1) << source; }
bool unique(const Key& key) { return key.unique || key.primary; }
std::string aliasOf(std::size_t source) { return "t" + std::to_string(source) + "."; }

}  // namespace

// ---- fields

Variable ViewQuery::variable(const Field& field) const {
    if (field.column == Field::identity) return {Kind::decimal, 19, 0, nullptr};
    if (field.column == Field::sum) return told_.summands[0];
    return told_.sources[field.source].record->field(field.column);
}

// The first source with the variable wins. An empty field means that it is a variable from
// outside, whose value is bound instead.
Field ViewQuery::fieldOf(const Variable& wanted) const {
    for (std::size_t i = 0; i < told_.sources.size(); ++i)
        if (const int column = told_.sources[i].record->columnOf(wanted.data); column >= 0) return {i, column};
    return {};
}

bool ViewQuery::fixed(int column) const {
    return std::any_of(told_.only.begin(), told_.only.end(),
                       [&](const ViewRows::Only& only) { return fieldOf(only.field) == Field{0, column}; });
}

// ---- the order

/** Whether a key, read forwards or backwards, yields the wanted order once the fixed columns are left out. */
bool ViewQuery::follow(const Key& candidate, const std::vector<Part>& wanted, std::vector<Part>& found,
                       int& same) const {
    // The first column that is not fixed settles the direction, and the others must agree with it.
    // For a wanted order of a descending, b ascending, a key of a ascending, b descending fits
    // when read backwards; one with both ascending does not.
    bool reversed = false;
    for (const KeyPart& part : candidate.parts) {
        // A fixed column has one value in all rows, so it cannot disturb the order. It is counted,
        // since more of them narrow the index further.
        if (fixed(part.column)) {
            ++same;
            continue;
        }
        if (found.size() < wanted.size()) {
            const Part& next = wanted[found.size()];
            const bool opposite = next.descending != part.descending;
            if (found.empty()) reversed = opposite;
            if (next.field != Field{0, part.column} || opposite != reversed) return false;
        }
        // Columns beyond the wanted ones are added too, in the direction of reading, so that the
        // parts describe the full order of the key.
        found.push_back({{0, part.column}, part.descending != reversed});
    }
    return found.size() >= wanted.size();
}

void ViewQuery::settleOrder() {
    index = nullptr;
    parts.clear();
    int most = -1, same = 0;
    // Without sorts, the key that was named gives the order, or else the primary one.
    if (told_.sorts.empty()) {
        index = told_.key.index < 0 ? table().primary() : &table().keys[static_cast<std::size_t>(told_.key.index)];
        if (index) follow(*index, {}, parts, same);
    }
    // Sorting by a fixed column of the main record changes nothing, and leaving it out lets more
    // keys fit.
    for (const View::Sort& sort : told_.sorts)
        if (const Field field = fieldOf(sort.field); field && (field.source || !fixed(field.column)))
            parts.push_back({field, sort.descending});
    // The sum replaces the first sort. As no key has such a column, the order then has to be
    // sorted.
    if (!told_.summands.empty() && !parts.empty()) parts[0].field.column = Field::sum;
    const std::vector<Part> wanted = parts;
    for (const Key& key : table().keys) {
        std::vector<Part> found;
        // Other keys would hide the rows that have nothing in their fields.
        const bool complete = key.full || key.primary || !key.unique;
        // The key with the most fixed columns wins, and on a tie the earlier one. `same` starts
        // afresh for each key because follow() counts in it even when it fails.
        if (same = 0; told_.sorts.empty() || !complete || !follow(key, wanted, found, same) || same <= most) continue;
        most = same;
        index = &key;
        parts = std::move(found);
    }
    // Few rows may have a fixed value that begins another key: the server then knows which way is shorter.
    const bool otherMayLeaveFew =
        most == 0 && std::ranges::any_of(table().keys, [this](const Key& key) { return fixed(key.parts[0].column); });
    forced_ = otherMayLeaveFew ? nullptr : index;
    sorted = !index && !told_.sorts.empty();
    present_ = index && (unique(*index) || told_.sorts.empty());
    // Rows with equal values in all other parts need a last one that tells them apart, or a page
    // could not go on exactly behind a place.
    if (!index || !unique(*index)) parts.push_back({{0, Field::identity}, false});
}

// ---- the conditions

void ViewQuery::settle(Dialect dialect) {
    dialect_ = dialect;
    // The filter keeps variables taken from `values_`, so both are emptied together.
    filter_ = {};
    filtered_ = 0;
    searching = false;
    through_ = nullptr;
    values_.clear();
    rest.clear();
    read.clear();
    variables.clear();
    many.clear();
    names = told_.formulaNames();
    // Before the conditions, because the search for a key through a text looks at the order parts.
    settleOrder();
    for (std::size_t i = 1; i < told_.sources.size(); ++i) {
        // Without a unique key, one main row may meet several rows here. Such sources are joined
        // in every statement, and their identities become part of a page's places.
        if (const Key* key = linked(i); !key || !unique(*key)) many.push_back(i);
        for (const View::Link& link : told_.sources[i].links)
            if (!fieldOf(link.from)) variables.push_back(link.from);
    }
    for (const ViewRows::Only& only : told_.only) {
        equal(fieldOf(only.field), only.now());
        if (only.from && !fieldOf(only.from)) variables.push_back(only.from);
    }
    for (const auto& [slot, condition] : told_.conditions) satisfy(condition);
    for (const auto& [slot, condition] : told_.sqls) satisfySql(condition);
    for (const Variable& variable : read)
        if (!fieldOf(variable)) variables.push_back(variable);
    // Just for sorted results without a text search. Where a key gives the order, reading along it
    // already avoids the sort.
    if (sorted && !searching) through_ = byDays();
}

/**
 * The key of all fixed columns and then a date that a condition reads. Left to itself, MariaDB passes every row with
 * those values to find the few days.
 */
const Key* ViewQuery::byDays() const {
    // With one fixed column, a key of that column followed by a date fits if a condition reads
    // this date. Nothing fixed means no such key.
    const std::size_t same = told_.only.size();
    const auto isFixed = [this](const KeyPart& part) { return fixed(part.column); };
    for (const Key& key : table().keys) {
        if (!same || key.parts.size() <= same || !std::ranges::all_of(key.parts.first(same), isFixed)) continue;
        for (const Variable& variable : read)
            if (variable.kind == Kind::date && fieldOf(variable) == Field{0, key.parts[same].column}) return &key;
    }
    return nullptr;
}

void ViewQuery::equal(const Field& field, const Value& value) {
    if (!field) throw DbError(Fail::other, "La lista no tiene el campo que debe ser igual para todos sus registros.");
    // Compared in the same form as the order, so that the index of a key can serve the equality.
    if (!filter_.text.empty()) filter_ += " AND ";
    filter_ += ordered(field) + "=";
    bind(filter_, field, value);
    filtered_ |= bit(field.source);
}

void ViewQuery::satisfy(const std::string& condition) {
    const Expression expression = compiled(condition, names);
    addRead(expression, names, read);
    // For each variable, tells sqlOf whether it is a column and how to write it. Noting the source
    // here makes sure that it is joined wherever the filter is used.
    SqlCondition sql = sqlOf(expression, names, dialect_, [&](const Variable& variable, SqlColumn& column) {
        const Field field = fieldOf(variable);
        if (!field) return false;
        filtered_ |= bit(field.source);
        column = {plain(field), "", variable.kind, variable.width, variable.places};
        if (sql::keyed(table(field.source), field.column)) column.sortKey = ordered(field);
        if (!field.source && !column.sortKey.empty())
            column.search = among(), column.searched = sql::ordered(table(), field.column, dialect_);
        return true;
    });
    // Each condition gets its own parentheses, so that an OR inside it does not reach over the AND
    // between them.
    if (!sql.text.empty()) filter_ += (filter_.text.empty() ? "(" : " AND (") + sql.text + ")";
    for (SqlValue& value : sql.values) {
        values_.push_back(std::move(value));
        filter_.values.push_back(values_.back().variable());
    }
    searching |= sql.search;
    // With several searches, the first that finds a key decides.
    if (const Field field = fieldOf(sql.searched); field && !field.source && !through_)
        through_ = searched(field.column, sql.inside);
    // What could not be put into SQL is collected here rather than dropped.
    rest.insert(rest.end(), sql.rest.begin(), sql.rest.end());
}

/** Begins the SQL by which SQLite finds rows through an index alone. */
std::string ViewQuery::among() const {
    const std::string id = sql::identity(table());
    return "t0." + id + " IN (SELECT " + id + " FROM " + sql::name(table()) + " WHERE ";
}

/**
 * The key whose index a search for a text looks through. Inside texts it has to read them all: in the wanted order nothing
 * is left to sort, and it ends with the last row that is needed.
 */
const Key* ViewQuery::searched(int column, bool inside) const {
    const Key* beginning = nullptr;  // with the text
    for (const Key& key : table().keys) {
        if (!beginning && key.parts[0].column == column) beginning = &key;
        // For an order by a and a search inside b, this is the key of exactly a and b: texts are
        // read from its index in the order of a.
        if (inside && !parts.empty() && parts[0].field == Field{0, key.parts[0].column} && key.parts.size() == 2 &&
            key.parts[1].column == column)
            return &key;
    }
    // Otherwise the first key that begins with the searched column, or none.
    return beginning;
}

// ---- the pieces

/** The SQL for a column's own value. A joined row that is missing counts as an empty one. */
std::string ViewQuery::plain(const Field& field) const {
    const Table& t = table(field.source);
    if (field.column == Field::identity) return aliasOf(field.source) + sql::identity(t);
    if (field.column == Field::sum) {
        std::string sum;
        // Two summands give a text such as (t0.x+t0.y), each with its own replacement for a
        // missing row.
        for (const Variable& summand : told_.summands) sum += (sum.empty() ? "(" : "+") + plain(fieldOf(summand));
        return sum + ")";
    }
    const std::string name =
        aliasOf(field.source) + sql::quotedName(t.columns[static_cast<std::size_t>(field.column)].name);
    if (!field.source) return name;
    // A LEFT JOIN yields NULL for a missing row, with which every comparison fails. The
    // replacement makes it behave like an empty text or a zero.
    return "COALESCE(" + name + (variable(field).isText() ? ",'')" : ",0)");
}

/** What a column is compared and ordered by: texts by the rules of Spanish on every database. */
std::string ViewQuery::ordered(const Field& field) const {
    const Table& t = table(field.source);
    // Numbers, identities and sums compare alike everywhere, so just texts in SQLite need a sort
    // key: a stored one where the column has it, else one computed in the statement.
    if (dialect_ != Dialect::sqlite || field.column < 0 || !variable(field).isText()) return plain(field);
    if (!sql::keyed(t, field.column)) return "SORTKEY(" + plain(field) + ")";
    const std::string key = sql::ordered(t, field.column, dialect_, aliasOf(field.source));
    return field.source ? "COALESCE(" + key + ",x'')" : key;
}

void ViewQuery::bind(BoundSql& query, const Field& field, const Value& value) const {
    const Variable like = variable(field);
    // A sum is no column of its own, so its value is bound in the form of the first summand.
    if (field.column == Field::sum) return bind(query, fieldOf(like), value);
    const bool text = like.isText(), plainly = text || field.column == Field::identity;
    // The counterpart of ordered(): if the column side is a sort key, the value has to become one
    // too, or the two would not be comparable.
    query += text && dialect_ == Dialect::sqlite ? "SORTKEY(?)"
             : plainly                           ? "?"
                                                 : sql::place(table(field.source), field.column, dialect_);
    query.bind(text ? Value(value.asText()) : value, like.kind, like.places);
}

/** The key by which the rows of a joined record are found: a unique one, or any that begins with a linked column. */
const Key* ViewQuery::linked(std::size_t source) const {
    const auto& links = told_.sources[source].links;
    const auto names = [&](const KeyPart& part) {
        return std::any_of(links.begin(), links.end(),
                           [&](const View::Link& link) { return fieldOf(link.joined) == Field{source, part.column}; });
    };
    const Key* found = nullptr;
    for (const Key& key : table(source).keys) {
        // All columns of the unique key must be linked, for with one left open several rows could
        // match. It wins at once over a key that is not unique.
        if (unique(key) && std::all_of(key.parts.begin(), key.parts.end(), names)) return &key;
        if (!found && !unique(key) && names(key.parts[0])) found = &key;
    }
    return found;
}

void ViewQuery::from(BoundSql& query, std::uint64_t used, const Key* leading) const {
    // These are joined even if nothing reads them, because they change the number of rows and a
    // count must agree with the pages.
    for (const std::size_t i : many) used |= bit(i);
    // From the last source to the first, so that needs add up: if source 2 is used and links from
    // source 1, source 1 is marked before its own turn comes.
    for (std::size_t i = told_.sources.size(); i-- > 1;)
        for (const View::Link& link : told_.sources[i].links)
            if (const Field field = fieldOf(link.from); field && (used & bit(i))) used |= bit(field.source);
    query += " FROM " + sql::name(table()) + " t0";
    if (leading) query += sql::hint(table(), *leading, dialect_);
    for (std::size_t i = 1; i < told_.sources.size(); ++i) {
        // Leaving out an unused source changes no row, since its unique key allows one match at
        // most.
        if (!(used & bit(i))) continue;
        query += " LEFT JOIN " + sql::name(table(i)) + " t" + std::to_string(i);
        const char* word = " ON ";
        for (const View::Link& link : told_.sources[i].links) {
            const Field joined = fieldOf(link.joined), other = fieldOf(link.from);
            query += word + sql::ordered(table(i), joined.column, dialect_, aliasOf(i)) + "=";
            word = " AND ";
            // A link from outside the sources compares with the value that the variable has at
            // this moment.
            if (other)
                query += ordered(other);
            else
                bind(query, joined, link.from.read());
        }
        if (const Key* key = linked(i))
            if (const std::string present = sql::present(table(i), *key, dialect_, aliasOf(i)); !present.empty())
                query += " AND " + present;
    }
}

void ViewQuery::filter(BoundSql& query) const {
    const std::string present = present_ ? sql::present(table(), *index, dialect_, "t0.") : "";
    if (!present.empty()) query.condition() += present;
    if (!filter_.text.empty()) query.condition().add(filter_);
}

void ViewQuery::past(BoundSql& query, const std::vector<Value>& place, std::size_t level, bool back,
                     bool including) const {
    // Holds the parts before `level` equal and compares the one at `level`. For a ascending, b
    // descending, level 1 forwards gives a=? and b<?; backwards it gives b>?. With `including` the
    // last sign takes an equals sign as well. `place` needs a value for each part up to `level`.
    for (std::size_t i = 0; i <= level; ++i) {
        const bool last = i == level;
        const char* sign = !last ? "=" : back != parts[i].descending ? "<" : ">";
        query.condition() += ordered(parts[i].field) + sign + (last && including ? "=" : "");
        bind(query, parts[i].field, place[i]);
    }
}

/** Whether a row comes before a place, as far as the place says something. */
bool ViewQuery::precedes(const std::vector<Value>& row, const std::vector<Value>& place) const {
    // A place may have fewer values than there are parts; rows that agree in all of them do not
    // come before it.
    for (std::size_t i = 0; i < std::min(row.size(), place.size()); ++i)
        if (const int order = compare(row[i], place[i])) return (order < 0) != parts[i].descending;
    return false;
}

void ViewQuery::orderBy(BoundSql& query, std::size_t first, bool back) const {
    // Starts at `first`, as parts that are held equal need no sorting. Going back flips every
    // part, so a descending one becomes ascending.
    for (std::size_t i = first; i < parts.size(); ++i) {
        query += (i == first ? " ORDER BY " : ",") + ordered(parts[i].field);
        if (back != parts[i].descending) query += " DESC";
    }
}

void ViewQuery::limit(BoundSql& query, std::int64_t count, std::int64_t skip) const {
    if (dialect_ == Dialect::sqlserver) {
        // SQL Server takes the skipped rows before the count, the others after it, and the values
        // must be bound in the order of their question marks. Its form also needs an ORDER BY
        // before it.
        query += " OFFSET ? ROWS FETCH NEXT ? ROWS ONLY";
        query.bind(skip);
        return query.bind(count);
    }
    query += " LIMIT ?";
    query.bind(count);
    if (!skip) return;
    query += " OFFSET ?";
    query.bind(skip);
}

Reading ViewQuery::reading(std::vector<Field> fields, bool places) const {
    Reading result;
    result.layout = std::make_shared<PageLayout>();
    result.fields = {{0, Field::identity}};
    const auto add = [&](const Field& field) {
        // A field that is wanted twice is selected once, and both uses share its position.
        const auto found = std::find(result.fields.begin(), result.fields.end(), field);
        const auto number = static_cast<std::size_t>(found - result.fields.begin());
        if (number == result.fields.size()) result.fields.push_back(field);
        return number;
    };
    for (const Field& field : fields) add(field);
    const std::size_t loaded = result.fields.size();
    for (const Part& part : parts)
        if (places && part.field != result.fields[0]) result.layout->order.push_back(add(part.field) - 1);
    if (places)
        for (const std::size_t source : many) result.layout->more.push_back(add({source, Field::identity}) - 1);
    // Sized before the loop, since the variables made there point into the landings and growing
    // would move them.
    result.landings.resize(result.fields.size());
    for (std::size_t i = 0; i < result.fields.size(); ++i) {
        Variable target = variable(result.fields[i]);
        result.places.push_back(result.landings[i].like(target));
        // Fields selected just for the places get no target address, as nobody asked to have them
        // in a record.
        if (i >= loaded) target.data = nullptr;
        if (i) result.layout->targets.push_back(target);
    }
    return result;
}

BoundSql ViewQuery::select(const Reading& reading, bool byKey) const {
    BoundSql query = selectUnfiltered(reading, byKey);
    filter(query);
    return query;
}

BoundSql ViewQuery::selectUnfiltered(const Reading& reading, bool byKey) const {
    BoundSql query;
    // The filter's sources are joined here too, so that a caller can still add the filter to this
    // statement.
    std::uint64_t used = filtered_;
    for (const Field& field : reading.fields) {
        query += (query.text.empty() ? "SELECT " : ",") + plain(field);
        used |= bit(field.source);
    }
    for (const Part& part : parts) used |= bit(part.field.source);
    // A null `forced_` leaves the choice of the index to the server, even where the order follows
    // a key.
    from(query, used, byKey && index ? forced_ : through_);
    return query;
}

BoundSql ViewQuery::aggregate(const std::vector<Field>& sums, bool byKey) const {
    BoundSql query;
    query += "SELECT COUNT(*)";
    // The order parts are not counted as used, so a source needed for sorting alone is not joined.
    std::uint64_t used = filtered_;
    for (const Field& field : sums) {
        query += ",SUM(" + plain(field) + ")";
        used |= bit(field.source);
    }
    from(query, used, byKey && index ? forced_ : through_);
    filter(query);
    return query;
}

// Selects rows by identity, without filter and order, so the result may come in any sequence.
BoundSql ViewQuery::among(const Reading& reading, std::span<const std::int64_t> ids) const {
    BoundSql query;
    std::uint64_t used = 0;
    for (const Field& field : reading.fields) {
        query += (query.text.empty() ? "SELECT " : ",") + plain(field);
        used |= bit(field.source);
    }
    from(query, used, nullptr);
    query.condition() += identity(0) + " IN (";
    // Few different statements, so that they are prepared once.
    std::size_t places = 1;
    while (places < ids.size()) places *= 4;
    for (std::size_t i = 0; i < places; ++i) {
        query += i ? ",?" : "?";
        query.bind(i < ids.size() ? ids[i] : std::int64_t(0));
    }
    query += ")";
    return query;
}

}  // namespace qv
