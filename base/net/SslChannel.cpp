#include "base/net/SslChannel.h"

#include <openssl/err.h>
#include <openssl/ssl.h>

#include <algorithm>
#include <cerrno>
#include <new>
#include <string_view>

#include "base/log/DebugPrinter.h"
#include "base/net/QNSocket.h"
#include "platform/NetSocket.h"

namespace quenor {
namespace {

constexpr std::size_t recordSize = 16'384;

// OpenSSL's own socket layer raises SIGPIPE when the peer is gone, which would end the host program.

int socketOf(BIO* bio) { return *static_cast<const int*>(BIO_get_data(bio)); }

int writeSocket(BIO* bio, const char* data, int length) {
    BIO_clear_retry_flags(bio);
    const int count = sendBytes(socketOf(bio), data, std::size_t(length));
    if (count == -EAGAIN) BIO_set_retry_write(bio);
    return count < 0 ? -1 : count;
}

int readSocket(BIO* bio, char* data, int size) {
    BIO_clear_retry_flags(bio);
    const int count = receiveBytes(socketOf(bio), data, std::size_t(size));
    if (count == -EAGAIN) BIO_set_retry_read(bio);
    return count < 0 ? -1 : count;
}

long control(BIO*, int command, long, void*) { return command == BIO_CTRL_FLUSH ? 1 : 0; }

const BIO_METHOD* socketMethod() {
    static const BIO_METHOD* const method = [] {  // never freed, as connections may live until the very end
        BIO_METHOD* const made = BIO_meth_new(BIO_get_new_index() | BIO_TYPE_SOURCE_SINK, "socket");
        if (!made) throw std::bad_alloc();
        BIO_meth_set_write(made, writeSocket);
        BIO_meth_set_read(made, readSocket);
        BIO_meth_set_ctrl(made, control);
        return made;
    }();
    return method;
}

// The check of certificates has its own line.
void printRefusal() {
    const unsigned long error = ERR_peek_error();
    if (ERR_GET_REASON(error) == SSL_R_CERTIFICATE_VERIFY_FAILED) return;
    const char* const reason = error ? ERR_reason_error_string(error) : nullptr;
    DebugPrinter::print(1, "TLS: no connection (%s); for an old device see tlsOldDevices in the settings\n",
                        reason ? reason : "the other side has ended it");
}

// Without a shutdown OpenSSL takes the connection for broken and its session for useless.
void endChannel(SSL* ssl) {
    SSL_shutdown(ssl);
    SSL_free(ssl);
    ERR_clear_error();
}

}  // namespace

SslChannel::SslChannel(ssl_ctx_st& context, int socket, SslSide side)
    : socket_(socket), ssl_(SSL_new(&context), endChannel) {
    BIO* const bio = ssl_ ? BIO_new(socketMethod()) : nullptr;
    if (!bio) throw std::bad_alloc();
    BIO_set_data(bio, &socket_);
    BIO_set_init(bio, 1);
    SSL_set_bio(ssl_.get(), bio, bio);
    side == SslSide::client ? SSL_set_connect_state(ssl_.get()) : SSL_set_accept_state(ssl_.get());
}

template <class Call>
int SslChannel::attempt(Call call, bool& waitsToWrite) {
    ERR_clear_error();
    const int result = call(ssl_.get());
    if (result > 0) return result;
    const int error = SSL_get_error(ssl_.get(), result);
    waitsToWrite = error == SSL_ERROR_WANT_WRITE;
    return waitsToWrite || error == SSL_ERROR_WANT_READ ? QNSocket::wouldBlock : QNSocket::failed;
}

int SslChannel::handshake(bool& waitsToWrite) {
    const std::lock_guard guard(mutex_);
    const int result = attempt(SSL_do_handshake, waitsToWrite);
    if (result == QNSocket::failed) printRefusal();
    return result > 0 ? 0 : result;
}

int SslChannel::read(void* data, int size, bool& waitsToWrite) {
    const std::lock_guard guard(mutex_);
    return attempt([=](SSL* ssl) { return SSL_read(ssl, data, size); }, waitsToWrite);
}

/// Connections mostly end without a word, see SslCtxManager. A second shutdown must not wait for the other side's.
void SslChannel::leave() {
    const std::lock_guard guard(mutex_);
    SSL_set_quiet_shutdown(ssl_.get(), 0);
    SSL_shutdown(ssl_.get());
    SSL_set_quiet_shutdown(ssl_.get(), 1);
}

bool SslChannel::holdsData() const {
    const std::lock_guard guard(mutex_);
    return SSL_pending(ssl_.get()) > 0;
}

// OpenSSL keeps a record that found no room, and sends that one whatever it is given next.
int SslChannel::write(const void* data, int length, bool& waitsToWrite) {
    const std::lock_guard guard(mutex_);
    const std::string_view bytes(static_cast<const char*>(data), std::min(std::size_t(length), recordSize));
    if (!bytes.starts_with(held_)) return QNSocket::failed;
    const int result =
        attempt([bytes](SSL* ssl) { return SSL_write(ssl, bytes.data(), int(bytes.size())); }, waitsToWrite);
    if (result != QNSocket::wouldBlock) {
        held_.clear();
    } else if (held_.empty()) {
        held_ = bytes;
    }
    return result;
}

}  // namespace quenor
