#include <optional>
#include <set>
#include <utility>

#include "data/company/texts.h"
#include "data/tables/movbanco.h"
#include "data/tables/saldobancos.h"
#include "reports/rows/families.h"

namespace shop::reports {

namespace {

qv::Date firstDayOf(const ReportRun& run) {
    return qv::Date(static_cast<std::int32_t>(run.value("Fechadesde").read().number.whole()));
}

/** In month mode: a bank's reconciled balance at the end of the month before, and its balance after each movement. */
class BankBalance final : public RowHook {
  public:
    explicit BankBalance(ReportRun& run)
        : run_(run),
          movement_(run.record<Movbanco>("MOV")),
          reconciled_(run.record<SaldoBancos>("SAB")),
          monthMode_(run.shared("GLO:SALDOPORMES", "byte")) {
        reads = Fields{movement_.codigo, movement_.debitos, movement_.creditos, movement_.montoidb,
                       reconciled_.saldoconact};
        monthMode_.clear();
    }
    void begin() override {
        bank_.reset();
        run_.set("FechaSaldoAnterior", monthMode_.empty() ? qv::Date() : firstDayOf(run_) - 1);
    }
    void row() override {
        if (monthMode_.empty()) return;
        if (std::exchange(bank_, movement_.codigo.str()) != movement_.codigo.str()) startBank();
        if (!counted_.insert(movement_.rid).second) return;  // a further accounting line of the same movement
        balance_ = balance_ + movement_.debitos - movement_.creditos;
        if (!run_.value("MostrarIDB").empty()) balance_ = balance_ - movement_.montoidb;
        run_.set("SaldoActual", balance_);
    }

  private:
    /** The filter has taken its dates by now, so `Fechahasta` is free to show the day of the opening balance. */
    void startBank() {
        counted_.clear();
        balance_ = reconciled_.saldoconact;
        run_.set("SaldoMesAnterior", balance_);
        run_.set("Fechahasta", run_.value("FechaSaldoAnterior").read());
    }

    ReportRun& run_;
    Movbanco& movement_;
    SaldoBancos& reconciled_;
    const qv::Variable monthMode_;
    std::optional<std::string> bank_;
    std::set<std::int64_t> counted_;
    qv::Number balance_;
};

}  // namespace

void addBankBalancesHooks(ReportRun& run) {
    run.fill([&run] {
        if (const qv::Date day = firstDayOf(run)) run.set("MESENLETRAS", texts::month(day.month()));
    });
}

void addBankBookHooks(ReportRun& run) {
    addBankBalancesHooks(run);
    run.add<BankBalance>();
}

}  // namespace shop::reports
