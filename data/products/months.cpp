/*
 * Shows what a product moved month by month, from the stored rows of HisPro. Two pages list one
 * year, in quantities and in amounts, and share a single year variable, so turning the year has to
 * restart both lists. The third page compares two figures of its own choice: it copies them into
 * twelve rows in memory, subtracts them, and is filled only on request. One table of figures
 * drives all three pages, and the same permission check decides which amounts they may show.
 */
#include <algorithm>

#include "data/company/session.h"
#include "data/money.h"
#include "data/products/fields.h"
#include "data/products/information.h"
#include "data/tables/hispro.h"
#include "data/tables/inventml.h"
#include "data/users/permissions.h"
#include "runtime/store/records.h"
#include "runtime/windows/list_editing.h"
#include "runtime/windows/window_options.h"

using namespace ui;

namespace shop {

namespace {

using Quantity = qv::Decimal<3, 17>;

// Points at the members of a month's row, so a loop over the table can add columns without naming
// each field.
struct Figure {
    const char* caption;
    Quantity HisPro::* quantity;
    Money HisPro::* amount;
    bool isSale = false;  // the amounts of the others are what the goods cost
};
// The first four must keep their order, because the position of a caption in `compared` is used as
// an index here.
constexpr Figure figures[] = {{"Compras", &HisPro::cancompra, &HisPro::montocompra},
                              {"Dev. Compras", &HisPro::candevcompra, &HisPro::montodevcompra},
                              {"Ventas", &HisPro::canventa, &HisPro::montoventa, true},
                              {"Dev. Ventas", &HisPro::candevventa, &HisPro::montodevventa, true},
                              {"Cargos", &HisPro::cancargos, &HisPro::montocargos},
                              {"Descargos", &HisPro::candescargos, &HisPro::montodescargos}};
constexpr const char* compared[] = {"Compras", "Dev.Compras", "Ventas", "Dev.Ventas"};  // the first four figures
constexpr const char* months[] = {"Enero", "Febrero", "Marzo",      "Abril",   "Mayo",      "Junio",
                                  "Julio", "Agosto",  "Septiembre", "Octubre", "Noviembre", "Diciembre"};

// Quantities are open to everyone, and so are the amounts of sales. The amount of "Compras", for
// example, needs may::seeCosts().
bool shows(const Figure& figure, bool amounts) { return !amounts || figure.isSale || may::seeCosts(); }

/** The months of one year, in quantities or in amounts, with their sums. */
class Year {
  public:
    Year(Window& w, const InventML& inv, std::int32_t& year, bool amounts) : rows(w.list(hpr_, HisPro::keyhpr02)) {
        // Bound to the caller's year, so after a change of year a restart of the list is enough to
        // read the other rows.
        rows.view().only(hpr_.codpro, inv.codpro.str()).only(hpr_.anioh, year);
        rows.column("Mes", hpr_.mesh, "n2");
        rows.column("Año", hpr_.anioh, "n04");
        for (std::size_t i = 0; i < std::size(figures); ++i) {
            if (!shows(figures[i], amounts)) continue;
            const qv::Variable field = amounts ? qv::Variable(hpr_.*figures[i].amount) : hpr_.*figures[i].quantity;
            // The list adds each column up into sums_, and the texts below show the same members.
            // The index stays that of the figure, so a skipped figure leaves its sum unused.
            rows.column(figures[i].caption, field, amounts ? "n-16.2b" : quantityPicture()).width(11).total(sums_[i]);
        }
        rows.rows(12).empty("No hay movimientos en este año");
        w.group();
        int added = 0;
        for (std::size_t i = 0; i < std::size(figures); ++i) {
            if (!shows(figures[i], amounts)) continue;
            auto& sum = w.text(figures[i].caption + std::string(":"), sums_[i], amounts ? "n-14.2" : dct->maskcant);
            // Counts the figures shown, not those in the table, and starts a new line after every
            // third. With all six, numbers 0 and 3 start a line; with only the two sales figures,
            // they are 0 and 1 and share one line.
            if (added++ % 3) sum.beside();
        }
    }

  private:
    static std::string quantityPicture() { return dct->maskcant + "b"; }
    HisPro hpr_;
    Quantity sums_[std::size(figures)];

  public:
    // Must stay declared after hpr_, which the constructor hands to the list when it initializes
    // this reference.
    List& rows;
};

/** Two years side by side, month by month. */
class Comparison {
  public:
    // Makes the twelve rows at once, one per month, so the list has its full length even before
    // anything is compared.
    Comparison(Window& w, const InventML& inv) : product_(inv.codpro), all_(12) {
        std::vector<Choice> kinds;
        // The value of a choice is its position from 0, which later selects the figure.
        for (int i = 0; i < static_cast<int>(std::size(compared)); ++i) kinds.push_back({compared[i], i});
        w.column(2);
        w.group();
        w.entry("Año:", first_, "n_4");
        w.drop("Opción 1", kind1_, kinds);
        w.entry("Vs. Año:", second_, "n_4");
        w.drop("Opción 2", kind2_, kinds);
        w.option("Opción 3", amounts_, {{"Unidades", 0}, {"Montos", 1}});
        w.button("&Procesar", [this] { process(); }).icon("refresh-cw").tip("Permite Procesar su selección.");
        w.column(5);
        // Lists the vector instead of a table; row_ is the record that the columns show for the
        // current line.
        rows_ = &w.list(row_, all_);
        rows_->column("Mes", row_.month, "s9");
        rows_->column("Opción 1", row_.values[0], "n-23.2b").width(19).total(sums_[0]);
        rows_->column("Opción 2", row_.values[1], "n-23.2b").width(19).total(sums_[1]);
        rows_->column("Resultado", row_.values[2], "n-23.2b").width(12).total(sums_[2]);
        rows_->rows(12);
        w.text("Total:", sums_[0], "n-14.2");
        w.text("Vs.:", sums_[1], "n-14.2").beside();
        w.text("Resultado:", sums_[2], "n-14.2").beside().tone(Tone::accent);
        // The names are written once, as clear() resets only the values.
        for (int i = 0; i < 12; ++i) all_[static_cast<std::size_t>(i)].month = months[i];
    }

