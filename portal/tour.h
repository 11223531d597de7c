#pragma once
#include <string>

/** The first start of a shop, its sign-in and the portal, as pictures. Works on data of its own in that folder. */
int tour(char** arguments, const std::string& folder);
