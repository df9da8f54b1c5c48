#pragma once

struct ssl_ctx_st;

namespace quenor {

/// Lets a handshake succeed only with a peer whose certificate the settings trust: by its fingerprint, or because an
/// authority of the context signed it.
void requireTrustedPeer(ssl_ctx_st* context);

}  // namespace quenor
