#pragma once

#include <arpa/inet.h>
#include <benchmark/benchmark.h>
#include <netinet/tcp.h>
#include <sys/socket.h>
#include <unistd.h>

#include <functional>
#include <string>
#include <string_view>
#include <thread>
#include <utility>
#include <vector>

/// Answers requests as fast as it can, each of which comes in one piece here.
class Peer {
public:
    /// Gives the answer to a request; the text stays from one to the next.
    using Answer = std::function<const std::string&(std::string_view request)>;

    explicit Peer(Answer answer) : answer_(std::move(answer)), listener_(::socket(AF_INET, SOCK_STREAM, 0)) {
        ::bind(listener_, reinterpret_cast<sockaddr*>(&address_), sizeof address_);
        ::listen(listener_, 8);
        socklen_t length = sizeof address_;
        ::getsockname(listener_, reinterpret_cast<sockaddr*>(&address_), &length);
        thread_ = std::thread([this] { accept(); });
    }
    ~Peer() {
        ::shutdown(listener_, SHUT_RDWR);
        thread_.join();
        ::close(listener_);
    }

    std::uint16_t port() const { return ntohs(address_.sin_port); }

    /// One exchange over a bare socket.
    void exchangeBare(benchmark::State& state, const std::string& request, std::size_t answerLength) const {
        const int connection = ::socket(AF_INET, SOCK_STREAM, 0);
        sendAtOnce(connection);
        ::connect(connection, reinterpret_cast<const sockaddr*>(&address_), sizeof address_);
        char data[4096];
        for (auto _ : state) {
            ::send(connection, request.data(), request.size(), 0);
            if (::recv(connection, data, sizeof data, 0) != ssize_t(answerLength)) state.SkipWithError("no answer");
        }
        state.SetItemsProcessed(state.iterations());
        ::close(connection);
    }

private:
    static void sendAtOnce(int connection) {
        const int on = 1;
        ::setsockopt(connection, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
    }

    void accept() {
        std::vector<std::thread> links;
        for (int connection; (connection = ::accept(listener_, nullptr, nullptr)) >= 0;) {
            links.emplace_back([this, connection] { serve(connection); });
        }
        for (std::thread& link : links) link.join();
    }

    void serve(int connection) const {
        sendAtOnce(connection);
        char data[4096];
        for (ssize_t length; (length = ::recv(connection, data, sizeof data, 0)) > 0;) {
            const std::string& answer = answer_({data, std::size_t(length)});
            if (::send(connection, answer.data(), answer.size(), MSG_NOSIGNAL) < 0) break;
        }
        ::close(connection);
    }

    const Answer answer_;
    sockaddr_in address_{AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
    const int listener_;
    std::thread thread_;
};
