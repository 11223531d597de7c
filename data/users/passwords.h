#pragma once
#include <string>
#include <string_view>

#include "data/tables/secusuml.h"

namespace shop {

/**
 * Passwords and secret answers. The database keeps their hashes; a plain one that an older version wrote counts before
 * the hash beside it, until its user signs in. Letter case and outer blanks do not count in a password.
 */
bool hasPassword(const SecUsuML& sec);
std::string passwordText(std::string_view typed);  // what counts of it
/** The password of any user, without signing in. An empty one never matches. */
bool passwordIs(const SecUsuML& sec, std::string_view typed);
/** Into the record, and its validity begins anew; whoever calls stores the row. */
void setPassword(SecUsuML& sec, std::string_view password);

bool hasQuestion(const SecUsuML& sec);  // one that only this user can answer
bool answerIs(const SecUsuML& sec, std::string_view typed);
void setAnswer(SecUsuML& sec, std::string_view answer);
/** The first user's, which his copies carry too: its answer must not outlive it under another question. */
void forgetSharedQuestion(SecUsuML& sec);

/** Puts hashes in the place of what older versions left in plain text. True: the row must be stored. */
bool hidePlainTexts(SecUsuML& sec);

enum class Expiry { valid, expired, mustChange };  // expired: may still be postponed
Expiry expiryOf(const SecUsuML& sec);

/** Code and password that the first user starts with, as the station's settings say. */
struct FirstUser {
    std::string code, password;
};
FirstUser firstUser();
bool hasFirstPassword(const SecUsuML& sec);  // still that one, which everybody knows

/** What a new database has in the place of the first user's hash. His first sign-in, at any station, takes it away. */
inline constexpr const char* neverSignedIn = "nuevo";
/** The password that every installation starts with, not one of the shop's choice, and nobody has used the shop yet. */
bool mayTellPassword(const SecUsuML& sec);

}  // namespace shop
