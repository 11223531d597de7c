#pragma once

/**
 * A user can have the program open more than once on a computer. When he hands one of them over to somebody else, he has
 * left the others too, and each asks for his password before it goes on.
 */
namespace shop {

/** He has just proved who he is, at this program's sign-in or when it asked again. */
void notePresence();
/** He hands this program over. */
void noteAbsence();
/** Whether he has handed over another program since he proved who he is here. */
bool hasLeft();

}  // namespace shop
