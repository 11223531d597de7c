#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "runtime/print/pages.h"
#include "runtime/store/view.h"
#include "runtime/values/expression.h"

namespace print {

class Report;
struct Output;

/** What is to be printed and how. It travels by value, so that two runs never share anything. */
struct Request {
    enum Action : unsigned char { print, preview, design };
    enum class Preview : unsigned char { ask, yes, no };
    struct Printer {
        std::string name;  // empty = the usual one
        int copies = 1;    // of each that the caller asks for
        int paper = 0;     // its number there, 0 = as the printer is set
    };

    std::string file;                // the format
    std::shared_ptr<Format> format;  // or the format itself, as made by a generator
    Action action = print;
    int copies = 1;
    bool copiesFixed = false;        // the user may not ask for more where he chooses the output
    int columns = 0;                 // for a text printer: 40, 80 or 132 characters a line; 0 = paper
    bool settled = false;            // the caller knows where to: the output window stays away
    Preview looks = Preview::ask;    // at the pages before they are printed
    bool asksToLook = false;         // that is a question of its own where the output window stays away
    bool mustLook = false;           // whatever the user answers
    int zoom = 0;                    // of the preview, percent; 0 = as wide as its window
    Printer printer;                 // the station's for this document
    std::string name;                // after the title, in names of files and jobs: the number of the document
    std::string choiceName;          // under which the choice of output is remembered; empty = the type
    std::string originals;           // folder of the formats that ship: a new one must not take their names
    std::string pictures;            // folder where a picture without one is sought, if it is not beside the format
    std::string mark;                // written across each page: "MUESTRA"
    std::shared_ptr<Output> output;  // where to; none = the program's own: Output::usual
};

/**
 * Where pages go: the output window with preview, printer and files, or whatever a caller brings. Called on the thread of
 * the report.
 */
struct Output {
    virtual ~Output() = default;
    /**
     * Called when the format is loaded, before anything is asked or read. It may change the request; false cancels the
     * run.
     */
    virtual bool ask(const Format&, Request&) { return true; }
    /** Called when the first page is ready. The others follow while the report goes on; see Pages::complete(). */
    virtual void begin(const std::shared_ptr<const Pages>&, const Request&) {}
    /** Called now and then with the number of rows read. False stops the report. */
    virtual bool goOn(std::int64_t) { return true; }
    /** Called when all pages are ready. Throws Trouble when they cannot be put out. */
    virtual void end(const std::shared_ptr<const Pages>& pages, const Request& request) = 0;
    /**
     * Called when the report was stopped or failed; its caller tells the error. `begin` may have been called before.
     */
    virtual void broken() {}
    /** Opens the designer on the file for Request::design, and returns when it is closed. */
    virtual void design(Report&, const Request&) {}

    static std::shared_ptr<Output> usual;  // set by the part of the program that has windows
};

enum class Outcome {
    done,
    cancelled,  // by the user, in a window of the format or on the way
    empty       // there were no rows: nothing is printed
};

/** Reduces a name to capitals and digits for comparing: "TipoOpción" is TIPOOPCION, "NIT " is NIT. */
std::string plainName(std::string_view name);
/** Turns a title into a safe file name. */
std::string fileName(std::string title);
/** Quotes a text as a constant for conditions: 'O''Higgins' */
std::string constantOf(std::string_view text);

/** What a window asks for: a range, or one value where `to` is empty. It leaves it in these variables. */
struct Answer {
    std::string caption;  // "Fechas"
    std::string from, to = {};
};

/** What a format can name, as the designer offers it. */
struct Datum {
    std::string name;     // "PRO:NOMBRE", "Cancelo", "MontoEscrito"
    std::string caption;  // "Nombre o razón social"
    std::string title;    // short, for the head of a column
    std::string picture;
    qv::Variable variable;             // of a field or variable
    int arguments = -1;                // of a function
    std::vector<Answer> answers = {};  // of a window: those that can limit the rows
};
struct DataTable {
    enum Kind : unsigned char { main, joined, other, variables, functions };
    std::string caption;  // "Tabla de Zonas"
    Kind kind = main;
    std::string under;  // joined: the caption of the table that it hangs on
    std::vector<Datum> data;
    std::size_t listed = SIZE_MAX;  // so many of them are on show; a search finds the others
};

/** A fault in a format with its place, so that the designer can mark the object. */
struct Fault {
    int band = -1, object = -1;  // -1: a line of the head, or the band itself
    std::string property;        // empty: the text
    std::string text;            // "Objeto «{Deditos}» de la banda «detalle»: No existe el nombre Deditos. …"
};

/** Rows kept for the designer: a changed format is laid out anew in a moment, without the database. */
class Sample {
  public:
    virtual ~Sample() = default;
    /** Lays the kept rows out in this format. Faulty objects are left out and reported. */
    virtual std::shared_ptr<const Pages> pages(const Format& format, std::vector<Fault>& faults) const = 0;
    /** A datum's value in the first row, as it would be printed. */
    virtual std::string shown(const Datum& datum) const = 0;
    virtual std::size_t rows() const = 0;
};

/**
 * What a type of report tells: rows, names, and its own work on the way. All its variables are local and declared before it.
 *
 *     ProCliML pro; Zonas zon; ParameML par;
 *     Text<60> desde, hasta; Text<2> cancelo = "No";
 *
 *     Report r("Clientes", request);
 *     r.rows(pro, "Tabla de Proveedores y Clientes").where("PRO:TIPREG = 1");
 *     r.join(zon, "Tabla de Zonas", {{"CODZON", "PRO:CODZON"}});
 *     r.one(par, "Tabla de Parametros de Empresa");
 *     r.variable("TipoStringdesde", desde, "Tipo de Dato (Cadena) (1)");
 *     r.function("MontoEscrito", 1, words, "Convierte Nro. en Monto Escrito");
 *     r.window("PantallaGeneral", [&] { cancelo = optionsWindow(desde, hasta) ? "No" : "Si"; }, "Opciones Genericas");
 *     return r.run();
 *
 * A run goes: load the format, check every expression in it, `start` and the windows it names, `cancel`, `begin`, the
 * filter, then for each row: the filter's rest, `each`, `copies`, and the paper.
 */
class Report {
  public:
    Report(std::string type, Request request);
    ~Report();
    Report(const Report&) = delete;
    Report& operator=(const Report&) = delete;

