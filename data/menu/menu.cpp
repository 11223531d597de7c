/*
 * Builds the menu that a user may see, and decides whether a procedure may run. The menu text is a
 * tree of rows with conditions; these are tested against the user's rights, the company's
 * parameters and the station's settings, and rows that fail them are left out along with what is
 * under them. A row that remains carries the conditions of the rows above it too, so it can be
 * tested alone when it is clicked. That second test reads the rights from the database again,
 * because they may have changed since the menu was built.
 */
#include "data/menu/menu.h"

#include <algorithm>
#include <map>
#include <stdexcept>
#include <tuple>

#include "data/company/session.h"
#include "data/company/station_file.h"
#include "data/devices/pole_display.h"
#include "data/menu/text.h"
#include "runtime/error.h"
#include "runtime/session.h"
#include "runtime/store/view.h"
#include "runtime/values/expression.h"
#include "runtime/values/text.h"

namespace shop {

namespace {

int stationNumber(const char* key) { return stationFile().number("Sistemas", key); }

/** A title of the shop's own, in which "&" is an ordinary letter. */
std::string withoutMnemonic(const std::string& text) {
    std::string result;
    // Doubles each "&", so "A & B" becomes "A && B" and no letter turns into a shortcut.
    for (const char letter : text) result.append(letter == '&' ? 2 : 1, letter);
    return result;
}

/** The values that the menu's conditions and captions can name: those of the user, the company and the station. */
class Facts {
  public:
    // Both records are held by reference, so they have to live as long as this object.
    Facts(const SecUsuML& sec, const ParameML& par) {
        names_.add("CONTROLFLUJOEFECTIVO", cashFlow_);
        // Names with a prefix are fields: PAR:NOMCAT1 is the column NOMCAT1 of the company's
        // record, and SEC: reads the user's. Any other name is sought among the shared variables.
        names_.more = [&sec, &par](std::string_view name) {
            if (name.starts_with("SEC:")) return fieldOf(sec, name.substr(4));
            if (name.starts_with("PAR:")) return fieldOf(par, name.substr(4));
            return sharedVariable(name);
        };
    }
    // An empty list holds. A condition that cannot be read throws an error naming it, instead of
    // silently hiding the row.
    bool hold(const std::vector<std::string>& conditions) {
        return std::all_of(conditions.begin(), conditions.end(), [&](const std::string& condition) {
            const qv::Expression expression(condition, names_);
            if (!expression.error().empty()) throw qv::Error(condition + ": " + expression.error());
            return expression.holds(names_);
        });
    }
    /** Fills "{PAR:NOMCAT1|Categoria 1}" with the field's value, or with what follows the bar when that is empty. */
    std::string fill(std::string text) {
        // In "{PAR:NOMCAT1|Categoria 1}" the brace is at 0, the bar at 12 and the end at 24, which
        // gives an 11-letter name and an 11-letter substitute. Only the first pair of braces is
        // filled.
        const std::size_t from = text.find('{'), bar = text.find('|', from), to = text.find('}', from);
        // Text without braces, or without a bar between them, stays as it is.
        if (from == std::string::npos || bar > to || to == std::string::npos) return text;
        const qv::Variable field = names_.more(text.substr(from + 1, bar - from - 1));
        const std::string value = field && !field.empty() ? std::string(qv::clip(field.read().asText())) : "";
        // A stored value has its "&" doubled, while the substitute comes from the menu text and
        // may mark a shortcut with it.
        return text.replace(from, to - from + 1,
                            value.empty() ? text.substr(bar + 1, to - bar - 1) : withoutMnemonic(value));
    }

