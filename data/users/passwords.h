#pragma once
#include <string>
#include <string_view>

#include "data/tables/secusuml.h"

/**
 * Passwords and secret answers. The database keeps their hashes; a plain one that an older version wrote counts once and
 * is replaced. Letter case and outer blanks do not count in a password.
 */
std::string hashOf(std::string_view secret);  // slow on purpose
bool hashMatches(const std::string& hash, std::string_view secret);

bool hasPassword(const SecUsuML& sec);
/** The password of any user, without signing in. An empty one never matches. */
bool passwordIs(const SecUsuML& sec, std::string_view typed);
bool answerIs(const SecUsuML& sec, std::string_view typed);
bool hasQuestion(const SecUsuML& sec);  // one that only this user can answer

/** Into the record, with the date it counts from; whoever calls stores it. */
void setPassword(SecUsuML& sec, std::string_view password);
void setAnswer(SecUsuML& sec, std::string_view answer);

/** The user with this code, in any letter case. */
bool findUser(std::string_view code, SecUsuML& sec);

enum class Expiry { valid, expired, mustChange };  // expired: may still be postponed
Expiry expiryOf(const SecUsuML& sec);
