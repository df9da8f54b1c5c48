#pragma once

#include <condition_variable>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

#include "base/Settings.h"
#include "platform/Clock.h"
#include "tests/Await.h"
#include "tests/TempFolder.h"
#include "tests/vexcore/recording/TestPictures.h"
#include "tests/vexcore/storage/TestRecorder.h"
#include "vexcore/archive/RecordConversion.h"
#include "vexcore/recording/RecordService.h"

namespace vexcore {

/// Disks for recordings, each a folder, and somebody who listens to the recorders.
class TestDisks : public RecordNotices, public StorageListener {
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
        threads.reset();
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
    void setForBackups(std::size_t disk) { all_[disk].attribute = 4; }
    void start() {
        directories.setListener(this);
        directories.setDirectories(all_);
    }

    /// What the camera recorded in all.
    std::vector<int> recorded(const RecordInfo& source) const { return picturesIn(play(disks, sourceOf(source), {1})); }

    void postAlarm(const AlarmInfoEx& alarm) override {
        {
            const std::lock_guard guard(mutex_);
            wholeAlarms_.push_back(alarm);
        }
        add(alarms_, alarm.getMinorType());
    }
    void postState(const RecordInfo&, int state) override { add(states_, state, false); }
    void onDiskAlarm(const DiskAlarm& alarm) override { add(diskAlarms_, alarm.code); }
    /// Wait until somebody has told it.
    void awaitAlarm(int type) { await(alarms_, type); }
    void awaitState(int state) { await(states_, state); }
    void awaitDiskAlarm(int code) { await(diskAlarms_, code); }
    std::vector<int> states() const { return copyOf(states_); }
    std::vector<int> alarms() const { return copyOf(alarms_); }
    std::vector<int> diskAlarms() const { return copyOf(diskAlarms_); }
    AlarmInfoEx firstAlarm() const {
        const std::lock_guard guard(mutex_);
        return wholeAlarms_.front();
    }

    const TempFolder folder;
    std::vector<std::shared_ptr<Disk>> disks;
    RecordDirectories directories;
    std::unique_ptr<RecordThreads> threads = std::make_unique<RecordThreads>(1);

private:
    std::vector<DirectorySettings> all_;
    void add(std::vector<int>& list, int value, bool again = true) {
        const std::lock_guard guard(mutex_);
        if (!again && !list.empty() && list.back() == value) return;
        list.push_back(value);
        changed_.notify_all();
    }
    void await(const std::vector<int>& list, int value) {
        std::unique_lock guard(mutex_);
        ::await(std::to_string(value), changed_, guard,
                [&] { return std::find(list.begin(), list.end(), value) != list.end(); });
    }
    std::vector<int> copyOf(const std::vector<int>& list) const {
        const std::lock_guard guard(mutex_);
        return list;
    }

    mutable std::mutex mutex_;
    std::condition_variable changed_;
    std::vector<int> states_, alarms_, diskAlarms_;
    std::vector<AlarmInfoEx> wholeAlarms_;
};

}  // namespace vexcore
