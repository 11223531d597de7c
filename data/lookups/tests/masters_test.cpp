/*
 * Runs the list windows of the master tables through shared scripts, on both databases. members()
 * holds the cases: list<window>() derives the record type from the window function, and the |
 * operators and among() add what sets a window apart. For each member a test refills its table
 * through Masters::fill(), makes a record, and gives play() one lambda that opens the window and
 * another that acts as the user. The scripts rely on fill() leaving exactly three rows that the
 * window should list.
 */
#include "data/lookups/lookups.h"

#include "data/banks/banks.h"
#include "data/company/session.h"
#include "data/tables/almacen.h"
#include "data/tables/bancos.h"
#include "data/tables/beneficiarios.h"
#include "data/tables/centroscostos.h"
#include "data/tables/conceptosret.h"
#include "data/tables/cuentas.h"
#include "data/tables/departml.h"
#include "data/tables/entidadgeo1.h"
#include "data/tables/entidadgeo2.h"
#include "data/tables/entidadgeo3.h"
#include "data/tables/grupos.h"
#include "data/tables/lineas.h"
#include "data/tables/operaciones.h"
#include "data/tables/procliml.h"
#include "data/tables/serespecialidad.h"
#include "data/tables/servidores.h"
#include "data/tables/tiposcomercio.h"
#include "data/tables/tiposdevolucion.h"
#include "data/tables/tiposmoneda.h"
#include "data/tables/tipostar.h"
#include "data/tables/tiptran.h"
#include "data/tables/vendedores.h"
#include "data/tables/zonas.h"
#include "runtime/testing/scripted_user.h"
#include "tests/support/empty_shop.h"

using namespace ui;

