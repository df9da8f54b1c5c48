#pragma once

#include <string>

namespace quenor {

/// Certificates for one test run, each with its key in one PEM file. They are gone with the process.
class Certificates {
public:
    static const Certificates& instance();

    const std::string authority;       ///< signed device
    const std::string otherAuthority;  ///< signed nothing
    const std::string device;
    const std::string deviceFingerprint;
    const std::string lockedKey;  ///< the device's key, with the password "pass word"

    ~Certificates();

private:
    explicit Certificates(const std::string& folder);
    const std::string folder_;
};

/// Puts the TLS settings back to their defaults, to begin and to end with.
class TlsSettings {
public:
    TlsSettings();
    ~TlsSettings();
    /// Makes what was changed in Settings count.
    void apply();
};

}  // namespace quenor
