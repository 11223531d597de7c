#pragma once
#include <initializer_list>
#include <string>
#include <utility>

#include "runtime/values/variable.h"
#include "runtime/verdict.h"

namespace qv {

/**
 * The verdict of a check that knows which field has to be corrected.
 *
 *     qv::Complaint checkTerms(Terms& terms) {
 *         return qv::firstFailed({{terms.collector.empty(), "No ha indicado el cobrador.", terms.collector},
 *                                 {terms.date.empty(), "No ha indicado la fecha.", terms.date}});
 *     }
 *     if (!w.passes(checkTerms(terms))) return;     // shows the refusal, and the cursor stands in that field
 */
class [[nodiscard]] Complaint : public Verdict {
  public:
    Complaint() = default;
    Complaint(Verdict verdict, Variable field) : Verdict(std::move(verdict)), field_(field) {}

    const Variable& field() const { return field_; }
    bool isAbout(const Variable& field) const { return refused() && field_.data == field.data; }

  private:
    Variable field_;
};

/** One line of a list of checks: when it fails, what the user reads then, and the field where he corrects it. */
struct FieldCheck {
    bool fails;
    std::string why;
    Variable field;
};

inline Complaint firstFailed(std::initializer_list<FieldCheck> checks) {
    for (const FieldCheck& check : checks)
        if (check.fails) return {check.why, check.field};
    return {};
}

}  // namespace qv
