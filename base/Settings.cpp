#include "base/Settings.h"

namespace quenor {

Settings& Settings::instance() {
    static Settings settings;
    return settings;
}

}  // namespace quenor
