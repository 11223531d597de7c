#pragma once
#include <map>
#include <span>
#include <string>
#include <vector>

#include "data/documents/line.h"
#include "data/tables/cpdocuml.h"

namespace shop {

/**
 * The station's notes of the documents that are being written, by which one is taken up again after a crash. A note holds
 * the header and the serials, which no other table holds yet.
 */
namespace recovery {

using Values = std::map<std::string, std::string>;

struct Unfinished {
    std::string control, party;  // its key, and the name in its header
    int lines = 0;
};

void writeHeader(const std::string& control, CpdocuML& header, const Values& values);
/** Replaces the serials of the lines `before` by those of the lines `now`. Other lines cost nothing. */
void writeSerials(const std::string& control, std::span<const Line* const> before, std::span<const Line* const> now);
/**
 * Takes the note away. Of a saved document that is the station's `last` of its kind, the same write remembers that: each
 * one waits for the disk.
 */
void remove(const std::string& control, std::uint8_t last = 0);
/** The documents of a kind whose program no longer runs. */
std::vector<Unfinished> unfinished(std::string_view tiptran);
/** Fills the header, and answers the values that were noted with it. */
Values readHeader(const std::string& control, CpdocuML& header);
void readSerials(const std::string& control, std::vector<Line>& lines);

}  // namespace recovery

}  // namespace shop
