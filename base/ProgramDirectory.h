#pragma once

#include <string>

namespace quenor {

/// The folder of the program, with a slash at its end; Settings::programFolder can name another.
std::string getProgramDirectory();

}  // namespace quenor
