#include "dictionary/engine/RecordMemory.h"

#include "base/Settings.h"
#include "base/log/DebugPrinter.h"

namespace quenor {
namespace {

thread_local int readers = 0;  // one inside another
thread_local std::size_t left = 0;

}  // namespace

RecordMemory::RecordMemory() {
    if (readers++ == 0) left = Settings::instance().recordBytes;
}
RecordMemory::~RecordMemory() { --readers; }

bool RecordMemory::take(std::size_t count, std::size_t bytesOfEach) {
    if (count > left / bytesOfEach) {
        DebugPrinter::print(1, "A message has %zu records of %zu bytes, more than Settings::recordBytes leaves\n",
                            count, bytesOfEach);
        return false;
    }
    left -= count * bytesOfEach;
    return true;
}

}  // namespace quenor
