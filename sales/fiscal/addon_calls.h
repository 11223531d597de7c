#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace shop::sales {

/** The result of a call to a fiscal printer or an invoice service. */
struct [[nodiscard]] Issued {
    std::int32_t number = 0;
    std::string refused{};             // why it was not done, in a sentence for the cashier
    std::vector<std::string> notes{};  // to tell in any case
    bool unreachable = false;          // no other document would fare better now

    explicit operator bool() const { return refused.empty(); }
};

/** The fields of an answer of the add-ons, in UTF-8. */
struct Answer {
    std::vector<std::string> fields;

    std::string field(std::size_t at) const { return at < fields.size() ? fields[at] : ""; }
    std::int32_t number(std::size_t at) const;  // 0 where there is none
    std::int32_t code() const { return number(0); }
    std::string text() const;  // what it says, for a message
};

/** Calls the add-ons and waits for them. A window uses a subclass that stays responsive meanwhile. */
class Caller {
  public:
    using Function = const char* (*)(const char*);

    virtual ~Caller() = default;
    virtual void doing(std::string_view /*notice*/) {}
    /** Asks the cashier a question that he may leave open. Nobody answers where there is no cashier. */
    virtual std::optional<bool> askCashier(const std::string& /*question*/) { return std::nullopt; }
    Answer ask(Function function, const std::string& request);

  protected:
    virtual std::string call(Function function, const std::string& request) { return function(request.c_str()); }
};

/** The add-ons speak Windows-1252; a character that has no place there becomes "?". */
std::string forAddons(std::string_view utf8);

}  // namespace shop::sales
