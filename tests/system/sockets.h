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
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

using Socket = int;
constexpr int quietly = MSG_NOSIGNAL;  // a peer that is gone does not end the program
inline void closesocket(Socket socket) { close(socket); }
inline Socket newSocket() { return socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0); }
#endif

inline sockaddr_in loopback(int port) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    address.sin_port = htons(static_cast<unsigned short>(port));
    return address;
}

/** Listens at a port of this machine that is free, and tells which. */
inline Socket listenOnLoopback(int& port) {
    const Socket listener = newSocket();
    sockaddr_in address = loopback(0);
    socklen_t size = sizeof address;
    bind(listener, reinterpret_cast<sockaddr*>(&address), size);
    listen(listener, 20);
    getsockname(listener, reinterpret_cast<sockaddr*>(&address), &size);
    port = ntohs(address.sin_port);
    return listener;
}
