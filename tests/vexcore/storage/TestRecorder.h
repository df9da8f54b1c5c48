#pragma once

#include <memory>
#include <string>
#include <vector>

#include "tests/vexcore/storage/BusyDisk.h"
#include "tests/vexcore/storage/RecordTree.h"
#include "tests/vexcore/storage/TestCamera.h"
#include "vexcore/playback/RecordPlayback.h"
#include "vexcore/storage/IndexedDirectory.h"
#include "vexcore/storage/PlainDirectory.h"
#include "vexcore/storage/RecordStorage.h"

namespace vexcore {

/// A recorder with small disks and one camera. A file takes some ten seconds.
class TestRecorder : public HeldFrames, public StorageListener {
public:
    static constexpr std::int64_t FileSize = 100'000;

    /// Each disk may hold that many files.
    TestRecorder(const std::vector<std::string>& roots, int files, const SourcePolicy& policy,
                 DiskKind kind = DiskKind::Local)
        : directories([this](const DirectorySettings& settings) { return make(settings); }),
          camera(0),
          storage(directories, *this) {
        directories.setListener(this);
        std::vector<DirectorySettings> all;
        for (const std::string& root : roots) {
            DirectorySettings settings;
            settings.root = settings.diskName = root;
            settings.usableSpace = (files + 1) * FileSize * 100 / 95 + FileSize;
            settings.fileSize = FileSize;
            settings.kind = kind;
            all.push_back(settings);
        }
        directories.setPolicy(policy);
        directories.setDirectories(all);
        EXPECT_EQ(storage.open(policy.source, false), 0);
    }
    ~TestRecorder() override {
        storage.close();
        directories.stop();
    }

    bool continueAt(std::int64_t time) override {
        streamTimes.push_back(time);
        return true;
    }
    void onDiskAlarm(const DiskAlarm& alarm) override { alarms.push_back(alarm.code); }
    void onClockJump() override { ++clockJumps; }
    void onLostPlace() override { ++lostPlaces; }

    /// The result of the last write; it ends with the first one that fails.
    int record(int seconds) {
        int result = 0;
        for (int i = 0; i < seconds && result == 0; ++i) {
            const TestCamera::Second second = camera.next();
            RecordBlock block = second.block();
            block.stream = {640, 480, 1};
            block.isLocked = isLocked;
            block.daylightSaving = isSummer;
            result = storage.write(block);
            if (result == 0) recorded += second.packets;
        }
        return result;
    }

    std::vector<std::shared_ptr<Disk>> disks;
    std::vector<std::shared_ptr<BusyDisk>> busyDisks;  // the same
    RecordDirectories directories;
    TestCamera camera;
    RecordStorage storage;
    bool isLocked = false;  // what comes is evidence
    bool isSummer = false;
    std::string recorded;
    std::vector<std::int64_t> streamTimes;
    std::vector<int> alarms;
    int clockJumps = 0, lostPlaces = 0;

private:
    std::shared_ptr<RecordDirectory> make(const DirectorySettings& settings) {
        busyDisks.push_back(std::make_shared<BusyDisk>(settings.root));
        disks.push_back(busyDisks.back());
        std::shared_ptr<RecordDirectory> directory = std::make_shared<IndexedDirectory>(settings, disks.back());
        if (settings.kind == DiskKind::Ftp) directory = std::make_shared<PlainDirectory>(settings, disks.back());
        directory->turn(this);  // its own thread would do so a moment later
        return directory;
    }
};

/// All that a camera recorded in some time.
inline std::string play(const Disks& disks, const CameraChoice& camera, const TimeSpan& time) {
    RecordPlayback playback;
    EXPECT_EQ(playback.open(disks, camera, time), 0);
    std::string played;
    std::vector<char> piece(10'000);
    int count;
    while ((count = playback.read(piece.data(), static_cast<int>(piece.size()))) > 0)
        played.append(piece.data(), count);
    EXPECT_TRUE(count == 0 || count == -9) << count;
    return played;
}

}  // namespace vexcore
