#pragma once
#include <string>
#include <vector>

/**
 * Everything between the start of the program and its main window: the shop's data, the user whom the portal sent, the
 * station and company for all windows. Empty: the window can open; else why not, for the log.
 */
std::string openProgram(const std::vector<std::string>& arguments);

/** What follows once it is known who works here. */
void prepareWork();
