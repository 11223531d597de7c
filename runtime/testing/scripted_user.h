#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "runtime/windows/window.h"

/**
 * Plays the user, for tests and for the tour: real windows, keys and mouse, no screen needed.
 *
 *     play([&] { EXPECT_FALSE(Clientes_Frm(Insert, pro)); }, [](User& u) {
 *         u.click("Nombre:");    EXPECT_EQ(u.message(), "No ha indicado el código");
 *         u.answer("Aceptar");   EXPECT_EQ(u.focus(), "Código:");
 *         u.press(key::Esc);
 *     });
 *
 * Script and program take strict turns: each call returns when the program waits for input again, in whatever window.
 * Captions are given without "&". A missing control, a window left open and a program that hangs end the script with a
 * message, never with a hang.
 */
namespace ui {

class User {
  public:
    void type(std::string_view text);                         // "\n" = Enter, "\t" = Tab
    void press(int key);                                      // press(key::Ctrl + 'P')
    void burst(std::string_view text, int milliseconds = 0);  // all typed before the first key is read, or at this pace
    void click(std::string_view caption);                     // a button, field, page, choice or tile
    void rightClick(std::string_view captionOrRow);
    void pick(std::string_view caption);   // the icon in a field
    void answer(std::string_view button);  // of a message box
    void tap(std::string_view key);        // of the keyboard on the screen: "A", "Entrar", "Limpiar", "Borrar"

    std::string title();                          // of the window that has the keyboard
    std::string message();                        // of the box that is open; empty = none is
    std::string focus();                          // caption of the control
    std::string value(std::string_view caption);  // what is read in it
    bool shows(std::string_view caption);         // it is there, on the open page
    bool enabled(std::string_view caption);

    std::int64_t rows(int list = 1);                // all rows of the window's first list
    std::vector<std::string> lines(int list = 1);   // those on the screen, cells parted by tabs
    std::string row(int list = 1);                  // the highlighted one
    void row(std::string_view text, int list = 1);  // clicks the row on the screen that holds the text
    void doubleClick(std::string_view text, int list = 1);
    void drag(std::string_view text, int from, int to);  // the row that holds the text, from list to list
    void heading(std::string_view text, int list = 1);   // clicks a column's heading

    void other(std::string_view title);  // goes to the window of a report that waits beside the others
    void screen(int width, int height);  // another size of the program's window
    void wait(int milliseconds);         // lets timers run
    void comeBack();                     // from another program
    void shot(const std::string& file);  // the program window; relative names go to build/shots, none only paints

  private:
    friend struct Stage;
    explicit User(struct Stage& stage) : stage_(stage) {}
    struct Stage& stage_;
};

void play(Hook<void()> program, Hook<void(User&)> script);

/** Presses a plain key while the program is at work and the script waits. A test peer's thread calls it. */
void pressMeanwhile(int key);

}  // namespace ui
