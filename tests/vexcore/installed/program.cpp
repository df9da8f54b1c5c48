#include <iostream>

#include "headers.h"

int main() {
    long version = 0;
    vexcore::VexSdkVersion::getVersion(version);
    const vexcore::SafePointer<vexcore::ErrorInfoHelper> errors(new vexcore::ErrorInfoHelper);
    const std::string text = errors->formatErrorInfo(-503);
    std::cout << "Version " << (version >> 16) << "." << (version & 0xFFFF) << ": " << text << "\n";
    return version == 0x00010005 && text == "Device not open." ? 0 : 1;
}
