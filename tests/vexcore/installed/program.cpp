#include <X11/Xlib.h>  // a program with windows has its macros: None, Status, Success ...

#include <iostream>

#include "headers.h"

int main() {
    long version = 0;
    vexcore::VexSdkVersion::getVersion(version);
    const vexcore::SafePointer<vexcore::ErrorInfoHelper> errors(new vexcore::ErrorInfoHelper);
    const std::string text = errors->formatErrorInfo(-503);
    std::cout << "Version " << (version >> 16) << "." << (version & 0xFFFF) << ": " << text << "\n";

    // This codec comes with a module that has to be found.
    const char sound[480] = {};
    char frame[24];
    int length = sizeof frame;
    const bool codes = vexcore::G7231Codec().encode(sound, sizeof sound, frame, length) && length == sizeof frame;
    return version == 0x00010005 && text == "Device not open." && codes ? 0 : 1;
}
