#pragma once
#include <string>

#include "data/tables/secusuml.h"

namespace shop::portal {

/** The entry portal. */
struct Portal {
    SecUsuML sec;          // who is signed in
    std::string password;  // as typed, kept only for outside programs that ask for it
    std::string mark;      // of this sign-in, which ends when the user of the main program changes
};

/** Opens the shop's database, and first asks where it is if that is not set. False: the user gave up. */
bool prepareStation();
bool signIn(Portal& portal);

/** The main window: programs, users, agenda, contacts, text messages. */
void Main_Velmondo(Portal& portal);

}  // namespace shop::portal
