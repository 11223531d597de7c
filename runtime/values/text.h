#pragma once
#include <string>
#include <string_view>

namespace qv {

std::string_view clip(std::string_view text);  // without trailing blanks
std::size_t length(std::string_view utf8);     // characters, not bytes
std::string_view first(std::string_view utf8, std::size_t characters);
std::string upper(std::string_view utf8);  // accents and ñ included
std::string lower(std::string_view utf8);
char32_t upper(char32_t letter);
char32_t lower(char32_t letter);
char32_t takeCharacter(std::string_view& utf8);  // the first one, and shortens the text by it

/** A text field without its width: what functions take that serve fields of any width. */
class TextField {
  public:
    const std::string& str() const { return value_; }
    operator const std::string&() const { return value_; }
    const char* c_str() const { return value_.c_str(); }
    bool empty() const { return clip(value_).empty(); }
    void clear() { value_.clear(); }

  protected:
    TextField() = default;
    void set(std::string_view text, std::size_t width) { value_ = first(text, width); }
    std::string value_;
};

/** A text of at most Width characters: what is longer is cut. Trailing blanks do not count in comparisons. */
template <int Width>
class Text : public TextField {
  public:
    Text() = default;
    Text(std::string_view text) { set(text, Width); }
    Text(const std::string& text) { set(text, Width); }
    Text(const char* text) { set(text, Width); }
    Text(const TextField& text) { set(text.str(), Width); }
    Text& operator+=(std::string_view text) { return *this = value_ + std::string(text); }
};

inline bool operator==(const TextField& a, const TextField& b) { return clip(a.str()) == clip(b.str()); }
inline bool operator==(const TextField& a, std::string_view b) { return clip(a.str()) == clip(b); }
inline bool operator==(const TextField& a, const std::string& b) { return clip(a.str()) == clip(b); }
inline bool operator==(const TextField& a, const char* b) { return clip(a.str()) == clip(b); }
inline bool operator<(const TextField& a, const TextField& b) { return clip(a.str()) < clip(b.str()); }

template <class T>
concept Words = std::is_base_of_v<TextField, T>;
inline std::string operator+(const TextField& a, std::string_view b) { return a.str() + std::string(b); }
inline std::string operator+(const TextField& a, const TextField& b) { return a.str() + b.str(); }
inline std::string operator+(const char* a, const TextField& b) { return a + b.str(); }
inline std::string operator+(const std::string& a, const TextField& b) { return a + b.str(); }

}  // namespace qv
