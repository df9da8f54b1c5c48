/*
 * Makes the keys and certificates for the TLS tests by running a shell script with the openssl
 * program in a fresh temporary folder. The first call of Certificates::instance() does the work
 * and later ones share the result; the folder is deleted when the static object is destroyed at
 * the end of the process. TlsSettings works on the process-wide Settings and has SslCtxManager
 * reload after each change.
 */
#include "tests/base/net/Certificates.h"

#include <filesystem>
#include <fstream>
#include <stdexcept>

#include "base/Settings.h"
#include "base/net/SslCtxManager.h"
#include "platform/Process.h"

namespace quenor {
namespace {

// Keys and certificates of each party are in one file.
constexpr char script[] = R"(
set -e
cd "$1"
new="openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -days 2"
$new -subj "/CN=authority" -keyout authority.key -out authority.pem
$new -subj "/CN=other" -keyout other.key -out other.pem
$new -subj "/CN=device" -CA authority.pem -CAkey authority.key -keyout device.key -out device.crt
cat device.crt device.key > device.pem
openssl x509 -in device.crt -noout -fingerprint -sha256 | sed 's/.*=//' | tr -d '\n' > fingerprint
openssl pkey -in device.key -aes128 -passout "pass:pass word" -out locked.key
)";

std::string makeFolder() {
    // mkdtemp() writes the final name over the six X's in place, so it needs a buffer it may
    // change.
    std::string name = std::filesystem::temp_directory_path() / "vexcore-tls-XXXXXX";
    if (!mkdtemp(name.data())) throw std::runtime_error("no folder for certificates");
    // The second "sh" becomes $0 of the script and the folder becomes $1.
    if (runProgram("sh", {"-c", std::string(script), "sh", name}) != 0) throw std::runtime_error("no certificates");
    return name + "/";
}

std::string read(const std::string& file) {
    std::ifstream stream(file);
    return {std::istreambuf_iterator<char>(stream), {}};
}

}  // namespace

const Certificates& Certificates::instance() {
    static const Certificates certificates(makeFolder());
    return certificates;
}

Certificates::Certificates(const std::string& folder)
    : authority(folder + "authority.pem"),
      otherAuthority(folder + "other.pem"),
      device(folder + "device.pem"),
      deviceFingerprint(read(folder + "fingerprint")),
      lockedKey(folder + "locked.key"),
      folder_(folder) {}

Certificates::~Certificates() {
    std::error_code ignored;
    // With an error code the removal doesn't throw, which would end the process in a destructor.
    std::filesystem::remove_all(folder_, ignored);
}

TlsSettings::TlsSettings() { apply(); }

TlsSettings::~TlsSettings() {
    // Resets every setting, not just those for TLS. It has to come before apply(), which would
    // otherwise load the old values again.
    Settings::instance() = Settings();
    apply();
}

void TlsSettings::apply() { SslCtxManager::getInstance().reload(); }

}  // namespace quenor
