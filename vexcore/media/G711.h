#pragma once

#include <cstdint>

namespace vexcore {

// One sample in the two laws of G.711.
std::uint8_t encodeALaw(std::int16_t sample);
std::int16_t decodeALaw(std::uint8_t code);
std::uint8_t encodeULaw(std::int16_t sample);
std::int16_t decodeULaw(std::uint8_t code);

// A coded sample of one law in the other, for whoever passes sound on between devices that differ; nothing here does.
std::uint8_t convertALawToULaw(std::uint8_t code);
std::uint8_t convertULawToALaw(std::uint8_t code);

}  // namespace vexcore
