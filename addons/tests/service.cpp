#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

#include "addons/kelbadds.h"
#include "addons/request/electronic.h"
#include "addons/tests/standin.h"
#include "tests/system/system.h"

using namespace fiscal;

namespace {

class Service : public testing::Test {
  protected:
    Service() {
        std::ofstream(folder / "KelbAdds.ini") << "SegundosConexion=1\nSegundosRespuesta=1\n";
        _IfCarpeta(folder.string().c_str());
        invoice.service = {"57", "900", "yo", "secreta", "t1", "t2", standIn.url};
        invoice.taxes = {{"100", "19", "19"}, {"50", "5", "2.5"}};
        invoice.customer.name = "P\xE9rez & <Hijos> | Cia\r";
        invoice.customer.postalCode = "0501";
        invoice.prefix = "FE";
        invoice.number = "12";
        invoice.total = "171.5";
        invoice.reason = "2";
        invoice.items.push_back({"1", "A", "Taza", "0", "2", "50", "50", "19", "19", "0", "Comentarios", "UND"});
    }

    std::string send() const { return _feFacturaElectronica(write(invoice).c_str()); }
    std::string status(const std::string& number) const {
        return _feEstatusFactura(writeStatus(invoice.service, "FE", number).c_str());
    }

    const tests::Folder own;
    const std::filesystem::path& folder = own.path;
    StandIn standIn;
    ElectronicInvoice invoice;
};

TEST_F(Service, TakesAnInvoiceAndKnowsItAfterwards) {
    EXPECT_EQ(status("12"), "105|");
    // The identifier is padded to 40 characters: seven for id-FE12 and 33 spaces. The status
    // answer below gives it without padding.
    EXPECT_EQ(send(), "200|id-FE12" + std::string(33, ' ') + "|2026-01-02 03:04:05|Procesado||FE12");
    const std::string sent = standIn.documents().back();
    for (const char* part :
         {"<Nombre>P\xC3\xA9rez &amp; &lt;Hijos&gt;   Cia </Nombre>", "<CodigoPostal>0501</CodigoPostal>",
          "<Impuesto><Codigo>01</Codigo><Base>50.00</Base><Tasa>5.00</Tasa><Monto>2.50</Monto></Impuesto>",
          "<TotalFactura>171.5</TotalFactura>", "<TipoDevol>2</TipoDevol>", "<Precio>50.00</Precio>",
          "<Unidad>UND</Unidad>"})
        EXPECT_NE(sent.find(part), std::string::npos) << part << "\n" << sent;
    EXPECT_EQ(status("12"), "200||id-FE12|2026-01-02 03:04:05");
}

TEST_F(Service, AnswersAreReadAsXml) {
    // The first case skips a code inside a comment, reads CDATA literally and turns the character
    // reference 243 into one byte. The last has a complete code 200 but is cut off later, and must
    // still count as a failure.
    const std::pair<std::string, const char*> cases[] = {
        {"<r><!-- <Codigo>1</Codigo> --><Codigo><![CDATA[114]]></Codigo>"
         "<Mensaje>Raz&#243;n <![CDATA[<a> &amp;]]></Mensaje></r>",
         "114|Raz\xF3n <a> &amp;"},
        {std::string(65536, '<') + ">", "-1|Error invocando servicio !"},
        {"<r><Codigo>200</Codigo><UUID>cut off", "-1|Error invocando servicio !"}};
    for (const auto& one : cases) {
        const tests::Service other([&](const std::string&) { return tests::httpAnswer(one.first); });
        invoice.service.address = other.url();
        EXPECT_EQ(status("12"), one.second);
    }
}

TEST_F(Service, EveryFailureIsAnAnswerThatTellsNoSecret) {
    const struct {
        StandIn::Mood mood;
        const char* answer;
        bool taken;
    } cases[] = {{StandIn::late, "-1|Error invocando servicio !", true},
                 {StandIn::hangsUp, "-1|Error invocando servicio !", false},
                 {StandIn::losesAnswer, "-1|Error invocando servicio !", true},
                 {StandIn::nonsense, "-1|Error invocando servicio !", false},
                 {StandIn::broken, "-1|Error invocando servicio !", true}};
    for (const auto& [mood, answer, taken] : cases) {
        SCOPED_TRACE(mood);
        // A longer number for each case, 120, then 1200 and so on, so that a document taken in an
        // earlier case cannot affect this one.
        invoice.number += "0";
        standIn.mood = mood;
        EXPECT_EQ(send(), answer);
        standIn.mood = StandIn::fine;
        EXPECT_EQ(status(invoice.number).substr(0, 4), taken ? "200|" : "105|");
    }
    standIn.mood = StandIn::refuses;
    EXPECT_EQ(send(), "114|" + std::string(40, ' ') + '|' + std::string(19, ' ') +
                          "||Falta el <NIT>   200 a\xF1os, clave ***|");
    invoice.service.address = "http://127.0.0.1:1/";
    EXPECT_EQ(send(), "-1|No hay conexi\xF3n de internet!");
    // The unreachable address is still set, so this answer also shows that the country is checked
    // before a connection is reported as missing.
    invoice.service.country = "58";
    EXPECT_EQ(send(), "-1|La factura electr\xF3nica por servicio no est\xE1 disponible en este pa\xEDs.");
    EXPECT_TRUE(std::string(_feEstatusFactura(nullptr)).starts_with("-1|"));
}

}  // namespace
