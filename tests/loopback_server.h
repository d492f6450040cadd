/*
 * Gives a test a web server on this machine whose answers the test writes itself. Listener holds
 * the socket and the port that the system chose. LoopbackServer has one thread that accepts
 * connections and one more for each connection, which reads a request, calls the test's function
 * and sends back its text. That function can therefore run in several threads at once, and what it
 * uses has to outlive the server.
 */
#pragma once

#include <arpa/inet.h>
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include <functional>
#include <string>
#include <string_view>
#include <thread>
#include <vector>

namespace tallowick {

// A place on this machine where programs can connect.
class Listener {
public:
    Listener() {
        // The port stays 0, which lets the system pick a free one; getsockname then tells which.
        sockaddr_in address{};
        address.sin_family = AF_INET;
        address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
        socklen_t size = sizeof address;
        ::bind(socket, reinterpret_cast<sockaddr*>(&address), size);
        ::listen(socket, 64);
        ::getsockname(socket, reinterpret_cast<sockaddr*>(&address), &size);
        port_ = ntohs(address.sin_port);
    }
    ~Listener() { ::close(socket); }
    Listener(const Listener&) = delete;
    Listener& operator=(const Listener&) = delete;

    std::string address(std::string_view path = "") const {
        return "http://127.0.0.1:" + std::to_string(port_) + std::string(path);
    }

    const int socket = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);

private:
    int port_ = 0;
};

// A web server on this machine for one test: hands each request, head and body, to the test's own function
// and sends back the text it returns, whole answer or nonsense, then closes the connection.
class LoopbackServer {
public:
    using Answer = std::function<std::string(const std::string& request)>;

    explicit LoopbackServer(Answer answer)
        : answer_(std::move(answer)), acceptor_([this] { accept_all(); }) {}

    // The order matters: the shutdown ends the waiting accept, and the join makes sure that no
    // more threads are added. Only then may connections_ be cleared, which waits for each
    // connection to finish.
    ~LoopbackServer() {
        ::shutdown(listener_.socket, SHUT_RDWR);
        acceptor_.join();
        connections_.clear();
    }

    std::string address(std::string_view path = "") const { return listener_.address(path); }

    // A whole answer; `headers` are lines that end in "\r\n".
    static std::string answer(int status, std::string_view body, std::string_view headers = "") {
        return "HTTP/1.1 " + std::to_string(status) + " X\r\nContent-Length: " + std::to_string(body.size()) +
               "\r\nConnection: close\r\n" + std::string(headers) + "\r\n" + std::string(body);
    }

private:
    void accept_all() {
        for (int connection; (connection = ::accept(listener_.socket, nullptr, nullptr)) >= 0;)
            connections_.emplace_back([this, connection] { serve(connection); });
    }

    void serve(int connection) {
        const auto request = read_request(connection);
        const auto text = answer_(request);
        // send may take only a part of the text. With MSG_NOSIGNAL a client that has left causes
        // an error here and not a signal that would end the tests.
        for (std::size_t sent = 0; sent < text.size();) {
            const auto count = ::send(connection, text.data() + sent, text.size() - sent, MSG_NOSIGNAL);
            if (count <= 0) break;
            sent += static_cast<std::size_t>(count);
        }
        ::close(connection);
    }

    static std::string read_request(int connection) {
        std::string request;
        char buffer[1 << 16];
        // `whole` stays 0 until the head is complete. With the blank line found at 100 and a
        // Content-Length of 20 it becomes 124, and reading goes on to that size. Without that
        // header, or with its name found only in the body, the request ends with the head.
        for (std::size_t whole = 0; whole == 0 || request.size() < whole;) {
            const auto count = ::recv(connection, buffer, sizeof buffer, 0);
            if (count <= 0) break;
            request.append(buffer, static_cast<std::size_t>(count));
            const auto head = request.find("\r\n\r\n");
            if (whole > 0 || head == request.npos) continue;
            const auto length = request.find("Content-Length: ");
            whole = head + 4 + (length < head ? std::stoul(request.substr(length + 16)) : 0);
        }
        return request;
    }

    Answer answer_;
    const Listener listener_;
    std::vector<std::jthread> connections_;  // the acceptor's own until it has ended
    // Declared last, as its thread uses the members above as soon as it starts.
    std::jthread acceptor_;
};

}  // namespace tallowick
