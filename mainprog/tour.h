#pragma once
#include <string>

/** A user who looks around, for machines without a screen: leaves pictures. Works on data of its own in that folder. */
int tour(char** arguments, const std::string& folder);
