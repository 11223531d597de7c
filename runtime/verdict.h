#pragma once
#include <string>

namespace qv {

/**
 * What a check answers: either all is well, or it refuses with a sentence for the user.
 *
 *     qv::Verdict checkCode(std::string_view code) {
 *         if (code.empty()) return "Indique el código.";
 *         return {};
 *     }
 *     if (!ui::passes(checkCode(code))) return;     // shows the refusal
 */
class [[nodiscard]] Verdict {
  public:
    Verdict() = default;
    Verdict(std::string why) : why_(std::move(why)) {}
    Verdict(const char* why) : why_(why) {}

    bool ok() const { return why_.empty(); }
    bool refused() const { return !ok(); }
    const std::string& why() const { return why_; }

  private:
    std::string why_;
};

}  // namespace qv
