#include "base/net/SslCtxManager.h"

#include <openssl/err.h>
#include <openssl/ssl.h>

#include "base/Settings.h"
#include "base/log/DebugPrinter.h"
#include "base/net/PeerCheck.h"

namespace quenor {
namespace {

using Context = SslCtxManager::Context;

void printFailure(const char* step, const std::string& file) {
    char reason[256] = {};
    ERR_error_string_n(ERR_get_error(), reason, sizeof reason);
    DebugPrinter::print(1, "TLS: %s failed for \"%s\": %s\n", step, file.c_str(), reason);
    ERR_clear_error();
}

Context newContext(const SSL_METHOD* method, const Settings& settings) {
    Context context(SSL_CTX_new(method), SSL_CTX_free);
    if (!context) return nullptr;
    SSL_CTX_set_quiet_shutdown(context.get(), 1);
    // A thread that sends would have to wait for what another one reads. Nothing needs it, and newer versions have
    // none.
    SSL_CTX_set_options(context.get(), SSL_OP_NO_RENEGOTIATION);
    SSL_CTX_set_mode(context.get(), SSL_MODE_ENABLE_PARTIAL_WRITE | SSL_MODE_ACCEPT_MOVING_WRITE_BUFFER);
    // Whatever TLS says by itself ends a read, which would otherwise last as long as the other side wants.
    SSL_CTX_clear_mode(context.get(), SSL_MODE_AUTO_RETRY);
    SSL_CTX_set_min_proto_version(context.get(), settings.tlsOldDevices ? TLS1_VERSION : TLS1_2_VERSION);
    if (settings.tlsOldDevices) {
        SSL_CTX_set_cipher_list(context.get(), "DEFAULT:@SECLEVEL=0");
        SSL_CTX_set_options(context.get(), SSL_OP_LEGACY_SERVER_CONNECT);
    }
    return context;
}

int givePassword(char* buffer, int size, int, void*) {
    const std::string& password = Settings::instance().tlsKeyPassword;
    if (int(password.size()) >= size) return 0;
    password.copy(buffer, password.size());
    return int(password.size());
}

Context newServerContext(const Settings& settings) {
    Context context = newContext(TLS_server_method(), settings);
    if (!context) return nullptr;
    SSL_CTX_set_default_passwd_cb(context.get(), givePassword);
    if (SSL_CTX_use_certificate_chain_file(context.get(), settings.tlsCertificateFile.c_str()) != 1) {
        printFailure("reading the certificate", settings.tlsCertificateFile);
        return nullptr;
    }
    // This also checks that the key belongs to the certificate.
    if (SSL_CTX_use_PrivateKey_file(context.get(), settings.tlsKeyFile.c_str(), SSL_FILETYPE_PEM) != 1) {
        printFailure("reading the key", settings.tlsKeyFile);
        return nullptr;
    }
    return context;
}

Context newClientContext(const Settings& settings) {
    Context context = newContext(TLS_client_method(), settings);
    if (!context || !settings.tlsCheckPeer) return context;
    if (!settings.tlsCaFile.empty() && SSL_CTX_load_verify_file(context.get(), settings.tlsCaFile.c_str()) != 1) {
        printFailure("reading the authorities", settings.tlsCaFile);
        return nullptr;
    }
    requireTrustedPeer(context.get());
    return context;
}

}  // namespace

// Connections may live until the very end of the process, so neither this nor OpenSSL cleans up before them.
SslCtxManager& SslCtxManager::getInstance() {
    static SslCtxManager& manager = *new SslCtxManager;
    return manager;
}

SslCtxManager::SslCtxManager() { OPENSSL_init_ssl(OPENSSL_INIT_NO_ATEXIT, nullptr); }

Context SslCtxManager::getServerCtx() {
    const std::lock_guard guard(mutex_);
    if (!serverCtx_) serverCtx_ = newServerContext(Settings::instance());
    return serverCtx_;
}

Context SslCtxManager::getClientCtx() {
    const std::lock_guard guard(mutex_);
    if (!clientCtx_) clientCtx_ = newClientContext(Settings::instance());
    return clientCtx_;
}

void SslCtxManager::reuseSession(const Endpoint& device, SSL* connection) {
    const std::lock_guard guard(mutex_);
    const auto found = sessions_.find(device.toText());
    if (found != sessions_.end()) SSL_set_session(connection, found->second.get());
}

void SslCtxManager::storeSession(const Endpoint& device, SSL* connection) {
    if (SSL_is_server(connection)) return;
    std::shared_ptr<SSL_SESSION> session(SSL_get1_session(connection), SSL_SESSION_free);
    if (!session || !SSL_SESSION_is_resumable(session.get())) return;
    const std::lock_guard guard(mutex_);
    // One that began under other settings would let the device pass the check of the present ones.
    if (SSL_get_SSL_CTX(connection) != clientCtx_.get()) return;
    sessions_[device.toText()] = std::move(session);
}

void SslCtxManager::reload() {
    const std::lock_guard guard(mutex_);
    serverCtx_.reset();
    clientCtx_.reset();
    sessions_.clear();
}

}  // namespace quenor
