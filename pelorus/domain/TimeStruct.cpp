#include "pelorus/messages/TimeStruct.h"

#include <tuple>

namespace pelorus {

bool TimeStruct::operator<(const TimeStruct& other) const {
    return std::tie(Year_, Month_, Day_, Hour_, Minute_, Second_, Milliseconds_) <
           std::tie(other.Year_, other.Month_, other.Day_, other.Hour_, other.Minute_, other.Second_,
                    other.Milliseconds_);
}

}  // namespace pelorus
