#!/bin/sh
# waits.sh NM LIBRARY: refuses what can miss its wake-up on Windows, and so wait for ever.
if "$1" "$2" | grep -qE '__atomic_wait_address|__waiter_pool'; then
    echo "$2 waits by a semaphore, latch, barrier or atomic: use a mutex with a condition variable." >&2
    exit 1
fi