namespace shop {

namespace {

/** One window as a user meets it. All are walked through in the same way, over the same three rows. */
struct Member {
    const char* name;
    const qv::Table& (*table)();
    // Takes the base record although the window wants its own type, so the row passed must come
    // from this member's table().make().
    bool (*open)(Request, qv::Record&);
    std::vector<const char*> fields;  // the code and the name; a name alone
    struct Extra {
        const char *field, *value;
    };
    std::vector<Extra> all = {};    // what its rows hold besides
    std::vector<Extra> never = {};  // a row that it must not list differs in this
    const char* added = nullptr;    // typed into the form of a new row; none: it only chooses
    // The buttons expected under Request::Change, which also decide the steps AreMaintained plays.
    // Its deletion expects three rows to remain out of four, so an entry with remove needs add as
    // well.
    struct Buttons {
        bool add = true, change = true, remove = true;
    } buttons = {};
    // What is typed into the form of a row, and what the row must show afterwards. They differ
    // where the value is formatted, as 2.5 becoming 2.50, or where the old name stays, as Dora
    // after typing Eva.
    struct Changed {
        const char *typed = "Eva", *shown = "Eva";
    } changed = {};
};

// Has no body because it is only named inside decltype, where template deduction reads Row from
// the window's second parameter.
template <class Row>
Row rowOf(bool (*)(Request, Row&));

// The window is a template argument, so neither lambda captures anything and both convert to the
// function pointers of Member. The static_cast is unchecked: a record of another type would be
// undefined behaviour.
template <auto window>
Member list(const char* name, std::vector<const char*> fields) {
    using Row = decltype(rowOf(window));
    return {name, []() -> const qv::Table& { return Row::description(); },
            [](Request request, qv::Record& row) { return window(request, static_cast<Row&>(row)); },
            std::move(fields)};
}

// Returns the member so that several | can be chained. An empty string still counts as set:
// Almacen_Brw gets one and is therefore maintained, though without an add button nothing is typed.
Member operator|(Member member, const char* added) {
    member.added = added;
    return member;
}
Member operator|(Member member, Member::Buttons buttons) {
    member.buttons = buttons;
    return member;
}
Member operator|(Member member, Member::Changed changed) {
    member.changed = changed;
    return member;
}

/** Rows of one kind only, or all but one. */
Member among(Member member, std::vector<Member::Extra> all, std::vector<Member::Extra> never) {
    member.all = std::move(all);
    member.never = std::move(never);
    return member;
}

// Built once, on the first call. The first field of an entry is the one typed to find a row and
// compared after a choice. Where NOMBRE comes first, as in Beneficiarios_Brw, the codes of people
// land in it.
const std::vector<Member>& members() {
    static const std::vector<Member> all{
        list<Zonas_Brw>("Zonas_Brw", {"CODZON", "NOMBRE"}) | "D4\tDora",
        list<Vendedores_New_Brw>("Vendedores_New_Brw", {"CODVEN", "NOMBRE"}) | "D4\tDora",
        list<SelectVendedor>("SelectVendedor", {"CODVEN", "NOMBRE"}),
        list<SeleccVendedores>("SeleccVendedores", {"CODVEN", "NOMBRE"}),
        list<Tarjetas_Brw>("Tarjetas_Brw", {"CODTAR", "NOMBRE"}) | "D4\tDora",
        among(list<SeleccTarjeta>("SeleccTarjeta", {"CODTAR", "NOMBRE"}), {{"FUNCION", "3"}}, {{"FUNCION", "1"}}),
        list<SeleccInstrumento1>("SeleccInstrumento1", {"CODTAR", "NOMBRE"}),
        list<Almacen_Brw>("Almacen_Brw", {"CODIGO", "NOMBRE"}) | "" | Member::Buttons{false, true, false},
        list<SelectDepostio>("SelectDepostio", {"CODIGO", "NOMBRE"}),
        list<SelectRegion1_Brw>("SelectRegion1_Brw", {"NOMBREEGEO1"}),
        list<SelectRegion2_Brw>("SelectRegion2_Brw", {"NOMBREEGEO2"}),
        among(list<SelectRegion3_Brw>("SelectRegion3_Brw", {"NOMBREEGEO3"}), {}, {{"NOMBREEGEO2", "Otro"}}),
        list<TiposComercio_Brw>("TiposComercio_Brw", {"TIPOCOMERCIO"}) | "Dora",
        among(list<TiposDevolucion_Brw>("TiposDevolucion_Brw", {"CODDEV", "NOMBRE"}), {}, {{"CODDEV", "SINFACTURA"}}) |
            "D4\tDora",
        list<Tipos_Operaciones>("Tipos_Operaciones", {"OPERACIONES"}) | "Dora" | Member::Buttons{true, false, true},
        among(list<TipTran_Brw>("TipTran_Brw", {"TIPTRAN", "NOMBRE"}), {{"TIPDOC", "1"}}, {{"TIPDOC", "2"}}),
        list<TiposMoneda_Brw>("TiposMoneda_Brw", {"CODIGO"}) | "Dora\t1.5" | Member::Changed{"2.5", "2.50"},
        list<SelecDepartamentos>("SelecDepartamentos", {"CODIGO", "NOMBRE"}),
        list<SelecGrupos>("SelecGrupos", {"GRUPOINV"}),
        list<SelecLineas>("SelecLineas", {"LINEAINV"}),
        list<SelDepartUpd>("SelDepartUpd", {"CODIGO", "NOMBRE"}) | "D4\tDora",
        list<GruposUpd_Brw>("GruposUpd_Brw", {"GRUPOINV"}) | "Dora",
        list<LineasUpd_Brw>("LineasUpd_Brw", {"LINEAINV"}) | "Dora",
        among(list<SelecClientes>("SelecClientes", {"CODIGO", "NOMBRE"}), {{"TIPREG", "1"}}, {{"TIPREG", "0"}}),
        among(list<SelecProveedores>("SelecProveedores", {"CODIGO", "NOMBRE"}), {}, {{"TIPREG", "1"}}),
        among(list<SelecClientesGYM>("SelecClientesGYM", {"CODIGO", "NOMBRE"}), {{"TIPREG", "1"}},
              {{"CODIGO", ".........."}}),
        list<Seleccionar_Espec_Brw>("Seleccionar_Espec_Brw", {"ESPECIALIDAD_ME"}),
        list<Servidores_Brw>("Servidores_Brw", {"CODSER", "NOMBRE"}) | "D4\tDora\t\tCalle 1\t\t555",
        list<Cuentas_Brw>("Cuentas_Brw", {"CUENTACON", "NOMBRE"}) | "D4\tDora",
        list<Cuentas_Bancos_Brw>("Cuentas_Bancos_Brw", {"CUENTACON", "NOMBRE"}) | "D4\tDora" |
            Member::Buttons{true, false, false},
        list<SelectCuentas>("SelectCuentas", {"CUENTACON", "NOMBRE"}) | "D4\tDora" |
            Member::Buttons{true, false, false},
        list<Beneficiarios_Brw>("Beneficiarios_Brw", {"NOMBRE", "CODBEN"}) | "D4\tDora",
        list<SelecBeneficiario>("SelecBeneficiario", {"NOMBRE"}) | "Dora" | Member::Changed{"Eva", "Dora"},
        list<CentrosCosto_Brw>("CentrosCosto_Brw", {"CENTROCOSTO"}) | "Dora",
        list<ConceptosRet_brw>("ConceptosRet_brw", {"CODRET", "NOMBRE"}) | "D4\tDora",
        list<SeleccConceptosRet>("SeleccConceptosRet", {"CODRET", "NOMBRE"}),
        list<Bancos_Brw>("Bancos_Brw", {"CODIGO", "NOMBRE"}) | "D4\tDora",
        list<SeleccBanco>("SeleccBanco", {"CODIGO", "NOMBRE"}),
        among(list<SeleccBancoInterno>("SeleccBancoInterno", {"CODIGO", "NOMBRE"}), {}, {{"BANCOINTERNO", "1"}}),
    };
    return all;
}

// Sorted by code and by name alike, so the same person comes first in either kind of list. The
// second one brings a quote, a backslash and both LIKE wildcards, to expose text that reaches the
// SQL unescaped or as a pattern.
constexpr const char* people[][2] = {{"A1", "Ana"}, {"B'%_", "Be'to \\ 100%"}, {"C3", "Carla"}};

class Masters : public tests::OnBoth {
  protected:
    Masters() {
        createAll();
        // The configuration lists offer their edit buttons only while accecon is on; one test
        // below switches it off.
        dct->cat1 = dct->accarc = dct->accecon = true;
        dct->nomcat1 = "Departamento", dct->nomcat2 = "Grupo", dct->nomcat3 = "Línea";
    }

