#pragma once

#include <string>
#include <string_view>

#include "base/text/IniFile.h"

namespace pelorus {

/// What SearcherToolConfig.ini held when this object was made: the window's texts by key, in the language that the file
/// chooses, and the values that it proposes. A missing value is empty; a missing text is that of the installed file.
class SearcherToolConfigReader {
public:
    explicit SearcherToolConfigReader(const std::string& path = getConfigFilePath());

    /// The file in the folder "config" beside the program. Who can't write there may have one of his own in
    /// ~/.config/pelorus instead.
    static std::string getConfigFilePath();

    bool isReadable() const { return file_.isReadable(); }
    /// Nothing of it can be used.
    bool isEmpty() const { return file_.isEmpty(); }

    int readLanguage() const;
    std::string readUIText(std::string_view key) const;

    std::string readSubnetMask() const { return readDefault("SubnetMask"); }
    std::string readGateway() const { return readDefault("Gateway"); }
    std::string readPrimaryDNSIp() const { return readDefault("PrimaryDNSIp"); }
    std::string readSpareDNSIp() const { return readDefault("SpareDNSIp"); }
    std::string readUserName() const { return readDefault("UserName"); }
    std::string readPassword() const { return readDefault("Password"); }
    /// For Settings::passwordFieldKey; empty when the kit's own will do.
    std::string readCipherKey() const { return readDefault("CipherKey"); }
    /// A product model, and the name under which it is shown.
    std::string readReplacedModel() const { return readDefault("ReplacedModel"); }
    std::string readShownModel() const { return readDefault("ShownModel"); }

    /// Whether the window shows the picture "logo.bmp" that lies beside the file.
    bool readLogoSupport() const;

private:
    std::string readDefault(std::string_view key) const { return file_.getText("DEFAULT", key); }

    quenor::IniFile file_;
};

}  // namespace pelorus
