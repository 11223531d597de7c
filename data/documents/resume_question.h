#pragma once
#include <string>

namespace shop {

class OpenDocument;

/**
 * Offers the unfinished documents of this one's kind that a crash left on the station, and discards those that the user
 * gives up. Answers the key of the one to go on with, or nothing. The others wait for the next opening. One that was
 * stored all the same is named first.
 */
std::string askWhichToResume(const OpenDocument& document);

}  // namespace shop
