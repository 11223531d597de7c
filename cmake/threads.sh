#!/bin/sh
# threads.sh NM FILE: refuses what GCC's library gets wrong with threads on Windows.
case $("$1" "$2" | grep -oE -m 1 '__atomic_wait_address|__waiter_pool|__cxa_thread_atexit') in
'') exit 0 ;;
__cxa*) echo "$2 has a thread_local with a destructor: on Windows that runs when its memory is gone already." ;;
*) echo "$2 waits by a semaphore, latch, barrier or atomic, which can miss its wake-up on Windows: use a mutex with a" \
    "condition variable." ;;
esac >&2
exit 1
