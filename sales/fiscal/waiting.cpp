/*
 * Runs the issuing of documents behind a wait notice. waitFor hands the work a caller that sends
 * each request to the add-on on another thread, while the thread of the windows keeps the notice
 * alive. issue adds the choice of the way and records the outcome in the document's mark: it is
 * removed on success and given the reason after a refusal. Exceptions end as refusals, so callers
 * have one kind of failure to handle.
 */
#include "sales/fiscal/waiting.h"

#include <chrono>
#include <future>
#include <optional>

#include "addons/kelbadds.h"
#include "runtime/store/records.h"
#include "runtime/windows/window.h"
#include "sales/fiscal/electronic.h"
#include "sales/fiscal/handover.h"
#include "sales/fiscal/pending.h"
#include "sales/fiscal/receipt.h"

using namespace ui;

namespace shop::sales {

namespace {

class Waiting : public Caller {
  public:
    explicit Waiting(std::string_view detail) : detail_(detail) {}

    void doing(std::string_view notice) override {
        notice_ = notice;
        if (wait_)
            wait_->say(notice_, detail_);
        else
            wait_.emplace(notice_, detail_);
    }

    std::optional<bool> askCashier(const std::string& question) override {
        // The notice goes before the question is shown. The next call of doing() puts up a new
        // one.
        wait_.reset();
        const int answer = choose(question, "&Sí|&No|&Todavía no se sabe", 3);
        if (answer == 1 || answer == 2) return answer == 1;
        return std::nullopt;
    }

  private:
    static constexpr int fewCalls = 10;  // only a search through a whole range of numbers takes more
    static constexpr std::chrono::seconds patience{3};

    std::string call(Function function, const std::string& request) override {
        const bool byService = function == _feEstatusFactura || function == _feFacturaElectronica;
        ++calls_;
        // Looked at before the request starts, when nothing of it has been sent. The text has the
        // form of an add-on's own refusal.
        if (cancelled(byService)) return "-1|Cancelado por el usuario.";
        // The worker uses this function's variables by reference, which holds because get() waits
        // for it. An exception of the worker comes out of get() on this thread and so reaches
        // waitFor.
        auto answer = std::async(std::launch::async, [&] { return Caller::call(function, request); });
        while (answer.wait_for(std::chrono::milliseconds(100)) != std::future_status::ready) {
            doing(notice_);
            cancelled(byService);  // from now on it can be, which the next call heeds
        }
        return answer.get();
    }

    /** Offers to end a long search, or the wait for a slow service. What a printer has begun it ends by itself. */
    bool cancelled(bool byService) {
        // Measured from the creation of the caller, so several quick requests to the service
        // together use up the patience too.
        const bool slow = byService && std::chrono::steady_clock::now() - begun_ > patience;
        return wait_ && (calls_ > fewCalls || slow) && !wait_->cancellable().progress(0, 0);
    }

    std::string notice_ = "Un momento por favor...", detail_;
    std::optional<Wait> wait_;
    int calls_ = 0;
    const std::chrono::steady_clock::time_point begun_ = std::chrono::steady_clock::now();
};

Issued issueBy(Issuing way, const std::string& control, const SaleSwitches& window, Caller& caller) {
    if (way == Issuing::receipt) return issueReceipt(control, window, caller);
    if (way == Issuing::service) return sendElectronic(control, caller);
    caller.doing("Un momento por favor, imprimiendo factura electrónica...");
    return handOver(control);
}

void keepMark(const std::string& control, const Issued& issued) {
    if (issued) return pending::unmark(control);
    PorEmitir pem;
    pem.control = control;
    if (!qv::get(pem)) return;  // another station's
    // Keeps the last part of the refusal. Without a bar rfind gives npos, and npos + 1 is 0, which
    // takes the whole text.
    pem.motivo = issued.refused.substr(issued.refused.rfind('|') + 1);
    qv::update(pem);
}

}  // namespace

Issued waitFor(const std::function<Issued(Caller&)>& work, std::string_view detail) {
    Issued issued;
    try {
        // Lives inside the try block, so its notice is gone before the notes are shown, also after
        // an exception.
        Waiting caller(detail);
        issued = work(caller);
    } catch (const std::exception& error) {
        qv::logError("Issuing", error);
        issued.refused = error.what();
    }
    for (const std::string& note : issued.notes) message(note, Icon::warning, "Informe de error");
    return issued;
}

Issued issue(const std::string& control, Issuing way, const SaleSwitches& window) {
    return waitFor([&](Caller& caller) {
        const Issued issued = issueBy(way, control, window, caller);
        // An exception in issueBy skips this, and the mark then stays as it was.
        keepMark(control, issued);
        return issued;
    });
}

}  // namespace shop::sales
