#pragma once

class QStyle;

namespace ui::look {

/** Makes Qt's Fusion style with the suite's own colours, scroll bars and tips. */
QStyle* newStyle();

}  // namespace ui::look
