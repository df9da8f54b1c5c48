#pragma once

#include <condition_variable>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "base/Settings.h"
#include "platform/Clock.h"
#include "tests/TempFolder.h"
#include "tests/vexcore/recording/TestPictures.h"
#include "tests/vexcore/storage/TestRecorder.h"
#include "vexcore/recording/RecordService.h"
#include "vexcore/storage/RecordFaces.h"

namespace vexcore {

/// Disks for recordings, each a folder, and somebody who listens to the recorders.
class TestDisks : public RecordNotices {
public:
    explicit TestDisks(const std::vector<std::string>& names, std::int64_t fileSize = 1 << 20, int files = 20)
        : directories([this](const DirectorySettings& settings) {
              disks.push_back(std::make_shared<LocalDisk>(settings.root));
              const auto directory = std::make_shared<IndexedDirectory>(settings, disks.back());
              directory->turn(nullptr);  // its own thread would do so a moment later
              return directory;
          }) {
        quenor::Settings::instance().logFolder = folder / "log";
        for (const std::string& name : names) {
            std::filesystem::create_directories(folder / name);
            DirectorySettings settings;
            settings.root = settings.diskName = folder / name;
            settings.fileSize = fileSize;
            settings.usableSpace = (files + 1) * fileSize * 100 / 95 + fileSize;
            all_.push_back(settings);
        }
    }
    ~TestDisks() override {
        writers.reset();
        directories.stop();
        quenor::Settings::instance().logFolder.clear();
    }

    /// Gives the camera a place in that group of disks.
    RecordInfo addCamera(int number, int group = 0) {
        const RecordInfo source("gate", "10.0.0.5", number);
        SourcePolicy policy{sourceOf(source)};
        policy.group = group;
        directories.setPolicy(policy);
        return source;
    }
    void setGroup(std::size_t disk, int group) { all_[disk].group = group; }
    void start() { directories.setDirectories(all_); }

    /// What the camera recorded in all.
    std::vector<int> recorded(const RecordInfo& source) const {
        return picturesIn(play(disks, sourceOf(source), 1, 0));
    }

    void postAlarm(const AlarmInfoEx& alarm) override {
        const std::lock_guard guard(mutex_);
        alarms_.push_back(alarm.getMinorType());
        changed_.notify_all();
    }
    void postState(const RecordInfo&, int state) override {
        const std::lock_guard guard(mutex_);
        states_.push_back(state);
        changed_.notify_all();
    }
    /// Waits until a recorder has told it.
    void awaitState(int state) {
        std::unique_lock guard(mutex_);
        changed_.wait(guard, [&] { return std::find(states_.begin(), states_.end(), state) != states_.end(); });
    }
    std::vector<int> states() const {
        const std::lock_guard guard(mutex_);
        return states_;
    }
    std::vector<int> alarms() const {
        const std::lock_guard guard(mutex_);
        return alarms_;
    }

    const TempFolder folder;
    std::vector<std::shared_ptr<Disk>> disks;
    RecordDirectories directories;
    std::unique_ptr<RecordWriters> writers = std::make_unique<RecordWriters>(1);

private:
    std::vector<DirectorySettings> all_;
    mutable std::mutex mutex_;
    std::condition_variable changed_;
    std::vector<int> states_, alarms_;
};

}  // namespace vexcore
