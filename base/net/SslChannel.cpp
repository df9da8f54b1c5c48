#include "base/net/SslChannel.h"

#include <openssl/err.h>
#include <openssl/ssl.h>

#include <cerrno>
#include <new>

#include "base/log/DebugPrinter.h"
#include "base/net/QNSocket.h"
#include "platform/NetSocket.h"

namespace quenor {
namespace {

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
    static const std::unique_ptr<BIO_METHOD, decltype(&BIO_meth_free)> method = [] {
        std::unique_ptr<BIO_METHOD, decltype(&BIO_meth_free)> made(
            BIO_meth_new(BIO_get_new_index() | BIO_TYPE_SOURCE_SINK, "socket"), BIO_meth_free);
        if (!made) throw std::bad_alloc();
        BIO_meth_set_write(made.get(), writeSocket);
        BIO_meth_set_read(made.get(), readSocket);
        BIO_meth_set_ctrl(made.get(), control);
        return made;
    }();
    return method.get();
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
int SslChannel::attempt(Call call) {
    ERR_clear_error();
    const int result = call(ssl_.get());
    if (result > 0) return result;
    const int error = SSL_get_error(ssl_.get(), result);
    waitsToWrite_ = error == SSL_ERROR_WANT_WRITE;
    return waitsToWrite_ || error == SSL_ERROR_WANT_READ ? QNSocket::wouldBlock : QNSocket::failed;
}

int SslChannel::handshake() {
    const int result = attempt(SSL_do_handshake);
    if (result == QNSocket::failed) printRefusal();
    return result > 0 ? 0 : result;
}

int SslChannel::read(void* data, int size) {
    return attempt([=](SSL* ssl) { return SSL_read(ssl, data, size); });
}

int SslChannel::write(const void* data, int length) {
    return attempt([=](SSL* ssl) { return SSL_write(ssl, data, length); });
}

}  // namespace quenor
