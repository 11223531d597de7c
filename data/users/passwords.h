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
/** Checks any user's password without signing him in. An empty password never matches. */
bool passwordIs(const SecUsuML& sec, std::string_view typed);
/** Puts a new password into the record and restarts its validity. The caller stores the row. */
void setPassword(SecUsuML& sec, std::string_view password);

bool hasQuestion(const SecUsuML& sec);  // one that only this user can answer
bool answerIs(const SecUsuML& sec, std::string_view typed);
void setAnswer(SecUsuML& sec, std::string_view answer);
/** Clears the well-known secret question that the first user and his copies start with, together with its answer. */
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

/** A new database holds this in place of the first user's hash, until his first sign-in at any station. */
inline constexpr const char* neverSignedIn = "nuevo";
/** Whether the sign-in may show the starting password: it is still the well-known one, and nobody has signed in yet. */
bool mayTellPassword(const SecUsuML& sec);

}  // namespace shop
