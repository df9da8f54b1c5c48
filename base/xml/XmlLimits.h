#pragma once

#include <string_view>

namespace quenor {

struct Settings;

/// Whether a text stays within the XML limits of the settings. It only counts, so a hostile text costs one pass over
/// its bytes. Whether a text is well-formed is for the parser to say, yet some that aren't are refused here.
bool isWithinXmlLimits(std::string_view text, const Settings& settings);

}  // namespace quenor
