#include "base/net/PeerCheck.h"

#include <openssl/ssl.h>
#include <openssl/x509_vfy.h>

#include <algorithm>
#include <string>

#include "base/Settings.h"
#include "base/log/DebugPrinter.h"

namespace quenor {
namespace {

std::string fingerprintOf(const X509* certificate) {
    unsigned char digest[EVP_MAX_MD_SIZE];
    unsigned length = 0;
    if (!certificate || X509_digest(certificate, EVP_sha256(), digest, &length) != 1) return {};
    std::string text;
    for (unsigned i = 0; i < length; ++i) {
        text += "0123456789abcdef"[digest[i] >> 4];
        text += "0123456789abcdef"[digest[i] & 15];
    }
    return text;
}

std::string withoutColons(std::string text) {
    std::erase(text, ':');
    std::ranges::transform(text, text.begin(), [](char c) { return c >= 'A' && c <= 'F' ? char(c + 32) : c; });
    return text;
}

int checkPeer(X509_STORE_CTX* chain, void*) {
    const Settings& settings = Settings::instance();
    const std::string fingerprint = fingerprintOf(X509_STORE_CTX_get0_cert(chain));
    if (!fingerprint.empty() && std::ranges::count(settings.tlsFingerprints, fingerprint, withoutColons) > 0) {
        X509_STORE_CTX_set_error(chain, X509_V_OK);
        return 1;
    }
    if (X509_verify_cert(chain) == 1) return 1;
    DebugPrinter::print(1,
                        "TLS: the device's certificate %s is not trusted (%s); see tlsCaFile, tlsFingerprints and "
                        "tlsCheckPeer in the settings\n",
                        fingerprint.c_str(), X509_verify_cert_error_string(X509_STORE_CTX_get_error(chain)));
    return 0;
}

}  // namespace

void requireTrustedPeer(ssl_ctx_st* context) {
    SSL_CTX_set_verify(context, SSL_VERIFY_PEER, nullptr);
    SSL_CTX_set_cert_verify_callback(context, checkPeer, nullptr);
}

}  // namespace quenor