    /** Takes the rows from a table, in the order of a key unless the format has its own. */
    Report& rows(qv::Record& main, std::string caption, qv::KeyNo order = {});
    /** Takes the rows from a vector, which `begin` may fill. `main` holds each row in turn. */
    template <class Row>
    Report& rows(Row& main, std::vector<Row>& all, std::string caption) {
        return rowsFrom(main, [&] { return std::make_unique<qv::View>(main, all); }, std::move(caption));
    }
    /** Takes the rows from a callback, which puts the next one into the variables and answers false at the end. */
    Report& rows(std::function<bool()> next);

    struct Link {
        std::string field;  // of the joined record
        std::string from;   // what it must equal: "PRO:CODZON", a variable told before, or a whole number
    };
    /** Joins a table: one row for each match, or one row with this record empty when nothing matches. */
    Report& join(qv::Record& record, std::string caption, const std::vector<Link>& links);
    /** Adds a condition that holds besides the format's own filter. All such conditions must hold. */
    Report& where(const std::string& condition);
    /** Adds a condition for the designer's sample only, where in a real run a window chooses the rows. */
    Report& sampleWhere(std::string condition);

    /** Adds a table with one row for the whole report, such as the company. It is read before the questions. */
    Report& one(qv::Record& record, std::string caption);
    /** Adds a table whose record `each` fills. It is cleared before every row. */
    Report& other(qv::Record& record, std::string caption);

    /** Limits the fields of an added table that the designer lists, and sets their order. */
    Report& listed(const qv::Record& record, std::vector<std::string> fields);

    Report& variable(std::string name, qv::Variable variable, std::string caption, std::string picture = {});
    Report& function(std::string name, int arguments, qv::Names::Function function, std::string caption,
                     std::string picture = {});
    /**
     * A function without arguments, which opens a window or changes data: runs once for each place where it is written,
     * in the order of the format, before the first row. The designer shows its sample instead.
     */
    Report& window(std::string name, std::function<qv::Value()> open, std::string caption, std::string picture = {},
                   qv::Value sample = "");
    template <class Open>
        requires std::is_void_v<std::invoke_result_t<Open>>
    Report& window(std::string name, Open open, std::string caption) {
        return window(std::move(name), std::function<qv::Value()>([open] {
                          open();
                          return qv::Value("");
                      }),
                      std::move(caption));
    }

    /** Says what the window added last asks for, so that the designer can limit the rows to it. An empty end is no limit. */
    Report& asks(Answer answer);
    /** Says that an empty answer of the window added last stands for everything, also where a filter compares with it. */
    Report& emptyIsAll();
    /** Gives the function or window added last another name. */
    Report& alias(std::string name);
    /** Sets the designer's caption for the function or window added last. */
    Report& caption(const std::string& text);
    /** For a window, or for `begin`: the run ends as cancelled, whatever the format says. */
    void stop();
    /** For `begin` and `each`: whether the format names this variable. What it does not name need not be worked out. */
    bool uses(const qv::Variable& variable) const;

    /** Whether a format's filter may be written in SQL. */
    bool takesSql = true;
    /** This callback changes every format before it is laid out. The file stays as it is. */
    std::function<void(Format&)> adjust;
    /**
     * Called after the format's questions and before the rows are read, to fill work tables and reset running values.
     */
    std::function<void()> begin;
    /** Called after each row that passes the filter, to work out balances, taxes and related rows. */
    std::function<void()> each;
    /** Called after `each`. It answers how often the row is printed; 0 leaves it out. */
    std::function<int()> copies;
    /** The fields that `each`, `copies` and functions read. Unless they are told, `each` and `copies` get all columns. */
    std::optional<std::vector<qv::Variable>> reads;

    /** Runs the report. After Trouble or a database error nothing was printed. */
    Outcome run();
    /** Makes the pages without putting them out; null when it was cancelled or there are no rows. */
    std::shared_ptr<const Pages> pages(Outcome* why = nullptr);

    // For the designer.
    const std::string& type() const;
    std::vector<DataTable> catalogue() const;
    /** Reads some rows for the designer, without opening the format's windows. */
    std::unique_ptr<Sample> sample(int rows = 200);

    struct Run;  // the inside

  private:
    Report& rowsFrom(qv::Record& main, std::function<std::unique_ptr<qv::View>()> open, std::string caption);
    std::unique_ptr<Run> run_;
};

}  // namespace print
