#pragma once
// The few words in which the two systems' sockets differ.
#ifdef _WIN32
#include <ws2tcpip.h>

using Socket = SOCKET;
constexpr int quietly = 0;
inline int poll(pollfd* sockets, ULONG count, int milliseconds) { return WSAPoll(sockets, count, milliseconds); }
inline Socket newSocket() {
    WSADATA version;
    WSAStartup(MAKEWORD(2, 2), &version);
    return socket(AF_INET, SOCK_STREAM, 0);
}
#else
#include <arpa/inet.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

using Socket = int;
constexpr int quietly = MSG_NOSIGNAL;  // a peer that is gone does not end the program
inline void closesocket(Socket socket) { close(socket); }
inline Socket newSocket() { return socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0); }
#endif
