#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <atomic>
#include <filesystem>
#include <fstream>
#include <set>
#include <thread>

#include "addons/kelbadds.h"
#include "addons/request/electronic.h"

using namespace fiscal;

namespace {

std::string between(const std::string& text, const std::string& from, const std::string& to) {
    const std::size_t at = text.find(from);
    if (at == std::string::npos) return "";
    const std::size_t start = at + from.size();
    return text.substr(start, text.find(to, start) - start);
}

/** Stands in for the service: knows numbers, takes documents, and fails as it is told. */
class StandIn {
  public:
    enum Mood { fine, refuses, late, hangsUp, losesAnswer, nonsense, broken };

    StandIn() {
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        bind(listener_, reinterpret_cast<sockaddr*>(&address), size);
        listen(listener_, 8);
        getsockname(listener_, reinterpret_cast<sockaddr*>(&address), &size);
        url = "http://127.0.0.1:" + std::to_string(ntohs(address.sin_port)) + "/";
        thread_ = std::thread([this] {
            for (pollfd ready{listener_, POLLIN, 0}; !stop_;) {
                if (poll(&ready, 1, 20) > 0) serve(accept(listener_, nullptr, nullptr));
            }
        });
    }
    ~StandIn() {
        stop_ = true;
        thread_.join();
        close(listener_);
    }

    std::string url, request;
    std::set<std::string> known;
    std::atomic<Mood> mood = fine;

  private:
    void serve(int client) {
        std::string text;
        char buffer[4096];
        while (text.find("</s:Envelope>") == std::string::npos) {
            const ssize_t got = read(client, buffer, sizeof buffer);
            if (got <= 0) break;
            text.append(buffer, std::size_t(got));
        }
        request = text;
        const std::string body = mood == hangsUp ? "" : mood == nonsense ? "<html>200</html>" : obey();
        if (mood == late) std::this_thread::sleep_for(std::chrono::milliseconds(1300));
        const std::string answer = std::string("HTTP/1.1 ") + (mood == broken ? "500 No" : "200 OK") +
                                   "\r\nConnection: close\r\nContent-Length: " + std::to_string(body.size()) +
                                   "\r\n\r\n" + body;
        if (mood != hangsUp && mood != losesAnswer) (void)!::send(client, answer.data(), answer.size(), MSG_NOSIGNAL);
        close(client);
    }

    std::string obey() {
        const std::string asked = between(request, "<Documento>", "<");
        const std::string sent = between(request, "<PrefijoVTA>", "<") + between(request, "<Consecutivo>", "<");
        std::string result;
        if (!asked.empty())
            result = known.count(asked) ? "<a:Codigo>200</a:Codigo>" : "<a:Codigo>105</a:Codigo>";
        else if (mood == refuses)
            result = "<Codigo>114</Codigo><Mensaje>Falta el &lt;NIT&gt; | 200 a\xC3\xB1os</Mensaje>";
        else if (known.insert(sent).second)
            result =
                "<Codigo>200</Codigo><UUID>abc</UUID><Fecha>2026-01-02 03:04:05</Fecha><Resultado>Procesado</Resultado>"
                "<Mensaje/><Numero>" +
                sent + "</Numero>";
        return "<s:Envelope><s:Body>" + result + "</s:Body></s:Envelope>";
    }

    int listener_ = socket(AF_INET, SOCK_STREAM, 0);
    std::atomic<bool> stop_ = false;
    std::thread thread_;
};

class Service : public testing::Test {
  protected:
    Service() {
        std::filesystem::create_directories(folder);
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
    ~Service() override { std::filesystem::remove_all(folder); }

    std::string send() const { return _feFacturaElectronica(write(invoice).c_str()); }
    std::string status(const std::string& number) const {
        return _feEstatusFactura(writeStatus(invoice.service, "FE", number).c_str());
    }

    const std::filesystem::path folder =
        std::filesystem::temp_directory_path() / ("kelbadds-service-" + std::to_string(getpid()));
    StandIn standIn;
    ElectronicInvoice invoice;
};

TEST_F(Service, TakesAnInvoiceAndKnowsItAfterwards) {
    EXPECT_EQ(status("12"), "105|");
    EXPECT_EQ(send(), "200|abc" + std::string(37, ' ') + "|2026-01-02 03:04:05|Procesado||FE12");
    const std::string sent = standIn.request;
    for (const char* part :
         {"<Nombre>P\xC3\xA9rez &amp; &lt;Hijos&gt;   Cia </Nombre>", "<CodigoPostal>0501</CodigoPostal>",
          "<Impuesto><Codigo>01</Codigo><Base>50.00</Base><Tasa>5.00</Tasa><Monto>2.50</Monto></Impuesto>",
          "<TotalFactura>171.5</TotalFactura>", "<TipoDevol>2</TipoDevol>", "<Precio>50.00</Precio>",
          "<Unidad>UND</Unidad>"})
        EXPECT_NE(sent.find(part), std::string::npos) << part << "\n" << sent;
    EXPECT_EQ(status("12"), "200|");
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
        invoice.number += "0";
        standIn.mood = mood;
        EXPECT_EQ(send(), answer);
        standIn.mood = StandIn::fine;
        EXPECT_EQ(status(invoice.number), taken ? "200|" : "105|");
    }
    standIn.mood = StandIn::refuses;
    EXPECT_EQ(send(), "114|" + std::string(40, ' ') + '|' + std::string(19, ' ') + "||Falta el <NIT>   200 a\xF1os|");
    invoice.service.address = "http://127.0.0.1:1/";
    EXPECT_EQ(send(), "-1|No hay conexi\xF3n de internet!");
    invoice.service.country = "58";
    EXPECT_EQ(send(), "-1|La factura electr\xF3nica por servicio no est\xE1 disponible en este pa\xEDs.");
    EXPECT_TRUE(std::string(_feEstatusFactura(nullptr)).starts_with("-1|"));
}

}  // namespace
