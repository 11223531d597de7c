#pragma once
#include <string>
#include <vector>

#include "runtime/windows/window.h"

/**
 * Master lists and their forms. What all of them do the same way is written here once:
 *
 *     static bool Update_Zonas(Request request, Zonas& zon) {
 *         Form w("Datos zona", request, zon);
 *         w.entry("Código:", zon.codzon);
 *         w.entry("Nombre:", zon.nombre);
 *         return w.run();                       // true = stored; otherwise zon is as it was
 *     }
 *     bool Zonas_Brw(Request request, Zonas& zon) {
 *         Browse w("Zonas", request, zon, Zonas::keyzon01, Update_Zonas);
 *         w.rows.column("Código", zon.codzon);
 *         w.rows.column("Nombre", zon.nombre);
 *         w.locator();
 *         return w.run();                       // Select: true = the chosen row is in zon
 *     }
 */
namespace ui {

/**
 * The rows of a table. Opened with Select it answers one of them and begins at the key that the record holds; with View
 * it changes nothing; else its rows are added, changed and deleted with the form.
 */
class Browse : public Window {
  public:
    template <class Row>
    Browse(Label title, Request request, Row& row, qv::KeyNo order = {}, bool (*form)(Request, Row&) = nullptr,
           const char* name = __builtin_FUNCTION())
        : Browse(title, request, row, order, name) {
        restore_ = [before = row, &row] { row = before; };
        if (form) form_ = [form, &row](Request wanted) { return form(wanted, row); };
    }
    template <class Row, class Lambda>  // a form that needs more than its row
        requires std::is_class_v<Lambda>
    Browse(Label title, Request request, Row& row, qv::KeyNo order, Lambda form,
           const char* name = __builtin_FUNCTION())
        : Browse(title, request, row, order, name) {
        restore_ = [before = row, &row] { row = before; };
        form_ = [form, &row](Request wanted) { return form(wanted, row); };
    }

    /** The field above the list: goes to the first row at or after what is typed, in the present order. */
    Control& locator(Label caption = "&Buscar:");
    /** Adds a sort order with its tab: order("&1) Por código", Bancos::keyban01). A condition may leave out rows. */
    Browse& order(Label tab, qv::KeyNo key, Label caption = "&Buscar:", Label condition = "");
    /** F2 and "Buscar" ask for a text and keep the rows where it matches: "*" stands for any letters, "?" for one. */
    Browse& search(qv::Variable field, Label tip = "Indique la descripción a buscar.");
    /** Adds the search, and opens the list with the rows that match `text` if that is not empty. */
    Browse& search(qv::Variable field, Label tip, std::string_view text);
    Browse& searchesAnew();   // the field of the search opens empty, not with the text before
    Browse& alwaysSelects();  // has its button also when it was not opened for that
    Browse& consults();       // shows a row in its form without changing it

    bool run();

  private:
    Browse(Label title, Request request, qv::Record& row, qv::KeyNo order, const char* name);
    void searchFor(bool apply);
    void match();
    void reorder();
    void tellHowToBegin();
    void explainNoRows();

    struct Order {
        std::string caption, condition;
        qv::KeyNo key;
    };
    const Request request_;
    qv::Record& row_;
    Hook<void()> restore_;
    Hook<bool(Request)> form_;
    std::vector<Order> orders_;
    std::int32_t order_ = 1;
    std::string typed_, pattern_, whenEmpty_;
    qv::Text<30> wanted_;
    qv::Variable searched_;
    bool asking_ = false, selects_;
    Control &tabs_, &locator_, &wantedField_, &narrowed_;

  public:
    List& rows;
    Control &viewButton, &insertButton, &changeButton, &deleteButton, &searchButton, &selectButton, &exitButton;
};

/**
 * Makes Insert, Enter and Delete in a list press these buttons. The menu of the right mouse button has those in sight.
 */
void maintain(List& rows, Control& add, Control& change, Control& remove);
/** Opens the form for the highlighted row or a new one, and reloads the list afterwards. */
void edit(List& rows, qv::Record& row, Request request, const Hook<bool(Request)>& form);
/** Like edit, for rows in a vector, whose form stores nothing (Form::waits). True: the form was completed. */
template <class Row, class Lambda>
bool edit(Window& w, List& rows, Row& row, std::vector<Row>& all, Request request, Lambda form) {
    const auto at = all.begin() + (request == Request::Insert ? 0 : rows.row());
    w.focus(rows);
    if (request == Request::Insert) row = Row();
    const bool done = form(request);
    if (done && request == Request::Insert) all.push_back(row);
    if (done && request == Request::Change) *at = row;
    if (done && request == Request::Delete) all.erase(at);
    rows.reload();
    if (done && request == Request::Insert) rows.go(-1);
    return done;
}

/** The fields of one row: stored by "&Aceptar" as the request says. A Delete only asks, and shows no window. */
class Form : public Window {
  public:
    template <class Row>
    Form(Label title, Request request, Row& row, const char* name = __builtin_FUNCTION())
        : Form(title, request, static_cast<qv::Record&>(row), name) {
        restore_ = [before = row, &row] { row = before; };
        begin();
    }

    /**
     * Adds a button that does other work than storing the row. It behaves as Window::save. `settle` works out first what
     * follows from other fields; a row that is refused is again as it was typed.
     */
    Control& save(Label caption, Hook<bool()> work, Hook<void()> settle = {});
    Control& cancel(Label caption = "&Cancelar");
    Form& titles(Label insert, Label change, Label view = "Ver registro");
    Form& keyMayChange();  // otherwise the fields of the primary key are locked on Change
    /**
     * Sets the complaint for a code that another row has, shown as soon as it is typed. `empties` clears the field
     * then.
     */
    Form& taken(Label complaint, bool empties = false);
    Form& leaves(Label caption);       // of the button that stores nothing
    Form& waits();                     // the caller keeps the row: nothing is stored or deleted here
    Form& stays();                     // after an Insert it is ready for the next row
    Form& asksToLeave();               // before what was typed is dropped
    Form& asks(Label question);        // before a deletion, where code and name do not tell the row
    Form& deletes(Hook<bool()> work);  // instead of deleting the row alone
    Form& inUse(Label complaint);      // said when a deletion is refused because other rows depend on this one
    /** Sets a callback that tells why the row must not be deleted. An empty text allows it. */
    Form& keeps(Hook<std::string()> reason);

    bool run();

  private:
    Form(Label title, Request request, qv::Record& row, const char* name);
    void begin();
    bool store(const Hook<bool()>& work, const Hook<void()>& settle);
    bool isStored();
    void merge();
    bool again();
    bool erase();
    void prepare(ControlState& control);
    bool mayLeave();
    bool exists() const;
    bool withinRange(const qv::Variable& field) const;
    std::vector<qv::Value> values() const;
    void write(const std::vector<qv::Value>& values);

    const Request request_;
    qv::Record& row_;
    Hook<void()> restore_;
    Hook<bool()> deletes_;
    Hook<std::string()> keeps_;
    std::string taken_, inUse_, question_, leave_ = "&Cancelar";
    std::vector<qv::Value> before_;  // to tell what the user changed
    std::int64_t last_ = 0;          // the row stored last, while the form stays open
    bool empties_ = false, waits_ = false;
    bool answerLost_ = false;  // of an earlier try to store the row
    bool stored_ = false, saves_ = false, cancels_ = false, keyMayChange_ = false, stays_ = false, asks_ = false;
};

}  // namespace ui
