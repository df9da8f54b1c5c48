#include "vexcore/storage/EndedFiles.h"

#include <algorithm>
#include <utility>

#include "platform/Clock.h"
#include "platform/TimeUnits.h"

namespace vexcore {
namespace {

constexpr std::int64_t LongestClosing = 5 * quenor::Second;  // as the disk has to be looked after, too

}  // namespace

void EndedFiles::close(const std::shared_ptr<RecordWriter>& writer) {
    const std::unique_lock guard(closingMutex_, std::try_to_lock);
    if (!guard && writer->finish()) {
        add(writer);
    } else {
        writer->close();
    }
}

void EndedFiles::add(std::shared_ptr<RecordWriter> writer) {
    const std::lock_guard guard(mutex_);
    files_.push_back(std::move(writer));
}

/// The next one for an empty path; null without one. Whoever lets go of it closes it.
std::shared_ptr<RecordWriter> EndedFiles::take(const std::string& path) {
    const std::lock_guard guard(mutex_);
    const auto isWanted = [&](const auto& writer) { return path.empty() || writer->place().path() == path; };
    const auto file = std::find_if(files_.begin(), files_.end(), isWanted);
    if (file == files_.end()) return nullptr;
    const auto writer = std::move(*file);
    files_.erase(file);
    return writer;
}

/// One after the other, as cameras write meanwhile.
void EndedFiles::closeSome() {
    const std::unique_lock guard(closingMutex_, std::try_to_lock);
    const std::int64_t begin = quenor::Clock::steady();
    while (guard && quenor::Clock::steady() - begin < LongestClosing && take("") != nullptr) continue;
}

}  // namespace vexcore
