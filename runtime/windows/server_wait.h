#pragma once

namespace ui {

/**
 * From now on, a server that lets the windows' thread wait for more than two seconds is told to the user, and the
 * program stays alive meanwhile.
 */
void tellSlowServers();

}  // namespace ui
