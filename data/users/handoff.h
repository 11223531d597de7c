#pragma once
#include <string>
#include <vector>

#include "data/tables/secusuml.h"
#include "runtime/store/connection.h"
#include "runtime/verdict.h"

namespace shop {

/**
 * The way from the entry portal into the other programs. Each gets three arguments: the launcher's token, the user, and
 * what proves him, followed by ",0,1". For the main program that is a ticket: random, good for one start within a minute.
 */
enum class LaunchedProgram { main, accounting };  // the payroll program takes the token of the main one
std::string launcherToken(LaunchedProgram launcher = LaunchedProgram::main);

std::string newTicket(const SecUsuML& sec);

/** The arguments that let this user into the main program. */
std::vector<std::string> mainArguments(const SecUsuML& sec);

/** Whether the arguments look like the portal's, as far as that can be told without the database. */
bool fromPortal(const std::vector<std::string>& arguments);
/**
 * They would let somebody into this database, whose tables may be those of an older version. Only reads: the ticket
 * stays good.
 */
bool vouchesFor(qv::Connection& database, const std::vector<std::string>& arguments);
/**
 * The user whom they let in, or why not, for the log. Shortcuts that shops have made bring the user's password in place
 * of a ticket. A refusal writes nothing.
 */
qv::Verdict acceptArguments(const std::vector<std::string>& arguments, SecUsuML& sec);

}  // namespace shop
