#pragma once
#include <functional>
#include <string>

namespace ui {

/**
 * Sets who may change and delete the rows of a list that a form opened to choose from. The list is told by the name of its
 * window. Whoever may not chooses and adds. Until this is set, everybody may.
 */
void setListRights(std::function<bool(const std::string& list)> mayMaintain);

}  // namespace ui