  private:
    static qv::Variable fieldOf(const qv::Record& record, std::string_view name) {
        const int column = record.table().column(name);
        // An unknown column gives an empty variable, for which fill uses the substitute text.
        return column < 0 ? qv::Variable() : record.field(column);
    }
    std::int32_t cashFlow_ = stationNumber("CONTROLFLUJOEFECTIVO");
    qv::Names names_;
};

// Leaves out a separator at the beginning or right after another, as happens when the rows between
// them are hidden. The caller removes one left at the end.
void addSeparator(std::vector<MenuRow>& rows) {
    if (rows.empty() || rows.back().kind == MenuRow::separator) return;
    rows.emplace_back().kind = MenuRow::separator;
}

constexpr const char* anyReport = "PROCESOS";
constexpr int printFormats = 11;  // the folders up to this one hold no reports but formats of documents

// Reports need both the procedure that runs them and a station setting other than zero.
bool showsReports() { return procedureExists(anyReport) && stationNumber("CanTMenu"); }

/** Adds a menu for each folder of reports, as the format administrator left them. Headings become separators. */
void addReports(std::vector<MenuRow>& into, const std::vector<std::string>& when, const std::vector<QfMenRpt>& rows) {
    if (!showsReports()) return;
    struct Folder {
        std::string title;
        std::map<int, MenuRow> reports;
    };
    // Both maps sort by number, so the stored rows may come in any order, and a folder's heading
    // may follow its reports. If two reports share a place, the later one replaces the earlier.
    std::map<int, Folder> folders;
    for (const QfMenRpt& rpt : rows) {
        if (rpt.nivelmenurpt <= printFormats) continue;
        Folder& folder = folders[rpt.nivelmenurpt];
        // A row without a short name is the heading of its folder, not a report.
        if (rpt.nomrptcorto.empty()) {
            folder.title = rpt.menproc;
            continue;
        }
        // The place is compared as a number, so 10 comes after 9.
        MenuRow& report = folder.reports[static_cast<int>(qv::Number::of(rpt.nivelprocedimientorpt.str()).whole())];
        report.text = withoutMnemonic(rpt.menproc);
        report.procedure = anyReport;
        // All reports run the same procedure, and the folder and name in the context tell it which
        // one is meant.
        report.context.carpeta = rpt.nivelmenurpt;
        report.context.reporte = qv::clip(rpt.nomrptlargo.str());
        report.when = when;
    }
    for (auto& [number, folder] : folders) {
        if (folder.reports.empty()) {
            addSeparator(into);
            continue;
        }
        MenuRow& menu = into.emplace_back();
        menu.kind = MenuRow::menu;
        menu.text = withoutMnemonic(folder.title);
        for (auto& [place, report] : folder.reports) menu.rows.push_back(std::move(report));
    }
}

/** Filters the rows whose conditions hold now. Each also gets the conditions of the rows above it. */
std::vector<MenuRow> shown(const std::vector<MenuRow>& rows, const std::vector<std::string>& above, Facts& facts,
                           const std::vector<QfMenRpt>& reports) {
    std::vector<MenuRow> result;
    for (const MenuRow& row : rows) {
        if (row.kind == MenuRow::separator) addSeparator(result);
        // Only the row's own conditions are tested here. Those above it held already, or this
        // level would not have been reached.
        if (row.kind == MenuRow::separator || !facts.hold(row.when)) continue;
        std::vector<std::string> when = above;
        when.insert(when.end(), row.when.begin(), row.when.end());
        if (row.kind == MenuRow::reports) {
            addReports(result, when, reports);
        } else if (row.kind == MenuRow::group) {
            // A group has no entry of its own: its rows join this level, under the group's
            // conditions.
            for (MenuRow& inner : shown(row.rows, when, facts, reports)) result.push_back(std::move(inner));
        } else if (row.kind == MenuRow::menu) {
            std::vector<MenuRow> inner = shown(row.rows, when, facts, reports);
            // A menu with nothing left inside is dropped, so the user does not open an empty one.
            if (inner.empty()) continue;
            MenuRow& menu = result.emplace_back();
            menu.kind = MenuRow::menu;
            menu.text = facts.fill(row.text);
            menu.when = std::move(when);
            menu.rows = std::move(inner);
        } else if (procedureExists(row.procedure)) {
            // Other rows, including tiles and keys, are shown only if their procedure exists. The
            // copy gets the joined conditions in place of its own.
            result.push_back(row);
            result.back().text = facts.fill(row.text);
            result.back().when = std::move(when);
        }
    }
    if (!result.empty() && result.back().kind == MenuRow::separator) result.pop_back();
    return result;
}

// Inner rows are visited before the row that holds them, and the first row with a given key wins.
// What is already in the list goes before both.
void collectKeys(const std::vector<MenuRow>& rows, std::vector<MenuRow>& keys) {
    for (const MenuRow& row : rows) {
        collectKeys(row.rows, keys);
        const auto same = [&](const MenuRow& other) { return other.keys == row.keys; };
        if (row.keys && std::none_of(keys.begin(), keys.end(), same)) keys.push_back(row);
    }
}

/** Shows the closed till's message on the pole display at the beginning and the end of its scope. */
struct ClosedTill {
    // The destructor tells the message again however the scope is left, even by an early return or
    // an exception.
    explicit ClosedTill(bool shown) : shown(shown) { tell(); }
    ~ClosedTill() { tell(); }
    void tell() const {
        if (shown) showTillClosed();
    }
    bool shown;
};

/**
 * Whether one of these lists of conditions holds as the signed-in user's rights are stored now. An empty one, such as that
 * of leaving the program, needs no database.
 */
bool oneHolds(const std::vector<std::vector<std::string>>& all) {
    // One empty list is enough for a yes, so this comes before the database is read.
    if (std::ranges::any_of(all, [](const auto& conditions) { return conditions.empty(); })) return true;
    SecUsuML sec;
    sec.coduser = glo->coduser;
    ParameML par;
    par.control = 1;
    // Without the stored user or the company's parameters nothing is allowed.
    if (!qv::get(sec) || !qv::get(par)) return false;
    Facts facts(sec, par);
    return std::ranges::any_of(all, [&](const auto& conditions) { return facts.hold(conditions); });
}

// Compares the five fields that tell kinds of document apart. The folder and name of a report play
// no part.
bool sameDocument(const Context& a, const Context& b) {
    const auto kind = [](const Context& c) {
        return std::tuple(c.movimiento, c.tipsalida, c.tipcompra, c.tipreg, c.compraventa);
    };
    return kind(a) == kind(b);
}

/** The conditions of all rows that run one procedure on such a document, each with those of the rows above it. */
struct Roads {
    // Must be in capitals, because collect raises only the menu's names before comparing.
    std::string procedure;
    const Context& context;
    bool named = false;  // the menu has the procedure, if only for other documents
    std::vector<std::vector<std::string>> conditions = {};

