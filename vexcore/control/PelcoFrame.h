#pragma once

#include <initializer_list>
#include <string>

namespace vexcore {

/// What a camera's turning unit is told over a serial line, by the numbers that PTZ operations have.
namespace PelcoFrame {

/// Seven bytes of Pelco-D; empty for an address, an operation or values that have no place there.
std::string writeD(int address, int operation, std::initializer_list<int> values);
/// The eight bytes of Pelco-P, whose addresses travel less one.
std::string writeP(int address, int operation, std::initializer_list<int> values);

}  // namespace PelcoFrame
}  // namespace vexcore
