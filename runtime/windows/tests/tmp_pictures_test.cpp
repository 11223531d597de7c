/*
 * Fills a list with 3000 invented products and saves screenshots of four windows under /tmp/pic: a
 * searchable list with a total, one with marks and editing in place, a tree, and an empty list. It
 * contains no expectations; the pictures are its result.
 */
#include <gtest/gtest.h>
#include "runtime/windows/driver.h"
using namespace ui;
namespace { struct P { qv::Text<15> code; qv::Text<60> name; qv::Text<20> ref; qv::Decimal<2,17> stock, price; std::int32_t labels=0, level=1; std::uint8_t kind=0; qv::Date day; }; }
TEST(Tmp, Pictures) {
    std::vector<P> all; 
    // The last name has 66 characters, more than the 60 of the field it goes into, even before the
    // suffix is added.
    const char* n[]={"Tornillo acero","Taladro aluminio","Disco madera","Llave goma","Sierra plástico para corte de precisión con hoja de acero templado"};
    // All values derive from i, so each run shows the same rows. For i = 7: code P0000140,
    // reference R-055433, stock 259, level 1 and kind 1. Levels repeat every seven rows as 1, 2,
    // 2, 3, 3, 3, 3, which gives the tree its branches.
    for(int i=0;i<3000;++i){P p; char b[20]; snprintf(b,20,"P%07d",i*20); p.code=b; p.name=std::string(n[i%5])+" 1/4 pulg. serie "+std::to_string(i%40); snprintf(b,20,"R-%06d",i*7919%100000); p.ref=b; p.stock=i*37%400; p.price=qv::Number(i*7919%90000,2); p.level= i%7==0?1: i%7<3?2:3; p.kind=i%5==2; p.day=qv::Date(2024,1,1)+i; all.push_back(p);}    
    // The single p is the record that the columns of all four windows are bound to.
    P p; qv::Decimal<2,17> sum; std::string typed; std::vector<std::int64_t> marks;
    // Typing P003 looks for codes that start at P0030000, row 1500, far below the 13 rows shown at
    // first.
    play([&]{
        Window w("Productos y servicios"); w.entry("&Buscar:", typed, "s40").wide(); 
        auto& l=w.list(p, all); l.locate(typed); l.rows(13);
        l.column("Código", p.code); l.column("Descripción", p.name, "s40"); l.column("Referencia", p.ref); l.column("Existencia", p.stock,"n12.2").total(sum); l.column("Precio", p.price,"n12.2");
        w.text("Total:", sum); w.focus(l);
        w.command("S&eleccionar", []{}).icon("check").main(); w.cancel(); w.run();
    },[&](User& u){ u.shot("/tmp/pic/a0.png"); u.type("P003"); u.shot("/tmp/pic/a1.png"); u.heading("Precio"); u.heading("Precio"); u.shot("/tmp/pic/a2.png"); u.press(key::Esc);});
    play([&]{
        Window w("Etiquetas de productos");
        // The look depends on the row held in p: bold once it has labels, and another colour and
        // icon when kind is set.
        auto& l=w.list(p, all); l.marks(marks); l.rows(13); l.row([&](Style& s){ s.bold = p.labels>0; if(p.kind) s.colour=Tone::danger; s.icon= p.kind?"wrench":"package"; });
        l.column("", {}); l.column("Código", p.code); l.column("Descripción", p.name, "s40"); l.column("Etiquetas", p.labels, "n6b").inPlace(); l.column("Existencia", p.stock,"n12.2"); l.column("Precio", p.price,"n12.2");
        w.command("&Quitar marcas", [&]{marks.clear();}).icon("x"); w.command("&Imprimir", []{}).icon("printer").main(); w.cancel(); w.run();
    },[&](User& u){ u.press(key::Space); u.press(key::Down); u.press(key::Down); u.press(key::Space); u.type("4\n2\n12"); u.shot("/tmp/pic/b1.png"); u.press(key::Esc); u.press(key::Esc);});
    play([&]{
        Window w("Árbol");
        auto& l=w.list(p, all); l.levels(p.level); l.rows(10);
        l.column("Código", p.code); l.column("Descripción", p.name, "s40"); w.cancel(); w.run();
    },[&](User& u){ u.press(key::Down); u.press(key::Left); u.shot("/tmp/pic/c1.png"); u.press(key::Esc);});
    // Only now, since the three windows above need the rows.
    all.clear();
    play([&]{
        Window w("Vacía"); 
        auto& l=w.list(p, all); l.rows(8);
        // Repeats four columns four times, sixteen in all, to have a wide table through which
        // Right can move although it has no rows.
        for(int i=0;i<4;++i){ l.column("Código", p.code); l.column("Descripción larga del producto", p.name); l.column("Existencia", p.stock,"n12.2"); l.column("Fecha", p.day);} w.cancel(); w.run();
    },[&](User& u){ u.shot("/tmp/pic/d1.png"); u.press(key::Right); u.press(key::Right);u.press(key::Right); u.shot("/tmp/pic/d2.png"); u.press(key::Esc);});
}