    void collect(const std::vector<MenuRow>& rows, const std::vector<std::string>& above) {
        for (const MenuRow& row : rows) {
            std::vector<std::string> when = above;
            when.insert(when.end(), row.when.begin(), row.when.end());
            collect(row.rows, when);
            // The menu text holds one row in place of all reports, so that row counts for the
            // report procedure whatever the context.
            const bool report = row.kind == MenuRow::reports && procedure == anyReport;
            // A procedure that runs as the second step of a row counts as well.
            if (!report && qv::upper(row.procedure) != procedure && qv::upper(row.then) != procedure) continue;
            // Set before the document is compared, so that mayRun can tell a procedure missing
            // from the menu from one that is there for other documents.
            named = true;
            if (report || sameDocument(row.context, context)) conditions.push_back(std::move(when));
        }
    }
};

/** Copies the context into the session, where print formats read it. */
void share(const Context& context) {
    glo->movimiento = context.movimiento;
    glo->tipsalida = context.tipsalida;
    glo->tipcompra = context.tipcompra;
    glo->tipreg = context.tipreg;
    dct->compraventa = context.compraventa;
}

void runProcedures(const MenuRow& row) {
    // Comes before the procedures, since what they print reads the context from the session.
    share(row.context);
    const ClosedTill closed(row.visor);
    const bool wanted = row.question.empty() || ui::ask(row.question);
    // A procedure that answers false also stops the second one. A No to the question skips only
    // the first, and the second still runs.
    if (wanted && !runAllowed(row.procedure, row.context)) return;
    if (!row.then.empty()) runAllowed(row.then, row.context);
}

void listMissing(const std::vector<MenuRow>& rows, const std::string& place, std::string& text) {
    for (const MenuRow& row : rows) {
        // Titles are joined into a path such as "Ventas > Facturas". A row whose whole path is
        // empty is listed by its shortcut instead.
        const std::string path = place + (place.empty() || row.text.empty() ? "" : " > ") + row.text;
        listMissing(row.rows, path, text);
        if (!row.procedure.empty() && !procedureExists(row.procedure))
            text += (path.empty() ? row.shortcut : path) + ": " + row.procedure + "\n";
    }
}

}  // namespace

std::vector<QfMenRpt> reportMenuRows() {
    constexpr int all = 1'000'000;  // a page of this size holds them
    std::vector<QfMenRpt> result;
    QfMenRpt rpt;
    qv::View stored(rpt, QfMenRpt::keyrpt01);
    const qv::View::Page page = stored.page({}, qv::View::after, all);
    for (std::size_t row = 0; row < page.size(); ++row) {
        stored.load(page, row);
        // load fills the one record tied to the view, so a copy is kept before the next row
        // overwrites it.
        result.push_back(rpt);
    }
    return result;
}

Menu menuOf(const SecUsuML& sec, const ParameML& par) {
    return menuOf(sec, par, showsReports() ? reportMenuRows() : std::vector<QfMenRpt>());
}

Menu menuOf(const SecUsuML& sec, const ParameML& par, const std::vector<QfMenRpt>& reports) {
    Facts facts(sec, par);
    Menu menu;
    // The filtered rows are a temporary of this loop, so they can be moved into the menu instead
    // of copied.
    for (MenuRow& row : shown(menuText().root.rows, {}, facts, reports)) {
        if (row.kind == MenuRow::separator) continue;
        if (row.kind == MenuRow::key) {
            menu.keys.push_back(std::move(row));
            continue;
        }
        // Has to come before the row is moved away on the next line. One tile or bar entry with
        // conditions is enough to set it.
        menu.modules |= !row.when.empty();
        (row.kind == MenuRow::tile ? menu.tiles : menu.bar).push_back(std::move(row));
    }
    // The rows that are only keys are in the list already, so they win over tiles with the same
    // key, and tiles win over the bar.
    collectKeys(menu.tiles, menu.keys);
    collectKeys(menu.bar, menu.keys);
    return menu;
}

bool runMenuRow(const MenuRow& row) {
    // The row may come from a menu built long ago, so its conditions are tested against the rights
    // stored now.
    if (!oneHolds({row.when}) || !procedureExists(row.procedure)) {
        ui::message(noAccess);
        return false;
    }
    if (row.beside)
        qv::runInBackground([row] { runProcedures(row); });
    else
        runProcedures(row);
    return true;
}

bool mayRun(std::string_view procedure, const Context& context) {
    Roads roads{qv::upper(procedure), context};
    roads.collect(menuText().root.rows, {});
    // A procedure that the menu does not name is allowed. One that it names only for other
    // documents has no conditions collected, and so is refused.
    return !roads.named || oneHolds(roads.conditions);
}

std::string rowsWithoutProcedure() {
    std::string text;
    listMissing(menuText().root.rows, "", text);
    return text;
}

}  // namespace shop
