#pragma once
#include <string>
#include <string_view>

#include "data/tables/secusuml.h"
#include "runtime/verdict.h"
#include "runtime/windows/window.h"

namespace shop {

/** These checks hold for every user, in whichever window he is edited. */
qv::Verdict checkUserCode(std::string_view code);
qv::Verdict checkNewPassword(std::string_view password);

/** The user with this code, in any letter case; the record then has the stored spelling. */
bool findUser(std::string_view code, SecUsuML& sec);

/**
 * Adds, changes or deletes a user, with the rows by which the outside payroll and accounting programs know him: all of
 * it or nothing. `password`: a new one just typed, for these programs; their rows are written only where this station
 * has the program. Answers why it must not be, and throws DbError when the database refuses.
 */
qv::Verdict storeUser(ui::Request request, SecUsuML& sec, std::string_view password = {});

/**
 * Call this after a correct password: it hashes secrets stored in plain text and updates the outside programs' rows.
 */
void notePassword(SecUsuML& sec, std::string_view password);

/**
 * A new user with the rights of another, and a cash register when he is a cashier. He cannot sign in before he gets a
 * password. Answers why it must not be.
 */
qv::Verdict copyUser(const SecUsuML& from, std::string_view code);

}  // namespace shop
