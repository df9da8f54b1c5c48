#pragma once

#include <string_view>

namespace quenor {

struct Settings;

/// Whether a text stays within the XML limits of the settings. It only counts, so a hostile text costs one pass over
/// its bytes; whether the text is well-formed is for the parser to say.
bool isWithinXmlLimits(std::string_view text, const Settings& settings);

}  // namespace quenor
