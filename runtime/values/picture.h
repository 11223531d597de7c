#pragma once
#include <string>
#include <string_view>

#include "runtime/values/variable.h"

namespace qv {

/** How a value is shown and typed: "n-17.2", "d06", "s40", "P##/##/####P", with or without "@", letter case free. */
class Picture {
  public:
    Picture() = default;
    Picture(std::string_view text);

    std::string show(const Value& value) const;
    /** What a user typed, as a value. False: it is none in this picture. */
    bool read(std::string_view typed, Value& value) const;
    int width() const;      // characters at most
    bool number() const;    // aligned right, typed with digits only
    const std::string& text() const { return text_; }

  private:
    std::string text_;
};

/** show(total, "n10.2"); without a picture as the kind of value is usually shown. */
std::string show(const Value& value, const Picture& picture);
std::string show(const Variable& variable);

}  // namespace qv