    // Stores the three people and, if the member has something it must not list, a decoy. A window
    // that fails to filter then shows four rows where the tests expect three.
    void fill(const Member& member) {
        connection->prepared(std::string("DELETE FROM ") + member.table().stored).run();
        for (const auto& person : people) add(member, person, {});
        if (!member.never.empty()) add(member, {"B3", "Nadie"}, member.never);
    }
    static void add(const Member& member, const char* const (&person)[2], const std::vector<Member::Extra>& more) {
        const auto row = member.table().make();
        row->prime();
        // A member with a single field has no code and starts at person[1], the name. With two
        // fields, person[0] and person[1] are written in the order given.
        const std::size_t first = member.fields.size() == 1 ? 1 : 0;
        for (std::size_t i = 0; i < member.fields.size(); ++i) row->field(member.fields[i]).write(person[first + i]);
        // The order matters: more comes last and may overwrite earlier values. The decoy of
        // TiposDevolucion_Brw starts with CODDEV "B3" and ends with "SINFACTURA".
        for (const auto* extras : {&member.all, &more})
            for (const auto& [field, value] : *extras) row->field(field).write(std::string(value));
        qv::insert(*row);
    }
};

bool in(const std::string& text, const std::string& part) { return text.find(part) != std::string::npos; }

/** Where a list searches by name: every character but "*" and "?" is itself, and nothing is chosen of nothing. */
void search(User& u, const std::string& second) {
    const std::string title = u.title();
    if (!u.shows("Buscar") && !u.shows("Buscar en nombre")) return;
    u.press(key::F2);
    // Only the name with 100% contains a percent sign; passed on as a wildcard, it would match all
    // three rows.
    u.type("*%*\n");
    EXPECT_EQ(u.rows(), 1);
    EXPECT_TRUE(in(u.row(), second)) << u.row();
    u.press(key::F2);
    // As a LIKE pattern A_a would match Ana, but literally it matches nothing. The second Enter
    // falls on the empty list, and the unchanged title shows that the window did not close.
    u.type("A_a\n\n");
    EXPECT_EQ(u.rows(), 0);
    EXPECT_EQ(u.title(), title);
}

// The windows use one of two labels. If neither is shown the result is "Borrar", which callers can
// then check as absent.
const char* deleteButton(User& u) { return u.shows("Eliminar") ? "Eliminar" : "Borrar"; }

}  // namespace

ON_BOTH_DATABASES(Masters);

// One record goes through three openings: it receives the second person, then gives the starting
// position and survives a cancelled choice, and is finally viewed. The later parts depend on the
// first choice.
TEST_P(Masters, AreChosenFrom) {
    for (const Member& member : members()) {
        SCOPED_TRACE(member.name);
        fill(member);
        const auto row = member.table().make();
        // The comparison serves as an index: false picks the code at 0, true picks the name at 1
        // for members that have only a name.
        const auto code = [&](int person) { return std::string(people[person][member.fields.size() == 1]); };
        const auto chosen = [&] { return row->field(member.fields[0]).read().text; };
        play([&] { EXPECT_TRUE(member.open(Request::Select, *row)); },
             [&](User& u) {
                 EXPECT_EQ(u.rows(), 3);
                 EXPECT_TRUE(in(u.row(), code(0))) << "opens at " << u.row();
                 u.shot(std::string("masters/") + member.name + ".png");
                 u.type(code(1));
                 EXPECT_TRUE(in(u.row(), code(1))) << "typing finds " << u.row();
                 u.press(key::Enter);
             });
        EXPECT_EQ(chosen(), code(1));
        play([&] { EXPECT_FALSE(member.open(Request::Select, *row)); },
             [&](User& u) {
                 EXPECT_TRUE(in(u.row(), code(1))) << "opens at " << u.row() << " and not at the row of the caller";
                 u.press(key::End);
                 search(u, code(1));
                 u.press(key::BackTab);
             });
        EXPECT_EQ(chosen(), code(1)) << "a cancelled choice changes nothing";
        play([&] { member.open(Request::View, *row); },
             [&](User& u) {
                 for (const char* button : {"Agregar", "Modificar", deleteButton(u)})
                     EXPECT_FALSE(u.shows(button)) << button;
                 u.press(key::Esc);
             });
    }
}

TEST_P(Masters, OfTheConfigurationAreOnlyPickedWithoutIt) {
    dct->accecon = false;
    for (const Member& member : members()) {
        if (!std::set<std::string>{"Tipos_Operaciones", "TiposDevolucion_Brw"}.contains(member.name)) continue;
        SCOPED_TRACE(member.name);
        fill(member);
        const auto row = member.table().make();
        play([&] { EXPECT_TRUE(member.open(Request::Select, *row)); },
             [](User& u) {
                 for (const char* button : {"Agregar", "Modificar", deleteButton(u)})
                     EXPECT_FALSE(u.shows(button)) << button;
                 // Hidden buttons alone would not prove that deleting is blocked, so the key is
                 // tried too; no message means that no question came up.
                 u.press(key::Delete);
                 EXPECT_EQ(u.message(), "");
                 u.press(key::Enter);
             });
    }
}

// The steps build on each other: the added Dora is highlighted, then changed, then deleted, so the
// count goes from 3 to 4 and back to 3.
TEST_P(Masters, AreMaintained) {
    for (const Member& member : members()) {
        if (!member.added) continue;
        SCOPED_TRACE(member.name);
        fill(member);
        const auto row = member.table().make();
        play([&] { member.open(Request::Change, *row); },
             [&](User& u) {
                 const auto& [adds, changes, removes] = member.buttons;
                 EXPECT_EQ(u.shows("Agregar"), adds);
                 EXPECT_EQ(u.shows("Modificar"), changes);
                 EXPECT_EQ(u.shows(deleteButton(u)), removes);
                 if (adds) {
                     u.click("Agregar");
                     u.click("Aceptar");
                     // Some forms may complain about the empty row and others not. Either way the
                     // form has to stay open, which shows by the list's button being out of sight.
                     if (!u.message().empty()) u.answer("Aceptar");
                     EXPECT_FALSE(u.shows("Agregar")) << "an empty row is none";
                     u.type(member.added);
                     u.shot(std::string("masters/") + member.name + "_form.png");
                     u.click("Aceptar");
                     EXPECT_EQ(u.message(), "");
                     if (u.shows("Aceptar")) u.press(key::Esc);  // ready for the next one
                     EXPECT_EQ(u.rows(), 4);
                     EXPECT_TRUE(in(u.row(), "Dora")) << "the new row is highlighted, not " << u.row();
                 }
                 if (changes) {
                     u.click("Modificar");
                     u.type(member.changed.typed);
                     u.click("Aceptar");
                     EXPECT_EQ(u.message(), "");
                     EXPECT_TRUE(in(u.row(), member.changed.shown)) << u.row();
                 }
                 if (u.shows("Consulta")) {
                     const std::string before = u.row();
                     u.click("Consulta");
                     u.type("X\tX\tX");
                     u.click("Aceptar");
                     EXPECT_EQ(u.row(), before) << "it was only looked at";
                 }
                 if (removes) {
                     u.click(deleteButton(u));
                     u.answer("Sí");
                     EXPECT_EQ(u.rows(), 3);
                 }
                 u.press(key::Esc);
             });
    }
}

}  // namespace shop
