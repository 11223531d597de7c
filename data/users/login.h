#pragma once
#include <functional>
#include <string>

#include "data/tables/secusuml.h"

namespace shop {

/** How a program asks for its user. */
struct SignIn {
    bool portal = false;                  // the entry portal: version at the foot, no keyboard on the screen
    std::function<bool()> database = {};  // Ctrl+M: where the data are; true = they are others now
    std::string* password = nullptr;      // gets the typed one, for the outside programs that need it
    std::string hint = {};                // below the buttons
};
/**
 * Asks for user and password, lets an expired or forgotten one be changed, and loads the rights of whoever signs in.
 * The main program lets in only those with access to it. False: given up, or five wrong passwords; nobody is signed in.
 */
bool Login(SecUsuML& sec, const SignIn& how = {});

/**
 * Asks the signed-in user for his password again, above what he was doing. True: somebody else wants to sign in instead,
 * which gives up what is open.
 */
bool UserGivesWay();

/** Lets a user who has proved who he is change his password. `sec` holds the stored row afterwards. */
bool CambiaClave(SecUsuML& sec, std::string* password = nullptr);

/**
 * The consent of a user who has this right, for one action: Autorizacion(&SecUsuML::accgaveta, "Ud. no está …").
 * `by` gets his code. Nobody is signed in by it.
 */
bool Autorizacion(bool SecUsuML::* right, const std::string& refusal, std::string* by = nullptr);

}  // namespace shop
