#pragma once
#include <string>

/**
 * The portal stays signed in behind the main program. It leaves a mark in this computer's settings, and the main program
 * takes the mark away when its user goes, so that the next one finds the portal locked.
 */
namespace shop {

/** Answers the new mark. It is empty when none could be written. */
std::string markPortalSignIn();
bool portalSignInHolds(const std::string& mark);
void endPortalSignIn();

}  // namespace shop