    /** Resets the comparison to the purchases of the processing year on both sides, without figures. */
    void begin() {
        // Uses the processing date if one is set, and today otherwise. The years and kinds must be
        // set before clear(), which puts them in the headings.
        first_ = second_ = (dct->fechaproceso ? dct->fechaproceso : qv::Date::today()).year();
        kind1_ = kind2_ = amounts_ = 0;
        clear();
        rows_->restart();
    }

  private:
    struct Row {
        qv::Text<12> month;
        Money values[3];
    };
    void read(int year, int kind, int column) {
        // Leaves the column at zero if the user may not see these amounts.
        if (!shows(figures[kind], amounts_)) return;
        HisPro hpr;
        qv::View view(hpr, HisPro::keyhpr02);
        view.only(hpr.codpro, product_).only(hpr.anioh, year);
        // Month 3 goes to all_[2], and a month outside 1 to 12 is skipped because it has no row.
        // Values are assigned, not added, so if a month had two rows the last one read would
        // count.
        while (view.next())
            if (hpr.mesh >= 1 && hpr.mesh <= 12)
                all_[hpr.mesh - 1U].values[column] =
                    amounts_ ? qv::Number(hpr.*figures[kind].amount) : qv::Number(hpr.*figures[kind].quantity);
    }
    void clear() {
        for (Row& row : all_) std::ranges::fill(row.values, Money());
        // Column 0 holds the month, so the compared figures are columns 1 and 2. A heading reads
        // like "Ventas Año 2023".
        setHeading(*rows_, 1, compared[kind1_] + (" Año " + std::to_string(first_)));
        setHeading(*rows_, 2, compared[kind2_] + (" Año " + std::to_string(second_)));
    }
    void process() {
        // Needed before reading, because read() touches only months that have a row; the others
        // would keep the figures of the last comparison.
        clear();
        read(first_, kind1_, 0);
        read(second_, kind2_, 1);
        // First minus second: 120 against 90 gives 30, and 90 against 120 gives -30.
        for (Row& row : all_) row.values[2] = row.values[0] - row.values[1];
        rows_->restart();
    }

    std::string product_;
    std::int32_t first_ = 0, second_ = 0, kind1_ = 0, kind2_ = 0, amounts_ = 0;
    std::vector<Row> all_;
    Row row_;
    Money sums_[3];
    List* rows_ = nullptr;
};

}  // namespace

void InfoEstadisticaProducto(const std::string& product, int wanted) {
    const InventML inv = productCoded(product);
    std::int32_t year = wanted;
    std::string name = inv.codpro + "  " + inv.descrip1 + " " + inv.descrip2;
    bool comparing = false;
    // Hides the year and its two commands on the comparison page, which has year fields of its
    // own.
    const auto oneYear = [&] { return !comparing; };

    Window w(inv.tipinv ? "Estadisticas Servicio" : "Estadisticas Producto");
    w.text(inv.tipinv ? "Servicio:" : "Producto:", name).size(560).wide();
    w.text("En el año:", year, "n_4").size(44).beside().showIf(oneYear);
    w.tab("En &Unidades");
    Year quantities(w, inv, year, false);
    w.tab("En &Montos");
    Year amounts(w, inv, year, true);
    w.tab("&Comparar");
    Comparison comparison(w, inv);
    w.tab("");
    // Both lists are restarted whichever page is open, so the other one is already right when the
    // user goes there.
    const auto turn = [&](int by) {
        year += by;
        quantities.rows.restart();
        amounts.rows.restart();
    };
    auto& back = w.command("&Anterior", [&] { turn(-1); }).tip("Muestra Estadísticas del Año Anterior");
    auto& on = w.command("&Próximo", [&] { turn(1); }).tip("Muestra Estadísticas del Próximo Año");
    back.icon("chevron-left").showIf(oneYear);
    on.icon("chevron-right").showIf(oneYear);
    w.computed([&] {
        // Pages count from 1, so 3 is the comparison. It is reset only on the change into that
        // page; resetting on each computation would wipe out the years and options being entered.
        // Leaving the page and coming back starts it afresh.
        const bool before = std::exchange(comparing, pageOf(w) == 3);
        if (comparing && !before) comparison.begin();
    });
    w.cancel("&Salir");
    w.run();
}

}  // namespace shop
