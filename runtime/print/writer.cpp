/*
 * Builds the lines of text that one part prints for one row. Writer::lines empties the shared
 * lines_ buffer and calls line for each group of pieces, which adds no line, one or several. The
 * reference it returns is to that same buffer, so the next call replaces what it holds. lookOf
 * works out the appearance apart from this.
 */
#include "runtime/print/layout.h"
#include "runtime/values/text.h"

namespace print {
namespace {

constexpr std::size_t mostWords = 6;  // beside an amount: its currency, a percent sign

constexpr std::size_t longestLabel = 20;  // that a datum can have, such as "Centro de costo: "

// A number counts as data even when it is zero; a text counts only when it is not empty.
bool shows(const qv::Value& value) { return !value.isText || !value.empty(); }

}  // namespace

void Writer::line(const std::vector<Piece>& pieces, bool upper, const qv::Source& row) {
    Written written;
    bool filled = false, texts = false, figures = false, exclaims = false;
    std::size_t fields = 0, words = 0;
    for (const Piece& piece : pieces) {
        if (piece.field.empty()) {
            written.text += piece.words;
            words += piece.words.size();
            exclaims |= piece.words.find('!') != std::string::npos;
            continue;
        }
        const qv::Value value = piece.field.value(row);
        const std::string shown = piece.picture.show(value);
        ++fields;
        filled |= shows(value) && !qv::clip(shown).empty();
        (value.isText ? texts : figures) = true;
        written.text += pieces.size() == 1 ? std::string_view(shown) : qv::clip(shown);
    }
    // With two fields the limit is 40 characters of fixed words: 30 are taken for labels and go
    // when both fields are empty, 45 stay.
    const bool onlyLabels = words <= longestLabel * fields && !exclaims;  // a sentence is read without its data too
    if (fields && !filled && onlyLabels) return;
    if (upper) written.text = qv::upper(written.text);
    // Blanks and colons count too, so "Total: " with its 7 characters already rules out an amount.
    written.amount = fields == 1 && !texts && words <= mostWords;
    // A field can bring several lines.
    for (std::size_t at = 0; at <= written.text.size();) {
        const std::size_t end = std::min(written.text.find('\n', at), written.text.size());
        std::string_view one = std::string_view(written.text).substr(at, end - at);
        if (one.ends_with('\r')) one.remove_suffix(1);
        lines_.push_back({std::string(qv::clip(one)), written.amount, figures});
        at = end + 1;
    }
}

const std::vector<Writer::Written>& Writer::lines(const Part& part, bool upper, const qv::Source& row) {
    lines_.clear();
    for (const auto& pieces : part.lines) line(pieces, upper, row);
    return lines_;
}

// The result may refer to own, so own must live as long as the result is used.
const Look& lookOf(const Part& part, const std::vector<Named>& colors, const qv::Source& row, Look& own) {
    if (part.changing.empty()) return part.look;
    own = part.look;
    for (const auto& [key, value] : part.changing) apply(own, key, value.value(row).asText(), colors);
    return own;
}

}  // namespace print
