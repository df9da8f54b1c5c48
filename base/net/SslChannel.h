#pragma once

#include <memory>
#include <mutex>
#include <string>

struct ssl_ctx_st;
struct ssl_st;

namespace quenor {

enum class SslSide { client, server };

/// TLS over a socket that never waits. One thread may read while another writes. Each call answers a count (handshake:
/// 0) or QNSocket's failed or wouldBlock; waitsToWrite then says whether to wait for room to write, not for data.
/// Either call may need either.
class SslChannel {
public:
    SslChannel(ssl_ctx_st& context, int socket, SslSide side);
    SslChannel(const SslChannel&) = delete;
    SslChannel& operator=(const SslChannel&) = delete;

    int handshake(bool& waitsToWrite);
    int read(void* data, int size, bool& waitsToWrite);
    /// After wouldBlock the same bytes must come again; anything else fails.
    int write(const void* data, int length, bool& waitsToWrite);

    /// Tells the other side that what follows is in the clear. Nothing may be read or written here afterwards.
    void leave();

    /// Whether a read gets something that has left the socket already.
    bool holdsData() const;
    ssl_st* get() const { return ssl_.get(); }

private:
    template <class Call>
    int attempt(Call call, bool& waitsToWrite);

    int socket_;
    mutable std::mutex mutex_;  // OpenSSL's connections are for one thread
    std::unique_ptr<ssl_st, void (*)(ssl_st*)> ssl_;
    std::string held_;
};

}  // namespace quenor
