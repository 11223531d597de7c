#pragma once

/** What a program with windows settles with the desktop. */
namespace host {

void prepareDesktop();  // before the first window

/** False: this user runs the program for this station already. The first to ask stays the only one until it ends. */
bool onlyCopy();

/** Another program may put its window before ours, which the desktop forbids otherwise. */
void letComeForward(int process);

/** While one lives, neither screen nor computer goes to sleep: for long work, during which nobody touches a key. */
class StayAwake {
  public:
    StayAwake();
    ~StayAwake();
    StayAwake(const StayAwake&) = delete;
    StayAwake& operator=(const StayAwake&) = delete;

  private:
    void* request_ = nullptr;
};

}  // namespace host
