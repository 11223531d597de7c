#pragma once

namespace shop {

/**
 * The rows that a new shop starts with: company record of its country, first user, lists with their usual entries. Call
 * it with the database open and the station's settings loaded; what is there already stays, and stations that start
 * together add them once. Throws when something cannot be stored; then nothing is.
 */
void firstRows();

}  // namespace shop
