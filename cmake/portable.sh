#!/bin/bash
# Only files that end in _linux or _windows include what one system alone has. Run in the root of the sources.
headers='(poll|spawn|termios|dlfcn|netdb|pwd|pty|sys/(wait|socket|prctl|ioctl|resource|mman)|(netinet|arpa)/.*)\.h'
if grep -rnE --include='*.cpp' --include='*.h' --exclude='*_linux.cpp' --exclude=sockets.h --exclude-dir='build*' "^ *#include <$headers>|\b(fork|setenv|unsetenv|mkdtemp|mkfifo)\(" .; then
    echo "Windows does not have these. The program asks runtime/host/; for tests there is tests/system/."
    exit 1
fi
