/*
 * Lays out short formats over rows in memory and checks what becomes of their texts: the words,
 * how they are cut or wrapped, where they stand, and how they fit into columns of one width. one()
 * returns the line of a single row, places() lists texts with their heights, and the tests in
 * columns go through plainText().
 */
#include "runtime/print/tests/rows.h"

namespace {

std::string one(const std::string& objects, const Lines::Row& row, const std::string& band = "band detail 30") {
    Lines lines;
    lines.rows.push_back(row);
    return lines.printed("page size=100x100 margin=0\n" + band + "\n" + objects);
}

TEST(Texts, FieldsAmongWords) {
    const Lines::Row row{"Norte", 7, qv::Number::of("1234.5"), "Calle 1"};
    // Doubled braces print one brace, what follows a bar is the picture, and an equals sign makes
    // the whole text an expression. NUMERO is 7, so the condition that asks for 8 leaves its text
    // out.
    const std::pair<const char*, const char*> cases[] = {
        {R"-("Zona {ZONA}, {{n}")-", "Zona Norte, {n}"},
        {R"-("{IMPORTE} y {IMPORTE|n12.`2}")-", "1,234.50 y 1.234,50"},
        {R"-("=IMPORTE * 2")-", "2,469.00"},
        {R"-("{IF(NUMERO > 5, 'más', 'menos')|s10}")-", "más"},
        {R"-("{ZONA}" upper)-", "NORTE"},
        {R"-("{ZONA}" if="NUMERO = 8")-", ""},
        {R"-("{MONTHNAME(DATE(5, 6, 2024))}, {DATE(5, 6, 2024)}")-", "junio, 05/06/2024"},
    };
    for (const auto& [text, printed] : cases)
        EXPECT_EQ(one(std::string("text 0 0 90 5 ") + text, row), printed) << text;
}

TEST(Texts, AChoiceOfTextsIsNotCutToTheWidthOfOneOfThem) {
    // These are 66 characters, more than the 60 that ZONA is declared with; NUMERO is 7, so the
    // longer NOTA is chosen.
    const std::string longer = std::string(60, 'i') + " y más";
    EXPECT_EQ(one(R"-(text 0 0 99 5 "=IF(NUMERO = 1, ZONA, NOTA)")-", {"Norte", 7, 0, longer}), longer);
}

TEST(Texts, LinesWithoutValuesCloseUp) {
    const std::string text = R"-(text 0 0 90 20 "{ZONA}\nTel. {NOTA}\nRUC {NUMERO}")-";
    // The line of NOTA goes away together with its label when there is no value, and the next one
    // moves up.
    EXPECT_EQ(one(text, {"Norte", 7, 0}), "Norte|RUC 7");
    EXPECT_EQ(one(text, {"Norte", 7, 0, "226"}), "Norte|Tel. 226|RUC 7");
}

TEST(Texts, AmountsAreNeverCutOthersEndInAnEllipsis) {
    const Lines::Row row{"Constructora Los Almendros", 7, qv::Number::of("123456.78")};
    EXPECT_EQ(one(R"-(text 0 0 20 5 "{ZONA}")-", row), "Constructo…");
    EXPECT_EQ(one(R"-(text 0 0 30 5 "{ZONA}" shrink)-", row), row.zona);
    // Shrinking stops at half the size, which fits the same letters into 10 mm as the full size
    // into 20.
    EXPECT_EQ(one(R"-(text 0 0 10 5 "{ZONA}" shrink)-", row), "Constructo…") << "at half its size";
    EXPECT_EQ(one(R"-(text 0 0 15 5 "=IMPORTE")-", row), "123,456.78") << "in smaller letters";
    // A cut amount would read as a different amount, so signs take its place when smaller letters
    // do not help either.
    EXPECT_EQ(one(R"-(text 0 0 8 5 "=IMPORTE")-", row), "####");
    EXPECT_EQ(one(R"-(text 0 0 20 10 "{ZONA}" wrap)-", row), "Constructora|Los Almen…");
}

/** Where each text stands, in tenths of a millimetre from the top of the first. */
std::string places(const std::string& format, const Lines::Row& row) {
    Lines lines;
    // The second row shows where the first one ended.
    lines.rows = {row, {"fin", 0, 0}};
    const auto pages = lines.pages("page size=100x100 margin=0\n" + format);
    std::string all;
    // Heights are in hundredths of a millimetre, hence the division by 10 for tenths.
    for (const print::Item& item : (*pages)[0].items)
        if (item.kind == print::Item::text)
            all += pages->words((*pages)[0], item).text + ":" + std::to_string((item.y - (*pages)[0].items[0].y) / 10) +
                   " ";
    return all;
}

TEST(Texts, WhatGrowsPushesDownWhatIsBelow) {
    const std::string format = R"-(band detail 15
  text  0 0 20 5 "{NOTA}" grow
  text 50 0 20 5 "al lado"
  text  0 5 20 5 "{NUMERO}"
  text 50 5 20 5 "=NUMERO + 1"
  text 50 10 20 5 "fin" if="ZONA = 'fin'")-";
    EXPECT_EQ(places(format, {"A", 1, 0, "corta"}), "corta:0 al lado:0 1:50 2:50 al lado:150 0:200 1:200 fin:250 ");
    // Three lines of note are 85 higher than one: what stands below moves from 50 to 135 and the
    // next row from 150 to 235, while the text beside the note stays at 0.
    EXPECT_EQ(places(format, {"A", 1, 0, "una nota de tres líneas que no cabe"}),
              "una nota de:0 tres líneas:42 que no cabe:85 al lado:0 1:135 2:135 al lado:235 0:285 1:285 fin:335 ");
}

TEST(Texts, WhatIsMissingGivesUpItsRoom) {
    const std::string format = R"-(band detail 25 close
  text  0  0 20 5 "Subtotal"
  text  0  5 20 5 "Descuento" if="NUMERO <> 0"
  text 30  5 20 5 "=NUMERO" if="NUMERO <> 0"
  text  0 10 20 5 "IVA" if="IMPORTE <> 0"
  text 30 10 20 5 "=IMPORTE" if="IMPORTE <> 0"
  text  0 18 50 5 "Total")-";
    // Both lines of 5 mm are missing, so Total moves from 18 mm up to 8. The cut ends inside the
    // second row, which starts with the same text.
    EXPECT_EQ(places(format, {"A", 0, 0}).substr(0, 24), "Subtotal:0 Total:80 Subt");
    // Only the discount is missing, so IVA moves up from 10 mm to 5.
    EXPECT_EQ(places(format, {"A", 0, 5}).substr(0, 32), "Subtotal:0 IVA:50 5.00:50 Total:");
}

TEST(Texts, ErrorsNameTheObjectAndTheWayOut) {
    const std::pair<const char*, const char*> cases[] = {
        {R"-(text 0 0 9 5 "{INPORTE}")-",
         "Objeto «{INPORTE}» de la banda «detalle»: No existe el nombre INPORTE. ¿Quiso decir IMPORTE?"},
        {R"-(text 0 0 9 5 "{SUM(NUMERO, pais)}")-", "No existe el grupo «pais»"},
        {R"-(text 0 0 9 5 "{NUMERO")-", "Falta la llave"},
        {R"-(text 0 0 9 5 "x" if="NUMERO >")-", "Falta un valor"},
    };
    for (const auto& [text, wanted] : cases) {
        try {
            one(text, {"A", 1, 0});
            ADD_FAILURE() << text;
        } catch (const print::Trouble& trouble) {
            // Searched for rather than compared, since a case may give just a part of the message.
            EXPECT_NE(std::string(trouble.what()).find(wanted), std::string::npos) << trouble.what();
        }
    }
}

TEST(Texts, TheSameFormatInFortyColumns) {
    Lines lines;
    lines.rows = {{"Pintura látex interior blanco hueso, cubeta 5 gal.", 1, qv::Number::of("74.90")}, {"Brocha", 3, 4}};
    lines.rows[0].nota = lines.rows[0].zona;
    lines.rows[1].nota = "Brocha profesional 3 pulg.";
    // The margins leave 72 mm for 40 columns, 1.8 mm each. The amounts end at 72 mm and so in the
    // last column; the total is 74.90 + 3 × 4.00 = 86.90.
    const auto pages = lines.pages(R"-(page roll=80 margin=4
band report-header 10
  text 0 0 40 5 "Factura 000044" bold
  text 32 0 40 5 "{DATE(5, 6, 2024)}" right
  line 0 6 72 0
band detail 9
  text 0 0 72 4 "{NOTA}" grow
  text 0 4 40 4 "{NUMERO} × {IMPORTE}"
  text 42 4 30 4 "=IMPORTE * NUMERO" right
  line 0 8.5 72 0 width=0.1
band report-footer 5
  text 0 0 40 5 "Total"
  text 42 0 30 5 "=SUM(IMPORTE * NUMERO)" right)-",
                                   40);
    EXPECT_EQ(print::plainText(*pages), R"-(Factura 000044                05/06/2024
----------------------------------------
Pintura látex interior blanco hueso,
cubeta 5 gal.
1 × 74.90                          74.90
Brocha profesional 3 pulg.
3 × 4.00                           12.00
Total                              86.90
)-");
}

TEST(Texts, ColumnsOfATextHaveRoomForTheirFigures) {
    Lines lines;
    lines.rows = {{"000116", 7, qv::Number::of("123456789.25"), "Comercializadora de Alimentos del Istmo"},
                  {"000117", 12345678, qv::Number::of("2500000.00"), "Ana"}};
    const std::string format = R"-(page letter landscape margin=10
band report-header 5
  text 0 0 12 5 "Documento"
  text 14 0 150 5 "Nombre"
band detail 5
  text 0 0 12 5 "{ZONA}"
  text 14 0 150 5 "{NOTA}"
  text 166 0 20 5 "{DATE(5, 6, 2024)}"
  text 188 0 15 5 "{NUMERO}" right
  text 205 0 50 5 "IVA 16 % de {IMPORTE}"
band report-footer 5
  line 0 0 259 0
  text 205 3 15 5 "=SUM(IMPORTE)" right)-";
    // Landscape leaves 259 mm for 80 columns, so the 15 mm of NUMERO would be under five, and
    // 12,345,678 needs ten. The names are cut to make room.
    EXPECT_EQ(print::plainText(*lines.pages(format, 80)), R"-(Docum… Nombre
000116 Comercializadora de Ali… 05/06/2024          7 IVA 16 % de 123,456,789.25
000117 Ana                      05/06/2024 12,345,678 IVA 16 % de 2,500,000.00
--------------------------------------------------------------------------------
                                                      125,956,789.25
)-");
    // At 50 columns the names are down to the mark alone, while numbers and dates remain whole.
    EXPECT_EQ(print::plainText(*lines.pages(format, 50)), R"-(Docum… Nombre
000116 … 05/06/2024          7 IVA 16 % de…
000117 … 05/06/2024 12,345,678 IVA 16 % de…
--------------------------------------------------
                               125,956,789.25
)-") << "what is too long is marked";
}

TEST(Texts, WordsRunOnWhereNothingStandsBesideThem) {
    Lines lines;
    lines.rows = {{"1", 7, qv::Number::of("12.50"), "Comercializadora de Alimentos"}, {"2", 7, 0, "Ana"}};
    // The 60 mm of the footer are some 12 of the 40 columns, yet its 36 characters print in full
    // as nothing else is on that line. In the first row NOTA has a neighbour and is cut.
    EXPECT_EQ(print::plainText(*lines.pages(R"-(page letter margin=10
band detail 5
  text 0 0 12 5 "{ZONA}"
  text 14 0 60 5 "{NOTA}"
  text 76 0 100 5 "{IF(ZONA = '1', 'Contribuyente especial desde 2020', '')}"
band report-footer 5
  text 0 0 60 5 "Gracias por su compra, vuelva pronto")-",
                                            40)),
              "1 Comercializadora… Contribuyente espec…\n"
              "2 Ana\n"
              "Gracias por su compra, vuelva pronto\n");
}

TEST(Texts, ASignatureStandsBelowItsLine) {
    Lines lines;
    lines.rows = {{"1", 7, 0, "Ana"}};
    // Line and text share the height of 3 mm; the line gets a row of its own above instead of
    // running through the words.
    EXPECT_EQ(print::plainText(*lines.pages(R"-(page letter margin=10
band report-footer 12
  line 0 3 60 0 width=0.2
  text 0 3 80 5 "Recibido conforme" size=7 middle
  line 100 3 60 0 width=0.2
  text 100 3 80 5 "Por la empresa" size=7 middle)-",
                                            80)),
              "-----------------------                  ------------------------\n"
              "Recibido conforme                        Por la empresa\n");
}

}  // namespace
