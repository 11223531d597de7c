#pragma once

namespace shop::mainprog {

/** The main window: menu, tiles and keys of the signed-in user. Answers when the program ends. */
void Main_Velmondo();

/** Registers what belongs to the program itself: leaving it, change of user, calculator, help. */
void registerFrame();

}  // namespace shop::mainprog
