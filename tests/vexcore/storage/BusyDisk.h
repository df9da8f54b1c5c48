#pragma once

#include <chrono>
#include <functional>
#include <future>
#include <string>
#include <utility>

#include "tests/vexcore/storage/UnsafeDisk.h"

namespace vexcore {

/// A disk on which something else happens, once, while somebody is about to use a file.
class BusyDisk : public UnsafeDisk {
public:
    using UnsafeDisk::UnsafeDisk;
    ~BusyDisk() override { awaitOther(); }

    // The file is told by the end of its path.
    void onOpening(const std::string& ending, FileUse use, std::function<void()> action) {
        expect(Opening, ending, std::move(action));
        use_ = use;
    }
    void onLookingFor(const std::string& ending, std::function<void()> action) {
        expect(Looking, ending, std::move(action));
    }
    void onMoving(const std::string& ending, std::function<void()> action) {
        expect(Moving, ending, std::move(action));
    }
    void onRemoving(const std::string& ending, std::function<void()> action) {
        expect(Removing, ending, std::move(action));
    }
    /// Until what happened is over. False when it hasn't begun.
    bool awaitOther() {
        if (!other_.valid()) return false;
        other_.wait();
        return true;
    }

    std::unique_ptr<DiskFile> open(const std::string& path, FileUse use) override {
        if (use == use_) meet(Opening, path);
        return UnsafeDisk::open(path, use);
    }
    using Disk::presenceOf;
    Presence presenceOf(const std::string& path, quenor::FileState& state) override {
        meet(Looking, path);
        return LocalDisk::presenceOf(path, state);
    }
    bool move(const std::string& from, const std::string& to) override {
        meet(Moving, from);
        return LocalDisk::move(from, to);
    }
    bool remove(const std::string& path) override {
        meet(Removing, path);
        return LocalDisk::remove(path);
    }

private:
    enum Moment { Never, Opening, Looking, Moving, Removing };
    void expect(Moment moment, const std::string& ending, std::function<void()> action) {
        ending_ = ending;
        action_ = std::move(action);
        moment_ = moment;
    }
    void meet(Moment moment, const std::string& path) {
        if (moment_ != moment || !path.ends_with(ending_)) return;
        if (!moment_.compare_exchange_strong(moment, Never)) return;
        other_ = std::async(std::launch::async, std::move(action_));
        other_.wait_for(std::chrono::seconds(1));  // it may have to wait for whoever uses the file
    }

    std::atomic<Moment> moment_{Never};
    std::string ending_;
    FileUse use_ = FileUse::Read;
    std::function<void()> action_;
    std::future<void> other_;
};

}  // namespace vexcore
