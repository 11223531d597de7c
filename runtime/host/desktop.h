#pragma once

/** What a program with windows needs of the desktop. */
namespace host {

void prepareDesktop();  // before the first window

/** Whether this is the user's only running copy for this station. The first to ask stays the only one until it ends. */
bool onlyCopy();

/** Allows another program to put its window in front of ours, which the desktop forbids otherwise. */
void letComeForward(int process);

/** Keeps screen and computer awake while it lives, for long work during which nobody touches a key. */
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
