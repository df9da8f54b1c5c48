#pragma once

#include <memory>
#include <mutex>
#include <utility>
#include <vector>

#include "base/log/DebugPrinter.h"
#include "base/thread/TypeName.h"

namespace quenor {

class ISinglton {
public:
    virtual ~ISinglton() = default;

    /// Ends the threads of the instance and waits for them. When the process ends this is called for all singletons
    /// before the first one is deleted, since those threads may use any of them.
    virtual void endWork() {}
};

/// Owns the singletons of the process. When it ends, they first end their work and then are deleted, each time the
/// youngest first. One that a thread of the application makes later still ends its work at once, and stays.
class SingltonHolder {
public:
    static SingltonHolder& getInstance();

    SingltonHolder();
    ~SingltonHolder() { end(); }
    void addInstance(std::unique_ptr<ISinglton> instance);

private:
    void end();
    std::vector<ISinglton*> takeWorking();
    std::unique_ptr<ISinglton> takeYoungest();

    std::mutex mutex_;
    std::vector<std::unique_ptr<ISinglton>> instances_;
    std::vector<ISinglton*> working_;  // whose work has not been ended yet
    bool hasEnded_ = false;
};

/// Base of a class that has one instance, made on first use: `class DiskManager : public Singlton<DiskManager>`. Code
/// that runs after main() has ended cannot rely on it any more.
template <class T>
class Singlton : public ISinglton {
public:
    static T* getInstance() {
        static T* const instance = create();
        return instance;
    }

    ~Singlton() override { report("delete"); }

protected:
    Singlton() { report("create"); }

private:
    static T* create() {
        auto made = std::make_unique<T>();
        T* const instance = made.get();
        SingltonHolder::getInstance().addInstance(std::move(made));
        report("add");
        return instance;
    }

    static void report(const char* event) {
        DebugPrinter::print(3, "~~~~~~~~~~~~~~~~~~~~~~~~~~~%s Instance(%s)\n", event, typeName<T>().c_str());
    }
};

/// The one instance of a class that threads and objects of the application may use until the very end of the process:
/// it ends its work with the singletons, by its endWork(), and is never destroyed. What its constructor asks for is
/// older, and ends later.
template <class T>
T& lastingInstance() {
    struct End : ISinglton {
        explicit End(T& one) : lasting(one) {}
        void endWork() override { lasting.endWork(); }
        T& lasting;
    };
    static T& instance = []() -> T& {
        auto made = std::make_unique<T>();
        SingltonHolder::getInstance().addInstance(std::make_unique<End>(*made));
        return *made.release();
    }();
    return instance;
}

}  // namespace quenor
