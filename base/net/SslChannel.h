#pragma once

#include <memory>
#include <string>

struct ssl_ctx_st;
struct ssl_st;

namespace quenor {

enum class SslSide { client, server };

/// TLS over a socket that never waits. Each call answers a count (handshake: 0) or QNSocket's failed or wouldBlock.
class SslChannel {
public:
    SslChannel(ssl_ctx_st& context, int socket, SslSide side);
    SslChannel(const SslChannel&) = delete;
    SslChannel& operator=(const SslChannel&) = delete;

    int handshake();
    int read(void* data, int size);
    /// After wouldBlock the same bytes must come again; anything else fails.
    int write(const void* data, int length);

    /// Whether a read gets something that has left the socket already.
    bool holdsData() const;
    /// After wouldBlock: whether to wait for room to write, not for data. Either call may need either.
    bool waitsToWrite() const { return waitsToWrite_; }
    ssl_st* get() const { return ssl_.get(); }

private:
    template <class Call>
    int attempt(Call call);

    int socket_;
    std::unique_ptr<ssl_st, void (*)(ssl_st*)> ssl_;
    bool waitsToWrite_ = false;
    std::string held_;
};

}  // namespace quenor
