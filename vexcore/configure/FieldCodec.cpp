#include "vexcore/configure/FieldCodec.h"

#include <string_view>

#include "base/Settings.h"
#include "base/text/Base64.h"
#include "base/text/PasswordField.h"

namespace vexcore {
namespace {

constexpr std::string_view marker = "~[V!a@-n#t$[r%^e&*)(";

}  // namespace

bool isEncoded(const std::string& text) { return text.starts_with(marker); }

bool encodeText(const std::string& plain, std::string& encoded) {
    if (!quenor::hasPasswordFieldKey()) return false;
    std::string bytes = quenor::rc4Crypt(quenor::Settings::instance().passwordFieldKey, plain);
    if (bytes.ends_with('\0')) bytes += marker;  // devices would lose a zero at the end
    encoded = std::string(marker) + quenor::base64Encode(bytes);
    return true;
}

bool decodeText(const std::string& encoded, std::string& plain) {
    if (!isEncoded(encoded)) {
        plain = encoded;
        return true;
    }
    std::string bytes;
    if (!quenor::hasPasswordFieldKey()) return false;
    if (quenor::base64Decode(std::string_view(encoded).substr(marker.size()), bytes) != 0) return false;
    if (bytes.ends_with(marker)) bytes.resize(bytes.size() - marker.size());
    plain = quenor::rc4Crypt(quenor::Settings::instance().passwordFieldKey, bytes);
    return true;
}

}  // namespace vexcore
