#pragma once

#include <map>
#include <memory>
#include <mutex>
#include <string>

#include "base/net/Endpoint.h"

struct ssl_ctx_st;
struct ssl_session_st;
struct ssl_st;

namespace quenor {

/// What all TLS connections of the process share: the two contexts, made from the settings on first use, and the last
/// session of each device, with which a new connection to it starts quicker.
class SslCtxManager {
public:
    using Context = std::shared_ptr<ssl_ctx_st>;

    static SslCtxManager& getInstance();

    /// Null when it could not be made, for instance without a certificate; the reason is a debug line.
    Context getServerCtx();
    Context getClientCtx();

    void reuseSession(const Endpoint& device, ssl_st* connection);
    /// Not one from before the last reload().
    void storeSession(const Endpoint& device, ssl_st* connection);

    /// Takes changed settings for the connections to come, and forgets all sessions.
    void reload();

private:
    SslCtxManager();

    std::mutex mutex_;
    Context serverCtx_;
    Context clientCtx_;
    std::map<std::string, std::shared_ptr<ssl_session_st>> sessions_;
};

}  // namespace quenor
