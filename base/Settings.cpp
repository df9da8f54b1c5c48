#include "base/Settings.h"

namespace quenor {

Settings& Settings::instance() {
    static Settings& settings = *new Settings;  // never destroyed, as others still read it when the process ends
    return settings;
}

}  // namespace quenor
