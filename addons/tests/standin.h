#pragma once
#include <atomic>
#include <functional>
#include <mutex>
#include <set>
#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "tests/system/service.h"

/** The text of the first element of that name. */
inline std::string elementOf(const std::string& xml, const std::string& name) {
    const std::size_t at = xml.find('<' + name + '>');
    if (at == std::string::npos) return "";
    const std::size_t start = at + name.size() + 2;
    return xml.substr(start, xml.find("</" + name + '>', start) - start);
}

/** Stands in for the electronic-invoice service: knows numbers, takes each once, and fails as it is told. */
class StandIn {
  public:
    /** How it treats documents. `late` answers after 1.3 s; it takes them, as do `losesAnswer` and `broken`. */
    enum Mood { fine, refuses, late, hangsUp, losesAnswer, nonsense, broken };

    StandIn() { url = service_.url(); }

    void know(const std::string& number) {
        const std::lock_guard guard(lock_);
        known_.insert(number);
    }
    std::vector<std::string> documents() const {  // those that it took, as they came
        const std::lock_guard guard(lock_);
        return documents_;
    }
    std::string questions() {  // since they were last asked for: "FE10 FE11 "
        const std::lock_guard guard(lock_);
        return std::exchange(questions_, "");
    }

    /** Called on the service's thread for each question about a number. Set it before the first request. */
    std::function<void()> whenAsked = [] {};

    std::string url;
    std::atomic<Mood> mood = fine, statusMood = fine;

  private:
    std::string answerTo(const std::string& request) {
        const std::string asked = elementOf(request, "Documento");
        const Mood now = asked.empty() ? mood : statusMood;
        if (!asked.empty()) whenAsked();
        if (now == hangsUp) return "";
        std::string body = "<html>200</html>";
        if (now != nonsense)
            body = "<s:Envelope><s:Body>" + (asked.empty() ? take(request) : status(asked)) + "</s:Body></s:Envelope>";
        if (now == losesAnswer) return "";
        if (now == late) std::this_thread::sleep_for(std::chrono::milliseconds(1300));
        return tests::httpAnswer(body, now == broken ? "500 No" : "200 OK");
    }

    static std::string receipt(const std::string& number) {
        return "<a:Codigo>200</a:Codigo><UUID>id-" + number + "</UUID><Fecha>2026-01-02 03:04:05</Fecha>";
    }

    std::string status(const std::string& number) {
        const std::lock_guard guard(lock_);
        questions_ += number + ' ';
        return known_.contains(number) ? receipt(number) : "<a:Codigo>105</a:Codigo>";
    }

    std::string take(const std::string& request) {
        const std::lock_guard guard(lock_);
        if (mood == refuses)
            return "<Codigo>114</Codigo><Mensaje>Falta el &lt;NIT&gt; | 200 a\xC3\xB1os, clave " +
                   elementOf(request, "Clave") + "</Mensaje>";
        const std::string number = elementOf(request, "PrefijoVTA") + elementOf(request, "Consecutivo");
        if (!known_.insert(number).second) return "<Codigo>101</Codigo><Mensaje>Documento duplicado</Mensaje>";
        documents_.push_back(request);
        return receipt(number) + "<Resultado>Procesado</Resultado><Mensaje/><Numero>" + number + "</Numero>";
    }

    mutable std::mutex lock_;
    std::set<std::string> known_;
    std::vector<std::string> documents_;
    std::string questions_;
    tests::Service service_{[this](const std::string& request) { return answerTo(request); }};
};
